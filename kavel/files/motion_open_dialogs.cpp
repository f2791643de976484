// The dialogs that open motion, footstep and capture files, and what they load.
#include <utility>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/copypaste/layer_file.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/files/figure_dialogs.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/motion_load_options.h"
#include "kavel/files/motion_loading.h"
#include "kavel/files/motion_open_dialogs.h"
#include "kavel/files/motion_open_panel.h"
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
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_steps.h"

namespace kavel {
namespace {

// Shows the dialog until a file of the right kind that there is was chosen, or it is cancelled.
bool ChooseFile(KavMaster& master, std::initializer_list<FileKindCode> kinds) {
    FileDialogs& dialogs = GetFileDialogs();
    // The panel writes the choices into this rig's table when the dialog closes, so it must be set
    // before the dialog opens.
    SetMotionOpenRig(&master);
    while (GetOpenFileNameA(&dialogs.FileDialogRecord)) {
        // Windows counts filters from 1, so the kinds must be listed in the order of the filter's
        // entries. An index of 0 wraps to a huge number and gives Unknown, as does one past the
        // list.
        const size_t index = size_t(dialogs.FileDialogRecord.nFilterIndex - 1);
        FileKindCode kind = index < kinds.size() ? kinds.begin()[index] : FileKindCode::Unknown;
        // A refused kind, or a file that isn't there, opens the dialog again. Only cancelling ends
        // the loop without a file.
        if (!CheckDialogFileKind(kind, master.records.record->figureMode)) continue;
        if (FileExists(dialogs.CurrentFilePath)) return true;
        ReportFileError(dialogs.CurrentFilePath);
    }
    return false;
}

bool IsClipEdited(const KavMaster& master) {
    return master.modes.motionFlowMode && master.sources.moflow->editing;
}

int LoadCaptureFile(KavMaster& rig, const char* path, bool waitCursor, int promptMode, bool undo,
                    int option) {
    // The flags are global and outlast a load. ReportLoad judges by them below, so those of an
    // earlier file must go first.
    fileReading.FileIsNewer = fileReading.FileIsOlder = 0;
    if (!rig.records.record || !path) return 0;
    const PluginCall keepsRig;  // the user can delete it meanwhile
    RigLoad load(rig, waitCursor, undo, UNDO_MOCAP_RECORDS);
    const int formerLayer = rig.records.record->layerNumber;
    // Captures are read into the base layer. After a failure the rig returns to the layer it
    // showed before; after a success it stays on the base.
    rig.records.record = GetLayerRecord(*rig.records.record, 0);
    const CaptureLoad result = GetMocapImport().LoadCaptureFile(rig, path, promptMode != AskUser, option);
    const bool isLoaded = result == CaptureLoad::Loaded;
    if (isLoaded) {
        // A motion file can come this way too. Its footsteps and keys are checked first, then the
        // keys of limbs that are held in an object's space are updated.
        if (FileKindFromExtension(path) == FileKindCode::Motion) {
            constexpr int CAPTURE = 2;
            CheckFootstepsAndKeys(rig, CAPTURE, 1);
            for (int limb : kLimbs)
                if (LimbHasObjectSpaceKeys(*rig.records.record, limb))
                    UpdateIKObjectKeys(rig, limb, GetCOREInterface()->GetTime());
        }
        AfterLoadRefresh(rig, !waitCursor);
        load.Succeed();
    } else {
        rig.records.record = GetLayerRecord(*rig.records.record, formerLayer);
    }
    // Cancelling is no failure and isn't reported. A loaded file still goes through, since it may
    // be an older one.
    if (result != CaptureLoad::Cancelled) ReportLoad(promptMode, path, isLoaded);
    return isLoaded;
}

}  // namespace

int OpenMotionFile(KavMaster& rig, bool waitCursor, bool load, bool undo, bool footstepsToo,
                   bool resetPlacement, int historyKind, bool useHistory) {
    if (!rig.records.record) return 0;
    // The panel writes straight into the global options while the dialog is open, so a copy is
    // needed to undo a cancelled one.
    const MotionLoadOptions former = motionLoadOptions;
    FileDialogs& dialogs = GetFileDialogs();
    if (footstepsToo)
        dialogs.ShowFilter(dialogs.MotionAndStepFilter, true);
    else
        dialogs.ShowFilter(dialogs.MotionFilter, false);
    PrepareFileDialog(motion_open_panel::Dialog, MotionOpenHookProc, OPEN_FLAGS);
    InitFileHistoryList(historyKind, useHistory);
    SetDialogDefaultName(true);
    if (!ChooseFile(rig, {FileKindCode::Motion, FileKindCode::Footsteps})) {
        // Only these two go back. The other choices made in the panel stay, even though no file
        // was loaded.
        motionLoadOptions.MatchFileStructure = former.MatchFileStructure;
        motionLoadOptions.ZeroFootHeight = former.ZeroFootHeight;
        return 0;
    }
    // Here 1 means only that a file was chosen. The caller finds its path in CurrentFilePath.
    if (!load) return 1;
    const bool isLoaded = LoadMotionFile(rig, dialogs.CurrentFilePath, waitCursor, AskUser, undo);
    SplitDialogFileName(true);
    if (!isLoaded) return 0;
    // The placement is reset before the change is told, so that whoever is told finds the rig
    // where it will stay.
    if (resetPlacement) rig.records.record->rootMatrix = Matrix();
    TellRigChanged(rig, RigChange::Motion);
    if (waitCursor) RedrawNow();
    return 1;
}

void KavMaster::LoadFileDlg() {
    if (!records.record) return;
    const AtFileDialog user;
    // In figure mode the same command opens figure files, and none of the options below are
    // touched.
    if (records.record->figureMode) {
        LoadFigureDialog(*this, true, 1);
        return;
    }
    MotionLoadOptions& options = motionLoadOptions;
    // While a clip of the motion flow is edited, the file can neither change the rig's figure nor
    // bring host objects. Both are set at each call, as other dialogs leave their own values here.
    options.StructureOptionAvailable = !IsClipEdited(*this);
    options.NoHostObjectLoad = IsClipEdited(*this);
    options.ZeroHeightOptionAvailable = 1;
    const bool isLoaded = OpenMotionFile(*this, true, true, true, true, true, MotionHistory, true);
    // MatchFileStructure is read after the dialog, because the panel may have changed it.
    if (isLoaded && options.MatchFileStructure) SaveTwistPosesToGlobals(*this);
}

void LoadLayerFileDlg(KavMaster& rig, int layer) {
    if (!rig.records.record || rig.records.record->figureMode || rig.modes.motionFlowMode) return;
    MotionLoadOptions& options = motionLoadOptions;
    const bool isBase = layer == 0;
    options.NoHostObjectLoad = !isBase;
    options.StructureOptionAvailable = options.ZeroHeightOptionAvailable = isBase;
    // Layers above the base never bring the feet to the ground. For layer 2 with the setting at 1,
    // zeroHeight becomes 1 and the option 0 until the dialog is done. For the base the option is
    // written back unchanged, and what the user picks in the panel stands.
    const int zeroHeight = std::exchange(options.ZeroFootHeight, isBase ? options.ZeroFootHeight : 0);
    layerFile = {1, layer};
    const bool isLoaded = OpenMotionFile(rig, true, true, true, false, true, MotionHistory, true);
    // Layer mode must not outlast this call, whether a file was loaded or not, or the next plain
    // load would find it set.
    layerFile.LayerFileMode = 0;
    if (!isBase) options.ZeroFootHeight = zeroHeight;  // a setting of the user's
    if (isLoaded && isBase && options.MatchFileStructure) SaveTwistPosesToGlobals(rig);
}

// Captures

int KavMaster::LoadMocapFile(const char* fileName, bool redraw, bool showMessages, int option) {
    // A missing file returns 0 without a message, also when messages are wanted.
    if (!fileName || !FileExists(fileName)) return 0;
    return LoadCaptureFile(*this, fileName, redraw, showMessages ? AskUser : ReportNothing, true, option);
}

int OpenCaptureFileDialog(KavMaster& rig, bool waitCursor) {
    if (!rig.records.record) return 0;
    // The filter that the user last took a file with is offered again. A cancelled dialog doesn't
    // change it.
    static int lastIndex = 1;
    FileDialogs& dialogs = GetFileDialogs();
    dialogs.ShowFilter(dialogs.MotionAndCaptureFilter, false);
    dialogs.FileDialogRecord.nFilterIndex = lastIndex;
    PrepareFileDialog(motion_open_panel::Dialog, MotionOpenHookProc, OPEN_FLAGS);
    InitFileHistoryList(CaptureHistory);
    SetDialogDefaultName(true);
    // Captures bring no host objects. The former value is put back before the result is looked at,
    // so that both ways out restore it.
    const int formerChoice = std::exchange(motionLoadOptions.NoHostObjectLoad, 1);
    // In the order of MotionAndCaptureFilter: index 2, for example, gives Bvh.
    const bool isChosen = ChooseFile(rig, {FileKindCode::Motion, FileKindCode::Bvh, FileKindCode::Markers});
    motionLoadOptions.NoHostObjectLoad = formerChoice;
    if (!isChosen) return 0;
    lastIndex = dialogs.FileDialogRecord.nFilterIndex;
    const bool isLoaded = LoadCaptureFile(rig, dialogs.CurrentFilePath, waitCursor, AskUser, true, 1);
    SplitDialogFileName(true);
    if (isLoaded && waitCursor) RedrawNow();
    return isLoaded;
}

}  // namespace kavel
