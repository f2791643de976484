// The controls that show how the selected hands and feet are held at the current time, and change it.
#include "kavel/keytools/pages/ik_key_controls.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace ik_key_section;

// A value that the selected limbs share, or don't.
template <typename Value>
struct Shared {
    // The first value is taken as it is; later ones are compared with it. For 0.2, 0.2 and 0.5 the
    // value stays 0.2 and isMixed becomes true. Without isFirst, a lone 0.2 would be compared with
    // the initial 0 and count as mixed.
    void Add(Value next, bool isFirst) {
        if (isFirst) value = next;
        isMixed |= value != next;
    }
    Value value = {};
    bool isMixed = false;
};

struct HeldLimbs {
    // Gathers the current pose of every selected limb in one pass. The record must exist, which
    // MayEditIKKeys checks beforehand. Both flags start true and one limb that fails clears them
    // for the whole selection.
    explicit HeldLimbs(KavMaster& rig) {
        const SkeletonRecord& record = *rig.records.record;
        const int now = GetCOREInterface()->GetTime();
        bool isFirst = true;
        for (int limb : GetSelectedLimbs(rig)) {
            LinkTrackSet links = GetSelectedLinkMask(rig, limb, false, 0);
            // Links can share a track, so the mask is widened before keys are looked for;
            // otherwise a key held on the shared track could be missed.
            WidenToSharedLinkTracks(record, limb, &links);
            areKeyed &= GetPartKeyTrack(record, limb)->HasLinkKeyAtTime(now, links);
            const LimbKeyRecord& pose = GetLimbRecordOfPart(record, limb)->current;
            blend.Add(pose.ikBlend, isFirst);
            tension.Add(pose.ikAnkleTension, isFirst);
            joined.Add(pose.ikJoinedPivot, isFirst);
            space.Add(pose.ikSpace, isFirst);
            areInObjectSpace &= pose.ikSpace != 0;
            isFirst = false;
        }
    }

    bool areKeyed = true;  // at the current time
    bool areInObjectSpace = true;
    Shared<float> blend, tension;
    Shared<int> joined, space;
};

// The record is tested before anything reads it. The answer about existing keys is required by the
// call but not used here.
bool MayEditIKKeys(KavMaster& rig) {
    const SkeletonRecord* record = rig.records.record;
    bool anyKeys = false;
    return record && keyInfoSelection.limbOrDigitSelectionOnly && CanSetIKKeysOnSelection(rig, anyKeys) &&
           !IsDrivenByMotionFlow(rig) && !record->figureMode && !record->talentFigMode && !record->layerBelow;
}

void ShowIKObject(KavMaster& rig, HWND section) {
    constexpr int ONE_DIGIT_PART = 2, LIMBS = 3;
    const int mode = keyInfoSelection.keyInfoMode;
    int limb = 0, digits = 0;
    // Only the two modes named above can show an object, and the selected part must belong to a
    // limb. Otherwise the name is cleared, so that an earlier limb's object doesn't linger.
    const bool isLimb = (mode == LIMBS || mode == ONE_DIGIT_PART) &&
                        GetLimbGroupParts(keyInfoSelection.selectedGroupPart, &limb, &digits);
    const INode* object = isLimb ? GetIKObject(rig, limb) : nullptr;
    ShowText(section, ObjectName, object ? object->Name() : "");
}

void ShowWeight(HWND section, int spinner, const Shared<float>& weight) {
    weight.isMixed ? ShowNoValue(section, spinner) : ShowSpinner(section, spinner, weight.value);
}

// Space 0 is the body and 2 the object, the two values with a check box here. If the limbs differ,
// both boxes are shown as undecided.
void ShowSpace(HWND section, const Shared<int>& space) {
    if (!space.isMixed && space.value != 0 && space.value != 2) return;
    const auto show = [&](int button, int value) {
        ShowCheck(section, button, space.isMixed ? BST_INDETERMINATE : space.value == value);
    };
    show(BodySpace, 0);
    show(ObjectSpace, 2);
}

// The pivot of a held limb can be chosen.
bool HasPivot(const KavMaster& rig) {
    const LimbRecord* limb = GetLimbRecordOfPart(*rig.records.record, keyInfoSelection.selectedGroupPart);
    return limb && limb->current.ikSpace != 0 && !IsNearZero(limb->current.ikBlend);
}

void SetUpButton(HWND section, int id, int kind, int tooltip) {
    const HeldControl<ICustButton> button(section, id);
    if (!button) return;
    button->SetKind(kind);
    button->SetTooltip(LoadResourceCStr(tooltip).Data());
    button->SetHighlight(GetColorManager()->Colour(COLOUR_HIGHLIGHT));
}

HIMAGELIST FloaterImages() {
    static const HIMAGELIST images = LoadButtonImages(15, 14, 2, strip::Pivot, strip::PivotMask);
    return images;
}

}  // namespace

// The window is stored before the controls are set up, since ShowPivotButton and the refresh reach
// them through it.
void InitIKKeyRollout(HWND window) {
    keyInfoSections.ikKeys = window;
    SetUpWeightSpinner(window, BlendSpinner, BlendEdit);
    SetUpWeightSpinner(window, TensionSpinner, TensionEdit);
    ShowText(window, ObjectName, "");
    FillFollowToolbar(window, text::PickFollowedObject);
    SetUpButton(window, PivotButton, BUTTON_CHECK, text::ChoosePivot);
    ShowText(window, PivotButton, LoadResourceCStr(text::ChoosePivot).Data());
    SetUpButton(window, FloaterButton, BUTTON_PUSH, text::Pivots);
    if (const HeldControl<ICustButton> button{window, FloaterButton})
        button->SetImages(FloaterImages(), 0, 0, 1, 1, 15, 14);
}

void UpdateIKKeyRollout(KavMaster& rig) {
    if (!IsKeyInfoPageOpen() || !keyInfoSections.ikKeys) return;
    RefreshIKKeyControls(rig);
    // The refresh above may have disabled the pivot button while it is down. It is enabled again
    // so that the user can still release it, which is why this comes second.
    if (const HeldControl<ICustButton> button{keyInfoSections.ikKeys, PivotButton})
        if (button->Checked()) button->Enable();
}

// A pressed button is also enabled, for the same reason as in UpdateIKKeyRollout. Releasing it
// doesn't disable it; the next refresh decides that.
void ShowPivotButton(bool checked) {
    const HeldControl<ICustButton> button(keyInfoSections.ikKeys, PivotButton);
    if (!button) return;
    if (checked) button->Enable();
    button->SetChecked(checked);
}

void RefreshIKKeyControls(KavMaster& rig) {
    HWND section = keyInfoSections.ikKeys;
    if (!section) return;
    // The object's name is shown before permission is checked, so it stays readable when nothing
    // can be edited.
    ShowIKObject(rig, section);
    // Without permission the controls are emptied as well as disabled, and HeldLimbs isn't built,
    // as it needs a record.
    if (!MayEditIKKeys(rig)) {
        for (int spinner : {BlendSpinner, TensionSpinner}) ShowNoValue(section, spinner);
        for (int check : {BodySpace, ObjectSpace, JoinPivot}) ShowCheck(section, check, false);
        for (int control : {BlendSpinner, TensionSpinner, BodySpace, ObjectSpace, JoinPivot, PivotButton})
            EnableControl(section, control, false);
        EnableFollowButton(section, false);
        return;
    }
    const HeldLimbs held(rig);
    for (int control : {BlendSpinner, TensionSpinner, BodySpace, ObjectSpace})
        EnableControl(section, control, held.areKeyed);
    // Joining pivots needs a key on every limb and none in body space. With two keyed feet, one in
    // space 2 and one in space 0, the spinners work but this is false.
    const bool isHeld = held.areKeyed && held.areInObjectSpace;
    EnableControl(section, JoinPivot, isHeld);
    EnableControl(section, PivotButton, isHeld && HasPivot(rig));
    // Following an object doesn't depend on a key at this time; a selected part is enough.
    EnableFollowButton(section, keyInfoSelection.selectedPart >= 0);

    ShowWeight(section, BlendSpinner, held.blend);
    ShowWeight(section, TensionSpinner, held.tension);
    // Differing limbs give the undecided state; otherwise any value but 0 counts as joined.
    ShowCheck(section, JoinPivot, held.joined.isMixed ? BST_INDETERMINATE : held.joined.value != 0);
    ShowSpace(section, held.space);
}

// Ids other than the two weight spinners are ignored. The value read is applied to the whole
// selection, so limbs that differed become alike.
void OnIKSpinnerChanged(KavMaster& rig, int control) {
    if (control == BlendSpinner || control == TensionSpinner)
        SetIKBlendOrTensionOnSelection(rig, control, ReadSpinner(keyInfoSections.ikKeys, control));
}

// True when every selected node is a limb part that can hold such keys; an empty selection passes
// too. The nodes may belong to other rigs, and each is judged by its owner's record.
bool CanSetIKKeysOnSelection(KavMaster& rig, bool& anyLimbKeys) {
    // Cleared first so that early returns leave a definite value. After a refusal it covers only
    // the nodes seen so far, so use it only when the result is true.
    anyLimbKeys = false;
    if (!rig.records.record) return false;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0, limb = 0, digits = 0;
        KavMaster* owner = GetMasterPartLink(host->SelectedNode(i), &part, &link);
        // One unsuitable node refuses the whole selection. The owner's record is tested here
        // because the next line reads it.
        if (!owner || !owner->records.record || !GetLimbGroupParts(part, &limb, &digits)) return false;
        anyLimbKeys |= GetPartKeyTrack(*owner->records.record, limb)->GetNumKeys() > 0;
        // Digits with keys of their own hold nothing.
        if (part == digits && kavel::GetSeparateTracks(*owner->records.record, digits)) return false;
    }
    return true;
}

}  // namespace kavel
