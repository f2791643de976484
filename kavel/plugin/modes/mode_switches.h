// The modes that belong to all rigs, and the bits by which callers name every mode.
#pragma once

namespace kavel {

enum ModeBit : int {
    ModeFigure = 0x1,
    ModeFootstep = 0x2,
    ModeMotionFlow = 0x4,
    ModeBuffer = 0x8,  // the footstep buffer is edited
    ModeBendLinks = 0x10,
    ModeRubberBand = 0x20,
    ModeScaleStride = 0x40,
    ModeInPlace = 0x80,
    ModeInPlaceX = 0x100,
    ModeInPlaceY = 0x200,
    ModeMixer = 0x400,
    ModeMoveAll = 0x800,
    ModeTwistLinks = 0x1000,
    ModeTwistIndividual = 0x2000,
    ModeSmoothTwist = 0x4000,
};

// What turning one link of a chain does to the others.
enum ChainLinkMode : int { SingleLinks, BendLinks, TwistLinks, TwistIndividual, SmoothTwist };

struct ModeSwitches {
    int bufferMode = 0;
    int chainLinkMode = SingleLinks;
    int rubberBandMode = 0;
    int ScaleStrideMode = 1;
    int moveAllMode = 0;
    int keyPerFrame = 0;  // choices of the conversions between footsteps and free form
    int flattenToZ = 1;
    int resumeSubAnims = 0;  // a mode switched the option off, and the next mode to end switches it on again
    int resumeManipulation = 0;
};

inline ModeSwitches modeSwitches;

// All links of a chain are turned, and keyed, together.
inline bool IsLinkSpreadModeActive() {
    const int mode = modeSwitches.chainLinkMode;
    return mode == BendLinks || mode == TwistLinks || mode == SmoothTwist;
}

}  // namespace kavel
