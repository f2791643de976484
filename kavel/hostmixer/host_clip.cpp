/*
 * Holds the tracks of a clip and brings their values into controllers of the scene. Mixing reads
 * what the target has at that time, blends the clip's value into it and writes the result back, so
 * clips applied one after another build on each other and their order matters. CopyFrameKeys
 * instead carries keys over unmixed. The host sees the tracks as references, and their messages
 * move the end of the clip's key range.
 */
#include "kavel/hostmixer/host_clip.h"

#include <algorithm>

#include "kavel/hostmixer/value_blending.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

TavoClip::TavoClip() : range(GetCOREInterface()->GetAnimRange()) {}

// Tracks and names always get the same length here. SetTrack needs its index to be below this
// count.
void TavoClip::SetTrackCount(int count) {
    tracks.resize(count);
    trackNames.resize(count);
}

void TavoClip::SetTrack(int i, Control* track, std::string name) {
    // The pointer gets into the list through SetReference.
    ReplaceReference(i, track);
    trackNames[i] = std::move(name);
}

// ---- Blending

void TavoClip::BlendTrack(const Target& target, int sourceTime, int track, float weight) {
    constexpr float kNothing = 0.000001f;
    Control* const source = Track(track);
    // A weight of 0.000001 or less leaves the target as it is, without a write.
    if (source && weight > kNothing) target.Mix(ReadController(*source, sourceTime), weight);
}

void TavoClip::Target::Mix(const TrackNumbers& value, float weight) const {
    if (!controller) return;
    const TrackNumbers current = ReadController(*controller, Time());
    WriteController(*controller, Time(), Blend(current, value, weight, wrapAngles));
}

void TavoClip::BlendTwoTracks(const Target& target, int time, int track, TavoClip& other, int otherTime,
                              int otherTrack, float blend, float weight) {
    Control *const from = Track(track), *const to = other.Track(otherTrack);
    if (!target.controller || !from || !to) return;
    const TrackNumbers current = ReadController(*target.controller, target.Time());
    const TrackNumbers start = ReadController(*from, time);
    // The inner blend goes from this clip to the other one, the outer from the target's present
    // value to that result.
    TrackNumbers mixed =
        Blend(current, Blend(start, ReadController(*to, otherTime), blend, target.wrapAngles), weight,
              target.wrapAngles);
    // The q of a scale is not blended: it is taken whole from this clip.
    if (auto* scale = std::get_if<ScaleValue>(&mixed))
        if (const auto* own = std::get_if<ScaleValue>(&start)) scale->q = own->q;
    WriteController(*target.controller, target.Time(), mixed);
}

bool TavoClip::CopyFrameKeys(const Target& target, int sourceTime, int track) {
    Control* const source = Track(track);
    // Keys are copied as raw records, so both controllers must be of the same class. False means
    // that nothing was copied; true can also mean that the frame had no keys.
    if (!source || !target.controller || source->ClassID() != target.controller->ClassID()) return false;
    auto* const from = static_cast<IKeyControl*>(source->GetInterface(INTERFACE_KEYS));
    auto* const to = static_cast<IKeyControl*>(target.controller->GetInterface(INTERFACE_KEYS));
    if (!from || !to || source->NumKeys() <= 0) return false;
    int first = 0;
    // Halves the range to find the first key not before sourceTime, which needs keys in order of
    // time. With keys at 0, 160, 320, 480 and a time of 200 it ends at index 2.
    for (int last = source->NumKeys(); first < last;) {
        const int middle = (first + last) / 2;
        source->GetKeyTime(middle) < sourceTime ? first = middle + 1 : last = middle;
    }
    // A key can be longer than KeyRecord, so the buffer is rounded up: 40 bytes with records of 12
    // give 4 records, or 48 bytes.
    std::vector<KeyRecord> buffer(from->KeySize() / sizeof(KeyRecord) + 1);
    KeyRecord& key = buffer.front();
    // A key exactly one frame after sourceTime belongs to the next frame.
    for (int i = first; i < source->NumKeys() && source->GetKeyTime(i) < sourceTime + GetTicksPerFrame();
         ++i) {
        from->ReadKey(i, &key);
        // Keeps the key's place within the frame: a key at 330 copied from 320 to 800 lands at
        // 810.
        key.time += target.t - sourceTime;
        to->AppendKey(&key);
    }
    return true;
}

// ---- As the host sees it

void TavoClip::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::MixedObject);
}

void TavoClip::SetReference(int i, ReferenceTarget* target) {
    if (i >= 0 && i < int(tracks.size())) tracks[i] = static_cast<Control*>(target);
}

CStr TavoClip::SubAnimName(int i) {
    return i >= 0 && i < int(trackNames.size()) ? trackNames[i].c_str() : "";
}

// The clip grows and shrinks with the keys that the user moves in it.
int TavoClip::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    if (message != MESSAGE_CHANGED || suspendEndUpdate) return REFERENCE_SUCCEEDED;
    if (std::find(tracks.begin(), tracks.end(), target) == tracks.end()) return REFERENCE_SUCCEEDED;
    // Starts at 0, so a clip without keys, or with none after 0, ends there. Tracks that end at
    // 320 and 480 give 480; the start of the range is not touched.
    int end = 0;
    for (Control* track : tracks) {
        const Interval keys = track ? track->GetTimeRange(RANGE_ALL_KEYS) : Interval();
        if (!keys.IsEmpty()) end = std::max(end, keys.End());
    }
    keyRange.SetEnd(end);
    return REFERENCE_SUCCEEDED;
}

}  // namespace kavel
