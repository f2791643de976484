// Brings a rig's nodes into line with a record that has got another structure, as from a file.
//
//     StorePreviousLinkCounts(master.records.record);
//     ...  // the record changes
//     FitNodesToRecord(master);
#pragma once

#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Figure mode while a command changes the figure: without undo, and the motion panel keeps its pages, of
// which one may have given the command. The rig comes back to the mode that it was in.
class BriefFigureMode {
  public:
    explicit BriefFigureMode(KavMaster& master, bool scaleStrides = modeSwitches.ScaleStrideMode != 0);
    ~BriefFigureMode();
    BriefFigureMode(const BriefFigureMode&) = delete;
    BriefFigureMode& operator=(const BriefFigureMode&) = delete;

  private:
    const KeptSubAnimOptions options;
    KavMaster& master;
    const int modes;
    const bool scaleStrides;
};

void FitNodesToRecord(KavMaster& master);

// All of this with the figure of another rig.
void TakeFigure(KavMaster& master, const SkeletonRecord& figure);

}  // namespace kavel
