// What the open and save dialogs share: the current file, from which the next dialog starts, the filters, the
// folders used lately, and the small messages around files.
//
// A dialog goes this way:
//
//     PrepareFileDialog(panel, hook, OPEN_FLAGS);  // after the filter was chosen
//     InitFileHistoryList(MotionHistory);
//     SetDialogDefaultName(true);
//     if (!GetOpenFileNameA(&dialogs.FileDialogRecord)) return false;
//     if (!CheckDialogFileKind(kind, figureMode)) ...
//     SplitDialogFileName(true);
#pragma once

#include <string>

#include "platform/host/panels/host_dialogs.h"
#include "platform/windows/file_dialog.h"

namespace kavel {

// How a load or save reports what went wrong.
enum PromptMode : int { ReportNothing = 1, ReportToLog = 2, AskUser = 3 };
// Nobody can be asked while the host runs without a user.
int ResolveQuietPromptMode(int mode);

enum class FileKindCode {
    Unknown = 0,
    Figure = 2010,
    Footsteps = 2012,
    Motion = 2040,
    Bvh = 2062,
    Markers = 2105,
    Copies = 2187
};
FileKindCode FileKindFromExtension(const std::string& path);  // of what a rig loads: no copies

// Each kind of file has its own list of folders.
enum FileHistoryKind : int {
    MotionHistory,
    FigureHistory,
    MotionFlowHistory,
    MixerHistory,
    CopyHistory,
    CaptureHistory,
    AnalysisHistory
};

// Of the last figure that was loaded, kept in the settings file. New rigs can take their structure from it.
inline std::string FigureFilePath;

constexpr int kPathSize = 4096;  // with the zero at the end: no file lies deeper

struct FileDialogs {
    // One record for all dialogs, as the host's structure has it. The filter of the last dialog stays.
    OPENFILENAME FileDialogRecord = {};
    char CurrentFilePath[kPathSize] = "";
    char FileTitleBuffer[256] = "";  // the chosen name with its extension
    char MultiNameBuffer[16000] =
        "";  // where several files may be chosen: a path, or the folder and the names

    std::string CurrentFileName = "*";  // without folder and extension; "*" until a file was chosen
    std::string CurrentFileFolder;
    bmmHistoryList FileHistory;

    FilterList MotionAndStepFilter, MotionFilter, MotionAndCaptureFilter, FigureFilter, CopyFilter;
    bool Shows(const FilterList& filter) const { return FileDialogRecord.lpstrFilter == filter.Text(); }
    // From 1. keep: stays with the present index when that filter is shown already.
    void ShowFilter(const FilterList& filter, bool keep);
};
FileDialogs& GetFileDialogs();  // made on first use

void BuildFileDialogFilters();  // once, when the texts are there
void ResetCurrentFileName();
void SetCurrentFileFolder(const std::string& folder);

// Makes a file the current one without a dialog. The former one is to be put back.
struct CurrentFile {
    std::string path, name = "*", folder;
};
[[nodiscard]] CurrentFile SetCurrentFilePath(const std::string& path);
void RestoreCurrentFilePath(const CurrentFile& former);

// The dialog's panel and its procedure. The chosen name goes to CurrentFilePath.
void PrepareFileDialog(int panel, WNDPROC hook, unsigned flags);
constexpr unsigned SAVE_FLAGS = OFN_EXPLORER | OFN_NOREADONLYRETURN | OFN_CREATEPROMPT | OFN_ENABLETEMPLATE |
                                OFN_ENABLEHOOK | OFN_HIDEREADONLY;
constexpr unsigned OPEN_FLAGS = OFN_EXPLORER | OFN_ENABLETEMPLATE | OFN_ENABLEHOOK | OFN_HIDEREADONLY;

const char* GetFileHistoryName(int historyKind);  // null for an unknown kind
// setFolder: the dialog starts in the folder that was used last.
void InitFileHistoryList(int historyKind, bool setFolder = true);

// The current name with the extension of the filter. onlyExisting: "*" and the extension if there is no such
// file.
void SetDialogDefaultName(bool onlyExisting);
const char* DefaultExtension();  // null: the filter has none

// Completes or checks the extension of the name that was chosen. Figure mode knows figures only. False, and
// the user is told, when the name has another one.
bool CheckDialogFileKind(FileKindCode& kind, bool figureMode);
// The same for a dialog of the caller's own.
bool CheckChosenFileExtension(const OPENFILENAME& record, char (&path)[kPathSize], const char* extension);

// Run a dialog that is prepared, for files with one extension. It proposes a name, which comes without that,
// or none; the chosen path is the current one then. Reading asks again until there is such a file.
bool ChooseFileToWrite(const std::string& name, const char* extension);
bool ChooseFileToRead(const std::string& name, const char* extension);

void SplitDialogFileName(bool withName);  // the next dialog starts from there
bool IncrementFileNameNumber();           // walk, walk01, walk02. False when the name has no room for it
std::string BareFileName(const std::string& path);

bool FileExists(const std::string& path);
void ReportFileError(const std::string& name);
bool ConfirmOverwrite(const std::string& name);

// What every panel below a file dialog does for its list of folders used lately. Handled messages answer 1.
LRESULT FollowFileHistory(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);
// Panels with nothing but that list, and with a choice about stretches of motion.
LRESULT HistoryHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT HistoryHookWithOptionProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
