/*
 * Builds dialog windows and their controls from templates and plays the user's part in modal ones.
 * MakeDialog serves modeless and modal dialogs alike. DialogBoxParam disables the owner through
 * WaitingOwner, lets Play run a planned action, close the dialog or force its end, and destroys
 * the window only after the owner is enabled again. EndDialog just marks the record and hides the
 * window, so the result outlives the procedure that gave it. Modal dialogs and message boxes are
 * entered in User::log together with their answers.
 */
#include "platform/windows/dialog.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <set>

#include "platform/windows/console.h"
#include "platform/windows/control_procedures.h"
#include "platform/windows/modal.h"
#include "platform/windows/resources.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window_record.h"

namespace {

// Of a control whose class nobody registered.
LRESULT PlainProcedure(HWND, unsigned, WPARAM, LPARAM) {
    return 0;
}

void MakeControl(HWND dialog, HMODULE module, const ControlTemplate& control) {
    auto record = std::make_shared<Window>();
    const ControlKind* kind = FindControlKind(control.kind);
    record->windowClass = kind ? kind->windowClass : control.kind;
    record->procedure = kind ? kind->procedure : ClassProcedure(control.kind.c_str());
    if (!record->procedure) {
        record->procedure = PlainProcedure;
        // Never destroyed, so it can still be used while the program shuts down; it limits the
        // message to one for each missing class.
        static std::set<std::string>& told = *new std::set<std::string>;
        if (told.insert(control.kind).second)
            std::fprintf(stderr, "no such window class: %s\n", control.kind.c_str());
    }
    record->module = module;
    record->parent = dialog;
    record->id = control.id;
    record->text = control.text;
    record->style = WS_CHILD;
    record->x = control.x;
    record->y = control.y;
    record->width = control.width;
    record->height = control.height;
    record->shown = !control.hidden;
    record->enabled = !control.disabled;
    record->startsGroup = control.startsGroup;
    // The record must be complete by now, because the control's procedure may read it as soon as
    // WM_CREATE arrives.
    SendMessage(MakeWindow(record), WM_CREATE, 0, 0);
}

// The low four bits choose the set, so 0x124 (MB_YESNO, an icon and MB_DEFBUTTON2) gives 4, Yes
// and No. The order counts: MessageBox takes its default answer by position.
std::vector<int> ButtonsOf(unsigned flags) {
    switch (flags & 0xF) {
        case MB_OKCANCEL: return {IDOK, IDCANCEL};
        case MB_YESNOCANCEL: return {IDYES, IDNO, IDCANCEL};
        case MB_YESNO: return {IDYES, IDNO};
        default: return {IDOK};
    }
}

// What the user does with a modal dialog, until it is ended or gone.
void Play(HWND dialog, const Window& record) {
    // Asked again before each step, since handling any message can end or destroy the dialog.
    auto open = [&] { return IsWindow(dialog) && !record.ended; };
    ProcessMessages();
    auto& plans = ThePlans().dialogs;
    auto plan = std::find_if(plans.begin(), plans.end(),
                             [&](const DialogPlan& each) { return each.templateId == record.templateId; });
    if (open() && plan != plans.end()) {
        // Taken out of the list before it runs, so that a plan which opens the same dialog again
        // meets the next plan and may change the list freely.
        const auto play = std::move(plan->play);
        plans.erase(plan);
        if (play) play(dialog);
        ProcessMessages();
    }
    if (open()) {
        UseCloseBox(dialog);
        ProcessMessages();
    }
    // A dialog that refuses to close is ended with 0, otherwise the modal call would return with
    // the dialog still open.
    if (open()) EndDialog(dialog, 0);
}

}  // namespace

WaitingOwner::WaitingOwner(HWND owner) : waiting(RootOf(owner)), focus(GetFocus()) {
    // A root that is already disabled, as under an outer dialog, belongs to whoever disabled it;
    // forgetting it here keeps the destructor from enabling it too early.
    if (!IsWindowEnabled(waiting)) waiting = nullptr;
    ReleaseCapture();  // the mouse is the dialog's, also when a press has opened it
    EnableWindow(waiting, 0);
}

WaitingOwner::~WaitingOwner() {
    // Enabled before the focus returns, so that the focus goes to a window that can take input.
    EnableWindow(waiting, 1);
    if (IsInside(focus, waiting)) SetFocus(focus);
}

HWND MakeDialog(HMODULE module, int templateId, HWND parent, WNDPROC procedure, LPARAM parameter,
                bool asPanel) {
    const DialogTemplate* dialog = FindDialogTemplate(module, templateId);
    if (!dialog || !procedure || (parent && !IsWindow(parent))) return nullptr;
    auto record = std::make_shared<Window>();
    record->windowClass = "#32770";
    record->procedure = procedure;
    record->module = module;
    // Without a parent the dialog floats even when its template is a page. A floating dialog
    // belongs to the root window of its parent, a page or panel to the parent itself.
    record->floating = !parent || !(dialog->page || asPanel);
    record->parent = record->floating ? RootOf(parent) : parent;
    record->templateId = templateId;
    record->text = dialog->title;
    record->style = (record->floating ? WS_POPUP : WS_CHILD) | (dialog->hscroll ? WS_HSCROLL : 0) |
                    (dialog->vscroll ? WS_VSCROLL : 0);
    record->width = dialog->width;
    record->height = dialog->height;
    if (record->floating) {
        record->x = (GetSystemMetrics(SM_CXSCREEN) - dialog->width) / 2;
        record->y = (GetSystemMetrics(SM_CYSCREEN) - dialog->height) / 2;
    }
    record->shown = true;
    for (const ControlTemplate& control : dialog->controls) {
        // With several default buttons in the template the last one wins.
        if (control.isDefault) record->defaultButton = control.id;
    }
    HWND window = MakeWindow(record);
    for (const ControlTemplate& control : dialog->controls) MakeControl(window, module, control);
    // Sent after all controls exist, because procedures fill them here. The first control goes
    // along as WPARAM, and the procedure's answer is not used.
    SendMessage(window, WM_INITDIALOG, reinterpret_cast<WPARAM>(GetWindow(window, GW_CHILD)), parameter);
    // The procedure may have hidden, ended or destroyed the dialog in its first message; the
    // shared record can still be read after that.
    if (record->floating && record->shown && !record->ended) Activate(window, WA_ACTIVE);
    return IsWindow(window) ? window : nullptr;
}

HWND CreateDialogParam(HMODULE module, int templateId, HWND parent, WNDPROC procedure, LPARAM parameter) {
    return MakeDialog(module, templateId, parent, procedure, parameter, false);
}

std::intptr_t DialogBoxParam(HMODULE module, int templateId, HWND owner, WNDPROC procedure,
                             LPARAM parameter) {
    const DialogTemplate* dialog = FindDialogTemplate(module, templateId);
    if (!dialog || !procedure) return -1;
    // Kept as an index, not a reference: dialogs and boxes opened meanwhile make the log grow, and
    // its entries may move.
    const std::size_t entry = User::log.size();
    User::log.push_back({Shown::Dialog, templateId, dialog->title, "", 0});
    std::intptr_t result = 0;
    HWND window;
    {
        // The inner block ends before DestroyWindow, so the owner is enabled again by the time the
        // dialog disappears.
        WaitingOwner waiting(owner);
        window = MakeDialog(module, templateId, owner, procedure, parameter, false);
        // A procedure that destroyed its window in the first message has cancelled.
        if (auto record = FindWindowRecord(window)) {
            Play(window, *record);
            result = record->ended ? record->result : 0;
        }
    }
    DestroyWindow(window);
    // The log may have been shortened during the dialog. Its answer is an int, while the caller
    // gets the full result.
    if (entry < User::log.size()) User::log[entry].answer = static_cast<int>(result);
    return result;
}

// Works from within WM_INITDIALOG too: MakeDialog then skips the activation and Play finds the
// dialog closed. A second call replaces the result, and windows not made from a template are
// refused.
int EndDialog(HWND dialog, std::intptr_t result) {
    auto record = FindWindowRecord(dialog);
    if (!record || !record->templateId) return 0;
    record->ended = true;
    record->result = result;
    ShowWindow(dialog, SW_HIDE);
    return 1;
}

// Three attempts, each made only if the one before was answered with 0; the last acts like the
// Cancel button.
void UseCloseBox(HWND window) {
    if (SendMessage(window, WM_SYSCOMMAND, SC_CLOSE, 0)) return;
    if (SendMessage(window, WM_CLOSE, 0, 0)) return;
    SendMessage(window, WM_COMMAND, IDCANCEL, 0);
}

int CheckDlgButton(HWND dialog, int id, unsigned state) {
    HWND button = GetDlgItem(dialog, id);
    SendMessage(button, BM_SETCHECK, state, 0);
    return button != nullptr;
}

unsigned IsDlgButtonChecked(HWND dialog, int id) {
    return static_cast<unsigned>(SendMessage(GetDlgItem(dialog, id), BM_GETCHECK, 0, 0));
}

int CheckRadioButton(HWND dialog, int first, int last, int one) {
    // The comparison gives 1 or 0, which are BST_CHECKED and BST_UNCHECKED. With 10 to 12 and one
    // = 11, only 11 is checked; with one outside the range, all are cleared.
    for (int id = first; id <= last; ++id) CheckDlgButton(dialog, id, id == one);
    return IsWindow(dialog);
}

int SetDlgItemText(HWND dialog, int id, const char* text) {
    return SetWindowText(GetDlgItem(dialog, id), text);
}

int GetDlgItemText(HWND dialog, int id, char* buffer, int size) {
    return GetWindowText(GetDlgItem(dialog, id), buffer, size);
}

int MessageBox(HWND owner, const char* text, const char* title, unsigned flags) {
    const std::vector<int> buttons = ButtonsOf(flags);
    // Yes and No with MB_DEFBUTTON2 answers IDNO; a box with a single button ignores the flag.
    int answer = buttons[flags & MB_DEFBUTTON2 && buttons.size() > 1 ? 1 : 0];
    const auto planned = TakePlan(ThePlans().boxes);
    // A planned answer counts only if the box has that button, otherwise the default stands.
    if (planned && std::count(buttons.begin(), buttons.end(), *planned)) answer = *planned;
    User::log.push_back({Shown::Box, 0, title ? title : "", text ? text : "", answer});
    if (boxesGoToConsole) WriteToConsole("message", User::log.back().title, User::log.back().text);
    // No window is made and the answer is already fixed, but waiting messages are handled with the
    // owner disabled, as they would be under a real box.
    WaitingOwner waiting(owner);
    ProcessMessages();
    return answer;
}
