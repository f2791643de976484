/*
 * Lets the user choose flow files and hands them to the flows for loading and saving. Open and
 * Save do the dialog work for both kinds of file and call the given action with the path; its
 * answer decides on the error message and is passed on to the caller. A FileKind keeps the filter
 * and the last name from one dialog to the next.
 */
#include "kavel/motionflow/windows/flow_file_dialogs.h"

#include <algorithm>
#include <limits>
#include <string>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/resources.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/flow_records.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/motionflow/windows/graph_shapes.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Files of rigs' flows and of shared ones.
struct FileKind {
    const char* extension;
    const char* pattern;
    int description;  // a text's number
    // The star stands for no name yet: the dialog then starts with *.mfe or *.smf as its file
    // name.
    std::string lastName = "*";
    FilterList filter = {};
};

FileKind& RigFlowFiles() {
    static FileKind kind = {"mfe", " (*.MFE)", text::MotionFlowFiles};
    return kind;
}

FileKind& SharedFlowFiles() {
    static FileKind kind = {"smf", " (*.SMF)", text::SharedFlowFiles};
    return kind;
}

void PrepareDialog(FileKind& kind, unsigned flags, bool onlyExisting) {
    FileDialogs& dialogs = GetFileDialogs();
    const std::string ending = std::string(".") + kind.extension;
    // Filled at first use, since appending again would repeat the entry.
    if (!kind.filter.Text()[0])
        kind.filter.Append((LoadResourceCStr(kind.description).Data() + std::string(kind.pattern)).c_str(),
                           ("*" + ending).c_str());
    dialogs.ShowFilter(kind.filter, false);
    PrepareFileDialog(folders_panel::Dialog, HistoryHookProc, flags);
    InitFileHistoryList(MotionFlowHistory);
    // For opening, a name that is not in the current folder gives way to the star. For saving it
    // is offered all the same, as the file may be a new one.
    if (onlyExisting && !FileExists(dialogs.CurrentFileFolder + "/" + kind.lastName + ending))
        kind.lastName = "*";
    CopyText(dialogs.CurrentFilePath, sizeof dialogs.CurrentFilePath, kind.lastName + ending);
}

void KeepName(FileKind& kind) {
    SplitDialogFileName(false);
    kind.lastName = BareFileName(GetFileDialogs().CurrentFilePath);
}

// load answers whether the file could be used.
template <class Action>
int Open(FileKind& kind, Action load) {
    FileDialogs& dialogs = GetFileDialogs();
    PrepareDialog(kind, OPEN_FLAGS, true);
    // A wrong extension or a missing file brings the dialog back, and cancelling gives 0. A file
    // that fails to load ends the loop as well, with a message.
    while (GetOpenFileNameA(&dialogs.FileDialogRecord)) {
        const char* path = dialogs.CurrentFilePath;
        if (!CheckChosenFileExtension(dialogs.FileDialogRecord, dialogs.CurrentFilePath, kind.extension))
            continue;
        if (!FileExists(path)) {
            ReportFileError(path);
            continue;
        }
        KeepName(kind);
        const WaitCursor wait;
        const int isLoaded = load(path);
        if (!isLoaded) ShowResourceMessage(text::FileDamaged, 0);
        return isLoaded;
    }
    return 0;
}

template <class Action>
int Save(FileKind& kind, const ClipList& clips, Action write) {
    PrepareDialog(kind, SAVE_FLAGS, false);
    if (!ChooseFileToWrite(kind.lastName, kind.extension)) return 0;
    const char* path = GetFileDialogs().CurrentFilePath;
    const WaitCursor wait;
    // Comes after the choice of a file, so that cancelling brings no warning.
    WarnModifiedClips(clips);
    KeepName(kind);
    const int isWritten = write(path);
    if (!isWritten) ReportFileError(path);
    return isWritten;
}

// Clips that were appended stand below those that the graph had.
void PlaceBelow(MoFlow& flow, int added) {
    constexpr int kGap = 10;
    int bottom = std::numeric_limits<int>::min(), top = std::numeric_limits<int>::max();
    for (int i = 0; i < flow.NumSnippets(); ++i) {
        const int y = flow.GetSnippet(i)->posY;
        // Appended clips stand first in the list, at the indices below added.
        if (i < added)
            top = std::min(top, y);
        else
            bottom = std::max(bottom, y + kClipBoxHeight);
    }
    // Behind this line bottom and top are real places. With old boxes reaching down to 200 and new
    // ones from 20, the shift is 200 - 20 + 10 = 190, so the new ones begin at 210. New clips that
    // already lie lower stay where they are.
    if (added == 0 || added == flow.NumSnippets() || bottom <= top) return;
    for (int i = 0; i < added; ++i) flow.GetSnippet(i)->posY += bottom - top + kGap;
}

// A rig takes clips of its own in place of those that it shares.
int Load(MoFlow& flow, const char* path, bool append) {
    FlowContent content;
    // The file is read into a separate content first, so one that cannot be read leaves the flow
    // as it was and begins no hold.
    if (!ReadFlowFile(path, content)) return 0;
    theHold.Begin();
    if (flow.sharedFlow) flow.sharedFlow->RemoveParticipant(*flow.master);
    // Counted after the rig has left the shared flow, since leaving may change which clips it has.
    const int former = flow.NumSnippets();
    flow.TakeFile(std::move(content), append, true, AskUser);
    if (append) PlaceBelow(flow, flow.NumSnippets() - former);
    AcceptUndo(text::LoadFileUndo);
    return 1;
}

}  // namespace

int LoadMoFlowFileWithDialog(MoFlow& flow, bool append) {
    return Open(RigFlowFiles(), [&](const char* path) { return Load(flow, path, append); });
}

int SaveMoFlowFileWithDialog(MoFlow& flow) {
    return Save(RigFlowFiles(), flow.Clips(), [&](const char* path) { return flow.SaveMoFlowFile(path); });
}

int LoadSharedClipsWithDialog(GlobalMoFlow& flow) {
    return Open(RigFlowFiles(), [&](const char* path) {
        // The clips come from a rig's file, not from a shared one. The hold is accepted on success
        // and cancelled on failure, so it does not stay open either way.
        theHold.Begin();
        const int isLoaded = flow.LoadClips(path);
        isLoaded ? AcceptUndo(text::LoadFileUndo) : theHold.Cancel();
        return isLoaded;
    });
}

int LoadSharedFlowFileWithDialog(GlobalMoFlow& flow) {
    return Open(SharedFlowFiles(), [&](const char* path) { return flow.LoadSharedFlowFile(path, AskUser); });
}

int SaveSharedFlowFileWithDialog(GlobalMoFlow& flow) {
    return Save(SharedFlowFiles(), flow.clips,
                [&](const char* path) { return flow.SaveSharedFlowFile(path); });
}

}  // namespace kavel
