// What the track view's key dialog shows of the selected keys, and writes into them.
#include <algorithm>
#include <optional>
#include <string>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/figure/display_options.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/tcb_controls.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace ik_key_section;

// Gives the indices into the track's own keys, in rising order. A controller without usable keys
// gives an empty list, so callers need no check of their own before they loop.
std::vector<int> SelectedKeys(const NodeKeys& keys) {
    std::vector<int> selected;
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i)
        if (keys.IsSelected(keys.track->keys[i])) selected.push_back(i);
    return selected;
}

// Times instead of indices, for edits that may replace or rebuild the key list in between.
std::vector<int> TimesOfSelectedKeys(const KavSlaveControl& control) {
    const NodeKeys keys(control);
    std::vector<int> times;
    for (int key : SelectedKeys(keys)) times.push_back(keys.track->keys[key].time);
    return times;
}

// Nothing where the keys disagree.
template <class Read>
auto CommonValue(const std::vector<int>& keys, Read read) {
    // Compares each key with the first one, exactly and without tolerance. Values 0.5 and 0.5 give
    // 0.5; 0.5 and 0.6 give nothing, and so does an empty list. The type held is whatever read
    // returns.
    std::optional<decltype(read(0))> common;
    const auto differs = [&](int key) { return read(key) != read(keys.front()); };
    if (!keys.empty() && std::none_of(keys.begin(), keys.end(), differs)) common = read(keys.front());
    return common;
}

void ShowCommon(HWND window, int spinner, const std::optional<float>& value) {
    value ? ShowSpinner(window, spinner, *value) : ShowNoValue(window, spinner);
}

// One row for each spinner that a single kind of track has. The lower end is 0 for all, so a row
// names just the upper end and the step.
struct KindSpinner {
    int kind, spinner, edit;
    double most;
    float step;
};
constexpr KindSpinner KIND_SPINNERS[] = {
    {TVKeyInfo::Limb, BlendSpinner, BlendEdit, 1, 0.01f},
    {TVKeyInfo::Limb, TensionSpinner, TensionEdit, 1, 0.01f},
    {TVKeyInfo::Vertical, body_key_section::FlightSpinner, body_key_section::FlightEdit, 1, 0.01f},
    {TVKeyInfo::Vertical, body_key_section::DynamicsSpinner, body_key_section::DynamicsEdit, 1, 0.01f},
    {TVKeyInfo::Horizontal, body_key_section::BalanceSpinner, body_key_section::BalanceEdit, 2, 0.1f},
    {TVKeyInfo::Head, head_target_section::HeadSpinner, head_target_section::HeadEdit, 2, 0.1f},
};

// Calls use(records, field) for what a spinner for the track's own kind of keys stands for.
template <typename Use>
void VisitKindValue(SkeletonRecord& record, int part, int control, Use use) {
    // The records and fields differ in type from case to case, so use has to be a generic lambda.
    // A control without a case never calls it. The two limb cases need a part that is a limb,
    // since its record is used without a check.
    switch (control) {
        case BlendSpinner:
            return use(GetLimbRecordOfPart(record, part)->keys.records, &LimbKeyRecord::ikBlend);
        case TensionSpinner:
            return use(GetLimbRecordOfPart(record, part)->keys.records, &LimbKeyRecord::ikAnkleTension);
        case body_key_section::FlightSpinner:
            return use(record.verticalKeys.records, &VerticalKeyRecord::ballisticTension);
        case body_key_section::DynamicsSpinner:
            return use(record.verticalKeys.records, &VerticalKeyRecord::dynamicsBlend);
        case body_key_section::BalanceSpinner:
            return use(record.horizontalKeys.records, &HorizontalKeyRecord::balanceFactor);
        case head_target_section::HeadSpinner: return use(record.headKeys.records, &HeadKeyRecord::headBlend);
        default: break;
    }
}

}  // namespace

// Gives 0 for a control that VisitKindValue doesn't know, as value is then left untouched.
float TVKeyInfo::KindValue(int control, int key) {
    float value = 0;
    VisitKindValue(*controller->master->records.record, controller->part, control,
                   [&](const auto& records, auto field) { value = records[key].*field; });
    return value;
}

// ---- What the controls show.

void TVKeyInfo::SetUpKindControls() {
    // Only rows of the track's own kind are set up. ShowKindSpinners goes through the table with
    // the same test, so a new row is served by both.
    for (const KindSpinner& value : KIND_SPINNERS)
        if (value.kind == kind)
            SetUpSpinner(window, value.spinner, value.edit, 0, value.most, value.step,
                         SPINNER_POSITIVE_FLOAT);
    if (kind != Prop) return;
    for (int list : {prop_key_section::PlaceParent, prop_key_section::RotationParent})
        FillPropParentCombo(GetDlgItem(window, list));
}

// Shows everything from the keys as they are now; nothing is kept from the last time. The
// selection and the right to edit are found once and handed on, so the parts of the dialog can't
// contradict each other. A rig whose values may not be edited still shows them, with the controls
// disabled.
void TVKeyInfo::UpdateDialog() {
    if (!window || !controller) return;
    ShowToolbarCheck(window, key_info_page::Trajectories, key_info_page::Trajectories,
                     displayOptions.trajectoriesShown);
    const NodeKeys keys(*controller);
    if (!keys) return;
    const std::vector<int> selected = SelectedKeys(keys);
    const bool mayEdit = !selected.empty() && MayEditKeyValues(*controller->master);
    ShowTime(selected, mayEdit);
    ShowInterpolation(selected, mayEdit);
    ShowKindSpinners(selected, mayEdit);
    if (kind == Limb) ShowLimbChoices(selected, mayEdit);
    if (kind == Prop) ShowPropParents(selected, mayEdit);
}

// A time and a number make sense for one key only. Stepping is tied to that too, because StepToKey
// goes on from the single selected key.
void TVKeyInfo::ShowTime(const std::vector<int>& selected, bool mayEdit) {
    const NodeKeys keys(*controller);
    const bool isOne = selected.size() == 1;
    for (int button : {key_info_page::PreviousKey, key_info_page::NextKey})
        EnableToolbarButton(window, key_info_page::StepToolbar, button, isOne);
    // Without a single key the spinner shows no value and is disabled, so ApplySpinner isn't asked
    // to move several keys to one time.
    if (!isOne) {
        ShowNoValue(window, key_info_page::TimeSpinner);
        EnableControl(window, key_info_page::TimeSpinner, false);
        if (!selected.empty()) ShowText(window, key_info_page::Number, "");
        return;
    }
    const int key = selected[0];
    // The range is set before the value, so that the new time isn't held to the range of the key
    // shown before.
    const Interval room = RoomOfKey(keys, key);
    if (const HeldControl<ISpinnerControl> spinner{window, key_info_page::TimeSpinner})
        spinner->SetRange(room.Start(), room.End(), 0);
    ShowSpinner(window, key_info_page::TimeSpinner, keys.TimeOf(keys.track->keys[key]));
    // Keys locked to footsteps keep their time even where values may be edited.
    EnableControl(window, key_info_page::TimeSpinner, mayEdit && !keys.track->keys[key].footstepLocked);
    // The index goes from the track's numbering to the one the host uses, and 1 is added for
    // display: host key 0 is shown as 1.
    ShowText(window, key_info_page::Number, std::to_string(keys.ToHost(key) + 1).c_str());
}

void TVKeyInfo::ShowInterpolation(const std::vector<int>& selected, bool mayEdit) {
    const NodeKeys keys(*controller);
    // Stays true only if every spinner found a common value. With equal tension but different bias
    // the tension is still shown, while the graph gets no curve, as no single one fits all the
    // keys.
    bool doAgree = !selected.empty();
    for (const TCBSpinner& shown : TCB_SPINNERS) {
        const auto common = CommonValue(
            selected, [&](int key) { return keys.track->GetLinkKeyTCB(key, keys.linkTrack).*shown.value; });
        ShowCommon(window, shown.spinner, common);
        EnableControl(window, shown.spinner, mayEdit);
        doAgree &= common.has_value();
    }
    if (!doAgree) return ShowTCBGraph(window, nullptr);
    // All values agree at this point and at least one key is selected, so the first key can stand
    // for the rest.
    const TCBParams values = keys.track->GetLinkKeyTCB(selected[0], keys.linkTrack);
    ShowTCBGraph(window, &values);
}

// Reads each value through KindValue, so showing and writing go to the same fields by way of
// VisitKindValue.
void TVKeyInfo::ShowKindSpinners(const std::vector<int>& selected, bool mayEdit) {
    const SkeletonRecord& record = *controller->master->records.record;
    for (const KindSpinner& shown : KIND_SPINNERS) {
        if (shown.kind != kind) continue;
        auto common = CommonValue(selected, [&](int key) { return KindValue(shown.spinner, key); });
        // Limb values are also locked while there is a layer below, the same condition under which
        // the limb choices are disabled.
        bool isEnabled = mayEdit && !(kind == Limb && record.layerBelow);
        // Only flights have one. Among several keys there may be others that do.
        if (shown.spinner == body_key_section::FlightSpinner && !selected.empty() &&
            !IsBallisticTensionKey(record.verticalKeys.records[selected[0]])) {
            common.reset();
            // Reached when the first selected key has no value of its own to show. The size is
            // tested first because selected[1] needs a second key. One key alone disables the
            // spinner; values 0 and 0.5 in the first two leave it as mayEdit has it.
            isEnabled &= selected.size() > 1 && KindValue(body_key_section::FlightSpinner, selected[0]) !=
                                                    KindValue(body_key_section::FlightSpinner, selected[1]);
        }
        ShowCommon(window, shown.spinner, common);
        EnableControl(window, shown.spinner, isEnabled);
    }
}

// Where the keys disagree, the choices stay as they are.
void TVKeyInfo::ShowLimbChoices(const std::vector<int>& selected, bool mayEdit) {
    const SkeletonRecord& record = *controller->master->records.record;
    const auto& poses = GetLimbRecordOfPart(record, controller->part)->keys.records;
    for (int control : {BodySpace, ObjectSpace, JoinPivot})
        EnableControl(window, control, mayEdit && !record.layerBelow);
    const auto space = CommonValue(selected, [&](int key) { return poses[key].ikSpace; });
    // An empty optional equals neither number, so keys that disagree leave both buttons alone, and
    // so does a common space of another number, such as 1. Otherwise both are set, one on and one
    // off.
    if (space == 0 || space == 2) {
        ShowCheck(window, BodySpace, space == 0);
        ShowCheck(window, ObjectSpace, space == 2);
    }
    // The test is for a common value and not for its truth, so keys that agree on 0 do clear the
    // box.
    if (const auto joined = CommonValue(selected, [&](int key) { return poses[key].ikJoinedPivot; }))
        ShowCheck(window, JoinPivot, *joined != 0);
}

void TVKeyInfo::ShowPropParents(const std::vector<int>& selected, bool mayEdit) {
    // Props are stored from 0 in the order of their part ids, so Prop1 takes place 0. KindOf gives
    // Prop for just the three prop ids, which keeps the index valid.
    const auto& poses =
        controller->master->records.record->props[controller->part - part::Prop1].keys.records;
    // One routine for both lists; the pointer to member says whether the parent for place or for
    // rotation is compared and shown.
    const auto show = [&](int list, int PropKeyRecord::*parent) {
        const auto common = CommonValue(selected, [&](int key) { return poses[key].*parent; });
        EnableControl(window, list, common && (mayEdit || selected.size() > 1));
        if (common) ShowPropParent(GetDlgItem(window, list), *common);
    };
    show(prop_key_section::PlaceParent, &PropKeyRecord::posSpace);
    show(prop_key_section::RotationParent, &PropKeyRecord::rotSpace);
}

// ---- What they change.

void TVKeyInfo::Command(int control, int notification) {
    // The window can outlive its controller for a moment, as its closing is only posted, so
    // commands may still arrive without one.
    if (!controller || !controller->master) return;
    switch (control) {
        case key_info_page::PreviousKey:
        case key_info_page::NextKey: return StepToKey(control == key_info_page::PreviousKey);
        case key_info_page::Trajectories:
            return ShowTrajectories(*controller->master, IsToolbarChecked(window, key_info_page::Trajectories,
                                                                          key_info_page::Trajectories));
        case BodySpace:
        case ObjectSpace:
        case JoinPivot: return HoldLimb(control);
        case prop_key_section::PlaceParent:
        case prop_key_section::RotationParent:
            // A combo box also reports focus and opening; only a changed choice may write into the
            // keys.
            if (notification == CBN_SELCHANGE) SetPropParent(control);
            SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
            return;
        default: return;
    }
}

// Moves the selection and not the time. With more or fewer than one key selected there is no place
// to go on from. The search is limited to keys of this node's links, and it wraps, so after the
// last key comes the first.
void TVKeyInfo::StepToKey(bool previous) {
    const NodeKeys keys(*controller);
    const std::vector<int> selected = SelectedKeys(keys);
    if (selected.size() != 1) return;
    const int time = keys.track->keys[selected[0]].time;
    const int next = previous ? keys.track->FindLinkKeyBeforeTimeWrap(time, keys.linkTracks)
                              : keys.track->FindLinkKeyAfterTimeWrap(time, keys.linkTracks);
    // The search gives an index of the track, while SelectKeys expects the host's, so it is
    // converted first.
    const TrackHit hit = {keys.ToHost(next), 0};
    TrackHitTab hits;
    hits.Append(1, &hit);
    // Clearing first leaves the found key as the only selected one, which the next step needs.
    controller->SelectKeys(hits, SELECT_CLEAR_FIRST | SELECT_ON);
    RedrawNow();
}

// Writes the button pressed into all selected keys. The change goes through ChangeHoldOfKey and
// not straight into the records, because how a limb is held bears on its pose.
void TVKeyInfo::HoldLimb(int control) {
    const NodeKeys keys(*controller);
    if (!keys || kind != Limb) return;
    const RigEdit step(*controller->master, text::EditKey);
    LimbKeyList& limb = GetLimbRecordOfPart(*keys.record, controller->part)->keys;
    // The box has already switched when its command arrives, so its state is the wanted one and
    // needs no turning round.
    const bool isJoined = IsDlgButtonChecked(window, JoinPivot) != 0;
    const int space = control == BodySpace ? 0 : kObjectSpace;
    for (int key : SelectedKeys(keys)) {
        // The key is named by its time, and the lambda touches just the field that the control
        // stands for; joining a pivot leaves the space as it is.
        ChangeHoldOfKey(*controller->master, keys.track->keys[key].time, controller->part,
                        [=](LimbKeyRecord& pose) {
                            if (control == JoinPivot)
                                pose.ikJoinedPivot = isJoined;
                            else
                                pose.ikSpace = space;
                        });
    }
    // Once after the loop, so that it sees all the changed keys together.
    UpdateLimbKeyTypes(limb);
    TellEdited();
}

void TVKeyInfo::SetPropParent(int list) {
    const NodeKeys keys(*controller);
    if (!keys || kind != Prop) return;
    const RigEdit step(*controller->master, text::EditKey);
    auto& poses = keys.record->props[controller->part - part::Prop1].keys.records;
    // Read once before the loop, so all selected keys get the same parent.
    const int parent = ReadPropParent(GetDlgItem(window, list));
    for (int key : SelectedKeys(keys))
        poses.Set(key,
                  list == prop_key_section::PlaceParent ? &PropKeyRecord::posSpace : &PropKeyRecord::rotSpace,
                  parent);
    TellEdited();
}

// Runs for each change while a spinner is dragged and writes the same value into all selected
// keys. FinishSpinner does the costlier work on release.
void TVKeyInfo::ApplySpinner(int control) {
    const NodeKeys keys(*controller);
    const std::vector<int> selected = SelectedKeys(keys);
    if (selected.empty()) return;
    const float value = ReadSpinner(window, control);
    // Tells the interpolation spinners from the others: a control that isn't in TCB_SPINNERS gives
    // the end, and VisitKindValue takes it.
    const auto* shown = std::ranges::find(TCB_SPINNERS, control, &TCBSpinner::spinner);
    for (int key : selected) {
        // Times are whole ticks, so the fraction is cut off: 160.7 becomes 160.
        if (control == key_info_page::TimeSpinner)
            RetimeKey(*controller, key, int(value));
        else if (shown != std::end(TCB_SPINNERS))
            keys.track->LinkKeyTCB(key, keys.linkTrack).*shown->value = value;
        else
            VisitKindValue(*keys.record, controller->part, control,
                           [&](auto& records, auto field) { records.Set(key, field, value); });
    }
    // The limb's current state gets the value as well as the keys, so the two don't differ during
    // the drag. Tracks that aren't limbs give null here.
    if (LimbRecord* limb = GetLimbRecordOfPart(*keys.record, controller->part)) {
        if (control == BlendSpinner) limb->current.ikBlend = value;
        if (control == TensionSpinner) limb->current.ikAnkleTension = value;
    }
    AskPanelRefresh();
}

// Moved keys have an ending of their own, without the steps below. For the rest, nothing is
// recomputed or told unless the rig has a saved record.
void TVKeyInfo::FinishSpinner(int control) {
    if (control == key_info_page::TimeSpinner) return FinishRetiming(*controller);
    if (!(controller->master->Flags() & FLAG_RECORDED)) return;
    // Of the values here only these two bear on a limb's pose. It has to come first, since the
    // lines below should work with the final keys.
    if (control == BlendSpinner || control == TensionSpinner) SetLimbKeysAgain(control);
    // The keys are looked up anew, because setting them again can have put another state of the
    // record in place.
    FollowChangedKeys(*controller, SelectedKeys(NodeKeys(*controller)));
    TellEdited();
}

// The pose of a held limb depends on how firmly it is held: each key starts from its former pose.
void TVKeyInfo::SetLimbKeysAgain(int control) {
    // The value and the times are taken before the restore, which undoes what the drag wrote.
    // After dragging from 0.2 by way of 0.6 to 0.9, each key is put back to 0.2 with its pose and
    // changed once to 0.9, so the steps between leave no trace.
    const float value = ReadSpinner(window, control);
    const std::vector<int> times = TimesOfSelectedKeys(*controller);
    // If the record can't be restored, the keys keep what ApplySpinner wrote into them.
    if (!RestoreSavedRecord(*controller->master, false)) return;
    for (int time : times) {
        ChangeHoldOfKey(*controller->master, time, controller->part, [=](LimbKeyRecord& pose) {
            (control == BlendSpinner ? pose.ikBlend : pose.ikAnkleTension) = value;
        });
    }
}

void TVKeyInfo::TellEdited() {
    TellKeysEdited(*controller);
    interface->Redraw(interface->GetTime());
}

}  // namespace kavel
