// How a rig that a crowd drives finds its way through its motion flow: whenever the last clip of its script
// comes to a transition, the crowd's wishes decide whether it is taken.
#pragma once

namespace kavel {

class KavMaster;
class MoFlow;
struct ScriptMoment;

// Keeps the first clip of the active script alone, in motion-flow mode.
void InitializeCrowdFlow(MoFlow& flow);

// Before the active script is posed at a time. True when it went on, and the moment has become another.
bool UpdateCrowdScript(MoFlow& flow, const ScriptMoment& at, int t);

bool IsNearItemStart(const MoFlow& flow, int t);  // some clip has begun not long ago

// Measures the motion through each transition of the flow; shared flows once for all rigs. Returns the
// greatest speed of the one measured last.
float AnalyzeTransitionsForCrowd(MoFlow& flow);

// Random motion and crowds.
int IsReadyForCrowdComputation(KavMaster& rig, int mode);

}  // namespace kavel
