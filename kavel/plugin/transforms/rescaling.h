#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Free-form keys on another stretch of time.
void RescaleFreeFormKeyTimes(KavMaster& rig, int from0, int from1, int to0, int to1);

// Queries about keys and footsteps, and ranges of time.
float GetLowestToeHeight(KavMaster& rig);
void RescaleFigure(KavMaster& rig, float scale);

// In figure mode: a rig without footsteps stands where it did before, once its figure has changed.
class KeptGround {
  public:
    explicit KeptGround(KavMaster& rig);
    ~KeptGround();
    KeptGround(const KeptGround&) = delete;
    KeptGround& operator=(const KeptGround&) = delete;

  private:
    KavMaster& rig;
    const bool isKept;
    const float height;
};

}  // namespace kavel
