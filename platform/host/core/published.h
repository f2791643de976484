// Published functions: interfaces that scripts call by name and C++ finds by id.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "platform/host/base/ids.h"
#include "platform/host/base/interval.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/param_type.h"

class Control;
class INode;

struct FPParameter {
    const char* name;
    ParamType type;
};

struct FPFunction {
    int id;
    const char* name;
    ParamType result;
    std::vector<FPParameter> parameters;  // every one positional and required
    const char* purpose = "";             // for people
};

class BaseInterface {
  public:
    virtual ~BaseInterface() = default;
    virtual Interface_ID GetID() = 0;
};

class FPInterfaceDesc;

class FPInterface : public BaseInterface {
  public:
    // A parameter or a result, held in the member that its type names.
    struct Value {
        ParamType type = ParamType::Nothing;
        int number = 0;  // Int, OnOff, Time, Radio
        float real = 0;
        std::string text;  // Text, FileName
        INode* node = nullptr;
        Control* controller = nullptr;
        Interval range;
        Tab<INode*> nodes;
        Tab<int> times;
    };
    using Values = std::vector<Value>;

    static constexpr int HANDLED = 1;
    static constexpr int NO_SUCH_FUNCTION = -1;

    virtual FPInterfaceDesc* Description() { return nullptr; }
    // Callers pass every parameter, each of the type that the description names.
    virtual int Dispatch(int function, int time, Value& result, Values& parameters) {
        return NO_SUCH_FUNCTION;
    }
};

class FPInterfaceDesc : public FPInterface {
  public:
    FPInterfaceDesc(Interface_ID id, const char* name, std::initializer_list<FPFunction> functions);

    Interface_ID GetID() override { return id; }
    FPInterfaceDesc* Description() override { return this; }

    const char* InternalName() const { return name.c_str(); }
    const std::vector<FPFunction>& Functions() const { return functions; }
    const FPFunction* FindFunction(const char* name) const;  // letter case is ignored; null when unknown

  private:
    Interface_ID id;
    std::string name;
    std::vector<FPFunction> functions;
};

// An interface that is its own description: its constructor registers it with the host, its destructor takes
// it off. Scripts find it as a global of its name, C++ through GetCOREInterface.
class FPStaticInterface : public FPInterfaceDesc {
  public:
    FPStaticInterface(Interface_ID id, const char* name, std::initializer_list<FPFunction> functions);
    ~FPStaticInterface() override;
    FPStaticInterface(const FPStaticInterface&) = delete;
    FPStaticInterface& operator=(const FPStaticInterface&) = delete;
};

// What scripts find by name.
FPStaticInterface* FindPublishedInterface(const char* name);   // letter case is ignored; null when unknown
const std::vector<FPStaticInterface*>& PublishedInterfaces();  // in order of registration
