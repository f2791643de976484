// From markers to the joints and segments of the body.
#pragma once

namespace kavel {

struct Capture;
struct SolvedFrame;

// How the performer stands in the first frame: the markers' own slant, which the motion is measured against.
struct ReferenceAngles {
    float pelvisForwardTilt = -0.3f;
    float pelvisSideTilt = 0;
    float footRoll[2] = {0, 0};  // right, left
    float toeAngle[2] = {0, 0};
    float pelvisDrop = 0;  // of the hips below the waist markers
};

struct MarkerSolving {
    ReferenceAngles reference;
    int kneeOrient = 1;  // 2: bend planes face as the pelvis does
    int elbowOrient = 1;
    float footLength = 0;  // of the rig
    float footHeight = 0;
};

void ComputeMarkerBodyFrames(const Capture& capture, int frame, const MarkerSolving& solving,
                             SolvedFrame& out);

// Everything but the drop, which comes with the figure.
void ComputeMarkerReferenceAngles(const Capture& capture, ReferenceAngles& out);

}  // namespace kavel
