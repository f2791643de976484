// The pose values of a key, one kind of record per kind of part. Plain values without pointers: the same
// records hold a rig's current posture and its figure pose.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

constexpr int kMaxDigits = 5;
constexpr int kMaxDigitLinks = 4;
constexpr int kMaxChainLinks = 25;

constexpr int kObjectSpace = 2;  // a limb key's ikSpace when an IK object holds it
constexpr int kSolePivots = 7;   // points of a palm or sole about which it can turn;
constexpr int kBallPivot = 5;    // the one in the middle of the front edge
constexpr int kHandToHand = 6;   // of the points of a prop's pose

// Pose of one finger or toe.
struct DigitRecord {
    struct Link {
        Rotation rotation;
        Rotation derivedRotation;  // the same in the IK object's space
        EulerAngles angles;        // [1] of link 0 is the spread, [2] the bend angle
    };

    void ResetRotations();
    void ResetAngles();
    float GetBendAngle(int link) const { return links[link].angles[2]; }
    void SetBendAngle(int link, float angle) { links[link].angles[2] = angle; }
    void RotateLink(int axis, int link, float angle);
    // Channels 0 to 2 turn the first link about x, y and z, 3 to 5 bend the links behind it.
    void AddToChannel(int channel, float angle);

    // Files. A compact record, as toes have them, keeps the first link's rotation and two bend angles.
    void Write(bool compact) const;
    void Read();

    Link links[kMaxDigitLinks];
};

// Hand or foot of a limb.
struct HandFootPose {
    void Write(bool compactDigits) const;
    void Read();

    EulerAngles angles;         // of orientation; a foot: heading, lean (below 0 the heel is up), pitch
    Rotation rotation;          // relative to the limb's last link (hand) or the centre of mass (foot)
    EulerAngles euler;          // of rotation
    Rotation footstepRotation;  // orientation relative to the footstep
    Rotation orientation;       // in world axes, or in the IK object's
    DigitRecord digits[kMaxDigits];
};

// The angles in joint. Those of the horse link are its bend, and where it points.
enum LimbAngle { ElbowOrKnee, HorseAnkle, HorsePitch, HorseYaw };

// Arms and legs with their digits.
struct LimbKeyRecord {
    float joint[4] = {0, 0, 0, 0};  // by LimbAngle; elbow or knee is straight at pi
    Point endPosition;              // wrist or ankle in limb space
    Point ikTarget;                 // the same in world space, or in the IK object's
    Point footstepPoint;            // relative to the footstep, in leg lengths; scenes have it
    Point keyedPosition;            // endPosition as it was keyed, in leg lengths; scenes have it
    Point pole;                     // normal of the bend plane; its w counts as 0
    float swivel = 0;               // angle of the bend plane
    int gait = 0;                   // nonzero: key of a flight stretch (running, jumping)
    int footstepPhase = 0;          // 0 touch-down, 1 on the ground, 2 lift-off, 3 in the air
    Rotation upperRotation;
    EulerAngles upperEuler;
    float clavicle[2] = {-0.12f, 0};
    float ikBlend = 0;  // 0 to 1
    float ikAnkleTension = 0;
    int ikSpace = 0;     // 0 body, 2 object; 1 only as a mark while baking
    int pivotLink = 0;   // digit link that carries the pivot
    int pivotDigit = 0;  // its digit
    int solePivot = kBallPivot;
    int digitPivot = 0;     // the pivot is on the digit, not the sole
    int ikJoinedPivot = 0;  // keeps the previous IK key's pivot
    Point firstPivot;       // the pivot, in the IK object's space
    Point secondPivot;      // where the previous key's pivot lies at this key
    HandFootPose pose;
};

// Spine, tail, ponytails, Xtras, neck.
struct ChainKeyRecord {
    Point base = {0, 0, 0, 0};  // offset of the chain's base (Xtras); a reset gives (0, 0, 0, 1)
    float eulers[3 * kMaxChainLinks] = {};
    Rotation rotations[kMaxChainLinks];
    int valueCount = 0;  // 3 x links in use; only those are copied

    ChainKeyRecord() = default;
    ChainKeyRecord(const ChainKeyRecord&) = default;
    ChainKeyRecord& operator=(const ChainKeyRecord& other);
};

// Head and neck together.
struct HeadKeyRecord {
    // valueCount: three for each link of the neck. A neck of another length is fitted, and its angles are
    // made anew: with useOrder in the Euler order given.
    void Write(int valueCount) const;
    void Read(int valueCount, bool useOrder, int order);

    Rotation rotation;
    EulerAngles euler;
    ChainKeyRecord neck;
    float headBlend = 0;  // how far the head turns to its target
};

struct PelvisKeyRecord {
    Rotation rotation;
    EulerAngles euler;
};

// Height of the centre of mass. The spares are filed, and stay when another record is assigned.
struct VerticalKeyRecord {
    float spare0[2] = {0, 0};
    float reach[2] = {0, 0};  // each leg's hip-to-ankle distance
    float spare4[2] = {0, 0};
    float spare6[2] = {0, 0};
    float spare8[2] = {0, 0};
    int phase[2] = {1, 1};  // footstep phase of each leg
    float comHeight = 0;    // height of the centre of mass
    int spare15 = 0;
    float height = 0;          // comHeight + y of the rig's comOffset; what curves show
    float heightFraction = 1;  // between the ground and the height the legs support
    float legFraction = 1;     // relative to the first leg's length
    float ballisticTension = 0.5f;
    float dynamicsBlend = 1;  // 1: full dynamics

    VerticalKeyRecord() = default;
    VerticalKeyRecord(const VerticalKeyRecord&) = default;
    VerticalKeyRecord& operator=(const VerticalKeyRecord& other);
};

// Position of the centre of mass.
struct HorizontalKeyRecord {
    Point position;           // x, height, z
    float polarAngle = 0;     // against the motion generated from footsteps
    float polarDistance = 0;  // the same, in leg lengths
    float balanceFactor = 1;
    int supportState = 0;  // footstep phase; -1 in free form; 1: generation may replace the key
    int legStates[2] = {0, 0};
    int facing = 1;  // the body faces its direction of travel
};

enum TurnAngle { BodyLean, BodyHeading };

// Heading and lean.
struct TurnKeyRecord {
    Rotation rotation;
    Rotation relativeRotation;       // against the turn generated from footsteps
    float eulers[4] = {0, 0, 0, 1};  // by TurnAngle
    int support = 0;                 // as supportState
    int spare = 0;                   // stays when another record is assigned

    TurnKeyRecord() = default;
    TurnKeyRecord(const TurnKeyRecord&) = default;
    TurnKeyRecord& operator=(const TurnKeyRecord& other);
};

// A prop: its own place, and its offsets to the parents that it can hang on.
struct PropKeyRecord {
    int posSpace = 0;  // parent: 0 none, 1 centre of mass, 2 right hand, 3 left hand
    int rotSpace = 0;
    Rotation rotations[4];  // own; offset to centre of mass, right hand, left hand
    Point points[7];        // own; the same offsets; hand offsets in the centre-of-mass frame (right, left);
                            // right-to-left-hand vector, in engine axes
};

}  // namespace kavel
