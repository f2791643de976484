// A mix of motion clips on tracks and trackgroups: that of a rig, or of host objects.
#pragma once

#include <array>
#include <functional>

#include "kavel/engine/clips/source_time.h"
#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/trackgroup.h"
#include "kavel/mixer/window/mixer_manager.h"
#include "platform/host/base/interval.h"

class Box3;
class ViewExp;

namespace kavel {

class KavMaster;
class MasterTavoClip;
struct BakeProgress;
struct SubAnimRecord;

class BaseMixer : public IMixer8 {
  public:
    BaseMixer() = default;
    BaseMixer(const BaseMixer&) = delete;
    BaseMixer& operator=(const BaseMixer&) = delete;

    void CopyMixFrom(const BaseMixer& other, bool keepIds);  // trackgroups, balance and name
    void AddTrackgroup(int i);                               // with a layer track
    void DeleteAllTrackgroups() { trackgroups.clear(); }
    void SortClips();  // at the end of an edit
    void ClearSolo();
    bool UsesSource(const BaseRsvrClip& source) const;
    bool UsesMissingSource() const;
    bool CanMixdown() const;  // all sources are there, and clips that can play
    bool IsStale() const;     // its transitions and paths are those of another mix, or of other frames
    void SetUpToDate();
    void ComputeInterval(Interval& range, bool includeSelected) const;
    int GetShownTime(int t) const;         // before and after all clips that of the mix's ends
    const MXtrack* FindSoloTrack() const;  // which plays alone
    // With clips and not muted, the later ones above the earlier ones: action(MXtrackgroup&, MXtrack&).
    template <class Action>
    void ForEachPlayedTrack(Action action) const {
        const MXtrack* const solo = FindSoloTrack();
        for (const auto& group : trackgroups)
            for (const auto& track : group->tracks)
                if (!track->mute && (!solo || track.get() == solo) && track->HasMotion())
                    action(*group, *track);
    }
    template <class Action>
    void ForEachTrack(Action action) const {
        for (const auto& group : trackgroups)
            for (const auto& track : group->tracks) action(*track);
    }
    template <class Action>
    void ForEachClip(Action action) const {
        ForEachTrack([&](MXtrack& track) { track.ForEachClip(action); });
    }

    virtual const SkeletonRecord* Figure() const { return nullptr; }  // that clips have to fit
    virtual void SetDirty(bool on) = 0;                               // the mix changed: show it
    virtual void ResetPlace() {}                                      // of what is mixed
    // Clips of host objects get their sources when the objects are there.
    virtual void AwaitSource(int clip, const AssetUser& file, const AssetUser& mapFile) {}
    virtual void ResolveSources() {}
    // The trackgroups and clips that were read count the host objects as a mixer did whose objects had these
    // names.
    virtual void FindObjectsByName(const std::vector<std::string>& names) {}
    // The postures of the transition that is being edited, when it is one of this mix.
    int DisplayTransitionGhosts(int t, ViewExp& view);
    void GetTransitionGhostsBox(Box3& box);
    virtual bool EditTrackgroupFilter(MXtrackgroup&) { return false; }  // asks the user
    void PutUndo();                                                     // into the open hold

    int NumTrackgroups() override { return int(trackgroups.size()); }
    IMXtrackgroup* GetTrackgroup(int i) override { return GetTrackgroup8(i); }
    int InsertTrackgroup(int i) override;
    int DeleteTrackgroup(int i) override;
    float GetBalancePropagation() override { return balancePropagation; }
    int SetBalancePropagation(float value) override;
    float GetBalanceLateralRatio() override { return balanceLateralRatio; }
    int SetBalanceLateralRatio(float value) override;
    int GetBalanceMute() override { return balanceMute; }
    int SetBalanceMute(int on) override;
    void Invalidate() override { SetDirty(true); }
    int LoadMixFile(const char* path, int option) override;
    int SaveMixFile(const char* path) override;
    void GetMixerInterval(Interval& range) override;
    int HasMixdown() override { return mixdownValid; }
    void ClearMixer() override;
    int GetSnapFrames() override { return TheMixerManager.GetSnapFrames(); }
    void SetSnapFrames(int on) override { TheMixerManager.SetSnapFrames(on); }
    int GetShowTgRangebars() override { return TheMixerManager.GetShowTgRangebars(); }
    void SetShowTgRangebars(int on) override { TheMixerManager.SetShowTgRangebars(on); }
    int GetShowWgtCurves() override { return TheMixerManager.GetShowWgtCurves(); }
    void SetShowWgtCurves(int on) override { TheMixerManager.SetShowWgtCurves(on); }
    int GetShowTimeWarps() override { return TheMixerManager.GetShowTimeWarps(); }
    void SetShowTimeWarps(int on) override { TheMixerManager.SetShowTimeWarps(on); }
    int GetShowClipBounds() override { return TheMixerManager.GetShowClipBounds(); }
    void SetShowClipBounds(int on) override { TheMixerManager.SetShowClipBounds(on); }
    int GetShowGlobal() override { return TheMixerManager.GetShowGlobal(); }
    void SetShowGlobal(int on) override { TheMixerManager.SetShowGlobal(on); }
    int GetShowClipNames() override { return TheMixerManager.GetShowClipNames(); }
    void SetShowClipNames(int on) override { TheMixerManager.SetShowClipNames(on); }
    int GetShowClipScale() override { return TheMixerManager.GetShowClipScale(); }
    void SetShowClipScale(int on) override { TheMixerManager.SetShowClipScale(on); }
    int GetShowTransStart() override { return TheMixerManager.GetShowTransStart(); }
    void SetShowTransStart(int on) override { TheMixerManager.SetShowTransStart(on); }
    int GetShowTransEnd() override { return TheMixerManager.GetShowTransEnd(); }
    void SetShowTransEnd(int on) override { TheMixerManager.SetShowTransEnd(on); }
    int GetShowBalance() override { return TheMixerManager.GetShowBalance(); }
    void SetShowBalance(int on) override { TheMixerManager.SetShowBalance(on); }
    int GetSnapToClips() override { return TheMixerManager.GetSnapToClips(); }
    void SetSnapToClips(int on) override { TheMixerManager.SetSnapToClips(on); }
    int GetLockTransitions() override { return TheMixerManager.GetLockTransitions(); }
    void SetLockTransitions(int on) override { TheMixerManager.SetLockTransitions(on); }
    void SetAnimationRange() override;
    void ZoomExtents() override;
    void UpdateDisplay() override;
    void ShowMixer() override;
    void HideMixer() override;
    IMXtrackgroup8* GetTrackgroup8(int i) override;

    int id = NewRecordId();
    std::vector<std::unique_ptr<MXtrackgroup>> trackgroups;  // drawn from the last to the first
    int balanceMute = 0;                                     // no balance pass
    WeightCurve balanceWeightCurve;                          // over global time
    float balancePropagation = 0;
    float balanceLateralRatio = 0.5f;
    int mixdownValid = 0;   // there is a mixdown to play or copy
    Interval mixdownRange;  // of the mix when it was made
    int dirty = 1;          // the mix has changed since its transitions and paths were found
    int minimized = 0;
    int colour = -1;  // in the editor; -1: none yet
    int selected = 0;
    int weightMode = 0;  // the balance curve is shown

    // In the editor, since its last layout; the copy is from the start of a drag.
    struct Heights {
        int rangeBarY = 0;
        int headerBottom = 0;  // where the first trackgroup begins
        int balanceRowTop = 0, balanceRowBottom = 0;
        int mixdownRowTop = 0;
    };
    Heights heights, savedHeights;
    RECT nameRect, expandRect, balanceBoxRect;  // in the left pane
    Interval range;                             // that the range bar shows
    RECT rangeBarRect;
    std::unique_ptr<RowControls> controls;  // of the balance

  private:
    int evaluatedFrame = 0;  // the length of a frame when they were found
};

// The mix of a rig. Evaluation is not re-entrant.
class Mixer : public BaseMixer {
  public:
    explicit Mixer(KavMaster* master = nullptr);
    ~Mixer() override;

    void EvaluatePosture(int t);  // poses the rig from the mix or its mixdown
    // The mix itself, into its own record; a track, into the record given; a clip, in the clip's record.
    // withExtraTracks: those that came with the clip are in the posture, as no list of a node adds them
    // later.
    void EvaluateMix(int t);
    // below: the parts that earlier tracks have posed; others have nothing to blend with. Null: all.
    void EvaluateTransitionTrack(int t, MXtrackgroup& trackgroup, MXtrack& track, SkeletonRecord& mix,
                                 bool withExtraTracks, float tilt[4] = nullptr,
                                 const TrackgroupFilter::Parts* below = nullptr);
    SourceTime EvaluateClipAtTime(MXclip& clip, int t, bool withExtraTracks);

    void CopyFrom(Mixer& other);  // of another rig, with the mixdown

    // The rig's figure, when it begins to show the mix, and when the figure changed.
    void CopyFigureFrom(const SkeletonRecord& record);
    // A mix lies where the rig's own motion does, until it is moved itself. For whoever shows the other of
    // the two.
    void GoAlongWithRig();
    void ScalePlace(float factor);
    // Of mix and mixdown, and that of the rig's own motion when they were last compared with it.
    std::array<Matrix*, 3> Places() { return {&MixAnim().rootMatrix, &MixdownAnim().rootMatrix, &ownPlace}; }
    void RefitSourcesToFigure();  // each clip takes the source that fits best

    enum Mode { RawMix = 1, MixdownMode = 2 };
    void SetMode(int newMode);
    bool IsPlayingMixdown() const { return mode == MixdownMode; }
    SkeletonRecord* GetCurrentAnimation();  // the mix as the rig shows it

    // A clip as it plays, or a transition between two equal clips, becomes a motion file of its own, whose
    // clips take its place. The user names the file. Undo steps of their own; false: nothing came of it.
    bool BakeClipToFile(MXtrackgroup& trackgroup, MXclip& clip);
    bool BakeTransitionToFile(MXtrackgroup& trackgroup, MXtrack& track, MXclip& from, MXclip& to);

    const SkeletonRecord* Figure() const override;
    void SetDirty(bool on) override;
    void ResetPlace() override;
    void ResolveSources() override;  // extra tracks of clips go to the rig
    bool EditTrackgroupFilter(MXtrackgroup& trackgroup) override;
    int IsMixdownMode() override { return IsPlayingMixdown(); }
    void SetRawMixMode() override;
    void SetMixdownMode() override;
    int Mixdown(int keyPerFrame, int enforceIK, int continuityRange, int filterHyperExtLegs,
                float maxKneeAngle) override;
    bool BakeMixdown(const MixdownOptions& options, const BakeProgress* progress);
    void PutMixdownUndo();  // with the mixdown itself
    void CopyClipSourceToKavel(IMXclip* clip) override;
    void CopyMixdownToKavel() override;
    void AddKavelToMixerDisplay() override;
    void RemoveKavelFromMixerDisplay() override;
    int IsTavoMixer() override { return 0; }
    void SetNodes(INodeTab& nodes, int flag) override;
    void GetNodes(INodeTab& nodes) override;
    const char* GetName() override;
    int SetName(const char* name) override;

    KavMaster* master;
    int mode = RawMix;
    int sceneVersion = 1;  // while it is read

    SkeletonRecord& MixdownAnim();        // made on first use, then at its address for good
    MasterTavoClip& SubAnimClipMaster();  // made on first use; of extra tracks that clips brought

  private:
    void CopyAnimationToKavel(const SkeletonRecord& motion, const MXclip* source);  // null: of the mix

    bool BakeTransition(MXtrackgroup& trackgroup, MXtrack& track, MXclip& from, MXclip& to,
                        SkeletonRecord& keys);

    struct Balance;
    void EvaluateLayerTrack(int t, const TrackgroupFilter::Parts& parts, const MXtrack& track,
                            Balance& balance);
    void TakeLowerBody(Balance& balance);
    void ApplyBalance(float weight, const Balance& balance);
    SkeletonRecord& PoseClip(MXclip& clip, int sourceTime, bool withExtraTracks);
    void FindPaths(int asked);
    void FindRest();

    SkeletonRecord& MixAnim();
    std::unique_ptr<SkeletonRecord> mixAnim, mixdownAnim;
    std::unique_ptr<SkeletonRecord> rest;  // how parts stand that no track drives
    // And those that a clip has no keys for, also when the mix has become the rig's own motion.
    std::unique_ptr<SkeletonRecord> restOfClips;
    Matrix ownPlace;
    std::unique_ptr<MasterTavoClip> subAnimClipMaster;
};

// Without those that later tracks cover.
std::vector<TransitionFeet> GetShownTransitionFeet(const Mixer& mixer);

// Into the posture of the clip's motion.
void AddExtraTracks(KavMaster& rig, const MXclip& clip, int sourceTime);
// Those that no key can hold, with keys as the clip is played, also when it goes over into itself: sizes, and
// where limbs begin.
std::vector<SubAnimRecord> MakeUnkeyableTracks(KavMaster& rig, const MXclip& clip, const Interval& frames,
                                               int firstKey,
                                               const std::function<TransitionState(int t)>& playedAt);

// Tells the mix which of the parts have a key in the clip between the two times, and how the clip holds the
// limbs.
void CarryClipKeyState(const TrackgroupFilter::Parts& parts, const SkeletonRecord& clip, SkeletonRecord& mix,
                       const SourceTime& at);

}  // namespace kavel
