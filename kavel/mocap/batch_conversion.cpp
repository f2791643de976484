/*
 * Converts a list of captures on one rig and saves the results as motion files in one folder.
 * BatchConvertCaptures has PrepareBatch settle the files and the folder, then lets a Batch take
 * one capture after another through loading, conversion and saving. How to convert is asked once
 * for the whole list or again for each file. The choices and the counts sit in a BatchRun that
 * outlives the call, so the next dialog starts from them. OutputPath names the file both for the
 * question about replacing and for the saving, so the two must go on sharing it.
 */
#include "kavel/mocap/batch_conversion.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <optional>

#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/files/rig_load.h"
#include "kavel/mocap/capture_dialogs.h"
#include "kavel/mocap/conversion_dialog.h"
#include "kavel/mocap/conversion_progress.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/mocap/talent_pose.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

void Tell(int textId) {
    MessageBox(GetCOREInterface()->MainWindow(), GetText(textId).c_str(), GetText(text::Title).c_str(),
               MB_ICONEXCLAMATION | MB_TASKMODAL);
}

// The capture's name with another ending. Where that is the name of two captures, or of a file to be
// converted, the former ending stays in it: "walk.bvh.kav".
std::string OutputPath(const BatchRun& batch, const std::string& file) {
    // With "/a/walk.bvh" and "/b/walk.csv" in the list and "/out" as the folder, the first becomes
    // "/out/walk.bvh.kav"; without the second it is "/out/walk.kav".
    const std::string name = BareFileName(file), path = batch.folder + "/" + name + ".kav";
    const bool isTaken = std::ranges::any_of(batch.files, [&](const std::string& other) {
        std::error_code error;  // a file that isn't there is no other one
        // The second test takes in the file itself: a capture that lies in the folder as
        // "walk.kav" would be overwritten by its own motion, which therefore goes to
        // "walk.kav.kav".
        return (other != file && BareFileName(other) == name) ||
               std::filesystem::equivalent(path, other, error);
    });
    return isTaken ? batch.folder + file.substr(file.find_last_of('/')) + ".kav" : path;
}

// Leaves a file that is there as it is, and none that wasn't.
bool CanBeWritten(const std::string& path) {
    // Asked before the opening, since append mode creates a file that is missing.
    const bool exists = FileExists(path);
    std::FILE* file = OpenFile(path.c_str(), "ab");
    if (!file) return false;
    std::fclose(file);
    if (!exists) RemoveFile(path.c_str());
    return true;
}

// Asked once for all that are there, before anything is converted.
bool MayReplaceFiles(const BatchRun& batch) {
    std::string names;
    // Cutting off the folder's length and 1 more is right because both forms of OutputPath begin
    // with the folder and a slash.
    for (const std::string& file : batch.files)
        if (const std::string path = OutputPath(batch, file); FileExists(path))
            names += (names.empty() ? "\n" : ", ") + path.substr(batch.folder.size() + 1);
    return names.empty() ||
           MessageBox(GetCOREInterface()->MainWindow(), (GetText(text::ReplaceMotionFiles) + names).c_str(),
                      GetText(text::Title).c_str(),
                      MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2 | MB_TASKMODAL) == IDYES;
}

// Until there are files, and a folder that takes the motions.
bool PrepareBatch(MocapImport& import, BatchRun& batch) {
    // A refusal brings the dialog back, be it for want of files, for the folder or by the user's
    // No. It takes a false from AskForBatch to give up.
    while (AskForBatch(import, batch)) {
        // OutputPath puts a slash of its own behind the folder.
        while (batch.folder.size() > 1 && (batch.folder.ends_with('/') || batch.folder.ends_with('\\')))
            batch.folder.pop_back();
        // An empty list has to be ruled out first, as the next test takes files[0]. One path is
        // enough to try the folder, since the motions all go there.
        if (batch.files.empty()) {
            Tell(text::ChooseCapturesFirst);
        } else if (!CanBeWritten(OutputPath(batch, batch.files[0]))) {
            Tell(text::FolderNotWritable);
        } else if (MayReplaceFiles(batch)) {
            return true;
        }
    }
    return false;
}

// One run through the list. Making it sets the counts back and opens the log, which empties an
// earlier ErrLog.txt in that folder; its end calls EndConversionProgress, however the run came
// out. The import, the master and the run are the caller's and must outlive it.
class Batch {
  public:
    Batch(MocapImport& import, KavMaster& master, BatchRun& run)
        : import(import), master(master), run(run), log(run.folder + "/ErrLog.txt") {
        run.converted = run.errors = 0;
        import.progress.running = false;
        import.progress.startPending = true;
    }
    ~Batch() { EndConversionProgress(import); }
    Batch(const Batch&) = delete;
    Batch& operator=(const Batch&) = delete;

    void ConvertAll() {
        bool goesOn = true;
        for (size_t i = 0; i < run.files.size() && goesOn; ++i) {
            import.statusText = StatusText(run.files[i]);
            // The count goes up after this, since StatusText adds 1 for the file in hand. Failed,
            // left out and stopped files count as well: if the second of three is stopped, the log
            // says 2.
            goesOn = Convert(run.files[i]);
            ++run.converted;
        }
        log << GetText(goesOn ? text::Finished : text::StoppedAfter) << " " << run.converted << " "
            << GetText(text::Files) << "  " << run.errors << " " << GetText(text::ErrorsWhenStopped) << "\n";
    }

  private:
    std::string StatusText(const std::string& file) const {
        std::string text = BareFileName(file) + " (" + std::to_string(run.converted + 1) + "/" +
                           std::to_string(run.files.size());
        if (run.errors > 0)
            text += ", " + std::to_string(run.errors) + " " + GetText(text::ErrorsWhenFinished);
        return text + ")";
    }

    // False when the user stopped the batch, or the rig can't take the motion.
    bool Convert(const std::string& file) {
        std::optional<LoadIntoBase> base(master);
        if (import.LoadCaptureFile(master, file.c_str(), {.quiet = true, .convert = false}) !=
            CaptureLoad::Loaded)
            return Fail(LoadResourceText(text::CantBeUsed, file));
        if (import.askPerFile && !AskHowToConvert(import)) {
            log << GetText(text::LeftOut) << file << "\n";
            return true;
        }
        if (import.askPerFile && !LoadTalentFiles(import))  // others may have been chosen just now
            return Fail(LoadResourceText(text::CantBeUsed, file));
        // This is the one false that ends the batch.
        if (!ConvertMotionCapture(import, master, false)) return false;
        // The LoadIntoBase has to be over before Write asks for the motion range and the base
        // layer. The early returns end it through the optional.
        base.reset();
        const std::string path = OutputPath(run, file);
        if (!Write(path)) Fail(LoadResourceText(text::CantBeUsed, path));
        return true;
    }
    // Convert hands this true on for a file that failed, so the batch goes on with the next.
    bool Fail(const std::string& text) {
        ++run.errors;
        log << text << "\n";
        return true;
    }
    bool Write(const std::string& path) {
        MotionFileInfo info;
        const Interval range = GetMotionRange(master);
        info.preview.RenderFrames(master, range.Start(), range.End());
        return WriteMotionFile(GetBaseLayer(*master.records.record), path.c_str(), nullptr, &info, nullptr);
    }

    MocapImport& import;
    KavMaster& master;
    BatchRun& run;
    std::ofstream log;
};

}  // namespace

BatchRun& GetBatchRun() {
    static BatchRun run;
    return run;
}

void BatchConvertCaptures(MocapImport& import, KavMaster& master) {
    if (!master.records.record || import.isConverting) return;
    BatchRun& run = GetBatchRun();
    import.batchMode = 1;
    // Without a question for each file, the one here holds for the whole list.
    if (PrepareBatch(import, run) && (import.askPerFile || AskHowToConvert(import))) {
        // One RigEdit spans the whole batch. The Batch is a temporary, so its progress ends before
        // this edit does.
        const RigEdit step(master, text::ConvertCapture, UNDO_MOCAP_RECORDS);
        ResetSkeletonPosture(GetTalentPose());
        Batch(import, master, run).ConvertAll();
    }
    import.batchMode = 0;
    // Reached after a cancelled dialog, too.
    NotifyAllControllersChanged(master);
    RedrawNow();
}

}  // namespace kavel
