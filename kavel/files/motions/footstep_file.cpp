/*
 * Writes the footsteps of a record to a text file and makes a motion from such a file. Reading
 * works directly on the record, through the shared FileStream and fileReading, while KeptRig holds
 * the former state until everything has been checked.
 */
#include "kavel/files/motions/footstep_file.h"

#include "kavel/engine/editing/new_footsteps.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/io_processor.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/motion_header.h"
#include "kavel/files/motions/motion_sections.h"
#include "kavel/files/possible_numbers.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Up to the end of the file. One that is cut short is none.
bool ReadSections(SkeletonRecord& record) {
    SectionResult last = NotOfThisSection;
    // The loop ends when no further tag can be read. Whether that was the proper end of the file
    // is decided below.
    for (int tag; tag = FileStream.ReadTag(), FileStream.IsGood();) {
        if (ReadVersionTag(tag) != NotOfThisSection) continue;
        last = ReadFootsteps(record, tag);
        if (last == NotOfThisSection || !FileStream.IsGood()) return false;
    }
    return FileStream.GetError() == IOProcessor::AtEnd && last == SectionEnded && record.footsteps.count > 0;
}

}  // namespace

bool WriteFootstepFile(const SkeletonRecord& record, const char* path) {
    if (!FileStream.OpenForWrite(IOProcessor::Text, path)) return false;
    WriteVersionTag();
    WriteFootsteps(record.footsteps);
    return FileStream.Close();
}

bool ReadFootstepFile(SkeletonRecord& record, const char* path, bool adapt) {
    // Each return before Forget leaves the record as it was.
    KeptRig kept(record);
    fileReading.LoadingFromScene = fileReading.FileVersion = fileReading.FileIsOlder = 0;
    // For files that don't tell their frame rate.
    record.footsteps.timeBase = GetTicksPerFrame();
    const bool isWhole = FileStream.OpenForRead(IOProcessor::Text, path) && ReadSections(record);
    FileStream.Close();
    fileReading.FileVersion = kNewestFileVersion;
    if (!isWhole || !HasPossibleNumbers(record)) return false;
    kept.Forget();
    WalkOnReadFootsteps(record, adapt);
    return true;
}

}  // namespace kavel
