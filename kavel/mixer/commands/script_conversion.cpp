// A script of a motion flow becomes clips on a track, at the same times and with the same transitions.
#include "kavel/mixer/commands/script_conversion.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/edited_clips.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_ground.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

void TellNoScript(const KavMaster& master) {
    MessageBox(GetCOREInterface()->MainWindow(),
               GetText(text::NoScriptForClips, {const_cast<KavMaster&>(master).GetRootName()}).c_str(),
               LoadResourceCStr(text::Title).Data(), MB_OK | MB_ICONINFORMATION);
}

// Checks each join between neighbours, so a script with fewer than two items passes. A join
// without a transition fails.
bool AreTransitionsValid(MoFlow& flow, const Script& script) {
    for (int i = 0; i + 1 < int(script.items.size()); ++i) {
        const Transition* transition = script.GetTransitionFrom(i);
        if (!transition) return false;
        // InfoToTransition is called on a copy, which leaves the transition in the flow as it is.
        Transition played;
        played = *transition;
        played.InfoToTransition(script.items[i].tranIndex);
        if (!flow.ValidateTransition(played, false)) return false;
    }
    return true;
}

// Where the script plays it, and how that goes over from the clip before and into the next.
void PlaceClip(MXclip& clip, const ScriptSegment& played, MXclip* left, const TranInfo* before) {
    // Only the first clip is trimmed at its start and only the last at its end as the script plays
    // them. The limits keep at least one tick between trimstart and trimend.
    if (!left) clip.trimstart = std::clamp(played.start, clip.orgstart, clip.orgend - 1);
    if (!played.next) clip.trimend = std::clamp(played.clip->end, clip.trimstart + 1, clip.orgend);
    // The scene time at which the transition begins. A clip with a left neighbour must come with
    // the transition before it.
    const int join = left ? left->GlobalInpoint() : played.sceneTime;
    // A held frame is the clip's first: it begins when the transition is over.
    const bool isHeld = left && !before->destState;
    if (isHeld) clip.trimstart = std::clamp(before->destStart, clip.orgstart, clip.trimend - 1);
    // With join 1000, length 800 and destStart 300, a moving clip with trimstart 0 starts at 700,
    // so its tick 300 falls on 1000. A held one has trimstart 300 and starts at 1800.
    clip.globstart =
        left ? join + (isHeld ? before->length : 0) - (before->destStart - clip.trimstart) : join;
    clip.globend = clip.globstart + std::max(clip.trimend - clip.trimstart, 1);
    // Comes before the script's own values, which then replace the defaults where there is a
    // neighbour.
    clip.SetDefaultTransitions();
    if (left) {
        // The last frame of a script's transition shows the next clip alone.
        const int last = std::min(before->length, GetTicksPerFrame());
        // Counted from the clip's start. With join 1000, length 800, 160 ticks per frame and
        // globstart 700 this gives 940. A transition shorter than a frame ends at the join.
        clip.prevTransOutpt = join + before->length - last - clip.globstart;
        clip.prevTransRolling = before->destState;
    }
    const TranInfo* after = played.next;
    if (!after) return;
    // Also counted from the clip's start. The next clip asks for this one's GlobalInpoint, so
    // clips must be placed from left to right.
    clip.transInpt = after->sourceStart - clip.trimstart;
    clip.transRolling = after->sourceState;
    clip.transEasein = after->easeFrom;
    clip.transEaseout = after->easeTo;
    clip.transAngle = after->angle;
    clip.transFocus = after->focus;
}

}  // namespace

// The selection, the script and its transitions are checked before ClearClips, so a refusal by any
// of these checks leaves the track as it was.
bool ConvertScriptToClips(MixerMain& editor) {
    const EditorPlace place = FindSelectedTrack(editor);
    auto* mixer = dynamic_cast<Mixer*>(place.mixer);
    if (!mixer || !mixer->master) return false;
    MoFlow& flow = *mixer->master->sources.moflow;
    if (!flow.GetActiveScript()) {
        TellNoScript(*mixer->master);
        return false;
    }
    Script* script = flow.PickScript(editor.windows.window);
    if (!script) return false;
    if (!AreTransitionsValid(flow, *script)) {
        ShowResourceMessage(text::TransitionNotValid, 1);
        return false;
    }
    if (place.track->tracktype != kTransitionTrack) place.track->SetTrackType(kTransitionTrack);
    place.track->ClearClips();
    {
        const WaitCursor wait;
        const KeptClipPoses poses(flow.Clips());
        const bool hasHeights = StaysOnStairs(*script);
        MXclip* left = nullptr;
        const TranInfo* before = nullptr;
        // The transition is taken from the segment before the walk moves on, so before and left
        // belong to the same clip.
        for (ScriptWalk walk(*script); walk.Next(); before = walk.Segment().next) {
            const ScriptSegment& played = walk.Segment();
            const std::shared_ptr<RsvrClip> source = GetReservoir().FindOrAddMotionSource(
                played.clip->fileName, *mixer->Figure(), ClipLoadOptions(), AskUser);
            if (!source) return false;
            auto clip = std::make_unique<MXclip>(mixer);
            clip->SetSource(source, 0);
            PlaceClip(*clip, played, left, before);
            clip->preserveHeight = hasHeights ? 2 : 0;
            // The clip is owned by its row after the move below. The plain pointer stays good,
            // because the row holds pointers and not the clips themselves.
            left = clip.get();
            // Neighbours go to different rows, so they can overlap while one goes over into the
            // next: items 0 and 2 to row A, 1 and 3 to row B. The list of transitions keeps the
            // order of play.
            const bool isFirstRow = played.item % 2 == 0;
            place.track->transitions.push_back({clip.get(), isFirstRow ? IMXtrack::RowA : IMXtrack::RowB});
            (isFirstRow ? place.track->rowA : place.track->rowB).push_back(std::move(clip));
        }
    }
    WarnModifiedClips(flow.Clips());  // the mixer plays their files
    // Runs once all clips are placed, since an overlap within a row shows only then.
    if (place.track->ResolveOverlaps()) ShowResourceMessage(text::OverlappingClipsCut, 1);
    mixer->SetDirty(true);
    return true;
}

}  // namespace kavel
