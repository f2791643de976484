// What the pass over a whole script and the posing of single times must agree on.
#pragma once

namespace kavel {

class KavMaster;
class MoFlow;
struct Script;
struct ScriptMoment;
struct SkeletonRecord;

void PoseAlongPath(const MoFlow& flow, const ScriptMoment& at, SkeletonRecord& record, bool bake);
void TellPathChanged(KavMaster& rig);  // it goes another way through its script

float GetTransitionWeight(const ScriptMoment& at);  // 0: all of the clip that is left

}  // namespace kavel
