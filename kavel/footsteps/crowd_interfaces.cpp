/*
 * Lets a crowd simulation steer a rig through two interfaces, which are created and deleted here
 * by id. Both hold the rig weakly; the larger one also reads and sets links and works on the rig's
 * path over the ground. InitializeFlow prepares a script, its transitions and the path samples on
 * which the flow methods then work frame by frame. When a way fails, GetBackTrackingFrame shortens
 * the script and names the time to resume from, and EndFlow writes the collected heights into the
 * path. The search state, crowdSearch, stands outside the objects, so rigs share it.
 */
#include "kavel/footsteps/crowd_interfaces.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/clips/redirected_path.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/crowd_choice.h"
#include "kavel/motionflow/crowd_paths.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/preferred_clips.h"
#include "kavel/motionflow/random_scripts.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

constexpr float kDegrees = 57.29578f;
// The answer of GetBackTrackingFrame when there is no script or no earlier clip with a transition
// left to try.
constexpr int kNoFrame = 1'000'000;

// What both interfaces do. Without its rig, which may be deleted before, nothing.
template <class Interface>
class RigInterface : public Interface {
  public:
    RigInterface(KavMaster& master, int part) : master(&master), part(part) {}

    // An interface made for one of the three tracks of the centre can move between them: 0 is
    // vertical, 1 horizontal, 2 turn. For other parts or indices the call changes nothing.
    void SetSubAnim(int i) override {
        constexpr int kTracks[] = {part::Vertical, part::Horizontal, part::Turn};
        const bool isCentre = std::find(std::begin(kTracks), std::end(kTracks), part) != std::end(kTracks);
        if (isCentre && i >= 0 && i < 3) part = kTracks[i];
    }
    // The switch stands outside this object and is set even when the rig is gone. Only the message
    // to the dependents needs the rig.
    void RemoveNonUniformScale(int on) override {
        removeNonUniformScale = on != 0;
        if (KavMaster* rig = Rig()) rig->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    }
    void BeginFigureMode(int withUndo) override {
        if (KavMaster* rig = Rig()) EnterFigureMode(*rig, withUndo != 0);
    }
    void EndFigureMode(int withUndo) override {
        if (KavMaster* rig = Rig()) ExitFigureMode(*rig, true, {.withUndo = withUndo != 0});
    }

  protected:
    // Null once the rig is deleted. Each method asks anew instead of keeping the pointer between
    // calls.
    KavMaster* Rig() const { return static_cast<KavMaster*>(master.Get()); }

  private:
    WeakReference master;
    int part;
};

using InternalKavel = RigInterface<IKavelExport>;

class OurInternalKavel : public RigInterface<IOurKavExport> {
  public:
    using RigInterface::RigInterface;

    ScaleValue GetKavelScale(int t, INode* node) override {
        return Rig() ? Rig()->GetKavelScale(t, node) : ScaleValue();
    }
    Point3 GetKavelPosition(int t, INode* node) override {
        Point3 position;
        if (KavMaster* rig = Rig()) GetNodeLinkPosition(*rig, position, t, node);
        return position;
    }
    Quat GetKavelRotation(int t, INode* node) override {
        Quat rotation;
        if (KavMaster* rig = Rig()) GetNodeLinkRotation(*rig, rotation, t, node);
        return rotation;
    }
    void SetKavelScale(const ScaleValue& factors, int t, INode* node) override {
        if (KavMaster* rig = Rig()) ScaleNode(*rig, factors.s, t, node);
    }
    void SetKavelPosition(const Point3& position, int t, INode* node) override {
        if (KavMaster* rig = Rig()) SetLimbOrComPosition(*rig, position, t, node);
    }
    void SetKavelRotation(const Quat& rotation, int t, INode* node, int apply) override {
        if (KavMaster* rig = Rig()) SetNodeRotation(*rig, rotation, t, node, apply != 0);
    }
    void ScaleKavel(float factor) override {
        if (KavMaster* rig = Rig()) RescaleFigure(*rig, factor, modeSwitches.ScaleStrideMode != 0);
    }
    // Without a rig the height is 1 and not 0, so that a caller can still divide by it.
    float GetHeight() override { return Rig() ? Rig()->GetHeight() : 1; }

    void GetVelocity(int t, Point3* velocity) override;
    void GetProjectedVel(int t, Point3* velocity) override;
    void SendDesiredProperties(int t, const Point3* position, const Point3* velocity, const Point3* target,
                               int useTarget, int stopAtTarget, int parameter, float distanceToTarget,
                               float speedFactor) override;
    void GetRedirectedVel(int t, Point3 desired, Point3* velocity, Point3* direction, int keepsStraight,
                          int turns) override;
    void SetAfterAvoidVel(int t, const Point3* velocity, Point3*, Point3*) override;
    void EndFlow(int) override;
    void InitializeFlow(const Point3* position, const Point3* direction, float* length, int,
                        int reuse) override;

    void FinishBacktrack() override { SetBacktracking(0); }
    void StartBacktrack() override {
        SetBacktracking(1);
        // The count belongs to the current path, while SetBacktracking empties the list of
        // explored paths. Both must start afresh, or branches tried in an earlier search would
        // count in this one.
        crowdSearch.path.explored = 0;
    }
    void FinishRetrace() override {
        if (SkeletonRecord* record = Record()) record->retrace = 0;
    }
    void StartRetrace() override {
        if (SkeletonRecord* record = Record()) record->retrace = 1;
    }
    void InitializeMoflowAnalysis() override;
    void GetBackTrackingFrame(int* t, int request) override;

    void GetPosition(int t, Point3* position) override;
    void SetFlowHeight(int t, float height) override;
    int IsReadyForCrowdComputation(int mode) override {
        return Rig() ? kavel::IsReadyForCrowdComputation(*Rig(), mode) : 0;
    }
    void SetStartFrame(int t) override {
        if (Script* script = ActiveScript()) script->startFrame = t;
    }
    // Resets the count alone; the list of explored paths stays as it is.
    void ClearPathsAhead() override { crowdSearch.path.explored = 0; }
    void SetDetourAngle(float degrees) override { crowdSearch.detourAngle = degrees; }

  private:
    SkeletonRecord* Record() const { return Rig() ? Rig()->records.record : nullptr; }
    // Takes it that a rig has its moflow; the script itself may be null, and callers check for
    // that.
    Script* ActiveScript() const { return Rig() ? Rig()->sources.moflow->activeScript : nullptr; }
    // Switching in either direction also ends a retrace and forgets the explored paths, the latter
    // even without a record.
    void SetBacktracking(int on) {
        if (SkeletonRecord* record = Record()) {
            record->backtracking = on;
            record->retrace = 0;
        }
        crowdSearch.explored.Reset();
    }
};

// Null for a frame that the path lacks.
FlowPathSample* SampleAt(SkeletonRecord* record, int t) {
    // The division drops the rest: at 160 ticks a frame, 490 belongs to frame 3. The result points
    // into flowPath and is no longer valid once that vector is rebuilt or changes its size.
    const int frame = t / GetTicksPerFrame();
    return record && frame >= 0 && frame < int(record->flowPath.size()) ? &record->flowPath[frame] : nullptr;
}

// The engine's y axis points up, the host's z axis does. The point (1, 2, 3) becomes (1, -3, 2),
// or (1, -3, 0) on the ground.
void PutInHostAxes(const Vec& point, Point3& out, bool onGround = false) {
    out = Point3(point.x, -point.z, onGround ? 0 : point.y);
}

// The inverse of PutInHostAxes when that keeps the height: (1, -3, 2) becomes (1, 2, 3) again.
Vec PutInEngineAxes(const Point3& point) {
    Vec out;
    out.x = point.x;
    out.y = point.z;
    out.z = -point.y;
    return out;
}

void OurInternalKavel::GetVelocity(int t, Point3* velocity) {
    Point way = {0, 0, 0, 0};
    if (Record()) way = GetFlowPathVelocity(*Record(), t);
    PutInHostAxes(way, *velocity);
}

// Keeps the part of the path's velocity that goes along the x axis of the path's rotation, so
// sideways motion drops out. Without a record the result is zero.
void OurInternalKavel::GetProjectedVel(int t, Point3* velocity) {
    Point way = {0, 0, 0, 0};
    if (Record()) {
        Rotation rotation;
        way = GetFlowPathVelocity(*Record(), t);
        GetFlowPathRotation(*Record(), t, rotation);
        const Matrix turn = QuatToMatrix(rotation);
        const float ahead = Dot(turn.x, way);
        way = Vec(turn.x);
        // With the axis (1, 0, 0), a velocity of (3, 0, 4) gives (3, 0, 0). For (-3, 0, 4) the
        // factor is 1e-7: the figure doesn't go backwards, yet the vector still has a direction.
        way *= ahead < 0 ? 1e-7f : ahead;
    }
    PutInHostAxes(way, *velocity);
}

void OurInternalKavel::SendDesiredProperties(int t, const Point3* position, const Point3* velocity,
                                             const Point3* target, int useTarget, int stopAtTarget,
                                             int parameter, float distanceToTarget, float speedFactor) {
    SkeletonRecord* record = Record();
    if (!record) return;
    DesiredProperties desired;
    desired.useTarget = useTarget != 0;
    desired.position = PutInEngineAxes(*position);
    desired.velocity = PutInEngineAxes(*velocity);
    desired.target = PutInEngineAxes(*target);
    desired.stopAtTarget = stopAtTarget != 0;
    desired.intParameter = parameter;
    desired.distanceToTarget = distanceToTarget;
    desired.speedFactor = speedFactor;
    // The wishes for the first frame after zero also fix where the flow starts and where it heads.
    // The direction is the whole way to the target, not a unit vector.
    if (t == GetTicksPerFrame()) {
        record->flowStartDirection = desired.target - desired.position;
        record->flowStartPosition = desired.position;
    }
    StoreDesiredProperties(*record, t, desired);
}

// The first frame goes as the crowd wishes, the others as the clips do from where the rig is by now.
void OurInternalKavel::GetRedirectedVel(int t, Point3 desired, Point3* velocity, Point3* direction,
                                        int keepsStraight, int turns) {
    constexpr float kStraight = 0.5235988f;  // 30 degrees
    SkeletonRecord* record = Record();
    if (!record) return;
    if (t <= GetTicksPerFrame()) {
        *velocity = desired;
    } else {
        // Noted before the path is advanced, so the record already holds the state for t by then.
        record->nearTransition = IsNearItemStart(*Rig()->sources.moflow, t);
        const bool isStraight = std::fabs(record->lastTransitionTurn) <= kStraight;
        // If the caller wants to keep straight, no turn is asked for and the last transition
        // turned by 30 degrees at most, the velocity stays as the caller passed it and the path
        // isn't advanced here. A last turn of 0.4 (about 23 degrees) counts as straight, 0.6
        // (about 34) doesn't.
        if (!keepsStraight || turns || !isStraight) {
            Point way = {0, 0, 0, 0};
            way = AdvanceRedirectedPath(*record, t);
            PutInHostAxes(way, *velocity, true);
        }
    }
    // The direction is written in both cases, on the first frame too. Without a record neither
    // output is touched.
    Point ahead = {0, 0, 0, 0};
    GetRedirectedPathDirection(ahead, *record, t);
    PutInHostAxes(ahead, *direction, true);
}

// When avoidance has slowed the figure, its clip must run slower too, or the feet would no longer
// match the ground covered. The sample's time is therefore moved closer to the one before it.
void OurInternalKavel::SetAfterAvoidVel(int t, const Point3* velocity, Point3*, Point3*) {
    constexpr float kSlowest = 0.03f;
    const int frame = GetTicksPerFrame();
    FlowPathSample* sample = SampleAt(Record(), t);
    // The sample before this one is read below, so frame 0 must be left out.
    if (!sample || t < frame) return;
    const Point way = GetFlowPathVelocity(*Record(), t);
    const float planned = Length(way);
    // The lengths can be compared although the axes differ, since the change of axes only swaps
    // and negates components. A planned speed of 0 counts as unchanged.
    const float ratio = planned > 0 ? Length(*velocity) / planned : 1;
    // Written as a negation so that a ratio that is not a number also returns here. Higher speeds
    // leave the timing alone.
    if (!(ratio < 1)) return;
    // At 160 ticks a frame, half the planned speed puts the sample 80 ticks after its predecessor.
    // The lower limit of 0.03 gives 4 ticks, so time still moves on when the figure stands.
    sample->time = (sample - 1)->time + int(float(frame) * std::max(ratio, kSlowest));
    // The samples behind this one were timed from its old value and have to follow.
    RestampFlowSampleTimesAfter(*Record(), t / frame);
}

// The path gets the heights that the crowd has sent. The first two frames had none.
void OurInternalKavel::EndFlow(int) {
    constexpr int kFirstSentFrame = 2;
    SkeletonRecord* record = Record();
    if (!record) return;
    record->crowdFlow = 0;
    HorizontalKeyList& path = record->redirectedPath;
    for (int i = 0; i < int(path.records.size()); ++i) {
        // Keys before frame 2 take the height of frame 2. A key behind the last sample finds none
        // and keeps its own height.
        const int time = std::max(path.track->keys[i].time, kFirstSentFrame * GetTicksPerFrame());
        if (const FlowPathSample* sample = SampleAt(record, time))
            path.records.Edit(i).position.y = sample->flowHeight;
    }
    // This must wait until the loop is through, because the loop reads the heights from the
    // samples that are rebuilt here.
    RebuildFlowSamplesFromPath(*record);
    TellPathChanged(*Rig());
}

// Starts a flow from the given place and direction. If no script can be made it returns early,
// with crowdFlow at 0 and the length not written.
void OurInternalKavel::InitializeFlow(const Point3* position, const Point3* direction, float* length, int,
                                      int reuse) {
    SkeletonRecord* record = Record();
    if (!record) return;
    // Lives until the method returns, so the changes below aren't recorded for undo.
    const SuspendedHold noEdit;
    MoFlow& flow = *Rig()->sources.moflow;
    ClearPrefClips(*record);
    record->crowdFlow = record->backtracking = record->retrace = 0;
    record->backtrackRequest = record->lastTransitionTurn = 0;
    crowdSearch.explored.Reset();
    // An empty script counts as none. An existing one is kept only if the caller asks for reuse;
    // otherwise a random one takes its place.
    const bool hasScript = ActiveScript() && !ActiveScript()->items.empty();
    if ((!hasScript || !reuse) && !CreateRandomScript(flow, "script_flow", 0, 1, false)) return;

    // Clips begin in the direction in which new rigs look.
    Script& script = *flow.activeScript;
    // The arguments are chosen so that (0, -1) gives 0 degrees and (1, 0) gives 90.
    script.startRot = float(SafeAtan2(direction->x, -direction->y)) * kDegrees;
    script.startPos = Point3(position->x, position->y, 0);
    *length = AnalyzeTransitionsForCrowd(flow);
    InitializeCrowdFlow(flow);
    // Unlike the script's start position, which lies at height 0, this one keeps the height that
    // was passed.
    const Vec start = PutInEngineAxes(*position);
    InitializeRedirectedPath(*record, start);
    RebuildFlowSamplesFromPath(*record);
    // Set last, when script, path and samples are ready.
    record->crowdFlow = 1;
}

void OurInternalKavel::InitializeMoflowAnalysis() {
    if (!ActiveScript()) return;
    ActiveScript()->Set_crowd_script(&crowdSearch.path);
    crowdSearch.explored.RemoveCovering(crowdSearch.path);
}

// Transitions that lie before the place where the script enters its last clip, or behind the clip's end,
// can't be taken. They count as tried, or the crowd would come back to that clip for ever.
void LeaveOutMissedTransitions(const Script& script) {
    ScriptWalk walk(script);
    // The empty loop is intended: it leaves the walk at its last segment, which is read below.
    while (walk.Next()) {
    }
    // May be null for an item without a clip; the loop's condition then ends it at once.
    const Snippet* clip = walk.Segment().clip;
    for (int i = 0; clip && i < int(clip->transitions.size()); ++i) {
        const int leaves = clip->transitions[i]->tranInfos[0].sourceStart;
        // If the script enters the clip at 30 and the clip ends at 100, transitions that leave at
        // 20 or 110 are marked as tried, and one at 50 stays open.
        if (leaves < walk.Segment().start || leaves > clip->end)
            crowdSearch.explored.AddIfNew(ExtendPath(crowdSearch.path, i));
    }
}

// Goes back clip by clip from the script's end until the last clip has a transition that wasn't
// tried, then computes the animation for the shortened script. The time returned is one frame
// after that clip's start.
void OurInternalKavel::GetBackTrackingFrame(int* t, int request) {
    *t = kNoFrame;
    Script* script = ActiveScript();
    if (!script) return;
    MoFlow& flow = *Rig()->sources.moflow;
    Record()->backtrackRequest = float(request);
    crowd_script& path = crowdSearch.path;
    script->Set_crowd_script(&path);
    // The way that has just failed is marked first, so it is among the branches counted for the
    // clip before it.
    crowdSearch.explored.AddIfNew(path);
    do {
        // A single item has no clip before it to go back to. The time stays kNoFrame and the
        // animation isn't computed again.
        if (script->items.size() < 2) return;
        // The argument is the index of the item that becomes the last: of four items the fourth
        // goes and index 2 stays.
        flow.TrimActiveScript(int(script->items.size()) - 2);
        script->Set_crowd_script(&path);
        const Snippet* last = script->items.back().snippet;
        // An item without a clip has 0 options, which meets the loop's condition, so the search
        // goes on to the item before it.
        path.options = last ? int(last->transitions.size()) : 0;
        // This must come before the count. With three transitions, two tried and one missed, the
        // count reaches 3 of 3 and the loop goes back one more clip; without the missed one it
        // would stop here with nothing left to take.
        LeaveOutMissedTransitions(*script);
        crowdSearch.explored.CountExploredBranches(path);
    } while (path.explored >= path.options);
    // A copy, because ComputeAnimation makes the samples anew and the heights sent by the crowd
    // would be lost. They are put back as far as both paths reach, as the new one may be shorter
    // or longer.
    const std::vector<FlowPathSample> former = Record()->flowPath;
    flow.ComputeAnimation(0, 0);
    std::vector<FlowPathSample>& samples = Record()->flowPath;
    for (std::size_t i = 0; i < std::min(former.size(), samples.size()); ++i)
        samples[i].flowHeight = former[i].flowHeight;
    *t = script->items.back().startTime + GetTicksPerFrame();
}

void OurInternalKavel::GetPosition(int t, Point3* position) {
    Point place = {0, 0, 0, 0};
    if (Record()) place = GetFlowPathPositionXZ(*Record(), t);
    PutInHostAxes(place, *position, true);
}

// The clip may go on behind the last time that is sent.
void OurInternalKavel::SetFlowHeight(int t, float height) {
    // Each call fills from its frame to the end, and the next one overwrites the rest. With ten
    // samples and heights sent for frames 2 and 3, frame 2 keeps its own and frames 3 to 9 have
    // the later one.
    FlowPathSample* const first = SampleAt(Record(), t);
    if (!first) return;
    for (FlowPathSample& sample : std::span(first, &Record()->flowPath.back() + 1))
        sample.flowHeight = height;
}

}  // namespace

// The caller owns the result and gives it back to DeleteCrowdInterface. The cast to the interface
// type before the pointer becomes void matters, since the same type is assumed when it is turned
// back.
void* NewCrowdInterface(unsigned long id, KavMaster* master, int part) {
    if (!master) return nullptr;
    if (id == CROWD_INTERFACE) return static_cast<IKavelExport*>(new InternalKavel(*master, part));
    return static_cast<IOurKavExport*>(new OurInternalKavel(*master, part));
}

// Needs the id with which the object was made, because the id alone decides the type that is
// deleted. As in creation, ids other than CROWD_INTERFACE mean the larger interface; a null object
// is harmless.
void DeleteCrowdInterface(unsigned long id, void* object) {
    if (id == CROWD_INTERFACE) {
        delete static_cast<IKavelExport*>(object);
    } else {
        delete static_cast<IOurKavExport*>(object);
    }
}

}  // namespace kavel
