/*
 * Lists the marks of all tracks and runs the chosen fixer at them. FillMarkList builds the rows
 * from the tracks, and CollectSelectedMarks carries the user's selection back to the tracks and
 * their analyses. RunFix then takes its marks from the tracks, not from the list, so a selection
 * counts only once it has been collected. Row n of the list box stands for listed[n], which is why
 * FillMarkList rebuilds both together.
 */
#include "kavel/workbench/window/fix_panel.h"

#include <algorithm>
#include <string>

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/key_removal.h"
#include "kavel/workbench/knee_filters.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/track_repairs.h"
#include "kavel/workbench/window/analyse_panel.h"
#include "kavel/workbench/window/panel_fields.h"
#include "kavel/workbench/window/panel_layout.h"
#include "kavel/workbench/window/sub_panels.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace fix_page;

// The row in the drop list is stored as fixOptions.mode, so this order is fixed: five smoothings
// at 0 to 4, then FIX_REMOVE_KEYS, FIX_KNEE_EXTENSION and FIX_KNEE_WOBBLE at 5 to 7.
constexpr int kModes[] = {text::SmoothAngles,    text::BlurAngles,    text::SmoothAroundSpikes,
                          text::SmoothPositions, text::BlurPositions, text::RemoveKeys,
                          text::KneeExtension,   text::KneeWobble};

// Holds an index rather than a pointer, so a mark can outlast a change of the tracks, but it may
// then name another track or none until FillMarkList runs again.
struct Mark {
    int track;  // in WorkbenchRigs::tracks
    int time;
};
std::vector<Mark> listed;  // the rows of the list

// Reads the options at the moment of the call, so each run gets a new fixer with the page's
// current settings.
std::unique_ptr<BaseFixer> MakeFixer() {
    // Indexed by mode, in the same order as the first five entries of kModes.
    constexpr Smoothing kSmoothing[] = {Smoothing::AngleSmoothing, Smoothing::AngleBlurring,
                                        Smoothing::AdvancedAngleSmoothing, Smoothing::PositionSmoothing,
                                        Smoothing::PositionBlurring};
    const FixOptions& options = fixOptions;
    if (options.mode == FIX_KNEE_EXTENSION)
        return std::make_unique<KneeExtensionFilter>(options.kneeExtension);
    if (options.mode == FIX_KNEE_WOBBLE) return std::make_unique<KneeWobbleFilter>(options.kneeWobble);
    if (options.mode == FIX_REMOVE_KEYS) {
        auto fixer = std::make_unique<RemoveKeysFixer>();
        fixer->deleteKeys = options.deleteKeys;
        fixer->intervalWidth = options.intervalWidth;
        return fixer;
    }
    // The three other modes have returned by now, so mode must be 0 to 4 here, which fits both
    // arrays.
    const SmoothingAmount& amount = options.smoothing[options.mode];
    return MakeSmoothingFilter(kSmoothing[options.mode], amount.width, amount.damping);
}

void GoToMark(const Mark& mark) {
    ShowWorkbenchTrack(mark.track);
    GetCOREInterface()->SetTime(mark.time);
}

void OnCommand(HWND page, int control, int notification) {
    switch (control) {
        case ByTrack:
        case ByFrame:
            fixOptions.markOrder = control == ByTrack ? MARKS_BY_TRACK : MARKS_BY_FRAME;
            FillMarkList();
            break;
        case MarkList: {
            if (notification == LBN_SELCHANGE) {
                CollectSelectedMarks();
                RedrawShownTracks();
            }
            // In a list with multiple selection this is the row that has the focus, whether or not
            // it is selected. The range check below also rejects the -1 of an empty list.
            const LRESULT row = SendMessage(GetDlgItem(page, MarkList), LB_GETCURSEL, 0, 0);
            if (notification == LBN_DBLCLK && row >= 0 && row < LRESULT(listed.size())) GoToMark(listed[row]);
            SwitchAccelerators(notification, LBN_SETFOCUS, LBN_KILLFOCUS);
            break;
        }
        case ModeList:
            if (notification == CBN_SELCHANGE) {
                // Stored first, because ShowFixSubPanel picks the panel by fixOptions.mode.
                fixOptions.mode = int(SendMessage(GetDlgItem(page, ModeList), CB_GETCURSEL, 0, 0));
                ShowFixSubPanel();
            }
            if (notification == CBN_DROPDOWN) FillDropList(page, ModeList, kModes, fixOptions.mode);
            if (notification == CBN_CLOSEUP) LayoutWorkbenchPanels();
            SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
            break;
        case FixSelected: RunFix(true); break;
        case FixAll: RunFix(false); break;
        default: break;
    }
}

}  // namespace

// Clears and refills everything, so marks listed in one order never mix with marks placed by the
// other.
void FillMarkList() {
    const std::vector<WorkbenchTrack>& tracks = GetWorkbenchRigs().tracks;
    listed.clear();
    // By track, marks are simply appended and the loops below give the order. By frame, the binary
    // search relies on the list being sorted by time, which each insertion preserves. If tracks 0,
    // 1 and 2 all have a mark at the same time, the rows come out as 0, 2, 1, since track 2 goes
    // right behind the first.
    const auto placeOf = [](int time) {
        if (fixOptions.markOrder == MARKS_BY_TRACK) return listed.end();
        const auto place = std::ranges::lower_bound(listed, time, {}, &Mark::time);
        // The first mark of a frame stays first; each later one goes right behind it.
        return place != listed.end() && place->time == time ? place + 1 : place;
    };
    for (size_t i = 0; i < tracks.size(); ++i) {
        for (const int t : tracks[i].marks) listed.insert(placeOf(t), {int(i), t});
    }

    const HWND page = workbenchWindow.pages[PAGE_FIX], list = GetDlgItem(page, MarkList);
    for (int button : {FixSelected, FixAll}) EnableWindow(GetDlgItem(page, button), !listed.empty());
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    for (const Mark& mark : listed) {
        const WorkbenchTrack& track = tracks[mark.track];
        // Marks are in ticks and the row shows whole frames: at 160 ticks per frame, 800 gives 5,
        // and so does 810.
        std::string line = std::to_string(mark.time / GetTicksPerFrame());
        if (!track.name.empty()) line += " " + track.name;
        // The box must keep the order of insertion, since its row numbers serve as indices into
        // listed.
        const LRESULT row = SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
        // Emptying the box dropped its selection, so it is restored from the tracks. LB_SETSEL
        // sends no LBN_SELCHANGE, so this does not set off CollectSelectedMarks halfway through.
        const std::vector<int>& selected = track.selectedMarks;
        if (std::find(selected.begin(), selected.end(), mark.time) != selected.end())
            SendMessage(list, LB_SETSEL, 1, row);
    }
}

void CollectSelectedMarks() {
    std::vector<WorkbenchTrack>& tracks = GetWorkbenchRigs().tracks;
    const HWND list = GetDlgItem(workbenchWindow.pages[PAGE_FIX], MarkList);
    // Cleared on every track first, so that a track whose last row was deselected ends up with
    // none.
    for (WorkbenchTrack& track : tracks) track.selectedMarks.clear();
    for (size_t row = 0; row < listed.size(); ++row) {
        const Mark& mark = listed[row];
        // The index is checked because the tracks may have become fewer since the list was filled.
        // LB_GETSEL gives a positive number for a selected row, 0 for another and -1 on error.
        if (mark.track < int(tracks.size()) && SendMessage(list, LB_GETSEL, row, 0) > 0)
            tracks[mark.track].selectedMarks.push_back(mark.time);
    }
    for (const WorkbenchTrack& track : tracks) {
        const KavSlaveControl* controller = track.Controller();
        OurBaseAnalysis* analysis = controller ? controller->curveHandler->GetAnalysisResult() : nullptr;
        if (!analysis) continue;
        // Done for tracks without selected marks too, otherwise their analyses would keep the
        // previous selection.
        analysis->DeselectAll();
        for (const int t : track.selectedMarks) analysis->SelectTime(t);
    }
}

void RunFix(bool selectedOnly) {
    std::vector<MarkedTrack> marked;
    for (const WorkbenchTrack& track : GetWorkbenchRigs().tracks) {
        const std::vector<int>& marks = selectedOnly ? track.selectedMarks : track.marks;
        // Tracks without a controller or without marks to mend are left out; if none remain,
        // nothing is run or redrawn.
        if (KavSlaveControl* controller = track.Controller(); controller && !marks.empty())
            marked.push_back({controller, marks});
    }
    if (marked.empty()) return;
    // The analysis comes after the fix because the curves have changed by then, and the redrawing
    // comes last so that it shows the new result.
    FixTracks(*MakeFixer(), marked);
    RunAnalysis(selectedOnly);
    RedrawShownTracks();
    RedrawNow();
}

void ShowFixOptions(HWND page) {
    FillDropList(page, ModeList, kModes, fixOptions.mode);
    CheckDlgButton(page, ByTrack, fixOptions.markOrder == MARKS_BY_TRACK);
    CheckDlgButton(page, ByFrame, fixOptions.markOrder == MARKS_BY_FRAME);
}

LRESULT FixPaneProc(HWND page, unsigned message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        // FillMarkList finds the list through this handle, so it has to be set before the call.
        workbenchWindow.pages[PAGE_FIX] = page;
        ShowFixOptions(page);
        FillMarkList();
        return 1;
    }
    // LayoutWorkbenchPanels does nothing while a page's handle is null, so clearing it keeps the
    // layout from using a destroyed window.
    if (message == WM_DESTROY) workbenchWindow.pages[PAGE_FIX] = nullptr;
    if (message == WM_COMMAND) OnCommand(page, LOWORD(wParam), HIWORD(wParam));
    // A nonzero result marks WM_CLOSE as handled, so the dialog's default handling does not
    // follow.
    return message == WM_CLOSE;
}

}  // namespace kavel
