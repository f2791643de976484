/*
 * Checks how the master of a rig is reached from its nodes, offered to other plug-ins, deleted,
 * restored and copied. The Master tests use a small rig of a centre and a pelvis node, while the
 * CopiedRig tests build whole figures. A copy is made by cloning nodes, after which GetNodeMaster
 * leads from a cloned node to its new master. Whether copy and original agree is judged by the
 * world matrices of their nodes at several times, so the comparison covers the evaluated motion
 * and not just the stored data.
 */
#include <cstring>

#include "kavel/figure/arms_and_digits.h"
#include "kavel/plugin/global_holders.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/plugin/master/small_rig.h"

namespace {

using namespace kavel;
using Master = SmallRig;

TEST_F(Master, IsFoundFromEveryNodeOfItsRig) {
    struct Case {
        INode* node;
        int part;
    };
    for (Case expected : {Case{centre, part::Horizontal}, Case{pelvis, part::Pelvis}}) {
        int part = -1, link = -1;
        EXPECT_EQ(GetMasterPartLink(expected.node, &part, &link), master);
        EXPECT_EQ(part, expected.part);
        EXPECT_EQ(link, 0);
    }
    int part = -1, link = -1;
    EXPECT_EQ(GetMasterPartLink(AddBox("Stranger", {0, 0, 0}), &part, &link), nullptr);
    // For a node outside any rig the part is left as it was, so a caller has to look at the
    // returned master first.
    EXPECT_EQ(part, -1);
    EXPECT_EQ(CollectSceneRigs(), std::vector<KavMaster*>{master});
    EXPECT_TRUE(IsComNodeBelow(*master, core->Root()));
}

// Other plug-ins call by position, counted from the destructor.
TEST_F(Master, KeepsTheOrderOfItsInterface) {
    // Reads the table position out of a pointer to a virtual member function, as laid out by the
    // Itanium C++ ABI: the first word is the byte offset in the virtual table plus 1, the second
    // an adjustment of the object pointer. With pointers of 8 bytes a first word of 17 gives 16 /
    // 8 = 2, and taking off 1 gives 1, the place of the first function after the destructor.
    auto slot = [](auto function) {
        std::ptrdiff_t words[2];
        // Where pointers to members have another size the layout above does not hold, and the test
        // refuses to compile.
        static_assert(sizeof function == sizeof words);
        std::memcpy(words, &function, sizeof words);
        return (words[0] - 1) / static_cast<std::ptrdiff_t>(sizeof(void*)) -
               1;  // the destructor has two entries
    };
    // A virtual function inserted, removed or moved shifts all those behind it, and plug-ins that
    // were already built would then call the wrong one. The newer interface continues where the
    // older one ends: position 179 is still in IKavMaster, 180 is in IKavMaster8.
    EXPECT_EQ(slot(&IKavMaster::SetTrackSelection), 1);
    EXPECT_EQ(slot(&IKavMaster::GetMixer), 86);
    EXPECT_EQ(slot(&IKavMaster::LoadCopyPasteFile), 179);
    EXPECT_EQ(slot(&IKavMaster8::RefreshRollouts), 180);
    EXPECT_EQ(slot(&IKavMaster9::BeginSetValues), 222);
    EXPECT_EQ(slot(&IKavMaster10::CreateXtra), 226);
    EXPECT_EQ(slot(&IKavMaster11::GetTriangleNeck), 239);
    EXPECT_EQ(slot(&IKavMaster12::RetargetToReferenceKavel), 253);
}

TEST_F(Master, IsHandedOutByItsControllersUnderAllVersions) {
    for (INode* node : {centre, pelvis}) {
        IKavMaster12* newest = IKavMaster12::GetKavMaster12Interface(*node->Controller());
        EXPECT_EQ(newest, static_cast<IKavMaster12*>(master));
        // Each of these ids has to lead to the same address, so a caller that knows only an older
        // id is still served.
        for (unsigned long id : {0x9165, 0x9167, 0x9168, 0x9170, 0x9171}) {
            EXPECT_EQ(node->Controller()->GetInterface(id), newest) << id;
        }
    }
    Control* stranger = AddBox("Stranger", {0, 0, 0})->Controller();
    EXPECT_EQ(IKavMaster12::GetKavMaster12Interface(*stranger), nullptr);
}

TEST_F(Master, OwnsTheOptionsOfRandomAndPathMotion) {
    IParamBlock2* random = master->ParamBlockById(1);
    IParamBlock2* path = master->ParamBlockById(0);
    ASSERT_TRUE(random && path);
    EXPECT_EQ(random->Int(1), 500);
    EXPECT_STREQ(random->Text(2), "rand");
    EXPECT_EQ(path->Int(1), 100);
    EXPECT_EQ(path->Int(6), 0);
    // The order of the references is the reverse of the block ids: reference 0 is block 1, and
    // reference 1 is block 0.
    EXPECT_EQ(master->GetReference(0), random);
    EXPECT_EQ(master->GetReference(1), path);

    // A deleted rig leaves the list of rigs.
    INode* listed = AddBox("Listed", {0, 0, 0});
    INode* rigs[] = {listed, centre};
    random->Append(9, 2, rigs);
    listed->Delete(0, false);
    // The entry is removed, not just emptied, so the centre moves up from index 1 to 0.
    ASSERT_EQ(random->Count(9), 1);
    EXPECT_EQ(random->Node(9, 0), centre);
}

// Deleting the pelvis alone also takes the centre out of the master's tables. The deletion is
// recorded as one undo step, so a single Undo has to restore both nodes as well as the parameter
// blocks.
TEST_F(Master, LosesItsNodesTogetherAndUndoBringsThemBack) {
    theHold.Begin();
    pelvis->Delete(0, false);
    theHold.Accept("Delete");
    EXPECT_EQ(master->GetNode(part::Pelvis, 0), nullptr);
    EXPECT_EQ(master->GetNode(part::Horizontal, 0), nullptr);

    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(master->GetNode(part::Pelvis, 0), pelvis);
    // The three body tracks share one node, so each of them has to find it again.
    for (int track : {part::Vertical, part::Horizontal, part::Turn})
        EXPECT_EQ(master->GetNode(track, 0), centre);
    EXPECT_NE(master->ParamBlockById(1), nullptr);
}

TEST_F(Master, IsCopiedWithItsNodes) {
    master->display.footstepColors[1] = 0x123456;
    // Set to 1 so that the 0 expected in the copy proves a reset; a value that was merely copied
    // would be 1.
    master->evaluation.evalValid = 1;
    INode* target = AddBox("Target", {0, 0, 9});
    // The target is not among the cloned nodes, so the copy has to go on pointing at this very
    // node.
    master->ik.ikObjects[2] = target;

    INodeTab copies = core->CloneNodes(Nodes({centre, pelvis}));
    ASSERT_EQ(copies.Count(), 2);
    KavMaster* copy = GetNodeMaster(copies[0]);
    ASSERT_TRUE(copy && copy != master);
    EXPECT_EQ(GetNodeMaster(copies[1]), copy);
    EXPECT_EQ(copy->GetNode(part::Horizontal, 0), copies[0]);
    EXPECT_EQ(copy->GetNode(part::Pelvis, 0), copies[1]);
    EXPECT_EQ(copy->ik.ikObjects[2], target) << "it was not copied";
    EXPECT_EQ(copy->display.footstepColors[1], 0x123456u);
    EXPECT_EQ(copy->evaluation.evalValid, 0);
    // The copy needs a skeleton record of its own, or an edit of one rig would change the other.
    EXPECT_NE(copy->records.record, master->records.record);
}

TEST_F(Master, HangsTheReservoirIntoItsSceneOnce) {
    Control* holder = FindGlobalHolder(TV_RESERVOIR_CLASS_ID);
    ASSERT_NE(holder, nullptr);
    { KavMaster second(0); }
    // The second master was created and destroyed in between, and neither step may replace or
    // remove the holder.
    EXPECT_EQ(FindGlobalHolder(TV_RESERVOIR_CLASS_ID), holder);

    core->NewScene();
    EXPECT_EQ(FindGlobalHolder(TV_RESERVOIR_CLASS_ID), nullptr);
    { KavMaster first(0); }
    // The new scene starts without a holder. The next master brings one in, and it stays after
    // that master is gone.
    EXPECT_NE(FindGlobalHolder(TV_RESERVOIR_CLASS_ID), nullptr);
}

TEST_F(Master, FollowsTheFrameRateWhileItHasNoFootsteps) {
    SetFrameRate(24);
    // 24 frames of 200 ticks make up a second of 4800.
    EXPECT_EQ(master->evaluation.savedTicksPerFrame, 200);
}

using CopiedRig = RigTest;

TEST_F(CopiedRig, MovesAsTheOriginalAndByItself) {
    // The matrices are ordered by time first and by node second. With n nodes, entry i belongs to
    // node i % n at time number i / n, which is how the failure message below finds the name.
    const auto places = [](const INodeTab& nodes) {
        std::vector<Matrix3> places;
        for (int t : {0, 1600, 3200, 4800})
            for (INode* node : nodes) places.push_back(node->WorldMatrix(t));
        return places;
    };
    KavMaster& withoutHands = MakeRig({.props = {1, 1, 0}}, {20, 30, 100}, 1);
    SetArms(withoutHands, 0, true);  // its props stay in the air
    KavMaster& layered = MakeMovingRig();
    layered.CreateLayer(1, "bent");
    layered.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)), 1600, layered.GetNode(part::Spine, 1), 1);
    // The rigs differ in what a copy has to carry over: tail and props, footsteps, props without
    // hands to hold them, and a second layer with a rotation of its own.
    for (KavMaster* rig :
         {&MakeMovingRig({.tailLinks = 2, .props = {1, 0, 1}}), &MakeWalkingRig(), &withoutHands, &layered}) {
        INodeTab nodes;
        rig->CollectSystemNodes(nodes, 0);
        const INodeTab copies = core->CloneNodes(nodes);
        const std::vector<Matrix3> original = places(nodes);
        const auto expectOriginal = [&](const std::vector<Matrix3>& found, const char* what) {
            ASSERT_EQ(found.size(), original.size());
            for (size_t i = 0; i < found.size(); ++i)
                EXPECT_TRUE(found[i].Equals(original[i], 0.01f))
                    << what << " " << nodes[i % nodes.Count()]->Name();
        };
        expectOriginal(places(copies), "copy of");

        KavMaster& copy = *GetNodeMaster(copies[0]);
        copy.SetKavelPosition(Point3(50, 60, 70), 1600, copy.GetNode(part::Horizontal, 0), 1);
        // The entry at nodes.Count() is the first node at the second sampled time, 1600, where the
        // copy was just moved. This makes sure that the edit took effect before the original is
        // checked for staying put.
        EXPECT_FALSE(copies[0]->WorldMatrix(1600).Equals(original[nodes.Count()], 5));
        expectOriginal(places(nodes), "an edited copy moves");
    }
}

TEST_F(CopiedRig, PlaysTheFlowAndTheMixOfTheOriginal) {
    KavMaster& rig = MakeWalkingRig();
    MoveWholeRig(rig, {200, 100, 0});
    INode* hips = rig.GetNode(part::Horizontal, 0);
    // The rig's own motion is saved as a clip and then used in two ways. The flow starts it at
    // [50, 60, 0], away from where the rig was moved, and the mixer plays it 10 frames later, so
    // each mode shows something else than the rig's own keys.
    run_script(("com = (findNode \"" + std::string(hips->Name()) + "\").controller\n" + "clip = \"" +
                testing::TempDir() + "walk.kav\"\n" + R"(
        kavel.saveKavFile com clip
        flow = com.motionFlow
        flow.activeScript = addScript flow "walk"
        addSnippet flow.activeScript (newSnippet flow clip [20, 20])
        flow.activeScript.startPos = [50, 60, 0]
        appendTrackgroup com.mixer
        appendClip (getTrack (getTrackgroup com.mixer 1) 1) clip true 0f
        moveClip (getClip (getTrack (getTrackgroup com.mixer 1) 1) 1) 10f
    )")
                   .c_str());
    const auto places = [](INode* node) {
        std::vector<Matrix3> places;
        for (int t : {0, 1600, 3200, 4800}) places.push_back(node->WorldMatrix(t));
        return places;
    };
    const auto expectSame = [](const std::vector<Matrix3>& found, const std::vector<Matrix3>& expected) {
        for (size_t i = 0; i < expected.size(); ++i) EXPECT_TRUE(found[i].Equals(expected[i], 0.01f)) << i;
    };
    const std::vector<Matrix3> own = places(hips);
    for (int mode : {ModeMotionFlow, ModeMixer}) {
        SCOPED_TRACE(mode);
        rig.EnterMode(mode, 1);
        const std::vector<Matrix3> played = places(hips);
        // Entry 2 is time 3200. If the mode showed the same place as the keys, the comparisons
        // below would prove nothing.
        EXPECT_FALSE(played[2].Equals(own[2], 1));
        INode* copy = core->CloneNodes(Nodes({hips}))[0];
        expectSame(places(copy), played);
        // The original leaves the mode first, and the copy has to go on playing by itself. Only
        // when the copy's own master leaves the mode does the copy fall back to the keys.
        rig.ExitMode(mode, 1);
        expectSame(places(copy), played);
        GetNodeMaster(copy)->ExitMode(mode, 1);
        expectSame(places(copy), own);
    }
}

TEST_F(CopiedRig, LeavesTheOriginalInItsPoseWithoutKeys) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(1600);
    INode* spine = rig.GetNode(part::Spine, 1);
    const Matrix3 keyed = spine->WorldMatrix(1600);
    // The last argument is 0 where other tests pass 1, so no key is set. The pose then exists only
    // in the evaluated rig, and reading the keys again while cloning would lose it.
    rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)), 1600, spine, 0);
    const Matrix3 posed = spine->WorldMatrix(1600);
    ASSERT_FALSE(posed.Equals(keyed, 0.1f));
    core->CloneNodes(Nodes({spine}));
    EXPECT_TRUE(spine->WorldMatrix(1600).Equals(posed, 1e-4f));
}

TEST_F(CopiedRig, HasTheSizesOfTheFigureThatIsEdited) {
    KavMaster& rig = MakeRig({});
    rig.EnterMode(ModeFigure, 1);
    INode* thigh = rig.GetNode(part::LeftLeg, 0);
    // The thigh is made half as long again along x only. The copy is taken while figure mode is
    // still on, so it has to receive the size being edited.
    const Point3 longer = rig.GetKavelScale(0, thigh).s * Point3(1.5f, 1, 1);
    rig.SetKavelScale(0, ScaleValue(longer), 0, thigh);
    INode* copy = core->CloneNodes(Nodes({thigh}))[0];
    for (INode* node : {thigh, copy})
        EXPECT_NEAR(GetNodeMaster(node)->GetKavelScale(0, node).s.x, longer.x, 0.01f) << node->Name();
}

}  // namespace
