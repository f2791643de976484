// Keys hold what lies below the extra tracks.
#include "kavel/plugin/extra_tracks/sub_anims.h"

#include "kavel/plugin/controllers/part_controls.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/transforms/drag_keying.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/plugin/extra_tracks/sub_anims.h"

namespace {

using namespace kavel;

// Also when these are solved again, at times that the rig doesn't show and where its parent has moved.
TEST_F(SubAnims, StayOutOfTheKeysOfHeldLimbs) {
    // A second key, so that 800 lies between two keys when the places are compared below.
    KeyAllParts(*rig.records.record, 1600);
    INode* cart = AddBox("Cart", {10, 0, 0});
    cart->Attach(rig.GetNode(part::Horizontal, 0), true);
    {
        AnimateScope animate(true);
        // With Animate on, both matrices become keys, so the rig's parent turns by 0.7 radians
        // between 0 and 1600. A solution that used the parent's place at the wrong time would put
        // the hand elsewhere.
        cart->SetWorldMatrix(0, Matrix3());
        cart->SetWorldMatrix(1600, RotateZMatrix(0.7f));
    }
    rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, AddBox("Target", {3, 4, 100}));
    // The target's matrices come first, then the hold, then the keys that record it.
    UpdateIKObjectMatrices(rig, 0);
    HoldEnd(*rig.records.record, part::LeftArm);
    KeyAllParts(*rig.records.record, 0);
    rig.CreateRotSubAnims(rotation.get(), false);
    // One turn lies above the arm and two within it, so both ways into the arm's keys are tried.
    for (auto [part, link] : {std::pair(part::Spine, 1), {part::LeftArm, 1}, {part::LeftArm, 3}})
        rig.SetRotSubAnim(QFromAngAxis(0.2f, Point3(0, 0, 1)), 0, rig.GetNode(part, link), false);
    const auto places = [this] {
        // Forces a new pose from the keys, or the places could be those from before the last
        // update.
        rig.evaluation.evalValid = 0;
        std::vector<Point3> all;
        for (int t : {0, 800, 1600}) {
            for (int link : {2, 3}) all.push_back(Place(part::LeftArm, link, t));
        }
        return all;
    };
    // The first pass sets the measure for the rest. If a pass took the extra turns into the keys,
    // the next would add them again and the hand would drift further each time.
    UpdateAllIKObjectKeys(rig);
    const std::vector<Point3> solved = places();
    for (int again : {1, 2, 3}) {
        UpdateAllIKObjectKeys(rig);
        const std::vector<Point3> now = places();
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_NEAR(Length(now[i] - solved[i]), 0, 0.01f) << "solved again " << again << ", place " << i;
    }
}

// However a key is made from the posture that the rig shows, the rig then shows the same.
TEST_F(SubAnims, StayOutOfKeysOfTheShownPosture) {
    rig.SetKavelRotation(QFromAngAxis(0.3f, Point3(1, 0, 0)), 0, rig.GetNode(part::Pelvis, 0), true);
    KeyAllParts(*rig.records.record, 1600);
    rig.CreateRotSubAnims(rotation.get(), false);
    rig.CreatePosSubAnims(position.get(), false);
    struct Link {
        int part, link;
    };
    constexpr Link LINKS[] = {{part::LeftArm, 1},  {part::LeftArm, 2},     {part::LeftArm, 3},
                              {part::RightLeg, 0}, {part::RightLeg, 2},    {part::Spine, 0},
                              {part::Head, 0},     {part::LeftFingers, 4}, {part::Pelvis, 0}};
    for (const Link& link : LINKS) {
        const Quat turn = QFromAngAxis(0.2f, Normalize(Point3(1, -2, 3)));
        rig.SetRotSubAnim(turn, 0, rig.GetNode(link.part, link.link), false);
    }
    Point3 offset(3, -2, 1);
    // The centre of mass has more than one set of tracks, and the offset goes to whichever has a
    // track for position.
    for (int part : {part::Horizontal, part::Turn}) {
        KavelSubAnims& tracks = TracksOf(part);
        if (tracks.positionTrack) tracks.positionTrack->SetValue(0, &offset);
    }
    rig.SetPosSubAnim(Point3(1, 1, 2), 0, rig.GetNode(part::RightArm, 3), false);
    rig.evaluation.evalValid = 0;
    int time = 0;
    // Reads the time by reference, so the same function serves when it is set to 800 and back to 0
    // below.
    const auto places = [&] {
        std::vector<Matrix3> all;
        // NextPartId moves part on from -1 until no part is left, and the links of a part end at
        // the first null node. The order is the same on each call, so matrices can be compared by
        // index.
        for (int part = -1; NextPartId(*rig.records.record, part);) {
            for (int link = 0; rig.GetNode(part, link); ++link)
                all.push_back(rig.GetNode(part, link)->WorldMatrix(time));
        }
        return all;
    };
    std::vector<Matrix3> shown = places();
    const auto expectSame = [&](const char* what) {
        // Looks once at what the rig shows right after keying and once after a new pose from the
        // keys. A key that holds the wrong values may show only in the second.
        for (const char* when : {"at once", "posed again"}) {
            const std::vector<Matrix3> now = places();
            float most = 0;
            for (size_t i = 0; i < shown.size(); ++i)
                for (int row = 0; row < 4; ++row)
                    most = std::max(most, Length(now[i].Row(row) - shown[i].Row(row)));
            EXPECT_LT(most, 0.05f) << what << ", " << when;
            rig.evaluation.evalValid = 0;
        }
    };
    for (const Link& link : LINKS) {
        // The last comparison left the rig without a valid pose, and the key is to be made from
        // the posture that is shown. Each places() before a SetKey does this.
        places();
        rig.SetKey(0, rig.GetNode(link.part, link.link), 0, 0, 0);
        expectSame("one node");
    }
    places();
    rig.SetKey(0, rig.GetNode(part::Horizontal, 0), 1, 1, 1);
    expectSame("centre of mass");
    SetPartKey(rig, 1600, {.part = part::RightArm, .link = 1, .removes = true});
    expectSame("a key removed elsewhere");
    // Here false keeps what is already selected, so all the links are chosen in the end. The null
    // node passed to SetKey below then stands for the selection.
    for (const Link& link : LINKS) core->Select(rig.GetNode(link.part, link.link), false);
    places();
    rig.SetKey(0, nullptr, 0, 0, 0);
    expectSame("selection");
    INode* pelvis = rig.GetNode(part::Pelvis, 0);
    // The last argument is 0, so the pelvis turns without a key. The shown places are taken again,
    // and SetKey has to store this loose pose as it is.
    rig.SetKavelRotation(rig.GetKavelRotation(0, pelvis, 0) * QFromAngAxis(0.3f, Point3(0, 1, 0)), 0, pelvis,
                         0);
    shown = places();
    rig.SetKey(0, nullptr, 0, 0, 0);
    expectSame("a pose without keys");
    // Halfway between the keys, where the pose is interpolated and the limbs have no key of their
    // own yet.
    time = 800;
    shown = places();
    for (const Link& end : {Link{part::LeftArm, 3}, {part::RightLeg, 2}}) {
        rig.SetSlidingKey(time, rig.GetNode(end.part, end.link));
        expectSame("a limb held from now on");
    }
    time = 0;
    shown = places();
    AnimateScope animate(true);
    // Set by hand, since no tool was used here that would mark the rig as edited.
    rig.edits.editedDuringDrag = 1;
    KeyMovedPart(rig, part::LeftArm, 0);
    expectSame("end of a drag");

    // What a script moves goes there, with a key or without one.
    for (int withKey : {0, 1}) {
        INode* foot = rig.GetNode(part::RightLeg, 2);
        // The goal is counted from the place with the extra tracks in it, and the foot must meet
        // it with them in it.
        const Point3 goal = foot->WorldMatrix(0).Translation() + Point3(2, -1, 4);
        rig.SetKavelPosition(goal, 0, foot, withKey);
        EXPECT_NEAR(Length(foot->WorldMatrix(0).Translation() - goal), 0, 0.01f) << withKey;
    }

    // What the user drags stays where it was dropped.
    for (Link dragged :
         {Link{part::LeftArm, 1}, Link{part::Spine, 2}, Link{part::RightArm, 3}, Link{part::LeftArm, 3}}) {
        SCOPED_TRACE(dragged.part);
        // Link 3 is the hand, which is moved; the other links are turned.
        const bool isMove = dragged.link == 3;
        INode* node = rig.GetNode(dragged.part, dragged.link);
        const Matrix3 before = node->WorldMatrix(0);
        core->Select(node);
        // The same numbers serve as units for a move and as degrees for a turn. Again only the
        // second step counts.
        ASSERT_TRUE(
            HostUser::Drag(isMove ? Interface::TOOL_MOVE : Interface::TOOL_ROTATE, {{1, 0, 2}, {3, 0, 6}}));
        rig.evaluation.evalValid = 0;
        const Matrix3 after = node->WorldMatrix(0);
        const Point3 move = isMove ? Point3(3, 0, 6) : Point3(0, 0, 0);
        // An elbow that is bent otherwise has its extra turn take the hand a little elsewhere.
        EXPECT_LT(Length(after.Translation() - before.Translation() - move), isMove ? 1 : 0.05f);
        float angle = 0;
        Point3 axis;
        AngAxisFromQ(Quat(after) * Inverse(Quat(before)), angle, axis);
        if (!isMove) {
            // 3 degrees about x and 6 about z make one turn of about 6.7 degrees, the root of 9 +
            // 36, which is 0.117 radians. The same turn may also come back as the rest of a full
            // circle, so the smaller angle is taken.
            EXPECT_NEAR(std::min(angle, 6.2831853f - angle), 0.117f, 0.002f);
        }
    }
}

// It is balanced against the spine that they bend. Each key moved it aside.
TEST_F(SubAnims, LeaveAWalkingBodyWhereItIsKeyed) {
    KavMaster& walker = MakeWalkingRig(6);
    walker.CreateRotSubAnims(rotation.get(), false);
    walker.SetRotSubAnim(QFromAngAxis(0.2f, Point3(0, 1, 0)), 0, walker.GetNode(part::Spine, 0), false);
    INode* const body = walker.GetNode(part::Horizontal, 0);
    const int time = 25 * GetTicksPerFrame();
    // Taken with the spine already bent, so this is the place that the keys must keep.
    const Point3 shown = body->WorldMatrix(time).Translation();
    // Three keys at one time, because a small shift with each would add up and pass the limit.
    for (int i = 0; i < 3; ++i) walker.SetKey(time, body, 1, 1, 1);
    EXPECT_NEAR(Length(body->WorldMatrix(time).Translation() - shown), 0, 0.01f);
}

// Pictures ask for all times: nobody wants to be told of each that some part can't be keyed there.
TEST_F(SubAnims, WaitSilentlyForKeysThatCannotBeSet) {
    KavMaster& walker = MakeWalkingRig();
    SkeletonRecord& record = *walker.records.record;
    constexpr int KEYLESS = part::Head, LATER = 160000;
    // The head's keys are in the track and in the record, and both are emptied so that they agree.
    GetPartKeyTrack(record, KEYLESS)->Clear();
    record.headKeys.records.clear();
    walker.evaluation.evalValid = 0;
    INode* head = walker.GetNode(KEYLESS, 0);
    core->SetTime(LATER);
    // Taken before the extra turn exists. The head is expected to stay like this, as the turn
    // can't be shown without a key.
    const Quat before(head->WorldMatrix(LATER));
    walker.CreateRotSubAnims(rotation.get(), false);
    walker.SetRotSubAnim(QFromAngAxis(0.3f, Point3(0, 0, 1)), LATER, head, false);
    // Each round asks for a new pose, and with it gives the rig another chance to complain. The
    // log must still be empty after all three.
    for (int again : {1, 2, 3}) {
        walker.evaluation.evalValid = 0;
        EXPECT_TRUE(Matrix3(Quat(head->WorldMatrix(LATER))).Equals(Matrix3(before), 0.01f)) << again;
    }
    EXPECT_TRUE(User::log.empty());
}

TEST_F(SubAnims, ComeIntoNoKeyWhenTheBaseIsChosen) {
    KavMaster& walker = MakeWalkingRig();
    walker.CreateRotSubAnims(rotation.get(), false);
    walker.SetRotSubAnim(QFromAngAxis(0.6f, Point3(0.3f, 1, 0)), 0, walker.GetNode(part::Spine, 1), false);
    // The image is taken with the turn on the spine, so choosing layer 0 has to leave the rig's
    // data as it was with the extra track in use.
    const RigImage before(walker);
    walker.SetCurrentLayer(0);
    walker.UpdateAfterLayerChange();
    ExpectSame(before, RigImage(walker));
}

}  // namespace
