// Rigs in scene files: reading, from the first version on.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "kavel/copypaste/copy_records.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/resources.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/scene_motion.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/preferred_clips.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/storage/post_load_repair.h"
#include "kavel/plugin/storage/rig_chunks.h"
#include "kavel/plugin/storage/scene_storage.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// The first scene versions with something.
constexpr int WITH_LATER_TIPS = 2;
// Files before this have a single record of motion, so ReadChunks does not check their layer count
// and ReadOthersChunk stops after the first record.
constexpr int WITH_LAYERS = 3;
constexpr int WITH_PONYTAIL_TIPS = 4;
constexpr int WITH_CURRENT_LAYER = 5;
constexpr int WITH_SCALED_DISPLAY = 6;
constexpr int WITH_HEAD_TARGET = 7;
constexpr int WITH_MIXER = 9;
constexpr int WITH_TWIST_NODES = 10;

// linkCounts has this size and is filled up to StoredPartCount, so no entry of COUNTS there may be
// larger.
constexpr int MOST_PARTS = 24;  // two versions counted the forearm twists among them

// Versions 0 to 9 index the table, as 7 gives 22 and 8 gives 24, and version 10 falls past its end
// to the standard count. The version chunk must therefore be read before the structure, or the
// counts of the first version are used.
int StoredPartCount(int version) {
    constexpr int COUNTS[] = {16, 17, 17, 17, 19, 19, 19, 22, 24, 24};
    return version < int(std::size(COUNTS)) ? COUNTS[version] : part::StandardCount;
}

// Takes the chunks one by one and puts most values straight into the master. The structure chunk
// creates the base record, later motion chunks fill it and the layers above it, and Finish derives
// the rest once everything is there. A failure sticks: good stays false, later values read as 0,
// and ReadChunks ends after the current chunk.
class RigReader {
  public:
    RigReader(KavMaster& master, ILoad& load, KavelPostLoad& repair)
        : master(master), load(load), repair(repair) {}

    // False: something makes no sense, or is missing.
    bool ReadChunks();
    // Call it only after ReadChunks has returned true, as it uses the base record without asking
    // for it.
    void Finish();

    int version = 0;        // the first one was not stored
    bool hasNoRig = false;  // masters that had none in the scene left only the version

  private:
    // Values. After a failure they are 0, as is what is no number.
    template <class Value>
    Value Read() {
        // Once good is false the stream is left alone. A stored NaN or infinity becomes 0 too, but
        // does not count as a failure.
        Value value{};
        if (good && load.Read(value) != IO_OK) good = false;
        return good && std::isfinite(value) ? value : Value{};
    }
    int ReadInt() { return Read<std::int32_t>(); }
    // The limit itself is allowed: with a most of 10, 10 passes while 11 and -1 fail. The 0
    // returned on failure lets loops over the count end at once.
    int ReadCount(int most) {
        const int count = ReadInt();
        if (count >= 0 && count <= most) return count;
        good = false;
        return 0;
    }
    // Reads into a local first, so that a matrix that breaks off halfway leaves the old one as it
    // was.
    void ReadMatrix(Matrix& matrix) {
        Matrix read;
        for (float& value : std::span(read.Floats(), 16)) value = Read<float>();
        if (good) matrix = read;
    }
    // An id of -1 means no node, and the place keeps what it had. Otherwise the host gets the
    // address of the place and may fill it later, so the place must not move in the meantime.
    void ReadNode(INode** place) {
        const int id = ReadInt();
        if (good && id != -1) load.PatchNode(id, place);
    }

    void ReadChunk();
    void ReadStructure();
    void ReadNodes();
    void ReadTips();
    void ReadTwistNodes();
    void ReadXtraNodes();
    void ReadFollowedNodes();
    void ReadLayers();
    void ReadRetargeting();
    void ReadSelection();
    void ReadKeySelection(KeyTrack& track);
    void ReadCentreOfMass();
    void ReadMixPlacement();
    void ReadSavedPlacement();
    void ReadChoices();
    void ReadOthersChunk();

    SkeletonRecord& CurrentLayer();

    KavMaster& master;
    ILoad& load;
    KavelPostLoad& repair;

    // Goes from true to false and not back. Loops need not ask for it after each value, but
    // whoever allocates or computes from what was read must.
    bool good = true;
    int linkCounts[MOST_PARTS] = {};
    int fingers = 0, toes = 0;
    SkeletonRecord* base = nullptr;  // the master owns it
    SkeletonRecord* work = nullptr;  // the layer whose motion is being read, until the last one is whole
    // Records whose motion is complete. ReadChunks compares it with layerCount at the end.
    int layersDone = 0;
    // These values hold for files without a layers chunk: one layer, and that one current.
    int layerCount = 1, currentLayer = 0;
    // Held back while reading. Finish hands them to the repair and does not set the modes on the
    // master.
    int figureMode = 0, mixerMode = 0;
};

// Whole means that the stream ended by itself, the structure came and at least one record of
// motion is complete. From WITH_LAYERS on, the number of records must also be the announced one: 2
// records where 3 were announced make the rig incomplete.
bool RigReader::ReadChunks() {
    IOResult opened;
    int chunks = 0;
    while ((opened = load.NextChunk()) == IO_OK) {
        ReadChunk();
        // Comes before the question for failure, so that a chunk that made no sense is left as
        // well.
        load.LeaveChunk();
        if (!good) return false;
        ++chunks;
    }
    // A single chunk together with a stored version is what Save leaves for a master without a
    // rig. Load still returns an error then, but does not report damage.
    hasNoRig = opened == IO_END && version > 0 && chunks == 1;
    const bool layersMissing = base && version >= WITH_LAYERS && layersDone != layerCount;
    return opened == IO_END && base && layersDone > 0 && !layersMissing;
}

void RigReader::ReadChunk() {
    const int id = load.ChunkId();
    // What follows stands on the structure.
    const bool needsRecord = id == CHUNK_NODES || id == CHUNK_LAYERS || id == CHUNK_SELECTION ||
                             id == CHUNK_CENTRE_OF_MASS || id == CHUNK_PLACEMENT || id == CHUNK_CHOICES;
    if (needsRecord && !base) {
        good = false;
        return;
    }
    switch (id) {
        // A version above SCENE_VERSION fails here, so files of a newer format are refused as a
        // whole and not read by wrong counts.
        case CHUNK_SCENE_VERSION: version = ReadCount(SCENE_VERSION); break;
        case CHUNK_STRUCTURE: ReadStructure(); break;
        case CHUNK_NODES: ReadNodes(); break;
        case CHUNK_TWIST_NODES: ReadTwistNodes(); break;
        case CHUNK_XTRA_NODES: ReadXtraNodes(); break;
        case CHUNK_IK_OBJECTS: ReadFollowedNodes(); break;
        case CHUNK_AXES: {
            // The rows are collected first and set only if all twelve numbers came.
            float rows[4][3];
            for (auto& row : rows)
                for (float& value : row) value = Read<float>();
            for (int i = 0; good && i < 4; ++i)
                master.placement.axisMatrix.SetRow(i, Point3(rows[i][0], rows[i][1], rows[i][2]));
            break;
        }
        case CHUNK_TICKS_PER_FRAME: master.evaluation.savedTicksPerFrame = ReadInt(); break;
        case CHUNK_FOOTSTEP_COLOURS:
            for (unsigned& colour : master.display.footstepColors) colour = unsigned(ReadInt());
            break;
        case CHUNK_LAYERS: ReadLayers(); break;
        case CHUNK_RETARGETING: ReadRetargeting(); break;
        case CHUNK_MOTION_FLOW_MODE: master.modes.motionFlowMode = ReadInt(); break;
        case CHUNK_SELECTION: ReadSelection(); break;
        case CHUNK_FIGURE_MODE: figureMode = ReadInt(); break;
        case CHUNK_CENTRE_OF_MASS: ReadCentreOfMass(); break;
        case CHUNK_SHOWN_IN_MIXER: master.sources.shownInMixerEditor = ReadInt(); break;
        case CHUNK_MIXER_MODE: mixerMode = ReadInt(); break;
        case CHUNK_MIXER_DISPLAY_INDEX: master.sources.mixerDisplayIndex = ReadInt(); break;
        case CHUNK_BODY_TYPE:
            // Other values are passed over without a failure, and the 3 that Load has set stays.
            if (const int type = ReadInt(); type >= 0 && type <= 3) master.display.bodyType = type;
            break;
        case CHUNK_MIXER_DISPLAY: LoadMixerDisplaySettings(load); break;
        case CHUNK_PLACEMENT:
            ReadMatrix(base->rootMatrix);
            // This reaches the layers that exist by now. The writer puts the placement after the
            // motion of all layers for that reason.
            for (SkeletonRecord& layer : LayersOf(*base)) layer.rootMatrix = base->rootMatrix;
            break;
        case CHUNK_MIX_PLACEMENT: ReadMixPlacement(); break;
        case CHUNK_SAVED_PLACEMENT: ReadSavedPlacement(); break;
        case CHUNK_CHOICES: ReadChoices(); break;
        case CHUNK_CROSS_REFERENCE: master.xref.xrefState = ReadInt(); break;
        case CHUNK_NODE_MONITORS:
            // The host fills them: more than the file has references there cannot be.
            master.nodes.extraRefs.assign(std::size_t(std::clamp(ReadInt(), 0, load.ReferenceCount())),
                                          nullptr);
            break;
        case CHUNK_SUB_ANIM_OPTION:
            // The length tells the two meanings apart: one integer is the option, anything else
            // goes on to the other readers. Of the option, 0 switches both off, 1 sets only
            // enableSubAnims, and 2 sets resumeSubAnims as well.
            if (load.BytesLeft() == sizeof(std::int32_t)) {
                const int choice = ReadInt();
                subAnimOptions.enableSubAnims = choice != EXTRA_TRACKS_OFF;
                modeSwitches.resumeSubAnims = choice == EXTRA_TRACKS_ON_IN_ANY_MODE;
                break;
            }
            [[fallthrough]];  // a prop's
        default: ReadOthersChunk();
    }
}

void RigReader::ReadStructure() {
    // The order is that of WriteNodes: links of the parts, fingers, toes, height, scaled display.
    // The counts are kept, because the node chunk says nothing of how many ids it has.
    for (int id = 0; id < StoredPartCount(version); ++id) linkCounts[id] = ReadCount(kMaxLinks);
    fingers = ReadCount(kMaxDigits);
    toes = ReadCount(kMaxDigits);
    // A figure whose head was drawn below its soles has none. Its own sizes follow with the motion.
    constexpr float ANY_HEIGHT = 100;
    float height = Read<float>();
    if (height <= 0) height = ANY_HEIGHT;
    // Older files have no such integer, so the version is asked first, and nothing is read for
    // them.
    const bool scaledDisplay = version < WITH_SCALED_DISPLAY || ReadInt() != 0;
    // The first rigs had no neck. It gets its node with the others, which needs the panel.
    if (version == 0) linkCounts[part::Neck] = GetMotionPanel().panelInterface != nullptr;
    // A second structure would replace a record that the master owns and other chunks have already
    // filled.
    if (base) good = false;
    if (!good) return;

    StructureParams structure;
    structure.height = height;
    structure.neckLinks = linkCounts[part::Neck];
    structure.spineLinks = linkCounts[part::Spine];
    structure.tailLinks = linkCounts[part::Tail];
    structure.pony1Links = linkCounts[part::Pony1];
    structure.pony2Links = linkCounts[part::Pony2];
    // The arms, legs and digits of the right side stand for both sides here. The counts of the
    // left are still used when its nodes are read.
    structure.arms = linkCounts[part::RightArm];
    structure.legLinks = linkCounts[part::RightLeg];
    structure.fingers = fingers;
    structure.toes = toes;
    structure.fingerLinks = linkCounts[part::RightFingers];
    structure.toeLinks = linkCounts[part::RightToes];
    for (int prop = 0; prop < 3; ++prop) structure.props[prop] = linkCounts[part::Prop1 + prop];

    InitFootstepTimingDefaults();
    const Vec origin = {0, 0, 0};
    // The first motion goes to the base layer, so work starts there. The constructor gets the
    // sizes read above, and since good was asked before, none of them comes from a failed read.
    base = work = new SkeletonRecord(origin, 0, structure, true, scaledDisplay);
    master.records.record = base;
}

void RigReader::ReadNodes() {
    RigNodes& nodes = master.nodes;
    // ReadNode leaves a place alone when the id is -1, so whatever the tables held before must go
    // first.
    for (auto& row : nodes.partNodes) std::fill(std::begin(row), std::end(row), nullptr);
    for (auto& row : nodes.dummyNodes) std::fill(std::begin(row), std::end(row), nullptr);
    for (auto& row : nodes.twistNodes) std::fill(std::begin(row), std::end(row), nullptr);

    for (int id = 0; id < StoredPartCount(version); ++id) {
        // A row holds the links of all digits one after another: 5 fingers of 3 links make 15 ids.
        // For the other parts it is just the links.
        const int digits = IsFingersPartId(id) ? fingers : IsToesPartId(id) ? toes : 1;
        const bool isTwist = id >= part::StandardCount;
        INode** row = isTwist ? nodes.twistNodes[id - part::StandardCount] : nodes.partNodes[id];
        const int room = isTwist ? kMaxSmallLinks : kMaxLinks;
        for (int link = 0; link < linkCounts[id] * digits; ++link) {
            // Links times digits may be more than the row holds, and twist rows are shorter still.
            // The surplus ids are read and dropped, so that the next part starts at its own first
            // id.
            if (link < room)
                ReadNode(&row[link]);
            else
                ReadInt();
        }
    }
    ReadTips();
}

// The ends of digits and chains, of the head and, in the first version, of the head alone.
void RigReader::ReadTips() {
    // Rows 0 to 3 are the digits of both arms and both legs, 4 is the tail, 6 and 7 are the
    // ponytails. The conditions below must agree with the counts in WriteDummies, since one id too
    // many or too few shifts those that follow.
    auto& tips = master.nodes.dummyNodes;
    const int digits[4] = {fingers, fingers, toes, toes};
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < digits[row]; ++i) ReadNode(&tips[row][i]);
    // Here row 4 comes whether there is a tail or not, and the id before it goes to the repair
    // instead of the table.
    if (version == 0) {
        ReadNode(&repair.oldHeadDummy);
        ReadNode(&tips[4][0]);
        return;
    }
    if (linkCounts[part::Tail] > 0) ReadNode(&tips[4][0]);
    if (version >= WITH_LATER_TIPS) ReadNode(&tips[5][0]);
    if (version < WITH_PONYTAIL_TIPS) return;
    if (linkCounts[part::Pony1] > 0) ReadNode(&tips[6][0]);
    if (linkCounts[part::Pony2] > 0) ReadNode(&tips[7][0]);
}

void RigReader::ReadTwistNodes() {
    // The rows are counted in the file, and those beyond the stored number keep what ReadNodes
    // left in them. As ReadNodes empties the twist rows, this chunk belongs after the nodes.
    const int rows = ReadCount(kTwistParts);
    for (int row = 0; row < rows; ++row) {
        INode** links = master.nodes.twistNodes[row];
        std::fill_n(links, kMaxSmallLinks, nullptr);
        const int count = ReadCount(kMaxSmallLinks);
        for (int link = 0; link < count; ++link) ReadNode(&links[link]);
    }
}

void RigReader::ReadXtraNodes() {
    const int count = ReadCount(kMaxXtras);
    if (!master.nodes.xtras.empty()) good = false;  // nodes will still come to the places of the first ones
    if (!good) return;
    // Resized once, before the first address is handed out. Growing the vector later would move
    // the places the host is to fill.
    master.nodes.xtras.resize(std::size_t(count));
    for (XtraNodeRecord& xtra : master.nodes.xtras) {
        const int links = ReadCount(kMaxLinks);
        for (int link = 0; link < links; ++link) ReadNode(&xtra.linkNodes[link]);
        ReadNode(&xtra.baseNode);
    }
}

void RigReader::ReadFollowedNodes() {
    // A flag comes first, and an id follows only if it is not 0. The part is noted among the
    // followers even when the id is -1 and no node will come.
    const auto read = [&](int part, INode*& node) {
        if (!ReadInt()) return;
        repair.followers.push_back(part);
        ReadNode(&node);
    };
    for (int limb = 0; limb < 4; ++limb) read(kLimbs[limb], master.ik.ikObjects[limb]);
    if (version >= WITH_HEAD_TARGET) read(part::Head, master.ik.headTarget);
}

// Layers come to life with their motion, so that no more of them can be asked for than the file holds.
void RigReader::ReadLayers() {
    layerCount = ReadInt();
    currentLayer = version >= WITH_CURRENT_LAYER ? ReadInt() : 0;
    // With 3 layers the current one may be 0, 1 or 2. The count has no upper limit here, as
    // nothing is allocated by it.
    if (layerCount < 1 || currentLayer < 0 || currentLayer >= layerCount) good = false;
}

void RigReader::ReadRetargeting() {
    RetargetState& retarget = master.retarget;
    for (auto& pair : retarget.limbRetargetState)
        for (int& state : pair) state = ReadInt();
    retarget.retargetOption = ReadInt();
    retarget.retargetMode = ReadInt();
}

// Needs the base record, which ReadChunk makes sure of for the selection and the choices. Before a
// layers chunk, currentLayer is 0.
SkeletonRecord& RigReader::CurrentLayer() {
    return GetNearestLayer(*base, currentLayer);
}

// The chunk holds no key counts. They are taken from the tracks, so the motion must have been read
// before.
void RigReader::ReadSelection() {
    SkeletonRecord& record = CurrentLayer();
    for (int parts = ReadCount(part::StandardCount); parts > 0; --parts) {
        KeyTrack* track = GetPartKeyTrack(record, ReadInt());
        // Without the track nobody knows how many flags follow, so the rest of the chunk is given
        // up. That alone is no failure: the rig loads, with part of its selection.
        if (!track || !good) return;
        ReadKeySelection(*track);
    }
    FootprintTrack& footsteps = record.footsteps;
    for (int i = 0; i < footsteps.count; ++i)
        for (BitArray* selected : {&footsteps.endSelected, &footsteps.startSelected})
            if (Read<std::int16_t>())
                selected->Set(i);
            else
                selected->Clear(i);
}

void RigReader::ReadKeySelection(KeyTrack& track) {
    // First one flag for each key, then, for separate tracks, the links key by key. A track of 2
    // keys with 3 link tracks takes 2 + 6 flags of two bytes, 16 bytes in all.
    for (Key& key : track.keys.EditAll()) key.selected = Read<std::int16_t>() != 0;
    if (!track.separateTracks) return;
    for (Key& key : track.keys.EditAll()) {
        key.linkSelected.ClearAll();
        for (int l = 0; l < track.linkTrackCount; ++l)
            if (Read<std::int16_t>()) key.linkSelected.Set(l);
    }
}

void RigReader::ReadCentreOfMass() {
    ReadMatrix(base->comMatrix);
    if (!good) return;
    // The posture of the base has to follow the matrix just read, and the ground level is computed
    // from that posture. After a failed read neither is touched.
    RunForwardKinematics(*base, false);
    ComputeGroundLevel(*base, 0);
}

void RigReader::ReadMixPlacement() {
    // The short form of this chunk is one matrix of 64 bytes, the full one has three. The mixdown
    // and the own placement therefore get their values from what is known before the rest is asked
    // for.
    const auto [mix, mixdown, own] = master.sources.mixer->Places();
    ReadMatrix(*mix);
    *mixdown = *mix;
    *own = base->rootMatrix;
    if (load.BytesLeft() == 0) return;  // the first scenes with it had only the mix that was shown
    ReadMatrix(*mixdown);
    ReadMatrix(*own);
}

void RigReader::ReadSavedPlacement() {
    ReadMatrix(master.records.savedPlacement);
    // Read aside and copied only when complete. The size comes from the field itself, here as in
    // the writer, so changing the field changes the format.
    unsigned char block[sizeof master.records.reservedBlock];
    if (good && load.ReadBytes(block, sizeof block) != IO_OK) good = false;
    if (good) std::memcpy(master.records.reservedBlock, block, sizeof block);
}

void RigReader::ReadChoices() {
    master.display.showFootsteps = ReadInt() != 0;
    // One value for each layer, without a count in the file: the layers must all be loaded by now,
    // or the clip count would be taken from the wrong place.
    for (SkeletonRecord& layer : LayersOf(*base)) layer.dynamicsType = ReadInt() != 0;
    SkeletonRecord& record = CurrentLayer();
    for (int clips = ReadCount(kMaxPreferredClips); clips > 0; --clips) {
        std::string name;
        if (good && load.ReadText(name) != IO_OK) good = false;
        AddPrefClip(record, name.c_str(), ReadInt());
    }
}

void RigReader::ReadOthersChunk() {
    // The chunks are offered to one reader after another until one takes them: copies, motion,
    // motion flow, mixer.
    if (LoadCopyRecordFromScene(master, load)) return;
    if (work) {
        const SceneMotionChunk chunk = ReadMotionFromScene(&master, *work, load);
        if (chunk.failed) good = false;
        if (chunk.recordDone) {
            // With 3 layers, the end of the first record makes layersDone 1, adds a second layer
            // if there is none and moves work to it. After the third, work is null and later
            // chunks pass the motion reader by. The layers chunk must have come before, or the
            // first record counts as the last.
            const bool hasMore = ++layersDone < layerCount && version >= WITH_LAYERS;
            if (hasMore && !work->layerAbove) SetLayerCount(*work, layersDone + 1);
            work = hasMore ? work->layerAbove : nullptr;
        }
        if (chunk.handled || !good) return;
    }
    if (master.sources.moflow->LoadSceneChunk(load)) return;
    if (version >= WITH_MIXER) LoadMixerChunk(*master.sources.mixer, load);
}

// A referenced rig that took its motion along has it in a layer of this name.
bool HasReferencedMotion(const SkeletonRecord& base) {
    char name[sizeof base.layerName];
    return GetStringBuf(text::Referenced, name, sizeof name) && std::strcmp(name, base.layerName) == 0;
}

// The steps up to the footsteps work on the base. Only then does the current layer become the
// record of the master.
void RigReader::Finish() {
    StoreLinkDimensions(*master.evaluation.postMatrices,
                        *base);  // before anybody poses it with its extra tracks
    FinishSceneLoad(*base);
    AfterMotionLoadUpdate(master);
    DeriveFromFootsteps(*base, [this] { NoteKeysOfScene(*base); });
    master.records.record = &CurrentLayer();
    repair.showsFigure = figureMode != 0;
    repair.showsMix = mixerMode != 0;
    master.xref.xrefLocked = master.xref.xrefState && HasReferencedMotion(*base);
}

}  // namespace

// The repair is registered before anything is read, because it also has to hear of rigs that fail.
IOResult KavMaster::Load(ILoad* load) {
    auto* repair = new KavelPostLoad(*this);
    load->AddPostLoad(repair);
    ResetFileVersionForSceneLoad();
    ResetLimbHoldButtons(*this);
    std::fill(std::begin(sceneStorage.misplacedIKObjects), std::end(sceneStorage.misplacedIKObjects), 0);
    // For files without a body type, or with one out of range.
    display.bodyType = 3;
    std::fill(std::begin(edits.keysMapped), std::end(edits.keysMapped), 0);

    RigReader reader(*this, *load, *repair);
    const bool isWhole = reader.ReadChunks();
    repair->sceneVersion = reader.version;
    if (isWhole) reader.Finish();
    // Put back whether the rig is whole or not, since this state is shared beyond this master.
    fileReading.LoadingFromScene = 0;
    fileReading.FileVersion = kNewestFileVersion;
    if (isWhole) return IO_OK;

    // A master that had no rig when it was saved is no damage, though it ends in the same error
    // and drops its record too.
    repair->damaged = !reader.hasNoRig;
    DropRecord(*this);
    return IO_ERROR;
}

}  // namespace kavel
