// Open and save dialogs with panels of the caller's own. They ask nothing themselves: whether a file exists
// or may be replaced is the caller's business.
#pragma once

#include <string>

#include "platform/windows/controls.h"
#include "platform/windows/handles.h"
#include "platform/windows/window.h"

struct OPENFILENAME {
    std::uint32_t lStructSize;  // not looked at
    HWND hwndOwner;
    HMODULE hInstance;        // of the panel's template
    const char* lpstrFilter;  // description, pattern, ..., an empty text
    char* lpstrCustomFilter;
    int nMaxCustFilter;
    int nFilterIndex;  // from 1; follows the user's choice while the dialog is open
    char* lpstrFile;   // before: the proposed name or "*.ext"; after: the full path, or folder and names
    int nMaxFile;
    char* lpstrFileTitle;  // the bare name with extension
    int nMaxFileTitle;
    const char* lpstrInitialDir;
    const char* lpstrTitle;
    unsigned Flags;
    std::uint16_t nFileOffset;     // of the name in lpstrFile
    std::uint16_t nFileExtension;  // of the extension, 0 without one
    const char* lpstrDefExt;       // added when the chosen name has none
    LPARAM lCustData;
    WNDPROC lpfnHook;
    int lpTemplateName;
    unsigned FlagsEx;
};

constexpr unsigned OFN_HIDEREADONLY = 0x4, OFN_ENABLEHOOK = 0x20, OFN_ENABLETEMPLATE = 0x40;
constexpr unsigned OFN_ALLOWMULTISELECT = 0x200, OFN_PATHMUSTEXIST = 0x800, OFN_FILEMUSTEXIST = 0x1000;
constexpr unsigned OFN_CREATEPROMPT = 0x2000, OFN_NOREADONLYRETURN = 0x8000, OFN_EXPLORER = 0x80000;

constexpr int CDN_INITDONE = -601, CDN_SELCHANGE = -602, CDN_FILEOK = -606;
constexpr unsigned CDM_GETSPEC = 0x464, CDM_GETFOLDERPATH = 0x466;  // wParam: size, lParam: buffer

// What the panel's procedure gets with WM_NOTIFY.
struct OFNOTIFY {
    NMHDR hdr;
    OPENFILENAME* lpOFN;
    char* pszFile;
};

// Nonzero when a name was chosen; 0 when cancelled, or when the dialog could not be shown, which
// CommDlgExtendedError then tells by a nonzero answer.
int GetOpenFileNameA(OPENFILENAME* record);
int GetSaveFileNameA(OPENFILENAME* record);
unsigned CommDlgExtendedError();

// Moves an open file dialog to another folder.
void SetDialogFolder(HWND dialog, const std::string& folder);
