// A track of a trackgroup. A layer track blends its clips by their own weights. A transition track goes over
// from clip to clip; these alternate between its two rows, so that neighbours can overlap.
#pragma once

#include <algorithm>
#include <climits>
#include <functional>
#include <memory>
#include <optional>

#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/clip_row.h"
#include "kavel/mixer/window/row_controls.h"

namespace kavel {

class HeldFeet;

constexpr int kTransitionTrack = 1, kLayerTrack = 2;

// Which clips play at a time, and how far the second one has taken over.
struct TransitionState {
    MXclip* from = nullptr;
    MXclip* to = nullptr;  // the same outside transitions
    SourceTime fromTime, toTime;
    // How the second moves on. One that is still to begin stands there, but is taken along as it will go
    // then.
    SourceTime toStep;
    float weight = 0;  // of the second
};

// When one clip goes over into the next, in the scene.
struct ClipTransitionTimes {
    ClipTransitionTimes(MXclip& from, MXclip& to);
    int start, length;
    int fromStart, toEnd;  // where clips that don't play on hold, in their sources
};

// Two clips, on different rows, of which the first goes over into the second.
struct ClipTransition {
    MXclip* from;
    MXclip* to;
    bool IsValid() const;
    bool IsPlayable() const;  // the sources are there
};

// ClipsCut: those that came to lie over each other.
enum class SearchOutcome { Refused, Done, ClipsCut };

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

    bool HasMotion() const;  // a clip that can play
    // What the clips of a layer track do at a time, or of a transition track that has one: action(MXclip&,
    // const SourceTime&, float weight). Beside them one is held. It weighs nothing: it is seen where nothing
    // else moves.
    template <class Action>
    void ForEachLayeredClip(int t, Action action) const {
        bool isPlaying = false;
        ForEachClip([&](MXclip& clip) {
            if (!IsLayered(clip) || t < clip.globstart || t > clip.globend) return;
            isPlaying = true;
            action(clip, clip.GlobalToSourceTime(t), clip.weightCurve.GetWeightAtTime(t - clip.globstart));
        });
        MXclip* const held = isPlaying ? nullptr : FindHeldClip(t);
        if (!held) return;
        const int time = held->GlobalToSourceTime(std::clamp(t, held->globstart, held->globend)).time;
        action(*held, SourceTime{time, time}, 0.0f);
    }

    // The clips of a transition track in the order in which they play.
    struct PlayedClip {
        MXclip* clip;
        int row;
        int enteredAt = INT_MAX;  // by then, and so are those before it
    };
    std::vector<PlayedClip> transitions;
    std::vector<FlowPathSample> path;             // of a rig's body through them, a sample for each frame
    std::shared_ptr<const HeldFeet> heldFeet;     // along it
    bool IsSeenWithin(int start, int end) const;  // by its weights, when nothing covers it
    void FindTransitions(bool excludeSelected, bool clearOverlapMarks);
    void ComputeTransitionLimits();
    // step: how far the clips' times before lie back, in ticks; a frame without it.
    TransitionState GetTransitionStateAtTime(int t, std::optional<int> step = {}) const;
    std::vector<ClipTransition> GetTransitions();  // as they are now
    bool ResolveOverlaps();                        // true: some were cut
    // The transitions out of the clips that are meant; refused when one of them lacks its motion.
    SearchOutcome Optimize(const TransitionSearchSettings& settings,
                           const std::function<bool(const MXclip&)>& isMeant);

    // Edits with the mouse, and commands. They tell nobody.
    void ChangeType(int type);
    void PreserveHeight(bool on);  // all its clips do
    bool FindNearestClipEdge(const MXclip& except, int time, bool ends, int& edge) const;
    void SnapTransitionPoint(MXclip& clip, bool intoClip) const;
    void SnapDraggedClips(int offset, bool copying);
    bool CycleSelectedClip(int until, bool apply);  // fills the time with copies of it; false: none fits

    // IMXtrack8.
    int NumClips(int row) override;
    IMXclip* GetClip(int i, int row) override { return GetClip8(i, row); }
    int GetTrackType() override { return tracktype; }
    void SetTrackType(int type) override;
    int GetMute() override { return mute; }
    int SetMute(int on) override;
    int GetSolo() override { return solo; }
    int SetSolo(int on) override;
    void GetTrackInterval(Interval& range) override;
    void ClearTrack() override;
    int AppendClip(const char* file, int zeroFootHeight, int gap) override;
    int GetTransPreserveHgt() override;
    int SetTransPreserveHgt(int on) override;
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
    bool IsLayered(const MXclip& clip) const {
        return clip.IsPlayable() && (tracktype == kLayerTrack || clip.inTransitionList);
    }
    MXclip* FindHeldClip(int t) const;  // whose end was reached last, or else the first one
    bool CanOptimize(const TransitionSearchSettings& settings);
    void ClampEndTransitionPoints(int pair);
    void SpreadOverRows();
};

}  // namespace kavel
