// The controls of pages, windows and dialogs that a user can change now.
#pragma once

#include <random>
#include <string>
#include <vector>

#include "platform/host/host_user.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "platform/windows/window_record.h"

struct UsableControl {
    enum Kind { Spinner, Button, Flyoff, List } kind;
    HWND window, dialog;
    int dialogId, id;
    std::string title, text;  // of the dialog, and its own
};

inline std::vector<UsableControl> UsableControls() {
    std::vector<UsableControl> controls;
    for (HWND window : AllWindows()) {
        const auto record = FindWindowRecord(window);
        if (!record || record->templateId || record->id <= 0 || !IsWindowVisible(window) || !record->enabled) continue;
        UsableControl control = {UsableControl::Button, window, nullptr, 0, record->id, "", record->text};
        for (HWND outer = record->parent; outer && !control.dialogId;) {
            const auto around = FindWindowRecord(outer);
            if (!around) break;
            control.dialog = outer;
            control.dialogId = around->templateId;
            control.title = around->text;
            outer = around->parent;
        }
        if (!control.dialogId) continue;
        if (ISpinnerControl* spinner = Take<ISpinnerControl>(window)) {
            Release(spinner);
            control.kind = UsableControl::Spinner;
        } else if (ICustButton* button = Take<ICustButton>(window)) {
            if (button->FlyoffEntryCount() > 1) control.kind = UsableControl::Flyoff;
            Release(button);
        } else if (record->windowClass == "ListBox" || record->windowClass == "ComboBox" ||
                   record->windowClass == "SysTabControl32") {
            control.kind = UsableControl::List;
        } else if (record->windowClass != "Button") {
            continue;
        }
        controls.push_back(control);
    }
    return controls;
}

// Changes a few of a dialog's controls: always the same ones for a number. Tells which.
inline std::string ChangeDialog(HWND dialog, int number) {
    std::mt19937 random{unsigned(number)};
    std::string changed;
    for (int i = 0; i < 3; ++i) {
        std::vector<UsableControl> controls = UsableControls();
        std::erase_if(controls, [dialog](const UsableControl& control) {
            return control.dialog != dialog || control.id == IDOK || control.id == IDCANCEL;
        });
        if (controls.empty()) break;
        const UsableControl& control = controls[random() % controls.size()];
        const int value = int(random() % 10);
        changed += " " + std::to_string(control.id) + ":" + std::to_string(value);
        if (control.kind == UsableControl::Spinner)
            HostUser::Spin(dialog, control.id, {double(value - 4)});
        else if (control.kind == UsableControl::Flyoff)
            HostUser::PickFlyoff(dialog, control.id, value % 3);
        else if (control.kind == UsableControl::List)
            User::Select(dialog, control.id, {value % 4});
        else
            User::Press(dialog, control.id);
    }
    return changed;
}
