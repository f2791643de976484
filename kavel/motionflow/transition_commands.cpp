/*
 * Runs the commands that search, create and check transitions between the clips of a flow. A
 * search goes from the selected transitions through OptimizeTransition, which lets the source clip
 * find the points and then stores them in the current alternative. Two checks apply similar rules:
 * CheckTransitions reports on a whole flow and changes nothing, while ValidateTransition decides
 * on one transition and may let the user overrule it. The commands that change the flow open a
 * FlowEdit first and accept it at the end.
 */
#include "kavel/motionflow/transition_commands.h"

#include <string>

#include "kavel/mixer/resources.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/motionflow/windows/graph_view.h"
#include "kavel/motionflow/windows/transition_search_dialog.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/progress.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

std::string Frames(int t) {
    return std::to_string(t / GetTicksPerFrame());
}

int Show(const std::string& text, const std::string& title, unsigned flags) {
    return MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), title.c_str(), flags);
}

// The pointers hold as long as the clips keep these transitions, so a caller that lets messages
// run must go by id.
std::vector<Transition*> SelectedTransitions(MoFlow& flow) {
    std::vector<Transition*> selected;
    for (const auto& clip : flow.Clips())
        for (const auto& transition : clip->transitions)
            if (transition->selected) selected.push_back(transition.get());
    return selected;
}

}  // namespace

bool OptimizeTransition(Transition& transition) {
    Snippet *source = transition.fromSnippet, *destination = transition.toSnippet;
    if (!source || !destination) return false;
    const TransitionSearchSettings& settings = transitionSearchSettings;
    const float cost = source->ComputeOptimalTransitionPoints(
        settings.searchEntireClip, settings.preferredLength, settings.rangeBefore, settings.rangeAfter,
        &transition, source, destination);
    // A negative cost means that a file or motion is missing. The points were not touched then, so
    // nothing is stored.
    if (cost < 0) return false;
    transition.TransitionToInfo(transition.currentTranInfo);
    // Assigning a TranInfo leaves out the cost, so it is set here both in the transition and in
    // its alternative. A cost of 0 leaves the former one in place.
    if (cost > 0) transition.cost = transition.tranInfos[transition.currentTranInfo].cost = float(int(cost));
    return true;
}

void OptimizeSelectedTransitions(MoFlow& flow) {
    if (SelectedTransitions(flow).empty() || !AskTransitionSearch(transitionSearchSettings)) return;
    static bool isRunning = false;  // the user goes on working while messages are delivered
    if (isRunning) return;
    isRunning = true;
    FlowEdit step(flow);
    Interface* host = GetCOREInterface();
    ShowPromptString(text::WorkingOnClips, host, false);
    ShowGraphProgress(0);
    // Messages run between two searches, and the user may delete a transition meanwhile. Ids are
    // looked up again in each round and a lost one is passed over, where a kept pointer would
    // dangle.
    std::vector<int> ids;
    for (const Transition* transition : SelectedTransitions(flow)) ids.push_back(transition->id);
    const FlowReference rig(flow);
    WindowsMessageFilter messages;
    for (std::size_t i = 0; i < ids.size() && rig.Get() && !messages.Aborted(); ++i) {
        Transition* transition = flow.Clips().GetTransitionById(ids[i]);
        if (transition && OptimizeTransition(*transition)) ShowChangedScript(flow);
        ShowGraphProgress(int((i + 1) * 100 / ids.size()));
        messages.Run();
    }
    host->PopPrompt();
    ShowGraphProgress(-1);
    isRunning = false;
    // The rig may have gone while messages ran, and the flow must not be touched then. After an
    // abort it is still there, so what was found up to that point is accepted as one step.
    if (!rig.Get()) return;
    step.Accept(text::OptimiseTransitions);
    flow.RefreshDialogs();
}

void CreateTransitionsBetweenSelected(MoFlow& flow) {
    if (flow.NumSelSnippets() == 0) return;
    const int answer = Show(GetText(text::CreateBetweenSelectedClips) + "\n" + GetText(text::AlsoIntoItself),
                            GetText(text::Title), MB_YESNOCANCEL | MB_ICONQUESTION);
    if (answer == IDCANCEL) return;
    FlowEdit step(flow);
    bool isAnyNew = false;
    for (const auto& from : flow.Clips())
        for (const auto& to : flow.Clips()) {
            if (!flow.IsSnippetSelected(from.get()) || !flow.IsSnippetSelected(to.get())) continue;
            // Pairs have a direction: for clips A and B, No gives A to B and B to A, and Yes adds
            // A to A and B to B. Pairs that already have a transition are passed over.
            if ((from == to && answer != IDYES) || from->GetTransitionTo(to.get())) continue;
            from->AddTransition(to.get(), 1);
            isAnyNew = true;
        }
    if (!isAnyNew) return;
    step.Accept(text::CreateTransitions);
    flow.UpdateGraph();
    flow.RefreshRolloutButtons();
}

// A transition must end before its clip does, and before the next one leaves the clip.
void CheckTransitions(MoFlow& flow) {
    constexpr unsigned kFlags = MB_OK | MB_ICONINFORMATION;
    bool isTold = false;
    const auto tellPastEnd = [&](const Snippet& from, const Snippet& to, const Snippet& clip, int start,
                                 int length) {
        // Ending exactly with the clip is allowed: 90 + 10 fits an end of 100, 90 + 11 is told.
        if (start + length <= clip.end) return;
        Show(GetText(text::TransitionTooLong, {from.clipName, to.clipName, clip.clipName, Frames(start),
                                               Frames(length), clip.clipName, Frames(clip.end)}),
             GetText(text::Title), kFlags);
        isTold = true;
    };
    for (const auto& clip : flow.Clips()) {
        const Transition* earliest = nullptr;
        for (const auto& leaving : clip->transitions) {
            if (!leaving->toSnippet) continue;
            tellPastEnd(*clip, *leaving->toSnippet, *clip, leaving->sourceStart, leaving->length);
            if (!earliest || leaving->sourceStart < earliest->sourceStart) earliest = leaving.get();
        }
        std::string overlaps;
        for (const auto& other : flow.Clips())
            for (const auto& entering : other->transitions) {
                if (entering->toSnippet != clip.get()) continue;
                tellPastEnd(*other, *clip, *clip, entering->destStart, entering->length);
                // The earliest leaving transition sets the strictest limit. If it leaves at frame
                // 30, one that enters at 10 and blends for 25 ends at 35 and is listed. Ending at
                // 30 passes here, though ValidateTransition objects to it.
                if (earliest && entering->destStart + entering->length > earliest->sourceStart)
                    overlaps += GetText(text::FromClip) + " " + other->clipName + "\n";
            }
        // Without a leaving transition nothing was listed, so earliest is not null below.
        if (overlaps.empty()) continue;
        Show(GetText(text::TransitionsOverlapFirst, {clip->clipName, earliest->toSnippet->clipName}) + "\n" +
                 overlaps,
             GetText(text::Title), kFlags);
        isTold = true;
    }
    if (!isTold) Show(GetText(text::AllTransitionsFit), GetText(text::Title), kFlags);
}

// Gives 1 to keep the transition and 0 to refuse it. Without ask the first breach refuses it; with
// ask the user is questioned about one breach after another, and the first No ends the matter.
int MoFlow::ValidateTransition(const Transition& transition, bool ask) {
    const Snippet *source = transition.fromSnippet, *destination = transition.toSnippet;
    if (!source || !destination) return 1;
    const std::string title = source->clipName + "->" + destination->clipName;
    const auto isAccepted = [&](const std::string& text) {
        return ask && Show(text, title, MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2) == IDYES;
    };
    const auto pastEnd = [&](int text, const Snippet& clip, int start) {
        return GetText(text) + "\n" + clip.clipName + " start: " + Frames(start) +
               " + trans length: " + Frames(transition.length) + "  >  " + clip.clipName +
               " length: " + Frames(clip.end) + "\n" + GetText(text::KeepItSo);
    };
    const auto overlap = [](const Transition& other) {
        const auto name = [](const Snippet* clip) { return clip ? clip->clipName : std::string(); };
        return GetText(text::OverlapsTransition, {name(other.fromSnippet), name(other.toSnippet)});
    };
    if (transition.sourceStart + transition.length > source->end) {
        // A blend of one frame at most that starts at the very end of the source is taken as it
        // is, and the later checks are skipped.
        if (transition.sourceStart == source->end && transition.length <= GetTicksPerFrame()) return 1;
        if (!isAccepted(pastEnd(text::GoesOnBehindLeftClip, *source, transition.sourceStart))) return 0;
    }
    const int entered = transition.destStart + transition.length;
    if (entered > destination->end &&
        !isAccepted(pastEnd(text::GoesOnBehindEnteredClip, *destination, transition.destStart)))
        return 0;
    // entered is where the blend ends in the destination. A transition that leaves at that very
    // time counts as an overlap.
    for (const auto& next : destination->transitions)
        if (next->sourceStart <= entered && !isAccepted(overlap(*next))) return 0;
    for (const auto& clip : Clips())
        for (const auto& former : clip->transitions)
            if (former->toSnippet == source && former->destStart + former->length >= transition.sourceStart &&
                !isAccepted(overlap(*former)))
                return 0;
    return 1;
}

}  // namespace kavel
