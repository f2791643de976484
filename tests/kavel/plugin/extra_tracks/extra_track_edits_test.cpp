// With the manipulation of extra tracks on, the user edits these and not the rig's own animation.
#include <memory>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Drags nodes of a rig that has extra tracks for position, rotation or scale, and checks that they
// end up where the tool put them. The fixture keys a rig in free form at time 0 and switches the
// manipulation of extra tracks on; each test then creates the tracks it needs. Results are read
// from the nodes' world matrices, so they cover the rig's pose and the extra tracks together.
class ExtraTrackEdits : public RigTest {
  protected:
    ExtraTrackEdits() {
        // The rig is declared further down but has its own initializer, so it exists before this
        // body runs.
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        KeyAllParts(record, 0);
        rig.evaluation.evalValid = 0;
        subAnimOptions.manipSubAnims = 1;
    }
    // The option is global and would otherwise stay on for the tests that follow.
    ~ExtraTrackEdits() override { subAnimOptions.manipSubAnims = 0; }

    KavMaster& rig = MakeRig({.tailLinks = 3}, {10, 20, 100}, 0.5f);
};

struct Link {
    int part, link;
    const char* name;
};

TEST_F(ExtraTrackEdits, NodesGoWhereTheyAreDragged) {
    // The test keeps these controllers: the rig is only lent the pointers.
    const std::unique_ptr<Control> position(CreateInterpPosition()), rotation(CreateInterpRotation());
    rig.CreatePosSubAnims(position.get(), false);
    rig.CreateRotSubAnims(rotation.get(), false);
    const Link LINKS[] = {{part::LeftArm, 1, "upper arm"}, {part::RightArm, 3, "hand"},
                          {part::LeftLeg, 0, "thigh"},     {part::RightLeg, 2, "foot"},
                          {part::Spine, 2, "spine"},       {part::Head, 0, "head"},
                          {part::Pelvis, 0, "pelvis"},     {part::RightFingers, 3, "finger"}};
    Quat turn;
    turn.SetEuler(0.2f, -0.1f, 0.3f);
    for (const Link& link : LINKS) {
        INode* node = rig.GetNode(link.part, link.link);
        // A factor on the right turns about the axes of the world, as the tool is told to below.
        // Only the rows of the rotation are compared, not the place.
        const Matrix3 before = node->WorldMatrix(0), expected = before * Matrix3(turn);
        core->SetTool(Interface::TOOL_ROTATE);
        core->SetRefSystem(Interface::REF_WORLD);
        core->Select(node);
        const float degrees = 57.29578f;
        // The tool takes degrees: the drag passes 2 on each axis and ends at about 11.5, -5.7 and
        // 17.2. Only the last step may count.
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{2, 2, 2}, Point3(0.2f, -0.1f, 0.3f) * degrees}));
        for (int row = 0; row < 3; ++row)
            EXPECT_LT(Length(node->WorldMatrix(0).Row(row) - expected.Row(row)), 0.01f) << link.name << row;
        // The first look may still show what the drag left behind. This makes the rig solve its
        // pose again, so the turn must really have been stored.
        rig.evaluation.evalValid = 0;
        for (int row = 0; row < 3; ++row)
            EXPECT_LT(Length(node->WorldMatrix(0).Row(row) - expected.Row(row)), 0.01f)
                << link.name << row << " again";
    }
    const Link MOVED[] = {
        {part::LeftArm, 3, "hand"},      {part::LeftLeg, 2, "foot"},          {part::Spine, 0, "spine"},
        {part::RightArm, 0, "clavicle"}, {part::LeftArm, 0, "left clavicle"}, {part::RightLeg, 0, "thigh"},
        {part::Tail, 0, "tail"},         {part::Horizontal, 0, "body"}};
    core->SetAxisLimit(Interface::AXIS_YZ);
    for (const Link& link : MOVED) {
        INode* node = rig.GetNode(link.part, link.link);
        const Point3 before = PlaceOf(node);
        core->Select(node);
        // The whole move is expected of each node, with the 2 along x, although the axis limit is
        // YZ.
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{1, 1, 1}, {2, 1, 3}}));
        EXPECT_LT(Length(PlaceOf(node) - before - Point3(2, 1, 3)), 0.05f) << link.name;
    }
}

// The figure itself has another size only in figure mode.
TEST_F(ExtraTrackEdits, ScaleLinksOverTime) {
    // Scaling has to reach its track with the manipulation switched off, too.
    subAnimOptions.manipSubAnims = 0;
    INode *arm = rig.GetNode(part::LeftArm, 1), *elbow = rig.GetNode(part::LeftArm, 2);
    // The distance to the next joint shows the length of the upper arm.
    const float length = Length(PlaceOf(elbow) - PlaceOf(arm));
    const auto scale = [&](float factor) {
        core->Select(arm);
        core->SetTool(Interface::TOOL_SCALE);
        core->SetRefSystem(Interface::REF_LOCAL);
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_SCALE, {{factor, 1, 1}}));
    };
    scale(1.5f);
    EXPECT_NEAR(Length(PlaceOf(elbow) - PlaceOf(arm)), length, 0.01f) << "no track takes it";
    const std::unique_ptr<Control> track(CreateInterpScale());
    rig.CreateScaleSubAnims(track.get(), false);
    scale(1.5f);
    EXPECT_NEAR(Length(PlaceOf(elbow) - PlaceOf(arm)), 1.5f * length, 0.05f);
    // Scales multiply: 1.5 and then 2 make 3 times the first length.
    scale(2);
    EXPECT_NEAR(Length(PlaceOf(elbow) - PlaceOf(arm)), 3 * length, 0.05f);
    // Each drag is one step of undo, so two steps take back 2 and 1.5.
    ASSERT_TRUE(theHold.Undo());
    ASSERT_TRUE(theHold.Undo());
    EXPECT_NEAR(Length(PlaceOf(elbow) - PlaceOf(arm)), length, 0.05f);

    // Now the figure itself takes the scale, so 1.2 counts from the length that the undo restored.
    rig.records.record->figureMode = 1;
    scale(1.2f);
    EXPECT_NEAR(Length(PlaceOf(elbow) - PlaceOf(arm)), 1.2f * length, 0.05f);
}

}  // namespace
