// Poses a rig as a recorded person stands in one frame of a capture, part by part. The caller keys the parts.
//
// Times are ticks, sides count from the right.
#pragma once

#include "kavel/engine/math/values.h"
#include "kavel/mocap/solved_frame.h"

namespace kavel {

struct Capture;
struct MarkerSolving;
struct SkeletonRecord;

class FrameFitter {
  public:
    FrameFitter(const Capture& capture, const MarkerSolving& solving, SkeletonRecord& record)
        : capture(capture), solving(solving), record(record) {}

    // First of all: the joints of the frame, and where the spine begins on the body.
    void Solve(int time);
    const SolvedFrame& Joints() const { return joints; }

    // Heading and lean of the body, and the pelvis that rolls on it.
    void FitBodyOrientation();
    void FitPlace();  // of the centre of mass
    void FitSpinePosture();
    // The clavicle too, unless it is to stay. Runs forward kinematics.
    void FitArm(int side, bool fitsClavicle);
    // From the legs' base of the last evaluation on.
    void FitLeg(int side);
    void FitFoot(int side);
    // After both arms and forward kinematics.
    void FitHandFrame(int side);
    // Everything that the hands hang on, and these.
    void FitHands(int time);
    void FitHeadPosture();

  private:
    void FitSpineLink(int chest);
    void SolveCaptureHead();
    void FitFingers(int side);
    void FitToe(int side);

    const Capture& capture;
    const MarkerSolving& solving;
    SkeletonRecord& record;
    SolvedFrame joints;
    int frame = 0;
    // Between the elbow's axis as its markers show it and the one of the bent arm, for when it is straight.
    Rotation elbowOffsets[2];
};

// The root of a skeleton in the body, which carries the spine.
void PlaceSpineCentre(SkeletonRecord& record, const SolvedFrame& joints);

}  // namespace kavel
