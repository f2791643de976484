/*
 * Finds swings whose keys no longer suit their footsteps after an edit, and deletes such keys.
 * ToEdited and ToNew first store how each foot went from one footstep to the next, while ToRetimed
 * measures nothing and marks the swings to leave alone; KeepPosesBefore may replace single
 * entries. LeaveWaysAstray then measures the swings again and compares them with the stored ways
 * and with what a gait would make there now. Who posed the keys decides whether all of them go, or
 * just the gait's. Measures are in leg lengths, so the limits don't depend on the size of the
 * figure.
 */
#include "kavel/engine/gait/legs/swing_ways.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "kavel/engine/gait/key_density.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/foot_depth.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kLongestSwing = 120 * kGaitFrame;  // who has so much time may go anywhere

bool IsPosedBetween(const FootprintTrack& footsteps, int start, int end) {
    return VisitFreeFormPeriods(footsteps, [start, end](const FreeFormPeriod& period) {
        // They have to overlap, not just touch: for a swing from 10 to 20 a period from 20 to 30
        // gives 20 < 20, which is false.
        return std::max(start, period.start) < std::min(end, period.end);
    });
}

bool FollowsObject(const LimbRecord& leg, int firstKey, int endKey) {
    for (int k = firstKey; k < endKey; ++k)
        if (IsHeldByIKObject(leg, leg.keys.records[k])) return true;
    return false;
}

PosedBy GetPoser(const LimbKeyList& keys, int firstKey, int endKey) {
    // The animator outweighs unknown, and unknown outweighs the gait. So an own key ends the
    // search, while one of nobody's is just noted, as an own one may still come. Without keys in
    // the air the answer is Gait.
    PosedBy poser = PosedBy::Gait;
    for (int k = firstKey; k < endKey; ++k) {
        const LimbKeyRecord& key = keys.records[k];
        if (key.footstepPhase != InAir) continue;
        if (IsOwn(keys.track->keys[k], [&] { return IsFarFromWay(key); })) return PosedBy::Animator;
        if (IsNobodys(keys.track->keys[k])) poser = PosedBy::Unknown;
    }
    return poser;
}

// No foot goes through so many poses in so short a time.
bool AreCrowded(const KeyTrack& track, int firstKey, int endKey) {
    // From the second key on, so that the gap behind the lift-off doesn't count.
    for (int k = firstKey + 1; k < endKey; ++k)
        if (track.keys[k].time - track.keys[k - 1].time < kGaitFrame) return true;
    return false;
}

// The shortest time for a way to the animator's poses, or on from there, once a gait's are gone.
int GetTimeToPoses(const KeyTrack& track, int firstKey, int endKey) {
    // Reads the keys at firstKey - 1 and at endKey, so both have to exist. With lift-off at 0, an
    // animator's pose at 10, a gait's key at 14 and touch-down at 30 the gaps are 10 and 20, and
    // the result is 10.
    int shortest = INT_MAX, last = track.keys[firstKey - 1].time;
    for (int k = firstKey; k <= endKey; ++k) {
        if (k < endKey && track.keys[k].posedBy != PosedBy::Animator) continue;
        shortest = std::min(shortest, track.keys[k].time - last);
        last = track.keys[k].time;
    }
    return shortest;
}

// Between two footsteps.
struct SwingKeys {
    int first, next;  // and the one behind them
    bool isPlain;     // something would come in their place
};

SwingKeys FindSwingKeys(const LimbKeyList& keys, int liftOff, int touchDown) {
    const int first = keys.track->FindKeyAfterTime(liftOff);
    const int next = keys.track->FindKeyAtOrAfterTime(touchDown);
    // It also tells that the keys at first - 1 and next exist, which GetTimeToPoses needs.
    const bool isPlain = first > 0 && next < int(keys.records.size()) &&
                         keys.records[first - 1].footstepPhase == LiftOff &&
                         keys.records[next].footstepPhase == TouchDown;
    return {first, next, isPlain};
}

// Leaves the keys of a gait. False when there are none, or others may be somebody's, too.
bool DeletePoses(LimbKeyList& keys, int firstKey, int endKey) {
    int ofGait = 0, unknown = 0;
    for (int k = firstKey; k < endKey; ++k) {
        ofGait += keys.track->keys[k].posedBy == PosedBy::Gait;
        unknown += IsNobodys(keys.track->keys[k]);
    }
    // Decided before the first deletion, so that false means untouched keys. FindUnlikeNew relies
    // on this.
    if (ofGait == 0 || unknown > 0) return false;
    for (int k = endKey - 1; k >= firstKey; --k)
        if (keys.track->keys[k].posedBy == PosedBy::Animator) keys.DeleteKey(k);
    return true;
}

float GetLongestStep(const std::vector<Vec>& way) {
    float longest = 0;
    for (std::size_t i = 1; i < way.size(); ++i)
        longest = std::max(longest, float(Distance(way[i - 1], way[i])));
    return longest;
}

}  // namespace

bool IsFarFromWay(const LimbKeyRecord& key) {
    // In leg lengths.
    constexpr float kStretched = 0.93f, kAnkle = 0.12f;
    constexpr float kUp = 0.24f, kHeelUp = 0.45f, kAside = 0.2f, kAhead = 0.55f;
    constexpr float kBehind = -0.1f;
    // A position of zeros counts as none, and there is nothing to judge.
    if (key.keyedPosition == Point()) return false;
    const Point &fromHip = key.keyedPosition, &onFootsteps = key.footstepPoint;
    // The smaller of two measures, so that neither a bent leg over a low foot nor a raised foot on
    // a stretched leg counts by itself. With 0.7 from the hip and a height of 0.3 these are 0.23
    // and 0.18, so up is 0.18.
    const float up = std::max(std::min(kStretched - fromHip.x, onFootsteps.y - kAnkle), 0.0f);
    const float aside = std::min(std::abs(fromHip.z), std::abs(onFootsteps.z));
    // Runners kick up their heels behind them.
    if (key.gait && fromHip.y > kBehind) return std::hypot(up / kHeelUp, aside / kAside) > 1;
    const float ahead = std::min(std::abs(fromHip.y), std::abs(onFootsteps.x));
    // Shares add up as in an ellipse, so that moderate ones can be too much together: up 0.18 and
    // aside 0.15 are 0.75 each and give 1.06. With kHeelUp, as above, the same pose gives 0.85 and
    // passes.
    return std::hypot(up / kUp, aside / kAside, ahead / kAhead) > 1;
}

SwingWays::SwingWays(const SkeletonRecord& record, const FootstepRow& footsteps) {
    constexpr int kBeside = 2;  // to which the ways change, too
    // Footsteps 5 to 6 become 3 to 8. The numbers may go past either end, since IsAround just
    // compares them.
    around = {footsteps.first - kBeside, footsteps.last + kBeside};
    for (int side = 0; side < 2; ++side) former[side].resize(record.footsteps.sideLists[side].size());
}

SwingWays SwingWays::ToEdited(SkeletonRecord& record, const FootstepRow& footsteps) {
    SwingWays ways(record, footsteps);
    const OnOwnFigure own(record);
    for (int side = 0; side < 2; ++side) {
        // The footsteps may have their new times already, the keys have the former ones.
        struct Stand {
            int start = -1, end = -1;
            bool isPosedBehind = false;
        };
        std::vector<Way>& former = ways.former[side];
        std::vector<Stand> stands(former.size());
        Stand* last = nullptr;
        // A stand lasts from the first to the last key on its footstep. A free-form key is put
        // down to the stand before it, and a footstep without keys keeps -1, so that the swings on
        // both sides of it are left out below.
        for (const Key& key : record.legs[side].keys.track->keys) {
            if (key.footstepPeriodKind == InFreeFormPeriod && last) last->isPosedBehind = true;
            if (key.footstepPeriodKind != OnFootstep || key.footstepIndex < 0 ||
                key.footstepIndex >= int(stands.size()))
                continue;
            last = &stands[key.footstepIndex];
            if (last->start < 0) last->start = key.time;
            last->end = key.time;
        }
        for (int slot = 0; slot < int(stands.size()); ++slot) {
            const bool isLast = slot + 1 == int(stands.size());
            const Swing swing = {stands[slot].end, isLast ? record.legs[side].keys.track->GetLastKeyTime()
                                                          : stands[slot + 1].start};
            if (!ways.IsAround(record, side, slot) || swing.start < 0 || swing.end <= swing.start) continue;
            // Nobody knows whether people go astray who do as they please.
            former[slot].isPosed = stands[slot].isPosedBehind;
            // A posed swing isn't measured, just its times are kept. Measure returns a whole new
            // Way, so duration and toPoses have to be set after it.
            if (!former[slot].isPosed) former[slot] = Measure(record, side, swing);
            former[slot].duration = swing.end - swing.start;
            const KeyTrack& track = *record.legs[side].keys.track;
            // Kept so that LeaveWaysAstray doesn't ask for more time at the animator's poses than
            // they had before.
            former[slot].toPoses = GetTimeToPoses(track, track.FindKeyAfterTime(swing.start),
                                                  track.FindKeyAtOrAfterTime(swing.end));
        }
    }
    return ways;
}

SwingWays SwingWays::ToNew(SkeletonRecord& record, const FootstepRow& footsteps) {
    SwingWays ways(record, footsteps);
    const OnOwnFigure own(record);
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = record.footsteps.sideLists[side];
        // Here the times come from the footsteps, not from the keys, and the way behind the last
        // footstep isn't measured.
        for (int slot = 0; slot + 1 < int(steps.size()); ++slot) {
            if (!ways.IsAround(record, side, slot)) continue;
            const Swing swing = {steps[slot].End(), steps[slot + 1].start};
            ways.former[side][slot] = Measure(record, side, swing);
            ways.former[side][slot].duration = swing.end - swing.start;
        }
    }
    return ways;
}

SwingWays SwingWays::ToRetimed(const SkeletonRecord& record, const FootprintTrack& former,
                               const std::array<std::vector<int>, 2>& draggedTo) {
    // All footsteps are around, and stays alone picks the swings. Once it is filled,
    // LeaveWaysAstray no longer asks IsAstray, which would compare with ways that nobody measured.
    SwingWays ways(record, {0, record.footsteps.count - 1});
    for (int side = 0; side < 2; ++side) {
        const StepList &steps = record.footsteps.sideLists[side], &formerSteps = former.sideLists[side];
        // All stay at first. So the way behind the last footstep does, and the whole side where
        // the number of footsteps is another one.
        ways.stays[side].assign(steps.size(), true);
        if (steps.size() != formerSteps.size()) continue;
        for (std::size_t i = 0; i + 1 < steps.size(); ++i) {
            const Interval swing(steps[i].End(), steps[i + 1].start);
            const bool isSame =
                swing.Start() == formerSteps[i].End() && swing.End() == formerSteps[i + 1].start;
            // A pose dragged into a swing keeps it as it is, but not one at its very ends: between
            // 30 and 50 a time of 40 counts, 30 doesn't.
            const bool isPosed = std::ranges::any_of(
                draggedTo[side], [&swing](int time) { return swing.Start() < time && time < swing.End(); });
            ways.stays[side][i] = isSame || isPosed;
        }
    }
    return ways;
}

void SwingWays::KeepPosesBefore(SkeletonRecord& record, const std::array<int, 2>& nextSteps) {
    const OnOwnFigure own(record);
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = record.footsteps.sideLists[side];
        const LimbKeyList& keys = record.legs[side].keys;
        const int next = nextSteps[side];
        // These are places in the side's own list, and before the first footstep there is no swing
        // to keep.
        if (next == 0 || next >= int(std::min(steps.size(), former[side].size()))) continue;
        const Swing swing = {steps[next - 1].End(), steps[next].start};
        const auto [firstKey, nextKey, isPlain] = FindSwingKeys(keys, swing.start, swing.end);
        if (GetPoser(keys, firstKey, nextKey) != PosedBy::Animator) continue;
        // The way as it is now becomes the former one, so that IsAsBefore holds in LeaveWaysAstray
        // unless the swing changes after this.
        former[side][next - 1] = Measure(record, side, swing);
        former[side][next - 1].duration = swing.end - swing.start;
    }
}

bool SwingWays::IsAstray(const Way& now, const Way& was, PosedBy poser) {
    // Poses of an animator don't count as astray. For keys of unknown origin the limits below grow
    // with what they did before: a former detour of 0.18 allows 0.234 instead of 0.2.
    if (poser == PosedBy::Animator) return false;
    if (poser == PosedBy::Gait) {  // none goes so
        constexpr double kDetour = 0.13, kHaste = 0.04, kAside = 0.12, kHighest = 0.58, kSteepest = 0.14;
        return now.detour > kDetour || now.haste > kHaste || now.aside > kAside || now.highest > kHighest ||
               now.steepest > kSteepest;
    }
    // No gait comes near these, and what somebody may have keyed stays about as it was.
    constexpr double kDetour = 0.2, kHaste = 0.06, kFormer = 1.3;
    return now.detour > std::max(kDetour, kFormer * was.detour) ||
           now.haste > std::max(kHaste, kFormer * was.haste);
}

// Through poses that had more time: faster than the whole swing got.
bool SwingWays::Kicks(const Way& now, int duration, const Way& was) {
    constexpr double kHaste = 0.12, kSteepest = 0.16, kFormer = 1.3;
    // Less time allows more speed in proportion. From 60 to 30 the factor is 2.6, so a former
    // haste of 0.06 allows 0.156 instead of 0.12. An empty former way leaves the fixed limits, and
    // duration must not be 0.
    const double former = kFormer * was.duration / duration;
    return now.haste > std::max(kHaste, former * was.haste) ||
           now.steepest > std::max(kSteepest, former * was.steepest);
}

void SwingWays::DeleteKeysBetween(LimbKeyList& keys, const Swing& swing) {
    // Keys at the very start and end remain, for the foot leaves and lands with them. Deleting
    // from the back keeps the indices before valid.
    const int first = keys.track->FindKeyAfterTime(swing.start);
    for (int k = keys.track->FindKeyAtOrAfterTime(swing.end) - 1; k >= first; --k) keys.DeleteKey(k);
}

// What a former edit left, as a foot that goes over where a footstep was deleted, is none of this one's.
bool SwingWays::IsAsBefore(const Way& now, int duration, const Way& was) {
    constexpr double kSame = 0.03;
    // A posed way has no measures to compare with, and another duration is a change by itself.
    if (was.isPosed || duration != was.duration) return false;
    for (const auto value :
         {&Way::detour, &Way::haste, &Way::length, &Way::aside, &Way::highest, &Way::steepest})
        if (std::abs(now.*value - was.*value) > kSame) return false;
    return true;
}

std::vector<Vec> SwingWays::GetWay(SkeletonRecord& record, int side, const Swing& swing) {
    std::vector<Vec> way;
    // The samples depend on the swing's times alone, so two ways of one swing can be compared
    // index by index.
    for (int time = swing.start; time <= swing.end; time += KavGetTicksPerFrame()) {
        EvaluateBodyOnLegs(record, time, 1);
        way.push_back(record.legs[side].hand.worldMatrix.origin);
    }
    return way;
}

SwingWays::Way SwingWays::Measure(SkeletonRecord& record, int side, const Swing& swing) {
    // An empty Way exceeds none of the limits, so a swing that is too long to judge passes.
    if (swing.end <= swing.start || swing.end - swing.start > kLongestSwing) return {};
    const LimbRecord& leg = record.legs[side];
    const int frame = KavGetTicksPerFrame();
    struct Place {
        Vec foot, fromHip;
    };
    std::vector<Place> places;
    for (int time = swing.start; time <= swing.end; time += frame) {
        EvaluateBodyOnLegs(record, time, 1);
        const Vec foot = leg.hand.worldMatrix.origin;
        places.push_back({foot, foot - leg.baseWorld.origin});
    }
    const Place &first = places.front(), &last = places.back();
    const auto level = [](const Vec& way) { return std::hypot(double(way.x), double(way.z)); };
    const Vec way = last.foot - first.foot;
    const double straight = level(way), frames = double(swing.end - swing.start) / frame;
    const auto across = [&](const Vec& v) {
        // The distance from the straight line on the ground: for a way of x 3 and z 4 a foot at x
        // 1 and z 0 is 4 / 5 = 0.8 off. A foot that lands where it left has no such line.
        return straight > 0 ? std::abs(v.z * way.x - v.x * way.z) / straight : 0;
    };
    // Who jumps high goes a longer way. The body may be low, fall or sway by itself, and goes round bends.
    double length = 0, fastest = 0, highest = 0, steepest = 0, aside = 0;
    for (std::size_t i = 1; i < places.size(); ++i) {
        const Place &former = places[i - 1], &place = places[i];
        const Vec step = place.foot - former.foot, stepFromHip = place.fromHip - former.fromHip;
        length += level(step);
        fastest = std::max(fastest, level(step));
        // The smaller of the change in the world and the one from the hip, so that neither a
        // falling body nor a foot that stays while the body drops counts as a steep step.
        steepest = std::max(steepest, double(std::min(std::abs(step.y), std::abs(stepFromHip.y))));
        // The height above the start, but no more than the leg is drawn up: with a leg of 100 and
        // the foot 70 below the hip, a foot 40 above its start counts as 30.
        highest = std::max(highest,
                           double(std::min(place.foot.y - first.foot.y, leg.totalLength + place.fromHip.y)));
        // From the hip, the foot is compared with an even way between its first and last place
        // there, so that a turn or sway of the body alone adds nothing.
        const float part = float(i) / float(places.size() - 1);
        aside = std::max(aside, std::min(across(place.foot - first.foot),
                                         across(place.fromHip - Lerp(first.fromHip, last.fromHip, part))));
    }
    // From a distance per sampled frame to leg lengths per kGaitFrame, so that the limits hold at
    // other frame rates.
    const double toSpeed = double(kGaitFrame) / frame / leg.totalLength;
    // Haste is what the fastest step has beyond twice the average. A way of 60 in 20 frames
    // averages 3, so a step of 8 leaves 2, or 0.02 for a leg of 100 at one kGaitFrame a frame. An
    // even swing comes out below 0.
    return {.detour = (length - straight) / leg.totalLength,
            .haste = (fastest - 2 * straight / frames) * toSpeed,
            .length = straight / leg.totalLength,
            .aside = aside / leg.totalLength,
            .highest = highest / leg.totalLength,
            .steepest = steepest * toSpeed};
}

bool SwingWays::IsAround(const SkeletonRecord& record, int side, int slot) const {
    const StepList& steps = record.footsteps.sideLists[side];
    if (slot < int(stays[side].size()) && stays[side][slot]) return false;
    // One end within the row is enough, and so is a swing that spans it. With 3 to 7 around, a
    // swing from 2 to 4 counts and one from 8 to 10 doesn't.
    return steps[slot].step <= around.last &&
           (slot + 1 == int(steps.size()) || steps[slot + 1].step >= around.first);
}

// A foot that is in the air at the end goes there without further keys. What lifted it over stairs lay over
// others before footsteps were moved, or is gone.
void SwingWays::LeaveLastWayAstray(SkeletonRecord& record, int side) const {
    const StepList& steps = record.footsteps.sideLists[side];
    const int slot = int(steps.size()) - 1;
    LimbRecord& leg = record.legs[side];
    LimbKeyList& keys = leg.keys;
    // A duration of 0 means that this way was not measured before the edit, so there is nothing to
    // compare.
    if (slot < 0 || slot >= int(former[side].size()) || former[side][slot].duration == 0) return;
    const Swing swing = {steps[slot].End(), keys.track->GetLastKeyTime()};
    const int firstKey = keys.track->FindKeyAfterTime(swing.start), lastKey = int(keys.records.size()) - 1;
    if (IsPosedBetween(record.footsteps, swing.start, swing.end) || FollowsObject(leg, firstKey, lastKey))
        return;
    const PosedBy poser = GetPoser(keys, firstKey, lastKey + 1);
    // A gait's keys that lead through stairs are renewed without asking the limits. Others are
    // renewed just when the way has changed and is astray, which leaves an animator's poses alone.
    if (poser != PosedBy::Gait || !GoesThroughStairs(record, side, swing.start, swing.end)) {
        const Way now = Measure(record, side, swing), &was = former[side][slot];
        if (IsAsBefore(now, swing.end - swing.start, was) || !IsAstray(now, was, poser)) return;
    }
    RenewLastSwing(record, side);
}

// What a gait made is compared with what it would make there now. An animator may have posed the foot among
// its keys.
std::array<std::vector<bool>, 2> SwingWays::FindUnlikeNew(SkeletonRecord& record) const {
    // In leg lengths, and in a thirtieth of a second. New ones are closer, and so are those whose footsteps
    // somebody moves a little: these come back as they were.
    constexpr float kUnlike = 0.22f, kHurried = 0.1f;
    struct MadeSwing {
        int side, slot;
        Swing swing;
        std::vector<Vec> way;
    };
    std::array<std::vector<bool>, 2> unlike;
    // The swings are deleted and made anew on the record itself, so both legs' keys are copied
    // here and put back at the end.
    std::array<LimbKeyList, 2> formerKeys;
    std::vector<MadeSwing> made;
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& keys = record.legs[side].keys;
        const StepList& steps = record.footsteps.sideLists[side];
        unlike[side].resize(steps.size());
        formerKeys[side].Assign(keys);
        for (int slot = 0; slot + 1 < int(steps.size()); ++slot) {
            const Swing swing = {steps[slot].End(), steps[slot + 1].start};
            if (!IsAround(record, side, slot) || swing.end <= swing.start ||
                swing.end - swing.start > kLongestSwing ||
                IsPosedBetween(record.footsteps, swing.start, swing.end))
                continue;
            const SwingKeys own = FindSwingKeys(keys, swing.start, swing.end);
            if (!own.isPlain || FollowsObject(record.legs[side], own.first, own.next)) continue;
            // In a swing that got shorter the animator's poses are taken out for the comparison,
            // so that it judges the gait's keys around them.
            const bool isShorter = swing.end - swing.start < former[side][slot].duration;
            if (GetPoser(keys, own.first, own.next) == PosedBy::Gait ||
                (isShorter && DeletePoses(keys, own.first, own.next)))
                made.push_back({side, slot, swing, {}});
        }
    }
    // All former ways are sampled before the first deletion below. EvaluateBodyOnLegs gets the
    // whole record, so keys gone from one leg could show in the other's way.
    for (MadeSwing& swing : made) swing.way = GetWay(record, swing.side, swing.swing);
    // Then no pose was deleted either, since each swing where DeletePoses did so is in made, and
    // the keys needn't be put back.
    if (made.empty()) return unlike;
    for (const MadeSwing& swing : made) DeleteKeysBetween(record.legs[swing.side].keys, swing.swing);
    RenewLostSwings(record);
    for (const MadeSwing& swing : made) {
        const std::vector<Vec> way = GetWay(record, swing.side, swing.swing);
        const float legLength = record.legs[swing.side].totalLength;
        const float perFrame = legLength * float(KavGetTicksPerFrame()) / float(kGaitFrame);
        Vec former;
        for (std::size_t i = 0; i < way.size(); ++i) {
            const Vec apart = way[i] - swing.way[i];
            // Either the feet are too far apart, or the gap between them changes too fast. For a
            // leg of 100 and frames of one kGaitFrame that is more than 22, or more than 10 from
            // one frame to the next.
            if (Length(apart) > kUnlike * legLength ||
                (i > 0 && Distance(apart, former) > kHurried * perFrame))
                unlike[swing.side][swing.slot] = true;
            former = apart;
        }
        // Where only the time is another one, a foot that goes as evenly by its own keys keeps them.
        if (!stays[swing.side].empty() && GetLongestStep(way) >= GetLongestStep(swing.way))
            unlike[swing.side][swing.slot] = false;
    }
    for (int side = 0; side < 2; ++side) record.legs[side].keys.Assign(formerKeys[side]);
    return unlike;
}

// A recorded swing that had more time, and has lost that again.
static bool IsAsRecorded(const SkeletonRecord& record, int side, int start, int end) {
    constexpr double kHurried = 1.4;
    const Interval time(start, end);
    const KeyTrack& leg = *record.legs[side].keys.track;
    // Both the leg and the horizontal keys have to be recorded, since the density below is that of
    // the two together.
    if (!IsRecorded(*record.horizontalKeys.track, time) || !IsRecorded(leg, time)) return false;
    KeyDensity density(time);
    density.Add(leg);
    density.Add(*record.horizontalKeys.track);
    return density.Get() < kHurried;
}

std::optional<NewWays> SwingWays::LeaveWaysAstray(SkeletonRecord& record) const {
    constexpr double kOnTheSpot = 0.5;  // or a small step aside
    constexpr double kStays = 0.1;
    constexpr double kMuchLess = 0.55;  // time or way, as where another step went
    constexpr int kStep = 8 * kGaitFrame, kWay = 3 * kGaitFrame;
    constexpr int kEnough = 6 * kGaitFrame;  // for a way to a pose, or on from there
    constexpr double kStride = 1.5;
    constexpr int kLongestOnFootsteps = 34 * kGaitFrame;
    // FindUnlikeNew, LeaveLastWayAstray and Measure don't set this up themselves. It has to last
    // for the whole method, so that the ways now are measured as the stored ones were.
    const OnOwnFigure own(record);
    std::optional<NewWays> found;
    // Before the loop, which deletes keys, so that the verdicts don't depend on the order of the
    // swings.
    const std::array<std::vector<bool>, 2> unlikeNew = FindUnlikeNew(record);
    for (int side = 0; side < 2; ++side) {
        // A locked leg keeps its keys, those behind its last footstep included.
        if (adaptLocks[side == 0 ? AdaptLockRightLeg : AdaptLockLeftLeg]) continue;
        LeaveLastWayAstray(record, side);
        const StepList& steps = record.footsteps.sideLists[side];
        LimbRecord& leg = record.legs[side];
        LimbKeyList& keys = leg.keys;
        // Footsteps may have come or gone since the ways were stored, so the shorter list sets the
        // end.
        for (int slot = 0; slot + 1 < int(std::min(steps.size(), former[side].size())); ++slot) {
            const Swing swing = {steps[slot].End(), steps[slot + 1].start};
            const int duration = swing.end - swing.start;
            if (!IsAround(record, side, slot) || duration <= 0 ||
                IsPosedBetween(record.footsteps, swing.start, swing.end))
                continue;
            const auto [firstKey, nextKey, isPlain] = FindSwingKeys(keys, swing.start, swing.end);
            const PosedBy poser = GetPoser(keys, firstKey, nextKey);
            Way was = former[side][slot];
            // There a foot may go round, or stay down, and one that is lifted may not be lifted anew. For a
            // stride it was lifted higher.
            const auto placeOf = [&](int i) { return record.footsteps.positions[steps[i].step]; };
            // Both a share and an amount have to be lost. From 20 to 10 gait frames is hurried;
            // from 14 to 7 isn't, as that saves just 7.
            const bool isHurried = duration < kMuchLess * was.duration && was.duration - duration >= kStep;
            const bool isCrowded = isHurried && AreCrowded(*keys.track, firstKey, nextKey);
            // With footsteps 0.3 leg lengths apart, a swing that was 1.2 long is looked at and one
            // that was 0.8 long is left alone. Crowded keys are looked at however short the way
            // is.
            const double shortest = isCrowded ? 0 : was.length > 2 * kOnTheSpot ? kStays : kOnTheSpot;
            if (Distance(placeOf(slot), placeOf(slot + 1)) < shortest * leg.totalLength) continue;
            const Way now = Measure(record, side, swing);
            if (IsAsBefore(now, duration, was)) continue;
            // Its keys were for steps in between that are gone, or led over a gap.
            const bool isPosed = poser == PosedBy::Animator;
            const bool wasOverGap = was.isPosed || was.duration > kLongestOnFootsteps;
            const bool wasLonger = isCrowded || (isHurried && wasOverGap) || (was.isPosed && !isPosed);
            // From 3 leg lengths to 1.4 the keys are for another step. From 2.4 to 1 they aren't:
            // the share is small enough, but the loss of 1.4 is below kStride.
            const bool isForOthers =
                wasLonger || (now.length < kMuchLess * was.length && was.length - now.length > kStride);
            // The least time is taken from was here, before was may be emptied below. isPlain
            // comes first because GetTimeToPoses reads the keys on both sides of the swing.
            const auto haveTimeForPoses = [&, shortest = std::min(kWay, was.toPoses)] {
                return isPlain && GetTimeToPoses(*keys.track, firstKey, nextKey) >= shortest;
            };
            const bool isOwn = isPosed && (!wasLonger || haveTimeForPoses());
            // Then the animator's poses stay and just the gait's keys between them go.
            const bool isAmongOthers = isOwn && (was.isPosed || wasLonger || unlikeNew[side][slot]);
            // From here on IsAstray has the fixed limits alone, as a much slower swing is no
            // measure for this one.
            if (isHurried) was = {};
            const bool isAstray = !isOwn && (isForOthers || unlikeNew[side][slot] ||
                                             (stays[side].empty() && IsAstray(now, was, poser)));
            // A hurried swing can be reported with its keys still in place, since the deletion
            // below asks for the other two cases.
            const bool isOnNewWay = isAstray || isAmongOthers ||
                                    (isHurried && !IsAsRecorded(record, side, swing.start, swing.end));
            if (!isOnNewWay || FollowsObject(leg, firstKey, nextKey)) continue;
            if (!isPlain) continue;
            for (int k = nextKey - 1; k >= firstKey; --k)
                if (isAstray || (isAmongOthers && keys.track->keys[k].posedBy == PosedBy::Gait))
                    keys.DeleteKey(k);
            // The deletions moved the touch-down, so its key is looked up again instead of using
            // nextKey. firstKey still holds, as nothing before it was deleted. Poses that had less
            // than kEnough before need just what they had.
            const bool haveTheirTime =
                GetTimeToPoses(*keys.track, firstKey, keys.track->FindKeyAtOrAfterTime(swing.end)) >=
                std::min(former[side][slot].toPoses, kEnough);
            // Measured anew without the gait's keys. Just where the poses are short of time and
            // the foot would kick do they go as well. The stored way is read again, as was may be
            // empty by now.
            if (isAmongOthers && !haveTheirTime &&
                Kicks(Measure(record, side, swing), duration, wasLonger ? Way() : former[side][slot]))
                DeleteKeysBetween(keys, swing);
            // A swing is reported by the footstep on which it ends. The row grows to span all of
            // these on both sides, so it can include footsteps whose swings were left alone.
            const int reached = steps[slot + 1].step;
            if (!found) found = {{reached, reached}, {}};
            FootstepRow& row = found->footsteps;
            row = {std::min(row.first, reached), std::max(row.last, reached)};
            found->sides[side] = true;
            // Own poses may lie as densely in a swing that only got quicker.
            found->closesGap |= wasLonger && (wasOverGap || !isPosed);
        }
    }
    return found;
}

}  // namespace kavel
