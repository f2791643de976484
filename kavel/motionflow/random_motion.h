// Random motion: scripts that the motion flow puts together by itself.
#pragma once

#include "platform/host/scene/param_block.h"

namespace kavel {

// The dialog's controls follow two of its switches.
class EDAccessor : public PBAccessor {
  public:
    void Set(Value& value, ReferenceMaker* owner, int id, int i) override;
};

}  // namespace kavel
