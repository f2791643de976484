// Keys of the centre of mass: its path on the ground (horizontal), its height (vertical) and its heading and
// lean (turn).
//
// A key parameter is a key index plus the eased fraction of the way to the next key, as the track's
// GetEasedKeyParameter gives it. Directions and turns of the path are those on the ground.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct FootprintTrack;
struct HorizontalKeyList;
struct SkeletonRecord;
struct TurnKeyList;
struct VerticalKeyList;
struct VerticalKeyRecord;

// Where the path is. Only x and z are written, and nothing outside the keys.
void EvaluateHorizontalAtTime(const HorizontalKeyList& list, float keyParameter, Vec& position);
Point GetHorizontalPositionAtTime(const HorizontalKeyList& list, int time);

// How fast it goes: per frame, over the last 160 ticks, over the next 800. Each returns the length.
Point GetHorizontalVelocity(const HorizontalKeyList& list, int time);
float GetHorizontalSpeed(const HorizontalKeyList& list, int time);
float GetHorizontalDisplacementOverFrame(const HorizontalKeyList& list, int time, Vec& out);
float GetHorizontalDisplacementAhead(const HorizontalKeyList& list, int time, Vec& out);

// How it turns, from 0, straight on, to 1, a right angle or more.
struct PathTurn {
    float turn = 0;
    float incoming = 0;  // length of the segment before the key
    float outgoing = 0;
};
PathTurn PathTurnAtKey(const HorizontalKeyList& list, int key);
float PathTurnAtPoints(const Vec& before, const Vec& point, const Vec& after);
bool IsHorizontalPathTurnAtKey(const HorizontalKeyList& list, int key, float threshold);  // in radians

// Whether the body faces its direction of travel, by the turn. One that stays where it is has none.
bool IsFacingTravelDirection(const HorizontalKeyList& list, const TurnKeyList& turnList, float legLength,
                             int time);
void UpdateHorizontalKeyFacing(HorizontalKeyList& list, const TurnKeyList& turnList, float legLength);

// The body leans into the turns of its path, the more the faster it goes.
float LeanAngleAtKey(const HorizontalKeyList& list, int key, const Vec& facing);
void ComputeTurnLeanKeys(const HorizontalKeyList& list, TurnKeyList& turnList, float speedScale);

// Draws the path's inner keys towards their neighbours, the more the sharper the turn.
void SmoothHorizontalPath(HorizontalKeyList& list, float maximumStep, int first, int last);
// A point of the segment before the key, or with side 2 of the one behind it, that cuts the corner and stays
// near the key. Returns its distance from the key.
float PointOnPathNearKey(const HorizontalKeyList& list, int key, int time, int side, float maximumDistance,
                         Vec& out);
// Turns everything after a time about the vertical through the path there.
void RotateMotionAfter(HorizontalKeyList& list, TurnKeyList& turnList, int time, float angle);

// Keys that the generation of footstep motion may replace go, with the turn keys at their times.
void RemoveReplaceableHorizontalKeys(HorizontalKeyList& list, TurnKeyList& turnList, int first, int last,
                                     const FootprintTrack& footsteps);

// The offset is added to the source's positions.
void AppendHorizontalKeys(HorizontalKeyList& list, const HorizontalKeyList& source, const Vec& offset);
void InsertHorizontalKeysAt(const HorizontalKeyList& source, HorizontalKeyList& list, int time,
                            const Vec& offset);

// The height at a time, with what the keys say of the feet and of flights. Without keys only the record's
// current height is set.
void EvaluateVerticalAtTime(SkeletonRecord& record, const VerticalKeyList& list, VerticalKeyRecord& out,
                            int time);
void EvaluateVerticalPair(const VerticalKeyList& list, float keyParameter, float* comHeight, float* height);

// Locks the vertical keys at which the feet on the ground change.
void UpdateVerticalKeyMarks(VerticalKeyList& list);
void InsertVerticalKeysAt(const VerticalKeyList& source, VerticalKeyList& list, int time);
// The phase of a foot where one motion ends in phase a and the next one begins in phase b.
int CombineFootStates(int a, int b);

// Files. Vertical keys are stored leg by leg; the first leg makes the keys.
void WriteHorizontalKeys(const HorizontalKeyList& list);
void ReadHorizontalKeys(HorizontalKeyList& list);
void WriteVerticalKeys(const VerticalKeyList& list, int leg);
void ReadVerticalKeys(VerticalKeyList& list, int leg);

}  // namespace kavel
