// Objects come into a mixer, and leave it.
#include <algorithm>

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/host_object_choice.h"
#include "kavel/hostmixer/node_picker.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/hostmixer/tavo_mixer_manager.h"
#include "kavel/mixer/commands/balance_dialog.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/edit/hold.h"
#include "platform/host/edit/selection.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

bool Has(const INodeTab& nodes, const INode* node) {
    return std::find(nodes.begin(), nodes.end(), node) != nodes.end();
}

// The host's dialog without rigs, and without what lies in other mixers.
class AddTheseTavoObjects : public HitByNameDlgCallback {
  public:
    AddTheseTavoObjects(const ClipAssociation* own, const INodeTab& highlightedNodes)
        : own(own), highlightedNodes(highlightedNodes) {}

    const char* Title() override { return Load(title, text::ObjectsForNewMixer); }
    const char* ButtonText() override { return Load(button, text::Add); }
    bool UseFilter() override { return true; }
    // With own null, as for a new mixer, a node that lies in some mixer is refused. With own set,
    // that mixer's nodes pass as well, so they can stay chosen while it is edited.
    bool Filter(INode* node) override {
        const ClipAssociation* const mixer = GetTavoMotionClipMaster()->FindByNode(node);
        return !IsRigNode(node) && (!mixer || mixer == own);
    }
    bool UseResult() override { return true; }
    void Result(INodeTab& nodes) override {
        chosenNodes = nodes;
        accepted = true;
    }
    bool OwnHighlighting() override { return true; }
    bool Highlight(INode* node) override { return Has(highlightedNodes, node); }
    bool ShowHiddenAndFrozen() override { return false; }

    INodeTab chosenNodes;
    // Tells an empty choice that was confirmed from a dialog that was left: in
    // EditSelectedHostObjectMixer the first removes the mixer, the second changes nothing.
    bool accepted = false;

  protected:
    static const char* Load(std::string& text, int id) {
        text = LoadResourceCStr(id).Data();
        return text.c_str();
    }
    std::string title, button;

  private:
    const ClipAssociation* const own;  // whose nodes may be chosen again
    const INodeTab highlightedNodes;
};

class EditTheseTavoObjects : public AddTheseTavoObjects {
  public:
    using AddTheseTavoObjects::AddTheseTavoObjects;
    const char* Title() override { return Load(title, text::ObjectsOfMixer); }
    const char* ButtonText() override { return Load(button, text::Change); }
};

// The mixer's name below the list, and whether objects that leave it keep the mix.
class TavoUICallback : public MixerUICallback {
  public:
    TavoUICallback(std::string name, bool showCheck) : name(std::move(name)), showCheck(showCheck) {}

    // The name goes both ways: the proposal fills the field when the dialog opens, and OK reads
    // field and box back into the public members, where the caller finds them after SelectByName.
    int Hook(HWND window, unsigned message, WPARAM wParam, LPARAM, DialogResizer* resizer) override {
        const HWND field = GetDlgItem(window, editId), box = GetDlgItem(window, checkId);
        if (message == WM_INITDIALOG) {
            if (resizer) resizer->AddControl(editId, DialogResizer::TOP_LEFT, DialogResizer::GROWS_WIDER);
            if (resizer && showCheck) resizer->AddControl(checkId, DialogResizer::TOP_RIGHT);
            if (!showCheck) ShowWindow(box, SW_HIDE);
            SetWindowText(field, name.c_str());
            return 1;
        }
        if (message != WM_COMMAND || LOWORD(wParam) != IDOK) return 0;
        char text[257] = "";
        GetWindowText(field, text, sizeof text);
        name = text;
        checkResult = showCheck && IsDlgButtonChecked(window, checkId);
        return 1;
    }

    std::string name;
    bool checkResult = false;

  private:
    const bool showCheck;
};

// 0: the name can be used.
int ProblemWithName(const std::string& name, const ClipAssociation* own) {
    // Finding the mixer itself under the name is no clash, so it can keep its name when only its
    // objects change.
    const ClipAssociation* const other = GetTavoMotionClipMaster()->FindByName(name);
    return name.empty() ? text::MixerNeedsName : other && other != own ? text::MixerNameTaken : 0;
}

}  // namespace

void AddHostObjectMixer(MixerMain& editor) {
    INodeTab selected;
    selected.Append(int(SelectedNodes().size()), SelectedNodes().data());
    AddTheseTavoObjects choice(nullptr, selected);
    TavoUICallback field(ProposeNameFor(selected), false);
    if (!GetCOREInterface()->SelectByName(&choice, &field) || !choice.accepted) return;
    const int problem =
        choice.chosenNodes.Count() == 0 ? text::NoObjectChosen : ProblemWithName(field.name, nullptr);
    if (problem) {
        ShowMixerMessage(problem);
    } else {
        TheTavoMixerManager.AddTavoMixer(choice.chosenNodes, field.name.c_str());
    }
}

void EditSelectedHostObjectMixer(MixerMain& editor) {
    // A selected mixer comes first. One of another kind casts to null and the walk goes on; when
    // none fits, the mixer of the selected track is tried.
    TavoMixer* mixer = nullptr;
    editor.ForEachMixer([&](BaseMixer& shown) {
        if (!mixer && shown.selected) mixer = dynamic_cast<TavoMixer*>(&shown);
    });
    if (!mixer) mixer = dynamic_cast<TavoMixer*>(FindSelectedTrack(editor).mixer);
    if (!mixer || !mixer->owner) return;
    ClipAssociation& group = *mixer->owner;
    INodeTab nodes;
    group.GetNodes(nodes);
    EditTheseTavoObjects choice(&group, nodes);
    TavoUICallback field(group.GetMixerName(), true);
    CloseDialogs(editor, true);
    if (!GetCOREInterface()->SelectByName(&choice, &field) || !choice.accepted) return;
    // The name is judged before the choice, so a mixer whose objects are all taken out is still
    // kept when the name is empty or taken.
    if (const int problem = ProblemWithName(field.name, &group)) {
        ShowMixerMessage(problem);
    } else if (choice.chosenNodes.Count() == 0) {
        // Removal goes by position, so the mixer is looked up in its holder. The return leaves the
        // loop at once, as the count and group may no longer hold afterwards.
        const TavoMotionClipMaster& holder = *GetTavoMotionClipMaster();
        for (int i = 0; i < holder.NumClipAssociations(); ++i)
            if (holder.GetClipAssociation(i) == &group)
                return TheTavoMixerManager.RemoveNthTavoMixer(i, field.checkResult, 0);
    } else {
        RebuildHostMixerNodes(group, field.name, choice.chosenNodes, field.checkResult);
    }
}

// ---- Other objects in a mixer

namespace {

// Where each former node is now; -1: it has left.
using NewPlaces = std::vector<int>;

// Gives -1 for a node that has left and for a place outside the table. With places {0, -1, 1},
// former 2 gives 1, while 1, 5 and -1 give -1.
int PlaceNow(const NewPlaces& places, int former) {
    return former >= 0 && former < int(places.size()) ? places[former] : -1;
}

void Renumber(std::vector<int>& nodes, const NewPlaces& places) {
    for (int& node : nodes) node = PlaceNow(places, node);
    std::erase(nodes, -1);
}

// A sub blend goes with its parent.
void Renumber(ClipTransitionSettings& settings, const NewPlaces& places) {
    // Copies, because both lists are emptied and filled again below. They run in parallel, entry i
    // of one belonging to entry i of the other, so they have to be equally long.
    const std::vector<int> subs = settings.subBlendNodes, parents = settings.subBlendNodesParents;
    Renumber(settings.focusNodes, places);
    Renumber(settings.velocityBlends, places);
    settings.subBlendNodes.clear();
    settings.subBlendNodesParents.clear();
    for (std::size_t i = 0; i < subs.size(); ++i) {
        const int node = PlaceNow(places, subs[i]), parent = PlaceNow(places, parents[i]);
        // A parent that was -1 from the start means there is none, and the entry stays; a parent
        // that has just left takes it along. With places {0, -1, 1}, sub 2 under parent 0 becomes
        // 1 under 0, and sub 2 under parent 1 is dropped.
        if (node == -1 || (parent == -1 && parents[i] != -1)) continue;
        settings.subBlendNodes.push_back(node);
        settings.subBlendNodesParents.push_back(parent);
    }
}

void Renumber(TrackgroupFilter& filter, const NewPlaces& places, int count) {
    // Filled apart from the old filter, since FindObjectsByName can swap places: with {1, 0},
    // writing in place would overwrite flag 1 before it is read.
    TrackgroupFilter now(count);  // new objects are driven
    for (int i = 0; i < int(places.size()); ++i) now.Set(places[i], filter.Get(i));
    filter = now;
}

// Filters and clip settings both name nodes by place, so they must change together. The slaves'
// places are not handled here; RebuildHostMixerNodes sets those itself.
void Renumber(BaseMixer& mixer, const NewPlaces& places, int count) {
    for (const auto& group : mixer.trackgroups) Renumber(group->filter, places, count);
    mixer.ForEachClip([&](MXclip& clip) { Renumber(clip.settings, places); });
}

}  // namespace

// Objects with other names are taken in their order.
void TavoMixer::FindObjectsByName(const std::vector<std::string>& names) {
    INodeTab nodes;
    GetNodes(nodes);
    std::vector<bool> isTaken(size_t(nodes.Count()));
    NewPlaces places(names.size(), -1);
    const auto take = [&](std::size_t i, int place) {
        places[i] = place;
        isTaken[size_t(place)] = true;
    };
    // Equal names are matched over the whole list before positions are tried, so a position can't
    // take a node that a later name fits. isTaken gives a node to one name at most, which pairs
    // repeated names in order. With names Box, Ball and nodes Ball, Cone, Ball gets place 0; Box
    // then finds place 0 taken and stays at -1.
    for (std::size_t i = 0; i < names.size(); ++i)
        for (int k = 0; k < nodes.Count() && places[i] == -1; ++k)
            if (nodes[k] && !isTaken[size_t(k)] && names[i] == nodes[k]->Name()) take(i, k);
    for (std::size_t i = 0; i < std::min(names.size(), isTaken.size()); ++i)
        if (places[i] == -1 && !names[i].empty() && nodes[int(i)] && !isTaken[i]) take(i, int(i));
    Renumber(*this, places, nodes.Count());
}

void RebuildHostMixerNodes(ClipAssociation& association, const std::string& name, const INodeTab& nodes,
                           bool bake) {
    MasterTavoClip* const master = association.GetMasterTavoClip();
    if (!master) return;
    {
        const SuspendedHold noUndo;
        INodeTab former, now;
        association.GetNodes(former);
        NewPlaces places;
        // Nodes that stay keep their former order, whatever the order of the choice, and new ones
        // follow them. With former A, B, C and a choice of C, D, A, now becomes A, C, D and places
        // {0, -1, 1}. A null entry counts as having left.
        for (INode* node : former) {
            const bool stays = node && Has(nodes, node);
            places.push_back(stays ? now.Count() : -1);
            if (stays) now.Append(1, &node);
        }
        std::vector<INode*> added;
        // Looking in now, which grows here, also drops a new node that is listed twice.
        for (INode* node : nodes)
            if (node && !Has(now, node) && !IsRigNode(node) && !GetTavoMotionClipMaster()->FindByNode(node)) {
                added.push_back(node);
                now.Append(1, &node);
            }

        // filterIndex still counts by the former places here, so the leaving slaves are gathered
        // and removed before the others are renumbered.
        std::vector<int> leaving;
        for (std::size_t i = 0; i < master->slaves.size(); ++i)
            if (master->slaves[i] && master->slaves[i]->filterIndex >= 0 &&
                PlaceNow(places, master->slaves[i]->filterIndex) == -1)
                leaving.push_back(int(i));
        master->RemoveSlaves(leaving, bake, false);
        for (SlaveControl* slave : master->slaves)
            if (slave && slave->filterIndex >= 0) slave->filterIndex = places[slave->filterIndex];

        association.ReplaceNodes(now);
        association.SetMixerName(name);
        // New nodes stand at the end, so their first place is the count without them: 3 - 1 = 2
        // for D in the example above.
        master->InstallSlaves(MixableTracksOf(added, now.Count() - int(added.size())));
        Renumber(association.mixer, places, now.Count());
        GetReservoir().ReloadTavoSources(*master);
    }
    theHold.ClearUndo();  // former steps know the objects by their old places
    association.mixer.SetDirty(true);
    RenumberDisplayedKavels(GetMixerMain());
    UpdateBalanceDialog(GetMixerMain());
    UpdateLayout(GetMixerMain(), true);
}

// ---- What a trackgroup drives

bool TavoMixer::EditTrackgroupFilter(MXtrackgroup& trackgroup) {
    INodeTab nodes, driven;
    GetNodes(nodes);
    trackgroup.GetTavoFilter(driven);
    NodePickerDialog picker("AddTavoObjectsYo", nodes, driven);
    picker.name = trackgroup.name;
    if (!picker.Run(trackgroup_objects_dialog::Dialog)) return false;
    trackgroup.name = picker.name;
    // The filter goes by the nodes' places in the mixer, and the flag of each is written anew,
    // changed or not. A cancelled dialog has returned before this, so name and filter stay as they
    // were.
    for (int i = 0; i < nodes.Count(); ++i) trackgroup.filter.Set(i, Has(picker.chosenNodes, nodes[i]));
    return true;
}

}  // namespace kavel
