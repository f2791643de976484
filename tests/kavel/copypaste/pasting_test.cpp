// A copy gives back what was copied: in its place, on the other side of the body, and on other figures.
#include <functional>
#include <random>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasted_keys.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/copypaste/retarget_reference.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

constexpr int kSnapNone = 2;
constexpr bool kOpposite = true;

class Pasting : public RigTest {
  protected:
    CopyCollection& Collection() {
        if (!GetActiveCollection()) ClearCopyCollections();
        if (!GetActiveCollection()) MakeRig().CreateCopyCollection("Copies");
        return *GetActiveCollection();
    }
    static INodeTab AllNodes(KavMaster& rig, int linksOfEach) {
        INodeTab nodes;
        for (int part = -1; NextPartId(*rig.records.record, part);)
            for (int link = 0; link < linksOfEach; ++link)
                if (INode* node = rig.GetNode(part, link)) nodes.Append(1, &node);
        return nodes;
    }
    CopyInfo& Copy(KavMaster& rig, int type, int linksOfEach = kMaxLinks) {
        const INodeTab nodes = AllNodes(rig, linksOfEach);
        CopyInfo* copy = CopyToCollection(rig, Collection(), type, &nodes, kSnapNone, false);
        EXPECT_NE(copy, nullptr);
        return *copy;
    }
    bool Paste(KavMaster& rig, CopyInfo& copy, bool opposite = false, int mode = InterpolatedKeys) {
        return PasteCopy(rig, &copy, opposite, mode, nullptr, true, true, true, false, true);
    }

    // Of every node that both sides have; with opposite each at the place of its partner.
    static std::vector<Point3> Places(KavMaster& rig, int time, bool opposite = false) {
        std::vector<Point3> places;
        const SkeletonRecord& record = *rig.records.record;
        for (int part = -1; NextPartId(record, part);) {
            const int shown = opposite ? GetMirrorPart(record, part, -1) : part;
            if (part == part::Footprints || IsBodyTrackPartId(part)) continue;
            const int digits = IsDigitPartId(part) ? GetDigitCount(record, part) : 1;
            for (int link = 0; link < GetLinkCount(record, part) * digits; ++link)
                if (INode* node = rig.GetNode(shown, link))
                    places.push_back(node->WorldMatrix(time).Translation());
        }
        return places;
    }
    static std::vector<Point3> Motion(KavMaster& rig) {
        std::vector<Point3> places;
        for (int time = 0; time <= 2 * TicksPerSecond; time += TicksPerSecond / 8)
            for (const Point3& place : Places(rig, time)) places.push_back(place);
        return places;
    }
    static float FarthestApart(const std::vector<Point3>& a, const std::vector<Point3>& b) {
        float farthest = a.size() == b.size() ? 0 : 1e9f;
        for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
            farthest = std::max(farthest, Length(a[i] - b[i]));
        return farthest;
    }
};

constexpr RigStructure kStructures[] = {
    {},
    {.arms = 0, .spineLinks = 2, .tailLinks = 5},
    {.neckLinks = 3,
     .spineLinks = 5,
     .legLinks = 4,
     .tailLinks = 2,
     .ponytailLinks = {2, 2},
     .props = {1, 0, 0}},
};

TEST_F(Pasting, InItsOwnPlaceMovesNothing) {
    for (const RigStructure& structure : kStructures) {
        KavMaster& rig = MakeMovingRig(structure);
        core->SetTime(TicksPerSecond);
        const std::vector<Point3> before = Motion(rig);
        for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
            for (bool animates : {false, true}) {
                CopyInfo& copy = Copy(rig, type);
                const AnimateScope animate(animates);
                EXPECT_TRUE(Paste(rig, copy));
                EXPECT_LT(FarthestApart(Motion(rig), before), 0.01f)
                    << "type " << type << ", keyed " << animates;
            }
        }
    }
    for (const bool hasExtraTrack : {false, true}) {
        KavMaster& walker = MakeWalkingRig();
        walker.SetKavelRotation(QFromAngAxis(0.5f, Point3(1, 0, 1)), TicksPerSecond,
                                walker.GetNode(part::Spine, 1), 1);
        if (hasExtraTrack) {
            Control* track = CreateInterpPosition();
            walker.CreatePosSubAnims(track, true);
            track->DeleteThis();
            walker.SetPosSubAnim(Point3(3, -14, 10), 0, walker.GetNode(part::Spine, 0), false);
        }
        const std::vector<Point3> before = Motion(walker);
        EXPECT_TRUE(Paste(walker, Copy(walker, TrackCopy)));
        EXPECT_LT(FarthestApart(Motion(walker), before), 0.01f) << hasExtraTrack;
    }
}

TEST_F(Pasting, InOtherUnitsThanWhenItWasCopiedMovesNothing) {
    constexpr float METRES = 0.01f;
    for (int type : {PoseCopy, TrackCopy}) {
        KavMaster& rig = MakeWalkingRig();
        core->SetTime(TicksPerSecond);
        CopyInfo& copy = Copy(rig, type);
        rig.RescaleWorldUnits(METRES);
        const std::vector<Point3> before = Motion(rig);
        EXPECT_TRUE(Paste(rig, copy));
        EXPECT_LT(FarthestApart(Motion(rig), before), 0.3f * METRES) << "type " << type;
        core->ResetScene();
    }
}

TEST_F(Pasting, AtAnotherTimeGivesTheSamePose) {
    for (const RigStructure& structure : kStructures) {
        for (int type : {PostureCopy, PoseCopy}) {
            KavMaster& rig = MakeMovingRig(structure);
            core->SetTime(TicksPerSecond / 2);
            CopyInfo& copy = Copy(rig, type);
            const std::vector<Point3> places = Places(rig, TicksPerSecond / 2);
            core->SetTime(2 * TicksPerSecond);
            EXPECT_TRUE(Paste(rig, copy));
            EXPECT_LT(FarthestApart(Places(rig, 2 * TicksPerSecond), places), 0.01f);
            const AnimateScope animate(true);
            EXPECT_TRUE(Paste(rig, copy));
            core->SetTime(0);
            EXPECT_LT(FarthestApart(Places(rig, 2 * TicksPerSecond), places), 0.01f)
                << "keyed, type " << type;
        }
    }
}

TEST_F(Pasting, OnTheOtherSideGivesTheMirrorImage) {
    for (const RigStructure& structure : kStructures) {
        for (int type : {PostureCopy, PoseCopy}) {
            KavMaster& rig = MakeMovingRig(structure);
            const bool onLayer = type == PoseCopy;
            if (onLayer) rig.CreateLayer(1, "Gesture");
            for (auto& key : rig.records.record->horizontalKeys.records.EditAll()) key.balanceFactor = 1;
            core->SetTime(TicksPerSecond);
            if (!onLayer) {
                Control* track = CreateInterpPosition();
                rig.CreatePosSubAnims(track, true);
                track->DeleteThis();
                for (int part : {part::LeftArm, part::RightLeg, part::Spine})
                    if (INode* base = rig.GetNode(part, 0))
                        rig.SetPosSubAnim(Point3(2, 3, 4), TicksPerSecond, base, false);
            }
            CopyInfo& copy = Copy(rig, type);
            const std::vector<Point3> before = Places(rig, TicksPerSecond);
            const Matrix3 centre = rig.GetNode(part::Horizontal, 0)->WorldMatrix(TicksPerSecond);
            const Point3 side = Normalize(Point3(centre.Row(1).x, centre.Row(1).y, 0));  // of the way it looks
            const AnimateScope animate(true);
            EXPECT_TRUE(Paste(rig, copy, kOpposite));
            core->SetTime(0);
            std::vector<Point3> mirrored = Places(rig, TicksPerSecond, true);
            for (Point3& place : mirrored) place -= side * (2 * Dot(place - centre.Translation(), side));
            EXPECT_LT(FarthestApart(mirrored, before), 0.05f) << "type " << type;
        }
    }
}

TEST_F(Pasting, OnTheOtherSideFeetComeAsFarFromTheBodyOnLegsOfTwoLengths) {
    for (const int type : {PostureCopy, PoseCopy, TrackCopy}) {
        KavMaster& rig = MakeMovingRig();
        EnterFigureMode(rig);
        rig.SetKavelScale(1, ScaleValue(Point3(1.2f, 1, 1)), 0, rig.GetNode(part::RightLeg, 1));
        ExitFigureMode(rig, true);
        core->SetTime(TicksPerSecond);
        const auto distance = [&rig](int leg) {
            const auto placeOf = [&rig](int part, int link) {
                return rig.GetNode(part, link)->WorldMatrix(TicksPerSecond).Translation();
            };
            return Length(placeOf(leg, 2) - placeOf(part::Horizontal, 0));
        };
        const float left = distance(part::LeftLeg), right = distance(part::RightLeg);
        const AnimateScope animate(true);
        EXPECT_TRUE(Paste(rig, Copy(rig, type), kOpposite));
        EXPECT_NEAR(distance(part::LeftLeg), right, 0.05f) << type;
        EXPECT_NEAR(distance(part::RightLeg), left, 0.05f) << type;
    }
}

TEST_F(Pasting, OnTheOtherSideGivesThePropToTheOtherHand) {
    core->SetTime(0);
    const auto toHand = [this](KavMaster& rig, int arm) {
        return Length(PlaceOf(rig.GetNode(part::Prop1, 0)) - PlaceOf(rig.GetNode(arm, 3)));
    };
    KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}});
    KavMaster& smaller = MakeRig({.height = 90, .props = {1, 0, 0}});
    EXPECT_TRUE(Paste(smaller, Copy(rig, PoseCopy), kOpposite));
    EXPECT_NEAR(toHand(smaller, part::LeftArm), toHand(rig, part::RightArm), 0.05f);
}

// Whichever way it looks, it goes on looking there.
TEST_F(Pasting, OnTheOtherSideNeverTurnsTheBodyRound) {
    for (const float heading : {0.f, 0.7f, kPi / 2, 2.5f}) {
        KavMaster& rig = MakeRig({}, {0, 0, 0}, heading);
        INode* hand = rig.GetNode(part::LeftArm, 3);
        rig.SetKavelPosition(PlaceOf(hand) + Point3(5, 10, 20), 0, hand, 0);
        const std::vector<Point3> before = Places(rig, 0);
        EXPECT_TRUE(Paste(rig, Copy(rig, PoseCopy), kOpposite));
        std::vector<Point3> mirrored = Places(rig, 0, true);
        const Point3 side(-std::sin(heading), std::cos(heading), 0);
        for (Point3& place : mirrored) place -= side * (2 * Dot(place, side));
        EXPECT_LT(FarthestApart(mirrored, before), 0.05f) << heading;
    }
}

TEST_F(Pasting, WithItsOwnSpeedGoesOnWhereItIs) {
    for (const auto& [opposite, onLayer] : {std::pair(false, false), {true, false}, {false, true}}) {
        KavMaster& rig = MakeWalkingRig();
        core->SetTime(0);
        CopyInfo& copy = Copy(rig, PoseCopy);
        if (onLayer) {
            rig.CreateLayer(1, "Gesture");
            for (int time : {0, TicksPerSecond / 2})
                rig.SetKey(time, rig.GetNode(part::Horizontal, 0), 1, 1, 1);
        }
        core->SetTime(TicksPerSecond);
        INode* centre = rig.GetNode(part::Horizontal, 0);
        const Point3 before = PlaceOf(centre);
        EXPECT_TRUE(PasteCopy(rig, &copy, opposite, InterpolatedKeys, nullptr, true, true, true, true, true));
        EXPECT_LT(Length(PlaceOf(centre) - before), 3) << opposite << ", on a layer " << onLayer;
    }
}

TEST_F(Pasting, FeetStandAlikeWithAndWithoutAHorseLink) {
    constexpr int WITH = 4, WITHOUT = 3;
    core->SetTime(0);
    for (const auto& [from, to] : {std::pair(WITHOUT, WITH), std::pair(WITH, WITHOUT)}) {
        KavMaster& rig = MakeMovingRig({.legLinks = from});
        CopyInfo& copy = Copy(rig, PostureCopy);
        KavMaster& other = MakeRig({.legLinks = to});
        EXPECT_TRUE(Paste(other, copy));
        for (int leg : {part::LeftLeg, part::RightLeg}) {
            const Matrix3 foot = rig.GetNode(leg, from - 1)->WorldMatrix(0),
                          pasted = other.GetNode(leg, to - 1)->WorldMatrix(0);
            for (int axis = 0; axis < 3; ++axis)
                EXPECT_LT(Length(pasted.Row(axis) - foot.Row(axis)), 0.01f) << from << " to " << to;
            EXPECT_NEAR(pasted.Translation().z, foot.Translation().z, 0.05f) << from << " to " << to;
        }
    }
}

TEST_F(Pasting, ACopiedFootIsHeldAgainIfAskedFor) {
    KavMaster& rig = MakeMovingRig();
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, foot);
    core->SetTime(TicksPerSecond / 2);
    CopyInfo& copy = Copy(rig, PostureCopy);
    const std::vector<Point3> places = Places(rig, TicksPerSecond / 2);
    KavMaster& other = MakeMovingRig();
    core->SetTime(2 * TicksPerSecond);
    const AnimateScope animate(true);
    for (int mode : {DefaultKeys, CopiedKeys}) {
        EXPECT_TRUE(Paste(other, copy, false, mode));
        const LimbKeyRecord& key = other.records.record->legs[1].keys.records.back();
        EXPECT_EQ(key.ikBlend, mode == CopiedKeys) << mode;
        EXPECT_EQ(key.ikSpace, mode == CopiedKeys ? 2 : 0) << mode;
        EXPECT_LT(FarthestApart(Places(other, 2 * TicksPerSecond), places), 0.01f);
    }
}

// A foot that comes elsewhere with the pose is let go, and stands again where the next key has it.
TEST_F(Pasting, FeetGoOnStandingWhereThePoseLeavesThem) {
    constexpr int HALF = TicksPerSecond / 2, FOOT = 2;
    KavMaster& rig = MakeRig();
    const AnimateScope animate(true);
    INode *foot = rig.GetNode(part::LeftLeg, FOOT), *body = rig.GetNode(part::Horizontal, 0);
    for (int time : {0, HALF, 2 * HALF, 3 * HALF}) {
        core->SetTime(time);
        rig.SetKey(time, body, true, true, true);
        rig.SetPlantedKey(time, foot);
    }
    core->SetTime(HALF);
    rig.SetKavelPosition(body->WorldMatrix(HALF).Translation() + Point3(5, 3, -8), HALF, body, 1);
    const auto placeAt = [&](int time) { return foot->WorldMatrix(time).Translation(); };
    const Point3 stands = placeAt(0);
    for (int type : {PostureCopy, PoseCopy}) {
        core->SetTime(HALF);
        CopyInfo& copy = Copy(rig, type);
        core->SetTime(2 * HALF);
        for (bool withBody : {true, false}) {
            EXPECT_TRUE(PasteCopy(rig, &copy, false, DefaultKeys, nullptr, withBody, withBody, withBody,
                                  false, true));
            const LimbKeyRecord& key = rig.records.record->legs[1].keys.records[2];
            EXPECT_EQ(key.ikBlend, withBody) << type;
            EXPECT_EQ(key.ikJoinedPivot, withBody) << type;
            EXPECT_EQ(Length(placeAt(2 * HALF) - stands) < 0.05f, withBody) << type;
            for (int time : {HALF * 3 / 2, HALF * 5 / 2})
                EXPECT_EQ(Length(placeAt(time) - stands) < 0.05f, withBody) << type << " at " << time;
            EXPECT_LT(Length(placeAt(3 * HALF) - stands), 0.05f) << type;
            theHold.Undo();
        }
    }
}

TEST_F(Pasting, AHeldFootIsKeyedAsItIsPasted) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(0);
    CopyInfo& copy = Copy(rig, PoseCopy);
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    const int time = TicksPerSecond * 3 / 4;
    core->SetTime(time);
    std::vector<Point3> pasted;
    for (bool animates : {false, true}) {
        const AnimateScope animate(animates);
        EXPECT_TRUE(PasteCopy(rig, &copy, false, DefaultKeys, nullptr, false, false, false, false, true));
        if (!animates) pasted = Places(rig, time);
    }
    core->SetTime(0);
    EXPECT_LT(FarthestApart(Places(rig, time), pasted), 0.01f);
}

TEST_F(Pasting, APlantedHandTurnsAboutThePointThatHoldsIt) {
    KavMaster &source = MakeMovingRig(), &rig = MakeMovingRig();
    INode *turned = source.GetNode(part::LeftArm, 3), *hand = rig.GetNode(part::LeftArm, 3);
    source.SetKavelRotation(QFromAngAxis(0.6f, Point3(0, 1, 0)), 0, turned, true);
    INodeTab nodes;
    nodes.Append(1, &turned);
    core->SetTime(0);
    CopyInfo& copy = *CopyToCollection(source, Collection(), PostureCopy, &nodes, kSnapNone, false);
    for (int time : {0, TicksPerSecond / 2, TicksPerSecond}) rig.SetPlantedKey(time, hand);
    const Point3 before = hand->WorldMatrix(TicksPerSecond).Translation();
    core->SetTime(TicksPerSecond / 2);
    const AnimateScope animate(true);
    EXPECT_TRUE(Paste(rig, copy));
    EXPECT_LT(Length(hand->WorldMatrix(TicksPerSecond).Translation() - before), 0.2f) << "at the next key";
}

TEST_F(Pasting, NothingIsHeldByALayer) {
    KavMaster& rig = MakeMovingRig();
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    core->SetTime(0);
    CopyInfo& copy = Copy(rig, PostureCopy);
    const std::vector<Point3> places = Places(rig, 0);
    KavMaster& other = MakeMovingRig();
    other.CreateLayer(1, "Gesture");
    core->SetTime(TicksPerSecond);
    const AnimateScope animate(true);
    EXPECT_TRUE(Paste(other, copy, false, CopiedKeys));
    core->SetTime(0);
    EXPECT_LT(FarthestApart(Places(other, TicksPerSecond), places), 0.01f);
}

TEST_F(Pasting, LeavesTheKeysOfALimbThatTheLayersBelowPlace) {
    constexpr int HALF = TicksPerSecond / 2;
    KavMaster& rig = MakeMovingRig();
    for (int time : {0, HALF, 2 * HALF}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    core->SetTime(HALF);
    CopyInfo& copy = Copy(rig, PostureCopy);
    rig.CreateLayer(1, "Gesture");
    rig.SetLimbRetargetState(part::LeftLeg, true);
    rig.RetargetToBaseLayer(false);
    const AnimateScope animate(true);
    User::AnswerBox(IDOK);  // which tells why
    EXPECT_TRUE(Paste(rig, copy, kOpposite, InterpolatedKeys));
    for (const LimbKeyRecord& key : rig.records.record->legs[1].keys.records) EXPECT_TRUE(key.ikJoinedPivot);
}

TEST_F(Pasting, OnFootstepsKeepsTheFeetOnThem) {
    KavMaster& rig = MakeWalkingRig(6);
    core->SetTime(40 * GetTicksPerFrame());
    const std::vector<Point3> places = Places(rig, core->GetTime());
    const AnimateScope animate(true);
    for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
        EXPECT_TRUE(Paste(rig, Copy(rig, type)));
        EXPECT_LT(FarthestApart(Places(rig, core->GetTime()), places), 0.2f) << "type " << type;
        EXPECT_FALSE(rig.records.record->freeForm);
        ExpectSoundGait(*rig.records.record);
        rig.evaluation.evalValid = 0;
    }
}

TEST_F(Pasting, StandsOnFootstepsWithAPoseOfAnotherMomentOfTheWalk) {
    KavMaster& rig = MakeWalkingRig(6);
    const AnimateScope animate(true);
    core->SetTime(47 * GetTicksPerFrame());
    for (int type : {PostureCopy, PoseCopy}) {
        CopyInfo& copy = Copy(rig, type);
        for (int at = 36; at < 66; at += 7) {
            SCOPED_TRACE(at);
            core->SetTime(at * GetTicksPerFrame());
            EXPECT_TRUE(PasteCopy(rig, &copy, false, DefaultKeys, nullptr, false, false, false, false, true));
            // Another pose may well be reached in a jerk.
            for (const GaitFault& fault :
                 FindGaitFaults(*rig.records.record, LegReach::Always, FootRest::ToTheEye))
                if (fault.what.find("foot") != std::string::npos) {
                    EXPECT_LE(fault.size, 1) << fault.what << " at " << fault.frame;
                }
            theHold.Undo();
        }
    }
}

// Where the feet swing, too: neither the keys beside the new one nor how it is to be keyed change it.
TEST_F(Pasting, OnFootstepsGivesThePoseAndLeavesOtherKeys) {
    KavMaster& rig = MakeWalkingRig(6);
    const AnimateScope animate(true);
    const int frame = GetTicksPerFrame();
    std::vector<int> keyed;
    for (const LimbRecord& leg : rig.records.record->legs)
        for (const Key& key : leg.keys.track->keys) keyed.push_back(key.time);
    const auto feet = [&] {
        std::vector<Point3> places;
        for (int time : keyed)
            for (int part : {part::LeftLeg, part::RightLeg})
                places.push_back(rig.GetNode(part, 2)->WorldMatrix(time).Translation());
        return places;
    };
    const auto standingFeet = [&](int except) {
        std::vector<Point3> places;
        for (int part : {part::LeftLeg, part::RightLeg}) {
            const LimbKeyList& keys = GetLimbRecordOfPart(*rig.records.record, part)->keys;
            for (size_t i = 0; i < keys.records.size(); ++i) {
                const int time = keys.track->keys[i].time;
                if (keys.records[i].ikBlend == 1 && time != except)
                    places.push_back(rig.GetNode(part, 2)->WorldMatrix(time).Translation());
            }
        }
        return places;
    };
    const std::vector<Point3> walk = feet();
    for (int at = 32; at < 62; at += 5) {
        core->SetTime(at * frame);
        EXPECT_TRUE(Paste(rig, Copy(rig, PoseCopy)));
        EXPECT_LT(FarthestApart(feet(), walk), 0.3f) << at;
        theHold.Undo();

        core->SetTime(26 * frame);
        CopyInfo& copy = Copy(rig, PoseCopy);
        core->SetTime(at * frame);
        std::vector<Point3> pasted[2];
        for (int mode : {DefaultKeys, CopiedKeys}) {
            EXPECT_TRUE(PasteCopy(rig, &copy, false, mode, nullptr, false, true, true, false, true));
            pasted[mode == CopiedKeys] = Places(rig, at * frame);
            const std::vector<Point3> others = standingFeet(at * frame);
            theHold.Undo();
            EXPECT_LT(FarthestApart(others, standingFeet(at * frame)), 0.3f) << at << ", mode " << mode;
        }
        EXPECT_LT(FarthestApart(pasted[0], pasted[1]), 0.1f) << at;
    }
}

// The way is as much shorter as the legs: each foot that stands goes on standing.
TEST_F(Pasting, PosesOfAWalkAreAWalkOnAnotherSize) {
    KavMaster& rig = MakeWalkingRig(6);
    const AnimateScope animate(true);
    const auto goTo = [&](int pose) { core->SetTime(pose * 6 * GetTicksPerFrame()); };
    const auto feet = [&](KavMaster& walker) {
        std::vector<Point3> places;
        for (int part : {part::LeftLeg, part::RightLeg})
            places.push_back(walker.GetNode(part, 2)->WorldMatrix(core->GetTime()).Translation());
        return places;
    };
    std::vector<CopyInfo*> poses;
    std::vector<std::vector<Point3>> walk;
    for (int i = 0; i <= 10; ++i) {
        goTo(i);
        poses.push_back(&Copy(rig, PoseCopy));
        walk.push_back(feet(rig));
    }
    KavMaster& smaller = MakeRig({.height = 120});
    std::vector<Point3> former;
    int standing = 0;
    for (int i = 0; i <= 10; ++i) {
        goTo(i);
        EXPECT_TRUE(Paste(smaller, *poses[i], false, CopiedKeys));
        const std::vector<Point3> now = feet(smaller);
        for (int foot = 0; i > 0 && foot < 2; ++foot) {
            if (Length(walk[i][foot] - walk[i - 1][foot]) > 0.1f) continue;
            EXPECT_LT(Length(now[foot] - former[foot]), 0.3f) << "pose " << i << ", foot " << foot;
            ++standing;
        }
        former = now;
    }
    EXPECT_GT(standing, 4);
}

TEST_F(Pasting, AnArmLeavesEveryFootstep) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    SetFootsteps(record, Running, 6);
    GenerateFootstepAnimation(record);
    record.footsteps.freeFormSteps.Set(3);
    INode* arm = rig.GetNode(part::LeftArm, 0);
    const INodeTab nodes = Nodes({arm});
    CopyInfo* copy = CopyToCollection(rig, Collection(), TrackCopy, &nodes, kSnapNone, false);
    AddFootsteps(record, Running, 2);
    EXPECT_TRUE(Paste(rig, *copy, kOpposite));
    EXPECT_TRUE(record.footsteps.HasInactiveFootsteps());
    EXPECT_TRUE(record.footsteps.freeFormSteps.Test(3));
}

TEST_F(Pasting, IsUndoneInOneStep) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(TicksPerSecond / 2);
    for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
        CopyInfo& copy = Copy(rig, type);
        for (bool animates : {false, true}) {
            core->SetTime(TicksPerSecond / 4);
            const AnimateScope animate(animates);
            ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Paste(rig, copy, !animates)); });
        }
    }
}

TEST_F(Pasting, OntoALayerChangesOnlyTheLayer) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(TicksPerSecond);
    const std::vector<Point3> places = Places(rig, TicksPerSecond);
    CopyInfo& copy = Copy(rig, PostureCopy);
    rig.CreateLayer(1, "Gesture");
    core->SetTime(TicksPerSecond / 2);
    const AnimateScope animate(true);
    EXPECT_TRUE(Paste(rig, copy));
    EXPECT_EQ(rig.records.record->layerNumber, 1);
    core->SetTime(0);
    EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond / 2), places), 0.1f);
    rig.SetLayerActive(1, false);
    EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond), places), 0.01f);
}

TEST_F(Pasting, AnXtraGivesItsMotionToOthers) {
    KavMaster& rig = MakeMovingRig();
    EnterFigureMode(rig);
    INode* nodes[] = {rig.CreateXtra(3, "Wing"), rig.CreateXtra(3, "Fin"), rig.CreateXtra(5, "Rope")};
    ExitFigureMode(rig, true);
    SkeletonRecord& record = *rig.records.record;
    std::mt19937 random(1);
    for (int time : {0, TicksPerSecond}) {
        for (int link = 0; link < 3; ++link)
            record.xtras[0]->current.rotations[link] = RandomTurn(random, 0.5f);
        KeyAllParts(record, time);
    }
    rig.evaluation.evalValid = 0;
    core->SetTime(TicksPerSecond);
    INodeTab source, targets;
    source.Append(1, &nodes[0]);
    targets.Append(2, nodes + 1);
    const auto turnOf = [&](INode* xtra, int link) {
        int part = 0, unused = 0;
        GetNodePartLink(rig, xtra, part, unused);
        return Quat(rig.GetNode(part, link)->WorldMatrix(TicksPerSecond));
    };
    for (int type : {PostureCopy, TrackCopy}) {
        CopyInfo& copy = *CopyToCollection(rig, Collection(), type, &source, kSnapNone, false);
        ExpectStepUndoable(rig, [&] {
            EXPECT_TRUE(PasteCopy(rig, &copy, 2, DefaultKeys, &targets, false, false, false, false, true));
        });
        for (int axis = 0; axis < 4; ++axis) {
            EXPECT_NEAR(turnOf(nodes[1], 2)[axis], turnOf(nodes[0], 2)[axis], 0.001f);
            EXPECT_NEAR(turnOf(nodes[2], 4)[axis], turnOf(nodes[0], 2)[axis], 0.001f)
                << "the same bend on five links";
        }
        INode* foreign = rig.GetNode(part::Head, 0);
        targets.Append(1, &foreign);
        EXPECT_FALSE(PasteCopy(rig, &copy, 2, DefaultKeys, &targets, false, false, false, false, true));
        targets = {};
        targets.Append(2, nodes + 1);
    }
}

// Props and extra chains that were moved off the body are as far away from one of another size, however their
// motion gets there.
TEST_F(Pasting, OnAnotherSizeKeepsDistancesInProportion) {
    const auto make = [&](float height) -> KavMaster& {
        KavMaster& rig = MakeMovingRig({.height = height, .props = {0, 0, 1}});
        EnterFigureMode(rig);
        rig.CreateXtra(2, "Wing");
        ExitFigureMode(rig, true);
        return rig;
    };
    const auto ways = [](KavMaster& rig) {
        const auto placeOf = [&](int part) {
            return rig.GetNode(part, 0)->WorldMatrix(TicksPerSecond).Translation();
        };
        const auto wayTo = [&](int part) {
            return (placeOf(part) - placeOf(part::Pelvis)) * (1 / rig.GetHeight());
        };
        return std::vector{wayTo(part::Prop3), wayTo(XtraIndexToId(0))};
    };
    const auto moveOff = [](KavMaster& rig) {
        for (const int part : {int(part::Prop3), XtraIndexToId(0)}) {
            INode* node = rig.GetNode(part, 0);
            const Point3 place = node->WorldMatrix(TicksPerSecond).Translation();
            rig.SetKavelPosition(place + Point3(30, 20, 10), TicksPerSecond, node, 1);
        }
    };
    KavMaster& rig = make(180);
    core->SetTime(TicksPerSecond);
    const std::string file = TemporaryFolder() + "/Offsets.kav";
    const auto paste = [&](KavMaster& other, int type) {
        const AnimateScope animate(true);
        Paste(other, Copy(rig, type));
    };
    const auto load = [&](KavMaster& other) {
        rig.SaveKavFile(file.c_str(), false, false, nullptr, nullptr);
        EXPECT_TRUE(other.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false,
                                      false, false, nullptr, nullptr));
    };
    struct Road {
        const char* name;
        std::function<void(KavMaster&)> bring;
        bool bringsLayers = true;
    };
    const Road roads[] = {
        {"pose", [&](KavMaster& other) { paste(other, PoseCopy); }},
        {"track", [&](KavMaster& other) { paste(other, TrackCopy); }, false},
        {"file", load},
        {"followed rig",
         [&](KavMaster& other) { SetRetargetReference(other, rig.GetNode(part::Pelvis, 0)); }},
    };
    for (const bool hasLayer : {false, true}) {
        if (hasLayer) rig.CreateLayer(1, "upper");
        moveOff(rig);
        for (const auto& [name, bring, bringsLayers] : roads) {
            if (hasLayer && !bringsLayers) continue;
            KavMaster& other = make(1.8f);
            bring(other);
            EXPECT_LT(FarthestApart(ways(other), ways(rig)), 0.01f)
                << name << (hasLayer ? " with a layer" : "");
        }
    }
}

// Links with keys of their own, held feet and props included. The body goes on the way that it went.
TEST_F(Pasting, ATrackOnTheOtherSideIsSeenMirroredFromTheBody) {
    for (const RigStructure& structure : kStructures) {
        KavMaster& rig = MakeMovingRig(structure);
        for (int part : {part::LeftArm, part::LeftFingers, part::LeftLeg, part::Spine, part::Neck})
            rig.SetSeparateTracks(part, 1);
        const auto seenFromBody = [&](bool opposite) {
            std::vector<Point3> places;
            for (int time : {0, TicksPerSecond / 2, TicksPerSecond}) {
                Matrix3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time);
                body.NoScale();
                for (const Point3& place : Places(rig, time, opposite)) {
                    const Point3 seen = place * Inverse(body);
                    places.push_back(Point3(seen.x, opposite ? -seen.y : seen.y, seen.z));
                }
            }
            return places;
        };
        const std::vector<Point3> before = seenFromBody(false);
        EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy), kOpposite));
        EXPECT_LT(FarthestApart(seenFromBody(true), before), 0.05f);
    }
}

TEST_F(Pasting, ATrackOfALayerGoesBackIntoIt) {
    KavMaster& rig = MakeMovingRig();
    rig.CreateLayer(1, "Gesture");
    for (int time : {0, TicksPerSecond / 2})
        rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)), time, rig.GetNode(part::LeftArm, 1), true);
    const std::vector<Point3> before = Motion(rig);
    EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy)));
    EXPECT_LT(FarthestApart(Motion(rig), before), 0.01f);
    for (int times = 0; times < 2; ++times) EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy), kOpposite));
    EXPECT_LT(FarthestApart(Motion(rig), before), 0.01f) << "to the other side and back";
}

TEST_F(Pasting, ATrackMovesOtherLayersAsItsOwn) {
    const auto turnArm = [&](KavMaster& rig, float angle) {
        for (int time : {0, TicksPerSecond / 2})
            rig.SetKavelRotation(QFromAngAxis(angle, Point3(0, 0, 1)), time, rig.GetNode(part::LeftArm, 1),
                                 true);
    };
    for (const bool fromLayer : {false, true}) {
        SCOPED_TRACE(fromLayer);
        const float betweenKeys = fromLayer ? 5 : 0.5f;  // offsets take another curve from key to key
        KavMaster &source = MakeMovingRig(), &rig = MakeMovingRig();
        if (fromLayer) source.CreateLayer(1, "Gesture");
        turnArm(source, 0.3f);
        if (!fromLayer) {
            turnArm(rig, -0.3f);
            rig.CreateLayer(1, "Gesture");
        }
        CopyInfo& copy = Copy(source, TrackCopy, 1);  // any link stands for its track
        const std::string file = TemporaryFolder() + "/tracks.cpy";
        ASSERT_TRUE(rig.SaveCopyPasteFile(file.c_str()));
        ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Paste(rig, copy)); });
        for (int time : {0, TicksPerSecond / 2, TicksPerSecond})
            EXPECT_LT(FarthestApart(Places(rig, time), Places(source, time)), 0.05f) << time;
        EXPECT_LT(FarthestApart(Motion(rig), Motion(source)), betweenKeys);
        ASSERT_TRUE(theHold.Undo());
        ASSERT_TRUE(rig.LoadCopyPasteFile(file.c_str()));
        EXPECT_TRUE(
            Paste(rig, *GetActiveCollection()->GetCopy(TrackCopy, Collection().NumCopies(TrackCopy) - 1)));
        EXPECT_LT(FarthestApart(Motion(rig), Motion(source)), betweenKeys);
    }
}

TEST_F(Pasting, ATrackKeepsLinksTheirOwnKeys) {
    for (const bool onLayer : {false, true}) {
        SCOPED_TRACE(onLayer);
        KavMaster &source = MakeMovingRig(), &rig = MakeMovingRig();
        for (int part : {part::Neck, part::LeftLeg, part::LeftToes}) source.SetSeparateTracks(part, 1);
        for (KavMaster* each : {&source, &rig})
            if (onLayer) each->CreateLayer(1, "Gesture");
        int time = 0;
        for (auto [part, link] :
             {std::pair(part::Head, 0), {part::Neck, 0}, {part::LeftLeg, 2}, {part::LeftToes, 0}})
            for (float angle : {0.2f, -0.3f})
                source.SetKavelRotation(QFromAngAxis(angle, Point3(0, 1, 0)), time += TicksPerSecond / 10,
                                        source.GetNode(part, link), true);
        INodeTab nodes;
        for (int part : {part::Head, part::LeftLeg}) {
            INode* node = source.GetNode(part, 0);
            nodes.Append(1, &node);
        }
        EXPECT_TRUE(Paste(rig, *CopyToCollection(source, Collection(), TrackCopy, &nodes, kSnapNone, false)));
        EXPECT_LT(FarthestApart(Motion(rig), Motion(source)), 0.05f);
    }
}

// With their arm or without it, which then goes on as it did, also when it follows a moving object.
TEST_F(Pasting, ATrackMovesAllFingers) {
    constexpr int kLinks = 2, kSecondFinger = kLinks;
    const int times[] = {0, TicksPerSecond / 4, TicksPerSecond / 2, TicksPerSecond * 3 / 4, TicksPerSecond};
    for (int options = 0; options < 8; ++options) {
        const bool separate = options & 1, onLayer = options & 2, withArm = options & 4;
        SCOPED_TRACE(options);
        KavMaster& rig = MakeMovingRig({.fingers = 3, .fingerLinks = kLinks});
        if (!withArm && !onLayer) {
            INode *ball = AddBox("Ball", {0, 0, 0}), *hand = rig.GetNode(part::RightArm, 3);
            rig.GetNode(part::RightArm, 0)->Controller()->ReplaceReference(1, ball);
            for (int time : {0, TicksPerSecond}) rig.SetSlidingKey(time, hand);
            const AnimateScope animate(true);
            for (int time : times) ball->Move(time, Matrix3(), {0, 0, time % 2400 ? 4.0f : -4.0f});
            ball->Move(2 * TicksPerSecond, Matrix3(), {300, 0, 0});
            core->SetTime(2 * TicksPerSecond);  // where the hand doesn't reach it
        }
        for (int part : {part::LeftArm, part::LeftFingers}) rig.SetSeparateTracks(part, separate);
        INode* finger = rig.GetNode(part::LeftFingers, kSecondFinger);
        for (int i = 1; i <= 3; ++i)
            rig.SetKavelRotation(QFromAngAxis(0.3f * float(i), Point3(0, 1, 0)), TicksPerSecond * i / 5,
                                 finger, true);
        INode* arm = rig.GetNode(part::LeftArm, 0);
        INodeTab nodes;
        nodes.Append(1, &finger);
        if (withArm) nodes.Append(1, &arm);
        CopyInfo& copy = *CopyToCollection(rig, Collection(), TrackCopy, &nodes, kSnapNone, false);
        if (onLayer) rig.CreateLayer(1, "Gesture");

        const auto hand = [&](int time) {
            return rig.GetNode(part::RightArm, 3)->WorldMatrix(time).Translation();
        };
        const auto bend = [&](int time, int fingers) {
            float angle = 0;
            rig.GetFingerVal(time, fingers, kSecondFinger, angle);
            return angle;
        };
        std::vector<Point3> before;
        for (int time : times) before.push_back(hand(time));
        EXPECT_TRUE(Paste(rig, copy, kOpposite));
        for (std::size_t i = 0; i < std::size(times); ++i) {
            if (!withArm) {
                EXPECT_LT(Length(hand(times[i]) - before[i]), 0.5f) << times[i];
            }
            EXPECT_NEAR(bend(times[i], part::RightFingers), bend(times[i], part::LeftFingers), 1) << times[i];
        }
    }
}

TEST_F(Pasting, FingersOfALayerLeaveTheArmOfTheBase) {
    KavMaster& rig = MakeMovingRig();
    INode *finger = rig.GetNode(part::LeftFingers, 0), *hand = rig.GetNode(part::LeftArm, 3);
    const int time = TicksPerSecond / 2;
    const Point3 place = hand->WorldMatrix(time).Translation();
    const auto bend = [&] {
        return Quat(finger->WorldMatrix(time)) * Inverse(Quat(hand->WorldMatrix(time)));
    };
    rig.CreateLayer(1, "Gesture");
    for (INode* node : {finger, rig.GetNode(part::LeftArm, 1)})
        rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 1, 0)), time, node, true);
    const Quat bent = bend();
    INodeTab nodes;
    nodes.Append(1, &finger);
    CopyInfo& copy = *CopyToCollection(rig, Collection(), TrackCopy, &nodes, kSnapNone, false);
    rig.SetCurrentLayer(0);
    EXPECT_TRUE(Paste(rig, copy));
    EXPECT_LT(Length(hand->WorldMatrix(time).Translation() - place), 0.1f);
    EXPECT_GT(std::abs(bend() % bent), 0.9999f);
}

TEST_F(Pasting, AHalfHeldHandReachesAsFarOnATallerRig) {
    KavMaster& rig = MakeWalkingRig();
    for (int time : {0, 2 * TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftArm, 3));
    const int time = rig.records.record->arms[1].keys.track->keys[1].time;
    rig.records.record->arms[1].keys.records.Edit(1).ikBlend = 0.5f;
    rig.SetKavelPosition({10, 0, 85}, time, rig.GetNode(part::Horizontal, 0), 1);
    KavMaster& tall = MakeRig({.height = 360});
    EXPECT_TRUE(Paste(tall, Copy(rig, TrackCopy)));
    const auto fromBody = [time](KavMaster& of) {
        return of.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation() -
               of.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation();
    };
    EXPECT_LT(Length(fromBody(tall) - fromBody(rig) * 2), 1);
}

TEST_F(Pasting, ARunFliesAsHighWithoutFootsteps) {
    KavMaster& rig = MakeRig();
    rig.SetFSGaitMode(Running);
    rig.AddMultipleFootprints(*GetMultFprintParams(Running));
    rig.NewFootprintKeys();
    KavMaster& other = MakeRig();
    EXPECT_TRUE(Paste(other, Copy(rig, TrackCopy)));
    EXPECT_LT(FarthestApart(Motion(other), Motion(rig)), 2);
}

// Its keys have a tension that keeps the rest of the run.
TEST_F(Pasting, AHandThatIsPlantedOnceGoesTheSameWayOnATallerRig) {
    KavMaster& rig = MakeRig();
    rig.SetFSGaitMode(Running);
    rig.AddMultipleFootprints(*GetMultFprintParams(Running));
    rig.NewFootprintKeys();
    const auto fromBody = [](KavMaster& of, int time) {
        return of.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation() -
               of.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation();
    };
    constexpr int kFrame = TicksPerSecond / 30;
    rig.SetPlantedKey(20 * kFrame, rig.GetNode(part::LeftArm, 3));
    KavMaster& other = MakeRig({.height = 360});
    EXPECT_TRUE(Paste(other, Copy(rig, TrackCopy)));
    for (int time = 0; time <= 40 * kFrame; time += kFrame)
        EXPECT_LT(Length(fromBody(other, time) - fromBody(rig, time) * 2), 0.5f) << time / kFrame;
}

TEST_F(Pasting, AHeldFootComesAlongToAnotherPlace) {
    KavMaster& rig = MakeMovingRig();
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    core->SetTime(0);
    const auto footFromBody = [](KavMaster& of) {
        Matrix3 body = of.GetNode(part::Horizontal, 0)->WorldMatrix(0);
        body.NoScale();
        return of.GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation() * Inverse(body);
    };
    for (int type : {PostureCopy, TrackCopy}) {
        for (bool withBody : {true, false}) {
            for (float height : {180.f, 360.f}) {
                KavMaster& other = MakeRig({.height = height}, {200, 0, 0});
                const AnimateScope animate(true);
                EXPECT_TRUE(PasteCopy(other, &Copy(rig, type), false, CopiedKeys, nullptr, withBody, withBody,
                                      withBody, false, true));
                EXPECT_LT(Length(footFromBody(other) - footFromBody(rig) * (height / 180)), 0.05f)
                    << type << " " << withBody << " " << height;
            }
        }
    }
}

// The body that it was copied from leans away for a moment, farther than it reaches.
TEST_F(Pasting, APlantedHandStaysWhereItIsOnAnotherBody) {
    KavMaster& rig = MakeRig();
    const int times[] = {0, TicksPerSecond, 2 * TicksPerSecond};
    INode *hand = rig.GetNode(part::LeftArm, 3), *body = rig.GetNode(part::Horizontal, 0);
    const Point3 start = body->WorldMatrix(0).Translation();
    for (int time : times) rig.SetKavelPosition(start + Point3(time == TicksPerSecond ? 60 : 0, 0, 0), time, body, 1);
    for (int time : times) rig.SetPlantedKey(time, hand);
    KavMaster& other = MakeRig({}, {200, 0, 0});
    EXPECT_TRUE(PasteCopy(other, &Copy(rig, TrackCopy), false, CopiedKeys, nullptr, false, false, false, false, true));
    const auto placeOf = [&](int time) { return other.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation(); };
    EXPECT_LT(Length(placeOf(times[2]) - placeOf(times[0])), 0.1f);
}

// The other hand makes the same gesture without the object.
TEST_F(Pasting, ATrackOfAHandThatFollowsAnObjectMovesOneThatDoesNot) {
    KavMaster& rig = MakeMovingRig();
    INode* ball = AddBox("Ball", {60, 20, 120});
    {
        const AnimateScope animate(true);
        ball->Move(0, Matrix3(), {0, 0, 0});
        ball->Move(TicksPerSecond, Matrix3(), {-20, 10, 40});
    }
    rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, ball);
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftArm, 3));
    const auto fromBody = [&rig](int part, int time) {
        Matrix3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time);
        body.NoScale();
        return rig.GetNode(part, 3)->WorldMatrix(time).Translation() * Inverse(body);
    };
    const Point3 between = fromBody(part::LeftArm, TicksPerSecond / 2);
    EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy)));
    EXPECT_LT(Length(fromBody(part::LeftArm, TicksPerSecond / 2) - between), 0.05f) << "it still follows";
    const Point3 wanted[] = {fromBody(part::LeftArm, 0), fromBody(part::LeftArm, TicksPerSecond)};
    EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy), kOpposite));
    for (int i : {0, 1}) {
        const Point3 seen = fromBody(part::RightArm, i * TicksPerSecond);
        EXPECT_LT(Length(Point3(seen.x, -seen.y, seen.z) - wanted[i]), 0.05f) << i;
    }
}

TEST_F(Pasting, ExtraTracksTravelBesideThePosture) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(0);
    for (Control* track : {CreateInterpPosition(), CreateInterpScale()}) {
        rig.CreatePosSubAnims(track, true);  // each takes what is for it
        rig.CreateScaleSubAnims(track, true);
        track->DeleteThis();
    }
    INode* arm = rig.GetNode(part::LeftArm, 1);
    rig.SetScaleSubAnim(ScaleValue(Point3(1.5f, 1, 1)), 0, arm);
    for (INode* moved : {rig.GetNode(part::LeftLeg, 0), rig.GetNode(part::Spine, 0), rig.GetNode(part::RightArm, 1),
                         rig.GetNode(part::RightLeg, 1)})
        rig.SetPosSubAnim(Point3(2, 3, 4), 0, moved, false);
    const std::vector<Point3> before = Places(rig, 0);
    for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
        CopyInfo& copy = Copy(rig, type);
        for (bool animates : {false, true}) {
            const AnimateScope animate(animates);
            EXPECT_TRUE(Paste(rig, copy));
            EXPECT_LT(FarthestApart(Places(rig, 0), before), 0.02f) << type << " keyed " << animates;
        }
        if (type == TrackCopy) continue;
        core->SetTime(TicksPerSecond);  // where the rig has another pose
        for (bool animates : {false, true}) {
            const AnimateScope animate(animates);
            EXPECT_TRUE(Paste(rig, copy));
            EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond), before), 0.02f) << type << " keyed " << animates;
            theHold.Undo();
            theHold.Redo();
            EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond), before), 0.02f) << type << " redone " << animates;
            theHold.Undo();
        }
        core->SetTime(0);
    }
}

TEST_F(Pasting, InFigureModeBringsTheSizes) {
    KavMaster& giant = MakeRig({.height = 250});
    KavMaster& rig = MakeRig({.height = 150});
    CopyInfo& copy = Copy(giant, PoseCopy);
    EnterFigureMode(rig);
    EXPECT_TRUE(Paste(rig, copy));
    ExitFigureMode(rig, true);
    EXPECT_NEAR(rig.GetHeight(), 250, 3);
    const auto ankle = [](KavMaster& of) {
        return of.GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation().z;
    };
    EXPECT_NEAR(ankle(rig), ankle(giant), 0.01f);
}

}  // namespace
}  // namespace kavel
