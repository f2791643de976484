// Script values that stand for something of a rig: a key, a clip, a copy.
//
// They hold the scene object through which their rig is reached, and no copy of what they stand for. Each use
// checks first that both are still there.
#pragma once

#include <vector>

#include "platform/host/script/wrapper.h"

namespace kavel {

struct ShownProperty {
    Name* name;
    const char* type;
    const char* purpose = "";
    bool isReadOnly = false;
};
std::vector<PropertyHelp> Describe(const std::vector<ShownProperty>& properties);  // for the reference

// What showProperties and getPropNames answer. The stream after `to:` gets the lines.
Value* ShowProperties(const std::vector<ShownProperty>& properties, Value** args, int count,
                      const char* before = "  .");
Value* PropertyNames(const std::vector<ShownProperty>& properties);

class RigValue : public TAVOWrapper {
  public:
    Value* showProperties(Value** args, int count) override;
    Value* getPropNames(Value** args, int count) override;
    Value* equal(Value** args, int count) override;  // stands for the same

  protected:
    RigValue(ValueMetaClass& c, ReferenceTarget* target);

    // A new value, made from the words that say what it stands for.
    template <class Wrapper, class... Words>
    static Wrapper* Make(Words... words) {
        auto* made = new Wrapper(words...);
        made->RigValue::words = {uintptr_t(words)...};
        return made;
    }
    // One value for the same words, as long as it keeps its place in the host's cache.
    template <class Wrapper, class... Words>
    static Value* Intern(ValueMetaClass& c, Words... words) {
        TAVOWrapper*& kept = wrapper_cache[wrapper_cache_slot(&c, {uintptr_t(words)...})];
        const bool fits = kept && !kept->is_deleted() && kept->class_tag == &c &&
                          static_cast<Wrapper*>(kept)->RigValue::words == std::vector{uintptr_t(words)...};
        if (!fits) kept = Make<Wrapper>(words...);
        return kept;
    }

    void CheckRig();                                          // it is there, and so is the object
    virtual std::vector<ShownProperty> ListProperties() = 0;  // an error when the value stands for nothing

  private:
    std::vector<uintptr_t> words;
};

}  // namespace kavel
