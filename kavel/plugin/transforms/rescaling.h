// Stretches a rig's motion in time, and its figure in size.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

void RescaleFreeFormKeyTimes(KavMaster& rig, int from0, int from1, int to0, int to1);

float GetLowestToeHeight(KavMaster& rig);
void RescaleFigure(KavMaster& rig, float scale, bool scaleStrides);
void ScaleFigure(SkeletonRecord& figure,
                 float factor);  // one without nodes, in its place about the scene's origin
void RescaleMotion(SkeletonRecord& motion, float factor);  // with its figure, in free form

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
