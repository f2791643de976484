/*
 * Keys random poses on a standing figure and checks that evaluating the keys gives the same node
 * transforms back. The way from keys to transforms takes two calls in this order: EvaluatePosture
 * sets the figure to a time, then RunForwardKinematics places its nodes, which Snapshot copies
 * into a flat list. The tests use that path to compare poses, to run figures in turn and to count
 * memory allocations.
 */
#include "kavel/engine/posture_evaluation.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "kavel/core/limb_kinematics.h"
#include "kavel/core/matrices.h"
#include "kavel/core/part_ids.h"
#include "kavel/core/vectors.h"
#include "kavel/engine/footstep_phases.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/link_transforms.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

// Of the address sanitizer, where the build has it.
extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                                       void (*)(const volatile void*));

namespace kavel {
namespace {

constexpr int kFrame = 160;
constexpr int kSecondKey = 10 * kFrame;

// The transforms of all nodes.
std::vector<Matrix3> Snapshot(const SkeletonRecord& figure) {
    std::vector<Matrix3> nodes;
    for (int part = 0; part < part::Prop1; ++part) {
        if (part == part::Footprints) continue;
        // The links of fingers and toes run on from digit to digit, so the link count is
        // multiplied by the digits: five with three links each make 15 nodes.
        const int digits = IsDigitPartId(part) ? GetLimbRecordOfPart(figure, part)->hand.digitCount : 1;
        for (int link = 0; link < digits * GetLinkCount(figure, part); ++link)
            GetLinkTransform(figure, part, link, nodes.emplace_back());
    }
    return nodes;
}

std::vector<Matrix3> SnapshotAt(SkeletonRecord& figure, int time) {
    EvaluatePosture(figure, time, 1);
    RunForwardKinematics(figure, true);
    return Snapshot(figure);
}

void ExpectSame(const std::vector<Matrix3>& a, const std::vector<Matrix3>& b) {
    // Guards the indexing below; on a failure it leaves just this helper, and the calling test
    // goes on.
    ASSERT_EQ(a.size(), b.size());
    for (size_t i = 0; i < a.size(); ++i) EXPECT_TRUE(a[i].Equals(b[i], 0.05f)) << "node " << i;
}

// Two random poses, the second a step away from the first.
struct Dancer {
    explicit Dancer(unsigned seed) {
        std::mt19937 random(seed);
        figure->freeForm = figure->footsteps.allFreeForm = 1;
        figure->horizontalCurrent.balanceFactor = 0;
        for (int i = 0; i < 2; ++i) {
            PoseAtRandom(*figure, random);
            figure->comMatrix[12] += 50;
            // Places the nodes for the snapshot, which has to show the same pose that is keyed
            // next.
            RunForwardKinematics(*figure, false);
            poses[i] = Snapshot(*figure);
            KeyPosture(*figure, i * kSecondKey);
        }
    }

    std::unique_ptr<SkeletonRecord> figure = StandingFigure();
    std::vector<Matrix3> poses[2];
};

TEST(PostureEvaluation, KeysGiveBackThePoseThatTheyWereMadeOf) {
    Dancer dancer(1);
    // The later key is read first, so a result that leaned on the order of evaluation would show.
    // One tick past the last key its pose still holds.
    ExpectSame(SnapshotAt(*dancer.figure, kSecondKey), dancer.poses[1]);
    ExpectSame(SnapshotAt(*dancer.figure, 0), dancer.poses[0]);
    ExpectSame(SnapshotAt(*dancer.figure, kSecondKey + 1), dancer.poses[1]);
}

TEST(PostureEvaluation, RigsDoNotDisturbEachOther) {
    // The same seed makes two equal figures: one is disturbed, the other serves as the reference.
    Dancer alone(2), first(2), other(3);
    for (int time = 0; time <= kSecondKey; time += kFrame) {
        SnapshotAt(*other.figure, kSecondKey - time);
        EvaluatePosture(*first.figure, time, 1);
        // Falls between the two steps of the first figure, where anything kept outside the figures
        // would be overwritten.
        SnapshotAt(*other.figure, time);
        RunForwardKinematics(*first.figure, true);
        ExpectSame(Snapshot(*first.figure), SnapshotAt(*alone.figure, time));
    }
}

// Global, because the hooks are plain function pointers and a lambda that captures cannot become
// one.
int allocations = 0;

TEST(PostureEvaluation, AllocatesNothingOnceWarm) {
    // The symbol is weak, so its address is null in a build without the sanitizer.
    if (!__sanitizer_install_malloc_and_free_hooks) GTEST_SKIP() << "needs the address sanitizer";
    Dancer dancer(4);
    SkeletonRecord& figure = *dancer.figure;
    EvaluatePosture(figure, 0, 1);
    RunForwardKinematics(figure, true);
    const auto count = [](const volatile void*, size_t) { ++allocations; };
    ASSERT_GT(__sanitizer_install_malloc_and_free_hooks(count, [](const volatile void*) {}), 0);
    // Starts again from zero, since the assertion above may itself have allocated with the hooks
    // in place.
    allocations = 0;
    for (int time = 0; time <= kSecondKey; time += kFrame) {
        EvaluatePosture(figure, time, 1);
        RunForwardKinematics(figure, true);
    }
    EXPECT_EQ(allocations, 0);
}

}  // namespace
}  // namespace kavel
