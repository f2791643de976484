/*
 * Checks limb keys from two sides: what evaluation makes of them between the keys, and what upkeep
 * does to the list, such as aligning quaternion signs, marking kinds, setting tangents, splicing
 * and cutting. The LimbKeys fixture holds a standing figure and adds keys one second apart, so at
 * first a key's time in seconds equals its index. Records and track keys run side by side under
 * the same index, and the tests look at both after an edit.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_splicing.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kSecond = 4800;

// A figure whose limbs have keys, one a second.
class LimbKeys : public testing::Test {
  protected:
    LimbKeyRecord& AddKey(LimbRecord& limb, const LimbKeyRecord& pose = {}) {
        if (!limb.keys.track) limb.keys.track = NewKeyTrack(4, true, 0, 0, 0);
        const int i = limb.keys.track->GetNumKeys();
        limb.keys.InsertKey(pose, i, i * kSecond);
        // The reference points into the list; callers are done with it before they add another
        // key, which may move the records.
        return limb.keys.records.Edit(limb.keys.records.size() - 1);
    }

    // Phases of a leg's keys, for instance "0012330".
    void AddPhases(LimbKeyList& list, const char* phases) {
        list.records.clear();
        list.track = NewKeyTrack(3, true, 0, 0, 0);
        for (int i = 0; phases[i]; ++i) {
            LimbKeyRecord key;
            key.footstepPhase = phases[i] - '0';
            // The knee angle serves as a label: it is the key's first index, which KeysOf reads
            // back after splices and cuts have renumbered the list.
            key.joint[ElbowOrKnee] = float(i);
            list.InsertKey(key, i, i * kSecond);
        }
    }

    std::vector<int> KeysOf(const LimbKeyList& list) {
        std::vector<int> keys;
        for (const LimbKeyRecord& key : list.records) keys.push_back(int(key.joint[ElbowOrKnee]));
        return keys;
    }

    std::vector<int> SecondsOf(const LimbKeyList& list) {
        std::vector<int> seconds;
        for (const Key& key : list.track->keys) seconds.push_back(key.time / kSecond);
        return seconds;
    }

    // The two limbs below refer into this figure, so it has to be declared before them. A test
    // that puts another figure here must reach the limbs through it, as the first one does.
    std::unique_ptr<SkeletonRecord> figure = StandingFigure();
    LimbRecord& arm = figure->arms[0];
    LimbRecord& leg = figure->legs[0];
};

TEST_F(LimbKeys, SteadyAnglesGiveASteadyMotionInBothModes) {
    for (int mode : {0, 1})
        for (int order : {0, 3, 5}) {
            figure = StandingFigure();
            for (LimbRecord* limb : {&figure->arms[0], &figure->legs[0]}) {
                for (int i = 0; i < 5; ++i) {
                    LimbKeyRecord pose;
                    pose.joint[ElbowOrKnee] = 1 + 0.3f * float(i);
                    pose.clavicle[0] = 0.1f * float(i);
                    pose.clavicle[1] = 0.2f - 0.15f * float(i);
                    pose.ikSpace = 2;
                    pose.ikBlend = 1;
                    // The values are linear in time, so evaluation between the inner keys has to
                    // give the line itself: at t = 2 the pivot is (10, 3, 6).
                    pose.firstPivot = {5.0f * float(i), 7 - 2.0f * float(i), 3.0f * float(i), 1};
                    pose.ikTarget = pose.firstPivot;
                    AddKey(*limb, pose);
                }
                limb->keys.track->SetTangentMode(mode, true);
                limb->keys.eulerMode = mode;
                limb->keys.eulerOrder = order;
                const int part = GetLimbPartId(*figure, *limb);
                // Mode 1 works with tangents stored in the track, which are computed once all keys
                // are in place.
                if (mode) RecomputePartTangents(*figure, part, false);
                for (double t = 1; t <= 3; t += 0.125) {  // ends are eased
                    SCOPED_TRACE(testing::Message() << "part " << part << ", order " << order << " at " << t);
                    const int time = int(t * kSecond);
                    EvaluateLimbAtTime(*figure, *limb, time);
                    EXPECT_NEAR(limb->current.joint[ElbowOrKnee], 1 + 0.3 * t, 1e-3);
                    float clavicle[2];
                    InterpolateLimbKeyScalars(limb->keys, time, clavicle);
                    if (part == part::RightArm) {
                        EXPECT_NEAR(clavicle[0], 0.1 * t, 1e-3);
                        EXPECT_NEAR(clavicle[1], 0.2 - 0.15 * t, 1e-3);
                    }
                    Point target, pivot;
                    EXPECT_TRUE(EvaluateLimbTargetAtTime(*figure, *limb, time, target, pivot));
                    const Vec expected = {float(5 * t), float(7 - 2 * t), float(3 * t)};
                    EXPECT_LT(Distance(pivot, expected), 0.01);
                    EXPECT_LT(Distance(target, expected), 0.01);
                }
            }
        }
}

TEST_F(LimbKeys, AStretchedArmDoesntBendBackwards) {
    // A smooth curve through 1, pi, pi, 1 would rise above pi between the middle keys, and the
    // elbow would bend the wrong way.
    for (const float bend : {1.0f, kPi, kPi, 1.0f}) AddKey(arm).joint[ElbowOrKnee] = bend;
    for (int time = kSecond; time <= 2 * kSecond; time += kSecond / 8) {
        EvaluateLimbAtTime(*figure, arm, time);
        EXPECT_NEAR(arm.current.joint[ElbowOrKnee], kPi, 1e-5) << time;
    }
}

TEST_F(LimbKeys, OnlyKeysInOneSpaceHoldTheLimbBetweenThem) {
    for (int space : {2, 0, 0, 2, 2}) {
        LimbKeyRecord& key = AddKey(leg);
        key.ikSpace = space;
        key.ikBlend = 1;
    }
    // The limb is held between two keys that share a space. Keys 0 and 1 have spaces 2 and 0, so
    // one tick after key 0 the blend is gone; keys 1 and 2 both have 0, and it stays. On a key its
    // own blend counts, and after the last key that one goes on.
    for (auto [time, blend] : {std::pair{0, 1.0f},
                               {1, 0.0f},
                               {kSecond - 1, 0.0f},
                               {kSecond, 1.0f},
                               {kSecond + 1, 1.0f},
                               {2 * kSecond + 1, 0.0f},
                               {3 * kSecond + 99, 1.0f},
                               {9 * kSecond, 1.0f}}) {
        EvaluateLimbAtTime(*figure, leg, time);
        EXPECT_NEAR(leg.current.ikBlend, blend, 1e-5) << time;
    }
}

TEST_F(LimbKeys, APivotIsKeptFromTheFormerKeyOrReachedByItsOwnPath) {
    for (int i = 0; i < 2; ++i) {
        LimbKeyRecord& key = AddKey(leg);
        key.ikSpace = 2;
        key.ikBlend = 1;
        key.firstPivot = {10 + 90.0f * float(i), 0, 0, 1};
        key.secondPivot = {20, 0, 0, 1};
    }
    const auto pivotAfterHalfTheWay = [this] {
        Point target, pivot;
        EvaluateLimbTargetAtTime(*figure, leg, kSecond / 2, target, pivot);
        return pivot.x;
    };
    EXPECT_NEAR(pivotAfterHalfTheWay(), 55, 1e-3);
    leg.keys.records.Edit(1).solePivot = 2;
    // With another point of the sole at key 1, the path leads to that key's second pivot instead
    // of its first: (10 + 20) / 2 = 15, where it was (10 + 100) / 2 = 55.
    EXPECT_NEAR(pivotAfterHalfTheWay(), 15, 1e-3) << "towards the place that the former pivot has at the key";
    leg.keys.records.Edit(1).ikJoinedPivot = 1;
    // A joined key keeps the pivot of the one before, so it stays at 10.
    EXPECT_NEAR(pivotAfterHalfTheWay(), 10, 1e-3);
}

TEST_F(LimbKeys, LinksWithKeysOfTheirOwnMoveByThese) {
    for (int i = 0; i < 3; ++i) AddKey(arm).joint[ElbowOrKnee] = float(i * i);
    SetSeparateTracks(*figure, part::RightArm, true);
    arm.keys.track->SetNumLinkTracks(5);
    arm.keys.track->SetSeparateTracks(true);
    EvaluateLimbAtTime(*figure, arm, kSecond);
    EXPECT_NEAR(arm.current.joint[ElbowOrKnee], 1, 1e-5);
    constexpr int kForearm = 2;
    // The angles are 0, 1 and 4. Without this link's key at second 1, the line from 0 to 4 passes
    // 2 there.
    arm.keys.DeleteKeyLinks(1, LinkTrackBit(kForearm));
    EvaluateLimbAtTime(*figure, arm, kSecond);
    EXPECT_NEAR(arm.current.joint[ElbowOrKnee], 2, 1e-5) << "half-way between the keys that are left";
}

TEST_F(LimbKeys, WithoutKeysNothingIsWritten) {
    arm.current.joint[ElbowOrKnee] = 1.25f;
    EvaluateLimbAtTime(*figure, arm, 0);
    EXPECT_EQ(arm.current.joint[ElbowOrKnee], 1.25f);
    // The values are arbitrary; the w of 4 shows at the end that the refusing calls have left
    // their output alone.
    Point end = {1, 2, 3, 4}, pivot = end;
    KeySegment segment;
    EXPECT_FALSE(EvaluateLimbEndAtTime(*figure, arm, 0, end));
    EXPECT_FALSE(EvaluateLimbTargetAtTime(*figure, arm, 0, end, pivot));
    EXPECT_FALSE(InterpolateLimbEndAtKeyIndex(arm, 0, end));
    EXPECT_FALSE(GetLimbKeySegment(*figure, part::RightArm, 0, &segment));
    EXPECT_FALSE(IsLimbKeyBodySpaceAtTime(*figure, arm, 0));
    EXPECT_FALSE(ComputeLimbPivotTangents(arm.keys, 0, 5, TangentSides::Both, true));
    EXPECT_EQ(end.w, 4);
}

TEST_F(LimbKeys, RotationsAreAlignedInAWindow) {
    struct Case {
        int first, last, from, to;  // the keys whose sign follows the one before
    };
    // A window that begins before the first key aligns keys 1 to 5, whether it ends at 2 or at 99.
    // One that runs past the last key aligns 15 to 19, and one inside, 4 to 6, reaches one key
    // further, to 7. From 0 to 0 nothing is aligned, which the empty range 1 to 0 says.
    for (const Case& c : {Case{-1, 2, 1, 5}, {3, 30, 15, 19}, {4, 6, 5, 7}, {0, 0, 1, 0}, {-5, 99, 1, 5}}) {
        leg.keys = LimbKeyList();
        for (int i = 0; i < 20; ++i) {
            LimbKeyRecord& key = AddKey(leg);
            // The odd keys are negated below, so at first no two neighbours agree in sign.
            if (i % 2 == 0) continue;
            for (float* q :
                 {key.upperRotation.Floats(), key.pose.rotation.Floats(), key.pose.orientation.Floats(),
                  key.pose.digits[4].links[3].derivedRotation.Floats()})
                Store(-LoadRotation(q), q);
        }
        leg.keys.EnforceQuatContinuityNear(c.first, c.last);
        leg.keys.EnforceLinkQuatContinuityInRange(c.first, c.last);
        for (int i = 1; i < 20; ++i) {
            const LimbKeyRecord &former = leg.keys.records[i - 1], &key = leg.keys.records[i];
            const bool follows = i >= c.from && i <= c.to;
            const bool isBehind = i == c.to + 1;  // its sign depends on the window's last
            // For the window 4 to 6, keys 5 to 7 take the sign of key 4. Key 8 was not negated to
            // begin with and so agrees without having been aligned, which tells nothing.
            if (isBehind) continue;
            for (auto [a, b] : {std::pair{former.upperRotation, key.upperRotation},
                                {former.pose.orientation, key.pose.orientation},
                                {former.pose.digits[4].links[3].derivedRotation,
                                 key.pose.digits[4].links[3].derivedRotation}})
                EXPECT_EQ(a.w == b.w, follows) << c.first << " to " << c.last << ": " << i;
        }
        // The calls without a window have to give the whole list the sign of the first key.
        leg.keys.EnforceQuatContinuity();
        leg.keys.EnforceLinkQuatContinuity();
        for (const LimbKeyRecord& key : leg.keys.records) {
            EXPECT_EQ(key.upperRotation.w, leg.keys.records[0].upperRotation.w);
            EXPECT_EQ(key.pose.rotation.w, leg.keys.records[0].pose.rotation.w);
        }
    }
}

TEST_F(LimbKeys, OfTwoTheSecondIsAlignedToo) {
    for (int i = 0; i < 2; ++i) AddKey(leg);
    LimbKeyRecord& key = leg.keys.records.Edit(1);
    key.upperRotation = -key.upperRotation;
    key.pose.rotation = -key.pose.rotation;
    leg.keys.EnforceQuatContinuityNear(-1, 3);
    leg.keys.EnforceLinkQuatContinuityInRange(-1, 3);
    EXPECT_EQ(key.upperRotation.w, 1);
    EXPECT_EQ(key.pose.rotation.w, 1);
}

TEST_F(LimbKeys, AreMarkedByHowTheyHoldTheLimb) {
    struct Case {
        int space;
        float blend;
        int joined, kind;
    };
    // Space 2 gives kind 1, or 2 when joined; space 0 with some blend gives 3; space 1 gives 0
    // even at full blend. A blend of 0.00005 counts as none, 0.001 as some.
    const Case cases[] = {{0, 0, 0, 0},      {0, 0.5f, 1, 3}, {2, 0.00005f, 1, 0},
                          {2, 0.001f, 0, 1}, {2, 1, 1, 2},    {1, 1, 1, 0}};
    for (const Case& c : cases) {
        LimbKeyRecord& key = AddKey(leg);
        key.ikSpace = c.space;
        key.ikBlend = c.blend;
        key.ikJoinedPivot = c.joined;
        leg.keys.track->keys.Edit(leg.keys.track->keys.size() - 1).footstepLocked = 1;
    }
    UpdateLimbKeyTypes(leg.keys);
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(leg.keys.track->keys[i].ikKind, cases[i].kind) << i;
        EXPECT_EQ(leg.keys.track->keys[i].footstepLocked, 0);
    }
}

TEST_F(LimbKeys, PivotTangentsAreLevelAtPeaksAndKeepTheDirectionOfCustomOnes) {
    for (float x : {0.0f, 30.0f, 10.0f}) {
        LimbKeyRecord& key = AddKey(leg);
        key.ikSpace = 2;
        key.firstPivot = {x, 0, 0, 1};
    }
    KeyTrack& track = *leg.keys.track;
    EXPECT_FALSE(ComputeLimbPivotTangents(leg.keys, 0, 2, TangentSides::Both, true)) << "keeps none";
    track.SetTangentMode(1, true);
    track.keys.Edit(1).tangents.inType = 5;
    track.keys.Edit(1).tangents.outType = 4;
    // The handle reaches back three seconds, but just one second lies before the key. It is cut to
    // 0.33 * 4800 = 1584 and keeps its slope, so 77 shrinks to about 8.5.
    track.keys.Edit(1).tangents.inHandle[0][0] = -3 * kSecond;  // drawn when there was more room
    track.keys.Edit(1).tangents.inHandle[0][1] = 77;
    EXPECT_TRUE(ComputeLimbPivotTangents(leg.keys, 1, 1, TangentSides::Both, false));
    const auto& drawn = track.keys[1].tangents.inHandle[0];
    EXPECT_NEAR(drawn[0], -0.33 * kSecond, 1);
    EXPECT_NEAR(drawn[1] / drawn[0], -77.0 / (3 * kSecond), 1e-6);
    // At 30 the key lies above both neighbours, 0 and 10, so the outgoing side, which is not
    // custom, is level.
    EXPECT_EQ(track.keys[1].tangents.outHandle[0][1], 0);
    // The length is 0.33 of the straight way to the next key, 4800 in time and 20 in value.
    EXPECT_NEAR(track.keys[1].tangents.outHandle[0][0], 0.33 * std::hypot(kSecond, 20), 0.01);
    EXPECT_EQ(track.keys[2].tangents.inHandle[0][1], 0)
        << "the neighbours are level too, at the ends of the path";

    // Two keys at one time leave no slope to divide by.
    track.SetKeyTime(2, kSecond);
    track.keys.Edit(1).tangents.inType = track.keys.Edit(1).tangents.outType = 0;
    ComputeLimbPivotTangents(leg.keys, 0, 2, TangentSides::Both, false);
    for (const Key& key : track.keys)
        for (int c = 0; c < 3; ++c)
            EXPECT_TRUE(std::isfinite(key.tangents.inHandle[c][1] + key.tangents.outHandle[c][1]));
}

TEST_F(LimbKeys, AreSplicedWhereAStepBegins) {
    LimbKeyList source, walk;
    AddPhases(source, "3012");
    struct Case {
        const char* phases;
        int time;
        std::vector<int> keys;
    };
    // The source touches down at its key 1. Spliced in at second 4, that key lands on 5 and takes
    // the place of the walk's touch-down at 4 and all that follows. At second 2 it lands on 3, so
    // the walk keeps just its keys 0 to 2.
    for (const Case& c : {Case{"0123012", 4, {0, 1, 2, 3, 1, 2, 3}},  // on a touch-down
                          {"0123012", 2, {0, 1, 2, 1, 2, 3}},  // at the next one, which now comes earlier
                          {"012", 1, {0, 1, 1, 2, 3}},         // the last step
                          {"01", 9, {0, 1, 0, 1, 2, 3}},       // behind all keys comes the one in the air too
                          {"", 2, {0, 1, 2, 3}}}) {
        AddPhases(walk, c.phases);
        SpliceLimbKeysAt(source, walk, c.time * kSecond);
        EXPECT_EQ(KeysOf(walk), c.keys) << c.phases;
        EXPECT_EQ(SecondsOf(walk).back(), 3 + c.time);
        EXPECT_EQ(walk.track->GetNumKeys(), int(walk.records.size()));
    }
    AddPhases(walk, "01");
    SpliceLimbKeysAt(source, walk, 9 * kSecond);
    EXPECT_EQ(walk.records[1].footstepPhase, 2) << "the foot that stood at the end lifts off";
}

TEST_F(LimbKeys, StretchesAreCutOutAndAppended) {
    LimbKeyList walk, part;
    AddPhases(walk, "01230123");
    part.track = NewKeyTrack(3, true, 0, 0, 0);
    // Key 3 comes out at second 1, so times count from the first of the three, 2. Key 2 lies right
    // on that start and is left out here; in the second call, with 0 as the middle time, it is
    // kept.
    ExtractLimbKeysInRange(walk, part, 2 * kSecond, 4 * kSecond, 6 * kSecond);
    EXPECT_EQ(KeysOf(part), (std::vector{3, 4, 5, 6})) << "without the end of the step before";
    EXPECT_EQ(SecondsOf(part), (std::vector{1, 2, 3, 4}));
    ExtractLimbKeysInRange(walk, part, 2 * kSecond, 0, 3 * kSecond);
    EXPECT_EQ(KeysOf(part), (std::vector{2, 3}));

    const Vec offset = {10, 0, -3};
    part.records.Edit(0).firstPivot = {1, 2, 3, 1};
    // The offset is added to target and pivot alike: 0 + 10 for the target's x, and 3 - 3 = 0 for
    // the pivot's z.
    AppendLimbKeysShifted(walk, part, offset);
    EXPECT_EQ(KeysOf(walk), (std::vector{0, 1, 2, 3, 4, 5, 6, 7, 2, 3}));
    const LimbKeyRecord& appended = walk.records[8];
    EXPECT_EQ(appended.ikTarget.x, 10);
    EXPECT_EQ(appended.firstPivot.z, 0) << "the foot is held where its target is";
    EXPECT_GT(walk.track->keys[8].time, 7 * kSecond);
}

TEST_F(LimbKeys, AHeldLimbLosesTheKeysOfAllItsLinksAtOnce) {
    SetSeparateTracks(*figure, part::RightArm, true);
    for (int i = 0; i < 3; ++i) AddKey(arm).ikBlend = i == 1 ? 1 : 0;
    arm.keys.track->SetNumLinkTracks(5);
    arm.keys.track->SetSeparateTracks(true);
    // The middle key holds the limb and goes as a whole. The last one loses a single link: 0b11011
    // is five tracks without number 2.
    ClearLimbLinkKeys(*figure, part::RightArm, LinkTrackBit(2));
    EXPECT_EQ(SecondsOf(arm.keys), (std::vector{0, 2}));
    EXPECT_EQ(arm.keys.track->keys[1].linkTracks.Bits(), 0b11011u);
    arm.keys.track->SetSeparateTracks(false);
    // With the tracks joined again one link stands for all of them, so the remaining keys go
    // entirely.
    ClearLimbLinkKeys(*figure, part::RightArm, LinkTrackBit(2));
    EXPECT_TRUE(arm.keys.records.empty());
}

}  // namespace
}  // namespace kavel
