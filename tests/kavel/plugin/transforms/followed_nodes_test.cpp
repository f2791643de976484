// Hands and feet that hold on to something go on doing so, whatever is edited or looked at.
#include <functional>
#include <memory>
#include <vector>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// A rig whose right hand holds on to another one's left hand, but for a while.
class FollowedNodes : public RigTest {
  protected:
    // Keeps a hand or foot where the thing it follows puts it, and tests that under many edits.
    // The fixture sets up two rigs, and the right hand of the one follows the left hand of the
    // other, planted at 0 and 4800 and free at 2400. SetOsObject isn't told which limb is meant,
    // so a hand or foot is selected before it. The tests edit a rig, a followed node or the mode,
    // then compare world matrices with those read earlier, or solve the keys again and expect no
    // change. What a second solving would change was left unsolved by the edit.
    FollowedNodes() : carrier(MakeMovingRig()), rig(MakeMovingRig()), hand(rig.GetNode(part::RightArm, 3)) {
        MoveWholeRig(rig, {40, 50, 0});
        core->Select(hand);
        rig.SetOsObject(carrier.GetNode(part::LeftArm, 3));
        rig.SetPlantedKey(0, hand);
        rig.SetFreeKey(2400, hand);
        rig.SetPlantedKey(4800, hand);
        Point3 aside(6, 5, -4);
        // Not the origin, so that extra tracks made from this controller have a place of their own
        // to add.
        place->SetValue(0, &aside);
    }

    // The rig gets back the motion that it has just saved, so loading gives its keys no reason to
    // differ. An ASSERT that fails here ends only this helper, and the test that called it goes
    // on.
    static void LoadItsMotion(KavMaster& loads) {
        const std::string path = testing::TempDir() + "held_hand.kav";
        ASSERT_TRUE(loads.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
        // With ZeroFootHeight the feet would come down to the ground.
        ASSERT_TRUE(LoadMotionFile(loads, path.c_str(),
                                   {.options = {.ZeroFootHeight = 0}, .promptMode = ReportNothing}));
    }

    // Turns the anchor over from what the record says now, so a second call takes back the first.
    static void SwitchAnchor(KavMaster& anchored) {
        SetLimbAnchor(anchored, part::LeftArm,
                      !GetLimbRecordOfPart(*anchored.records.record, part::LeftArm)->holdFlag);
    }

    // The keys are a reference to the live list and solved is a copy taken beforehand. The solving
    // in between writes to the live list only, so any key that still had to be solved shows up as
    // a difference.
    static void ExpectSolved(KavMaster& holding, int part) {
        const auto& keys = GetLimbRecordOfPart(*holding.records.record, part)->keys.records;
        const auto solved = keys;
        UpdateAllIKObjectKeys(holding);
        for (size_t k = 0; k < keys.size(); ++k) EXPECT_TRUE(IsSamePose(keys[k], solved[k])) << k;
    }

    KavMaster &carrier, &rig;
    INode* hand;
    const std::unique_ptr<Control> place{CreateInterpPosition()};  // for extra tracks
};

// Between its keys a hand is only partly held. Then it shows how the keys themselves have been solved.
TEST_F(FollowedNodes, HaveTheKeysThatHoldThemSolvedAfterEveryEdit) {
    INode *centre = rig.GetNode(part::Horizontal, 0), *cart = AddBox("Cart", {0, 0, 0});
    KavMaster& third = MakeMovingRig();
    // The hand relative to the rig's own centre, so that a move of the whole rig by itself counts
    // for nothing. 4000 and 800 lie on either side of the free key at 2400, and 0 is on a planted
    // key. They are asked for out of order, and a failure names them by index: 1 means time 800.
    const auto poses = [&] {
        std::vector<Matrix3> hands;
        for (int t : {4000, 800, 0}) hands.push_back(hand->WorldMatrix(t) * Inverse(centre->WorldMatrix(t)));
        return hands;
    };
    const auto expectSame = [&](const std::vector<Matrix3>& expected, const std::string& what) {
        constexpr float NEARLY = 0.02f;
        const std::vector<Matrix3> now = poses();
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_TRUE(now[i].Equals(expected[i], NEARLY)) << what << " " << i;
    };

    // With isOnlySeen the pose has to be the same before and after the edit. Without it only the
    // solving is checked.
    struct Edit {
        const char* what;
        bool isOnlySeen;  // no hand has a reason to move
        std::function<void()> make;
    };
    // The edits run in this order on the same rigs and nothing is reset between them. The figure
    // can only grow while the figure mode of the edit before it lasts, and the second switch of
    // the anchor frees what the first one held.
    const Edit edits[] = {
        {"seen in place", true, [&] { rig.EnterMode(ModeInPlace, 0); }},
        {"what it holds is seen in place", true, [&] { carrier.EnterMode(ModeInPlace, 0); }},
        {"no longer", true, [&] { rig.ExitMode(ModeInPlace, 0), carrier.ExitMode(ModeInPlace, 0); }},
        {"what it holds is anchored", false, [&] { SwitchAnchor(carrier); }},
        {"it is free again", false, [&] { SwitchAnchor(carrier); }},
        {"what it holds is seen as a figure", false, [&] { EnterFigureMode(carrier); }},
        {"the figure grows", false, [&] { carrier.SetHeight(150, 1); }},
        {"saved with a figure", true,
         [&] { EXPECT_TRUE(core->SaveScene((testing::TempDir() + "held_hand.scene").c_str())); }},
        {"the figure moves again", false, [&] { ExitFigureMode(carrier, true); }},
        {"extra tracks", false, [&] { rig.CreatePosSubAnims(place.get(), true); }},
        {"what it holds has some too", false, [&] { carrier.CreatePosSubAnims(place.get(), true); }},
        {"what it holds loads its own motion", true, [&] { LoadItsMotion(carrier); }},
        {"it goes elsewhere", false,
         [&] {
             // The move comes before the notification, so that whoever is told finds the rig at
             // its new place.
             MoveWholeRig(rig, {9, -7, 0}), TellRigChanged(rig, RigChange::Motion);
         }},
        {"what it holds is on a cart", true,
         [&] { cart->Attach(carrier.GetNode(part::Horizontal, 0), true); }},
        {"it loads one", true, [&] { LoadItsMotion(rig); }},
        {"the hand that it holds holds on to a third rig", false,
         [&] {
             // Now the selection goes to the carrier's hand, since that is the one to get an
             // object. It makes a chain: this rig's hand follows the carrier's hand, which follows
             // the head of the third rig.
             core->Select(carrier.GetNode(part::LeftArm, 3));
             carrier.SetOsObject(third.GetNode(part::Head, 0));
             for (int t : {0, 4800}) carrier.SetPlantedKey(t, carrier.GetNode(part::LeftArm, 3));
         }},
        {"that is seen as a figure", false, [&] { EnterFigureMode(third); }},
    };
    for (const Edit& edit : edits) {
        const std::vector<Matrix3> before = poses();
        edit.make();
        if (edit.isOnlySeen) expectSame(before, edit.what);
        // Taken after the edit but before the solving. If the edit has had the keys solved
        // already, UpdateAllIKObjectKeys finds nothing to change. Only this rig is solved here,
        // whichever rig was edited.
        const std::vector<Matrix3> after = poses();
        UpdateAllIKObjectKeys(rig);
        expectSame(after, std::string(edit.what) + ", solved again");
    }
}

// The hand changes from the carrier's hand to a staff, which is then linked to that same hand. The
// link is made at 2000, between the planted keys, so each key has to take the staff from another
// time than that of the link.
TEST_F(FollowedNodes, AreHeldWhereTheyMoveInTheHandOfARig) {
    constexpr int LINKED = 2000;
    INode* staff = AddBox("Staff", {30, 20, 110});
    rig.SetOsObject(staff);
    for (int t : {0, 4800}) rig.SetPlantedKey(t, hand);
    core->SetTime(LINKED);
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"linked to it", [&] { carrier.GetNode(part::LeftArm, 3)->Attach(staff, true); }},
        {"moved there",
         [&] {
             staff->Move(LINKED, Matrix3(), {4, -3, 5});
         }},
    };
    for (const auto& [what, edit] : edits) {
        edit();
        // Read after the edit, as the hand may well move with it. What may not happen is that
        // solving the keys once more moves it further.
        const Matrix3 start = hand->WorldMatrix(0), end = hand->WorldMatrix(4800);
        UpdateAllIKObjectKeys(rig);
        EXPECT_TRUE(hand->WorldMatrix(0).Equals(start, 0.02f)) << what;
        EXPECT_TRUE(hand->WorldMatrix(4800).Equals(end, 0.02f)) << what;
    }
}

TEST_F(FollowedNodes, HaveTheKeysOfAllLayersSolvedWhicheverIsEdited) {
    // Returns a copy of the first arm key of the base layer, whichever layer is current.
    const auto keyOfBase = [&] {
        return GetLimbRecordOfPart(GetBaseLayer(*rig.records.record), part::RightArm)->keys.records[0];
    };
    const LimbKeyRecord before = keyOfBase();
    rig.CreateLayer(1, "Above");
    // The carrier moves while the upper layer is the current one. The key of the base layer has to
    // be solved by then, and going back to that layer must not change it again.
    MoveWholeRig(carrier, {-8, 6, 0});
    TellRigChanged(carrier, RigChange::Motion);
    const LimbKeyRecord solved = keyOfBase();
    EXPECT_FALSE(IsSamePose(solved, before));
    rig.SetCurrentLayer(0);
    rig.UpdateAfterLayerChange();
    EXPECT_TRUE(IsSamePose(keyOfBase(), solved));
}

// A change goes through two rigs here: the hand of the third follows a head, and that head turns
// to the carrier's hand. Only the carrier is moved and reported, yet the keys of the third must be
// solved afterwards.
TEST_F(FollowedNodes, AreHeldWhereTheyTurnToAnotherRig) {
    KavMaster &looking = MakeMovingRig(), &third = MakeMovingRig();
    looking.SetHeadObject(carrier.GetNode(part::LeftArm, 3));
    looking.SetKey(0, looking.GetNode(part::Head, 0), 1, 1, 1);
    // Written straight into the records, so the change has to be told by hand in the next line.
    for (HeadKeyRecord& key : looking.records.record->headKeys.records.EditAll()) key.headBlend = 1;
    TellRigChanged(looking, RigChange::Motion);
    INode* other = third.GetNode(part::LeftArm, 3);
    core->Select(other);
    third.SetOsObject(looking.GetNode(part::Head, 0));
    for (int t : {0, 4800}) third.SetPlantedKey(t, other);
    MoveWholeRig(carrier, {-80, 60, 0});
    TellRigChanged(carrier, RigChange::Motion);
    ExpectSolved(third, part::LeftArm);
}

TEST_F(FollowedNodes, AreHeldInAMixAsTheyWereWhateverWasSeenBefore) {
    rig.CreatePosSubAnims(place.get(), true);
    rig.EnterMode(ModeMixer, 0);
    INode* finger = rig.GetNode(part::RightFingers, 0);
    const Matrix3 before = finger->WorldMatrix(4000);
    // The matrices are dropped. The calls only have the rig posed at other times, from which
    // nothing may be left when 4000 is asked for again.
    for (int t : {800, 0, 2400}) finger->WorldMatrix(t);
    EXPECT_TRUE(finger->WorldMatrix(4000).Equals(before, 0.02f));
    rig.ExitMode(ModeMixer, 0);
}

// Compares the way from the held hand to the holding one, not places in the world, because the
// carrier is lowered by 6 and the hand should go down with it.
TEST_F(FollowedNodes, AreHeldInAMixAlsoWhereTheyArePosedWithoutAKey) {
    rig.EnterMode(ModeMixer, 0);
    INode* held = carrier.GetNode(part::LeftArm, 3);
    const Point3 before = hand->WorldMatrix(0).Translation() - held->WorldMatrix(0).Translation();
    carrier.GetNode(part::Horizontal, 0)->Move(0, Matrix3(), {0, 0, -6});
    for (const char* when : {"posed", "and its path drawn"}) {
        const Point3 now = hand->WorldMatrix(0).Translation() - held->WorldMatrix(0).Translation();
        EXPECT_LT(Length(now - before), 0.1f) << when;
        // Made for what its making does to the rig, and never read. The first round checks the
        // hand after the pose, the second after this sampling, which has gone out of scope by
        // then.
        const MotionByKeys sampled(rig);
        hand->WorldMatrix(0);
    }
    rig.ExitMode(ModeMixer, 0);
}

// Keys count extra tracks that nobody sees. Who holds this rig asks it for that place too.
TEST_F(FollowedNodes, AreHeldInAMixWhereTheyAreSeenWhoeverHoldsTheRig) {
    KavMaster& third = MakeMovingRig();
    INode* other = third.GetNode(part::LeftArm, 3);
    core->Select(other);
    third.SetOsObject(rig.GetNode(part::Head, 0));
    third.SetPlantedKey(0, other);
    carrier.CreatePosSubAnims(place.get(), true);
    // Switched off before the place is read, so that the mixer is compared with what is seen
    // without the extra tracks of this rig. The carrier keeps its own.
    rig.SetEnableSubAnims(false);
    const Matrix3 before = hand->WorldMatrix(0);
    rig.EnterMode(ModeMixer, 0);
    EXPECT_TRUE(hand->WorldMatrix(0).Equals(before, 0.02f));
    rig.ExitMode(ModeMixer, 0);
    rig.SetEnableSubAnims(true);
}

// Where no clip plays the own motion begins, which can't be known while who is held waits for this rig.
TEST_F(FollowedNodes, AreHeldInACircleWhenTheirSceneIsOpened) {
    // The carrier's foot follows the rig's head while the rig's hand follows the carrier's hand,
    // so neither rig can be posed first without asking the other.
    INode* foot = carrier.GetNode(part::RightLeg, 2);
    core->Select(foot);
    carrier.SetOsObject(rig.GetNode(part::Head, 0));
    for (int t : {0, 4800}) carrier.SetPlantedKey(t, foot);
    carrier.EnterMode(ModeMixer, 0);
    const Matrix3 before = foot->WorldMatrix(0);
    // The node belongs to the scene that is about to be replaced. Its name is copied while it
    // exists, and the foot is looked up by that name in the opened scene.
    const std::string name = foot->Name(), path = testing::TempDir() + "circle.scene";
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    EXPECT_TRUE(core->FindNode(name.c_str())->WorldMatrix(0).Equals(before, 0.02f));
}

// A rig that stands at the start of its own motion asks whom it holds for that time, also when that one is
// asking it.
TEST_F(FollowedNodes, AreCarriedWhoeverAsksThemForOtherTimes) {
    INode* cart = AddBox("Cart", {0, 0, 0});
    cart->Attach(carrier.GetNode(part::Horizontal, 0), true);
    {
        const AnimateScope animate(true);
        cart->SetWorldMatrix(0, Matrix3());
        cart->SetWorldMatrix(4800, TranslationMatrix({90, 20, 30}));
    }
    // The carrier looks at a foot of the rig that holds it, which closes the circle of who asks
    // whom.
    carrier.SetHeadObject(rig.GetNode(part::LeftLeg, 2));
    INode* held = carrier.GetNode(part::LeftArm, 3);
    const Matrix3 before = held->WorldMatrix(3200);
    rig.EnterMode(ModeMotionFlow, 0);
    // Asks for another time in between, at which the cart is elsewhere. If that time were kept for
    // the carrier, the hand would be off at 3200 in the next line.
    held->WorldMatrix(800);
    EXPECT_TRUE(held->WorldMatrix(3200).Equals(before, 0.02f));
}

// Somebody has looked at another time, at which the cart is elsewhere and leans over.
TEST_F(FollowedNodes, StayOnACartThatIsLinkedAnewOrTakesTheirMoveIntoItsKeys) {
    INode *cart = AddBox("Cart", {0, 0, 0}), *trailer = AddBox("Trailer", {-40, 0, 0}, cart);
    INode* centre = carrier.GetNode(part::Horizontal, 0);
    {
        const AnimateScope animate(true);
        cart->SetWorldMatrix(0, Matrix3());
        cart->SetWorldMatrix(4800, RotateXMatrix(0.2f) * TranslationMatrix({90, 20, 30}));
    }
    cart->Attach(centre, true);
    // The move is made in a mode of its own, and the last of the edits below takes it into the
    // keys. Until then it has to survive the new link.
    carrier.EnterMode(ModeMoveAll, 0);
    carrier.SetKavelPosition({12, 9, 95}, 0, centre, false);
    carrier.ExitMode(ModeMoveAll, 0);

    const std::pair<const char*, std::function<void()>> edits[] = {
        {"linked anew", [&] { trailer->Attach(centre, true); }},
        {"moved for good", [&] { CollapseMoveAllMode(carrier); }},
    };
    for (const auto& [what, edit] : edits) {
        // Read anew for each edit, as the second starts with the centre already linked to the
        // trailer.
        const Matrix3 start = centre->WorldMatrix(0), later = centre->WorldMatrix(3200);
        edit();
        EXPECT_TRUE(centre->WorldMatrix(0).Equals(start, 0.02f)) << what;
        EXPECT_TRUE(centre->WorldMatrix(3200).Equals(later, 0.02f)) << what;
    }
}

// It would follow itself.
TEST_F(FollowedNodes, DontHoldTheHandThatCarriesThem) {
    KavMaster& actor = MakeMovingRig({.props = {1, 0, 0}});
    INode* own = actor.GetNode(part::RightArm, 3);
    constexpr int kTimes[] = {0, 800, 2400, 4000};
    std::vector<Matrix3> before;
    // The arm's motion before it has an object. The object set below is a prop that this same hand
    // carries, so the motion should remain just this.
    for (int t : kTimes) before.push_back(own->WorldMatrix(t));
    core->Select(own);
    actor.SetOsObject(actor.GetNode(part::Prop1, 0));
    for (int t : {0, 4800}) actor.SetPlantedKey(t, own);
    // Goes through 4000, 800, 0, 2400, 800 and 4000, so that 800 and 4000 are asked for both
    // before and after other times.
    for (int i : {3, 1, 0, 2, 1, 3})
        EXPECT_TRUE(own->WorldMatrix(kTimes[i]).Equals(before[i], 0.02f)) << kTimes[i];
}

// A walk ends with its footsteps, and keys behind its end wait there for others.
TEST_F(FollowedNodes, AreLeftToKeysThatAWalkNoLongerReaches) {
    KavMaster& walker = MakeWalkingRig();
    INode* const held = walker.GetNode(part::RightArm, 3);
    const int end = walker.records.record->footsteps.GetEndTime();
    core->Select(held);
    // Planted right at the end of the footsteps. Clearing the left leg makes them end earlier and
    // leaves this key behind the end, which the ASSERT below makes sure of.
    walker.SetPlantedKey(end, held);
    core->Select(walker.GetNode(part::LeftLeg, 2));
    walker.ClearSelectedAnimation();
    ASSERT_LT(walker.records.record->footsteps.GetEndTime(), end);
    ExpectSolved(walker, part::RightArm);
}

}  // namespace
