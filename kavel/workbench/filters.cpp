/*
 * Filters the motion of a track and writes it back as keys. Filter() takes a range and Fix() a
 * list of marks; both check the track, save undo and end the limb's anchor before Rewrite() gets
 * one interval to sample and one to write. Rewrite() samples the track without its extra tracks,
 * runs the calculator, blends towards keys that stay and writes piece by piece. After the tracks
 * of a rig are done, SettleFilteredRig() must bring footsteps and the motion between keys up to
 * date. MakeSmoothingFilter() joins each kind with its kernel and calculator.
 */
#include "kavel/workbench/filters.h"

#include <algorithm>
#include <cmath>

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/shown_values.h"
#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/filter_kernels.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/track_repairs.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// With fewer keys, Fix() and Filter() say so on the prompt line and change nothing.
constexpr int kFewestKeys = 3;

// In order, as they stand.
std::vector<int> KeyTimesOf(KavSlaveControl& track) {
    // The callers search the result by bisection, so the times have to be ascending.
    Tab<int> times;
    track.KeyTimes(times, Interval::AllTime(), 0);
    std::vector<int> all(times.Count());
    for (int i = 0; i < times.Count(); ++i) all[i] = times[i];
    return all;
}

// The marks with so many frames on either side. What overlaps or touches is one interval.
std::vector<Interval> ExpandFrameList(std::vector<int> marks, int half) {
    const int frame = GetTicksPerFrame();
    std::sort(marks.begin(), marks.end());
    std::vector<Interval> intervals;
    for (const int t : marks) {
        // In frames, with half = 2: marks 10 and 15 give 8 to 12 and 13 to 17, which touch and
        // become 8 to 17. A mark at 16 would begin at 14 and stay apart.
        if (intervals.empty() || t - half * frame > intervals.back().End() + frame) {
            intervals.push_back(Interval(t - half * frame, t + half * frame));
        } else {
            intervals.back().SetEnd(t + half * frame);
        }
    }
    return intervals;
}

// An interval widened by whole frames, so that it reaches the keys around it: these are written too when no
// key lies at its ends.
Interval ReachKeys(const Interval& interval, const std::vector<int>& keys) {
    const int frame = GetTicksPerFrame();
    // Rounds up to whole frames, and a negative distance to 0: with 160 ticks in a frame, 200
    // becomes 320.
    const auto roundUp = [frame](int ticks) { return (std::max(ticks, 0) + frame - 1) / frame * frame; };
    // Finds the last key at or before the start and the first one at or after the end. With keys
    // at frames 0, 10 and 20, an interval from 12 to 14 grows to 10 to 20. Where no such key
    // exists, that end stays.
    const auto behind = std::upper_bound(keys.begin(), keys.end(), interval.Start());
    const auto after = std::lower_bound(keys.begin(), keys.end(), interval.End());
    const int first = behind == keys.begin() ? interval.Start() : *(behind - 1);
    const int last = after == keys.end() ? interval.End() : *after;
    return Interval(interval.Start() - roundUp(interval.Start() - first),
                    interval.End() + roundUp(last - interval.End()));
}

// Towards the keys before and behind what is written, which stay, the motion goes over into what it was: it
// would jump there.
template <class Samples>
void GoOverAtEnds(const Samples& former, Samples& filtered, KavSlaveControl& track, const Interval& written,
                  int width) {
    // The keys are read before anything is written, so they are still those of the former motion.
    const std::vector<int> keys = KeyTimesOf(track);
    const Interval reached = ReachKeys(written, keys);
    // What lies before first and from behind on are the keys that stay. If there are none on a
    // side, nothing is blended there.
    const auto first = std::lower_bound(keys.begin(), keys.end(), reached.Start());
    const auto behind = std::upper_bound(keys.begin(), keys.end(), reached.End());
    // The blend is one frame longer than half the kernel: 3 frames for width 5. One frame from a
    // key that stays, a sample then takes a third of the filtered value, and from three frames on
    // all of it.
    const float whole = float((width / 2 + 1) * GetTicksPerFrame());
    for (int i = 0; i < int(filtered.samples.size()); ++i) {
        const int t = filtered.TimeOf(i);
        float share = 1;
        // Where both sides are near, the smaller share counts.
        if (first != keys.begin()) share = std::min(share, float(t - *(first - 1)) / whole);
        if (behind != keys.end()) share = std::min(share, float(*behind - t) / whole);
        // At or beyond a key that stays, the share is 0 or less and is cut to 0, which gives the
        // former value back.
        if (share < 1)
            filtered.samples[i] =
                SampleBetween(former.GetSampleAtTime(t), filtered.samples[i], std::max(share, 0.0f));
    }
}

// Long stretches are written piece by piece, so that the user sees how far they are.
template <class Samples>
void WriteFiltered(Samples samples, KavSlaveControl& track, INode* reference, const Interval& written) {
    constexpr int kPiece = 1000;  // frames
    // A double, so that the divisions below keep their fractions and floor and ceil can round
    // outwards, also for times before 0.
    const double frame = GetTicksPerFrame();
    const int first = int(std::floor(written.Start() / frame)), last = int(std::ceil(written.End() / frame));
    // Pieces are in whole frames and share none: 0 to 2500 is written as 0 to 999, 1000 to 1999
    // and 2000 to 2500. Progress is told only when there is more than one kPiece to cover.
    for (int start = first; start <= last; start += kPiece) {
        if (last - first > kPiece) ShowRepairProgress(float(start - first) / float(last - first));
        samples.WriteKeysInIntervals(track, reference, {Interval(start, std::min(start + kPiece - 1, last))},
                                     false);
    }
}

// A foot that stands and a hand that holds on go on doing so where they are.
void KeepPlantedPlaces(KavSlaveControl& track, const PosTime& places, PosTime& filtered) {
    constexpr float kStays = 0.001f;  // of the limb's length
    const LimbRecord* limb = GetLimbRecordOfPart(*track.master->records.record, track.part);
    // Parts that aren't limbs, such as the body, have nothing planted.
    if (!limb) return;
    const auto& keys = limb->keys.records;
    const int count = int(keys.size());
    // Tells whether the limb rests from this key to the next. Indices out of range give false, so
    // the loop below may ask about -1 and about the last key.
    const auto staysBehind = [&](int key) {
        if (key < 0 || key + 1 >= count || !HoldsPlace(keys[key]) || !HoldsPlace(keys[key + 1])) return false;
        const LimbKeyRecord &from = keys[key], &to = keys[key + 1];
        // It rests if the next key joins the pivot, or if the pivot moves by less than a
        // thousandth of the limb's length.
        return to.ikJoinedPivot ||
               Distance(PivotAtNextKey(from, to), from.firstPivot) < kStays * limb->totalLength;
    };
    for (int key = 0; key < count; ++key) {
        const int time = limb->keys.track->keys[key].time;
        // Both ends of a rest are put back: if the limb rests from key 3 to key 4, key 3 is found
        // by the second test and key 4 by the first.
        if (staysBehind(key - 1) || staysBehind(key))
            filtered.SetSampleAtTime(time, places.GetSampleAtTime(time));
    }
}

// Such tracks can be filtered as plain numbers instead of as the place of a node.
bool HasValues(KavSlaveControl& track) {
    return IsComPositionPart(track.part) || IsEulerCurveTrack(track);
}

// Else the feet would jump at their footsteps, or the next edit of one would move what follows them.
void StandOnFootsteps(KavMaster& master, const std::set<int>& edited) {
    SaveUndo(master, 0);  // may replace the record
    SkeletonRecord& record = *master.records.record;
    // Keys that move the body count as well, since they carry the legs along.
    const auto movesFeet = [](int part) { return IsLegGroupPartId(part) || DoKeysMoveBody(part); };
    // Only a rig with footsteps, outside free form and with no layer below, goes further.
    if (record.freeForm || record.layerBelow || record.footsteps.count == 0 ||
        std::ranges::none_of(edited, movesFeet))
        return;
    for (LimbRecord& leg : record.legs) {
        const auto isOfLeg = [&](int part) {
            return IsLegGroupPartId(part) && GetLimbRecordOfPart(record, part) == &leg;
        };
        // A leg none of whose parts was edited keeps its keys as they are.
        if (std::ranges::none_of(edited, isOfLeg)) continue;
        // The keys are reset first and then each is stored again as an edited one, in the order of
        // the track.
        ResetLimbKeys(&master, record, leg, false);
        for (int key = 0; key < int(leg.keys.records.size()); ++key) StoreEditedLimbKey(record, leg, key);
    }
    // Edited body tracks need the update that follows the body's keys; otherwise that of the
    // footstep motion is enough.
    std::ranges::any_of(edited, IsBodyTrackPartId) ? FollowBodyKeys(record) : UpdateFootstepMotion(record);
}

}  // namespace

// To be called once for a rig, with all the parts that were edited. Footsteps come first, as they
// may still change leg keys; then the motion between keys follows, and the change is announced
// when everything is in place.
void SettleFilteredRig(KavMaster& master, const std::set<int>& parts) {
    StandOnFootsteps(master, parts);
    for (int part : parts) FollowPartBetweenKeys(master, part);
    TellRigChanged(master, RigChange::Motion);
}

// ---- What rotation and position filters have in common.

bool BasicFilter::Fix(KavSlaveControl& track, const std::vector<int>& marks) {
    const std::vector<int> keys = KeyTimesOf(track);
    if (int(keys.size()) < kFewestKeys) {
        TellOnPromptLine(text::TooFewKeysToFilter);
        return false;
    }
    if (!MayWrite(track)) return false;
    // What a way does beyond the ends of the samples is a guess. They lie beyond what is written, but not
    // where the body stands still.
    const int half = calculator->GetWidth() / 2;
    // Half a kernel of extra samples on either side lets the samples that are written see real
    // neighbours. With width 5 that is two frames.
    const int margin = half * GetTicksPerFrame();
    const Interval moving(keys.front(), keys.back());
    // Undo is saved once for all intervals, after the last check that may refuse.
    SaveUndo(*track.master, 0);
    EndAnchorOf(*track.master, track.part);
    for (const Interval& interval : ExpandFrameList(marks, half)) {
        const Interval reached = ReachKeys(interval, keys);
        // The part sampled is widened to the keys around and by the margin, then cut to the time
        // between the first and last key. The interval to write is passed as it is; GoOverAtEnds()
        // widens it again for itself.
        Rewrite(track, Interval(reached.Start() - margin, reached.End() + margin) & moving, interval);
    }
    return true;
}

bool BasicFilter::Filter(KavSlaveControl& track, const Interval& range) {
    const std::vector<int> keys = KeyTimesOf(track);
    const auto first = std::lower_bound(keys.begin(), keys.end(), range.Start());
    const auto behind = std::upper_bound(keys.begin(), keys.end(), range.End());
    // Also refuses a range without a key in it, where first and behind meet.
    if (int(keys.size()) < kFewestKeys || first >= behind) {
        TellOnPromptLine(text::TooFewKeysToFilter);
        return false;
    }
    if (!MayWrite(track)) return false;
    SaveUndo(*track.master, 0);
    EndAnchorOf(*track.master, track.part);
    // All the motion is sampled, but only what lies between the first and last key in the range is
    // written: with keys at 0, 10, 20 and 30, a range from 5 to 25 writes 10 to 20.
    Rewrite(track, Interval(keys.front(), keys.back()), Interval(*first, *(behind - 1)));
    return true;
}

bool BasicFilter::FilterTrack(KavSlaveControl& track, bool selectedOnly) {
    if (!selectedOnly) return Filter(track, Interval::AllTime());
    const std::vector<int> keys = KeyTimesOf(track);
    BitArray selected;
    // Asked for with the same interval and flags as the key times, so that bit i belongs to
    // keys[i].
    track.KeySelection(selected, Interval::AllTime(), 0);
    std::vector<int> marks;
    for (int i = 0; i < int(keys.size()); ++i) {
        if (selected.Test(i)) marks.push_back(keys[i]);
    }
    // Without a selected key it returns false and gives no message.
    return !marks.empty() && Fix(track, marks);
}

// ---- Rotations.

void BasicQuatFilter::Rewrite(KavSlaveControl& track, Interval sampled, const Interval& written) {
    // The cast is unchecked: a filter of rotations must have been made with a calculator for
    // rotations.
    auto& convolution = static_cast<QuatFilterCalculator&>(*calculator);
    // Must live until the keys are written, so that sampling and writing both concern the track's
    // own motion.
    const WithoutExtraTracks ownMotion(*track.master);
    INode* node = track.GetNode();
    // Rotations are sampled and written relative to the parent; the two must use the same
    // reference.
    INode* parent = node ? node->Parent() : nullptr;
    QuatTime samples;
    samples.SampleRange(track, parent, sampled, 0, 1);
    convolution.SetInput(samples);
    // The filter passes itself, so that a calculator can call back AdaptWeights().
    convolution.Calculate(*this);
    QuatTime filtered = convolution.GetOutput();
    GoOverAtEnds(samples, filtered, track, written, calculator->GetWidth());
    WriteFiltered(std::move(filtered), track, parent, written);
}

void AdaptiveGaussianQuatFilter::AdaptWeights(int i, const std::vector<Quat>& path,
                                              std::vector<float>& weights) const {
    // Weakens neighbours that lie far from the median of the window, so that a spike counts little
    // in the mean.
    const int width = int(weights.size());
    // From the first of them on: a steady turn then has its middle in sample i.
    const Quat first = PlaceOnWay(path, i - width / 2);
    const auto around = [&](int k) { return PlaceOnWay(path, i + k - width / 2) - first; };
    // Of equal ones the later counts as the smaller.
    std::vector<std::pair<float, int>> byLength(width);
    // Squared lengths are enough for ordering. The index is stored negated and turned back when
    // the median is read.
    for (int k = 0; k < width; ++k) byLength[k] = {around(k) % around(k), -k};
    const auto middle = byLength.begin() + width / 2;
    // Only the middle element has to be in its place: for width 5, the third shortest.
    std::nth_element(byLength.begin(), middle, byLength.end());
    const Quat median = around(-middle->second);
    for (int k = 0; k < width; ++k) {
        const Quat apart = median - around(k);
        // A place at the median keeps its weight, one at distance 1 gets half, one at distance 3 a
        // quarter. The 1 also prevents division by zero.
        weights[k] /= std::sqrt(apart % apart) + 1;
    }
}

// ---- Positions.

bool BasicPosFilter::MovesNode(KavSlaveControl& track) const {
    // Shown values are places only while the workbench shows positions. Own values are places for
    // tracks without numbers of their own, and for a hand or foot link with Euler angles.
    if (values == FilteredValues::Shown) return curveDisplay.curveKind == CURVES_POSITION;
    return !HasValues(track) || track.IsEulerHandFootLink();
}

bool BasicPosFilter::MayWrite(KavSlaveControl& track) {
    if (!MovesNode(track)) {
        // Numbers of the track's own are filtered without the checks for placing a node. A track
        // that has neither gets the hint to show positions.
        if (HasValues(track)) return true;
        TellOnPromptLine(text::ShowPositionsFirst);
        return false;
    }
    return MayKeyInCurrentMode(*track.master, true) && MayKeyLimbOnLayer(*track.master, track.part, true);
}

void BasicPosFilter::Rewrite(KavSlaveControl& track, Interval sampled, const Interval& written) {
    auto& convolution = static_cast<PosFilterCalculator&>(*calculator);
    const WithoutExtraTracks ownMotion(*track.master);
    // Shown positions are measured from the node that the curve uses, and written back against the
    // same one.
    INode* reference = values == FilteredValues::Shown ? track.curveHandler->GetReferenceNode() : nullptr;
    PosTime samples;
    samples.SampleRange(track, reference, sampled, 0, 1, MovesNode(track));
    convolution.SetInput(samples);
    convolution.Calculate(*this);
    PosTime filtered = convolution.GetOutput();
    GoOverAtEnds(samples, filtered, track, written, calculator->GetWidth());
    // Comes after the blending, so that planted places have the last word.
    if (MovesNode(track)) KeepPlantedPlaces(track, samples, filtered);
    WriteFiltered(std::move(filtered), track, reference, written);
}

// Euler angles are filtered as plain numbers, unless the track uses Euler curves; everything else
// is filtered as rotations.
BaseFilter& AngleFilter::For(KavSlaveControl& track) const {
    return IsEulerCurveTrack(track) && !track.UsesEulerCurves() ? *angles : *rotations;
}

// ---- One of each kind.

std::unique_ptr<BaseFilter> MakeSmoothingFilter(Smoothing kind, int width, float damping,
                                                FilteredValues values) {
    // While positions are shown, the caller's choice gives way to what is seen.
    if (curveDisplay.curveKind == CURVES_POSITION) values = FilteredValues::Shown;
    // Sets the kernel before the calculator passes to its filter, which then owns it.
    const auto withKernel = [=](auto calculator, auto setKernel, float amount) {
        setKernel(width, amount, *calculator);
        return calculator;
    };
    const auto positions = [=](auto setKernel, float amount,
                               FilteredValues of) -> std::unique_ptr<BaseFilter> {
        return std::make_unique<BasicPosFilter>(
            withKernel(std::make_unique<PosFilterCalculator>(), setKernel, amount), of);
    };
    // Builds both filters with the same kernel, as AngleFilter chooses between them for each
    // track.
    const auto angles = [=](auto setKernel) -> std::unique_ptr<BaseFilter> {
        return std::make_unique<AngleFilter>(
            std::make_unique<BasicQuatFilter>(
                withKernel(std::make_unique<LinearQuatFilterCalculator>(), setKernel, damping)),
            positions(setKernel, damping, FilteredValues::Own));
    };
    switch (kind) {
        case Smoothing::AngleSmoothing: return angles(SetSmoothingKernel);
        case Smoothing::AngleBlurring: return angles(SetBinomialKernel);
        case Smoothing::AngleBoosting: return angles(SetBoostingKernel);
        case Smoothing::AdvancedAngleSmoothing:
            // Its weights always add up to one: a scale has no effect, and zero would leave none.
            return std::make_unique<AngleFilter>(
                std::make_unique<AdaptiveGaussianQuatFilter>(
                    withKernel(std::make_unique<NonLinearQuatFilterCalculator>(), SetBinomialKernel, 1)),
                positions(SetBinomialKernel, 1, FilteredValues::Own));
        case Smoothing::PositionSmoothing: return positions(SetSmoothingKernel, damping, values);
        case Smoothing::PositionBlurring: return positions(SetBinomialKernel, damping, values);
        case Smoothing::PositionBoosting: return positions(SetBoostingKernel, damping, values);
        // Count is no kind of its own and yields null, which callers must not dereference.
        case Smoothing::Count: break;
    }
    return nullptr;
}

}  // namespace kavel
