/*
 * Gives scripts and plug-ins access to the import settings through plain getters and setters. The
 * manager has no data of its own: each call goes to the shared object of GetMocapImport, so a
 * change is seen at once by whatever else reads it. Settings that are picked by number go through
 * helpers that return a pointer, or null for a number out of range. Setting a talent file only
 * stores its name and marks it as changed, while marker and joint names are read during the call.
 */
#include "kavel/mocap/mocap_manager.h"

#include <cmath>

#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/mocap_import.h"
#include "platform/windows/runtime.h"

namespace kavel {

// Without data it needs no start-up of its own, and the import object is made on first use, so
// calls work even while other globals are being set up.
MocapManager TheMocapManager;

// Defines a getter and setter that pass one field through unchanged. Only for settings where a
// write has no further effect; others are written out by hand.
#define PLAIN_SETTING(type, Name, field)       \
    type MocapManager::Get##Name() const {     \
        return GetMocapImport().field;         \
    }                                          \
    void MocapManager::Set##Name(type value) { \
        GetMocapImport().field = value;        \
    }

int MocapManager::GetStartFrame() const {
    return GetMocapImport().startFrame;
}

// Written to both places: startFrame is the current setting, and chosenRange keeps the script's
// wish for captures that are loaded later.
void MocapManager::SetStartFrame(int ticks) {
    GetMocapImport().startFrame = GetMocapImport().chosenRange.start = ticks;
}

int MocapManager::GetEndFrame() const {
    return GetMocapImport().endFrame;
}

void MocapManager::SetEndFrame(int ticks) {
    // An end of 0 therefore asks later captures for their own end.
    GetMocapImport().endFrame = GetMocapImport().chosenRange.end = ticks;
}

PLAIN_SETTING(int, UseLoopFrame, loop)
PLAIN_SETTING(int, LoopFrameCount, loopFrameCount)
PLAIN_SETTING(float, ScaleFactor, scaleFactor)
PLAIN_SETTING(int, UpVector, upVector)
PLAIN_SETTING(int, FSExtractionMode, fsExtractionMode)
PLAIN_SETTING(float, FSExtractionTol, fsExtractionTol)
PLAIN_SETTING(float, FSSlidingDist, fsSlidingDist)
PLAIN_SETTING(float, FSSlidingAngle, fsSlidingAngle)
PLAIN_SETTING(int, FSUseVerticalTol, fsUseVerticalTol)
PLAIN_SETTING(float, FSVerticalTol, fsVerticalTol)
PLAIN_SETTING(int, FSUseFlatten, fsUseFlatten)
PLAIN_SETTING(float, FSZLevel, fsZLevel)
PLAIN_SETTING(int, DispKnownMarkers, dispKnownMarkers)
PLAIN_SETTING(int, DispKnownMarkersType, dispKnownMarkersType)
PLAIN_SETTING(int, DispUnKnownMarkers, dispUnKnownMarkers)
PLAIN_SETTING(int, DispPropMarkers, dispPropMarkers)
PLAIN_SETTING(int, UseTalentFigStrucFile, useTalentFigStrucFile)
PLAIN_SETTING(int, UseTalentPoseAdjFile, useTalentPoseAdjFile)
PLAIN_SETTING(int, UseMarkerNameFile, useMarkerNameFile)
PLAIN_SETTING(int, UseJointNameFile, useJointNameFile)
#undef PLAIN_SETTING

int MocapManager::GetFSConversionMode() const {
    const MocapSettings& settings = GetMocapImport();
    // Two separate settings are shown as one mode, and key reduction wins: with both on the result
    // is 1.
    return settings.reduceKeys ? 1 : settings.bufferOnly > 0 ? 2 : 0;
}

void MocapManager::SetFSConversionMode(int mode) {
    if (mode < 0 || mode > 2) return;
    // Both are written each time, so that no earlier mode remains: going from 1 to 2 clears
    // reduceKeys and sets bufferOnly.
    GetMocapImport().reduceKeys = mode == 1;
    GetMocapImport().bufferOnly = mode == 2;
}

// MocapSettings::Of indexes its array unchecked, so the range is tested here first; 0 to 11 are
// parts. The pointer leads into the live settings, so writing through it changes them.
static KeyReduction* ReductionOf(int part) {
    return part >= 0 && part < int(CapturePart::Count) ? &GetMocapImport().Of(CapturePart(part)) : nullptr;
}

float MocapManager::GetKeyReductionTol(int part) const {
    return ReductionOf(part) ? ReductionOf(part)->tolerance : 0;
}

// Changes this part alone. A value for All isn't handed on to the other parts.
void MocapManager::SetKeyReductionTol(int part, float tolerance) {
    if (KeyReduction* reduction = ReductionOf(part)) reduction->tolerance = tolerance;
}

int MocapManager::GetKeyReductionSpacing(int part) const {
    return ReductionOf(part) ? ReductionOf(part)->spacing : 0;
}

void MocapManager::SetKeyReductionSpacing(int part, float frames) {
    constexpr float LONGEST = 1e9f;
    // The limits come before the conversion because a float beyond the range of int has no defined
    // result. 2.9 becomes 2 and -2.9 becomes -2; a NaN ends up as LONGEST, since fmin returns its
    // other argument.
    if (KeyReduction* reduction = ReductionOf(part))
        reduction->spacing = int(std::fmax(-LONGEST, std::fmin(frames, LONGEST)));
}

int MocapManager::GetKeyReductionFilter(int part) const {
    return ReductionOf(part) ? ReductionOf(part)->filter : 0;
}

void MocapManager::SetKeyReductionFilter(int part, int on) {
    if (KeyReduction* reduction = ReductionOf(part)) reduction->filter = on;
}

static int* OrientationOf(int limb) {
    MocapSettings& settings = GetMocapImport();
    // The order is the limb number that scripts use, so it must not change, and a new limb also
    // needs a higher limit below.
    int* const limbs[] = {&settings.kneeOrient, &settings.elbowOrient, &settings.footOrient,
                          &settings.handOrient};
    return limb >= 0 && limb < 4 ? limbs[limb] : nullptr;
}

int MocapManager::GetLimbOrientation(int limb) const {
    return OrientationOf(limb) ? *OrientationOf(limb) : 0;
}

void MocapManager::SetLimbOrientation(int limb, int orientation) {
    if (int* kept = OrientationOf(limb)) *kept = orientation;
}

// ---- Files.

const char* MocapManager::GetTalentFigStrucFile() {
    return GetMocapImport().talentFigStrucFile;
}

void MocapManager::SetTalentFigStrucFile(const char* fileName) {
    MocapSettings& settings = GetMocapImport();
    CopyText(settings.talentFigStrucFile, sizeof settings.talentFigStrucFile, fileName);
    // Set even if the name is the same as before, so a script can have an edited file read again
    // by setting its name once more.
    settings.talentFigureChanged = 1;
}

const char* MocapManager::GetTalentPoseAdjFile() const {
    return GetMocapImport().talentPoseAdjFile;
}

void MocapManager::SetTalentPoseAdjFile(const char* fileName) {
    MocapSettings& settings = GetMocapImport();
    CopyText(settings.talentPoseAdjFile, sizeof settings.talentPoseAdjFile, fileName);
    settings.talentPoseChanged = 1;
}

const char* MocapManager::GetMarkerNameFile() const {
    return GetMocapImport().markerNameFile;
}

bool MocapManager::LoadMarkerNameFile(const char* fileName) {
    MocapSettings& settings = GetMocapImport();
    CopyText(settings.markerNameFile, sizeof settings.markerNameFile, fileName);
    // Reads by the stored name, not the argument, so a name that was cut is also opened in its cut
    // form. The flag tells whether this last read succeeded.
    settings.markerNamesLoaded = ReadMarkerNameFile(settings.markerNameFile);
    return settings.markerNamesLoaded != 0;
}

const char* MocapManager::GetJointNameFile() const {
    return GetMocapImport().jointNameFile;
}

bool MocapManager::LoadJointNameFile(const char* fileName) {
    MocapSettings& settings = GetMocapImport();
    CopyText(settings.jointNameFile, sizeof settings.jointNameFile, fileName);
    // Joint names follow the same steps as marker names, but have their own flag and list.
    settings.jointNamesLoaded = ReadJointNameFile(settings.jointNameFile);
    return settings.jointNamesLoaded != 0;
}

int MocapManager::LoadMocapParameters(const char* fileName) {
    return LoadMocapParameterFile(GetMocapImport(), fileName);
}

int MocapManager::SaveMocapParameters(const char* fileName) {
    return SaveMocapParameterFile(GetMocapImport(), fileName);
}

int MocapManager::BatchConvert(const char*, const char*, const char*) {
    return 0;
}

}  // namespace kavel
