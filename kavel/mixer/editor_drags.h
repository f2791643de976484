#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Mouse, for the track pane.
void SnapshotForDrag(MixerMain& editor);

// What a drag does.
int DraggedTime(const MixerMain& editor);
void SnapshotRowLayout(MixerMain& editor);
void MoveDraggedClips(MixerMain& editor, int offset);
void DragClipEdge(MixerMain& editor, int offset);
void DragTransitionPoint(MixerMain& editor, int offset);
CurvePlace PlaceOfHitCurve(const MixerMain& editor);
void DragWeightKeys(MixerMain& editor, int offset);
void DragTimeWarpKeys(MixerMain& editor, int offset);
void DragRangeBar(MixerMain& editor, int offset);
void DragTrackgroupHeight(MixerMain& editor);
void ScrubToX(MixerMain& editor, int x);

// And where it ends.
void AddTracksByHeight(MixerMain& editor);

}  // namespace kavel
