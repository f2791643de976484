// Playback of the rigs alone, at the speed of the clock.
#pragma once

namespace kavel {

void StopRealTimePlayback();  // when it runs

}  // namespace kavel
