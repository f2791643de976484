// The dialog's life, and its controls before they show anything. What they show and change is in
// key_info_dialog_edits.cpp.
#include "kavel/keytools/pages/key_info_dialog.h"

#include <memory>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/resources.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/tcb_controls.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Somebody besides dialogs refers to a controller.
class CheckForNonTVKeyInfo : public DependentEnumProc {
  public:
    explicit CheckForNonTVKeyInfo(ReferenceTarget* controller) : controller(controller) {}
    int proc(ReferenceMaker* maker) override {
        // The controller itself can turn up in the walk, and it must not count as its own user.
        if (maker == controller) return CONTINUE;
        if (maker->SuperClassID() == SUPER_CLASS_REFERENCE_MAKER)
            return SKIP;  // dialogs, and who only watches
        // One real user settles the question, so the walk ends here and the caller reads found.
        found = true;
        return STOP;
    }

    ReferenceTarget* controller;
    bool found = false;
};

}  // namespace

// The result picks the dialog template in Open and the extra controls in SetUpKindControls. Limbs
// are asked about first because they are known by a test and not by single ids. A part that no
// test knows gives None, for which Open makes no dialog.
TVKeyInfo::Kind TVKeyInfo::KindOf(int part) {
    if (IsLimbPartId(part)) return Limb;
    switch (part) {
        case part::Vertical: return Vertical;
        case part::Horizontal: return Horizontal;
        case part::Head:
        case part::Neck: return Head;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: return Prop;
        case part::Footprints: return None;
        default: return IsStandardPartId(part) || IsXtraId(part) ? Plain : None;
    }
}

// Makes the dialog unless the controller already has one, has lost its rig or is of a kind without
// keys to show. The object registers itself while CreateDialogParam handles WM_INITDIALOG. Until
// the window exists the unique_ptr owns it, so a failed creation deletes it here.
void TVKeyInfo::Open(KavSlaveControl& controller, const char* trackName, HWND parent, IObjParam* host) {
    // Indexed by Kind. The second 0 fills place 3, since Kind goes from Limb at 2 straight to
    // Vertical at 4; a new kind needs its entry at its own number.
    constexpr int TEMPLATES[] = {0,
                                 key_dialog::Dialog,
                                 limb_key_dialog::Dialog,
                                 0,
                                 vertical_key_dialog::Dialog,
                                 horizontal_key_dialog::Dialog,
                                 head_key_dialog::Dialog,
                                 prop_key_dialog::Dialog};
    const Kind kind = KindOf(controller.part);
    if (controller.keyInfoDialog || !controller.master || kind == None) return;
    std::unique_ptr<TVKeyInfo> dialog(new TVKeyInfo(controller, kind, host));
    if (!CreateDialogParam(resourceLibrary, TEMPLATES[kind], parent, TVKeyInfoDlgProc,
                           reinterpret_cast<LPARAM>(dialog.get())))
        return;
    // InitDialog has set window by now, as it runs inside CreateDialogParam.
    SetWindowText(dialog->window, trackName);
    dialog.release();  // its window deletes it
}

// The reference is what sets controller, through SetReference. Undo is suspended, so opening a
// dialog doesn't become something the user can undo.
TVKeyInfo::TVKeyInfo(KavSlaveControl& controller, Kind kind, IObjParam* host) : kind(kind), interface(host) {
    const SuspendedHold noUndo;
    ReplaceReference(0, &controller);
}

// The order matters. The controller's back pointer is cleared while controller is still known.
// Then window is set to null, because dropping the reference calls SetReference with null, which
// would otherwise post WM_CLOSE to a window that is already going.
TVKeyInfo::~TVKeyInfo() {
    const SuspendedHold noUndo;
    if (controller && controller->keyInfoDialog == this) controller->keyInfoDialog = nullptr;
    std::erase(OpenKeyInfoDialogs(), this);
    window = nullptr;
    DeleteAllRefsFromMe();
}

// This is the class that CheckForNonTVKeyInfo skips, so a dialog doesn't count as a user of the
// controller it shows.
unsigned TVKeyInfo::SuperClassID() {
    return SUPER_CLASS_REFERENCE_MAKER;
}

ReferenceTarget* TVKeyInfo::GetReference(int i) {
    return i == 0 ? controller : nullptr;
}

void TVKeyInfo::SetReference(int i, ReferenceTarget* target) {
    if (i != 0) return;
    controller = dynamic_cast<KavSlaveControl*>(target);
    // Posted and not destroyed at once, because destroying the window deletes this object while
    // the host is still inside its call.
    if (!controller && window) PostMessage(window, WM_CLOSE, 0, 0);  // its track was deleted
}

int TVKeyInfo::NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) {
    if (message == MESSAGE_CHANGED) AskPanelRefresh();
    if (message == MESSAGE_DEPENDENT_GONE) CloseIfUnreferenced();
    return REFERENCE_SUCCEEDED;
}

// Called when some dependent of the controller has gone. If the walk finds nobody but the
// controller and reference makers such as this dialog, the dialog is the last thing keeping the
// track alive and closes.
void TVKeyInfo::CloseIfUnreferenced() {
    if (!controller || !window) return;
    CheckForNonTVKeyInfo check(controller);
    controller->DoEnumDependents(&check);
    if (!check.found) PostMessage(window, WM_CLOSE, 0, 0);
}

void TVKeyInfo::InitDialog(HWND dialog) {
    constexpr int LATEST = 99999999;
    constexpr PageButton STEP_BUTTONS[] = {{key_info_page::PreviousKey, BUTTON_PUSH, 0, 0},
                                           {key_info_page::NextKey, BUTTON_PUSH, 2, 0}};
    constexpr PageButton TRAJECTORIES[] = {
        {key_info_page::Trajectories, BUTTON_CHECK, 14, text::Trajectories}};
    // Set before anything else, since SetUpKindControls and UpdateDialog work on window and not on
    // the parameter.
    window = dialog;
    SetDlgFont(dialog);
    PlaceWindowBelowCursor(dialog);
    FillPageToolbar(GetDlgItem(dialog, key_info_page::StepToolbar), KeyStepImages(), STEP_BUTTONS,
                    {11, 9, 16, 18});
    LoadDisplayImageList();
    FillPageToolbar(GetDlgItem(dialog, key_info_page::Trajectories), displayImages, TRAJECTORIES);
    if (const HeldControl<ICustStatus> number{dialog, key_info_page::Number})
        number->SetFormat(ICustStatus::CENTRED);
    // This wide range is for the start. ShowTime narrows it to the room of the key once exactly
    // one is selected.
    SetUpSpinner(dialog, key_info_page::TimeSpinner, key_info_page::TimeEdit, 0, LATEST, 10, SPINNER_TIME);
    SetUpTCBSpinners(dialog);
    SetUpKindControls();
    UpdateDialog();
}

LRESULT TVKeyInfo::TVKeyInfoDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, GWL_USERDATA, lParam);
        auto* dialog = reinterpret_cast<TVKeyInfo*>(lParam);
        // The controller and the list of open dialogs learn of the object here, and its destructor
        // takes both entries back.
        dialog->controller->keyInfoDialog = dialog;
        OpenKeyInfoDialogs().push_back(dialog);
        dialog->InitDialog(window);
        GetCOREInterface()->AddDialogWindow(window);
        return 1;
    }
    auto* dialog = reinterpret_cast<TVKeyInfo*>(GetWindowLong(window, GWL_USERDATA));
    // The user data is 0 before WM_INITDIALOG and again after WM_DESTROY, so messages outside the
    // object's life stop here.
    if (!dialog) return 0;
    switch (message) {
        case REFRESH_PANEL: AnswerPanelRefresh(); return 1;
        case WM_COMMAND: dialog->Command(LOWORD(wParam), HIWORD(wParam)); return 1;
        case SPINNER_BUTTON_DOWN:
        case SPINNER_CHANGED:
        case SPINNER_BUTTON_UP: {
            const int id = LOWORD(wParam);
            // A controller that lost its rig, or a dialog that lost its controller, ignores the
            // spinner until the window closes.
            if (dialog->controller && dialog->controller->master)
                EditWithKeySpinner(
                    *dialog->controller->master, message, wParam, [=] { dialog->ApplySpinner(id); },
                    [=] { dialog->FinishSpinner(id); });
            return message == SPINNER_BUTTON_UP;
        }
        case WM_CLOSE: DestroyWindow(window); return 1;
        case WM_DESTROY:
            GetCOREInterface()->RemoveDialogWindow(window);
            // Cleared before the delete, because Windows sends further messages such as
            // WM_NCDESTROY after this one, and they must not reach the deleted object.
            SetWindowLong(window, GWL_USERDATA, 0);
            delete dialog;
            return 1;
        default: return 0;
    }
}

std::vector<TVKeyInfo*>& OpenKeyInfoDialogs() {
    static std::vector<TVKeyInfo*> dialogs;
    return dialogs;
}

// The closing is posted, so the windows go after the loop. Destroying them here would erase
// entries from the list while it is being walked.
void CloseKeyInfoDialogs(KavMaster& rig) {
    for (const TVKeyInfo* dialog : OpenKeyInfoDialogs())
        if (dialog->controller && dialog->controller->master == &rig)
            PostMessage(dialog->window, WM_CLOSE, 0, 0);
}

}  // namespace kavel
