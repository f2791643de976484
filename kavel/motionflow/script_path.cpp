// The way of a rig through its active script, frame by frame: where each clip lies on it, and how it is
// turned. It is worked out anew as soon as anything that it was worked out from has changed.
#include "kavel/motionflow/script_path.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/redirected_path.h"
#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/motionflow/edited_clips.h"
#include "kavel/motionflow/fingerprint.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_ground.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// So that the rig looks the same way in both clips where the one goes over into the other.
void TurnNextItem(const ScriptItem& item, const TranInfo& way, ScriptItem& next) {
    const ClipMoment from = {item.snippet->motion.get(), GetOutgoingTime(way, 0), 0, item.heading};
    const ClipMoment to = {next.snippet->motion.get(), GetIncomingTime(way, 0), 0, 0};
    next.heading = ComputeTransitionHeading(from, to, way.angle);
}

void ComputeItemHeadings(Script& script) {
    for (ScriptItem& item : script.items) item.heading = script.startRot * kRadiansPerDegree;
    for (ScriptWalk walk(script); walk.Next();) {
        const ScriptSegment& segment = walk.Segment();
        if (!segment.next) return;
        TurnNextItem(script.items[segment.item], *segment.next, script.items[segment.item + 1]);
    }
}

// A clip lies so that its own way runs along the path while it plays alone.
void StoreItemPlacement(ScriptItem& item, const SkeletonRecord& record, const ClipMoment& moment) {
    const ClipStep step = GetClipStep(moment);
    item.strides = moment.strides;
    for (int i : {0, 2}) {
        item.clipStartPos[i] = step.position[i];
        item.startPos[i] = record.horizontalCurrent.position[i] - step.position[i];
    }
}

void RecordFootPlantTimes(ScriptItem& item, const std::array<bool, 2>& stands, int t) {
    for (int foot = 0; foot < 2; ++foot) {
        if (stands[foot]) {
            if (item.footPlantStart[foot] == -1) item.footPlantStart[foot] = t;
        } else if (item.footPlantStart[foot] != -1 && item.footPlantEnd[foot] == -1) {
            item.footPlantEnd[foot] = t;
        }
    }
}

BlendedClips GetBlendedClips(const Script& script, const ScriptMoment& at, float strides) {
    const int frame = GetTicksPerFrame(), entered = at.transition ? at.nextItem : at.item;
    return {{at.from->motion.get(), at.fromTime, at.fromTime - frame, script.items[at.item].heading, strides},
            {at.to->motion.get(), at.toTime, at.toTime - frame, script.items[entered].heading, strides},
            GetTransitionWeight(at)};
}

void StepAlongScript(Script& script, SkeletonRecord& record, int t, float strides, ClipFeet& clipFeet) {
    const ScriptMoment at = FindScriptMoment(script, t);
    if (at.item < 0) return;
    const auto [from, to, weight] = GetBlendedClips(script, at, strides);
    const int frame = (t - script.startFrame) / GetTicksPerFrame();
    IntegrateFlowStep(record, frame, from, to, weight);
    record.flowPath[frame].position.y = GetGroundAt(script, at) - script.startPos.z;
    if (weight > 0 && weight < 1) {
        const ScriptMoment last = FindScriptMoment(script, t - GetTicksPerFrame());
        const BlendedClips before = GetBlendedClips(script, last, strides);
        RecordFootPlantTimes(script.items[at.item], GetPlantedFeet(clipFeet, before, {from, to, weight}), t);
    }
    if (at.plays) StoreItemPlacement(script.items[at.item], record, to);
}

// Clips of a shared flow stride as its figure does, and the rig as far as its own legs reach.
float GetStrides(const MoFlow& flow, SkeletonRecord& rig) {
    const GlobalMoFlow* const shared = flow.sharedFlow;
    return shared ? ComputeLegLengths(rig) / ComputeLegLengths(*shared->figure) : 1;
}

// A foot that stands in both clips of a transition stays where it is: what lies behind moves back by its
// slide.
void KeepPlantedFeet(MoFlow& flow, Script& script, SkeletonRecord& record, std::size_t first,
                     ClipFeet& clipFeet) {
    const std::vector<TransitionFeet> transitions = flow.GetTransitionFeet();
    const float strides = GetStrides(flow, record);
    FlowPathShifts shifts(record);
    std::vector<FootSlide> slides;
    const auto frameAt = [&](int t) { return float(t - script.startFrame) / GetTicksPerFrame(); };
    const auto nextOf = [&](std::size_t i) {
        return i + 1 < transitions.size() ? transitions[i + 1].start
                                          : flow.GetEndFrame() + GetTicksPerFrame();
    };
    const auto held = std::make_shared<HeldFeet>();
    const auto former = std::exchange(script.heldFeet, nullptr);
    if (former && first > 0) {
        *held = *former;
        if (first < transitions.size())
            held->Trim(record.flowPath, int(frameAt(transitions[first].start)) + 1);
    }
    for (std::size_t i = first; i < transitions.size(); ++i) {
        const TransitionFeet& feet = transitions[i];
        const auto pose = [&](int t) { PoseAlongPath(flow, FindScriptMoment(script, t), record, false); };
        const auto clipsAt = [&](int t) {
            return GetBlendedClips(script, FindScriptMoment(script, t), strides);
        };
        shifts.Reach(feet.end - script.startFrame);
        const FootSlide& slide =
            slides.emplace_back(MeasureFootSlide(record, feet, nextOf(i), pose, clipsAt, clipFeet));
        const std::vector<Point>& offsets = slide.body;
        if (offsets.empty()) continue;
        shifts.Shift(feet.start - script.startFrame, offsets, slide.frame);
        for (std::size_t k = i + 1; k < script.items.size(); ++k) script.items[k].startPos += offsets.back();
    }
    shifts.Finish();
    for (std::size_t i = first; i < transitions.size(); ++i)
        held->Add(record.flowPath, slides[i - first], frameAt(transitions[i].start), frameAt(nextOf(i)), 0);
    script.heldFeet = held;
}

// Frame by frame from a time on. Transitions before the first one are known already.
void TravelOn(MoFlow& flow, int t, std::size_t firstTransition) {
    SkeletonRecord& record = *GetOwnRecord(*flow.master);
    Script& script = *flow.activeScript;
    const int end = flow.GetEndFrame();
    const float strides = GetStrides(flow, record);
    ClipFeet clipFeet;
    for (; t <= end; t += GetTicksPerFrame()) StepAlongScript(script, record, t, strides, clipFeet);
    AlignFlowSampleRotations(record);  // feet are measured between frames, too
    KeepPlantedFeet(flow, script, record, firstTransition, clipFeet);
    BuildClipPathFromSamples(record);
    ComputeFlowSampleOffsets(record, record.clipPath);
}

std::uint64_t GetPathSource(const Script* script, const SkeletonRecord& rig) {
    Fingerprint print;
    print.Add(GetTicksPerFrame());
    if (!script) return print.Value();
    print.Add(script->id);  // it keeps what was found out on the way
    print.Add(script->startPos.x, script->startPos.y, script->startPos.z, script->startRot,
              script->startFrame);
    print.Add(script->items.size());  // those behind the last one that plays have a time, too
    for (std::size_t i = 0; i < script->items.size(); ++i) {
        const Snippet* clip = script->items[i].snippet;
        if (!clip || !clip->IsUsable()) break;
        print.Add(clip->id, clip->start, clip->end, clip->motionId);
        if (const TranInfo* way = script->GetTranInfoFrom(int(i))) AddWay(print, *way);
    }
    AddBodyAndLegs(print, rig);
    return print.Value();
}

// What a path depends on of a posture.
std::uint64_t GetStance(const SkeletonRecord& record) {
    Fingerprint print;
    for (int i = 0; i < 16; ++i) print.Add(record.comMatrix[i]);
    for (const LimbRecord& leg : record.legs)
        for (int i = 0; i < 3; ++i) print.Add(leg.current.endPosition[i]);
    return print.Value();
}

}  // namespace

void TellPathChanged(KavMaster& rig) {
    TellMotionSourceChanged(rig);
}

bool MoFlow::IsPathCurrent() const {
    const SkeletonRecord* record = master ? GetOwnRecord(*master) : nullptr;
    // One that came with a scene waits for the clips.
    if (!record || editing || record->keepEditedFlowKeys) return true;
    return record->flowPathSource == GetPathSource(activeScript, *record) &&
           (!activeScript || activeScript->pathSource == record->flowPathSource);
}

// They stand as the rig's own motion begins, which may have changed since the clips were read.
void MoFlow::PosePartsWithoutKeys() {
    if (!master || !master->modes.motionFlowMode || editing) return;
    if (posedFor != ownPosture) PoseClipsAsOwnStart();
}

void MoFlow::PoseClipsAsOwnStart() {
    const AskedPlaces places;
    const auto start = std::make_shared<SkeletonRecord>(true, false);
    CopyOwnStart(*master, *start);
    if (places.WereKnown()) posedFor = ownPosture;
    ownStart = start;
    if (sharedFlow) return;
    for (const auto& clip : ownClips) {
        if (!clip->motion) continue;
        const std::uint64_t before = GetStance(*clip->motion);
        TakePostureWithoutKeys(*start, *clip->motion);
        if (GetStance(*clip->motion) != before) clip->motionId = NewRecordId();
    }
}

void MoFlow::UpdatePath() {
    PosePartsWithoutKeys();
    if (IsPathCurrent()) return;
    SkeletonRecord& record = *GetOwnRecord(*master);
    if (record.flowPathSource == GetPathSource(activeScript, record)) {
        // It came back by undo, as a crowd may have steered it. Only the script has to learn its places.
        const auto samples = record.flowPath;
        const HorizontalKeyList ofClips = record.clipPath, steered = record.redirectedPath;
        ComputePath();
        record.flowPath = samples;
        record.clipPath = ofClips;
        record.redirectedPath = steered;
    } else {
        ComputePath();
    }
    // A list of the items may ask before the rig is posed, which then still shows the former path.
    if (IsDrivenByMotionFlow(*master) && !master->evaluation.beingPosed) TellPathChanged(*master);
}

void MoFlow::UpdatePathForScene() {
    const bool plays = !master || master->modes.motionFlowMode || editing;
    if (!plays && ownClips.Count() > 0 && !GetOwnRecord(*master)->figureMode) PoseClipsAsOwnStart();
    UpdatePath();
}

void MoFlow::ShowChanges() {
    for (MoFlow* flow : Sharers()) {
        if (flow->IsPathCurrent() || !IsDrivenByMotionFlow(*flow->master)) continue;
        TellPathChanged(*flow->master);
    }
    UpdateScriptListBox(true, true);
}

void MoFlow::ComputePath() {
    if (!master || !master->records.record) return;
    ComputeItemStartTimes();
    if (editing) return;
    SkeletonRecord& record = *GetOwnRecord(*master);  // the mixer may show another one
    record.flowPathSource = GetPathSource(activeScript, record);
    record.flowPath.clear();
    if (activeScript) activeScript->pathSource = record.flowPathSource;
    if (!activeScript || activeScript->items.empty()) return;
    Script& script = *activeScript;
    {
        // A figure without keys stands as before: it isn't driven by its flow all the time.
        const KeptPosture shown(record);
        const KeptClipPoses poses(Clips());
        const Vec start = {script.startPos.x, script.startPos.z, -script.startPos.y};
        record.horizontalCurrent.position = start;
        for (ScriptItem& item : script.items) item.startPos = start;
        ComputeItemHeadings(script);
        LayItemsOnGround(script);
        TravelOn(*this, script.startFrame, 0);
    }
    // A path that came from a scene has its own places, and the times of this one.
    HorizontalKeyList& steered = record.redirectedPath;
    if (std::exchange(record.keepEditedFlowKeys, 0) &&
        steered.records.size() == record.clipPath.records.size()) {
        steered.track->keys = record.clipPath.track->keys;
        RebuildFlowSamplesFromPath(record);
    } else {
        steered.Assign(record.clipPath);
    }
    StampFlowSampleTimes(record);
}

void MoFlow::ComputeScriptAnimation() {
    PosePartsWithoutKeys();
    const SkeletonRecord* record = master ? GetOwnRecord(*master) : nullptr;
    const bool isSame = record && !record->keepEditedFlowKeys && IsPathCurrent();
    ComputePath();
    // A rig that moves as before keeps its pose, also one without keys.
    if (isSame || !master || !IsDrivenByMotionFlow(*master)) return;
    TellPathChanged(*master);
}

void MoFlow::ContinueScriptAnimation(int t) {
    SkeletonRecord& record = *master->records.record;
    Script& script = *activeScript;
    const std::size_t added = script.items.size() - 1;
    const std::size_t frame = std::size_t((t - script.startFrame) / GetTicksPerFrame());
    const TranInfo* way = added > 0 ? script.GetTranInfoFrom(int(added) - 1) : nullptr;
    if (!way || !script.items[added].snippet->IsUsable() || frame < 1 || frame > record.flowPath.size())
        return ComputeScriptAnimation();
    ScriptItem& item = script.items[added];
    item.startTime = t;
    LayNextItemOnGround(script, script.items[added - 1], *way, item);
    TurnNextItem(script.items[added - 1], *way, item);
    const FlowPathSample& before = record.flowPath[frame - 1];
    record.horizontalCurrent.position = Vec(before.position);
    record.turnCurrent.rotation = before.rotation;
    record.flowPath.resize(frame);
    TravelOn(*this, t, added - 1);
    record.redirectedPath.Assign(record.clipPath);
    StampFlowSampleTimes(record);
    record.flowPathSource = script.pathSource = GetPathSource(&script, record);
}

std::vector<TransitionFeet> MoFlow::GetTransitionFeet() const {
    std::vector<TransitionFeet> transitions;
    if (!activeScript) return transitions;
    const int frames = int(GetOwnRecord(*master)->flowPath.size());
    const int pathEnd = activeScript->startFrame + std::max(frames - 1, 0) * GetTicksPerFrame();
    for (ScriptWalk walk(*activeScript); walk.Next() && walk.Segment().next;) {
        const ScriptSegment& segment = walk.Segment();
        const TranInfo* const transition = segment.next;
        const ScriptItem& item = activeScript->items[segment.item];
        TransitionFeet& feet = transitions.emplace_back();
        feet.start = segment.sceneTime + segment.Length();
        // The last frame shows the next clip alone, unless that is still held.
        feet.end = feet.start + transition->length;
        if (transition->destState) feet.end = std::max(feet.end - GetTicksPerFrame(), feet.start);
        feet.end =
            std::min(feet.end, std::max(pathEnd, feet.start));  // a long one may last longer than the script
        std::copy_n(item.footPlantStart, 2, feet.plantStart);
        std::copy_n(item.footPlantEnd, 2, feet.plantEnd);
        feet.focus = transition->focus;
    }
    return transitions;
}

void MoFlow::ComputeAnimation(int, int useShared) {
    for (MoFlow* flow : Sharers())
        if (flow == this || useShared || !flow->IsPathCurrent()) flow->ComputeScriptAnimation();
    UpdateScriptListBox(true, true);
}

void MoFlow::MoveScriptStart(const Point3& delta) {
    if (!activeScript) return;
    activeScript->startPos = activeScript->startPos + delta;
    ComputeAnimation(1, 0);
}

void MoFlow::TurnScriptStart(float angle) {
    if (!activeScript) return;
    activeScript->startRot += angle / kRadiansPerDegree;
    ComputeAnimation(1, 0);
}

}  // namespace kavel
