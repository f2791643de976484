// Keys of parts, links and the selection, and why some can't be set.
#include <cmath>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/plugin/keying/key_working_set.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

constexpr int FRAME = 160;

// Each test sets rig itself, so the helpers work only after a call such as MakeRig. They read
// whatever record rig points to at that moment, which is the upper layer once a test has switched
// to it.
class PartKeying : public RigTest {
  protected:
    int Keys(int part) { return GetPartKeyTrack(*rig->records.record, part)->GetNumKeys(); }
    // Digits and the head are left out as sharing their keys with another part, so that no key is
    // counted twice. Keying an arm, the spine and the head below gives 3, the head's key being
    // counted in the track it shares.
    int AllKeys() {
        int count = 0;
        for (int part = -1; NextPartId(*rig->records.record, part);) {
            const bool isShared = IsDigitPartId(part) || part == part::Head;
            if (!isShared && GetPartKeyTrack(*rig->records.record, part)) count += Keys(part);
        }
        return count;
    }
    void Select(std::initializer_list<std::pair<int, int>> links) {
        core->ClearSelection();
        for (const auto& [part, link] : links) core->Select(rig->GetNode(part, link), false);
    }
    KavMaster* rig = nullptr;
};

TEST_F(PartKeying, KeysWhatIsSelectedOrNamed) {
    rig = &MakeRig({.tailLinks = 3});
    Select({{part::LeftArm, 2}, {part::Spine, 0}, {part::Head, 0}});
    EXPECT_EQ(rig->SetKey(0, nullptr, 0, 0, 0), 1);
    EXPECT_EQ(AllKeys(), 3);
    EXPECT_EQ(rig->records.record->freeForm, 1) << "a rig without footsteps is animated by keys alone";
    EXPECT_STREQ(theHold.UndoName(), "Set Key");

    INode* body = rig->GetNode(part::Horizontal, 0);
    // The body node stands for three tracks, and the flags choose among them in the order
    // horizontal, vertical, turn. With none set nothing is keyed and the result is 0; with 1, 0, 1
    // the vertical track stays empty.
    EXPECT_EQ(rig->SetKey(0, body, 0, 0, 0), 0);
    EXPECT_EQ(rig->SetKey(0, body, 1, 0, 1), 1);
    EXPECT_EQ(Keys(part::Horizontal), 1);
    EXPECT_EQ(Keys(part::Vertical), 0);
    EXPECT_EQ(Keys(part::Turn), 1);
    EXPECT_EQ(rig->SetKey(0, AddBox("Stranger", {0, 0, 0}), 1, 1, 1), 0);
    EXPECT_EQ(AllKeys(), 5);

    // With separate tracks a key belongs to its link alone, or to all links above it too.
    SetSeparateTracks(*rig->records.record, part::Spine, true);
    GetPartKeyTrack(*rig->records.record, part::Spine)->SetSeparateTracks(true);
    const auto tracksAt = [&](int time) {
        const KeyTrack& track = *GetPartKeyTrack(*rig->records.record, part::Spine);
        return track.keys[track.FindKeyAtOrBeforeTime(time)].linkTracks.Bits();
    };
    rig->SetKey(5 * FRAME, rig->GetNode(part::Spine, 2), 0, 0, 0);
    EXPECT_EQ(tracksAt(5 * FRAME), 0b100u);
    // Links 2 and 4 become links 0 to 4, with link 3 filled in as a parent of 4. An empty mask
    // stays empty.
    EXPECT_EQ(ExtendMaskToParentLinks(LinkTrackBit(2) | LinkTrackBit(4)), LinkTrackSet::First(5));
    EXPECT_FALSE(ExtendMaskToParentLinks({}));

    // The key at frame 5 held link 2 alone, so taking that link away removes the whole key and
    // leaves the one at time 0.
    SetPartKey(*rig, 5 * FRAME, {.part = part::Spine, .link = 2, .removes = true, .withUndo = true});
    EXPECT_STREQ(theHold.UndoName(), "Delete Key");
    EXPECT_EQ(Keys(part::Spine), 1);
}

TEST_F(PartKeying, KeysThePoseOfTheTimeWhicheverWasShownLast) {
    rig = &MakeMovingRig();
    INode* hand = rig->GetNode(part::LeftArm, 3);
    const Matrix3 before = hand->WorldMatrix(15 * FRAME);
    // Showing time 0 last leaves the rig posed for another time than the one to be keyed. SetKey
    // has to evaluate frame 15 itself, or it would store the pose of time 0 there.
    hand->WorldMatrix(0);
    EXPECT_EQ(rig->SetKey(15 * FRAME, hand, 0, 0, 0), 1);
    EXPECT_TRUE(hand->WorldMatrix(15 * FRAME).Equals(before, 0.01f));

    // Commands key the present.
    core->SetTime(10 * FRAME);
    const Matrix3 now = hand->WorldMatrix(10 * FRAME);
    hand->WorldMatrix(0);
    Select({{part::LeftArm, 3}});
    SetPartKeyNow(*rig, {.withUndo = true});
    EXPECT_TRUE(hand->WorldMatrix(10 * FRAME).Equals(now, 0.01f));
    hand->WorldMatrix(0);
    KeySelectedParts(*rig);
    EXPECT_TRUE(hand->WorldMatrix(10 * FRAME).Equals(now, 0.01f));
}

// Also one that lies less than a frame away, as after a change of the frame rate.
TEST_F(PartKeying, LeavesTheKeysBesideIt) {
    rig = &MakeRig();
    INode* hand = rig->GetNode(part::LeftArm, 3);
    for (int key = 1; key <= 3; ++key) {
        // The keys fall at ticks 80, 160 and 240, half a frame apart. Removing at 160 must then
        // take the middle one alone and leave 2.
        rig->SetKavelPosition(hand->WorldMatrix(0).Translation() + Point3(5, 10, 15), key * FRAME / 2, hand,
                              1);
        EXPECT_EQ(Keys(part::LeftArm), key);
    }
    core->SetTime(FRAME);
    Select({{part::LeftArm, 3}});
    SetPartKeyNow(*rig, {.removes = true});
    EXPECT_EQ(Keys(part::LeftArm), 2);
}

// Each frame of a stride: with one or two feet down, while they roll, and in a swing.
TEST_F(PartKeying, OfTheWholeFigureLeavesItWhereItWalks) {
    for (const int legLinks : {3, 4}) {
        rig = &MakeWalkingRig(4, {.legLinks = legLinks});
        std::vector<INode*> nodes;
        core->ClearSelection();
        for (int part = -1; NextPartId(*rig->records.record, part);) {
            for (int link = 0; part != part::Footprints && link < kMaxLinks; ++link) {
                INode* node = rig->GetNode(part, link);
                if (!node) continue;
                core->Select(node, false);
                nodes.push_back(node);
            }
        }
        for (int time = 30 * FRAME; time <= 60 * FRAME; time += FRAME) {
            core->SetTime(time, false);
            std::vector<Matrix3> places;
            for (INode* node : nodes) places.push_back(node->WorldMatrix(time));
            rig->SetKey(time, nullptr, 0, 0, 0);
            for (size_t i = 0; i < nodes.size(); ++i)
                EXPECT_TRUE(nodes[i]->WorldMatrix(time).Equals(places[i], 0.1f))
                    << nodes[i]->Name() << " at frame " << time / FRAME;
            // Without the undo, keys from earlier frames would pin the motion, and later frames
            // would no longer test a key set on the walk as generated.
            theHold.Undo();
        }
    }
}

TEST_F(PartKeying, SaysWhyAKeyCannotBeSet) {
    rig = &MakeRig();
    SkeletonRecord& record = *rig->records.record;
    SetFootsteps(record, Walking, 4);
    Select({{part::LeftArm, 1}});
    // The cases run in order and build on each other: the footsteps count as new until the second
    // case generates their animation, and figure mode stays on until it is reset after the loop.
    // The end time is read when the array is built, before the preparations run.
    struct {
        const char* said;
        int time;
        std::function<void()> prepare;
    } const CASES[] = {
        {"new footsteps", 0, [] {}},
        {"before time 0", -FRAME, [&] { GenerateFootstepAnimation(record); }},
        {"ends earlier", record.footsteps.GetEndTime() + FRAME, [] {}},
        {"figure mode", 0, [&] { record.figureMode = 1; }},
    };
    for (const auto& [said, time, prepare] : CASES) {
        prepare();
        const RigImage before(*rig);
        User::log.clear();
        rig->SetKey(time, nullptr, 0, 0, 0);
        ExpectSame(before, RigImage(*rig));
        ASSERT_EQ(User::log.size(), 1u) << said;
        EXPECT_NE(User::log[0].text.find(said), std::string::npos) << User::log[0].text;
    }
    record.figureMode = 0;
    EXPECT_EQ(rig->SetKey(record.footsteps.GetEndTime(), nullptr, 0, 0, 0), 1) << "the last moment counts";
    EXPECT_EQ(User::log.size(), 1u);
}

// A layer's key that adds nothing, between two that do.
TEST_F(PartKeying, SnapsALayerToTheOnesBelow) {
    rig = &MakeRig({}, {0, 0, 100});
    EnterFigureMode(*rig);
    AddXtraChain(*rig, 2, part::Horizontal, 0);
    ExitFigureMode(*rig, false);
    SkeletonRecord& base = *rig->records.record;
    base.freeForm = base.footsteps.allFreeForm = 1;
    KeyAllParts(base, 0);
    SetLayerCount(base, 2);
    // From here on keys go to the upper layer. Its record is swapped in directly, so the cached
    // evaluation has to be marked invalid as well.
    rig->records.record = base.layerAbove;
    base.layerAbove->freeForm = base.layerAbove->footsteps.allFreeForm = 1;
    rig->evaluation.evalValid = 0;
    SetAnimating(1);
    for (int part : {XtraIndexToId(0), int(part::Spine), int(part::Horizontal)}) {
        INode* node = rig->GetNode(part, 0);
        SCOPED_TRACE(node->Name());
        // The base is keyed at time 0 alone, so its pose doesn't change with time and the one read
        // here can be compared with frames 10 and 20. The body comes last, since turning it moves
        // the other parts.
        const Matrix3 below = node->WorldMatrix(0);
        core->Select(node);
        for (int frame : {0, 20}) {
            core->SetTime(frame * FRAME, 0);
            ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{0, 0, 25}}));
            if (part == part::Horizontal) {
                ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{5, 6, 7}}));
            }
        }
        core->SetTime(10 * FRAME, 0);
        EXPECT_FALSE(node->WorldMatrix(10 * FRAME).Equals(below, 0.1f));
        // The turns keyed at 0 and 20 also show at frame 10, between them. The snap key takes
        // effect at the current time, frame 10, and cancels the layer there, while the key at 20
        // keeps its turn.
        rig->SetSnapKey(0, node);
        EXPECT_TRUE(node->WorldMatrix(10 * FRAME).Equals(below, 0.01f));
        EXPECT_FALSE(node->WorldMatrix(20 * FRAME).Equals(below, 0.1f));
    }
}

}  // namespace
