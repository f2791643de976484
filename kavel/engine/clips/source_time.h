// Times in the motion that a clip plays.
#pragma once

namespace kavel {

// A time in the motion that a clip plays, and where that was one frame earlier.
struct SourceTime {
    int time = 0;
    int before = 0;
};

}  // namespace kavel
