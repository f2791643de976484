#include "kavel/files/motions/footstep_file.h"

#include "kavel/engine/editing/continued_motion.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/io_processor.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/motion_header.h"
#include "kavel/files/motions/motion_sections.h"
#include "kavel/files/possible_numbers.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Up to the end of the file. One that is cut short is none.
bool ReadSections(SkeletonRecord& record) {
    SectionResult last = NotOfThisSection;
    for (int tag; tag = FileStream.ReadTag(), FileStream.IsGood();) {
        if (ReadVersionTag(tag) != NotOfThisSection) continue;
        last = ReadFootsteps(record, tag);
        if (last == NotOfThisSection || !FileStream.IsGood()) return false;
    }
    return FileStream.GetError() == IOProcessor::AtEnd && last == SectionEnded && record.footsteps.count > 0;
}

void MakeWalk(SkeletonRecord& record) {
    ClearAllKeyLists(record);
    GenerateFootstepAnimation(record);
    RecordKeyFootstepPhases(record);
}

void MakeMotion(SkeletonRecord& record, bool adapt) {
    FootprintTrack& footsteps = record.footsteps;
    int start = 0, end = 0;
    {
        const QuaternionsOnly quaternions(record);
        RestoreFigurePose(record);  // knees would begin as they were at the time seen last
        MakeWalk(record);
        SaveFootstepComOffsets(record);
        // Legs that reached for the strides of another figure would swing as widely in the new ones.
        if (AdaptToProportionChange(record, adapt))
            MakeWalk(record);
        else
            RebuildFootstepMatrices(footsteps);
        GetFootstepRangeTimes(record, 0, footsteps.count - 1, &start, &end);
        SkeletonRecord scratch(true, record.scaledDisplay != 0);
        CopyStructureAndPosture(scratch, record, true);
        RebuildMotionFromFootsteps(record, scratch, start);
    }
    footsteps.activeSteps.SetAll();
    AddKeysToAllLinkTracks(record);
    TakeGeneratedAngles(record, {start});
}

}  // namespace

bool WriteFootstepFile(const SkeletonRecord& record, const char* path) {
    if (!FileStream.OpenForWrite(IOProcessor::Text, path)) return false;
    WriteVersionTag();
    WriteFootsteps(record.footsteps);
    return FileStream.Close();
}

bool ReadFootstepFile(SkeletonRecord& record, const char* path, bool adapt) {
    KeptRig kept(record);
    fileReading.LoadingFromScene = fileReading.FileVersion = fileReading.FileIsOlder = 0;
    record.footsteps.timeBase = GetTicksPerFrame();
    const bool isWhole = FileStream.OpenForRead(IOProcessor::Text, path) && ReadSections(record);
    FileStream.Close();
    fileReading.FileVersion = kNewestFileVersion;
    if (!isWhole || !HasPossibleNumbers(record)) return false;
    kept.Forget();
    MakeMotion(record, adapt);
    return true;
}

}  // namespace kavel
