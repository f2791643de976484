// A mixer as scripts and other plug-ins see it: trackgroups, their tracks, and the clips on these.
//
// They call by position: the order of the functions is fixed. Times are ticks. Functions that change
// something answer 0 when they refuse; a change is one undo step.
#pragma once

#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/files/assets.h"

// Lets callers read and edit a mixer through pure virtual functions alone. They start at a mixer
// and go down by index: a trackgroup, one of its tracks, then a row and a clip in that row. Each
// level has a second interface, marked 8, that derives from the first and adds functions, with
// accessors such as GetTrackgroup8 and GetClip8 that lead down the extended chain without casts.
// Lists of nodes cross only as references, so the declarations here are enough.
class INode;
template <class T>
class Tab;
using INodeTab = Tab<INode*>;

namespace kavel {

class IKavMaster12;

class IMXclip {
  public:
    // Even the destructor is virtual and holds a place in the table, so it has to stay ahead of
    // the others.
    virtual ~IMXclip() = default;
    // Times of the source that there are, those that are played, and where these lie in the scene.
    virtual void GetOrgTimes(int* start, int* end) = 0;
    virtual void GetTrimTimes(int* start, int* end) = 0;
    virtual void SetTrimTimes(int start, int end) = 0;
    virtual void GetGlobalTimes(int* start, int* end) = 0;
    virtual int SetGlobalStart(int t) = 0;
    virtual int SetGlobalEnd(int t) = 0;
    virtual void MoveClip(int offset) = 0;
    virtual void ScaleClip(float factor) = 0;
    virtual void SetScale(float scale) = 0;
    // The setter takes a float, so 0.1 handed in is already about 0.1000000015 when it arrives;
    // compare with a tolerance, not with the double.
    virtual double GetScale() = 0;

    // Local: of the source. Scaled-local: from the clip's start in the scene. Global: of the scene.
    virtual int LocalToScaledLocal(int t) = 0;
    // Ticks are whole numbers, so the way there and back can miss: in a clip squeezed to half its
    // length, two source ticks share one scaled tick.
    virtual int ScaledLocalToLocal(int t) = 0;
    virtual int LocalToGlobal(int t) = 0;
    virtual int GlobalToLocal(int t) = 0;
    virtual int GlobalToScaledLocal(int t) = 0;
    // For a clip that starts at 1000 in the scene, scaled-local 200 is global 1200. The scale has
    // no part in this step, since it is already in t.
    virtual int ScaledLocalToGlobal(int t) = 0;
    virtual int GlobalInpoint() = 0;
    virtual int GlobalOutpoint() = 0;

    // The transitions out of the clip and into it.
    virtual int GetTransInpt() = 0;
    virtual int SetTransInpt(int t) = 0;
    virtual float GetTransAngle() = 0;
    virtual void SetTransAngle(float angle) = 0;
    virtual int GetTransFocus() = 0;
    virtual int SetTransFocus(int focus) = 0;
    virtual int GetTransRolling() = 0;
    virtual void SetTransRollingOn() = 0;
    virtual void SetTransRollingOff() = 0;
    virtual void GetTransEase(float* easeIn, float* easeOut) = 0;
    // Both values go in with one call, and so are refused or undone together.
    virtual int SetTransEase(float easeIn, float easeOut) = 0;
    virtual int GetPrevTransOutpt() = 0;
    virtual int SetPrevTransOutpt(int t) = 0;
    virtual int GetPrevTransRolling() = 0;
    virtual void SetPrevTransRollingOn() = 0;
    virtual void SetPrevTransRollingOff() = 0;

    virtual AssetUser GetFileAsset() = 0;
    virtual int LoadFile(int option, const char* file, int zeroFootHeight) = 0;

    virtual int NumWeights() = 0;
    // A float answer can't tell a refusal from a weight, so check i against NumWeights first.
    virtual float GetWeight(int i) = 0;
    virtual int GetWeightTime(int i) = 0;
    virtual int DeleteWeight(int i) = 0;
    virtual int SetWeight(int i, float weight) = 0;
    virtual int SetWeightTime(int i, int t) = 0;
    virtual float GetWeightAtTime(int t) = 0;
    // Index 0 is a success here and -1 the refusal, unlike in the functions that answer 0 when
    // they refuse. A plain truth test would take the first weight for a failure and -1 for a
    // success.
    virtual int SetWeightAtTime(int t, float weight) = 0;  // its index, or -1

    virtual int IsTimeWarpActive() = 0;
    virtual int ActivateTimeWarp() = 0;
    virtual int DeactivateTimeWarp() = 0;
    virtual int InitializeTimeWarp() = 0;
    virtual int NumTimeWarps() = 0;
    virtual int GetTwOrgTime(int i) = 0;
    virtual int GetTwWarpTime(int i) = 0;
    // This one and the next take a time, where GetTwOrgTime and GetTwWarpTime take an index. Both
    // are int, so the compiler won't catch a mix-up.
    virtual int GetOrgTimeAtWarpedTime(int t) = 0;
    virtual int GetWarpedTimeAtOrgTime(int t) = 0;
    virtual int DeleteTw(int i) = 0;
    virtual int SetTwOrgTime(int i, int t) = 0;
    virtual int SetTwWarpTime(int i, int t) = 0;
    virtual int InsertWarpAtOrgTime(int t) = 0;
};

// Functions added in a derived interface come after the inherited ones, so callers who know only
// IMXclip still find theirs in the same places. A function added to IMXclip itself would push
// everything here one place on.
class IMXclip8 : public IMXclip {
  public:
    virtual int IsTavoClip() = 0;
    virtual AssetUser GetMapFileAsset() = 0;
    virtual int LoadTavoAnimationFile(int option, const char* file, const char* mapFile) = 0;
    // Nodes of the mixer; others are left out.
    virtual void GetVelocityBlends(INodeTab& nodes) = 0;
    virtual void SetVelocityBlends(const INodeTab& nodes) = 0;
    virtual void GetSubBlendNodes(INodeTab& nodes) = 0;
    virtual void SetSubBlendNodes(const INodeTab& nodes) = 0;
    virtual void GetSubBlendNodesParents(INodeTab& nodes) = 0;  // one for each sub-blend; null: none
    // Goes by position along with the list of sub-blends: with two of them, the list {null, C}
    // leaves the first without a parent and gives C to the second.
    virtual void SetSubBlendNodesParents(const INodeTab& nodes) = 0;
    // Which axes the transition out of the clip keeps. A clip of a rig leaves them as they are.
    virtual void SetTransYawPitchRoll(bool yaw, bool pitch, bool roll) = 0;
    virtual void GetTransYawPitchRoll(bool* yaw, bool* pitch, bool* roll) = 0;
    virtual void SetTransYawPitchRollAngles(float yaw, float pitch, float roll) = 0;
    virtual void GetTransYawPitchRollAngles(float* yaw, float* pitch, float* roll) = 0;
    virtual void SetTransXYZ(bool x, bool y, bool z) = 0;
    virtual void GetTransXYZ(bool* x, bool* y, bool* z) = 0;
};

class IMXtrack {
  public:
    // These numbers are part of the contract, since the functions take the row as an int: 0 is no
    // row, and renumbering would swap the rows under existing callers.
    enum Row { RowB = 1, RowA = 2 };  // a layer track has only row A
    virtual ~IMXtrack() = default;
    virtual int NumClips(int row) = 0;
    virtual IMXclip* GetClip(int i, int row) = 0;
    virtual int GetTrackType() = 0;
    virtual void SetTrackType(int type) = 0;
    virtual int GetMute() = 0;
    virtual int SetMute(int on) = 0;
    virtual int GetSolo() = 0;
    virtual int SetSolo(int on) = 0;
    virtual void GetTrackInterval(Interval& range) = 0;
    virtual void ClearTrack() = 0;
    virtual int AppendClip(const char* file, int zeroFootHeight, int gap) = 0;
    virtual int GetTransPreserveHgt() = 0;
    virtual int SetTransPreserveHgt(int on) = 0;
    virtual int OptimizeTransitions(int preferredLength, int searchEntireClip, int rangeBefore,
                                    int rangeAfter) = 0;
    virtual int OptimizeClipTransition(int preferredLength, int searchEntireClip, int rangeBefore,
                                       int rangeAfter, int index) = 0;
    virtual void RebuildTransitions() = 0;
    virtual int NumTransitions() = 0;
    // A transition has no type of its own: what comes back is a clip, and the transition is read
    // and changed through the Trans functions of that clip.
    virtual IMXclip* GetTransitionClip(int i) = 0;
    virtual int NumWeights() = 0;
    virtual float GetWeight(int i) = 0;
    virtual int GetWeightTime(int i) = 0;
    virtual int DeleteWeight(int i) = 0;
    virtual int SetWeight(int i, float weight) = 0;
    virtual int SetWeightTime(int i, int t) = 0;
    virtual float GetWeightAtTime(int t) = 0;
    virtual int SetWeightAtTime(int t, float weight) = 0;
};

class IMXtrack8 : public IMXtrack {
  public:
    virtual IMXclip8* GetClip8(int i, int row) = 0;
    virtual IMXclip8* GetTransitionClip8(int i) = 0;
    virtual int IsTavoTrack() = 0;
    virtual int AppendTavoClip(const char* file, const char* mapFile, int gap) = 0;
};

class IMXtrackgroup {
  public:
    virtual ~IMXtrackgroup() = default;
    virtual int NumTracks() = 0;
    virtual IMXtrack* GetTrack(int i) = 0;
    virtual const char* GetName() = 0;
    virtual int SetName(const char* name) = 0;
    virtual int GetFilter(int part) = 0;
    virtual int SetFilter(int part, int on) = 0;
    virtual void ClearTrackgroup() = 0;
    virtual int InsertTrack(int i, int type) = 0;
    virtual int DeleteTrack(int i) = 0;
    virtual void GetTrackgroupInterval(Interval& range) = 0;
};

class IMXtrackgroup8 : public IMXtrackgroup {
  public:
    virtual int IsTavoTrackgroup() = 0;
    virtual IMXtrack8* GetTrack8(int i) = 0;
    virtual void GetTavoFilter(INodeTab& nodes) = 0;
    virtual void SetTavoFilter(const INodeTab& nodes) = 0;
};

class IMixer {
  public:
    virtual ~IMixer() = default;
    virtual int NumTrackgroups() = 0;
    virtual IMXtrackgroup* GetTrackgroup(int i) = 0;
    virtual int InsertTrackgroup(int i) = 0;
    virtual int DeleteTrackgroup(int i) = 0;
    virtual float GetBalancePropagation() = 0;
    virtual int SetBalancePropagation(float value) = 0;
    virtual float GetBalanceLateralRatio() = 0;
    virtual int SetBalanceLateralRatio(float value) = 0;
    virtual int GetBalanceMute() = 0;
    virtual int SetBalanceMute(int on) = 0;
    virtual int IsMixdownMode() = 0;
    virtual void Invalidate() = 0;
    virtual void SetRawMixMode() = 0;
    virtual void SetMixdownMode() = 0;
    virtual int Mixdown(int keyPerFrame, int enforceIK, int continuityRange, int filterHyperExtLegs,
                        float maxKneeAngle) = 0;
    virtual void CopyClipSourceToKavel(IMXclip* clip) = 0;
    virtual void CopyMixdownToKavel() = 0;
    // The path comes first here, whereas LoadFile of a clip takes its option first.
    virtual int LoadMixFile(const char* path, int option) = 0;
    virtual int SaveMixFile(const char* path) = 0;
    virtual void GetMixerInterval(Interval& range) = 0;
    virtual int HasMixdown() = 0;
    virtual void ClearMixer() = 0;

    // What the editor shows, and how it edits. One setting for all mixers.
    virtual int GetSnapFrames() = 0;
    virtual void SetSnapFrames(int on) = 0;
    virtual int GetShowTgRangebars() = 0;
    // With range bars on, the layout gives each open trackgroup 13 more pixels at its top, so the
    // rows below move down.
    virtual void SetShowTgRangebars(int on) = 0;
    virtual int GetShowWgtCurves() = 0;
    virtual void SetShowWgtCurves(int on) = 0;
    virtual int GetShowTimeWarps() = 0;
    virtual void SetShowTimeWarps(int on) = 0;
    virtual int GetShowClipBounds() = 0;
    virtual void SetShowClipBounds(int on) = 0;
    virtual int GetShowGlobal() = 0;
    virtual void SetShowGlobal(int on) = 0;
    virtual int GetShowClipNames() = 0;
    virtual void SetShowClipNames(int on) = 0;
    virtual int GetShowClipScale() = 0;
    virtual void SetShowClipScale(int on) = 0;
    virtual int GetShowTransStart() = 0;
    virtual void SetShowTransStart(int on) = 0;
    virtual int GetShowTransEnd() = 0;
    virtual void SetShowTransEnd(int on) = 0;
    virtual int GetShowBalance() = 0;
    // A Tavo mixer gets no balance row in the layout, whatever is set here.
    virtual void SetShowBalance(int on) = 0;
    virtual int GetSnapToClips() = 0;
    virtual void SetSnapToClips(int on) = 0;
    virtual int GetLockTransitions() = 0;
    virtual void SetLockTransitions(int on) = 0;
    virtual void SetAnimationRange() = 0;
    virtual void ZoomExtents() = 0;
    virtual void UpdateDisplay() = 0;
    virtual void AddKavelToMixerDisplay() = 0;
    virtual void RemoveKavelFromMixerDisplay() = 0;
    virtual void ShowMixer() = 0;
    virtual void HideMixer() = 0;
};

class IMixer8 : public IMixer {
  public:
    virtual int IsTavoMixer() = 0;
    virtual IMXtrackgroup8* GetTrackgroup8(int i) = 0;
    // The list isn't const here, unlike in the other setters for nodes: a const list won't
    // compile, and the callee may change what it is given.
    virtual void SetNodes(INodeTab& nodes, int flag) = 0;
    virtual void GetNodes(INodeTab& nodes) = 0;
    virtual const char* GetName() = 0;
    virtual int SetName(const char* name) = 0;
};

}  // namespace kavel
