// What words mean outside every function: the variables and functions of scripts, and what C++ code
// registers.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/host/script/function.h"
#include "platform/host/script/published_value.h"

// A struct's members: primitives, and properties with C++ functions behind them.
class StructValue : public Value {
  public:
    explicit StructValue(Name* name);
    struct Member {
        Value* function = nullptr;
        Value* (*getter)() = nullptr;
        Value* (*setter)(Value*) = nullptr;
        const char* purpose = "";  // of a property
        int place = 0;             // among them
    };
    std::unordered_map<Value*, Member> members;  // by name

    std::vector<std::pair<Value*, Member>> sorted_members() const;
    const char* text() const { return name->text(); }

    void sprin1(CharStream* stream) override;
    Value* showProperties(Value** args, int count) override;
    Value* getPropNames(Value** args, int count) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

  private:
    Name* name;
};

class GlobalTable {
  public:
    static GlobalTable& instance();  // built on first use; outlives every plug-in

    void add(Function* function, const char* structName);  // only remembers the addresses
    void remove(Function* function);
    void add_property(const char* property, const char* structName, Value* (*getter)(),
                      Value* (*setter)(Value*), const char* purpose);
    std::vector<StructValue*> all_structs();

    ScriptGlobal* find(Name* name);
    bool is_fixed(Name* name);              // defined from C++
    void assign(Name* name, Value* value);  // by a script; an error when the word is fixed

    void list_held(std::vector<Value*>& held);  // values of script globals
    void drop_script_globals();  // and struct properties; C++ functions stay until they leave by themselves

  private:
    struct Registration {
        Function* function;
        const char* structName;
    };

    // A published interface under its name, as long as it is registered.
    struct Published {
        explicit Published(Name* name) : value(name) {}
        PublishedValue value;
        ScriptGlobal global;
    };

    void settle();
    ScriptGlobal& global(Name* name);
    StructValue& struct_value(const char* name);

    std::vector<Registration> waiting;  // registered, but not yet under a name
    std::vector<Name*> assigned;        // script globals
    std::unordered_map<Name*, std::unique_ptr<StructValue>> structs;
    std::unordered_map<Name*, std::unique_ptr<Published>> published;
};
