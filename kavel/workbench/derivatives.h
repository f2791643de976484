// How fast a track moves, how that changes, and how the change does: what speed, acceleration and jerk curves
// show, and what noise is found by. In degrees or units of length for each frame.
#pragma once

#include <vector>

#include "kavel/workbench/sample_arrays.h"

namespace kavel {

// The change of each value over a window of so many neighbours on either side.
std::vector<float> DeriveValues(const std::vector<float>& values, int window);

class DerivativeCallback {
  public:
    virtual ~DerivativeCallback() = default;

    // Of a range of time, and of the track's keys: with selectedOnly of those and three more on either side.
    // A track with less than two keys has no span.
    virtual void Calculate(KavSlaveControl& track, INode* reference, Interval range, int samplesPerFrame) = 0;
    virtual void CalculateKeySpan(KavSlaveControl& track, INode* reference, bool selectedOnly,
                                  int samplesPerFrame) = 0;

    const std::vector<float>& GetDerivative(int order) const {  // 0 speed, 1 acceleration, 2 jerk
        return order == 0 ? speed : order == 1 ? accel : jerk;
    }

  protected:
    std::vector<float> speed, accel, jerk;  // one value for each sample
};

template <class Samples>
class DerivativeCalculator : public DerivativeCallback {
  public:
    // fromNodes: of the node's place or rotation, relative to the reference. Else of what the keys hold.
    explicit DerivativeCalculator(bool fromNodes) : fromNodes(fromNodes) {}

    void Calculate(KavSlaveControl& track, INode* reference, Interval range, int samplesPerFrame) override;
    void CalculateKeySpan(KavSlaveControl& track, INode* reference, bool selectedOnly,
                          int samplesPerFrame) override;
    const Samples& GetSamples() const { return samples; }

  private:
    void Derive(int window);

    Samples samples;
    bool fromNodes;
};

}  // namespace kavel
