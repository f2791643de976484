#include "kavel/files/load_reports.h"

#include "kavel/engine/keys/file_reading.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/files/settings_file.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int TITLE = 12, UNREADABLE = 108, NEWER = 365, OLDER = 398;
constexpr int NOTICE = 599;
enum NoticeControl : int { NoticeText = 1110, NotAgain = 1609 };

std::string Describe(const std::string& path, int textId) {
    const std::string& name = loadReports.ReportedFileName;
    return (name.empty() ? path : name) + "\n" + LoadResourceCStr(textId).Data() + "\n";
}

void Log(int kind, const std::string& text) {
    GetCOREInterface()->Log(kind, true, LoadResourceCStr(TITLE).Data(), "%s", text.c_str());
}

LRESULT NoticeDialogProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            PlaceWindowNearCursor(dialog);
            SetDlgItemText(dialog, NoticeText, reinterpret_cast<const char*>(lParam));
            CheckDlgButton(dialog, NotAgain, !loadReports.ShowObsoleteFileMsg);
            return 1;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK) EndDialog(dialog, IDOK);
            if (LOWORD(wParam) == NotAgain) {
                loadReports.ShowObsoleteFileMsg = !IsDlgButtonChecked(dialog, NotAgain);
                SaveSettingsFile();
            }
            return 1;
        case WM_CLOSE:
            DestroyWindow(dialog);
            return 1;
    }
    return 0;
}

void Tell(int promptMode, int kind, const std::string& text) {
    switch (ResolveQuietPromptMode(promptMode)) {
        case ReportToLog:
            return Log(kind, text);
        case AskUser:
            MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(TITLE).Data(),
                       MB_ICONEXCLAMATION);
    }
}

void ReportFailure(int promptMode, const std::string& path, int textId) {
    Tell(promptMode, Interface::LOG_ERROR, Describe(path, textId));
}

}  // namespace

void ReportOlderFile(int promptMode, const std::string& path) {
    if (!loadReports.ShowObsoleteFileMsg) return;
    const std::string text = Describe(path, OLDER);
    switch (ResolveQuietPromptMode(promptMode)) {
        case ReportToLog:
            return Log(Interface::LOG_WARNING, text);
        case AskUser:
            DialogBoxParam(resourceLibrary, NOTICE, GetCOREInterface()->MainWindow(), NoticeDialogProc,
                           reinterpret_cast<LPARAM>(text.c_str()));
    }
}

void ReportNewerOrUnreadableFile(int promptMode, const std::string& path) {
    ReportFailure(promptMode, path, fileReading.FileIsNewer ? NEWER : UNREADABLE);
}

void ReportUnreadableFile(int promptMode, const std::string& path) {
    ReportFailure(promptMode, path, UNREADABLE);
}

void ReportMissingObjects(int promptMode, const std::string& path, const std::vector<std::string>& names) {
    constexpr int MISSING = 40442;
    constexpr std::size_t MOST = 10;
    if (names.empty()) return;
    std::string text = Describe(path, MISSING);
    for (std::size_t i = 0; i < names.size() && i < MOST; ++i) text += names[i] + "\n";
    if (names.size() > MOST) text += "...\n";
    Tell(promptMode, Interface::LOG_WARNING, text);
}

void ReportLoad(int promptMode, const std::string& path, bool isLoaded) {
    if (isLoaded && fileReading.FileIsOlder)
        ReportOlderFile(promptMode, path);
    else if (fileReading.FileIsNewer)
        ReportNewerOrUnreadableFile(promptMode, path);
    else if (!isLoaded)
        ReportUnreadableFile(promptMode, path);
}

}  // namespace kavel
