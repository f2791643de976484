// Curves show what the rig does, and know which times an edit has changed.
#include "kavel/curves/curve_sampling.h"

#include <cmath>
#include <random>

#include "kavel/curves/base_curve.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/curves/rig_sample_cache.h"
#include "kavel/curves/rig_tracks.h"
#include "kavel/curves/shown_values.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class CurveSampling : public RigTest {
  protected:
    CurveSampling() { curveDisplay = {}; }
    ~CurveSampling() override { curveDisplay = {}; }

    KavMaster& MakeBusyRig() {
        KavMaster& rig = MakeMovingRig({.tailLinks = 2, .ponytailLinks = {2, 0}, .props = {1, 0, 0}});
        std::mt19937 random(3);
        for (int time : {800, 2400, 3200}) {
            PoseAtRandom(*rig.records.record, random);
            KeyAllParts(*rig.records.record, time);
        }
        rig.evaluation.evalValid = 0;
        return rig;
    }
};

Quat RotationOf(INode* node, INode* reference, int t) {
    Matrix3 shown = node->WorldMatrix(t), frame = reference->WorldMatrix(t);
    shown.NoScale();
    frame.NoScale();
    return Quat(shown) * Inverse(Quat(frame));
}

// Turns about the axes that the curves name, in the order in which the part turns.
Quat FromShownAngles(const Point3& degrees, int order) {
    constexpr int SHOWN_AXIS[] = {1, 0, 2};  // of the record's x, y and z
    Quat rotation;
    for (int slot = 0; slot < 3; ++slot) {
        const int axis = SHOWN_AXIS[EulerAxis(slot, order)];
        const float half = -degrees[axis] / 2 / 57.29583f;
        Quat turn(0, 0, 0, std::cos(half));
        turn[axis] = std::sin(half);
        rotation = rotation * turn;
    }
    return rotation;
}

// Some links keep their rotation within the body, wherever they hang.
bool IsTurnedInBody(KavSlaveControl& track) {
    constexpr int FOOT = 2;
    if (IsLimbPartId(track.part)) {
        return GetPartLinkRole(*track.master->records.record, track.part, track.link) == UpperLink ||
               (IsLegGroupPartId(track.part) && track.link == FOOT);
    }
    return track.part == part::Head ||
           ((track.part == part::Spine || track.part == part::Tail) && track.link == 0);
}

// Links hang in their parents at angles of their own, which no curve shows: how far they have turned since
// another time must agree.
TEST_F(CurveSampling, RotationsTurnAsTheNodesDo) {
    for (int order : {kQuaternions, 0, 1, 2, 3, 4, 5}) {
        KavMaster& rig = MakeBusyRig();
        if (order != kQuaternions) SetRotationMode(*rig.records.record, order);
        rig.evaluation.evalValid = 0;
        for (KavSlaveControl* track : CollectRigPartControllers(rig)) {
            if (!HasRotationSamples(*track)) continue;
            ResampleTrack(*track);
            if (track->part == part::Prop1) continue;  // between keys it follows its hand
            INode* reference = IsTurnedInBody(*track)
                                   ? rig.GetNode(part::Horizontal, 0)
                                   : track->curveHandler->GetReferenceNode(CurveReference::Rotation);
            const TrackSamples& samples = *rig.evaluation.curveRegistry->GetSamples(track->part, track->link);
            int partOrder = 0;
            GetPartRotationSettings(*rig.records.record, track->part, &partOrder);
            const auto shown = [&](int t) {
                return IsEulerCurveTrack(*track)
                           ? FromShownAngles(samples.positions.GetSampleAtTime(t), partOrder)
                           : samples.rotations.GetSampleAtTime(t);
            };
            for (int t = 320; t <= 4800; t += 640) {
                const double turned = std::abs(shown(t) % shown(0));
                const double expected = std::abs(RotationOf(track->GetNode(), reference, t) %
                                                 RotationOf(track->GetNode(), reference, 0));
                EXPECT_NEAR(std::acos(std::min(turned, 1.0)), std::acos(std::min(expected, 1.0)), 0.005)
                    << GetTrackLabel(*track) << " at " << t << ", order " << order;
            }
        }
    }
}

TEST_F(CurveSampling, PlacesAreThoseOfTheNodes) {
    KavMaster& rig = MakeBusyRig();
    INode* box = AddBox("Box", Point3(5, -7, 9));
    curveDisplay.curveKind = CURVES_POSITION;
    for (int space : {SPACE_WORLD, SPACE_RIG_ROOT, SPACE_NODE}) {
        curveDisplay.positionSpace = space;
        curveDisplay.referenceNode = WeakReference(box);
        for (KavSlaveControl* track : CollectRigPartControllers(rig)) {
            track->curveHandler->EnsureCurve();
            TVBaseCurve* curve = track->curveHandler->GetCurve();
            if (!curve) continue;
            curve->UpdateSpace();
            curve->RefreshAfterEdit();
            const bool isBody = IsBodyTrackPartId(track->part);
            for (int t = 0; t <= 4800; t += 480) {
                Point3 place = track->GetNode()->WorldMatrix(t).Translation();
                if (space == SPACE_RIG_ROOT && !isBody)
                    place -= rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation();
                if (space == SPACE_NODE) place -= Point3(5, -7, 9);
                float value[3] = {place.x, place.y, place.z};
                ASSERT_TRUE(curve->GetShownValueAt(t, value));
                EXPECT_LT(Length(Point3(value[0], value[1], value[2]) - place), 0.01f)
                    << GetTrackLabel(*track) << " at " << t << ", space " << space;
            }
        }
    }
}

}  // namespace
}  // namespace kavel
