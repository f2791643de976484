/*
 * Gives a clip's motion the sizes of the mix for as long as a SizesOfMix lives, and its own back
 * afterwards. The constructor notes the keys near the time that hold a place, applies the clip's
 * extra tracks and poses the limbs, then puts in the sizes of the mix and poses them again. The
 * difference between the two poses is used to bend the held keys, so that held ends keep their
 * place in spite of the new sizes. Layers are changed in place, with old numbers in kept and old
 * keys in heldKeys.
 */
#include "kavel/mixer/sizes_of_mix.h"

#include <set>
#include <utility>

#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/hostmixer/value_blending.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/clip_extra_tracks.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

SizesOfMix::SizesOfMix(KavMaster& rig, const MXclip& clip, SkeletonRecord& mix, int time)
    : motion(clip.Motion()) {
    FindHeldKeys(time);
    FindHeldEnds(rig, clip);
    AddOwnTracks(rig, clip, time);
    // The pose with the motion's own sizes has to be taken before those of the mix go in below. It
    // serves only to bend held keys, so it is skipped when there are none.
    const LimbBases keyed = heldKeys.empty() ? LimbBases() : PoseLimbs(time);
    for (SkeletonRecord& layer : LayersOf(motion))
        for (int part = -1; NextPartId(mix, part);) {
            if (Vec* own = FindPartBaseOffset(layer, part)) Take(*FindPartBaseOffset(mix, part), *own);
            for (int link = 0; link < CountAllLinks(mix, part); ++link) {
                const LinkSizeFields own = FindLinkSizes(layer, part, link),
                                     size = FindLinkSizes(mix, part, link);
                if (!own || !size) continue;
                Take(*size.length, *own.length);
                Take(*size.width, *own.width);
                Take(*size.depth, *own.depth);
            }
        }
    if (heldKeys.empty()) return;
    const LimbBases shown = PoseLimbs(time);
    // The product takes a point from the limb's base as keyed, through the world, to its base as
    // shown.
    for (const HeldKey& key : heldKeys) BendHeldKey(key, InverseRigid(shown[key.limb]) * keyed[key.limb]);
}

SizesOfMix::~SizesOfMix() {
    PutBack();
    // Keys go back by index, so none may be inserted into or removed from these tracks while the
    // object lives.
    for (const HeldKey& key : heldKeys) key.record->keys.records.Edit(key.i) = key.own;
}

// The matrices are copied out because the constructor needs two poses of the same motion side by
// side.
SizesOfMix::LimbBases SizesOfMix::PoseLimbs(int time) {
    const SkeletonRecord& posture = PoseWholeMotion(motion, time);
    LimbBases bases;
    for (std::size_t i = 0; i < kLimbs.size(); ++i)
        bases[i] = GetLimbRecordOfPart(posture, kLimbs[i])->baseWorld;
    return bases;
}

void SizesOfMix::AddOwnTracks(KavMaster& rig, const MXclip& clip, int time) {
    ForEachExtraTrack(rig, clip, [&](int part, int link, Control& track) {
        const TrackNumbers value = ReadController(track, time);
        for (SkeletonRecord& layer : LayersOf(motion)) AddToOwn(layer, part, link, value);
    });
}

void SizesOfMix::AddToOwn(SkeletonRecord& layer, int part, int link, const TrackNumbers& value) {
    const LinkSizeFields sizes = FindLinkSizes(layer, part, link);
    if (const auto* scale = std::get_if<ScaleValue>(&value); scale && sizes) {
        Take(*sizes.length * scale->s.x, *sizes.length);
        Take(*sizes.width * scale->s.y, *sizes.width);
        Take(*sizes.depth * scale->s.z, *sizes.depth);
    }
    if (const auto* move = std::get_if<Point3>(&value); move && MovesBase(part, link))
        if (Vec* const offset = FindPartBaseOffset(layer, part))
            Take(*offset + Vec{move->x, move->y, move->z}, *offset);
}

void SizesOfMix::FindHeldKeys(int time) {
    for (std::size_t limb = 0; limb < kLimbs.size(); ++limb)
        for (SkeletonRecord& layer : LayersOf(motion)) {
            LimbRecord& record = *GetLimbRecordOfPart(layer, kLimbs[limb]);
            const KeyTrack& track = *record.keys.track;
            if (record.keys.records.empty()) continue;
            // A set, because the four keys around the time can be the same for several link
            // tracks, and each key must be held only once.
            std::set<int> near;
            for (int linkTrack = 0, tracks = track.separateTracks ? track.linkTrackCount : 1;
                 linkTrack < tracks; ++linkTrack) {
                const KeySegment at = track.GetLinkTrackSegment(time, linkTrack);
                near.insert({at.previous, at.first, at.second, at.following});
            }
            for (int i : near)
                if (const LimbKeyRecord& own = record.keys.records[std::size_t(i)]; HoldsPlace(own))
                    heldKeys.push_back({limb, &record, std::size_t(i), own, own.endPosition});
        }
}

// Keys with an ikBlend of 1 take their end from the IK target, as posed at the key's own time and
// seen from the limb's base, instead of the stored endPosition. Keys at the same time share one
// pose.
void SizesOfMix::FindHeldEnds(KavMaster& rig, const MXclip& clip) {
    std::set<int> times;
    for (const HeldKey& key : heldKeys)
        if (key.own.ikBlend == 1) times.insert(key.Time());
    for (const int time : times) {
        AddOwnTracks(rig, clip, time);
        PoseWholeMotion(motion, time);
        for (HeldKey& key : heldKeys)
            if (key.Time() == time && key.own.ikBlend == 1)
                key.end = InverseRigid(key.record->baseWorld) * key.record->current.ikTarget;
        // Undoes the track values of this time before the next are applied. Otherwise scales would
        // multiply: a length of 10 scaled by 1.2 twice would become 14.4.
        PutBack();
    }
}

void SizesOfMix::BendHeldKey(const HeldKey& key, const Matrix& way) {
    LimbRecord& limb = *key.record;
    // SolveLimbIK works on limb.current, so the key is swapped in, solved and stored, and the pose
    // that was there is put back at the end.
    const LimbKeyRecord shown = std::exchange(limb.current, key.own);
    // If end is at 10 and way takes it to 14, an ikBlend of 0 keeps 10, 0.5 gives 12 and 1 gives
    // 14.
    limb.current.endPosition = Lerp(key.end, way * key.end, key.own.ikBlend);
    SolveLimbIK(limb);
    if (limb.keys.eulerMode) RefreshLimbEulerValues(limb, limb.current, key.Time());
    limb.keys.records.Edit(key.i) = std::exchange(limb.current, shown);
}

void SizesOfMix::PutBack() {
    // Newest first, so that a number taken twice ends at its oldest value: a length of 10, made 12
    // by a track and then 9 by the mix, goes back to 12 and then to 10.
    for (; !kept.empty(); kept.pop_back()) *kept.back().first = kept.back().second;
}

void SizesOfMix::Take(const Vec& value, Vec& own) {
    for (int axis = 0; axis < 3; ++axis) Take(value[axis], own[axis]);
}

}  // namespace kavel
