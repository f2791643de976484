#include "kavel/engine/gait/cut_strides.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <type_traits>
#include <vector>

#include "kavel/engine/gait/body/body_key_lists.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/key_density.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/time_of_cut.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Where no other footsteps changed their times.
std::optional<CutGap> FindCutGap(const FootprintTrack& footsteps) {
    const std::vector<GaitTransition>& former = footsteps.savedTransitions;
    std::optional<CutGap> gap;
    int landing = 0;
    for (int i = 0; i < int(former.size()); ++i) {
        const int time = GetTransitionTime(footsteps, i);
        if (time == kGoneTransition) return {};
        const int earlier = former[i].time - time;
        if (!gap && earlier > 0 && i > 0 && former[i - 1].support == 0) {
            gap = CutGap{{former[i - 1].time, former[i].time}, earlier, landing};
            for (int side = 0; side < 2; ++side) {
                // A foot that doesn't land then may stand since that very time on a footstep before the gap.
                const int earliest = time + (former[i].support >> side & 1 ? 0 : 1);
                const StepList& steps = footsteps.sideLists[side];
                const auto next = std::ranges::lower_bound(steps, earliest, {}, &StepEntry::start);
                gap->nextSteps[side] = int(next - steps.begin());
            }
        }
        if (earlier != (gap ? gap->gone : 0)) return {};
        if (!former[i].liftOff) landing = former[i].time;
    }
    return gap;
}

float GetKeyedHeight(const VerticalKeyList& heights, int time) {
    const SharedList<Key>& keys = heights.track->keys;
    const int k = std::max(heights.track->FindKeyAtOrBeforeTime(time), 0), next = k + 1;
    if (next == int(keys.size())) return heights.records[k].legFraction;
    const float part = float(time - keys[k].time) / float(keys[next].time - keys[k].time);
    return std::lerp(heights.records[k].legFraction, heights.records[next].legFraction, part);
}

// Who jumps high and then hops would drop in mid-flight. A recorded body goes on where it is as high.
bool FliesOnAsHigh(const VerticalKeyList& heights, const CutGap& gap) {
    constexpr float kAlike = 0.07f;  // in leg lengths
    const int time = (gap.was.Start() + gap.NextLanding()) / 2;
    return gap.isRecorded ||
           std::abs(GetKeyedHeight(heights, time) - GetKeyedHeight(heights, time + gap.gone)) < kAlike;
}

// Whether one that stood from the beginning, and left the ground first, lands next. Who runs there runs on.
bool BeginsWith(const std::vector<GaitTransition>& former, const CutGap& gap, int landing) {
    const auto lands = std::ranges::lower_bound(former, gap.was.End(), {}, &GaitTransition::time);
    const bool flies = gap.NextLanding() > gap.was.Start();
    if (lands == former.end() || std::next(lands) == former.end() ||
        (std::next(lands)->support == 0) != flies)
        return false;
    for (std::size_t i = 1; i < former.size(); ++i)
        if (const int lifted = former[i - 1].support & ~former[i].support) return (landing & ~lifted) == 0;
    return false;
}

// Whether the footstep behind the gap comes as the next one of those before it: he is on his way there, and
// it is the other foot's turn, or he hops over the gap.
bool FitTogether(const SkeletonRecord& record, const CutGap& gap) {
    const std::vector<GaitTransition>& former = record.footsteps.savedTransitions;
    constexpr int kBothFeet = 3;
    std::vector<int> times, feet;  // that land
    int next = -1;                 // the first one behind the gap
    for (std::size_t i = 1; i < former.size(); ++i) {
        const int landing = former[i].support & ~former[i - 1].support;
        if (landing == 0) continue;
        if (next < 0 && former[i].time >= gap.was.End()) next = int(times.size());
        times.push_back(former[i].time - (next < 0 ? 0 : gap.gone));
        feet.push_back(landing);
    }
    if (next == 0) return BeginsWith(former, gap, feet[0]) && FliesOnAsHigh(record.verticalKeys, gap);
    if (next < 0) return false;
    // One stride before the gap and one behind it, as far as there are any, take as long as the one between.
    const int first = std::max(next - 2, 0), last = std::min(next + 1, int(times.size()) - 1);
    for (int i = first; i < last; ++i) {
        const bool isHop = i + 1 == next && feet[i] == feet[i + 1];
        if (!isHop && feet[i + 1] != (feet[i] == kBothFeet ? kBothFeet : kBothFeet & ~feet[i])) return false;
        const int stride = times[i + 1] - times[i], between = times[next] - times[next - 1];
        if (4 * std::abs(stride - between) > between) return false;
    }
    return true;
}

// A stride that only got more time got more than half of what it has: its keys lie farther apart than others,
// and with less time they come near again. Feet may have got another way there, and arms may have most of
// their few keys at the end of a recording: not both.
bool HasKeysOfStrides(SkeletonRecord& record, const Interval& time) {
    constexpr double kStretched = 0.5;
    KeyDensity body(time), legs(time);
    ForEachGaitKeyList(record, [&](const auto& list) { body.Add(*list.track); });
    for (const LimbRecord& leg : record.legs) legs.Add(*leg.keys.track);
    return std::max(body.Get(), legs.Get()) > kStretched;
}

// Without its footsteps a stride looks like a flight in which nobody rises.
bool IsFlight(const VerticalKeyList& heights, const Interval& time, float gravity) {
    constexpr float kHardly = 0.3f;  // of the height that somebody would fly to
    const auto heightAt = [&heights](int t) {
        return heights.records[std::max(heights.track->FindKeyAtOrBeforeTime(t), 0)].comHeight;
    };
    const float duration = float(time.Length());
    const int middle = time.Start() + int(time.Length()) / 2;
    return heightAt(middle) - (heightAt(time.Start()) + heightAt(time.End())) / 2 >=
           kHardly * gravity * duration * duration / 8;
}

bool LiesOrSits(const VerticalKeyList& heights, const Interval& time) {
    constexpr float kLowest = 0.7f;  // of the height that it stands at: no gait bends the knees so far
    for (int k = 0; k < int(heights.records.size()); ++k) {
        const int t = heights.track->keys[k].time;
        if (time.Start() < t && t < time.End() && heights.records[k].legFraction < kLowest) return true;
    }
    return false;
}

// The keys around the time that is gone go, too, but for the one named and those that an animator posed.
enum class OwnKeysAround { Stay, Go };
template <typename List>
void CutTime(List& list, const Interval& gone, const Interval& around, int kept = -1,
             OwnKeysAround own = OwnKeysAround::Stay) {
    for (int k = int(list.records.size()) - 1; k >= 0; --k) {
        const Key& key = list.track->keys[k];
        const bool stays = k == kept || (key.posedBy == PosedBy::Animator && own == OwnKeysAround::Stay);
        const Interval& cut = stays ? gone : around;
        if (key.time >= cut.End())
            list.track->SetKeyTime(k, key.time - int(gone.Length()));
        else if (key.time >= cut.Start())
            list.DeleteKey(k);
    }
}

// Where a part has few keys, one that lies a moment before the cut, or behind it, may be the only one that
// tells how far it swings there. -1: others do.
int FindKeyAtCut(const KeyTrack& track, int time, int gone, const Interval& moment) {
    const SharedList<Key>& keys = track.keys;
    const int first = track.FindKeyAtOrAfterTime(moment.Start()),
              end = track.FindKeyAtOrAfterTime(moment.End());
    if (first == 0 || end == track.GetNumKeys()) return -1;
    const int before = keys[first - 1].time, behind = keys[end].time - gone;
    int alone = std::max(int(moment.Length()) - gone, 0) + std::max(KavGetTicksPerFrame(), kGaitFrame),
        found = -1;
    for (int k = first; k < end; ++k) {
        if (keys[k].time >= time && keys[k].time < time + gone) continue;
        const int joined = keys[k].time < time ? keys[k].time : keys[k].time - gone;
        const int away = std::min(joined - before, behind - joined);
        if (away > alone) alone = away, found = k;
    }
    return found;
}

// It can't get far from its feet.
int GetFarthestOfBody(const CutGap& gap) {
    return gap.gone / 2 + 5 * kGaitFrame;
}

// How long a hand needs on either side of a cut, where it is raised behind it and wasn't before.
template <typename List>
int GetTimeToJoin(const List& list, int from, int to) {
    constexpr int kShortest = 2 * kGaitFrame, kLongest = 6 * kGaitFrame;
    if constexpr (std::is_same_v<List, LimbKeyList>) {
        const int before = list.track->FindKeyAtOrBeforeTime(from - 1),
                  behind = list.track->FindKeyAtOrAfterTime(to);
        if (before < 0 || behind >= list.track->GetNumKeys()) return kShortest;
        const Point &last = list.records[before].endPosition, &next = list.records[behind].endPosition;
        const double reach = std::max({Length(Vec(last)), Length(Vec(next)), 1e-6});
        return std::clamp(int(kLongest * Distance(last, next) / reach), kShortest, kLongest);
    }
    return kShortest;
}

// A recorded body that runs before the cut and walks behind it is at other heights there. It goes on where
// these are near to each other.
int GetTimeOfSameHeight(const VerticalKeyList& heights, int time, const CutGap& gap) {
    constexpr float kPerFrame = 0.005f;  // leg lengths that it is worth to stay at the time
    const int frame = KavGetTicksPerFrame();
    const auto heightAt = [&heights](int t) {
        return heights.records[std::max(heights.track->FindKeyAtOrBeforeTime(t), 0)].legFraction;
    };
    int best = time;
    float least = INFINITY;
    for (int t = time - (time - gap.was.Start()) / frame * frame; t <= gap.NextLanding(); t += frame) {
        const float apart = std::abs(heightAt(t) - heightAt(t + gap.gone)) +
                            kPerFrame * float(std::abs(t - time)) / float(frame);
        if (apart < least) best = t, least = apart;
    }
    return best;
}

// How long a recorded body needs to come from where it is to where it goes on, if that isn't as high: an
// animator may have lowered it there.
int GetTimeToOtherHeight(const VerticalKeyList& heights, int from, int to) {
    constexpr float kAlike = 0.05f, kPace = 0.035f;  // in leg lengths, and a frame
    const float apart =
        std::abs(GetKeyedHeight(heights, from - KavGetTicksPerFrame()) - GetKeyedHeight(heights, to));
    return apart < kAlike ? 0 : int(apart / kPace * kGaitFrame);
}

// The poses before and behind such strides are alike, but for a little: that joins in a moment, once the last
// foot has left the ground. The body's height belongs to its feet, and until they land it goes straight on.
template <typename List>
void JoinAround(List& list, int time, const CutGap& gap) {
    constexpr bool isBody = std::is_same_v<List, HorizontalKeyList> ||
                            std::is_same_v<List, VerticalKeyList> || std::is_same_v<List, TurnKeyList>;
    if constexpr (std::is_same_v<List, VerticalKeyList>)
        if (gap.isRecorded) time = GetTimeOfSameHeight(list, time, gap);
    const int farthest = isBody ? GetFarthestOfBody(gap) : gap.gone + kLongestWay;
    time = GetTimeOfCut(*list.track, time, gap, time - farthest, time + farthest);
    const int liftOff = gap.was.Start();
    int moment = std::is_same_v<List, VerticalKeyList> ? 0 : GetTimeToJoin(list, time, time + gap.gone);
    if (std::is_same_v<List, HorizontalKeyList>) moment = std::max(moment, (gap.NextLanding() - liftOff) / 2);
    const int to = time + gap.gone;
    const bool cutsApart = !isBody && CutsPosesApart(*list.track, time, to);
    if (cutsApart) moment = kLongestWay / 2;
    bool leadsOver = cutsApart;
    if constexpr (std::is_same_v<List, VerticalKeyList>)
        if (gap.isRecorded) leadsOver = (moment = GetTimeToOtherHeight(list, time, to)) > 0;
    const int from = leadsOver ? time - moment : std::min(std::max(time - moment, liftOff + 1), time);
    const int end = std::max(list.track->GetLastKeyTime(), to);  // the last pose stays
    const int until = std::min(to + moment, end);
    CutTime(list, {time, to}, {from, until}, FindKeyAtCut(*list.track, time, gap.gone, {from, until}),
            cutsApart || GoOnBehind(*list.track, to, until) ? OwnKeysAround::Go : OwnKeysAround::Stay);
}

// The foot that lands twice in a row, where an odd number of footsteps was cut out.
std::optional<int> FindHoppingFoot(const FootprintTrack& footsteps, const CutGap& gap) {
    std::array<bool, 2> landsLast = {}, landsNext = {};
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = footsteps.sideLists[side];
        const int next = gap.nextSteps[side];
        landsLast[side] = next > 0 && steps[next - 1].start == gap.lastLanding;
        landsNext[side] = next < int(steps.size()) && steps[next].start == gap.NextLanding();
    }
    if (gap.isRecorded || landsLast[0] == landsLast[1]) return {};
    const int side = landsLast[1] ? 1 : 0;
    return landsNext[side] && !landsNext[1 - side] ? std::optional(side) : std::nullopt;
}

// Between these landings its poses keep time for the way on from those before the cut, and to those behind
// it. Several of them come nearer to each other.
void LeaveTimeForWays(LimbKeyList& leg, const Interval& swing, int cut) {
    constexpr double kAlmostHalf = 0.45;
    std::vector<int> before, behind;
    for (int k = 0; k < int(leg.records.size()); ++k) {
        const Key& key = leg.track->keys[k];
        if (key.posedBy == PosedBy::Animator && swing.Start() < key.time && key.time < swing.End())
            (key.time < cut ? before : behind).push_back(k);
    }
    const int way = std::min(int(kAlmostHalf * double(swing.Length())), kLongestWay / 2);
    const auto comeNearer = [&](const std::vector<int>& poses, int to, int farthest) {
        const int longest = int(swing.Length()) - way;
        if (farthest <= longest) return;
        for (const int k : poses) {
            const double away = leg.track->keys[k].time - to;
            leg.track->SetKeyTime(k, to + int(std::lround(away * longest / farthest)));
        }
    };
    if (!before.empty())
        comeNearer(before, swing.Start(), leg.track->keys[before.back()].time - swing.Start());
    if (!behind.empty()) comeNearer(behind, swing.End(), swing.End() - leg.track->keys[behind.front()].time);
}

// What a foot does on its footsteps stays. It went on to those that are gone: its way between the ones around
// the gap is to be made anew. To an animator's poses on that it goes as it did, and on from there.
void CutWayOfFoot(LimbRecord& limb, const FootprintTrack& footsteps, int side, int time, const CutGap& gap) {
    LimbKeyList& leg = limb.keys;
    const StepList& steps = footsteps.sideLists[side];
    const auto next = steps.begin() + gap.nextSteps[side];
    const int left = next == steps.begin() ? leg.track->GetFirstKeyTime() : std::prev(next)->End();
    int from = std::max(time, left + 1);
    if (next != steps.end())
        from = GetTimeOfCut(*leg.track, std::min(from, next->start), gap, std::min(left + 1, next->start),
                            next->start);
    else  // it ends as somebody posed it
        for (const Key& key : leg.track->keys)
            if (key.posedBy == PosedBy::Animator) from = std::max(from, key.time + 1);
    const Interval gone(from, from + gap.gone);
    Interval around = gone;
    const std::optional<int> hopping = FindHoppingFoot(footsteps, gap);
    if (next != steps.end()) {
        // Out of step the gait's keys around his poses may be of footsteps that are gone.
        if (hopping || !IsPosed(*leg.track, left + 1, from)) around.SetStart(std::min(left + 1, from));
        if (hopping || !IsPosed(*leg.track, gone.End(), next->start + gap.gone))
            around.SetEnd(next->start + gap.gone);
    }
    CutTime(leg, gone, around);
    if (hopping == side) LeaveTimeForWays(leg, {left, next->start}, from);
    if (next == steps.end()) LetGoOfFootsteps(limb, left + 1);
}

Point GetPlaceAt(const HorizontalKeyList& path, int time) {
    Point place;
    EvaluateHorizontalAtTime(path, float(path.track->GetEasedKeyParameter(time, true)), place);
    return place;
}

// How far strides lead that are cut out, whatever an animator had the body do there.
Vec GetWayOfStrides(const HorizontalKeyList& path, int from, int to) {
    HorizontalKeyList strides;
    strides.Assign(path);
    for (int k = int(strides.records.size()) - 1; k >= 0; --k)
        if (strides.track->keys[k].posedBy == PosedBy::Animator) strides.DeleteKey(k);
    const HorizontalKeyList& way = strides.records.size() < 2 ? path : strides;
    return Level(GetPlaceAt(way, to) - GetPlaceAt(way, from));
}

// Once the footsteps behind a gap have come nearer people wait over it.
bool WalksOnOver(const HorizontalKeyList& path, const Interval& gap) {
    const auto getWay = [&path](int from, int to) {
        return Length(Level(GetPlaceAt(path, to) - GetPlaceAt(path, from)));
    };
    const int first = path.track->GetFirstKeyTime(), last = path.track->GetLastKeyTime();
    const double beside = getWay(first, gap.Start()) + getWay(gap.End(), last);
    const double length = double(gap.Length());
    return 2 * getWay(gap.Start(), gap.End()) * (last - first - length) > beside * length;
}

// A swinging foot's way is told from the footsteps around it, and bends for those beyond them. These are
// others now, and it goes as it did.
void StoreWaysOfFeet(SkeletonRecord& record, const CutGap& gap) {
    constexpr int kBeside = 2;  // footsteps of that foot
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = record.footsteps.sideLists[side];
        const int next = gap.nextSteps[side];
        const int first = std::max(next - 1 - kBeside, 0),
                  last = std::min(next + kBeside, int(steps.size()) - 1);
        if (steps.empty()) continue;
        const bool isLastWay = next == int(steps.size());  // to no footstep
        const LimbKeyList& keys = record.legs[side].keys;
        for (int k = 0; k < int(keys.records.size()); ++k) {
            const int time = keys.track->keys[k].time;
            const LimbKeyRecord& key = keys.records[k];
            const bool isFree = key.footstepPhase == InAir && key.ikSpace == 0 && key.ikBlend == 0;
            const bool isBeside = steps[first].start < time && (isLastWay || time < steps[last].End());
            if (isFree && isBeside) StoreLegKeyOnFootsteps(record, side, k);
        }
    }
}

const Point& GetFormerPlace(const FootprintTrack& footsteps, int footstep, const FootprintTrack& former) {
    return former
        .positions[former.sideLists[int(footsteps.sides[footstep])][footsteps.sideSlots[footstep]].step];
}

// Where the footsteps lie once those behind the cut have come as near as the strides between led. They may
// still lie where they did, or be on their way.
void PlaceFootstepsAsCut(SkeletonRecord& record, const CutGap& gap, const Vec& way,
                         const FootprintTrack& former) {
    FootprintTrack& footsteps = record.footsteps;
    for (int i = 0; i < footsteps.count; ++i) {
        footsteps.positions[i] = GetFormerPlace(footsteps, i, former);
        if (footsteps.sideSlots[i] >= gap.nextSteps[int(footsteps.sides[i])]) footsteps.positions[i] -= way;
    }
}

// The body goes over the footsteps behind the cut as it was recorded once they have come nearer: beside the
// gap it was elsewhere on its own, the more so beside the first footstep or the last one.
void StorePlacesOverFootsteps(SkeletonRecord& record, const CutGap& gap, int time, const Vec& way,
                              const FootprintTrack& former) {
    HorizontalKeyList& path = record.horizontalKeys;
    const auto positions = record.footsteps.positions;
    for (int k = 0; k < int(path.records.size()); ++k)
        if (path.track->keys[k].time >= time) path.records.Edit(k).position -= way;
    PlaceFootstepsAsCut(record, gap, way, former);
    RefitComKeysToFootsteps(record);
    StoreWaysOfFeet(record, gap);
    UpdateVerticalKeyHeights(record);
    record.footsteps.positions = positions;
}

// How far they rise, as stairs do.
float GetRiseOfStrides(const SkeletonRecord& record, const CutGap& gap, const Vec& way,
                       const FootprintTrack& former) {
    const FootprintTrack& footsteps = record.footsteps;
    int next = 0;
    while (next < footsteps.count && footsteps.sideSlots[next] < gap.nextSteps[int(footsteps.sides[next])])
        ++next;
    if (next == 0 || next == footsteps.count) return 0;
    const Vec over = GetFormerPlace(footsteps, next, former) - GetFormerPlace(footsteps, next - 1, former);
    const double length = Length(Level(over));
    return length > 0 ? over.y * float(std::min(Length(way) / length, 1.0)) : 0;
}

// A foot that an animator posed on its way over the cut is there as it was from the body. On its footsteps
// that is another place now.
void StorePosedWaysOfFeet(SkeletonRecord& record, const CutGap& gap, Vec way, const FootprintTrack& former) {
    struct PosedKey {
        int side, key;
    };
    std::vector<PosedKey> posed;
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = record.footsteps.sideLists[side];
        const LimbKeyList& leg = record.legs[side].keys;
        const int next = gap.nextSteps[side];
        if (next == 0 || next == int(steps.size())) continue;
        const int first = leg.track->FindKeyAfterTime(steps[next - 1].End()),
                  end = leg.track->FindKeyAtOrAfterTime(steps[next].start);
        if (!IsPosed(*leg.track, steps[next - 1].End() + 1, steps[next].start)) continue;
        for (int k = first; k < end; ++k)
            if (leg.records[k].ikSpace == 0 && leg.records[k].ikBlend == 0) posed.push_back({side, k});
    }
    if (posed.empty()) return;
    const auto positions = record.footsteps.positions;
    way.y = GetRiseOfStrides(record, gap, way, former);
    PlaceFootstepsAsCut(record, gap, way, former);
    ReapplyComKeysToFootsteps(record);
    if (!adaptLocks[AdaptLockVertical])
        ReapplyVerticalKeyHeights(record, 0, record.motionEndFrame, HeightOf::LegLengths);
    for (const auto [side, k] : posed) {
        LimbRecord& leg = record.legs[side];
        LimbKeyRecord& key = leg.keys.records.Edit(k);
        key.endPosition = key.keyedPosition;
        key.endPosition *= leg.totalLength;
        StoreLegKeyOnFootsteps(record, side, k);
    }
    record.footsteps.positions = positions;
}

}  // namespace

std::optional<CutGap> FindCutStrides(SkeletonRecord& record) {
    constexpr int kShortest = 10 * kGaitFrame;  // no stride takes less
    std::optional<CutGap> gap = adaptLocks[AdaptLockTime] ? std::nullopt : FindCutGap(record.footsteps);
    const VerticalKeyList& heights = record.verticalKeys;
    if (!gap || gap->was.Length() <= kShortest || heights.records.empty() ||
        IsFlight(heights, gap->was, GravityPerTick(record)))
        return {};
    gap->isRecorded =
        IsRecorded(*record.horizontalKeys.track, gap->was) && HasKeysOfStrides(record, gap->was);
    // A film is cut wherever somebody wants it. What gaits do has to go on in step.
    if (!gap->isRecorded && !(gap->IsClosed() && !LiesOrSits(heights, gap->was) && FitTogether(record, *gap)))
        return {};
    return gap;
}

void CutStrides(SkeletonRecord& record, const CutGap& gap, const FootprintTrack& former) {
    FootprintTrack& footsteps = record.footsteps;
    const int time = RoundToFrame((gap.was.Start() + gap.NextLanding()) / 2);
    const int farthest = GetFarthestOfBody(gap);
    const int joint = GetTimeOfCut(*record.horizontalKeys.track, time, gap, time - farthest, time + farthest);
    const Vec way = GetWayOfStrides(record.horizontalKeys, joint, joint + gap.gone);
    const bool walksOn = WalksOnOver(record.horizontalKeys, gap.was);
    ForEachBodyKeyList(record, [&](auto& list) { JoinAround(list, time, gap); });
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        if (footsteps.sideLists[side].empty())  // it goes along with the body, as a hand does
            JoinAround(leg.keys, time, gap);
        else
            CutWayOfFoot(leg, footsteps, side, time, gap);
    }
    for (int i = 0; i < footsteps.count; ++i)
        if (footsteps.EntryOf(i).End() == gap.was.Start()) footsteps.freeFormSteps.Clear(i);
    footsteps.StoreFreeFormPeriods();
    UpdateKeyFootstepPhases(record);
    if (gap.isRecorded && walksOn && !adaptLocks[AdaptLockHorizontal])
        StorePlacesOverFootsteps(record, gap, joint, way, former);
    if (!gap.isRecorded) StorePosedWaysOfFeet(record, gap, walksOn ? way : Vec(), former);
}

}  // namespace kavel
