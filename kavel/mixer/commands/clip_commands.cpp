// Commands on the clips, transitions and keys that are selected. Who calls holds the undo step.
#include "kavel/mixer/commands/clip_commands.h"
#include "kavel/mixer/clip_removal.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/motionflow/windows/transition_search_dialog.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"

namespace kavel {

void DeleteSelectedClips(MixerMain& editor) {
    ForEachTrack(editor, [](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        // A track that lost nothing isn't marked dirty.
        if (!RemoveClips(track, RemoveSelectedClips)) return;
        mixer.SetDirty(track.tracktype == kTransitionTrack);
    });
    // Set even if no clip was removed, so the editor looks at the selection again.
    editor.selectionChanged = true;
}

void DeleteSelectedTimeWarpKeys(MixerMain& editor) {
    // The keys can be deleted only while time warps are being edited.
    if (!editor.tools.editTimeWarps) return;
    editor.ForEachMixer([](BaseMixer& mixer) {
        bool removed = false;
        mixer.ForEachClip([&](MXclip& clip) {
            // Keys of a warp that is switched off stay. DeleteSelected stands before the ||, so it
            // runs for each clip with an active warp and not just until the first success.
            removed = (clip.timeWarpActive && clip.timeWarps.DeleteSelected()) || removed;
        });
        if (removed) mixer.SetDirty(true);
    });
}

void DeleteSelectedWeightKeys(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        bool removed = false;
        // Goes by the curves that are shown, so selected keys on a hidden curve are kept.
        ForEachShownCurve(
            mixer, [&](const ShownCurve& shown) { removed = shown.curve.DeleteSelectedKeys() || removed; });
        if (removed) mixer.SetDirty(false);
    });
}

void SetSelectedClipsTimeWarp(MixerMain& editor, bool on) {
    editor.ForEachMixer([&](BaseMixer& mixer) {
        bool changed = false;
        mixer.ForEachClip([&](MXclip& clip) {
            // Clips already in the wanted state are skipped; if that holds for all of them, the
            // mixer isn't marked dirty.
            if (!clip.selected || bool(clip.timeWarpActive) == on) return;
            // Switching off keeps the warp's keys, so a usable warp comes back as it was. Only an
            // unusable one is set up anew, over the clip's present length.
            if (on && !clip.timeWarps.IsUsable()) clip.timeWarps.Initialize(clip.globend - clip.globstart);
            clip.timeWarpActive = on;
            changed = true;
        });
        if (changed) mixer.SetDirty(true);
    });
}

// The clips behind make room for one that became longer, and follow one that became shorter: so that it goes
// over into the next one as before.
void ResetSelectedClipsToSource(MixerMain& editor, bool keepLength, bool resetWeights, bool dropWarp) {
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        bool found = false;
        // Where a clip hands over: at the start of its transition on transition tracks, at its end
        // on others.
        const auto leavesAt = [&](MXclip& clip) {
            return track.tracktype == kTransitionTrack ? clip.GlobalInpoint() : clip.globend;
        };
        track.ForEachClip([&](MXclip& clip) {
            if (!clip.selected) return;
            found = true;
            // Must be read before the reset, which moves this time.
            const int former = leavesAt(clip);
            clip.ResetToSource(keepLength, resetWeights, dropWarp);
            // Rounded to whole frames. If the clip left at frame 100 and now leaves at 130, the
            // clips behind move by 30; if it leaves at 80, they move by -20. With keepLength none
            // moves.
            const int later = keepLength ? 0 : SnapTimeToFrame(leavesAt(clip) - former);  // with their keys
            track.ForEachClip([&](MXclip& other) {
                // Clips that left at the former time or before it lie in front and stay. The times
                // are read as they are now, so the shifts of several selected clips add up.
                if (&other == &clip || leavesAt(other) <= former) return;
                other.globstart += later;
                other.globend += later;
            });
        });
        if (!found) return;
        // Only after all clips have moved, since transitions found earlier would be out of date.
        track.FindTransitions(false, true);
        mixer.SetDirty(track.tracktype == kTransitionTrack);
    });
}

// ---- Transitions

bool OptimizeTransitions(MixerMain& editor, bool selectedOnly) {
    if (!AskTransitionSearch(transitionSearch)) return false;
    bool isPossible = true, isChanged = false, areClipsCut = false;
    {
        // The block ends the wait cursor before a message may appear.
        const WaitCursor wait;
        ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
            // Two ways to choose: with selectedOnly, each transition track is visited and the test
            // below picks transitions; without it, only selected tracks are, with all their
            // transitions.
            if (track.tracktype != kTransitionTrack || (!selectedOnly && !track.selected)) return;
            const SearchOutcome outcome = track.Optimize(transitionSearch, [&](const MXclip& clip) {
                return !selectedOnly || clip.transitionSelected;
            });
            // One refusal on any track makes the whole result false, even if other tracks were
            // changed and marked dirty.
            isPossible = isPossible && outcome != SearchOutcome::Refused;
            areClipsCut = areClipsCut || outcome == SearchOutcome::ClipsCut;
            if (track.GetTransitions().empty()) return;
            mixer.SetDirty(true);
            isChanged = true;
        });
    }
    // A refusal takes precedence: if one track was refused and another had clips cut, only the
    // refusal is reported.
    if (!isPossible || areClipsCut)
        ShowResourceMessage(isPossible ? text::ClipsWereCut : text::TransitionLacksMotion, true);
    return isPossible && isChanged;
}

// ---- Into the rig's own keys

bool CopySelectedClipSourceToKavel(MixerMain& editor) {
    const EditorPlace place = FindSelectedClip(editor);
    // The count comes first, so the mixer isn't read when nothing is selected.
    if (CountSelectedClips(editor) != 1 || place.mixer->IsTavoMixer()) return false;
    place.mixer->CopyClipSourceToKavel(place.clip);
    return true;
}

}  // namespace kavel
