/*
 * Checks how the keys of single parts are searched, cleaned, sorted, read as curve values and
 * scaled. Each test fills key lists of one rig through AddKeys, which can leave times doubled or
 * out of order, and then calls the function under test. A key list pairs a track, which holds the
 * times and flags, with records, which hold the poses, and both must keep the same order. For this
 * reason many tests mark one record and look for it again afterwards.
 */
#include "kavel/engine/structure/part_keys.h"

#include <gtest/gtest.h>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// A rig with one footstep from 100 to 500, and keys where a test puts them.
class PartKeys : public testing::Test {
  protected:
    PartKeys() {
        rig->footsteps.count = 1;
        // The step starts at 100 and lasts 400, hence the end at 500. Count, side list and sides
        // are filled together since they describe the same step.
        rig->footsteps.sideLists[0].push_back({100, 400, 0});
        rig->footsteps.sides.push_back(0);
    }

    template <typename Record>
    void AddKeys(KeyList<Record>& list, std::initializer_list<int> times, const Record& pose = {}) {
        // The track is made on first use, so a later call for the same list adds behind the keys
        // already there.
        if (!list.track) list.track = NewKeyTrack(1, false, 1, 0, 0);
        for (int time : times) {
            const int i = list.track->GetNumKeys();
            // Each key goes in at a time of its own, -1000, -1001 and so on, and is then moved to
            // the time asked for. Times may thus repeat or run backwards, as in 300, 100.
            list.InsertKey(pose, i, -1000 - i);
            list.track->SetKeyTime(i, time);
        }
    }

    std::vector<int> TimesOf(const KeyTrack& track) {
        std::vector<int> times;
        for (const Key& key : track.keys) times.push_back(key.time);
        return times;
    }

    std::unique_ptr<SkeletonRecord> rig = std::make_unique<SkeletonRecord>();
};

TEST_F(PartKeys, KeysOutsideTheFootstepsAndDoubledOnesAreDeleted) {
    const std::initializer_list<int> times = {-20, 50, 100, 300, 300, 500, 501};
    AddKeys(rig->spine.keys, times);
    AddKeys(rig->verticalKeys, times);
    AddKeys(rig->props[0].keys, times);
    // Index 3 is the second of the two keys at 300. Deleting simply the later one of a pair would
    // lose the lock and the height of 7.
    rig->verticalKeys.track->keys.Edit(3).footstepLocked = 1;
    rig->verticalKeys.records.Edit(3).height = 7;
    int part, key;
    EXPECT_TRUE(FindUnorderedKeys(*rig, &part, &key));
    EXPECT_EQ(part, part::Spine);
    // The very first key, at -20, already counts since it lies before the footstep.
    EXPECT_EQ(key, 0);

    DeleteInvalidKeys(*rig);
    // Both ends of the footstep belong to it: 100 and 500 stay, 501 goes.
    EXPECT_EQ(TimesOf(*rig->spine.keys.track), (std::vector{100, 300, 500}));
    EXPECT_EQ(TimesOf(*rig->verticalKeys.track), (std::vector{100, 300, 500}));
    EXPECT_EQ(rig->verticalKeys.records[1].height, 7) << "the key that a footstep locks stays";
    EXPECT_EQ(TimesOf(*rig->props[0].keys.track), (std::vector{100, 300, 500}));
    EXPECT_FALSE(FindUnorderedKeys(*rig, &part, &key));
    EXPECT_EQ(part, -1);
    // The time 200 is valid in itself, but it is added behind 500 and so breaks the order.
    AddKeys(rig->props[0].keys, {200});
    EXPECT_TRUE(FindUnorderedKeys(*rig, &part, &key));
    EXPECT_EQ(part, part::Prop1);
}

TEST_F(PartKeys, FreeFormAllowsAnyTime) {
    rig->freeForm = 1;
    AddKeys(rig->spine.keys, {-20, 50, 50, 900});
    int part, key;
    EXPECT_TRUE(FindUnorderedKeys(*rig, &part, &key));
    // Times before 0 are allowed here, so the search passes -20 and reports the first of the two
    // keys at 50.
    EXPECT_EQ(key, 1);
    DeleteInvalidKeys(*rig);
    EXPECT_EQ(TimesOf(*rig->spine.keys.track), (std::vector{-20, 50, 900}));
    EXPECT_FALSE(FindUnorderedKeys(*rig, &part, &key));
}

TEST_F(PartKeys, SortingAlsoPutsTheTrackInOrder) {
    AddKeys(rig->horizontalKeys, {300, 100});
    rig->horizontalKeys.records.Edit(0).position.x = 3;
    SortPartKeys(*rig, part::Horizontal);
    // The marked record started at index 0 with time 300 and must move along with its key.
    EXPECT_EQ(rig->horizontalKeys.records[1].position.x, 3);

    AddKeys(rig->turnKeys, {300, 100});
    // A quaternion and its negative are the same rotation. After sorting, this one stands at index
    // 1 with its sign turned, so that w is 1.
    rig->turnKeys.records.Edit(0).rotation = {0, 0, 0, -1};
    SortPartKeys(*rig, part::Turn);
    EXPECT_EQ(rig->turnKeys.records[1].rotation.w, 1);
    SortPartKeys(*rig, part::Tail);  // has no track
}

TEST_F(PartKeys, CurvesShowTheAnglesOfEachLink) {
    // The nines show that a refused call leaves the output alone.
    EulerAngles angles = {9, 9, 9};
    PelvisKeyRecord pelvis;
    pelvis.euler = {1, 2, 3};
    AddKeys(rig->pelvisKeys, {0}, pelvis);
    // The pelvis has link 0 only and one key, so link 1, key 1 and key -1 are all refused.
    EXPECT_FALSE(GetKeyEulerValue(*rig, 0, part::Pelvis, 1, angles));
    EXPECT_FALSE(GetKeyEulerValue(*rig, 1, part::Pelvis, 0, angles));
    EXPECT_FALSE(GetKeyEulerValue(*rig, -1, part::Pelvis, 0, angles));
    EXPECT_EQ(angles[0], 9);
    EXPECT_TRUE(GetKeyEulerValue(*rig, 0, part::Pelvis, 0, angles));
    EXPECT_NE(angles[0], 9);

    HorizontalKeyRecord horizontal;
    horizontal.position = {4, 5, 6, 1};
    AddKeys(rig->horizontalKeys, {0}, horizontal);
    EXPECT_TRUE(GetKeyEulerValue(*rig, 0, part::Horizontal, 0, angles));
    EXPECT_EQ(angles[0], 4);
    // Positions are given with z up, so the second value is the negated z of the record: 6 becomes
    // -6.
    EXPECT_EQ(angles[1], -6);

    // Elbow and knee bend about the same axis, the horse link too.
    LimbKeyRecord limb;
    limb.joint[ElbowOrKnee] = 2;
    limb.joint[HorseAnkle] = 0.5f;
    AddKeys(rig->arms[1].keys, {0}, limb);
    AddKeys(rig->legs[1].keys, {0}, limb);
    rig->legs[1].hand.kind = 1;
    rig->legs[1].hasExtraLink = 1;
    EulerAngles knee, horse;
    // The arm counts its clavicle as link 0, so the elbow is link 2 where the knee is link 1.
    EXPECT_TRUE(GetKeyEulerValue(*rig, 0, part::LeftArm, 2, angles));
    EXPECT_TRUE(GetKeyEulerValue(*rig, 0, part::LeftLeg, 1, knee));
    EXPECT_TRUE(GetKeyEulerValue(*rig, 0, part::LeftLeg, 2, horse));
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(angles[i], knee[i]);
        // The joint values are 0.5 and 2, hence a quarter.
        EXPECT_EQ(horse[i], knee[i] / 4);
    }
    // With the horse link the leg has links 0 to 3.
    EXPECT_FALSE(GetKeyEulerValue(*rig, 0, part::LeftLeg, 4, angles));
    EXPECT_FALSE(GetKeyEulerValue(*rig, 0, part::LeftToes, 0, angles));
}

TEST_F(PartKeys, SelectedTailKeysSwayMore) {
    constexpr int kComponent = 1, kLinks = 2;
    rig->tail.entryCount = 3 * kLinks;
    ChainKeyRecord pose;
    pose.valueCount = 3 * kLinks;
    std::fill_n(pose.eulers, 3 * kLinks, 0.1f);
    AddKeys(rig->tail.keys, {100, 200}, pose);
    rig->tail.keys.track->SetKeySelected(1, true);
    ScaleSelectedTailKeys(*rig, 3, kComponent);
    // A link has the components 0 to 2, so 7 must change nothing.
    ScaleSelectedTailKeys(*rig, 3, 7);
    const auto& keys = rig->tail.keys.records;
    for (int i = 0; i < 3 * kLinks; ++i) {
        EXPECT_EQ(keys[0].eulers[i], 0.1f);
        // Entries run link by link, three to each, so component 1 is found at indices 1 and 4.
        // There 0.1 times 3 gives 0.3.
        EXPECT_FLOAT_EQ(keys[1].eulers[i], i % 3 == kComponent ? 0.3f : 0.1f);
    }
    float angles[3];
    // The angles come out in the order third, first, second, and are sorted into place by the
    // addresses passed. The rotation looked at is that of the second link.
    QuatToEulerAngles(&angles[2], &angles[0], &angles[1], keys[1].rotations[1], false, 0);
    EXPECT_NEAR(angles[kComponent], 0.3, 1e-5) << "the rotation follows";
}

}  // namespace
}  // namespace kavel
