// Scenes of former versions: the rig comes back as it was, in the form of today.
#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/controllers/control.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/former_motion.h"
#include "tests/fixtures/former_rig.h"
#include "tests/kavel/plugin/master/rig_scene.h"

namespace {

using namespace kavel;

// Makes scenes of former versions out of today's: the scene is saved as it is now, then the rig's
// data in the file is replaced by what the former version would have stored. ExpectToComeBack
// compares the places before and after such a file is opened.
class FormerScene : public RigScene {
  protected:
    // Keys just what the former versions could store, as anything beyond that would be lost on the
    // way and look like an error of loading.
    KavMaster& MakeSimpleRig(const RigStructure& structure = {}) {
        KavMaster& rig = MakeRig(structure);
        KeyWhatFormerVersionsStored(rig);
        return rig;
    }

    // Saves the scene, with the rig as the former version stored it.
    void SaveAs(FormerVersion version, KavMaster& rig) {
        ASSERT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
        const std::string bytes = Bytes();
        SceneContents contents = ContentsOf(bytes);
        // Nodes are written as their numbers in the file, which are known only after the scene was
        // saved. They are found by name, so names must differ within the scene.
        std::map<std::string, int> ids;
        for (int i = 0; i < int(contents.objects.size()); ++i)
            if (contents.objects[i].IsNode()) ids[contents.objects[i].name] = i;
        // A node that the rig lacks is written as -1. One that is missing from the file makes at()
        // throw.
        const std::vector<uint8_t> former =
            StoreAsFormerVersion(rig, version, [&](INode* node) { return node ? ids.at(node->Name()) : -1; });
        // Each object of the rig's class gets the same data, so this is meant for scenes with one
        // rig.
        for (StoredObject& object : contents.objects) {
            if (object.type.id != rig.ClassID()) continue;
            // The object points to these bytes, which have to live until the contents are written
            // below.
            object.data = former;
            object.references.resize(3);  // the rig did not watch its nodes yet
        }
        Write(contents);
    }
    void ReopenAs(FormerVersion version, KavMaster& rig) {
        SaveAs(version, rig);
        ASSERT_TRUE(core->OpenScene(path.c_str())) << SceneFileError();
    }

    void ExpectToComeBack(FormerVersion version, KavMaster& rig, float tolerance) {
        SCOPED_TRACE(testing::Message() << "scene " << version.scene << ", motion " << version.motion);
        // Taken before the scene is opened again, because the rig and its nodes are replaced then.
        const std::string headTip = GetDummyNode(rig, 27, 0)->Name();
        Places before = WithoutSizes();
        ReopenAs(version, rig);
        Places after = WithoutSizes();
        if (version.scene < 2) {  // the rig gets a new one, beside that of the file
            before.erase(headTip);
            after.erase(headTip);
        }
        ExpectSamePlaces(before, after, tolerance);
    }

  private:
    // The first scenes gave the nodes the sizes of their links.
    Places WithoutSizes() {
        // The sizes are taken out on both sides of the comparison, so position and rotation are
        // what remains to be compared.
        Places places = WherePlaced();
        for (auto& [name, matrices] : places)
            for (Matrix3& matrix : matrices) matrix.NoScale();
        return places;
    }
};

TEST_F(FormerScene, RigsInFreeFormMoveAsTheyDid) {
    // Pairs of scene and motion version, which count separately: scene version 7 occurs with
    // motions 34 and 36.
    constexpr FormerVersion VERSIONS[] = {{1, 1},  {1, 5},  {1, 7},  {2, 12}, {2, 14}, {3, 16},
                                          {3, 18}, {4, 23}, {5, 25}, {6, 33}, {7, 34}, {7, 36},
                                          {8, 39}, {8, 42}, {9, 45}, {9, 51}};
    for (const FormerVersion version : VERSIONS) {
        ResetHost();
        // Forearm twists are asked for from scene version 8 on: {7, 36} gets none, {8, 39} gets
        // two.
        ExpectToComeBack(version, MakeSimpleRig({.forearmTwists = version.scene < 8 ? 0 : 2}), 0.01f);
    }
}

TEST_F(FormerScene, RigsHaveAllTheirParts) {
    for (const FormerVersion version : {FormerVersion{1, 7}, {4, 23}, {7, 34}, {9, 45}}) {
        RigStructure structure = {.legLinks = 4, .tailLinks = 3, .fingers = 4, .fingerLinks = 2, .toes = 2};
        // Rigs with a motion before 18 get five fingers of three links and five toes. The commas
        // keep both assignments under the one condition.
        if (version.motion < 18) structure.fingers = structure.toes = 5, structure.fingerLinks = 3;
        if (version.scene >= 4) structure.ponytailLinks[0] = 2, structure.ponytailLinks[1] = 1;
        // The parts add up with the version: {1, 7} has neither ponytails nor props, {4, 23} has
        // ponytails, and {7, 34} and {9, 45} have both.
        if (version.scene >= 7) structure.props[0] = structure.props[2] = 1;
        ResetHost();
        ExpectToComeBack(version, MakeSimpleRig(structure), 0.01f);
    }
}

// The first of these versions made the legs' motion anew.
TEST_F(FormerScene, RigsWalkOnTheirFootsteps) {
    constexpr FormerVersion VERSIONS[] = {{1, 7}, {2, 12}, {3, 20}, {4, 24}, {5, 25}, {7, 39}, {9, 50}};
    for (const FormerVersion version : VERSIONS) {
        ResetHost();
        // Motions before 25, here 7, 12, 20 and 24, are given five times the tolerance of the
        // later ones.
        ExpectToComeBack(version, MakeWalkingRig(), version.motion < 25 ? 0.5f : 0.1f);
    }
}

// They hung from the body, not from the spine. Their keys keep their place.
TEST_F(FormerScene, NecksOfSomeVersionsAreHungUpAnew) {
    for (const int motion : {29, 31, 32}) {
        SCOPED_TRACE(motion);
        ResetHost();
        KavMaster& rig = MakeSimpleRig();
        INode* head = rig.GetNode(part::Head, 0);
        const std::string name = head->Name();
        // Copied as matrices, since the node does not outlast the opening.
        const Matrix3 first = head->WorldMatrix(0), last = head->WorldMatrix(TicksPerSecond);
        ReopenAs({6, motion}, rig);
        const Places places = WherePlaced();
        EXPECT_TRUE(first.Equals(places.at(name)[0], 0.02f));
        // The places are sampled at fixed steps, and entry 6 has to be the one at TicksPerSecond
        // for this comparison to hold.
        EXPECT_TRUE(last.Equals(places.at(name)[6], 0.02f));
    }
}

// Merged while the motion panel is open, it gets one.
TEST_F(FormerScene, TheFirstRigsHadNoNeck) {
    // Saved once and merged twice, each time into an emptied scene.
    SaveAs({0, 1}, MakeSimpleRig());
    for (const bool isPanelOpen : {false, true}) {
        core->ResetScene();
        User::Reset();
        // A set interface is what makes the panel count as open. It is taken away again right
        // after the merge, so that only the merge sees it.
        GetMotionPanel().panelInterface = isPanelOpen ? core : nullptr;
        ASSERT_TRUE(core->MergeScene(path.c_str(), Interface::MERGE_ALONGSIDE)) << SceneFileError();
        GetMotionPanel().panelInterface = nullptr;
        // Exactly one message either way: that a neck was given, or what to do to get one.
        ASSERT_EQ(User::log.size(), 1u);
        EXPECT_NE(User::log[0].text.find(isPanelOpen ? "was given one" : "Show a rig"), std::string::npos);
        KavMaster& rig = *CollectSceneRigs().back();
        INode* neck = rig.GetNode(part::Neck, 0);
        EXPECT_EQ(neck != nullptr, isPanelOpen);
        if (!neck) continue;
        // The new neck goes in between: it hangs from link 3 of the spine, and head and arm now
        // hang from it.
        EXPECT_EQ(neck->Parent(), rig.GetNode(part::Spine, 3));
        EXPECT_EQ(rig.GetNode(part::Head, 0)->Parent(), neck);
        EXPECT_EQ(rig.GetNode(part::LeftArm, 0)->Parent(), neck);
    }
}

// What a limb follows hung from its last link.
TEST_F(FormerScene, FollowedObjectsMoveToTheFirstLink) {
    KavMaster& rig = MakeSimpleRig();
    // Reference 1 of a limb's controller is the object that it follows.
    rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, AddBox("Box", {20, 0, 100}));
    ASSERT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
    const std::string bytes = Bytes();
    SceneContents contents = ContentsOf(bytes);
    // Finds the slot of the followed object in the file: the node by its name, then among the
    // node's references the object of the controller's class, then that object's reference 1. The
    // result is a reference into the contents, so writing to it changes the scene.
    const auto followedBy = [&](int link) -> int& {
        const std::string name = rig.GetNode(part::LeftArm, link)->Name();
        const Class_ID control = rig.GetNode(part::LeftArm, link)->Controller()->ClassID();
        for (const StoredObject& node : contents.objects) {
            if (node.name != name) continue;
            for (int id : node.references)
                if (id >= 0 && contents.objects[id].type.id == control)
                    return contents.objects[id].references[1];
        }
        static int none;
        return none;
    };
    // Today the first link refers to the box and the last one to nothing. If that changed, the
    // exchange below would no longer give the former layout.
    ASSERT_GE(followedBy(0), 0);
    ASSERT_EQ(followedBy(3), -1);
    std::swap(followedBy(0), followedBy(3));
    Write(contents);
    ASSERT_TRUE(core->OpenScene(path.c_str())) << SceneFileError();
    KavMaster& opened = *CollectSceneRigs().front();
    INode* box = core->FindNode("Box");
    // The object must have arrived in the rig's own table and at the first link's controller, and
    // be gone from the last link.
    EXPECT_EQ(opened.ik.ikObjects[0], box);
    EXPECT_EQ(opened.GetNode(part::LeftArm, 0)->Controller()->GetReference(1), box);
    EXPECT_EQ(opened.GetNode(part::LeftArm, 3)->Controller()->GetReference(1), nullptr);
}

// They stored the place of the mix alone.
TEST_F(FormerScene, MovedMixesStayInTheirPlace) {
    KavMaster& rig = MakeMovingRig();
    EnterMixerMode(rig, true);
    MoveWholeRig(rig, {200, 100, 30});
    // Measured in mixer mode after the move, so it includes the place that has to survive.
    const Places mix = WherePlaced();
    ASSERT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
    const std::string bytes = Bytes();
    SceneContents contents = ContentsOf(bytes);
    const auto stored = std::ranges::find(contents.objects, rig.ClassID(),
                                          [](const StoredObject& object) { return object.type.id; });
    std::vector<std::uint8_t> data(stored->data.begin(), stored->data.end());
    // The same header twice: id 0x0601 in two bytes, low byte first, then the length in four, 192
    // bytes today and 64 formerly.
    const std::vector<std::uint8_t> today = {0x01, 0x06, 192, 0, 0, 0}, former = {0x01, 0x06, 64, 0, 0, 0};
    const auto chunk = std::ranges::search(data, today).begin();
    ASSERT_NE(chunk, data.end());
    // Writes the shorter header over the long one, keeps the 64 bytes that follow it and removes
    // the other 128, up to the end of the old chunk. Header and content have to change together,
    // or the chunks behind would be read from the wrong place.
    data.erase(std::ranges::copy(former, chunk).out + 64, chunk + 6 + 192);
    stored->data = data;
    Write(contents);
    ASSERT_TRUE(core->OpenScene(path.c_str())) << SceneFileError();
    ExpectSamePlaces(mix, WherePlaced());
}

}  // namespace
