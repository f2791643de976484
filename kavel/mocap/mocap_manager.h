// The settings of motion-capture import, for scripts and other plug-ins. Nothing here checks them, opens
// dialogs or draws.
#pragma once

namespace kavel {

class MocapManager {
  public:
    // What is converted. Frames are ticks; up vector: 0 x, 1 y, 2 z.
    int GetStartFrame() const;
    void SetStartFrame(int ticks);
    int GetEndFrame() const;
    void SetEndFrame(int ticks);
    int GetUseLoopFrame() const;
    void SetUseLoopFrame(int on);
    int GetLoopFrameCount() const;
    void SetLoopFrameCount(int count);
    float GetScaleFactor() const;
    void SetScaleFactor(float factor);
    int GetUpVector() const;
    void SetUpVector(int axis);
    // 0 the motion as it is, 1 with fewer keys, 2 into the buffer only; others change nothing.
    int GetFSConversionMode() const;
    void SetFSConversionMode(int mode);

    // Key reduction by parts (CapturePart), 0 for parts that don't exist.
    float GetKeyReductionTol(int part) const;
    void SetKeyReductionTol(int part, float tolerance);
    int GetKeyReductionSpacing(int part) const;
    void SetKeyReductionSpacing(int part, float frames);  // toward zero
    int GetKeyReductionFilter(int part) const;
    void SetKeyReductionFilter(int part, int on);

    // Limbs: 0 knees, 1 elbows, 2 feet, 3 hands.
    int GetLimbOrientation(int limb) const;
    void SetLimbOrientation(int limb, int orientation);

    // Footsteps.
    int GetFSExtractionMode() const;
    void SetFSExtractionMode(int mode);
    float GetFSExtractionTol() const;
    void SetFSExtractionTol(float tolerance);
    float GetFSSlidingDist() const;
    void SetFSSlidingDist(float percent);
    float GetFSSlidingAngle() const;
    void SetFSSlidingAngle(float degrees);
    int GetFSUseVerticalTol() const;
    void SetFSUseVerticalTol(int on);
    float GetFSVerticalTol() const;
    void SetFSVerticalTol(float tolerance);
    int GetFSUseFlatten() const;
    void SetFSUseFlatten(int on);
    float GetFSZLevel() const;
    void SetFSZLevel(float height);

    // Marker display.
    int GetDispKnownMarkers() const;
    void SetDispKnownMarkers(int on);
    int GetDispKnownMarkersType() const;
    void SetDispKnownMarkersType(int type);
    int GetDispUnKnownMarkers() const;
    void SetDispUnKnownMarkers(int on);
    int GetDispPropMarkers() const;
    void SetDispPropMarkers(int on);

    // Files that go with captures; names are cut at 255 characters. Those of names are read at once and kept
    // even when that fails.
    const char* GetTalentFigStrucFile();
    void SetTalentFigStrucFile(const char* fileName);
    int GetUseTalentFigStrucFile() const;
    void SetUseTalentFigStrucFile(int on);
    const char* GetTalentPoseAdjFile() const;
    void SetTalentPoseAdjFile(const char* fileName);
    int GetUseTalentPoseAdjFile() const;
    void SetUseTalentPoseAdjFile(int on);
    const char* GetMarkerNameFile() const;
    bool LoadMarkerNameFile(const char* fileName);
    int GetUseMarkerNameFile() const;
    void SetUseMarkerNameFile(int on);
    const char* GetJointNameFile() const;
    bool LoadJointNameFile(const char* fileName);
    int GetUseJointNameFile() const;
    void SetUseJointNameFile(int on);

    // All of these in a file. Nonzero on success.
    int LoadMocapParameters(const char* fileName);
    int SaveMocapParameters(const char* fileName);

    int BatchConvert(const char*, const char*, const char*);  // always 0: batches have a dialog
};

extern MocapManager TheMocapManager;

}  // namespace kavel
