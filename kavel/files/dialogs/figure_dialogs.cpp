// The dialogs that save and open figure files.
#include "kavel/files/dialogs/figure_dialogs.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/figures/figure_loading.h"
#include "kavel/files/resources.h"
#include "kavel/files/settings_file.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// What of a figure is loaded. The choice stays for the next one.
struct FigureLoadChoice {
    int LoadStructureFlag = 1;
    int LoadTwistsFlag = 1;
};
// Starts as the whole figure and is replaced only by rows of CHOICES, so exactly one of the three
// buttons matches it.
FigureLoadChoice loadChoice;

struct ChoiceButton {
    int id;
    FigureLoadChoice choice;
};
constexpr ChoiceButton CHOICES[] = {{figure_file_panel::WholeFigure, {1, 1}},
                                    {figure_file_panel::WithoutTwistLinks, {1, 0}},
                                    {figure_file_panel::OnlyTwistLinks, {0, 1}}};

void ShowFigureLoadChoice(HWND panel) {
    for (const auto& [id, choice] : CHOICES)
        CheckDlgButton(panel, id,
                       choice.LoadStructureFlag == loadChoice.LoadStructureFlag &&
                           choice.LoadTwistsFlag == loadChoice.LoadTwistsFlag);
}

LRESULT FigureOpenHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    // No return here: FollowFileHistory must see WM_INITDIALOG too, or the list of folders would
    // stay empty.
    if (message == WM_INITDIALOG) ShowFigureLoadChoice(panel);
    if (message == WM_COMMAND) {
        for (const auto& [id, choice] : CHOICES) {
            if (LOWORD(wParam) != id) continue;
            loadChoice = choice;
            ShowFigureLoadChoice(panel);
            return 1;
        }
    }
    return FollowFileHistory(panel, message, wParam, lParam);
}

}  // namespace

bool SaveFigureDialog(KavMaster& rig) {
    if (!rig.records.record) return false;
    FileDialogs& dialogs = GetFileDialogs();
    // Comes before SetDialogDefaultName, which finds the extension through the filter that is
    // shown.
    dialogs.ShowFilter(dialogs.FigureFilter, false);
    PrepareFileDialog(folders_panel::Dialog, HistoryHookProc, SAVE_FLAGS);
    InitFileHistoryList(FigureHistory);
    SetDialogDefaultName(false);
    if (!GetSaveFileNameA(&dialogs.FileDialogRecord)) return false;

    FileKindCode kind = FileKindCode::Figure;
    // Points into the shared buffer, so the extension that CheckDialogFileKind appends shows up
    // here: "walk" is written as "walk.fig".
    const char* path = dialogs.CurrentFilePath;
    if (!CheckDialogFileKind(kind, rig.records.record->figureMode)) return false;
    // Asked only after the extension is complete, since the file that would be replaced is the
    // completed name.
    if (FileExists(path) && !ConfirmOverwrite(path)) return false;
    const bool isWritten = rig.SaveFigFile(path);
    if (!isWritten) ReportFileError(path);
    // Done after a failed write as well, so the next dialog starts from the same name and folder.
    SplitDialogFileName(true);
    return isWritten;
}

bool LoadFigureDialog(KavMaster& rig, bool undo) {
    if (!rig.records.record) return false;
    FileDialogs& dialogs = GetFileDialogs();
    dialogs.ShowFilter(dialogs.FigureFilter, false);
    PrepareFileDialog(figure_file_panel::Dialog, FigureOpenHookProc, OPEN_FLAGS);
    InitFileHistoryList(FigureHistory);
    SetDialogDefaultName(true);
    const char* path = dialogs.CurrentFilePath;
    // A wrong extension or a missing file brings the dialog up again; only cancelling leaves the
    // loop with false.
    for (;;) {
        if (!GetOpenFileNameA(&dialogs.FileDialogRecord)) return false;
        // Set afresh in each round, because a refused name leaves Unknown in it.
        FileKindCode kind = FileKindCode::Figure;
        if (!CheckDialogFileKind(kind, rig.records.record->figureMode)) {
            // Keeps the folder the user went to, but not the refused name.
            SplitDialogFileName(false);
            continue;
        }
        if (FileExists(path)) break;
        ReportFileError(path);
    }
    const bool isLoaded = LoadFigureFile(rig, path, true, AskUser, undo, loadChoice.LoadStructureFlag,
                                         loadChoice.LoadTwistsFlag);
    SplitDialogFileName(true);
    if (!isLoaded) return false;
    // From here on the load has succeeded. A failed one must not become the remembered figure in
    // the settings file.
    SaveTwistPosesToGlobals(rig);
    FigureFilePath = path;
    SaveSettingsFile();
    RedrawNow();
    return true;
}

}  // namespace kavel
