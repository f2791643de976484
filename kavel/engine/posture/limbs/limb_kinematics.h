// Arms and legs: from the angles of the current posture to the joints, and back from the end to the angles.
//
// Everything works in place on a limb's current posture and joints, which are left consistent with each
// other. Limb space starts at the shoulder or hip. A limb with a horse link has a third link between the
// lower one and the foot.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;

// From the angles: joints, end position and pole.
void LimbForwardKinematics(LimbRecord& limb);

// From the end position: angles and joints. An end out of reach is moved within reach.
void SolveLimbIK(LimbRecord& limb);
// The same with the bend plane first turned about the line from root to end; the end is left as it is.
void SolveLimbIKSwivel(LimbRecord& limb, float swivel);
// Turns the bend plane to the angle given, measured from a pole along z.
void SolveLimbIKFromUpPole(LimbRecord& limb, float swivel);
// The direction that a horse link takes when nothing else is known: a little further bent than the leg.
void ResetHorseDirection(LimbRecord& leg);
constexpr float kHorseAngle = 0.3f;  // how much further
// How far knee and horse link are turned from where a leg takes them by itself, which depends on nothing but
// its end. A horse link that can't go there isn't turned.
struct LegTurns {
    float knee = 0;   // about the line from hip to end
    float horse = 0;  // in the bend plane
};
LegTurns GetLegTurns(LimbRecord& leg);
void SolveLegIK(LimbRecord& leg, const LegTurns& turns);
// From its pose to another end: the leg turns there as a whole. To reach farther, knee and horse link
// straighten together. Else the knee would snap straight first, while the horse link is still bent.
void MoveLegEnd(LimbRecord& leg, const Point& end);
// Moves the end nearer or farther in its direction, until the middle joint has the angle.
void SetLimbBendAngle(LimbRecord& limb, float bend);

// Takes the joints and angles from the matrix of a link: 0 upper, 1 lower, 2 horse link. The link runs along
// the matrix's x axis and bends about its z axis.
void SetLimbLinkFromMatrix(LimbRecord& limb, const Matrix& linkMatrix, int link);
// Takes the bend angle and the pole from the joints; a straight limb keeps its pole. The second form takes
// the link lengths too.
void ComputeLimbBendFromJoints(LimbRecord& limb);
void MeasureLimbFromJoints(LimbRecord& limb);
// Builds the local matrix of a link from the joints and the pole.
void BuildLimbLinkMatrix(LimbRecord& limb, int link);

void InitLimbPose(LimbRecord& limb, float rootX, float rootZ);  // of a new or rebuilt limb
void SetDefaultLegPose(LimbRecord& leg);                        // from which a step is generated

float GetStraightLength(const LimbRecord& limb);  // of all links that it has

// The wrist or ankle in the world, behind a horse link its end.
Point GetLimbEndPosition(const LimbRecord& limb);

// Blends the angles of two keys into the current posture.
void BlendLimbKeys(LimbRecord& limb, int from, int to, float t);
// Blends the angles and the hand or foot rotation; bothAngles adds the horse link's.
void BlendLimbKeyRecords(float t, bool bothAngles, const LimbKeyRecord& a, const LimbKeyRecord& b,
                         LimbKeyRecord& out);

// Footstep phase, gait and IK space of the current posture at a time.
void UpdateLimbKeyStateAtTime(const SkeletonRecord& record, LimbRecord& limb, int time);

}  // namespace kavel
