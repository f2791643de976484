/*
 * Finishes a loaded rig in two turns of one callback. The first repairs nodes, controllers, tracks
 * and motion flow, registers the rig with workbench and mixer, and queues the callback again; the
 * second switches on the modes the rig was saved in. A rig whose centre node belongs to another
 * master loses its record and is not repaired. Beside this, a check that is shared by all callers
 * during a load looks through the scene for rig nodes without a proper connection. Both sides use
 * damageTold in sceneStorage, so that damage already reported isn't reported again by the check.
 */
#include "kavel/plugin/storage/post_load_repair.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/node_changes.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/rig_nodes.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_references.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/storage/scene_storage.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum BodyKind : int { CENTRE_KIND = 4, SPINE_KIND = 9 };

void Report(const std::string& text) {
    Interface* host = GetCOREInterface();
    const std::string title = LoadResourceCStr(text::Title).Data();
    // A quiet load gets a line in the log instead of a box that waits for an answer.
    if (ResolveQuietPromptMode(AskUser) == AskUser)
        MessageBox(host->MainWindow(), text.c_str(), title.c_str(), MB_ICONEXCLAMATION);
    else
        host->Log(Interface::LOG_ERROR, false, title.c_str(), "%s", text.c_str());
}

void ReportDamage() {
    // Keeps RigCheck silent later in this load: the user has been told.
    sceneStorage.damageTold = true;
    Report(LoadResourceCStr(text::DamagedRig).Data());
}

// Follows the controller to its master and back again. The master must have a record and must list
// this very node under the part and link found, so a second node that claims a place already taken
// fails. A node with a body controller also needs its three tracks, all with that same master.
bool IsConnectedToRig(INode* node) {
    int id = 0, link = 0;
    KavMaster* master = GetMasterPartLink(node, &id, &link);
    if (!master || !master->records.record) return false;
    if (node->Controller()->ClassID() == BODY_CONTROL_CLASS_ID) {
        auto* body = static_cast<KavBodyControl*>(node->Controller());
        for (const KavSlaveControl* track : {body->vertical, body->horizontal, body->turn})
            if (!track || track->master != master) return false;
    }
    if (IsDummyPartId(id) || IsXtraBaseId(id)) return true;  // tips of old rigs are listed nowhere
    return master->GetNode(id, link) == node;
}

// Lives from the first request in a load to the end of its second turn. Its constructor forgets
// damage told in an earlier load, and its destructor lets the next load ask for a new check.
class RigCheck : public PostLoadCallback {
  public:
    RigCheck() { sceneStorage.damageTold = false; }
    ~RigCheck() override { sceneStorage.rigCheckPending = false; }

    void proc(ILoad* load) override {
        // The first call finds false, sets true and queues the object again; the second goes on.
        if (!std::exchange(isLast, true)) return load->AddPostLoad(this);  // after all that wait by now
        // Owned from here on only, because after the first turn the list still needs the object.
        // Each way out below deletes it.
        const std::unique_ptr<RigCheck> self(this);
        if (sceneStorage.damageTold) return;
        // The first bad node ends the search, so that there is one message however many nodes are
        // loose.
        for (INode* node : GetCOREInterface()->Root()->Subtree())
            if (IsRigNode(node) && !IsConnectedToRig(node)) {
                Report(LoadResourceCStr(text::DamagedRig).Data());
                return;
            }
    }

  private:
    bool isLast = false;
};

class RigRepair {
  public:
    // Needs a master with a record, which is dereferenced here; proc has made sure of it.
    RigRepair(KavMaster& master, const KavelPostLoad& load)
        : master(master),
          record(*master.records.record),
          version(load.sceneVersion),
          oldHeadDummy(load.oldHeadDummy),
          followers(load.followers) {}

    void Run();

  private:
    template <class Action>
    void ForEachNode(Action action);

    void LeaveMoveAllMode();
    void ResetState();
    void RepairSpineMeshes();
    void RepairNeck();
    void AddHeadTip();
    void RepairNodeSettings();
    void RepairRootLinks();
    void MoveIKObjectsToFirstLinks();
    void LetGoOfMissingNodes();
    void RepairTipControllers();
    void AddExtraTracks();
    void ReadStructureFromNodes();
    void ReadDisplayFromNodes();
    void ConnectMotionFlow();
    void DropUnwantedCollections();

    KavMaster& master;
    SkeletonRecord& record;
    const int version;  // of the scene
    INode* oldHeadDummy;
    const std::vector<int>& followers;
};

// Standard parts, twist links and tips.
template <class Action>
void RigRepair::ForEachNode(Action action) {
    const auto visit = [&](auto& rows) {
        for (auto& row : rows)
            for (INode* node : row)
                if (node) action(node);
    };
    visit(master.nodes.partNodes);
    visit(master.nodes.twistNodes);
    visit(master.nodes.dummyNodes);
}

// Gives the centre its usual mesh and clears its flag, so that the repair starts from the normal
// state. Run shows the mode again at its end if it is on for all rigs.
void RigRepair::LeaveMoveAllMode() {
    INode* centre = master.GetNode(part::Horizontal, 0);
    if (!centre->MoveAll()) return;
    if (SkelObject* mesh = GetSkelObject(centre)) mesh->SetStyleAndKind(master.display.bodyType, CENTRE_KIND);
    centre->SetMoveAll(false);
}

// A rig of the scene that this one joins may show the footstep buffer. Its own motion comes back with the
// mode's end.
bool IsAnyRigInBufferMode() {
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    return std::any_of(rigs.begin(), rigs.end(),
                       [](const KavMaster* rig) { return rig->modes.ownMotion != nullptr; });
}

void RigRepair::ResetState() {
    modeSwitches.bufferMode = IsAnyRigInBufferMode();
    // Marks of a creation or edit that was under way when the rig was saved mean nothing after
    // loading.
    master.life.beingCreated = 0;
    PendingEdits& edits = master.edits;
    edits.moveRecorded = edits.linksSynced = edits.editedDuringDrag = edits.justCloned = 0;
}

void RigRepair::RepairSpineMeshes() {
    const int links = GetLinkCount(record, part::Spine);
    for (int link = 0; link < links; ++link) {
        SkelObject* mesh = GetSkelObject(master.GetNode(part::Spine, link));
        // A mesh that is already of the spine's kind is left as it is, so a second pass changes
        // nothing.
        if (!mesh || mesh->kind == SPINE_KIND) continue;
        mesh->SetLinkInfo(link, links);
        mesh->SetStyleAndKind(master.display.bodyType, SPINE_KIND);
    }
}

// The first rigs had none: head and arms hung from the spine.
void RigRepair::RepairNeck() {
    if (version > 0) {
        // Later versions are not rebuilt: the user just hears that the neck is absent.
        if (GetLinkCount(record, part::Neck) == 0) ShowResourceMessage(text::NoNeck, 1);
        return;
    }
    // Set before the panel is tested: with or without a new neck, the user gets a message here,
    // and RigCheck needn't add its own.
    sceneStorage.damageTold = true;
    if (!GetMotionPanel().panelInterface) {
        ShowResourceMessage(text::NeckNeedsPanel, 1);
        return;
    }
    INode* head = master.GetNode(part::Head, 0);
    INode* arms[2] = {master.GetNode(part::LeftArm, 0), master.GetNode(part::RightArm, 0)};
    // Head, arms and the old dummy leave their parents before anything is deleted or created, so
    // that no later step acts on the old hierarchy.
    for (INode* node : {head, arms[0], arms[1], oldHeadDummy})
        if (node) node->Detach(GetCOREInterface()->GetTime(), true);
    DeleteRigNode(master, oldHeadDummy, nullptr, part::Head);
    CreatePartNodes(master, part::Neck, 1, nullptr);
    // Rebuilds the chain from the spine's last node to the neck and on to the head. The arms hang
    // from the neck's first link.
    Adopt(GetLastNode(master, part::Spine), master.GetNode(part::Neck, 0));
    Adopt(GetLastNode(master, part::Neck), head);
    if (record.armCount > 0)
        for (INode* arm : arms) Adopt(master.GetNode(part::Neck, 0), arm);
    ShowResourceMessage(text::NeckMade, 1);
}

void RigRepair::AddHeadTip() {
    constexpr int WITH_HEAD_TIP = 2;
    // Scenes of version 0 or 1 get the tip; from 2 on they have it.
    if (version >= WITH_HEAD_TIP) return;
    CreatePartNodes(master, part::HeadTip, 1, GetCOREInterface());
    Adopt(master.GetNode(part::Head, 0), GetDummyNode(master, part::HeadTip, 0));
}

void RigRepair::RepairNodeSettings() {
    ForEachNode([](INode* node) { node->SetBoneAsLine(true); });
    if (INode* footsteps = master.GetNode(part::Footprints, 0)) footsteps->SetFrozen(true);
}

// Arms and legs begin a chain of their own.
void RigRepair::RepairRootLinks() {
    for (int id : {part::Vertical, part::Horizontal, part::Turn})
        if (KavSlaveControl* track = GetTrackControl(master, id, 0)) track->rootLinkFlag = 0;
    for (int id = 0; id < part::StandardCount; ++id) {
        if (IsBodyTrackPartId(id) || id == part::Footprints) continue;
        // Goes through all possible links, not just those in use, and sets the flag both ways:
        // link 0 of an arm gets 1, its link 1 gets 0, and so does link 0 of the spine.
        for (int link = 0; link < kMaxLinks; ++link)
            if (KavSlaveControl* control = GetTrackControl(master, id, link))
                control->rootLinkFlag = link == 0 && IsLimbPartId(id);
    }
}

void RigRepair::MoveIKObjectsToFirstLinks() {
    for (int limb = 0; limb < 4; ++limb) {
        // With four links, last is 3 and the target goes from link 3 to link 0. With a single
        // link, last is 0, from stays null and nothing moves.
        const int id = kLimbs[limb], last = GetLinkCount(record, id) - 1;
        KavSlaveControl* from = last > 0 ? GetTrackControl(master, id, last) : nullptr;
        KavSlaveControl* to = GetTrackControl(master, id, 0);
        if (!sceneStorage.misplacedIKObjects[limb] || !from || !to || !from->targetNode) continue;
        // Kept in a local, since letting go of the reference clears the pointer in the controller.
        INode* object = from->targetNode;
        // Let go first, then set anew. Both go through SetReference, which also writes the
        // master's entry for the limb, so the other order would leave that entry null.
        from->DeleteReference(1);
        to->ReplaceReference(1, object);
    }
    for (Interval& validity : master.ik.ikObjectValidity) validity = Interval::AllTime();
}

// A rig may be saved without what it holds or looks at.
void RigRepair::LetGoOfMissingNodes() {
    // The list tells what was followed at saving time. A part whose node did not come with the
    // scene is released, so that it doesn't go on following nothing.
    for (int id : followers)
        if (!(id == part::Head ? master.ik.headTarget : GetIKObject(master, id)))
            LetGoOfFollowedNode(master, id);
}

void RigRepair::RepairTipControllers() {
    constexpr int FIRST_WITH_TWISTS = 8, LAST_WITH_TWISTS = 9;  // under other numbers
    const auto renumber = [](INode* const(&row)[kMaxSmallLinks], int id) {
        // The class is checked before the cast, as a node may have been given a controller of
        // another kind.
        for (INode* node : row)
            if (node && node->Controller() && node->Controller()->ClassID() == SLAVE_CONTROL_CLASS_ID)
                static_cast<KavSlaveControl*>(node->Controller())->part = id;
    };
    // The row a node lies in decides its part, whatever its controller says: row 2 becomes
    // FirstDummy + 2.
    for (int row = 0; row < kDummyParts; ++row)
        renumber(master.nodes.dummyNodes[row], part::FirstDummy + row);
    if (version < FIRST_WITH_TWISTS || version > LAST_WITH_TWISTS) return;
    for (int row = 0; row < 2; ++row) renumber(master.nodes.twistNodes[row], part::FirstTwist + row);
}

void RigRepair::AddExtraTracks() {
    ForEachLink(master, [&](int id, int link) {
        KavSlaveControl* control = GetTrackControl(master, id, link);
        // Tracks that were loaded stay, with whatever they hold; just controllers without any get
        // new ones.
        if (!control || control->subAnims) return;
        auto* tracks = new KavelSubAnims;
        tracks->BuildTracks(*control);
        control->ReplaceReference(2, tracks);
    });
}

void RigRepair::ReadStructureFromNodes() {
    // The hierarchy of the nodes decides, not the flags in the record. The tracks are resized
    // last, when both flags are right.
    record.trianglePelvis = ThighsHangFromSpine(master);
    // Without arms there are no clavicles to judge by, so the flag keeps its value.
    if (record.armCount > 0) record.triangleNeck = !ClaviclesHangFromNeck(master);
    ResizeAllTracksToStructure(record);
}

void RigRepair::ReadDisplayFromNodes() {
    constexpr int OBJECTS = 1, BONES = 2, BOTH = 3;
    // The first spine node speaks for the whole rig.
    const int bones = master.GetNode(part::Spine, 0) ? master.GetNode(part::Spine, 0)->BoneDisplay() : 0;
    master.display.boneDisplay = bones == INode::BONE_ONLY          ? BONES
                                 : bones == INode::BONE_WITH_OBJECT ? BOTH
                                                                    : OBJECTS;
}

void RigRepair::ConnectMotionFlow() {
    MoFlow& flow = *master.sources.moflow;
    // Clips come first, because the number of them decides below whether the scripts can stay.
    flow.LoadSnippetFiles(false, ReportNothing, false);
    if (ConvertOldSharedMoFlowList()) sceneStorage.sharedFlowsFound = 1;
    RepairSharedMoFlowsAfterLoad(master);
    // Scripts are deleted only from a flow of the rig's own that has scripts but no clips, and
    // only while no shared flows were found in the scene.
    if (flow.sharedFlow || flow.NumScripts() == 0 || flow.NumSnippets() > 0 || sceneStorage.sharedFlowsFound)
        return;
    flow.DeleteAllScripts();
    Report(std::string(master.GetRootName()) + "\n\n" + LoadResourceCStr(text::ScriptsWithoutClips).Data());
}

void RigRepair::DropUnwantedCollections() {
    // Collections stay only if the user wants them and the rig isn't an external reference.
    if (copyPasteOptions.loadSceneCollections && !master.xref.xrefState) return;
    DeleteLoadedCollections(master);
}

// The order matters. Steps that create nodes come before those that go over all nodes, and the
// structure is read once the hierarchy is mended. Workbench and mixer get to know the rig when its
// nodes and references are complete.
void RigRepair::Run() {
    LeaveMoveAllMode();
    // The three body tracks share the centre node, so asking for any of them finds it.
    for (int track : {part::Vertical, part::Turn})
        SetNode(master, track, 0, master.GetNode(part::Horizontal, 0));

    ResetState();

    RepairSpineMeshes();
    // New neck and tip nodes come this early so that settings, root flags, part numbers and extra
    // tracks below reach them too.
    RepairNeck();
    AddHeadTip();
    RepairNodeSettings();
    RepairRootLinks();
    MoveIKObjectsToFirstLinks();
    LetGoOfMissingNodes();
    RepairTipControllers();
    AddExtraTracks();
    UpdateTailKeySpinners(master);

    // Scales are worked out from a posture, so frame 0 is evaluated and carried through the links
    // first.
    if (!record.scaledDisplay) {
        EvaluatePosture(record, 0);
        RunForwardKinematics(record, true);
        UpdateAllNodeObjectScales(master, true);
    }
    if (master.modes.motionFlowMode) KeepOwnPosture(master);
    NotifyControllersStructureChanged(master);
    ConnectMotionFlow();
    ReadStructureFromNodes();
    ReadDisplayFromNodes();
    for (LimbRecord& leg : record.Legs()) std::fill_n(leg.baseSize, 3, 40.0f);  // only filed

    // Follows the steps that create, delete or move nodes, so that the references match the final
    // tables.
    RebuildNodeRefs(master);
    AddRigToWorkbench(master, true);
    RegisterKavelWithMixer(master);
    master.sources.mixer->ResolveSources();  // of clips, which had to wait for the whole scene
    DropUnwantedCollections();
    ParentTwistLinks(master);
    if (modeSwitches.moveAllMode) ShowMoveAllMode(master);  // a mode of all rigs
}

}  // namespace

// The file has the footsteps hidden, as the mode does. They are to come back with its end.
static void EnterSavedFigureMode(KavMaster& master) {
    if (INode* footsteps = master.GetNode(part::Footprints, 0))
        footsteps->SetHidden(!master.display.showFootsteps);
    EnterFigureMode(master);
}

// This redraws the scene: all of its rigs are whole by then.
void KavelPostLoad::ShowModes(KavMaster& rig) const {
    MixerMain& editor = GetMixerMain();
    if (rig.sources.shownInMixerEditor) AddKavelToDisplay(editor, rig);
    // Some modes are shown without extra tracks, unless the user has switched these on there.
    const bool hasExtraTracksInAnyMode = subAnimOptions.enableSubAnims && modeSwitches.resumeSubAnims;
    if (showsFigure) EnterSavedFigureMode(rig);
    if (showsMix) EnterMixerMode(rig, false);
    // Otherwise the modes now on decide, so this comes after they are entered.
    hasExtraTracksInAnyMode ? rig.SetEnableSubAnims(true) : SwitchSubAnimsForModes(rig);
    if (rig.modes.motionFlowMode || rig.modes.mixerMode)  // the clips' files may have changed since
        for (KavMaster* holding : CollectRigsThatHoldOn(rig)) LetHeldKeysWait(*holding);
    FitViewToRange(editor);
}

void CheckRigsAfterLoad(ILoad& load) {
    // The first caller finds false and adds the check; further ones find true and add nothing,
    // until the check is deleted and clears the flag.
    if (!std::exchange(sceneStorage.rigCheckPending, true)) load.AddPostLoad(new RigCheck);
}

void DropRecord(KavMaster& rig) {
    // Taken from the master before it is deleted, so that the master never points to a dying
    // record. A second call finds null and does nothing.
    SkeletonRecord* record = std::exchange(rig.records.record, nullptr);
    if (!record) return;
    // The other layers are reached through this record, so they must go before it.
    DeleteOtherLayers(*record);
    delete record;
}

KavelPostLoad::KavelPostLoad(KavMaster& owner) : master(&owner) {}

void KavelPostLoad::proc(ILoad* load) {
    // Takes the object over at once: each return below deletes it, and only the release at the end
    // keeps it alive for a second turn.
    std::unique_ptr<KavelPostLoad> self(this);
    // The reference is weak, as the master may have died during the load. Then rig is null and the
    // callback simply ends.
    auto* rig = static_cast<KavMaster*>(master.Get());
    INode* centre = rig && rig->records.record ? rig->GetNode(part::Horizontal, 0) : nullptr;
    // Of nodes that the scene had already, a merge may have left out this rig's: it has got those of another
    // one.
    if (centre && IsRigNode(centre) && GetNodeMaster(centre) != rig) {
        DropRecord(*rig);
        centre = nullptr;
        damaged = true;
    }
    const bool isRig = centre != nullptr;
    // Set here or while reading. It is cleared as it is told, so that a second turn can't repeat
    // the message.
    if (std::exchange(damaged, false)) ReportDamage();
    if (!isRig) return;
    // Second turn. Waiting until now matters, since showing a mode redraws the scene and would
    // touch rigs not repaired yet.
    if (isRepaired) return ShowModes(*rig);
    RigRepair(*rig, *this).Run();
    isRepaired = true;
    // Release hands the object back to the list. Without it, self would delete what the list still
    // calls.
    load->AddPostLoad(self.release());
}

}  // namespace kavel
