// The page with tools for whole animations: clear and mirror them, anchor limbs, give links keys of their
// own, bend the path.
#include <numbers>
#include <string>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/pages/key_pages.h"
#include "kavel/keytools/pages/keyframing_tools_page.h"
#include "kavel/keytools/path_bend.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/separate_tracks.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Declared early because choosing an entry in the list rebuilds that same list.
void FillXtraTracksCombo(KavMaster& rig, HWND window);

constexpr PageButton UPPER_BUTTONS[] = {
    {keyframing_tools_page::ExtraTracks, BUTTON_CHECK, 40, text::ExtraTracksButton},
    {keyframing_tools_page::ClearSelected, BUTTON_PUSH, 36, text::ClearSelectedAnimation, true},
    {keyframing_tools_page::ClearAll, BUTTON_PUSH, 38, text::ClearAllAnimation},
    {keyframing_tools_page::AnchorLeftArm, BUTTON_CHECK, 20, text::AnchorLeftArm, true},
    {keyframing_tools_page::AnchorRightArm, BUTTON_CHECK, 22, text::AnchorRightArm}};
constexpr PageButton LOWER_BUTTONS[] = {
    {keyframing_tools_page::EditExtraTracks, BUTTON_CHECK, 42, text::EditExtraTracks},
    {keyframing_tools_page::Mirror, BUTTON_PUSH, 14, text::Mirror, true},
    {keyframing_tools_page::ParentLinks, BUTTON_CHECK, 6, text::KeyParentLinksToo},
    {keyframing_tools_page::MultipleKeys, BUTTON_PUSH, 4, text::SetMultipleKeys},
    {keyframing_tools_page::AnchorLeftLeg, BUTTON_CHECK, 24, text::AnchorLeftLeg, true},
    {keyframing_tools_page::AnchorRightLeg, BUTTON_CHECK, 26, text::AnchorRightLeg}};

// Ties a check box to the part whose separate tracks it shows and switches.
struct TrackGroup {
    int check, part;
};
// Paired limbs are listed by their left part alone, and both the shown state and the switch go
// through that part. Command takes the first entry's check as the lower end of its number range,
// so Arms has to keep the lowest number of the group.
constexpr TrackGroup TRACK_GROUPS[] = {
    {keyframing_tools_page::Arms, part::LeftArm},    {keyframing_tools_page::Spine, part::Spine},
    {keyframing_tools_page::Neck, part::Neck},       {keyframing_tools_page::Tail, part::Tail},
    {keyframing_tools_page::Legs, part::LeftLeg},    {keyframing_tools_page::PonytailA, part::Pony1},
    {keyframing_tools_page::PonytailB, part::Pony2}, {keyframing_tools_page::Fingers, part::LeftFingers},
    {keyframing_tools_page::Toes, part::LeftToes}};
// Ties an anchor button to its limb, both for showing the state and for switching it.
struct Anchor {
    int button, limb;
};
constexpr Anchor ANCHORS[] = {{keyframing_tools_page::AnchorLeftArm, part::LeftArm},
                              {keyframing_tools_page::AnchorRightArm, part::RightArm},
                              {keyframing_tools_page::AnchorLeftLeg, part::LeftLeg},
                              {keyframing_tools_page::AnchorRightLeg, part::RightLeg}};

// Belongs to the page and not to a rig: it keeps its value when the page is closed or another rig
// is shown, and sets the entry the flyoff starts with.
bool mirrorsInPlace = false;  // the choice of the mirror button

void ShowMirrorChoice() {
    WithToolbarButton(
        PageKeyframingTools, keyframing_tools_page::LowerToolbar, keyframing_tools_page::Mirror,
        [](ICustButton& button) {
            // The flyoff is given to a button just once, when it has no entries yet. Later calls
            // change the tooltip only.
            if (button.FlyoffEntryCount() == 0)
                button.SetFlyoff({{{14, 14, 15, 15}}, {{44, 44, 45, 45}}}, GetCOREInterface()->FlyoffTime(),
                                 mirrorsInPlace);
            button.SetTooltip(LoadResourceCStr(mirrorsInPlace ? text::MirrorInPlace : text::Mirror).Data());
        });
}

// Choosing from the flyoff only changes what the button will do; any other notification mirrors
// the rig at once, in the way chosen last.
void Mirror(KavMaster& rig, int notification) {
    if (notification != BUTTON_FLYOFF_CHOSEN) {
        mirrorsInPlace ? rig.MirrorInPlace() : rig.Mirror();
        return;
    }
    mirrorsInPlace = !mirrorsInPlace;  // of two
    ShowMirrorChoice();
}

// Of the chosen Xtra, or of all: those which differ are split first.
void SwitchXtraTracks(KavMaster& rig) {
    const int chosen = rig.life.selectedKeyTool;
    // One chosen Xtra is simply flipped. For all of them the common state decides: 1 turns
    // separate tracks off, while 0 or a negative, mixed state turns them on, so a mixed set
    // becomes uniform before it can be turned off.
    const int on =
        chosen >= 0 ? !rig.GetSeparateTracks(XtraIndexToId(chosen)) : GetXtrasSeparateTracksState(rig) != 1;
    // With chosen at -1 each Xtra is switched; with chosen at 2 only the one at index 2 is.
    for (int xtra = 0; xtra < GetXtraCount(*rig.records.record); ++xtra)
        if (chosen < 0 || xtra == chosen) SwitchSeparateTracks(rig, XtraIndexToId(xtra), on, false);
}

void SwitchTracks(KavMaster& rig, HWND page, int check) {
    {
        // One edit encloses all the switches, so several Xtras changed together share it. The
        // inner braces end it before the redraw.
        const RigEdit step(rig, text::SeparateTracks);
        // The new state is worked out from the rig and not read from this check box, which can be
        // indeterminate. The boxes of the table are read directly.
        if (check == keyframing_tools_page::XtraTracks) SwitchXtraTracks(rig);
        for (const TrackGroup& group : TRACK_GROUPS)
            if (group.check == check)
                SwitchSeparateTracks(rig, group.part, IsDlgButtonChecked(page, check) != 0, false);
    }
    RedrawNow();  // a pose without keys is gone
}

void OnXtraList(KavMaster& rig, HWND page, int notification) {
    // Accelerators are switched as the list gains and loses the focus, so this has to see
    // notifications other than a changed selection too.
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
    if (notification != CBN_SELCHANGE) return;
    // Entry 0 stands for all Xtras, so the index is one less: entry 3 gives Xtra 2, and entry 0
    // gives -1. If nothing is selected the list answers -1, which becomes -2 here and is set back
    // to -1 by the refill.
    rig.life.selectedKeyTool =
        int(SendMessage(GetDlgItem(page, keyframing_tools_page::XtraList), CB_GETCURSEL, 0, 0)) - 1;
    // The check box next to the list has to show the state of the new choice.
    FillXtraTracksCombo(rig, page);
}

// Flips the anchor: the limb's present hold flag decides whether it is set or released.
void SwitchAnchor(KavMaster& rig, int part) {
    SetLimbAnchor(rig, part, !GetLimbRecordOfPart(*rig.records.record, part)->holdFlag);
}

void Command(KavMaster& rig, HWND page, int id, int notification) {
    // The list leaves first, since its notifications have a meaning of their own. Below, only the
    // mirror button looks at the notification.
    if (id == keyframing_tools_page::XtraList) return OnXtraList(rig, page, notification);
    for (const Anchor& anchor : ANCHORS)
        if (anchor.button == id) SwitchAnchor(rig, anchor.limb);
    // Takes the check boxes as one run of resource numbers, from the first of the table up to
    // XtraTracks. A new check box for a track group needs a number within this run as well as an
    // entry in the table.
    if (id >= TRACK_GROUPS[0].check && id <= keyframing_tools_page::XtraTracks) SwitchTracks(rig, page, id);
    if (id == keyframing_tools_page::AllTracksInView)
        rig.SetShowAllTracksInTV(IsDlgButtonChecked(page, id) != 0);
    if (id == keyframing_tools_page::BodySpaceNeck) {
        const RigEdit step(rig, text::BodySpaceNeck);
        rig.SetBodySpaceNeckRotation(IsDlgButtonChecked(page, id) != 0);
    }
    if (id == keyframing_tools_page::MultipleKeys) rig.DoSetMultipleKeysDlg();
    // The option lies outside the rig, so it holds for whichever rig is shown, and no edit of the
    // rig is opened for it.
    if (id == keyframing_tools_page::ParentLinks)
        keyToolOptions.keyParentLinks = !keyToolOptions.keyParentLinks;
    if (id == keyframing_tools_page::Mirror) Mirror(rig, notification);
    if (id == keyframing_tools_page::ClearSelected) rig.ClearSelectedAnimation();
    if (id == keyframing_tools_page::ClearAll) rig.ClearAllAnimation();
    if (id == keyframing_tools_page::ExtraTracks) rig.SetEnableSubAnims(!rig.GetEnableSubAnims());
    if (id == keyframing_tools_page::EditExtraTracks) rig.SetManipSubAnims(!rig.GetManipSubAnims());
    if (id == keyframing_tools_page::ExtraTracks) RedrawNow();
}

// The spinner tells the whole angle since the press; the path takes each step of it.
void OnBend(KavMaster& rig, unsigned message, WPARAM wParam) {
    constexpr float DEGREE = std::numbers::pi_v<float> / 180;
    // Static because every spinner message enters this function anew, while the angle already
    // applied has to be remembered from one message to the next.
    static float bent = 0;
    // Starts the count from zero and saves the rig before the path is changed.
    const auto save = [&] {
        bent = 0;
        SaveUndo(rig, 0);
    };
    const auto bend = [&] {
        const float angle = ReadSpinner(PageKeyframingTools, keyframing_tools_page::BendSpinner);
        // Exchange returns the angle applied so far and stores the new one, so only the difference
        // is bent. Readings of 5, 12 and 10 degrees give steps of 5, 7 and -2, which add up to 10.
        // Without this the path would be bent by 27 degrees.
        BendHorizontalKeys(rig, (angle - std::exchange(bent, angle)) * DEGREE);
    };
    // The spinner goes back to 0 because it holds an angle to add, not a property of the path;
    // bent starts from 0 as well.
    const auto show = [] {
        ShowSpinner(PageKeyframingTools, keyframing_tools_page::BendSpinner, 0);
        RedrawNow();
    };
    SpinnerEdit edit = {.undoText = text::BendPath, .show = show};
    // Without selected path keys there is neither save nor change, so the drag leaves the path
    // alone and its end only puts a hint on the prompt line.
    if (HasSelectedPathKeys(rig)) {
        edit.save = save;
        edit.change = bend;
        // Captures by reference, as save and bend do where they use the rig, so these callbacks
        // must not be kept beyond the call below.
        edit.finish = [&] { FinishPathBend(rig); };
    } else {
        edit.finish = [] { TellOnPromptLine(text::SelectPathKeysFirst); };
    }
    EditBySpinner(message, wParam, edit);
}

// Undefined for other parts than limbs and their digits.
bool MayKeyParentLinks(KavMaster& rig) {
    enum { ONE_DIGIT_PART = 2, LIMBS = 3 };
    const int mode = keyInfoSelection.keyInfoMode;
    int limb = 0, digits = 0;
    // The order of the tests matters: GetLimbGroupParts fills in limb, which the last test then
    // reads. Parent links can be keyed only if that limb has separate tracks.
    return (mode == ONE_DIGIT_PART || mode == LIMBS) &&
           GetLimbGroupParts(keyInfoSelection.selectedGroupPart, &limb, &digits) &&
           rig.GetSeparateTracks(limb);
}

// The toolbars are filled first, as the highlights and the mirror flyoff need buttons that exist.
void InitKeyframingToolsRollout(KavMaster& rig, HWND window) {
    FillPageToolbar(GetDlgItem(window, keyframing_tools_page::UpperToolbar), KeyToolImages(), UPPER_BUTTONS);
    FillPageToolbar(GetDlgItem(window, keyframing_tools_page::LowerToolbar), KeyToolImages(), LOWER_BUTTONS);
    const COLORREF highlight = GetColorManager()->Colour(COLOUR_HIGHLIGHT_3);
    HighlightToolbarButton(window, keyframing_tools_page::UpperToolbar, keyframing_tools_page::ExtraTracks,
                           highlight);
    for (int button : {keyframing_tools_page::EditExtraTracks, keyframing_tools_page::ParentLinks})
        HighlightToolbarButton(window, keyframing_tools_page::LowerToolbar, button, highlight);
    ShowMirrorChoice();
    SetUpSpinner(window, keyframing_tools_page::BendSpinner, keyframing_tools_page::BendEdit, -1e30, 1e30,
                 0.05f, SPINNER_FLOAT);
}

void FillXtraTracksCombo(KavMaster& rig, HWND window) {
    if (!rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    const int count = GetXtraCount(record);
    // A reference, so the correction below is stored in the rig and not just used here. If the
    // last of four Xtras was chosen and one is removed, index 3 no longer fits a count of 3 and
    // the choice falls back to all.
    int& chosen = rig.life.selectedKeyTool;
    if (chosen < -1 || chosen >= count) chosen = -1;
    const HWND list = GetDlgItem(window, keyframing_tools_page::XtraList);
    const auto add = [list](const std::string& text) {
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
    };
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    // This extra first entry shifts every Xtra by one in the list. It is left out when there are
    // none.
    if (count > 0) add(LoadResourceCStr(text::AllXtras).Data());
    for (int xtra = 0; xtra < count; ++xtra) {
        const bool isSeparate = rig.GetSeparateTracks(XtraIndexToId(xtra)) != 0;
        add(record.xtras[xtra]->name +
            (isSeparate ? std::string("  ") + LoadResourceCStr(text::Separate).Data() : ""));
    }
    // Undoes the shift made when reading the list: Xtra 2 is entry 3, and -1 is entry 0. With an
    // empty list -1 means no selection.
    SendMessage(list, CB_SETCURSEL, count > 0 ? chosen + 1 : -1, 0);
    EnableWindow(list, count > 0);

    // For all Xtras the state can be negative, when they differ, and the box is then shown as
    // indeterminate.
    const int state =
        chosen >= 0 ? rig.GetSeparateTracks(XtraIndexToId(chosen)) : GetXtrasSeparateTracksState(rig);
    ShowCheck(window, keyframing_tools_page::XtraTracks, state < 0 ? BST_INDETERMINATE : state != 0);
    // Separate tracks can be switched only outside figure mode and on a rig without layers,
    // whether below it or on top.
    EnableControl(
        window, keyframing_tools_page::XtraTracks,
        count > 0 && !record.figureMode && !record.layerBelow && !rig.IsBaseWithLayersAndSwitches());
}

}  // namespace

// One list serves both toolbars, loaded at the first call.
HIMAGELIST KeyToolImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 46, strip::Keyframing, strip::KeyframingMask);
    return images;
}

// Brings every control in line with the rig. Does nothing while the page is closed, the rig is not
// the one in the panel, or it has no record.
void UpdateKeyframingToolsRollout(KavMaster& rig) {
    const HWND page = GetMotionPanel().pages[PageKeyframingTools].window;
    if (!IsInPanel(rig) || !page || !rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    // A base with layers on it is neither free nor base here. A rig with a layer below it can be
    // free but never base, so it keeps tools such as clearing while mirroring, anchors and
    // separate tracks are disabled.
    const bool isFree = !rig.IsBaseWithLayersAndSwitches(), isBase = isFree && !record.layerBelow;
    for (const Anchor& anchor : ANCHORS) {
        ShowAnchorButton(anchor.limb, GetLimbRecordOfPart(record, anchor.limb)->holdFlag != 0);
        // An anchor button is also disabled while a pick for the same limb is going on.
        EnableAnchorButton(anchor.limb, isBase && !record.figureMode && !IsDrivenByMotionFlow(rig) &&
                                            !IsPickingFor(anchor.limb));
    }
    for (int button : {keyframing_tools_page::ExtraTracks, keyframing_tools_page::ClearSelected,
                       keyframing_tools_page::ClearAll})
        EnableToolbarButton(page, keyframing_tools_page::UpperToolbar, button, isFree);
    for (int button : {keyframing_tools_page::EditExtraTracks, keyframing_tools_page::MultipleKeys})
        EnableToolbarButton(page, keyframing_tools_page::LowerToolbar, button, isFree);
    EnableToolbarButton(page, keyframing_tools_page::LowerToolbar, keyframing_tools_page::Mirror, isBase);
    // Depends on the selected part as well as on the rig, so this page needs an update when the
    // selection changes too.
    EnableToolbarButton(page, keyframing_tools_page::LowerToolbar, keyframing_tools_page::ParentLinks,
                        MayKeyParentLinks(rig));
    ShowToolbarCheck(page, keyframing_tools_page::UpperToolbar, keyframing_tools_page::ExtraTracks,
                     rig.GetEnableSubAnims());
    ShowToolbarCheck(page, keyframing_tools_page::LowerToolbar, keyframing_tools_page::EditExtraTracks,
                     rig.GetManipSubAnims());
    ShowToolbarCheck(page, keyframing_tools_page::LowerToolbar, keyframing_tools_page::ParentLinks,
                     keyToolOptions.keyParentLinks);
    for (const TrackGroup& group : TRACK_GROUPS) {
        ShowCheck(page, group.check, rig.GetSeparateTracks(group.part) != 0);
        EnableControl(page, group.check, isBase && !record.figureMode);
    }
    ShowCheck(page, keyframing_tools_page::AllTracksInView, rig.GetShowAllTracksInTV());
    // Comes with each update, since names, number and state of the Xtras may all have changed.
    FillXtraTracksCombo(rig, page);
}

LRESULT KeyframingToolsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // The page is opened before it is filled, because the mirror button is looked up by page
        // number and not by this window.
        KavMaster& rig = OpenMotionPage(PageKeyframingTools, page);
        InitKeyframingToolsRollout(rig, page);
        UpdateKeyframingToolsRollout(rig);
        return 1;
    }
    KavMaster* rig = GetMasterForMessage(PageKeyframingTools, page, message, wParam, lParam);
    // Without a record every message is dropped here, so the handlers below can use it without a
    // test.
    if (!rig || !rig->records.record) return 0;
    switch (message) {
        case WM_COMMAND: Command(*rig, page, LOWORD(wParam), HIWORD(wParam)); break;
        default:
            // Spinner messages are taken from the bend spinner alone; they carry its number in the
            // low word.
            if (IsSpinnerMessage(message) && LOWORD(wParam) == keyframing_tools_page::BendSpinner)
                OnBend(*rig, message, wParam);
            break;
    }
    return 0;
}

}  // namespace kavel
