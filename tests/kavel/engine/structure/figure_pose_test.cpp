/*
 * Compares the matrices of a whole figure before and after its pose was stored and restored, or
 * its neck keys converted. Changes to the posture reach the matrices only through
 * RunForwardKinematics, so that call stands before each direct snapshot, while keyed postures are
 * compared at their times.
 */
#include "kavel/engine/structure/figure_pose.h"

#include <gtest/gtest.h>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/figures/neck_conversion.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

TEST(FigurePose, ComesBackAfterAnyPosture) {
    // A fixed seed gives the same postures in each run.
    std::mt19937 random(1);
    // The pose is stored in figure mode both times, but restored once inside it and once outside.
    for (const int inFigureMode : {1, 0}) {
        SCOPED_TRACE(inFigureMode);
        const auto figure = StandingFigure();
        figure->figureMode = 1;
        PoseAtRandom(*figure, random);
        figure->horizontalCurrent.position = figure->comMatrix.origin;
        figure->comOffset = {3, -4, 5, 1};
        RunForwardKinematics(*figure, false);
        const std::vector<Matrix3> wanted = Snapshot(*figure);
        EXPECT_TRUE(StoreFigurePose(*figure));
        figure->figureMode = inFigureMode;
        PoseAtRandom(*figure, random);
        RestoreFigurePose(*figure);
        RunForwardKinematics(*figure, false);
        ExpectSame(Snapshot(*figure), wanted);
        EXPECT_FALSE(StoreFigurePose(*figure)) << "it has not moved";
        // Restoring twice, with no other posture in between, must not add anything up.
        RestoreFigurePose(*figure);
        RunForwardKinematics(*figure, false);
        ExpectSame(Snapshot(*figure), wanted);
    }
}

TEST(NeckConversion, LeavesHeadAndNeckWhereTheyAre) {
    std::mt19937 random(2);
    const auto figure = StandingFigure();
    figure->freeForm = figure->footsteps.allFreeForm = 1;
    figure->horizontalCurrent.balanceFactor = 0;
    figure->spine.current.rotations[1] = RandomTurn(random, 0.5f);
    RunForwardKinematics(*figure, false);
    StoreFigurePose(*figure);
    figure->bodySpaceNeckRotation = 1;
    std::vector<Matrix3> wanted[2];
    for (int i = 0; i < 2; ++i) {
        PoseAtRandom(*figure, random);
        KeyPosture(*figure, i * 1600);
    }
    // The wanted postures are taken with both keys set and the neck still in body space.
    for (int i = 0; i < 2; ++i) wanted[i] = SnapshotAt(*figure, i * 1600);

    // The reference belongs to the old mode, so it is computed, and the keys converted by it,
    // before the offset and the flag change.
    const Matrix reference = ComputeNeckReferenceMatrix(*figure);
    ConvertHeadKeysToNeckReference(*figure, reference);
    figure->neck.baseOffset = reference;
    figure->bodySpaceNeckRotation = 0;
    for (int i = 0; i < 2; ++i) ExpectSame(SnapshotAt(*figure, i * 1600), wanted[i]);
}

}  // namespace
}  // namespace kavel
