// The page for the poses from which upper arms and thighs take their twist, and for the bias of the links
// below.
#include "kavel/keytools/pages/twist_pose_page.h"
#include "kavel/engine/posture/link_sizes.h"
#include "kavel/engine/posture/twist_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/pages/key_pages.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/spinner_edit.h"
#include "kavel/ui/typed_name.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace twist_poses_page;

bool NextTwistPose(KavMaster& rig);
bool PreviousTwistPose(KavMaster& rig);

constexpr PageButton STEP_BUTTONS[] = {{PreviousPose, BUTTON_PUSH, 0, text::PreviousKey},
                                       {NextPose, BUTTON_PUSH, 2, text::NextKey}};

// What the selected link has.
struct Shown {
    // Reads the record without a test once a limb's link is selected, so callers must have checked
    // that there is one. For other parts, or a negative link, table stays null and twistPart stays
    // -1.
    explicit Shown(KavMaster& rig) : part(keyInfoSelection.selectedPart) {
        const int link = keyInfoSelection.selectedLink;
        if (!IsLimbPartId(part) || link < 0) return;
        // The poses belong to one link of a limb; on its other links the table stays null and the
        // pose controls go grey.
        if (link == TwistPoseLink(part)) table = GetTwistPoseTable(rig, part);
        const LinkRole role = GetPartLinkRole(*rig.records.record, part, link);
        if (role == LowerLink || role == HorseLink)
            twistPart = TwistPartOfLink(*rig.records.record, part, link);
    }
    // A table can exist and be empty, so the current index has to be tested as well.
    bool HasPose() const { return table && table->Has(table->current); }

    int part;
    TwistPoseTable* table = nullptr;  // null for other links
    int twistPart = -1;               // of a lower link
};

void FillList(HWND page, const Shown& shown) {
    const HWND list = GetDlgItem(page, PoseList);
    // CB_RESETCONTENT also empties the edit field, where the user may be typing a name, so the
    // cursor is held until the refill is over.
    const KeptCursor cursor(list);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    if (!shown.table) return;
    for (const TwistPose& pose : shown.table->poses)
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(pose.name));
    // An index of -1 leaves nothing chosen, which suits an empty table.
    SendMessage(list, CB_SETCURSEL, shown.table->current, 0);
}

void ShowValue(HWND page, int spinner, bool isThere, float value) {
    // A missing value is shown as blank, not as 0, which would be a real twist or bias.
    isThere ? ShowSpinner(page, spinner, value) : ShowNoValue(page, spinner);
    EnableControl(page, spinner, isThere);
}

// One step of undo, or none when it fails.
template <class Edit>
void Run(int undo, Edit edit) {
    // Cancel takes back whatever the edit recorded since Begin, so a failed edit leaves no
    // half-made change and no entry in the undo list.
    theHold.Begin();
    edit() ? AcceptUndo(undo) : theHold.Cancel();
}

void Apply(KavMaster& rig, int part, bool oppositeToo) {
    rig.ApplyTwistPose(part, GetCurrentTwistPoseIndex(rig, part), oppositeToo);
}

bool GoTo(KavMaster& rig, int step) {
    const int part = keyInfoSelection.selectedPart;
    // When the step is refused, the limb and the page stay as they are.
    if (!SetCurrentTwistPose(rig, part, GetCurrentTwistPoseIndex(rig, part) + step)) return false;
    Apply(rig, part, false);
    UpdateTwistPoseRollout(rig);
    return true;
}

void OnList(KavMaster& rig, HWND page, int notification) {
    const HWND list = GetDlgItem(page, PoseList);
    const int part = keyInfoSelection.selectedPart;
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
    if (notification == CBN_DROPDOWN) UpdateTwistPoseRollout(rig);
    if (notification == CBN_EDITCHANGE) {
        // The buffer is as large as the name field, so GetWindowText cuts a longer text to fit,
        // with its closing null, and the name keeps within the limit that TwistPoseTable::SetName
        // sets.
        char name[sizeof TwistPose::name] = "";
        GetWindowText(list, name, sizeof name);
        rig.SetTwistPoseName(part, GetCurrentTwistPoseIndex(rig, part), name);
    }
    if (notification != CBN_SELCHANGE) return;
    // The list is filled in table order, so the chosen item is the index of the pose.
    SetCurrentTwistPose(rig, part, int(SendMessage(list, CB_GETCURSEL, 0, 0)));
    Apply(rig, part, false);
}

void Command(KavMaster& rig, int id) {
    // The index is read before any command runs, so deleting and setting act on the pose that was
    // current at the click.
    const int part = keyInfoSelection.selectedPart, current = GetCurrentTwistPoseIndex(rig, part);
    if (id == NextPose) NextTwistPose(rig);
    if (id == PreviousPose) PreviousTwistPose(rig);
    if (id == CreatePose)
        Run(text::CreateTwistPose,
            [&] { return rig.CreateTwistPose(part) && (Apply(rig, part, false), true); });
    // The deleted pose is the one whose index was read above.
    if (id == DeletePose) Run(text::DeleteTwistPose, [&] { return rig.DeleteTwistPose(part, current); });
    if (id == BuiltInPoses) Run(text::SetTwistPose, [&] { return rig.SetDefaultTwistPoses(part); });
    // Apply runs just when setting the pose worked, and inside the hold, so one undo takes back
    // both. The comma expression then yields true to make Run accept the step.
    if (id == SetPose)
        Run(text::SetTwistPose,
            [&] { return rig.SetTwistPose(part, current) && (Apply(rig, part, false), true); });
}

void TakeValue(KavMaster& rig, HWND page, int spinner) {
    const Shown shown(rig);
    const float value = ReadSpinner(page, spinner);
    // Without a pose the twist has nowhere to go, and a bias is taken just for a lower link, where
    // it belongs to the link itself.
    if (!shown.HasPose()) {
        if (spinner == BiasSpinner && shown.twistPart >= 0) rig.SetTwistBias(shown.twistPart, value);
        return;
    }
    if (spinner == TwistSpinner)
        rig.SetTwistPoseTwist(shown.part, shown.table->current, value);
    else
        rig.SetTwistPoseBias(shown.part, shown.table->current, value);
    // A typed or dragged value is applied to the opposite limb as well, unlike choosing, creating
    // or setting a pose.
    Apply(rig, shown.part, true);
}

void OnSpinner(KavMaster& rig, HWND page, unsigned message, WPARAM wParam) {
    const int spinner = LOWORD(wParam);
    if (spinner != TwistSpinner && spinner != BiasSpinner) return;
    // TakeValue does the editing, and show reads the values back from the rig, so the page
    // displays what was stored.
    EditBySpinner(message, wParam,
                  {.save = [&] { SaveUndo(rig, 0); },
                   .change = [&] { TakeValue(rig, page, spinner); },
                   .undoText = spinner == TwistSpinner ? text::ChangeTwist : text::ChangeTwistBias,
                   .show = [&] { UpdateTwistPoseRollout(rig); }});
}

void OpenPage(HWND page) {
    FillPageToolbar(GetDlgItem(page, StepToolbar), KeyStepImages(), STEP_BUTTONS, {11, 9, 16, 18});
    SetUpWeightSpinner(page, BiasSpinner, BiasEdit);
    // Whole numbers, half a turn either way.
    SetUpSpinner(page, TwistSpinner, TwistEdit, -180, 180, 1, SPINNER_INT);
}

bool NextTwistPose(KavMaster& rig) {
    return GoTo(rig, 1);
}

bool PreviousTwistPose(KavMaster& rig) {
    return GoTo(rig, -1);
}

}  // namespace

void UpdateTwistPoseRollout(KavMaster& rig) {
    const HWND page = GetMotionPanel().pages[PageTwistPoses].window;
    // Other code may call this at any time; a rig that the panel does not show, a closed page or a
    // missing record makes it do nothing.
    if (!IsInPanel(rig) || !page || !rig.records.record) return;
    const Shown shown(rig);
    const bool hasPose = shown.HasPose();
    const TwistPose* pose = hasPose ? &shown.table->poses[shown.table->current] : nullptr;
    FillList(page, shown);
    EnableControl(page, PoseList, hasPose);
    for (int button : {DeletePose, SetPose}) EnableControl(page, button, hasPose);
    // These two need a table but no pose, so an empty table can get its first one here.
    for (int button : {CreatePose, BuiltInPoses}) EnableControl(page, button, shown.table != nullptr);
    // With three poses and the first current, index 0 greys Previous and Has(1) allows Next; at
    // index 2, Has(3) fails and greys Next.
    EnableToolbarButton(page, StepToolbar, PreviousPose, hasPose && shown.table->current > 0);
    EnableToolbarButton(page, StepToolbar, NextPose, hasPose && shown.table->Has(shown.table->current + 1));
    ShowValue(page, TwistSpinner, hasPose, pose ? pose->twist : 0);
    const bool isLower = shown.twistPart >= 0;
    // A pose's bias goes before the link's own, the same order in which TakeValue decides where to
    // write. Changing one without the other would show one value and edit another.
    ShowValue(page, BiasSpinner, hasPose || isLower,
              pose      ? pose->bias
              : isLower ? kavel::GetTwistBias(*rig.records.record, shown.twistPart)
                        : 0);
}

LRESULT TwistPoseRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr unsigned TAKE_FOCUS = 0x402;
    if (message == WM_INITDIALOG) {
        KavMaster& rig = OpenMotionPage(PageTwistPoses, page);
        OpenPage(page);
        UpdateTwistPoseRollout(rig);
        return 1;
    }
    KavMaster* rig = GetMasterForMessage(PageTwistPoses, page, message, wParam, lParam);
    if (!rig || !rig->records.record) return 0;
    switch (message) {
        case TAKE_FOCUS: SetFocus(page); break;
        case WM_COMMAND:
            // The list needs its notification code, from the high word, to tell typing from
            // choosing; for the other controls the id is enough.
            if (LOWORD(wParam) == PoseList)
                OnList(*rig, page, HIWORD(wParam));
            else
                Command(*rig, LOWORD(wParam));
            break;
        default:
            if (IsSpinnerMessage(message)) OnSpinner(*rig, page, message, wParam);
            break;
    }
    return 0;
}

}  // namespace kavel
