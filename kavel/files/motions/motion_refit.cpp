#include "kavel/files/motions/motion_refit.h"

#include <memory>

#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/upper_body_generation.h"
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

std::unique_ptr<FormerFigure>& FigureOfFile() {
    static std::unique_ptr<FormerFigure> figure;
    return figure;
}

// A motion of somebody without a tail. One who has a tail held it still.
bool LacksTailMotion(const SkeletonRecord& record) {
    const bool hadTail =
        fileReading.FileVersion >= kFigureVersion && GetLinkCount(GetFileFigureRecord(), part::Tail) > 0;
    return GetLinkCount(record, part::Tail) > 0 && record.tail.keys.records.empty() && !hadTail;
}

// The way on which feet roll and slide over their footsteps has handles in legs that turn by angles.
void GrowLegPivotTangents(SkeletonRecord& record, float alongGround, float upwards) {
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

const FormerFigure& StoreFormerFigure(const SkeletonRecord& record) {
    FigureOfFile() = std::make_unique<FormerFigure>(record);
    FormerFigure& former = *FigureOfFile();
    if (fileReading.FileVersion >= kFigureVersion) return former;
    // Of the figure of older files only the length of the legs is known: the rig's own, as small or large.
    former.bendsKneesBack = DoLegKeysBendBack(record);
    const float ratio = RatioTo(record.legs[0].totalLength, record.footsteps.refLegLength);
    for (LimbRecord& leg : former.legs) {
        Store(LoadVec(leg.linkLength) * ratio, leg.linkLength);
        leg.totalLength *= ratio;
        for (float& size : leg.hand.size) size *= ratio;
    }
    for (float& length : former.armLengths) length *= ratio;
    former.rootOffset *= ratio;
    return former;
}

void RefitMotionToFigure(SkeletonRecord& record, KavMaster* master, bool scaleAll, bool zeroFootHeight,
                         bool force) {
    constexpr int FIRST_WITH_LINK_TRACKS = 15;
    if (!FigureOfFile()) StoreFormerFigure(record);
    const FormerFigure& former = *FigureOfFile();
    const bool getsSway = LacksTailMotion(record);
    if (getsSway) GenerateTailSwayKeys(record);

    const float ratio = LegRatio(record, former);
    const bool standsAtZero =
        !record.freeForm && record.footsteps.count > 0 && GetStartHeight(record.footsteps) == 0;
    const bool isOther = (zeroFootHeight && !standsAtZero) || force || DoLegsDiffer(record, former);
    const HeldPlaces held(record, former, master);
    const auto resetArms = [&] {
        for (LimbRecord& arm : record.Arms()) ResetLimbKeys(master, record, arm, false);
    };
    if (record.freeForm) {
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
        } else if (fileReading.FileVersion < FIRST_WITH_WHOLE_MOTION) {
            UpdateAllFootstepMotion(record);
        }
        NoteReadKeys(record);
    }
    if (fileReading.FileVersion < FIRST_WITH_LINK_TRACKS) JoinLinkTracks(record, !getsSway);
    if (record.footsteps.count > 0 || !RecordHasKeys(record)) record.freeForm = 0;
    fileReading.FileVersion = kNewestFileVersion;  // the motion is as today's
}

}  // namespace kavel
