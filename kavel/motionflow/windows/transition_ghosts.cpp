// Two ghosts in the viewports: the clips that the edited transition blends, each in its own posture, where
// the active script plays it.
#include <string>

#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/footsteps/leg_state_texts.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/edited_clips.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/range_preview.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

Matrix3 GetScriptItemTransform(const ScriptItem& item) {
    return GetClipPlacement(item.clipStartPos, item.heading, item.startPos, item.strides, item.strides);
}

// The transition whose postures can be shown now; null without one.
const Transition* FindGhostTransition(MoFlow& flow) {
    // Ghosts stand where the active script places its clips, so they need a flow in motion flow
    // mode with a script and no editing under way.
    if (!flow.master || !flow.master->modes.motionFlowMode || flow.editing || !flow.activeScript)
        return nullptr;
    return GetTransitionEditor().item >= 0 ? GetEditedTransition(flow) : nullptr;
}

// Changes the clip's current time along with its posture, so callers hold a KeptClipPoses while
// they use it.
const SkeletonRecord& Pose(Snippet& clip, int frame) {
    SkeletonRecord& posture = PoseWholeMotion(*clip.motion, frame);
    RunForwardKinematics(posture, true);
    clip.currentTime = frame;
    return posture;
}

template <class Action>
void ForEachGhost(MoFlow& flow, const Transition& transition, Action action) {
    const TransitionEditor& editor = GetTransitionEditor();
    const std::vector<ScriptItem>& items = flow.activeScript->items;
    Snippet* clips[] = {transition.fromSnippet, transition.toSnippet};
    for (int i = 0; i < 2; ++i) {
        const TransitionEditor::Ghost& ghost = editor.ghosts[i];
        // The first ghost belongs to the item that is left and the second to the one after it:
        // with ghostItem 2, these are items 2 and 3.
        const int item = editor.ghostItem + i;
        if (ghost.frame == -1 || !ghost.isReached || !clips[i] || !clips[i]->motion) continue;
        // The script may have changed since ghostItem was set, so a ghost is skipped unless the
        // item still plays its clip.
        if (item < 0 || item >= int(items.size()) || items[item].snippet != clips[i]) continue;
        Matrix3 world;
        Matrix4ToMatrix3SwapYZ(flow.master->records.record->rootMatrix, world);
        action(i, *clips[i], ghost.frame, GetScriptItemTransform(items[item]) * world);
    }
}

}  // namespace

void UpdateGhostReach(MoFlow& flow) {
    const Transition* transition = FindGhostTransition(flow);
    if (!transition) return;
    TransitionEditor::Ghost* ghosts = GetTransitionEditor().ghosts;
    for (int i = 0; i < int(flow.activeScript->items.size()); ++i) {
        const Snippet* clip = flow.activeScript->items[i].snippet;
        const bool isPlayed = clip && clip->fileName && clip->active;
        const bool isHere = flow.activeScript->GetTransitionFrom(i) == transition;
        // Goes past items that play and lead elsewhere, and stops at the first that either leads
        // into this transition or cannot play. If the second of three items is inactive, a
        // transition from the third is not reached.
        if (isPlayed && !isHere) continue;
        ghosts[0].isReached = isHere;
        // The clip that is entered also needs the item before it to play, whereas the one that is
        // left can be shown without that.
        ghosts[1].isReached = isHere && isPlayed;
        return;
    }
}

void FollowTime(MoFlow& flow, int t) {
    const Transition* transition = FindGhostTransition(flow);
    if (!transition || !transition->active) return;
    TransitionEditor& editor = GetTransitionEditor();
    const ScriptMoment at = FindScriptMoment(*flow.activeScript, t);
    // Compares the transition and not the item, because the script may play the same transition at
    // several places.
    const bool plays = at.transition && flow.activeScript->GetTransitionFrom(at.item) == transition;
    const int times[] = {plays ? at.fromTime : -1, plays ? at.toTime : -1};
    for (int i = 0; i < 2; ++i)
        if (editor.ghosts[i].follows) editor.ghosts[i].frame = times[i];
    // Outside the transition, ghosts with a chosen frame still need a place, and they get that of
    // the edited item.
    editor.ghostItem = plays ? at.item : editor.item;
}

void MoFlow::UpdateGhosts(int t) {
    const Transition* transition = FindGhostTransition(*this);
    if (!transition || !transition->active) return;
    TransitionEditor::Ghost* ghosts = GetTransitionEditor().ghosts;
    // Remembered before both are attached again. A redraw is asked for only when this displaces a
    // frame that the user had chosen.
    const bool followed = ghosts[0].follows && ghosts[1].follows;
    ghosts[0].follows = ghosts[1].follows = true;
    FollowTime(*this, t);
    ShowGhostFrames(*this);
    ShowGhostLegStates(*this);
    if (!followed) RedrawNow();
}

int MoFlow::DrawTransitionGhosts(int t, ViewExp* view) {
    const Transition* transition = FindGhostTransition(*this);
    if (!ShowTransitionDisplay || !transition || !transition->active) return 0;
    FollowTime(*this, t);
    // Drawing poses the clips at the ghosts' frames, so their own poses are kept for as long as
    // this lives.
    const KeptClipPoses poses(Clips());
    ForEachGhost(*this, *transition, [&](int i, Snippet& clip, int frame, const Matrix3& transform) {
        const SkeletonRecord& posture = Pose(clip, frame);
        // Yellow for the clip that is left, red for the one that is entered.
        const Point3 colour = i == 0 ? Point3(1, 1, 0) : Point3(1, 0, 0);
        GraphicsWindow& window = *view->Graphics();
        window.SetLineColour(colour.x, colour.y, colour.z);
        window.SetTransform(transform);
        Box3 unused;
        DrawPosture(posture, &window, unused, transform, colour);
    });
    return 1;
}

void MoFlow::GetTransitionGhostBounds(Box3& box) {
    const Transition* transition = FindGhostTransition(*this);
    if (!transition) return;
    ForEachGhost(*this, *transition, [&](int, const Snippet& clip, int, const Matrix3& transform) {
        // Without a graphics window nothing is drawn and only the box grows. The posture is taken
        // as it stands, without posing the clip at the ghost's frame.
        DrawPosture(GetTopLayer(*clip.motion), nullptr, box, transform, Point3());
    });
}

void ShowGhostLegStates(MoFlow& flow) {
    constexpr int kFields[] = {transition_editor::LegsOfFrom, transition_editor::LegsOfTo};
    const TransitionEditor& editor = GetTransitionEditor();
    const Transition* transition = GetEditedTransition(flow);
    if (!editor.window || !transition) return;
    const KeptClipPoses poses(flow.Clips());
    Snippet* clips[] = {transition->fromSnippet, transition->toSnippet};
    for (int i = 0; i < 2; ++i) {
        std::string text;
        if (editor.ghosts[i].frame >= 0 && clips[i] && clips[i]->motion) {
            // The leg states are read from the motion, so it has to be posed at the ghost's frame
            // first.
            Pose(*clips[i], editor.ghosts[i].frame);
            const LegStateTexts legs = FormatLegStateTexts(*clips[i]->motion, false, false, false);
            text = legs.left + "   " + legs.right;
        }
        // Written even when empty, which clears the text of a ghost that no longer has a frame.
        ShowText(editor.window, kFields[i], text.c_str());
    }
}

}  // namespace kavel
