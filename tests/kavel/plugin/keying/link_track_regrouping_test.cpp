// Links with keys of their own that were moved in time, as the track view moves them.
#include "kavel/plugin/keying/link_track_regrouping.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

constexpr int FRAME = 160;

// A rig whose spine, left arm and left fingers have separate tracks, with keys at frames 0 and 30.
class Regrouping : public RigTest {
  protected:
    Regrouping() {
        for (int part : {part::Spine, part::LeftArm, part::LeftFingers})
            SetSeparateTracks(*record, part, true);
        // The links must be counted before their times are filled in below, as each key holds one
        // time per link.
        SyncLinkTrackCounts(*record);
        for (KeyTrack* track : {&Spine(), &Arm()}) {
            track->SetSeparateTracks(true);
            track->SyncLinkKeyTimes();
        }
    }
    KeyTrack& Spine() { return *record->spine.keys.track; }
    KeyTrack& Arm() { return *GetLimbRecordOfPart(*record, part::LeftArm)->keys.track; }
    // Changes the times of some links inside a key, while the time of the key itself stays. The
    // mark tells the regrouping that there is something to do in this track.
    void Move(KeyTrack& track, int key, std::initializer_list<int> links, int time) {
        for (int link : links) track.keys.Edit(key).linkTimes[link] = time;
        track.linkTimesChanged = 1;
    }
    // Times of the keys that hold a link.
    static std::vector<int> TimesOf(const KeyTrack& track, int link) {
        std::vector<int> times;
        for (int i = 0; i < track.GetNumKeys(); ++i) {
            if (track.IsKeyInLinkTrack(i, link)) times.push_back(track.keys[i].time / FRAME);
        }
        return times;
    }

    // Declared before the record, which is read from it; both are ready when the constructor above
    // runs.
    KavMaster& rig = MakeMovingRig();
    SkeletonRecord* record = rig.records.record;
};

TEST_F(Regrouping, PutsLinksIntoTheKeyAtTheirTime) {
    // Copied before the regrouping, which puts records at other indices.
    const Rotation moved = record->spine.keys.records[0].rotations[1];
    Spine().keys.Edit(0).linkTcb[1].tension = 40;
    Move(Spine(), 0, {1, 2}, 10 * FRAME);  // no key is there
    Move(Spine(), 1, {3}, 10 * FRAME);
    RegroupLinkTrackKeys(rig, false);

    // Links 1 and 2 leave the key at 0, and link 3 leaves the one at 30. They share one new key at
    // 10, so there are three keys, and the new one has index 1.
    EXPECT_EQ(TimesOf(Spine(), 0), (std::vector{0, 30}));
    EXPECT_EQ(TimesOf(Spine(), 1), (std::vector{10, 30}));
    EXPECT_EQ(TimesOf(Spine(), 2), (std::vector{10, 30}));
    EXPECT_EQ(TimesOf(Spine(), 3), (std::vector{0, 10}));
    ASSERT_EQ(record->spine.keys.records.size(), 3u);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(record->spine.keys.records[1].rotations[1][i], moved[i]);
    // The tension set on the old key went along with the link.
    EXPECT_EQ(Spine().GetLinkKeyTCB(1, 1).tension, 40);
}

TEST_F(Regrouping, DropsAKeyThatAllItsLinksLeft) {
    const Rotation unselected = record->spine.keys.records[1].rotations[1];
    const Rotation selected = record->spine.keys.records[0].rotations[0];
    // Of the four links that move to the key at 30, just link 0 is selected.
    Spine().keys.Edit(0).linkSelected.Set(0);
    Move(Spine(), 0, {0, 1, 2, 3}, 30 * FRAME);
    RegroupLinkTrackKeys(rig, true);
    // No link is left in the key at 0, so it goes, and the key at 30 becomes index 0.
    ASSERT_EQ(Spine().GetNumKeys(), 1);
    EXPECT_EQ(Spine().keys[0].time, 30 * FRAME);
    // Only selected links take their pose along into a key that is there.
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(record->spine.keys.records[0].rotations[0][i], selected[i]);
        EXPECT_EQ(record->spine.keys.records[0].rotations[1][i], unselected[i]);
    }
}

TEST_F(Regrouping, LeavesALinkAloneThatIsKeyedAgainWhereItWas) {
    Move(Spine(), 0, {1}, 10 * FRAME);
    RegroupLinkTrackKeys(rig, false);
    // Link 1 has moved to 10 and is now keyed at 0 once more. If its former goal were still noted
    // in that key, the second regrouping would send it to 10 again and the key at 0 would lose it.
    Spine().AddKeyLinkTracks(0, LinkTrackBit(1));
    RegroupLinkTrackKeys(rig, false);
    EXPECT_EQ(TimesOf(Spine(), 1), (std::vector{0, 10, 30}));
}

TEST_F(Regrouping, MovesFingersWithoutTheirArm) {
    // Fingers share the track of their arm, and their links follow those of the arm: 4 is the
    // first of them.
    const int thumb = 4;
    Move(Arm(), 0, {thumb}, 10 * FRAME);
    RegroupLinkTrackKeys(rig, false);
    EXPECT_EQ(TimesOf(Arm(), thumb), (std::vector{10, 30}));
    // Neither the next finger link nor the arm itself follows the thumb.
    EXPECT_EQ(TimesOf(Arm(), thumb + 1), (std::vector{0, 30}));
    EXPECT_EQ(TimesOf(Arm(), 0), (std::vector{0, 30}));
}

TEST_F(Regrouping, LeavesTracksAloneWhoseLinksStayed) {
    Spine().keys.Edit(0).linkTimes[1] = 10 * FRAME;  // and nobody says so
    // The time differs, but the mark is missing, so the track is passed over and keeps its two
    // keys.
    RegroupLinkTrackKeys(rig, false);
    EXPECT_EQ(Spine().GetNumKeys(), 2);
}

}  // namespace
