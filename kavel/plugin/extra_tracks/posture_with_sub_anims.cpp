#include <algorithm>
#include <utility>

#include "kavel/engine/editing/part_rekeying.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/mocap/key_reduction.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "kavel/plugin/transforms/post_mat_manager.h"

namespace kavel {
namespace {

// The extra tracks of a part wait, with those of the part that shares its keys.
class WaitingTracks {
  public:
    WaitingTracks(PostMatManager& links, int part) {
        int limb = 0, digits = 0;
        if (GetLimbGroupParts(part, &limb, &digits)) {
            Suspend(links, limb);
            Suspend(links, digits);
        } else if (part == part::Head || part == part::Neck) {
            Suspend(links, part::Head);
            Suspend(links, part::Neck);
        } else if (part >= 0) {
            Suspend(links, part == part::Vertical ? int(part::Horizontal) : part);
        }
    }
    ~WaitingTracks() {
        for (int i = 0; i < count; ++i) *marks[i] = former[i];
    }
    WaitingTracks(const WaitingTracks&) = delete;
    WaitingTracks& operator=(const WaitingTracks&) = delete;

  private:
    void Suspend(PostMatManager& links, int part) {
        PostMatManager::PartValues* values = links.Part(part);
        if (!values) return;
        marks[count] = &values->movedLinks;
        former[count++] = std::exchange(values->movedLinks, 0);
    }

    unsigned* marks[2] = {};
    unsigned former[2] = {};
    int count = 0;
};

// The tracks are added to the posture that is made here: whoever asks a node meanwhile gets that one.
template <typename Pose>
void PoseWithTracksOfOthers(SkeletonRecord& record, KavMaster& master, int time, int keyedPart,
                            Pose pose) {
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    const int wasEdited = master.evaluation.isEdited;  // adding the tracks counts as an edit
    EvaluateSubAnims(master, time);
    pose();
    if (master.evaluation.extraTrackContribution) {
        RunForwardKinematics(record, true);
        PoseRigAt(master, time);  // only its place in the scene, now
        const WaitingTracks waiting(*master.evaluation.postMatrices, keyedPart);
        ApplySubAnimsToPosture(master, time, nullptr);
    }
    master.evaluation.isEdited = wasEdited;
    master.evaluation.beingPosed = wasBeingPosed;
}

// As the rig shows it, but for the extra tracks of the limb itself.
LimbKeyRecord PoseLimbBetweenOthers(KavMaster& rig, int part, int time) {
    UpdateIKObjectMatrices(rig, time);
    SkeletonRecord& record = *rig.records.record;
    PoseWithTracksOfOthers(record, rig, time, part, [&] { SelectPostureSource(rig, time); });
    return GetLimbRecordOfPart(record, part)->current;
}

// Clips that go over into each other may take a limb along with the body at a moment when one of them holds
// it.
bool IsWhereHeld(const SkeletonRecord& shown, int part, const LimbKeyRecord& key) {
    constexpr float kStays = 0.01f;  // of the limb's length
    const LimbRecord& limb = *GetLimbRecordOfPart(shown, part);
    const Point end = LimbPointToLocal(limb, shown.rootMatrix, limb.baseWorld * limb.current.endPosition);
    return Distance(end, key.ikTarget) < kStays * limb.totalLength;
}

// Where it holds nothing.
template <typename Pose>
void KeyFreeLimbAnew(SkeletonRecord& motion, int part, Pose pose) {
    LimbRecord& limb = *GetLimbRecordOfPart(motion, part);
    if (!PartExists(motion, part)) return;
    for (size_t k = 0; k < limb.keys.records.size(); ++k) {
        const Key key = limb.keys.track->keys[k];
        if (HoldsPlace(limb.keys.records[k])) continue;
        pose(limb, key.time);
        RunForwardKinematics(motion, true);
        SetPartKeyAtTime(motion, part, key.time, SetKeyOnly, key.linkTracks);
    }
    limb.keys.EnforceQuatContinuity();
    limb.keys.EnforceLinkQuatContinuity();
}

}  // namespace

void EvaluatePostureWithSubAnims(SkeletonRecord& record, KavMaster& master, int time, int mode, int keyedPart) {
    PoseWithTracksOfOthers(record, master, time, keyedPart,
                           [&] { EvaluatePosture(record, time, mode); });
}

void BendLimbsForExtraTracks(SkeletonRecord& motion, KavMaster& rig, int start) {
    if (!HasExtraTracks(rig)) return;
    for (int part : kLimbs) {
        LimbRecord& bent = *GetLimbRecordOfPart(motion, part);
        for (int k = 0; k < int(bent.keys.records.size()); ++k) {
            if (!HoldsPlace(bent.keys.records[k])) continue;
            const LimbKeyRecord pose =
                PoseLimbBetweenOthers(rig, part, bent.keys.track->keys[k].time + start);
            if (IsWhereHeld(*rig.records.record, part, bent.keys.records[k]))
                BendHeldKey(bent, k, pose);
            else
                FreeLimbKey(bent.keys.records.Edit(k));
        }
        KeyFreeLimbAnew(motion, part, [&](LimbRecord& limb, int time) {
            LimbKeyRecord pose = PoseLimbBetweenOthers(rig, part, time + start);
            EvaluatePosture(motion, time, 1);
            pose.footstepPhase = limb.current.footstepPhase;
            pose.gait = limb.current.gait;
            CarryLimbState(limb.current, pose);
            limb.current = pose;
            LimbForwardKinematics(limb);
        });
    }
    const auto hasFewKeys = [&](int part) {
        const KeyTrack& keys = *GetLimbRecordOfPart(motion, part)->keys.track;
        const int count = keys.GetNumKeys();
        return count > 0 && keys.GetLastKeyTime() - keys.GetFirstKeyTime() >= count * KavGetTicksPerFrame();
    };
    if (std::ranges::none_of(kLimbs, hasFewKeys)) return;
    // Between these they would go another way.
    SkeletonRecord everyFrame(true, false);
    CopyWithoutKeys(everyFrame, motion);
    for (int part : kLimbs) {
        const auto poseAt = [&](int time) -> const SkeletonRecord& {
            PoseLimbBetweenOthers(rig, part, time + start);
            return *rig.records.record;
        };
        KeyPartInEveryFrame(everyFrame, part, *GetLimbRecordOfPart(motion, part)->keys.track, poseAt);
    }
    PutBackMissingKeys(motion, everyFrame, true, [&](int part, int time) {
        const OtherRecord played(rig, motion);
        PoseWithTracksOfOthers(motion, rig, time + start, part,
                               [&] { EvaluatePosture(motion, time, 1); });
    });
    RestoreLinkDimensions(*rig.evaluation.postMatrices, motion, rig);
}

void LetFeetForgetExtraTracks(SkeletonRecord& motion, KavMaster& rig) {
    if (!HasExtraTracks(rig)) return;
    for (int part : {part::LeftLeg, part::RightLeg})
        KeyFreeLimbAnew(motion, part, [&](LimbRecord&, int time) {
            PoseLimbBetweenOthers(rig, part, time);
            Matrix3 foot;
            GetLinkTransform(*rig.records.record, part, GetLinkCount(motion, part) - 1, foot);
            EvaluatePosture(motion, time, 1);
            RunForwardKinematics(motion, true);
            PutLimbEnd(motion, part, foot);
        });
}

}  // namespace kavel
