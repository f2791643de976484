// A track of a trackgroup. A layer track blends its clips by their own weights. A transition track goes over
// from clip to clip; these alternate between its two rows, so that neighbours can overlap.
#pragma once

#include "kavel/engine/posture/transition_search.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/row_controls.h"

namespace kavel {

constexpr int kTransitionTrack = 1, kLayerTrack = 2;

// Clips by start; they may touch, but not overlap.
struct ClipRow : std::vector<std::unique_ptr<MXclip>> {
    RECT rect;  // in the editor's track pane
    RECT savedRect;
};

bool InsertInOrder(ClipRow& row, std::unique_ptr<MXclip>& clip);  // false: no room there
void SortByStart(ClipRow& row);

// Which clips play at a time, and how far the second one has taken over.
struct TransitionState {
    MXclip* from = nullptr;
    MXclip* to = nullptr;  // the same outside transitions
    SourceTime fromTime, toTime;
    float weight = 0;  // of the second
};

// When one clip goes over into the next, in the scene.
struct ClipTransitionTimes {
    ClipTransitionTimes(MXclip& from, MXclip& to);
    int start, length;
    int fromStart, toEnd;  // where clips that don't play on hold, in their sources
};

class MXtrack : public IMXtrack8 {
  public:
    explicit MXtrack(BaseMixer* mixer) : mixer(mixer) {}
    void Assign(const MXtrack& other, bool keepIds);

    MXclip& AppendClipFromSource(std::shared_ptr<BaseRsvrClip> source);
    void ClearClips();
    bool GetRange(Interval& range, bool includeSelected) const;  // unites; false: no clips
    template <class Action>
    void ForEachClip(Action action) const {
        for (const ClipRow* row : {&rowA, &rowB})
            for (const auto& clip : *row) action(*clip);
    }

    // The clips of a transition track in the order in which they play.
    struct PlayedClip {
        MXclip* clip;
        int row;
    };
    std::vector<PlayedClip> transitions;
    void FindTransitions(bool excludeSelected, bool clearOverlapMarks);
    void ComputeTransitionLimits();
    TransitionState GetTransitionStateAtTime(int t) const;

    // IMXtrack8.
    int NumClips(int row) override;
    IMXclip* GetClip(int i, int row) override { return GetClip8(i, row); }
    int GetTrackType() override { return tracktype; }
    void SetTrackType(int type) override;
    int GetMute() override { return mute; }
    void SetMute(int on) override;
    int GetSolo() override { return solo; }
    void SetSolo(int on) override;
    void GetTrackInterval(Interval& range) override;
    void ClearTrack() override;
    int AppendClip(const char* file, int zeroFootHeight, int gap) override;
    int GetTransPreserveHgt() override;
    void SetTransPreserveHgt(int on) override;
    int OptimizeTransitions(int preferredLength, int searchEntireClip, int rangeBefore,
                            int rangeAfter) override;
    int OptimizeClipTransition(int preferredLength, int searchEntireClip, int rangeBefore, int rangeAfter,
                               int index) override;
    void RebuildTransitions() override { FindTransitions(false, true); }
    int NumTransitions() override { return int(transitions.size()); }
    IMXclip* GetTransitionClip(int i) override { return GetTransitionClip8(i); }
    int NumWeights() override { return int(weightCurve.keys.size()); }
    float GetWeight(int i) override;
    int GetWeightTime(int i) override;
    int DeleteWeight(int i) override;
    int SetWeight(int i, float weight) override;
    int SetWeightTime(int i, int t) override;
    float GetWeightAtTime(int t) override { return weightCurve.GetWeightAtTime(t); }
    int SetWeightAtTime(int t, float weight) override;
    IMXclip8* GetClip8(int i, int row) override;
    IMXclip8* GetTransitionClip8(int i) override;
    int IsTavoTrack() override;
    int AppendTavoClip(const char* file, const char* mapFile, int gap) override;

    int id = NewRecordId();
    BaseMixer* mixer;
    int tracktype = kLayerTrack;
    ClipRow rowA;  // the only one of a layer track
    ClipRow rowB;
    int mute = 0;
    int solo = 0;
    WeightCurve weightCurve;  // over global time
    int selected = 0;
    int weightMode = 0;  // weights are shown in place of the clips

    // In the editor, since its last layout; the copies are from the start of a drag.
    RECT rowRect, savedRowRect;  // in the track pane
    RECT muteRect, soloRect;     // in the left pane
    std::unique_ptr<RowControls> controls;

  private:
    bool CanOptimize(const TransitionSearchSettings& settings);
    int Optimize(int first, int last, const TransitionSearchSettings& settings);
    void ClampEndTransitionPoints(int pair);
    void ResolveRowOverlaps(ClipRow& row);
};

}  // namespace kavel
