/*
 * Checks that key tracks come back from the shared tape as they were written, that older layouts
 * are understood, and that damaged input leaves a track without keys. FilledTrack builds a track
 * whose numbers tell their fields apart, WriteToTape resets the tape and writes it, and another
 * track then reads it. The older layouts are either listed value by value or made by taking values
 * out of a freshly written track.
 */
#include <gtest/gtest.h>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/key_track.h"
#include "tests/kavel/engine/codecs/record_tape.h"

namespace kavel {
namespace {

// Three keys whose values all differ.
KeyTrack FilledTrack(int type, bool wholeTangents, bool separate) {
    KeyTrack track;
    // Five links: three without digits, and two digits of one link each, 3 + 2 * 1 = 5. The counts
    // must agree, since the file holds all of them.
    track.Init(5, wholeTangents, false, 3, 2, 1);
    track.SetTangentMode(type, wholeTangents);
    track.SetNumLinkTracks(4);
    track.SetSeparateTracks(separate);
    // Seven decimals, one more than the text tolerance lets through, so that rounding really
    // happens in text mode.
    float value = 0.1234567f;
    const auto next = [&value] { return value += 1; };
    const auto fillTangents = [&next](KeyTangents& tangents) {
        for (int c = 0; c < 3; ++c) {
            for (float& handle : tangents.inHandle[c]) handle = next();
            // Outgoing handles are negative, so a swap with incoming ones shows by the sign as
            // well.
            for (float& handle : tangents.outHandle[c]) handle = -next();
            tangents.componentType[c] = c == 1;
        }
        tangents.inType = 5;
        tangents.outType = 2;
    };
    for (int i = 0; i < 3; ++i) {
        // Times are -160, 0 and 160, so a negative time is covered and the keys go in already
        // sorted.
        track.InsertKey(i, i * 160 - 160);
        Key& key = track.keys.Edit(i);
        key.footstepLocked = i == 1;
        key.footstepFraction = next();
        key.carried = next();
        key.tcb.bias = next();
        for (TCBParams& params : key.linkTcb) params.easeTo = next();
        for (KeyTangents& tangents : key.linkTangents) fillTangents(tangents);
        if (type == 1 && wholeTangents) fillTangents(key.tangents);
        // The shift gives each key its own set among the four link tracks: 1010, 101 and 10 in
        // binary.
        if (separate) key.linkTracks = LinkTrackSet::FromBits(0b1010 >> i);
    }
    return track;
}

void WriteToTape(const KeyTrack& track, bool text = false) {
    Tape() = {};
    Tape().text = text;
    track.Write();
}

void ExpectTangents(const KeyTangents& found, const KeyTangents& wanted, float tolerance) {
    for (int c = 0; c < 3; ++c) {
        for (int i = 0; i < 2; ++i) {
            EXPECT_NEAR(found.inHandle[c][i], wanted.inHandle[c][i], tolerance);
            EXPECT_NEAR(found.outHandle[c][i], wanted.outHandle[c][i], tolerance);
        }
        EXPECT_EQ(found.componentType[c], wanted.componentType[c]);
    }
    EXPECT_EQ(found.inType, wanted.inType);
    EXPECT_EQ(found.outType, wanted.outType);
}

TEST(KeyTrackFiles, GiveBackWhatWasWritten) {
    for (bool text : {false, true})
        for (int type : {0, 1})
            for (bool whole : {false, true})
                for (bool separate : {false, true}) {
                    // Binary values must match exactly. Text may be off by half a unit of the
                    // sixth decimal, 0.0000005, with a little room for float rounding.
                    const float tolerance = text ? 5.1e-7f : 0;
                    const KeyTrack written = FilledTrack(type, whole, separate);
                    WriteToTape(written, text);
                    KeyTrack read;
                    // Has to be set before Read, because the reading track decides by it whether
                    // it keeps the whole tangents or skips them.
                    read.wholeTangents = whole;
                    read.Read();
                    EXPECT_TRUE(Tape().good);
                    EXPECT_EQ(Tape().place, Tape().values.size());
                    ASSERT_EQ(read.GetNumKeys(), 3);
                    EXPECT_EQ(read.linkCount, 5);
                    EXPECT_EQ(read.linksPerDigit, 1);
                    EXPECT_EQ(read.linkTrackCount, 4);
                    for (int i = 0; i < 3; ++i) {
                        const Key &key = read.keys[i], &wanted = written.keys[i];
                        EXPECT_EQ(key.time, wanted.time);
                        EXPECT_EQ(key.footstepLocked, wanted.footstepLocked);
                        EXPECT_NEAR(key.footstepFraction, wanted.footstepFraction, tolerance);
                        EXPECT_NEAR(key.carried, wanted.carried, tolerance);
                        EXPECT_NEAR(key.tcb.bias, wanted.tcb.bias, tolerance);
                        EXPECT_EQ(key.linkTracks, wanted.linkTracks);
                        ASSERT_EQ(key.linkTcb.size(), wanted.linkTcb.size());
                        for (std::size_t l = 0; l < key.linkTcb.size(); ++l)
                            EXPECT_NEAR(key.linkTcb[l].easeTo, wanted.linkTcb[l].easeTo, tolerance);
                        ASSERT_EQ(key.linkTangents.size(), wanted.linkTangents.size());
                        for (std::size_t l = 0; l < key.linkTangents.size(); ++l)
                            ExpectTangents(key.linkTangents[l], wanted.linkTangents[l], tolerance);
                        ExpectTangents(key.tangents, wanted.tangents, tolerance);
                        EXPECT_FALSE(key.selected);
                    }
                }
}

TEST(KeyTrackFiles, OlderLayoutsAreUnderstood) {
    struct Case {
        const char* name;
        int version;
        std::vector<std::variant<int, float>> values;
        float fraction, carried, tension;
    };
    // A float zero by name, because a plain 0 in the table would be stored as an int, a different
    // kind of value on the tape.
    const float f = 0;
    // Up to version 14 the five zeros after the time still lead to a tension of 25, and so does
    // version 36, which has no such five values. In versions 16, 37 and 39 the third of the five
    // is the tension and is taken as it stands, 30. The 77 in version 14 is read over.
    const Case cases[] = {
        {"times alone", 9, {1, 320, f, f, f, f, f, 1}, 0, 0, 25},
        {"with fraction", 10, {1, 320, f, f, f, f, f, 1, 0.5f}, 0.5f, 0, 25},
        {"with one more", 14, {1, 320, f, f, f, f, f, 1, 0.5f, 77, 0.25f}, 0.5f, 0.25f, 25},
        {"link tracks", 16, {1, 0, 0, 0, 320, f, 1, 0.5f, 0.25f, f, f, 30.f, f, f}, 0.5f, 0.25f, 30},
        {"tangents in place of values", 36, {1, 0, 0, 0, 2, 1, 320, f, 1, 0.5f, 0.25f}, 0.5f, 0.25f, 25},
        {"both", 37, {1, 0, 0, 0, 2, 1, 320, f, 1, 0.5f, 0.25f, f, f, 30.f, f, f}, 0.5f, 0.25f, 30},
        {"whole tangents",
         39,
         {1, 0, 0, 0, 2, 1, 0, 320, f, 1, 0.5f, 0.25f, f, f, 30.f, f, f},
         0.5f,
         0.25f,
         30},
    };
    for (const Case& test : cases) {
        Tape() = {};
        Tape().version = test.version;
        Tape().values = test.values;
        KeyTrack track;
        track.Read();
        EXPECT_TRUE(Tape().good) << test.name;
        EXPECT_EQ(Tape().place, Tape().values.size()) << test.name;
        ASSERT_EQ(track.GetNumKeys(), 1) << test.name;
        const Key& key = track.keys[0];
        EXPECT_EQ(key.time, 320) << test.name;
        EXPECT_EQ(key.footstepLocked, 1) << test.name;
        EXPECT_EQ(key.footstepFraction, test.fraction) << test.name;
        EXPECT_EQ(key.carried, test.carried) << test.name;
        EXPECT_EQ(key.tcb.tension, test.tension) << test.name;
    }

    // Tangents had no types before version 44, and a track no digits before 52.
    WriteToTape(FilledTrack(1, false, false));
    Tape().version = 43;
    auto& values = Tape().values;
    // Takes the three digit counts out of the header of ten, which leaves the seven of kHeader.
    // The offsets below rely on this having been done first.
    values.erase(values.begin() + 6, values.begin() + 9);
    // A key has 10 values of its own, then 17 for each link: 12 handle numbers, 3 component types
    // and the incoming and outgoing type, which therefore start at offset 15.
    constexpr int kHeader = 7, kKey = 10, kTangents = 17, kLinks = 5;
    // Goes from the last link of the last key to the first, because an erase moves everything
    // behind it and would spoil the offsets still to be used.
    for (int i = 2; i >= 0; --i)
        for (int l = kLinks - 1; l >= 0; --l) {
            const auto types =
                values.begin() + kHeader + i * (kKey + kLinks * kTangents) + kKey + l * kTangents + 15;
            values.erase(types, types + 2);
        }
    KeyTrack track;
    track.Read();
    EXPECT_TRUE(Tape().good);
    EXPECT_EQ(Tape().place, values.size());
    ASSERT_EQ(track.GetNumKeys(), 3);
    // Types that the file lacks come out as 6, not as the 5 and 2 that FilledTrack had set.
    EXPECT_EQ(track.GetKeyTangentType(2, 4, true, false), 6);
    // The last handle number of the last link in the last key: one value too many or too few
    // anywhere before it would show here.
    const float last = track.GetKeyTangent(2, 4, 2, false, false)[1];
    EXPECT_EQ(last, FilledTrack(1, false, false).GetKeyTangent(2, 4, 2, false, false)[1]);

    // A layout that is set afterwards keeps the tangents of the links.
    track.SetDigitLayout(4, 0, 0);
    EXPECT_NE(track.GetKeyTangent(2, 3, 2, false, false)[1], 0);
}

TEST(KeyTrackFiles, ATrackThatKeepsNoWholeTangentsSkipsThem) {
    WriteToTape(FilledTrack(1, true, true));
    KeyTrack track;
    track.Read();
    EXPECT_TRUE(Tape().good);
    EXPECT_EQ(Tape().place, Tape().values.size());
    EXPECT_EQ(track.GetTangents(0, 0, true), nullptr);
    // The last key holds 1010 shifted right by two. It only comes out right if the skipped
    // tangents of the keys before it were passed over in full.
    EXPECT_EQ(track.keys[2].linkTracks.Bits(), 0b10u);
}

TEST(KeyTrackFiles, BrokenOnesLeaveNoKeys) {
    WriteToTape(FilledTrack(1, true, true));
    const std::vector<std::variant<int, float>> whole = Tape().values;
    for (std::size_t length = 0; length < whole.size(); length += 7) {
        Tape() = {};
        Tape().values.assign(whole.begin(), whole.begin() + length);
        // Begins with three keys, so that finding none afterwards means Read removed them.
        KeyTrack track = FilledTrack(0, false, false);
        track.Read();
        EXPECT_FALSE(Tape().good) << length;
        EXPECT_EQ(track.GetNumKeys(), 0) << length;
    }
    // Counts: keys, link tracks, links, links without digits, digits, links per digit.
    for (int place : {0, 2, 5, 6, 7, 8})
        for (int count : {-1, 2000000000}) {
            Tape() = {};
            Tape().values = whole;
            Tape().values[place] = count;
            KeyTrack track;
            track.Read();
            EXPECT_FALSE(Tape().good) << place << " " << count;
            EXPECT_EQ(track.GetNumKeys(), 0);
            // A failed read must leave the counts usable: these calls have no expectation of their
            // own and only have to run through.
            track.SetSeparateTracks(true);
            track.InsertKey(0, 0);  // still a track
        }
}

}  // namespace
}  // namespace kavel
