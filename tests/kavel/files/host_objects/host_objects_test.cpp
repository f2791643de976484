// What a rig holds, follows and rides on goes with its motion into another scene.
#include <array>
#include <random>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/files/resources.h"
#include "kavel/hostmixer/tavo_mixer_manager.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/panels/fields.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/host_objects/host_objects.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// Saves a rig together with the objects it holds, looks at or rides on, and loads the file into a
// scene that is empty, already has such objects or has a rig of another build. Most tests set up
// an actor, record places, save, reset the scene, load and compare. Whatever is to be compared
// must be copied before the reset, which takes the actor and its nodes away. Other tests leave the
// objects out, choose some in the dialogs or damage the file, to see that hands let go and that a
// refused file changes nothing.
TEST_F(HostObjects, ComeBackOnAnotherRigInOneStep) {
    KavMaster& actor = MakeActor();
    const std::vector<Matrix3> before = Look(actor, core);
    const RigImage image(actor);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));
    // Saving has to sample the moving objects, and must leave scene and rig as they were.
    ExpectAlike(Look(actor, core), before);
    ExpectSame(image, RigImage(actor));

    core->ResetScene();
    // The new rig stands elsewhere, so the places can only match if they come from the file.
    KavMaster& rig = MakeRig({}, {300, -100, 0}, 1);
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Load(rig)); });
    ExpectAlike(Look(rig, core), before);
    EXPECT_EQ(rig.GetHeadObject(), core->FindNode("Lamp"));

    // Once more, onto the objects that are there now.
    const std::size_t nodes = SceneTree::Nodes().size();
    EXPECT_TRUE(Load(rig));
    EXPECT_EQ(SceneTree::Nodes().size(), nodes);
    ExpectAlike(Look(rig, core), before);
    // Takes back the second load alone. The first one stays, which is why everything still looks
    // the same.
    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(SceneTree::Nodes().size(), nodes);
    ExpectAlike(Look(rig, core), before);
}

// The file has no mixers.
TEST_F(HostObjects, ThatAreMixedGoAsTheyPlay) {
    KavMaster& actor = MakeActor();
    const std::vector<Matrix3> before = Look(actor, core);
    // The lamp and the staff get their motion from a mixer here, the cart and the hand keep
    // theirs.
    INodeTab mixed = Nodes({core->FindNode("Lamp"), core->FindNode("Staff")});
    const std::string clip = testing::TempDir() + "mixed_objects.tva";
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    ASSERT_TRUE(files->Save(clip.c_str(), mixed));
    ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(mixed, "Props"));
    BaseMixer& mixer = static_cast<BaseMixer&>(*TheTavoMixerManager.GetNthTavoMixer(0));
    // The clip holds the motion the two already had and starts at 0, so the mixer plays the same
    // as before.
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendTavoClip(clip.c_str(), nullptr, 0));
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));
    ExpectAlike(Look(actor, core), before);
    // Here the file meets nodes that are still driven by the mixer. They have to look right and
    // stay under its control.
    ASSERT_TRUE(Load(actor));
    Control* const track = core->FindNode("Lamp")->Controller()->PositionPart();
    EXPECT_TRUE(track->GetInterface(INTERFACE_MIX_SLAVE)) << "it has left its mixer";
    ExpectAlike(Look(actor, core), before);

    // In the empty scene there is no mixer, so the motion must come from the file alone.
    core->ResetScene();
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    ExpectAlike(Look(rig, core), before);
}

// The hand stays where the body has it. One that holds on to a place in the world goes on to do so.
TEST_F(HostObjects, ThatStayBehindAreLetGo) {
    const Point3 far(300, 200, 100), nearTheOrigin(0, 10, 0);
    // Three cases: an object far off, one near the origin, and none, where the hand holds on to
    // the world.
    for (const Point3* place : {&far, &nearTheOrigin, static_cast<const Point3*>(nullptr)}) {
        const bool onObject = place;
        // The height of the object's place on the y axis tells the cases apart in the output: 200,
        // 10 or 0.
        SCOPED_TRACE(onObject ? place->y : 0);
        KavMaster& actor = MakeStandingRig();
        if (onObject) {
            INode* staff = AddBox("Staff", *place);
            actor.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, staff);
            UpdateIKObjectMatrices(actor, 0);
        }
        HoldEnd(*actor.records.record, part::LeftArm);
        KeyAllParts(*actor.records.record, 0);
        actor.evaluation.evalValid = 0;
        const Point3 wanted = actor.GetNode(part::LeftArm, 3)->WorldMatrix(0).Translation();
        // Saved without objects, so the new rig can't find the staff. The actor's scene isn't
        // reset, but the file names nothing to follow.
        ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));

        KavMaster& rig = MakeRig();
        ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, false, false, false, false, false,
                                    false, nullptr, nullptr));
        EXPECT_LT(Length(rig.GetNode(part::LeftArm, 3)->WorldMatrix(0).Translation() - wanted), 0.01f);
        // A hold on an object ends with the load, and its keys become ordinary ones; a hold on the
        // world is kept.
        EXPECT_EQ(LimbHasObjectSpaceKeys(*rig.records.record, part::LeftArm), !onObject);
    }
}

TEST_F(HostObjects, ThatStayBehindAreLetGoInAWalk) {
    KavMaster& actor = MakeWalkingRig(6);
    for (const int leg : {part::LeftLeg, part::RightLeg}) {
        SCOPED_TRACE(leg);
        // SetOsObject is given no limb, so the leg has to be selected first.
        core->Select(actor.GetNode(leg, 0));
        actor.SetOsObject(AddBox("Board", {20, 30, 50}));
        // Frame 60 at 160 ticks each, tick 9600.
        const int time = 60 * 160;  // on a footstep
        actor.SetPlantedKey(time, actor.GetNode(leg, 0));
        ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false,
                                    false, false, nullptr, nullptr));
        const auto footOf = [&](KavMaster& walker) {
            return walker.GetNode(leg, 2)->WorldMatrix(time).Translation();
        };
        EXPECT_LT(Length(footOf(rig) - footOf(actor)), 0.1f);
    }
}

// The rig may take the file's figure, too. Between their keys legs with another number of links go their own
// way.
TEST_F(HostObjects, HoldFeetOfOtherBuildsAsBefore) {
    KavMaster& actor = MakeWalkingRig(6, {.toes = 3});
    core->Select(actor.GetNode(part::LeftLeg, 0));
    actor.SetOsObject(AddBox("Board", {40, 30, 110}));
    // The foot is planted at both ends of the stretch that is compared below.
    for (int t : {0, 9600}) actor.SetPlantedKey(t, actor.GetNode(part::LeftLeg, 0));
    std::vector<Point3> feet;
    const auto footAt = [](KavMaster& rig, int t) {
        // The foot is the last link, whose index depends on the build: 2 with three links and 3
        // with four.
        return rig.GetNode(part::LeftLeg, rig.GetNumLinks(part::LeftLeg) - 1)->WorldMatrix(t).Translation();
    };
    std::vector<int> keys;
    // Beyond the second planted key the board no longer matters, so later keys are left out.
    for (const auto& key : GetPartKeyTrack(*actor.records.record, part::LeftLeg)->keys)
        if (key.time <= 9600) keys.push_back(key.time);
    // Makes sure that there is something to compare, as the loop below would pass with no keys.
    ASSERT_GT(keys.size(), 5u);
    for (int t : keys) feet.push_back(footAt(actor, t));
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, true, nullptr, nullptr));
    for (const bool takesFigure : {true, false}) {
        // One build differs in its toes, the other in the number of leg links.
        for (const RigStructure& build : {RigStructure{.toes = 1}, RigStructure{.legLinks = 4, .toes = 3}}) {
            SCOPED_TRACE(testing::Message() << takesFigure << " " << build.toes);
            core->ResetScene();
            KavMaster& rig = MakeRig(build);
            ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, false, takesFigure, false, true, false, false,
                                        false, false, false, nullptr, nullptr));
            for (std::size_t i = 0; i < keys.size(); ++i)
                EXPECT_LT(Length(footAt(rig, keys[i]) - feet[i]), 0.1f) << keys[i];
        }
    }
}

TEST_F(HostObjects, LeaveOtherPlacesOnTheRig) {
    KavMaster& actor = MakeActor();
    const std::vector<Matrix3> before = Look(actor, core);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));

    core->ResetScene();
    KavMaster& rig = MakeStandingRig();
    // The names are those in the file but the places are not. The file lets the rig ride on the
    // cart, while this cart hangs from the rig's own hand, so it has to be freed before the rig
    // can be attached to it.
    AddBox("Cart", {40, 0, 90}, rig.GetNode(part::LeftArm, 3));
    AddBox("Gem", {0, 0, 190}, AddBox("Staff", {0, 0, 150}, rig.GetNode(part::Spine, 1)));
    AddBox("Lamp", {0, 0, 0})->Attach(rig.GetNode(part::Horizontal, 0), true);
    const std::size_t nodes = SceneTree::Nodes().size();
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Load(rig)); });
    ExpectAlike(Look(rig, core), before);
    EXPECT_EQ(SceneTree::Nodes().size(), nodes);

    run_script("KavReplaceNodeAnim = 0");  // somebody else's word
    // Values that nothing holds on to are collected now, so the load can't depend on script values
    // left from the last one.
    Collector::Collect();
    // Only the staff is taken from the file this time. The rest keep the places that the first
    // load gave them.
    const std::vector<std::string> chosen{"Staff"};
    EXPECT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, false, false, false,
                                true, &chosen, nullptr));
    ExpectAlike(Look(rig, core), before);
    EXPECT_EQ(SceneTree::Nodes().size(), nodes) << "what wasn't chosen is still there";
}

TEST_F(HostObjects, GrowWithTheRig) {
    KavMaster& actor = MakeActor();
    const std::vector<Matrix3> before = Look(actor, core);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));
    core->ResetScene();
    KavMaster& rig = MakeRig({.height = 240});
    // The ninth flag after the path lets the objects grow with the rig; ThatBothHandsHoldGrowOnce
    // tries it both ways.
    ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, true, false, true, true,
                                nullptr, nullptr));
    const std::vector<Matrix3> now = Look(rig, core);
    for (std::size_t i = 0; i < now.size(); ++i) {
        SCOPED_TRACE(std::string(kSeen[i % kSeenCount]) + " at " + std::to_string(kTimes[i / kSeenCount]));
        // The rig is 240 high instead of 180, so distances grow by a third: 30 becomes 40.
        Point3 wanted = before[i].Translation() * (240 / 180.f);
        float tolerance = 0.1f;
        if (i % kSeenCount == kLeftHand) {  // a larger hand at the same place of a larger staff
            tolerance = 3;
        } else if (i % kSeenCount == kCart) {  // the feet stay where they stand on it
            // On the cart the rig keeps its place sideways, and only the height of the hip grows.
            wanted = {before[i].Translation().x, before[i].Translation().y, wanted.z};
        }
        EXPECT_LT(Length(now[i].Translation() - wanted), tolerance);
        // Two axes are enough to compare the directions, as the third follows from them. Look has
        // removed the scale before.
        EXPECT_LT(Length(now[i].Row(0) - before[i].Row(0)) + Length(now[i].Row(1) - before[i].Row(1)),
                  i % kSeenCount == kLeftHand ? 0.5f : 0.01f);
    }
}

TEST_F(HostObjects, StayInTheHandThatReachesForThem) {
    KavMaster& actor = MakeStandingRig();
    const Point3 hand = actor.GetNode(part::LeftArm, 3)->WorldMatrix(0).Translation();
    const Point3 place = hand + Point3(4, 0, -8);
    INode* cup = AddBox("Cup", place);
    const Point3 way(3, -2, 6);  // it is lifted between the hand's keys, and the hand with it
    {
        const AnimateScope animate(true);
        cup->Move(0, Matrix3(), {0, 0, 0});
        cup->Move(800, Matrix3(), way);
        // Moves add to where the cup is at that time, so this one takes back the way it went at
        // 800 and brings it to its first place.
        cup->Move(1600, Matrix3(), way * -1);
    }
    actor.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, cup);
    UpdateIKObjectMatrices(actor, 0);
    HoldEnd(*actor.records.record, part::LeftArm);
    for (const int time : {0, 1600}) KeyAllParts(*actor.records.record, time);
    actor.evaluation.evalValid = 0;
    INode* const end = actor.GetNode(part::LeftArm, 3);  // it takes hold of the cup elsewhere
    // Sets the hand 9 units to the side at tick 1200, between the two keys, so that it no longer
    // holds the cup where it did at the start.
    actor.SetKavelPosition(end->WorldMatrix(1200).Translation() + Point3(0, 9, 0), 1200, end, true);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, true, nullptr, nullptr));
    // Once with a rig of the same size, where nothing may change, and once with one a third
    // larger.
    for (const float height : {180.0f, 240.0f}) {
        core->ResetScene();
        KavMaster& rig = MakeRig({.height = height});
        ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, true, false, true,
                                    false, nullptr, nullptr));
        const float growth = height / 180;
        const Point3 now = rig.GetNode(part::LeftArm, 3)->WorldMatrix(0).Translation();
        for (const int time : {0, 800, 1600}) {
            // Place and way grow together: with 240 the cup is lifted by (4, -2.67, 8) instead of
            // (3, -2, 6).
            const Point3 wanted = (time == 800 ? place + way : place) * growth;
            EXPECT_LT(Length(core->FindNode("Cup")->WorldMatrix(time).Translation() - wanted), 1) << time;
        }
        // A larger hand takes hold of a larger cup in a slightly different place, so it gets more
        // room.
        EXPECT_LT(Length(now - hand * growth), growth == 1 ? 0.1f : 5);
    }
}

TEST_F(HostObjects, AreHeldOnALayerAsBelow) {
    KavMaster& actor = MakeStandingRig({}, {30, 20, 0});
    INode* hand = actor.GetNode(part::LeftArm, 3);
    // The cup is well away from the hand, so a hold that was scaled wrongly would move the hand
    // visibly.
    actor.GetNode(part::LeftArm, 0)
        ->Controller()
        ->ReplaceReference(1, AddBox("Cup", hand->WorldMatrix(0).Translation() + Point3(19, 0, 17)));
    UpdateIKObjectMatrices(actor, 0);
    HoldEnd(*actor.records.record, part::LeftArm);
    KeyAllParts(*actor.records.record, 0);
    // The layer is added after the key, without changes of its own, so both layers should show the
    // same pose.
    actor.CreateLayer(1, "above");
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, true, nullptr, nullptr));
    core->ResetScene();
    KavMaster& rig = MakeRig({.height = 120});
    ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, true, false, true, false,
                                nullptr, nullptr));
    hand = rig.GetNode(part::LeftArm, 3);
    // Measured before the switch to the base layer, which changes what the same node shows.
    const Point3 above = hand->WorldMatrix(0).Translation();
    rig.SetCurrentLayer(0);
    EXPECT_LT(Length(hand->WorldMatrix(0).Translation() - above), 0.1f);
}

TEST_F(HostObjects, ThatBothHandsHoldGrowOnce) {
    KavMaster& actor = MakeStandingRig();
    SkeletonRecord& record = *actor.records.record;
    // The bar hangs from a stand that no hand holds; both have to grow, though the bar is reached
    // through two hands and through its parent.
    INode* bar = AddBox("Bar", {40, 0, 110}, AddBox("Stand", {40, 0, 0}));
    for (const int part : {part::LeftArm, part::RightArm})
        actor.GetNode(part, 0)->Controller()->ReplaceReference(1, bar);
    UpdateIKObjectMatrices(actor, 0);
    for (const int part : {part::LeftArm, part::RightArm}) HoldEnd(record, part);
    KeyAllParts(record, 0);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, true, nullptr, nullptr));

    core->ResetScene();
    KavMaster& rig = MakeRig({.height = 240});
    std::vector<Matrix3> before;
    // The second load meets objects that have already grown, and must not enlarge them again.
    for (const char* time : {"first", "second"}) {
        SCOPED_TRACE(time);
        ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, true, false, true,
                                    false, nullptr, nullptr));
        std::vector<Matrix3> places;
        for (INode* node : {core->FindNode("Stand"), core->FindNode("Bar"), rig.GetNode(part::LeftArm, 3),
                            rig.GetNode(part::RightArm, 3)})
            places.push_back(node->WorldMatrix(0));
        // The first two nodes are the stand and the bar. The length of an axis is the scale: 1.333
        // is wanted, and growing twice would give 1.778.
        for (int i = 0; i < 2; ++i) EXPECT_NEAR(Length(places[i].Row(0)), 240 / 180.f, 0.001f);
        // The first round sets the reference, so it is the second one that is really compared.
        if (before.empty()) before = places;
        for (std::size_t i = 0; i < places.size(); ++i)
            EXPECT_LT(Length(places[i].Translation() - before[i].Translation()), 0.1f) << i;
    }

    // One that doesn't grow stays before the body.
    core->ResetScene();
    // This time the ninth flag is off. The bar keeps its size and should still be in the middle,
    // where y is 0.
    ASSERT_TRUE(MakeRig({.height = 240})
                    .LoadStpFile(file.c_str(), true, true, false, false, true, false, true, false, false,
                                 false, nullptr, nullptr));
    EXPECT_NEAR(core->FindNode("Bar")->WorldMatrix(0).Translation().y, 0, 0.1f);
}

TEST_F(HostObjects, ThatCarryTheRigAndWhatItHoldsMoveAsBefore) {
    KavMaster& actor = MakeStandingRig();
    INode* bike = AddBox("Bike", {0, 0, 20});
    // The bar is a child of the bike, which also carries the rig. The hand thus holds something
    // that moves along with the body.
    actor.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, AddBox("Bar", {40, 0, 110}, bike));
    bike->Attach(actor.GetNode(part::Horizontal, 0), true);
    UpdateIKObjectMatrices(actor, 0);
    HoldEnd(*actor.records.record, part::LeftArm);
    KeyAllParts(*actor.records.record, 0);
    // Measures the way from the place at 0, so it doesn't matter where the bike stands after the
    // load.
    const auto way = [this](int t) {
        INode* node = core->FindNode("Bike");
        return node->WorldMatrix(t).Translation() - node->WorldMatrix(0).Translation();
    };
    // Distance along x between rig and bike at tick 0. Changes in height, which come with a larger
    // rig, don't count.
    const auto seat = [this](KavMaster& rider) {
        return rider.GetNode(part::Horizontal, 0)->WorldMatrix(0).Translation().x -
               core->FindNode("Bike")->WorldMatrix(0).Translation().x;
    };
    const float sits = seat(actor);
    {
        const AnimateScope animate(true);
        bike->Move(0, Matrix3(), {0, 0, 0});
        bike->Move(-800, Matrix3(), {-200, 0, 0});  // before the rig's motion begins
        bike->Move(1600, Matrix3(), {300, 40, 0});
    }
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, true, nullptr, nullptr));

    core->ResetScene();
    KavMaster& rig = MakeRig({.height = 240});
    // Loaded twice, as the second time the bike is there and already carries the rig.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, true, false, true,
                                    false, nullptr, nullptr));
        // The rig grows by a third, but the way of the bike is wanted as it was and not as (400,
        // 53, 0).
        EXPECT_LT(Length(way(1600) - Point3(300, 40, 0)), 0.1f) << way(1600).x;
        EXPECT_NEAR(seat(rig), sits, 0.1f);
        EXPECT_EQ(rig.GetNode(part::Horizontal, 0)->Parent(), core->FindNode("Bike"));
    }
}

// And have their size, also where that follows the size of the links.
TEST_F(HostObjects, HangFromTheLinkThatStandsForTheirs) {
    KavMaster& actor = MakeStandingRig({.spineLinks = 4});
    const auto add = [&](const char* name, INode* parent) {
        return AddBox(name, parent->WorldMatrix(0).Translation() + Point3(-15, 0, 0), parent);
    };
    INode* foot = actor.GetNode(part::LeftLeg, 2);
    const Point3 bagPlace = add("Bag", actor.GetNode(part::Spine, 2))->WorldMatrix(0).Translation();
    // Kept relative to the foot, because another leg may put the foot itself elsewhere.
    const Matrix3 skiPlace = add("Ski", foot)->WorldMatrix(0) * Inverse(foot->WorldMatrix(0));
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, true, nullptr, nullptr));
    // Spine links, the link on which the bag should hang, and leg links. The bag was on link 2 of
    // four: with two links it goes to 1, with five it stays on 2. The last case keeps the actor's
    // numbers.
    for (const auto& [spineLinks, chest, legLinks] : {std::array{2, 1, 4}, {5, 2, 3}, {4, 2, 3}}) {
        SCOPED_TRACE(spineLinks);
        core->ResetScene();
        KavMaster& rig = MakeRig({.spineLinks = spineLinks, .legLinks = legLinks});
        ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, false, true, true,
                                    true, nullptr, nullptr));
        INode *bag = core->FindNode("Bag"), *ski = core->FindNode("Ski");
        EXPECT_EQ(bag->Parent(), rig.GetNode(part::Spine, chest));
        EXPECT_LT(Length(bag->WorldMatrix(0).Translation() - bagPlace), 3);
        // An axis of length 1 means that the bag kept its size, although the spine links have
        // other lengths.
        EXPECT_NEAR(Length(bag->WorldMatrix(0).Row(0)), 1, 0.01f);
        // The foot is again the last link of the leg, so the ski moves from link 2 to 3 where
        // there are four.
        foot = rig.GetNode(part::LeftLeg, legLinks - 1);
        EXPECT_EQ(ski->Parent(), foot);
        EXPECT_TRUE((ski->WorldMatrix(0) * Inverse(foot->WorldMatrix(0))).Equals(skiPlace, 0.1f));
    }
}

TEST_F(HostObjects, AreChosenInTheDialogs) {
    KavMaster& actor = MakeActor();
    // The tree has nothing to do with the rig, so it only gets into the file by being picked.
    AddBox("Tree", {80, 80, 0});
    User::ChooseFile({file}, 1, [&](HWND panel) {
        // The choice must be ready before the button is pressed, since the press asks for it.
        HostUser::PickNodes({"Tree"});
        EXPECT_TRUE(User::Press(panel, motion_save_panel::PickObjects));
    });
    ASSERT_EQ(actor.SaveFileDlg(), 1);

    core->ResetScene();
    KavMaster& rig = MakeRig();
    User::ChooseFile({file}, 1, [&](HWND panel) {
        ICustImage* picture = GetICustImage(GetDlgItem(panel, motion_open_panel::Picture));
        // Goes forward and back again, so the picture has to follow the slider both ways.
        for (const int frame : {0, 4, 2}) {
            EXPECT_TRUE(User::Slide(panel, motion_open_panel::PictureSlider, frame));
            EXPECT_EQ(picture->ImageIndex(), frame);
        }
        ReleaseICustImage(picture);
        EXPECT_TRUE(User::Press(panel, motion_open_panel::SelectedObjects));
        // The entries are numbered as the file lists them; the checks below show that 1 is the
        // lamp and 4 the tree.
        EXPECT_TRUE(User::Select(panel, motion_open_panel::ObjectList, {1, 4}));
    });
    rig.LoadFileDlg();
    for (const auto& [name, isWanted] :
         {std::pair("Tree", true), {"Lamp", true}, {"Staff", false}, {"Gem", false}, {"Cart", false}})
        EXPECT_EQ(core->FindNode(name) != nullptr, isWanted) << name;
    EXPECT_EQ(rig.GetHeadObject(), core->FindNode("Lamp"));
}

TEST_F(HostObjects, ThatAreMissingAreTold) {
    ASSERT_TRUE(MakeActor().SaveKavFile(file.c_str(), false, true, nullptr, nullptr));
    std::string bytes = ReadAll(file);
    // The first one stands in the header, the second tells what the object was to the rig.
    const std::size_t name = bytes.find("Lamp", bytes.find("Lamp") + 1);
    // One letter is replaced by another, so the length stays the same and the rest of the file can
    // still be read.
    bytes[name] = 'D';
    WriteAll(file, bytes);
    core->ResetScene();
    KavMaster& rig = MakeRig();
    EXPECT_TRUE(Load(rig));
    // One missing object must not keep the others from being loaded.
    EXPECT_NE(core->FindNode("Staff"), nullptr);
    ASSERT_FALSE(User::log.empty());
    EXPECT_NE(User::log.back().text.find("Damp"), std::string::npos);
}

// The motion before them is sound.
TEST_F(HostObjects, ThatAreDamagedAreRefusedOrLeaveTheRestWhole) {
    KavMaster& actor = MakeActor();
    // Saved without objects first, to learn where the motion ends. In the second file the objects
    // start at that offset.
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    const std::size_t begin = ReadAll(file).size();
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), false, true, nullptr, nullptr));
    const std::string bytes = ReadAll(file);
    core->ResetScene();
    KavMaster& rig = MakeRig();
    const RigImage before(rig);
    const std::size_t nodes = SceneTree::Nodes().size();
    // A fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(5);
    const std::size_t block =
        bytes.find("Lamp", bytes.find("Lamp") + 1);  // behind a few bytes of the first object
    // Tries 13 lengths, from 12 bytes before the lamp's second name up to its first letter. At
    // none of them is the object complete, so the load has to fail.
    for (std::size_t cut = block - 12; cut <= block; ++cut) {
        WriteAll(file, bytes.substr(0, cut));
        EXPECT_FALSE(Load(rig)) << block - cut;
    }
    ExpectSame(before, RigImage(rig));
    int refused = 0;
    for (int round = 0; round < 60; ++round) {
        // Only the bytes behind the motion are damaged, and a fresh copy is taken for each round.
        std::string block = bytes.substr(begin);
        const std::string what = Damage(block, random);
        SCOPED_TRACE(what);
        WriteAll(file, bytes.substr(0, begin) + block);
        // Some damage still leaves a readable file. Such a load is undone, while a refused one
        // must have left nothing behind, so the same checks serve for both.
        if (Load(rig)) {
            ASSERT_TRUE(theHold.Undo());
        } else {
            ++refused;
        }
        ExpectSame(before, RigImage(rig));
        ASSERT_EQ(SceneTree::Nodes().size(), nodes);
        // Stops at the first failure, because the next rounds would start from a rig that is
        // already changed.
        if (HasFailure()) return;
    }
    // Guards against damage that never matters: at least 6 of the 60 files have to be refused.
    EXPECT_GT(refused, 5);
}

}  // namespace
