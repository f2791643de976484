#include "kavel/script/footstep_parameters_value.h"

namespace kavel {

ValueMetaClass TSMultFprintParamsClass("MultipleFSParams");

TSMultFprintParams::TSMultFprintParams(MultFprintParams* parameters, const char* gaitName, int gait)
    : parameters(parameters), gaitName(gaitName), gait(gait) {
    class_tag = &TSMultFprintParamsClass;
}

}  // namespace kavel
