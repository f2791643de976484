/*
 * Runs the small dialogs that sit inside the pages of the workbench and edit the options of the
 * mode chosen there. CreateWorkbenchSubPanels makes them all at once from the panels table, and
 * ShowSubPanel then shows the one whose modes include the page's present one. SubPanelProc serves
 * every window, finding its table entry through the window's user data. Values go straight between
 * the spinners and the global options by way of FieldsOf, so there is no separate step to apply
 * them.
 */
#include "kavel/workbench/sub_panels.h"

#include <algorithm>
#include <vector>

#include "kavel/plugin/resource_texts.h"
#include "kavel/workbench/analyse_panel.h"
#include "kavel/workbench/extra_track_panel.h"
#include "kavel/workbench/filter_panel.h"
#include "kavel/workbench/fix_panel.h"
#include "kavel/workbench/panel_fields.h"
#include "kavel/workbench/panel_layout.h"
#include "kavel/workbench/workbench_window.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Dialogs and controls are found in the resources by these numbers, so both sides have to change
// together.
enum Template {
    NoisePanel = 550,
    SmoothingPanel = 552,
    KeyReductionPanel = 590,
    ExtraTrackPanel = 3038,
    SpikePanel = 3039,
    RemoveKeysPanel = 3041,
    KneeExtensionPanel = 3042,
    KneeWobblePanel = 3043
};
enum Control {
    NoiseKindList = 1550,
    DeleteKeys = 1579,
    KeyPerFrame = 1597,
    SmoothingWidth = 1587,
    RunFilterButton = 1574
};

// The window is set by SubPanelProc when its dialog starts and null again once it is destroyed;
// others test it before use. Both modes belong to the range.
struct SubPanel {
    WorkbenchPage page;
    int dialog;
    int firstMode, lastMode;  // of its page
    HWND window = nullptr;
};
// One dialog may serve several pages, each with a window of its own; the page then tells whose
// options it edits. The windows keep pointers to these entries, so the table must not move while
// they exist.
SubPanel panels[] = {
    {PAGE_ANALYSE, NoisePanel, ANALYSE_NOISE, ANALYSE_NOISE},
    {PAGE_ANALYSE, SpikePanel, ANALYSE_SPIKES, ANALYSE_SPIKES},
    {PAGE_ANALYSE, KneeExtensionPanel, ANALYSE_KNEE_EXTENSION, ANALYSE_KNEE_EXTENSION},
    {PAGE_ANALYSE, KneeWobblePanel, ANALYSE_KNEE_WOBBLE, ANALYSE_KNEE_WOBBLE},
    {PAGE_FIX, SmoothingPanel, 0, FIX_REMOVE_KEYS - 1},
    {PAGE_FIX, RemoveKeysPanel, FIX_REMOVE_KEYS, FIX_REMOVE_KEYS},
    {PAGE_FIX, KneeExtensionPanel, FIX_KNEE_EXTENSION, FIX_KNEE_EXTENSION},
    {PAGE_FIX, KneeWobblePanel, FIX_KNEE_WOBBLE, FIX_KNEE_WOBBLE},
    {PAGE_FILTER, SmoothingPanel, 0, FILTER_EXTRA_TRACKS - 1},
    {PAGE_FILTER, ExtraTrackPanel, FILTER_EXTRA_TRACKS, FILTER_EXTRA_TRACKS},
    {PAGE_FILTER, KeyReductionPanel, FILTER_REDUCE_KEYS, FILTER_REDUCE_KEYS},
    {PAGE_FILTER, KneeExtensionPanel, FILTER_KNEE_EXTENSION, FILTER_KNEE_EXTENSION},
    {PAGE_FILTER, KneeWobblePanel, FILTER_KNEE_WOBBLE, FILTER_KNEE_WOBBLE},
};

// The row in the drop list is the index in this table, so the order here is the order that the
// user sees.
struct NoiseKind {
    int text;
    bool angular;
    int noiseType;
};
constexpr NoiseKind kNoiseKinds[] = {{40377, true, 0},  {40379, true, 1},  {40388, true, 2},
                                     {40381, false, 0}, {40382, false, 1}, {40383, false, 2}};

// Any page but the analyse and fix ones gets the filter's limits. The reference leads to the live
// options, so writing through it changes them.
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
    // Modes from FIX_REMOVE_KEYS or FILTER_EXTRA_TRACKS on have no smoothing of their own, so a
    // hidden panel reads the entry before that limit instead of one beyond it.
    return page == PAGE_FIX ? fixOptions.smoothing[std::min(fixOptions.mode, FIX_REMOVE_KEYS - 1)]
                            : filterOptions.smoothing[std::min(filterOptions.mode, FILTER_EXTRA_TRACKS - 1)];
}

// Built anew at each call, because the smoothing pointers depend on the mode of the moment; a
// table kept over a change of mode would write to the former mode's amounts. An int pointer makes
// a whole-number spinner, a float pointer one with fractions.
std::vector<PanelField> FieldsOf(const SubPanel& panel) {
    constexpr double kMost = 9999999;
    FilterOptions& filter = filterOptions;
    switch (panel.dialog) {
        case NoisePanel:
            return {{1586, 1551, 0.25f, 0, 500, &analyseOptions.noise.deviation}};
        case SpikePanel:
            return {{1586, 1551, 0.25f, 0, 500, &analyseOptions.spikeDeviation}};
        case KneeExtensionPanel:
            return {{1611, 1610, 0.4f, 0, kMost, &KneeExtensionOf(panel.page).kneeAngle}};
        case KneeWobblePanel:
            return {{1614, 1009, 1, 1, kMost, &KneeWobbleOf(panel.page).frameThreshold},
                    {1613, 1612, 0.4f, 0, kMost, &KneeWobbleOf(panel.page).fluctuationThreshold}};
        case SmoothingPanel:
            return {{SmoothingWidth, 1577, 2, 3, 255, &SmoothingOf(panel.page).width},
                    {1588, 1578, 0.2f, 0.0001, 999999.875, &SmoothingOf(panel.page).damping}};
        case RemoveKeysPanel:
            return {{1581, 1580, 1, 0, kMost, &fixOptions.intervalWidth}};
        case KeyReductionPanel:
            return {{1593, 1592, 0.2f, 0.01, 360, &filter.tolerance},
                    {1596, 1595, 1, 1, 999, &filter.keySpacing},
                    {1598, 1594, 0.2f, 0.01, 360, &filter.COMTolerance},
                    {1600, 1599, 1, 1, 999, &filter.COMKeySpacing}};
        default:
            // The extra track panel has no fields here and is filled by RefreshSubAnimSubPanel.
            return {};
    }
}

void FillNoiseKindList(HWND panel) {
    const NoiseLimits& noise = analyseOptions.noise;
    int texts[std::size(kNoiseKinds)], current = 0;
    for (int i = 0; i < int(std::size(kNoiseKinds)); ++i) {
        texts[i] = kNoiseKinds[i].text;
        // A kind is found by both its values, since each noiseType occurs once as angular and once
        // not. Without a match the first row is selected.
        if (kNoiseKinds[i].angular == noise.angular && kNoiseKinds[i].noiseType == noise.noiseType)
            current = i;
    }
    FillDropList(panel, NoiseKindList, texts, current);
}

void Refresh(const SubPanel& panel) {
    // With a key at every frame, the tolerances and spacings of key reduction are shown but cannot
    // be changed.
    ShowPanelFields(panel.window, FieldsOf(panel),
                    panel.dialog != KeyReductionPanel || !filterOptions.keyPerFrame);
    if (panel.dialog == NoisePanel) FillNoiseKindList(panel.window);
    if (panel.dialog == RemoveKeysPanel) CheckDlgButton(panel.window, DeleteKeys, fixOptions.deleteKeys);
    if (panel.dialog == KeyReductionPanel)
        CheckDlgButton(panel.window, KeyPerFrame, filterOptions.keyPerFrame);
    if (panel.dialog == ExtraTrackPanel) RefreshSubAnimSubPanel(panel.window);
}

void OnNoiseKind(HWND panel, int notification) {
    if (notification == CBN_SELCHANGE) {
        const LRESULT row = SendMessage(GetDlgItem(panel, NoiseKindList), CB_GETCURSEL, 0, 0);
        // Without a selection the list answers -1, which must not become an index.
        if (row < 0 || row >= LRESULT(std::size(kNoiseKinds))) return;
        analyseOptions.noise.angular = kNoiseKinds[row].angular;
        analyseOptions.noise.noiseType = kNoiseKinds[row].noiseType;
    }
    // Filled again on opening, so that the rows and the selected one follow the options.
    if (notification == CBN_DROPDOWN) FillNoiseKindList(panel);
    if (notification == CBN_CLOSEUP) LayoutWorkbenchPanels();
    // While the list has the focus, keys typed are meant for it and not for the host's shortcuts.
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
}

LRESULT SubPanelProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    // CreateDialogParam hands over the table entry in lParam. It is stored before the read below,
    // so that this very message finds it.
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    auto* panel = reinterpret_cast<SubPanel*>(GetWindowLong(window, GWL_USERDATA));
    // Windows sends some messages before WM_INITDIALOG, when no entry is stored yet.
    if (!panel) return 0;
    if (message == WM_INITDIALOG) {
        // Set before Refresh, which reaches the controls through it.
        panel->window = window;
        Refresh(*panel);
        return 1;
    }
    // Comes before the extra track panel's messages are passed on, so that its window is forgotten
    // as well.
    if (message == WM_DESTROY) panel->window = nullptr;
    if (panel->dialog == ExtraTrackPanel) return FilterSubAnimSubPanelProc(window, message, wParam, lParam);
    // Only the width needs a second look: an entry of 8 is stored, becomes 9, and is shown again
    // so that the spinner agrees with the option.
    if (StorePanelField(window, FieldsOf(*panel), message, wParam) && panel->dialog == SmoothingPanel &&
        LOWORD(wParam) == SmoothingWidth) {
        int& width = SmoothingOf(panel->page).width;
        width = NormaliseSmoothingWidth(width);
        ShowPanelFields(window, FieldsOf(*panel));
    }
    // A nonzero answer marks WM_CLOSE as handled, so these panels do not close by themselves.
    if (message != WM_COMMAND) return message == WM_CLOSE;
    const int control = LOWORD(wParam);
    const bool isChecked = IsDlgButtonChecked(window, control) == BST_CHECKED;
    if (panel->dialog == NoisePanel && control == NoiseKindList) OnNoiseKind(window, HIWORD(wParam));
    if (panel->dialog == RemoveKeysPanel && control == DeleteKeys) fixOptions.deleteKeys = isChecked;
    if (panel->dialog == KeyReductionPanel && control == KeyPerFrame) {
        filterOptions.keyPerFrame = isChecked;
        // Enables or disables the fields to match the new state of the box.
        Refresh(*panel);
    }
    return 0;
}

void ShowSubPanel(WorkbenchPage page, int mode) {
    if (!IsWorkbenchOpen()) return;
    for (const SubPanel& panel : panels) {
        if (panel.page != page || !panel.window) continue;
        const bool isShown = mode >= panel.firstMode && mode <= panel.lastMode;
        // Hidden panels may hold old values, so one is refreshed before it appears.
        if (isShown) Refresh(panel);
        ShowWindow(panel.window, isShown ? SW_SHOW : SW_HIDE);
    }
}

}  // namespace

// The pages have to exist already, as they are the parents. Each window enters itself in its entry
// while it is being created.
void CreateWorkbenchSubPanels() {
    for (SubPanel& panel : panels) {
        CreateDialogParam(resourceLibrary, panel.dialog, workbenchWindow.pages[panel.page], SubPanelProc,
                          reinterpret_cast<LPARAM>(&panel));
    }
}

void PlaceSubPanels(int page) {
    constexpr int kFrames[WORKBENCH_PAGE_COUNT] = {0, 1575, 1567, 1578}, kBelowList = 40;
    RECT frame{}, around{};
    // Without a frame control on the page there is no place to take, and the panels stay where
    // they are.
    if (!GetWindowRect(GetDlgItem(workbenchWindow.pages[page], kFrames[page]), &frame)) return;
    GetWindowRect(workbenchWindow.pages[page], &around);
    for (const SubPanel& panel : panels) {
        // Both rectangles are in screen coordinates, and their difference is the place within the
        // page. The top 40 pixels of the frame stay free: one 300 high leaves 260 for the panel.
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
    ShowWindow(GetDlgItem(workbenchWindow.pages[PAGE_FILTER], RunFilterButton),
               filterOptions.mode == FILTER_EXTRA_TRACKS ? SW_HIDE : SW_SHOW);
}

// Setting the lowest bit makes the width odd, so that a window has a middle sample: 8 becomes 9, 2
// is raised to 3, and 254 becomes 255. As the upper limit is odd itself, the result cannot pass
// it.
int NormaliseSmoothingWidth(int width) {
    return std::clamp(width, 3, 255) | 1;
}

}  // namespace kavel
