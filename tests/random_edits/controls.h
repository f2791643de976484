// The controls of pages, windows and dialogs that a user can change now.
#pragma once

#include <random>
#include <string>
#include <vector>

#include "kavel/ui/resources.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/host_user.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "platform/windows/window_record.h"

struct UsableControl {
    enum Kind { Spinner, Button, Flyoff, List, Slider, Text } kind = Button;
    // dialog is the nearest window around the control that was made from a template, and dialogId
    // is the id of that template.
    HWND window = nullptr, dialog = nullptr;
    int dialogId = 0, id = 0;
    std::string title, text;  // of the dialog, and its own
};

inline std::vector<UsableControl> UsableControls() {
    std::vector<UsableControl> controls;
    for (HWND window : AllWindows()) {
        const auto record = FindWindowRecord(window);
        // A window with a template is itself a dialog, not a control. Hidden, disabled and
        // unnumbered windows can't be used.
        if (!record || record->templateId || record->id <= 0 || !IsWindowVisible(window) || !record->enabled)
            continue;
        UsableControl control;
        control.window = window;
        control.id = record->id;
        control.text = record->text;
        // Climbs past plain containers until a window has a template id. Without such a window the
        // control is left out.
        for (HWND outer = record->parent; outer && !control.dialogId;) {
            const auto around = FindWindowRecord(outer);
            if (!around) break;
            control.dialog = outer;
            control.dialogId = around->templateId;
            control.title = around->text;
            outer = around->parent;
        }
        if (!control.dialogId) continue;
        // The custom controls are asked for first, and the class name decides only about what is
        // neither of these. What Take gives is released again on each path.
        if (ISpinnerControl* spinner = Take<ISpinnerControl>(window)) {
            Release(spinner);
            control.kind = UsableControl::Spinner;
        } else if (ICustButton* button = Take<ICustButton>(window)) {
            // Both are pressed like plain buttons, however many flyoff entries they have.
            const bool isDisplay =
                control.id == kavel::main_page::Body || control.id == kavel::main_page::Footsteps;
            if (button->FlyoffEntryCount() > 1 && !isDisplay) control.kind = UsableControl::Flyoff;
            Release(button);
        } else if (record->windowClass == "ListBox" || record->windowClass == "ComboBox" ||
                   record->windowClass == "SysTabControl32" || record->windowClass == "SysListView32") {
            control.kind = UsableControl::List;
        } else if (record->windowClass == "ScrollBar" || record->windowClass == "msctls_trackbar32") {
            control.kind = UsableControl::Slider;
        } else if (record->windowClass == "Edit" || record->windowClass == "CustEdit") {
            control.kind = UsableControl::Text;  // also that of a spinner
        } else if (record->windowClass != "Button") {
            // A plain Button passes with the default kind; an unknown class is left out.
            continue;
        }
        controls.push_back(control);
    }
    return controls;
}

// Return is tried first; plain typing serves where that fails.
inline bool EnterText(HWND dialog, int id, const std::string& text) {
    return HostUser::Return(dialog, id, text) || User::Type(dialog, id, text);
}

inline std::string ValueOf(HWND dialog, int id) {
    ISpinnerControl* const spinner = Take<ISpinnerControl>(GetDlgItem(dialog, id));
    const std::string value = spinner ? std::to_string(spinner->FloatValue()) : "";
    if (spinner) Release(spinner);
    return value;
}

// Times are spun by frames, which they count in ticks.
inline bool SpinBy(HWND dialog, int id, double by, bool accept = true) {
    // A spin that leaves the value as it was is repeated in ticks: with 160 ticks in a frame, 3
    // would become 480. True says that the control could be spun, not that its value changed.
    const std::string before = ValueOf(dialog, id);
    if (!HostUser::Spin(dialog, id, {by}, accept)) return false;
    if (ValueOf(dialog, id) == before) HostUser::Spin(dialog, id, {by * GetTicksPerFrame()}, accept);
    return true;
}

inline void UseControl(const UsableControl& control, int value) {
    // Each kind makes its own use of the value. With 7 a spinner goes up by 3, a flyoff gives
    // entry 1, a list row 3, a slider goes to 70 and a text becomes 7.
    switch (control.kind) {
        case UsableControl::Spinner: SpinBy(control.dialog, control.id, value - 4); break;
        case UsableControl::Button: User::Press(control.dialog, control.id); break;
        case UsableControl::Flyoff: HostUser::PickFlyoff(control.dialog, control.id, value % 3); break;
        case UsableControl::List: User::Select(control.dialog, control.id, {value % 4}); break;
        case UsableControl::Slider: User::Slide(control.dialog, control.id, value * 10); break;
        case UsableControl::Text: EnterText(control.dialog, control.id, std::to_string(value)); break;
    }
}

// Changes a few of a dialog's controls: always the same ones for a number. Tells which.
inline std::string ChangeDialog(HWND dialog, int number) {
    std::mt19937 random{unsigned(number)};
    std::string changed;
    for (int i = 0; i < 3; ++i) {
        // Listed anew in each round, because the last change may have shown, hidden or disabled
        // controls.
        std::vector<UsableControl> controls = UsableControls();
        // OK and Cancel would close the dialog under the rounds that follow.
        std::erase_if(controls, [dialog](const UsableControl& control) {
            return control.dialog != dialog || control.id == IDOK || control.id == IDCANCEL;
        });
        if (controls.empty()) break;
        const UsableControl& control = controls[random() % controls.size()];
        const int value = int(random() % 10);
        changed += " " + std::to_string(control.id) + ":" + std::to_string(value);
        UseControl(control, value);
    }
    return changed;
}

// Uses that one, or with only a number one of those that there are now: always the same one, whatever else
// there is. Tells which.
inline std::string UseAnyControl(int number, int dialogId = 0, int id = 0) {
    UsableControl chosen;
    unsigned least = ~0u;
    for (const UsableControl& control : UsableControls()) {
        if (dialogId && (control.dialogId != dialogId || control.id != id)) continue;
        // Each control draws a rank from its ids and the number alone, and the lowest wins. A
        // control that comes or goes changes the choice only if the lowest rank is its own.
        const unsigned order = std::mt19937(unsigned(control.dialogId * 10007 + control.id * 101 + number))();
        if (order >= least || User::Tooltip(control.dialog, control.id).find("Play") != std::string::npos)
            continue;
        least = order;
        chosen = control;
    }
    if (!chosen.window) return "";
    UseControl(chosen, number % 10);
    // Holds what is needed to repeat the call: the value, then both ids. Number 47 gives "any 7",
    // and 7 passed with those ids uses the same control in the same way.
    return "any " + std::to_string(number % 10) + " " + std::to_string(chosen.dialogId) + " " +
           std::to_string(chosen.id);
}
