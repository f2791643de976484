/*
 * Applies the filter picked in the mode list to the tracks and time range chosen on the page.
 * RunFilter sorts the modes three ways: extra tracks are left to their own buttons, key reduction
 * goes to ReduceTracks, and the rest become a filter object for FilterTracks. The settings sit in
 * the global filterOptions, which RunFilter reads anew on each run.
 */
#include "kavel/workbench/window/filter_panel.h"

#include "kavel/files/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/key_reducer.h"
#include "kavel/workbench/knee_filters.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/track_repairs.h"
#include "kavel/workbench/window/panel_fields.h"
#include "kavel/workbench/window/panel_layout.h"
#include "kavel/workbench/window/sub_panels.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// The row picked from this list becomes filterOptions.mode, so the order must agree with the
// FILTER_ constants.
constexpr int kModes[] = {text::SmoothAngles,       text::BlurAngles,      text::BoostAngles,
                          text::SmoothAroundSpikes, text::SmoothPositions, text::BlurPositions,
                          text::BoostPositions,     text::ExtraTracks,     text::ReduceKeys,
                          text::KneeExtension,      text::KneeWobble};

std::unique_ptr<BaseFilter> MakeFilter() {
    const FilterOptions& options = filterOptions;
    if (options.mode == FILTER_KNEE_EXTENSION)
        return std::make_unique<KneeExtensionFilter>(options.kneeExtension);
    if (options.mode == FILTER_KNEE_WOBBLE) return std::make_unique<KneeWobbleFilter>(options.kneeWobble);
    // The mode serves both as index into smoothing and, after a cast, as the Smoothing kind, so
    // the smoothing modes must be numbered alike in both. RunFilter keeps FILTER_EXTRA_TRACKS and
    // FILTER_REDUCE_KEYS from getting here.
    const SmoothingAmount& amount = options.smoothing[options.mode];
    return MakeSmoothingFilter(Smoothing(options.mode), amount.width, amount.damping);
}

void OnCommand(HWND page, int control, int notification) {
    if (control == filter_page::Filter) {
        RunFilter();
        RedrawNow();
    }
    if (control != filter_page::ModeList) return;
    if (notification == CBN_SELCHANGE) {
        filterOptions.mode = int(SendMessage(GetDlgItem(page, filter_page::ModeList), CB_GETCURSEL, 0, 0));
        ShowFilterSubPanel();
    }
    if (notification == CBN_DROPDOWN) FillDropList(page, filter_page::ModeList, kModes, filterOptions.mode);
    if (notification == CBN_CLOSEUP) LayoutWorkbenchPanels();
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
}

}  // namespace

void RunFilter() {
    CollectSelectedRigTracks();
    const std::vector<KavSlaveControl*> tracks = filterOptions.choice.Tracks();
    const std::optional<Interval> range = filterOptions.choice.Range();
    // Points into range, which therefore has to outlive the calls below; null stands for the whole
    // length of the tracks.
    const Interval* within = range ? &*range : nullptr;
    // Comes before the test for tracks, so this mode gives no message even when nothing is chosen.
    if (filterOptions.mode == FILTER_EXTRA_TRACKS) return;  // has buttons of its own
    if (tracks.empty()) return TellOnPromptLine(text::NoTracksChosen);
    if (filterOptions.mode != FILTER_REDUCE_KEYS) {
        FilterTracks(*MakeFilter(), tracks, within);
        return;
    }
    // Built afresh for each run, so changed settings take effect the next time the filter is
    // started.
    KeyReducerFilter reducer;
    reducer.mode = filterOptions.keyPerFrame;
    reducer.tolerance = filterOptions.tolerance;
    reducer.keySpacing = filterOptions.keySpacing;
    reducer.COMTolerance = filterOptions.COMTolerance;
    reducer.COMKeySpacing = filterOptions.COMKeySpacing;
    ReduceTracks(reducer, tracks, within);
}

void ShowFilterOptions(HWND page) {
    FillDropList(page, filter_page::ModeList, kModes, filterOptions.mode);
    ShowTrackChoice(page, filterOptions.choice);
}

LRESULT FilterPaneProc(HWND page, unsigned message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        workbenchWindow.pages[PAGE_FILTER] = page;
        OpenTrackChoice(page, filterOptions.choice);
        ShowFilterOptions(page);
        return 1;
    }
    if (message == WM_DESTROY) workbenchWindow.pages[PAGE_FILTER] = nullptr;
    // The track choice gets each message first; a command that it takes does not reach OnCommand.
    if (!ChangeTrackChoice(page, filterOptions.choice, message, wParam) && message == WM_COMMAND)
        OnCommand(page, LOWORD(wParam), HIWORD(wParam));
    return message == WM_CLOSE;
}

}  // namespace kavel
