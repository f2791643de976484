// The files of clips: how the host lists and replaces them, which are missing, and which lack edits.
#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "kavel/curves/curve_texts.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/resources.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/files/assets.h"
#include "platform/host/files/folders.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// A clip of a rig's flow, or of a shared one.
class MoflowAssetAccessor : public IAssetAccessor {
  public:
    // Exactly one of flow and shared is set, and the methods go by shared to choose between them.
    MoflowAssetAccessor(MoFlow* flow, GlobalMoFlow* shared, int index)
        : flow(flow), shared(shared), index(index) {}

    AssetUser GetAsset() override {
        const Snippet* clip = Clips().GetSnippet(index);
        return clip ? clip->fileName : AssetUser();
    }
    // A file that can't be used leaves the clip as it was.
    bool SetAsset(const AssetUser& asset) override {
        Snippet* clip = Clips().GetSnippet(index);
        if (!clip) return false;
        std::string kind;
        SplitFilename(asset.FileName(), nullptr, nullptr, &kind);
        if (kind != ".kav" && kind != ".stp") return Refuse(asset, text::WrongExtension);
        if (shared) shared->EndClipEdits();
        // The loaders take the file's name from the clip, so the new one goes in first and the
        // former is kept in case loading fails.
        const AssetUser former = std::exchange(clip->fileName, asset);
        // A shared flow loads for its own figure and reports nothing by itself; the refusal below
        // leaves a message for the host instead.
        if (!(shared ? LoadClipFile(Clips(), *clip, shared->figure.get(), ReportNothing)
                     : flow->LoadSnippetMotion(*clip) != 0)) {
            clip->fileName = former;
            return Refuse(asset, text::FileDamaged);
        }
        // A clip of a shared flow is renamed after its file and the participants are brought up to
        // date. A rig's own flow computes its animation anew and tells of the change, if it has a
        // rig.
        if (shared) {
            Clips().NameClipFromFile(*clip);
            shared->UpdateParticipants();
        } else {
            flow->ComputeAnimation(0, 1);
            if (flow->master) TellRigChanged(*flow->master, RigChange::Motion);
        }
        clip->UpdateUI();
        return true;
    }
    int Kind() override { return ASSET_ANIMATION; }
    const char* GetAssetDesc() override {
        // Kept in the object, because the host gets a bare pointer to the characters and the
        // accessor has to keep them alive.
        if (description.empty()) description = GetText(shared ? text::ClipOfSharedFlow : text::ClipOfFlow);
        return description.c_str();
    }
    const char* GetAssetClientDesc() override {
        if (shared) return (client = shared->GetName()).c_str();
        return flow->master ? flow->master->GetRootName() : "";
    }
    const char* GetRetargetErrorMsg() override { return message.empty() ? nullptr : message.c_str(); }

  private:
    ClipList& Clips() { return shared ? shared->clips : flow->Clips(); }
    bool Refuse(const AssetUser& asset, int reason) {
        message = std::string(asset.FileName()) + ": " + GetText(reason);
        return false;
    }

    MoFlow* flow;
    GlobalMoFlow* shared;
    int index;
    std::string description, client, message;
};

void ListFiles(MoFlow* flow, GlobalMoFlow* shared, const ClipList& clips, AssetEnumCallback& callback,
               unsigned flags) {
    // With accessors every clip is handed over, even one without a file; otherwise only files that
    // are named. The accessor lives on the stack for one call, so the callback must be done with
    // it when it returns.
    for (int i = 0; i < clips.Count(); ++i) {
        if (flags & LIST_ACCESSORS) {
            MoflowAssetAccessor accessor(flow, shared, i);
            callback.TakeAccessor(accessor);
        } else if (const AssetUser& file = clips.GetSnippet(i)->fileName) {
            callback.TakeFile(file);
        }
    }
}

struct MissingFiles {
    int titleText;
    const std::vector<std::string>& files;
};

LRESULT MissingMotionFilesDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        const auto& missing = *reinterpret_cast<const MissingFiles*>(lParam);
        SetWindowText(dialog, GetText(missing.titleText).c_str());
        PlaceWindowNearCursor(dialog);
        const HWND list = GetDlgItem(dialog, missing_files_dialog::List);
        for (const std::string& file : missing.files) AddLine(list, file);
        FitListBoxHorizontalExtent(list, false, {});
    }
    if (message == WM_CLOSE) EndDialog(dialog, 0);
    if (message == WM_COMMAND && LOWORD(wParam) == IDOK) EndDialog(dialog, 1);
    return message == WM_CLOSE || message == WM_COMMAND;
}

}  // namespace

void MoFlow::EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) {
    ListFiles(this, nullptr, ownClips, callback, flags);  // a shared flow lists its own
}

void GlobalMoFlow::EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) {
    ListFiles(nullptr, this, clips, callback, flags);
}

void TellMissingFiles(int titleText, const std::vector<std::string>& files) {
    // Where no question may be asked, the list becomes a single text, one file to a line under the
    // title.
    if (ResolveQuietPromptMode(AskUser) != AskUser) {
        std::string text = GetText(titleText);
        for (const std::string& file : files) text += "\n" + file;
        return TellOfFile(text);
    }
    // A local is enough: DialogBoxParam returns only after the dialog has ended, so the list stays
    // valid for it.
    const MissingFiles missing = {titleText, files};
    DialogBoxParam(resourceLibrary, missing_files_dialog::Dialog, GetCOREInterface()->MainWindow(),
                   MissingMotionFilesDlgProc, reinterpret_cast<LPARAM>(&missing));
}

void TellMissingClipFiles(const ClipList& clips) {
    std::vector<std::string> files;
    bool isMissing = false;
    // Every clip without loaded motion is listed, but only an active one causes the message. Of
    // two unloaded clips with one active both are named; with none active the user hears nothing.
    for (const auto& clip : clips) {
        if (clip->loaded) continue;
        files.push_back(clip->fileName.FileName());
        isMissing = isMissing || clip->active;
    }
    if (isMissing) TellMissingFiles(text::ClipsWithoutMotion, files);
}

void WarnModifiedClips(const ClipList& clips) {
    std::string names;
    for (const auto& clip : clips)
        if (clip->motion && clip->motion->clipEdited) names += (names.empty() ? "" : ", ") + clip->clipName;
    if (!names.empty()) TellOfFile(GetText(text::ClipsChanged) + "\n" + names);
}

namespace {

struct SavedClip {
    // The file that the clip had before this run; the clip itself may refer to the new one by now.
    AssetUser former;
    bool isEdited;
    std::string path;
};

// The file's name in the folder, with a number when another clip of this run has it. Also what was read from
// a footstep file is written as a motion.
std::string NewClipPath(const std::string& folder, const std::string& file,
                        const std::vector<SavedClip>& saved) {
    std::string name;
    SplitFilename(file, nullptr, &name, nullptr);
    std::string path = folder + "/" + name + ".kav";
    const auto isTaken = [&](const SavedClip& clip) { return clip.path == path; };
    // Three edited clips read from walk.kav get walk.kav, walk_1.kav and walk_2.kav. Only paths of
    // this run are compared; about a file that is already on the disk the caller asks the user.
    for (int number = 1; std::any_of(saved.begin(), saved.end(), isTaken); ++number)
        path = folder + "/" + name + "_" + std::to_string(number) + ".kav";
    return path;
}

}  // namespace

// Clips that share a file go on sharing it, but for those whose motion was edited.
void MoFlow::SaveSelectedClipsToFolder() {
    // The folder is remembered between calls, whichever flow asks. The first time it is that of
    // the first clip, and a new choice is stored only if neither question was cancelled.
    static std::string folder;
    if (folder.empty() && NumSnippets() > 0)
        SplitFilename(GetSnippet(0)->fileName.FileName(), &folder, nullptr, nullptr);
    Interface* host = GetCOREInterface();
    const std::string chosen =
        host->ChooseFolder(host->MainWindow(), GetText(text::FolderForClips).c_str(), folder.c_str());
    if (chosen.empty()) return;
    const int answer = MessageBox(host->MainWindow(), GetText(text::ReferToNewFiles).c_str(),
                                  GetText(text::Title).c_str(), MB_YESNOCANCEL | MB_ICONQUESTION);
    if (answer == IDCANCEL) return;
    folder = chosen;
    std::string failed;
    std::vector<SavedClip> saved;
    for (const auto& clip : Clips()) {
        if (!IsSnippetSelected(clip.get()) || !clip->motion) continue;
        const bool isEdited = clip->motion->clipEdited != 0;
        // A written file is used again only if both clips came from the same file and neither was
        // edited. Of three clips of walk.kav, the third edited, the first writes walk.kav, the
        // second refers to it and the third writes walk_1.kav.
        const auto shared = std::find_if(saved.begin(), saved.end(), [&](const SavedClip& other) {
            return other.former == clip->fileName && !other.isEdited && !isEdited;
        });
        std::string path;
        if (shared != saved.end()) {
            path = shared->path;
        } else {
            path = NewClipPath(folder, clip->fileName.FileName(), saved);
            // A refusal leaves this clip as it was and is not noted, so another clip with the same
            // file asks again.
            if (FileExists(path) && !ConfirmOverwrite(path)) continue;
            StoreMeasures(*clip->motion);
            // A failed write doesn't stop the others; the paths are gathered and told together at
            // the end.
            if (!WriteMotionFile(*clip->motion, path.c_str(), nullptr, nullptr, nullptr)) {
                failed += "\n" + path;
                continue;
            }
            // Noted only once the file is written, so that no later clip refers to one whose
            // writing failed.
            saved.push_back({clip->fileName, isEdited, path});
        }
        // Without a yes the files are mere copies: the clips keep their former files and their
        // mark of being edited.
        if (answer != IDYES) continue;
        clip->fileName = IAssetManager::Get().AssetFor(path.c_str());
        clip->motion->clipEdited = 0;
    }
    if (!failed.empty())
        MessageBox(host->MainWindow(), (GetText(text::FilesNotWritten) + failed).c_str(),
                   GetText(text::Title).c_str(), MB_OK | MB_ICONEXCLAMATION);
}

}  // namespace kavel
