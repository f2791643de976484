// Random motion: scripts that the motion flow puts together by itself.
#pragma once

#include "platform/host/scene/param_block.h"

namespace kavel {

// Motion files of several rigs that one command writes. The user may give one answer for all that exist.
struct RandomMotionFiles {
    bool asks = true;
    bool mayReplace = false;
};

// The dialog's controls follow two of its switches.
class EDAccessor : public PBAccessor {
  public:
    void Set(Value& value, ReferenceMaker* owner, int id, int i) override;
};

}  // namespace kavel
