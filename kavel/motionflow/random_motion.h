// Random motion: scripts that the motion flow puts together by itself.
#pragma once

#include "platform/host/scene/param_block.h"
#include "platform/windows/handles.h"

class Matrix3;
class Value;

namespace kavel {

class KavMaster;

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

// Random motion and crowds.
void RunRandomMotionDialog(KavMaster& rig, HWND parent);
// others: null unless the flow makes it for several rigs.
void CreateRandomMotion(KavMaster& rig, IParamBlock2* block, RandomMotionFiles* others, const Matrix3& start,
                        int startTime);
int GetRandomStartTime(KavMaster& rig);
void GetRandomStartTransform(KavMaster& rig, Matrix3& transform, IParamBlock2* block);

}  // namespace kavel
