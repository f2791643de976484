// Known faults in a clean walk: they are found, and no others; they are mended, and what was clean stays.
#include <algorithm>
#include <ctime>
#include <map>
#include <set>

#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/key_writers.h"
#include "kavel/workbench/sample_arrays.h"
#include "kavel/workbench/workbench_interfaces.h"
#include "platform/host/core/progress.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/windows/timer.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

// Puts known faults into motion that was fine, has them found, and has them mended. The analyzer
// leaves marks that Marks collects as frames by node; the fixer's calls take no range and follow
// an analysis, while the filter's calls are given one and also work alone. Most tests compare
// rotations, places or how much these shake from before the fault, with it, and after the repair.
// Several also go back and forth through the undo steps, which have to match the repairs one by
// one. Keys in every frame are often set first, to keep a fault within the frames it is meant for.
constexpr int kHand = 3, kCalf = 1;
constexpr float kDegree = 0.0174533f;

using FoundMarks = std::map<std::string, std::set<int>>;  // frames by node

// The turn between them, in degrees.
float Apart(const Quat& a, const Quat& b) {
    // The vector part of a unit quaternion is as long as the sine of half the angle. Doubled and
    // divided by kDegree it gives degrees, a little low for large turns: 35 degrees read as 34.5.
    // Near zero it is more exact than an arc cosine, and the sign of the quaternion doesn't
    // matter.
    const Quat turn = Inverse(a) * b;
    return 2 * Length(Point3(turn.x, turn.y, turn.z)) / kDegree;
}

// Gives the tests the workbench's three interfaces and one rig. The rig is null until a test makes
// one, and range is filled by MakeWalk alone, so Rotations and Turn need MakeWalk first. Tests
// that make another rig bring their own interval.
class Repairs : public RigTest {
  protected:
    void MakeWalk() {
        rig = &MakeWalkingRig(8);
        rig->GetCurrentRange(range);
    }

    NodeTab AllNodes() {
        NodeTab nodes;
        for (const RigTreeNode& found : CollectRigNodesOfMaster(*rig)) {
            INode* node = found.node;
            nodes.Append(1, &node);
        }
        return nodes;
    }
    NodeTab NodeOf(int part, int link) {
        INode* node = rig->GetNode(part, link);
        NodeTab nodes;
        nodes.Append(1, &node);
        return nodes;
    }
    KavSlaveControl& TrackOf(int part, int link) { return *GetPartController(*rig, part, link); }

    // A node gets an entry when its first result is inserted, so nodes without results are missing
    // altogether. That is why a walk without faults equals an empty FoundMarks.
    FoundMarks Marks() {
        FoundMarks marks;
        for (INode* node : AllNodes()) {
            for (const int t : analyzer.GetResults(node)) marks[node->Name()].insert(t / frame);
        }
        return marks;
    }

    std::vector<Quat> Rotations(int part, int link) {
        QuatTime samples;
        // The call gets a copy, so range stays the same whatever becomes of the argument.
        Interval all = range;
        samples.SampleRange(TrackOf(part, link), nullptr, all, 0, 1);
        return samples.samples;
    }
    void Turn(int part, int link, int atFrame, float degrees) {
        // The samples start at the first frame of the range, not at frame 0, so atFrame has to lie
        // within the range. If that began at frame 10, frame 40 would be sample 30.
        const Quat now = Rotations(part, link)[atFrame - range.Start() / frame];
        SetRotationKeyAtTime(atFrame * frame, now * QFromAngAxis(degrees * kDegree, Point3(0, 0, 1)),
                             TrackOf(part, link));
    }

    IAnalyzer& analyzer = static_cast<IAnalyzer&>(*GetCOREInterface(ANALYZER_INTERFACE));
    IFixer& fixer = static_cast<IFixer&>(*GetCOREInterface(FIXER_INTERFACE));
    IFilter& filter = static_cast<IFilter&>(*GetCOREInterface(FILTER_INTERFACE));
    const int frame = GetTicksPerFrame();
    KavMaster* rig = nullptr;
    Interval range;
};

TEST_F(Repairs, FindASpikeAndAShakingHandAndCalmThem) {
    MakeWalk();
    const std::string left = rig->GetNode(part::LeftArm, kHand)->Name(),
                      right = rig->GetNode(part::RightArm, kHand)->Name();
    NodeTab all = AllNodes(), leftHand = NodeOf(part::LeftArm, kHand),
            rightHand = NodeOf(part::RightArm, kHand);
    // With a key in every frame, a turn at one frame leaves its neighbours alone, and the marks
    // can be compared frame by frame.
    filter.keyPerFrame(leftHand);
    filter.keyPerFrame(rightHand);
    // The walk without faults goes first, with the keys already set and the same limit of 2 as
    // below. Marks here would make the later ones worthless.
    analyzer.DoSpikeDetectorAnalysis(all, range, 2);
    EXPECT_EQ(Marks(), FoundMarks());

    const std::vector<Quat> cleanLeft = Rotations(part::LeftArm, kHand),
                            cleanRight = Rotations(part::RightArm, kHand);

    Turn(part::RightArm, kHand, 40, 35);
    std::set<int> shakingFrames;
    // Twelve frames, 90 to 101, turn by 6 degrees one way and the other, which makes 12 from one
    // frame to the next.
    for (int f = 90; f < 102; ++f) {
        Turn(part::LeftArm, kHand, f, f % 2 ? 6 : -6);
        shakingFrames.insert(f);
    }
    const std::vector<Quat> shakingLeft = Rotations(part::LeftArm, kHand);
    analyzer.DoSpikeDetectorAnalysis(all, range, 2);
    const FoundMarks faults = {{left, shakingFrames}, {right, {40}}};
    EXPECT_EQ(Marks(), faults);

    constexpr int kWidth = 9;
    // The marked key at frame 40 goes, and the hand passes there between its neighbours. That is
    // close to the clean walk but not the same, hence the wider limit of 0.1 for this frame.
    fixer.DoRemoveKeys(rightHand, 0, 0);
    fixer.DoAngBlurring(leftHand, kWidth, 1);
    const std::vector<Quat> calmLeft = Rotations(part::LeftArm, kHand),
                            calmRight = Rotations(part::RightArm, kHand);
    for (int f = 0; f < int(cleanLeft.size()); ++f) {
        SCOPED_TRACE(testing::Message() << "frame " << f);
        // A blur of width 9 reaches four frames to either side, so frames 86 to 105 may differ by
        // up to a degree. Beyond them the hand must be as it was.
        const bool isNear = f >= 90 - kWidth / 2 && f <= 101 + kWidth / 2;
        EXPECT_LT(Apart(cleanLeft[f], calmLeft[f]), isNear ? 1 : 0.01f);
        EXPECT_LT(Apart(cleanRight[f], calmRight[f]), f == 40 ? 0.1f : 0.01f);
    }

    // One step for each.
    theHold.Undo();
    const std::vector<Quat> undone = Rotations(part::LeftArm, kHand);
    for (size_t f = 0; f < undone.size(); ++f) EXPECT_LT(Apart(undone[f], shakingLeft[f]), 0.01f);
    // The blur was last and is undone first. The marks are those of the fault again, while the
    // right hand is still mended.
    EXPECT_EQ(Marks(), faults);
    EXPECT_LT(Apart(Rotations(part::RightArm, kHand)[40], cleanRight[40]), 0.1f);
    theHold.Undo();
    // The second step back brings the spike of 35 degrees in again; the two calls of Redo then
    // mend both hands once more.
    EXPECT_GT(Apart(Rotations(part::RightArm, kHand)[40], cleanRight[40]), 30);
    theHold.Redo();
    theHold.Redo();
    EXPECT_LT(Apart(Rotations(part::LeftArm, kHand)[95], calmLeft[95]), 0.01f);
}

TEST_F(Repairs, OfScriptsCalmAHandWhateverTheWorkbenchShows) {
    constexpr int kFirst = 60, kLast = 80, kForearm = 2;
    const auto shaking = [&] {  // what it changes its speed by, over all frames
        std::vector<Point3> places;
        for (int f = kFirst - 5; f <= kLast + 5; ++f)
            places.push_back(rig->GetNode(part::LeftArm, kHand)->WorldMatrix(f * frame).Translation());
        // Adds up the second differences of the places, which are zero for steady motion. A shake
        // of 2.5 up and down gives 2.5 + 5 + 2.5 = 10 per frame, about 200 over the 21 frames,
        // which is why more than 100 is expected.
        float sum = 0;
        for (size_t i = 2; i < places.size(); ++i)
            sum += Length(places[i] - places[i - 1] * 2 + places[i - 2]);
        return sum;
    };
    for (const int shown : {CURVES_ROTATION, CURVES_POSITION}) {
        MakeWalk();
        NodeTab hand = NodeOf(part::LeftArm, kHand), forearm = NodeOf(part::LeftArm, kForearm);
        filter.keyPerFrame(hand);
        const float clean = shaking();
        for (int f = kFirst; f <= kLast; ++f) {
            const Point3 place = hand[0]->WorldMatrix(f * frame).Translation();
            rig->SetKavelPosition(place + Point3(0, 0, f % 2 ? 2.5f : -2.5f), f * frame, hand[0], true);
        }
        const float shaken = shaking();
        EXPECT_GT(shaken, clean + 100);
        // This state is shared with the workbench and not part of the rig. It is set just around
        // the blur, which must do the same for either kind, and goes back to rotation before the
        // elbow is tried.
        curveDisplay.curveKind = shown;
        filter.posBlurring(hand, 9, 1, range);
        curveDisplay.curveKind = CURVES_ROTATION;
        EXPECT_LT(shaking(), clean + 0.05f * shaken);

        // An elbow keeps an angle, which filters of angles take as well.
        for (int f = kFirst; f <= kLast; ++f)
            SetValueKeyAtTime(f * frame, Point3(0, 0, f % 2 ? 5 : -5), TrackOf(part::LeftArm, kForearm),
                              false, true);
        // The elbow's value went 5 up and down around its own, and the hand at the end of the arm
        // shows it. The limits below are measured against this shake, not the first.
        const float bending = shaking();
        EXPECT_GT(bending, clean + 50);
        analyzer.DoNoiseDetectorAnalysis(forearm, range, 1, true, 0, nullptr);
        EXPECT_GE(Marks()[forearm[0]->Name()].size(), size_t(kLast - kFirst));
        filter.angBlurring(forearm, 9, 1, range);
        EXPECT_LT(shaking(), clean + 0.1f * bending);
    }
}

TEST_F(Repairs, FindAndCalmATremblingHandInEveryUnitAndEulerAngles) {
    constexpr int kFirst = 20, kLast = 30, kEnd = 60;
    // The second rig is a hundredth of the size and trembles by a hundredth as much; the third
    // keeps Euler angles. All three have to meet the same limits.
    for (const auto& [unit, order] : {std::pair(1.0f, kQuaternions), {0.01f, kQuaternions}, {1.0f, 0}}) {
        rig = &MakeRig({.height = 180 * unit});
        if (order != kQuaternions) SetRotationMode(*rig->records.record, order);
        NodeTab hand = NodeOf(part::LeftArm, kHand);
        // Two keys at the ends give keyPerFrame a stretch to fill and a hand that stands still in
        // it.
        for (const int f : {0, kEnd}) TrackOf(part::LeftArm, kHand).AddNewKey(f * frame, 0);
        filter.keyPerFrame(hand);
        // Divided by the unit, so that heights on the small rig compare with the same numbers as
        // on the large one.
        const auto heightAt = [&](int f) { return hand[0]->WorldMatrix(f * frame).Translation().z / unit; };
        const float still = heightAt(0);
        for (int f = kFirst; f <= kLast; ++f) {
            const Point3 place = hand[0]->WorldMatrix(f * frame).Translation();
            rig->SetKavelPosition(place + Point3(0, 0, f % 2 ? 0.1f : -0.1f) * unit, f * frame, hand[0],
                                  true);
        }
        // Makes sure the tremble of 0.1 reached the hand. Frame 25 is odd, so it should be above
        // its place, and the fix has to bring it back to within a tenth of that.
        EXPECT_GT(std::abs(heightAt(kFirst + 5) - still), 0.05f);
        Interval all(0, kEnd * frame);
        analyzer.DoNoiseDetectorAnalysis(hand, all, 1, false, 0, nullptr);
        EXPECT_GE(Marks()[hand[0]->Name()].size(), size_t(kLast - kFirst));
        fixer.DoPosBlurring(hand, 9, 1);
        EXPECT_LT(std::abs(heightAt(kFirst + 5) - still), 0.01f);
    }
}

// The body stands still before its first key, but not because it would slow down there.
TEST_F(Repairs, LeaveTheEndsOfAWayWhereTheyAre) {
    MakeWalk();
    NodeTab body = NodeOf(part::Horizontal, 0);
    const auto place = [&](int t) { return body[0]->WorldMatrix(t).Translation(); };
    const Point3 start = place(range.Start()), end = place(range.End());
    analyzer.DoNoiseDetectorAnalysis(body, range, 0.1f, false, 0, nullptr);
    // The low limit of 0.1 marks something even in a clean walk. Without marks the fixer would
    // have nothing to do, and unmoved ends would prove nothing.
    ASSERT_GT(Marks().size(), 0u);
    fixer.DoPosBlurring(body, 9, 1);
    // The first pass looks at what the fixer left. The second filters that result once more, and
    // both compare with the ends of the untouched walk.
    for (const bool isFiltered : {false, true}) {
        if (isFiltered) filter.posBlurring(body, 9, 1, range);
        EXPECT_LT(Length(place(range.Start()) - start), 0.01f) << isFiltered;
        EXPECT_LT(Length(place(range.End()) - end), 0.01f) << isFiltered;
    }
}

TEST_F(Repairs, CalmTheBodyOverItsFootsteps) {
    constexpr int kFirst = 60, kLast = 80;
    MakeWalk();
    NodeTab body = NodeOf(part::Horizontal, 0);
    filter.keyPerFrame(body);
    struct Sway {  // from frame to frame
        float aside = 0, degrees = 0;
    };
    // Finds the largest step aside and the largest turn between neighbouring frames, each on its
    // own, so they may come from different frames.
    const auto sway = [&] {
        Sway most;
        for (int f = kFirst; f < kLast; ++f) {
            const Matrix3 now = body[0]->WorldMatrix(f * frame), next = body[0]->WorldMatrix((f + 1) * frame);
            most.aside = std::max(most.aside, std::abs(next.Translation().y - now.Translation().y));
            most.degrees = std::max(most.degrees, Apart(Quat(now), Quat(next)));
        }
        return most;
    };
    for (int f = kFirst; f <= kLast; ++f) {
        // The body's place and its turn are tracks of their own, but both show in the one node
        // that is measured. Two units either way make 4 from frame to frame, and 4 degrees make 8;
        // the limits of 3.5 and 7 leave room for the walk itself.
        SetValueKeyAtTime(f * frame, Point3(0, f % 2 ? 2 : -2, 0), TrackOf(part::Horizontal, 0), false, true);
        Turn(part::Turn, 0, f, f % 2 ? 4 : -4);
    }
    EXPECT_GT(sway().aside, 3.5f);
    EXPECT_GT(sway().degrees, 7);
    // Places are calmed first and checked before the angles are touched, so a failure shows which
    // of the two filters it belongs to.
    filter.posBlurring(body, 9, 1, range);
    EXPECT_LT(sway().aside, 0.5f);
    filter.angBlurring(body, 9, 1, range);
    EXPECT_LT(sway().degrees, 1);
}

TEST_F(Repairs, OfARangeGoOverIntoWhatLiesAroundIt) {
    MakeWalk();
    NodeTab hand = NodeOf(part::RightArm, kHand), upperArm = NodeOf(part::RightArm, 1);
    filter.keyPerFrame(hand);
    // How suddenly the hand's way changes from one frame to the next.
    const auto worstJerk = [&] {
        // The second difference is large where the hand leaves its way suddenly. Frames 35 to 94
        // reach past both ends of the filtered part, where a filter that breaks off would leave a
        // jump.
        float worst = 0;
        const auto place = [&](int f) { return hand[0]->WorldMatrix(f * frame).Translation(); };
        for (int f = 35; f < 95; ++f)
            worst = std::max(worst, Length(place(f - 1) + place(f + 1) - place(f) * 2.0f));
        return worst;
    };
    const float before = worstJerk();
    Interval part(45 * frame, 75 * frame);  // where the arm is farthest ahead and behind
    for (const bool isTurned : {true, false}) {
        isTurned ? filter.angBlurring(upperArm, 25, 1, part) : filter.posBlurring(hand, 25, 1, part);
        EXPECT_LT(worstJerk(), before * 1.2f) << isTurned;
        // Both filters start from the same walk. If the step can't be undone, the second result
        // would mean nothing, so the test ends there.
        ASSERT_TRUE(theHold.Undo());
    }
}

TEST_F(Repairs, FindAKneeThatPopsAndOneThatIsPulledStraight) {
    MakeWalk();
    const std::string name = rig->GetNode(part::LeftLeg, kCalf)->Name();
    NodeTab all = AllNodes(), calf = NodeOf(part::LeftLeg, kCalf);
    filter.keyPerFrame(calf);
    analyzer.DoKneeWobbleAnalysis(all, range, 6, 1);
    EXPECT_EQ(Marks(), FoundMarks());

    // Where the knee is bent the most, it straightens for one frame.
    const auto knee = [this](int i) -> float& {
        // Gives the value in the leg's record itself, so that adding to it changes the key without
        // a key writer. The index is that of the key; the test uses it as the frame too, which
        // needs a key in every frame from frame 0 on.
        return rig->records.record->legs[1].keys.records.Edit(i).joint[ElbowOrKnee];
    };
    const int count = int(rig->records.record->legs[1].keys.records.size());
    int bent = 60;
    for (int i = 60; i < 90; ++i) {
        // A smaller value is a knee bent further. This keeps the index of the smallest from 60 to
        // 89.
        if (knee(i) < knee(bent)) bent = i;
    }
    knee(bent) += 10 * kDegree;
    analyzer.DoKneeWobbleAnalysis(all, range, 6, 1);
    EXPECT_EQ(Marks(), (FoundMarks{{name, {bent}}}));
    fixer.DoKneeWobbleFix(calf, 6.9f, 1);
    // The knee is mended by taking its key out, so that the ones beside it carry the motion. One
    // key less is in the record, and Undo brings it back.
    EXPECT_FALSE(TrackOf(part::LeftLeg, kCalf).HasKeyAt(bent * frame, 0));
    EXPECT_EQ(int(rig->records.record->legs[1].keys.records.size()), count - 1);
    analyzer.DoKneeWobbleAnalysis(all, range, 6, 1);
    EXPECT_EQ(Marks(), FoundMarks());
    theHold.Undo();
    EXPECT_EQ(int(rig->records.record->legs[1].keys.records.size()), count);

    analyzer.DoKneeExtensionAnalysis(all, range, 166);
    EXPECT_EQ(Marks().size(), 1u);
    EXPECT_GT(Marks()[name].size(), 5u);
    // The fix has to look at the leg at other times. Another part of the body shows whether the
    // rig was left at one of them.
    const Point3 hand = PlaceOf(rig->GetNode(part::LeftArm, kHand));
    fixer.DoKneeExtensionFix(calf, 166);
    EXPECT_LT(Length(PlaceOf(rig->GetNode(part::LeftArm, kHand)) - hand), 0.01f)
        << "the rig shows another time";
    // A tenth of a degree above the limit of the fix, so that a knee set to just 166 isn't marked
    // again through rounding.
    analyzer.DoKneeExtensionAnalysis(all, range, 166.1f);
    EXPECT_EQ(Marks(), FoundMarks());

    // With separate tracks the filter is expected to decline and say so in the prompt.
    rig->SetSeparateTracks(part::LeftLeg, 1);
    filter.DoKneeExtensionFilter(calf, 120, range);
    EXPECT_NE(CurrentPrompt().find("separate tracks"), std::string::npos) << "nothing is done";
}

// The whole work on a long track, in seconds of the processor.
double TimeToSmooth(IFilter& filter, NodeTab hand, KavSlaveControl& track, int frames) {
    const int frame = GetTicksPerFrame();
    // Lengthens the track to its last frame, as keyPerFrame is given no range. From 0 to 2500
    // there are then 2501 keys, as the count below asks.
    track.AddNewKey(frames * frame, 0);
    const std::clock_t start = std::clock();
    filter.keyPerFrame(hand);
    filter.angSmoothing(hand, 5, 1, Interval(0, frames * frame));
    EXPECT_EQ(track.NumKeys(), frames + 1);
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

TEST_F(Repairs, LeaveAWalkingFootWithoutJumps) {
    MakeWalk();
    constexpr int FOOT = 2;
    NodeTab foot = NodeOf(part::LeftLeg, FOOT), toe = NodeOf(part::LeftToes, 0);
    // Where it stands it stays.
    const auto expectToStandStill = [&](NodeTab& filtered) {
        std::vector<Point3> places;
        for (int f = 0; f <= 100; ++f) places.push_back(foot[0]->WorldMatrix(f * frame).Translation());
        filter.posBlurring(filtered, 9, 1, range);
        for (int f = 1; f <= 100; ++f) {
            // The foot may be smoothed while it moves. Frames are checked just where it had moved
            // by no more than 0.01 since the one before, as seen before the filter ran.
            if (Length(places[f] - places[f - 1]) > 0.01f) continue;
            EXPECT_LT(Length(foot[0]->WorldMatrix(f * frame).Translation() - places[f]), 0.1f) << f;
        }
    };
    expectToStandStill(toe);
    // Puts the walk back, so that the foot's own filter starts without the toe's changes.
    theHold.Undo();

    filter.angBlurring(foot, 9, 1, range);
    Tab<int> keys;
    TrackOf(part::LeftLeg, FOOT).KeyTimes(keys, range, 0);
    for (int i = 1; i < keys.Count(); ++i) {
        // Looks one tick before each key and at the key. So short a time allows hardly any way, so
        // a larger distance is a jump that whole frames could hide.
        const Point3 before = foot[0]->WorldMatrix(keys[i] - 1).Translation();
        EXPECT_LT(Length(foot[0]->WorldMatrix(keys[i]).Translation() - before), 0.2f) << keys[i];
    }

    // Whether its keys say so or just hold it there.
    expectToStandStill(foot);
    // Now each frame has a key set on the foot itself. The filter runs on what the earlier ones
    // left, and the places are read anew inside the call.
    for (int f = 0; f <= 100; ++f) rig->SetKey(f * frame, foot[0], 1, 1, 1);
    expectToStandStill(foot);
}

// Its links are filtered one after the other. In the air it goes as it would without footsteps.
TEST_F(Repairs, LetAFilteredLegTakeOffWithoutALeap) {
    MakeWalk();
    NodeTab leg;
    // The table that NodeOf returns lasts until the end of this statement, long enough for its
    // node to be appended.
    for (int link = 0; link < 3; ++link) leg.Append(1, &NodeOf(part::LeftLeg, link)[0]);
    filter.keyPerFrame(leg);
    std::vector<int> swings;
    for (int t = 0; t < range.End(); t += frame)
        if (rig->records.record->footsteps.GetPhaseAt(1, t) == InAir) swings.push_back(t);
    const auto smooth = [&] {
        std::vector<Point3> places;
        filter.advAngSmoothing(leg, 7, 1, range);
        for (int t : swings) places.push_back(leg[2]->WorldMatrix(t).Translation());
        return places;
    };
    const std::vector<Point3> onFootsteps = smooth();
    // Both runs have to start from the same keys. The free form is made just after this, or the
    // comparison would be with a leg that was smoothed twice.
    theHold.Undo();
    rig->ConvertToFreeForm(false);
    const std::vector<Point3> free = smooth();
    for (size_t i = 0; i < free.size(); ++i)
        EXPECT_LT(Length(onFootsteps[i] - free[i]), 0.1f) << swings[i] / frame;
}

// Of one link of a leg that stands and swings, and of a hand that can't always reach what it holds.
TEST_F(Repairs, LeaveMotionAsItIsWithAKeyInEveryFrame) {
    MakeWalk();
    rig->ConvertToFreeForm(false);
    rig->SetSeparateTracks(part::LeftLeg, 1);
    INode *hand = rig->GetNode(part::RightArm, kHand), *rail = AddBox("Rail", {0, 0, 0});
    {
        // The rail is keyed to where the hand goes by itself, but at frame 45 it is 80 units
        // aside, too far for the arm. There the hand is somewhere between reaching and being held.
        const AnimateScope animate(true);
        for (const auto& [f, away] : {std::pair(0, 0), {30, 0}, {45, 80}, {60, 0}, {100, 0}})
            rail->SetWorldMatrix(f * frame, TranslationMatrix(hand->WorldMatrix(f * frame).Translation() +
                                                              Point3(0, -float(away), 0)));
    }
    core->Select(hand);
    rig->SetOsObject(rail);
    KavSlaveControl& track = TrackOf(part::RightArm, kHand);
    // The hand's own keys go, so that the two planted ones at frames 0 and 80 are all that move
    // it.
    track.DeleteKeys(KEYS_ALL);
    for (int f : {0, 80}) rig->SetPlantedKey(f * frame, hand);

    const SeenMotion seen(*rig, 0, 100);
    NodeTab thigh = NodeOf(part::LeftLeg, 0), hands = NodeOf(part::RightArm, kHand);
    filter.keyPerFrame(thigh);
    filter.keyPerFrame(hands);
    ExpectScaled(SeenMotion(*rig, 0, 100), seen, 1, 0.1f);
    // With a key in every frame the hand has to keep its way without the rail, even where it
    // couldn't reach it.
    rig->SetOsObject(nullptr);
    ExpectScaled(SeenMotion(*rig, 0, 100), seen, 1, 0.1f);
}

// Where feet stand far apart it has come down to them. It did so once more at each new key, and fell by 6 cm,
// or by 50 where it runs.
TEST_F(Repairs, LeaveTheBodyAsHighAsItIsWithAKeyInEveryFrame) {
    constexpr float SAME = 2.5f;
    for (const auto& [gait, longer] : {std::pair{Walking, 20}, {Running, 0}}) {
        SCOPED_TRACE(gait);
        rig = &MakeRig();
        // A copy of the gait's settings, so that eight footsteps are set for this rig and not in
        // the shared ones.
        MultFprintParams row = *GetMultFprintParams(gait);
        row.numFootsteps = 8;
        rig->AddMultipleFootprints(row);
        FootprintTrack& footsteps = rig->records.record->footsteps;
        for (StepList& steps : footsteps.sideLists) steps.back().duration += longer * frame;
        // The last step on each side got longer, so the footsteps are put in order again before
        // the keys are made from them.
        footsteps.Rebuild();
        rig->NewFootprintKeys();
        footsteps.ClearSelection();
        NodeTab body = NodeOf(part::Vertical, 0);
        const auto look = [&] {
            std::vector<float> heights;
            for (int t = 0; t <= footsteps.GetEndTime(); t += frame)
                heights.push_back(body[0]->WorldMatrix(t).Translation().z);
            return heights;
        };
        const std::vector<float> before = look();
        filter.keyPerFrame(body);
        // One key per frame with both ends is one more than the number of frames: an end at frame
        // 200 needs 201.
        EXPECT_GT(TrackOf(part::Vertical, 0).NumKeys(), footsteps.GetEndTime() / frame);
        const std::vector<float> now = look();
        for (size_t i = 0; i < now.size(); ++i) EXPECT_NEAR(now[i], before[i], SAME) << "at frame " << i;
        core->ResetScene();
    }
}

TEST_F(Repairs, GoOverTenThousandFramesInTimeThatGrowsWithThem) {
    const auto timeFor = [this](int frames) {
        rig = &MakeMovingRig();
        return TimeToSmooth(filter, NodeOf(part::RightArm, kHand), TrackOf(part::RightArm, kHand), frames);
    };
    const double quarter = timeFor(2500);
    static int seen;
    // It has to be static because the timer takes a plain function, which can't capture. A static
    // keeps its value if the test runs again, so it is set back here.
    seen = 0;
    const auto watch = [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) {
        if (CurrentProgress().shown) seen = std::max(seen, CurrentProgress().percent);
    };
    const unsigned timer = timeSetEvent(1, 1, watch, 0, true);
    // Four times the frames should take about four times as long. Work that grows with the square
    // would take sixteen times, so a limit of eight tells them apart and leaves room for uneven
    // timing.
    EXPECT_LT(timeFor(10000), 8 * quarter);
    // The timer stops before its result is read. By then it must have seen the progress shown at
    // half or more, and the display must be gone.
    timeKillEvent(timer);
    EXPECT_GE(seen, 50);
    EXPECT_FALSE(CurrentProgress().shown);
}

}  // namespace
}  // namespace kavel
