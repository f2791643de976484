/*
 * Asks for the name of a motion-flow file and then loads or saves the flow. Both ways start with
 * PrepareDialog, which fills the shared dialog record, and share the last name through LastName,
 * so a file just saved is proposed for the next load. Loading runs as one undoable step and, when
 * it appends, moves the new clips below the graph's own.
 */
#include "kavel/motionflow/flow_file_dialogs.h"

#include <algorithm>
#include <limits>
#include <string>

#include "kavel/files/file_dialogs.h"
#include "kavel/motionflow/flow_windows.h"
#include "kavel/motionflow/graph_shapes.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

constexpr int kFoldersPanel = 406, kLoadUndo = 97, kUnreadable = 108, kFlowFiles = 352;
constexpr const char kExtension[] = "mfe";

std::string& LastName() {
    // The star stands for no name yet and makes the dialog open with "*.mfe".
    static std::string name = "*";
    return name;
}

void PrepareDialog(unsigned flags, bool onlyExisting) {
    FileDialogs& dialogs = GetFileDialogs();
    static FilterList filter;
    // The filter outlives the call, so its entry is added only the first time.
    if (!filter.Text()[0])
        filter.Append((std::string(LoadResourceCStr(kFlowFiles).Data()) + " (*.MFE)").c_str(), "*.mfe");
    dialogs.ShowFilter(filter, false);
    PrepareFileDialog(kFoldersPanel, HistoryHookProc, flags);
    InitFileHistoryList(MotionFlowHistory);
    const std::string name = LastName() + "." + kExtension;
    // Opening proposes only a file that still exists in the current folder; saving may propose a
    // new one.
    if (onlyExisting && !FileExists(dialogs.CurrentFileFolder + "/" + name)) LastName() = "*";
    CopyText(dialogs.CurrentFilePath, sizeof dialogs.CurrentFilePath, LastName() + "." + kExtension);
}

void KeepName() {
    SplitDialogFileName(false);
    LastName() = BareFileName(GetFileDialogs().CurrentFilePath);
}

// Clips that were appended stand below those that the graph had.
void PlaceBelow(MoFlow& flow, int added) {
    constexpr int kGap = 10;
    int bottom = std::numeric_limits<int>::min(), top = std::numeric_limits<int>::max();
    for (int i = 0; i < flow.NumSnippets(); ++i) {
        const int y = flow.GetSnippet(i)->posY;
        if (i < added)
            top = std::min(top, y);
        else
            bottom = std::max(bottom, y + kClipBoxHeight);
    }
    // Nothing moves when either group is empty or the new clips lie below already. Otherwise, with
    // the old ones ending at 300 and the new ones starting at 20, all new ones go down by 290 and
    // start at 310.
    if (added == 0 || added == flow.NumSnippets() || bottom <= top) return;
    for (int i = 0; i < added; ++i) flow.GetSnippet(i)->posY += bottom - top + kGap;
}

int Load(MoFlow& flow, const char* path, bool append) {
    const WaitCursor wait;
    const int former = flow.NumSnippets();
    FlowEdit step(flow, true);
    if (!flow.LoadMoFlowFile(path, append, 1, AskUser)) return 0;
    if (append) PlaceBelow(flow, flow.NumSnippets() - former);
    // Reached only after a successful load, with the appended clips in their final places.
    step.Accept(kLoadUndo);
    return 1;
}

}  // namespace

int LoadMoFlowFileWithDialog(MoFlow& flow, bool append) {
    FileDialogs& dialogs = GetFileDialogs();
    PrepareDialog(OPEN_FLAGS, true);
    // A wrong extension or a missing file brings the dialog up again, while cancelling ends with
    // 0. A file that exists but can't be read ends the loop too, after a message.
    while (GetOpenFileNameA(&dialogs.FileDialogRecord)) {
        const char* path = dialogs.CurrentFilePath;
        if (!CheckChosenFileExtension(dialogs.FileDialogRecord, dialogs.CurrentFilePath, kExtension))
            continue;
        if (!FileExists(path)) {
            ReportFileError(path);
            continue;
        }
        KeepName();
        const int isLoaded = Load(flow, path, append);
        if (!isLoaded) ShowResourceMessage(kUnreadable, 0);
        return isLoaded;
    }
    return 0;
}

int SaveMoFlowFileWithDialog(MoFlow& flow) {
    FileDialogs& dialogs = GetFileDialogs();
    PrepareDialog(SAVE_FLAGS, false);
    if (!GetSaveFileNameA(&dialogs.FileDialogRecord) ||
        !CheckChosenFileExtension(dialogs.FileDialogRecord, dialogs.CurrentFilePath, kExtension))
        return 0;
    const char* path = dialogs.CurrentFilePath;
    if (FileExists(path) && !ConfirmOverwrite(path)) return 0;
    const WaitCursor wait;
    flow.WarnModifiedClips();
    KeepName();
    const int isWritten = flow.SaveMoFlowFile(path);
    if (!isWritten) ReportFileError(path);
    return isWritten;
}

}  // namespace kavel
