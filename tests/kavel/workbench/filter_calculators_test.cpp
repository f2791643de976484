#include "kavel/workbench/filter_calculators.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "kavel/workbench/filter_kernels.h"
#include "kavel/workbench/filters.h"

namespace kavel {
namespace {

constexpr int kCount = 101, kMiddle = 50;

using Signal = std::function<double(int)>;

QuatTime TurnAbout(const Point3& axis, const Signal& angle) {
    QuatTime turns;
    turns.end = kCount - 1;
    turns.frameTicks = turns.step = 1;
    for (int i = 0; i < kCount; ++i) turns.samples.push_back(QFromAngAxis(float(angle(i)), axis));
    return turns;
}

// Any filter does where the calculator asks none.
class NoFilter : public BasicFilter {
  public:
    NoFilter() : BasicFilter(nullptr) {}
    void Rewrite(KavSlaveControl&, Interval, const Interval&) override {}
};

using SetKernel = void (*)(int width, float amount, BasicFilterCalculator& calculator);

// The signal after the filter, as a turn about one axis and as a way along a line. Both must answer alike.
std::vector<double> Response(SetKernel setKernel, int width, float amount, const Signal& signal) {
    const Point3 axis = Normalize(Point3(1, -2, 0.5f));
    LinearQuatFilterCalculator turns;
    setKernel(width, amount, turns);
    turns.SetInput(TurnAbout(axis, signal));
    turns.Calculate(NoFilter());

    PosFilterCalculator places;
    setKernel(width, amount, places);
    PosTime line;
    for (int i = 0; i < kCount; ++i) line.samples.push_back(axis * float(signal(i)));
    places.SetInput(line);
    places.Calculate(NoFilter());

    std::vector<double> response;
    for (int i = 0; i < kCount; ++i) {
        float angle;
        Point3 about;
        AngAxisFromQ(turns.GetOutput().samples[i], angle, about);
        const double turn = std::remainder(Dot(about, axis) * angle, 2 * std::numbers::pi);
        response.push_back(Dot(places.GetOutput().samples[i], axis));
        EXPECT_NEAR(turn, response[i], 1e-5) << "frame " << i;
    }
    return response;
}

// A mean over N + 1 frames by the numbers of Pascal's triangle is N/2 times the mean over three: it leaves
// cos(w/2)^N of a wave that turns by w from frame to frame. The others follow from their definition.
TEST(FilterCalculators, ScaleEachWaveAsItsKernelSays) {
    const auto blur = [](double w, int order) { return std::pow(std::cos(w / 2), order); };
    const auto difference = [](double w) { return std::pow(2 - 2 * std::cos(w), 2); };  // the fourth
    for (const double w : {0.1, 0.5, 1.5, std::numbers::pi}) {
        const struct {
            SetKernel kernel;
            int width;
            float amount;
            double gain;
        } cases[] = {
            {SetBinomialKernel, 1, 1, blur(w, 2)},
            {SetBinomialKernel, 5, 1, blur(w, 4)},
            {SetBinomialKernel, 8, 1, blur(w, 8)},
            {SetBoostingKernel, 5, 0.5f, 1.5 - 0.5 * blur(w, 4)},
            {SetSmoothingKernel, 5, 1, 1 - difference(w) / 24},
            {SetSmoothingKernel, 99, 0, 1},
        };
        const auto wave = [w](int i) { return 0.3 * std::cos(w * (i - kMiddle)); };
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message()
                         << "wave " << w << ", width " << c.width << ", amount " << c.amount);
            const std::vector<double> response = Response(c.kernel, c.width, c.amount, wave);
            for (int i = kMiddle - 20; i <= kMiddle + 20; ++i)
                EXPECT_NEAR(response[i], c.gain * wave(i), 1e-5);
        }
    }
}

TEST(FilterCalculators, AnswerAStepWithTheSumOfTheirTaps) {
    const auto step = [](int i) { return i < kMiddle ? 0.0 : 0.8; };
    const struct {
        SetKernel kernel;
        std::vector<double> rise;  // from two frames before the step on, as parts of it
    } cases[] = {
        {SetBinomialKernel, {1 / 16.0, 5 / 16.0, 11 / 16.0, 15 / 16.0}},
        {SetSmoothingKernel, {-1 / 24.0, 1 / 8.0, 7 / 8.0, 25 / 24.0}},
        {SetBoostingKernel, {-1 / 16.0, -5 / 16.0, 21 / 16.0, 17 / 16.0}},
    };
    for (const auto& c : cases) {
        const std::vector<double> response = Response(c.kernel, 5, 1, step);
        for (int i = 0; i < 4; ++i) EXPECT_NEAR(response[kMiddle - 2 + i], 0.8 * c.rise[i], 1e-5) << i;
        EXPECT_NEAR(response[kMiddle - 3], 0, 1e-5);
        EXPECT_NEAR(response[kMiddle + 2], 0.8, 1e-5);
    }
}

// The sums of so wide a row of Pascal's triangle have more digits than a number can hold.
TEST(FilterCalculators, TakeAnyWidthAndSign) {
    const auto still = [](int) { return 0.7; };
    for (const int width : {-5, 0, 2, 129, 1501, 2000000000}) {
        for (const double value : Response(SetBinomialKernel, width, 1, still)) EXPECT_NEAR(value, 0.7, 1e-4);
    }
    // Every second sample with the other sign: the same turns.
    QuatTime turns = TurnAbout(Point3(0, 0, 1), [](int i) { return 0.02 * i; });
    for (int i = 0; i < kCount; i += 2) turns.samples[i] = -turns.samples[i];
    LinearQuatFilterCalculator blur;
    SetBinomialKernel(5, 1, blur);
    blur.SetInput(turns);
    blur.Calculate(NoFilter());
    for (int i = 0; i < kCount; ++i) {
        const Quat& now = blur.GetOutput().samples[i];
        EXPECT_NEAR(std::abs(now % turns.samples[i]), 1, 1e-6);
        if (i > 0) {
            EXPECT_GT(now % blur.GetOutput().samples[i - 1], 0);
        }
    }
}

// A spike pulls its neighbours along less than a plain mean of the same width does, three times over.
TEST(FilterCalculators, AdaptiveMeanIsPulledLessByASpike) {
    const QuatTime spiked = TurnAbout(Point3(0, 1, 0), [](int i) { return i == kMiddle ? 2.5 : 0.0; });
    const auto turnAt = [&spiked](BasicQuatFilter&& filter, NonLinearQuatFilterCalculator& calculator,
                                  int i) {
        SetBinomialKernel(5, 1, calculator);
        calculator.SetInput(spiked);
        calculator.Calculate(filter);
        return 2 *
               Length(Point3(calculator.GetOutput().samples[i].x, calculator.GetOutput().samples[i].y, 0));
    };
    auto owned = [] { return std::make_unique<NonLinearQuatFilterCalculator>(); };
    NonLinearQuatFilterCalculator calculator;
    const float plain = turnAt(NonLinearQuatFilter(owned()), calculator, kMiddle + 1);
    const float adaptive = turnAt(AdaptiveGaussianQuatFilter(owned()), calculator, kMiddle + 1);
    EXPECT_LT(adaptive, 0.8f * plain);
    EXPECT_LT(turnAt(AdaptiveGaussianQuatFilter(owned()), calculator, kMiddle), 1.25f);
    EXPECT_NEAR(turnAt(AdaptiveGaussianQuatFilter(owned()), calculator, kMiddle + 20), 0, 1e-6);
}

TEST(FilterCalculators, AdaptiveMeanLeavesASteadyTurn) {
    const QuatTime turn = TurnAbout(Point3(0, 0, 1), [](int i) { return 0.05 * i; });
    NonLinearQuatFilterCalculator calculator;
    SetBinomialKernel(15, 1, calculator);
    calculator.SetInput(turn);
    calculator.Calculate(AdaptiveGaussianQuatFilter(std::make_unique<NonLinearQuatFilterCalculator>()));
    for (int i = 0; i < kCount; ++i)
        EXPECT_NEAR(calculator.GetOutput().samples[i].z, turn.samples[i].z, 1e-5) << i;
}

// Where nothing lies far off, neighbours count by the square of the kernel, which is 1, 4, 1 for three
// samples.
TEST(FilterCalculators, AdaptiveMeanScalesSmallWaves) {
    const double w = 1.2, size = 0.002;
    const auto wave = [=](int i) { return size * std::cos(w * (i - kMiddle)); };
    NonLinearQuatFilterCalculator calculator;
    SetBinomialKernel(3, 1, calculator);
    calculator.SetInput(TurnAbout(Point3(0, 0, 1), wave));
    calculator.Calculate(AdaptiveGaussianQuatFilter(std::make_unique<NonLinearQuatFilterCalculator>()));
    const double gain = std::pow((4 + 2 * std::cos(w)) / 6, 3);
    EXPECT_NEAR(2 * calculator.GetOutput().samples[kMiddle].z, gain * size, 0.002 * size);
}

}  // namespace
}  // namespace kavel
