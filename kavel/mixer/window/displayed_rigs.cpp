// Which rigs the mixer editor shows, and in which order. A rig that is deleted leaves the editor, and comes
// back when that is undone.
#include <algorithm>
#include <memory>

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/dragged_pane.h"
#include "kavel/mixer/window/mixer_colours.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/resources.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {

// ---- Rigs that come and go

namespace {

// Declared ahead because the watcher below calls the first, and the first calls the second.
void SyncDisplayedKavels(MixerMain& editor, const std::vector<KavMaster*>& masters);
void InsertDisplayedKavel(MixerMain& editor, KavMaster& master);

// Watches the centre of mass of every rig. Entries of deleted nodes stay empty, so that undo can fill them
// again.
class AllKavs : public ReferenceMaker {
  public:
    AllKavs() {
        GetMixerMain();  // which thereby outlives it
        RegisterNotification(OnNodeRenamed, this, NOTIFY_NODE_RENAMED);
    }
    // The notification and the references both lead back to this object, so they are undone here,
    // while calls to its virtual methods still reach this class.
    ~AllKavs() override {
        UnRegisterNotification(OnNodeRenamed, this);
        DeleteAllRefsFromMe();
    }

    void AddKavel(KavMaster& master) {
        // The rig is watched through its horizontal centre of mass node. The index behind the last
        // one makes SetReference extend the list, and undo is suspended so that watching leaves no
        // step in it. A node already in the list is not added again.
        INode* node = master.GetNode(part::Horizontal, 0);
        const SuspendedHold withoutUndo;
        if (node && std::find(nodes.begin(), nodes.end(), node) == nodes.end())
            ReplaceReference(NumRefs(), node);
    }

    std::vector<KavMaster*> Masters() const {
        std::vector<KavMaster*> masters;
        // Emptied entries are skipped, so a rig whose node was deleted is missing from the result.
        // SyncDisplayedKavels takes that as its sign to drop the rig.
        for (INode* node : nodes)
            if (KavMaster* master = node ? GetComNodeMaster(node) : nullptr) masters.push_back(master);
        return masters;
    }

    // Emptied entries count as well, which keeps the indices of the others steady.
    int NumRefs() override { return int(nodes.size()); }
    ReferenceTarget* GetReference(int i) override { return i >= 0 && i < NumRefs() ? nodes[i] : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override {
        // A new entry comes from AddKavel and changes nothing in the window. A change to an
        // existing one means that a node went or came back, and then the shown rigs are compared
        // again.
        const bool isNew = i >= NumRefs();
        if (isNew) nodes.resize(i + 1);
        nodes[i] = static_cast<INode*>(target);
        // A deletion that is done again only takes the reference away.
        if (!isNew) SyncDisplayedKavels(GetMixerMain(), Masters());
    }
    int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) override {
        // With another controller the node may lead to another master, or to none, so the masters
        // are looked up anew.
        if (message == MESSAGE_CONTROLLER_REPLACED) SyncDisplayedKavels(GetMixerMain(), Masters());
        return REFERENCE_SUCCEEDED;
    }

  private:
    // A rig is shown under the name of its centre of mass.
    static void OnNodeRenamed(void* watched, NotifyRecord* record) {
        const std::vector<INode*>& nodes = static_cast<AllKavs*>(watched)->nodes;
        const bool isRig = std::find(nodes.begin(), nodes.end(), record->callParameter) != nodes.end();
        if (isRig) ShowOtherRows(GetMixerMain());
    }

    std::vector<INode*> nodes;
};

AllKavs& WatchedRigs() {
    // Made at the first registration of a rig, which is also when the notification is set up.
    static AllKavs rigs;
    return rigs;
}

bool IsIn(const std::vector<KavMaster*>& masters, const KavMaster* master) {
    return std::find(masters.begin(), masters.end(), master) != masters.end();
}

// Brings the shown rigs in line with the given masters. A rig that drops out here keeps its
// mixerDisplayIndex, unlike in RemoveKavelFromDisplay; this is how the second loop knows that it
// was shown when it returns.
void SyncDisplayedKavels(MixerMain& editor, const std::vector<KavMaster*>& masters) {
    const std::vector<KavMaster*> former = editor.displayedKavs;
    std::erase_if(editor.displayedKavs, [&](KavMaster* master) {
        if (IsIn(masters, master)) return false;
        ForgetMixer(editor, *master->sources.mixer);
        return true;
    });
    for (KavMaster* master : masters)
        if (master->sources.mixerDisplayIndex != -1 && !IsIn(editor.displayedKavs, master))
            InsertDisplayedKavel(editor, *master);
    // Without a change in the list there is nothing to renumber or draw.
    if (editor.displayedKavs == former) return;
    RenumberDisplayedKavels(editor);
    ShowChangedMixes(editor);
}

// Puts the rig into the list only; the caller has to renumber and redraw. An index of -1 means
// that the rig was not shown and goes to the end. Otherwise it goes before the first rig with a
// higher index: one with index 1 lands before the one with 2.
void InsertDisplayedKavel(MixerMain& editor, KavMaster& master) {
    Mixer& mixer = *master.sources.mixer;
    // A colour is given once, so a rig that comes back has the one it had.
    if (mixer.colour == -1) mixer.colour = int(NextMixerColour());
    const auto behind = [&](const KavMaster* other) {
        return other->sources.mixerDisplayIndex > master.sources.mixerDisplayIndex;
    };
    const bool isNew = master.sources.mixerDisplayIndex == -1;
    editor.displayedKavs.insert(
        isNew ? editor.displayedKavs.end()
              : std::find_if(editor.displayedKavs.begin(), editor.displayedKavs.end(), behind),
        &master);
}

// A rig that was removed comes back to its place, and one that was added goes.
class DisplayRest : public RestoreObj {
  public:
    // Remembers the index as it is now, so the object has to be made before the rig is added or
    // removed.
    explicit DisplayRest(KavMaster& master) : rig(&master), place(master.sources.mixerDisplayIndex) {}
    void Restore(int) override { Exchange(); }
    void Redo() override { Exchange(); }

  private:
    void Exchange() {
        auto* const master = static_cast<KavMaster*>(rig.Get());
        if (!master) return;
        MixerMain& editor = GetMixerMain();
        // The remembered place and the present one change roles, which lets the same method serve
        // undo and redo. For a rig that was added at 1, undo finds -1, keeps 1 and removes it;
        // redo finds 1 and puts it back.
        const int wanted = std::exchange(place, master->sources.mixerDisplayIndex);
        if (wanted < 0) return RemoveKavelFromDisplay(editor, *master);
        if (IsIn(editor.displayedKavs, master)) return;
        const int shown = int(editor.displayedKavs.size());
        // The list may have become shorter since: a wanted place of 3 with two rigs shown becomes
        // 2, the end.
        editor.displayedKavs.insert(editor.displayedKavs.begin() + std::min(wanted, shown), master);
        RenumberDisplayedKavels(editor);
        ShowChangedMixes(editor);
    }
    WeakReference rig;
    int place;  // -1: not shown
};

void AddFirstTrackgroup(Mixer& mixer) {
    if (!mixer.trackgroups.empty()) return;
    // The state is stored before the change, so the caller needs to have an undo step open.
    mixer.PutUndo();
    mixer.AddTrackgroup(0);
}

}  // namespace

void RegisterKavelWithMixer(KavMaster& master) {
    // The rig is only watched from here on, not shown. Registering it twice does no harm, as
    // AddKavel passes over a known node.
    WatchedRigs().AddKavel(master);
}

// A drag that is under way ends, and the row's controls go.
void ForgetMixer(MixerMain& editor, BaseMixer& mixer) {
    EndDrag(editor);
    mixer.controls.reset();
    mixer.ForEachTrack([](MXtrack& track) { track.controls.reset(); });
}

// ---- The list

void AddKavelToDisplay(MixerMain& editor, KavMaster& master) {
    // A rig stands in the list once. This way in leaves no undo record and does not touch the
    // rig's mode; ShowKavelInMixer does both.
    if (IsIn(editor.displayedKavs, &master)) return;
    InsertDisplayedKavel(editor, master);
    RenumberDisplayedKavels(editor);
    ShowChangedMixes(editor);
}

void ShowKavelInMixer(MixerMain& editor, KavMaster& master) {
    if (IsIn(editor.displayedKavs, &master)) return;
    const RigEdit step(master, text::EnterMixerMode);
    // Put before the insertion, while the index still says that the rig is not shown.
    theHold.Put(new DisplayRest(master));
    Mixer& mixer = *master.sources.mixer;
    AddFirstTrackgroup(mixer);
    mixer.minimized = 0;
    InsertDisplayedKavel(editor, master);
    RenumberDisplayedKavels(editor);
    EnterMixerMode(master, true);
    ShowChangedMixes(editor);
}

void RemoveKavelFromDisplay(MixerMain& editor, KavMaster& master) {
    if (IsIn(editor.displayedKavs, &master)) {
        // The controls go while the rig is still in the list. The index of -1 set below marks a
        // removal by choice, so SyncDisplayedKavels will not bring the rig back. Undo is left to
        // the caller.
        ForgetMixer(editor, *master.sources.mixer);
        std::erase(editor.displayedKavs, &master);
        master.sources.mixerDisplayIndex = -1;
        RenumberDisplayedKavels(editor);
    }
    ShowChangedMixes(editor);
}

void RemoveSelectedMixers(MixerMain& editor) {
    // A copy is walked, since the removals change the list. Going from the back leaves the indices
    // of earlier rigs as they were: of A, B, C, D with B and D selected, D is recorded at 3 and B
    // at 1. Undone in reverse, B returns first and D then fits at 3 again.
    const std::vector<KavMaster*> shown = editor.displayedKavs;
    for (auto master = shown.rbegin(); master != shown.rend(); ++master) {
        if (!(*master)->sources.mixer->selected) continue;
        if (theHold.Holding()) theHold.Put(new DisplayRest(**master));
        RemoveKavelFromDisplay(editor, **master);
    }
    // Host objects keep their mix as keys.
    TavoMotionClipMaster* const hostMixers = FindTavoMotionClipMaster();
    // Counted down because a deletion moves the later groups forward. Without a master the count
    // starts at -1 and the loop does not run.
    for (int i = hostMixers ? hostMixers->NumClipAssociations() - 1 : -1; i >= 0; --i)
        if (const ClipAssociation* group = hostMixers->GetClipAssociation(i); group && group->mixer.selected)
            hostMixers->DeleteClipAssociation(i, true, 0);
}

void MarkDisplayedKavels(MixerMain& editor) {
    // Goes over the rigs of the scene and not just the shown ones, so that the mark is also
    // cleared where a rig has left.
    for (KavMaster* master : CollectSceneRigs())
        master->sources.shownInMixerEditor = IsIn(editor.displayedKavs, master);
}

// Has to follow a change of the list, because undo records and returning rigs rely on the index.
// Rigs outside the list are not touched.
int RenumberDisplayedKavels(MixerMain& editor) {
    for (std::size_t i = 0; i < editor.displayedKavs.size(); ++i)
        editor.displayedKavs[i]->sources.mixerDisplayIndex = int(i);
    return int(editor.displayedKavs.size());
}

int MixerMain::NumMixers() const {
    const TavoMotionClipMaster* const hostMixers = FindTavoMotionClipMaster();
    return int(displayedKavs.size()) + (hostMixers ? hostMixers->NumClipAssociations() : 0);
}

// Rigs and host groups share one numbering, the rigs first: with three rigs shown, index 4 is the
// host's group 1. NumMixers and IndexOfMixer count in the same way.
BaseMixer* MixerMain::GetMixer(int i) const {
    const int rigs = int(displayedKavs.size());
    if (i >= 0 && i < rigs) return displayedKavs[i]->sources.mixer.get();
    const TavoMotionClipMaster* const hostMixers = FindTavoMotionClipMaster();
    ClipAssociation* const group = hostMixers ? hostMixers->GetClipAssociation(i - rigs) : nullptr;
    return group ? &group->mixer : nullptr;
}

int MixerMain::IndexOfMixer(const BaseMixer& mixer) const {
    for (int i = 0; i < NumMixers(); ++i)
        if (GetMixer(i) == &mixer) return i;
    return -1;
}

// ---- The dialog that adds rigs

namespace {

// The position of a rig here is also its row in the list box, so the box must not sort its
// entries.
struct RigChoice {
    std::vector<KavMaster*> rigs;
    std::vector<KavMaster*> chosen;
};

void TakeChosenRigs(HWND list, RigChoice& choice) {
    // LB_GETSEL answers with a negative number on an error, hence the comparison with zero.
    for (std::size_t i = 0; i < choice.rigs.size(); ++i)
        if (SendMessage(list, LB_GETSEL, i, 0) > 0) choice.chosen.push_back(choice.rigs[i]);
}

LRESULT KavelPickDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    const HWND list = GetDlgItem(dialog, add_rigs_dialog::RigList);
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        SetWindowText(dialog, LoadResourceCStr(text::AddRigsTitle).Data());
        PlaceWindowNearCursor(dialog);
        for (KavMaster* rig : reinterpret_cast<RigChoice*>(lParam)->rigs)
            SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(rig->GetRootName()));
        SendMessage(list, LB_SETHORIZONTALEXTENT, 1024, 0);
        return 1;
    }
    auto* choice = reinterpret_cast<RigChoice*>(GetWindowLong(dialog, GWL_USERDATA));
    // Some messages come before WM_INITDIALOG has stored the pointer. It leads to a local variable
    // of AddKavelsDialog, which lives until the modal dialog has ended.
    if (!choice) return 0;
    if (message == WM_CLOSE) return EndDialog(dialog, IDCANCEL);
    if (message != WM_COMMAND) return 0;
    const int id = LOWORD(wParam);
    if (id == IDOK || (id == add_rigs_dialog::RigList && HIWORD(wParam) == LBN_DBLCLK)) {
        TakeChosenRigs(list, *choice);
        EndDialog(dialog, IDOK);
    } else if (id == IDCANCEL) {
        EndDialog(dialog, IDCANCEL);
    } else {
        return 0;
    }
    return 1;
}

}  // namespace

void AddKavelsDialog(MixerMain& editor) {
    RigChoice choice;
    for (KavMaster* rig : CollectSceneRigs())
        if (!IsIn(editor.displayedKavs, rig)) choice.rigs.push_back(rig);
    // Cancelling and a dialog that could not be opened both end here, before an undo step is
    // begun.
    if (DialogBoxParam(resourceLibrary, add_rigs_dialog::Dialog, GetCOREInterface()->MainWindow(),
                       KavelPickDlgProc, reinterpret_cast<LPARAM>(&choice)) != IDOK)
        return;
    theHold.Begin();
    for (KavMaster* rig : choice.chosen) {
        Mixer& mixer = *rig->sources.mixer;
        // One undo step covers the chosen rigs. Each still has the index -1 when it is recorded
        // and inserted, so they line up at the end in the order of the list; the numbers follow
        // once all are in.
        theHold.Put(new DisplayRest(*rig));
        AddFirstTrackgroup(mixer);
        mixer.minimized = 0;
        InsertDisplayedKavel(editor, *rig);
    }
    AcceptUndo(text::AddTrackgroup);
    RenumberDisplayedKavels(editor);
    ShowChangedMixes(editor);
}

}  // namespace kavel
