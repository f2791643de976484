// Import of motion capture: its settings and what they start from.
#pragma once

namespace kavel {

class MocapImport {
  public:
    void SetDefaults();
    void BuildCaptureFileFilters();  // once
};

MocapImport& GetMocapImport();  // made on first use

}  // namespace kavel
