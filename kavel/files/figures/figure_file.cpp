/*
 * Writes a rig's figure to a text file and reads it back, as a version tag followed by structure,
 * link shapes, figure pose and twists. The sections themselves are written and read elsewhere;
 * here their order is kept, and a file counts only when it is complete. Reading changes the record
 * directly while a KeptRig stands by to put it back. FileStream and fileReading are global, so
 * only one file can be read or written at a time.
 */
#include "kavel/files/figures/figure_file.h"

#include <memory>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/io_processor.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/files/figures/figure_sections.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/motion_header.h"
#include "kavel/files/possible_numbers.h"

namespace kavel {
namespace {

// All sections up to the end of the file: one that is cut short is none.
bool ReadSections(SkeletonRecord& figure, SkeletonRecord* twists) {
    // Counts the sections that have ended and thereby picks the reader for the next tag. Once the
    // twists have ended, further tags are passed over.
    int section = 0;
    for (int tag; tag = FileStream.ReadTag(), FileStream.IsGood();) {
        if (ReadVersionTag(tag) != NotOfThisSection) {
            // Files older than the xtras say nothing of them, so the rig's own count would
            // otherwise survive and be taken for the file's.
            if (fileReading.FileVersion < kXtrasVersion) SetXtraCount(figure, 0);
            figure.knuckles = figure.shortThumb = 0;
            continue;
        }
        const SectionResult result = section == 0   ? ReadStructure(figure, tag)
                                     : section == 1 ? ReadLinkShapes(figure, tag)
                                     : section == 2 ? ReadFigurePose(figure, tag)
                                     : section == 3 ? ReadTwistSection(twists, tag)
                                                    : SectionGoesOn;
        if (result == NotOfThisSection || !FileStream.IsGood()) return false;
        if (result == SectionEnded) ++section;
    }
    // Running out of tags is the normal end, any other error is not. A file that stops after its
    // pose has three sections: enough before kTwistVersion, too few since.
    const int sections = fileReading.FileVersion < kTwistVersion ? 3 : 4;
    return FileStream.GetError() == IOProcessor::AtEnd && section >= sections;
}

}  // namespace

bool WriteFigureFile(SkeletonRecord& record, const char* path) {
    if (!FileStream.OpenForWrite(IOProcessor::Text, path)) return false;
    WriteVersionTag();
    WriteStructure(record);
    WriteLinkShapes(record);
    // In figure mode this stores the visible posture as the figure pose first, which is why the
    // record is not const.
    WriteFigurePoseSection(record, false);
    WriteTwistSection(record);
    return FileStream.Close();
}

bool ReadFigureFile(SkeletonRecord& record, const char* path, bool figure, bool twists) {
    if (!figure && !twists) return false;
    fileReading.FileVersion = fileReading.FileIsOlder = fileReading.LoadingFromScene = 0;
    if (!FileStream.OpenForRead(IOProcessor::Text, path)) {
        // Other code reads this global too, so both ways out after the reset to 0 set it back to
        // the newest version.
        fileReading.FileVersion = kNewestFileVersion;
        return false;
    }
    KeptRig kept(record);
    const bool hadHorseLink = record.legs[0].hasExtraLink;
    std::unique_ptr<SkeletonRecord> dropped;
    // For twists alone the figure still has to be read, since the twists come last in the file. It
    // goes into this scratch record, and only the twist section reaches the rig.
    if (!figure) {
        dropped = std::make_unique<SkeletonRecord>(true, record.scaledDisplay != 0);
        CopyStructureAndPosture(*dropped, record, true);
    }
    SkeletonRecord& target = figure ? record : *dropped;
    ResetTwistSettings(target);
    target.foreFeet = 0;

    const bool isWhole = ReadSections(target, twists ? &record : nullptr);
    FileStream.Close();
    fileReading.FileVersion = kNewestFileVersion;
    // Returning before Forget leaves kept in charge, which restores the record. FileVersion could
    // be reset above because ReadSections had finished with it.
    if (!isWhole || !HasPossibleNumbers(target)) return false;
    kept.Forget();
    horseLinkAdded = !hadHorseLink && record.legs[0].hasExtraLink;
    return true;
}

}  // namespace kavel
