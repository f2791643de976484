// Crowds drive rigs through their interfaces.
#include "kavel/footsteps/crowd_interfaces.h"

#include <algorithm>

#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/crowd_paths.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/crowd.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class CrowdInterfaces : public RigTest {
  protected:
    // crowdSearch outlives the fixture. It is emptied here, so that what one crowd has tried has
    // no effect on the next test.
    ~CrowdInterfaces() override { crowdSearch = {}; }

    // Adds a way between two clips, which leaves the first at one frame, enters the second at
    // another and blends for the given length. A length of 0 cuts. Transitions keep their times in
    // ticks, so frames are multiplied by kFrame.
    static void Connect(Snippet& from, Snippet& to, int leave, int enter, int length) {  // in frames
        from.AddTransition(&to, 0);
        Transition& way = *from.GetTransitionTo(&to);
        way.sourceStart = leave * Crowd::kFrame;
        way.destStart = enter * Crowd::kFrame;
        way.length = length * Crowd::kFrame;
        // Comes last, once the three times are set.
        way.TransitionToInfo(0);
    }
};

TEST_F(CrowdInterfaces, DriveEachRigToItsPlace) {
    constexpr int kRigs = 3, kFrames = 420;
    Crowd crowd(kRigs, testing::TempDir());
    float nearest[kRigs];
    // Larger than any distance here, so the first frame replaces it.
    std::fill_n(nearest, kRigs, 1e9f);
    Point3 before[kRigs];
    for (int frame = 1; frame < kFrames; ++frame) {
        crowd.Step(frame);
        for (int i = 0; i < kRigs; ++i) {
            Point3 place = crowd.PlaceOf(i, frame);
            // Distances are taken on the ground, without the height of the body.
            place.z = 0;
            nearest[i] = std::min(nearest[i], Length(place - crowd.targets[i]));
            // In the first frame there is no former place to compare with.
            if (frame > 1) {
                EXPECT_LT(Length(place - before[i]), 8) << "rig " << i << " jumps at " << frame;
            }
            before[i] = place;
        }
    }
    constexpr float kStride = 90;  // they turn with their clips only, and pass by as near as these allow
    for (int i = 0; i < kRigs; ++i)
        EXPECT_LT(nearest[i], kStride) << i << ", of " << Length(crowd.targets[i] - crowd.starts[i]);
    // The pictures are for the eye only: without the variable none is made, and no check depends
    // on them.
    if (const char* folder = std::getenv("PICTURES"))
        run_script((std::string("setView [0, 0.6, -1]; savePicture \"") + folder +
                    "/crowd.png\" 1200 900 times:#[1f, 40f, 80f, 120f, 160f, 200f, 240f, 280f]")
                       .c_str());

    // The path that has grown clip by clip is that of the whole script.
    MoFlow& flow = *crowd.rigs[0]->sources.moflow;
    // This must be a copy, because ComputeScriptAnimation works the record's path out anew. The
    // whole path is read after that, so a reference will do for it.
    const std::vector<FlowPathSample> grown = crowd.rigs[0]->records.record->flowPath;
    // Enough clips that the path had to be continued many times.
    EXPECT_GT(flow.activeScript->items.size(), 8u);
    flow.ComputeScriptAnimation();
    const std::vector<FlowPathSample>& whole = crowd.rigs[0]->records.record->flowPath;
    ASSERT_EQ(grown.size(), whole.size());
    for (std::size_t i = 0; i < whole.size(); ++i)
        ASSERT_LT(Distance(grown[i].position, whole[i].position), 0.5f) << i;

    // Uphill. The crowd tells how high the ground is.
    const float level = crowd.PlaceOf(0, 200).z;
    // The ground rises by 0.2 in a frame, which makes 0.2 * 200 = 40 at the frame that is looked
    // at below.
    for (int frame = 0; frame < kFrames; ++frame)
        crowd.members[0].rig->SetFlowHeight(frame * Crowd::kFrame, 0.2f * float(frame));
    crowd.members[0].rig->EndFlow(0);
    EXPECT_NEAR(crowd.PlaceOf(0, 200).z, level + 40, 1);
    theHold.Begin();
    // The former state has to be kept inside the hold and before the move, or undo has nothing to
    // go back to. The heights that the crowd gave must come back with it.
    flow.PutUndo(0, 1);
    flow.MoveScriptStart(Point3(0, 50, 0));
    theHold.Accept("move");
    theHold.Undo();
    EXPECT_NEAR(crowd.PlaceOf(0, 200).z, level + 40, 1);
}

TEST_F(CrowdInterfaces, GoBackOutOfDeadEnds) {
    Crowd crowd(1, testing::TempDir());
    IOurKavExport& rig = *crowd.members[0].rig;
    MoFlow& flow = *crowd.rigs[0]->sources.moflow;
    EXPECT_TRUE(rig.IsReadyForCrowdComputation(0) && rig.IsReadyForCrowdComputation(1));
    EXPECT_FALSE(rig.IsReadyForCrowdComputation(2));
    int t = 0;
    // 1000000 is the answer when there is no frame to go back to.
    rig.GetBackTrackingFrame(&t, 0);
    EXPECT_EQ(t, 1000000) << "there is one clip only";
    for (int frame = 1; frame < 180; ++frame) crowd.Step(frame);
    // A reference, so its size follows the clips that are dropped and added below.
    const Script& script = *flow.activeScript;
    const std::size_t items = script.items.size();
    ASSERT_GT(items, 3u);

    // The way that was taken is not taken again; when all of a clip's are tried, the clip before it is next.
    rig.StartBacktrack();
    std::vector<int> tried;
    // Each round drops the last clip and steps on until another one takes its place. With 5 items,
    // 4 are left after GetBackTrackingFrame. Once the ways out of that clip are used up, 3 are
    // left, and 3 + 1 < 5 ends the rounds.
    while (script.items.size() + 1 >= items) {
        tried.push_back(script.items.back().snippet->GetTransitionIndex(nullptr));
        rig.GetBackTrackingFrame(&t, 0);
        ASSERT_LT(t, 1000000);
        // The rig goes on one frame after the start of the clip that is now the last.
        EXPECT_EQ(t, script.items.back().startTime + Crowd::kFrame);
        if (script.items.size() + 1 < items) break;
        const std::size_t now = script.items.size();
        // Ends as soon as a clip is added. Frame 400 only keeps a search that finds nothing from
        // running on.
        for (int frame = t / Crowd::kFrame; script.items.size() == now && frame < 400; ++frame)
            crowd.Step(frame);
        ASSERT_EQ(script.items.size(), now + 1) << "another way was found";
    }
    EXPECT_EQ(tried.size(), 3u) << "as many as leave a clip";
    rig.FinishBacktrack();
}

// From the first clip one way leads into a dead end, and the other one lies before the place where a rig
// comes back to the clip: a crowd that still counted on it would try the dead end for ever.
TEST_F(CrowdInterfaces, GiveUpClipsWhoseOtherWaysLieBehindThem) {
    Crowd crowd(1, testing::TempDir());
    MoFlow& flow = *crowd.rigs[0]->sources.moflow;
    Snippet &straight = *flow.GetSnippetByName("straight"), &left = *flow.GetSnippetByName("left"),
            &right = *flow.GetSnippetByName("right");
    // Only the ways below remain. The rig enters right at frame 30, past frame 20 where the way
    // back to straight leaves, so it can only go on to left, and nothing leads out of left.
    for (Snippet* clip : {&straight, &left, &right}) clip->transitions.clear();
    Connect(straight, right, 60, 30, 10);
    Connect(right, straight, 20, 0, 10);
    Connect(right, left, 60, 30, 10);
    IOurKavExport& rig = *crowd.members[0].rig;
    const Point3 direction(0, -1, 0);
    float speed = 0;
    // The flow starts over now that the clips have other ways.
    rig.InitializeFlow(&crowd.starts[0], &direction, &speed, 0, 0);
    rig.StartBacktrack();
    // The end is asked for in each round, since it moves on whenever a clip is added.
    for (int frame = 1; frame * Crowd::kFrame < flow.GetEndFrame(); ++frame) crowd.Step(frame);
    ASSERT_EQ(flow.activeScript->items.size(), 3u);
    int t = 0;
    rig.GetBackTrackingFrame(&t, 0);
    // The clip in the middle still has a second way, but its frame has passed, so it must not
    // count.
    EXPECT_EQ(t, 1000000);
    rig.FinishBacktrack();
}

TEST_F(CrowdInterfaces, StayOnTheGroundWhereTheNextClipIsCutOn) {
    Crowd crowd(1, testing::TempDir());
    MoFlow& flow = *crowd.rigs[0]->sources.moflow;
    Snippet &straight = *flow.GetSnippetByName("straight"), &right = *flow.GetSnippetByName("right");
    straight.transitions.clear();
    // Without a blend, frame 60 of one clip is followed at once by frame 38 of the other, and
    // nothing would smooth a difference in height.
    Connect(straight, right, 60, 38, 0);
    const float height = crowd.PlaceOf(0, 1).z;
    for (int frame = 1; frame < 70; ++frame) crowd.Step(frame);
    ASSERT_EQ(flow.activeScript->items.size(), 2u);
    // 59 to 61 lie around the cut, while 10 and 69 show the height well before and after it.
    for (int frame : {10, 59, 60, 61, 69})
        EXPECT_NEAR(crowd.PlaceOf(0, frame).z, height, 0.1f * height) << frame;
}

TEST_F(CrowdInterfaces, ChangeTheirRigAndOutliveIt) {
    KavMaster& master = MakeRig();
    Control* control = master.GetNode(part::Horizontal, 0)->Controller();
    // One controller gives both interfaces. The id decides which one comes back, so it has to fit
    // the type of the cast.
    auto* rig = static_cast<IOurKavExport*>(control->GetInterface(CROWD_FLOW_INTERFACE));
    auto* other = static_cast<IKavelExport*>(control->GetInterface(CROWD_INTERFACE));
    const float height = rig->GetHeight();
    rig->ScaleKavel(2);
    EXPECT_NEAR(rig->GetHeight(), 2 * height, 0.1f);
    other->BeginFigureMode(0);
    EXPECT_TRUE(master.records.record->figureMode);
    other->EndFigureMode(0);
    EXPECT_FALSE(master.records.record->figureMode);
    INode* hand = master.GetNode(part::LeftArm, 3);
    EXPECT_LT(Length(rig->GetKavelPosition(0, hand) - hand->WorldMatrix(0).Translation()), 0.01f);
    // The rig goes, but the test still holds both interfaces. Without a rig they have to answer
    // all the same, with a height of 1 and no velocity.
    core->ResetScene();
    EXPECT_EQ(rig->GetHeight(), 1);
    // Not zero beforehand, so the zeros expected below must have been written by the call.
    Point3 velocity(1, 1, 1);
    rig->GetVelocity(160, &velocity);
    EXPECT_EQ(velocity, Point3(0, 0, 0));
    // Each is deleted under the id with which it was asked for.
    DeleteCrowdInterface(CROWD_FLOW_INTERFACE, rig);
    DeleteCrowdInterface(CROWD_INTERFACE, other);
}

// Builds the path of a rig that takes the given steps in turn, beginning with an empty one. No
// steps give the empty path.
crowd_script Path(std::vector<int> steps) {
    crowd_script path;
    for (int step : steps) path = ExtendPath(path, step);
    return path;
}

// A tried {2, 0} covers {2}, but {2, 5} does not. Nor does the shorter {2} cover the longer {2,
// 5}, or an empty path cover {2}.
TEST(CrowdPaths, CoverWhatWasTried) {
    const struct {
        std::vector<int> tried, path;
        bool isCovered;
    } cases[] = {
        {{2}, {2}, true}, {{2, 0}, {2}, true}, {{2, 5}, {2}, false}, {{2}, {2, 5}, false}, {{}, {2}, false}};
    for (const auto& [tried, path, isCovered] : cases) {
        CrowdPathList list;
        list.AddIfNew(Path(tried));
        EXPECT_EQ(list.Covers(Path(path)), isCovered) << tried.size() << path.size();
        // Afterwards nothing may cover the path, also in the cases where nothing did before.
        list.RemoveCovering(Path(path));
        EXPECT_FALSE(list.Covers(Path(path)));
    }
    CrowdPathList list;
    // One more than the list keeps: {1000, 1} takes the place of {999, 1}, while {998, 1} stays.
    for (int i = 0; i < 1001; ++i) list.AddIfNew(Path({i, 1}));
    EXPECT_TRUE(list.Covers(Path({998, 1})) && list.Covers(Path({1000, 1})));
    EXPECT_FALSE(list.Covers(Path({999, 1}))) << "the last one made room";
    crowd_script path = Path({7});
    path.options = 3;
    // Of the paths in the list just {7, 1} goes on from {7}, so one of its three options counts as
    // explored.
    list.CountExploredBranches(path);
    EXPECT_EQ(path.explored, 1);
}

}  // namespace
