// Numbers on the workbench's pages, each a spinner with its edit field.
#pragma once

#include <span>
#include <variant>

#include "platform/windows/handles.h"

namespace kavel {

struct PanelField {
    int spinner, edit;
    float step;
    double low, high;  // of what the user may set; a value that is there already stays
    std::variant<int*, float*> value;
};

void ShowPanelFields(HWND panel, std::span<const PanelField> fields, bool enabled = true);
// What the user did to one of them. False for any other message.
bool StorePanelField(HWND panel, std::span<const PanelField> fields, unsigned message, WPARAM wParam);

// A list that drops down is as high as its entries need.
void FillDropList(HWND panel, int id, std::span<const int> texts, int current);

}  // namespace kavel
