// The stretch of time that the track pane shows: zoom and scrolling.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

Interval GetDisplayedInterval(const MixerMain& editor);
void SetZoom(MixerMain& editor, float newPixelsPerTick);
void BeginZoomAt(MixerMain& editor);
void ZoomByWheel(MixerMain& editor, int delta);
float ZoomedBy(const MixerMain& editor, float zoom, int steps);
void UpdateHorizontalScroll(MixerMain& editor);
void ApplyHorizontalScroll(MixerMain& editor);
void FitViewToRange(MixerMain& editor);
void ZoomExtents(MixerMain& editor);
void ZoomToDragRegion(MixerMain& editor);
void AutoScroll(MixerMain& editor, POINT point);
int LastVisibleTime(const MixerMain& editor);

}  // namespace kavel
