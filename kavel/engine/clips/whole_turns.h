// A body that turns on while it is blended over another one. The short way between two bodies changes sides
// when they face opposite ways, and what is blended would jump. So it is found out beforehand how far the one
// turns away from the other: the blend takes its share of all that.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct BlendedTurn {
    Rotation below, above;
    float weight = 0;  // of the one above
};

// While they are blended, when they come to face opposite ways. At its ends mostly one of them is seen alone.
struct WholeTurn {
    struct Frame {
        float turned;  // about the vertical, from the one below to the one above, whole turns included
        float shown;   // the share of the blend
        Vec tilted;    // the rest of the way, as a turn about its axis that goes on past upside down
        Vec leaning;   // what the blend adds to its share of that
    };
    float start = 0;  // in frames
    std::vector<Frame> frames;
};

using SharedWholeTurns = std::shared_ptr<const std::vector<WholeTurn>>;  // null: none

// Where none of them lies, the short way.
Rotation BlendTurns(const std::vector<WholeTurn>& turns, float frame, const BlendedTurn& bodies);

// From what is blended in one frame after another. Null: nothing.
std::vector<WholeTurn> FindWholeTurns(const std::vector<std::optional<BlendedTurn>>& frames, int firstFrame);

}  // namespace kavel
