/*
 * Writes a figure and its motion to a scene as tagged chunks, and reads them back one chunk per
 * call. The reader offers a tag to one section after the other until one of them takes it.
 * Version, structure and poses come before the keys, as later chunks rely on what earlier ones
 * left in the record and in fileReading. Once the keys have ended and the stream is good,
 * FinishRecord works out what depends on the whole record.
 */
#include "kavel/files/motions/scene_motion.h"

#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/io_processor.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/figures/figure_sections.h"
#include "kavel/files/figures/neck_conversion.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/motion_header.h"
#include "kavel/files/motions/motion_refit.h"
#include "kavel/files/motions/motion_sections.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// Not every file says something of these.
void ResetOptionalStructure(SkeletonRecord& record) {
    // The version chunk has just been read, so this is the file's own version. The reset belongs
    // here, before later chunks bring values that it would wipe out.
    const int version = fileReading.FileVersion;
    ResetTwistSettings(record);
    record.foreFeet = record.knuckles = record.shortThumb = 0;
    if (version < kSeparateTracksVersion) ClearAllSeparateTracks(record);
    if (version < kXtrasVersion) SetXtraCount(record, 0);
}

void FinishRecord(SkeletonRecord& record, KavMaster* master) {
    const int version = fileReading.FileVersion;
    FootprintTrack& footsteps = record.footsteps;
    ConvertLegacyNeckRotation(record, record, version);
    footsteps.refLegLength = ComputeLegLengths(record);
    footsteps.refPelvisWidth = record.pelvisDims[CentreToHip];

    const bool followsFootsteps =
        !record.freeForm && footsteps.count > 0 && !record.horizontalKeys.records.empty();
    DeriveFromFootsteps(record, [&] {
        if (followsFootsteps) {
            record.gravity = footsteps.refGravity;
            RebuildFootstepMatrices(footsteps);
        }
        if (!record.freeForm && version < FIRST_WITH_WHOLE_MOTION) {
            RefitMotionToFigure(record, GetFigureOfReadMotion(record), master, true, false);
            fileReading.FileVersion = version;  // of the chunks that follow
        }
        NoteReadKeys(record);
    });
    if (!record.freeForm) UpdateVerticalKeyMarks(record.verticalKeys);
}

SectionResult OfferToFigureAndFootsteps(SkeletonRecord& record, int tag) {
    // The first answer other than NotOfThisSection stops the search. Tag 605, for instance, is no
    // figure pose tag, since 505 is no case there, and so it can get as far as ReadCurrentPosture.
    SectionResult result = ReadStructure(record, tag);
    if (result == NotOfThisSection) result = ReadLinkShapes(record, tag);
    if (result == NotOfThisSection) result = ReadFigurePose(record, tag);
    if (result == NotOfThisSection) result = ReadTwistSection(&record, tag);
    if (result == NotOfThisSection) result = ReadCurrentPosture(record, tag);
    if (result == NotOfThisSection) result = ReadFootsteps(record, tag);
    return result;
}

}  // namespace

bool WriteMotionToScene(SkeletonRecord& record, ISave& save, bool copying) {
    FileStream.OpenForWrite(save);
    WriteVersionTag();
    WriteStructure(record);
    WriteLinkShapes(record);
    // When copying, a figure in figure mode keeps its stored pose instead of having it stored
    // anew.
    WriteFigurePoseSection(record, copying);
    WriteTwistSection(record);
    WriteCurrentPosture(record);
    WriteFootsteps(record.footsteps);
    WriteKeys(record);
    return FileStream.Close();
}

SceneMotionChunk ReadMotionFromScene(KavMaster* master, SkeletonRecord& record, ILoad& load) {
    const int tag = load.ChunkId();
    SceneMotionChunk chunk;
    fileReading.LoadingFromScene = 1;
    FileStream.OpenForRead(load);
    if (ReadVersionTag(tag) != NotOfThisSection) {
        chunk.handled = true;
        ResetOptionalStructure(record);
    } else if (OfferToFigureAndFootsteps(record, tag) != NotOfThisSection) {
        chunk.handled = true;
    } else {
        // Set before any key is read, from the footsteps' chunk that was written ahead of the
        // keys.
        record.gravity = record.footsteps.refGravity;
        const SectionResult result = ReadKeys(record, tag);
        chunk.handled = result != NotOfThisSection;
        // Only the end of the keys completes the record. When the figure pose or another section
        // ends, its chunk merely counts as handled.
        chunk.recordDone = result == SectionEnded;
    }
    // Asked before Close, while the stream still stands for this chunk. A failed chunk keeps
    // FinishRecord from working on a record that is only partly filled.
    chunk.failed = !FileStream.IsGood();
    FileStream.Close();
    if (chunk.recordDone && !chunk.failed) FinishRecord(record, master);
    return chunk;
}

}  // namespace kavel
