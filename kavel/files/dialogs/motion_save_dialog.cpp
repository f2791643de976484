// The dialog that saves motion and footstep files.
#include "kavel/files/dialogs/motion_save_dialog.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/figure_dialogs.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/motion_save_panel.h"
#include "kavel/files/motions/motion_save_options.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/files/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"

namespace kavel {
namespace {

void TakeRangeFromAnimation(KavMaster& master) {
    MotionSaveOptions& options = motionSaveOptions;
    // The range is taken over once, until something sets the flag again. Later dialogs keep the
    // segment that the user chose.
    if (!options.RangeFromAnimationOnce) return;
    const Interval shown = GetCOREInterface()->GetAnimRange();
    // The animation range can reach beyond the motion, so it is cut to what the motion covers.
    const Interval segment = ClampToMotion(master, shown.Start(), shown.End());
    options.SegmentStart = segment.Start();
    options.SegmentEnd = segment.End();
    options.RangeFromAnimationOnce = 0;
}

bool Write(KavMaster& master, const char* path, FileKindCode kind, int layer) {
    const MotionSaveOptions& options = motionSaveOptions;
    const WaitCursor wait;
    // Footsteps leave here, so neither the key check, the segment options nor the clip's edited
    // mark apply to them.
    if (kind == FileKindCode::Footsteps) return master.SaveStpFile(path);
    ValidateMotionBeforeSave(master);
    // A single layer is written in full even when the segment option is on.
    const bool isSegment = options.SaveSegment && layer == kAllLayers;  // it has all layers in it
    const bool isWritten = isSegment ? SaveMotionSegment(master, path, options.SegmentStart,
                                                         options.SegmentEnd, options.SegmentOption)
                                     : SaveMotionWithHostObjects(master, path, layer);
    MoFlow& flow = *master.sources.moflow;
    // The edited mark goes only if the clip's own file was written. Saving the motion elsewhere
    // leaves the clip marked as edited.
    if (isWritten && master.modes.motionFlowMode && flow.editing && flow.IsEditedClipFile(path))
        master.records.record->clipEdited = 0;
    return isWritten;
}

}  // namespace

int KavMaster::SaveFileDlg() {
    if (!records.record) return 0;
    return records.record->figureMode ? SaveFigureDialog(*this) : SaveMotionDialog(*this);
}

int SaveMotionDialog(KavMaster& rig, int layer) {
    if (!rig.records.record) return 0;
    FileDialogs& dialogs = GetFileDialogs();
    // Layers above 0 are not offered as footstep files.
    dialogs.ShowFilter(dialogs.MotionAndStepFilter, layer <= 0);
    PrepareFileDialog(motion_save_panel::Dialog, MotionSaveHookProc, SAVE_FLAGS);
    // Has to come before the dialog opens, as the panel's procedure works on this rig from its
    // first message on.
    SetMotionSaveRig(rig, layer > 0);
    TakeRangeFromAnimation(rig);
    // Copied after the range was taken from the animation, so a cancel goes back to that range and
    // not to the one before it.
    const MotionSaveOptions former = motionSaveOptions;
    // A clip that is edited in place is proposed with its own file, wherever other motions were saved.
    const bool hasOwnFile = rig.sources.moflow->editing && !dialogs.CurrentFileFolder.empty();
    InitFileHistoryList(MotionHistory, !hasOwnFile);
    SetDialogDefaultName(false);
    if (!GetSaveFileNameA(&dialogs.FileDialogRecord)) {
        // A cancel undoes the segment and its key option. The remaining choices are kept for the
        // next dialog.
        motionSaveOptions.SegmentStart = former.SegmentStart;
        motionSaveOptions.SegmentEnd = former.SegmentEnd;
        motionSaveOptions.SegmentOption = former.SegmentOption;
        return 0;
    }

    const bool isMotion = dialogs.FileDialogRecord.nFilterIndex == 1;
    FileKindCode kind = isMotion ? FileKindCode::Motion : FileKindCode::Footsteps;
    const char* path = dialogs.CurrentFilePath;
    if (!CheckDialogFileKind(kind, rig.records.record->figureMode)) return 0;
    // The number goes up before the test for an existing file, so the question about overwriting
    // concerns the new name.
    if (motionSaveOptions.SaveWithNextNumber && !IncrementFileNameNumber()) return 0;
    if (FileExists(path) && !ConfirmOverwrite(path)) return 0;

    bool isWritten = true;
    // A rig without footsteps gets a message of its own, and no file is touched or reported as
    // failed.
    if (kind == FileKindCode::Footsteps && !GetRecordWithFootsteps(rig)) {
        ShowResourceMessage(text::NoFootstepsToSave, 1);
    } else {
        isWritten = Write(rig, path, kind, layer);
        if (!isWritten) ReportFileError(path);
    }
    SplitDialogFileName(true);
    return isWritten;
}

}  // namespace kavel
