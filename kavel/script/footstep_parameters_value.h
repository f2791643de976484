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
};

}  // namespace kavel
