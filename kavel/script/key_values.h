// Script values that stand for one key, by its index from 0 in a controller's track.
//
// They keep no copy: each property reads the key anew, and writes it back when it is set. When keys come or
// go, a value stands for whichever key has its index then.
#pragma once

#include "kavel/script/rig_value.h"
#include "platform/host/base/matrix3.h"

class IKeyControl;
struct KeyRecord;

namespace kavel {

extern ValueMetaClass TSKavelKeyClass;
extern ValueMetaClass TSKavelFSKeyClass;

class KeyValue : public RigValue {
  public:
    const char* error_class_name() override { return "Animatable"; }
    void sprin1(CharStream* stream) override;

  protected:
    KeyValue(ValueMetaClass& c, Control* controller, int key);

    IKeyControl& Read(KeyRecord& record);  // an error when the key is gone
    void Select(Value* value);

    Control* const controller;
    const int key;
};

// A key of a body part, or of a track of the centre of mass.
class TSKavelKey : public KeyValue {
  public:
    static Value* intern(Control* controller, int key);
    TSKavelKey(Control* controller, int key) : KeyValue(TSKavelKeyClass, controller, key) {}

    Value* copy(Value** args, int count) override;  // the value itself
    Value* delete_value(Value** args, int count) override;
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

    Value* copy(Value** args, int count) override;  // the value itself
    Value* delete_value(Value** args, int count) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;

  private:
    Matrix3 GetFrame();
    void Refresh();
};

}  // namespace kavel
