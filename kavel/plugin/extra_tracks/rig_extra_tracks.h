// The extra tracks of all of a rig's nodes.
#pragma once

#include <memory>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// In an edit of the rig. Parts without keys get some as soon as the tracks count: before held keys are
// solved, and not only in the edit that ends a mode which hides the tracks.
void KeyPartsWithExtraTracks(KavMaster& rig);
void ClearAllSubAnimKeys(KavMaster& rig);
void RescaleExtraWays(KavMaster& rig, float growth);  // with the figure
// How far they may take the end of a limb at a time: 0 without any.
float GetWayOfExtraTracks(KavMaster& rig, int limb, int t);

// A copy of the rig as it is posed at the present time, but without what they add to it.
std::unique_ptr<SkeletonRecord> CopyWithoutExtraTracks(KavMaster& master, int now, bool withKeys);

// The option of all rigs has changed: poses the rig with its tracks or without them. What was edited without
// a key stays, unless tracks change the rig's sizes.
void ShowExtraTracks(KavMaster& master, bool on);

}  // namespace kavel
