// While motion flow drives a rig, its record lies at the origin. The master keeps where it was placed, and in
// which posture: parts without keys have no other.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

void SaveRecordMatrixToMaster(KavMaster& master);  // motion flow begins
void CopyMasterMatrixToCore(KavMaster& master);    // it ends

void KeepOwnPosture(KavMaster& master);
void TakeOwnPosture(KavMaster& master);

// Without what its extra tracks move. Clips are fitted to it.
void CopyOwnFigure(KavMaster& master, SkeletonRecord& copy);

// How the rig stands as its own motion begins. So stands whatever no flow, mix or clip drives: frames don't
// depend on those that were shown before.
void PoseOwnStart(KavMaster& master);
void CopyOwnStart(KavMaster& master, SkeletonRecord& copy);  // the rig keeps its posture
// Parts that the rig's own motion moves stand as in figure mode then, whatever that motion is.
void TakeFigurePoseOfKeyedParts(KavMaster& master, SkeletonRecord& posture);

}  // namespace kavel
