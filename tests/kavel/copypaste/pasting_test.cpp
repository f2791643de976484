// A copy gives back what was copied: in its place, on the other side of the body, and on other figures.
#include <functional>
#include <random>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/copypaste/retarget_reference.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/copypaste/pasting.h"

namespace kavel {
namespace {

TEST_F(Pasting, InItsOwnPlaceMovesNothing) {
    for (const RigStructure& structure : kStructures) {
        KavMaster& rig = MakeMovingRig(structure);
        // Postures and poses are taken at the current time and pasted back to it, so it must not
        // change between the two.
        core->SetTime(TicksPerSecond);
        // Taken once for the six pastes that follow, so that small errors which add up from paste
        // to paste are noticed as well.
        const std::vector<Point3> before = Motion(rig);
        for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
            for (bool animates : {false, true}) {
                CopyInfo& copy = Copy(rig, type);
                // Starts after the copying. Without it a paste has to leave the motion alone just
                // as it does when it sets keys.
                const AnimateScope animate(animates);
                EXPECT_TRUE(Paste(rig, copy));
                EXPECT_LT(FarthestApart(Motion(rig), before), 0.01f)
                    << "type " << type << ", keyed " << animates;
            }
        }
    }
    for (const bool hasExtraTrack : {false, true}) {
        KavMaster& walker = MakeWalkingRig();
        // Gives the spine a turn that the walk doesn't have, about an axis that is not one of the
        // main ones.
        walker.SetKavelRotation(QFromAngAxis(0.5f, Point3(1, 0, 1)), TicksPerSecond,
                                walker.GetNode(part::Spine, 1), 1);
        if (hasExtraTrack) {
            Control* track = CreateInterpPosition();
            // Adds an extra track of positions to the rig. The test gives up its own controller
            // right afterwards, and the offset is set through the rig.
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
        // Copied before the change of units, so the sizes in the copy are a hundred times those of
        // the rig that it is pasted onto.
        CopyInfo& copy = Copy(rig, type);
        rig.RescaleWorldUnits(METRES);
        // Measured after the change, because the places themselves shrink with the units.
        const std::vector<Point3> before = Motion(rig);
        EXPECT_TRUE(Paste(rig, copy));
        // The limit shrinks with the units to 0.003. Left at 0.3 it would let through errors of a
        // sixth of a rig that is 1.8 high.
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
            // Another time than that of the copy, where the rig has a pose of its own that the
            // paste must replace.
            core->SetTime(2 * TicksPerSecond);
            EXPECT_TRUE(Paste(rig, copy));
            EXPECT_LT(FarthestApart(Places(rig, 2 * TicksPerSecond), places), 0.01f);
            // The first paste was made without setting keys. This one has to store the pose at two
            // seconds.
            const AnimateScope animate(true);
            EXPECT_TRUE(Paste(rig, copy));
            // Leaving the time and then asking for two seconds shows whether there is a key. A
            // pose that was merely held for the current time would be gone.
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
            // Poses are mirrored on a layer, while postures are mirrored on the base with extra
            // tracks.
            if (onLayer) rig.CreateLayer(1, "Gesture");
            // Changed before copying, so that the copy and the motion it is compared with both
            // have this balance.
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
            // The place and the direction of the body before the paste fix the plane of the
            // mirror. Afterwards they could already be changed.
            const Matrix3 centre = rig.GetNode(part::Horizontal, 0)->WorldMatrix(TicksPerSecond);
            // The second axis of the body, laid flat. Without its z the plane of the mirror stands
            // upright even if the body leans.
            const Point3 side =
                Normalize(Point3(centre.Row(1).x, centre.Row(1).y, 0));  // of the way it looks
            const AnimateScope animate(true);
            EXPECT_TRUE(Paste(rig, copy, kOpposite));
            core->SetTime(0);
            std::vector<Point3> mirrored = Places(rig, TicksPerSecond, true);
            // Puts each place as far on the other side of the plane. With the side along y and the
            // body at y 10, a place at y 25 is 15 away; taking off 30 brings it to -5.
            for (Point3& place : mirrored) place -= side * (2 * Dot(place - centre.Translation(), side));
            EXPECT_LT(FarthestApart(mirrored, before), 0.05f) << "type " << type;
        }
    }
}

TEST_F(Pasting, OnTheOtherSideGivesThePropToTheOtherHand) {
    core->SetTime(0);
    // The distance from the prop to the hand at the end of an arm.
    const auto toHand = [this](KavMaster& rig, int arm) {
        return Length(PlaceOf(rig.GetNode(part::Prop1, 0)) - PlaceOf(rig.GetNode(arm, 3)));
    };
    KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}});
    KavMaster& smaller = MakeRig({.height = 90, .props = {1, 0, 0}});
    EXPECT_TRUE(Paste(smaller, Copy(rig, PoseCopy), kOpposite));
    // The prop was measured from the right hand and must now be as far from the left one. The
    // distance is not scaled, although the rig is smaller.
    EXPECT_NEAR(toHand(smaller, part::LeftArm), toHand(rig, part::RightArm), 0.05f);
}

// Whichever way it looks, it goes on looking there.
TEST_F(Pasting, OnTheOtherSideNeverTurnsTheBodyRound) {
    // Headings along an axis as well as between two, since a mirror image that is right for one
    // direction may turn the body round for another.
    for (const float heading : {0.f, 0.7f, kPi / 2, 2.5f}) {
        KavMaster& rig = MakeRig({}, {0, 0, 0}, heading);
        INode* hand = rig.GetNode(part::LeftArm, 3);
        // Makes the two sides differ. Otherwise a paste that did nothing would pass for a mirror
        // image.
        rig.SetKavelPosition(PlaceOf(hand) + Point3(5, 10, 20), 0, hand, 0);
        const std::vector<Point3> before = Places(rig, 0);
        EXPECT_TRUE(Paste(rig, Copy(rig, PoseCopy), kOpposite));
        std::vector<Point3> mirrored = Places(rig, 0, true);
        // The left of a rig that looks along this heading: (0, 1, 0) for 0 and (-1, 0, 0) for a
        // quarter turn. The rig stands at the origin, so the plane of the mirror passes through it
        // and no centre has to be taken off.
        const Point3 side(-std::sin(heading), std::cos(heading), 0);
        for (Point3& place : mirrored) place -= side * (2 * Dot(place, side));
        EXPECT_LT(FarthestApart(mirrored, before), 0.05f) << heading;
    }
}

TEST_F(Pasting, WithItsOwnSpeedGoesOnWhereItIs) {
    // On the base straight and mirrored, and straight on a layer.
    for (const auto& [opposite, onLayer] : {std::pair(false, false), {true, false}, {false, true}}) {
        KavMaster& rig = MakeWalkingRig();
        core->SetTime(0);
        // Taken at the start of the walk and pasted a second later, when the body has gone on.
        // Without the speed it would be put back to where the copy was made.
        CopyInfo& copy = Copy(rig, PoseCopy);
        if (onLayer) {
            rig.CreateLayer(1, "Gesture");
            // The layer gets keys for the body before the time of the paste, so the speed has
            // earlier keys on the layer to go by.
            for (int time : {0, TicksPerSecond / 2})
                rig.SetKey(time, rig.GetNode(part::Horizontal, 0), 1, 1, 1);
        }
        core->SetTime(TicksPerSecond);
        INode* centre = rig.GetNode(part::Horizontal, 0);
        const Point3 before = PlaceOf(centre);
        EXPECT_TRUE(PasteCopy(rig, &copy,
                              {.oppositeMode = opposite,
                               .pasteMode = InterpolatedKeys,
                               .horizontal = true,
                               .vertical = true,
                               .turn = true,
                               .byVelocity = true},
                              true));
        // Some way is allowed, as the body goes on from the keys before it and isn't fixed to the
        // spot.
        EXPECT_LT(Length(PlaceOf(centre) - before), 3) << opposite << ", on a layer " << onLayer;
    }
}

TEST_F(Pasting, IsUndoneInOneStep) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(TicksPerSecond / 2);
    for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
        CopyInfo& copy = Copy(rig, type);
        for (bool animates : {false, true}) {
            // Another time than that of the first copy, so that pasting it really changes the rig
            // and there is something to undo.
            core->SetTime(TicksPerSecond / 4);
            const AnimateScope animate(animates);
            // Pastes with keys go straight and those without go to the other side, which covers
            // both ways without another loop.
            ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Paste(rig, copy, !animates)); });
        }
    }
}

TEST_F(Pasting, OntoALayerChangesOnlyTheLayer) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(TicksPerSecond);
    const std::vector<Point3> places = Places(rig, TicksPerSecond);
    // Copied from the base before the layer is made, and then pasted onto the layer at an earlier
    // time.
    CopyInfo& copy = Copy(rig, PostureCopy);
    rig.CreateLayer(1, "Gesture");
    core->SetTime(TicksPerSecond / 2);
    const AnimateScope animate(true);
    EXPECT_TRUE(Paste(rig, copy));
    EXPECT_EQ(rig.records.record->layerNumber, 1);
    // Away from the time of the paste, so the pose must come from keys of the layer.
    core->SetTime(0);
    EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond / 2), places), 0.1f);
    // With the layer off, the base alone is seen. It must still give the pose at one second that
    // was noted before the paste.
    rig.SetLayerActive(1, false);
    EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond), places), 0.01f);
}

TEST_F(Pasting, AnXtraGivesItsMotionToOthers) {
    KavMaster& rig = MakeMovingRig();
    // The chains are created in figure mode, and the rig leaves it again before they get their
    // motion.
    EnterFigureMode(rig);
    // The first is the source. The second has as many links, and the third has five to share the
    // same bend.
    INode* nodes[] = {rig.CreateXtra(3, "Wing"), rig.CreateXtra(3, "Fin"), rig.CreateXtra(5, "Rope")};
    ExitFigureMode(rig, true);
    SkeletonRecord& record = *rig.records.record;
    // A fixed seed gives the same turns in every run.
    std::mt19937 random(1);
    for (int time : {0, TicksPerSecond}) {
        // The turns are written straight into the current state of the first chain, and
        // KeyAllParts then makes keys of them at this time.
        for (int link = 0; link < 3; ++link)
            record.xtras[0]->current.rotations[link] = RandomTurn(random, 0.5f);
        KeyAllParts(record, time);
    }
    // The record was changed without going through the rig, so what was evaluated before must be
    // marked as out of date.
    rig.evaluation.evalValid = 0;
    core->SetTime(TicksPerSecond);
    INodeTab source, targets;
    source.Append(1, &nodes[0]);
    targets.Append(2, nodes + 1);
    // Finds the part of a chain by its node and then takes the wanted link of it, so the last link
    // can be asked for through the first.
    const auto turnOf = [&](INode* xtra, int link) {
        int part = 0, unused = 0;
        GetNodePartLink(rig, xtra, part, unused);
        return Quat(rig.GetNode(part, link)->WorldMatrix(TicksPerSecond));
    };
    for (int type : {PostureCopy, TrackCopy}) {
        CopyInfo& copy = *CopyToCollection(rig, Collection(), type, &source, kSnapNone, false);
        ExpectStepUndoable(rig, [&] {
            EXPECT_TRUE(PasteCopy(rig, &copy, {.oppositeMode = OntoXtras, .targets = &targets}, true));
        });
        // The four parts of the quaternion are compared at the ends of the chains: link 2 is the
        // last of three and link 4 the last of five.
        for (int axis = 0; axis < 4; ++axis) {
            EXPECT_NEAR(turnOf(nodes[1], 2)[axis], turnOf(nodes[0], 2)[axis], 0.001f);
            EXPECT_NEAR(turnOf(nodes[2], 4)[axis], turnOf(nodes[0], 2)[axis], 0.001f)
                << "the same bend on five links";
        }
        // A head among the targets makes the whole paste fail, although the two chains before it
        // are fit for it.
        INode* foreign = rig.GetNode(part::Head, 0);
        targets.Append(1, &foreign);
        EXPECT_FALSE(PasteCopy(rig, &copy, {.oppositeMode = OntoXtras, .targets = &targets}, true));
        // Without the head again, so that the next type of copy starts with targets it can be
        // pasted onto.
        targets = {};
        targets.Append(2, nodes + 1);
    }
}

// Props and extra chains that were moved off the body are as far away from one of another size, however their
// motion gets there.
TEST_F(Pasting, OnAnotherSizeKeepsDistancesInProportion) {
    // The return type is written out because the lambda would otherwise return a rig by value
    // instead of the one in the scene.
    const auto make = [&](float height) -> KavMaster& {
        KavMaster& rig = MakeMovingRig({.height = height, .props = {0, 0, 1}});
        EnterFigureMode(rig);
        rig.CreateXtra(2, "Wing");
        ExitFigureMode(rig, true);
        return rig;
    };
    // The ways from the pelvis to the prop and to the chain, divided by the height. A shift of 30
    // on a rig of 180 and one of 0.3 on a rig of 1.8 both give 0.167.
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
        // The cast gives both entries of the list the same type, which the loop needs to deduce
        // it.
        for (const int part : {int(part::Prop3), XtraIndexToId(0)}) {
            INode* node = rig.GetNode(part, 0);
            const Point3 place = node->WorldMatrix(TicksPerSecond).Translation();
            rig.SetKavelPosition(place + Point3(30, 20, 10), TicksPerSecond, node, 1);
        }
    };
    KavMaster& rig = make(180);
    // The time at which moveOff shifts the nodes and ways measures them, so a pose has to be taken
    // there too.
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
    // A way by which the motion gets from one rig to the other. Ways that don't bring layers are
    // left out once the rig has one.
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
    // The rig is the same in both rounds. In the second, moveOff shifts the nodes once more, now
    // on the new layer on top of the base.
    for (const bool hasLayer : {false, true}) {
        if (hasLayer) rig.CreateLayer(1, "upper");
        moveOff(rig);
        for (const auto& [name, bring, bringsLayers] : roads) {
            if (hasLayer && !bringsLayers) continue;
            // A new rig for each way, a hundredth as high as the first, so distances that were
            // carried over unscaled would be far beyond the limit.
            KavMaster& other = make(1.8f);
            bring(other);
            EXPECT_LT(FarthestApart(ways(other), ways(rig)), 0.01f)
                << name << (hasLayer ? " with a layer" : "");
        }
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
    // Offsets on first links as well as on inner ones, which a posture of turns alone would not
    // bring along.
    for (INode* moved : {rig.GetNode(part::LeftLeg, 0), rig.GetNode(part::Spine, 0),
                         rig.GetNode(part::RightArm, 1), rig.GetNode(part::RightLeg, 1)})
        rig.SetPosSubAnim(Point3(2, 3, 4), 0, moved, false);
    const std::vector<Point3> before = Places(rig, 0);
    for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
        CopyInfo& copy = Copy(rig, type);
        for (bool animates : {false, true}) {
            const AnimateScope animate(animates);
            EXPECT_TRUE(Paste(rig, copy));
            EXPECT_LT(FarthestApart(Places(rig, 0), before), 0.02f) << type << " keyed " << animates;
        }
        // The rest is about pasting at another time than that of the copy, which is done with
        // postures and poses here.
        if (type == TrackCopy) continue;
        core->SetTime(TicksPerSecond);  // where the rig has another pose
        for (bool animates : {false, true}) {
            const AnimateScope animate(animates);
            EXPECT_TRUE(Paste(rig, copy));
            EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond), before), 0.02f)
                << type << " keyed " << animates;
            // The extra tracks have to come back with the posture when the step is redone, so the
            // places are checked a second time.
            theHold.Undo();
            theHold.Redo();
            EXPECT_LT(FarthestApart(Places(rig, TicksPerSecond), before), 0.02f)
                << type << " redone " << animates;
            // Takes the paste back for good, so that the next round starts from the rig's own pose
            // again and not from the wanted one.
            theHold.Undo();
        }
        // The next copy must be taken at 0, where the places to compare with were noted.
        core->SetTime(0);
    }
}

TEST_F(Pasting, InFigureModeBringsTheSizes) {
    KavMaster& giant = MakeRig({.height = 250});
    KavMaster& rig = MakeRig({.height = 150});
    // Taken from the giant outside figure mode, yet it has to hold the sizes that the smaller rig
    // takes on.
    CopyInfo& copy = Copy(giant, PoseCopy);
    // The paste has to come between entering and leaving figure mode, since the sizes are to
    // change and not just the pose.
    EnterFigureMode(rig);
    EXPECT_TRUE(Paste(rig, copy));
    ExitFigureMode(rig, true);
    EXPECT_NEAR(rig.GetHeight(), 250, 3);
    const auto ankle = [](KavMaster& of) {
        return of.GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation().z;
    };
    // The ankle must be as high above the ground as the giant's, so the rig has to be raised along
    // with its longer legs and not just grow about its middle.
    EXPECT_NEAR(ankle(rig), ankle(giant), 0.01f);
}

}  // namespace
}  // namespace kavel
