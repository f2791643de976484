// Published interfaces as scripts see them: a global under the interface's name, with its functions as
// members.
#pragma once

#include "platform/host/script/function.h"

class FPStaticInterface;
struct FPFunction;

std::string usage_of(const FPStaticInterface& interface, const FPFunction& function);

class PublishedValue : public Value {
  public:
    explicit PublishedValue(Name* name);
    void sprin1(CharStream* stream) override;
    Value* showProperties(Value** args, int count) override;
    Value* getPropNames(Value** args, int count) override;
    Value* get_property(Value** args, int count) override;

  private:
    Name* name;
};

// Looks its interface up at each call: the library behind it may be gone.
class PublishedFunction : public Function {
  public:
    PublishedFunction(Name* interfaceName, const char* name);
    Value* apply(Value** args, int count, CallContext* context) override;

  private:
    Name* interfaceName;
};
