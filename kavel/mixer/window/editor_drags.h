// What a drag in the track pane moves, step by step from where it was at the press.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void SnapshotForDrag(MixerMain& editor);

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

bool AddTracksByHeight(MixerMain& editor);

}  // namespace kavel
