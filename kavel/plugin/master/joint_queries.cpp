// A rig read as a common skeleton: what a link hangs from, and the joints that the rig keeps as single
// values.
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr bool IsArm(int part) {
    return part == part::LeftArm || part == part::RightArm;
}
constexpr bool IsLeg(int part) {
    return part == part::LeftLeg || part == part::RightLeg;
}

// Null both for a missing node and for one without a parent.
INode* ParentOf(KavMaster& master, int part, int link) {
    INode* node = master.GetNode(part, link);
    return node ? node->Parent() : nullptr;
}

INode* Centre(KavMaster& master) {
    return master.GetNode(part::Horizontal, 0);
}

// Null where a link turns with its own parent. Spine, neck, legs and the upper arm keep their turn while what
// they hang from turns.
INode* SpecialRotationParent(KavMaster& master, int part, int link) {
    // The clavicle goes by the last spine link: with 4 of them, by link 3.
    if (IsArm(part) && link == 0) return master.GetNode(part::Spine, master.GetNumLinks(part::Spine) - 1);
    // The conditional takes the whole chain of tests as its condition. Spine, neck and legs are
    // free at link 0; for other parts only an arm's link 1 is.
    const bool isFree =
        part == part::Spine || part == part::Neck || IsLeg(part) ? link == 0 : IsArm(part) && link == 1;
    return isFree ? Centre(master) : nullptr;
}

// Applies to first links alone. The neck has a special parent for its rotation but none here, so
// its position is told from the node it hangs from.
INode* SpecialPositionParent(KavMaster& master, int part, int link) {
    if (link != 0) return nullptr;
    if (part == part::Spine) return Centre(master);
    if (IsArm(part)) return master.GetNode(part::Spine, master.GetNumLinks(part::Spine) - 1);
    return IsLeg(part) ? master.GetNode(part::Pelvis, 0) : nullptr;
}

// The record then holds the posture of that time. False without the node.
bool PoseAt(KavMaster& master, int part, int link, int t) {
    INode* node = master.GetNode(part, link);
    // The matrix is dropped. It is asked for because evaluating the node is what poses the record.
    if (node) node->WorldMatrix(t);
    return node && master.records.record;
}

// How far a key of a limb holds on to its target, or one of the head turns to its own.
float TargetBlend(const SkeletonRecord& record, int part, int key) {
    // Neither the limb record nor the key index is checked here. GetIKActive lets in only limbs
    // and the head, and takes its keys from the part's own track.
    return part == part::Head ? record.headKeys.records[key].headBlend
                              : GetLimbRecordOfPart(record, part)->keys.records[key].ikBlend;
}

}  // namespace

int KavMaster::MaxNumNodes() {
    return part::StandardCount;
}

int KavMaster::MaxNumLinks() {
    return kMaxLinks;
}

bool KavMaster::GetIdLink(INode* node, int& part, int& link) {
    // A dummy belongs to the rig but still gives false, so part and link mean something only after
    // true.
    return GetNodePartLink(*this, node, part, link) && !IsDummyPartId(part);
}

Control* KavMaster::GetHorizontalControl() {
    return GetPartController(*this, part::Horizontal, 0);
}

Control* KavMaster::GetVerticalControl() {
    return GetPartController(*this, part::Vertical, 0);
}

Control* KavMaster::GetTurnControl() {
    return GetPartController(*this, part::Turn, 0);
}

INode* KavMaster::GetRotParentNode(int part, int link) {
    // Callers know the right foot's parent as the centre of mass; its rotation is told relative to the leg.
    if (part == part::RightLeg && link == GetNumLinks(part) - 1) return Centre(*this);
    // The special parent wins; the node's own parent in the scene is the fallback.
    // GetPosParentNode works alike with its own table, so one link can have different parents for
    // rotation and position.
    INode* special = SpecialRotationParent(*this, part, link);
    return special ? special : ParentOf(*this, part, link);
}

INode* KavMaster::GetPosParentNode(int part, int link) {
    INode* special = SpecialPositionParent(*this, part, link);
    return special ? special : ParentOf(*this, part, link);
}

Quat KavMaster::GetParentNodeRot(int t, int part, int link) {
    // Doesn't ask GetRotParentNode, whose answer for the last link of the right leg is the centre
    // of mass. Here that link gets its own parent's rotation.
    if (INode* special = SpecialRotationParent(*this, part, link)) return GetKavelRotation(t, special, 0);
    INode* parent = ParentOf(*this, part, link);
    if (!parent) return Quat();
    Matrix3 place = parent->WorldMatrix(t);
    // A quaternion can only hold a rotation, so scale has to leave the matrix before the
    // conversion.
    place.NoScale();
    return Quat(place);
}

Point3 KavMaster::GetParentNodePos(int t, int part, int link) {
    if (INode* special = SpecialPositionParent(*this, part, link)) return GetKavelPosition(t, special);
    INode* parent = ParentOf(*this, part, link);
    return parent ? parent->WorldMatrix(t).Translation() : Point3(0, 0, 0);
}

void KavMaster::GetClavicleVals(int t, int part, float& a, float& b) {
    // On a refusal a and b keep what the caller put in, so they should be initialised. The same
    // goes for the hinge, horse ankle and finger queries below.
    if (!IsArm(part) || !PoseAt(*this, part, 0, t)) return;
    const SkeletonRecord& record = *records.record;
    const LimbRecord& arm = *GetLimbRecordOfPart(record, part);
    a = arm.current.clavicle[0];
    b = arm.current.clavicle[1];
    // Outside figure mode the second posture's values are added on top: 10 in the current one and
    // 5 in the second give 15.
    if (record.figureMode) return;
    a += arm.second.clavicle[0];
    b += arm.second.clavicle[1];
}

void KavMaster::GetHingeVal(int t, int part, float& value) {
    if ((IsArm(part) || IsLeg(part)) && PoseAt(*this, part, 0, t))
        value = GetLimbRecordOfPart(*records.record, part)->current.joint[ElbowOrKnee];
}

void KavMaster::GetHorseAnkleVal(int t, int part, float& value) {
    if (IsLeg(part) && PoseAt(*this, part, 0, t))
        value = GetLimbRecordOfPart(*records.record, part)->current.joint[HorseAnkle];
}

void KavMaster::GetPelvisVal(int t, float& value) {
    // Poses the rig at t although the value told is 0 at any time.
    PoseAt(*this, part::Pelvis, 0, t);
    value = 0;
}

void KavMaster::GetFingerVal(int t, int part, int link, float& value) {
    if (!IsDigitPartId(part) || !PoseAt(*this, part, link, t)) return;
    const SkeletonRecord& record = *records.record;
    int digit = 0, inDigit = 0;
    SplitLinkIndex(record, part, link, &digit, &inDigit);
    const DigitRecord& pose = GetLimbRecordOfPart(record, part)->current.pose.digits[digit];
    if (IsToesPartId(part)) {
        // The first link of a toe reports 0; the later ones give their bend angle. A finger gives
        // the third of its Euler angles instead.
        value = inDigit == 0 ? 0 : pose.GetBendAngle(inDigit);
    } else {
        Vec angles = QuatToEulerTriple(pose.links[inDigit].rotation);
        value = angles[2];
    }
}

// On a key its own blend decides. Between two keys either one is enough, before the first key that
// key decides, and after the last the last one. With blends 0, 1 and 0 at times 0, 100 and 200,
// the answer is 1 at 50 and 150 but 0 at 250.
int KavMaster::GetIKActive(int t, int part) {
    if (!records.record || (!IsLimbPartId(part) && part != part::Head)) return 0;
    const SkeletonRecord& record = *records.record;
    const KeyTrack* track = PartExists(record, part) ? GetPartKeyTrack(record, part) : nullptr;
    if (!track) return 0;
    // Its last link, the hand or foot, has the keys that count.
    const int linkTrack = kavel::GetLinkTrackIndex(record, part, GetLinkCount(record, part) - 1, false);
    float former = 0;
    for (int key = 0; key < track->GetNumKeys(); ++key) {
        // Keys of other links are skipped before former is touched, so they can't count as
        // neighbours.
        if (!track->IsKeyInLinkTrack(key, linkTrack)) continue;
        const float blend = TargetBlend(record, part, key);
        const int time = track->keys[key].time;
        if (time == t) return blend > 0;
        // Ending at the first later key relies on the track being sorted by time.
        if (time > t) return former > 0 || blend > 0;
        former = blend;
    }
    return former > 0;
}

}  // namespace kavel
