// Two postures of one character blended into a third, part by part. Motion flow and mixer go over from clip
// to clip with it.
#pragma once

#include <functional>

namespace kavel {

struct LimbRecord;
struct Point;
struct SkeletonRecord;

// How far a transition has come at x from 0 to 1: a quarter of a sine wave at each end, a straight line
// between.
float ComputeEaseInOutWeight(double x, double easeIn, double easeOut);

// Weight 0 gives a, 1 gives b. The out record has the structure that both postures belong to; what one of
// them lacks stays. Run forward kinematics afterwards.
void BlendPartPosture(int part, const SkeletonRecord& a, const SkeletonRecord& b, float weight,
                      SkeletonRecord& out);

// The posture of some parts, from a record of the same figure.
void TakePosture(const SkeletonRecord& from, const std::function<bool(int part)>& isTaken,
                 SkeletonRecord& out);
void TakePostureWithoutKeys(const SkeletonRecord& from, SkeletonRecord& out);  // of the parts that have none

// Place or heading of the centre of mass, from the path of the flow at a time that counts from its start.
void SetPartFromFlowPath(int part, int time, SkeletonRecord& record);

// How high a body and its feet are, and what is lowest of its feet and hands: it may stand on these.
struct Stance {
    float body, feet[2], lowest;
};
Stance MeasureStance(SkeletonRecord& record, bool withHands = false);

// Takes the leg along, as far as it reaches. The way is in the world.
constexpr double kStretched = 0.998;  // of a leg: behind that knees would snap
void MoveFoot(const Point& way, LimbRecord& leg, SkeletonRecord& out);

// A rig of another figure than that of the clips comes as high over the ground as its own legs or arms carry
// it. Its body was put where that of the figure is.
void StandAsHigh(const Stance& figure, SkeletonRecord& out);

// Halfway between two postures a leg may reach farther down than in both: its foot is lifted to the lower of
// the places that it has there. The other foot, which may dip as it lands, doesn't count. Bodies and legs are
// blended before.
void KeepFeetOverGround(float weight, const Stance& a, const Stance& b, SkeletonRecord& out);

// The body leans against the bend of its spine, as far as both clips say.
void ApplyBalanceOffset(float weight, const SkeletonRecord& a, const SkeletonRecord& b, SkeletonRecord& out);

}  // namespace kavel
