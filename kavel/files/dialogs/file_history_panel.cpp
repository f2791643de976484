// The panels below file dialogs that show the folders used lately.
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_save_options.h"
#include "kavel/files/resources.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

std::string FolderOf(HWND dialog) {
    char folder[kPathSize] = "";
    // The buffer starts empty, so the result is an empty string if the dialog fills in nothing.
    SendMessage(dialog, CDM_GETFOLDERPATH, sizeof folder, reinterpret_cast<LPARAM>(folder));
    return folder;
}

}  // namespace

LRESULT FollowFileHistory(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    FileDialogs& dialogs = GetFileDialogs();
    bmmHistoryList& history = dialogs.FileHistory;
    if (message == WM_INITDIALOG) {
        // The panel is a child of the file dialog, so its parent is the dialog whose folder the
        // list steers. InitFileHistoryList must have set the history's title before this.
        history.SetDlgInfo(GetParent(panel), panel, folders_panel::Folders);
        history.LoadList();
        return 1;
    }
    if (message == WM_NOTIFY) {
        const int code = reinterpret_cast<const NMHDR*>(lParam)->code;
        // The starting folder enters the list once the dialog is ready.
        if (code == CDN_INITDONE) history.NewPath(dialogs.FileDialogRecord.lpstrInitialDir);
        // The folder is added and the list stored only when the user confirms; cancelling does not
        // save it.
        if (code == CDN_FILEOK) {
            history.NewPath(FolderOf(GetParent(panel)).c_str());
            history.SaveList();
        }
        // A nonzero answer to CDN_FILEOK does not hold the dialog open by itself; that would also
        // need DWLP_MSGRESULT to be set.
        return code == CDN_INITDONE || code == CDN_FILEOK;
    }
    if (message == WM_COMMAND && LOWORD(wParam) == folders_panel::Folders &&
        HIWORD(wParam) == CBN_SELCHANGE) {
        history.SetPath(false);
        return 1;
    }
    return 0;
}

LRESULT HistoryHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    return FollowFileHistory(panel, message, wParam, lParam);
}

LRESULT HistoryHookWithOptionProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Goes on to FollowFileHistory at the end, which has to fill the list on the same message.
    if (message == WM_INITDIALOG)
        CheckDlgButton(panel, folders_panel_with_option::KeyPerFrame,
                       unsigned(motionSaveOptions.SegmentOption));
    if (message == WM_COMMAND && LOWORD(wParam) == folders_panel_with_option::KeyPerFrame) {
        // Stored at the click, so the choice stays even if the dialog is cancelled afterwards.
        motionSaveOptions.SegmentOption =
            int(IsDlgButtonChecked(panel, folders_panel_with_option::KeyPerFrame));
        return 1;
    }
    if (message == WM_CLOSE) {
        DestroyWindow(panel);
        return 1;
    }
    return FollowFileHistory(panel, message, wParam, lParam);
}

}  // namespace kavel
