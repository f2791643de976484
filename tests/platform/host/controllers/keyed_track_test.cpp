/*
 * Exercises the interpolating float, rotation, position and scale tracks through the Control
 * interface, from plain values to keys, undo, clipboard, hit testing and storage. Track builds a
 * float track from (time, value) pairs and reads it back in the same form, so an edit can be
 * judged by comparing whole lists. Two global states steer the results: with animate on, SetValue
 * makes a key, and with it off, it shifts the keys that are there; an open hold gathers changes
 * into one undo record.
 */
#include "platform/host/controllers/keyed_track.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/host/base/bit_array.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/track_view/track_view.h"

namespace {

constexpr float DEGREE = 0.0174532925f;

using Keys = std::vector<std::pair<int, float>>;

// A float track with keys given as (time, value).
class Track {
  public:
    explicit Track(Keys keys = {}) : control(CreateInterpFloat()) {
        // Without this scope SetValue would add no keys, and the track would hold just a constant.
        AnimateScope on(true);
        for (auto [t, value] : keys) control->SetValue(t, &value);
    }
    ~Track() { delete control; }
    float At(int t) const {
        float value = -1;
        Interval valid = Interval::AllTime();
        control->GetValue(t, &value, valid, METHOD_ABSOLUTE);
        return value;
    }
    Keys All() const {
        Keys keys;
        for (int i = 0; i < control->NumKeys(); ++i)
            keys.emplace_back(control->GetKeyTime(i), At(control->GetKeyTime(i)));
        return keys;
    }
    // Replaces the selection, since SELECT_CLEAR_FIRST drops the old one. Indices are passed on
    // unchecked, so a test can also name a key that does not exist.
    void Select(std::vector<int> indices) {
        TrackHitTab hits;
        for (int i : indices) {
            TrackHit hit{i, 0};
            hits.Append(1, &hit);
        }
        control->SelectKeys(hits, SELECT_ON | SELECT_CLEAR_FIRST);
    }
    // Gives one character for each key in time order, so ".x." means that the second of three keys
    // is selected.
    std::string Selection() const {
        std::string marks;
        for (int i = 0; i < control->NumKeys(); ++i) marks += control->KeySelected(i) ? 'x' : '.';
        return marks;
    }
    Control* operator->() const { return control; }

    // Owned by the Track and deleted with it, so hand a Track on by reference and do not copy it.
    Control* control;
};

class KeyedTracks : public testing::Test {
  protected:
    // The undo list is global. Emptying it here keeps the records of one test, whose tracks are
    // gone by now, out of the next.
    ~KeyedTracks() override { theHold.ClearUndo(); }
};

TEST_F(KeyedTracks, ValuesKeysAndValidity) {
    Track track;
    float value = 3;
    track->SetValue(100, &value);
    EXPECT_EQ(track->NumKeys(), 0);
    Interval valid = Interval::AllTime();
    track->GetValue(5, &value, valid, METHOD_ABSOLUTE);
    // A track without keys is constant, so the interval stays as wide as it was passed in.
    EXPECT_EQ(valid, Interval::AllTime());

    Track keyed({{0, 0}, {100, 10}, {200, 10}});
    EXPECT_FLOAT_EQ(keyed.At(25), 2.5f);
    EXPECT_FLOAT_EQ(keyed.At(EarliestTime), 0);
    EXPECT_FLOAT_EQ(keyed.At(LatestTime), 10);
    keyed->GetValue(25, &value, valid, METHOD_ABSOLUTE);
    // The value changes between the keys at 0 and 100, so it holds for this one time only.
    EXPECT_EQ(valid, Interval(25, 25));

    // Without animate the whole track moves, so that it has the value set there.
    value = 4.5f;
    keyed->SetValue(25, &value);
    // The track read 2.5 at 25, so setting 4.5 there adds 2 to each key: 0, 10 and 10 become 2, 12
    // and 12.
    EXPECT_EQ(keyed.All(), (Keys{{0, 2}, {100, 12}, {200, 12}}));

    // A track marked as not keyable gets no key on any road.
    auto* keys = static_cast<IKeyControl*>(keyed->GetInterface(INTERFACE_KEYS));
    keys->TrackFlags() |= IKeyControl::TRACK_NOT_KEYABLE;
    AnimateScope on(true);
    keyed->SetValue(50, &value);
    keyed->AddNewKey(50, ADD_INTERPOLATED);
    keyed->CopyKeysFromTime(0, 50, 0);
    // The buffer takes its size from KeySize at run time. The key read into it is a valid one, so
    // the -1 from AppendKey comes from the flag and not from a bad record.
    std::vector<char> record(keys->KeySize());
    keys->ReadKey(0, reinterpret_cast<KeyRecord*>(record.data()));
    EXPECT_EQ(keys->AppendKey(reinterpret_cast<KeyRecord*>(record.data())), -1);
    EXPECT_EQ(keyed->NumKeys(), 3);
}

TEST_F(KeyedTracks, RotationsAndScales) {
    std::unique_ptr<Control> rotation(CreateInterpRotation()), scale(CreateInterpScale());
    auto rotationAt = [&](int t) {
        Quat q;
        Interval valid;
        rotation->GetValue(t, &q, valid, METHOD_ABSOLUTE);
        return q;
    };
    {
        AnimateScope on(true);
        // The end is negated, which is the same turn but gives a negative product with the start.
        // Plain interpolation would then go the long way round, whereas the short way is at 30
        // degrees halfway between 10 and 50.
        Quat from = QFromAngAxis(10 * DEGREE, Point3(0, 0, 1)),
             to = -QFromAngAxis(50 * DEGREE, Point3(0, 0, 1));
        rotation->SetValue(0, &from);
        rotation->SetValue(100, &to);
    }
    // q and -q are the same turn, so the absolute value of their product is compared with 1.
    EXPECT_NEAR(std::abs(rotationAt(50) % QFromAngAxis(30 * DEGREE, Point3(0, 0, 1))), 1, 1e-6)
        << "the short way";

    // A relative turn acts in the node's own axes, before the old value.
    Quat old = rotationAt(50);
    AngAxis turn(Point3(1, 0, 0), 20 * DEGREE);
    rotation->SetValue(50, &turn, 1, METHOD_RELATIVE);
    EXPECT_NEAR(std::abs(rotationAt(50) % (QFromAngAxis(20 * DEGREE, Point3(1, 0, 0)) * old)), 1, 1e-6);

    // Read relatively, a track acts on a given place from its own side.
    Matrix3 place = TranslationMatrix(Point3(1, 2, 3)), expected = Matrix3(rotationAt(50)) * place;
    Interval valid;
    rotation->GetValue(50, &place, valid, METHOD_RELATIVE);
    EXPECT_TRUE(place.Equals(expected, 1e-5f));

    // Doubling along x after a quarter turn of the axes doubles what is y to the track.
    ScaleValue first(Point3(1, 3, 1)), second(Point3(2, 1, 1), QFromAngAxis(90 * DEGREE, Point3(0, 0, 1))),
        result;
    scale->SetValue(0, &first);
    scale->SetValue(0, &second, 1, METHOD_RELATIVE);
    scale->GetValue(0, &result, valid, METHOD_ABSOLUTE);
    Matrix3 matrix;
    result.MakeMatrix(matrix);
    // The first scale left y at 3 and the second doubles it to 6, while x and z stay at 1.
    EXPECT_TRUE(matrix.Equals(ScaleMatrix(Point3(1, 6, 1)), 1e-5f));
}

TEST_F(KeyedTracks, OneUndoRecordForEachHold) {
    Track track({{0, 1}});
    // Animate is off again once the Track is built, so a set shifts its only key to exactly the
    // given value.
    auto set = [&](float value) { track->SetValue(0, &value); };
    theHold.Begin();
    set(2);
    set(3);
    theHold.TakeBack();  // the next step of a drag
    // TakeBack returns to the value from before Begin, past both 2 and 3, and leaves the hold open
    // for the next set.
    EXPECT_EQ(track.At(0), 1);
    set(4);
    theHold.Accept("drag");
    theHold.Begin();
    set(5);
    theHold.Accept("again");

    theHold.Undo();
    // The first undo takes back "again", from 5 to 4. The second takes back the whole drag, from 4
    // to 1, without stopping at the values in between.
    EXPECT_EQ(track.At(0), 4);
    theHold.Undo();
    EXPECT_EQ(track.At(0), 1);
    theHold.Redo();
    theHold.Redo();
    EXPECT_EQ(track.At(0), 5);

    theHold.Begin();
    track->DeleteKeys(KEYS_ALL);
    theHold.Cancel();
    EXPECT_EQ(track.All(), (Keys{{0, 5}}));
}

TEST_F(KeyedTracks, FindingAndSelecting) {
    Track track({{10, 0}, {20, 1}, {30, 2}});
    int t = 0;
    struct Case {
        int from;
        unsigned flags;
        int expected;
    };
    // The last two cases wrap around: after the last key at 30 comes the first at 10, and the
    // other way about. The start itself does not count, so searching from 20 never answers 20, and
    // a start between keys is allowed.
    for (Case c : {Case{20, KEY_TIME_AFTER, 30},
                   {20, KEY_TIME_BEFORE, 10},
                   {25, KEY_TIME_BEFORE, 20},
                   {30, KEY_TIME_AFTER, 10},
                   {10, KEY_TIME_BEFORE, 30}}) {
        EXPECT_EQ(track->NextKeyTime(c.from, c.flags, t), 1);
        EXPECT_EQ(t, c.expected) << c.from << " " << c.flags;
    }
    EXPECT_EQ(Track()->NextKeyTime(0, KEY_TIME_AFTER, t), 0);
    EXPECT_EQ(track->KeyIndex(20), 1);
    EXPECT_EQ(track->KeyIndex(21), -1);
    // There is no key 3, and an index past the end reads as time 0.
    EXPECT_EQ(track->GetKeyTime(3), 0);

    // Index 7 names no key and must be passed over without spoiling the selection of key 1.
    track.Select({1, 7});
    EXPECT_EQ(track.Selection(), ".x.");
    Tab<int> times;
    BitArray selected;
    EXPECT_EQ(track->KeyTimes(times, Interval(20, 30), 0), 1);
    ASSERT_EQ(times.Count(), 2);
    EXPECT_EQ(times[1], 30);
    EXPECT_EQ(track->KeySelection(selected, Interval(20, 30), 0), 1);
    // Bits count from the first key inside the interval and not from the start of the track: bit 0
    // is the selected key at 20, bit 1 the one at 30.
    EXPECT_TRUE(selected.Size() == 2 && selected.Test(0) && !selected.Test(1));
    EXPECT_EQ(track->GetTimeRange(Animatable::RANGE_SELECTED_KEYS), Interval(20, 20));
    EXPECT_EQ(track->GetTimeRange(Animatable::RANGE_ALL_KEYS), Interval(10, 30));

    // The new key lands at index 2, between 20 and 30, and takes the selection away from key 1.
    // Its value is what the track had there, 1.5, halfway between 1 and 2.
    track->AddNewKey(25, ADD_SELECT_ONLY | ADD_INTERPOLATED);
    EXPECT_EQ(track.Selection(), "..x.");
    EXPECT_FLOAT_EQ(track.At(25), 1.5f);
    track->DeleteKeys(KEYS_SELECTED);
    EXPECT_EQ(track->NumKeys(), 3);
}

struct Shift : TimeMap {
    explicit Shift(int by) : by(by) {}
    int MapTime(int t) override { return t + by; }
    int by;
};

// Runs each edit on a fresh track on which only the key at 10 is selected. The values 0 to 3 serve
// as names for the keys, so a result shows which key went where and which one was lost.
TEST_F(KeyedTracks, KeysMoveInTime) {
    const Keys start{{0, 0}, {10, 1}, {20, 2}, {30, 3}};
    // The keys lie 10 apart, so a shift by five ends between two of them and a shift by ten lands
    // on the next.
    Shift five(5), ten(10);
    struct Case {
        const char* name;
        std::function<void(Track&)> edit;
        Keys expected;
    };
    // A key moved onto another replaces it, so value 2 is lost. Sliding carries the later keys
    // along, or the earlier ones when going from last to first. Deleting 10 to 20 with its start
    // but not its end drops value 1 and pulls value 2 back to 10. Scaling that span by 2 puts its
    // end at 30 and pushes the last key to 40. Rescaling 0..30 to 100..160 doubles distances, so
    // 10 becomes 120; a source of no length gives no factor, and nothing moves.
    const std::vector<Case> cases = {
        {"selected keys",
         [&](Track& t) { t->MapKeys(&five, KEYS_SELECTED); },
         {{0, 0}, {15, 1}, {20, 2}, {30, 3}}},
        {"all keys", [&](Track& t) { t->MapKeys(&five, KEYS_ALL); }, {{5, 0}, {15, 1}, {25, 2}, {35, 3}}},
        {"others slide",
         [&](Track& t) { t->MapKeys(&five, KEYS_SELECTED | KEYS_SLIDE_OTHERS); },
         {{0, 0}, {15, 1}, {25, 2}, {35, 3}}},
        {"others slide, from the end",
         [&](Track& t) { t->MapKeys(&five, KEYS_SELECTED | KEYS_SLIDE_OTHERS | KEYS_LAST_TO_FIRST); },
         {{5, 0}, {15, 1}, {20, 2}, {30, 3}}},
        {"onto another key", [&](Track& t) { t->MapKeys(&ten, KEYS_SELECTED); }, {{0, 0}, {20, 1}, {30, 3}}},
        {"a copying drag",
         [&](Track& t) { t->CloneSelectedKeys(false), t->MapKeys(&five, KEYS_SELECTED); },
         {{0, 0}, {10, 1}, {15, 1}, {20, 2}, {30, 3}}},
        {"time deleted",
         [&](Track& t) { t->DeleteTime(Interval(10, 20), TIME_WITH_START); },
         {{0, 0}, {10, 2}, {20, 3}}},
        {"time emptied",
         [&](Track& t) { t->DeleteTime(Interval(10, 20), TIME_WITH_START | TIME_WITH_END | TIME_KEEP_GAP); },
         {{0, 0}, {30, 3}}},
        {"time scaled",
         [&](Track& t) { t->ScaleTime(Interval(10, 20), 2); },
         {{0, 0}, {10, 1}, {30, 2}, {40, 3}}},
        {"time inserted", [&](Track& t) { t->InsertTime(20, 7); }, {{0, 0}, {10, 1}, {27, 2}, {37, 3}}},
        {"rescaled",
         [&](Track& t) { t->RescaleTime(Interval(0, 30), Interval(100, 160)); },
         {{100, 0}, {120, 1}, {140, 2}, {160, 3}}},
        {"rescaled from nothing", [&](Track& t) { t->RescaleTime(Interval(5, 5), Interval(100, 160)); },
         start},
    };
    for (const Case& c : cases) {
        Track track(start);
        track.Select({1});
        c.edit(track);
        EXPECT_EQ(track.All(), c.expected) << c.name;
    }
}

TEST_F(KeyedTracks, CopyAndPaste) {
    // The second set has a single key, so its range starts and ends at 10, and copying must cope
    // with that too.
    for (const Keys& keys : {Keys{{10, 1}, {20, 2}, {30, 3}}, Keys{{10, 1}}}) {
        Track track(keys);
        Interval range = track->GetTimeRange(Animatable::RANGE_ALL_KEYS);
        TrackClipObject* clip = track->CopyTrackRange(range, 0);
        // The clip has to hold the keys by itself, since the track is emptied before they are
        // pasted back.
        track->DeleteKeys(KEYS_ALL);
        ASSERT_TRUE(track->TrackPasteable(clip, range, 0));
        track->PasteTrackRange(clip, range, 0);
        EXPECT_EQ(track.All(), keys);
        track->PasteTrackRange(clip, Interval(0, int(range.Length())), 0);
        EXPECT_EQ(track->GetKeyTime(0), 0);

        std::unique_ptr<Control> other(CreateInterpPosition());
        // Keys of floats do not fit a position track.
        EXPECT_FALSE(other->TrackPasteable(clip, range, 0));
        clip->DeleteThis();
    }
}

TEST_F(KeyedTracks, RowsAreHitWhereTheirKeysLie) {
    Track track({{0, 0}, {100, 1}, {200, 2}});
    track.Select({1});
    const RECT row{0, 20, 500, 34};
    // With a scale of 0.5 and a scroll of 10, time t lies at x = t * 0.5 - 10.
    auto hit = [&](int x, int y, unsigned flags) {
        TrackHitTab hits;
        track->HitTrack(hits, RECT{x - 60, y - 4, x + 60, y + 4}, row, 0.5f, 10,
                        flags);  // keys at -10, 40, 90
        std::vector<int> found;
        for (const TrackHit& h : hits) found.push_back(h.index);
        return found;
    };
    // Around 40 the rectangle runs from -20 to 100 and takes in all three keys; around 100 it runs
    // from 40 to 160 and misses the one at -10. At y = 60 it lies below the row, which ends at 34.
    EXPECT_EQ(hit(40, 27, 0), (std::vector<int>{0, 1, 2}));
    EXPECT_EQ(hit(100, 27, 0), (std::vector<int>{1, 2}));
    EXPECT_EQ(hit(40, 27, TRACK_HIT_UNSELECTED), (std::vector<int>{0, 2}));
    EXPECT_EQ(hit(40, 27, TRACK_HIT_FIRST), (std::vector<int>{0}));
    EXPECT_EQ(hit(40, 60, 0), std::vector<int>{});
}

TEST_F(KeyedTracks, SoftSelection) {
    Track track({{0, 0}, {25, 0}, {50, 0}, {90, 0}, {200, 0}});
    track.Select({2});
    auto* soft = dynamic_cast<ISoftSelect*>(track.control);
    soft->ComputeWeights(100, 0);
    // The weight is 1 - distance / 100, measured from the selected key at 50 and never below 0:
    // the key at 90 is 40 away and gets 0.6, the one at 200 gets 0.
    const float expected[] = {0.5f, 0.75f, 1, 0.6f, 0};
    for (int i = 0; i < 5; ++i) EXPECT_FLOAT_EQ(soft->Weight(i), expected[i]);
    soft->ReleaseWeights();
    EXPECT_EQ(soft->Weight(2), 0);
}

TEST_F(KeyedTracks, StoredAndCopied) {
    Track track({{0, 1}, {100, 5}});
    track.Select({1});
    ISave save;
    track->Save(&save);
    Track loaded;
    ILoad load(save.Bytes());
    EXPECT_EQ(loaded->Load(&load), IO_OK);
    EXPECT_EQ(loaded.All(), track.All());
    EXPECT_EQ(loaded.Selection(), ".x");

    DefaultRemapDir remap;
    std::unique_ptr<Control> clone(static_cast<Control*>(remap.CloneRef(track.control)));
    // Asked again for the same track, the directory answers with the clone it has already made.
    EXPECT_EQ(remap.CloneRef(track.control), clone.get());
    track->DeleteKeys(KEYS_ALL);
    EXPECT_EQ(clone->NumKeys(), 2);

    // Broken on purpose: every byte altered, every length cut.
    for (size_t i = 0; i < save.Bytes().size(); ++i) {
        std::vector<uint8_t> bytes = save.Bytes();
        bytes[i] ^= 0xFF;
        Track altered, cut;
        ILoad alteredLoad(bytes), cutLoad(save.Bytes().data(), i);
        // Neither result is checked, because a damaged stream may still be readable. What counts
        // is the state left behind: the altered track gives finite values, and in both tracks the
        // key times never run backwards.
        altered->Load(&alteredLoad);
        cut->Load(&cutLoad);
        EXPECT_TRUE(std::isfinite(altered.At(50))) << i;
        for (Track* t : {&altered, &cut}) {
            for (int k = 1; k < (*t)->NumKeys(); ++k) EXPECT_LE((*t)->GetKeyTime(k - 1), (*t)->GetKeyTime(k));
        }
    }
}

}  // namespace
