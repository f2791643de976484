// What undo brings back of an import. Captures never change, so that a state only holds on to them.
#include <iterator>
#include <string>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mocap/mocap_import.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Saving and restoring walk these lists by index, so an entry added here is covered by both, and
// the arrays of the state grow with it.
constexpr WorkRecord RECORDS[] = {WorkRecord::MotionCapture, WorkRecord::TalentFigure,
                                  WorkRecord::TalentPose};
// Pointers to members let one loop copy flags and frame range alike. A setting that stands neither
// here nor as a field of MocapImportState is not brought back.
constexpr int MocapSettings::*SWITCHES[] = {
    &MocapSettings::hasCaptureData,  &MocapSettings::hasMarkerData,   &MocapSettings::sourceIsMotionFile,
    &MocapSettings::applyTalentPose, &MocapSettings::useTalentFigure, &MocapSettings::useTalentPoseAdjFile,
    &MocapSettings::startFrame,      &MocapSettings::endFrame};

}  // namespace

struct MocapImportState {
    int switches[std::size(SWITCHES)];
    std::shared_ptr<const Capture> capture, converted;
    ConvertedRange range;
    ReferenceAngles reference;
    std::string sourceFileName;
    std::unique_ptr<SkeletonRecord> records[std::size(RECORDS)];  // null: not asked for
};

// Copies the import as it is now. Without records their pointers stay null, which spares three
// whole skeletons and makes restoring leave the present ones alone.
std::shared_ptr<const MocapImportState> SaveMocapImportState(bool withRecords) {
    const MocapImport& import = GetMocapImport();
    auto state = std::make_shared<MocapImportState>();
    for (size_t i = 0; i < std::size(SWITCHES); ++i) state->switches[i] = import.*SWITCHES[i];
    state->capture = import.capture;
    state->converted = import.converted;
    state->range = import.convertedRange;
    state->reference = import.reference;
    state->sourceFileName = import.sourceFileName;
    for (size_t i = 0; i < std::size(RECORDS) && withRecords; ++i) {
        state->records[i] = std::make_unique<SkeletonRecord>();
        // The work records are shared and written in place, so the state needs copies of its own,
        // layers included.
        CopyAllLayers(*state->records[i], GetWorkRecord(RECORDS[i]));
    }
    return state;
}

void RestoreMocapImportState(const MocapImportState& state) {
    MocapImport& import = GetMocapImport();
    for (size_t i = 0; i < std::size(SWITCHES); ++i) import.*SWITCHES[i] = state.switches[i];
    import.capture = state.capture;
    import.converted = state.converted;
    import.convertedRange = state.range;
    import.reference = state.reference;
    // The import keeps the name in an array of fixed size, so that size goes along with the text.
    CopyText(import.sourceFileName, sizeof import.sourceFileName, state.sourceFileName);
    for (size_t i = 0; i < std::size(RECORDS); ++i)
        if (state.records[i]) CopyAllLayers(GetWorkRecord(RECORDS[i]), *state.records[i]);
}

}  // namespace kavel
