// Which nodes of a mix go over by their speed, and which stay beside these. The user chooses them for one
// transition, and can give them to all others.
#include <algorithm>

#include "kavel/curves/curve_texts.h"
#include "kavel/hostmixer/host_transition_editor.h"
#include "kavel/hostmixer/node_picker.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace object_transition_editor;

constexpr const char *kNodesKey = "SelectFociNodesYo", *kSubNodesKey = "SelectSubNodesYo";

// The lists in the settings hold nodes as indices into this tab, so showing, choosing and storing
// nodes all have to go by the order in which the mixer gives them.
INodeTab NodesOf(const EditorPlace& at) {
    INodeTab nodes;
    at.mixer->GetNodes(nodes);
    return nodes;
}

// An index kept in the settings may lie outside the mix. It then gives null, which callers have to
// check: Choose and FillNodeLists pass over it, and PickSubBlendNodes gives up.
INode* NodeAt(const INodeTab& nodes, int index) {
    return index >= 0 && index < nodes.Count() ? nodes[index] : nullptr;
}

INodeTab Choose(const INodeTab& nodes, const std::vector<int>& indices) {
    INodeTab chosen;
    for (const int index : indices)
        if (INode* const node = NodeAt(nodes, index)) chosen.Append(1, &node);
    return chosen;
}

// The way back from Choose. Indices come in the order of the chosen nodes, and a node outside the
// mix is dropped: with nodes A, B, C, the choice C, A gives 2, 0.
std::vector<int> IndicesIn(const INodeTab& nodes, const INodeTab& chosen) {
    std::vector<int> indices;
    for (INode* node : chosen) {
        const auto place = std::find(nodes.begin(), nodes.end(), node);
        if (place != nodes.end()) indices.push_back(int(place - nodes.begin()));
    }
    return indices;
}

// Entries must be valid positions in rising order. Erasing from the back keeps the earlier
// positions true: from {4, 7, 9}, entries {0, 2} take out 9 and then 4, which leaves {7}. From the
// front, position 2 would be gone after the first step.
template <class T>
void RemoveEntries(std::vector<T>& list, const std::vector<int>& entries) {
    for (std::size_t i = entries.size(); i-- > 0;) list.erase(list.begin() + entries[i]);
}

// Nodes that stay beside a velocity blend go with it.
void SetVelocityBlends(ClipTransitionSettings& settings, std::vector<int> blends) {
    settings.velocityBlends = std::move(blends);
    // Positions are gathered first and erased afterwards, since erasing shifts the entries behind.
    // Both sub-blend lists lose the same positions, because entry i of one belongs to entry i of
    // the other.
    std::vector<int> alone;
    for (std::size_t i = 0; i < settings.subBlendNodes.size(); ++i)
        if (settings.FindSubBlendParent(i) < 0) alone.push_back(int(i));
    RemoveEntries(settings.subBlendNodes, alone);
    RemoveEntries(settings.subBlendNodesParents, alone);
    // Marks the settings as the clip's own. CaptureVelocityBlendValues would otherwise replace
    // them with those of another clip.
    settings.isSet = 1;
}

// The line carries its position in the settings list as item data. Line numbers can't serve for
// that, as FillNodeLists leaves out entries whose node isn't found.
void AddLine(HWND list, const std::string& text, std::size_t entry) {
    const LRESULT line = SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
    SendMessage(list, LB_SETITEMDATA, line, entry);
}

}  // namespace

void HostTransitionEditor::EnableNodeCommands(bool on) {
    for (const int id : {ChooseWhatGoesOver, RemoveWhatGoesOver, SameSpeedForAll})
        EnableToolbarButton(window, VelocityToolbar, id, on);
    for (const int id : {RemoveWhatStays, SameStayForAll})
        EnableToolbarButton(window, SubBlendToolbar, id, on);
    EnableToolbarButton(window, SubBlendToolbar, ChooseWhatStays,
                        false);  // until one velocity blend is selected
    // FillNodeLists only adds lines, so the lists have to be emptied before it runs, or entries
    // would show twice.
    for (const int list : {VelocityList, SubBlendList})
        SendMessage(GetDlgItem(window, list), LB_RESETCONTENT, 0, 0);
}

void HostTransitionEditor::FillNodeLists(const EditorPlace& at) {
    const ClipTransitionSettings& settings = at.clip->settings;
    const INodeTab nodes = NodesOf(at);
    const HWND blends = GetDlgItem(window, VelocityList), subs = GetDlgItem(window, SubBlendList);
    // The position i is kept even when entries are skipped. If entry 0 has no node, the first line
    // stands for entry 1, and removing that line still takes out the right one.
    for (std::size_t i = 0; i < settings.velocityBlends.size(); ++i)
        if (const INode* node = NodeAt(nodes, settings.velocityBlends[i])) AddLine(blends, node->Name(), i);
    for (std::size_t i = 0; i < settings.subBlendNodes.size(); ++i) {
        const INode* const node = NodeAt(nodes, settings.subBlendNodes[i]);
        const bool hasParent = settings.FindSubBlendParent(i) >= 0;
        const INode* const parent = hasParent ? NodeAt(nodes, settings.subBlendNodesParents[i]) : nullptr;
        // A node without a parent entry is still listed, with the text for being alone. One whose
        // parent entry points outside the mix is not.
        if (!node || (hasParent && !parent)) continue;
        const std::string behind =
            parent ? "(" + std::string(parent->Name()) + ")" : LoadResourceCStr(text::Alone).Data();
        AddLine(subs, std::string(node->Name()) + " " + behind, i);
    }
    for (const HWND list : {blends, subs}) FitListBoxHorizontalExtent(list, false, {});
}

// Gives positions in the settings lists, not line numbers. RemoveEntries relies on them rising, as
// they do when lines stand in the order in which FillNodeLists added them.
std::vector<int> HostTransitionEditor::SelectedEntries(int id) const {
    const HWND list = GetDlgItem(window, id);
    std::vector<int> entries;
    // LB_GETSEL answers above zero for a selected line and LB_ERR, which is negative, on failure,
    // so only a positive answer counts.
    for (int line = 0; line < int(SendMessage(list, LB_GETCOUNT, 0, 0)); ++line)
        if (SendMessage(list, LB_GETSEL, line, 0) > 0)
            entries.push_back(int(SendMessage(list, LB_GETITEMDATA, line, 0)));
    return entries;
}

// True means that the control belongs to the node lists and was dealt with here, even if the user
// cancelled a dialog or nothing was selected. False leaves it to the caller.
bool HostTransitionEditor::OnNodeCommand(const EditorPlace& at, int control) {
    switch (control) {
        case VelocityList:
            // A node can stay beside just one velocity blend, so the command needs exactly one
            // selected line.
            EnableToolbarButton(window, SubBlendToolbar, ChooseWhatStays,
                                SelectedEntries(VelocityList).size() == 1);
            return true;
        case ChooseFocus: PickFocusNodes(at); return true;
        case FocusForAll: GiveToAll(at, &ClipTransitionSettings::CopyFocusFrom); return true;
        case ChooseWhatGoesOver: PickVelocityBlends(at); return true;
        case RemoveWhatGoesOver: RemoveVelocityBlends(at); return true;
        case SameSpeedForAll: GiveToAll(at, &ClipTransitionSettings::CopyVelocityBlendsFrom); return true;
        case ChooseWhatStays: PickSubBlendNodes(at); return true;
        case RemoveWhatStays: RemoveSubBlendNodes(at); return true;
        case SameStayForAll: GiveToAll(at, &ClipTransitionSettings::CopySubBlendsFrom); return true;
    }
    return false;
}

void HostTransitionEditor::PickFocusNodes(const EditorPlace& at) {
    const INodeTab nodes = NodesOf(at);
    ClipTransitionSettings& settings = at.clip->settings;
    // The same node tab turns indices into nodes for the dialog and the choice back into indices,
    // so both refer to one order.
    NodePickerDialog picker(kNodesKey, nodes, Choose(nodes, settings.focusNodes));
    if (picker.Run(objects_dialog::Dialog))
        Edit(at, [&] { settings.focusNodes = IndicesIn(nodes, picker.chosenNodes); });
}

void HostTransitionEditor::PickVelocityBlends(const EditorPlace& at) {
    const INodeTab nodes = NodesOf(at);
    ClipTransitionSettings& settings = at.clip->settings;
    NodePickerDialog picker(kNodesKey, nodes, Choose(nodes, settings.velocityBlends));
    // Goes through SetVelocityBlends, so that a velocity blend dropped from the choice also takes
    // along the nodes that stayed beside it.
    if (picker.Run(objects_dialog::Dialog))
        Edit(at, [&] { SetVelocityBlends(settings, IndicesIn(nodes, picker.chosenNodes)); });
}

void HostTransitionEditor::RemoveVelocityBlends(const EditorPlace& at) {
    const std::vector<int> removed = SelectedEntries(VelocityList);
    if (removed.empty()) return;
    // Works on a copy, because SetVelocityBlends takes the whole new list and then looks for nodes
    // that have lost their parent.
    std::vector<int> blends = at.clip->settings.velocityBlends;
    RemoveEntries(blends, removed);
    Edit(at, [&] { SetVelocityBlends(at.clip->settings, blends); });
}

// From the nodes that hang where the velocity blend hangs.
void HostTransitionEditor::PickSubBlendNodes(const EditorPlace& at) {
    const INodeTab nodes = NodesOf(at);
    ClipTransitionSettings& settings = at.clip->settings;
    const std::vector<int> selected = SelectedEntries(VelocityList);
    INode* const parent =
        selected.size() == 1 ? NodeAt(nodes, settings.velocityBlends[selected[0]]) : nullptr;
    // Without a scene parent there are no siblings to offer.
    if (!parent || !parent->Parent()) return;
    INodeTab candidates;
    const std::vector<int>& taken = settings.subBlendNodes;
    for (int i = 0; i < parent->Parent()->ChildCount(); ++i) {
        INode* const node = parent->Parent()->Child(i);
        const auto place = std::find(nodes.begin(), nodes.end(), node);
        // A node that already stays beside some velocity blend isn't offered again, so this dialog
        // adds no node to the list twice.
        const bool isTaken = std::find(taken.begin(), taken.end(), int(place - nodes.begin())) != taken.end();
        if (node != parent && place != nodes.end() && !isTaken) candidates.Append(1, &node);
    }
    NodePickerDialog picker(kSubNodesKey, candidates, INodeTab());
    if (!picker.Run(objects_dialog::Dialog)) return;
    Edit(at, [&] {
        for (const int node : IndicesIn(nodes, picker.chosenNodes)) {
            settings.subBlendNodes.push_back(node);
            // The parent is stored as a node index, not as a position in velocityBlends, so
            // removing another blend doesn't upset it. With velocityBlends {5, 8} and entry 1
            // selected, 8 is stored.
            settings.subBlendNodesParents.push_back(settings.velocityBlends[selected[0]]);
        }
        settings.isSet = 1;
    });
}

void HostTransitionEditor::RemoveSubBlendNodes(const EditorPlace& at) {
    const std::vector<int> removed = SelectedEntries(SubBlendList);
    if (removed.empty()) return;
    Edit(at, [&] {
        RemoveEntries(at.clip->settings.subBlendNodes, removed);
        RemoveEntries(at.clip->settings.subBlendNodesParents, removed);
        at.clip->settings.isSet = 1;
    });
}

// The member function passed in decides which part of the settings is copied, so focus, velocity
// blends and sub blends share this walk over the transition tracks.
void HostTransitionEditor::GiveToAll(const EditorPlace& at,
                                     void (ClipTransitionSettings::*copy)(const ClipTransitionSettings&)) {
    Edit(at, [&] {
        at.mixer->ForEachTrack([&](MXtrack& track) {
            if (track.tracktype != kTransitionTrack) return;
            track.ForEachClip([&](MXclip& clip) {
                // The source clip is met on the walk too, and must not be copied onto itself.
                if (&clip != at.clip) (clip.settings.*copy)(at.clip->settings);
            });
        });
    });
}

}  // namespace kavel
