// The dialog of the footsteps' row: what the blocks show, and which edges of the selected footsteps are
// selected.
#include <algorithm>
#include <string>
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace footstep_track_dialog;

// numberDisplay holds one of these control ids, and the row's painter compares it with the same
// ids. RunCommand takes an id found here as a choice of number, so a further choice has to be
// listed here as well.
constexpr int LABELS[] = {Start, StartAndEnd, Duration, BothFeetDown};

// What the window keeps: it may be closed after its controller has gone.
struct DialogOwner {
    // Null once the controller has gone; FootstepTrackProc tests the result before it uses it.
    FootprintControl* Control() const { return static_cast<FootprintControl*>(control.Get()); }
    WeakReference control;
};

HIMAGELIST EdgeImages() {
    // Loaded at the first call and shared by later dialogs. The six images are an enabled and a
    // disabled one for each of the three buttons.
    static const HIMAGELIST images =
        LoadButtonImages(16, 15, 6, strip::FootstepTracks, strip::FootstepTracksMask);
    return images;
}

void FillToolbar(HWND dialog) {
    constexpr int IMAGE_WIDTH = 16, IMAGE_HEIGHT = 15, WIDTH = 24, HEIGHT = 23, GAP = 8;
    const HeldControl<ICustToolbar> toolbar(dialog, Toolbar);
    if (!toolbar) return;
    toolbar->SetImageList(EdgeImages());
    for (int i = 0; i < 3; ++i) {
        // Button 1, for instance, takes image 2 when enabled and image 3 when disabled. The id and
        // the tooltip are both found by adding i, so the control ids and the text ids have to stay
        // consecutive.
        const int id = StartEdges + i, enabled = 2 * i, disabled = 2 * i + 1;
        if (i > 0) toolbar->AddSeparator(GAP);
        toolbar->AddButton(BUTTON_PUSH, id, enabled, enabled, disabled, disabled, IMAGE_WIDTH, IMAGE_HEIGHT,
                           WIDTH, HEIGHT);
        if (const HeldControl<ICustButton> button{toolbar->Button(id)})
            button->SetTooltip(LoadResourceCStr(text::SelectStartOfFootsteps + i).Data());
    }
}

void EnableToolbar(HWND dialog, bool on) {
    const HeldControl<ICustToolbar> toolbar(dialog, Toolbar);
    if (!toolbar) return;
    for (int id = StartEdges; id <= EndEdges; ++id) {
        if (const HeldControl<ICustButton> button{toolbar->Button(id)}) button->Enable(on);
    }
}

void OpenDialog(HWND dialog, FootprintControl& control) {
    // Set first, because RefreshParamsDialog returns at once without it. The toolbar is filled
    // before that call too, so that the buttons exist when they are enabled or disabled.
    control.paramsDialog = dialog;
    const INode* centre = control.master->GetNode(part::Horizontal, 0);
    const std::string title =
        std::string(centre ? centre->Name() : "") + " " + LoadResourceCStr(text::FootstepTrack).Data();
    SetWindowText(dialog, title.c_str());
    FillToolbar(dialog);
    control.RefreshParamsDialog();
    GetCOREInterface()->AddDialogWindow(dialog);
}

void RunCommand(HWND dialog, FootprintControl& control, int id) {
    const auto isChecked = [&] { return int(IsDlgButtonChecked(dialog, id) != 0); };
    switch (id) {
        case TimeInAir: control.showAirDurations = isChecked(); break;
        case NoSupport: control.showNoSupport = isChecked(); break;
        case EditFreeForm:
        case EditFootsteps:
            control.freeFormEdit = id == EditFreeForm;
            control.RefreshParamsDialog();
            break;
        case StartEdges:
        case WholeFootsteps:
        // SetFootstepEditFlags sends its own notice, and none when no footstep is selected, so the
        // one below is skipped.
        case EndEdges: return control.SetFootstepEditFlags(id);
        default:
            // Ids of other controls change no setting and send no notice.
            if (std::find(std::begin(LABELS), std::end(LABELS), id) == std::end(LABELS)) return;
            control.numberDisplay = id;
            control.RefreshParamsDialog();
    }
    TellChanged(&control);
}

LRESULT FootstepTrackProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        auto* control = reinterpret_cast<FootprintControl*>(lParam);
        // The window owns this object from here until WM_DESTROY deletes it.
        SetWindowLong(dialog, GWL_USERDATA,
                      reinterpret_cast<LPARAM>(new DialogOwner{WeakReference(control)}));
        OpenDialog(dialog, *control);
        return 1;
    }
    auto* owner = reinterpret_cast<DialogOwner*>(GetWindowLong(dialog, GWL_USERDATA));
    // Windows also sends messages before WM_INITDIALOG and after WM_DESTROY, when there is no
    // owner.
    if (!owner) return 0;
    FootprintControl* control = owner->Control();
    switch (message) {
        case WM_COMMAND:
            // A button's click has 0 in the high word; other notifications are dropped here.
            if (control && HIWORD(wParam) == 0) RunCommand(dialog, *control, LOWORD(wParam));
            return 1;
        case WM_CLOSE: DestroyWindow(dialog); return 1;
        case WM_DESTROY:
            GetCOREInterface()->RemoveDialogWindow(dialog);
            // CloseParamsDialog clears the field before its posted WM_CLOSE arrives. Another
            // dialog may have been opened meanwhile, and its handle must stay.
            if (control && control->paramsDialog == dialog) control->paramsDialog = nullptr;
            // Cleared before the delete, so that later messages don't reach a dead owner.
            SetWindowLong(dialog, GWL_USERDATA, 0);
            delete owner;
            return 1;
    }
    return 0;
}

}  // namespace

void FootprintControl::SetFootstepEditFlags(int button) {
    FootprintTrack* track = Track();
    if (!track) return;
    bool isAnySelected = false;
    for (int i = 0; i < track->count; ++i) {
        if (!track->IsSelected(i)) continue;
        isAnySelected = true;
        // Clearing an edge comes after Select so that it has the last word. For WholeFootsteps
        // neither edge is cleared.
        track->Select(i, true);
        if (button == StartEdges) track->endSelected.Clear(i);
        if (button == EndEdges) track->startSelected.Clear(i);
    }
    if (!isAnySelected) return TellOnPromptLine(text::SelectFootstepsFirst);
    TellChanged(this);
}

void FootprintControl::EditTrackParams(int, ParamDimension*, const char*, HWND parent, IObjParam*, unsigned) {
    const FootprintTrack* track = EditableTrack();
    // An open dialog blocks a second one, as paramsDialog can hold a single window. OpenDialog
    // sets it while CreateDialogParam is still running.
    if (!track || track->count == 0 || master->records.record->freeForm || !resourceLibrary || paramsDialog)
        return;
    CreateDialogParam(resourceLibrary, footstep_track_dialog::Dialog, parent, FootstepTrackProc,
                      reinterpret_cast<LPARAM>(this));
}

// It may be in the middle of a message, so that it has to close itself.
void FootprintControl::CloseParamsDialog() {
    // The field is null before the message is handled, so from here on RefreshParamsDialog leaves
    // the closing window alone.
    if (paramsDialog) PostMessage(std::exchange(paramsDialog, nullptr), WM_CLOSE, 0, 0);
}

void FootprintControl::RefreshParamsDialog() {
    if (!paramsDialog) return;
    CheckRadioButton(paramsDialog, EditFreeForm, EditFootsteps, freeFormEdit ? EditFreeForm : EditFootsteps);
    EnableToolbar(paramsDialog, !freeFormEdit);
    // Relies on the ids from Start to NoSupport being consecutive; the number choices and both
    // check boxes are greyed while gaps are edited.
    for (int id = Start; id <= NoSupport; ++id) EnableWindow(GetDlgItem(paramsDialog, id), !freeFormEdit);
    for (int id : LABELS) CheckDlgButton(paramsDialog, id, id == numberDisplay);
    CheckDlgButton(paramsDialog, TimeInAir, showAirDurations != 0);
    CheckDlgButton(paramsDialog, NoSupport, showNoSupport != 0);
}

}  // namespace kavel
