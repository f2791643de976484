/*
 * Copies the state of a rig into snapshots and writes it back. LayersCopy holds the records with
 * their layers, ShownSnapshot the display settings, NodeSnapshot the nodes with their links,
 * scales and meshes, and RigSnapshot the motion, modes, sizes and single values. A full restore
 * switches the modes first, because they decide which record pointer means the rig's own motion,
 * and then fills records, sizes and values. RestorePoseTo is the lighter way: it leaves keys and
 * modes alone and puts back the pose and what belongs to it. Neither tells dependents, so the
 * caller has to.
 */
#include "kavel/plugin/undo/rig_snapshot.h"

#include <algorithm>

#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/ui/move_all_dialog.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Single values, of the rig and of those settings for all rigs that edits change on the way.
std::vector<int*> ListSwitches(KavMaster& master) {
    // Snapshots store these values by position, so the list must have the same length and order at
    // each call. The pointers lead into the master and into settings shared by all rigs; they are
    // meant for use at once, not for keeping.
    FootstepCreationSettings& creation = GetFootstepCreationSettings();
    std::vector<int*> switches = {
        &master.evaluation.evalTime,
        &master.evaluation.isEdited,
        &master.evaluation.evalValid,  // a pose that was edited and not keyed is shown as it is
        &master.display.bodyType,
        &master.display.showFootsteps,
        &master.display.showFootstepNumbers,
        &master.footsteps.footstepRangeOverride,
        &master.footsteps.footstepsChanged,
        &creation.insertIndex,
        &creation.createAtCurrentTime,
        &creation.nextSide,
        &GetFootstepCopy().pasteTarget,
        &GetFootstepCopy().insertForm,
        &GetFootstepCopy().pasteState,
        &modeSwitches.bufferMode,
    };
    for (int& mapped : master.edits.keysMapped) switches.push_back(&mapped);
    return switches;
}

// The shared count makes arrays of different lengths a compile error.
template <typename T, size_t count>
void Copy(const T (&from)[count], T (&to)[count]) {
    std::copy_n(from, count, to);
}

template <size_t rows, size_t links>
void CopyNodes(INode* const (&from)[rows][links], INode* (&to)[rows][links]) {
    for (size_t row = 0; row < rows; ++row) Copy(from[row], to[row]);
}

void RestoreMesh(const NodeSnapshot::Mesh& saved) {
    // A node that has no such mesh by now is skipped. Below, a setter is called only where a value
    // differs, so an unchanged mesh is left untouched.
    SkelObject* mesh = GetSkelObject(saved.node);
    if (!mesh) return;
    if (mesh->style != saved.style || mesh->kind != saved.kind)
        mesh->SetStyleAndKind(saved.style, saved.kind);
    if (mesh->linkIndex != saved.link || mesh->linkCount != saved.links) {
        mesh->SetLinkInfo(saved.link, saved.links);
    }
    if (mesh->dim1 != saved.dimensions[0] || mesh->dim2 != saved.dimensions[1]) {
        mesh->SetDimensions(saved.dimensions[0], saved.dimensions[1]);
    }
}

// The rig's own motion, whatever it shows.
SkeletonRecord*& OwnRecord(RigRecords& records) {
    // Returns a reference to the pointer itself, so that a caller can put another record in its
    // place. While ownRecord is null, that is the pointer to the shown record.
    return records.ownRecord ? records.ownRecord : records.record;
}

bool ShowsOther(const RigRecords& records) {
    // Both pointers can be the same: mixer mode without a current animation parks the own record
    // but goes on showing it. That does not count as showing another.
    return records.ownRecord && records.record && records.record != records.ownRecord;
}

// The mix, or its mixdown: the rig may show the other one by the time that a state comes back.
const SkeletonRecord* ShownMix(const KavMaster& master) {
    // Serves for comparing identities. Outside mixer mode it is null, so two states that show a
    // clip compare as equal.
    return master.modes.mixerMode ? master.records.record : nullptr;
}

void SwitchMixerMode(KavMaster& master, int on) {
    if (master.modes.mixerMode == on) return;
    master.modes.mixerMode = on;
    RigRecords& records = master.records;
    if (on) {
        // The own record is parked before the mix takes its place. Without a current animation the
        // rig keeps showing its own motion.
        records.ownRecord = records.record;
        if (SkeletonRecord* mix = master.sources.mixer->GetCurrentAnimation()) records.record = mix;
        master.sources.mixer->dirty = 1;
    } else if (records.ownRecord) {
        // Emptying ownRecord matters as much as putting the record back: OwnRecord and ShowsOther
        // take a filled one as a sign that another record may be shown.
        records.record = std::exchange(records.ownRecord, nullptr);
    }
}

void SwitchMotionFlowMode(KavMaster& master, int on) {
    if (master.modes.motionFlowMode == on) return;
    MoFlow& flow = *master.sources.moflow;
    if (on) {
        master.modes.motionFlowMode = 1;
        flow.AttachToMaster(master);
    } else {
        // The clip edit and the editor windows are closed while the mode is still on; the flag
        // falls only after that.
        flow.EndAnyClipEdit();
        flow.CloseEditorWindows(true);
        master.modes.motionFlowMode = 0;
        ReopenMoveAllDialog(master);
    }
    master.footsteps.footstepBoxStale = 1;
}

}  // namespace

// Base is declared before current and so exists when the layers are copied into it. Current points
// to one of those layers, which need not be the base.
LayersCopy::LayersCopy(const SkeletonRecord& record)
    : base(std::make_unique<SkeletonRecord>()), current(&CopyAllLayers(*base, record)) {}

LayersCopy::~LayersCopy() {
    // The unique_ptr frees the base alone. The other layers have to go here, while the base that
    // leads to them still exists.
    DeleteOtherLayers(*base);
}

void LayersCopy::PoseLayersOf(SkeletonRecord& record) const {
    // Both stacks are walked upwards from their base layers, in pairs, until the shorter one ends.
    // With three copied layers and two in the rig, the third copy is not used.
    SkeletonRecord* layer = &GetBaseLayer(record);
    for (const SkeletonRecord* copy = base.get(); copy && layer;
         copy = copy->layerAbove, layer = layer->layerAbove) {
        const int inPlace = layer->inPlace, kind = layer->inPlaceKind;  // only how it is shown
        CopyPostureOfSameFigure(*layer, *copy, true);
        layer->inPlace = inPlace;
        layer->inPlaceKind = kind;
    }
}

ShownSnapshot::ShownSnapshot(const KavMaster& master)
    : showFootsteps(master.display.showFootsteps), showFootstepNumbers(master.display.showFootstepNumbers) {
    // Without a record the in-place values stay 0, which keeps the comparison of two snapshots
    // defined.
    if (!master.records.record) return;
    const SkeletonRecord& base = GetOwnBase(master);
    inPlace = base.inPlace;
    kind = base.inPlaceKind;
}

void ShownSnapshot::RestoreTo(KavMaster& master) const {
    master.display.showFootsteps = showFootsteps;
    master.display.showFootstepNumbers = showFootstepNumbers;
    if (!master.records.record) return;
    SkeletonRecord& base = GetOwnBase(master);
    base.inPlace = inPlace;
    base.inPlaceKind = kind;
}

NodeSnapshot::NodeSnapshot(KavMaster& master)
    : xtras(master.nodes.xtras.begin(), master.nodes.xtras.end()), shown(master) {
    CopyNodes(master.nodes.partNodes, parts);
    CopyNodes(master.nodes.dummyNodes, dummies);
    CopyNodes(master.nodes.twistNodes, twists);

    INodeTab all;
    master.CollectSystemNodes(all, 0);
    for (INode* node : all) {
        Control* control = node->Controller();
        // The class id is what permits the cast; nodes with other controllers have no link to
        // save.
        if (control && control->ClassID() == SLAVE_CONTROL_CLASS_ID) {
            auto* slave = static_cast<KavSlaveControl*>(control);
            links.push_back({slave, slave->part, slave->link, slave->rootLinkFlag});
        }
        scales.push_back({node, node->ObjectScale()});
        if (const SkelObject* mesh = GetSkelObject(node)) {
            meshes.push_back(
                {node, mesh->style, mesh->kind, mesh->linkIndex, mesh->linkCount, {mesh->dim1, mesh->dim2}});
        }
    }
}

void NodeSnapshot::RestoreTo(KavMaster& master) const {
    CopyNodes(parts, master.nodes.partNodes);
    CopyNodes(dummies, master.nodes.dummyNodes);
    CopyNodes(twists, master.nodes.twistNodes);
    // The rig may have gained or lost extra parts since, so the list gets its former length before
    // it is filled by index.
    master.nodes.xtras.resize(xtras.size());
    for (size_t i = 0; i < xtras.size(); ++i) {
        Copy(xtras[i].linkNodes, master.nodes.xtras[i].linkNodes);
        master.nodes.xtras[i].baseNode = xtras[i].baseNode;
    }
    // Controls and nodes are held as plain pointers and written to directly, so they must still
    // exist when the snapshot is restored.
    for (const Link& saved : links) {
        saved.control->part = saved.part;
        saved.control->link = saved.link;
        saved.control->rootLinkFlag = saved.isRootLink;
    }
    for (const Scale& saved : scales) saved.node->SetObjectScale(saved.scale);
    for (const Mesh& mesh : meshes) RestoreMesh(mesh);
}

RigSnapshot::RigSnapshot(KavMaster& master, bool withMocapRecords)
    : ownDimensions(std::make_unique<PostMatManager>(*master.evaluation.postMatrices)),
      savedPlacement(master.records.savedPlacement),
      ownPosture(master.sources.moflow->ownPosture),
      axisMatrix(master.placement.axisMatrix),
      footstepRange(master.footsteps.footstepRange),
      figure(master.figure),
      retarget(master.retarget),
      motionFlowMode(master.modes.motionFlowMode),
      mixerMode(master.modes.mixerMode),
      ownMotion(master.modes.ownMotion),
      presentPose(master.evaluation.presentPose),
      withExtraTracks(subAnimOptions.enableSubAnims),
      hasExtraSizes(master.evaluation.subAnimsScaled),
      chainTwistBias(keyToolOptions.chainTwistBias),
      mocap(SaveMocapImportState(withMocapRecords)) {
    for (const Matrix* place : master.sources.mixer->Places()) mixPlaces.push_back(*place);
    // A master without a record leaves own null, and each later use checks for that.
    if (const SkeletonRecord* record = OwnRecord(master.records)) own = std::make_unique<LayersCopy>(*record);
    if (ShowsOther(master.records)) {
        shown = std::make_unique<LayersCopy>(*master.records.record);
        shownMix = ShownMix(master);
        // While another record is shown, ownDimensions holds the sizes in use, taken from
        // postMatrices, and this holds those of the rig itself. Otherwise it stays null and
        // ownDimensions stands for both.
        hiddenDimensions = std::make_unique<PostMatManager>(GetOwnLinkDimensions(master));
    }
    for (const int* value : ListSwitches(master)) switches.push_back(*value);
    Copy(master.ik.ikObjectValidity, ikObjectValidity);

    const SkeletonRecord* floating = GetFootstepCopy().placement.get();
    // The placement is shared by all rigs, so it is saved only if this rig has changed footsteps.
    if (master.footsteps.footstepsChanged && floating) {
        floatingFootsteps = std::make_unique<LayersCopy>(*floating);
    }
}

RigSnapshot::~RigSnapshot() = default;

void RigSnapshot::RestorePoseTo(KavMaster& master) const {
    RigRecords& records = master.records;
    if (own && OwnRecord(records)) own->PoseLayersOf(*OwnRecord(records));
    // The shown record gets its pose back only if it is the same mix as at the snapshot, or if
    // neither state is in mixer mode. Otherwise the pose would land in a record that it was not
    // taken from.
    if (shown && ShowsOther(records) && shownMix == ShownMix(master)) {
        const Matrix place = records.record->rootMatrix;
        shown->PoseLayersOf(*records.record);
        if (master.modes.mixerMode) records.record->rootMatrix = place;  // a new mixdown's
    }
    // A clip whose edit has begun again since has a figure of its own.
    if (ShowsOther(records) == (shown != nullptr)) {
        *master.evaluation.postMatrices = *ownDimensions;
        // Sizes go back only if the rig shows another record now just as it did at the snapshot;
        // else they would belong to the wrong record.
        master.evaluation.subAnimsScaled = hasExtraSizes;
    }
    master.evaluation.presentPose = presentPose;
    const std::vector<int*> places = ListSwitches(master);
    // Looks up the saved value by the position of its pointer: evalTime is first in the list and
    // so gets switches[0]. A value that is added here must also be in ListSwitches, or the index
    // runs past the end.
    for (int* value :
         {&master.evaluation.evalTime, &master.evaluation.isEdited, &master.evaluation.evalValid})
        *value = switches[size_t(std::find(places.begin(), places.end(), value) - places.begin())];
    // Clips and extra tracks have undo records of their own, which may have run before this snapshot was
    // taken.
    const bool showsOthers = IsDrivenByMotionFlow(master) || master.modes.mixerMode || HasExtraTracks(master);
    // Such a pose may be out of date and is dropped. One that was edited or is held as the present
    // pose can't be had from keys and has to stay.
    if (showsOthers && !presentPose && !ShowsEditedPose(master)) ForgetPose(master);
    // The option is no part of undo: the pose and the sizes may have extra tracks in them that are off now.
    if (withExtraTracks == subAnimOptions.enableSubAnims || !records.record) return;
    // Set again because the block above may have been skipped. The flag has to describe the
    // restored sizes before the extra tracks are shown under the present option.
    master.evaluation.subAnimsScaled = hasExtraSizes;
    if (HasExtraTracks(master)) ShowExtraTracks(master, subAnimOptions.enableSubAnims);
}

void RigSnapshot::RestoreTo(KavMaster& master) const {
    // Both switches return at once if the mode already fits. They come first because they move the
    // record pointers that OwnRecord and ShowsOther read below.
    SwitchMotionFlowMode(master, motionFlowMode);
    SwitchMixerMode(master, mixerMode);

    RigRecords& records = master.records;
    // Has to be asked before the own record is replaced. Where both pointers are the same, a new
    // own record would make them differ, and the rig would seem to show another one.
    const bool showsOther = ShowsOther(records);
    SkeletonRecord*& ownRecord = OwnRecord(records);
    // CopyAllLayers returns the layer that is to be current, which may be another object than
    // before. Writing through the reference updates whichever pointer holds the own motion.
    if (own && ownRecord) ownRecord = &CopyAllLayers(*ownRecord, *own->current);
    // Makes the shown pointer follow the own record, which may just have been replaced.
    if (!showsOther) records.record = ownRecord;
    if (master.modes.mixerMode && own) master.sources.mixer->CopyFigureFrom(*own->current);
    if (shown && showsOther && shownMix == ShownMix(master)) CopyAllLayers(*records.record, *shown->current);
    for (size_t i = 0; i < mixPlaces.size(); ++i) *master.sources.mixer->Places()[i] = mixPlaces[i];
    master.sources.mixer->dirty = 1;  // what no track drives follows the rig's own motion
    // A clip takes its own when its edit begins again, which may have been before this or comes after it.
    GetOwnLinkDimensions(master) = hiddenDimensions ? *hiddenDimensions : *ownDimensions;
    // The line before wrote the rig's own sizes; those in use belong to the shown record and are
    // put back separately.
    if (shown && showsOther) *master.evaluation.postMatrices = *ownDimensions;
    records.savedPlacement = savedPlacement;
    master.sources.moflow->ownPosture = ownPosture;
    master.sources.moflow->ForgetOwnStart();
    master.placement.axisMatrix = axisMatrix;

    const std::vector<int*> places = ListSwitches(master);
    // Works by index alone, as the list names the same values in the same order as when the
    // snapshot was taken.
    for (size_t i = 0; i < places.size(); ++i) *places[i] = switches[i];
    keyToolOptions.chainTwistBias = chainTwistBias;
    master.footsteps.footstepRange = footstepRange;
    master.figure = figure;
    master.modes.ownMotion = ownMotion;
    master.evaluation.presentPose = presentPose;
    Copy(ikObjectValidity, master.ik.ikObjectValidity);

    // The reference rig is a reference: the host restores it.
    for (int group = 0; group < 2; ++group) {
        // The whole struct was saved, but only these states, the option and the mode are written
        // back.
        Copy(retarget.limbRetargetState[group], master.retarget.limbRetargetState[group]);
    }
    master.retarget.retargetOption = retarget.retargetOption;
    master.retarget.retargetMode = retarget.retargetMode;

    // Without floating footsteps in the snapshot, a paste that is under way now is left as it is.
    if (floatingFootsteps) {
        std::unique_ptr<SkeletonRecord>& placement = GetFootstepCopy().placement;
        if (!placement) placement = std::make_unique<SkeletonRecord>();
        CopyAllLayers(*placement, *floatingFootsteps->current);
    }
    if (mocap) RestoreMocapImportState(*mocap);
}

}  // namespace kavel
