
/*
 * Checks where keys go when footsteps are edited. Walk gives the right leg and the spine keys at
 * the same times and stamps each key with its time, so that LegKeyOf and SpineKeyOf can find it
 * again later. EditFootsteps records the places of the keys, makes the edit, applies the places
 * and rebuilds the track. Leg keys keep their place on or between the footsteps of their own foot,
 * spine keys theirs between the changes of either foot. A frame is 160 ticks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/footsteps.h"

namespace kavel {
namespace {

// A rig whose right leg and spine have keys at the same times.
class LegKeyTiming : public testing::Test {
  protected:
    // The lock is global, so it is cleared here for the tests that run after one that set it.
    ~LegKeyTiming() override { adaptLocks[AdaptLockTime] = 0; }

    // Starts over with new footsteps, tracks and keys, so a test may call it repeatedly. Equal
    // times are merged first, because a stamp has to belong to a single key.
    void Walk(const std::vector<TestStep>& steps, std::vector<int> times) {
        std::sort(times.begin(), times.end());
        times.erase(std::unique(times.begin(), times.end()), times.end());
        rig.footsteps = MakeFootsteps(steps);
        for (auto* track : {&rig.legs[0].keys.track, &rig.spine.keys.track})
            *track = NewKeyTrack(1, false, 1, 0, 0);
        // Records and track are read by the same index, so both have to start empty.
        rig.legs[0].keys.records.clear();
        rig.spine.keys.records.clear();
        for (int time : times) {
            LimbKeyRecord leg;
            leg.swivel = float(time);  // tells which key it was
            rig.legs[0].keys.InsertKeyAtTime(leg, time);
            ChainKeyRecord spine;
            spine.base.x = float(time);
            rig.spine.keys.InsertKeyAtTime(spine, time);
        }
    }

    // Where the key went that was at a time.
    int LegKeyOf(int time) {
        // Looks for the stamp and gives the time that key has now. A key that was dropped gives
        // -1.
        const LimbKeyList& keys = rig.legs[0].keys;
        for (size_t i = 0; i < keys.records.size(); ++i)
            if (keys.records[i].swivel == float(time)) return keys.track->keys[i].time;
        return -1;
    }
    int SpineKeyOf(int time) {
        const ChainKeyList& keys = rig.spine.keys;
        for (size_t i = 0; i < keys.records.size(); ++i)
            if (keys.records[i].base.x == float(time)) return keys.track->keys[i].time;
        return -1;
    }

    template <typename Edit>
    void EditFootsteps(Edit edit) {
        // A place refers to the footsteps as they are, so it is recorded before the edit.
        // SaveTransitions has to come before Rebuild, or the old gait would be lost.
        RecordKeyFootstepPhases(rig);
        edit(rig.footsteps);
        rig.footsteps.SaveTransitions();
        ApplyKeyFootstepPhases(rig);
        rig.footsteps.Rebuild();
    }

    SkeletonRecord rig;
};

TEST_F(LegKeyTiming, LegKeysKeepTheirPlaceOnTheirOwnFootsteps) {
    // The right foot stands from 0 to 3 and from 5 to 8, the left one from 2 to 6 and from 8 to
    // 12.
    const std::vector<TestStep> steps = {{0, 0, 3}, {1, 2, 4}, {0, 5, 3}, {1, 8, 4}};
    const struct {
        const char* what;
        int key, step, start, duration, moved;  // frames of the footstep that is edited; ticks of the key
    } cases[] = {
        {"on a longer footstep", 240, 0, 0, 4, 320},
        {"in the air before a later one", 640, 2, 6, 3, 720},
        {"in the air after a longer one", 640, 0, 0, 4, 720},
        {"after this foot's last, the other's ends later", 1600, 3, 8, 6, 1760},
        {"after this foot's last, which now ends with the other's", 1600, 2, 5, 7, -1},
        {"after all", 2020, 3, 8, 6, 2340},
        {"on another footstep", 240, 2, 6, 3, 240},
    };
    // The key at 640 is half way between the lift-off at 480 and the touch-down at 800; when that
    // moves to 960, half way is 720. Behind the last footstep the distance counts instead: 2020 is
    // 100 behind 1920 and goes to 100 behind 2240. In the case with -1 both feet leave at 1920, so
    // the time between their lift-offs is gone, and the key with it.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Walk(steps, {c.key});
        EditFootsteps([&](FootprintTrack& track) {
            track.EntryOf(c.step).start = c.start * kFrame;
            track.EntryOf(c.step).duration = c.duration * kFrame;
        });
        EXPECT_EQ(LegKeyOf(c.key), c.moved);
    }
}

// A foot takes as long to come down and to leave the ground, however long it stands.
TEST_F(LegKeyTiming, StretchedFootstepsKeepTheirEnds) {
    const std::vector<int> keys = {2 * kFrame, 9 * kFrame, 16 * kFrame};
    Walk({{0, 0, 18}}, keys);
    // The second round shrinks the footstep that the first one stretched, so the keys have to find
    // their way back as well. At 60 frames the outer keys stay 2 frames from the ends, and the
    // middle one goes to frame 30.
    for (const int duration : {60, 18}) {
        EditFootsteps([&](FootprintTrack& track) { track.EntryOf(0).duration = duration * kFrame; });
        EXPECT_EQ(LegKeyOf(keys[0]), keys[0]) << duration;
        EXPECT_EQ(LegKeyOf(keys[1]), duration * kFrame / 2) << duration;
        EXPECT_EQ(LegKeyOf(keys[2]), (duration - 2) * kFrame) << duration;
    }
}

// Without a key between the two it would roll over from the heel to the toes all the time.
TEST_F(LegKeyTiming, AFootThatStoodForAMomentStandsOn) {
    const std::vector<int> keys = {0, 2 * kFrame, 6 * kFrame};
    Walk({{0, 0, 6}}, keys);
    EditFootsteps([](FootprintTrack& track) { track.EntryOf(0).duration = 60 * kFrame; });
    EXPECT_EQ(LegKeyOf(keys[1]), keys[1]);
    EXPECT_EQ(LegKeyOf(keys[2]), 60 * kFrame);
    // The last two keys were 4 frames apart. The new key lies 4 frames before the lift-off at 60,
    // so the roll takes as long as before.
    EXPECT_TRUE(rig.legs[0].keys.track->HasKeyAtTime(56 * kFrame));
}

// Beside a key of the gait that came too near the foot would kick within a frame, and of two keys at one time
// one goes.
TEST_F(LegKeyTiming, TheGaitsKeysGoAlongWithAnAnimatorsPose) {
    const int liftOff = 5 * kFrame, ofGait[] = {liftOff + 6 * kFrame, liftOff + 9 * kFrame};
    // Frames 6 and 9 are left out, because the gait's own keys are there.
    for (const int frame : {1, 3, 5, 7, 8, 10, 11}) {
        const int pose = liftOff + frame * kFrame;
        for (int swing = 8; swing <= 40; ++swing) {
            SCOPED_TRACE(std::to_string(frame) + " of 12, then " + std::to_string(swing));
            Walk({{0, 0, 5}, {1, 2, 17}, {0, 17, 5}}, {ofGait[0], ofGait[1], pose});
            KeyTrack& track = *rig.legs[0].keys.track;
            // This has to happen before the first edit, while the times still tell which key is
            // which.
            for (Key& key : track.keys.EditAll())
                key.posedBy = key.time == pose ? PosedBy::Animator : PosedBy::Gait;
            const auto landAt = [this](int time) {
                EditFootsteps([time](FootprintTrack& footsteps) { footsteps.EntryOf(2).start = time; });
            };
            landAt(liftOff + swing * kFrame);
            // The swivel is the time a key started with, so sorted swivels mean that no key has
            // overtaken another.
            ASSERT_TRUE(std::ranges::is_sorted(rig.legs[0].keys.records, {}, &LimbKeyRecord::swivel));
            for (int k = 1; k < track.GetNumKeys(); ++k)
                EXPECT_GE(track.keys[k].time - track.keys[k - 1].time, kFrame / 2);
            // With the old landing restored, the three keys have to be back within 5 ticks. One
            // that was dropped on the way would give -1 and fail.
            landAt(17 * kFrame);
            for (const int time : {ofGait[0], ofGait[1], pose}) EXPECT_NEAR(LegKeyOf(time), time, 5);
        }
    }
}

// Who stands on one leg for long and lifts the other foot still does so when the pause gets much shorter.
TEST_F(LegKeyTiming, AnAnimatorsPoseStaysInAMuchShorterSwing) {
    const int liftOff = 5 * kFrame;
    for (const int swing : {20, 12, 6}) {
        for (const int frame : {10, 20, 30}) {
            SCOPED_TRACE(std::to_string(frame) + " of 42, then " + std::to_string(swing));
            const int pose = liftOff + frame * kFrame;
            Walk({{0, 0, 5}, {1, 2, 48}, {0, 47, 5}}, {pose});
            rig.legs[0].keys.track->keys.Set(0, &Key::posedBy, PosedBy::Animator);
            EditFootsteps([swing](FootprintTrack& track) {
                // The left foot still leaves 3 frames after the right one lands, at 2 + swing + 6
                // against 5 + swing, as it did at 50 against 47.
                track.EntryOf(1).duration = (swing + 6) * kFrame;
                track.EntryOf(2).start = liftOff + swing * kFrame;
            });
            EXPECT_GT(LegKeyOf(pose), liftOff);
            EXPECT_LT(LegKeyOf(pose), liftOff + swing * kFrame);
        }
    }
}

TEST_F(LegKeyTiming, KeysInFreeFormPeriodsStayInThem) {
    Walk({{0, 0, 4}, {1, 2, 4}, {0, 16, 4}}, {11 * kFrame});
    rig.footsteps.freeFormSteps.Set(1);  // from 6 to 15
    EditFootsteps([](FootprintTrack& track) { track.EntryOf(2).start = 25 * kFrame; });
    // Counted up to a frame behind the touch-down at 16, the key is 5 of 11 frames into the
    // period. With the landing at 25 this becomes 5/11 of 20 frames, about 9.1 behind frame 6.
    EXPECT_NEAR(LegKeyOf(11 * kFrame), 15 * kFrame, kFrame / 4);
    EXPECT_EQ(LegKeyOf(11 * kFrame), SpineKeyOf(11 * kFrame)) << "they are one pose";

    Walk({{0, 0, 6}, {1, 0, 6}, {0, 16, 4}}, {11 * kFrame});
    rig.footsteps.freeFormSteps.Set(0);
    // The periods are stored before the edit and the flags are moved at its end. The flag is on
    // footstep 0, but after the edit the left foot, which leaves at 6, begins the period, so it
    // starts when it did before.
    rig.footsteps.StoreFreeFormPeriods();
    EditFootsteps([](FootprintTrack& track) {
        track.EntryOf(0).duration = 5 * kFrame;
        track.MoveFreeFormFlags();
    });
    EXPECT_EQ(LegKeyOf(11 * kFrame), 11 * kFrame) << "the other foot is the last to leave the ground now";

    Walk({{0, 0, 6}, {1, 0, 6}, {0, 40, 4}}, {20 * kFrame});
    for (int foot : {0, 1}) rig.footsteps.freeFormSteps.Set(foot);
    rig.footsteps.StoreFreeFormPeriods();
    EditFootsteps([](FootprintTrack& track) {
        // The left foot now stands from 9 to 15, within the former period, so the key has to go
        // behind that footstep.
        track.EntryOf(1).start = 9 * kFrame;
        track.MoveFreeFormFlags();
    });
    EXPECT_GT(LegKeyOf(20 * kFrame), 15 * kFrame) << "one of the feet comes down once more";

    Walk({{0, 0, 4}, {1, 2, 4}, {0, 16, 4}}, {11 * kFrame});
    rig.footsteps.freeFormSteps.Set(1);
    EditFootsteps([](FootprintTrack& track) { track.freeFormSteps.Clear(1); });
    EXPECT_EQ(LegKeyOf(11 * kFrame), 6 * kFrame) << "the period is gone: the end of its footstep";
}

TEST_F(LegKeyTiming, AFootWithoutFootstepsFollowsTheOther) {
    Walk({{1, 2, 4}, {1, 8, 4}}, {160, 7 * kFrame, 20 * kFrame});
    // The key at 7 is half way between the left foot's first touch-down at 2 and its last lift-off
    // at 12. That lift-off moves to 22, and half way is then 12.
    EditFootsteps([](FootprintTrack& track) { track.EntryOf(1).duration = 14 * kFrame; });
    EXPECT_EQ(LegKeyOf(7 * kFrame), 12 * kFrame);
}

TEST_F(LegKeyTiming, BodyKeysKeepTheirPlaceBetweenTransitions) {
    // Right foot from 0 to 3, left one from 2 to 6: changes at 0, 2, 3 and 6. A place counts up to a frame
    // behind the next change.
    Walk({{0, 0, 3}, {1, 2, 4}}, {0, 160, 640, 960});
    // The key at 640 is 160 ticks behind the change at 480, a quarter of the 640 ticks that reach
    // a frame behind 960. The next change moves to 1600, the span grows to 1280, and the key goes
    // to 800.
    EditFootsteps([](FootprintTrack& track) { track.EntryOf(1).duration = 8 * kFrame; });
    EXPECT_EQ(SpineKeyOf(0), 0);
    EXPECT_EQ(SpineKeyOf(160), 160);
    EXPECT_EQ(SpineKeyOf(640), 480 + 1280 / 4);
    EXPECT_EQ(SpineKeyOf(960), 1600) << "a key on a change stays on it";
}

TEST_F(LegKeyTiming, WithTimesLockedOnlyKeysOfFootstepsFollow) {
    const auto edit = [](FootprintTrack& track) { track.EntryOf(0).duration = 6 * kFrame; };
    for (int locked : {0, 1}) {
        Walk({{0, 0, 3}, {1, 8, 4}, {0, 14, 3}}, {0, 240, 1280});
        adaptLocks[AdaptLockTime] = 1;
        for (KeyTrack* track : {rig.legs[0].keys.track.get(), rig.spine.keys.track.get()})
            for (int key : {1, 2}) track->keys.Edit(key).footstepLocked = locked;
        EditFootsteps(edit);
        // Under the global lock a key follows if it is marked itself. Then 240 stays in the middle
        // of the footstep. The key at 1280 was 800 of 1760 ticks through the air, which makes 582
        // of the new 1280 behind 960. The spine key keeps 3/8 of its span, 420 of 1120.
        EXPECT_EQ(LegKeyOf(240), locked ? 480 : 240);
        EXPECT_EQ(LegKeyOf(1280), locked ? 1542 : 1280);
        EXPECT_EQ(SpineKeyOf(240), locked ? 420 : 240);
    }
}

// In any gait: keys stay where nothing moved, follow when everything moves, and keep their poses.
TEST_F(LegKeyTiming, AllKeysMoveWithTheFootsteps) {
    std::mt19937 random(5);
    for (int round = 0; round < 300; ++round) {
        SCOPED_TRACE(round);
        const std::vector<TestStep> steps = RandomSteps(random, 5);
        FootprintTrack track = MakeFootsteps(steps);
        // Random steps may come to none at all, and then there is no stretch of time to draw keys
        // from.
        if (track.count == 0) continue;
        std::vector<int> times;
        for (int i = 0; i < 20; ++i)
            times.push_back(track.GetStartTime() +
                            int(random() % (track.GetEndTime() - track.GetStartTime() + 1)));
        Walk(steps, times);
        if (round % 2) rig.footsteps.freeFormSteps.SetAll();
        // Gives 0, 1234 or 2468 ticks. The last two are no whole frames, so rounding to frames
        // would show.
        const int shift = round % 3 * 1234;
        EditFootsteps([shift](FootprintTrack& footsteps) {
            for (StepList& list : footsteps.sideLists)
                for (StepEntry& entry : list) entry.start += shift;
        });
        for (int time : times) {
            ASSERT_EQ(LegKeyOf(time), time + shift);
            ASSERT_EQ(SpineKeyOf(time), time + shift);
        }
    }
}

// The right foot lifts off before the left one comes down, and then behind that.
TEST_F(LegKeyTiming, BodyKeysKeepTheirOrderWhenFeetChangeTheirs) {
    std::vector<int> times;
    for (int frame = 0; frame <= 22; frame += 2) times.push_back(frame * kFrame);
    for (const int duration : {13, 20}) {
        Walk({{0, 0, 10}, {1, 13, 9}}, times);
        EditFootsteps([&](FootprintTrack& track) { track.EntryOf(0).duration = duration * kFrame; });
        // Keys may fall together here, but a later one may not come before an earlier one. A
        // dropped key would fail too, since it gives -1.
        for (std::size_t i = 1; i < times.size(); ++i)
            EXPECT_LE(SpineKeyOf(times[i - 1]), SpineKeyOf(times[i])) << duration << " key " << i;
    }
}

// Whatever coincides on the way, as both feet of a jump that land apart and together again.
TEST_F(LegKeyTiming, BodyKeysComeBackWithTheirFootsteps) {
    std::mt19937 random(7);
    for (int round = 0; round < 400; ++round) {
        SCOPED_TRACE(round);
        const std::vector<TestStep> steps = RandomSteps(random, 5);
        if (steps.empty()) continue;
        FootprintTrack track = MakeFootsteps(steps);
        std::vector<int> times;
        for (int time = track.GetStartTime(); time < track.GetEndTime(); time += kFrame)
            times.push_back(time);
        Walk(steps, times);
        const int footstep = int(random() % unsigned(track.count)), way = int(random() % 21) - 10;
        // This refers to the local track, which the edits of the rig do not reach, so step.start
        // is still the old start when the footstep is moved back.
        const StepEntry& step = track.EntryOf(footstep);
        const StepList& side = track.sideLists[track.sides[footstep]];
        const int slot = track.sideSlots[footstep];
        // A footstep stays a frame clear of its neighbours on the same side, or within the whole
        // gait where it has none, so the footsteps of a foot keep their order.
        const int earliest = slot > 0 ? side[slot - 1].End() + kFrame : track.GetStartTime();
        const int latest =
            (slot + 1 < int(side.size()) ? side[slot + 1].start - kFrame : track.GetEndTime()) -
            step.duration;
        // std::clamp needs a lower bound that does not exceed the upper one.
        if (earliest > latest) continue;
        const int moved = std::clamp(step.start + way * kFrame, earliest, latest);
        // The footstep goes there and back without a new Walk in between, so whatever the first
        // edit did to the keys is carried into the second. The order is strict here: no two keys
        // may meet.
        for (const int start : {moved, step.start}) {
            EditFootsteps([=](FootprintTrack& footsteps) { footsteps.EntryOf(footstep).start = start; });
            for (std::size_t i = 1; i < times.size(); ++i)
                ASSERT_LT(SpineKeyOf(times[i - 1]), SpineKeyOf(times[i])) << times[i] / kFrame;
        }
        // The way there and back may cost a key at most 16 ticks.
        for (const int time : times) ASSERT_NEAR(SpineKeyOf(time), time, kFrame / 10);
    }
}

TEST_F(LegKeyTiming, KeysWithoutAPlaceStay) {
    const auto removeFootsteps = [](FootprintTrack& track) {
        while (track.count > 0) track.DeleteStep(0);
    };
    // The key at 1400 is on the second footstep, from 1280 to 1920. Once no footstep is left it
    // has nothing to follow.
    Walk({{0, 0, 3}, {0, 8, 4}}, {240, 1400});
    EditFootsteps(removeFootsteps);
    EXPECT_EQ(LegKeyOf(1400), 1400);
    EXPECT_EQ(SpineKeyOf(1400), 1400);

    Walk({{0, 0, 3}, {0, 8, 4}}, {-500});
    EditFootsteps([](FootprintTrack&) {});
    EXPECT_EQ(LegKeyOf(-500), -500) << "before all footsteps";

    Walk({{0, 0, 3}, {0, 8, 4}}, {240});
    // The footsteps are still in the track, so it is this flag that keeps the places from being
    // recorded.
    rig.freeForm = 1;
    RecordKeyFootstepPhases(rig);
    EXPECT_EQ(rig.legs[0].keys.track->keys[0].footstepPeriodLength, 0) << "nothing is recorded in free form";
}

}  // namespace
}  // namespace kavel
