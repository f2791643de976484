// Commands that add, remove and change trackgroups and tracks. Their caller holds the undo step.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void AddTrackgroupToSelectedMixers(MixerMain& editor);
void InsertTrackgroups(MixerMain& editor, bool above);
void AddTrackToSelectedTrackgroups(MixerMain& editor, int type);
void InsertTracks(MixerMain& editor, bool above, int type);
void SetSelectedTracksType(MixerMain& editor, int type);
void DeleteSelectedTrackgroups(MixerMain& editor);
void DeleteSelectedTracks(MixerMain& editor);
void ClearSelectedTracks(MixerMain& editor);
void ClearSelectedTrackgroups(MixerMain& editor);
void RemoveEmptyTrackgroups(MixerMain& editor);
void DeleteSelected(MixerMain& editor);  // all of it

void DeleteSelection(MixerMain& editor);

}  // namespace kavel
