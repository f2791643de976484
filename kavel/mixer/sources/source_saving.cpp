/*
 * Lets the user choose motion files for clips, and writes motions of the reservoir to files,
 * singly or many at once into one folder. A single save asks for a path until no group uses it,
 * then writes the source's motion along with what its old file holds besides, or copies the
 * group's file. The dialog for many keeps one entry for each row of its list, and on Save goes
 * through the checked ones. Groups and mixers are moved to the new files only after the writing
 * has succeeded, so a failed write leaves them on the old ones.
 */
#include "kavel/mixer/sources/source_saving.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/motion_open_dialogs.h"
#include "kavel/files/dialogs/other_file_dialogs.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/list_rows.h"
#include "kavel/mixer/sources/mixer_sources.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/scratch_masters.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/folders.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/dialog.h"
#include "platform/windows/new_file.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

void TellNameTaken(HWND owner, const std::string& path) {
    MessageBox(owner, GetText(text::NameInUse, {path}).c_str(), LoadResourceCStr(text::Title).Data(),
               MB_OK | MB_ICONINFORMATION);
}

// Compares spelling only, without regard to case: two different ways to write the path of one file
// count as different. CopyFileOf asks the file system instead.
bool IsSamePath(const std::string& a, const std::string& b) {
    return _stricmp(a.c_str(), b.c_str()) == 0;
}

// Returns false so that it can end a chain: "write || ReportUnwritten(path)" gives true on
// success, and false only after the user was told.
bool ReportUnwritten(const std::string& path) {
    ReportFileError(path);
    return false;
}

// The motion as it fits its rigs, with the pictures, objects and extra tracks of the file that it came from.
bool WriteSource(const RsvrFileGroup& group, const RsvrClip& source, const std::string& path) {
    MotionFileInfo info;
    HostObjectAnims objects;
    std::string own;
    // If the old file can't be found, info and objects stay empty and the motion is written
    // without them.
    if (group.file.FullPath(own)) {
        ReadMotionFileHeader(own.c_str(), info);
        // The reader needs a record to fill, but only the objects are wanted here: the motion to
        // be written is the source's own. After a failed read the tables are emptied, so nothing
        // half read gets into the new file.
        const OwnedMotion unused(new SkeletonRecord(true, false));
        if (!ReadMotionFile(*unused, own.c_str(), &objects, nullptr)) objects.ClearTables();
    }
    StoreMeasures(*source.motion);
    return WriteMotionFile(*source.motion, path.c_str(), &objects, &info, nullptr) || ReportUnwritten(path);
}

// With all that it holds. A footstep file becomes the motion that was made of it.
bool CopyFileOf(RsvrFileGroup& group, const std::string& path) {
    std::string own;
    if (!group.file.FullPath(own)) return ReportUnwritten(group.file.FileName());
    // Reads the file as a motion first, so one that can't be loaded isn't copied. This also renews
    // the group's figure.
    if (!GetReservoir().LoadMotionIntoSource(group, nullptr, ReportNothing)) return false;
    std::error_code error;
    // True when both paths lead to one file, however they are written; there is nothing left to
    // copy then. The form with an error code is needed because the target often doesn't exist yet,
    // which must not throw but go on to the copying.
    if (std::filesystem::equivalent(own, path, error)) return true;
    std::string kind;
    SplitFilename(own, nullptr, nullptr, &kind);
    if (_stricmp(kind.c_str(), ".stp") == 0 && !group.sources.empty())
        return WriteSource(group, *group.sources.front(), path);
    // The whole file is in memory before the target is opened for writing. An empty file ends as
    // unwritten too, since putting no characters into the stream sets its fail state.
    std::ifstream file(own, std::ios::binary);
    std::ostringstream bytes;
    bytes << file.rdbuf();  // fails when the file can't be read
    return (bytes && WriteWholeFile(path.c_str(), bytes.view().data(), bytes.view().size())) ||
           ReportUnwritten(path);
}

// Asks until the name is free, or that of the present file.
template <class Write>
std::string SaveMotionWithDialog(const std::string& start, const RsvrFileGroup* group, Write write) {
    const HWND owner = GetCOREInterface()->MainWindow();
    std::string path = start;
    for (;;) {
        // A refused path becomes the next proposal, so the user can change it instead of starting
        // over.
        path = ChooseFileToSave(owner, path);
        // The empty path of a cancelled dialog ends the loop before names are compared. Without a
        // group, the name of the file that a source came from counts as taken like the others.
        if (path.empty() || (group && IsSamePath(path, group->file.FileName())) ||
            GetReservoir().IsMotionFileNameFree(path))
            break;
        TellNameTaken(owner, path);
    }
    // Cancelling and a failed write both come out as an empty path, and write isn't called without
    // a path.
    return !path.empty() && write(path) ? path : "";
}

}  // namespace

AssetUser ClipFile(const std::string& path) {
    return IAssetManager::Get().AssetFor(IPathConfigMgr::Get().Normalise(path).c_str());
}

std::string ClipMotionDialog::ChooseFile(const std::string& present) {
    constexpr int kChoosingMaster = 1;
    // The dialog works with a scratch rig that is given an empty figure, so no rig of the scene is
    // needed.
    KavMaster& master = ScratchMaster(kChoosingMaster);
    SkeletonRecord figure(true, false);
    // Must be declared after figure: locals are destroyed in reverse order, so this ends before
    // the record that it was given.
    const OtherRecord asFigure(master, figure);
    const std::string path =
        ChooseMotionFile({.choices = choices, .rig = &master}, false, MixerHistory, present);
    motionLoadOptions.ZeroFootHeight = choices.ZeroFootHeight;  // a setting
    return IPathConfigMgr::Get().Normalise(path);
}

std::vector<std::string> ClipMotionDialog::ChooseFiles() {
    const std::vector<std::string> paths =
        ShowMultiFileOpenDialog(MultiFileKind::Motion, MixerHistory, choices);
    // Goes back to the shared options even when the user cancelled. The other choices stay in this
    // object, where Chosen reads them.
    motionLoadOptions.ZeroFootHeight = choices.ZeroFootHeight;
    return paths;
}

// To be asked after ChooseFile or ChooseFiles, which work on choices. The middle value is 0
// whatever was chosen.
ClipLoadOptions ClipMotionDialog::Chosen() const {
    return {choices.ZeroFootHeight != 0, 0, choices.LoadControllers != 0};
}

std::vector<std::string> ChooseTavoFiles(bool several, const std::string& folder) {
    auto* files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    // An empty list here looks the same to the caller as a cancelled dialog.
    if (!files) return {};
    const std::string start = folder.empty() ? files->AnimationFolder() : folder;
    const CStr description = LoadResourceCStr(text::AnimationsOfObjects);
    if (several)
        return ShowTypedMultiOpenDialog(files->AnimationExtension(), start.c_str(), description.Data());
    const std::string path =
        ShowTypedOpenDialog(files->AnimationExtension(), start.c_str(), description.Data());
    // A cancelled dialog gives an empty list, not a list with one empty path, so callers can go by
    // its size in both modes.
    return path.empty() ? std::vector<std::string>() : std::vector{path};
}

std::string ChooseFileToSave(HWND owner, const std::string& proposal) {
    // The dialog isn't handed the proposal, so it is made the current file for as long as the
    // dialog is open. The former one comes back after cancelling too.
    const CurrentFile former = SetCurrentFilePath(proposal);
    const std::string path = ShowMixerMotionSaveDialog(owner, false);
    RestoreCurrentFilePath(former);
    return IPathConfigMgr::Get().Normalise(path);
}

// The number is put right behind the name, even one that ends in a number: walk_1 gives
// walk_100.kav, then walk_101.kav if a group already has the first.
std::string NewFileBeside(const std::string& file, const std::string& name) {
    std::string folder;
    SplitFilename(file, &folder, nullptr, nullptr);
    return IPathConfigMgr::Get().Normalise(GetReservoir().MakeNumberedFileName(folder, name));
}

bool WriteClipMotion(SkeletonRecord& motion, const std::string& path, HostObjectAnims* extraTracks) {
    StoreMeasures(motion);
    MotionFileInfo info;
    // Without extra tracks there is nothing to describe, and the writer gets null for both the
    // tracks and the header.
    if (extraTracks) info.DescribeHostObjects(*extraTracks);
    return WriteMotionFile(motion, path.c_str(), extraTracks, extraTracks ? &info : nullptr, nullptr) ||
           ReportUnwritten(path);
}

std::string SaveSourceWithDialog(RsvrFileGroup& group, RsvrClip* source) {
    const std::string file = group.file.FileName();
    if (source && source->unloaded) return "";  // there is nothing to save
    const auto write = [&](const std::string& path) {
        return source ? WriteSource(group, *source, path) : CopyFileOf(group, path);
    };
    // A source has to go to a file that no group uses, hence the null group. A file may be saved
    // under its present name: CopyFileOf then finds that both are one file and reports success
    // without writing.
    return source ? SaveMotionWithDialog(NewFileBeside(file, source->name), nullptr, write)
                  : SaveMotionWithDialog(file, &group, write);
}

// ---- Many at once, into one folder

namespace {

// One row of the list. The shared pointer keeps a source alive after SaveSource has taken it out
// of its group; the group itself is a plain pointer and must outlast the dialog.
struct Entry {
    RsvrFileGroup* group;
    std::shared_ptr<RsvrClip> source;  // null: the file itself
    std::string description;
    std::string name;  // of the new file
    bool isChecked;
};

// The index of an entry is the number of its row, which Fill, Check and OnNotify count on. The
// entries hold the truth and the list only shows them, so edits go into an entry first and Fill
// draws it.
class SaveSourcesDialog {
  public:
    SaveSourcesDialog() {
        for (const auto& group : GetReservoir().motionGroups) {
            const std::string file = group->file.FileName();
            entries.push_back({group.get(), nullptr, file, BareFileName(file), group->selected != 0});
            for (const auto& source : group->sources)
                entries.push_back({group.get(), source, GetText(text::SourceLine, {source->name}),
                                   source->name, source->selected != 0});
        }
    }

    LRESULT Handle(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
        // Stored before anything else, since the other methods find their controls through it.
        dialog = window;
        if (message == WM_INITDIALOG) {
            SetUp();
        } else if (message == WM_CLOSE) {
            EndDialog(dialog, 0);
        } else if (message == WM_NOTIFY) {
            return OnNotify(*reinterpret_cast<const NMHDR*>(lParam));
        } else if (message == WM_COMMAND) {
            OnCommand(LOWORD(wParam));
        } else {
            return 0;
        }
        // 1 tells Windows that the message was dealt with; the 0 above leaves it to the default
        // handling.
        return 1;
    }

  private:
    void SetUp() {
        PlaceWindowNearCursor(dialog);
        // A reference, so the default folder chosen below becomes the reservoir's own and is there
        // the next time.
        std::string& folder = GetReservoir().saveFolder;
        if (folder.empty()) folder = GetCOREInterface()->Folder(Interface::FOLDER_FILE_DIALOGS);
        SetDlgItemText(dialog, save_sources_dialog::Folder, folder.c_str());
        constexpr unsigned kStyle = LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT;
        // The check boxes have to exist before Fill sets their state.
        SendMessage(GetDlgItem(dialog, save_sources_dialog::List), LVM_SETEXTENDEDLISTVIEWSTYLE, kStyle,
                    kStyle);
        AddListColumns(GetDlgItem(dialog, save_sources_dialog::List), text::SavedAs, 170, text::FileOrSource,
                       236);
        ShowCheck(dialog, save_sources_dialog::Relink, relinks);
        Fill();
    }

    void Fill() {
        const HWND list = GetDlgItem(dialog, save_sources_dialog::List);
        // Setting rows sends LVN_ITEMCHANGED back while the loop still runs. Without this flag
        // OnNotify would call Check, which calls Fill again.
        isFilling = true;
        for (std::size_t i = 0; i < entries.size(); ++i) {
            SetListRow(list, int(i), entries[i].name, entries[i].description);
            LVITEM item = {};
            // State images count from 1: 1 is an empty box and 2 a checked one. The macro moves
            // the number up by 12 bits, so 2 becomes 0x2000; OnNotify moves it back.
            item.state = INDEXTOSTATEIMAGEMASK(entries[i].isChecked ? 2 : 1);
            item.stateMask = LVIS_STATEIMAGEMASK;
            SendMessage(list, LVM_SETITEMSTATE, i, reinterpret_cast<LPARAM>(&item));
        }
        isFilling = false;
    }

    // A file and its own sources are never checked together.
    void Check(std::size_t row, bool on) {
        entries[row].isChecked = on;
        // Clearing a box can't cause a conflict, and the list has already drawn it.
        if (!on) return;
        // The two negations differ when one row is the file and the other a source. Checking
        // walk.kav clears walk_1 and walk_2, but checking walk_1 leaves walk_2 as it is.
        for (Entry& other : entries)
            if (other.group == entries[row].group && !other.source != !entries[row].source)
                other.isChecked = false;
        Fill();
    }

    LRESULT OnNotify(const NMHDR& notification) {
        if (notification.idFrom != save_sources_dialog::List || isFilling) return 0;
        if (notification.code == LVN_ENDLABELEDIT) {
            const LVITEM& item = reinterpret_cast<const NMLVDISPINFO&>(notification).item;
            // The text is null when the edit was cancelled. Then, or when it is empty, the entry
            // keeps its name and Fill shows that again.
            if (item.pszText && *item.pszText && item.iItem < int(entries.size()))
                entries[item.iItem].name = item.pszText;
            Fill();
            return 1;
        }
        const auto& change = reinterpret_cast<const NMLISTVIEW&>(notification);
        // The code is tested first: other notifications may come with a smaller structure, whose
        // further fields must not be read as those of a list change.
        if (notification.code != LVN_ITEMCHANGED || change.iItem < 0 || change.iItem >= int(entries.size()))
            return 0;
        // 0 means that something else changed, such as the selection. An equal old image means
        // that the box stayed as it was.
        const unsigned image = change.uNewState >> 12;
        if (image != 0 && image != change.uOldState >> 12) Check(change.iItem, image == 2);
        return 0;
    }

    void OnCommand(int id) {
        // Read before the commands are told apart, as both Browse, for its starting folder, and
        // Save need it.
        const std::string typed = TypedFolder();
        if (id == save_sources_dialog::Relink)
            relinks = IsDlgButtonChecked(dialog, save_sources_dialog::Relink) != 0;
        if (id == IDCANCEL) EndDialog(dialog, 0);
        if (id == save_sources_dialog::Browse) {
            const std::string folder = GetCOREInterface()->ChooseFolder(
                dialog, LoadResourceCStr(text::FolderForMotionFiles).Data(), typed.c_str());
            if (folder.empty()) return;
            GetReservoir().saveFolder = folder;
            SetDlgItemText(dialog, save_sources_dialog::Folder, folder.c_str());
        }
        if (id != save_sources_dialog::Save) return;
        // Has to be set before the names are compared, because PathOf builds on the reservoir's
        // folder. Double names leave the dialog open for the user to change them.
        GetReservoir().saveFolder = typed;
        if (HasDoubleNames()) return;
        SaveChecked();
        EndDialog(dialog, 1);
    }

    std::string TypedFolder() const {
        char text[kPathSize] = "";
        // If the field can't be had, the text stays empty.
        if (const HeldControl<ICustEdit> edit{dialog, save_sources_dialog::Folder})
            edit->GetText(text, sizeof text);
        return text;
    }

    std::string PathOf(const Entry& entry) const {
        return IPathConfigMgr::Get().Normalise(GetReservoir().saveFolder + "/" + entry.name + ".kav");
    }

    bool HasDoubleNames() const {
        // Compares each pair once. Two unchecked rows may share a name, and so may a checked and
        // an unchecked one, since only checked rows are written.
        for (std::size_t i = 0; i < entries.size(); ++i)
            for (std::size_t other = 0; other < i; ++other) {
                if (!entries[i].isChecked || !entries[other].isChecked) continue;
                if (!IsSamePath(PathOf(entries[i]), PathOf(entries[other]))) continue;
                TellNameTaken(dialog, PathOf(entries[i]));
                return true;
            }
        return false;
    }

    // Those that can't be read or written are told and left out.
    void SaveChecked() {
        const ReadingFromWindow reading;
        for (const Entry& entry : entries) {
            const std::string path = PathOf(entry);
            // The user is asked for each file that exists already; a refusal skips that entry and
            // the others go on.
            if (!entry.isChecked || (FileExists(path) && !ConfirmOverwrite(path))) continue;
            entry.source ? SaveSource(entry, path) : SaveFile(*entry.group, path);
        }
    }

    void SaveFile(RsvrFileGroup& group, const std::string& path) {
        if (IsSamePath(path, group.file.FileName()) || !CopyFileOf(group, path)) return;
        // Groups that already read the overwritten path are brought up to date first. Only then
        // does this group move to the new file, with new names for its sources, and only if the
        // box is checked.
        GetReservoir().KeepUpWithMotionFile(ClipFile(path), AskUser);
        if (relinks) GetReservoir().RelinkMotionGroup(group, ClipFile(path), true);
    }

    // Its clips play the new file, which holds the motion as it fits their rigs.
    void SaveSource(const Entry& entry, const std::string& path) {
        if (entry.source->unloaded || !WriteSource(*entry.group, *entry.source, path)) return;
        const std::shared_ptr<RsvrClip> source = GetReservoir().FindOrAddMotionSource(
            ClipFile(path), *entry.source->motion, *entry.group, AskUser);
        // Null means that no source could be made, so the old one stays in use. If the same source
        // comes back, removing it below would take away the very one that the clips are to play.
        if (!source || source == entry.source) return;
        // The mixers have to change over before the old source leaves its group.
        ReplaceSourceInAllMixers(*entry.source, source);
        entry.group->RemoveSource(*entry.source);
    }

    // Static, so the choice lasts from one opening of the dialog to the next. It matters for whole
    // files only: a saved source is replaced either way.
    static inline bool relinks = true;
    HWND dialog = nullptr;
    bool isFilling = false;
    std::vector<Entry> entries;
};

LRESULT SaveSourcesDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    // Messages that come before WM_INITDIALOG find no object yet and are left to Windows.
    auto* dialog = reinterpret_cast<SaveSourcesDialog*>(GetWindowLong(window, GWL_USERDATA));
    return dialog ? dialog->Handle(window, message, wParam, lParam) : 0;
}

}  // namespace

bool SaveSources(ReservoirWindow& window) {
    SaveSourcesDialog dialog;
    // The call returns only when the dialog has closed, so the local object outlasts its window.
    // True means that Save was carried out, not that each file was written; cancelling gives 0 and
    // a failure to open -1.
    return DialogBoxParam(resourceLibrary, save_sources_dialog::Dialog, window.window, SaveSourcesDlgProc,
                          reinterpret_cast<LPARAM>(&dialog)) == 1;
}

}  // namespace kavel
