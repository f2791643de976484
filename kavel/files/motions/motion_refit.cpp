/*
 * Fits motion that was made for one figure to the figure that the rig has now. It first finds out
 * whether anything differs, then refits free form or footstep motion in its own way, and puts what
 * limbs hold back in place. Old files get their link tracks, and the shared FileVersion ends as
 * the newest one.
 */
#include "kavel/files/motions/motion_refit.h"

#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/other_figure.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/files/motions/held_places.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

// A motion of somebody without a tail. One who has a tail held it still.
bool LacksTailMotion(const SkeletonRecord& record) {
    // Files from before kFigureVersion have no figure to ask, and count as made without a tail.
    const bool hadTail =
        fileReading.FileVersion >= kFigureVersion && GetLinkCount(GetFileFigureRecord(), part::Tail) > 0;
    return GetLinkCount(record, part::Tail) > 0 && record.tail.keys.records.empty() && !hadTail;
}

// The way on which feet roll and slide over their footsteps has handles in legs that turn by angles.
void GrowLegPivotTangents(SkeletonRecord& record, float alongGround, float upwards) {
    // Heights always grow with the legs, but distances on the ground only if strides are scaled: a
    // ratio of 1.25 without scaling gives 1, 1.25, 1.
    for (LimbRecord& leg : record.legs)
        for (int k = 0; k < int(leg.keys.records.size()); ++k)
            MovePivotTangents(leg.keys, k, AffineScale(alongGround, upwards, alongGround));
}

// Very old files have one link track in each track.
void JoinLinkTracks(SkeletonRecord& record, bool withTail) {
    for (int id = 0; id < part::StandardCount; ++id) {
        KeyTrack* track = id != part::Tail || withTail ? GetPartKeyTrack(record, id) : nullptr;
        for (int k = 0; track && k < track->GetNumKeys(); ++k) track->AddKeyToAllLinkTracks(k);
    }
}

}  // namespace

void RefitMotionToFigure(SkeletonRecord& record, const FormerFigure& former, KavMaster* master, bool scaleAll,
                         bool zeroFootHeight) {
    constexpr int FIRST_WITH_LINK_TRACKS = 15;
    // Asked before the sway is made, since that gives the tail keys, and kept for JoinLinkTracks,
    // which then passes the tail over.
    const bool getsSway = LacksTailMotion(record);
    if (getsSway) SwayNewTail(record);

    const float ratio = LegRatio(record, former);
    // Motion that already starts at exactly 0 needs no refit just for the ground.
    const bool standsAtZero =
        !record.freeForm && record.footsteps.count > 0 && GetStartHeight(record.footsteps) == 0;
    const bool isOther = (zeroFootHeight && !standsAtZero) || fileReading.FileVersion < kRefittedVersion ||
                         DoLegsDiffer(record, former);
    // Takes the held places before the refit changes the keys. Fit brings them back afterwards.
    const HeldPlaces held(record, former, master);
    const auto resetArms = [&] {
        for (LimbRecord& arm : record.Arms()) ResetLimbKeys(master, record, arm, false);
    };
    if (record.freeForm) {
        // Free form motion is also refitted if only the root has moved.
        if (isOther || !IsOne(ratio) || IsRootMoved(record, former, ratio)) {
            RefitAnimationToFigure(record, former, scaleAll, zeroFootHeight);
            held.Fit(record, scaleAll);
            if (master) {
                for (LimbRecord& leg : record.legs) UpdateFirstIKKey(record, *master, leg);
                resetArms();
            }
        }
    } else {
        if (isOther || !IsOne(ratio)) {
            RefitMotionAfterFigureChange(record, former, scaleAll, zeroFootHeight);
            held.Fit(record, scaleAll);
            GrowLegPivotTangents(record, scaleAll ? ratio : 1, ratio);
            resetArms();
        }
        NoteReadKeys(record);
    }
    // Has to come before FileVersion is overwritten below: version 14 gets the link tracks, 15
    // doesn't.
    if (fileReading.FileVersion < FIRST_WITH_LINK_TRACKS) JoinLinkTracks(record, !getsSway);
    // Changed only now, as the branches above depend on it.
    if (record.footsteps.count > 0 || !RecordHasKeys(record)) record.freeForm = 0;
    fileReading.FileVersion = kNewestFileVersion;  // the motion is as today's
}

}  // namespace kavel
