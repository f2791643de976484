// What mends a track: at the frames that an analysis marked, over a range of time, or all along it.
//
//     auto filter = MakeSmoothingFilter(Smoothing::AngleBlurring, 5, 1);
//     filter->Filter(track, range);
//
// Callers open the hold. A filter changes keys that are there, sets none, and leaves a track with too few of
// them alone.
#pragma once

#include <memory>
#include <set>
#include <vector>

#include "kavel/workbench/filter_calculators.h"
#include "platform/host/base/interval.h"

namespace kavel {

class KavMaster;
class KavSlaveControl;

// Each tells whether it changed keys that their rig has yet to follow: see SettleFilteredRig.
class BaseFixer {
  public:
    virtual ~BaseFixer() = default;
    virtual bool Fix(KavSlaveControl& track, const std::vector<int>& marks) = 0;  // marks are times, in order
};

class BaseFilter : public BaseFixer {
  public:
    virtual bool Filter(KavSlaveControl& track, const Interval& range) = 0;
    virtual bool FilterTrack(KavSlaveControl& track, bool selectedOnly) = 0;  // the keys that are selected
};

// One that samples the track for each frame, without its extra tracks, and lets a calculator work on that.
class BasicFilter : public BaseFilter {
  public:
    explicit BasicFilter(std::unique_ptr<BasicFilterCalculator> calculator)
        : calculator(std::move(calculator)) {}

    bool Fix(KavSlaveControl& track, const std::vector<int>& marks) override;
    bool Filter(KavSlaveControl& track, const Interval& range) override;
    bool FilterTrack(KavSlaveControl& track, bool selectedOnly) override;

  protected:
    // Whether the keys of the track may change; tells the user why not.
    virtual bool MayWrite(KavSlaveControl&) { return true; }
    // Writes what the calculator makes of the samples between two times into the keys in `written`.
    virtual void Rewrite(KavSlaveControl& track, Interval sampled, const Interval& written) = 0;

    std::unique_ptr<BasicFilterCalculator> calculator;
};

class BasicQuatFilter : public BasicFilter {
  public:
    explicit BasicQuatFilter(std::unique_ptr<QuatFilterCalculator> calculator)
        : BasicFilter(std::move(calculator)) {}

  protected:
    void Rewrite(KavSlaveControl& track, Interval sampled, const Interval& written) override;
};

class NonLinearQuatFilter : public BasicQuatFilter {
  public:
    using BasicQuatFilter::BasicQuatFilter;
    // How much the samples around sample i count, beside the kernel. They come as the kernel has them.
    virtual void AdaptWeights(int i, const std::vector<Quat>& path, std::vector<float>& weights) const {}
};

// What lies far from the middle one of the samples counts less, so that a spike doesn't pull its neighbours
// along.
class AdaptiveGaussianQuatFilter : public NonLinearQuatFilter {
  public:
    using NonLinearQuatFilter::NonLinearQuatFilter;
    void AdaptWeights(int i, const std::vector<Quat>& path, std::vector<float>& weights) const override;
};

// What a filter of positions works on.
enum class FilteredValues {
    Shown,  // positions while the workbench shows them, else only the values that a track keeps:
            // angles, or the place of the centre of mass
    Own     // these values where a track keeps some, else the node's place in the world, which is always what
            // counts of a hand or foot. So scripts see it while no positions are shown.
};
class BasicPosFilter : public BasicFilter {
  public:
    BasicPosFilter(std::unique_ptr<PosFilterCalculator> calculator, FilteredValues values)
        : BasicFilter(std::move(calculator)), values(values) {}

  protected:
    bool MayWrite(KavSlaveControl& track) override;
    void Rewrite(KavSlaveControl& track, Interval sampled, const Interval& written) override;

  private:
    bool MovesNode(KavSlaveControl& track) const;  // else the values of its keys change

    FilteredValues values;
};

// Elbows, knees and clavicles keep angles instead of rotations.
class AngleFilter : public BaseFilter {
  public:
    AngleFilter(std::unique_ptr<BaseFilter> rotations, std::unique_ptr<BaseFilter> angles)
        : rotations(std::move(rotations)), angles(std::move(angles)) {}

    bool Fix(KavSlaveControl& track, const std::vector<int>& marks) override {
        return For(track).Fix(track, marks);
    }
    bool Filter(KavSlaveControl& track, const Interval& range) override {
        return For(track).Filter(track, range);
    }
    bool FilterTrack(KavSlaveControl& track, bool selectedOnly) override {
        return For(track).FilterTrack(track, selectedOnly);
    }

  private:
    BaseFilter& For(KavSlaveControl& track) const;

    std::unique_ptr<BaseFilter> rotations, angles;
};

// In the order of the filter page.
enum class Smoothing {
    AngleSmoothing,
    AngleBlurring,
    AngleBoosting,
    AdvancedAngleSmoothing,
    PositionSmoothing,
    PositionBlurring,
    PositionBoosting,
    Count
};
// The damping is the kernel's: its scale when blurring, its amount when boosting.
std::unique_ptr<BaseFilter> MakeSmoothingFilter(Smoothing kind, int width, float damping,
                                                FilteredValues values = FilteredValues::Shown);

// After keys of these parts changed, with all of them: a leg has no place on its footstep while its hip is
// filtered and its knee is not. What hangs on the parts follows, and everybody who shows the rig hears.
void SettleFilteredRig(KavMaster& master, const std::set<int>& parts);

}  // namespace kavel
