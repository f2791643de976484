// How a twist is shared among links in a row.
#pragma once

namespace kavel {

// The share that has been reached at x, both from 0 to 1. Bias 0.5 shares evenly; less gathers the twist at
// the far end, more at the near one.
inline float TwistBiasCurve(float x, float bias) {
    const auto fourthPower = [](float v) { return v * v * v * v; };
    if (bias == 0.5f) return x;
    if (bias < 0.5f) return fourthPower(x) + (x - fourthPower(x)) * 2 * bias;
    return x + 2 * (bias - 0.5f) * (1 - fourthPower(1 - x) - x);
}

}  // namespace kavel
