// What lies under a point of the mixer's track pane, or inside a selection band: clips, weight keys and warp
// points. A curve is drawn over the height of its row; its keys have small markers.
#pragma once

#include "kavel/mixer/track.h"
#include "kavel/mixer/window/mixer_main_state.h"

namespace kavel {

int TimeToScreenX(int t);
int ScreenXToTime(int x);

// Whether the band meets the item. A band that lies wholly inside the item does not.
bool MeetsBand(const RECT& item, const RECT& band);

// What a band does to an item that it meets: with Alt it deselects, with Ctrl it toggles, else it selects.
void ChangeSelection(int& selected, unsigned mouseFlags);

// Where a weight curve lies: the pixel rows of the weights 0 and 1, and the curve's origin in the scene.
struct CurvePlace {
    int zeroRow = 0;
    int oneRow = 0;
    int origin = 0;
};
int WeightToRow(float weight, const CurvePlace& place);
int HitWeightKey(const WeightCurve& curve, POINT point, const CurvePlace& place, bool& onCurve);  // or -1
void SelectWeightKeysInBand(WeightCurve& curve, const CurvePlace& place, unsigned mouseFlags,
                            const RECT& band);
void AddWeightKeyAtPoint(WeightCurve& curve, POINT point, const CurvePlace& place);  // the only selected one

// The weight curves that belong to a track: its own, or on a layer track those of its clips. The clip is null
// for the track's own.
template <class Action>
void ForEachWeightCurve(MXtrack& track, Action action) {
    if (track.tracktype == kTransitionTrack) {
        action(track.weightCurve, nullptr);
    } else {
        for (const auto& clip : track.rowA) action(clip->weightCurve, clip.get());
    }
}
CurvePlace PlaceOfWeights(const MXtrack& track, const MXclip* clip);

// Warp points: their org times have markers in the lower half of the row, their warped times in the upper
// one.
enum WarpSide { WarpOrg = 1, WarpWarped };
int HitTimeWarpPoint(const MXclip& clip, POINT point, const RECT& row, int& side);  // or -1
bool IsOnTimeWarpLine(const MXclip& clip, POINT point, const RECT& row);
bool SelectTimeWarpsInBand(MXclip& clip, const RECT& row, unsigned mouseFlags, const RECT& band);

RECT TransitionBand(const MXtrack& track, const ClipTransition& transition);  // where it is drawn

// Which part of a clip lies there: near an edge it is the edge.
HitPart HitClip(const MXclip& clip, POINT point, const RECT& row);

}  // namespace kavel
