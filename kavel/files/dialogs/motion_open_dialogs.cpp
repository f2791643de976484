// The dialogs that open motion, footstep and capture files, and what they load.
#include <optional>
#include <string>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/figure_dialogs.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/motion_open_dialogs.h"
#include "kavel/files/dialogs/motion_open_panel.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/resources.h"
#include "kavel/files/rig_load.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"

namespace kavel {
namespace {

// Shows the dialog until a file of the right kind that there is was chosen, or it is cancelled.
bool ChooseFile(const MotionOpenPanel& panel, std::initializer_list<FileKindCode> kinds) {
    FileDialogs& dialogs = GetFileDialogs();
    while (OpenWithMotionPanel(panel)) {
        // The filter index counts from 1, so filter 1 takes the first kind in the list and filter
        // 3 the third. An index of 0 wraps round to a huge number, fails the comparison and gives
        // Unknown, as does a filter beyond the end of the list.
        const size_t index = size_t(dialogs.FileDialogRecord.nFilterIndex - 1);
        FileKindCode kind = index < kinds.size() ? kinds.begin()[index] : FileKindCode::Unknown;
        // A refused kind, or a path with no file behind it, brings the dialog back. The function
        // gives false only when the user cancels.
        if (!CheckDialogFileKind(kind, panel.rig->records.record->figureMode)) continue;
        if (FileExists(dialogs.CurrentFilePath)) return true;
        ReportFileError(dialogs.CurrentFilePath);
    }
    return false;
}

bool IsClipEdited(const KavMaster& master) {
    return master.modes.motionFlowMode && master.sources.moflow->editing;
}

bool LoadCaptureFile(KavMaster& rig, const char* path, bool waitCursor, const CaptureLoadOptions& options) {
    // Cleared ahead of the checks, so that even a call that is refused leaves no mark from an
    // earlier file.
    fileReading.FileIsNewer = fileReading.FileIsOlder = 0;
    if (!rig.records.record || !path) return 0;
    const PluginCall keepsRig;  // the user can delete it meanwhile
    RigLoad load(rig, waitCursor, true, UNDO_MOCAP_RECORDS);
    // Held in an optional so that it can end before the refresh. When nothing was loaded, it ends
    // with the function instead.
    std::optional<LoadIntoBase> base(rig);
    const CaptureLoad result = GetMocapImport().LoadCaptureFile(rig, path, options);
    const bool isLoaded = result == CaptureLoad::Loaded;
    if (isLoaded) {
        if (FileKindFromExtension(path) == FileKindCode::Motion) {
            constexpr int CAPTURE = 2;
            CheckFootstepsAndKeys(rig, CAPTURE, 1);
        }
        base.reset();
        AfterLoadRefresh(rig, *rig.records.record, !waitCursor);
        // Reached only for a loaded file, so a cancelled or failed load ends without this mark.
        load.Succeed();
    }
    // A cancelled load gives no report at all. A failed one does, but for quiet callers it goes to
    // ReportNothing in place of AskUser.
    if (result != CaptureLoad::Cancelled) ReportLoad(options.quiet ? ReportNothing : AskUser, path, isLoaded);
    return isLoaded;
}

}  // namespace

std::string ChooseMotionFile(const MotionOpenPanel& panel, bool footstepsToo, int historyKind,
                             const std::string& present) {
    // A copy, because panel.choices refers to the caller's options and the dialog writes into them
    // while it runs.
    const MotionLoadOptions former = panel.choices;
    FileDialogs& dialogs = GetFileDialogs();
    std::optional<CurrentFile> current;
    if (!present.empty()) current = SetCurrentFilePath(present);
    dialogs.ShowFilter(footstepsToo ? dialogs.MotionAndStepFilter : dialogs.MotionFilter, footstepsToo);
    PrepareFileDialog(motion_open_panel::Dialog, MotionOpenHookProc, OPEN_FLAGS);
    InitFileHistoryList(historyKind, present.empty());
    SetDialogDefaultName(true);
    std::string path;
    if (ChooseFile(panel, {FileKindCode::Motion, FileKindCode::Footsteps})) {
        // Copied out before the former current path is put back below.
        path = dialogs.CurrentFilePath;
    } else {
        // Just these two options go back after a cancel; the others stay as the panel left them.
        panel.choices.MatchFileStructure = former.MatchFileStructure;
        panel.choices.ZeroFootHeight = former.ZeroFootHeight;
    }
    if (current) RestoreCurrentFilePath(*current);
    return path;
}

// What the dialog offers is loaded as the user says there.
static void OpenMotion(KavMaster& rig, const MotionOpenPanel& panel, int layer) {
    // Footstep files are offered only when all layers are to be loaded. An empty path means that
    // the user cancelled, and nothing has been changed in the rig by then.
    const std::string path = ChooseMotionFile(panel, layer == kAllLayers, MotionHistory);
    if (path.empty()) return;
    // The panel holds a reference to the options, so they are taken here as they stand after the
    // dialog, with the user's changes.
    const MotionLoad load{
        .options = panel.choices, .hasHostObjects = panel.offersHostObjects, .layer = layer};
    const bool isLoaded = LoadMotionFile(rig, path.c_str(), load);
    SplitDialogFileName(true);
    if (!isLoaded) return;
    PlaceRecord(*rig.records.record, Matrix3());
    TellRigChanged(rig, RigChange::Motion);
    RedrawNow();
    if (panel.choices.MatchFileStructure) SaveTwistPosesToGlobals(rig);
}

void KavMaster::LoadFileDlg() {
    if (!records.record) return;
    if (records.record->figureMode) {
        LoadFigureDialog(*this, true);
        return;
    }
    // While a clip of the motion flow is edited, the panel offers neither the file's structure nor
    // its host objects.
    const bool isWhole = !IsClipEdited(*this);
    OpenMotion(
        *this,
        {.choices = motionLoadOptions, .rig = this, .offersStructure = isWhole, .offersHostObjects = isWhole},
        kAllLayers);
}

void LoadLayerFileDlg(KavMaster& rig, int layer) {
    if (!rig.records.record || rig.records.record->figureMode || rig.modes.motionFlowMode) return;
    if (layer == 0) {
        return OpenMotion(
            rig,
            {.choices = motionLoadOptions, .rig = &rig, .offersStructure = true, .offersHostObjects = true},
            layer);
    }
    // Other layers work on a copy with both options off, so nothing the user picks here reaches
    // the shared motionLoadOptions that layer 0 and whole motions use.
    MotionLoadOptions choices = motionLoadOptions;
    choices.MatchFileStructure = choices.ZeroFootHeight = 0;
    OpenMotion(rig, {.choices = choices, .rig = &rig, .offersZeroHeight = false}, layer);
}

// Captures

int KavMaster::LoadMocapFile(const char* fileName, bool redraw, bool showMessages, int option) {
    if (!fileName || !FileExists(fileName)) return 0;
    return LoadCaptureFile(*this, fileName, redraw, {.quiet = !showMessages, .askRange = option != 0});
}

int OpenCaptureFileDialog(KavMaster& rig) {
    if (!rig.records.record) return 0;
    // Lasts between calls, so that the dialog opens with the filter of the last file chosen. It is
    // stored after ChooseFile succeeds, and a cancel therefore leaves it as it was.
    static int lastIndex = 1;
    FileDialogs& dialogs = GetFileDialogs();
    dialogs.ShowFilter(dialogs.MotionAndCaptureFilter, false);
    dialogs.FileDialogRecord.nFilterIndex = lastIndex;
    PrepareFileDialog(motion_open_panel::Dialog, MotionOpenHookProc, OPEN_FLAGS);
    InitFileHistoryList(CaptureHistory);
    SetDialogDefaultName(true);
    const MotionOpenPanel panel{.choices = motionLoadOptions, .rig = &rig, .offersStructure = true};
    // The kinds must stand in the order of the filter's entries, because ChooseFile pairs them by
    // position: filter 2 is taken as Bvh, filter 3 as Markers.
    if (!ChooseFile(panel, {FileKindCode::Motion, FileKindCode::Bvh, FileKindCode::Markers})) return 0;
    lastIndex = dialogs.FileDialogRecord.nFilterIndex;
    const bool isLoaded =
        LoadCaptureFile(rig, dialogs.CurrentFilePath, true,
                        {.askRange = true, .matchStructure = motionLoadOptions.MatchFileStructure != 0});
    SplitDialogFileName(true);
    if (isLoaded) RedrawNow();
    return isLoaded;
}

}  // namespace kavel
