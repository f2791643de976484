// What curves show of a rig's keys and postures, and the way back.
//
// Records keep their values in the engine's axes, curves show them in those of the nodes: angles in degrees
// about x, y and z, whatever the Euler order; places in units of the scene.
#pragma once

#include <variant>

#include "platform/host/base/points.h"
#include "platform/host/base/quat.h"

namespace kavel {

class KavSlaveControl;
struct ChainKeyRecord;
struct HeadKeyRecord;
struct HorizontalKeyRecord;
struct LimbKeyRecord;
struct PelvisKeyRecord;
struct PropKeyRecord;
struct SkeletonRecord;
struct TurnKeyRecord;
struct VerticalKeyRecord;

// Shown as three angles: keys in Euler mode, and links that turn about one or two axes only.
bool IsEulerCurveTrack(KavSlaveControl& track);
bool HasRotationSamples(KavSlaveControl& track);  // turns at all

// The pose of a part, in a key or as the rig stands now. Null where the rig has no such part or key.
using PartPose = std::variant<LimbKeyRecord*, ChainKeyRecord*, HeadKeyRecord*, PelvisKeyRecord*,
                              TurnKeyRecord*, VerticalKeyRecord*, HorizontalKeyRecord*, PropKeyRecord*>;
PartPose GetCurrentPose(SkeletonRecord& record, int part);
PartPose GetKeyPose(SkeletonRecord& record, int part, int key);

// A layer moves a leg by where it ends. Its curves show how far the links turn by that, beside the motion
// below.
bool IsLegMovedByItsEnd(const SkeletonRecord& record, int part, int link);
void SetLegTurnsOnLayer(const LimbKeyRecord& shown, const LimbKeyRecord& below, int eulerOrder,
                        LimbKeyRecord& offset);

// Where the pose of a part keeps what the curves of one link show. Not every link has everything.
struct ShownValues {
    ShownValues(const SkeletonRecord& record, int part, int link, const PartPose& pose);

    Quat GetRotation() const;
    void SetRotation(const Quat& q);

    Point3 GetAngles() const;
    // The rotation follows, in the hemisphere of the reference.
    void SetAngles(const Point3& degrees, const float reference[4]);

    Point3 GetPosition() const;
    void SetPosition(const Point3& place);

    float* rotation = nullptr;  // a quaternion as the record has it

  private:
    enum class RotationAxes { Own, Limb, Chain, Turn };
    struct Number {
        float* value = nullptr;
        float sign = 1;
    };
    void SetEulerAngles(float* kept, int order);

    RotationAxes axes = RotationAxes::Own;
    Number angles[3], position[3];  // shown as x, y and z
    float* bodyHeight = nullptr;    // goes along with the height that is shown
    float* eulers = nullptr;        // three angles that say the same as the rotation
    int eulerOrder = 0;
    bool isInEulerMode = false;  // the angles are what moves the link
};

}  // namespace kavel
