/*
 * Checks the files of limb keys: whole lists written and read back, lists cut short or given
 * senseless counts, and single keys laid out as older versions had them. Limb describes the arm or
 * leg that both writer and reader need, since it settles how many joint angles and which digit
 * values a key has. FilledKey supplies recognizable numbers, and WriteOldKey puts them on the
 * shared tape by hand in the order of a given version. Besides the tape, the tests share the flag
 * horseLinkAdded, which tells what the last list read had to do.
 */
#include "kavel/engine/posture/limbs/limb_key_files.h"

#include <gtest/gtest.h>

#include <cmath>
#include <tuple>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "tests/kavel/engine/codecs/record_tape.h"

namespace kavel {
namespace {

LimbRecord Limb(bool isLeg, bool horseLink = false) {
    LimbRecord limb;
    limb.hand.kind = isLeg;
    limb.hasExtraLink = horseLink;
    // The number of joint angles stored for each key, so it changes the length of a record: a
    // horse link makes it 4 instead of 2.
    limb.boxLinkCount = horseLink ? 4 : 2;
    limb.hand.digitCount = 5;
    for (DigitChain& digit : limb.hand.digits) digit.linkCount = 3;
    return limb;
}

// Every value differs, so that none can take the place of another.
LimbKeyRecord FilledKey(float start) {
    float value = start;
    const auto fill = [&value](float* values, int count) {
        // The step is 1/1024, which floats of this size hold exactly. FilledKey(1) thus begins
        // with 1.0009765625 and 1.001953125, and rounding cannot make two neighbours equal.
        for (int i = 0; i < count; ++i) values[i] = value += 0.0009765625f;
    };
    LimbKeyRecord key;
    fill(key.joint, 4);
    fill(key.endPosition.Floats(), 4);
    fill(key.ikTarget.Floats(), 4);
    fill(key.pole.Floats(), 4);
    fill(&key.swivel, 1);
    fill(key.upperRotation.Floats(), 4);
    fill(key.upperEuler.Floats(), 3);
    fill(key.clavicle, 2);
    fill(&key.ikBlend, 1);
    fill(&key.ikAnkleTension, 1);
    fill(key.firstPivot.Floats(), 4);
    fill(key.secondPivot.Floats(), 4);
    fill(key.pose.angles.Floats(), 3);
    fill(key.pose.rotation.Floats(), 4);
    fill(key.pose.euler.Floats(), 3);
    fill(key.pose.footstepRotation.Floats(), 4);
    fill(key.pose.orientation.Floats(), 4);
    // Fills all the links there is room for, including those that a given limb does not store, so
    // callers compare only what its files hold.
    for (DigitRecord& digit : key.pose.digits)
        for (DigitRecord::Link& link : digit.links) {
            fill(link.rotation.Floats(), 4);
            fill(link.derivedRotation.Floats(), 4);
            fill(link.angles.Floats(), 3);
        }
    key.gait = 7;
    key.footstepPhase = 3;
    key.ikSpace = 2;
    key.pivotLink = 3;
    key.pivotDigit = 4;
    key.solePivot = 6;
    key.digitPivot = 1;
    key.ikJoinedPivot = 1;
    return key;
}

template <int count>
void ExpectSame(const float* found, const float* wanted) {
    for (int i = 0; i < count; ++i) EXPECT_EQ(found[i], wanted[i]);
}

// Takes the number of joints because a limb with two stores only joint[0] and joint[1]; the other
// two of a key just read would not match the filled ones. Digits are left to the caller, as hands
// and feet store them differently.
void ExpectSameKey(const LimbKeyRecord& found, const LimbKeyRecord& wanted, int joints) {
    for (int i = 0; i < joints; ++i) EXPECT_EQ(found.joint[i], wanted.joint[i]);
    ExpectSame<4>(found.endPosition.Floats(), wanted.endPosition.Floats());
    ExpectSame<4>(found.ikTarget.Floats(), wanted.ikTarget.Floats());
    ExpectSame<4>(found.pole.Floats(), wanted.pole.Floats());
    ExpectSame<1>(&found.swivel, &wanted.swivel);
    ExpectSame<4>(found.upperRotation.Floats(), wanted.upperRotation.Floats());
    ExpectSame<3>(found.upperEuler.Floats(), wanted.upperEuler.Floats());
    ExpectSame<2>(found.clavicle, wanted.clavicle);
    ExpectSame<1>(&found.ikBlend, &wanted.ikBlend);
    ExpectSame<1>(&found.ikAnkleTension, &wanted.ikAnkleTension);
    ExpectSame<4>(found.firstPivot.Floats(), wanted.firstPivot.Floats());
    ExpectSame<4>(found.secondPivot.Floats(), wanted.secondPivot.Floats());
    ExpectSame<3>(found.pose.angles.Floats(), wanted.pose.angles.Floats());
    ExpectSame<4>(found.pose.rotation.Floats(), wanted.pose.rotation.Floats());
    ExpectSame<3>(found.pose.euler.Floats(), wanted.pose.euler.Floats());
    ExpectSame<4>(found.pose.footstepRotation.Floats(), wanted.pose.footstepRotation.Floats());
    ExpectSame<4>(found.pose.orientation.Floats(), wanted.pose.orientation.Floats());
    for (auto value : {&LimbKeyRecord::gait, &LimbKeyRecord::footstepPhase, &LimbKeyRecord::ikSpace,
                       &LimbKeyRecord::pivotLink, &LimbKeyRecord::pivotDigit, &LimbKeyRecord::solePivot,
                       &LimbKeyRecord::digitPivot, &LimbKeyRecord::ikJoinedPivot})
        EXPECT_EQ(found.*value, wanted.*value);
}

LimbKeyList TwoKeys() {
    LimbKeyList list;
    for (int i : {1, 2}) list.records.push_back(FilledKey(i));
    // The orders 4 and 2 differ, so limb and digit settings cannot be mistaken for one another.
    // The digit mode keeps its default, which is expected back as 0.
    list.eulerMode = 1;
    list.eulerOrder = 4;
    list.digitEulerOrder = 2;
    return list;
}

TEST(LimbKeyFiles, GiveBackWhatWasWritten) {
    for (bool isLeg : {false, true}) {
        // An arm with two joint angles first, then a leg with a horse link and four, so both
        // record lengths are covered.
        const LimbRecord limb = Limb(isLeg, isLeg);
        const LimbKeyList written = TwoKeys();
        Tape() = {};
        WriteLimbKeyList(limb, written);
        LimbKeyList read;
        ReadLimbKeyList(limb, read, false);
        EXPECT_TRUE(Tape().good);
        EXPECT_EQ(Tape().place, Tape().values.size());
        EXPECT_EQ(read.eulerMode, 1);
        EXPECT_EQ(read.eulerOrder, 4);
        EXPECT_EQ(read.digitEulerMode, 0);
        EXPECT_EQ(read.digitEulerOrder, 2);
        // The leg was written with its horse link, so reading has nothing to add.
        EXPECT_FALSE(horseLinkAdded);
        ASSERT_EQ(read.records.size(), 2u);
        for (int i = 0; i < 2; ++i) {
            const LimbKeyRecord &key = read.records[i], &wanted = written.records[i];
            ExpectSameKey(key, wanted, limb.boxLinkCount);
            for (int d = 0; d < kMaxDigits; ++d) {
                const DigitRecord &digit = key.pose.digits[d], &original = wanted.pose.digits[d];
                ExpectSame<4>(digit.links[0].rotation.Floats(), original.links[0].rotation.Floats());
                ExpectSame<4>(digit.links[0].derivedRotation.Floats(),
                              original.links[0].derivedRotation.Floats());
                EXPECT_EQ(digit.GetBendAngle(2), original.GetBendAngle(2));
                if (isLeg) continue;  // toes only bend
                ExpectSame<4>(digit.links[3].derivedRotation.Floats(),
                              original.links[3].derivedRotation.Floats());
                ExpectSame<3>(digit.links[3].angles.Floats(), original.links[3].angles.Floats());
            }
        }
    }
}

TEST(LimbKeyFiles, CutOrSenselessFilesGiveAnErrorAndNoKeys) {
    const LimbRecord limb = Limb(false);
    Tape() = {};
    WriteLimbKeyList(limb, TwoKeys());
    // Kept whole, because every attempt below damages the tape and has to start again from a good
    // one.
    const RecordTape whole = Tape();
    for (std::size_t length = 0; length < whole.values.size(); length += 7) {
        Tape() = whole;
        Tape().values.resize(length);
        // Holds two keys beforehand, so an empty list afterwards shows that the reader dropped
        // them.
        LimbKeyList read = TwoKeys();
        ReadLimbKeyList(limb, read, false);
        EXPECT_FALSE(Tape().good) << length;
        EXPECT_TRUE(read.records.empty()) << length;
    }

    // More keys than there are, negative numbers, angles without end, a digit with nine links.
    const std::size_t keysBegin = 6, firstAngles = keysBegin + 11, firstDigit = keysBegin + 46;
    // Place 0 is the number of keys and place 1 the number of joint angles. The first digit's link
    // count lies 46 values into a key of an arm with two joints. For the endless angles the tape
    // is cut after the key's first 11 values, 2 joints, 4 and 3 for the upper rotation and 2 for
    // the clavicle: all floats, so a reader following the count meets the end of the tape and not
    // a value of the wrong kind.
    for (auto [place, value, length] :
         {std::tuple<std::size_t, int, std::size_t>{0, 1000000000, whole.values.size()},
          {0, -1, whole.values.size()},
          {1, -1, whole.values.size()},
          {1, 2000000000, firstAngles},
          {firstDigit, 9, whole.values.size()}}) {
        Tape() = whole;
        Tape().values.resize(length);
        // Makes sure that the place really holds a whole number. If the layout changes, the test
        // stops here instead of damaging some other value.
        ASSERT_TRUE(std::holds_alternative<int>(Tape().values[place])) << place;
        Tape().values[place] = value;
        LimbKeyList read;
        ReadLimbKeyList(limb, read, false);
        EXPECT_FALSE(Tape().good) << place;
        EXPECT_TRUE(read.records.empty());
    }
}

TEST(LimbKeyFiles, LegsThatHadNoHorseLinkGetOne) {
    Tape() = {};
    WriteLimbKeyList(Limb(true), TwoKeys());
    LimbKeyList read;
    // The file has two joint angles a key and the limb wants four, so the reader must go by the
    // file's count to stay in step with what follows.
    ReadLimbKeyList(Limb(true, true), read, false);
    EXPECT_TRUE(Tape().good);
    EXPECT_TRUE(horseLinkAdded);
    const float horse[3] = {0.3f, -0.2f, -1.57f};
    // The knee keeps its stored angle, while the three joints after it get the fixed values above,
    // in place of the second angle that was stored.
    EXPECT_EQ(read.records[1].joint[ElbowOrKnee], FilledKey(2).joint[ElbowOrKnee]);
    ExpectSame<3>(read.records[1].joint + 1, horse);
    // The pivot lies well behind the joints in the record, so it would be wrong if too many angles
    // had been read.
    ExpectSame<4>(read.records[1].firstPivot.Floats(), FilledKey(2).firstPivot.Floats());

    // The same values read for a leg without a horse link must clear the flag again, or it would
    // still speak of the list before.
    Tape().Rewind();
    ReadLimbKeyList(Limb(true), read, false);
    EXPECT_FALSE(horseLinkAdded);
}

// A limb with fewer digits is fitted later, and has to know which one it was.
TEST(LimbKeyFiles, PivotsStayOnTheirDigits) {
    LimbKeyRecord key = FilledKey(1), read;
    // The last digit there is room for, and one far beyond it. The first must come back unchanged,
    // the second is brought down to the last. The link numbers are both too high and come back as
    // kMaxDigitLinks.
    for (const int digit : {kMaxDigits - 1, kMaxDigits + 7}) {
        key.pivotDigit = digit;
        key.pivotLink = digit;
        Tape() = {};
        WriteLimbKeyRecord(Limb(false), key);
        ReadLimbKeyRecord(Limb(false), read, false);
        EXPECT_EQ(read.pivotDigit, kMaxDigits - 1);
        EXPECT_EQ(read.pivotLink, kMaxDigitLinks);
    }
}

// Writes a key as an older version had it.
void WriteOldKey(int version, const LimbRecord& limb, const LimbKeyRecord& key) {
    // Follows the order of the file value by value, so a change to a condition here moves
    // everything after it. Numbers and floats go through separate helpers because the tape keeps
    // their kinds apart.
    Tape() = {};
    Tape().version = version;
    const auto floats = [](const float* values, int count) {
        for (int i = 0; i < count; ++i) Tape().values.push_back(values[i]);
    };
    const auto number = [](int value) { Tape().values.push_back(value); };
    floats(key.joint, limb.boxLinkCount);
    floats(key.upperRotation.Floats(), 4);
    if (version >= 35) floats(key.upperEuler.Floats(), 3);
    // Five floats that version 5 alone has. Their contents are not checked, but the reader has to
    // pass over them.
    if (version == 5) floats(key.joint, 4), floats(key.joint, 1);
    if (version > 0) {
        floats(key.clavicle, 2);
        number(key.ikSpace);
        floats(&key.ikBlend, 1);
    }
    if (version >= 17) floats(&key.swivel, 1);
    floats(key.endPosition.Floats(), 4);
    floats(key.ikTarget.Floats(), 4);
    floats(key.pole.Floats(), 4);
    number(key.footstepPhase);
    number(key.gait);
    floats(key.pose.rotation.Floats(), 4);
    if (version >= 35) floats(key.pose.euler.Floats(), 3);
    if (version >= 5) floats(key.pose.footstepRotation.Floats(), 4);
    floats(key.pose.orientation.Floats(), 4);
    // The first angle is stored last, after the second and third.
    floats(key.pose.angles.Floats() + 1, 2);
    floats(key.pose.angles.Floats(), 1);
    for (const DigitRecord& digit : key.pose.digits) {
        // From version 51 a digit states how many of its links have rotations; here only the first
        // has.
        if (version >= 51) number(1);
        floats(digit.links[0].rotation.Floats(), 4);
        if (version >= 25) floats(digit.links[0].derivedRotation.Floats(), 4);
        // The other two links are stored as one bend angle each, the third of their angles.
        for (int l : {1, 2}) floats(&digit.links[l].angles[2], 1);
    }
    // Without the pivots the record ends here, and the reader has to find values for them itself.
    if (version < 24) return;
    for (int value : {key.pivotLink, key.pivotDigit, key.solePivot, key.digitPivot}) number(value);
    // Before version 26 the flag was stored the other way round: a joined pivot was written as 0.
    number(version < 26 ? !key.ikJoinedPivot : key.ikJoinedPivot);
    floats(key.firstPivot.Floats(), 4);
    floats(key.secondPivot.Floats(), 4);
    if (version >= 26) floats(&key.ikAnkleTension, 1);
}

TEST(LimbKeyFiles, OlderVersionsAreUnderstood) {
    const LimbRecord leg = Limb(true);
    const LimbKeyRecord key = FilledKey(1);
    // Most of these lie next to a change of layout: 16 is the last without a swivel, 23 the last
    // without pivots, 25 the last with the reversed flag, 34 the last without the angles and 42
    // the last in the old frame.
    for (int version : {0, 3, 5, 16, 23, 25, 34, 42, 50, 51}) {
        WriteOldKey(version, leg, key);
        LimbKeyRecord read;
        ReadLimbKeyRecord(leg, read, false);
        SCOPED_TRACE(version);
        EXPECT_TRUE(Tape().good);
        EXPECT_EQ(Tape().place, Tape().values.size());
        ExpectSame<4>(read.ikTarget.Floats(), key.ikTarget.Floats());
        // Keys without stored pivots take the IK target as their first pivot, and count as not
        // joined.
        ExpectSame<4>(read.firstPivot.Floats(), (version < 24 ? key.ikTarget : key.firstPivot).Floats());
        EXPECT_EQ(read.ikJoinedPivot, version >= 24);
        EXPECT_EQ(read.swivel, version < 17 ? 0 : key.swivel);
        EXPECT_EQ(read.pose.digits[4].GetBendAngle(1), key.pose.digits[4].GetBendAngle(1));

        // Before 43 the limb was measured in another frame: one quarter turn for all that lies in it.
        Matrix turn;
        // From version 43 the matrix stays as constructed, and the stored position is expected
        // back unchanged within the tolerance.
        if (version < 43) turn = ComputeHandOffsetMatrix(leg);
        const Point end = AffineTransformPoint(key.endPosition, turn);
        EXPECT_LT(Distance(read.endPosition, end), 1e-5);
        // The negated quaternion would be the same rotation but would change the way taken between
        // keys, so the sign counts here.
        EXPECT_GT(Dot(read.upperRotation, key.upperRotation), 0) << "stays in its hemisphere";

        // Before 51 toes had no rotations but of their first link.
        if (version >= 51) continue;
        const DigitRecord::Link& toe = read.pose.digits[0].links[1];
        // The file held only the bend of this link, so its rotation must be made from the angles.
        // Here either sign will do.
        const Rotation bent = EulerToQuat(toe.angles);
        EXPECT_NEAR(std::abs(Dot(toe.rotation, bent)), 1, 1e-5);
    }
}

}  // namespace
}  // namespace kavel
