// Bakes a layer into the one below it.
#pragma once

namespace kavel {

class KavMaster;
struct LimbRecord;
struct SkeletonRecord;

// Afterwards the layer below alone shows what both showed together: it has a key wherever one of them had
// one. The layer itself keeps its keys; whoever collapses it deletes it.
void KeyLayeredPostureOntoScratch(SkeletonRecord& layer, KavMaster* master);

// The key at or before a time takes from the source's keys there how the limb is held.
void CopyLimbKeyIKFields(LimbRecord& destination, const LimbRecord& source, int time);

}  // namespace kavel
