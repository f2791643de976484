// The joints of a recorded person in one frame, in the capture's space: y is up.
#pragma once

#include "platform/host/base/matrix3.h"

namespace kavel {

struct SolvedFrame {
    // Rows 0 to 2 of a frame are the segment's axes: for an upright person x to the left, y up, z forward.
    // Row 3 is where it begins. Right limbs come first.
    struct LegFrames {
        Matrix3 thigh, shin, foot, footEnd;
    };
    struct ArmFrames {
        Matrix3 collar, upperArm, forearm, hand, handEnd;
    };
    struct LegPoints {
        Point3 hip, knee, ankle, footEnd;
    };
    struct ArmPoints {
        Point3 collar, shoulder, elbow, wrist, handEnd;
    };

    LegFrames legFrames[2];
    ArmFrames armFrames[2];
    Matrix3 pelvis;
    Matrix3 lowerSpine;  // of markers: how the pelvis carries the spine
    Matrix3 chest[8];
    Matrix3 neck;
    Matrix3 head;

    LegPoints legs[2];
    ArmPoints arms[2];
    Point3 centreOfMass;
    Point3 rootOffset;           // from there to the root of the skeleton, in the root's frame
    float toeAngle[2] = {0, 0};  // of markers
};

}  // namespace kavel
