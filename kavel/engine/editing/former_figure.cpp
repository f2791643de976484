/*
 * Measures how a rig differs from the figure that its motion was made for, and lets the motion be
 * posed on that former figure for a while. The former limbs, spine, arm lengths and root offset
 * come from a FormerFigure; the former height, pelvis width, leg length and gravity come from the
 * record's footsteps. The scope classes write into the record itself and put the old values back
 * when they end, so nested ones have to end in reverse order. The search for a standing time and
 * place poses the record at the times it tries, and leaves it posed so.
 */
#include "kavel/engine/editing/former_figure.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "platform/host/base/interval.h"

namespace kavel {

constexpr float SAME_SIZE = 0.001f;
constexpr float SAME_PLACE = 0.01f;  // in leg lengths

FormerFigure::FormerFigure(const SkeletonRecord& record)
    : bendsKneesBack(DoFiguresKneesBendBack(record)), rootOffset(record.balanceVector) {
    for (int i = 0; i < 2; ++i) {
        CopyLimbStructure(legs[i], record.legs[i]);
        armLengths[i] = GetArmLength(record.arms[i]);
    }
    CopyChainStructure(spine, record.spine);
}

FormerFigure GetFigureOfReadMotion(const SkeletonRecord& figure) {
    FormerFigure former(figure);
    if (fileReading.FileVersion >= kFigureVersion) return former;
    // Of the figure of older files only the length of the legs is known: the rig's own, as small or large.
    former.bendsKneesBack = DoLegKeysBendBack(figure);
    // With own legs of 40 and a reference of 50 the ratio is 1.25, and the copied legs, arms and
    // root offset grow by it. The spine keeps the rig's own size. A missing reference gives 1.
    const float ratio = RatioTo(figure.legs[0].totalLength, figure.footsteps.refLegLength);
    for (LimbRecord& leg : former.legs) {
        Store(LoadVec(leg.linkLength) * ratio, leg.linkLength);
        leg.totalLength *= ratio;
        for (float& size : leg.hand.size) size *= ratio;
    }
    for (float& length : former.armLengths) length *= ratio;
    former.rootOffset *= ratio;
    return former;
}

// Counts the first two links only, although the record has a third length.
float GetArmLength(const LimbRecord& arm) {
    return arm.linkLength[0] + arm.linkLength[1];
}

// The reference comes first: RatioTo(40, 50) is 1.25. A zero or negative measure on either side
// gives 1, which also keeps the division from failing.
float RatioTo(float reference, float value) {
    return reference > 0 && value > 0 ? value / reference : 1;
}

// Corrects the growth of the first leg by how much shorter the second is, now and formerly. If the
// first grew from 40 to 50 and the second from 40 to 45, this is 1.25 * 0.9 / 1 = 1.125, the
// growth of the shorter leg.
float LegRatio(SkeletonRecord& record, const FormerFigure& former) {
    // Capped at 1: when the second leg is the longer one, the first already is the shorter.
    const auto shorterToFirst = [](const LimbRecord* legs) {
        return std::min(1.0f, RatioTo(legs[0].totalLength, legs[1].totalLength));
    };
    const float ratio =
        RatioTo(record.footsteps.refLegLength, ComputeLegLengths(record));  // of the first legs
    return ratio * shorterToFirst(record.legs) / shorterToFirst(former.legs);
}

bool IsOne(float ratio) {
    return std::abs(1 - ratio) < SAME_SIZE;
}

// With a former offset of 10, legs 1.2 times as long and an offset of 13 now, growth explains 12
// and the shift is 1.
Point RootShift(const SkeletonRecord& record, const FormerFigure& former, float legRatio) {
    Point shift;
    for (int i = 0; i < 3; ++i) shift[i] = record.balanceVector[i] - former.rootOffset[i] * legRatio;
    shift.w = 0;  // a direction
    return shift;
}

bool IsRootMoved(const SkeletonRecord& record, const FormerFigure& former, float legRatio) {
    return Length(RootShift(record, former, legRatio)) > SAME_PLACE * GetLegLength(record);
}

// The digit is clamped first because the range of links depends on it. Digit 4 on a foot with
// three digits becomes 2; a foot without digits gets 0 for both.
void ClampPivot(const LimbRecord& leg, LimbKeyRecord& key) {
    const int digits = leg.hand.digitCount;
    key.pivotDigit = std::clamp(key.pivotDigit, 0, std::max(digits - 1, 0));
    const int links = digits > 0 ? leg.hand.digits[key.pivotDigit].linkCount : 0;
    key.pivotLink = std::clamp(key.pivotLink, 0, links);  // a digit of n links can turn about n + 1 points
}

Point GetPlaceOnFootstep(const LimbRecord& leg) {
    return {leg.hand.size[AnkleHeight], 0, 0, 1};
}

// The key is taken by value, so clamping its pivot leaves the caller's key as it was.
Point WayToPivot(const LimbRecord& leg, LimbKeyRecord key) {
    if (!key.digitPivot || leg.hand.digitCount == 0)
        return SolePivot(leg, key.solePivot) - GetPlaceOnFootstep(leg);
    ClampPivot(leg, key);
    DigitChain toe = leg.hand.digits[key.pivotDigit];
    // The base within the foot serves as the world base, so the chain is computed in the axes of
    // the foot and its end can be compared with the place on the footstep.
    toe.worldBase = toe.base;
    toe.UpdateTransforms(key.pose.digits[key.pivotDigit], key.pivotLink, true);
    return toe.linkEnd.origin - GetPlaceOnFootstep(leg);
}

// In proportion to its leg.
static bool DoesFootDiffer(const LimbRecord& leg, const LimbRecord& old) {
    // The old ankle height is scaled with the leg before comparing. If a leg grew from 40 to 50
    // and its ankle height was 4, 5 is expected; up to 0.5 more or less counts as the same foot.
    const float ratio = RatioTo(old.totalLength, leg.totalLength);
    const float solesApart = leg.hand.size[AnkleHeight] - old.hand.size[AnkleHeight] * ratio;
    return leg.hand.digitCount != old.hand.digitCount ||
           leg.hand.digits[0].linkCount != old.hand.digits[0].linkCount ||
           std::abs(solesApart) > SAME_PLACE * leg.totalLength;
}

// Also when the other one alone has grown.
static bool DoesLegDiffer(const SkeletonRecord& record, const LimbRecord& leg, const LimbRecord& old,
                          float ratioOfFirst) {
    // In free form one more needs no refit.
    if (old.hasExtraLink != leg.hasExtraLink && (old.hasExtraLink || !record.freeForm)) return true;
    // Growth is measured against that of the first leg, so legs that both grew by 1.25 give 1 and
    // don't differ. For the first leg itself the quotient is 1, which leaves its foot to decide.
    return !IsOne(RatioTo(old.totalLength, leg.totalLength) / ratioOfFirst) || DoesFootDiffer(leg, old);
}

bool DoLegsDiffer(const SkeletonRecord& record, const FormerFigure& former) {
    const float ratio = RatioTo(former.legs[0].totalLength, record.legs[0].totalLength);
    // The former legs of such files are the rig's own, merely scaled, so comparing them would find
    // no difference. They count as differing without it.
    return fileReading.FileVersion < kFigureVersion ||
           DoesLegDiffer(record, record.legs[0], former.legs[0], ratio) ||
           DoesLegDiffer(record, record.legs[1], former.legs[1], ratio);
}

// Wider than DoLegsDiffer: an extra link that was added in free form counts here too.
bool DoFeetStandElsewhere(const SkeletonRecord& record, const FormerFigure& former) {
    return fileReading.FileVersion < FIRST_WITH_WHOLE_MOTION || DoLegsDiffer(record, former) ||
           record.legs[0].hasExtraLink != former.legs[0].hasExtraLink ||
           record.legs[1].hasExtraLink != former.legs[1].hasExtraLink;
}

bool HasFigureChanged(SkeletonRecord& record, const FormerFigure& former) {
    const FootprintTrack& track = record.footsteps;
    const float legRatio = LegRatio(record, former);
    // Even growth has to be tested here by itself, since DoLegsDiffer ignores it: legs that are
    // all 1.2 times as long show up only in these ratios.
    return !IsOne(RatioTo(track.refHeight, ComputeFigureHeight(record))) || !IsOne(legRatio) ||
           !IsOne(RatioTo(track.refPelvisWidth, record.pelvisDims[CentreToHip])) ||
           DoLegsDiffer(record, former) || IsRootMoved(record, former, legRatio);
}

OnFormerLegs::OnFormerLegs(SkeletonRecord& record, const FormerFigure& former)
    : record_(record),
      pelvisWidth_(record.pelvisDims[CentreToHip]),
      gravity_(record.gravity),
      balance_(record.balanceVector) {
    // In free form the body stays where it was, on footsteps its centre of mass does.
    if (record.freeForm) record.balanceVector = former.rootOffset;
    // The present legs are saved before the former ones overwrite them; the destructor has no
    // other source for them.
    for (int i = 0; i < 2; ++i) CopyLimbStructure(present_[i], record.legs[i]);
    for (int i = 0; i < 2; ++i) CopyLimbStructure(record.legs[i], former.legs[i]);
    CopyChainStructure(spine_, record.spine);
    CopyChainStructure(record.spine, former.spine);
    for (int i = 0; i < 2; ++i) {
        std::ranges::copy(record.arms[i].linkLength, armLinks_[i]);
        // Of the former arms only the length is known, so the present links are scaled to it: an
        // arm of 60 that used to be 45 has each link multiplied by 0.75.
        const float ratio = RatioTo(GetArmLength(record.arms[i]), former.armLengths[i]);
        for (float& length : record.arms[i].linkLength) length *= ratio;
    }
    // A reference of zero means that the measure is unknown; the record then keeps its own.
    if (record.footsteps.refPelvisWidth > 0) record.pelvisDims[CentreToHip] = record.footsteps.refPelvisWidth;
    if (record.footsteps.refGravity > 0) record.gravity = record.footsteps.refGravity;
}

// Puts everything back whether or not it was swapped, so changes made to these measures in the
// meantime are lost. The record has to outlive this object.
OnFormerLegs::~OnFormerLegs() {
    for (int i = 0; i < 2; ++i) CopyLimbStructure(record_.legs[i], present_[i]);
    CopyChainStructure(record_.spine, spine_);
    for (int i = 0; i < 2; ++i) std::ranges::copy(armLinks_[i], record_.arms[i].linkLength);
    record_.pelvisDims[CentreToHip] = pelvisWidth_;
    record_.gravity = gravity_;
    record_.balanceVector = balance_;
}

// Outside figure mode nothing is swapped. legs_ is declared after shaped_ and therefore undone
// first, so that the present legs are back before the kept figure is restored.
OnFormerFigure::OnFormerFigure(SkeletonRecord& record, const FormerFigure* former) : shaped_(record) {
    if (!record.figureMode) return;
    if (former) legs_.emplace(record, *former);
    record.figureMode = 0;
}

LegsByAngles::LegsByAngles(SkeletonRecord& record, Which which) : record_(record) {
    for (int side = 0; side < 2; ++side) {
        // A leg that is passed over keeps an empty list of blends, so the destructor doesn't touch
        // its keys either.
        if (which == OnObjects && !HasLimbIKObjectMatrix(record.legs[side])) continue;
        for (LimbKeyRecord& key : record.legs[side].keys.records.EditAll()) {
            blends_[side].push_back(key.ikBlend);
            key.ikBlend = 0;
        }
    }
}

// Blends return by index: no key may be added, removed or reordered while this lives.
LegsByAngles::~LegsByAngles() {
    for (int side = 0; side < 2; ++side) {
        auto& keys = record_.legs[side].keys.records;
        for (std::size_t k = 0; k < blends_[side].size(); ++k) keys.Edit(k).ikBlend = blends_[side][k];
    }
}

// Measured straight down from the ankle, however the foot is tilted: an ankle at 12 with an ankle
// height of 4 gives 8.
float GetSoleHeightOf(const LimbRecord& leg) {
    return GetLimbEndPosition(leg).y - leg.hand.size[AnkleHeight];
}

// The record stays posed at this time afterwards, and WhereItStands reads the ankles from that
// pose.
float GetSoleHeight(SkeletonRecord& record, int time) {
    const LegsByAngles onObjects(record, LegsByAngles::OnObjects);
    EvaluatePosture(record, time);
    RunForwardKinematics(record, false);
    return std::min(GetSoleHeightOf(record.legs[0]), GetSoleHeightOf(record.legs[1]));
}

// Of the first key that holds a foot in place. INT_MAX where none does.
static int FindHeldTime(const SkeletonRecord& record) {
    int first = INT_MAX;
    for (const LimbRecord& leg : record.legs) {
        const auto& keys = leg.keys.records;
        // Records and track keys run in parallel, so the index found in one gives the time in the
        // other.
        const auto held = std::ranges::find_if(keys, HoldsPlace);
        if (held != keys.end() && !HasLimbIKObjectMatrix(leg))
            first = std::min(first, leg.keys.track->keys[held - keys.begin()].time);
    }
    return first;
}

int FindStandingTime(SkeletonRecord& record) {
    // A key that holds a foot settles the matter without posing anything; heights are sampled only
    // when there is none.
    if (const int held = FindHeldTime(record); held < INT_MAX) return held;
    const SharedList<Key>& keys = record.legs[0].keys.track->keys;
    if (keys.empty()) return 0;

    // The lower foot of a recorded motion rests about on the scene's ground when it stands. In flight it
    // doesn't.
    constexpr int kStep = TicksPerSecond / 30, kMoment = 3, kLongestFlight = 30;  // in steps
    // How much the sole may rise and fall while it counts as resting: 0.4 units for legs of 50.
    const float legLength = GetLegLength(record), asHigh = 0.008f * legLength;
    const int start = keys[0].time;
    int first = 0, end = 0;
    GetKeyRange(record, &first, &end);
    std::vector<float> heights;
    int standing = 0;
    // Each pass adds one sample and tests the four that end with it: at last = 5 these are samples
    // 2 to 5. Rests can thus begin up to 30 steps, about a second, after the first key. The end of
    // the motion may cut this short.
    for (int last = 0; last <= kLongestFlight + kMoment && start + last * kStep <= end; ++last) {
        heights.push_back(GetSoleHeight(record, start + last * kStep));
        const int i = last - kMoment;
        if (i < 0) continue;
        const auto [low, high] = std::minmax_element(heights.begin() + i, heights.end());
        // A rest must be level and also lie about on the scene's ground, for which GroundFor gives
        // 0.
        if (*high - *low > asHigh || GroundFor(heights[i], legLength) != 0) continue;
        if (i == 0) return start;
        // The lowest rest wins, and the earlier of equal ones. The comparison starts from sample
        // 0, so a rest has to be lower than the beginning to replace it.
        if (heights[i] < heights[standing]) standing = i;
    }
    // Who jumps on at once never rests. In flight the ground is where such a motion comes down.
    if (standing == 0 && !heights.empty() && GroundFor(heights[0], legLength) != 0) {
        // Reached when the motion begins off the scene's ground and no rest was taken. If even the
        // lowest sample isn't near that ground, the time of the first key remains.
        const auto lowest = std::ranges::min_element(heights);
        if (GroundFor(*lowest, legLength) == 0) standing = int(lowest - heights.begin());
    }
    return start + standing * kStep;
}

// On footsteps the time isn't used: the place is that of the first horizontal key, at the start
// height of the footsteps.
Point WhereItStands(SkeletonRecord& record, int time) {
    Point place;
    if (!record.freeForm && record.footsteps.count > 0) {
        // A footstep follows feet of another build, while the body stays.
        const auto& path = record.horizontalKeys.records;
        place = path.empty() ? record.footsteps.positions[0] : path[0].position;
        place.y = GetStartHeight(record.footsteps);
        return place;
    }
    // GetSoleHeight may create another of these inside. It saves the zeros set here and puts zeros
    // back, and the real blends return when this one ends.
    const LegsByAngles legs(record);
    // Has to come before the loop, because it poses the legs whose ankles are averaged there:
    // ankles at 10 and 30 add 5 and 15, giving 20.
    place.y = GetSoleHeight(record, time);
    for (const LimbRecord& leg : record.legs) {
        Point ankle = GetLimbEndPosition(leg);
        for (int axis : {0, 2}) place[axis] += ankle[axis] / 2;
    }
    return place;
}

}  // namespace kavel
