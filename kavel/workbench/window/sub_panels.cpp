/*
 * Runs the small dialogs inside the analyse, fix and filter pages, all through one table and one
 * dialog procedure. CreateWorkbenchSubPanels creates them once the pages exist, and SubPanelProc
 * enters each window in its row. ShowSubPanel then refreshes and shows the panel whose mode range
 * holds the page's mode and hides that page's others. FieldsOf links a panel's spinners to the
 * global options, so edits go straight into them and Refresh only has to read them again.
 */
#include "kavel/workbench/window/sub_panels.h"

#include <algorithm>
#include <vector>

#include "kavel/curves/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/window/analyse_panel.h"
#include "kavel/workbench/window/extra_track_panel.h"
#include "kavel/workbench/window/filter_panel.h"
#include "kavel/workbench/window/fix_panel.h"
#include "kavel/workbench/window/panel_fields.h"
#include "kavel/workbench/window/panel_layout.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

struct SubPanel {
    WorkbenchPage page;
    int dialog;
    // Both ends belong to the range. One smoothing panel serves several modes, the other panels
    // one each.
    int firstMode, lastMode;  // of its page
    // Null before the dialog is created and after it is destroyed; SubPanelProc sets and clears
    // it.
    HWND window = nullptr;
};
// A dialog template can occur on several pages, so a panel is identified by page and dialog
// together. The mode ranges of one page must not overlap, or two panels would be shown on top of
// each other.
SubPanel panels[] = {
    {PAGE_ANALYSE, noise_panel::Dialog, ANALYSE_NOISE, ANALYSE_NOISE},
    {PAGE_ANALYSE, spikes_panel::Dialog, ANALYSE_SPIKES, ANALYSE_SPIKES},
    {PAGE_ANALYSE, knee_extension_panel::Dialog, ANALYSE_KNEE_EXTENSION, ANALYSE_KNEE_EXTENSION},
    {PAGE_ANALYSE, knee_wobble_panel::Dialog, ANALYSE_KNEE_WOBBLE, ANALYSE_KNEE_WOBBLE},
    {PAGE_FIX, smoothing_panel::Dialog, 0, FIX_REMOVE_KEYS - 1},
    {PAGE_FIX, remove_keys_panel::Dialog, FIX_REMOVE_KEYS, FIX_REMOVE_KEYS},
    {PAGE_FIX, knee_extension_panel::Dialog, FIX_KNEE_EXTENSION, FIX_KNEE_EXTENSION},
    {PAGE_FIX, knee_wobble_panel::Dialog, FIX_KNEE_WOBBLE, FIX_KNEE_WOBBLE},
    {PAGE_FILTER, smoothing_panel::Dialog, 0, FILTER_EXTRA_TRACKS - 1},
    {PAGE_FILTER, extra_track_panel::Dialog, FILTER_EXTRA_TRACKS, FILTER_EXTRA_TRACKS},
    {PAGE_FILTER, key_reduction_panel::Dialog, FILTER_REDUCE_KEYS, FILTER_REDUCE_KEYS},
    {PAGE_FILTER, knee_extension_panel::Dialog, FILTER_KNEE_EXTENSION, FILTER_KNEE_EXTENSION},
    {PAGE_FILTER, knee_wobble_panel::Dialog, FILTER_KNEE_WOBBLE, FILTER_KNEE_WOBBLE},
};

struct NoiseKind {
    int text;
    bool angular;
    int noiseType;
};
// A row here is a row of the drop list, which OnNoiseKind uses to turn the selection back into the
// two values. noiseType alone is not enough, as it repeats for angular and other kinds.
constexpr NoiseKind kNoiseKinds[] = {{text::AngularSpeed, true, 0},  {text::AngularAcceleration, true, 1},
                                     {text::AngularJerk, true, 2},   {text::Speed, false, 0},
                                     {text::Acceleration, false, 1}, {text::Jerk, false, 2}};

// The pages share a dialog but keep limits of their own, so a change on one does not reach the
// others. Any page but analyse and fix gets the filter's.
KneeExtensionLimits& KneeExtensionOf(int page) {
    return page == PAGE_ANALYSE ? analyseOptions.kneeExtension
           : page == PAGE_FIX   ? fixOptions.kneeExtension
                                : filterOptions.kneeExtension;
}

KneeWobbleLimits& KneeWobbleOf(int page) {
    return page == PAGE_ANALYSE ? analyseOptions.kneeWobble
           : page == PAGE_FIX   ? fixOptions.kneeWobble
                                : filterOptions.kneeWobble;
}

// The panel is there, unseen, while its page has another mode.
SmoothingAmount& SmoothingOf(int page) {
    // A hidden smoothing panel still asks for its fields, for instance when it is created. Without
    // the limit, filter mode 8 would index past the array of 7; with it, the last entry, 6, is
    // used.
    return page == PAGE_FIX ? fixOptions.smoothing[std::min(fixOptions.mode, FIX_REMOVE_KEYS - 1)]
                            : filterOptions.smoothing[std::min(filterOptions.mode, FILTER_EXTRA_TRACKS - 1)];
}

// The pointers lead into the global options and are worked out anew at each call. That matters for
// smoothing, where they depend on the page's current mode, so the result must not be kept across a
// change of mode.
std::vector<PanelField> FieldsOf(const SubPanel& panel) {
    constexpr double kMost = 9999999;
    FilterOptions& filter = filterOptions;
    switch (panel.dialog) {
        case noise_panel::Dialog:
            return {{noise_panel::DeviationSpinner, noise_panel::DeviationEdit, 0.25f, 0, 500,
                     &analyseOptions.noise.deviation}};
        case spikes_panel::Dialog:
            return {{noise_panel::DeviationSpinner, noise_panel::DeviationEdit, 0.25f, 0, 500,
                     &analyseOptions.spikeDeviation}};
        case knee_extension_panel::Dialog:
            return {{knee_extension_panel::KneeAngleSpinner, knee_extension_panel::KneeAngleEdit, 0.4f, 0,
                     kMost, &KneeExtensionOf(panel.page).kneeAngle}};
        case knee_wobble_panel::Dialog:
            return {{knee_wobble_panel::WithinFramesSpinner, knee_wobble_panel::WithinFramesEdit, 1, 1, kMost,
                     &KneeWobbleOf(panel.page).frameThreshold},
                    {knee_wobble_panel::DegreesSpinner, knee_wobble_panel::DegreesEdit, 0.4f, 0, kMost,
                     &KneeWobbleOf(panel.page).fluctuationThreshold}};
        case smoothing_panel::Dialog:
            // The step of 2 keeps an odd width odd, for example 5 to 7. A typed width can still be
            // even and is corrected in SubPanelProc.
            return {{smoothing_panel::WidthSpinner, smoothing_panel::WidthEdit, 2, 3, 255,
                     &SmoothingOf(panel.page).width},
                    {smoothing_panel::AmountSpinner, smoothing_panel::AmountEdit, 0.2f, 0.0001, 999999.875,
                     &SmoothingOf(panel.page).damping}};
        case remove_keys_panel::Dialog:
            return {{remove_keys_panel::FramesAroundSpinner, remove_keys_panel::FramesAroundEdit, 1, 0, kMost,
                     &fixOptions.intervalWidth}};
        case key_reduction_panel::Dialog:
            return {{key_reduction_panel::ToleranceSpinner, key_reduction_panel::ToleranceEdit, 0.2f, 0.01,
                     360, &filter.tolerance},
                    {key_reduction_panel::FramesBetweenSpinner, key_reduction_panel::FramesBetweenEdit, 1, 1,
                     999, &filter.keySpacing},
                    {key_reduction_panel::BodyToleranceSpinner, key_reduction_panel::BodyToleranceEdit, 0.2f,
                     0.01, 360, &filter.COMTolerance},
                    {key_reduction_panel::BodyFramesBetweenSpinner,
                     key_reduction_panel::BodyFramesBetweenEdit, 1, 1, 999, &filter.COMKeySpacing}};
        // The extra track panel has no fields here; its messages go to a procedure of its own.
        default: return {};
    }
}

void FillNoiseKindList(HWND panel) {
    const NoiseLimits& noise = analyseOptions.noise;
    int texts[std::size(kNoiseKinds)], current = 0;
    for (int i = 0; i < int(std::size(kNoiseKinds)); ++i) {
        texts[i] = kNoiseKinds[i].text;
        // Both values have to match: not angular with noiseType 1 gives row 4. If no row matches,
        // row 0 is shown and the options stay as they are.
        if (kNoiseKinds[i].angular == noise.angular && kNoiseKinds[i].noiseType == noise.noiseType)
            current = i;
    }
    FillDropList(panel, noise_panel::NoiseKindList, texts, current);
}

void Refresh(const SubPanel& panel) {
    // With a key on every frame there is nothing to set for the reduction, so its fields are
    // disabled while keyPerFrame is on.
    ShowPanelFields(panel.window, FieldsOf(panel),
                    panel.dialog != key_reduction_panel::Dialog || !filterOptions.keyPerFrame);
    if (panel.dialog == noise_panel::Dialog) FillNoiseKindList(panel.window);
    if (panel.dialog == remove_keys_panel::Dialog)
        CheckDlgButton(panel.window, remove_keys_panel::DeleteKeys, fixOptions.deleteKeys);
    if (panel.dialog == key_reduction_panel::Dialog)
        CheckDlgButton(panel.window, key_reduction_panel::KeyPerFrame, filterOptions.keyPerFrame);
    if (panel.dialog != extra_track_panel::Dialog) return;
    // As long as it is shown, it keeps what the user has chosen to collapse.
    IsWindowVisible(panel.window) ? ShowExtraTrackSwitches(panel.window)
                                  : RefreshSubAnimSubPanel(panel.window);
}

void OnNoiseKind(HWND panel, int notification) {
    if (notification == CBN_SELCHANGE) {
        const LRESULT row = SendMessage(GetDlgItem(panel, noise_panel::NoiseKindList), CB_GETCURSEL, 0, 0);
        // CB_GETCURSEL gives -1 when nothing is selected, which must not be used as an index.
        if (row < 0 || row >= LRESULT(std::size(kNoiseKinds))) return;
        analyseOptions.noise.angular = kNoiseKinds[row].angular;
        analyseOptions.noise.noiseType = kNoiseKinds[row].noiseType;
    }
    if (notification == CBN_DROPDOWN) FillNoiseKindList(panel);
    if (notification == CBN_CLOSEUP) LayoutWorkbenchPanels();
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
}

LRESULT SubPanelProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    // CreateDialogParam hands over the address of the table row, which is kept with the window for
    // later messages. Messages that arrive before WM_INITDIALOG, such as WM_SETFONT, find null and
    // are left to the default handling.
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    auto* panel = reinterpret_cast<SubPanel*>(GetWindowLong(window, GWL_USERDATA));
    if (!panel) return 0;
    if (message == WM_INITDIALOG) {
        // Set before Refresh, which reaches the controls through this handle.
        panel->window = window;
        Refresh(*panel);
        return 1;
    }
    if (message == WM_DESTROY) panel->window = nullptr;
    // Stands after the upkeep of panel->window, so that the table is right for this panel too.
    if (panel->dialog == extra_track_panel::Dialog)
        return FilterSubAnimSubPanelProc(window, message, wParam, lParam);
    if (StorePanelField(window, FieldsOf(*panel), message, wParam) &&
        panel->dialog == smoothing_panel::Dialog && LOWORD(wParam) == smoothing_panel::WidthSpinner) {
        // The stored width may be even, say 8. It is made 9 in the options and the fields are
        // shown again, so that the spinner does not keep displaying 8.
        int& width = SmoothingOf(panel->page).width;
        width = NormaliseSmoothingWidth(width);
        ShowPanelFields(window, FieldsOf(*panel));
    }
    if (message != WM_COMMAND) return message == WM_CLOSE;
    const int control = LOWORD(wParam);
    const bool isChecked = IsDlgButtonChecked(window, control) == BST_CHECKED;
    if (panel->dialog == noise_panel::Dialog && control == noise_panel::NoiseKindList)
        OnNoiseKind(window, HIWORD(wParam));
    if (panel->dialog == remove_keys_panel::Dialog && control == remove_keys_panel::DeleteKeys)
        fixOptions.deleteKeys = isChecked;
    if (panel->dialog == key_reduction_panel::Dialog && control == key_reduction_panel::KeyPerFrame) {
        filterOptions.keyPerFrame = isChecked;
        // Enables or disables the reduction's fields at once, to suit the new state of the box.
        Refresh(*panel);
    }
    return 0;
}

// Rows of other pages are passed over, so each page keeps its own shown panel. Panels without a
// window are skipped as well.
void ShowSubPanel(WorkbenchPage page, int mode) {
    if (!IsWorkbenchOpen()) return;
    for (const SubPanel& panel : panels) {
        if (panel.page != page || !panel.window) continue;
        const bool isShown = mode >= panel.firstMode && mode <= panel.lastMode;
        // Has to come before ShowWindow: Refresh asks whether the extra track panel is visible,
        // and only a hidden one gets the full refresh.
        if (isShown) Refresh(panel);
        ShowWindow(panel.window, isShown ? SW_SHOW : SW_HIDE);
    }
}

}  // namespace

void CreateWorkbenchSubPanels() {
    for (SubPanel& panel : panels) {
        // The returned handle is not needed, since SubPanelProc has already stored it during
        // WM_INITDIALOG. The address passed stays valid because the table is static.
        CreateDialogParam(resourceLibrary, panel.dialog, workbenchWindow.pages[panel.page], SubPanelProc,
                          reinterpret_cast<LPARAM>(&panel));
    }
}

// Panels are placed relative to where the page's frame is now, so a page that is scrolled gets
// them in the right place.
void PlaceSubPanels(int page) {
    // Indexed by page, so the order has to follow WorkbenchPage. Where no control with the id is
    // found, GetWindowRect fails and nothing is placed.
    constexpr int kFrames[WORKBENCH_PAGE_COUNT] = {0, analyse_page::PanelFrame, fix_page::PanelFrame,
                                                   filter_page::PanelFrame},
                  kBelowList = 40;
    RECT frame{}, around{};
    if (!GetWindowRect(GetDlgItem(workbenchWindow.pages[page], kFrames[page]), &frame)) return;
    GetWindowRect(workbenchWindow.pages[page], &around);
    for (const SubPanel& panel : panels) {
        // Both rectangles are in screen coordinates, so their difference is a position inside the
        // page. With the page's top at 200 and a frame from 260 to 460, the panel gets top 100 and
        // height 160, leaving 40 for the list above it.
        if (panel.page == page && panel.window)
            SetWindowPos(panel.window, HWND_TOP, frame.left - around.left,
                         frame.top - around.top + kBelowList, frame.right - frame.left,
                         frame.bottom - frame.top - kBelowList, 0);
    }
}

void ShowAnalyseSubPanel() {
    ShowSubPanel(PAGE_ANALYSE, analyseOptions.type);
}

void ShowFixSubPanel() {
    ShowSubPanel(PAGE_FIX, fixOptions.mode);
}

void ShowFilterSubPanel() {
    ShowSubPanel(PAGE_FILTER, filterOptions.mode);
    // Extra tracks have buttons of their own.
    ShowWindow(GetDlgItem(workbenchWindow.pages[PAGE_FILTER], filter_page::Filter),
               filterOptions.mode == FILTER_EXTRA_TRACKS ? SW_HIDE : SW_SHOW);
}

// Hidden panels can be left alone, as ShowSubPanel refreshes them before they appear. A panel
// without a window counts as not visible.
void FollowExtraTracks() {
    for (const SubPanel& panel : panels)
        if (panel.dialog == extra_track_panel::Dialog && IsWindowVisible(panel.window))
            ShowExtraTrackSwitches(panel.window);
}

int NormaliseSmoothingWidth(int width) {
    // Setting the lowest bit raises an even width to the next odd one: 8 becomes 9 and 254 becomes
    // 255. It cannot go past the limit, because 255 is odd already; 2 is first clamped to 3.
    return std::clamp(width, 3, 255) | 1;
}

}  // namespace kavel
