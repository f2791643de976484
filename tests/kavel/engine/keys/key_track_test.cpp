/*
 * Looks up, eases, checks and converts the keys of a KeyTrack. Most tests start from TrackAt,
 * which builds a small track with known times, and compare against tables worked out by hand. The
 * test of separate link tracks has no table: it keeps a plain track beside each link track, gives
 * both the same keys and expects the same answers once indices are translated.
 */
#include "kavel/engine/keys/key_track.h"

#include <gtest/gtest.h>

#include <random>

#include "kavel/engine/math/scalars.h"

namespace kavel {
namespace {

KeyTrack TrackAt(std::initializer_list<int> times) {
    KeyTrack track;
    track.Init(1, false, false, 1, 0, 0);
    // Each key goes in at the end, so the list must already be in order of time. Equal times stay
    // in the order given, which the test of the checks relies on.
    for (int time : times) track.InsertKey(track.GetNumKeys(), time);
    return track;
}

TEST(KeyTrack, FindsKeysByTime) {
    const KeyTrack empty, track = TrackAt({0, 10, 20});
    EXPECT_EQ(empty.FindKeyAtOrBeforeTime(5), -1);
    // With no keys, "after" answers the key count, which is 0, while "at or before" answers -1.
    EXPECT_EQ(empty.FindKeyAfterTime(5), 0);
    EXPECT_EQ(empty.FindKeyAfterTimeWrap(5), 0);
    EXPECT_FALSE(empty.HasKeyAtTime(0));

    struct Case {
        int time, atOrBefore, before, after, atOrAfter, afterWrap;
    };
    // The edges matter most. At -5 the searches backwards answer key 0, not -1. Exactly on the
    // last key, at 20, FindKeyAfterTime answers that key, 2, and only beyond it, at 25, the count
    // 3. The wrapping search returns to key 0 in both cases.
    const Case cases[] = {
        {-5, 0, 0, 0, 0, 0}, {0, 0, 0, 1, 0, 1},  {5, 0, 0, 1, 1, 1},  {10, 1, 0, 2, 1, 2},
        {15, 1, 1, 2, 2, 2}, {20, 2, 1, 2, 2, 0}, {25, 2, 2, 3, 3, 0},
    };
    for (const Case& test : cases) {
        EXPECT_EQ(track.FindKeyAtOrBeforeTime(test.time), test.atOrBefore) << test.time;
        EXPECT_EQ(track.FindKeyBeforeTime(test.time), test.before) << test.time;
        EXPECT_EQ(track.FindKeyAfterTime(test.time), test.after) << test.time;
        EXPECT_EQ(track.FindKeyAtOrAfterTime(test.time), test.atOrAfter) << test.time;
        EXPECT_EQ(track.FindKeyAfterTimeWrap(test.time), test.afterWrap) << test.time;
        EXPECT_EQ(track.HasKeyAtTime(test.time), test.time >= 0 && test.time % 10 == 0 && test.time <= 20);
    }

    int start, end;
    // The start moves to the key before 8 and the end to the key after 12. A range past the last
    // key has both ends drawn back to that key, and an empty track leaves the range as it was.
    track.ExpandTimeRangeByOneKey(8, 12, &start, &end);
    EXPECT_EQ(start, 0);
    EXPECT_EQ(end, 20);
    track.ExpandTimeRangeByOneKey(30, 40, &start, &end);
    EXPECT_EQ(start, 20);
    EXPECT_EQ(end, 20);
    empty.ExpandTimeRangeByTwoKeys(3, 4, &start, &end);
    EXPECT_EQ(start, 3);
    EXPECT_EQ(end, 4);
}

// A link track of a separate track is as good as a track that holds only its keys.
TEST(KeyTrack, LinkTracksAreTracksOfTheirOwn) {
    std::mt19937 random(3);
    constexpr int kLinkTracks = 3;
    for (int round = 0; round < 200; ++round) {
        KeyTrack track;
        track.SetNumLinkTracks(kLinkTracks);
        track.SetSeparateTracks(true);
        KeyTrack own[kLinkTracks];
        // places[l][n] is the index in the shared track of the nth key of link track l. It
        // translates the answers of own[l] into those expected of track.
        std::vector<int> places[kLinkTracks];
        int time = 0;
        for (int i = 0; i < int(random() % 12); ++i) {
            // Steps of at least one keep the times strictly rising, so no two keys share a time.
            time += int(random() % 4) + 1;
            // Gives bits 1 to 7, so each key belongs to at least one of the three link tracks.
            const LinkTrackSet mask = LinkTrackSet::FromBits(random() % 7 + 1);
            track.InsertLinkTrackKey(i, time, mask);
            for (int l = 0; l < kLinkTracks; ++l) {
                if (!mask.Has(l)) continue;
                track.LinkKeyTCB(i, l).easeTo = float(random() % 50);
                track.LinkKeyTCB(i, l).easeFrom = float(random() % 50);
                const int n = own[l].GetNumKeys();
                own[l].InsertKey(n, time);
                own[l].keys.Edit(n).tcb = track.LinkKeyTCB(i, l);
                places[l].push_back(i);
            }
        }
        for (int l = 0; l < kLinkTracks; ++l) {
            const LinkTrackSet mask = LinkTrackBit(l);
            const int count = own[l].GetNumKeys();
            // A plain track may answer its key count when nothing follows, but a search in a link
            // track answers the last key there. The minimum turns the first into the second. It
            // needs a count above zero, so empty link tracks are left out before it is called.
            const auto placeOf = [&](int n) { return places[l].at(std::min(n, count - 1)); };
            EXPECT_EQ(track.CountKeysInLinkTracks(mask), count);
            if (!count) {
                // Unlike the -1 of a whole track without keys, an empty link track answers 0.
                EXPECT_EQ(track.FindLinkKeyAtOrBeforeTime(3, mask), 0);
                continue;
            }
            EXPECT_EQ(track.FirstKeyInLinkTracks(mask), placeOf(0));
            EXPECT_EQ(track.LastKeyInLinkTracks(mask), placeOf(count - 1));
            for (int n = 0; n < count; ++n) {
                EXPECT_EQ(track.LinkToTrackKeyIndexOrCount(n, l), placeOf(n));
                EXPECT_EQ(track.TrackToLinkKeyIndex(placeOf(n), l), n);
            }
            // One past the last key of the link track becomes one past the last of the whole
            // track, without the limit that placeOf applies.
            EXPECT_EQ(track.LinkToTrackKeyIndexOrCount(count, l), track.GetNumKeys());
            // Starts before the first key and ends after the last, so both edges are covered as
            // well as the gaps.
            for (int t = -1; t <= time + 1; ++t) {
                EXPECT_EQ(track.HasLinkKeyAtTime(t, mask), own[l].HasKeyAtTime(t));
                EXPECT_EQ(track.FindLinkKeyAtOrBeforeTime(t, mask), placeOf(own[l].FindKeyAtOrBeforeTime(t)));
                EXPECT_EQ(track.FindLinkKeyAfterTime(t, mask), placeOf(own[l].FindKeyAfterTime(t)));
                EXPECT_EQ(track.FindLinkKeyAfterTimeWrap(t, mask), placeOf(own[l].FindKeyAfterTimeWrap(t)));
                EXPECT_EQ(track.FindLinkKeyBeforeTimeWrap(t, mask),
                          placeOf(own[l].FindLinkKeyBeforeTimeWrap(t, mask)));

                const KeySegment segment = track.GetLinkTrackSegment(t, l);
                const KeySegment wanted = own[l].GetLinkTrackSegment(t, 0);
                EXPECT_EQ(segment.first, placeOf(wanted.first));
                EXPECT_EQ(segment.second, placeOf(wanted.second));
                EXPECT_EQ(segment.following, placeOf(wanted.following));
                EXPECT_EQ(segment.fraction, wanted.fraction);
            }
        }
        // Ends the test at the first round that fails, before later rounds bury its messages.
        ASSERT_FALSE(HasFailure()) << round;
    }
}

TEST(KeyTrack, SegmentsAreEasedByTheKeysAtTheirEnds) {
    KeyTrack track = TrackAt({0, 100, 200});
    track.keys.Edit(1).tcb.easeFrom = 40;
    track.keys.Edit(2).tcb.easeTo = 20;
    const KeySegment strong = track.GetLinkTrackSegment(130, 0);
    EXPECT_EQ(strong.previous, 0);
    EXPECT_EQ(strong.first, 1);
    EXPECT_EQ(strong.second, 2);
    EXPECT_EQ(strong.following, 2);
    // Time 130 is 0.3 of the way from 100 to 200. The eases add up to 60, more than 50, so each is
    // divided by that sum.
    EXPECT_FLOAT_EQ(strong.fraction, EaseCurve(0.3f, 40 / 60.0f, 20 / 60.0f));
    track.keys.Edit(1).tcb.easeFrom = 10;
    // The eases now add up to only 30, so each is divided by 50: 10 / 50 = 0.2 and 20 / 50 = 0.4.
    // The whole part of the parameter is the index of the segment's first key, and times outside
    // the track stop at its first or last index.
    EXPECT_FLOAT_EQ(float(track.GetEasedKeyParameter(130, true)), 1 + EaseCurve(0.3f, 0.2f, 0.4f));
    EXPECT_EQ(track.GetEasedKeyParameter(-10, true), 0);
    EXPECT_EQ(track.GetEasedKeyParameter(500, true), 2);
}

TEST(KeyTrack, ChecksNameTheKeyToDelete) {
    KeyTrack track = TrackAt({0, 10, 10, 30});
    int bad = -1;
    // Keys 1 and 2 share time 10. Equal times count as out of order, and the earlier of the two is
    // named.
    EXPECT_FALSE(track.CheckKeyOrder(&bad, false, false));
    EXPECT_EQ(bad, 1);
    track.DeleteKey(2);

    track.SetNumLinkTracks(2);
    track.SetSeparateTracks(true);
    // Only the time in link track 1 turns negative, while the key's own time stays 30. So only the
    // checks told to look at link times notice it.
    track.keys.Edit(2).linkTimes[1] = -5;
    EXPECT_TRUE(track.AreKeysInRange(0, 30, false));
    EXPECT_FALSE(track.AreKeysInRange(0, 30, true));
    EXPECT_FALSE(track.HasNegativeKeyTime());
    EXPECT_TRUE(track.HasNegativeLinkKeyTime(true));
    EXPECT_TRUE(track.CheckKeyOrder(&bad, true, false));
    EXPECT_FALSE(track.CheckKeyOrder(&bad, true, true));
    track.keys.Edit(2).linkTracks = LinkTrackBit(0);
    EXPECT_TRUE(track.CheckKeyOrder(&bad, true, true)) << "the key is not in that link track any more";
}

TEST(KeyTrack, LayoutChangesKeepTheLinksThatStay) {
    KeyTrack track = TrackAt({0, 10});
    track.SetNumLinkTracks(2);
    track.keys.Edit(1).tcb.tension = 40;
    track.SetSeparateTracks(true);
    // Splitting the track hands the key's former values to its links.
    EXPECT_EQ(track.GetLinkKeyTCB(1, 1).tension, 40);
    track.keys.Edit(1).linkTracks = LinkTrackBit(0);
    // Once the key has left link track 1, asking for it there answers 25 and 50, not the tension
    // of 40 that was set.
    EXPECT_EQ(track.GetLinkKeyTCB(1, 1).tension, 25);
    EXPECT_EQ(track.GetLinkKeyTCB(1, 1).easeTo, 50);
    track.SetNumLinkTracks(4);
    // The two added link tracks contain the key, while bit 1 stays clear because the key had left
    // that track before.
    EXPECT_EQ(track.keys[1].linkTracks.Bits(), 0b1101u);
    EXPECT_EQ(track.GetLinkKeyTCB(1, 0).tension, 40);

    // Fingers change their number of links: each keeps its own.
    track.SetTangentMode(1, false);
    track.SetDigitLayout(3, 5, 3);
    EXPECT_EQ(track.linkCount, 18);
    for (int l = 0; l < 18; ++l) track.EditTangents(1, l, false)->inHandle[0][1] = float(l);
    track.SetDigitLayout(4, 3, 2);
    // The layout goes from 3 + 5 * 3 = 18 links to 4 + 3 * 2 = 10. Links 0 to 2 stay and the new
    // link 3 starts at 0. The digits began at 3, 6 and 9, and each keeps its first two links: 3
    // and 4, 6 and 7, 9 and 10.
    const float kept[] = {0, 1, 2, 0, 3, 4, 6, 7, 9, 10};
    ASSERT_EQ(track.linkCount, 10);
    for (int l = 0; l < 10; ++l) EXPECT_EQ(track.GetKeyTangent(1, l, 0, true, false)[1], kept[l]) << l;
    EXPECT_EQ(track.GetTangents(1, 10, false), nullptr);
    EXPECT_EQ(track.GetTangents(1, 0, true), nullptr);
}

TEST(KeyTrack, TimesFollowTheFrameRate) {
    // Times go to the nearest multiple of 160, and a half goes up: 80 becomes 160 and 240 becomes
    // 320.
    for (auto [time, rounded] : {std::pair{79, 0}, {80, 160}, {240, 320}, {160, 160}, {-160, -160}})
        EXPECT_EQ(RoundToFrame(time), rounded);
    KeyTrack track = TrackAt({100, 320});
    // The new frame length comes first, then the old. Time 320 is two frames of 160 and becomes
    // two of 200, while 100 is less than one whole frame and becomes 0.
    track.RescaleTimes(200, 160);
    EXPECT_EQ(track.keys[0].time, 0);
    EXPECT_EQ(track.keys[1].time, 400);
    track.RescaleTimes(160, 200);
    // An old length of 0 counts as 160. The call before brought the key back to 320, so it becomes
    // 400 again; left alone it would stay at 320.
    track.RescaleTimes(200, 0);  // as old files say
    EXPECT_EQ(track.keys[1].time, 400);
}

}  // namespace
}  // namespace kavel
