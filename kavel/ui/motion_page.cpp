/*
 * Gives the pages of the motion panel their common message handling and sets up their toolbars,
 * spinners and images. OpenMotionPage stores a page's window in the panel's state, and WM_DESTROY
 * takes it out again through GetMasterForMessage. Later messages pass through GetMasterForMessage
 * or GetMasterForSection, which either deal with them and answer null, or hand back the panel's
 * rig for the page to go on with.
 */
#include "kavel/ui/motion_page.h"

#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/toolbar_icons.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"
#include "platform/windows/image_list.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// A press, a choice, or a value; not the letters that are typed.
bool IsUsersEdit(unsigned message, WPARAM wParam) {
    // Button clicks and menu items carry 0 in the high word, shortcuts and a new choice in a list
    // 1. An edit field's EN_CHANGE carries 0x0300, so it doesn't count.
    constexpr int CLICKED_OR_CHOSEN = 1;
    return message == WM_COMMAND ? HIWORD(wParam) <= CLICKED_OR_CHOSEN
                                 : message == SPINNER_CHANGED || message == SPINNER_BUTTON_UP;
}

}  // namespace

KavMaster& OpenMotionPage(MotionPage kind, HWND page) {
    GetMotionPanel().pages[kind].window = page;
    SetDlgFont(page);
    return *GetMotionPanel().panelMaster;
}

KavMaster* GetMasterForMessage(MotionPage kind, HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Falls through on purpose: the page's procedure still gets the rig, if there is one, for its
    // own cleanup.
    if (message == WM_DESTROY) GetMotionPanel().pages[kind].window = nullptr;
    if (message == REFRESH_PANEL) return AnswerPanelRefresh(), nullptr;
    return GetMasterForSection(page, 0, message, wParam, lParam);
}

KavMaster* GetMasterForSection(HWND page, int offset, unsigned message, WPARAM wParam, LPARAM lParam) {
    KavMaster* master = GetMotionPanel().panelMaster;
    if (!master) return nullptr;
    if (message == WM_MOUSEMOVE || message == WM_LBUTTONDOWN || message == WM_LBUTTONUP) {
        // The host expects page coordinates. In a section that lies 120 pixels down, a press at y
        // = 10 is passed on as y = 130. The macros keep the sign, which matters when a captured
        // mouse leaves the window.
        const int x = GET_X_LPARAM(lParam), y = GET_Y_LPARAM(lParam) + offset;
        GetCOREInterface()->PageMouse(page, message, wParam, MAKELPARAM(x, y));
        return nullptr;
    }
    // The refresh is asked for before the caller has handled the edit.
    if (IsUsersEdit(message, wParam)) AskPanelRefresh();
    return master;
}

void SetWindowMaster(HWND window, LPARAM master) {
    SetWindowLong(window, GWL_USERDATA, master);
}

KavMaster* GetWindowMaster(HWND window) {
    return reinterpret_cast<KavMaster*>(GetWindowLong(window, GWL_USERDATA));
}

void FillPageToolbar(HWND window, HIMAGELIST images, std::span<const PageButton> buttons,
                     const PageButtonSize& size) {
    const HeldControl<ICustToolbar> toolbar(window);
    if (!toolbar) return;
    toolbar->SetImageList(images);
    for (const PageButton& button : buttons) {
        if (button.startsGroup) toolbar->AddSeparator(size.gap);
        // Images lie in pairs: with firstImage 4 the button shows 4 when enabled, pressed or not,
        // and 5 when disabled.
        const int enabled = button.firstImage, disabled = enabled + 1;
        toolbar->AddButton(button.kind, button.id, enabled, enabled, disabled, disabled, size.imageWidth,
                           size.imageHeight, size.width, size.height);
        if (!button.tooltip) continue;
        const HeldControl<ICustButton> added(toolbar->Button(button.id));
        added->SetTooltip(LoadResourceCStr(button.tooltip).Data());
    }
}

void SetUpSpinner(HWND window, int id, int edit, double low, double high, float step, int kind) {
    const HeldControl<ISpinnerControl> spinner(window, id);
    // A dialog without this control is left alone, so callers needn't check for it.
    if (!spinner) return;
    spinner->SetRange(low, high, 0);
    spinner->SetStep(step);
    spinner->AttachEdit(GetDlgItem(window, edit), kind);
}

void SetUpWeightSpinner(HWND window, int id, int edit) {
    SetUpSpinner(window, id, edit, 0, 1, 0.01f, SPINNER_FLOAT);
}

// Icons found under the number of the image strip win; size, count and masks then play no part.
// Otherwise each call makes a new list, whose handle goes to the caller.
HIMAGELIST LoadButtonImages(int width, int height, int count, int images, int masks) {
    if (const HIMAGELIST icons = FindToolbarIcons(images)) return icons;
    const HIMAGELIST list = ImageList_Create(width, height, ILC_MASK | ILC_COLOR24, count, 0);
    AddImageStrip(list, images, masks);
    return list;
}

}  // namespace kavel
