// Hands and feet with their digits, as the limb's keys have them at a time.
#pragma once

namespace kavel {

struct KeySegment;
struct KeyTrack;
struct LimbKeyList;
struct LimbKeyRecord;
struct SkeletonRecord;

// The rotations, and on a leg the angles that follow from them.
void EvaluateHandOrFootAtTime(const SkeletonRecord& record, const LimbKeyList& list, int time,
                              LimbKeyRecord& out, bool isArm, bool hasHorseLink);
// The angles too, eased between the keys.
void EvaluateHandFootPoseAtTime(const SkeletonRecord& record, const LimbKeyList& list, LimbKeyRecord& out,
                                int time, bool isLeg, bool hasHorseLink);

// Rotations of a leg's keys, one after the other around the segment. A foot on the ground turns without
// swinging beyond its keys; one that lifts off follows through.
void InterpolateLimbKeyQuat(const KeyTrack& track, const float* const rotations[4], int linkTrack,
                            const KeySegment& segment, const int footstepPhases[4], float out[4]);

}  // namespace kavel
