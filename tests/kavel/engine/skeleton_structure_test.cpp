// A new rig stands upright on the ground, symmetric, whatever its structure.
#include "kavel/engine/skeleton_structure.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "kavel/core/matrices.h"
#include "kavel/core/part_ids.h"
#include "kavel/core/vectors.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/figure/structure_params.h"

using namespace kavel;

namespace {

using Place = std::array<float, 3>;

// At this height the expected coordinates below can be read directly as figure units.
StructureParams DefaultFigure() {
    StructureParams figure;
    figure.height = 415;  // a figure unit is 1
    figure.fingers = figure.toes = 5;
    figure.fingerLinks = figure.toeLinks = 3;
    return figure;
}

std::unique_ptr<SkeletonRecord> Build(const StructureParams& structure, Place place = {0, 0, 0},
                                      float heading = 0, bool scaledDisplay = false) {
    return std::make_unique<SkeletonRecord>(place.data(), heading, structure, false, scaledDisplay);
}

// The places below are rounded, mostly to a tenth, which the tolerance allows for.
void ExpectAt(const float* point, Place place, const char* what, float tolerance = 0.06f) {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(point[i], place[i], tolerance) << what << " " << i;
}

// Joints are held in the space of linkWorld[4], so they have to be brought into the world before
// they can be compared.
Place Joint(const LimbRecord& limb, int joint) {
    Place place;
    AffineTransformPoint(limb.joints[joint], limb.linkWorld[4], place.data());
    return place;
}

}  // namespace

TEST(RestPose, DefaultFigureStandsOnItsFeet) {
    StructureParams structure = DefaultFigure();
    // The default has no tail to measure, so one is added.
    structure.tailLinks = 3;
    const auto figure = Build(structure);
    // The position of a matrix starts at its float 12, and y points up.
    ExpectAt(figure->comMatrix + 12, {0, 222, 0}, "centre of mass");
    for (int i = 0; i < 2; ++i) {
        // The sides differ only in the sign of z.
        const float side = i == 0 ? 1 : -1;
        const LimbRecord &leg = figure->legs[i], &arm = figure->arms[i];
        ExpectAt(Joint(leg, 0).data(), {0, 222, side * 20}, "hip");
        // The knee is 10 in front of the line from hip to ankle and 99.5 below the hip, so thigh
        // and calf are both 100 long. In the same way both parts of the arm come to about 60.
        ExpectAt(Joint(leg, 1).data(), {10, 122.5f, side * 20}, "knee");
        ExpectAt(Joint(leg, 2).data(), {0, 23, side * 20}, "ankle");
        ExpectAt(leg.current.ikTarget, {0, 23, side * 20}, "target of the leg");
        ExpectAt(Joint(arm, 0).data(), {0, 343.8f, side * 32.5f}, "shoulder");
        ExpectAt(Joint(arm, 1).data(), {-6, 284.4f, side * 38.5f}, "elbow");
        ExpectAt(Joint(arm, 2).data(), {0.1f, 225, side * 44.3f}, "wrist");
    }
    ExpectAt(figure->spine.baseWorld + 12, {0, 245, 0}, "spine");
    // The last of a link's three entries carries its end: 245 + 26 = 271 for the first link, 349
    // for the fourth.
    for (int link = 0; link < 4; ++link)
        ExpectAt(figure->spine.entries[3 * link + 2].world + 12, {0, 271.0f + 26 * link, 0}, "spine link");
    ExpectAt(figure->neck.endWorld + 12, {0, 364, 0}, "neck");
    ExpectAt(figure->tail.baseWorld + 12, {-15, 207, 0}, "tail");
}
