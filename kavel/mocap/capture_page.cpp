#include "kavel/mocap/capture_page.h"

#include <algorithm>
#include <iterator>

#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/figure/page_controls.h"
#include "kavel/figure/panel_refresh.h"
#include "kavel/files/motion_open_dialogs.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/local_coordinates.h"
#include "kavel/mocap/batch_conversion.h"
#include "kavel/mocap/capture_dialogs.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/capture_file_dialogs.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int FILE_TOOLBAR = 1285, TALENT_TOOLBAR = 1286;
enum Button : int {
    ConvertButton = 2096,
    PasteButton = 2097,
    ShowFigureButton = 2098,
    ShowTrajectoriesButton = 2099,
    BatchButton = 2103,
    NamesButton = 2106,
    SavePoseButton = 2108,
    AdjustPoseButton = 2109,
    MarkersButton = 2110,
    LoadButton = 2121,
    TalentModeButton = 2126,
    SaveFigureButton = 2128,
};
constexpr PageButton FILE_BUTTONS[] = {{LoadButton, BUTTON_PUSH, 0, 327},
                                       {ConvertButton, BUTTON_PUSH, 2, 276},
                                       {PasteButton, BUTTON_PUSH, 4, 277},
                                       {ShowFigureButton, BUTTON_CHECK, 6, 278},
                                       {ShowTrajectoriesButton, BUTTON_CHECK, 8, 279},
                                       {BatchButton, BUTTON_PUSH, 10, 334}};
constexpr PageButton TALENT_BUTTONS[] = {
    {TalentModeButton, BUTTON_CHECK, 12, 329}, {SaveFigureButton, BUTTON_PUSH, 14, 332},
    {AdjustPoseButton, BUTTON_PUSH, 16, 333},  {SavePoseButton, BUTTON_PUSH, 18, 331},
    {NamesButton, BUTTON_PUSH, 20, 328},       {MarkersButton, BUTTON_PUSH, 22, 330}};

HIMAGELIST CaptureImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 24, 273, 274);
    return images;
}

void ShowChange(KavMaster& master) {
    master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    RedrawNow();
}

// An undo step if it succeeds, else nothing.
template <typename Edit>
void Run(KavMaster& master, int undoText, Edit edit) {
    theHold.Begin();
    SaveUndo(master, UNDO_MOCAP_RECORDS);
    if (edit())
        AcceptUndo(undoText);
    else
        theHold.Cancel();
}

void SwitchTalentMode(KavMaster& master, bool on) {
    SkeletonRecord& record = *master.records.record;
    MocapImport& import = GetMocapImport();
    const auto refresh = [&] {
        record.talentFigMode = on;
        RefreshRollouts(master, false, true);
        UpdateLocalCoordsFlagFromSelection(master);
        ApplyLocalCoordsFlag();
        UpdateCapturePage(master);
    };
    constexpr int TALENT_MODE = 40054;
    if (on) {
        Run(master, TALENT_MODE, [&] {
            refresh();
            return true;
        });
        return;
    }
    refresh();
    import.useTalentFigure = 1;
    CopyStructureAndPosture(GetWorkRecord(WorkRecord::TalentFigure), record, true);
    CaptureTalentPose(import, master, GetCOREInterface()->GetTime());
    ConvertMotionCapture(import, master, false);
    ShowChange(master);
}

void AdjustTalentPose(KavMaster& master) {
    constexpr int ADJUST = 326;
    MocapImport& import = GetMocapImport();
    const int now = GetCOREInterface()->GetTime();
    Run(master, ADJUST, [&] {
        return CaptureTalentPose(import, master, now) && ConvertMotionCapture(import, master, false);
    });
    RefreshRollouts(master, false, true);
    EvaluatePosture(*master.records.record, now, 1);
    master.evaluation.evalValid = 0;
    ShowChange(master);
}

void SaveTalentFigure(const KavMaster& master) {
    SkeletonRecord& figure = GetWorkRecord(WorkRecord::TalentFigure);
    CopyStructureAndPosture(figure, *master.records.record, true);
    RestoreFigurePose(figure);
    SaveTalentFigureFileWithDialog(GetMocapImport());
}

void Command(KavMaster& master, int button) {
    constexpr int CONVERT = 325, PASTE = 40089;
    const PluginCall keepsRig;  // the user can delete it during a conversion
    MocapImport& import = GetMocapImport();
    switch (button) {
        case LoadButton:
            OpenCaptureFileDialog(master, true);
            return UpdateCapturePage(master);
        case ConvertButton:
            return Run(master, CONVERT, [&] { return ReconvertCapture(import, master, false); });
        case PasteButton:
            return Run(master, PASTE, [&] { return master.PasteFromBuffer(); });
        case ShowFigureButton:
            master.display.displayBuffer = IsToolbarChecked(PageMotionCapture, FILE_TOOLBAR, button);
            return ShowChange(master);
        case ShowTrajectoriesButton:
            master.display.displayBufferTrajectories =
                IsToolbarChecked(PageMotionCapture, FILE_TOOLBAR, button);
            if (master.display.displayBufferTrajectories) BuildCaptureJointCache();
            return ShowChange(master);
        case BatchButton:
            BatchConvertCaptures(import, master);
            return UpdateCapturePage(master);
        case NamesButton:
            return ShowNameFilesDialog(import);
        case MarkersButton:
            return ShowMarkerDisplayDialog(import);
        case SavePoseButton:
            SaveTalentPoseFileWithDialog(import);
            return;
        case SaveFigureButton:
            return SaveTalentFigure(master);
        case AdjustPoseButton:
            return AdjustTalentPose(master);
        case TalentModeButton:
            return SwitchTalentMode(master, IsToolbarChecked(PageMotionCapture, TALENT_TOOLBAR, button));
    }
}

void EnableButton(int button, bool on) {
    const bool isOfFiles = std::ranges::find(FILE_BUTTONS, button, &PageButton::id) != std::end(FILE_BUTTONS);
    EnableToolbarButton(PageMotionCapture, isOfFiles ? FILE_TOOLBAR : TALENT_TOOLBAR, button, on);
}

}  // namespace

void UpdateCapturePage(KavMaster& master) {
    if (!master.life.panelOpen || !GetMotionPanel().pages[PageMotionCapture].window || !master.records.record)
        return;
    const SkeletonRecord& record = *master.records.record;
    const MocapImport& import = GetMocapImport();
    const bool isFree = !record.figureMode && !master.modes.motionFlowMode && !record.layerBelow;
    const bool hasCapture = isFree && import.hasCaptureData;
    if (!hasCapture) {
        master.display.displayBufferTrajectories = 0;
        for (int button : {ShowFigureButton, ShowTrajectoriesButton})
            ShowToolbarCheck(PageMotionCapture, FILE_TOOLBAR, button, false);
    }
    for (int button : {PasteButton, ShowFigureButton, ShowTrajectoriesButton})
        EnableButton(button, hasCapture);
    const bool shapes = hasCapture && record.freeForm && !import.reduceKeys && !import.sourceIsMotionFile &&
                        GetCOREInterface()->GetTime() <= 0;
    const bool isTalent = record.talentFigMode;
    ShowToolbarCheck(PageMotionCapture, TALENT_TOOLBAR, TalentModeButton, isTalent);
    EnableButton(ConvertButton, hasCapture && !isTalent);
    for (int button : {TalentModeButton, SaveFigureButton})
        EnableButton(button, hasCapture && (shapes || isTalent));
    for (int button : {AdjustPoseButton, SavePoseButton}) EnableButton(button, shapes && !isTalent);
    for (int button : {BatchButton, LoadButton}) EnableButton(button, isFree && !isTalent);
    EnableButton(MarkersButton, !record.figureMode && !master.modes.motionFlowMode && import.hasMarkerData);
}

LRESULT MocapRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageMotionCapture, page, lParam);
        FillPageToolbar(GetDlgItem(page, FILE_TOOLBAR), CaptureImages(), FILE_BUTTONS);
        FillPageToolbar(GetDlgItem(page, TALENT_TOOLBAR), CaptureImages(), TALENT_BUTTONS);
        ShowToolbarCheck(page, FILE_TOOLBAR, ShowFigureButton, master.display.displayBuffer);
        ShowToolbarCheck(page, FILE_TOOLBAR, ShowTrajectoriesButton,
                         master.display.displayBufferTrajectories);
        HighlightToolbarButton(page, TALENT_TOOLBAR, TalentModeButton,
                               GetColorManager()->Colour(COLOUR_HIGHLIGHT_3));
        ShowToolbarCheck(page, TALENT_TOOLBAR, TalentModeButton,
                         master.records.record && master.records.record->talentFigMode);
        UpdateCapturePage(master);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageMotionCapture, page, message, wParam, lParam);
    if (!master) return 0;
    if (message == WM_COMMAND && master->records.record) Command(*master, LOWORD(wParam));
    return 0;
}

void UpdateMocapRolloutButtons(KavMaster& rig) {
    UpdateCapturePage(rig);
}

}  // namespace kavel
