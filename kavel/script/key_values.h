// Script values that stand for one key, by its index from 0 in a controller's track.
//
// They keep no copy: each property reads the key anew, and writes it back when it is set. When keys come or
// go, a value stands for whichever key has its index then.
#pragma once

#include "platform/host/script/wrapper.h"

class IKeyControl;
struct KeyRecord;

namespace kavel {

extern ValueMetaClass TSKavelKeyClass;
extern ValueMetaClass TSKavelFSKeyClass;

class KeyValue : public TAVOWrapper {
  public:
    const char* error_class_name() override { return "Animatable"; }
    Value* copy(Value** args, int count) override;
    Value* delete_value(Value** args, int count) override;
    Value* showProperties(Value** args, int count) override;
    Value* getPropNames(Value** args, int count) override;
    void sprin1(CharStream* stream) override;

  protected:
    KeyValue(ValueMetaClass& c, Control* controller, int key);

    template <class Wrapper>
    static Value* Intern(ValueMetaClass& c, Control* controller, int key);

    struct ShownProperty {
        Name* name;
        const char* type;
    };
    virtual std::vector<ShownProperty> ListProperties() = 0;
    virtual void TellChange();

    void CheckRig();                       // it is there, and so is the controller
    IKeyControl& Read(KeyRecord& record);  // an error when the key is gone
    Value* IsSelected();
    void Select(Value* value);

    Control* const controller;
    const int key;
};

// A key of a body part, or of a track of the centre of mass.
class TSKavelKey : public KeyValue {
  public:
    static Value* intern(Control* controller, int key);
    TSKavelKey(Control* controller, int key) : KeyValue(TSKavelKeyClass, controller, key) {}

    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;
};

// A footstep.
class TSKavelFSKey : public KeyValue {
  public:
    static Value* intern(Control* controller, int footstep);
    TSKavelFSKey(Control* controller, int footstep) : KeyValue(TSKavelFSKeyClass, controller, footstep) {}

    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;
    void TellChange() override;
};

}  // namespace kavel
