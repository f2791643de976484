// What undo keeps of the value curves that are being edited: their selected keys and ranges.
#pragma once

namespace kavel {

class KavMaster;

class ValueCurveUndoRedo {
  public:
    void CaptureForUndo(KavMaster& master);
    void CaptureForRedo(KavMaster& master);
    void RestoreForUndo(KavMaster& master);
    void RestoreForRedo(KavMaster& master);
};

}  // namespace kavel
