/*
 * Asks a small rig of known size about its parts: how many links they have, which link tracks and
 * masks those use, what time the motion spans and how rotations are set. The fixture fills in the
 * counts, and the tests then change single fields and ask again, without any posture being
 * computed. Fingers and toes have no record of their own, so questions about them lead to the arm
 * or leg they belong to, and their link tracks are numbered behind that limb's links.
 */
#include "kavel/engine/rig/part_accessors.h"

#include <gtest/gtest.h>

#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The values are indexes into separateTracks, so their order must not change: arms are 0, fingers
// 7 and toes 8.
enum Group { Arms, SpineGroup, NeckGroup, TailGroup, Legs, Pony1Group, Pony2Group, Fingers, Toes };

// Five fingers of three links, one toe of two, four spine links, two neck links; no tail, ponytails, props.
class PartAccessors : public testing::Test {
  protected:
    // Chains are sized by entries, three per link, so 12 entries are four spine links and 6 are
    // two neck links.
    PartAccessors() {
        rig->armCount = 2;
        rig->spine.entryCount = 12;
        rig->neck.entryCount = 6;
        for (LimbRecord& arm : rig->arms) SetDigits(arm, 5, 3);
        for (LimbRecord& leg : rig->legs) SetDigits(leg, 1, 2);
    }

    static void SetDigits(LimbRecord& limb, int digits, int links) {
        limb.hand.digitCount = digits;
        for (int d = 0; d < digits; ++d) limb.hand.digits[d].linkCount = links;
    }

    // Keys go in at the end in the order given, so the times should ascend. The track is replaced
    // but old records are not cleared, so use it on a list without keys.
    template <typename List>
    static void AddKeys(List& list, std::initializer_list<int> times) {
        list.track = std::make_unique<KeyTrack>();
        for (int time : times) list.InsertKey({}, list.track->GetNumKeys(), time);
    }

    std::unique_ptr<SkeletonRecord> rig = std::make_unique<SkeletonRecord>();
};

TEST_F(PartAccessors, CountTheLinksThatTheRigHas) {
    rig->legs[0].hasExtraLink = 1;
    rig->xtras.push_back(std::make_unique<XtraRecord>());
    rig->xtras[0]->entryCount = 6;
    // Entries alone do not make a tail: in spite of these 15 the count below is 0.
    rig->tail.entryCount = 15;
    // Ten different counts show which slot a twist part reads: the 8 of the right calf is slot 7,
    // and the 9 and 10 of the right and left horse link are slots 8 and 9.
    for (int i = 0; i < 10; ++i) rig->twistLinkCount[i] = i + 1;
    const struct {
        int part, links;
    } cases[] = {
        {part::LeftArm, 4},
        {part::RightFingers, 3},
        {part::RightLeg, 4},
        {part::LeftLeg, 3},
        {part::LeftToes, 2},
        {part::Spine, 4},
        {part::Neck, 2},
        {part::Tail, 0},
        {part::Head, 1},
        {part::Prop1, 0},
        {part::RightCalfTwist, 8},
        {part::LeftHorseTwist, 10},
        {part::RightHorseTwist, 9},
        {XtraIndexToId(0), 2},
        {XtraIndexToId(1), 0},
        {part::FirstDummy, 0},
        {XtraIndexToBaseId(0), 0},
        {-1, 0},
    };
    for (const auto& c : cases) EXPECT_EQ(GetLinkCount(*rig, c.part), c.links) << "part " << c.part;

    // The digits keep their counts, yet without arms the fingers are gone too.
    rig->armCount = 0;
    for (int part : {part::LeftArm, part::RightArm, part::LeftFingers, part::RightFingers}) {
        EXPECT_EQ(GetLinkCount(*rig, part), 0);
        EXPECT_FALSE(PartExists(*rig, part));
    }
    // The nines prove that both results are written. With three links per finger, link 4 would be
    // link 1 of digit 1, but on a missing arm both come back as 0.
    int digit = 9, link = 9;
    SplitLinkIndex(*rig, part::LeftFingers, 4, &digit, &link);
    EXPECT_EQ(digit, 0);
    EXPECT_EQ(link, 0);
}

TEST_F(PartAccessors, FindTheLinkTrackOfALink) {
    EXPECT_EQ(GetLinkTrackIndex(*rig, part::LeftArm, 3, false), 0);
    // The last argument asks for the index as if the tracks were separate, whatever the setting
    // says.
    EXPECT_EQ(GetLinkTrackIndex(*rig, part::LeftArm, 3, true), 3);
    EXPECT_EQ(GetLinkTrackIndex(*rig, part::LeftFingers, 7, false), 4) << "all fingers share one";
    EXPECT_EQ(GetLinkTrackIndex(*rig, part::Head, 0, false), 2) << "behind the neck's links";
    EXPECT_EQ(GetLinkTrackIndex(*rig, part::Spine, 2, false), 2);

    // One setting serves both sides, so the left fingers become separate as well. Link 7 lies on
    // finger 7 / 3 = 2, hence link track 4 + 2.
    SetSeparateTracks(*rig, part::RightFingers, true);
    EXPECT_TRUE(GetSeparateTracks(*rig, part::LeftFingers));
    EXPECT_FALSE(GetSeparateTracks(*rig, part::LeftArm));
    EXPECT_EQ(GetLinkTrackIndex(*rig, part::LeftFingers, 7, false), 4 + 2);
    int first = 0, last = 0;
    // The range counts in combined links, with the arm's four in front: link 7 becomes 11, and its
    // finger covers 10 to 12.
    GetLinkTrackRange(*rig, part::LeftFingers, GetCombinedLinkIndex(*rig, part::LeftFingers, 7), &first,
                      &last);
    EXPECT_EQ(first, 10);
    EXPECT_EQ(last, 12);
}

TEST_F(PartAccessors, MasksFollowWhatIsKeyedTogether) {
    for (LimbRecord& arm : rig->arms) AddKeys(arm.keys, {0});
    // Bits 0 to 3 are the arm's links, bit 4 the first track of the fingers. A bit of the arm
    // widens to 0b1111 only where the arm is shared and the fingers are separate; bit 4 stays by
    // itself in all four cases.
    const struct {
        bool armSeparate, fingersSeparate;
        std::uint32_t widenedForearm, widenedThumb;  // from link 2, and from the first bit behind the arm
        std::uint32_t limbKeys;
    } cases[] = {
        {false, false, 0b0100, 0b10000, 0},
        {true, false, 0b0100, 0b10000, 0b11111},
        {false, true, 0b1111, 0b10000, 0b1111},
        {true, true, 0b0100, 0b10000, 0b1111},
    };
    for (const auto& c : cases) {
        rig->separateTracks[Arms] = c.armSeparate;
        rig->separateTracks[Fingers] = c.fingersSeparate;
        KeyTrack& track = *GetPartKeyTrack(*rig, part::LeftArm);
        // The settings do not reach the track by themselves, so its number of link tracks is
        // brought up to date in each round.
        track.SetNumLinkTracks(GetLinkTrackCount(*rig, part::LeftArm));
        LinkTrackSet forearm = LinkTrackBit(2), thumb = LinkTrackBit(4);
        WidenToSharedLinkTracks(*rig, part::LeftFingers, &forearm);
        WidenToSharedLinkTracks(*rig, part::LeftFingers, &thumb);
        EXPECT_EQ(forearm.Bits(), c.widenedForearm);
        EXPECT_EQ(thumb.Bits(), c.widenedThumb);
        // A zero in the table means that the mask is not checked for this case.
        if (c.limbKeys) {
            EXPECT_EQ(GetLimbKeyMask(*rig, part::LeftFingers).Bits(), c.limbKeys);
        }
        EXPECT_EQ(SharesLimbTrack(*rig, part::LeftFingers), !c.fingersSeparate);
    }
    LinkTrackSet spine = LinkTrackBit(1);
    WidenToSharedLinkTracks(*rig, part::Spine, &spine);
    EXPECT_EQ(spine, LinkTrackBit(1));
}

TEST_F(PartAccessors, TheMotionSpansTheKeysOrTheFootsteps) {
    int first = 0, last = 0;
    // Without keys both times are -1. With one key they are written, though the result is still
    // false, so callers can't take false to mean that the times are untouched.
    EXPECT_FALSE(GetKeyRange(*rig, &first, &last));
    EXPECT_EQ(first, -1);
    EXPECT_EQ(last, -1);
    AddKeys(rig->headKeys, {320});
    EXPECT_FALSE(GetKeyRange(*rig, &first, &last)) << "one instant is no range";
    EXPECT_EQ(first, 320);
    EXPECT_EQ(last, 320);
    // The range joins the lists: the head's 320 lies within the arm's -480 to 640.
    AddKeys(rig->arms[1].keys, {-480, 640});
    EXPECT_TRUE(GetKeyRange(*rig, &first, &last));

    rig->freeForm = 1;
    EXPECT_EQ(GetMotionStartTime(*rig), -480);
    EXPECT_EQ(GetMotionEndTime(*rig), 640);
    // Outside free form the footsteps decide the end, although the keys are still there.
    rig->freeForm = 0;
    EXPECT_EQ(GetMotionEndTime(*rig), rig->footsteps.GetEndTime());
}

TEST_F(PartAccessors, RotationModesCanBeSetAsideAndReturn) {
    rig->xtras.push_back(std::make_unique<XtraRecord>());
    // An order of id % 6 differs between neighbouring parts, so one that came back to the wrong
    // part would show.
    for (int id = -1; NextPartId(*rig, id);)
        if (const RotationPair pair = FindRotationPair(*rig, id); pair.mode) SetRotationPair(pair, 1, id % 6);
    // One mode is left at 0, to show that the old values return and not simply ones.
    rig->arms[0].keys.digitEulerMode = 0;

    const std::vector<int> kParts = {part::LeftArm, part::LeftToes, part::Neck, part::Horizontal,
                                     XtraIndexToId(0)};
    int order = 0;
    {
        // The two are nested on purpose: inner ends first, and the modes have to be back once
        // outer has ended too.
        const QuaternionsOnly outer(*rig), inner(*rig);
        for (int id : kParts) EXPECT_EQ(GetPartRotationSettings(*rig, id, &order), 0) << "part " << id;
    }
    for (int id : kParts) EXPECT_EQ(GetPartRotationSettings(*rig, id, &order), 1) << "part " << id;
    EXPECT_EQ(GetPartRotationSettings(*rig, part::RightFingers, &order), 0);
    EXPECT_EQ(order, part::RightFingers % 6);
    // Footprints have no rotation, which is told by -1 for the mode and for the order.
    EXPECT_EQ(GetPartRotationSettings(*rig, part::Footprints, &order), -1);
    EXPECT_EQ(order, -1);
}

TEST_F(PartAccessors, StepThroughThePartsOfTheRig) {
    rig->xtras.resize(3);
    std::vector<int> visited;
    // NextPartId moves the id on by itself. From -1 it goes through 0 to 21, then 200 to 202 for
    // the three extra chains, and it stops with the id at 203.
    int id = -1;
    while (NextPartId(*rig, id)) visited.push_back(id);
    ASSERT_EQ(visited.size(), 25u);
    EXPECT_EQ(visited[21], 21);
    EXPECT_EQ(visited[22], 200);
    EXPECT_EQ(id, 203);

    EXPECT_EQ(GetLimbRecordOfPart(*rig, part::RightFingers), &rig->arms[0]);
    EXPECT_EQ(GetLimbRecordOfPart(*rig, part::LeftLeg), &rig->legs[1]);
    EXPECT_EQ(GetLimbRecordOfPart(*rig, part::Spine), nullptr);
    // The leg needs both its kind and the extra link for its link 2 to count as a horse link, and
    // asking by the toes gives the answer of their leg.
    rig->legs[1].hand.kind = 1;
    rig->legs[1].hasExtraLink = 1;
    EXPECT_EQ(GetPartLinkRole(*rig, part::LeftToes, 2), HorseLink);
    EXPECT_EQ(GetPartLinkRole(*rig, part::Spine, 2), NoLimb);
}

}  // namespace
}  // namespace kavel
