// Functions and classes that C++ code offers to scripts.
//
// The plug-in's are static objects, which register themselves while their library loads and take themselves
// off when it is unloaded. The registries are built on first use and outlive every plug-in.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "platform/host/base/ids.h"
#include "platform/host/script/reference.h"
#include "platform/host/script/value.h"

class Animatable;
class CallContext;  // reserved; always null

extern ValueMetaClass Function_class;
extern ValueMetaClass Generic_class;
extern ValueMetaClass Primitive_class;
extern ValueMetaClass StructValue_class;

// A global function of that name.
class Function : public Value {
  public:
    explicit Function(const char* name, FunctionHelp help = {});
    ~Function() override;

    const char* name() const { return functionName.c_str(); }
    std::string usage() const;  // "kavel.getNode rig part link:1"; empty where nobody told the arguments
    const char* purpose() const { return help.purpose; }
    // Gets its arguments unevaluated and evaluates them first to last. A finished value evaluates to itself,
    // so C++ code passes plain values.
    virtual Value* apply(Value** args, int count, CallContext* context);

    void sprin1(CharStream* stream) override;
    bool is_kind_of(ValueMetaClass* c) override;

  protected:
    Function(const char* name, const char* structName,
             FunctionHelp help);  // a member of that struct; null: a global
    enum Unregistered { UNREGISTERED };
    Function(const char* name, Unregistered);

  private:
    std::string functionName;
    const char* structName = nullptr;
    FunctionHelp help;
};

// A function that hands the call to an operation of its first argument.
class Generic : public Function {
  public:
    explicit Generic(const char* name, FunctionHelp help = {});
    bool is_kind_of(ValueMetaClass* c) override;
};

// A plain C++ function. It gets evaluated arguments.
class Primitive : public Function {
  public:
    enum { READS_ONLY = 2 };  // told by the plug-in; nothing depends on it
    using Body = Value* (*)(Value** args, int count);

    Primitive(const char* name, const char* structName, Body body, unsigned short flags,
              const char* arguments, const char* purpose);
    Value* apply(Value** args, int count, CallContext* context) override;

  private:
    Body body;
};

// A member of a struct that reads and writes through C++ functions. The setter gives the value it got. The
// purpose is what people read of it.
void define_struct_global(const char* property, const char* structName, Value* (*getter)(),
                          Value* (*setter)(Value*), const char* purpose);

bool is_function(Value* value);

// What a word stands for outside every function: a variable, a function or a struct.
class ScriptGlobal {
  public:
    Value* value() const { return held; }

  private:
    friend class GlobalTable;
    Value* held = nullptr;
    bool fixed = false;  // defined from C++: scripts cannot assign it
};

ScriptGlobal* find_global(Name* name);  // null when the word means nothing

// Classes of scene objects, found by the object's class id. Scripts reach the properties through the object.
class TAVOSuperClass : public ValueMetaClass {
  public:
    TAVOSuperClass(const char* name, unsigned superId) : ValueMetaClass(name), superId(superId) {}
    const unsigned superId;
};

constexpr unsigned TRANSFORM_SUPER_CLASS = 0x9008;

extern TAVOSuperClass tavowrapper_class;  // also the class object of TAVOWrapper
extern TAVOSuperClass matrix3_controller;

using Getter = Value* (*)(Control*, Name* property, int time, Interval& validity);
using Setter = void (*)(Control*, Name* property, int time, Value* newValue);

// Type codes only inform readers: a property of one type may give and take another.
struct ClassProperty {
    enum { INTEGER = -1, BOOLEAN = -4, STRING = -8, TIME = -12, NODE = -17, FLOAT = -254, OTHER = -255 };
    const char* name;
    Getter get;
    Setter set;
    int type;
    const char* purpose = "";  // for people, with its unit

    const char* type_word() const;
};

class TAVOClass : public ValueMetaClass {
  public:
    TAVOClass(const char* name, Class_ID id, unsigned superId, TAVOSuperClass* super,
              std::initializer_list<ClassProperty> properties);
    ~TAVOClass() override;

    // The class of a scene object. One that nobody defined bears the name of the object's descriptor, with
    // `_` in place of everything but letters and digits, and has no properties. Null for null.
    static TAVOClass* of(Animatable* object);

    const ClassProperty* find(Name* property) const;  // null when unknown
    const std::vector<ClassProperty>& properties() const { return list; }
    Class_ID id() const { return classId; }
    unsigned super_id() const { return superId; }
    TAVOSuperClass* super() const { return superClass; }

  private:
    Class_ID classId;
    unsigned superId;
    TAVOSuperClass* superClass;
    std::vector<ClassProperty> list;
};
