/*
 * Changes the number of links or the separate-track settings of hand-built rigs and checks which
 * keys, selections, bias values and tangent handles survive on which link track. The tests write
 * settings and link counts straight into the rig, so a sync or resize call has to follow before
 * the key tracks agree with them. Numbers equal to a link's index serve as marks: when a link is
 * put in or taken out, the marks show where the old tracks went. The later tests look at which
 * links are retimed and selected together, and at how many links of a limb have tangents.
 */
#include "kavel/engine/rig/link_tracks.h"

#include <gtest/gtest.h>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/structure_changes.h"

namespace kavel {
namespace {

// Both legs with a key at 0 and one at 160, whose link tracks tell by their values which link they hold.
class LinkTracks : public testing::Test {
  protected:
    // Index 4 of the settings belongs to the legs and index 8 to the toes. Call it only while the
    // legs have no keys, as the two keys go in at indexes 0 and 1.
    void KeyLegs(bool legsSeparate, bool toesSeparate) {
        rig->separateTracks[4] = legsSeparate;
        rig->separateTracks[8] = toesSeparate;
        for (LimbRecord& leg : rig->legs) {
            leg.hand.kind = 1;
            leg.hand.digitCount = 5;
            leg.keys.track = NewKeyTrack(3, true, 3, 0, 0);
            leg.keys.track->SetTangentMode(1, true);
            for (int i = 0; i < 2; ++i) leg.keys.InsertKey(LimbKeyRecord(), i, i * 160);
        }
        // The settings only take effect on the tracks here, and the loop below needs the new
        // count: 3 + 1 link tracks with shared toes, 3 + 5 with separate ones.
        SyncLinkTrackCounts(*rig);
        for (LimbRecord& leg : rig->legs) {
            KeyTrack& track = *leg.keys.track;
            track.SetSeparateTracks(true);
            for (int l = 0; l < track.linkTrackCount; ++l) track.LinkKeyTCB(1, l).bias = float(l);
            // The bias is marked on all link tracks, toes included, but the handles only on the
            // three links of the leg itself.
            for (int l = 0; l < 3; ++l) track.EditTangents(1, l, false)->outHandle[0][1] = float(l);
        }
    }

    // By itself, or as a layer that takes over the rig's figure.
    void SetHorseLink(bool on, bool asLayer) {
        // As a layer, a second record gets the parts and the new structure, and CopyFigure alone
        // has to fit the rig's own keys to it.
        SkeletonRecord figure;
        if (asLayer) CopyParts(figure, *rig);
        SkeletonRecord& changed = asLayer ? figure : *rig;
        // The link tracks are resized first, while the legs still have their old number of links.
        ResizeLegLinkTracks(changed, on ? 4 : 3);
        for (int leg : {part::RightLeg, part::LeftLeg}) ChangePartStructure(changed, leg, on ? 4 : 3);
        ResizeAllTracksToStructure(changed);
        if (asLayer) CopyFigure(*rig, figure);
    }

    std::unique_ptr<SkeletonRecord> rig = std::make_unique<SkeletonRecord>();
};

TEST_F(LinkTracks, FootAndToesMakeRoomForAHorseLink) {
    // Shared toes, separate toes, and separate toes again by way of a layer.
    for (auto [toesSeparate, asLayer] : {std::pair(false, false), {true, false}, {true, true}}) {
        KeyLegs(true, toesSeparate);
        const int before = toesSeparate ? 3 + 5 : 3 + 1;
        for (LimbRecord& leg : rig->legs) {
            // The last key holds the foot, but not the toes; the foot is selected.
            Key& key = leg.keys.track->keys.Edit(1);
            key.linkTracks = LinkTrackBit(2);
            key.linkSelected.Set(2);
        }
        // The new link goes in at index 2, so the foot moves from track 2 to 3 and the toes follow
        // it. The key's mask 0b0100 becomes 0b1000 for the foot, plus bit 2 for the new link,
        // which gives 0b1100.
        SetHorseLink(true, asLayer);
        for (LimbRecord& leg : rig->legs) {
            const KeyTrack& track = *leg.keys.track;
            const Key& key = track.keys[1];
            ASSERT_EQ(track.linkTrackCount, before + 1);
            EXPECT_EQ(key.linkTcb[1].bias, 1);
            EXPECT_EQ(key.linkTcb[2].bias, 25) << "the new link starts with default values";
            // Track 3 now carries the foot's mark 2, track 4 the mark 3 of the first toe track,
            // and so on up to the last one.
            for (int l = 3; l <= before; ++l) EXPECT_EQ(key.linkTcb[l].bias, float(l - 1));
            EXPECT_EQ(key.linkTracks.Bits(), 0b1100u) << "the new link has all keys, the others keep theirs";
            EXPECT_TRUE(key.linkSelected.Test(3));
            EXPECT_FALSE(key.linkSelected.Test(2));
            EXPECT_EQ(track.GetKeyTangent(1, 3, 0, false, false)[1], 2);
            EXPECT_EQ(track.GetKeyTangent(1, 2, 0, false, false)[1], 0);
        }
        // Taking the link out again must bring back the marks, the mask and the selection from
        // before it was added.
        SetHorseLink(false, asLayer);
        for (LimbRecord& leg : rig->legs) {
            const Key& key = leg.keys.track->keys[1];
            ASSERT_EQ(leg.keys.track->linkTrackCount, before);
            for (int l = 0; l < before; ++l) EXPECT_EQ(key.linkTcb[l].bias, float(l));
            // Only bits of link tracks that exist are compared.
            EXPECT_EQ(key.linkTracks & leg.keys.track->GetAllLinkTracksMask(), LinkTrackBit(2));
            EXPECT_TRUE(key.linkSelected.Test(2));
            EXPECT_EQ(leg.keys.track->GetKeyTangent(1, 2, 0, false, false)[1], 2);
            // The rig serves all three rounds, so the legs are emptied for the next KeyLegs.
            leg.keys.track.reset();
            leg.keys.records.clear();
        }
    }
}

TEST_F(LinkTracks, AShorterChainLosesOnlyTheKeysOfItsLostLinks) {
    ChainRecord& spine = rig->spine;
    // A chain has three entries per link, so this is a spine of four links.
    spine.entryCount = 3 * 4;
    spine.keys.track = NewKeyTrack(4, false, 4, 0, 0);
    SetSeparateTracks(*rig, part::Spine, true);
    SyncLinkTrackCounts(*rig);
    EXPECT_TRUE(spine.keys.track->separateTracks) << "is what the setting says";
    for (int i = 0; i < 4; ++i)
        spine.keys.InsertKeyLinks(ChainKeyRecord(), i, 10 * i, LinkTrackBit(i) | LinkTrackBit(3));
    spine.keys.track->keys.Edit(3).linkTracks = LinkTrackBit(3);
    // Link track 3 goes. The keys at 0, 10 and 20 also hold a track of their own and stay, but the
    // one at 30 held nothing else and is deleted, which makes 20 the last time.
    spine.entryCount = 3 * 3;
    SyncLinkTrackCounts(*rig);
    ASSERT_EQ(spine.keys.records.size(), 3u);
    EXPECT_EQ(spine.keys.track->GetLastKeyTime(), 20);
    EXPECT_EQ(spine.keys.track->linkTrackCount, 3);

    // A part that loses all its link tracks keeps its keys.
    KeyLegs(true, false);
    rig->separateTracks[4] = 0;
    SyncLinkTrackCounts(*rig);
    EXPECT_EQ(rig->legs[0].keys.records.size(), 2u);
}

TEST_F(LinkTracks, TheHeadKeepsItsKeysOnAnotherNeck) {
    HeadKeyList& keys = rig->headKeys;
    rig->neck.entryCount = 3 * 2;
    keys.track = NewKeyTrack(3, false, 3, 0, 0);
    keys.track->SetTangentMode(1, false);
    SetSeparateTracks(*rig, part::Neck, true);
    SyncLinkTrackCounts(*rig);
    // With two neck links the head's link track is number 2, and this key holds no other. If the
    // resizing took it for a lost neck link, the key would vanish.
    keys.InsertKeyLinks(HeadKeyRecord(), 0, 0, LinkTrackBit(2));
    keys.track->LinkKeyTCB(0, 2).bias = 9;
    keys.track->EditTangents(0, 2, false)->outHandle[0][1] = 9;
    // The head's track lies behind the neck's links, so it moves to 1, then 4, then 2, and its
    // mask bit, bias and handle must move with it.
    for (int links : {1, 4, 2}) {
        rig->neck.entryCount = 3 * links;
        ResizeAllTracksToStructure(*rig);
        SyncLinkTrackCounts(*rig);
        ASSERT_EQ(keys.records.size(), 1u);
        EXPECT_TRUE(keys.track->IsKeyInLinkTracks(0, LinkTrackBit(links)));
        EXPECT_EQ(keys.track->LinkKeyTCB(0, links).bias, 9);
        EXPECT_EQ(keys.track->GetKeyTangent(0, links, 0, false, false)[1], 9);
    }
}

TEST_F(LinkTracks, LinksUnderIKAreRetimedAndSelectedTogether) {
    KeyLegs(true, false);
    LimbKeyList& keys = rig->legs[1].keys;
    Key& key = keys.track->keys.Edit(1);
    // The limit is the last link track that goes along with the given one, counted from 0, or -1
    // if the link goes alone. Under IK it is 3 with the toes on one shared track, and 2 when they
    // have their own.
    const auto limit = [&](int linkTrack) { return GetLinkKeySyncLimit(*rig, 1, part::LeftLeg, linkTrack); };
    EXPECT_EQ(limit(2), -1) << "free links go their own ways";
    keys.records.Edit(1).ikBlend = 1;
    EXPECT_EQ(limit(2), 3);

    // Only link 2 is changed by hand; the calls below have to carry its time and selection to
    // links 0 to 3.
    key.linkTimes[2] = 200;
    key.linkSelected.Set(2);
    PropagateLinkKeyTime(*rig, 1, part::LeftLeg, 2, false);
    PropagateLinkKeySelection(*rig, 1, part::LeftLeg, 2);
    for (int l = 0; l < 4; ++l) {
        EXPECT_EQ(key.linkTimes[l], 200);
        EXPECT_TRUE(key.linkSelected.Test(l));
    }

    // Separate toes are left out, unless they are selected.
    rig->separateTracks[8] = 1;
    SyncLinkTrackCounts(*rig);
    EXPECT_EQ(limit(1), 2);
    EXPECT_EQ(limit(4), -1);
    key.linkSelected.ClearAll();
    key.linkSelected.Set(5);
    key.linkTimes[0] = 300;
    // The new time of link 0 reaches links 1 and 2 of the leg. Among the toes, track 5 takes it
    // because it is selected, while track 4 keeps its own.
    PropagateLinkKeyTime(*rig, 1, part::LeftToes, 0, true);
    EXPECT_EQ(key.linkTimes[2], 300);
    EXPECT_NE(key.linkTimes[4], 300);
    EXPECT_EQ(key.linkTimes[5], 300);
    EXPECT_EQ(GetLinkKeySyncLimit(*rig, 2, part::LeftLeg, 0), -1) << "there is no such key";
    EXPECT_EQ(GetLinkKeySyncLimit(*rig, 0, part::Spine, 0), -1);
}

TEST_F(LinkTracks, FingersHaveTangentsOnlyInEulerMode) {
    LimbRecord& arm = rig->arms[0];
    arm.hand.digitCount = 5;
    for (DigitChain& finger : arm.hand.digits) finger.linkCount = 3;
    arm.keys.track = NewKeyTrack(4, true, 4, 0, 0);
    // Fingers have no track of their own, so this resizes the arm's track, which stays at the
    // arm's four links while the fingers are not in Euler mode.
    ResizePartTrackToStructure(*rig, part::RightFingers);
    EXPECT_EQ(arm.keys.track->linkCount, 4);
    arm.keys.digitEulerMode = 1;
    ResizeAllTracksToStructure(*rig);
    EXPECT_EQ(arm.keys.track->linkCount, 4 + 5 * 3);

    rig->separateTracks[7] = 1;
    // Separate fingers get one link track each, not one per finger link: 4 + 5, where the tangents
    // above needed 4 + 15.
    EXPECT_EQ(GetLinkTrackCount(*rig, part::RightArm), 4 + 5);
}

}  // namespace
}  // namespace kavel
