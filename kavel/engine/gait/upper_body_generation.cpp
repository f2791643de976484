/*
 * Generates the keys of arms, spine, head and tail that go with a walk. Arms, spine and head are
 * keyed one segment of the footsteps at a time: the segment's phases decide whether it gets a key,
 * the pose is built in the record's current values, and it is inserted unless another key is too
 * near. As that test looks at the last key of a track, segments have to come in the order of time.
 * The tail doesn't follow the footsteps: its keys are replaced as a whole by waves over the length
 * of the motion.
 */
#include "kavel/engine/gait/upper_body_generation.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

constexpr int kClosestArmKeys = 5 * kGaitFrame;
constexpr int kClosestSpineKeys = 6;  // ticks
constexpr int kSwayFrames = 32;       // of 30 a second: one sway of the tail
constexpr int kSwayKeyFrames = 8;

struct SegmentPlace {
    int phase[2];
    int time;
    bool flight;
    bool atEnd;           // the first or the last
    bool leavesFreeForm;  // a foot comes down after a free-form period
    bool rests;           // while both feet stand long
};

// The caller says how far before the segment to look for a free-form period: the arms use one
// tick, the spine a whole frame.
SegmentPlace PlaceOf(const FootprintTrack& track, int segment, int ticksBefore) {
    const StepSegment& s = track.segments[segment];
    SegmentPlace place{{s.phase0, s.phase1}, s.time, s.flightMark != 0, false, false, false};
    const int last = int(track.segments.size()) - 1;
    place.atEnd = segment == 0 || segment == last;
    // The first and the last segment also rest when their only neighbour does.
    place.rests = StandsStill(track, segment) || (segment == 0 && StandsStill(track, 1)) ||
                  (segment == last && StandsStill(track, last - 1));
    place.leavesFreeForm =
        (s.phase0 == TouchDown || s.phase1 == TouchDown) && track.IsInFreeFormPeriod(s.time - ticksBefore);
    return place;
}

bool AsksForArmKeys(const SegmentPlace& s) {
    const bool touchesDown = s.phase[0] == TouchDown || s.phase[1] == TouchDown;
    const bool liftsOff = s.phase[0] == LiftOff || s.phase[1] == LiftOff;
    const bool jumps = s.phase[0] == LiftOff && s.phase[1] == LiftOff;
    // Without flight the arms are keyed where a foot touches down, with flight where one lifts
    // off. A jump with both feet and the ends of the track get a key in either case.
    return s.atEnd || s.rests || s.leavesFreeForm || (touchesDown && !s.flight) || (liftsOff && s.flight) ||
           jumps;
}

void RotateUpperArm(LimbRecord& arm, float x, float y, float z) {
    const EulerAngles angles = {x, y, z};
    // Each call turns the arm on from where the last one left it, so the order of calls is part of
    // the pose.
    arm.current.upperRotation = QuatRotateByEuler(arm.current.upperRotation, angles);
}

// The arm hangs a little bent. It goes back when the foot of its side comes down, in a run as soon as that
// leg is ahead, and forward before the other one does.
void PoseSwingingArm(LimbRecord& arm, int phase, int otherPhase, bool swings, bool facing, bool flies) {
    LimbKeyRecord& pose = arm.current;
    pose.upperRotation = Rotation();
    RotateUpperArm(arm, 0, -0.1f, 0);
    RotateUpperArm(arm, -0.2f, 0, 0.2f);
    pose.joint[ElbowOrKnee] = kPi - 0.4f;
    // If the figure doesn't face its way, the elbow opens from kPi - 0.4 to kPi - 0.1, and the
    // swing below only takes this back. The arm then goes between two poses that are close
    // together.
    if (!facing) {
        RotateUpperArm(arm, 0, 0, -0.1f);
        pose.joint[ElbowOrKnee] += 0.3f;
    }
    if (swings && (phase == TouchDown || otherPhase == LiftOff)) {
        if (!facing) {
            RotateUpperArm(arm, 0, 0, 0.1f);
            pose.joint[ElbowOrKnee] -= 0.3f;
        } else {
            // InAir gets here only when the other foot lifts off, because of the condition above.
            // That is the moment in a run when this leg is ahead.
            if (phase == TouchDown || (flies && phase == InAir))
                RotateUpperArm(arm, 0.2f, 0, -0.5f);
            else
                RotateUpperArm(arm, 0, 0, -0.1f);
            pose.joint[ElbowOrKnee] += 0.3f;
        }
    }
    // So far only rotations and joint angles have changed; the rest of the arm's pose follows from
    // them, so this comes last.
    LimbForwardKinematics(arm);
}

// Hand and fingers. The variation, from -1 to 1, keeps them alive.
void PoseHand(LimbRecord& arm, float variation) {
    ResetLimbDigits(arm);
    // From -1 to 1 the hand turns from 0.05 to -0.15 and the fingers curl from 0 to 0.6, so they
    // never bend backwards.
    const EulerAngles handTurn = {0, -0.05f - 0.1f * variation, 0};
    arm.current.pose.rotation = Rotation();
    arm.current.pose.rotation = QuatRotateByEuler(arm.current.pose.rotation, handTurn);
    CurlDigits(arm, (variation + 1) * 0.3f, 0);
    std::fill_n(arm.current.clavicle, 2, 0.0f);
}

constexpr float kSpineTwist = 0.15f;
constexpr float kSpineBends[] = {0.03f, 0.06f};
constexpr float kHeadTilt = 0.05f;

}  // namespace

void InsertArmSwingKeys(SkeletonRecord& record, int segment) {
    const FootprintTrack& track = record.footsteps;
    const SegmentPlace s = PlaceOf(track, segment, 1);
    if (record.armCount == 0 || !AsksForArmKeys(s)) return;
    // The last segment has none behind it and is compared with itself.
    const StepSegment& next = track.segments[std::min(segment + 1, int(track.segments.size()) - 1)];
    const int nextPhase[2] = {next.phase0, next.phase1};
    const bool facing = IsFacingTravelAfter(record, s.time);

    for (int side = 0; side < 2; ++side) {
        LimbRecord& arm = record.arms[side];
        const int other = 1 - side;
        const bool stepsOn =
            s.phase[side] != s.phase[other] && (nextPhase[0] != nextPhase[1] || nextPhase[side] >= InAir);
        if (s.rests)
            PoseSwingingArm(arm, OnGround, OnGround, false, false, false);  // it hangs down
        else
            PoseSwingingArm(arm, s.phase[side], s.phase[other], stepsOn || !s.flight || s.atEnd, facing,
                            s.flight);

        const KeyTrack& keys = *arm.keys.track;
        // The ends get their keys however near the last one is, so that the swing covers the whole
        // track. A key exactly 5 frames behind the last is still too near.
        if (!s.atEnd && !keys.keys.empty() && s.time - keys.GetLastKeyTime() <= kClosestArmKeys) continue;
        // The number of keys so far serves as a variation that is the same on every run: 0 for the
        // first key, then about 0.91 and -0.76.
        PoseHand(arm, std::sin(2.0f * keys.GetNumKeys()));
        FreeLimbKey(arm.current);  // it may have held a place before the rig walked
        arm.keys.InsertKeyAtTime(arm.current, s.time);
    }
}

void InsertSpineAndHeadKeys(SkeletonRecord& record, int segment) {
    const SegmentPlace s = PlaceOf(record.footsteps, segment, GetTicksPerFrame());
    const int a = s.phase[0], b = s.phase[1];
    const bool singleSupport = (a == InAir && b == OnGround) || (a == OnGround && b == InAir);
    // While one foot is in the air and the other stands, the spine gets its keys. In a walk they
    // thus fall between those of the arms, which come at the touch-downs.
    if (!singleSupport && !(a == LiftOff && b == LiftOff) && !s.leavesFreeForm && !s.atEnd) return;

    // Small differences from key to key keep the body alive.
    ChainRecord& spine = record.spine;
    const int count = spine.keys.track->GetNumKeys();
    // Counts of 0 and 5 tilt the head one way, 3 and 6 the other, and 1, 2 and 4 not at all. At 15
    // both tests hold, and the first decides.
    const float tilt = count % 5 == 0 ? kHeadTilt : count % 3 == 0 ? -kHeadTilt : 0;
    spine.curvature.x = kSpineBends[count % 2];
    spine.curvature.y = 0;
    spine.curvature.z = a == InAir ? kSpineTwist : b == InAir ? -kSpineTwist : 0;
    SetDefaultChainPose(spine);
    // A key that is there already stays, and the head gets none either: both are keyed together or
    // not at all.
    if (spine.keys.track->HasKeyAtTime(s.time)) return;
    if (!s.atEnd && count > 0 && s.time - spine.keys.track->GetLastKeyTime() < kClosestSpineKeys) return;
    spine.keys.InsertKeyAtTime(spine.current, s.time);
    record.headCurrent.neck = record.neck.second;  // the posture is that of the time asked last
    record.headCurrent.rotation = QuatFromYZXAngles(tilt, 0, 0);
    record.headKeys.InsertKeyAtTime(record.headCurrent, s.time);
}

void GenerateTailSwayKeys(SkeletonRecord& record) {
    ChainRecord& tail = record.tail;
    const int links = tail.entryCount / 3;
    if (links == 0) return;
    tail.keys.Clear();
    // The range and the number of link tracks are brought up to date first, because the loop ends
    // by the one and the way keys are inserted depends on the other.
    UpdateMotionRange(record);
    SyncLinkTrackCounts(record);
    const bool isSeparate = tail.keys.track->separateTracks != 0;

    // Tails of more links sway like those of five, each link by its share: else they would roll up.
    constexpr double kUsualLinks = 5;
    // Five links or fewer have a share of 1, ten have 0.5.
    const double share = std::min(kUsualLinks / links, 1.0);
    const double period = double(kSwayFrames) * kGaitFrame;
    // Each link follows the one before it later. For five links this is 3.2 frames of the gait, so
    // that the tip lags behind the root by 12.8.
    const int delay = int(2 * period / (4 * links));
    ChainKeyRecord& pose = tail.current;
    // This makes four keys a sway. Where a frame of the scene is longer than 8 of the gait, the
    // step is a whole frame, as smaller ones could be rounded to the same time.
    const int step = std::max(kSwayKeyFrames * kGaitFrame, GetTicksPerFrame());
    for (int wave = 0; RoundToFrame(wave) < record.motionEndFrame; wave += step) {
        const int time = RoundToFrame(wave);
        // Two slow waves shift the phase, so that no sway is quite like the one before.
        const double theta = 2 * double(kPi) * wave;
        const double sideways = std::cos(std::sin(theta / (4 * period)) * period * 0.125 + theta / period);
        const double upwards = std::sin(std::cos(theta / (4.7 * period)) * period * 0.125 + theta / period);
        for (int j = 0; j < links; ++j) {
            float* angles = pose.eulers + 3 * j;
            // Sideways the sway grows towards the tip. The fifth of five links has 13 for outwards
            // and thus a growth of 2.69, the first only 1.01.
            const double outwards = 3 * j * share + 1, growth = 1 + 0.01 * outwards * outwards;
            angles[0] = j == 0 ? -0.2f : float(0.1 * share * upwards);
            angles[1] = float(0.1 * share * growth * sideways);
            angles[2] = 0;
            // About the figure's pose, which may carry the tail high.
            pose.rotations[j] =
                tail.second.rotations[j] * EulerTripleToQuat(angles[2], angles[0], angles[1], false, 0);
        }
        // The angles held just the sway until now. They are read back from the rotations, which
        // include the figure's pose, so that both say the same.
        ChainKeyQuatsToEuler(pose, false, 0);
        if (!isSeparate) {
            tail.keys.InsertKeyAtTime(pose, time);
            continue;
        }
        for (int j = 0; j < links; ++j) {
            // At the start all links are keyed at 0, so that none has to wait for its delay before
            // its first key. Later ones get their share of the same pose at their own times, and
            // those past the end of the motion are left out.
            const int linkTime = time == 0 ? 0 : RoundToFrame(wave + j * delay);
            if (linkTime < record.motionEndFrame)
                tail.keys.InsertKey(pose, tail.keys.track->FindKeyAtOrAfterTime(linkTime), linkTime, j);
        }
    }
    // This marks the keys as the gait's own, so that a test such as HasOnlyKeysOfGait doesn't take
    // them for somebody's poses.
    for (Key& key : tail.keys.track->keys.EditAll()) key.posedBy = PosedBy::Gait;
    TakeGeneratedAnglesOf(record, part::Tail);
}

}  // namespace kavel
