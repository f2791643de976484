// The page for the keys of what is selected: it goes from key to key, sets and moves them, and has sections
// for what the current one holds.
#include <algorithm>
#include <optional>
#include <set>
#include <string>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/resources.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/key_availability.h"
#include "kavel/keytools/pages/body_key_section.h"
#include "kavel/keytools/pages/head_target_section.h"
#include "kavel/keytools/pages/ik_key_controls.h"
#include "kavel/keytools/pages/ik_key_dialog.h"
#include "kavel/keytools/pages/key_info_page.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/pages/key_pages.h"
#include "kavel/keytools/pages/key_params_section.h"
#include "kavel/keytools/pages/prop_key_section.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/page_sections.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Declared early because Sections passes the first as a callback and Command calls the second,
// both ahead of the definitions.
void LayoutKeyInfoSections(KavMaster& rig);
void GoToAdjacentKey(KavMaster& rig, bool previous);

constexpr PageButton STEP_BUTTONS[] = {{key_info_page::PreviousKey, BUTTON_PUSH, 0, text::PreviousKey},
                                       {key_info_page::NextKey, BUTTON_PUSH, 2, text::NextKey}};
// The three key kinds serve as button ids too, so Command can pass the pressed button on as the
// kind without a table between.
constexpr PageButton COMMAND_BUTTONS[] = {
    {key_info_page::SetKey, BUTTON_PUSH, 0, text::SetKey},
    {key_info_page::DeleteKey, BUTTON_PUSH, 2, text::DeleteKey},
    {PlantedKey, BUTTON_PUSH, 30, text::SetPlantedKey},
    {SlidingKey, BUTTON_PUSH, 32, text::SetSlidingKey},
    {FreeKey, BUTTON_PUSH, 34, text::SetFreeKey},
    {key_info_page::Trajectories, BUTTON_CHECK, 28, text::Trajectories}};

constexpr int FIRST_SECTION_TOP = 55;

// Made at the first call and kept from then on, so KeyInfoRolloutProc must tell it when a page
// opens and when it goes.
PageSections& Sections() {
    static PageSections sections({{text::Interpolation, key_params_section::Dialog, KeyParamsSectionProc},
                                  {text::IK, ik_key_section::Dialog, IKKeyRolloutProc},
                                  {text::HeadSection, head_target_section::Dialog, HeadTargetRolloutProc},
                                  {text::BodySection, body_key_section::Dialog, BodyKeySectionProc},
                                  {text::Prop, prop_key_section::Dialog, PropKeySectionProc}},
                                 &LayoutKeyInfoSections);
    return sections;
}

HWND Page() {
    return GetMotionPanel().pages[PageKeyInfo].window;
}

// A negative part means that nothing is selected; the callers take the null as no track.
const KeyTrack* ShownTrack(const SkeletonRecord& record, int part) {
    return part < 0 ? nullptr : GetPartKeyTrack(record, part);
}

// The track of each selected part, once. The centre of mass has those that are chosen for it.
template <class Action>
void ForEachSelectedTrack(KavMaster& rig, Action action) {
    Interface* host = GetCOREInterface();
    std::set<int> seen;
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        KavMaster* owner = GetMasterPartLink(host->SelectedNode(i), &part, &link);
        // The insert stands last, so a part enters the set only after it has proved to belong to
        // this rig. It also fails for a part seen before, so two selected links of one arm give
        // one visit.
        if (owner != &rig || (!IsStandardPartId(part) && !IsXtraId(part)) || !seen.insert(part).second)
            continue;
        const auto take = [&](int id) {
            const KeyTrack* track = GetPartKeyTrack(*rig.records.record, id);
            // Empty tracks are left out, so an action may count on at least one key.
            if (track && track->GetNumKeys() > 0) action(id, *track);
        };
        // Without any chosen track the mask is 0, and the horizontal part is taken like any other.
        if (part == part::Horizontal && comTrackSelection.trackMask)
            ForEachChosenCOMTrack(take);
        else
            take(part);
    }
}

// Looks at the key at or before now: with keys at 0 and 100 and the time at 50 that is the one at
// 0. Callers therefore ask first whether a key stands at now itself.
bool MayMoveKey(KavMaster& rig, const KeyTrack& track, int now) {
    const int key = track.FindKeyAtOrBeforeTime(now);
    return key >= 0 && !track.keys[key].footstepLocked && MayEditKeyValues(rig);
}

// Besides the text this sets keyInfoSelection.currentKey, on which ShownKeyControl relies. Between
// keys the number of the last one stays visible but disabled, and currentKey is -1, so nothing
// there can be edited.
void ShowKeyNumber(const KeyTrack* track, bool isKeyHere, int now) {
    keyInfoSelection.currentKey = -1;
    std::string text;
    const int linkTrack = track ? GetShownLinkTrack(*track) : -1;
    if (linkTrack >= 0) {
        const int key = track->FindKeyAtOrBeforeTime(now);
        if (isKeyHere) keyInfoSelection.currentKey = key;
        // A track may hold keys of several links, so the index is turned into the shown link's own
        // count. Its first key has index 0 and is shown as 1. A negative result leaves the text
        // empty.
        const int number = key < 0 ? -1 : track->TrackToLinkKeyIndex(key, linkTrack);
        if (number >= 0) text = std::to_string(number + 1);
    }
    ShowText(PageKeyInfo, key_info_page::Number, text.c_str());
    EnableControl(PageKeyInfo, key_info_page::Number, isKeyHere);
}

void Command(KavMaster& rig, int button, int notification) {
    switch (button) {
        case key_info_page::PreviousKey:
        case key_info_page::NextKey: return GoToAdjacentKey(rig, button == key_info_page::PreviousKey);
        case key_info_page::SetKey: SetPartKeyNow(rig, {.withUndo = true}); return;
        case key_info_page::DeleteKey: SetPartKeyNow(rig, {.removes = true, .withUndo = true}); return;
        case PlantedKey:
        case SlidingKey:
        case FreeKey:
            // A right click opens the starting values for that kind, and any other click sets keys
            // of it. The right clicks arrive because InitKeyInfoRollout asked each of these
            // buttons for them.
            return notification == BUTTON_RIGHT_CLICKED ? ShowIKKeyDefaultsDialog(button)
                                                        : KeySelectionAs(rig, button);
        // Turns the stored option round instead of reading the button, so the option decides and
        // the button follows it in UpdateKeyInfoRollout.
        case key_info_page::Trajectories: return ShowTrajectories(rig, !displayOptions.trajectoriesShown);
        default: return;
    }
}

void InitKeyInfoRollout(KavMaster& rig, HWND window) {
    constexpr int LATEST = 99999999;
    constexpr float STEP = 10;
    FillPageToolbar(GetDlgItem(window, key_info_page::StepToolbar), KeyStepImages(), STEP_BUTTONS,
                    {11, 9, 16, 18});
    FillPageToolbar(GetDlgItem(window, key_info_page::CommandToolbar), KeyToolImages(), COMMAND_BUTTONS);
    const HeldControl<ICustToolbar> bar(window, key_info_page::CommandToolbar);
    for (int kind : {PlantedKey, SlidingKey, FreeKey}) {
        const HeldControl<ICustButton> button(bar->Button(kind));
        button->ReportRightClick(true);
    }
    SetUpSpinner(window, key_info_page::TimeSpinner, key_info_page::TimeEdit, 0, LATEST, STEP, SPINNER_TIME);
}

void LayoutKeyInfoSections(KavMaster& rig) {
    Sections().Layout();
    UpdateKeyInfoRollout(rig);
}

// It is enough that the action is called at all, since tracks without keys are never passed to it.
bool SelectionHasKeys(KavMaster& rig) {
    bool any = false;
    if (rig.records.record) ForEachSelectedTrack(rig, [&any](int, const KeyTrack&) { any = true; });
    return any;
}

// Each selected track offers one key, and the nearest in the wanted direction wins. Going forward
// from 100, offers of 150 and 120 lead to 120. A wrapped offer counts only if no track has a key
// ahead.
void GoToAdjacentKey(KavMaster& rig, bool previous) {
    if (!rig.records.record) return;
    const int now = GetCOREInterface()->GetTime();
    // Beyond the last key the search goes on at the first one.
    std::optional<int> near, wrapped;
    // Going back the latest time is best, going forward the earliest. The same holds for wrapped
    // times: going back from 0 with last keys at 150 and 120 leads to 150.
    const auto take = [previous](std::optional<int>& best, int time) {
        if (!best || (previous ? time > *best : time < *best)) best = time;
    };
    ForEachSelectedTrack(rig, [&](int part, const KeyTrack& track) {
        const LinkTrackSet links = GetSelectedLinkMask(rig, part, false, 1);
        const int key = previous ? track.FindLinkKeyBeforeTimeWrap(now, links)
                                 : track.FindLinkKeyAfterTimeWrap(now, links);
        // An index outside the track means that the selected links have no key in it, so this
        // track makes no offer.
        if (key < 0 || key >= track.GetNumKeys()) return;
        const int time = track.keys[key].time;
        // A key at now itself isn't ahead, so a track with that single key offers it as wrapped
        // and the time stays.
        take((previous ? time < now : time > now) ? near : wrapped, time);
    });
    GetCOREInterface()->SetTime(near ? *near : wrapped.value_or(now));
}

// Who has the key that the page shows; null without one.
KavSlaveControl* ShownKeyControl(KavMaster& rig) {
    // The index was stored at the last update and the keys may have changed since, so it is
    // checked against the present count. A selectedLink of -1, meaning none, is taken as link 0.
    const KeyInfoSelection& shown = keyInfoSelection;
    KavSlaveControl* control = GetPartController(rig, shown.selectedPart, std::max(shown.selectedLink, 0));
    if (!control || shown.currentKey < 0) return nullptr;
    const NodeKeys keys(*control);
    return keys && shown.currentKey < keys.track->GetNumKeys() ? control : nullptr;
}

int ReadKeyTime() {
    return int(ReadSpinner(PageKeyInfo, key_info_page::TimeSpinner));
}

void FinishKeyTimeEdit(KavSlaveControl& control) {
    // Read before the retiming is finished, so that a refresh of the spinner in between can't
    // change it.
    const int time = ReadKeyTime();
    FinishRetiming(control);
    // The time follows the moved key; otherwise the page would stand where no key is any more and
    // show none.
    if (theHold.Holding()) GetCOREInterface()->SetTime(time);  // else the key can't be there
}

void EditKeyTime(KavMaster& rig, unsigned message, WPARAM wParam) {
    // Found once for each message and copied into the callbacks. Without a shown key the callbacks
    // do nothing, so no other key is moved by mistake.
    KavSlaveControl* control = ShownKeyControl(rig);
    EditWithKeySpinner(
        rig, message, wParam,
        [=] {
            if (control) RetimeKey(*control, keyInfoSelection.currentKey, ReadKeyTime());
        },
        [=] {
            if (control) FinishKeyTimeEdit(*control);
        });
}

}  // namespace

void ShowTrajectories(KavMaster& rig, bool on) {
    displayOptions.trajectoriesShown = on;
    TellCentreOfMassChanged(rig);
    RedrawNow();
}

// Needs a rig with a record. Layers count like this: without a layer below the base may be edited;
// with one below, the layer has to be active.
bool MayEditKeyValues(KavMaster& rig) {
    const SkeletonRecord& record = *rig.records.record;
    return !IsDrivenByMotionFlow(rig) && !record.figureMode && !record.talentFigMode &&
           !rig.IsBaseWithLayersAndSwitches() && (record.layerActive || !record.layerBelow);
}

int GetKeyInfoSectionOffset(HWND window) {
    return Sections().Offset(window);
}

// For the procedures of the sections, which are windows inside the page. A rig without a record
// counts as none, so they need a single check before they use one.
KavMaster* GetKeySectionMaster(HWND section, unsigned message, WPARAM wParam, LPARAM lParam) {
    KavMaster* rig = GetMasterForSection(Page(), GetKeyInfoSectionOffset(section), message, wParam, lParam);
    return rig && rig->records.record ? rig : nullptr;
}

// The common frame for spinner edits of keys, here, in the sections and in the track view's
// dialog. The caller supplies what a change and the release do; saving, undo text and showing are
// the same for all.
void EditWithKeySpinner(KavMaster& rig, unsigned message, WPARAM wParam, const std::function<void()>& change,
                        const std::function<void()>& finish) {
    const auto save = [&] {
        // The key takes the posture of now. Somebody may have asked since where a node is at another time.
        PoseRigNow(rig);
        // Saved after the posing, so that the saved record holds the posture of now. Edits that
        // start again from the saved record, such as those of a limb's blend, depend on this.
        SaveUndo(rig, 0);
    };
    const auto show = [&] {
        // The controllers are told first, so that the page and the views drawn after it read the
        // edited state.
        NotifyAllControllersChanged(rig);
        RefreshKeyInfoUI(rig);
        RedrawNow();
    };
    EditBySpinner(
        message, wParam,
        {.save = save, .change = change, .finish = finish, .undoText = text::EditKey, .show = show});
}

void RefreshKeyInfoUI(KavMaster& rig) {
    UpdateKeyInfoRollout(rig);
    if (PivotFloater::IsOpen()) PivotFloater::Update(false);
}

// Brings the page and its sections in line with the selection, the time and the rig. It can be
// called at any time, since it does nothing while the page is closed, shows another rig or has no
// record.
void UpdateKeyInfoRollout(KavMaster& rig) {
    if (!IsKeyInfoPageOpen() || !IsInPanel(rig) || !rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    const KeyInfoSelection& shown = keyInfoSelection;
    const int now = GetCOREInterface()->GetTime();
    int maySet = 0, mayDelete = 0, third = 0;
    GetKeyButtonStates(rig, maySet, mayDelete, third);
    const auto enable = [](int bar, int button, bool on) {
        EnableToolbarButton(PageKeyInfo, bar, button, on);
    };
    enable(key_info_page::CommandToolbar, key_info_page::SetKey, maySet);
    enable(key_info_page::CommandToolbar, key_info_page::DeleteKey, mayDelete);
    bool anyLimbKeys = false;
    // The selection is tested first, so the rig isn't asked about limbs unless nothing but limbs
    // or digits is selected. Setting these kinds also needs maySet and no layer below.
    const bool areLimbs = shown.limbOrDigitSelectionOnly && CanSetIKKeysOnSelection(rig, anyLimbKeys);
    for (int kind : {PlantedKey, SlidingKey, FreeKey})
        enable(key_info_page::CommandToolbar, kind, areLimbs && maySet && !record.layerBelow);

    const KeyTrack* track = ShownTrack(record, shown.selectedGroupPart);
    const bool isKeyHere = track && shown.keyInfoMode && shown.selectedPart >= 0 && HasShownKey(*track, now);
    const bool hasKeys = SelectionHasKeys(rig);
    for (int button : {key_info_page::PreviousKey, key_info_page::NextKey})
        enable(key_info_page::StepToolbar, button, hasKeys);
    ShowToolbarCheck(PageKeyInfo, key_info_page::CommandToolbar, key_info_page::Trajectories,
                     displayOptions.trajectoriesShown);
    // Has to come before the time spinner, which uses the currentKey set here.
    ShowKeyNumber(track, isKeyHere, now);
    // isKeyHere implies that there is a track, so it has to be tested before the track is used.
    const bool mayMove = isKeyHere && MayMoveKey(rig, *track, now);
    EnableControl(PageKeyInfo, key_info_page::TimeSpinner, mayMove);

    UpdateKeyTimeSpinner(rig);
    UpdateKeyParamsSection(rig);
    UpdateIKKeyRollout(rig);
    UpdateHeadTargetRollout(rig);
    UpdateVerticalKeySection(rig);
    UpdateHorizontalKeySection(rig);
    UpdatePropKeySection(rig);
}

void UpdateKeyTimeSpinner(KavMaster& rig) {
    if (!IsKeyInfoPageOpen() || !rig.records.record) return;
    const int now = GetCOREInterface()->GetTime();
    Interval room(now, now);  // it shows the time in any case
    // With a key the range grows to the room it has: at 50 between limits 20 and 80 it is 20 to
    // 80. Without one it stays 50 to 50, and the spinner can't move.
    if (const KavSlaveControl* control = ShownKeyControl(rig))
        room += RoomOfKey(NodeKeys(*control), keyInfoSelection.currentKey);
    if (const HeldControl<ISpinnerControl> spinner{Page(), key_info_page::TimeSpinner})
        spinner->SetRange(room.Start(), room.End(), 0);
    ShowSpinner(PageKeyInfo, key_info_page::TimeSpinner, now);
}

int IsKeyActionEnabled(KavMaster& rig, int action) {
    if (!rig.records.record) return 0;
    // Without an open panel nobody has kept the selected part up to date, and the tests below
    // depend on it.
    if (!GetMotionPanel().panelInterface) UpdateSelectedPart(rig);
    int maySet = 0, mayUpdate = 0, third = 0;
    GetKeyButtonStates(rig, maySet, mayUpdate, third);
    if (action == rig_actions::SetKey) return maySet;
    if (action == rig_actions::SetPlantedKey || action == rig_actions::SetSlidingKey ||
        action == rig_actions::SetFreeKey) {
        bool anyKeys = false;
        return maySet && keyInfoSelection.limbOrDigitSelectionOnly && !rig.records.record->layerBelow &&
               CanSetIKKeysOnSelection(rig, anyKeys);
    }
    // Any action not named here is allowed once there is a record.
    if (action != rig_actions::ChoosePivot) return 1;
    const LimbRecord* limb = GetLimbRecordOfPart(*rig.records.record, keyInfoSelection.selectedPart);
    // A pivot can be chosen only for a limb held in a space other than the body's, with a blend
    // that isn't about zero. A space of 0 or a blend of 0 gives 0, and so does a part that is no
    // limb.
    return mayUpdate && limb && limb->current.ikSpace && !IsNearZero(limb->current.ikBlend);
}

LRESULT KeyInfoRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& rig = OpenMotionPage(PageKeyInfo, page);
        InitKeyInfoRollout(rig, page);
        // The sections are made before the layout, which places them and then fills in their
        // values.
        Sections().Make(page, FIRST_SECTION_TOP);
        LayoutKeyInfoSections(rig);
        return 1;
    }
    // Before the look for a rig, because the return below would skip it and leave the sections
    // tied to a window that is gone.
    if (message == WM_DESTROY) Sections().Forget(page);
    KavMaster* rig = GetMasterForMessage(PageKeyInfo, page, message, wParam, lParam);
    if (!rig || !rig->records.record) return 0;
    switch (message) {
        case WM_COMMAND: Command(*rig, LOWORD(wParam), HIWORD(wParam)); break;
        default:
            // The id is checked so that this page takes its own time spinner and no other.
            if (IsSpinnerMessage(message) && LOWORD(wParam) == key_info_page::TimeSpinner)
                EditKeyTime(*rig, message, wParam);
            break;
    }
    return 0;
}

}  // namespace kavel
