/*
 * Builds, copies and takes down the master of a rig. The constructor makes the helpers for flow,
 * mixer, host objects and sampled curves and registers the master with the host; the destructor
 * closes dialogs, frees the record with its layers and lets go of registrations and references.
 * Clone constructs a fresh master and fills it from this one, leaving node pointers to the remap,
 * which sets them once the copied nodes exist. A master constructed with a non-zero loading is a
 * scratch one and stays off the list of living masters.
 */
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/extra_tracks/footstep_motion.h"
#include "kavel/plugin/master/rig_lookup.h"

#include <utility>

#include "kavel/curves/curve_action_callback.h"
#include "kavel/curves/rig_sample_cache.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/motions/motion_save_options.h"
#include "kavel/files/settings_file.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/exit_callback.h"
#include "kavel/plugin/global_holders.h"
#include "kavel/plugin/master/living_masters.h"
#include "kavel/plugin/master/master_descriptor.h"
#include "kavel/plugin/master/master_notifications.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"

namespace kavel {
namespace {

void ReadSettingsOnce() {
    static bool isDone = false;
    if (isDone) return;
    // Set before the work, so that a call made from within it returns at once.
    isDone = true;
    BuildFileDialogFilters();
    LoadSettingsFile();
    motionSaveOptions.SaveSegment = filedSettings.SaveSegment;
}

// A record and all layers with it.
void DeleteLayers(SkeletonRecord* record) {
    if (!record) return;
    // The other layers are found through this record, so it has to go last.
    DeleteOtherLayers(*record);
    delete record;
}

// The copy's current layer is that of the original, so that it moves alike.
SkeletonRecord* CopyOfLayers(const SkeletonRecord& record) {
    // Copying starts at the bottom layer, wherever in the stack the given record stands.
    const SkeletonRecord* base = &GetBaseLayer(record);
    auto* copy = new SkeletonRecord(true, base->scaledDisplay != 0);
    CopyLayerChain(*copy, *base, true);
    // Climbs both stacks in step: if the original stands two layers above its base, the copy moves
    // up two as well. It stops early should the copy have no further layer.
    for (const SkeletonRecord* layer = base; layer != &record && copy->layerAbove; layer = layer->layerAbove)
        copy = copy->layerAbove;
    return copy;
}

// The place gets the copy of the node as soon as that exists.
void PatchNode(RemapDir& remap, INode*& place, INode* original) {
    // The remap keeps the address of the place and may write to it later, so the place must not
    // move in the meantime.
    if (original) remap.PatchPointer(reinterpret_cast<void**>(&place), original);
}

}  // namespace

void XtraNodeRecord::Reset() {
    baseNode = nullptr;
    for (int link = 0; link < kMaxLinks; ++link) {
        linkNodes[link] = nullptr;
        linkState[link] = 0;
    }
}

// Made here, so Clone can use the copy's manager without a check.
EvaluationState::EvaluationState() : postMatrices(std::make_unique<PostMatManager>()) {}

EvaluationState::~EvaluationState() = default;

MotionSources::MotionSources() = default;

MotionSources::~MotionSources() = default;

MasterLife::MasterLife() = default;

MasterLife::~MasterLife() = default;

KavMaster::KavMaster(int loading) {
    if (!loading) AddLivingMaster(*this);
    LeaveExtraTracksOutOfFootsteps();
    life.scratch = loading != 0;
    sources.moflow = std::make_unique<MoFlow>(this);
    sources.mixer = std::make_unique<Mixer>(this);
    sources.hostObjects = std::make_unique<HostObjectAnims>(this);
    evaluation.savedTicksPerFrame = GetTicksPerFrame();

    RegisterExitCallback();
    ClassDescriptor(PluginClass::Master)->MakeAutoParamBlocks(this);
    ReadSettingsOnce();
    GetFootstepCopy().placementBoxStale = 0;
    evaluation.curveRegistry = std::make_unique<RigSampleCache>(this);
    // The selection is shared by all rigs. A scratch master must leave it alone, or the user would
    // lose what is selected.
    if (!life.scratch) {
        keyInfoSelection.selectedPart = -1;
        keyInfoSelection.selectedLink = -1;
        keyInfoSelection.selectedLinkTrack = -1;
        keyInfoSelection.selectedGroupPart = -1;
    }

    RegisterMasterNotifications(*this);
    if (!life.scratch) EnsureTrackViewGlobalNodes();
}

KavMaster::~KavMaster() {
    RemoveLivingMaster(*this);
    constexpr unsigned REMOVE_PAGES = 1;
    // The panel would otherwise be left with a pointer to a deleted master.
    if (GetMotionPanel().panelMaster == this) EndEditParams(GetCOREInterface(), REMOVE_PAGES, nullptr);
    CloseMultipleKeysDialogOf(*this);
    // Asks for the own record because in mixer mode records.record can point to the mixer's
    // animation, as the end of Clone shows.
    DeleteLayers(GetOwnRecord(*this));
    // Cleared at once, since the steps below can still reach this master and must not find freed
    // records.
    records.record = records.ownRecord = nullptr;
    UnregisterMasterNotifications(*this);
    GetCOREInterface()->RemoveDeleteUser(this);
    if (life.actionCallback) {
        GetCOREInterface()->Actions()->Deactivate(life.actionCallback.get(), CURVE_ACTION_TABLE);
    }
    // The store is shared, and is emptied only if it was filled for this rig.
    if (GetTrajectoryStore().filledFor == this) GetTrajectoryStore().Clear();
    DeleteAllRefsFromMe();
}

void KavMaster::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::Title);
}

unsigned KavMaster::SuperClassID() {
    return SUPER_CLASS_SYSTEM;
}

Class_ID KavMaster::ClassID() {
    return KavMasterClassDesc::MASTER_CLASS_ID;
}

ReferenceTarget* KavMaster::Clone(RemapDir& remap) {
    // Constructed with 0, so the copy is a full master and joins the list of living ones.
    auto* copy = new KavMaster(0);
    copy->display.bodyType = display.bodyType;
    // References are set through the host rather than assigned, so that it knows of the
    // dependency. Slot 0 holds the random motion parameters, 1 those of the path motion and 2 the
    // retarget reference.
    copy->ReplaceReference(1, remap.CloneRef(life.pathMotionParams));
    copy->ReplaceReference(0, remap.CloneRef(life.randMotionParams));
    copy->xref = xref;

    copy->ReplaceReference(2, remap.CloneRef(retarget.retargetReference));
    // First the original's target, then a patch: if the target is cloned along, the pointer moves
    // to its copy, and otherwise both rigs share the target.
    copy->retarget.retargetMaster = retarget.retargetMaster;
    if (retarget.retargetMaster) {
        remap.PatchPointer(reinterpret_cast<void**>(&copy->retarget.retargetMaster), retarget.retargetMaster);
    }

    for (int id = 0; id < part::StandardCount; ++id) {
        for (int link = 0; link < kMaxLinks; ++link) {
            PatchNode(remap, copy->nodes.partNodes[id][link], nodes.partNodes[id][link]);
        }
    }
    for (int row = 0; row < kDummyParts; ++row) {
        for (int link = 0; link < kMaxSmallLinks; ++link) {
            PatchNode(remap, copy->nodes.dummyNodes[row][link], nodes.dummyNodes[row][link]);
        }
    }
    for (int row = 0; row < kTwistParts; ++row) {
        for (int link = 0; link < kMaxSmallLinks; ++link) {
            PatchNode(remap, copy->nodes.twistNodes[row][link], nodes.twistNodes[row][link]);
        }
    }
    // Sized before the remap gets addresses inside it. Growing the vector afterwards could move
    // its elements and leave the remap writing to freed memory.
    copy->nodes.xtras.resize(nodes.xtras.size());
    for (size_t i = 0; i < nodes.xtras.size(); ++i) {
        for (int link = 0; link < kMaxLinks; ++link) {
            PatchNode(remap, copy->nodes.xtras[i].linkNodes[link], nodes.xtras[i].linkNodes[link]);
        }
        PatchNode(remap, copy->nodes.xtras[i].baseNode, nodes.xtras[i].baseNode);
    }

    copy->sources.moflow->CopyFlowOf(*sources.moflow);
    copy->sources.mixer->CopyFrom(*sources.mixer);
    // The own record is copied even if the mixer's animation is the current one; mixer mode is set
    // up again further down.
    if (const SkeletonRecord* own = GetOwnRecord(*this)) {
        copy->records.record = CopyOfLayers(*own);
        copy->records.savedPlacement = records.savedPlacement;
        copy->sources.moflow->ownPosture = sources.moflow->ownPosture;
        copy->modes.motionFlowMode = modes.motionFlowMode;
        // Extra tracks may have changed the sizes, but not those of a figure that is being edited. The
        // original stays as it is, maybe in a pose without keys.
        if (!own->figureMode)
            RestoreLinkDimensions(GetOwnLinkDimensions(*this), *copy->records.record, *copy);
    }
    copy->figure = figure;
    copy->edits.justCloned = 1;
    copy->display.boneDisplay = display.boneDisplay;
    copy->display.showFootsteps = display.showFootsteps;
    copy->display.showFootstepNumbers = display.showFootstepNumbers;
    copy->display.displayBuffer = display.displayBuffer;
    copy->display.displayBufferTrajectories = display.displayBufferTrajectories;
    std::copy(std::begin(display.footstepColors), std::end(display.footstepColors),
              copy->display.footstepColors);

    for (int limb = 0; limb < 4; ++limb) {
        // Unlike the rig's own nodes, an IK object outside the cloned set stays in use: the
        // original's pointer is kept unless a patch replaces it. The head target below works the
        // same way.
        copy->ik.ikObjects[limb] = ik.ikObjects[limb];
        PatchNode(remap, copy->ik.ikObjects[limb], ik.ikObjects[limb]);
    }
    copy->ik.headTarget = ik.headTarget;
    PatchNode(remap, copy->ik.headTarget, ik.headTarget);
    copy->life.beingCreated = 0;
    copy->footsteps.footstepRange = footsteps.footstepRange;
    copy->placement = placement;

    // Comes after the sizes were restored, so that the stored ones are final, and before mixer
    // mode puts another record in place.
    if (copy->records.record) StoreLinkDimensions(*copy->evaluation.postMatrices, *copy->records.record);
    if (modes.mixerMode) {
        copy->modes.mixerMode = 1;
        // The exchange does both halves: the mixer's animation becomes the current record, and the
        // one it replaces is kept as the own record, where the destructor finds it.
        copy->records.ownRecord =
            std::exchange(copy->records.record, copy->sources.mixer->GetCurrentAnimation());
    }
    BaseClone(this, copy, remap);
    return copy;
}

// The mode stays on while the flow is being edited, but the rig doesn't count as driven then.
bool IsDrivenByMotionFlow(const KavMaster& rig) {
    return rig.modes.motionFlowMode && !rig.sources.moflow->editing;
}

}  // namespace kavel
