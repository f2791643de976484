/*
 * Runs the page from which captures are loaded, converted and shown. MocapRolloutDlgProc() fills
 * two toolbars when the page opens and hands later clicks to Command(), which calls the dialogs,
 * the conversion or the display. UpdateCapturePage() works out afresh which buttons are enabled
 * and checked, from the rig's record, its modes and the one MocapImport, so it has to run after
 * anything that changes these.
 */
#include "kavel/mocap/capture_page.h"

#include <algorithm>
#include <iterator>

#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/motion_open_dialogs.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/mocap/batch_conversion.h"
#include "kavel/mocap/capture_dialogs.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/capture_file_dialogs.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/mocap/talent_pose.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Being listed here also tells EnableButton() which toolbar a button is in: an id not found in
// this table is looked for in the talent toolbar.
constexpr PageButton FILE_BUTTONS[] = {
    {capture_page::LoadCapture, BUTTON_PUSH, 0, text::LoadCapture},
    {capture_page::ConvertAgain, BUTTON_PUSH, 2, text::ConvertAgain},
    {capture_page::PastePosture, BUTTON_PUSH, 4, text::PasteCapturePosture},
    {capture_page::ShowFigure, BUTTON_CHECK, 6, text::ShowCaptureFigure},
    {capture_page::ShowTrajectories, BUTTON_CHECK, 8, text::ShowCapturePaths},
    {capture_page::ConvertSeveral, BUTTON_PUSH, 10, text::ConvertSeveralCaptures}};
constexpr PageButton TALENT_BUTTONS[] = {
    {capture_page::TalentMode, BUTTON_CHECK, 12, text::TalentFigureMode},
    {capture_page::SaveFigure, BUTTON_PUSH, 14, text::SaveTalentFigure},
    {capture_page::AdjustPose, BUTTON_PUSH, 16, text::AdjustTalentPoseButton},
    {capture_page::SavePose, BUTTON_PUSH, 18, text::SaveTalentPose},
    {capture_page::Names, BUTTON_PUSH, 20, text::NamesOfMarkersAndJoints},
    {capture_page::Markers, BUTTON_PUSH, 22, text::ShowMarkers}};

HIMAGELIST CaptureImages() {
    // Loaded at the first call and kept, so both toolbars and later openings of the page share one
    // list.
    static const HIMAGELIST images = LoadButtonImages(16, 15, 24, strip::Capture, strip::CaptureMask);
    return images;
}

// The rig itself is as before, maybe in a pose without keys.
void ShowOtherDisplay(KavMaster& master) {
    TellCentreOfMassChanged(master);
    RedrawNow();
}

// The edit always answers true, so it is kept. The conversions in Command() pass on their own
// result instead, so that a cancelled one is taken back.
void SwitchTalentMode(KavMaster& master, bool on) {
    EditOrTakeBack(master, text::TalentFigureModeUndo, UNDO_MOCAP_RECORDS, [&] {
        SwitchTalentFigureMode(master, on);
        return true;
    });
}

void Command(KavMaster& master, int button) {
    const PluginCall keepsRig;  // the user can delete it during a conversion
    MocapImport& import = GetMocapImport();
    switch (button) {
        case capture_page::LoadCapture: OpenCaptureFileDialog(master); return UpdateCapturePage(master);
        case capture_page::ConvertAgain:
            EditOrTakeBack(master, text::ConvertCapture, UNDO_MOCAP_RECORDS,
                           [&] { return ReconvertCapture(import, master); });
            return;
        case capture_page::PastePosture:
            EditOrTakeBack(master, text::PasteCapture, UNDO_MOCAP_RECORDS,
                           [&] { return master.PasteFromBuffer(); });
            return;
        case capture_page::ShowFigure:
            // The button has already changed its check when the command arrives, so its state is
            // the new value and is not inverted here.
            master.display.displayBuffer =
                IsToolbarChecked(PageMotionCapture, capture_page::FileToolbar, button);
            return ShowOtherDisplay(master);
        case capture_page::ShowTrajectories:
            master.display.displayBufferTrajectories =
                IsToolbarChecked(PageMotionCapture, capture_page::FileToolbar, button);
            // The joints are worked out only when the paths are switched on, and before the redraw
            // that shows them.
            if (master.display.displayBufferTrajectories) BuildCaptureJointCache();
            return ShowOtherDisplay(master);
        case capture_page::ConvertSeveral:
            BatchConvertCaptures(import, master);
            return UpdateCapturePage(master);
        case capture_page::Names: return ShowNameFilesDialog(import);
        case capture_page::Markers: return ShowMarkerDisplayDialog(import);
        case capture_page::SavePose: SaveTalentPoseFileWithDialog(import); return;
        case capture_page::SaveFigure: SaveTalentFigureFileWithDialog(import, master); return;
        case capture_page::AdjustPose: master.AdjustTalentPose(); return RedrawNow();
        case capture_page::TalentMode:
            return SwitchTalentMode(master,
                                    IsToolbarChecked(PageMotionCapture, capture_page::TalentToolbar, button));
    }
}

void EnableButton(int button, bool on) {
    const bool isOfFiles = std::ranges::find(FILE_BUTTONS, button, &PageButton::id) != std::end(FILE_BUTTONS);
    EnableToolbarButton(PageMotionCapture,
                        isOfFiles ? capture_page::FileToolbar : capture_page::TalentToolbar, button, on);
}

}  // namespace

// Can be called at any time: it does nothing unless this rig is in the panel, the page is open and
// there is a record.
void UpdateCapturePage(KavMaster& master) {
    if (!IsInPanel(master) || !GetMotionPanel().pages[PageMotionCapture].window || !master.records.record)
        return;
    const SkeletonRecord& record = *master.records.record;
    const MocapImport& import = GetMocapImport();
    // Captures need a rig outside figure mode and motion flow, and its lowest layer: a record with
    // a layer below it does not count.
    const bool isFree = !record.figureMode && !master.modes.motionFlowMode && !record.layerBelow;
    const bool hasCapture = isFree && import.hasCaptureData;
    // Clears the setting itself, and must come before its check is shown below. The figure's
    // setting is kept and only shown as off, so it returns with the next usable capture, while the
    // paths have to be switched on again.
    if (!hasCapture) master.display.displayBufferTrajectories = 0;
    ShowToolbarCheck(PageMotionCapture, capture_page::FileToolbar, capture_page::ShowFigure,
                     hasCapture && master.display.displayBuffer);
    ShowToolbarCheck(PageMotionCapture, capture_page::FileToolbar, capture_page::ShowTrajectories,
                     master.display.displayBufferTrajectories != 0);
    for (int button : {capture_page::PastePosture, capture_page::ShowFigure, capture_page::ShowTrajectories})
        EnableButton(button, hasCapture);
    // Talent work needs a freeform record, a capture converted without key reduction, a source
    // that is no motion file, and the time slider at 0 or before.
    const bool shapes = hasCapture && record.freeForm && !import.reduceKeys && !import.sourceIsMotionFile &&
                        GetCOREInterface()->GetTime() <= 0;
    const bool isTalent = record.talentFigMode;
    ShowToolbarCheck(PageMotionCapture, capture_page::TalentToolbar, capture_page::TalentMode, isTalent);
    EnableButton(capture_page::ConvertAgain, hasCapture && !isTalent);
    // While the mode is on, these stay enabled even when shapes no longer holds. If the user moves
    // from time 0 to a later one, the mode can still be left and the figure saved.
    for (int button : {capture_page::TalentMode, capture_page::SaveFigure})
        EnableButton(button, hasCapture && (shapes || isTalent));
    // The pose is adjusted and saved with the mode off, so these two and ConvertAgain are disabled
    // while it is on.
    for (int button : {capture_page::AdjustPose, capture_page::SavePose})
        EnableButton(button, shapes && !isTalent);
    // These need no capture, as they are what brings one in, but they wait until talent mode is
    // left.
    for (int button : {capture_page::ConvertSeveral, capture_page::LoadCapture})
        EnableButton(button, isFree && !isTalent);
    // Does not ask for isFree or hasCapture: markers can be shown on a higher layer too, as long
    // as the capture came from a marker file.
    EnableButton(capture_page::Markers,
                 !record.figureMode && !master.modes.motionFlowMode && import.hasMarkerData);
}

// Opening the page is handled apart, because only then is the rig taken from OpenMotionPage();
// later messages get theirs from GetMasterForMessage().
LRESULT MocapRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageMotionCapture, page);
        FillPageToolbar(GetDlgItem(page, capture_page::FileToolbar), CaptureImages(), FILE_BUTTONS);
        FillPageToolbar(GetDlgItem(page, capture_page::TalentToolbar), CaptureImages(), TALENT_BUTTONS);
        ShowToolbarCheck(page, capture_page::FileToolbar, capture_page::ShowFigure,
                         master.display.displayBuffer);
        ShowToolbarCheck(page, capture_page::FileToolbar, capture_page::ShowTrajectories,
                         master.display.displayBufferTrajectories);
        HighlightToolbarButton(page, capture_page::TalentToolbar, capture_page::TalentMode,
                               GetColorManager()->Colour(COLOUR_HIGHLIGHT_3));
        ShowToolbarCheck(page, capture_page::TalentToolbar, capture_page::TalentMode,
                         master.records.record && master.records.record->talentFigMode);
        // Comes last, since it needs filled toolbars. It also corrects the checks set above from
        // the bare settings, such as that of the figure when there is no capture.
        UpdateCapturePage(master);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageMotionCapture, page, message, wParam, lParam);
    // No rig for this message means that there is nothing to do for it here.
    if (!master) return 0;
    // The low word of wParam is the id of the button. Clicks are dropped while the rig has no
    // record, which the commands count on.
    if (message == WM_COMMAND && master->records.record) Command(*master, LOWORD(wParam));
    return 0;
}

void UpdateMocapRolloutButtons(KavMaster& rig) {
    UpdateCapturePage(rig);
}

}  // namespace kavel
