/*
 * Runs the page with the node list and makes what is selected there the workbench's tracks. A
 * row's number is also the node's index in GetWorkbenchRigs().nodes, so the list box has to be
 * refilled whenever those nodes are collected anew. From the list, ApplyTrackListSelection()
 * gathers the tracks, shows them and then selects their nodes in the scene. From the scene, a
 * notification leads to ListTracksOfSelectedNodes(), which lists the tracks first and marks the
 * rows after them. Listening stops while the page itself changes the scene's selection, so that
 * the two directions don't set each other off.
 */
#include "kavel/workbench/window/track_panel.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "kavel/curves/curve_texts.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/window/analyse_panel.h"
#include "kavel/workbench/window/panel_layout.h"
#include "kavel/workbench/window/workbench_toolbar.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/fields.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace track_choice_page;

// After WM_DESTROY the page's handle is null. GetDlgItem() then finds no list, and messages to it
// have no effect.
HWND List() {
    return GetDlgItem(workbenchWindow.pages[PAGE_TRACKS], NodeList);
}

// LB_GETSEL gives -1 for a row that doesn't exist, which counts as not selected here.
bool IsListed(int i) {
    return SendMessage(List(), LB_GETSEL, WPARAM(i), 0) > 0;
}

// LB_SETSEL takes the state first and the row second, the reverse of what LB_GETSEL suggests. It
// sends no LBN_SELCHANGE, so whoever calls this has to apply the selection afterwards.
void SetListed(int i, bool on) {
    SendMessage(List(), LB_SETSEL, on, i);
}

// As a row number, -1 makes LB_SETSEL act on the whole list.
constexpr int kAll = -1;

int FindListedNode(const INode* node) {
    const std::vector<WorkbenchNode>& nodes = GetWorkbenchRigs().nodes;
    const auto found =
        std::find_if(nodes.begin(), nodes.end(), [node](const WorkbenchNode& n) { return n.Node() == node; });
    return found == nodes.end() ? -1 : int(found - nodes.begin());
}

// Marks rows without applying them, so the workbench's tracks stay as they are. Several tracks of
// one node just mark the same row again.
void SelectListedNodesOfTracks() {
    SetListed(kAll, false);
    for (KavSlaveControl* track : GetWorkbenchTracks()) {
        if (const int i = FindListedNode(track->GetNode()); i >= 0) SetListed(i, true);
    }
}

// With the marks that their analyses left.
void ListTracks(const std::vector<KavSlaveControl*>& tracks) {
    std::vector<WorkbenchTrack>& listed = GetWorkbenchRigs().tracks;
    listed.clear();
    for (KavSlaveControl* track : tracks) listed.emplace_back(track);
    RefreshAnalysisLists(false);
}

// What was shown stays, as far as it is listed.
void ShowListedTracks() {
    CollectSelectedRigTracks();
    PruneShownTracks();
    ApplyTrackSet();
    // Asked after the pruning: the first listed track is shown only if nothing shown before is
    // left.
    GetShownTracks().empty() ? ShowFirstWorkbenchTrack() : ApplyDisplayModesToShownTracks();
    RefreshWorkbenchToolbar();
}

// Relies on each node being followed directly by its descendants. With depths 0, 1, 2, 1, 0 and
// row 1 selected, row 2 is added because 2 > 1, and row 3 ends the run because its depth is 1
// again. If no row is selected, nothing is applied and the workbench keeps its tracks.
void SelectListedSubtrees() {
    const std::vector<WorkbenchNode>& nodes = GetWorkbenchRigs().nodes;
    bool isAnySelected = false;
    for (int i = 0; i < int(nodes.size()); ++i) {
        if (!IsListed(i)) continue;
        isAnySelected = true;
        for (int below = i + 1; below < int(nodes.size()) && nodes[below].depth > nodes[i].depth; ++below)
            SetListed(below, true);
    }
    if (isAnySelected) ApplyTrackListSelection();
}

// The sets are added in the host's order, since SelectNamedSetNodes() uses the chosen row as the
// host's index.
void FillNamedSetList(HWND page) {
    Interface* host = GetCOREInterface();
    const HWND list = GetDlgItem(page, NamedSets);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (int i = 0; i < host->NamedSetCount(); ++i)
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(host->NamedSetName(i)));
    SendMessage(list, CB_SETCURSEL, 0, 0);
    FitDropList(list);
}

void SelectNamedSetNodes(HWND page) {
    const LRESULT chosen = SendMessage(GetDlgItem(page, NamedSets), CB_GETCURSEL, 0, 0);
    SetListed(kAll, false);
    // No choice gives -1. The upper bound matters because the list is filled only now and then,
    // and the host may have fewer sets by now.
    if (chosen < 0 || chosen >= GetCOREInterface()->NamedSetCount()) return;
    const INodeTab nodes = GetCOREInterface()->NamedSetNodes(int(chosen));
    for (int k = 0; k < nodes.Count(); ++k) {
        if (const int i = FindListedNode(nodes[k]); i >= 0) SetListed(i, true);
    }
    ApplyTrackListSelection();
}

void OnCommand(HWND page, int control, int notification) {
    const auto isChecked = [&] { return IsDlgButtonChecked(page, control) == BST_CHECKED; };
    switch (control) {
        case SelectNone:
        case SelectAll:
            SetListed(kAll, control == SelectAll);
            ApplyTrackListSelection();
            break;
        case Invert:
            for (int i = 0; i < int(GetWorkbenchRigs().nodes.size()); ++i) SetListed(i, !IsListed(i));
            ApplyTrackListSelection();
            break;
        case NodeList:
            if (notification == LBN_SELCHANGE)
                trackListOptions.selectsSubtrees ? SelectListedSubtrees() : ApplyTrackListSelection();
            SwitchAccelerators(notification, LBN_SETFOCUS, LBN_KILLFOCUS);
            break;
        case NamedSets:
            if (notification == CBN_SELCHANGE) SelectNamedSetNodes(page);
            if (notification == CBN_DROPDOWN) FillNamedSetList(page);
            if (notification == CBN_CLOSEUP) LayoutWorkbenchPanels();
            SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
            break;
        case Indents:
            trackListOptions.indentsByHierarchy = isChecked();
            // Refilling marks the rows again from the workbench's tracks, so a change of
            // indentation loses no track.
            FillTrackList();
            break;
        case SelectsSubtrees: trackListOptions.selectsSubtrees = isChecked(); break;
        case FollowsScene:
            trackListOptions.followsScene = isChecked();
            // Switching this on takes over the scene's selection at once.
            FollowSceneSelection();
            break;
        default: break;
    }
}

void OnWorkbenchSelectionChanged(void*, NotifyRecord*) {
    FollowSceneSelection();
}

}  // namespace

void ListenToSceneSelection(bool on) {
    if (on)
        RegisterNotification(OnWorkbenchSelectionChanged, nullptr, NOTIFY_SELECTION);
    else
        UnRegisterNotification(OnWorkbenchSelectionChanged, nullptr, NOTIFY_SELECTION);
}

void FillTrackList() {
    constexpr int kDeepest = 18;
    CollectWorkbenchNodes();
    SendMessage(List(), LB_RESETCONTENT, 0, 0);
    for (const WorkbenchNode& found : GetWorkbenchRigs().nodes) {
        // Depth 3 gives 6 spaces; depth 25 is cut to 18 and gives 36, so deep chains stay
        // readable. Without indentation it is 0 for all.
        const int depth = trackListOptions.indentsByHierarchy ? std::min(found.depth, kDeepest) : 0;
        const std::string line = std::string(2 * depth, ' ') + found.name;
        SendMessage(List(), LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
    }
    GetWorkbenchRigs().areNodesListed = true;
    SendMessage(List(), LB_SETHORIZONTALEXTENT, WPARAM(FitListBoxHorizontalExtent(List(), false, {})), 0);
    // Emptying the list box dropped its selection, so it is rebuilt from the tracks.
    SelectListedNodesOfTracks();
}

void ApplyTrackListSelection() {
    std::vector<KavSlaveControl*> tracks;
    const std::vector<WorkbenchNode>& nodes = GetWorkbenchRigs().nodes;
    for (int i = 0; i < int(nodes.size()); ++i) {
        INode* node = nodes[i].Node();
        // An entry whose node is gone keeps its row, so that rows and indices still agree, but
        // adds no tracks. The tracks follow the order of the list.
        if (!node || !IsListed(i)) continue;
        const std::vector<KavSlaveControl*> own = CollectNodeTracks(node);
        tracks.insert(tracks.end(), own.begin(), own.end());
    }
    ListTracks(tracks);
    ShowListedTracks();
    LayoutWorkbenchPanels();
    // Comes after ListTracks(), because it compares the scene with the tracks that are listed by
    // then.
    SyncSceneSelection();
}

// An empty pattern changes nothing. One that matches no node clears the selection, and with it the
// workbench's tracks.
void SelectTracksByName(const char* pattern) {
    if (!pattern || !*pattern) return;
    SetListed(kAll, false);
    const std::vector<WorkbenchNode>& nodes = GetWorkbenchRigs().nodes;
    for (int i = 0; i < int(nodes.size()); ++i) {
        if (!nodes[i].Node()) continue;
        const char* name = nodes[i].Node()->Name();
        // The first test compares just the pattern's length and minds upper and lower case:
        // \"Arm\" finds \"ArmLeft\" but not \"LeftArm\".
        SetListed(i, std::strncmp(name, pattern, std::strlen(pattern)) == 0 ||
                         GetCOREInterface()->NameMatches(name, pattern, true));
    }
    if (!nodes.empty()) ApplyTrackListSelection();
}

void SyncSceneSelection() {
    const std::vector<WorkbenchNode> nodes = GetWorkbenchRigs().nodes;
    if (nodes.empty() || !trackListOptions.followsScene) return;
    Interface* host = GetCOREInterface();
    const std::vector<KavSlaveControl*> tracks = GetWorkbenchTracks();
    const auto isChosen = [&tracks](INode* node) {
        return std::any_of(tracks.begin(), tracks.end(),
                           [node](KavSlaveControl* t) { return t->GetNode() == node; });
    };
    INodeTab chosen, others;
    for (const WorkbenchNode& found : nodes) {
        INode* node = found.Node();
        // Sorts out only the nodes whose state is wrong: selected without a listed track goes to
        // `others`, unselected with one goes to `chosen`. Nodes outside the rigs get into neither.
        if (node && node->Selected() != isChosen(node)) (node->Selected() ? others : chosen).Append(1, &node);
    }
    // Otherwise the selection calls below would come back through OnWorkbenchSelectionChanged()
    // and list the tracks of a half-changed selection.
    ListenToSceneSelection(false);
    // Begin() and AcceptUndo() enclose both calls, so one undo takes back the whole change.
    theHold.Begin();
    // In this order something is selected all the time, and the panel stays.
    host->SelectNodes(chosen, true, false);
    host->SelectNodes(others, false, false);
    AcceptUndo(text::SelectUndo);
    ListenToSceneSelection(true);
    host->Redraw(host->GetTime());
}

void FollowSceneSelection() {
    if (trackListOptions.followsScene) ListTracksOfSelectedNodes();
}

// The scene leads here, so SyncSceneSelection() isn't called. FillTrackList() has to follow
// ListTracks(), since it marks its rows from the new tracks.
void ListTracksOfSelectedNodes() {
    ListTracks(CollectControllersOfRigs(true));
    ShowListedTracks();
    FillTrackList();
    LayoutWorkbenchPanels();
}

void ShowTrackListOptions(HWND page) {
    CheckDlgButton(page, Indents, trackListOptions.indentsByHierarchy);
    CheckDlgButton(page, SelectsSubtrees, trackListOptions.selectsSubtrees);
    CheckDlgButton(page, FollowsScene, trackListOptions.followsScene);
}

LRESULT TrackPanelProc(HWND page, unsigned message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        // Has to be stored first: FillTrackList() finds the list box through it.
        workbenchWindow.pages[PAGE_TRACKS] = page;
        FillTrackList();
        ShowTrackListOptions(page);
        FillNamedSetList(page);
        return 1;
    }
    if (message == WM_DESTROY) workbenchWindow.pages[PAGE_TRACKS] = nullptr;
    if (message == WM_COMMAND) OnCommand(page, LOWORD(wParam), HIWORD(wParam));
    if (message == EDIT_RETURN && LOWORD(wParam) == NamePattern) {
        char pattern[512] = "";
        // Without the edit control the pattern stays empty, and SelectTracksByName() returns at
        // once.
        if (const HeldControl<ICustEdit> edit{page, NamePattern}) edit->GetText(pattern, sizeof pattern);
        SelectTracksByName(pattern);
        return 1;
    }
    return message == WM_CLOSE;
}

}  // namespace kavel
