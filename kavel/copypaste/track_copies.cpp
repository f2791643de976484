/*
 * Replaces the keys of one part in a rig by those of another rig and, on demand, turns them over
 * to the other side. The entry point at the end finds the target part and splits the work. A limb
 * is copied, mirrored and reset in one go, while other parts are copied first and then mirrored
 * where they lie in the destination. The source is only read. Rotations, Euler angles and tangents
 * describe the same motion side by side, so mirroring has to change them together.
 */
#include "kavel/copypaste/track_copies.h"

#include <algorithm>

#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/plugin/keying/limb_key_reset.h"

namespace kavel {
namespace {

// The corners of the sole that lie outwards on one foot lie inwards on the other.
constexpr int kMirroredSolePivots[kSolePivots] = {0, 3, 2, 1, 6, 5, 4};

// "part" names the limb in the source and "targetPart" the one in the destination; they differ
// when mirroring. The mirroring block is for legs: an arm goes from Assign straight to the reset.
void CopyLimbTrack(SkeletonRecord& destination, const SkeletonRecord& source, int part, int targetPart,
                   bool mirror, KavMaster* master) {
    // When either rig has no arms, the destination's keys stay as they were.
    if (IsArmGroupPartId(part) && (!destination.armCount || !source.armCount)) return;
    LimbRecord& limb = *GetLimbRecordOfPart(destination, targetPart);
    const LimbRecord& other = *GetLimbRecordOfPart(source, part);
    LimbKeyList& list = limb.keys;
    list.Assign(other.keys);
    if (mirror && IsLegGroupPartId(part)) {
        // Places on footsteps count in lengths of the leg.
        const float ratio = other.totalLength / limb.totalLength;
        for (LimbKeyRecord& key : list.records.EditAll()) {
            // The clamp keeps the table index in range. Pivot 1 becomes 3 and 3 becomes 1, so
            // mirroring twice gives the first pivot again.
            key.solePivot = kMirroredSolePivots[std::clamp(key.solePivot, 0, kSolePivots - 1)];
            // With a source leg of 80 and a target leg of 100 the ratio is 0.8: a point at 0.5 leg
            // lengths goes to 0.4, which is 40 units in both.
            key.footstepPoint *= ratio;
            key.footstepPoint.z = -key.footstepPoint.z;
            key.keyedPosition *= ratio;
            key.pose.footstepRotation = Mirrored(key.pose.footstepRotation);
            key.pose.rotation = Mirrored(key.pose.rotation);
            key.pose.euler = MirrorEulerAngles(key.pose.euler, list.eulerOrder);
            // Derived from the rotation mirrored above and the destination's own centre of mass,
            // so it has to come after both are known.
            key.pose.orientation = MatrixMultiplyQuat(destination.comMatrix, key.pose.rotation);
        }
        const int leg = targetPart & ~2;
        MirrorLinkTangents(destination, leg, GetLinkCount(destination, leg) - 1);
        // Neighbouring quaternions must lie in one hemisphere, or interpolation between them takes
        // the long way round.
        list.EnforceQuatContinuity();
        list.EnforceLinkQuatContinuity();
    }
    // What held the limb of the other side does not hold this one. Keys of a layer hold nothing.
    ResetLimbKeys(master, destination, limb, mirror && !destination.layerBelow);
}

// The neck's angles lie in one flat array, three to a link: a valueCount of 6 means links 0 and 1.
void MirrorHeadKeys(SkeletonRecord& record) {
    HeadKeyList& list = record.headKeys;
    for (HeadKeyRecord& key : list.records.EditAll()) {
        MirrorHeadKey(key);
        key.euler = MirrorEulerAngles(key.euler, list.eulerOrder);
        for (int link = 0; link < key.neck.valueCount / 3; ++link)
            Store(MirrorEulerAngles(LoadVec(key.neck.eulers + 3 * link), list.eulerOrder),
                  key.neck.eulers + 3 * link);
    }
    list.EnforceQuatContinuity();
}

void MirrorKeys(SkeletonRecord& record, int part) {
    // Head and neck share one key list, so either id mirrors both. The head's tangents are done
    // here, and "part" is then set to the neck for the loop at the end.
    if (part == part::Head || part == part::Neck) {
        MirrorHeadKeys(record);
        MirrorLinkTangents(record, part::Head, 0);
        part = part::Neck;
    } else if (part == part::Pelvis) {
        for (PelvisKeyRecord& key : record.pelvisKeys.records.EditAll()) {
            key.rotation = Mirrored(key.rotation);
            key.euler = MirrorEulerAngles(key.euler, record.pelvisKeys.eulerOrder);
        }
    } else if (ChainRecord* chain = IsChainPartId(part) ? GetChainRecord(record, part) : nullptr) {
        for (ChainKeyRecord& key : chain->keys.records.EditAll())
            MirrorChainKey(key, chain->entryCount, chain->keys.eulerMode, chain->keys.eulerOrder);
        chain->keys.EnforceLinkQuatContinuity();
    } else {
        // Keys of the remaining parts stay as they were copied, and their tangents too.
        return;
    }
    for (int link = 0; link < GetLinkCount(record, part); ++link) MirrorLinkTangents(record, part, link);
}

void CopyTrack(SkeletonRecord& destination, const SkeletonRecord& source, int part, int targetPart) {
    switch (part) {
        case part::Head:
        case part::Neck:
            destination.headKeys.Assign(source.headKeys);
            // The two necks may differ in their number of links, so each copied key is fitted to
            // the destination's neck.
            for (HeadKeyRecord& key : destination.headKeys.records.EditAll())
                FitLinks(key.neck, destination.neck, source.neck, destination.headKeys);
            return;
        case part::Pelvis: return destination.pelvisKeys.Assign(source.pelvisKeys);
        case part::Vertical: return destination.verticalKeys.Assign(source.verticalKeys);
        case part::Horizontal: return destination.horizontalKeys.Assign(source.horizontalKeys);
        case part::Turn: return destination.turnKeys.Assign(source.turnKeys);
        case part::Prop1:
        case part::Prop2:
        case part::Prop3:
            return destination.props[part - part::Prop1].keys.Assign(source.props[part - part::Prop1].keys);
        default: return CopyChainTrack(destination, source, part, targetPart);
    }
}

}  // namespace

void CopyPartTrack(SkeletonRecord& destination, const SkeletonRecord& source, int part, bool mirror,
                   KavMaster* master) {
    // Lives until the function returns, and so spans the copying as well as the mirroring.
    const SuspendedTangents suspended(destination);
    const int targetPart = mirror ? GetMirrorPart(destination, part, -1) : part;
    if (GetLimbRecordOfPart(destination, part)) {
        CopyLimbTrack(destination, source, part, targetPart, mirror, master);
    } else {
        CopyTrack(destination, source, part, targetPart);
        // CopyTrack has already put the keys in place, so the target part is mirrored, not the
        // source's.
        if (mirror) MirrorKeys(destination, targetPart);
    }
}

}  // namespace kavel
