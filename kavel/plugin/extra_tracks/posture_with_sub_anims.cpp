#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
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

}  // namespace

// The tracks are added to the posture that is made here: whoever asks a node meanwhile gets that one.
void EvaluatePostureWithSubAnims(SkeletonRecord& record, KavMaster& master, int time, int keyedPart) {
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    const int wasEdited = master.evaluation.isEdited;  // adding the tracks counts as an edit
    EvaluateSubAnims(master, time);
    EvaluatePosture(record, time);
    if (master.evaluation.extraTrackContribution) {
        RunForwardKinematics(record, true);
        PoseRigAt(master, time);  // only its place in the scene, now
        const WaitingTracks waiting(*master.evaluation.postMatrices, keyedPart);
        ApplySubAnimsToPosture(master, time);
    }
    master.evaluation.isEdited = wasEdited;
    master.evaluation.beingPosed = wasBeingPosed;
}

}  // namespace kavel
