/*
 * Checks that key lists keep everything that belongs to a key together while keys are inserted,
 * deleted, pasted, moved and merged. A list has its keys in a track and its poses in records
 * beside it, matched by index. The helpers write numbers made from an id into all these places,
 * and later work out from the id in the key what the rest must be. The long random test applies
 * each edit to a list and to a plain map and compares the two after every step; the others check
 * single rules with fixed keys.
 */
#include "kavel/engine/keys/key_lists.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "kavel/engine/keys/footstep_timing.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kLinks = 4;

// Everything that belongs to a key tells which key it is.
float Mark(int id, int place) {
    // Places stay below 100, so no two keys share a number: key 2 at place 51 gives 251. A float
    // holds whole numbers of this size exactly.
    return float(id * 100 + place);
}

// The id goes into carried, from which ExpectOneKey gets everything else. Links use the places
// from 0 and from 10, values that a key has once those from 50.
void MarkKey(ChainKeyList& list, int i, int id) {
    Key& key = list.track->keys.Edit(i);
    key.carried = float(id);
    // Shuffle counts on this same rule when keys meet.
    key.selected = id % 3 == 0;
    key.tcb.bias = Mark(id, 50);
    key.tangents.inHandle[1][1] = Mark(id, 51);
    key.linkSelected.ClearAll();
    for (int l = 0; l < kLinks; ++l) {
        key.linkTcb[l].tension = Mark(id, l);
        key.linkTangents[l].outHandle[2][1] = Mark(id, 10 + l);
        // The low bits of the id choose the selected links: id 5 selects links 0 and 2.
        if (id >> l & 1) key.linkSelected.Set(l);
    }
    list.records.Edit(i).eulers[5] = Mark(id, 52);
    list.records.Edit(i).rotations[1].x = Mark(id, 53);
}

void ExpectOneKey(const ChainKeyList& list, int i) {
    const Key& key = list.track->keys[i];
    const int id = int(key.carried);
    EXPECT_EQ(key.selected, id % 3 == 0);
    EXPECT_EQ(key.tcb.bias, Mark(id, 50));
    EXPECT_EQ(key.tangents.inHandle[1][1], Mark(id, 51));
    // These two have to stop the function, because the loop below indexes both arrays.
    ASSERT_EQ(key.linkTcb.size(), std::size_t(kLinks));
    ASSERT_EQ(key.linkTangents.size(), std::size_t(kLinks));
    for (int l = 0; l < kLinks; ++l) {
        EXPECT_EQ(key.linkTcb[l].tension, Mark(id, l));
        EXPECT_EQ(key.linkTangents[l].outHandle[2][1], Mark(id, 10 + l));
        const bool isHeld = key.linkTracks.Has(l);
        // The selection is compared only for links that the key holds. What is left in the bit of
        // a link that was taken away does not matter.
        EXPECT_EQ(isHeld && key.linkSelected.Test(l), isHeld && (id >> l & 1));
        EXPECT_EQ(key.linkTimes[l], key.time);
    }
    EXPECT_EQ(list.records[i].eulers[5], Mark(id, 52));
    EXPECT_EQ(list.records[i].rotations[1].x, Mark(id, 53));
}

// A list beside what it should hold: key and link tracks by time.
struct Expected {
    int id;
    LinkTrackSet linkTracks;
    bool operator==(const Expected&) const = default;
};
// Edits have to be made on both members alike, as Check compares them.
struct Pair {
    ChainKeyList list;
    std::map<int, Expected> expected;

    Pair() {
        list.track = NewKeyTrack(kLinks, true, kLinks, 0, 0);
        list.track->SetTangentMode(1, true);
        list.track->SetNumLinkTracks(kLinks);
        list.track->SetSeparateTracks(true);
    }

    void Insert(int time, int id, LinkTrackSet linkTracks) {
        // A time that is taken stays as it is in both, so the id is used up without a key.
        if (expected.count(time)) return;
        ChainKeyRecord pose;
        pose.valueCount = 3 * kLinks;
        // This index keeps the keys in order of time. The new key lies there afterwards, which is
        // why it can be marked at the same index.
        const int i = list.track->FindKeyAtOrAfterTime(time);
        list.InsertKeyLinks(pose, i, time, linkTracks);
        MarkKey(list, i, id);
        expected[time] = {id, linkTracks};
    }

    void Check() const {
        // Keys and records are matched by index, so different sizes would make every further
        // comparison meaningless.
        ASSERT_EQ(list.records.size(), list.track->keys.size());
        std::map<int, Expected> found;
        for (int i = 0; i < list.track->GetNumKeys(); ++i) {
            ExpectOneKey(list, i);
            const Key& key = list.track->keys[i];
            if (i > 0) {
                // Strictly less: two keys at one time would also merge in the map below and go
                // unnoticed.
                EXPECT_LT(list.track->keys[i - 1].time, key.time);
            }
            found[key.time] = {int(key.carried), key.linkTracks};
        }
        EXPECT_EQ(found, expected);
    }
};

// Moves all keys to other times and sorts them; of keys that meet one stays.
void Shuffle(Pair& pair, std::mt19937& random) {
    std::multimap<int, Expected> moved;
    int i = 0;
    for (const auto& [time, key] : pair.expected) {
        const int to = int(random() % 50);
        // The map and the track are both in order of time, so counting along finds the matching
        // key. The track is out of order from here until SortKeys.
        pair.list.track->SetKeyTime(i++, to);
        moved.emplace(to, key);  // equal times keep their order
    }
    pair.list.SortKeys();
    pair.expected.clear();
    for (const auto& [time, key] : moved) {
        const auto [kept, isNew] = pair.expected.emplace(time, key);
        // The first key to arrive stays unless a later one is selected and it is not. With ids 4,
        // 6 and 9 at one time, 6 takes the place of 4, and 9 does not take that of 6.
        if (!isNew && key.id % 3 == 0 && kept->second.id % 3 != 0) kept->second = key;
    }
}

TEST(KeyLists, PosesValuesTangentsAndSelectionFollowTheirKeysThroughAllEdits) {
    // The fixed seed gives the same sequence in every run, so a failing step can be repeated.
    std::mt19937 random(7);
    Pair lists[2];
    int nextId = 1;
    for (int step = 0; step < 4000; ++step) {
        const int which = int(random() % 2);
        Pair& pair = lists[which];
        const Pair& other = lists[1 - which];
        ChainKeyList& list = pair.list;
        const int time = int(random() % 50);
        // Gives 1 to 15, so at least one of the four link tracks is in it.
        const LinkTrackSet mask = LinkTrackSet::FromBits(random() % 15 + 1);
        const int count = int(pair.expected.size());
        const int victim = count ? int(random() % count) : 0;
        // For an empty list this is the end of the map, which the cases below must not use; they
        // leave first if there is no key.
        const auto at = std::next(pair.expected.begin(), victim);
        const int operation = int(random() % 16);
        switch (operation) {
            // Operations 9 to 15 come here, so 7 of 16 steps try to insert and the lists do not
            // run empty for long.
            default: pair.Insert(time, nextId++, mask); break;
            case 0:
                if (!count) break;
                list.DeleteKey(victim);
                pair.expected.erase(at);
                break;
            case 1:
            case 2:
                if (!count) break;
                at->second.linkTracks -= mask;
                // The call tells whether the key lost its last link track. If so the key itself is
                // gone.
                EXPECT_EQ(list.DeleteKeyLinks(victim, mask), !at->second.linkTracks);
                if (!at->second.linkTracks) pair.expected.erase(at);
                break;
            case 3: Shuffle(pair, random); break;
            case 4:
                list.ClearLinkTracks(mask);
                for (auto& [unused, key] : pair.expected) key.linkTracks -= mask;
                std::erase_if(pair.expected, [](const auto& key) { return !key.second.linkTracks; });
                break;
            case 5:
                // The range includes both ends, and the copied keys count their time from its
                // start. What the list held before is gone.
                list.ExtractKeys(other.list, time, time + 20);
                pair.expected.clear();
                for (const auto& [t, key] : other.expected)
                    if (t >= time && t <= time + 20) pair.expected[t - time] = key;
                break;
            case 6:
                list.InsertKeysAt(other.list, time);
                // Pasting drops the keys from that time on before the others come in, moved by the
                // same time.
                pair.expected.erase(pair.expected.lower_bound(time), pair.expected.end());
                for (const auto& [t, key] : other.expected) pair.expected[t + time] = key;
                break;
            case 7: {
                // Appended keys start one frame behind the last key, or at 0 if there is none.
                const int offset = count ? pair.expected.rbegin()->first + GetTicksPerFrame() : 0;
                list.AppendKeys(other.list);
                for (const auto& [t, key] : other.expected) pair.expected[t + offset] = key;
                break;
            }
            case 8:
                list.Assign(other.list);
                pair.expected = other.expected;
                break;
        }
        // Pasting moves keys away and doubles them: bring them back.
        if (!pair.expected.empty() && pair.expected.rbegin()->first >= 100) Shuffle(pair, random);
        // A failed ASSERT only leaves the function it is in, so this macro is needed to end the
        // test too. The next line does the same for failed EXPECTs, so that only the first bad
        // step is reported.
        ASSERT_NO_FATAL_FAILURE(pair.Check()) << step;
        if (HasFailure()) FAIL() << "operation " << operation << " in step " << step;
    }
    // Makes sure that the run really tried many insertions.
    EXPECT_GT(nextId, 1000);
}

TEST(KeyLists, OfKeysAtOneTimeThePosedOrLockedOneStays) {
    struct Kind {
        PosedBy posedBy;
        int footstepLocked;
    };
    constexpr Kind kGait = {PosedBy::Gait, 0}, kPosed = {PosedBy::Animator, 0}, kLocked = {PosedBy::Gait, 1};
    const struct {
        // Locked goes before posed by the animator, and that before the rest. Between equals the
        // later key stays.
        Kind first, second;
        int kept;
    } cases[] = {{kGait, kGait, 1},   {kPosed, kGait, 0},   {kGait, kPosed, 1},
                 {kPosed, kPosed, 1}, {kLocked, kPosed, 0}, {kPosed, kLocked, 1}};
    for (const auto& [first, second, kept] : cases) {
        ChainKeyList list;
        list.track = NewKeyTrack(1, false, 1, 0, 0);
        for (int i = 0; i < 4; ++i) {
            list.InsertKey(ChainKeyRecord(), i, 10 * i);
            // The two keys that meet, 1 and 2, thus carry 0 and 1, the numbers used in the kept
            // column.
            list.track->keys.Edit(i).carried = float(i - 1);
        }
        for (int i : {1, 2}) {
            Key& key = list.track->keys.Edit(i);
            key.time = 15;
            key.posedBy = (i == 1 ? first : second).posedBy;
            key.footstepLocked = (i == 1 ? first : second).footstepLocked;
        }
        // Only the meeting keys at 15 lie in the range, and those at 0 and 30 stay. With true as
        // the last argument, those outside go as well.
        list.DeleteInvalidKeys(5, 25, false);
        ASSERT_EQ(list.records.size(), 3u);
        EXPECT_EQ(list.track->keys[1].carried, kept);
        list.DeleteInvalidKeys(5, 25, true);
        ASSERT_EQ(list.track->GetNumKeys(), 1) << "only what lies in the range";
        EXPECT_EQ(list.track->keys[0].carried, kept);
    }
}

TEST(KeyLists, KeysKeepWhatFitsIntoAnotherLayout) {
    Pair wide;
    // The bits stand for link tracks 0 and 2, and only the first of them has a place in the narrow
    // list.
    for (int id = 1; id <= 3; ++id) wide.Insert(10 * id, id, LinkTrackSet::FromBits(0b0101));

    // Two link tracks out of four, no tangents.
    ChainKeyList narrow;
    narrow.track = NewKeyTrack(2, false, 2, 0, 0);
    narrow.track->SetNumLinkTracks(2);
    narrow.track->SetSeparateTracks(true);
    narrow.AppendKeys(wide.list);
    ASSERT_EQ(narrow.records.size(), 3u);
    EXPECT_EQ(narrow.track->keys[1].linkTcb.size(), 2u);
    EXPECT_EQ(narrow.track->GetLinkKeyTCB(1, 0).tension, Mark(2, 0));
    EXPECT_TRUE(narrow.track->keys[1].linkTangents.empty());

    // A track whose links move together: its keys belong to all links wherever they come to lie.
    ChainKeyList whole;
    whole.track = NewKeyTrack(kLinks, false, kLinks, 0, 0);
    whole.AppendKeys(wide.list);
    EXPECT_EQ(whole.track->keys[2].tcb.bias, Mark(3, 50));
    // The keys come back from a track without separate links, so they are given all four link
    // tracks and each link gets the one bias of the key, 350 for id 3.
    wide.list.AppendKeys(whole);
    const Key& returned = wide.list.track->keys.back();
    EXPECT_EQ(returned.linkTracks.Bits(), 0b1111u);
    for (const TCBParams& params : returned.linkTcb) EXPECT_EQ(params.bias, Mark(3, 50));
}

TEST(KeyLists, PastingLeavesOutTheEndsThatTheSourceMarks) {
    constexpr LinkTrackSet kFirst = LinkTrackSet::First(1);
    Pair source, target;
    for (int id = 1; id <= 4; ++id) source.Insert(10 * (id - 1), id, kFirst);
    for (int id = 5; id <= 7; ++id) target.Insert(10 * (id - 4), id, kFirst);
    // Of the source keys at 0, 10, 20 and 30 only ids 2 and 3 remain. Their times still count from
    // the source's own zero, so pasting at 25 puts them at 35 and 45, and the target key at 30 is
    // dropped.
    source.list.track->omitFirst = source.list.track->omitLast = 1;
    target.list.InsertKeysAt(source.list, 25);
    target.expected = {{10, {5, kFirst}}, {20, {6, kFirst}}, {35, {2, kFirst}}, {45, {3, kFirst}}};
    target.Check();

    // Before the first key nothing of the target is left.
    target.list.InsertKeysAt(source.list, 5);
    target.expected = {{15, {2, kFirst}}, {25, {3, kFirst}}};
    target.Check();
}

TEST(KeyLists, LinksAreStoredInTheKeyThatIsThere) {
    Pair pair;
    ChainKeyRecord pose;
    pose.valueCount = 3 * kLinks;
    pose.eulers[0] = 1;
    pose.eulers[3] = 2;
    pair.list.InsertKey(pose, -1, 100, 0);
    pose.eulers[0] = 3;
    pose.eulers[3] = 4;
    // Each link has three angles, so link 1 starts at index 3. Time 100 is taken and one link is
    // named: its 4 is stored in the existing key, and the 3 meant for link 0 is not.
    pair.list.InsertKey(pose, 0, 100, 1);
    ASSERT_EQ(pair.list.records.size(), 1u);
    EXPECT_EQ(pair.list.records[0].eulers[0], 1);
    EXPECT_EQ(pair.list.records[0].eulers[3], 4);
    EXPECT_EQ(pair.list.track->keys[0].linkTracks.Bits(), 0b0011u);

    pair.list.InsertKey(pose, 0, 100);  // a whole key never replaces one
    EXPECT_EQ(pair.list.records[0].eulers[0], 1);

    // Toes that share a link track are stored together, on legs with and without a horse link.
    for (bool horse : {false, true}) {
        const int toes = horse ? 4 : 3;
        LimbKeyList leg;
        leg.track = NewKeyTrack(toes, false, toes, 0, 0);
        // The last link track, number toes, is the one that the toes share.
        leg.track->SetNumLinkTracks(toes + 1);
        leg.track->SetSeparateTracks(true);
        LimbKeyRecord step;
        leg.InsertKeyLinks(step, 0, 0, LinkTrackBit(0));
        for (DigitRecord& digit : step.pose.digits) digit.links[0].angles[2] = 0.5f;
        // This value is a sign of storing too much: only the track of the toes is named below, so
        // the key must keep its 0.
        step.upperEuler[0] = 1;
        leg.SetKey(step, 0, LinkTrackBit(toes), true, horse);
        for (const DigitRecord& digit : leg.records[0].pose.digits) EXPECT_EQ(digit.links[0].angles[2], 0.5f);
        EXPECT_EQ(leg.records[0].upperEuler[0], 0);
        EXPECT_EQ(leg.track->keys[0].linkTracks, LinkTrackBit(0) | LinkTrackBit(toes));
    }
}

TEST(KeyLists, CopiesTakeTheRotationMode) {
    LimbKeyList source, copy;
    source.track = std::make_unique<KeyTrack>();
    source.eulerMode = 1;
    source.eulerOrder = 3;
    // The three modes differ, so that one copied into the place of another would show.
    source.digitEulerOrder = 2;
    copy.Assign(source);
    EXPECT_EQ(copy.eulerMode, 1);
    EXPECT_EQ(copy.eulerOrder, 3);
    EXPECT_EQ(copy.digitEulerOrder, 2);
}

}  // namespace
}  // namespace kavel
