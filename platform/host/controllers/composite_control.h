// Controllers that have no keys of their own: their references are other controllers.
#pragma once

#include "platform/host/controllers/control.h"

class CompositeControl : public Control {
  public:
    bool IsLeaf() override { return false; }
    bool AnnouncesChanges() override;
    Interval GetTimeRange(unsigned flags) override;
    void RescaleWorldUnits(float factor) override;

    // Requests that do no harm when the same walk reaches the parts too. Moving keys would.
    bool HasKeyAt(int t, unsigned flags) override;
    int NextKeyTime(int t, unsigned flags, int& out) override;
    void AddNewKey(int t, unsigned flags) override;
    void CopyKeysFromTime(int from, int to, unsigned flags) override;
    void DeleteKeys(unsigned flags) override;
    void DeleteKeyAtTime(int t) override;

  private:
    template <class Do>
    void ForEachPart(Do act);
};

// Whether a controller can serve where that super class is asked for.
bool ServesAs(Control* control, unsigned superClass);
