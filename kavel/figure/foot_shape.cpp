// Where the ankle stands on the foot.
#include "kavel/figure/foot_shape.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_changes.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/post_mat_manager.h"

namespace kavel {

// The foot keeps its length, and the toes their places on it.
void SetLegAnkleAttach(KavMaster& rig, float attachment, int leg) {
    // Leg 0 is the right one and 1 the left, as the choice of node further down shows.
    if (!rig.records.record || leg < 0 || leg > 1) return;
    SkeletonRecord& record = *rig.records.record;
    HandFootRecord& foot = record.legs[leg].hand;
    float& front = foot.size[FrontLength];
    float& heel = foot.size[HeelLength];
    // The former front must be copied, as front is a reference into the record and is overwritten
    // before the toes need the old value.
    const float length = heel + front, formerFront = front;
    if (!(length > 0)) return;
    // Attachment is the heel's share of the length: with a length of 10, 0.25 gives a heel of 2.5
    // and a front of 7.5.
    heel = length * attachment;
    front = length * (1 - attachment);

    INode* node = GetLastNode(rig, leg == 0 ? part::RightLeg : part::LeftLeg);
    if (SkelObject* mesh = GetSkelObject(node)) mesh->SetDimensions(heel, front);
    UpdateHandFootBaseMatrix(foot, record.scaledDisplay != 0);
    // If the front grows from 6 to 7.5, each toe's base moves 1.5 along y, so its distance from
    // the front end stays the same.
    for (int toe = 0; toe < foot.digitCount; ++toe) foot.digits[toe].base.origin.y += front - formerFront;
    if (record.figureMode) rig.figure.figureRestructured = 1;
    StoreLinkDimensions(*rig.evaluation.postMatrices, record);
    RunForwardKinematics(record, true);
    INode* centre = rig.GetNode(part::Horizontal, 0);
    centre ? NotifyNodeChanged(centre)
           : void(rig.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED));
}

}  // namespace kavel
