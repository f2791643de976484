#include "kavel/ui/motion_page.h"

#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/toolbar_icons.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"
#include "platform/windows/image_list.h"
#include "platform/windows/window.h"

namespace kavel {

void SetPageMaster(HWND page, LPARAM master) {
    SetWindowLong(page, GWL_USERDATA, master);
}

KavMaster* GetPageMaster(HWND page) {
    return reinterpret_cast<KavMaster*>(GetWindowLong(page, GWL_USERDATA));
}

bool PassMouseToPanel(HWND page, unsigned message, WPARAM wParam, LPARAM lParam, int offset) {
    if (message != WM_MOUSEMOVE && message != WM_LBUTTONDOWN && message != WM_LBUTTONUP) return false;
    const int x = GET_X_LPARAM(lParam), y = GET_Y_LPARAM(lParam) + offset;
    GetCOREInterface()->PageMouse(page, message, wParam, MAKELPARAM(x, y));
    return true;
}

void FillPageToolbar(HWND window, HIMAGELIST images, std::span<const PageButton> buttons,
                     const PageButtonSize& size) {
    ICustToolbar* toolbar = GetICustToolbar(window);
    if (!toolbar) return;
    toolbar->SetImageList(images);
    for (const PageButton& button : buttons) {
        if (button.startsGroup) toolbar->AddSeparator(size.gap);
        const int enabled = button.firstImage, disabled = enabled + 1;
        toolbar->AddButton(button.kind, button.id, enabled, enabled, disabled, disabled, size.imageWidth, size.imageHeight,
                           size.width, size.height);
        if (!button.tooltip) continue;
        ICustButton* added = toolbar->Button(button.id);
        added->SetTooltip(LoadResourceCStr(button.tooltip).Data());
        ReleaseICustButton(added);
    }
    ReleaseICustToolbar(toolbar);
}

void SetUpWeightSpinner(HWND page, int id, int edit) {
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, id));
    if (!spinner) return;
    spinner->SetRange(0, 1, 0);
    spinner->SetStep(0.01f);
    spinner->AttachEdit(GetDlgItem(page, edit), SPINNER_FLOAT);
    ReleaseISpinner(spinner);
}

void SetUpPositiveSpinner(HWND page, int id, int edit, double most, float step) {
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, id));
    if (!spinner) return;
    spinner->SetRange(0, most, 0);
    spinner->SetStep(step);
    spinner->AttachEdit(GetDlgItem(page, edit), SPINNER_POSITIVE_FLOAT);
    ReleaseISpinner(spinner);
}

HIMAGELIST LoadButtonImages(int width, int height, int count, int images, int masks) {
    if (const HIMAGELIST icons = FindToolbarIcons(images)) return icons;
    const HIMAGELIST list = ImageList_Create(width, height, ILC_MASK | ILC_COLOR24, count, 0);
    const HBITMAP bitmap = LoadBitmap(resourceLibrary, images), mask = LoadBitmap(resourceLibrary, masks);
    ImageList_Add(list, bitmap, mask);
    DeleteObject(bitmap);
    DeleteObject(mask);
    return list;
}

}  // namespace kavel
