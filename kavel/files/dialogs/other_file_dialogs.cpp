/*
 * Lets the user choose file names in Windows dialogs, and saves or loads copy collections with the
 * names chosen. The dialogs for motion, mixer and copies share one record in FileDialogs: a filter
 * is set, PrepareFileDialog sets up the panel and its hook, the history is filled, and only then
 * is the dialog shown. The typed dialogs fill a record of their own but use the same
 * MultiNameBuffer. Because these buffers are shared, a result must be copied out before another
 * dialog is prepared.
 */
#include "kavel/files/dialogs/other_file_dialogs.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <iterator>
#include <string_view>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copy_records.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/motion_open_panel.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// One path, or a folder and the names in it, each ended by a zero.
std::vector<std::string> TakeNames(const char* names) {
    // A zero right after the first name means that it is the whole path. Otherwise it is the
    // folder of the names that follow, up to an empty one: "C:/clips", "a.bip", "b.bip" gives
    // "C:/clips/a.bip" and "C:/clips/b.bip".
    const std::string first = names;
    names += first.size() + 1;
    if (!*names) return {first};
    std::vector<std::string> paths;
    for (; *names; names += std::strlen(names) + 1) paths.push_back(first + "/" + names);
    return paths;
}

// Nothing may lie behind the names.
void ProposeExtension(const std::string& extension) {
    char(&names)[sizeof FileDialogs::MultiNameBuffer] = GetFileDialogs().MultiNameBuffer;
    // A dialog for a single file ends its path with one zero only. TakeNames looks at the byte
    // behind it, so names left from an earlier choice would turn the path into a folder.
    std::fill(std::begin(names), std::end(names), 0);
    CopyText(names, sizeof names, "*." + extension);
}

// The shared dialog, prepared before, with room for many names.
std::vector<std::string> ChooseSeveralFiles(int historyKind, const MotionOpenPanel* panel = nullptr) {
    FileDialogs& dialogs = GetFileDialogs();
    OPENFILENAME& record = dialogs.FileDialogRecord;
    const char* extension = DefaultExtension();
    ProposeExtension(extension ? extension : "*");
    // The record points at the large buffer only during this call. Pointer and size have to change
    // together, or Windows would write by the wrong limit.
    record.lpstrFile = dialogs.MultiNameBuffer;
    record.nMaxFile = sizeof dialogs.MultiNameBuffer;
    InitFileHistoryList(historyKind);
    std::vector<std::string> paths;
    if (panel ? OpenWithMotionPanel(*panel) : GetOpenFileNameA(&record) != 0) {
        SplitDialogFileName(false);
        paths = TakeNames(dialogs.MultiNameBuffer);
        extension = DefaultExtension();  // the user may have chosen another kind
        // Only names without an extension get one: with "bip" chosen, "walk" becomes "walk.bip",
        // while "walk.old" stays as it is.
        for (std::string& path : paths)
            if (extension && !std::filesystem::path(path).has_extension())
                path += std::string(".") + extension;
    }
    // This happens after a cancel too. The save dialogs read their answer from CurrentFilePath and
    // do not set the pointer themselves.
    record.lpstrFile = dialogs.CurrentFilePath;
    record.nMaxFile = sizeof dialogs.CurrentFilePath;
    return paths;
}

std::vector<std::string> ChooseTypedFiles(const char* extension, const char* folder, const char* description,
                                          unsigned flags) {
    FileDialogs& dialogs = GetFileDialogs();
    FilterList filter;
    filter.Append(description, extension);
    ProposeExtension(extension);
    OPENFILENAME record = {};
    record.hwndOwner = GetCOREInterface()->MainWindow();
    record.hInstance = resourceLibrary;
    record.lpstrFilter = filter.Text();
    record.nFilterIndex = 1;
    record.lpstrFile = dialogs.MultiNameBuffer;
    record.nMaxFile = sizeof dialogs.MultiNameBuffer;
    record.lpstrInitialDir = folder;
    // With OFN_EXPLORER several names are separated by zeros, as TakeNames expects. Dialogs of the
    // old style separate them by spaces.
    record.Flags = OFN_EXPLORER | flags;
    return GetOpenFileNameA(&record) ? TakeNames(dialogs.MultiNameBuffer) : std::vector<std::string>();
}

}  // namespace

std::vector<std::string> ShowMultiFileOpenDialog(MultiFileKind kind, int historyKind,
                                                 MotionLoadOptions& choices) {
    FileDialogs& dialogs = GetFileDialogs();
    // AsBefore keeps whatever filter the shared record has, so its caller depends on an earlier
    // ShowFilter.
    switch (kind) {
        case MultiFileKind::AsBefore: break;
        case MultiFileKind::MotionAndCapture: dialogs.ShowFilter(dialogs.MotionAndCaptureFilter, true); break;
        case MultiFileKind::Motion: dialogs.ShowFilter(dialogs.MotionFilter, false); break;
        case MultiFileKind::MotionAndFootsteps: dialogs.ShowFilter(dialogs.MotionAndStepFilter, true);
    }
    PrepareFileDialog(motion_open_panel::Dialog, MotionOpenHookProc, OPEN_FLAGS | OFN_ALLOWMULTISELECT);
    const MotionOpenPanel panel{.choices = choices, .severalFiles = true};
    return ChooseSeveralFiles(historyKind, &panel);
}

std::vector<std::string> ShowTypedMultiOpenDialog(const char* extension, const char* folder,
                                                  const char* description) {
    return ChooseTypedFiles(extension, folder, description, OFN_ALLOWMULTISELECT);
}

std::string ShowTypedOpenDialog(const char* extension, const char* folder, const char* description) {
    // Without OFN_ALLOWMULTISELECT there is at most one path, so the first is the whole answer.
    const std::vector<std::string> paths = ChooseTypedFiles(extension, folder, description, 0);
    return paths.empty() ? "" : paths[0];
}

std::string ShowMixerMotionSaveDialog(HWND owner, bool withOption) {
    FileDialogs& dialogs = GetFileDialogs();
    dialogs.ShowFilter(dialogs.MotionFilter, true);
    PrepareFileDialog(withOption ? folders_panel_with_option::Dialog : folders_panel::Dialog,
                      withOption ? HistoryHookWithOptionProc : HistoryHookProc, SAVE_FLAGS);
    dialogs.FileDialogRecord.hwndOwner = owner;
    InitFileHistoryList(MixerHistory, false);
    SetDialogDefaultName(false);
    // Only a cancel or a failing dialog leaves the loop without a name. A file of the wrong kind
    // or a refused overwrite shows the dialog again.
    while (GetSaveFileNameA(&dialogs.FileDialogRecord)) {
        const std::string path = dialogs.CurrentFilePath;
        FileKindCode kind = FileKindCode::Motion;
        if (!CheckDialogFileKind(kind, false)) {
            // The dialog starts again with the name alone, without its folder. It is taken from
            // the copy in path, so that the buffer is not read while it is written.
            CopyText(dialogs.CurrentFilePath, sizeof dialogs.CurrentFilePath, BareFileName(path));
            continue;
        }
        if (FileExists(dialogs.CurrentFilePath) && !ConfirmOverwrite(dialogs.CurrentFilePath)) continue;
        SplitDialogFileName(true);
        return dialogs.CurrentFilePath;
    }
    return "";
}

// Copies

bool SaveCopyCollectionDialog(KavMaster& rig) {
    const CopyCollections& collections = GetCopyCollections();
    // A negative index becomes a huge number here, so the one comparison below refuses both -1 and
    // an index past the end.
    const size_t active = size_t(collections.activeCollection);
    if (active >= collections.copyCollections.size()) return false;
    FileDialogs& dialogs = GetFileDialogs();
    dialogs.ShowFilter(dialogs.CopyFilter, false);
    PrepareFileDialog(folders_panel::Dialog, HistoryHookProc, SAVE_FLAGS);
    InitFileHistoryList(CopyHistory);
    // The user may have chosen a name that no file can have.
    std::string name = collections.copyCollections[active]->GetName();
    // The nine characters that Windows forbids in names become underscores: "walk/run: 2" is
    // proposed as "walk_run_ 2.cpy".
    std::ranges::replace_if(
        name, [](char c) { return std::string_view("\\/:*?\"<>|").find(c) != std::string_view::npos; }, '_');
    CopyText(dialogs.CurrentFilePath, sizeof dialogs.CurrentFilePath, name + ".cpy");
    if (!GetSaveFileNameA(&dialogs.FileDialogRecord)) return false;

    FileKindCode kind = FileKindCode::Copies;
    const char* path = dialogs.CurrentFilePath;
    // Unlike the mixer's dialog this one is not shown again: a wrong kind or a refused overwrite
    // ends the command with nothing written.
    if (!CheckDialogFileKind(kind, false)) return false;
    if (FileExists(path) && !ConfirmOverwrite(path)) return false;
    // The path points into the shared buffer, so writing and reporting come before
    // SplitDialogFileName works on the dialog's names.
    const bool isWritten = rig.SaveCopyPasteFile(path);
    if (!isWritten) ReportFileError(path);
    SplitDialogFileName(true);
    return isWritten;
}

bool LoadCopyCollectionsDialog(KavMaster& rig) {
    FileDialogs& dialogs = GetFileDialogs();
    dialogs.ShowFilter(dialogs.CopyFilter, false);
    PrepareFileDialog(folders_panel::Dialog, HistoryHookProc, OPEN_FLAGS | OFN_ALLOWMULTISELECT);
    const std::vector<std::string> paths = ChooseSeveralFiles(CopyHistory);
    if (paths.empty()) return false;

    // The hold begins only once there are files to read, so a cancelled dialog leaves no open hold
    // behind.
    theHold.Begin();
    SaveUndo(rig, UNDO_COPY_COLLECTIONS);
    fileReading.FileIsNewer = 0;
    for (const std::string& path : paths) {
        CopyCollection* collection = NewCopyCollection(rig, DefaultCollectionName().c_str(), false);
        if (collection && ReadCopyFile(*collection, path.c_str())) continue;
        ReportNewerOrUnreadableFile(AskUser, path);
        // It is all files or none. If the second of three cannot be read, the collection made from
        // the first is undone as well, and the third is not tried.
        theHold.Cancel();
        return false;
    }
    AcceptUndo(text::LoadFileUndo);
    RedrawNow();
    return true;
}

}  // namespace kavel
