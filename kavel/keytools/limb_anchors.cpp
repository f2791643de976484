/*
 * Holds a hand or foot in place by a key at the present time, and takes that key and its side
 * effects back when the hold ends. The state lives in the limb's record: holdFlag says that it is
 * held, heldTime when it was keyed, keyedWhileHeld what stood there before, and savedJoinedPivot
 * what was taken from the key after it. SetLimbAnchor goes through Anchor or Release, while
 * callers about to edit the motion clear the flag and reach TakeBack through the other functions.
 * WithoutAnchors lowers the flags for a while and leaves the keys alone.
 */
#include "kavel/keytools/limb_anchors.h"

#include <utility>
#include <vector>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/display_options.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/keytools/pages/followed_node_choice.h"
#include "kavel/keytools/pages/key_info_page.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/page_controls.h"

namespace kavel {
namespace {

struct ButtonPlace {
    int toolbar;
    int button;
};

// Arm numbers are added to the first arm button as they are; leg numbers are first counted from
// LeftLeg, so that LeftLeg itself lands on the first leg button of the lower toolbar.
ButtonPlace AnchorButton(int limb) {
    return limb < part::LeftLeg
               ? ButtonPlace{keyframing_tools_page::UpperToolbar, keyframing_tools_page::AnchorLeftArm + limb}
               : ButtonPlace{keyframing_tools_page::LowerToolbar,
                             keyframing_tools_page::AnchorLeftLeg + limb - part::LeftLeg};
}

// Selecting shows no paths: they are about to change.
class HiddenTrajectories {
  public:
    explicit HiddenTrajectories(KavMaster& rig)
        : master_(rig), former_(std::exchange(displayOptions.trajectoriesShown, 0)) {}
    // Runs on each way out of the scope, so the user's setting comes back before the buttons and
    // the key page are drawn from it.
    ~HiddenTrajectories() {
        displayOptions.trajectoriesShown = former_;
        RefreshDisplayButtons(master_);
        RefreshKeyInfoUI(master_);
    }
    HiddenTrajectories(const HiddenTrajectories&) = delete;
    HiddenTrajectories& operator=(const HiddenTrajectories&) = delete;

  private:
    KavMaster& master_;
    int former_;
};

// The key whose pivot would move with that of the anchor; null: none.
LimbKeyRecord* EditKeyAfter(LimbRecord& limb, int time) {
    if (limb.keys.records.empty()) return nullptr;
    // An index past the last key means that no key follows.
    const int i = limb.keys.track->FindKeyAfterTime(time);
    return i < int(limb.keys.records.size()) ? &limb.keys.records.Edit(i) : nullptr;
}

// Notes what the new key is going to disturb before it is set: the join of the next key, which is
// switched off here and kept in savedJoinedPivot, and the kind of key that stands at this time.
// Read after SetIKKeyKindAtTime, the latter would be the anchor's own key.
void Anchor(KavMaster& rig, LimbRecord& limb, int part, int link) {
    const int now = GetCOREInterface()->GetTime();
    LimbKeyRecord* next = EditKeyAfter(limb, now);
    limb.savedJoinedPivot = next ? std::exchange(next->ikJoinedPivot, 0) : 0;
    const KeyTrack& track = *limb.keys.track;
    const KeyUnderAnchor former = track.HasKeyAtTime(now)
                                      ? GetKeyUnderAnchor(limb.keys.records[track.FindKeyAtOrBeforeTime(now)])
                                      : NoKey;
    limb.heldTime = now;  // the key takes the posture of now
    limb.holdFlag = 1;    // and the footsteps stay as they are
    const int formerDefaults = std::exchange(ikKeyDefaults.UseTcbIkDefaults, 0);  // its key passes
    SetIKKeyKindAtTime(rig, now, SlidingKey, part, link);
    ikKeyDefaults.UseTcbIkDefaults = formerDefaults;
    limb.keyedWhileHeld = former;
}

// Expects holdFlag to be cleared already. When keyedWhileHeld is zero, the key at heldTime goes
// altogether; then the keys that the anchor changed are given back, and the key types are brought
// up to date last, when the list has its final keys.
void TakeBack(SkeletonRecord& record, LimbRecord& limb, int part) {
    if (!limb.keyedWhileHeld)
        SetPartKeyAtTime(record, part, limb.heldTime, RemoveKey, GetPartAllLinkTracksMask(record, part));
    GiveBackAnchoredKeys(record, limb);
    UpdateLimbKeyTypes(limb.keys);
}

void Release(KavMaster& rig, LimbRecord& limb, int part) {
    TakeBack(*rig.records.record, limb, part);
    if (!limb.keyedWhileHeld) LeaveFreeFormWithoutKeys(rig);
    TellRigChanged(rig, RigChange::Motion);
    RedrawNow();
}

}  // namespace

// Works in two passes: the flags of all limbs go down first, then the posture is kept, then keys
// are removed. KeptPosture is thus made before a key changes, and not at all when no limb was
// anchored.
void TakeAnchorsBack(SkeletonRecord& record) {
    std::vector<int> anchored;
    for (int part : kLimbs)
        if (std::exchange(GetLimbRecordOfPart(record, part)->holdFlag, 0)) anchored.push_back(part);
    if (anchored.empty()) return;
    const KeptPosture shown(record);
    for (int part : anchored) TakeBack(record, *GetLimbRecordOfPart(record, part), part);
}

// The flag is cleared in the same step that tests it, so a second call does nothing. A part that
// belongs to no limb is passed over.
void EndAnchorOf(KavMaster& rig, int part) {
    SkeletonRecord& record = *rig.records.record;
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb || !std::exchange(limb->holdFlag, 0)) return;
    {
        // The inner scope ends the life of KeptPosture before the rig's pose is forgotten.
        const KeptPosture shown(record);
        TakeBack(record, *limb, part);
    }
    ForgetPose(rig);
}

// EndAnchorOf works on the record the rig has at the moment, hence the OtherRecord around each
// layer.
void EndAnchors(KavMaster& rig) {
    for (SkeletonRecord& layer : LayersOf(*rig.records.record)) {
        const OtherRecord shown(rig, layer);
        for (int limb : kLimbs) EndAnchorOf(rig, limb);
    }
}

// Collects pointers to the raised flags in all layers and then clears them. The pointers lead into
// the limb records, which must therefore stay where they are until the destructor raises the same
// flags again. The pose is forgotten both times, and neither time when nothing was anchored.
WithoutAnchors::WithoutAnchors(KavMaster& rig) : rig(rig) {
    for (SkeletonRecord& layer : LayersOf(*rig.records.record))
        for (int limb : kLimbs)
            if (int& anchor = GetLimbRecordOfPart(layer, limb)->holdFlag) anchors.push_back(&anchor);
    for (int* anchor : anchors) *anchor = 0;
    if (!anchors.empty()) ForgetPose(rig);
}

WithoutAnchors::~WithoutAnchors() {
    for (int* anchor : anchors) *anchor = 1;
    if (!anchors.empty()) ForgetPose(rig);
}

// The part must belong to a limb, as the record is used without a test. The flag is looked at
// before RigEdit, so that a limb that is not anchored gives no undo step.
void ReleaseAnchorOf(KavMaster& rig, int part) {
    if (!GetLimbRecordOfPart(*rig.records.record, part)->holdFlag) return;
    const RigEdit step(rig, text::AnchorUndo);
    EndAnchorOf(rig, part);
    TellRigChanged(rig, RigChange::Motion);
}

void ShowAnchorButton(int limb, bool pressed) {
    const auto [toolbar, button] = AnchorButton(limb);
    ShowToolbarCheck(PageKeyframingTools, toolbar, button, pressed);
}

void EnableAnchorButton(int limb, bool on) {
    const auto [toolbar, button] = AnchorButton(limb);
    EnableToolbarButton(PageKeyframingTools, toolbar, button, on);
}

// Turning on what is on, or off what is off, ends before an undo step begins. A refused anchor
// also has its button put back, since the click has already pressed it.
void SetLimbAnchor(KavMaster& rig, int part, bool on) {
    if (!rig.records.record || !IsLimbPartId(part)) return;
    SkeletonRecord& record = *rig.records.record;
    if (IsArmGroupPartId(part) && record.armCount == 0) return;
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    if (on == (limb.holdFlag != 0)) return;
    // An anchor is a key.
    if (on && (IsMovedByMixer(rig) || !MayKeyPart(rig, part, GetCOREInterface()->GetTime(), true)))
        return ShowAnchorButton(part, false);
    const HiddenTrajectories hidden(rig);

    PoseRigNow(rig);
    const RigEdit step(rig, text::AnchorUndo);
    limb.holdFlag = on;

    // Links count from 0: a limb with four links has its end at link 3. That node is selected and,
    // when anchoring, keyed.
    const int end = GetLinkCount(record, part) - 1;
    if (INode* node = rig.GetNode(part, end)) {
        GetMotionPanel().AnnounceSelection(BodyNodes);
        GetCOREInterface()->Select(node);
    }
    // The target is taken from where the limb's end stands in the world now, and its orientation
    // with it, before Anchor sets a key from them.
    limb.current.ikTarget = limb.baseWorld * limb.current.endPosition;
    TakeEndOrientation(limb);
    UpdateIKObjectMatrixForPart(rig, part, GetCOREInterface()->GetTime());
    if (on)
        Anchor(rig, limb, part, end);
    else
        Release(rig, limb, part);
}

// The buttons go up for all limbs, held or not, and the anchors end in each layer of the rig.
void ResetLimbHoldButtons(KavMaster& rig) {
    if (!rig.records.record) return;
    for (int limb : kLimbs) ShowAnchorButton(limb, false);
    EndAnchors(rig);
}

}  // namespace kavel
