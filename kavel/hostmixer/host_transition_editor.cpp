/*
 * Ties the controls for transitions of host objects to the settings of the clip at the edited
 * place. The tables name the controls and go to the TransitionDialog base through the constructor.
 * Fill carries settings to the window; OnSwitch and Change carry ticks and angles back, and Change
 * then hands over to the base. Commands are offered to the base first, then to the check boxes,
 * then to the node lists.
 */
#include "kavel/hostmixer/host_transition_editor.h"

#include "kavel/engine/clips/transition_search.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

using namespace object_transition_editor;

constexpr TransitionDialog::ToolButton kButtons[] = {
    {transition_editor::Toolbar, {transition_editor::GoToStart, BUTTON_PUSH, 16, text::GoToTransition}},
    {transition_editor::Toolbar, {transition_editor::Optimise, BUTTON_PUSH, 14, text::Optimise}},
    {transition_editor::StepToolbar,
     {transition_editor::PreviousTransition, BUTTON_PUSH, 10, text::PreviousTransitionOfScript}},
    {transition_editor::StepToolbar,
     {transition_editor::NextTransition, BUTTON_PUSH, 12, text::NextTransitionOfScript}}};

// How velocity blends turn: yaw, pitch and roll, as in the settings.
struct TurnControls {
    int check, spinner, edit;
};
// The position in this table and in kAxes is also the index into rotation.on, angles and
// position.on. Entry 1 is Pitch and Y, so reordering a table alone would tie controls to the wrong
// settings.
constexpr TurnControls kTurns[] = {
    {Yaw, YawSpinner, YawEdit}, {Pitch, PitchSpinner, PitchEdit}, {Roll, RollSpinner, RollEdit}};
constexpr int kAxes[] = {X, Y, Z};

constexpr TransitionDialog::Spinner kSpinners[] = {
    {transition_editor::StartInFromSpinner, transition_editor::StartInFromEdit, SPINNER_TIME, 10},
    {transition_editor::StartInToSpinner, transition_editor::StartInToEdit, SPINNER_TIME, 10},
    {transition_editor::LengthSpinner, transition_editor::LengthEdit, SPINNER_TIME, 10},
    {transition_editor::EaseInSpinner, transition_editor::EaseInEdit, SPINNER_POSITIVE_FLOAT, 0.01f},
    {transition_editor::EaseOutSpinner, transition_editor::EaseOutEdit, SPINNER_POSITIVE_FLOAT, 0.01f},
    {YawSpinner, YawEdit, SPINNER_FLOAT, 0.1f, true},
    {PitchSpinner, PitchEdit, SPINNER_FLOAT, 0.1f, true},
    {RollSpinner, RollEdit, SPINNER_FLOAT, 0.1f, true}};

constexpr int kOthers[] = {transition_editor::FromPlays,
                           transition_editor::FromHolds,
                           transition_editor::ToPlays,
                           transition_editor::ToHolds,
                           Yaw,
                           Pitch,
                           Roll,
                           X,
                           Y,
                           Z,
                           ChooseFocus,
                           FocusForAll};

// The third value is the button's index in the image list, which both toolbars share.
constexpr PageButton kVelocityButtons[] = {{ChooseWhatGoesOver, BUTTON_PUSH, 0, text::ChooseWhatGoesOver},
                                           {RemoveWhatGoesOver, BUTTON_PUSH, 2, text::RemoveWhatGoesOver},
                                           {SameSpeedForAll, BUTTON_PUSH, 3, text::SameSpeedForAll}};
constexpr PageButton kSubBlendButtons[] = {{ChooseWhatStays, BUTTON_PUSH, 0, text::ChooseWhatStays},
                                           {RemoveWhatStays, BUTTON_PUSH, 2, text::RemoveWhatStays},
                                           {SameStayForAll, BUTTON_PUSH, 3, text::SameStayForAll}};

// Each button has one image for all its states.
void FillNodeToolbar(HWND window, HIMAGELIST images, std::span<const PageButton> buttons) {
    const HeldControl<ICustToolbar> toolbar(window);
    if (!toolbar) return;
    toolbar->SetImageList(images);
    for (const PageButton& button : buttons) {
        const int image = button.firstImage;
        toolbar->AddButton(button.kind, button.id, image, image, image, image, 21, 19, 24, 23);
        const HeldControl<ICustButton> added(toolbar->Button(button.id));
        added->SetTooltip(LoadResourceCStr(button.tooltip).Data());
    }
}

// Apart from that of rigs and of commands.
TransitionSearchSettings hostSearch;

}  // namespace

// Made on the first call and kept until the program ends, so callers of this function share one
// editor.
HostTransitionEditor& GetHostTransitionEditor() {
    static HostTransitionEditor editor;
    return editor;
}

HostTransitionEditor::HostTransitionEditor()
    : TransitionDialog({object_transition_editor::Dialog, kSpinners, kButtons, kOthers}, hostSearch) {}

void HostTransitionEditor::SetUp() {
    const HIMAGELIST images = LoadButtonImages(21, 19, 4, strip::TransitionNodes, strip::TransitionNodesMask);
    FillNodeToolbar(GetDlgItem(window, VelocityToolbar), images, kVelocityButtons);
    FillNodeToolbar(GetDlgItem(window, SubBlendToolbar), images, kSubBlendButtons);
}

void HostTransitionEditor::ShowNothing() {
    for (const TurnControls& turn : kTurns) ShowCheck(window, turn.check, false);
    for (const int axis : kAxes) ShowCheck(window, axis, false);
    // Fill switches these on again as soon as there is a transition to show.
    EnableNodeCommands(false);
}

void HostTransitionEditor::Fill(const EditorPlace& at) {
    const ClipTransitionSettings& settings = at.clip->settings;
    for (int i = 0; i < 3; ++i) {
        const TurnControls& turn = kTurns[i];
        // An angle can be edited just while its turn is ticked. With rotation.on {1, 0, 0} the yaw
        // spinner shows angles[0], while those of pitch and roll are blank and disabled.
        const bool follows = settings.rotation.on[i] == 1;
        ShowCheck(window, turn.check, follows);
        ShowCheck(window, kAxes[i], settings.position.on[i] == 1);
        if (follows) {
            // The limits lie far beyond practical angles, so one of several full turns is shown as
            // it is stored.
            ShowSpinnerInRange(turn.spinner, -1e30, 1e30, settings.angles[i]);
        } else {
            ShowNoValue(window, turn.spinner);
            EnableControl(window, turn.spinner, false);
        }
    }
    EnableNodeCommands(true);
    FillNodeLists(at);
}

void HostTransitionEditor::Change(const EditorPlace& at, int control, double value) {
    // A control that is none of the three spinners matches nothing here and just goes on to the
    // base.
    for (int i = 0; i < 3; ++i)
        if (kTurns[i].spinner == control) at.clip->settings.angles[i] = float(value);
    TransitionDialog::Change(at, control, value);
}

bool HostTransitionEditor::OnSwitch(const EditorPlace& at, int control) {
    ClipTransitionSettings& settings = at.clip->settings;
    // For each index there are two candidates, the turn's flag and the axis's, and the one whose
    // box was not clicked is null. A click on Y passes over index 0, then finds position.on[1] as
    // the second candidate of index 1. The flag is stored as 0 or 1, and Fill shows a tick for 1.
    for (int i = 0; i < 3; ++i)
        for (int* on : {kTurns[i].check == control ? &settings.rotation.on[i] : nullptr,
                        kAxes[i] == control ? &settings.position.on[i] : nullptr}) {
            if (!on) continue;
            Edit(at, [&] { *on = IsDlgButtonChecked(window, control) != 0; });
            return true;
        }
    return false;
}

bool HostTransitionEditor::OnCommand(const EditorPlace& at, int control, int notification) {
    // The first that handles the command ends the chain, so the order decides who gets it.
    return TransitionDialog::OnCommand(at, control, notification) || OnSwitch(at, control) ||
           OnNodeCommand(at, control);
}

LRESULT HostTransitionEditor::OnOther(unsigned message, WPARAM wParam, LPARAM lParam) {
    // What follows reads lParam as a tooltip request, so it relies on the base returning nonzero
    // for nothing else.
    if (!TransitionDialog::OnOther(message, wParam, lParam)) return 0;
    // Static because lpszText still points here after the return. The next request overwrites it.
    static char text[80];
    auto& request = *reinterpret_cast<TOOLTIPTEXT*>(lParam);
    constexpr struct {
        std::uintptr_t control;
        int text;
    } kTooltips[] = {{ChooseFocus, text::ChooseFocus}, {FocusForAll, text::SameFocusForAll}};
    for (const auto& tooltip : kTooltips)
        if (tooltip.control == request.hdr.idFrom)
            request.lpszText = GetStringBuf(tooltip.text, text, sizeof text);
    return 1;
}

}  // namespace kavel
