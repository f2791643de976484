// How the conversion of captures starts. Kept in the settings file.
#pragma once

namespace kavel {

struct CaptureSettings {
    int MocapVariableDynamics = 1;  // the rig changes to dynamics type 1
    int MocapUseLegIK = 1;
    int MocapUseArmIK = 1;
    int MocapHeightSmoothing = 0;
    int MocapBodyHorzSmoothing = 0;
    int MocapBodyRotSmoothing = 0;
    int MocapSpineSmoothing = 0;
    int MocapHeadSmoothing = 0;
};

inline CaptureSettings captureSettings;

}  // namespace kavel
