// Rigs in scene files: writing.
#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "kavel/copypaste/copy_records.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/scene_motion.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/storage/rig_chunks.h"
#include "kavel/plugin/storage/scene_storage.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Writes a rig as chunks in the order RigReader depends on: version, structure and nodes, layers
// and motion, then modes and selection, which need the loaded keys. Save drives it, and in between
// switches the master from what it shows to its own motion and back. The writer follows, since it
// looks up the master's current record at each use. Failures do not stop the writing: the first
// one is kept and returned at the end, so that Save gets to restore the master.
class RigWriter {
  public:
    RigWriter(KavMaster& master, ISave& save) : master(master), save(save) {}

    // Goes first, as the reader chooses its counts by it. For a master without a rig it is the
    // only chunk, by which the reader recognises such a master.
    void WriteVersion() { WriteInts(CHUNK_SCENE_VERSION, {SCENE_VERSION}); }
    void WriteNodes();
    void WriteMotion();
    // The mode comes as an argument because Save has set the master's own to 0 by then.
    void WriteModes(int mixerMode);
    void WriteShownState();
    void WriteChoices();

    IOResult result = IO_OK;  // the first failure

  private:
    // The content is written by the function passed in, so that start and finish enclose it
    // however it returns.
    template <class Content>
    void Chunk(RigChunk id, Content content) {
        save.StartChunk(id);
        content();
        save.FinishChunk();
    }
    // The type decides the number of bytes in the file. Where the value is a bool or another
    // integer, callers name the type, and it must be the one the reader asks for.
    template <class Value>
    void Write(Value value) {
        Check(save.Write(value));
    }
    // Later results do not replace the first failure, not even a success.
    void Check(IOResult written) {
        if (result == IO_OK) result = written;
    }
    void WriteInts(RigChunk id, std::initializer_list<std::int32_t> values) {
        Chunk(id, [&] {
            for (std::int32_t value : values) Write(value);
        });
    }
    void WriteMatrix(const Matrix& matrix) {
        for (float value : std::span(matrix.Floats(), 16)) Write(value);
    }
    void WriteNode(INode* node) { Write<std::int32_t>(save.IdOf(node)); }
    // Links count through all digits of a part, so callers pass links times digits, and the reader
    // puts them in one row the same way.
    void WritePartNodes(int part, int links) {
        for (int link = 0; link < links; ++link) WriteNode(master.GetNode(part, link));
    }
    void WriteDummies();
    void WriteSelection();

    // Save changes records.record between the calls, so do not keep this reference across them.
    SkeletonRecord& Record() const { return *master.records.record; }

    KavMaster& master;
    ISave& save;
};

void RigWriter::WriteNodes() {
    const SkeletonRecord& record = Record();
    // The first arm and the first leg stand for both sides, as the file has one number for the
    // fingers and one for the toes.
    const int fingers = record.arms[0].hand.digitCount, toes = record.legs[0].hand.digitCount;
    Chunk(CHUNK_STRUCTURE, [&] {
        for (int id = 0; id < part::StandardCount; ++id) Write<std::int32_t>(GetLinkCount(record, id));
        Write<std::int32_t>(fingers);
        Write<std::int32_t>(toes);
        Write(ComputeFigureHeight(record));
        Write<std::int32_t>(record.scaledDisplay);
    });
    Chunk(CHUNK_NODES, [&] {
        for (int id = 0; id < part::StandardCount; ++id) {
            // Must be the same product as in ReadNodes: 4 toes of 2 links give 8 ids. Nothing in
            // the chunk marks where a part ends.
            const int digits = IsFingersPartId(id) ? fingers : IsToesPartId(id) ? toes : 1;
            WritePartNodes(id, GetLinkCount(record, id) * digits);
        }
        WriteDummies();
    });
    Chunk(CHUNK_TWIST_NODES, [&] {
        // Rows and links are both counted here, unlike in the node chunk, so the reader need not
        // know them from the structure.
        Write<std::int32_t>(kTwistParts);
        for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
            const int links = GetLinkCount(record, id);
            Write<std::int32_t>(links);
            WritePartNodes(id, links);
        }
    });
    Chunk(CHUNK_XTRA_NODES, [&] {
        const int count = GetXtraCount(record);
        Write<std::int32_t>(count);
        for (int i = 0; i < count; ++i) {
            const int links = GetLinkCount(record, XtraIndexToId(i));
            Write<std::int32_t>(links);
            WritePartNodes(XtraIndexToId(i), links);
            // The base node follows the links of its own extra part, which is where ReadXtraNodes
            // takes it from.
            WriteNode(GetDummyNode(master, XtraIndexToBaseId(i), 0));
        }
    });
    Chunk(CHUNK_IK_OBJECTS, [&] {
        const auto& objects = master.ik.ikObjects;
        // The four limbs, then the head. Without a node there is just the flag 0 and no id.
        for (INode* node : {objects[0], objects[1], objects[2], objects[3], master.ik.headTarget}) {
            Write<std::int32_t>(node != nullptr);
            if (node) WriteNode(node);
        }
    });
    Chunk(CHUNK_AXES, [&] {
        for (const auto& row : master.placement.axisMatrix.m)
            for (float value : row) Write(value);
    });
    WriteInts(CHUNK_TICKS_PER_FRAME, {GetTicksPerFrame()});
    WriteInts(CHUNK_FOOTSTEP_COLOURS, {std::int32_t(master.display.footstepColors[0]),
                                       std::int32_t(master.display.footstepColors[1])});
}

// The ends of digits and chains: exactly as many as are read again.
void RigWriter::WriteDummies() {
    const SkeletonRecord& record = Record();
    const int fingers = record.arms[0].hand.digitCount, toes = record.legs[0].hand.digitCount;
    // One number for each row that ReadTips goes through; the comparisons give 1 or 0. The row
    // with the fixed 1 is there whatever the figure has.
    const int counts[kDummyParts] = {fingers,
                                     fingers,
                                     toes,
                                     toes,
                                     GetLinkCount(record, part::Tail) > 0,
                                     1,
                                     GetLinkCount(record, part::Pony1) > 0,
                                     GetLinkCount(record, part::Pony2) > 0};
    for (int row = 0; row < kDummyParts; ++row)
        for (int i = 0; i < counts[row]; ++i) WriteNode(GetDummyNode(master, part::FirstDummy + row, i));
}

void RigWriter::WriteMotion() {
    // Layers are numbered from 0, so a top layer 2 with layer 1 current gives 3 and 1. The reader
    // needs the count before the first motion, to know when to add a layer.
    WriteInts(CHUNK_LAYERS, {GetTopLayer(Record()).layerNumber + 1, Record().layerNumber});
    const RetargetState& retarget = master.retarget;
    WriteInts(CHUNK_RETARGETING, {retarget.limbRetargetState[0][0], retarget.limbRetargetState[0][1],
                                  retarget.limbRetargetState[1][0], retarget.limbRetargetState[1][1],
                                  retarget.retargetOption, retarget.retargetMode});

    // A layer that fails is noted and the next ones are still written.
    for (SkeletonRecord& layer : LayersOf(Record()))
        if (!WriteMotionToScene(layer, save, false)) Check(IO_ERROR);
    if (Record().figureMode) RestoreFigurePose(Record());
    // Comes after the motion of the layers, because the reader copies this matrix to those it has
    // by then.
    Chunk(CHUNK_PLACEMENT, [&] { WriteMatrix(GetBaseLayer(Record()).rootMatrix); });

    master.sources.moflow->SaveToScene(save);
    Mixer& mixer = *master.sources.mixer;
    SaveMixerToScene(mixer, save);
    const auto [mix, mixdown, own] = mixer.Places();
    // If all three places are the same there is nothing to keep, and the chunk is left out. One
    // that differs is enough to write the three of them.
    if (*mix == *own && *mixdown == *own) return;
    Chunk(CHUNK_MIX_PLACEMENT, [&] {
        for (const Matrix* place : {mix, mixdown, own}) WriteMatrix(*place);
    });
}

void RigWriter::WriteModes(int mixerMode) {
    WriteInts(CHUNK_MOTION_FLOW_MODE, {master.modes.motionFlowMode});
    // The flags make sense only beside the keys, so this follows the motion. The reader counts
    // them by the tracks it has loaded.
    Chunk(CHUNK_SELECTION, [&] { WriteSelection(); });
    WriteInts(CHUNK_FIGURE_MODE, {Record().figureMode});
    Chunk(CHUNK_CENTRE_OF_MASS, [&] { WriteMatrix(GetBaseLayer(Record()).comMatrix); });
    WriteInts(CHUNK_SHOWN_IN_MIXER, {master.sources.shownInMixerEditor});
    WriteInts(CHUNK_MIXER_MODE, {mixerMode});
    WriteInts(CHUNK_MIXER_DISPLAY_INDEX, {master.sources.mixerDisplayIndex});
    WriteInts(CHUNK_BODY_TYPE, {master.display.bodyType});
    Chunk(CHUNK_MIXER_DISPLAY, [&] { SaveMixerDisplaySettings(save); });
}

// Each track once: digits have the limb's, the neck the head's.
void RigWriter::WriteSelection() {
    const SkeletonRecord& record = Record();
    // Asked once for the count and once for the content. Both must skip the same parts, or the
    // reader would take flags for part numbers.
    const auto trackOf = [&](int id) {
        const bool isListed = !IsDigitPartId(id) && id != part::Head && PartExists(record, id);
        return isListed ? GetPartKeyTrack(record, id) : nullptr;
    };
    std::int32_t count = 0;
    for (int id = 0; id < part::StandardCount; ++id) count += trackOf(id) != nullptr;
    Write(count);
    for (int id = 0; id < part::StandardCount; ++id) {
        const KeyTrack* track = trackOf(id);
        if (!track) continue;
        Write<std::int32_t>(id);
        for (const Key& key : track->keys) Write<std::int16_t>(key.selected);
        if (!track->separateTracks) continue;
        // Key by key, and within a key link by link, after the flags of the whole keys.
        for (const Key& key : track->keys)
            for (int l = 0; l < track->linkTrackCount; ++l) Write<std::int16_t>(key.linkSelected.Test(l));
    }
    for (int i = 0; i < record.footsteps.count; ++i) {
        Write<std::int16_t>(record.footsteps.endSelected.Test(i));
        Write<std::int16_t>(record.footsteps.startSelected.Test(i));
    }
}

// Of what the rig shows, which may be a mix.
void RigWriter::WriteShownState() {
    Chunk(CHUNK_SAVED_PLACEMENT, [&] {
        WriteMatrix(master.records.savedPlacement);
        // Written as raw bytes in the size of the field, which the reader expects to be the same.
        Check(save.WriteBytes(master.records.reservedBlock, sizeof master.records.reservedBlock));
    });
    const bool isOn = subAnimOptions.enableSubAnims;
    // On while some rig is in a mode without extra tracks gives 2. On otherwise, or off but to be
    // resumed, gives 1, so a switch that a mode has turned off for a while is still saved as on.
    // The rest gives 0. It must stay one integer, as the reader knows this chunk by its four
    // bytes.
    WriteInts(CHUNK_SUB_ANIM_OPTION, {isOn && IsAnyRigInModeWithoutSubAnims() ? EXTRA_TRACKS_ON_IN_ANY_MODE
                                      : isOn || modeSwitches.resumeSubAnims   ? EXTRA_TRACKS_ON
                                                                              : EXTRA_TRACKS_OFF});
    WriteInts(CHUNK_CROSS_REFERENCE, {master.xref.xrefState});
    WriteInts(CHUNK_NODE_MONITORS, {std::int32_t(master.nodes.extraRefs.size())});
}

void RigWriter::WriteChoices() {
    std::vector<std::int32_t> choices{master.display.showFootsteps != 0};
    for (const SkeletonRecord& layer : LayersOf(Record())) choices.push_back(layer.dynamicsType);
    // What a rig has without any choice: footsteps shown and 0 for each layer, so 1, 0, 0 with two
    // layers. If that is all and there are no preferred clips, the chunk is left out.
    std::vector<std::int32_t> usual(choices.size());
    usual[0] = 1;
    const std::vector<PrefClip>& clips = Record().prefClips;
    if (choices == usual && clips.empty()) return;
    Chunk(CHUNK_CHOICES, [&] {
        // The number of layers is not stored. The reader goes through the layers it has loaded,
        // and the clip count comes right behind them.
        for (std::int32_t choice : choices) Write(choice);
        Write(std::int32_t(clips.size()));
        for (const PrefClip& clip : clips) {
            Check(save.WriteText(clip.name));
            Write<std::int32_t>(clip.probability);
        }
    });
}

bool IsInScene(KavMaster& master) {
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    return std::find(rigs.begin(), rigs.end(), &master) != rigs.end();
}

}  // namespace

IOResult KavMaster::Save(ISave* save) {
    RigWriter writer(*this, *save);
    writer.WriteVersion();
    // A master without a record, without its first node or outside the scene leaves just its
    // version.
    if (!records.record || !GetNode(part::Horizontal, 0) || !IsInScene(*this)) return writer.result;

    sources.moflow->UpdatePathForScene();  // the path may be that of the script as it played last
    if (life.beingCreated) StoreFigurePose(*records.record);  // else its panel does, when it goes
    // Declared out here so that it lasts until the function ends, after the writing and not just
    // to the end of the branch below.
    std::optional<KeptPose> kept;
    if (records.record->figureMode) {  // to store the figure as it is now
        const SolvingWaits solvedAlready;
        const KeptSubAnimOptions options(*this);
        ExitFigureMode(*this, false, {.withUndo = false});
        EnterFigureMode(*this, false);
    } else {
        // Where ownRecord is set, the current record is not the rig's own motion, and the switch
        // to that follows further down.
        if (!records.ownRecord) {
            kept.emplace(*this);
            for (SkeletonRecord& layer : LayersOf(*records.record))
                TakeAnchorsBack(layer);  // which end with the scene
        }
        UpdatePostMatrices(*this, *records.record);
    }

    // A rig that shows its mix, or a clip that is edited in place, is saved with its own motion.
    const int mixerMode = std::exchange(modes.mixerMode, 0);
    SkeletonRecord* shown = records.record;
    if (records.ownRecord) {
        // The matrices have to be computed again, since those at hand belong to the record shown
        // before.
        records.record = records.ownRecord;
        UpdatePostMatrices(*this, *records.record);
    }
    if (modes.motionFlowMode) TakeOwnPosture(*this);

    // Lasts to the end of the function, so it is still there while the shown state is written.
    const OwnMotionInBufferMode ownMotion(*this);
    writer.WriteNodes();
    // The collections are shared by the masters of a file. The first one to come here sets the
    // flag and writes them, the others find it set and go on.
    if (!std::exchange(sceneStorage.copyCollectionsSaved, true) && !SaveCopyCollectionsToScene(*save))
        writer.result = IO_ERROR;
    writer.WriteMotion();
    writer.WriteModes(mixerMode);
    writer.WriteChoices();

    if (mixerMode) {
        modes.mixerMode = mixerMode;
        // The mix is asked for again. If there is none now, the record from before the switch
        // returns.
        SkeletonRecord* mix = sources.mixer->GetCurrentAnimation();
        records.record = mix ? mix : shown;
    } else if (records.ownRecord) {
        records.record = shown;
    }
    // Comes after the record and the mixer mode are back, unlike the chunks above, which are about
    // the rig's own motion.
    writer.WriteShownState();
    return writer.result;
}

}  // namespace kavel
