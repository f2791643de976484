// Import of motion capture: its settings and what they start from.
#pragma once

#include <memory>

namespace kavel {

class MocapImport {
  public:
    void SetDefaults();
    void BuildCaptureFileFilters();  // once
};

MocapImport& GetMocapImport();  // made on first use

// What undo keeps of an import: the settings that go with the rig, and on demand the records it works on.
struct MocapImportState;
std::shared_ptr<const MocapImportState> SaveMocapImportState(bool withRecords);
void RestoreMocapImportState(const MocapImportState& state);

}  // namespace kavel
