// Playback of the rigs alone, at the speed of the clock.
#pragma once

namespace kavel {

class KavMaster;

void RunRealTimePlayback(KavMaster& master);  // until it is stopped
void StopRealTimePlayback();                  // when it runs
bool IsRealTimePlaybackRunning();

}  // namespace kavel
