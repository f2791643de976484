// Parameters of an object's parameter blocks, as properties for scripts.
#pragma once

#include <vector>

class Animatable;
class IParamBlock2;
class Name;
class Value;
struct ParamDef;

class BlockProperty {
  public:
    BlockProperty(Animatable* owner, const Name* name);        // the first parameter of that name; null: none
    static std::vector<BlockProperty> all(Animatable* owner);  // those that have a name

    bool exists() const { return definition != nullptr; }
    const char* name() const;
    const char* type_word() const;
    Value* read() const;  // tables as arrays
    void write(Value* value) const;

  private:
    BlockProperty(IParamBlock2* block, const ParamDef* definition) : block(block), definition(definition) {}
    Value* read_entry(int i) const;

    IParamBlock2* block = nullptr;
    const ParamDef* definition = nullptr;
};
