// Import of motion capture: its settings and what they start from.
#pragma once

#include <memory>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

class MocapImport {
  public:
    void SetDefaults();
    void BuildCaptureFileFilters();  // once

    int hasCaptureData = 0;      // a capture was loaded and converted
    int sourceIsMotionFile = 0;  // it came from a motion file
    int reduceKeys = 0;          // conversion keeps only the keys that the motion needs
    int useTalentFigure = 0;     // conversion starts from the figure of WorkRecord::TalentFigure
};

MocapImport& GetMocapImport();  // made on first use

// Makes the loaded capture the rig's animation. Nonzero on success.
int ConvertMotionCapture(MocapImport& import, KavMaster& master, bool quiet);
// From now on conversion adds what the rig's posture at a time differs from the capture's.
int CaptureTalentPose(MocapImport& import, SkeletonRecord& record, int t);

// What undo keeps of an import: the settings that go with the rig, and on demand the records it works on.
struct MocapImportState;
std::shared_ptr<const MocapImportState> SaveMocapImportState(bool withRecords);
void RestoreMocapImportState(const MocapImportState& state);

}  // namespace kavel
