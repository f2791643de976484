// What undo keeps of a curve whose keys changed: not its values, but which times are stale again.
#pragma once

#include "kavel/curves/changed_times.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/references.h"

namespace kavel {

class KavSlaveControl;
class TVCurveHandler;

class BaseCurveUndoRedo : public RestoreObj {
  public:
    explicit BaseCurveUndoRedo(KavSlaveControl& controller);
    ~BaseCurveUndoRedo() override;

    void Restore(int isUndo) override { MakeStale(); }
    void Redo() override { MakeStale(); }
    int Size() override { return 12; }
    void EndHold() override;

    ChangedTimes changedTimes;
    bool wholeCurve = false;

  private:
    TVCurveHandler* Handler() const;  // null when the track is gone
    void MakeStale();

    WeakReference controller;
};

}  // namespace kavel
