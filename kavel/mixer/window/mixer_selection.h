// What is selected in the mixer's window. Each kind is counted and found by functions of its own.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

int SelectHitItem(MixerMain& editor, int action);  // SelectAction. Whether it is selected now

void DeselectMixers(MixerMain& editor);
void DeselectTrackgroups(MixerMain& editor);
void DeselectTracks(MixerMain& editor);
void DeselectEverything(MixerMain& editor);
void SelectInBand(MixerMain& editor, unsigned mouseFlags);
bool HasSelection(const MixerMain& editor);
KindCount CountSelectedMixers(const MixerMain& editor);
BaseMixer* GetSingleSelectedMixer(const MixerMain& editor);
BaseMixer* GetSingleSelectingMixer(const MixerMain& editor);  // the only one in which anything is selected
KindCount CountSelectedTrackgroups(const MixerMain& editor);
SelectedTracks CountSelectedTracks(const MixerMain& editor);
int CountSelectedClips(const MixerMain& editor,
                       KindCount* tracks = nullptr);  // with the tracks that hold them
int CountSelectedTransitions(const MixerMain& editor);
EditorPlace FindSelectedTrackgroup(const MixerMain& editor);  // the first one, as below
EditorPlace FindSelectedTrack(const MixerMain& editor);
EditorPlace FindSelectedClip(const MixerMain& editor);
EditorPlace FindSelectedTransition(const MixerMain& editor, bool validOnly);
bool SelectedClipsMissSource(const MixerMain& editor);
TimeWarpState SelectedClipsTimeWarpState(const MixerMain& editor);

}  // namespace kavel
