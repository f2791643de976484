// Dialogs from templates, and message boxes.
#pragma once

#include "platform/windows/handles.h"
#include "platform/windows/window.h"

// Modeless, or a page inside its parent. Null without library or template.
HWND CreateDialogParam(HMODULE module, int templateId, HWND parent, WNDPROC procedure, LPARAM parameter);
// Modal: the value given to EndDialog, 0 when the window was destroyed instead, -1 when it cannot be shown.
std::intptr_t DialogBoxParam(HMODULE module, int templateId, HWND owner, WNDPROC procedure, LPARAM parameter);
int EndDialog(HWND dialog, std::intptr_t result);

constexpr int IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7;

int CheckDlgButton(HWND dialog, int id, unsigned state);
unsigned IsDlgButtonChecked(HWND dialog, int id);
int CheckRadioButton(HWND dialog, int first, int last, int one);
int SetDlgItemText(HWND dialog, int id, const char* text);
int GetDlgItemText(HWND dialog, int id, char* buffer, int size);

constexpr unsigned MB_OK = 0, MB_OKCANCEL = 1, MB_YESNOCANCEL = 3, MB_YESNO = 4;
constexpr unsigned MB_ICONQUESTION = 0x20, MB_ICONEXCLAMATION = 0x30, MB_ICONINFORMATION = 0x40;
constexpr unsigned MB_DEFBUTTON2 = 0x100, MB_TASKMODAL = 0x2000;
int MessageBox(HWND owner, const char* text, const char* title, unsigned flags);
