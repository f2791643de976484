/*
 * Checks the functions that read or alter the body's path over the ground: speed and corners,
 * facing, lean in curves, turning and smoothing, and also the marks of vertical keys. Path builds
 * two lists with keys at the same times, one of positions and one of turns, and several of the
 * functions take both. Keys lie ten frames apart, so a step of 10 units between them means a speed
 * of one unit a frame.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;

// A path with a key every ten frames, and the heading of the body at the same times.
struct Path {
    explicit Path(std::initializer_list<std::pair<float, float>> points, float heading = 0) {
        list.track = NewKeyTrack(1, false, 0, 0, 0);
        turns.track = NewKeyTrack(1, false, 0, 0, 0);
        for (const auto& [x, z] : points) {
            HorizontalKeyRecord key;
            key.position = {x, 0, z, 1};
            // Taken before the insertion, so it is the index of the new key and also gives its
            // time: 0, 1600, 3200 and so on.
            const int i = int(list.records.size());
            list.InsertKey(key, i, 10 * kFrame * i);
            TurnKeyRecord turn;
            const EulerAngles angles = {0, heading, 0};
            turn.rotation = EulerToQuat(angles);
            turns.InsertKey(turn, i, 10 * kFrame * i);
        }
    }
    HorizontalKeyList list;
    TurnKeyList turns;
};

TEST(HorizontalPath, KnowsItsSpeedAndItsTurns) {
    const Path path({{0, 0}, {10, 0}, {20, 0}, {20, 10}, {10, 10}});
    Point way;
    EXPECT_NEAR(GetHorizontalSpeed(path.list, 10 * kFrame), 1, 0.01f);
    EXPECT_NEAR(GetHorizontalDisplacementAhead(path.list, 5 * kFrame, way), 5, 0.1f);
    EXPECT_EQ(GetHorizontalDisplacementOverFrame(path.list, kFrame, way), 0) << "too near to the start";
    EXPECT_NEAR(PathTurnAtKey(path.list, 1).turn, 0, 1e-6f);
    // At (20, 0) the path turns off at a right angle, which counts as 1; straight on counts as 0.
    EXPECT_NEAR(PathTurnAtKey(path.list, 2).turn, 1, 1e-6f);
    EXPECT_NEAR(PathTurnAtKey(path.list, 2).incoming, 10, 1e-6f);
    EXPECT_EQ(PathTurnAtKey(path.list, 0).turn, 0);
    EXPECT_FALSE(IsHorizontalPathTurnAtKey(path.list, 1, 0.1f));
    // The corner at key 3 is 1.57 radians, just over the limit of 1.5, though PathTurnAtKey rates
    // a right angle as 1.
    EXPECT_TRUE(IsHorizontalPathTurnAtKey(path.list, 3, 1.5f));
}

TEST(HorizontalPath, TellsWhetherTheBodyFacesItsWay) {
    // The path runs along x, so the heading is itself the angle off the way: 0.4 still faces it,
    // 0.6 no longer does.
    for (const auto& [heading, facing] : {std::pair{0.0f, 1}, {0.4f, 1}, {-0.6f, 0}, {3.1f, 0}}) {
        Path path({{0, 0}, {10, 0}, {20, 0}, {30, 0}}, heading);
        UpdateHorizontalKeyFacing(path.list, path.turns, 90);
        EXPECT_EQ(path.list.records[1].facing, facing) << heading;
    }
    Path onTheSpot({{0, 0}, {0.001f, 0}, {0.002f, 0}, {0.003f, 0}});
    UpdateHorizontalKeyFacing(onTheSpot.list, onTheSpot.turns, 90);
    EXPECT_EQ(onTheSpot.list.records[1].facing, 0) << "rounding leads nowhere";
}

// A path to the other side makes the body lean to the other side, a faster one makes it lean more.
TEST(HorizontalPath, MakesTheBodyLean) {
    const auto leanAtTurn = [](float side, float scale, float size = 1) {
        // Each stretch is 100 long, the later ones made of 80 and 60, so the speed is steady and
        // the lean comes from the corner alone.
        Path path({{0, 0}, {100 * size, 0}, {180 * size, 60 * size * side}, {260 * size, 120 * size * side}});
        ComputeTurnLeanKeys(path.list, path.turns, scale * size);
        EXPECT_EQ(path.turns.records.front().eulers[BodyLean], 0);
        EXPECT_EQ(path.turns.records.back().eulers[BodyLean], 0);
        return path.turns.records[1].eulers[BodyLean];
    };
    EXPECT_NE(leanAtTurn(1, 200), 0);
    EXPECT_NEAR(leanAtTurn(1, 200), -leanAtTurn(-1, 200), 1e-6f);
    EXPECT_GT(std::abs(leanAtTurn(1, 100)), std::abs(leanAtTurn(1, 200)));
    EXPECT_NEAR(leanAtTurn(1, 200, 0.01f), leanAtTurn(1, 200), 1e-5f) << "in metres";

    // Almost a full reversal, followed by a step of no length.
    Path thereAndBack({{0, 0}, {100, 0}, {98, 0.01f}, {98, 0.01f}});
    ComputeTurnLeanKeys(thereAndBack.list, thereAndBack.turns, 100);
    EXPECT_NEAR(thereAndBack.turns.records[1].eulers[BodyLean], 0, 0.1f);
}

TEST(HorizontalPath, ChangesOnlyWhatItShould) {
    Path path({{0, 0}, {10, 0}, {20, 0}, {20, 10}, {30, 20}});
    const SharedList<HorizontalKeyRecord> former = path.list.records;
    const auto place = [&path](int key) { return path.list.records[key].position; };

    RotateMotionAfter(path.list, path.turns, 12 * kFrame, 0.7f);
    EXPECT_EQ(place(1).x, 10);
    // Frame 12 lies between keys 1 and 2. That key 2 is still 10 away from (10, 0) shows that the
    // pivot is key 1 and not the path's place at that frame, x = 12.
    EXPECT_NEAR(std::hypot(place(2).x - 10, place(2).z), 10, 1e-4f);
    RotateMotionAfter(path.list, path.turns, 12 * kFrame, -0.7f);
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(place(i).z, former[i].position.z, 1e-4f);
    EXPECT_NEAR(path.turns.records[4].rotation.w, 1, 1e-6f);

    SmoothHorizontalPath(path.list, 2, 0, 9);
    EXPECT_EQ(place(1).x, 10) << "straight on";
    EXPECT_NEAR(std::hypot(place(2).x - 20, place(2).z), 2, 1e-4f) << "a right angle: the whole step";
    EXPECT_LT(place(2).x, 20);
    EXPECT_NEAR(place(4).x, 30, 1e-4f) << "the ends stay";
}

TEST(VerticalKeys, AreLockedWhereTheFeetOnTheGroundChange) {
    VerticalKeyList list;
    list.track = NewKeyTrack(1, false, 0, 0, 0);
    const int phases[][2] = {{0, 3}, {1, 1}, {2, 1}, {3, 2}, {0, 3}, {0, 3}};
    // Key 3, where the first foot goes from 2 to 3, and key 4, where it goes on to 0, are locked;
    // key 5 repeats the phases of key 4 and is not.
    const bool locked[] = {false, false, false, true, true, false};
    for (int i = 0; i < 6; ++i) {
        VerticalKeyRecord key;
        std::copy_n(phases[i], 2, key.phase);
        list.InsertKey(key, i, i * kFrame);
    }
    UpdateVerticalKeyMarks(list);
    for (int i = 0; i < 6; ++i) EXPECT_EQ(list.track->keys[i].footstepLocked != 0, locked[i]) << i;
}

}  // namespace
}  // namespace kavel
