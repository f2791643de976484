// Animation goes into files, and from there onto the same objects or, through a map, onto others.
#include "platform/host/files/anim_files.h"

#include <fstream>

#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/scene_file.h"
#include "tests/fixtures/host_test.h"

namespace {

// Time of the second key. At 800, halfway, a track from 0 to 100 reads 50, which both successful
// loads are checked against.
constexpr int kEnd = 1600;

class AnimationFiles : public HostTest {
  protected:
    // The scope keeps animating switched on until the method returns, so the two values become
    // keys at 0 and kEnd instead of one constant place.
    void Move(INode* node, Point3 from, Point3 to) {
        const AnimateScope keys(true);
        Control* track = node->Controller()->PositionPart();
        track->SetValue(0, &from);
        track->SetValue(kEnd, &to);
    }
    static Point3 At(INode* node, int t) { return node->WorldMatrix(t).Translation(); }

    // The lookup hands back a general interface pointer and the cast is unchecked, so the id must
    // be the one that belongs to this type.
    IAnimationFiles& files = *static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    INode* box = AddBox("Box", Point3(1, 2, 3));
    // Made by AddBox as well, so it has the same kinds of track as the box and can take over its
    // animation.
    INode* ball = AddBox("Ball", Point3(4, 5, 6));
    const std::string path = testing::TempDir() + "box.tva", map = testing::TempDir() + "box.tvm";
};

TEST_F(AnimationFiles, ComeBackOntoTheSameTracks) {
    Move(box, Point3(0, 0, 0), Point3(100, 0, 0));
    ASSERT_TRUE(files.Save(path.c_str(), Nodes({box, ball})));
    // Other keys at the same times, so that x = 50 at half time can only come from the file. The
    // count is 1 although two nodes were saved, as just the box is passed to Load.
    Move(box, Point3(0, 0, 0), Point3(0, 0, 9));
    EXPECT_EQ(files.Load(path.c_str(), Nodes({box}), 0, 0, false, nullptr), 1);
    EXPECT_EQ(At(box, kEnd / 2), Point3(50, 0, 0));

    auto names = files.NodeNames(path.c_str());
    ASSERT_EQ(names.size(), 2u);
    EXPECT_STREQ(names[0].first, "Box");
    EXPECT_STREQ(names[1].first, "Ball");
    // The caller owns both strings of each pair. Deleting is right for a null one too.
    for (auto& [name, second] : names) delete[] name, delete[] second;
}

TEST_F(AnimationFiles, ReachOtherTracksThroughAMap) {
    Move(box, Point3(0, 0, 0), Point3(100, 0, 0));
    ASSERT_TRUE(files.Save(path.c_str(), Nodes({box})));
    EXPECT_EQ(files.Load(path.c_str(), Nodes({ball}), 0, 0, false, nullptr), 0) << "names differ";
    ASSERT_TRUE(files.WriteMap(Nodes({box}), map.c_str()));

    // A tab and a trailing backslash would upset a text format that doesn't escape them; the map
    // has to carry this name there and back.
    ball->SetName("A\tball\\");
    // One list per node, in the order of the nodes passed: box first, then ball. The names are
    // copied into strings because FreeTracks ends the life of the entries.
    Tab<NodeAndAnims*> lists = files.Tracks(Nodes({box, ball}), false, false, false);
    std::vector<std::string> oldNames, newNames;
    for (const XMLAnimTreeEntry& track : lists[0]->tracks) oldNames.push_back(track.GetName());
    for (const XMLAnimTreeEntry& track : lists[1]->tracks) newNames.push_back(track.GetName());
    EXPECT_EQ(lists[0]->tracks[0].GetType(), TRACK_POSITION);
    files.FreeTracks(lists);
    // Source and target are one file, so CopyMap must have finished reading it before it writes.
    ASSERT_TRUE(files.CopyMap(map.c_str(), map.c_str(), oldNames, newNames, false));
    EXPECT_EQ(files.Load(path.c_str(), Nodes({ball}), 0, 0, true, map.c_str()), 1);
    EXPECT_EQ(At(ball, kEnd / 2), Point3(50, 0, 0));
    // The file's own names can be exchanged as well: then it has no such tracks.
    ASSERT_TRUE(files.CopyMap(map.c_str(), map.c_str(), oldNames, newNames, true));
    EXPECT_EQ(files.Load(path.c_str(), Nodes({ball}), 0, 0, true, map.c_str()), 0);
}

TEST_F(AnimationFiles, ThatAreBrokenChangeNothing) {
    ASSERT_TRUE(files.Save(path.c_str(), Nodes({box})));
    std::ifstream whole(path, std::ios::binary);
    // The whole file is taken into memory first, since the loop overwrites it. The extra
    // parentheses keep the line from being parsed as a function declaration.
    const std::string bytes((std::istreambuf_iterator<char>(whole)), std::istreambuf_iterator<char>());
    box->SetWorldMatrix(0, TranslationMatrix(Point3(9, 9, 9)));
    for (size_t length = 0; length < bytes.size(); length += 7) {
        // The temporary stream closes at the end of the statement, so the shortened file is on
        // disk before Load opens it. The lengths run 0, 7, 14 and so on, beginning with an empty
        // file.
        std::ofstream(path, std::ios::binary) << bytes.substr(0, length);
        EXPECT_EQ(files.Load(path.c_str(), Nodes({box}), 0, 0, false, nullptr), 0) << length;
    }
    // 1e38 still fits a float and Save accepts it, but Load must refuse the file and leave the
    // ball the keys it gets afterwards, ending at 1.
    Move(ball, Point3(0, 0, 0), Point3(1e38f, 0, 0));
    ASSERT_TRUE(files.Save(path.c_str(), Nodes({box, ball})));
    box->SetWorldMatrix(0, TranslationMatrix(Point3(9, 9, 9)));
    Move(ball, Point3(0, 0, 0), Point3(1, 0, 0));
    EXPECT_EQ(files.Load(path.c_str(), Nodes({box, ball}), 0, 0, false, nullptr), 0);
    EXPECT_EQ(At(ball, kEnd), Point3(1, 0, 0));
    EXPECT_FALSE(core->OpenScene(path.c_str())) << "an animation is no scene";
    EXPECT_EQ(At(box, 0), Point3(9, 9, 9));
}

TEST_F(AnimationFiles, AreChosenByTheUser) {
    AnimationFileChoice choice;
    // With no choice prepared the call reports false, as if the user had cancelled;
    // PickAnimationFiles then supplies the answer for the next call.
    EXPECT_FALSE(files.ChooseFiles(choice));
    HostUser::PickAnimationFiles({path}, map);
    ASSERT_TRUE(files.ChooseFiles(choice));
    EXPECT_EQ(choice.animations, std::vector<std::string>{path});
    EXPECT_EQ(choice.map, map);
}

TEST_F(AnimationFiles, KnowWhichNodesComeFromOtherScenes) {
    auto* references = static_cast<IXRefManager*>(GetCOREInterface(XREF_MANAGER_INTERFACE));
    ASSERT_TRUE(references);
    // MarkReferenced returns the record itself, so the flags set here are seen by the later
    // lookup. A node that was never marked has a null record.
    references->MarkReferenced(*box).flags = XRefRecord::MERGE_TRANSFORMS;
    ASSERT_TRUE(references->Record(box));
    EXPECT_EQ(references->Record(box)->flags, XRefRecord::MERGE_TRANSFORMS);
    EXPECT_FALSE(references->Record(ball));
}

}  // namespace
