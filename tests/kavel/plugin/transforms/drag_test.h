// What tests of drags have in common: the nodes that are dragged, as the user does it, and where they are
// then.
#pragma once

#include <numbers>
#include <string>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/master/master.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

// Axes are compared one by one, so a failure names its coordinate after the text in `what`. Points
// up to about 0.035 apart can still pass, with 0.02 on each axis.
inline void ExpectNear(const Point3& a, const Point3& b, const std::string& what) {
    constexpr float NEARLY = 0.02f;
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(a[i], b[i], NEARLY) << what << (i == 0 ? " x" : i == 1 ? " y" : " z");
}

inline Quat Turn(const Point3& degrees) {
    Quat turn;
    // SetEuler gets radians: 90 degrees go in as about 1.571.
    const Point3 angles = degrees * (std::numbers::pi_v<float> / 180);
    turn.SetEuler(angles.x, angles.y, angles.z);
    return turn;
}

struct DraggedLink {
    int part, link;
    const char* name;
};

inline const DraggedLink BODY = {part::Horizontal, 0, "body"};
// The hands are link 3 of their arms, the feet only link 2 of their legs.
inline const DraggedLink ENDS[] = {{part::LeftArm, 3, "left hand"},
                                   {part::RightArm, 3, "right hand"},
                                   {part::LeftLeg, 2, "left foot"},
                                   {part::RightLeg, 2, "right foot"}};

class DragTest : public RigTest {
  protected:
    INode* Node(const DraggedLink& l) { return rig->GetNode(l.part, l.link); }
    // Read at the scene's current time, so a place to compare with has to be taken before the
    // drag.
    Matrix3 Place(const DraggedLink& l) { return Node(l)->WorldMatrix(core->GetTime()); }
    Point3 At(const DraggedLink& l) { return Place(l).Translation(); }
    bool Drag(const DraggedLink& l, int tool, Point3 change) {
        core->Select(Node(l));
        // The list ends with the whole change, not with what remains of it: 10 gives 3, then 10.
        return HostUser::Drag(tool, {change * 0.3f, change});
    }
    // Null until a test sets it, which has to come before any of the helpers above, as they all go
    // through Node.
    KavMaster* rig = nullptr;
};

}  // namespace kavel
