// Playback of the rigs alone, at the speed of the clock.
#pragma once

namespace kavel {

void RunRealTimePlayback();   // until it is stopped, or a rig goes
void StopRealTimePlayback();  // when it runs: the scene then has the time that was shown last
bool IsRealTimePlaybackRunning();

}  // namespace kavel
