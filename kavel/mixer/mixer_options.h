// How mixes are shown and edited, for all mixers. The settings file and the scene keep them.
#pragma once

#include <functional>

#include "kavel/engine/clips/transition_search.h"

namespace kavel {

struct MixerOptions {
    int snapFrames = 1;       // edits move to whole frames
    int snapToClips = 0;      // and to the edges of other clips
    int lockTransitions = 0;  // transitions stay where they are when their clips move
    int showTgRangebars = 1;
    int showWgtCurves = 1;
    int showTimeWarps = 1;
    int showClipBounds = 1;
    int showGlobal = 1;
    int showClipNames = 1;
    int showClipScale = 0;
    int showTransStart = 1;
    int showTransEnd = 0;
    int showBalance = 1;
};
inline MixerOptions mixerOptions;

// How the mix becomes keys.
struct MixdownOptions {
    float maxKneeAngle = 2.9f;  // radians
    int continuityRange = 6;    // frames around a transition that the feet are held
    int filterHyperExtLegs = 1;
    int keyPerFrame = 0;
    int preserveIK = 1;
    int showMixdownOpts = 1;  // ask first
};
inline MixdownOptions mixdownOptions;

// Clips of host objects whose map no longer fits.
struct ClipMapOptions {
    int showAutoFixClipMapsDlg = 1;
    int autoFixClipMaps = 1;
};
inline ClipMapOptions clipMapOptions;

// What the user asks of every search for transitions.
inline TransitionSearchSettings transitionSearch;

// Menu items that turn an option on or off, with its present value.
void ForEachOptionItem(const std::function<void(int item, int option)>& action);

int SnapTimeToFrame(int t);  // where edits snap

}  // namespace kavel
