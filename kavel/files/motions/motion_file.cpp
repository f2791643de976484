/*
 * Writes and reads whole motion files as one sequence of tagged sections: header, layers with
 * footsteps and keys, figure, and on demand host objects. Reading and writing have to keep the
 * same order, since the stream is only followed forwards. A read goes straight into the rig while
 * KeptRig holds its former state, and only a file that is complete and has possible numbers makes
 * it stay. The version, the frame rate and the layer mode are shared through the global
 * fileReading, which the section readers and later steps consult.
 */
#include "kavel/files/motions/motion_file.h"

#include <optional>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/figures/figure_sections.h"
#include "kavel/files/figures/neck_conversion.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_block.h"
#include "kavel/files/host_objects/host_object_scene.h"
#include "kavel/files/host_objects/ik_object_places.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/files/motions/motion_header.h"
#include "kavel/files/motions/motion_sections.h"
#include "kavel/files/motions/placed_body.h"
#include "kavel/files/possible_numbers.h"
#include "kavel/files/resources.h"
#include "kavel/files/section_io.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kRecordCountVersion = 15;  // before: the only layer follows the version
constexpr int kInfoVersion = 28;

// The first tag opens a motion file; the second gives the number of layers and ends the header.
constexpr int kVersionTag = 400, kRecordCountTag = 205;

// The first files were texts.
bool OpenMotion(const char* path, int* tag) {
    if (path && !FileStream.OpenForRead(IOProcessor::Binary, path)) return false;
    *tag = FileStream.ReadTag();
    // Without a path the stream is the caller's and can't be opened again as text, so its first
    // tag decides.
    if (*tag == kVersionTag || !path) return *tag == kVersionTag;
    FileStream.Close();
    if (!FileStream.OpenForRead(IOProcessor::Text, path)) return false;
    *tag = FileStream.ReadTag();
    // The stream stays open even if the tag is wrong; both callers close what they opened by path.
    return *tag == kVersionTag;
}

// Up to the first layer. False: no motion file, or one of a newer program.
bool ReadHeader(SkeletonRecord& record, const char* path, IKObjectPlaces& places, int* layers,
                MotionFileInfo& info) {
    int tag = 0;
    if (!OpenMotion(path, &tag)) return false;
    // Starts with the version tag that OpenMotion has already taken from the stream.
    for (; FileStream.IsGood(); tag = FileStream.ReadTag()) {
        if (ReadVersionTag(tag) == SectionGoesOn) {
            if (fileReading.FileIsNewer) return false;
            if (fileReading.FileVersion < kSeparateTracksVersion) ClearAllSeparateTracks(record);
            // Version 14 has no count: its layer comes right after the version, and the caller's
            // count of 1 stands. Version 15 goes on to tag 205.
            if (fileReading.FileVersion < kRecordCountVersion) return FileStream.IsGood();
        } else if (tag == kRecordCountTag) {
            *layers = ReadInt();
            return FileStream.IsGood() && *layers > 0;
        } else if (fileReading.FileVersion < kInfoVersion || ReadMotionFileInfo(tag, info) != SectionGoesOn) {
            // The result isn't looked at, so a tag that is unknown here doesn't make the header
            // fail.
            ReadLimbObjectSpaceNodes(tag, places);
        }
    }
    return false;
}

template <typename Read>
bool ReadSection(Read read) {
    // Only the section's own end counts as success. The stream is checked after the tag and again
    // after its data, so that a file that was cut off fails instead of going round forever.
    for (;;) {
        const int tag = FileStream.ReadTag();
        if (!FileStream.IsGood()) return false;
        const SectionResult result = read(tag);
        if (result == NotOfThisSection || !FileStream.IsGood()) return false;
        if (result == SectionEnded) return true;
    }
}

bool ReadLayer(SkeletonRecord& layer) {
    return ReadSection([&](int tag) { return ReadFootsteps(layer, tag); }) &&
           ReadSection([&](int tag) { return ReadKeys(layer, tag); });
}

// Layers come to life one by one, so that no more of them can be asked for than the file holds.
bool ReadLayers(SkeletonRecord& base, int count) {
    SkeletonRecord* layer = &base;
    for (int i = 0; i < count; ++i) {
        if (i > 0) {
            // Layers that the rig already has are used again. If a file claims 1000 layers but
            // holds 2, the third is added, fails to read, and no more are made.
            if (!layer->layerAbove) SetLayerCount(base, i + 1);
            layer = layer->layerAbove;
        }
        if (!ReadLayer(*layer)) return false;
    }
    // Removes surplus layers: a rig of 3 that reads a file of 1 ends with 1.
    SetLayerCount(base, count);
    return true;
}

bool ReadOneLayer(SkeletonRecord& base, int count, int index) {
    SkeletonRecord* layer = &base;
    while (layer && layer->layerNumber != index) layer = layer->layerAbove;
    // Refuses a file with several layers, and an index that the rig doesn't have.
    return count == 1 && layer && ReadLayer(*layer);
}

bool ReadFigure(const SkeletonRecord& record, bool withPosture) {
    if (fileReading.FileVersion < kFigureVersion) return true;
    // A figure may say its own version once more.
    const auto readSection = [](auto read) {
        return ReadSection([&](int tag) {
            const SectionResult version = ReadVersionTag(tag);
            return version == NotOfThisSection ? read(tag) : version;
        });
    };
    SkeletonRecord& figure = GetFileFigureRecord();
    // The file's figure starts as a copy of the rig, so what its sections leave out is filled from
    // there. The rig itself is not changed here.
    CopyStructureAndPosture(figure, record, true);
    ResetTwistSettings(figure);
    // Xtras and the settings below must come from the file alone, not from the copied rig.
    SetXtraCount(figure, 0);
    figure.foreFeet = figure.knuckles = figure.shortThumb = 0;
    // The same order as in WriteMotionFile. The posture is there only in streams without a path,
    // which is what withPosture stands for.
    return readSection([&](int tag) { return ReadStructure(figure, tag); }) &&
           readSection([&](int tag) { return ReadLinkShapes(figure, tag); }) &&
           readSection([&](int tag) { return ReadFigurePose(figure, tag); }) &&
           (fileReading.FileVersion < kTwistVersion ||
            readSection([&](int tag) { return ReadTwistSection(&figure, tag); })) &&
           (!withPosture || readSection([&](int tag) { return ReadCurrentPosture(figure, tag); }));
}

// Only as long as its file is read, not when a scene is opened after it.
class LayerFile {
  public:
    explicit LayerFile(bool holdsOneLayer) { fileReading.LayerFileMode = holdsOneLayer; }
    // The destructor resets the mode however ReadMotionFile returns, also when it fails.
    ~LayerFile() { fileReading.LayerFileMode = 0; }
    LayerFile(const LayerFile&) = delete;
    LayerFile& operator=(const LayerFile&) = delete;
};

// They end with the file, and the scene that holds them comes last.
bool ReadHostObjects(HostObjectAnims& table, const MotionFileInfo& info) {
    while (FileStream.IsGood()) {
        const int tag = FileStream.ReadTag();
        // Coming to the end of the file here is normal; only a stream that has failed counts as an
        // error below.
        if (!FileStream.IsGood()) break;
        const SectionResult result = ReadHostObjectBlockTag(table, tag);
        if (result == NotOfThisSection) return false;
        if (result == SectionEnded) break;
        table.blockFound = 1;
    }
    // The header's lists tell that objects or controllers were saved. If the scene is not there
    // all the same, the file is incomplete.
    const bool isMissing = !table.sceneFile && !(info.hostObjects.empty() && info.controllers.empty());
    return FileStream.GetError() != IOProcessor::Failed && !isMissing;
}

void WriteHostObjects(SkeletonRecord& record, HostObjectAnims& table) {
    // A table that still has the scene file it was read with is written back as it came, without
    // new heights or roles.
    if (table.sceneFile) return WriteHostObjectBlockAsRead(table);
    table.figureHeight = ComputeFigureHeight(record);
    NormaliseIKObjectRoles(table);
    // An object that depends on the rig stops the write: the user is told its name, and the stream
    // is marked as failed.
    if (INode* object = KavMasterCheck(table)) {
        TellOfFile(LoadResourceText(text::DependsOnRig, object->Name()));
        return FileStream.SetFailed();
    }
    WriteHostObjectBlock(table);
}

}  // namespace

SkeletonRecord& GetFileFigureRecord() {
    // One record for the whole program, made at the first call. A later ReadMotionFile overwrites
    // it, so copy what has to last longer.
    static SkeletonRecord record(true, false);
    return record;
}

bool WriteMotionFile(SkeletonRecord& record, const char* path, HostObjectAnims* hostObjects,
                     const MotionFileInfo* info, const IKObjectPlaces* places) {
    if (path && !FileStream.OpenForWrite(IOProcessor::Binary, path)) return false;
    WriteVersionTag();
    if (info) WriteMotionFileInfo(*info);
    if (places) WriteLimbObjectSpaceNodes(*places);
    WriteRecordCount(record);
    // Lives until the function returns, so it covers all sections below. It is made only when a
    // path is given and the base is layer 0.
    std::optional<WithPlacedBody> placed;
    SkeletonRecord& base = GetBaseLayer(record);  // an upper one may be current
    if (path && base.layerNumber == 0) placed.emplace(base);
    for (SkeletonRecord& layer : LayersOf(record)) {
        // Set anew at each write, as the scene's frame rate may have changed since.
        layer.footsteps.timeBase = GetTicksPerFrame();
        WriteFootsteps(layer.footsteps);
        WriteKeys(layer);
    }
    WriteStructure(record);
    WriteLinkShapes(record);
    WriteFigurePoseSection(record, !path);
    WriteTwistSection(record);
    if (!path) WriteCurrentPosture(record);
    if (hostObjects) WriteHostObjects(record, *hostObjects);
    // Without a path the stream stays open for its owner, and only its error state is asked for.
    return path ? FileStream.Close() : FileStream.GetError() != IOProcessor::Failed;
}

bool ReadMotionFile(SkeletonRecord& record, const char* path, HostObjectAnims* hostObjects,
                    IKObjectPlaces* places, const MotionReading& how) {
    SkeletonRecord& base = GetBaseLayer(record);
    // Takes the places from the file if the caller doesn't want them; they are never applied.
    IKObjectPlaces nowhere;
    // Gives the rig its former state back at any return before Forget.
    KeptRig kept(base);
    if (hostObjects) {
        hostObjects->ClearTables();
        hostObjects->blockFound = 0;
    }
    fileReading.FileVersion = fileReading.FileIsOlder = fileReading.FileIsNewer = 0;
    fileReading.LoadingFromScene = 0;
    const LayerFile layerFile(how.layer != kAllLayers);
    const FrameRateQuestion question(how.asksFrameRate);
    // Starts from the scene's own rate, which stands unless the file names another.
    fileReading.storedTicksPerFrame = base.footsteps.timeBase = GetTicksPerFrame();

    int count = 1;
    MotionFileInfo info;
    // Each part is read only if the one before succeeded, as the stream would otherwise stand at
    // the wrong place.
    bool isWhole = ReadHeader(base, path, places ? *places : nowhere, &count, info) &&
                   (how.layer == kAllLayers ? ReadLayers(base, count) : ReadOneLayer(base, count, how.layer));
    if (isWhole) {
        HangPropsOnParents(base);
        isWhole = ReadFigure(base, !path) && (!hostObjects || ReadHostObjects(*hostObjects, info));
    }
    if (path) FileStream.Close();
    // A file can be complete and still hold impossible numbers. This has to be asked before
    // Forget, while the rig can still be given back.
    if (!isWhole || !HasPossibleNumbers(base) || !HasPossibleNumbers(GetFileFigureRecord())) {
        // Later steps such as DeriveFromFootsteps branch on this global, and must not take the rig
        // for an older file's. After success it keeps the file's version for them.
        fileReading.FileVersion = kNewestFileVersion;
        return false;
    }
    kept.Forget();
    if (hostObjects && fileReading.FrameRateConversion) {
        // Both the old rate and the converted times are stored in the table.
        const int former = hostObjects->formerTicksPerFrame = fileReading.storedTicksPerFrame;
        for (HostObjectAnims::Object& object : hostObjects->objects)
            for (HostObjectSample& sample : object.record.samples)
                sample.time = ConvertFrameRate(sample.time, former);
    }
    ConvertLegacyNeckRotation(base, GetFileFigureRecord(), fileReading.FileVersion);
    if (places) places->Apply();
    return true;
}

bool ReadMotionFileHeader(const char* path, MotionFileInfo& info) {
    info.Clear();
    fileReading.FileVersion = 0;
    int tag = 0;
    bool hasHeader = false;
    if (path && OpenMotion(path, &tag)) {
        ReadVersionTag(tag);
        info.OldVersion = FileStream.IsGood() && fileReading.FileVersion < kInfoVersion;
        // A file of version 28 or later whose next tag is no info still succeeds, with Found left
        // at 0.
        hasHeader = !info.OldVersion && ReadMotionFileInfo(FileStream.ReadTag(), info) != NotOfThisSection;
    } else {
        // Lets a null path or a file that can't be opened take the same way out as a damaged one.
        FileStream.SetFailed();
    }
    // Asked before Close, while the stream still has the state of the read.
    const bool isRead = FileStream.IsGood() && !info.OldVersion;
    FileStream.Close();
    if (isRead) {
        info.Found = hasHeader;
        return true;
    }
    // OldVersion survives this, since hasHeader can't be true for an old file.
    if (hasHeader) info.Clear();  // half of one
    fileReading.FileVersion = kNewestFileVersion;
    return false;
}

}  // namespace kavel
