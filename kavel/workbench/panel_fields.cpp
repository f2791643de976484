/*
 * Ties the spinners of a dialog to the numbers behind them by a table of fields, and serves drop
 * lists and the host's accelerators. ShowPanelFields carries values from the options to the panel,
 * and StorePanelField carries one value back when its spinner reports a change. The fields hold
 * pointers, so the numbers have to stay where they are while a table is in use.
 */
#include "kavel/workbench/panel_fields.h"

#include <algorithm>

#include "kavel/figure/page_controls.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {

void ShowPanelFields(HWND panel, std::span<const PanelField> fields, bool enabled) {
    for (const PanelField& field : fields) {
        // The type behind the pointer picks the kind of spinner: whole numbers for an int,
        // fractions for a float.
        int* const* whole = std::get_if<int*>(&field.value);
        SetUpSpinner(panel, field.spinner, field.edit, field.low, field.high, field.step,
                     whole ? SPINNER_POSITIVE_INT : SPINNER_POSITIVE_FLOAT);
        EnableControl(panel, field.spinner, enabled);
        ShowSpinner(panel, field.spinner, whole ? **whole : *std::get<float*>(field.value));
    }
}

// False means that the message was not a change of one of these fields, and nothing was stored.
bool StorePanelField(HWND panel, std::span<const PanelField> fields, unsigned message, WPARAM wParam) {
    if (message != SPINNER_CHANGED) return false;
    const auto field = std::ranges::find(fields, int(LOWORD(wParam)), &PanelField::spinner);
    if (field == fields.end()) return false;
    if (int* const* whole = std::get_if<int*>(&field->value))
        **whole = ReadWholeSpinner(panel, field->spinner);
    else
        *std::get<float*>(field->value) = ReadSpinner(panel, field->spinner);
    return true;
}

// Clearing first lets a list be filled again at any time without doubling its rows.
void FillDropList(HWND panel, int id, std::span<const int> texts, int current) {
    const HWND list = GetDlgItem(panel, id);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (const int text : texts)
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(LoadResourceCStr(text).Data()));
    SendMessage(list, CB_SETCURSEL, WPARAM(current), 0);
    FitDropList(list);
}

void SwitchAccelerators(int notification, int focused, int left) {
    if (notification == focused) DisableAccelerators();
    if (notification == left) EnableAccelerators();
}

}  // namespace kavel
