#include "kavel/workbench/panel_fields.h"

#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {

void ShowPanelFields(HWND panel, std::span<const PanelField> fields, bool enabled) {
    for (const PanelField& field : fields) {
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(panel, field.spinner));
        if (!spinner) continue;
        int* const* whole = std::get_if<int*>(&field.value);
        spinner->AttachEdit(GetDlgItem(panel, field.edit),
                            whole ? SPINNER_POSITIVE_INT : SPINNER_POSITIVE_FLOAT);
        spinner->SetStep(field.step);
        spinner->SetRange(field.low, field.high, 0);
        spinner->Enable(enabled);
        spinner->SetNoValue(false);
        spinner->ShowValue(whole ? **whole : *std::get<float*>(field.value));
        ReleaseISpinner(spinner);
    }
}

bool StorePanelField(HWND panel, std::span<const PanelField> fields, unsigned message, WPARAM wParam) {
    if (message != SPINNER_CHANGED) return false;
    for (const PanelField& field : fields) {
        if (field.spinner != LOWORD(wParam)) continue;
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(panel, field.spinner));
        if (!spinner) return false;
        if (int* const* whole = std::get_if<int*>(&field.value))
            **whole = spinner->IntValue();
        else
            *std::get<float*>(field.value) = spinner->FloatValue();
        ReleaseISpinner(spinner);
        return true;
    }
    return false;
}

void FillDropList(HWND panel, int id, std::span<const int> texts, int current) {
    const HWND list = GetDlgItem(panel, id);
    RECT area{};
    if (!GetClientRect(list, &area)) return;
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (const int text : texts)
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(LoadResourceCStr(text).Data()));
    SendMessage(list, CB_SETCURSEL, WPARAM(current), 0);
    SetWindowPos(list, nullptr, 0, 0, area.right, GetListHieght(list), SWP_NOMOVE | SWP_NOZORDER);
}

void SwitchAccelerators(int notification, int focused, int left) {
    if (notification == focused) DisableAccelerators();
    if (notification == left) EnableAccelerators();
}

}  // namespace kavel
