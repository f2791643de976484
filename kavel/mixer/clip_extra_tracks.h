#pragma once

#include <functional>

class Control;

namespace kavel {

class KavMaster;
class MXclip;

// Extra tracks that the clip's file brought for the rig's nodes.
using ExtraTrackAction = std::function<void(int part, int link, Control& track)>;
void ForEachExtraTrack(KavMaster& rig, const MXclip& clip, const ExtraTrackAction& action);

}  // namespace kavel
