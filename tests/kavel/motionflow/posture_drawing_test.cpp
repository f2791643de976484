/*
 * Poses a figure at random, draws it with DrawPosture under a turned and shifted transform, and
 * compares the box that the drawing reports with a box gathered from the transforms of the single
 * links.
 */
#include "kavel/motionflow/posture_drawing.h"

#include <random>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

#include <gtest/gtest.h>

namespace {

using namespace kavel;

TEST(PostureDrawing, ReachesAsFarAsTheFigureWithItsHead) {
    const auto figure = StandingFigure();
    std::mt19937 random(3);
    PoseAtRandom(*figure, random);
    // The turn applies first, then the shift by 100, so a drawing that left out either would miss
    // the box of the links.
    const Matrix3 transform = RotateZMatrix(1) * TranslationMatrix(Point3(100, 0, 0));
    Box3 drawn, links;
    DrawPosture(*figure, nullptr, drawn, transform, Point3(1, 0, 0));
    for (int part :
         {part::LeftArm, part::RightArm, part::LeftFingers, part::RightFingers, part::LeftLeg, part::RightLeg,
          part::LeftToes, part::RightToes, part::Spine, part::Tail, part::Neck, part::Pony1, part::Pony2}) {
        // The ids from LeftFingers to RightToes also span the legs, which have no digits. Links of
        // digits are numbered through all five: 3 links each give indices 0 to 14.
        const bool isDigits = part >= part::LeftFingers && part <= part::RightToes && part != part::LeftLeg &&
                              part != part::RightLeg;
        const int count = GetLinkCount(*figure, part) * (isDigits ? 5 : 1);
        for (int link = 0; link < count; ++link) {
            Matrix3 node;
            GetLinkTransform(*figure, part, link, node);
            links += node.Translation() * transform;
        }
    }
    // The drawing may reach beyond the links, but by less than 100 in width on each axis.
    for (int i = 0; i < 3; ++i) {
        EXPECT_LE(drawn.Min()[i], links.Min()[i] + 0.01f);
        EXPECT_GE(drawn.Max()[i], links.Max()[i] - 0.01f);
        EXPECT_LT(drawn.Width()[i], links.Width()[i] + 100) << "tips and a head are no larger";
    }
}

}  // namespace
