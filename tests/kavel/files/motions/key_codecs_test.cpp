// Every kind of key through the real stream, in all of its back ends.
#include <gtest/gtest.h>

#include <random>

#include "kavel/engine/keys/foot_contact.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/step_lists.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/chain_key_files.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/limbs/limb_key_files.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/limb_record.h"
#include "tests/kavel/files/stream_file.h"

namespace kavel {
namespace {

// One number serves as entry count of the chain, as value count of its keys and as argument to the
// head list's codecs. Writer, reader and comparison must agree on it: a larger one in the
// comparison would look at angles that never went through the stream.
constexpr int kChainValues = 12;

// Calls f with all that files keep of a record: floats with their number, or an int.
template <typename F>
void ForEachValue(PelvisKeyRecord& key, F f) {
    f(key.rotation.Floats(), 4);
    f(key.euler.Floats(), 3);
}
template <typename F>
void ForEachValue(TurnKeyRecord& key, F f) {
    f(key.rotation.Floats(), 4);
    f(key.relativeRotation.Floats(), 4);
    f(key.eulers, 4);
    f(key.support);
}
template <typename F>
void ForEachValue(HorizontalKeyRecord& key, F f) {
    f(key.position.Floats(), 4);
    // Single floats go as arrays of length one, so f needs just two forms: a pointer with a count
    // for floats, and a lone int. Fill takes the int by reference, so a field has to be a real int
    // to fit.
    for (float* value : {&key.polarAngle, &key.polarDistance, &key.balanceFactor}) f(value, 1);
    for (int* value : {&key.supportState, &key.legStates[0], &key.legStates[1]}) f(*value);
}
template <typename F>
void ForEachValue(VerticalKeyRecord& key, F f) {
    for (float* value : {key.spare0, key.reach, key.spare4, key.spare6, key.spare8}) f(value, 2);
    for (float* value : {&key.comHeight, &key.height, &key.heightFraction, &key.legFraction,
                         &key.ballisticTension, &key.dynamicsBlend})
        f(value, 1);
    for (int* value : {&key.phase[0], &key.phase[1]}) f(*value);
}
template <typename F>
void ForEachValue(PropKeyRecord& key, F f) {
    f(key.posSpace);
    f(key.rotSpace);
    for (Rotation& rotation : key.rotations) f(rotation.Floats(), 4);
    for (Point& point : key.points) f(point.Floats(), 4);
}
template <typename F>
void ForEachValue(ChainKeyRecord& key, F f) {
    f(key.eulers, kChainValues);
    f(key.base.Floats(), 4);
}
template <typename F>
void ForEachValue(HeadKeyRecord& key, F f) {
    f(key.rotation.Floats(), 4);
    f(key.euler.Floats(), 3);
    f(&key.headBlend, 1);
    // f goes on as a copy here, as in all of these functions. A functor can therefore keep results
    // only behind a pointer, as Collect does.
    ForEachValue(key.neck, f);
}
template <typename F>
void ForEachValue(LimbKeyRecord& key, F f) {  // an arm
    f(key.joint, 2);
    f(key.upperRotation.Floats(), 4);
    f(key.upperEuler.Floats(), 3);
    f(key.clavicle, 2);
    for (float* value : {&key.swivel, &key.ikBlend, &key.ikAnkleTension}) f(value, 1);
    for (Point* point : {&key.endPosition, &key.ikTarget, &key.pole, &key.firstPivot, &key.secondPivot})
        f(point->Floats(), 4);
    for (int* value : {&key.gait, &key.footstepPhase, &key.ikSpace, &key.pivotLink, &key.pivotDigit,
                       &key.solePivot, &key.digitPivot, &key.ikJoinedPivot})
        f(*value);
    f(key.pose.angles.Floats(), 3);
    f(key.pose.euler.Floats(), 3);
    for (Rotation* rotation : {&key.pose.rotation, &key.pose.footstepRotation, &key.pose.orientation})
        f(rotation->Floats(), 4);
    // Goes through every digit and link that the record holds, whatever counts Arm() sets.
    for (DigitRecord& digit : key.pose.digits)
        for (DigitRecord::Link& link : digit.links) {
            f(link.rotation.Floats(), 4);
            f(link.derivedRotation.Floats(), 4);
            f(link.angles.Floats(), 3);
        }
}

// The codecs. Those of chains and limbs take the structure from the part.
template <typename Codec>
void WithChain(ChainKeyList& list, Codec codec) {
    ChainRecord chain;
    chain.entryCount = kChainValues;
    // The codecs want a whole chain, so the list moves into a temporary one for the call.
    chain.keys = std::move(list);
    codec(chain);
    // Needed in both directions: after reading, the keys would otherwise die with the chain, and
    // after writing, the test still compares the list that it wrote.
    list = std::move(chain.keys);
}
// Writing and reading each build their own, and both must describe the same hand, since the codecs
// take the layout from it.
LimbRecord Arm() {
    LimbRecord arm;
    arm.hand.digitCount = kMaxDigits;
    arm.hand.digits[0].linkCount = kMaxDigitLinks;
    return arm;
}
void Write(PelvisKeyList& list) {
    WritePelvisKeyList(list);
}
void Read(PelvisKeyList& list) {
    ReadPelvisKeyList(list);
}
void Write(TurnKeyList& list) {
    WriteTurnKeyList(list);
}
void Read(TurnKeyList& list) {
    ReadTurnKeyList(list);
}
void Write(HorizontalKeyList& list) {
    WriteHorizontalKeys(list);
}
void Read(HorizontalKeyList& list) {
    ReadHorizontalKeys(list);
}
void Write(PropKeyList& list) {
    WritePropKeyList(list);
}
void Read(PropKeyList& list) {
    ReadPropKeyList(list);
}
void Write(ChainKeyList& list) {
    WithChain(list, WriteChainKeyList);
}
void Read(ChainKeyList& list) {
    WithChain(list, ReadChainKeyList);
}
void Write(HeadKeyList& list) {
    list.Write(kChainValues);
}
void Read(HeadKeyList& list) {
    list.Read(kChainValues);
}
void Write(LimbKeyList& list) {
    WriteLimbKeyList(Arm(), list);
}
void Read(LimbKeyList& list) {
    ReadLimbKeyList(Arm(), list, false);
}
void Write(VerticalKeyList& list) {
    // Takes one call for each leg. Reading must keep this order, as the stream gives things back
    // in the order in which they were written.
    for (const int leg : {0, 1}) WriteVerticalKeys(list, leg);
}
void Read(VerticalKeyList& list) {
    // Nothing is checked between the calls, so the second leg is also read after the first has
    // failed. The list must still be empty then.
    for (const int leg : {0, 1}) ReadVerticalKeys(list, leg);
}

// The empty fallback. Chain and head records prefer the plain overloads below. A new kind of
// record that needs such a step must get an overload too, for without one it lands here and the
// compiler says nothing.
template <typename Record>
void MakeRotations(Record&) {}
void MakeRotations(ChainKeyRecord& key) {
    // ForEachValue doesn't touch the count, so it is set here before the conversion. All of this
    // has to run after Fill, which supplies the angles.
    key.valueCount = kChainValues;
    ChainKeyEulerToQuats(key, false, 0);
}
void MakeRotations(HeadKeyRecord& key) {
    MakeRotations(key.neck);
}

// Every value differs, so that none can take the place of another.
template <typename List>
List RandomKeys(int count) {
    // Static, so a second call for the same kind of list goes on in the sequence instead of
    // starting again. The keys written and the keys read over thus differ, and a value that the
    // reader leaves alone shows up.
    static std::mt19937 random(1);
    struct Fill {
        void operator()(float* values, int n) const {
            for (int i = 0; i < n; ++i) values[i] = std::uniform_real_distribution<float>(-1, 1)(random);
        }
        // An even draw gives 2 and an odd one 3, so an int that comes back as 0 or 1 is noticed at
        // once.
        void operator()(int& value) const { value = 2 + int(random() % 2); }
    };
    List list;
    list.records.resize(std::size_t(count));
    for (auto& record : list.records.EditAll()) {
        ForEachValue(record, Fill());
        MakeRotations(record);
    }
    return list;
}

// Takes the records by value because ForEachValue wants them mutable. Both are flattened in the
// same order, and the index in a failure message is the place in that order. A tolerance of 0 asks
// for equal values.
template <typename Record>
void ExpectSameValues(Record found, Record wanted, float tolerance) {
    // A double holds every float and every 32-bit int exactly, so both can share one list without
    // loss.
    std::vector<double> values[2];
    for (int i = 0; i < 2; ++i) {
        struct Collect {
            void operator()(const float* floats, int n) const { all->insert(all->end(), floats, floats + n); }
            void operator()(int number) const { all->push_back(number); }
            std::vector<double>* all;
        };
        ForEachValue(i == 0 ? found : wanted, Collect{&values[i]});
    }
    for (std::size_t i = 0; i < values[0].size(); ++i)
        EXPECT_NEAR(values[0][i], values[1][i], tolerance) << i;
}

template <typename List>
class KeyCodecs : public testing::Test {};
using AllLists = testing::Types<PelvisKeyList, TurnKeyList, HorizontalKeyList, VerticalKeyList, PropKeyList,
                                ChainKeyList, HeadKeyList, LimbKeyList>;
// Each test below runs once for each list. A new kind of key needs its ForEachValue, its Write and
// Read, and a place in AllLists.
TYPED_TEST_SUITE(KeyCodecs, AllLists);

TYPED_TEST(KeyCodecs, GiveBackWhatTheyWrote) {
    for (const IOProcessor::Mode mode : {IOProcessor::Text, IOProcessor::Binary, IOProcessor::Scene}) {
        SCOPED_TRACE(mode);
        // The list to read into already has one key with other values, so the reader must replace
        // both number and contents.
        TypeParam keys = RandomKeys<TypeParam>(3), back = RandomKeys<TypeParam>(1);
        StreamFile file(mode);
        file.Write([&keys] { Write(keys); });
        EXPECT_EQ(file.Read([&back] { Read(back); }), IOProcessor::Good);
        // The reader must take exactly what was written. Anything left over would be taken for the
        // start of whatever follows in a larger file.
        EXPECT_TRUE(file.atEnd);
        // Fatal, because the loop below indexes the read records by the number of written ones.
        ASSERT_EQ(back.records.size(), keys.records.size());
        // Binary and scene files must return the very same values. Text may be off by 5.1e-7, just
        // over half a unit of the sixth decimal: 0.1234567 may come back as 0.123457, which is
        // 3e-7 away, but not as 0.12346.
        for (std::size_t i = 0; i < keys.records.size(); ++i)
            ExpectSameValues(back.records[i], keys.records[i], mode == IOProcessor::Text ? 5.1e-7f : 0);
    }
}

TYPED_TEST(KeyCodecs, RefuseBrokenFilesAndLeaveNoKeys) {
    for (const IOProcessor::Mode mode : {IOProcessor::Binary, IOProcessor::Scene}) {
        TypeParam keys = RandomKeys<TypeParam>(2);
        StreamFile file(mode);
        file.Write([&keys] { Write(keys); });
        const std::string whole = file.bytes;
        const auto expectRefused = [&file] {
            // Starts with a key, so that an empty list afterwards proves that the reader cleared
            // it.
            TypeParam back = RandomKeys<TypeParam>(1);
            EXPECT_NE(file.Read([&back] { Read(back); }), IOProcessor::Good);
            EXPECT_TRUE(back.records.empty());
        };
        // Tries at most 20 cuts, from the empty file upwards and never the whole one. With 200
        // bytes the step is 11, which gives the 19 lengths 0, 11 and so on up to 198.
        for (std::size_t length = 0; length < whole.size(); length += 1 + whole.size() / 20) {
            SCOPED_TRACE(length);
            file.bytes = whole.substr(0, length);
            expectRefused();
        }
        const std::size_t count = mode == IOProcessor::Scene ? 6 : 0;  // behind id and length of the chunk
        // As little-endian counts these are -1 and 2147483647, the largest int. The reader must
        // refuse both rather than make room for so many keys.
        for (const char* wrong : {"\xFF\xFF\xFF\xFF", "\xFF\xFF\xFF\x7F"}) {
            file.bytes = whole;
            // Makes sure that the count of the two keys really lies here. If the layout moved, the
            // bytes below would damage something else.
            ASSERT_EQ(file.bytes[count], 2);
            file.bytes.replace(count, 4, wrong, 4);
            expectRefused();
        }
    }
}

// Reads into a fresh value and writes that: the same file again, from every back end.
template <typename Value, typename WriteValue, typename ReadValue>
void ExpectSameFileAgain(const Value& value, WriteValue write, ReadValue read) {
    for (const IOProcessor::Mode mode : {IOProcessor::Text, IOProcessor::Binary, IOProcessor::Scene}) {
        SCOPED_TRACE(mode);
        StreamFile file(mode), again(mode);
        file.Write([&] { write(value); });
        // Comparing files instead of values lets text round once: the rounded value must then give
        // the same text again.
        Value back;
        EXPECT_EQ(file.Read([&] { read(back); }), IOProcessor::Good);
        EXPECT_TRUE(file.atEnd);
        again.Write([&] { write(back); });
        // Two empty files would be equal as well.
        EXPECT_FALSE(file.bytes.empty());
        EXPECT_TRUE(again.bytes == file.bytes);
    }
}

TEST(TrackCodecs, TracksStepsAndContactsComeBackFromEveryBackEnd) {
    KeyTrack track;
    track.Init(4, true, false, 4, 0, 0);
    track.SetTangentMode(1, true);
    track.SetNumLinkTracks(4);
    track.SetSeparateTracks(true);
    for (int i = 0; i < 3; ++i) {
        // The keys lie at 0, 160 and 320, with fractions of 0, 0.1234567 and 0.2469134. The link
        // indices 2 and 3 stay within the four link tracks set above.
        track.InsertKey(i, 160 * i);
        track.keys.Edit(i).footstepFraction = 0.1234567f * float(i);
        track.keys.Edit(i).linkTcb[2].bias = 33.3333333f;
        track.keys.Edit(i).linkTangents[3].outHandle[1][1] = -1.2345678f;
    }
    ExpectSameFileAgain(
        track, [](const KeyTrack& t) { t.Write(); },
        [](KeyTrack& t) {
            t.wholeTangents = 1;  // a part's track has its layout before it is read
            t.Read();
        });
    // These lists need nothing set before they are read, so the plain functions will do.
    ExpectSameFileAgain(StepList{{0, 320, 1}, {480, 640, 0}, {1280, 640, 2}}, WriteSideStepList,
                        ReadSideStepList);
    ExpectSameFileAgain(FootContactList{{10, 1, -2, 0, {1, 2, 3, 1}}, {20, 2, 4, 3, {4, 5, 6, 1}}},
                        WriteFootContactSampleList, ReadFootContactSampleList);
}

}  // namespace
}  // namespace kavel
