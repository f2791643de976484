// The tangent handles of keys that interpolate by angles, and what follows for a part when its rotation mode
// changes. Only tracks that keep tangents have handles.
#pragma once

#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/math/values.h"

namespace kavel {

struct NewKeys;
struct SkeletonRecord;
enum class TangentSides;  // limb_key_upkeep.h

// Handles of one link, for the keys from first to last and those that lie beside them. New keys take the
// host's default types. False when nothing was done.
bool ComputeKeyTangents(SkeletonRecord& record, int first, int last, int part, int link, TangentSides sides,
                        bool newKeys);
// The same with the path of a held hand or foot.
bool RecomputeKeyTangentsInRange(SkeletonRecord& record, int part, int link, int first, int last,
                                 TangentSides sides, bool newKeys);

// All keys of a part, and of the part that shares its track.
void RecomputePartTangents(SkeletonRecord& record, int part, bool newKeys);

// Around one key, after it was set. Nothing happens while the record's tangents are suspended.
void RecomputeLinkKeyTangentsAtTime(SkeletonRecord& record, int part, LinkTrackSet linkTracks, int key,
                                    bool newKey);

// Key setting leaves the tangents alone for as long as this lives.
class SuspendedTangents {
  public:
    explicit SuspendedTangents(SkeletonRecord& record);
    ~SuspendedTangents();
    SuspendedTangents(const SuspendedTangents&) = delete;
    SuspendedTangents& operator=(const SuspendedTangents&) = delete;

  private:
    SkeletonRecord& record;
    unsigned char wereSuspended;
};

// Of all keys of a link whose angles were mirrored, or of the body's path.
void MirrorLinkTangents(SkeletonRecord& record, int part, int link);
// Of the body's path, which this matrix has turned from a key on.
void TurnPathTangents(SkeletonRecord& record, const Matrix& matrix, int firstKey = 0);
// Of its way over the ground, or up and down, that has become so many times as long; or of an extra chain's
// beginning.
void ScalePathTangents(SkeletonRecord& record, int part, float factor);

// Makes the angles of all keys of a part follow their rotations, and gives these keys new handles, which
// count as drawn by hand. A part that had no angles before goes on as its keys' tension led it. Whole turns
// between two keys are lost.
void RefreshPartKeys(SkeletonRecord& record, int part, bool hadAngles);
// The same without new tangents, if the part is in Euler mode. Only on the way to new keys whole turns are
// lost.
void RefreshEulerPart(SkeletonRecord& record, int part, const NewKeys& newKeys);
void RefreshEulerParts(SkeletonRecord& record, const NewKeys& newKeys);  // all of them

}  // namespace kavel
