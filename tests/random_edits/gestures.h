// What a user does with the mouse, and how a scene is saved and opened again: the longer ones of the
// commands.
#pragma once

#include <cmath>
#include <filesystem>
#include <map>
#include <sstream>
#include <string>
#include <tuple>

#include "kavel/curves/curve_action_callback.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/curves/value_curve.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/keytools/resources.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/editor_hits.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/graph_shapes.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/ui/general_actions.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/ui/playback.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/drag.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "platform/host/track_view/track_view.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/dialog.h"
#include "platform/windows/timer.h"
#include "platform/windows/window.h"
#include "platform/windows/window_record.h"
#include "tests/fixtures/panel_test.h"
#include "tests/random_edits/controls.h"

using namespace kavel;

// A rig's name here is a script variable that holds the rig. An unknown variable raises a
// ScriptError, which ends as null, like a value without a node.
inline KavMaster* RigNamed(const std::string& name) {
    INode* node = nullptr;
    try {
        Value* value = run_script((name + ".rootNode").c_str());
        node = value->as_node();
    } catch (const ScriptError&) {
    }
    return node ? GetNodeMaster(node) : nullptr;
}

// Some rigs stand in metres.
inline float UnitOf(KavMaster* rig) {
    // A height of 1.8 gives 0.01 and one of 180 gives 1, so that one distance can suit both.
    // Without a rig it is 1.
    return rig && rig->GetHeight() < 10 ? 0.01f : 1.0f;
}

// The place is a part and a link with a dot between them: "4.2" is link 2 of part 4. stoi stops at
// the dot by itself, and throws on a text without a number.
inline INode* NodeAt(const std::string& rig, const std::string& place) {
    KavMaster* master = RigNamed(rig);
    const size_t dot = place.find('.');
    return master ? master->GetNode(std::stoi(place), std::stoi(place.substr(dot + 1))) : nullptr;
}

inline KavSlaveControl* TrackAt(const std::string& rig, const std::string& place) {
    KavMaster* master = RigNamed(rig);
    const size_t dot = place.find('.');
    return master ? GetTrackControl(*master, std::stoi(place), std::stoi(place.substr(dot + 1))) : nullptr;
}

// Of all its nodes, as the track view lists them.
inline std::vector<Control*> AllTracks(KavMaster* rig) {
    INodeTab nodes;
    if (rig) rig->CollectSystemNodes(nodes, 0);
    std::vector<Control*> tracks;
    for (INode* node : nodes) {
        const std::vector<KavSlaveControl*> parts = CollectNodeTracks(node);  // the body has three
        // A node with one track or none gives its own controller, so the list can also hold
        // controllers that are no KavSlaveControl, such as that of the footsteps.
        if (parts.size() > 1)
            tracks.insert(tracks.end(), parts.begin(), parts.end());
        else
            tracks.push_back(node->Controller());
    }
    return tracks;
}

// The view shows everything first: a rig that walks on leaves it, and can't be clicked.
inline bool ClickInView(INode* node, bool add = false) {
    ViewExp* view = GetCOREInterface()->ActiveView();
    view->Frame(nullptr);
    GetCOREInterface()->ReleaseView(view);
    return HostUser::Click(node, add);
}

// Drags with the left button, and may give up with the right one.
inline bool DragMouse(HWND window, POINT from, POINT by, bool accept) {
    if (!window) return false;
    const POINT to = {from.x + by.x, from.y + by.y};
    User::Mouse(window, WM_LBUTTONDOWN, from.x, from.y);
    // Half the way first, then all of it, in whole pixels: 5 goes by way of 2. With no distance
    // the drag is a click.
    for (int part : {2, 1}) User::Mouse(window, WM_MOUSEMOVE, from.x + by.x / part, from.y + by.y / part);
    // The right press must come while the left button is still down, or the drag would have been
    // accepted already.
    if (!accept) User::Mouse(window, WM_RBUTTONDOWN, to.x, to.y);
    User::Mouse(window, WM_LBUTTONUP, to.x, to.y);
    if (!accept) User::Mouse(window, WM_RBUTTONUP, to.x, to.y);
    return true;
}

// One of the points that a hand or foot can be held at, while the mode shows them.
inline bool ClickPivot(int number) {
    KavMaster* rig = GetSelectedMaster();
    if (!rig || !IsPivotSelectionActive()) return false;
    Point3 places[MAX_PIVOTS];
    const int count = GetPivotPositions(*rig, rig->ik.selectedPivot.limb, places);
    if (!count) return false;
    ViewExp* view = GetCOREInterface()->ActiveView();
    view->Frame(nullptr);
    // The pivots come in the rig's own frame, so its transform has to be set before ToPixel.
    // Framing comes before both, since it changes where a point falls on the screen.
    view->Graphics()->SetTransform(GetRigFrame(*rig));
    Point2 pixel;
    const bool isShown = view->Graphics()->ToPixel(places[number % count], pixel);
    const HWND window = view->Window();
    GetCOREInterface()->ReleaseView(view);
    return isShown && DragMouse(window, {int(pixel.x), int(pixel.y)}, {0, 0}, true);
}

inline void OpenAllPages() {
    RollupPages* pages = GetCOREInterface()->RollupWindow();
    for (int i = 0; pages && i < pages->PageCount(); ++i)
        if (!pages->IsRollupPanelOpen(i)) pages->SetPanelOpen(i, true);
    // And their sections. Each lies behind its header.
    HWND header = nullptr;
    // Relies on AllWindows giving a section after its header, with no other dialog between. The
    // header is remembered until the next dialog; if that one is hidden, the header is pressed to
    // open it.
    for (HWND window : AllWindows()) {
        const auto record = FindWindowRecord(window);
        if (!record || !record->templateId) continue;
        if (header && !record->shown) User::Press(header, section_header::Header);
        header = record->templateId == section_header::Dialog ? window : nullptr;
    }
}

// Opens the workbench with that node's tracks. False without a node.
inline bool ShowInWorkbench(INode* node) {
    if (!node) return false;
    if (!IsWorkbenchOpen()) OpenWorkbenchWindow();
    User::Select(workbenchWindow.window, workbench_window::Tabs, {PAGE_TRACKS});
    const auto& nodes = GetWorkbenchRigs().nodes;
    // The row to choose is the node's index in GetWorkbenchRigs, so the list on the page must keep
    // that order. A node that is not there gives false.
    const auto row =
        std::find_if(nodes.begin(), nodes.end(), [&](const auto& listed) { return listed.Node() == node; });
    return row != nodes.end() && User::Select(workbenchWindow.pages[PAGE_TRACKS], track_choice_page::NodeList,
                                              {int(row - nodes.begin())});
}

// Chooses what the page does, on all chosen tracks, and has it done.
inline bool UseWorkbench(WorkbenchPage shown, int list, int choice, int button) {
    User::Select(workbenchWindow.window, workbench_window::Tabs, {shown});
    const HWND page = workbenchWindow.pages[shown];
    if (shown != PAGE_FIX) User::Press(page, analyse_page::AllTracks);
    User::Select(page, list, {choice});
    // Only this press decides the result; a tab or a choice that can't be taken goes unnoticed.
    return User::Press(page, button);
}

// The rigs alone, for so many milliseconds.
inline void PlayRigs(int milliseconds) {
    // Steps of 20 ms in place of the real clock keep the playback from depending on how fast the
    // machine is. The 0 at the end gives the real clock back.
    User::StepClock(20);
    const auto stop = [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) {
        StopRealTimePlayback();
    };
    // Set before the playback starts, since the stop has to come while RunRealTimePlayback is
    // still running. The false makes the timer fire once.
    timeSetEvent(milliseconds, 1, stop, 0, false);
    RunRealTimePlayback();
    User::StepClock(0);
}

inline HWND PaneNamed(const std::string& name) {
    ViewExp* view = GetCOREInterface()->ActiveView();
    const HWND window = view->Window();
    GetCOREInterface()->ReleaseView(view);
    // Any other name means the mixer's left pane. The handle can be null while its window is
    // closed, which DragMouse refuses.
    return name == "view"    ? window
           : name == "graph" ? GetGraphWindow().view
           : name == "mixer" ? GetMixerMain().windows.trackPane
                             : GetMixerMain().windows.leftPane;
}

// In footstep mode, where that one is selected, or without one all. False when the rig can't be in that.
inline bool DragFootstep(const std::string& name, int step, const std::string& how, const Point3& by,
                         bool accept) {
    KavMaster* rig = RigNamed(name);
    const bool wasInMode = rig && rig->modes.footstepMode;
    try {
        // An unknown name fails here as well, so there is a rig past this point.
        run_script((name + ".footstepMode = true").c_str());
    } catch (const ScriptError&) {
        return false;
    }
    FootprintTrack& steps = rig->records.record->footsteps;
    Control* control = rig->GetNode(part::Footprints, 0)->Controller();
    // A step past the last one drags nothing but still counts as done, and the mode is put back
    // below. A negative step selects all footsteps.
    if (step < steps.count) {
        steps.ClearSelection();
        for (int i = 0; i < steps.count; ++i) {
            if (step >= 0 && i != step) continue;
            steps.Select(i, true);
            // Select marks both ends of a footstep. Clearing the end leaves only its start to be
            // dragged in time, and the other way round.
            if (how == "start") steps.endSelected.Clear(i);
            if (how == "end") steps.startSelected.Clear(i);
        }
        if (how == "move" || how == "turn") {
            ToolDrag drag(how == "turn" ? Interface::TOOL_ROTATE : Interface::TOOL_MOVE, control);
            drag.Step(by * 0.5f);
            drag.Step(by);
            accept ? drag.Accept() : drag.Abort();
        } else {
            const int frame = GetTicksPerFrame();
            // The halving is done in whole frames before they become ticks: 5 frames go by way of
            // 2, never to a time between frames.
            HostUser::DragKeys(control, {int(by.x) / 2 * frame, int(by.x) * frame}, false, accept);
        }
    }
    if (!wasInMode) run_script((name + ".footstepMode = false").c_str());
    return true;
}

// The time without footsteps at a frame, where the track view shows these.
inline bool ClickGap(const std::string& name, int frame) {
    KavMaster* rig = RigNamed(name);
    if (!rig) return false;
    const auto showGaps = [&name](const std::string& isOn) {
        run_script(("(kavel.getNode " + name + " #footprints).controller.freeFormMode = " + isOn).c_str());
    };
    // The gaps are shown only while this is on, so it has to enclose the click. Afterwards it is
    // off, whatever it was before.
    showGaps("true");
    const int hits = HostUser::ClickTrack(rig->GetNode(part::Footprints, 0)->Controller(),
                                          frame * GetTicksPerFrame(), SELECT_ON);
    showGaps("false");
    return hits > 0;
}

// Copied footsteps float beside the rig's own, until they are dropped on one of these.
inline bool DropFootsteps(const std::string& name, int step, bool accept) {
    KavMaster* rig = RigNamed(name);
    // The placement holds the floating copy and is null without one, so this check stands before
    // the references into it.
    if (!rig || !rig->footsteps.footstepsChanged || !GetFootstepCopy().placement) return false;
    const FootprintTrack &own = rig->records.record->footsteps,
                         &copied = GetFootstepCopy().placement->footsteps;
    if (!own.count || !copied.count) return false;
    // The rig's footsteps are stored in its own frame and are brought into the world here; the
    // copied ones are there already. The difference lays the first copied footstep on the chosen
    // one.
    const Point3 by =
        own.matrices[step % own.count].Translation() * GetRigFrame(*rig) - copied.matrices[0].Translation();
    ToolDrag drag(Interface::TOOL_MOVE, rig->GetNode(part::Footprints, 0)->Controller());
    drag.Step(by * 0.5f);
    drag.Step(by);
    accept ? drag.Accept() : drag.Abort();
    return true;
}

// What the mixer's window shows for a rig, or for "things": the first one of other objects.
inline BaseMixer* ShownMixer(const std::string& name) {
    const KavMaster* rig = name == "things" ? nullptr : RigNamed(name);
    BaseMixer* found = nullptr;
    GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
        // A rig's mixer is known by its address. An unknown rig name finds nothing, rather than
        // the first mixer of other objects.
        if (!found && (rig ? &mixer == &*rig->sources.mixer : name == "things" && mixer.IsTavoMixer()))
            found = &mixer;
    });
    return found;
}

// A key of the body's place, or its height, at its point on the path. All of them below 0.
inline bool DragKeyPoint(const std::string& name, bool isHeight, int key, const Point3& by, bool accept) {
    KavMaster* rig = RigNamed(name);
    INode* body = rig ? rig->GetNode(part::Horizontal, 0) : nullptr;
    // The click selects the body, which the tool and the level below need. If it misses, neither
    // of these has been changed yet.
    if (!body || !ClickInView(body)) return false;
    Interface* core = GetCOREInterface();
    core->SetTool(Interface::TOOL_MOVE);
    run_script((name + ".trackSelection = " + (isHeight ? "2" : "1")).c_str());
    // On level 1 the keys can be chosen and dragged; level 0 comes back after the drag.
    core->SetLevel(1, 0);
    Control* control = body->Controller();
    HitRecord hit;
    hit.info = key;
    // The choice of keys is an undo step of its own, apart from the drag.
    theHold.Begin();
    control->ClearHits(1);
    key < 0 ? control->SelectAllHits(1) : control->SelectHits(&hit, true, false, false);
    theHold.Accept("Select");
    ToolDrag drag(Interface::TOOL_MOVE, control);
    drag.Step(by * 0.5f);
    drag.Step(by);
    accept ? drag.Accept() : drag.Abort();
    core->SetLevel(0, 0);
    return true;
}

// Also onto another row, if the way is long enough.
inline bool DragClip(const std::string& name, int number, int x, int y, bool accept) {
    MixerMain& editor = GetMixerMain();
    if (!editor.windows.trackPane) OpenWindow(editor, GetCOREInterface()->MainWindow(), nullptr);
    // Only set when the rig still has to be added to the window; the result for a missing clip
    // depends on it.
    KavMaster* rig = ShownMixer(name) || name == "things" ? nullptr : RigNamed(name);
    if (rig) ShowKavelInMixer(editor, *rig);  // which may add a trackgroup
    BaseMixer* mixer = ShownMixer(name);
    if (!mixer) return false;
    // The row's rectangle and the place of a time on the screen are used next, and would be out of
    // date without this.
    UpdateLayout(editor, true);
    const MXclip* dragged = nullptr;
    const RECT* row = nullptr;
    // Counts on through groups, tracks and clips, so number 0 is the first clip of all. Only rowA
    // is searched.
    for (const auto& group : mixer->trackgroups)
        for (const auto& track : group->tracks)
            for (size_t i = 0; i < track->rowA.size() && !dragged; ++i)
                if (--number < 0) dragged = track->rowA.at(i).get(), row = &track->rowA.rect;
    // Even without such a clip the call has done something if it added the rig.
    if (!dragged) return rig != nullptr;
    const int fromX = TimeToScreenX((dragged->globstart + dragged->globend) / 2),
              fromY = (row->top + row->bottom) / 2;
    return DragMouse(editor.windows.trackPane, {fromX, fromY}, {x, y}, accept);
}

// Where the flow's graph or the mixer's window shows things of a kind, in the same order in each run. The
// graph has clips and arrows; the mixer has names and boxes on the left, and on the right the edges of clips
// and of ranges, transitions, weight curves and time warps.
struct ShownThings {
    HWND pane = nullptr;
    std::vector<POINT> places;
};

inline ShownThings ShownInGraph(const std::string& kind) {
    const GraphWindow& graph = GetGraphWindow();
    ShownThings found{graph.view, {}};
    MoFlow* const flow = graph.view ? graph.flow.Get() : nullptr;
    if (!flow) return found;
    for (const auto& clip : flow->Clips()) {
        if (kind == "clip") found.places.push_back(GetClipCentre(*clip));
        for (size_t i = 0; kind == "arrow" && i < clip->transitions.size(); ++i) {
            // The place is the middle of the middle stretch: with four points, halfway between the
            // second and the third. The line needs at least two points.
            const std::vector<POINT> line = TransitionArrow(*clip->transitions[i]).points;
            const POINT a = line[line.size() / 2 - 1], b = line[line.size() / 2];
            found.places.push_back({(a.x + b.x) / 2, (a.y + b.y) / 2});
        }
    }
    return found;
}

inline ShownThings ShownLeftInMixer(const std::string& kind) {
    MixerMain& editor = GetMixerMain();
    ShownThings found{editor.windows.leftPane, {}};
    const auto add = [&](const char* of, const RECT& area) {
        // An area without width has nothing to click on.
        if (kind == of && area.right > area.left)
            found.places.push_back({(area.left + area.right) / 2, (area.top + area.bottom) / 2});
    };
    editor.ForEachMixer([&](BaseMixer& mixer) {
        add("name", mixer.nameRect);
        add("box", mixer.expandRect);
        // What is folded keeps its own name and box, but the things inside it are not shown, so
        // their rectangles must not be used.
        if (mixer.minimized) return;
        if (!mixer.IsTavoMixer()) add("box", mixer.balanceBoxRect);
        for (const auto& group : mixer.trackgroups) {
            add("name", group->nameRect);
            add("box", group->expandRect);
            if (group->minimized) continue;
            for (const auto& track : group->tracks) add("box", track->muteRect), add("box", track->soloRect);
        }
    });
    return found;
}

inline ShownThings ShownRightInMixer(const std::vector<HitKind>& kinds) {
    MixerMain& editor = GetMixerMain();
    ShownThings found{editor.windows.trackPane, {}};
    RECT area;
    GetClientRect(found.pane, &area);
    // The search runs the window's own hit test, which writes what it finds into editor.hit, so
    // the window's value is kept and put back.
    const EditorHit former = editor.hit;
    std::map<std::tuple<const void*, const void*, int, int>, POINT> places;  // one for each thing
    for (int y = 0; y < area.bottom; y += 3)
        for (int x = 0; x < area.right; x += 3) {
            TrackPaneHitTest(editor, {x, y});
            const EditorHit& hit = editor.hit;
            if (!std::ranges::count(kinds, hit.hitKind)) continue;
            if (hit.hitKind == HitKind::Clip && hit.hitClipPart == HitPart::Body) continue;
            // Together with the mixer and the clip, these numbers tell one thing from another. The
            // factors keep the kinds of part from running together: clip part 2 with range part 1
            // gives 7. insert keeps the first place found for a thing, which is its topmost and
            // then leftmost one.
            const int key = hit.hitWeightKey + hit.hitTimeWarpKey,
                      part = int(hit.hitClipPart) + int(hit.hitRangePart) * 5 + hit.hitTransitionEnd * 20 +
                             hit.hitTimeWarpSide * 90;
            places.insert({{hit.hitMixer, hit.hitClip, key, part}, {x, y}});
        }
    editor.hit = former;
    // The map is ordered by addresses, which can differ from run to run. Sorting by y and then x
    // lets a number mean the same thing each time.
    std::vector<std::pair<int, int>> sorted;
    for (const auto& [thing, place] : places) sorted.push_back({place.y, place.x});
    std::ranges::sort(sorted);
    for (const auto& [y, x] : sorted) found.places.push_back({x, y});
    return found;
}

inline ShownThings FindShown(const std::string& kind) {
    static const std::map<std::string, std::vector<HitKind>> kinds = {
        {"edge", {HitKind::Clip}},
        {"range", {HitKind::MixerRange, HitKind::TrackgroupRange, HitKind::TrackgroupEdge}},
        {"transition", {HitKind::TransitionPoint}},
        {"band", {HitKind::Transition}},
        {"weight", {HitKind::WeightKey}},
        {"curve", {HitKind::WeightCurve}},
        {"warp", {HitKind::TimeWarpPoint, HitKind::TimeWarpLine}}};
    if (kind == "clip" || kind == "arrow") return ShownInGraph(kind);
    if (!GetMixerMain().windows.trackPane) return {};
    UpdateLayout(GetMixerMain(), true);
    // Whatever isn't in the table is looked for on the left, where unknown kinds find nothing.
    return kinds.contains(kind) ? ShownRightInMixer(kinds.at(kind)) : ShownLeftInMixer(kind);
}

inline bool GrabShown(const std::string& kind, int number, POINT by, bool accept) {
    // The number wraps round, so it can be larger than the count: 7 with 5 places takes the third.
    const ShownThings found = FindShown(kind);
    return !found.places.empty() &&
           DragMouse(found.pane, found.places[size_t(number) % found.places.size()], by, accept);
}

// By the right button. Things in the graph have a dialog instead of a menu: it opens without a command.
inline bool PickFromMenu(const std::string& kind, int number, int command) {
    const ShownThings found = FindShown(kind);
    if (found.places.empty()) return false;
    const POINT at = found.places[size_t(number) % found.places.size()];
    // The choice has to be waiting before the press, because the menu takes it when it opens.
    if (command) User::PickMenu(command);
    User::Mouse(found.pane, WM_RBUTTONDOWN, at.x, at.y);
    User::Mouse(found.pane, WM_RBUTTONUP, at.x, at.y);
    return true;
}

// Saves the scene and opens it again. Scripts know the rigs by the same names.
inline bool Fetch() {
    std::string names;
    // The variables still hold rigs of the scene that is about to be closed. The lines that find
    // each rig again by its root name are therefore written now, and run after the opening.
    for (const char* name : {"ada", "bo", "cy"})
        if (KavMaster* rig = RigNamed(name))
            names += std::string(name) + " = (findNode \"" + rig->GetRootName() + "\").controller\n";
    if (!GetCOREInterface()->SaveScene("held.scene") || !GetCOREInterface()->OpenScene("held.scene"))
        return false;
    run_script(names.c_str());
    GetCOREInterface()->RedrawAll();
    return true;
}

// New footsteps, where the user clicks in a view from above.
inline void Tread(const std::string& rig, POINT at, POINT by) {
    // Both modes must be on before the clicks, or these would not append footsteps.
    run_script((rig + ".footstepMode = true; " + rig + ".fsAppendState = true").c_str());
    Interface* core = GetCOREInterface();
    ViewExp* view = core->ActiveView();
    view->SetView(ViewExp::TOP, ViewExp::StandardView(ViewExp::TOP));
    view->Frame(nullptr);
    for (int step : {0, 1}) DragMouse(view->Window(), {at.x + step * by.x, at.y + step * by.y}, {0, 0}, true);
    core->ReleaseView(view);
    core->SetTool(Interface::TOOL_SELECT);
    // The keys are made for the new footsteps while the mode is still on, and only then is it
    // left.
    run_script(("kavel.newFootprintKeys " + rig + "; " + rig + ".footstepMode = false").c_str());
}

inline bool Clone(KavMaster* rig) {
    // cy is the one name for an added rig, shared with CopyByFile and CreateRig, so these make no
    // second one while it stands.
    if (!rig || RigNamed("cy")) return false;
    INodeTab nodes;
    rig->CollectSystemNodes(nodes, 0);
    theHold.Begin();
    const INodeTab copies = GetCOREInterface()->CloneNodes(nodes);
    theHold.Accept("Clone");
    run_script((std::string("cy = (findNode \"") + GetNodeMaster(copies[0])->GetRootName() + "\").controller")
                   .c_str());
    GetCOREInterface()->RedrawAll();
    return true;
}

// Part of a scene is saved, and comes into this one again.
inline bool CopyByFile(KavMaster* rig) {
    Interface* core = GetCOREInterface();
    if (!rig || RigNamed("cy")) return false;
    const SuspendedHold noRecords;  // a merge can't be undone either
    core->Select(rig->GetNode(part::Horizontal, 0));
    if (!core->SaveSelected("part.scene") || !core->MergeScene("part.scene", Interface::MERGE_ALONGSIDE))
        return false;
    // Takes the merged rig to be the last in the list. It needs a name of its own, as findNode
    // could not tell it from the original if both had the same one.
    CollectSceneRigs().back()->SetRootName("Twin", true);
    run_script("cy = (findNode \"Twin\").controller");
    core->RedrawAll();
    return true;
}

// The tip of a key's tangent lies at a time and a value beside the key.
inline bool DragHandle(KavSlaveControl& track, int key, int axis, float by, bool accept) {
    float low = 0, high = 0;
    const SkeletonRecord& record = *track.master->records.record;
    const KeyTrack* keys = GetPartKeyTrack(record, track.part);
    // A part without a key track, or a track without a curve, gives up here.
    if (!keys || !track.GetFCurveExtents(PlainDimension(), low, high, 0)) return false;
    TVBaseCurve& curve = *track.curveHandler->GetCurve();
    const float* tangent =
        curve.GetCurveType() == POSITION_CURVE
            ? keys->GetKeyTangent(key, GetCombinedLinkIndex(record, track.part, track.link), axis, false,
                                  false)
            : nullptr;
    if (!tangent) return false;
    const int t = track.GetKeyTime(key);
    const float there = static_cast<ValueBaseCurve&>(curve).samples.GetSampleAtTime(t)[axis];
    // The tangent holds a distance in ticks and a rise in radians, while the curve's values are in
    // degrees: a key at 800 with value 20 and a tangent of 160 and 0.1 has its tip at 960 and
    // about 25.7.
    const CurvePoint tip = {t + int(tangent[0]), there + tangent[1] * kDegreesPerRadian};
    // Selects this key and lets the others go, so that the handle belongs to it alone.
    HostUser::ClickTrack(&track, t, SELECT_ON | SELECT_CLEAR_FIRST);
    return HostUser::DragTangent(&track, tip, {{tip.t, tip.value + by / 2}, {tip.t, tip.value + by}}, accept);
}

// The keys from a frame on, for some frames, selected in several tracks and dragged together by as many; or
// copied, or deleted.
inline bool EditKeysTogether(const std::vector<Control*>& nodes, const std::string& how, Interval range) {
    // Moves by the length of the range: for frames 10 to 20, a key at 12 goes to 22.
    struct Shift : TimeMap {
        explicit Shift(int by) : by(by) {}
        int MapTime(int t) override { return t + by; }
        int UnmapTime(int t) override { return t - by; }
        int by;
    } shift(range.End() - range.Start());
    std::vector<Control*> tracks;
    for (Control* control : nodes) {
        // Footsteps are taken only when they are the one track asked for.
        const bool isRow =
            control && (nodes.size() == 1 || dynamic_cast<KavSlaveControl*>(control));  // not the footsteps
        // A negative count means that the control has no keys of its own but others below it,
        // which are taken in its place.
        if (isRow && control->NumKeys() >= 0) tracks.push_back(control);
        for (int i = 0; control && control->NumKeys() < 0 && i < control->NumSubs(); ++i)  // of the body
            if (auto* sub = dynamic_cast<Control*>(control->SubAnim(i))) tracks.push_back(sub);
    }
    theHold.Begin();
    for (Control* track : tracks)
        for (int i = 0; i < track->NumKeys(); ++i)
            track->SelectKey(i, range.InInterval(track->GetKeyTime(i)));
    theHold.Accept("Select Keys");
    MouseEdit drag("Edit Keys");
    drag.Start(tracks);
    drag.Step([&] {
        for (Control* track : tracks) {
            // Doubling copies first and shifts then, so one key of each pair stays where it was.
            if (how == "thin") track->DeleteKeys(KEYS_SELECTED);
            if (how == "double") track->CloneSelectedKeys(false);
            if (how != "thin") track->MapKeys(&shift, KEYS_SELECTED);
        }
    });
    drag.Accept();
    return !tracks.empty();
}

// From a frame on, for some frames.
inline bool EditTracks(std::vector<Control*> tracks, const std::string& how, int from, int length) {
    // These work on selected keys and not on stretches of time, so they branch off before the
    // tracks are sorted out. Null tracks are passed on and skipped there.
    if (how == "slide" || how == "double" || how == "thin")
        return EditKeysTogether(tracks, how,
                                {from * GetTicksPerFrame(), (from + length) * GetTicksPerFrame()});
    // Copying and deleting keys at a time are allowed even where a track doesn't support
    // operations on time itself.
    std::erase_if(tracks, [&how](Control* track) {
        return !track || (!track->TimeOpsSupported() && how != "copy" && how != "drop");
    });
    if (tracks.empty()) return false;
    const int frame = GetTicksPerFrame(), at = from * frame, by = length * frame;
    // A word fits at most one of these lines. With from 10 and length 5, fit spreads frames 10 to
    // 15 over 10 to 20, and paste puts a copy of them in at 15.
    const auto edit = [&](Control* track) {
        if (how == "insert") track->InsertTime(at, by);
        if (how == "cut") track->DeleteTime({at, at + by}, 0);
        if (how == "stretch") track->ScaleTime({at, at + by}, 1.5f);
        if (how == "fit") track->RescaleTime({at, at + by}, {at, at + 2 * by});
        if (how == "copy") track->CopyKeysFromTime(at, at + by, 0);
        if (how == "drop") track->DeleteKeyAtTime(at);
        if (how == "span") track->EditTimeRange({at, at + by}, 0);
        if (how == "paste" && track->TrackCopyable({at, at + by}, 0)) {
            // The clip belongs to this code from here on and may be null; it is deleted whether or
            // not it could be pasted.
            TrackClipObject* clip = track->CopyTrackRange({at, at + by}, 0);
            if (track->TrackPasteable(clip, {at + by, at + by}, 0))
                track->PasteTrackRange(clip, {at + by, at + by}, 0);
            if (clip) clip->DeleteThis();
        }
    };
    MouseEdit drag("Edit Track");
    drag.Start(tracks);
    drag.Step([&] { std::ranges::for_each(tracks, edit); });
    drag.Accept();
    return true;
}

// A drafted one can still be shaped in the create panel.
inline bool CreateRig(int x, int y, int height, bool isDraft) {
    // Screen y grows downwards, so taking the height off y drags upwards. Nothing is made while
    // there is a cy.
    if (RigNamed("cy") || !HostUser::Create(ClassDescriptor(PluginClass::Master), {{x, y}, {x, y - height}}))
        return false;
    if (!isDraft) HostUser::ShowTask(TASK_MOTION);
    OpenAllPages();
    // The new rig is taken to be the last in the list, and cy is set through the name that it was
    // given.
    run_script(
        (std::string("cy = (findNode \"") + CollectSceneRigs().back()->GetRootName() + "\").controller")
            .c_str());
    return true;
}
