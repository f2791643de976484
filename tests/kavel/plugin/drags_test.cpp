// The user moves and turns the nodes of a rig with the host's tools.
#include <cmath>
#include <numbers>

#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Turns one link after another with the host's rotate tool, about each axis, in local and in world
// space, and compares the node's matrix with one computed directly. The node must take the whole
// turn and keep its place. The fixture's helpers select a node, drag it and read its matrix at the
// current time; they go through the rig pointer, which the test has to set first. The rig is never
// put back between turns, so each starts from where the last one ended.
constexpr float NEARLY = 0.02f;

void ExpectNear(const Point3& a, const Point3& b, const std::string& what) {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(a[i], b[i], NEARLY) << what << (i == 0 ? " x" : i == 1 ? " y" : " z");
}

struct Link {
    int part, link;
    const char* name;
};

class Drags : public RigTest {
  protected:
    INode* Node(const Link& l) { return rig->GetNode(l.part, l.link); }
    Matrix3 Place(const Link& l) { return Node(l)->WorldMatrix(core->GetTime()); }
    Point3 At(const Link& l) { return Place(l).Translation(); }
    bool Drag(const Link& l, int tool, Point3 change) {
        core->Select(Node(l));
        // The second step replaces the first: a turn of 25 degrees passes through 7.5 and ends at
        // 25, not at 32.5.
        return HostUser::Drag(tool, {change * 0.3f, change});
    }
    KavMaster* rig = nullptr;
};

// Every link that a joint lets turn freely.
const Link FREE_LINKS[] = {
    {part::LeftArm, 1, "left upper arm"},  {part::RightArm, 1, "right upper arm"}, {part::LeftArm, 3, "left hand"},
    {part::RightArm, 3, "right hand"},     {part::LeftLeg, 0, "left thigh"},       {part::RightLeg, 0, "right thigh"},
    {part::LeftLeg, 2, "left foot"},       {part::RightLeg, 2, "right foot"},      {part::LeftFingers, 0, "left thumb"},
    {part::RightFingers, 4, "right finger"}, {part::LeftToes, 0, "left toe"},      {part::RightToes, 0, "right toe"},
    {part::Spine, 1, "spine"},             {part::Tail, 2, "tail"},                {part::Neck, 0, "neck"},
    {part::Pony1, 1, "ponytail"},          {part::Head, 0, "head"},                {part::Pelvis, 0, "pelvis"},
    {part::Horizontal, 0, "centre of mass"}, {part::Prop1, 0, "prop"},
};

TEST_F(Drags, ANodeTurnsAsItIsToldAndStaysInItsPlace) {
    // The table needs these parts: tail link 2 takes three tail links, ponytail link 1 takes two,
    // and the prop must exist. Place and heading keep the local axes apart from those of the
    // world.
    rig = &MakeRig({.tailLinks = 3, .ponytailLinks = {2, 2}, .props = {1, 0}}, {10, 20, 100}, 0.7f);
    for (const bool local : {false, true}) {
        for (const Link& link : FREE_LINKS) {
            for (int axis = 0; axis < 3; ++axis) {
                Point3 angles;
                angles[axis] = 25;
                const Matrix3 before = Place(link);
                core->SetTool(Interface::TOOL_ROTATE);
                core->SetRefSystem(local ? Interface::REF_LOCAL : Interface::REF_WORLD);
                ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, angles));
                const Matrix3 after = Place(link);
                Point3 world;
                world[axis] = 1;
                const float radians = 25 * std::numbers::pi_v<float> / 180;
                const Matrix3 turn = RotAngleAxisMatrix(world, radians);
                // Vectors are rows here, so a factor on the left turns about the node's own axes
                // and one on the right about those of the world. The right one also swings the
                // translation around the origin, which is why the place is compared with before
                // and not with expected.
                const Matrix3 expected = local ? turn * before : before * turn;
                const std::string what =
                    std::string(link.name) + (local ? " local " : " world ") + std::to_string(axis);
                // Rows have length 1, so times 20 the tolerance of 0.02 allows an error of 0.001.
                for (int row = 0; row < 3; ++row)
                    ExpectNear(after.Row(row) * 20, Normalize(expected.Row(row)) * 20,
                               what + " row " + std::to_string(row));
                ExpectNear(after.Translation(), before.Translation(), what + " place");
            }
        }
    }
}

}  // namespace
