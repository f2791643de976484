// What undo keeps of the value curves of a rig: which keys are selected on them, and the range that is
// edited.
#pragma once

#include <vector>

#include "kavel/curves/value_curve.h"

namespace kavel {

class KavMaster;

struct CurveSelectionSnapshot {
    int part, link;
    std::vector<KeySelRecord> selection;
    LayerRangeState range;
};

class ValueCurveUndoRedo {
  public:
    void CaptureForUndo(KavMaster& master);
    void CaptureForRedo(KavMaster& master);
    void RestoreForUndo(KavMaster& master);
    void RestoreForRedo(KavMaster& master);

  private:
    std::vector<CurveSelectionSnapshot> undoSnapshots, redoSnapshots;
};

}  // namespace kavel
