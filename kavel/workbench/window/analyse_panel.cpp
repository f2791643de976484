/*
 * Runs the chosen detector over the chosen tracks and lists the moments it finds. RunAnalysis
 * makes a separate detector for each track it works on and hands it, with its results, to the
 * track's curve handler. RefreshAnalysisLists copies those results into the marks of the listed
 * tracks, from which the found list and the saving of marks work. Whatever changes an analysis
 * result has to be followed by that refresh, or the lists go on showing old marks. The settings
 * live in the global analyseOptions, so they outlast the page.
 */
#include "kavel/workbench/window/analyse_panel.h"

#include <algorithm>

#include "kavel/curves/curve_handler.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/resources.h"
#include "kavel/workbench/analysis_file.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/window/fix_panel.h"
#include "kavel/workbench/window/panel_fields.h"
#include "kavel/workbench/window/panel_layout.h"
#include "kavel/workbench/window/sub_panels.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace analyse_page;

// In the order of AnalysisType, because the row picked in the list is stored as the type: row 1 is
// Spikes, and ANALYSE_SPIKES is 1.
constexpr int kTypes[] = {text::Noise, text::Spikes, text::KneeExtension, text::KneeWobble};

// Falls back to the scene root when the chosen space has no reference here, when the reference is
// missing, or when it is the track's own node.
INode* PositionReference(KavSlaveControl& track) {
    INode *own = track.GetNode(), *reference = nullptr;
    if (curveDisplay.positionSpace == SPACE_RIG_ROOT) reference = track.master->GetNode(part::Horizontal, 0);
    if (curveDisplay.positionSpace == SPACE_NODE) reference = curveDisplay.ReferenceNode();
    // A node would never move against itself.
    return reference && reference != own ? reference : GetCOREInterface()->Root();
}

std::unique_ptr<OurBaseAnalysis> MakeAnalysis(KavSlaveControl& track) {
    const AnalyseOptions& options = analyseOptions;
    switch (options.type) {
        case ANALYSE_SPIKES: return std::make_unique<SpikeDetector>(options.spikeDeviation);
        case ANALYSE_KNEE_EXTENSION: return std::make_unique<KneeExtensionDetector>(options.kneeExtension);
        case ANALYSE_KNEE_WOBBLE: return std::make_unique<KneeWobbleDetector>(options.kneeWobble);
        default: break;
    }
    INode* own = track.GetNode();
    // Angular noise is measured against the parent node, with a null reference if the track has no
    // node; other noise goes by the space chosen for the curve display.
    INode* reference = options.noise.angular ? (own ? own->Parent() : nullptr) : PositionReference(track);
    return std::make_unique<NoiseAnalysis>(options.noise, reference);
}

void FillFoundList() {
    const HWND list = GetDlgItem(workbenchWindow.pages[PAGE_ANALYSE], FoundList);
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    const std::vector<WorkbenchTrack>& tracks = GetWorkbenchRigs().tracks;
    for (size_t i = 0; i < tracks.size(); ++i) {
        if (tracks[i].marks.empty()) continue;
        const std::string line = tracks[i].name + " = " + std::to_string(tracks[i].marks.size());
        const LRESULT row = SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
        // Tracks without marks get no row, so row and track index differ. If track 0 has none and
        // track 1 has some, row 0 carries 1, which a double click reads back.
        SendMessage(list, LB_SETITEMDATA, WPARAM(row), LPARAM(i));
    }
}

void ShowMarks() {
    RefreshAnalysisLists(false);
    RedrawShownTracks();
}

void SaveListedMarks() {
    std::vector<NamedMarks> tracks;
    for (const WorkbenchTrack& listed : GetWorkbenchRigs().tracks) {
        // Listed tracks without a controller are left out; those that have one but no marks are
        // saved with an empty list.
        if (KavSlaveControl* track = listed.Controller())
            tracks.push_back({GetAnalysisTrackName(*track), listed.marks});
    }
    if (!tracks.empty()) SaveAnalysisFileDialog(tracks);
}

void FillFileBar(HWND page) {
    constexpr PageButton kClear[] = {{ClearMarks, BUTTON_PUSH, 38, text::ClearMarks}},
                         kFiles[] = {{LoadMarks, BUTTON_PUSH, 0, text::LoadMarks},
                                     {SaveMarks, BUTTON_PUSH, 2, text::SaveMarks}};
    // Static, so the images are loaded once and used again when the page is opened anew.
    static const HIMAGELIST clearImages =
                                LoadButtonImages(16, 15, 46, strip::Keyframing, strip::KeyframingMask),
                            fileImages = LoadButtonImages(16, 15, 30, strip::Mixes, strip::MixesMask);
    FillPageToolbar(GetDlgItem(page, FileToolbar), clearImages, kClear);
    FillPageToolbar(GetDlgItem(page, FileToolbar), fileImages, kFiles);
}

void OnCommand(HWND page, int control, int notification) {
    switch (control) {
        case TypeList:
            if (notification == CBN_SELCHANGE) {
                analyseOptions.type = int(SendMessage(GetDlgItem(page, TypeList), CB_GETCURSEL, 0, 0));
                ShowAnalyseSubPanel();
            }
            if (notification == CBN_DROPDOWN) FillDropList(page, TypeList, kTypes, analyseOptions.type);
            if (notification == CBN_CLOSEUP) LayoutWorkbenchPanels();
            SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
            break;
        case FoundList: {
            const HWND list = GetDlgItem(page, FoundList);
            const LRESULT row = SendMessage(list, LB_GETCURSEL, 0, 0);
            // LB_ERR means that no row is selected, so there is no track index to read.
            if (notification == LBN_DBLCLK && row != LB_ERR)
                ShowWorkbenchTrack(int(SendMessage(list, LB_GETITEMDATA, WPARAM(row), 0)));
            SwitchAccelerators(notification, LBN_SETFOCUS, LBN_KILLFOCUS);
            break;
        }
        case Analyse: RunAnalysis(false); break;
        case LoadMarks:
            LoadAnalysisFileDialog(CollectControllersOfRigs());
            ShowMarks();
            break;
        case SaveMarks: SaveListedMarks(); break;
        case ClearMarks:
            ClearAllAnalysisResults();
            ShowMarks();
            break;
        default: break;
    }
}

}  // namespace

// A full run drops the results of all listed tracks, chosen or not, before it analyses; with
// onlySelected, results are replaced one track at a time. An empty choice returns before anything
// is dropped, so the old marks survive.
void RunAnalysis(bool onlySelected) {
    CollectSelectedRigTracks();
    const std::vector<KavSlaveControl*> chosen = analyseOptions.choice.Tracks();
    if (chosen.empty()) return TellOnPromptLine(text::NoTracksChosen);
    const WaitCursor wait;
    const std::optional<Interval> range = analyseOptions.choice.Range();
    std::vector<KavSlaveControl*> untouched;
    for (const WorkbenchTrack& listed : GetWorkbenchRigs().tracks) {
        KavSlaveControl* track = listed.Controller();
        if (!track) continue;
        if (!onlySelected) track->curveHandler->SetAnalysisResult(nullptr);
        // These keep their present analysis: with trackScope 1, a track on which the user selected
        // no mark is skipped in the loop below.
        if (onlySelected && analyseOptions.choice.trackScope == 1 && listed.selectedMarks.empty())
            untouched.push_back(track);
    }
    for (KavSlaveControl* track : chosen) {
        if (std::find(untouched.begin(), untouched.end(), track) != untouched.end()) continue;
        std::unique_ptr<OurBaseAnalysis> analysis = MakeAnalysis(*track);
        range ? analysis->Analyze(*track, *range) : analysis->AnalyzeTrack(*track, false);
        // Ownership passes to the curve handler, so the local pointer is empty afterwards.
        track->curveHandler->SetAnalysisResult(std::move(analysis));
    }
    RefreshAnalysisLists(onlySelected);
}

// Leaves the lists as they are: the caller has to refresh them, as ShowMarks does.
void ClearAllAnalysisResults() {
    for (KavSlaveControl* track : CollectControllersOfRigs()) track->curveHandler->SetAnalysisResult(nullptr);
}

void RefreshAnalysisLists(bool keepSelection) {
    for (WorkbenchTrack& listed : GetWorkbenchRigs().tracks) {
        const KavSlaveControl* track = listed.Controller();
        OurBaseAnalysis* analysis = track ? track->curveHandler->GetAnalysisResult() : nullptr;
        listed.marks = analysis ? analysis->GetResults() : std::vector<int>();
        // Selected times that are no longer marks are dropped. With marks 10, 20, 30 and the times
        // 20, 25 selected, keepSelection leaves 20. The binary search needs GetResults to be in
        // ascending order.
        std::erase_if(listed.selectedMarks, [&](int t) {
            return !keepSelection || !std::binary_search(listed.marks.begin(), listed.marks.end(), t);
        });
        if (analysis) analysis->DeselectAll();
        // Does not run without an analysis: marks is empty then, so the erasure above has emptied
        // selectedMarks too.
        for (const int t : listed.selectedMarks) analysis->SelectTime(t);
    }
    FillMarkList();
    FillFoundList();
}

void ShowAnalyseOptions(HWND page) {
    FillDropList(page, TypeList, kTypes, analyseOptions.type);
    ShowTrackChoice(page, analyseOptions.choice);
}

LRESULT AnalysePaneProc(HWND page, unsigned message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        workbenchWindow.pages[PAGE_ANALYSE] = page;
        OpenTrackChoice(page, analyseOptions.choice);
        ShowAnalyseOptions(page);
        FillFileBar(page);
        return 1;
    }
    if (message == WM_DESTROY) workbenchWindow.pages[PAGE_ANALYSE] = nullptr;
    if (!ChangeTrackChoice(page, analyseOptions.choice, message, wParam) && message == WM_COMMAND)
        OnCommand(page, LOWORD(wParam), HIWORD(wParam));
    // Reports WM_CLOSE as handled, which keeps the dialog's default handling of it from running.
    return message == WM_CLOSE;
}

}  // namespace kavel
