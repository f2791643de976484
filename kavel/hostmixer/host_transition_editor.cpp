#include "kavel/hostmixer/host_transition_editor.h"

#include "kavel/engine/posture/transition_search.h"
#include "kavel/figure/page_controls.h"
#include "kavel/mixer/clip.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

constexpr int kDialog = 639;

constexpr TransitionDialog::ToolButton kButtons[] = {{1289, {1289, BUTTON_PUSH, 16, 243}},
                                                     {1289, {1229, BUTTON_PUSH, 14, 245}},
                                                     {1229, {2102, BUTTON_PUSH, 10, 246}},
                                                     {1229, {2101, BUTTON_PUSH, 12, 247}}};

// How velocity blends turn: yaw, pitch and roll, as in the settings.
struct TurnControls {
    int check, spinner, edit;
};
constexpr TurnControls kTurns[] = {{1661, 1665, 1664}, {1660, 1663, 1662}, {1659, 1658, 1657}};
constexpr int kAxes[] = {1654, 1655, 1656};

constexpr TransitionDialog::Spinner kSpinners[] = {{1153, 1152, SPINNER_TIME, 10},
                                                   {1155, 1154, SPINNER_TIME, 10},
                                                   {1199, 1193, SPINNER_TIME, 10},
                                                   {1147, 1146, SPINNER_POSITIVE_FLOAT, 0.01f},
                                                   {1201, 1200, SPINNER_POSITIVE_FLOAT, 0.01f},
                                                   {1665, 1664, SPINNER_FLOAT, 0.1f, true},
                                                   {1663, 1662, SPINNER_FLOAT, 0.1f, true},
                                                   {1658, 1657, SPINNER_FLOAT, 0.1f, true}};

constexpr int kOthers[] = {1293, 1294, 1295, 1296, 1661, 1660, 1659, 1654, 1655, 1656, 2190, 2192};

constexpr PageButton kVelocityButtons[] = {
    {2195, BUTTON_PUSH, 0, 552}, {2194, BUTTON_PUSH, 2, 553}, {2193, BUTTON_PUSH, 3, 554}};
constexpr PageButton kSubBlendButtons[] = {
    {2206, BUTTON_PUSH, 0, 573}, {2207, BUTTON_PUSH, 2, 572}, {2208, BUTTON_PUSH, 3, 574}};

// Each button has one image for all its states.
void FillNodeToolbar(HWND window, HIMAGELIST images, std::span<const PageButton> buttons) {
    ICustToolbar* toolbar = GetICustToolbar(window);
    if (!toolbar) return;
    toolbar->SetImageList(images);
    for (const PageButton& button : buttons) {
        const int image = button.firstImage;
        toolbar->AddButton(button.kind, button.id, image, image, image, image, 21, 19, 24, 23);
        ICustButton* added = toolbar->Button(button.id);
        added->SetTooltip(LoadResourceCStr(button.tooltip).Data());
        ReleaseICustButton(added);
    }
    ReleaseICustToolbar(toolbar);
}

// Apart from that of rigs and of commands.
TransitionSearchSettings hostSearch;

}  // namespace

HostTransitionEditor& GetHostTransitionEditor() {
    static HostTransitionEditor editor;
    return editor;
}

HostTransitionEditor::HostTransitionEditor()
    : TransitionDialog({kDialog, kSpinners, kButtons, kOthers}, hostSearch) {}

void HostTransitionEditor::SetUp() {
    const HIMAGELIST images = LoadButtonImages(21, 19, 4, 630, 631);
    FillNodeToolbar(GetDlgItem(window, 1637), images, kVelocityButtons);
    FillNodeToolbar(GetDlgItem(window, 1638), images, kSubBlendButtons);
}

void HostTransitionEditor::ShowNothing() {
    for (const TurnControls& turn : kTurns) ShowCheck(window, turn.check, false);
    for (const int axis : kAxes) ShowCheck(window, axis, false);
    EnableNodeCommands(false);
}

void HostTransitionEditor::Fill(const EditorPlace& at) {
    const ClipTransitionSettings& settings = at.clip->settings;
    for (int i = 0; i < 3; ++i) {
        const TurnControls& turn = kTurns[i];
        const bool follows = settings.rotation.on[i] == 1;
        ShowCheck(window, turn.check, follows);
        ShowCheck(window, kAxes[i], settings.position.on[i] == 1);
        if (follows) {
            ShowSpinnerInRange(turn.spinner, -1e30, 1e30, settings.angles[i]);
        } else {
            ShowNoValue(window, turn.spinner);
            EnableControl(window, turn.spinner, false);
            EnableControl(window, turn.edit, false);
        }
    }
    EnableNodeCommands(true);
    FillNodeLists(at);
}

void HostTransitionEditor::Change(const EditorPlace& at, int control, double value) {
    for (int i = 0; i < 3; ++i)
        if (kTurns[i].spinner == control) at.clip->settings.angles[i] = float(value);
    TransitionDialog::Change(at, control, value);
}

bool HostTransitionEditor::OnSwitch(const EditorPlace& at, int control) {
    ClipTransitionSettings& settings = at.clip->settings;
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
    return TransitionDialog::OnCommand(at, control, notification) || OnSwitch(at, control) ||
           OnNodeCommand(at, control);
}

LRESULT HostTransitionEditor::OnOther(unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr COLORREF kRed = 0x0000FF;
    if (message == WM_CTLCOLORSTATIC) SetTextColor(reinterpret_cast<HDC>(wParam), kRed);
    if (message != WM_NOTIFY || reinterpret_cast<NMHDR*>(lParam)->code != TTN_NEEDTEXT) return 0;
    static char text[80];
    auto& request = *reinterpret_cast<TOOLTIPTEXT*>(lParam);
    constexpr struct {
        std::uintptr_t control;
        int text;
    } kTooltips[] = {{1206, 244}, {2190, 549}, {2192, 551}};
    for (const auto& tooltip : kTooltips)
        if (tooltip.control == request.hdr.idFrom)
            request.lpszText = GetStringBuf(tooltip.text, text, sizeof text);
    return 1;
}

}  // namespace kavel
