// Samples become keys again: those of keys as the values that curves show, those of nodes as rotations and
// places.
#include <algorithm>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/key_writers.h"
#include "kavel/workbench/sample_arrays.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The times keep the order of the track's keys. KeyTimesAround does binary searches in them and so
// needs them ascending.
std::vector<int> KeyTimes(KavSlaveControl& track, bool selectedOnly) {
    std::vector<int> times;
    const NodeKeys keys(track);
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        if (keys.Has(i) && (!selectedOnly || keys.IsSelected(key))) times.push_back(key.time);
    }
    return times;
}

// Counts from start, which need not be a whole frame: with 160 ticks per frame, 80 to 400 gives
// 80, 240 and 400. An end before the start gives none. The counter has 64 bits because its last
// addition goes beyond end, and that may not fit an int.
std::vector<int> FramesOf(int start, int end) {
    std::vector<int> times;
    for (int64_t t = start; t <= end; t += GetTicksPerFrame()) times.push_back(int(t));
    return times;
}

// Those in the intervals, and the nearest ones beside them where none lies in the first or last frame.
std::vector<int> KeyTimesAround(KavSlaveControl& track, const std::vector<Interval>& frames) {
    const std::vector<int> keys = KeyTimes(track, false);
    // One flag for each key, so that a key near several intervals is still listed once and in
    // order.
    std::vector<bool> isNear(keys.size());
    const int frame = GetTicksPerFrame();
    for (const Interval& interval : frames) {
        const int start = interval.Start() * frame;
        // A reversed interval shrinks to its start; otherwise first could come after last, and the
        // fill below would run backwards.
        const int end = std::max(start, interval.End() * frame);
        auto first = std::lower_bound(keys.begin(), keys.end(), start);
        auto last = std::upper_bound(keys.begin(), keys.end(), end);
        // With 160 ticks per frame, frames 10 to 20 are 1600 to 3200. Of keys at 0, 1000, 2000,
        // 4000 and 6000 only 2000 lies inside, and in neither the first nor the last frame, so
        // 1000 and 4000 join it.
        if ((first == keys.end() || *first >= start + frame) && first != keys.begin()) --first;
        if ((last == keys.begin() || last[-1] <= end - frame) && last != keys.end()) ++last;
        std::fill(isNear.begin() + (first - keys.begin()), isNear.begin() + (last - keys.begin()), true);
    }
    std::vector<int> times;
    for (size_t i = 0; i < keys.size(); ++i)
        if (isNear[i]) times.push_back(keys[i]);
    return times;
}

// Undoes what QuatTime::SampleRange did: there the reference's rotation was taken out, here the
// one that it has at t is put back to get a rotation in the world.
void WriteToNode(KavSlaveControl& track, INode* reference, int t, const Quat& sample) {
    Matrix3 frame = reference ? reference->WorldMatrix(t) : Matrix3();
    frame.NoScale();
    SetLinkWorldRotationAndKey(*track.master, sample * Quat(frame), t, track.part, track.link);
}

void WriteToNode(KavSlaveControl& track, INode* reference, int t, const Point3& sample) {
    constexpr float kNoMove = 1e-5f;  // of a leg's length
    INode* node = track.GetNode();
    const Point3 origin = reference ? reference->WorldMatrix(t).Translation() : Point3();
    // The way from where the node is at t now to the place that the sample asks for, in world
    // space.
    const Point3 move = sample + origin - node->WorldMatrix(t).Translation();
    const SkeletonRecord& record = *track.master->records.record;
    // The limit grows with the rig: for a leg of 100 units, moves up to 0.001 are not written. The
    // time itself has been through AddKeys already.
    if (Length(move) <= kNoMove * GetLegLength(record)) return;
    PartTransformRecord request;
    request.InitKind0(node->ParentMatrix(t), Matrix3(), move);
    SetLinkValue(*track.master, request, t, track.part, GetLinkToPlace(record, track.part, track.link));
}

// A rotation needs no track, but takes one so that WriteAtTimes can call either overload by the
// type of the sample.
void WriteToKey(KeyWriter& writer, KavSlaveControl&, int t, const Quat& sample) {
    writer.WriteRotation(t, sample);
}

void WriteToKey(KeyWriter& writer, KavSlaveControl& track, int t, const Point3& sample) {
    // The same test as in PosTime::SampleRange, so that values go back as the kind that they were
    // read as.
    if (IsComPositionPart(track.part))
        writer.WritePosition(t, sample, false);
    else
        writer.WriteAngles(t, sample, false);
}

// All writing of samples ends here, once the times are chosen. Samples from nodes go back as world
// rotations and moves, those from keys through the KeyWriter. A time between two samples gets a
// value between them.
template <class Samples>
void WriteAtTimes(const Samples& samples, KavSlaveControl& track, INode* reference,
                  const std::vector<int>& times) {
    // Asked before any scope opens, so that no edit begins when there is nothing to write. The
    // helpers below use the master, its record and the node without asking again.
    if (samples.samples.empty() || times.empty() || !track.master || !track.master->records.record ||
        !track.GetNode())
        return;
    const AnimateScope setsKeys(true);
    const RigEdit step(*track.master, text::SetKeyUndo);
    {
        // The inner block makes these scopes end, the last one first, before TellKeysEdited runs.
        const EditScope quiet;
        const SolvingWaits untilAllAreThere;
        const WhereMotionIs motion;
        KeyWriter writer(track);
        // AddKeys gets all the times at once, before the first value is written and before
        // KeysSetTogether begins.
        writer.AddKeys(times);
        const KeysSetTogether all(*track.master->records.record);
        for (int t : times) {
            if (samples.fromNodes)
                WriteToNode(track, reference, t, samples.GetSampleAtTime(t));
            else
                WriteToKey(writer, track, t, samples.GetSampleAtTime(t));
        }
    }
    TellKeysEdited(track);
}

template <class Samples>
std::vector<int> TimesOf(const Samples& samples, const BitArray& chosen) {
    std::vector<int> times;
    // Bit i stands for sample i, and bits beyond the last sample are not looked at.
    for (int i = 0; i < int(samples.samples.size()); ++i)
        if (chosen.Test(i)) times.push_back(samples.TimeOf(i));
    return times;
}

// With perFrame the times come from the range of the samples, and neither the present keys nor
// their selection matter.
template <class Samples>
void WriteAllKeys(const Samples& samples, KavSlaveControl& track, INode* reference, bool selectedOnly,
                  bool perFrame) {
    WriteAtTimes(samples, track, reference,
                 perFrame ? FramesOf(samples.start, samples.end) : KeyTimes(track, selectedOnly));
}

// Without perFrame only times of present keys are written, so on a track without keys nothing
// changes.
template <class Samples>
void WriteInIntervals(const Samples& samples, KavSlaveControl& track, INode* reference,
                      const std::vector<Interval>& frames, bool perFrame) {
    WriteAtTimes(samples, track, reference,
                 perFrame ? FramesOf(samples.start, samples.end) : KeyTimesAround(track, frames));
}

}  // namespace

void QuatTime::WriteKeys(KavSlaveControl& track, INode* reference, bool selectedOnly, bool perFrame) {
    WriteAllKeys(*this, track, reference, selectedOnly, perFrame);
}

void QuatTime::WriteKeysInIntervals(KavSlaveControl& track, INode* reference,
                                    const std::vector<Interval>& frames, bool perFrame) {
    WriteInIntervals(*this, track, reference, frames, perFrame);
}

void QuatTime::SetKeysAtSamples(KavSlaveControl& track, INode* reference, const BitArray& chosen) {
    WriteAtTimes(*this, track, reference, TimesOf(*this, chosen));
}

void PosTime::WriteKeys(KavSlaveControl& track, INode* reference, bool selectedOnly, bool perFrame) {
    WriteAllKeys(*this, track, reference, selectedOnly, perFrame);
}

void PosTime::WriteKeysInIntervals(KavSlaveControl& track, INode* reference,
                                   const std::vector<Interval>& frames, bool perFrame) {
    // With fewer than two keys nothing is written, whether perFrame is set or not.
    if (track.NumKeys() >= 2) WriteInIntervals(*this, track, reference, frames, perFrame);
}

void PosTime::SetKeysAtSamples(KavSlaveControl& track, INode* reference, const BitArray& chosen) {
    WriteAtTimes(*this, track, reference, TimesOf(*this, chosen));
}

void KeyPerFrame(KavSlaveControl& track, Interval range) {
    if (!track.master || !track.master->records.record || range.IsEmpty()) return;
    // Stays in force to the end of the function, so the keys are added within it. No samples take
    // part here: the frames go straight to AddKeys, after the anchor of this part has ended.
    const WithoutExtraTracks ownMotion(*track.master);
    EndAnchorOf(*track.master, track.part);
    KeyWriter(track).AddKeys(FramesOf(range.Start(), range.End()));
}

}  // namespace kavel
