// Scenes with rigs come back as they were saved.
#include <cstring>
#include <map>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/plugin/rig_lookup.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/files/scene_container.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Gives the bytes of a file, or an empty string if it can't be opened.
std::string ReadFile(const std::string& path) {
    std::string bytes;
    std::FILE* file = OpenFile(path.c_str(), "rb");
    // The character is kept as an int, so a byte of 0xFF is not taken for EOF.
    for (int c; file && (c = std::getc(file)) != EOF;) bytes.push_back(char(c));
    if (file) std::fclose(file);
    return bytes;
}

// Checks a scene by the places of its nodes. WherePlaced samples them, SaveAndOpen sends the scene
// through a file, and ExpectToComeBack joins the two over several rounds. Names tie the nodes of
// the opened scene to those of the saved one, as the node objects themselves are not the same.
class RigScene : public RigTest {
  protected:
    // One file for all saves of a test: each save replaces the one before it.
    const std::string path = core->Folder(Interface::FOLDER_TEMPORARY) + "/rigs.tavo";

    // Where every node of the scene is, by name, every five frames.
    using Places = std::map<std::string, std::vector<Matrix3>>;
    // Frames 0 to 60 in steps of five give 13 matrices for each node, so entry i belongs to frame
    // 5 * i. Nodes of the same name would share one list.
    Places WherePlaced() {
        Places places;
        const int frame = GetTicksPerFrame();
        for (int t = 0; t <= 60 * frame; t += 5 * frame)
            for (INode* node : core->Root()->Subtree())
                if (!node->IsRoot()) places[node->Name()].push_back(node->WorldMatrix(t));
        return places;
    }

    static void ExpectSamePlaces(const Places& expected, const Places& found) {
        // With equal sizes, finding each expected name also proves that no other node was added.
        ASSERT_EQ(expected.size(), found.size());
        for (const auto& [name, matrices] : expected) {
            ASSERT_TRUE(found.contains(name)) << name;
            for (size_t i = 0; i < matrices.size(); ++i)
                EXPECT_TRUE(matrices[i].Equals(found.at(name)[i], 1e-2f)) << name << " at frame " << 5 * i;
        }
    }

    // Returns the bytes that were written. The checks here are EXPECT because ASSERT can't be used
    // in a function that returns a value.
    std::string SaveAndOpen() {
        EXPECT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
        EXPECT_TRUE(core->OpenScene(path.c_str())) << SceneFileError();
        return ReadFile(path);
    }

    void ExpectToComeBack() {
        const Places before = WherePlaced();
        SaveAndOpen();
        ExpectSamePlaces(before, WherePlaced());
        // The second file is made from a rig that was itself opened. It is the first one whose
        // bytes are compared, so the very first save may still differ from later ones.
        const std::string second = SaveAndOpen();
        ExpectSamePlaces(before, WherePlaced());
        EXPECT_TRUE(second == SaveAndOpen()) << "bytes change from save to save";
    }
};

TEST_F(RigScene, StandingRigComesBack) {
    MakeRig({}, {10, 20, 0}, 1);
    ExpectToComeBack();
}

TEST_F(RigScene, MovingRigComesBack) {
    MakeMovingRig();
    ExpectToComeBack();
}

TEST_F(RigScene, WalkingRigComesBack) {
    MakeWalkingRig();
    ExpectToComeBack();
}

TEST_F(RigScene, RigsOfAllKindsComeBackTogether) {
    // A second layer, separate arm tracks and an Xtra are put on top of a rig with many kinds of
    // parts. The other rig has no arms, so the scene holds two quite different structures at once.
    KavMaster& rich = MakeMovingRig({.neckLinks = 2,
                                     .legLinks = 4,
                                     .tailLinks = 3,
                                     .ponytailLinks = {2, 1},
                                     .fingerLinks = 2,
                                     .props = {1, 1},
                                     .forearmTwists = 2});
    rich.SetSeparateTracks(part::LeftArm, 1);
    rich.CreateXtra(3, "Antenna");
    rich.CreateLayer(1, "Above");
    MakeRig({.arms = 0, .toes = 1, .toeLinks = 1}, {100, 0, 0}, 0.5f);
    ExpectToComeBack();
}

// Whatever a scene holds of a rig: it is loaded whole, or not at all.
TEST_F(RigScene, DamagedRigIsRefused) {
    KavMaster& rig = MakeWalkingRig();
    // The rig is saved into memory, without a scene around it, so the damage below hits its own
    // data.
    ISave save;
    ASSERT_EQ(rig.Save(&save), IO_OK);
    // A fixed seed makes the damage the same in each run, so a number in a failure message can be
    // tried again.
    std::mt19937 random(5);
    core->SetQuiet(true);
    // Takes turns at three kinds of damage, 20 rounds each: data cut short, one byte replaced,
    // four bytes replaced by an extreme number.
    for (int i = 0; i < 60; ++i) {
        std::vector<uint8_t> bytes = save.Bytes();
        constexpr int EXTREMES[] = {-1, 0x7FFFFFFF, int(0x80000000), 0, 1000};
        // Keeps room for the four bytes written below: with 100 bytes the place is at most 95, and
        // the write ends at byte 98.
        const size_t at = random() % (bytes.size() - 4);
        if (i % 3 == 0)
            bytes.resize(at);
        else if (i % 3 == 1)
            bytes[at] = uint8_t(random());
        else
            std::memcpy(&bytes[at], &EXTREMES[random() % 5], 4);
        auto* copy = new KavMaster(0);
        {
            // The loader lives until its post-load work is done and is gone before the rig is
            // evaluated.
            ILoad load(bytes);
            const IOResult result = copy->Load(&load);
            // Damage may go unnoticed, as in a byte that any value fits. What must hold is that
            // success and having a record go together.
            EXPECT_EQ(result == IO_OK, copy->records.record != nullptr) << "damage " << i << " at " << at;
            // Run after a refused load too, so the work left over for later has to cope with a rig
            // that has no record.
            load.RunPostLoad();
        }
        // A load that was accepted must also give a record that can be evaluated.
        if (copy->records.record) EvaluatePosture(*copy->records.record, 1600, 1);
        copy->DeleteThis();
    }
}

// A scene file may be put together wrongly: whoever refers to an object of another kind does not take it.
TEST_F(RigScene, ReferencesToOtherKindsAreNotTaken) {
    MakeMovingRig({.props = {1, 0}});
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    const std::string good = ReadFile(path);
    SceneContents scene;
    std::string error;
    // A view of the string, which therefore has to outlive what is read from it.
    const std::span bytes(reinterpret_cast<const uint8_t*>(good.data()), good.size());
    ASSERT_TRUE(ReadContainer(bytes, scene, error)) << error;
    std::mt19937 random(7);
    core->SetQuiet(true);
    core->HoldRedraw();
    // Each round redirects one reference to a random object, writes the file, opens it and
    // evaluates the nodes. No places are compared: the test is that opening and evaluating come
    // through.
    for (int i = 0; i < 150; ++i) {
        StoredObject& object = scene.objects[random() % scene.objects.size()];
        if (object.references.empty()) continue;
        int32_t& reference = object.references[random() % object.references.size()];
        // Kept as a reference into the scene, so the former number can be put back at the end of
        // the round. Without that the damage would pile up from round to round. The new number may
        // happen to be the old one.
        const int32_t former = std::exchange(reference, int32_t(random() % scene.objects.size()));
        const std::vector<uint8_t> changed = WriteContainer(scene);
        std::FILE* file = OpenFile(path.c_str(), "wb");
        std::fwrite(changed.data(), 1, changed.size(), file);
        // Closing writes out what is still buffered, so it has to come before the scene is opened.
        std::fclose(file);
        if (core->OpenScene(path.c_str())) WherePlaced();
        reference = former;
    }
    core->ReleaseRedraw();
}

}  // namespace
}  // namespace kavel
