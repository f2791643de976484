// The postures that a transition of a mix blends, drawn beside the rig.
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/leg_state_texts.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/range_preview.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

// Poses a private copy of each of a transition's two clips, then draws it, measures it or reads
// its leg states. ForEachGhost does the work that drawing and bounds share: it picks the time for
// each ghost, poses it and hands the posture with its transform to a callback. The ghosts array
// carries copies, times and postures from one call to the next, so code that poses a ghost must
// keep isPosed and poseTime in step with it. For a mixer without a master no ghost reaches the
// viewports and no owner is told.
const KavMaster* MasterOf(const EditorPlace& at) {
    const auto* mixer = dynamic_cast<const Mixer*>(at.mixer);
    return mixer ? mixer->master : nullptr;
}

}  // namespace

Matrix3 ClipPlacementMatrix(const MXclip& clip) {
    return GetClipPlacement(clip.entryPosition, clip.headingOffset, clip.pathOffset);
}

void MixTransitionEditor::PrepareGhosts(const EditorPlace& at) {
    const MXclip* clips[] = {at.clip, at.next};
    for (int i = 0; i < 2; ++i) {
        Ghost& ghost = ghosts[i];
        const SkeletonRecord* motion = clips[i]->IsPlayable() ? &clips[i]->Motion() : nullptr;
        // The copy is remembered by the address of its source. A clip that can't play leaves its
        // ghost as it was, so callers have to test IsPlayable before they use the pose.
        if (!motion || ghost.motion == motion) continue;
        ghost.motion = motion;
        ghost.isPosed = false;
        CopyAllLayers(*ghost.pose, *motion);
    }
}

// A clip that doesn't play on during the transition holds the frame at which this begins, or ends.
template <class Action>
void MixTransitionEditor::ForEachGhost(const EditorPlace& at, int t, Action action) {
    const KavMaster* master = MasterOf(at);
    if (!master || !master->records.record || !at.clip->IsPlayable() || !at.next->IsPlayable()) return;
    PrepareGhosts(at);
    const ClipTransitionTimes times(*at.clip, *at.next);
    const bool isRunning = t >= times.start && t <= times.start + times.length;
    MXclip* clips[] = {at.clip, at.next};
    const bool plays[] = {at.clip->transRolling != 0, at.next->prevTransRolling != 0};
    const int held[] = {times.fromStart, times.toEnd};
    // The first ghost is shown until the transition ends, the second from where it begins. With
    // start 200 and length 100, both can appear from 200 to 300, ends included.
    const bool isShown[] = {t <= times.start + times.length, t >= times.start};
    Matrix3 world;
    Matrix4ToMatrix3SwapYZ(master->records.record->rootMatrix, world);
    for (int i = 0; i < 2; ++i) {
        Ghost& ghost = ghosts[i];
        MXclip& clip = *clips[i];
        // A ghost that doesn't follow the scene keeps its own time. For one that does, t = 250 and
        // globstart = 100 give 150. ShowLegStates later reads what is left here.
        if (ghost.follows) ghost.time = t - clip.globstart;
        const bool isInside = ghost.time >= 0 && ghost.time <= clip.globend - clip.globstart;
        if (!isShown[i] || (!isInside && !isRunning)) continue;
        // Outside its clip a ghost falls back on the trimmed end of the first clip or the trimmed
        // start of the second. This is reached only while the transition runs; otherwise the ghost
        // was skipped above.
        int time = isInside ? clip.GlobalToSourceTime(clip.globstart + ghost.time).time
                            : (i == 0 ? clip.trimend : clip.trimstart);
        if (isRunning && !plays[i]) time = held[i];
        // Posing is skipped if the copy already stands at this source time.
        if (!ghost.isPosed || ghost.poseTime != time) PoseWholeMotion(*ghost.pose, time);
        ghost.poseTime = time;
        ghost.isPosed = true;
        SkeletonRecord& posture = GetTopLayer(*ghost.pose);
        RunForwardKinematics(posture, true);
        action(i, posture, ClipPlacementMatrix(clip) * world);
    }
}

int MixTransitionEditor::DrawGhosts(const BaseMixer& mixer, int t, ViewExp& view) {
    if (!window || !ShowTransitionDisplay) return 0;
    const EditorPlace at = Shown();
    if (at.mixer != &mixer) return 0;
    ForEachGhost(at, t, [&](int i, const SkeletonRecord& pose, const Matrix3& transform) {
        const Point3 colour = i == 0 ? Point3(1, 1, 0) : Point3(1, 0, 0);
        GraphicsWindow& graphics = *view.Graphics();
        graphics.SetLineColour(colour.x, colour.y, colour.z);
        graphics.SetTransform(transform);
        // DrawPosture takes a box as well, which isn't needed when drawing.
        Box3 unused;
        DrawPosture(pose, &graphics, unused, transform, colour);
    });
    return 1;
}

void MixTransitionEditor::GetGhostBounds(const BaseMixer& mixer, Box3& box) {
    if (!window) return;
    const EditorPlace at = Shown();
    if (at.mixer != &mixer) return;
    ForEachGhost(at, GetCOREInterface()->GetTime(),
                 [&](int, const SkeletonRecord& pose, const Matrix3& transform) {
                     // Without graphics DrawPosture has only the box to work on, so the colour
                     // doesn't matter.
                     DrawPosture(pose, nullptr, box, transform, Point3());
                 });
}

int BaseMixer::DisplayTransitionGhosts(int t, ViewExp& view) {
    return GetMixTransitionEditor().DrawGhosts(*this, t, view);
}

void BaseMixer::GetTransitionGhostsBox(Box3& box) {
    GetMixTransitionEditor().GetGhostBounds(*this, box);
}

void MixTransitionEditor::NotifyOwner(const EditorPlace& at) {
    if (!MasterOf(at)) return;
    // MasterOf has already found by dynamic_cast that this is a Mixer, so the static_cast holds.
    TellCentreOfMassChanged(*static_cast<Mixer*>(at.mixer)->master);
    RedrawNow();
}

void MixTransitionEditor::ShowLegStates(const EditorPlace& at) {
    constexpr int kFields[] = {transition_editor::LegsOfFrom, transition_editor::LegsOfTo};
    PrepareGhosts(at);
    MXclip* clips[] = {at.clip, at.next};
    for (int i = 0; i < 2; ++i) {
        // Stays empty for a clip that can't play or a time outside it, which clears the field.
        std::string text;
        Ghost& ghost = ghosts[i];
        const bool isInside = ghost.time >= 0 && ghost.time <= clips[i]->globend - clips[i]->globstart;
        if (clips[i]->IsPlayable() && isInside) {
            PoseWholeMotion(*ghost.pose, clips[i]->GlobalToSourceTime(clips[i]->globstart + ghost.time).time);
            // poseTime isn't updated here, so the pose is marked as stale. Otherwise, after a
            // drawing at 40 and leg states at 55, the next drawing at 40 would show the posture of
            // 55.
            ghost.isPosed = false;
            const LegStateTexts legs = FormatLegStateTexts(*ghost.pose, false, false, false);
            text = legs.left + "   " + legs.right;
        }
        ShowText(window, kFields[i], text.c_str());
    }
}

}  // namespace kavel
