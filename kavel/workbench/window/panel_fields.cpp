/*
 * Connects spinners with the variables that PanelField points to. ShowPanelFields copies variables
 * to the controls and StorePanelField copies an edited control back. The pointer type held in the
 * variant decides between whole numbers and floats in both directions.
 */
#include "kavel/workbench/window/panel_fields.h"

#include <algorithm>

#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {

static void ShowValue(HWND panel, const PanelField& field) {
    std::visit([&](const auto* value) { ShowSpinner(panel, field.spinner, *value); }, field.value);
}

void ShowPanelFields(HWND panel, std::span<const PanelField> fields, bool enabled) {
    for (const PanelField& field : fields) {
        const bool isWhole = std::holds_alternative<int*>(field.value);
        SetUpSpinner(panel, field.spinner, field.edit, field.low, field.high, field.step,
                     isWhole ? SPINNER_POSITIVE_INT : SPINNER_POSITIVE_FLOAT);
        EnableControl(panel, field.spinner, enabled);
        ShowValue(panel, field);
    }
}

bool StorePanelField(HWND panel, std::span<const PanelField> fields, unsigned message, WPARAM wParam) {
    if (!IsSpinnerMessage(message)) return false;
    // Spinner messages carry the control's id in the low word. Spinners that are not among these
    // fields are left to the caller.
    const auto field = std::ranges::find(fields, int(LOWORD(wParam)), &PanelField::spinner);
    if (field == fields.end()) return false;
    bool isStored = false;
    // Runs when EditBySpinner finishes an edit. Only this sets isStored, so true means that the
    // variable has been written, while a call of show alone gives false.
    const auto store = [&] {
        if (int* const* whole = std::get_if<int*>(&field->value))
            **whole = ReadWholeSpinner(panel, field->spinner);
        else
            *std::get<float*>(field->value) = ReadSpinner(panel, field->spinner);
        isStored = true;
    };
    EditBySpinner(message, wParam, {.finish = store, .show = [&] { ShowValue(panel, *field); }});
    return isStored;
}

void FillDropList(HWND panel, int id, std::span<const int> texts, int current) {
    const HWND list = GetDlgItem(panel, id);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (const int text : texts)
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(LoadResourceCStr(text).Data()));
    // Emptying the list lost its selection. current is a row in texts, so callers whose modes are
    // row numbers can pass the mode itself.
    SendMessage(list, CB_SETCURSEL, WPARAM(current), 0);
    FitDropList(list);
}

}  // namespace kavel
