/*
 * Tells the user or the log how the reading of a file went. The reports on a path join the file's
 * name and a resource text, and Tell sends the result where the resolved prompt mode points: the
 * log, a message box, or nowhere. Older files have a dialog of their own, in which the user can
 * turn that notice off. ReportLoad chooses among the reports by the flags in fileReading, so it
 * must run before another load resets them.
 */
#include "kavel/files/load_reports.h"

#include "kavel/engine/keys/file_reading.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/resources.h"
#include "kavel/files/settings_file.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

std::string Describe(const std::string& path, int textId) {
    const std::string& name = loadReports.ReportedFileName;
    return (name.empty() ? path : name) + "\n" + LoadResourceCStr(textId).Data() + "\n";
}

void Log(int kind, const std::string& text) {
    // The text goes in as an argument, not as the format, so a percent sign in a file name stays
    // as it is.
    GetCOREInterface()->Log(kind, true, LoadResourceCStr(text::Title).Data(), "%s", text.c_str());
}

LRESULT NoticeDialogProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            PlaceWindowNearCursor(dialog);
            SetDlgItemText(dialog, older_file_dialog::NoticeText, reinterpret_cast<const char*>(lParam));
            CheckDlgButton(dialog, older_file_dialog::NotAgain, !loadReports.ShowObsoleteFileMsg);
            return 1;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK) EndDialog(dialog, IDOK);
            if (LOWORD(wParam) == older_file_dialog::NotAgain) {
                loadReports.ShowObsoleteFileMsg = !IsDlgButtonChecked(dialog, older_file_dialog::NotAgain);
                // Saved at the click, so the choice holds however the dialog is closed.
                SaveSettingsFile();
            }
            return 1;
        case WM_CLOSE: DestroyWindow(dialog); return 1;
    }
    return 0;
}

void Tell(int promptMode, int kind, const std::string& text) {
    switch (ResolveQuietPromptMode(promptMode)) {
        case ReportToLog: return Log(kind, text);
        case AskUser:
            MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(text::Title).Data(),
                       MB_ICONEXCLAMATION);
    }
}

void ReportFailure(int promptMode, const std::string& path, int textId) {
    Tell(promptMode, Interface::LOG_ERROR, Describe(path, textId));
}

}  // namespace

void TellOfFile(const std::string& text) {
    Tell(AskUser, Interface::LOG_WARNING, text);
}

void ReportOlderFile(int promptMode, const std::string& path) {
    // The setting silences the log as well as the dialog.
    if (!loadReports.ShowObsoleteFileMsg) return;
    const std::string text = Describe(path, text::FileOld);
    switch (ResolveQuietPromptMode(promptMode)) {
        case ReportToLog: return Log(Interface::LOG_WARNING, text);
        case AskUser:
            // The dialog is modal, so text outlives the pointer that it gets.
            DialogBoxParam(resourceLibrary, older_file_dialog::Dialog, GetCOREInterface()->MainWindow(),
                           NoticeDialogProc, reinterpret_cast<LPARAM>(text.c_str()));
    }
}

void ReportNewerOrUnreadableFile(int promptMode, const std::string& path) {
    ReportFailure(promptMode, path, fileReading.FileIsNewer ? text::FileTooNew : text::FileDamaged);
}

void ReportUnreadableFile(int promptMode, const std::string& path) {
    ReportFailure(promptMode, path, text::FileDamaged);
}

void ReportMissingObjects(int promptMode, const std::string& path, const std::vector<std::string>& names) {
    constexpr std::size_t MOST = 10;
    if (names.empty()) return;
    std::string text = Describe(path, text::ObjectsNotLoaded);
    // With 12 names the first 10 are listed and dots follow; with exactly 10 there are no dots.
    for (std::size_t i = 0; i < names.size() && i < MOST; ++i) text += names[i] + "\n";
    if (names.size() > MOST) text += "...\n";
    Tell(promptMode, Interface::LOG_WARNING, text);
}

void ReportLoad(int promptMode, const std::string& path, bool isLoaded) {
    // An older file that failed to load falls through to the failure reports. A file that loaded
    // and is neither older nor newer gets no report.
    if (isLoaded && fileReading.FileIsOlder)
        ReportOlderFile(promptMode, path);
    else if (fileReading.FileIsNewer)
        ReportNewerOrUnreadableFile(promptMode, path);
    else if (!isLoaded)
        ReportUnreadableFile(promptMode, path);
}

}  // namespace kavel
