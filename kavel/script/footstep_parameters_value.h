// The script value for a row of footsteps to come. All values of a gait share its parameters.
#pragma once

#include "platform/host/script/value.h"

namespace kavel {

struct MultFprintParams;

extern ValueMetaClass TSMultFprintParamsClass;

class TSMultFprintParams : public Value {
  public:
    TSMultFprintParams(MultFprintParams* parameters, const char* gaitName, int gait);

    MultFprintParams* const parameters;
    const char* const gaitName;
    const int gait;  // 1 walk, 2 run, 3 jump

    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;
    Value* showProperties(Value** args, int count) override;
    Value* getPropNames(Value** args, int count) override;
    Value* copy(Value** args, int count) override { return this; }
    Value* equal(Value** args, int count) override;  // of the same gait
    Value* not_equal(Value** args, int count) override;
    void sprin1(CharStream* stream) override;

  private:
    bool IsSame(const char* operation, Value* other) const;
};

}  // namespace kavel
