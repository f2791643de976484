// What has to follow when the keys of an arm or a leg change.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct KeyTangents;
struct LimbKeyList;
struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;

// Marks each key of the track by how it holds the limb.
void UpdateLimbKeyTypes(LimbKeyList& list);

// Keys came before others, since they were moved, copied or pasted there. Those that stay planted where the
// key before them has the hand or foot no longer do when that is elsewhere now: it would jump there in a
// frame.
void FollowFormerPivots(SkeletonRecord& record, LimbRecord& limb);

// Everything but the digits.
void AssignLimbKeyBody(LimbKeyRecord& destination, const LimbKeyRecord& source);

// A pivot as curves show it, in the host's axes.
Vec ToCurveValues(const Point& pivot);
// Whether a held limb goes from one key to the other by the same pivot.
bool ShareKeysPivotPath(const LimbKeyList& list, int key, int neighbour);
// Tangents of the path that the pivot takes, for the keys from first to last and those beside them. False
// where the track keeps none.
enum class TangentSides { In = 1, Out = 2, Both = 3 };
bool ComputeLimbPivotTangents(LimbKeyList& list, int first, int last, TangentSides sides,
                              bool useHostDefaults);
// After the path was moved, or has grown. The handles of the body's path likewise.
void MovePivotTangents(LimbKeyList& list, int key, const Matrix& matrix);
void MovePathTangents(KeyTangents& tangents, const Matrix& matrix);

}  // namespace kavel
