// A clip on a track of a mixer: a part of a source's motion, and where it lies in the scene.
//
// Local times are those of the source, scaled-local ones count from the clip's start in the scene, global
// ones are the scene's.
#pragma once

#include <memory>

#include "kavel/engine/clips/source_time.h"
#include "kavel/engine/math/values.h"
#include "kavel/mixer/mixer_interface.h"
#include "kavel/mixer/sources/clip_source.h"
#include "kavel/mixer/time_warp.h"
#include "kavel/mixer/weight_curve.h"
#include "kavel/plugin/record_id.h"
#include "platform/host/base/quat.h"

namespace kavel {

class BaseMixer;

// For each axis of rotation, or of position.
struct AxisSwitches {
    int on[3] = {1, 1, 1};
};

// How host objects go over into the next clip. Nodes are known by their position in the mixer's group.
struct ClipTransitionSettings {
    void Assign(const ClipTransitionSettings& other);  // all but isSet
    // One part each, which is the clip's own from then on.
    void CopyVelocityBlendsFrom(const ClipTransitionSettings& other);
    void CopySubBlendsFrom(const ClipTransitionSettings& other);
    void CopyFocusFrom(const ClipTransitionSettings& other);
    int FindSubBlendParent(std::size_t subBlend) const;  // its position in velocityBlends; -1: none

    int isSet = 0;  // by the user
    std::vector<int> focusNodes;
    std::vector<int> velocityBlends;        // move on with the speed of both clips
    std::vector<int> subBlendNodes;         // move beside a velocity blend
    std::vector<int> subBlendNodesParents;  // beside which node; -1: none
    AxisSwitches rotation;                  // yaw, pitch and roll of velocity blends; off: as without them
    AxisSwitches position;                  // x, y and z
    float angles[3] = {0, 0, 0};            // an extra turn, in degrees

    // Where each velocity blend is one frame before the transition, and when it ends. Found with the
    // transitions.
    std::vector<Point3> blendPositionsBefore, blendPositionsAfter;
    std::vector<Quat> blendRotationsBefore, blendRotationsAfter;
};

// The clip when an edit began.
struct ClipSnapshot {
    int globstart = 0, globend = 0, trimstart = 0, trimend = 0;
    int prevTransOutpt = 0, transInpt = 0;
    int globalOutpoint = 0, globalInpoint = 0;
    int copyStart = 0, copyEnd = 0;  // where the copy lies that is dragged
};

class MXclip : public IMXclip8 {
  public:
    explicit MXclip(BaseMixer* mixer) : mixer(mixer) {}
    void CopyFrom(const MXclip& other);  // all but the id

    void SetSource(std::shared_ptr<BaseRsvrClip> source, int globalStart);
    void ReplaceSource(std::shared_ptr<BaseRsvrClip> source);  // it stays where it lies in the scene
    void KnowSourceRange();  // the source was read again: the same part of it is played
    bool IsPlayable() const { return source && !source->unloaded && source->HasAnimation(); }
    SkeletonRecord& Motion() const { return *source->Motion(); }

    // Edits begin with a snapshot and end with Finish, which snaps all times to frames.
    void TakeSnapshot();
    void Finish();
    void ClampTransitionPoints();
    void SetDefaultTransitions();
    void Scale(float factor);            // its end
    void ShiftBy(int offset);            // from the snapshot
    void ScaleCurves(float factor);      // weights and warps, from the snapshot
    void KeepTransitions(float factor);  // in place, or with the clip, as the user chose

    // Drags with the mouse, from the snapshot. The neighbours are those of the row, or null.
    void MoveFromSnapshot(int offset, bool copying);  // copying: only the place where the copy will be
    void DragTrim(int offset, bool atStart, const MXclip* previous, const MXclip* next);
    void FitCurvesToRange();  // ends a trim
    void DragScaleEdge(int offset, bool atStart, const MXclip* previous, const MXclip* next,
                       const int* snapTarget);
    void DragTransitionPoint(bool intoClip, int offset);
    // All of the source at its own speed, or as much as fits.
    void ResetToSource(bool keepLength, bool resetWeights, bool dropWarp);

    // From a time of the scene to one of the source.
    SourceTime GlobalToSourceTime(int t) const;
    float SpeedFactor() const;  // ticks of the source for each of the scene

    // IMXclip8.
    void GetOrgTimes(int* start, int* end) override { *start = orgstart, *end = orgend; }
    void GetTrimTimes(int* start, int* end) override { *start = trimstart, *end = trimend; }
    void SetTrimTimes(int start, int end) override;
    void GetGlobalTimes(int* start, int* end) override { *start = globstart, *end = globend; }
    int SetGlobalStart(int t) override;
    int SetGlobalEnd(int t) override;
    void MoveClip(int offset) override;
    void ScaleClip(float factor) override;
    void SetScale(float scale) override;
    double GetScale() override;
    int LocalToScaledLocal(int t) override;
    int ScaledLocalToLocal(int t) override;
    int LocalToGlobal(int t) override;
    int GlobalToLocal(int t) override;
    int GlobalToScaledLocal(int t) override { return t - globstart; }
    int ScaledLocalToGlobal(int t) override { return t + globstart; }
    int GlobalInpoint() override { return globstart + transInpt; }
    int GlobalOutpoint() override { return globstart + prevTransOutpt; }
    int GetTransInpt() override { return transInpt; }
    int SetTransInpt(int t) override;
    float GetTransAngle() override { return transAngle; }
    void SetTransAngle(float angle) override;
    int GetTransFocus() override { return transFocus; }
    int SetTransFocus(int focus) override;
    int GetTransRolling() override { return transRolling; }
    void SetTransRollingOn() override { SetRolling(transRolling, 1); }
    void SetTransRollingOff() override { SetRolling(transRolling, 0); }
    void GetTransEase(float* easeIn, float* easeOut) override;
    int SetTransEase(float easeIn, float easeOut) override;
    int GetPrevTransOutpt() override { return prevTransOutpt; }
    int SetPrevTransOutpt(int t) override;
    int GetPrevTransRolling() override { return prevTransRolling; }
    void SetPrevTransRollingOn() override { SetRolling(prevTransRolling, 1); }
    void SetPrevTransRollingOff() override { SetRolling(prevTransRolling, 0); }
    AssetUser GetFileAsset() override { return source ? source->file : AssetUser(); }
    int LoadFile(int option, const char* file, int zeroFootHeight) override;
    int NumWeights() override { return int(weightCurve.keys.size()); }
    float GetWeight(int i) override;
    int GetWeightTime(int i) override;
    int DeleteWeight(int i) override;
    int SetWeight(int i, float weight) override;
    int SetWeightTime(int i, int t) override;
    float GetWeightAtTime(int t) override { return weightCurve.GetWeightAtTime(t); }
    int SetWeightAtTime(int t, float weight) override;
    int IsTimeWarpActive() override { return timeWarpActive; }
    int ActivateTimeWarp() override;
    int DeactivateTimeWarp() override;
    int InitializeTimeWarp() override;
    int NumTimeWarps() override { return int(timeWarps.points.size()); }
    int GetTwOrgTime(int i) override;
    int GetTwWarpTime(int i) override;
    int GetOrgTimeAtWarpedTime(int t) override;
    int GetWarpedTimeAtOrgTime(int t) override;
    int DeleteTw(int i) override;
    int SetTwOrgTime(int i, int t) override;
    int SetTwWarpTime(int i, int t) override;
    int InsertWarpAtOrgTime(int t) override;
    int IsTavoClip() override;
    AssetUser GetMapFileAsset() override;
    int LoadTavoAnimationFile(int option, const char* file, const char* mapFile) override;
    void GetVelocityBlends(INodeTab& nodes) override;
    void SetVelocityBlends(const INodeTab& nodes) override;
    void GetSubBlendNodes(INodeTab& nodes) override;
    void SetSubBlendNodes(const INodeTab& nodes) override;
    void GetSubBlendNodesParents(INodeTab& nodes) override;
    void SetSubBlendNodesParents(const INodeTab& nodes) override;
    void SetTransYawPitchRoll(bool yaw, bool pitch, bool roll) override;
    void GetTransYawPitchRoll(bool* yaw, bool* pitch, bool* roll) override;
    void SetTransYawPitchRollAngles(float yaw, float pitch, float roll) override;
    void GetTransYawPitchRollAngles(float* yaw, float* pitch, float* roll) override;
    void SetTransXYZ(bool x, bool y, bool z) override;
    void GetTransXYZ(bool* x, bool* y, bool* z) override;

    int id = NewRecordId();
    BaseMixer* mixer;
    std::shared_ptr<BaseRsvrClip> source;

    // Times.
    int orgstart = 0, orgend = 0;    // local: what the source has
    int trimstart = 0, trimend = 0;  // local: what is played
    int globstart = 0, globend = 0;  // global
    int timeWarpActive = 0;
    TimeWarp timeWarps;
    WeightCurve weightCurve;  // over scaled-local time

    // The transition into the clip ends at prevTransOutpt, the one out of it begins at transInpt:
    // scaled-local.
    int prevTransOutpt = 0;
    int transInpt = 0;
    int prevTransRolling = 1;  // the clip plays on meanwhile
    int transRolling = 1;
    float transEasein = 0.5f;
    float transEaseout = 0.5f;
    float transAngle = 0;    // degrees
    int transFocus = 0;      // as in motion flows
    int preserveHeight = 0;  // 2: the next clip goes on where this one climbed to
    ClipTransitionSettings settings;

    // On a transition track, found anew with its transitions and its path.
    int inTransitionList = 1;
    int overlapMark = 0;
    int earliestTransition = 0, latestTransition = 0;
    Vec pathOffset = {0, 0, 0};
    Vec entryPosition = {0, 0, 0};
    float headingOffset = 0;
    int footPlantStart[2] = {-1, -1};
    int footPlantEnd[2] = {-1, -1};

    int selected = 0;
    int transitionSelected = 0;
    ClipSnapshot snapshot;

  private:
    template <class Change>
    void Edit(int undoText, Change change);
    void SetRolling(int& rolling, int on);
    bool IsInside(int t) const { return t >= 0 && t <= globend - globstart; }  // scaled-local
};

}  // namespace kavel
