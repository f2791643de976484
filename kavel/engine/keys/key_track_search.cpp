// Finding keys by time, and checking their times.
#include <algorithm>
#include <cmath>
#include <limits>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/scalars.h"

namespace kavel {
namespace {

bool IsInRange(int time, int from, int to) {
    return time >= from && time <= to;
}

// The fraction of the way from one key to the next, eased by both.
float EasedFraction(double u, float easeFrom, float easeTo) {
    // Without easing the motion is linear, and the curve is not needed.
    if (easeFrom == 0 && easeTo == 0) return std::min(float(u), 1.0f);
    const float sum = easeFrom + easeTo;
    // Ease values of 0 to 50 become parts of the segment from 0 to 1. Two that together exceed 50
    // would overlap, so they are shrunk to add up to 1: 10 and 20 give 0.2 and 0.4, but 25 and 50
    // give 1/3 and 2/3.
    const float scale = sum > 50 ? 1 / sum : 0.02f;
    return EaseCurve(float(u), easeFrom * scale, easeTo * scale);
}

double FractionBetween(int time, int from, int to) {
    // Gives 0 up to the first key and also when both keys are the same one, which avoids a
    // division by zero. The subtraction is done in double so that times far apart cannot overflow
    // an int. Time 150 between 100 and 300 gives 0.25.
    return time <= from || to <= from ? 0 : (double(time) - from) / (double(to) - from);
}

// The times of two keys, or of the ends of the track in place of keys beyond them.
void ExpandRange(const KeyTrack& track, int first, int last, int from, int to, int* start, int* end) {
    // The empty track is handled apart because std::clamp needs its lower bound not to exceed the
    // upper, and here that would be -1.
    const int lastKey = track.GetNumKeys() - 1;
    *start = lastKey < 0 ? from : track.keys[std::clamp(first, 0, lastKey)].time;
    *end = lastKey < 0 ? to : track.keys[std::clamp(last, 0, lastKey)].time;
}

}  // namespace

// The whole track

int KeyTrack::FindKeyAtOrAfterTime(int time) const {
    // A place i from 0 to the key count is right when the key before it lies earlier than the time
    // and key i doesn't. Of several keys at one time that is the first. Most other searches here
    // build on this one, and it relies on ascending times. It stores its result in lastFound, so
    // even a const search changes the track.
    const int count = GetNumKeys();
    const auto isPlace = [&](int i) {
        return (i == 0 || keys[i - 1].time < time) && (i == count || keys[i].time >= time);
    };
    // The place found last or the one behind it, as in playback?
    for (int i = lastFound; i <= lastFound + 1 && i <= count; ++i)
        if (isPlace(i)) return lastFound = i;

    // Where it would be among evenly spaced keys? Else on one side of that.
    int from = 0, to = count;
    // Within these limits there are at least two keys and the length is above 0. The guess is then
    // from 1 to count - 1, so both keys that isPlace looks at exist.
    if (count > 0 && time > keys.front().time && time <= keys.back().time) {
        const double start = keys.front().time, length = keys.back().time - start;
        // With keys at 0, 100, 200 and 300, time 150 gives 1.5, rounded up to 2: key 1 lies before
        // it and key 2 after.
        const int even = int(std::ceil((time - start) / length * (count - 1)));
        if (isPlace(even)) return lastFound = even;
        (keys[even].time < time ? from : to) = even;
    }
    // A failed guess still narrows the search. When key even lies too early the answer is behind
    // it; otherwise it is at most even, which is what lower_bound returns if it finds nothing
    // earlier. For a time outside the keys all of them are searched.
    const auto found = std::lower_bound(keys.begin() + from, keys.begin() + to, time,
                                        [](const Key& key, int searched) { return key.time < searched; });
    return lastFound = int(found - keys.begin());
}

bool KeyTrack::HasKeyAtTime(int time) const {
    const int i = FindKeyAtOrAfterTime(time);
    return i < GetNumKeys() && keys[i].time == time;
}

int KeyTrack::FindKeyAtOrBeforeTime(int time) const {
    if (keys.empty()) return -1;
    const int i = FindKeyAtOrAfterTime(time);
    // Without a key at the time, the one in front of the place found is wanted; behind the last
    // key the place is the key count, so this gives the last key.
    return i < GetNumKeys() && keys[i].time == time ? i : std::max(i - 1, 0);
}

int KeyTrack::FindKeyBeforeTime(int time) const {
    // The result 0 can mean that key 0 lies before the time as well as that none does.
    return std::max(FindKeyAtOrAfterTime(time) - 1, 0);
}

int KeyTrack::FindKeyAfterTime(int time) const {
    // Steps over the keys at the time itself but stops at the last one. With keys at 0 and 100,
    // time 0 gives 1, time 100 also 1, and time 101 the key count 2.
    int i = FindKeyAtOrAfterTime(time);
    while (i < GetNumKeys() - 1 && keys[i].time == time) ++i;
    return i;
}

int KeyTrack::FindKeyAfterTimeWrap(int time) const {
    return keys.empty() || time >= keys.back().time ? 0 : FindKeyAfterTime(time);
}

// Link tracks

LinkTrackSet KeyTrack::GetAllLinkTracksMask() const {
    return LinkTrackSet::First(linkTrackCount);
}

bool KeyTrack::IsKeyInLinkTracks(int i, LinkTrackSet linkTracks) const {
    // Without separate tracks the key's own set is not looked at.
    return !separateTracks || keys[i].linkTracks.Meets(linkTracks);
}

int KeyTrack::CountKeysInLinkTracks(LinkTrackSet linkTracks) const {
    if (!separateTracks) return GetNumKeys();
    return int(std::count_if(keys.begin(), keys.end(),
                             [linkTracks](const Key& key) { return key.linkTracks.Meets(linkTracks); }));
}

int KeyTrack::TrackToLinkKeyIndex(int i, int linkTrack) const {
    if (!separateTracks) return i;
    // Starting at -1 makes the count a number from 0. If keys 0, 2 and 3 are in the link track,
    // key 2 has number 1, and key 1, which is not in it, gets number 0 from the key before.
    int n = -1;
    for (int k = 0; k <= i && k < GetNumKeys(); ++k) n += IsKeyInLinkTrack(k, linkTrack);
    return n;
}

int KeyTrack::LinkToTrackKeyIndexOrCount(int n, int linkTrack) const {
    if (!separateTracks) return n;
    int i = 0;
    // The number goes down just at keys of the link track, as && skips the rest for others. With
    // keys 0, 2 and 3 in it, number 1 leads to key 2, while number 3 runs through to the key
    // count.
    for (; i < GetNumKeys(); ++i)
        if (IsKeyInLinkTrack(i, linkTrack) && n-- == 0) break;
    return i;
}

bool KeyTrack::HasLinkKeyAtTime(int time, LinkTrackSet linkTracks) const {
    // HasKeyAtTime comes first because it makes sure that the index found next is a key. The
    // second search ends at once at lastFound.
    return HasKeyAtTime(time) && IsKeyInLinkTracks(FindKeyAtOrAfterTime(time), linkTracks);
}

int KeyTrack::FirstKeyInLinkTracks(LinkTrackSet linkTracks) const {
    for (int i = 0; i < GetNumKeys(); ++i)
        if (IsKeyInLinkTracks(i, linkTracks)) return i;
    // This may be a key outside the link tracks, or no key at all in an empty track.
    return 0;
}

int KeyTrack::LastKeyInLinkTracks(LinkTrackSet linkTracks) const {
    // An empty track gives -1 here, but 0 with separate tracks.
    if (!separateTracks) return GetNumKeys() - 1;
    for (int i = GetNumKeys() - 1; i >= 0; --i)
        if (IsKeyInLinkTracks(i, linkTracks)) return i;
    return 0;
}

int KeyTrack::NextKeyInLinkTracks(int i, LinkTrackSet linkTracks) const {
    const int last = GetNumKeys() - 1;
    if (i >= last) return last;
    for (int k = i + 1; k <= last; ++k)
        if (IsKeyInLinkTracks(k, linkTracks)) return k;
    return i;
}

int KeyTrack::PrevKeyInLinkTracks(int i, LinkTrackSet linkTracks) const {
    // With separate tracks a negative index becomes 0; without them it comes back as it is.
    if (i < 1) return separateTracks ? 0 : i;
    for (int k = i - 1; k >= 0; --k)
        if (IsKeyInLinkTracks(k, linkTracks)) return k;
    return i;
}

int KeyTrack::FindLinkKeyAtOrBeforeTime(int time, LinkTrackSet linkTracks) const {
    const int found = FindKeyAtOrBeforeTime(time);
    if (!separateTracks) return found;
    // The time is compared because before the first key FindKeyAtOrBeforeTime still returns key 0,
    // which lies later. Such a time goes to the first key of the link tracks instead.
    for (int i = found; i >= 0 && keys[i].time <= time; --i)
        if (IsKeyInLinkTracks(i, linkTracks)) return i;
    return FirstKeyInLinkTracks(linkTracks);
}

int KeyTrack::FindLinkKeyAfterTime(int time, LinkTrackSet linkTracks) const {
    if (!separateTracks) return FindKeyAfterTime(time);
    // The start may be the last key lying at the time itself, so the loop checks for a later time
    // again.
    for (int i = FindKeyAfterTime(time); i < GetNumKeys(); ++i)
        if (keys[i].time > time && IsKeyInLinkTracks(i, linkTracks)) return i;
    return LastKeyInLinkTracks(linkTracks);
}

int KeyTrack::FindLinkKeyAfterTimeWrap(int time, LinkTrackSet linkTracks) const {
    if (!separateTracks) return FindKeyAfterTimeWrap(time);
    const int i = FindLinkKeyAfterTime(time, linkTracks);
    // The search above falls back to the last key of the link tracks, which doesn't lie after the
    // time. That shows there is nothing later, and the way leads round to the first.
    return i < GetNumKeys() && keys[i].time > time ? i : FirstKeyInLinkTracks(linkTracks);
}

int KeyTrack::FindLinkKeyBeforeTimeWrap(int time, LinkTrackSet linkTracks) const {
    // Needs no case for shared tracks, since IsKeyInLinkTracks accepts each key there. At or
    // before the first key the loop has nothing to do and the last key follows.
    for (int i = FindKeyAtOrAfterTime(time) - 1; i >= 0; --i)
        if (IsKeyInLinkTracks(i, linkTracks)) return i;
    return LastKeyInLinkTracks(linkTracks);
}

// Ranges

void KeyTrack::GetKeyRangeForTimes(int from, int to, int* first, int* last) const {
    *first = FindKeyAtOrAfterTime(from);
    *last = std::max(FindKeyAtOrBeforeTime(to), 0);
}

void KeyTrack::GetLinkKeyRangeForTimes(int from, int to, int* first, int* last,
                                       LinkTrackSet linkTracks) const {
    // Past the last key the two ways differ: the whole track gives the key count as first, link
    // tracks their last key.
    if (!separateTracks) return GetKeyRangeForTimes(from, to, first, last);
    *first = HasLinkKeyAtTime(from, linkTracks) ? FindLinkKeyAtOrBeforeTime(from, linkTracks)
                                                : FindLinkKeyAfterTime(from, linkTracks);
    *last = FindLinkKeyAtOrBeforeTime(to, linkTracks);
}

// This also works with no key inside the range, where first lies behind last. With keys at 0 and
// 100, the range 20 to 50 has first 1 and last 0, and expands to 0 and 100.
void KeyTrack::ExpandTimeRangeByOneKey(int from, int to, int* start, int* end) const {
    int first, last;
    GetKeyRangeForTimes(from, to, &first, &last);
    ExpandRange(*this, first - 1, last + 1, from, to, start, end);
}

void KeyTrack::ExpandTimeRangeByTwoKeys(int from, int to, int* start, int* end) const {
    int first, last;
    GetKeyRangeForTimes(from, to, &first, &last);
    ExpandRange(*this, first - 2, last + 2, from, to, start, end);
}

void KeyTrack::ExpandLinkTimeRangeByTwoKeys(int from, int to, int* start, int* end,
                                            LinkTrackSet linkTracks) const {
    int first, last;
    GetLinkKeyRangeForTimes(from, to, &first, &last, linkTracks);
    ExpandRange(*this, first - 2, last + 2, from, to, start, end);
}

// Checks

bool KeyTrack::CheckKeyOrder(int* badKey, bool rejectNegative, bool perLinkTrack) const {
    const bool linkTimes = separateTracks && perLinkTrack;
    for (int l = 0; l < (linkTimes ? linkTrackCount : 1); ++l) {
        // The last key seen in the same link track; keys of other link tracks in between don't
        // count.
        int before = -1;
        for (int i = 0; i < GetNumKeys(); ++i) {
            if (linkTimes && !IsKeyInLinkTrack(i, l)) continue;
            const auto timeOf = [&](int k) { return linkTimes ? keys[k].linkTimes[l] : keys[k].time; };
            if (rejectNegative && timeOf(i) < 0) {
                *badKey = i;
                return false;
            }
            // Equal times fail too. Times 0, 200, 100 report key 1, the one before the drop.
            if (before >= 0 && timeOf(i) <= timeOf(before)) {
                *badKey = before;
                return false;
            }
            before = i;
        }
    }
    return true;
}

bool KeyTrack::AreKeysInRange(int from, int to, bool perLinkTrack) const {
    for (const Key& key : keys) {
        if (!IsInRange(key.time, from, to)) return false;
        // A link time counts just where the key belongs to that link track. The key's own time has
        // been checked in either case.
        for (int l = 0; separateTracks && perLinkTrack && l < linkTrackCount; ++l)
            if (key.linkTracks.Has(l) && !IsInRange(key.linkTimes[l], from, to)) return false;
    }
    return true;
}

bool KeyTrack::HasNegativeLinkKeyTime(bool perLinkTrack) const {
    return !AreKeysInRange(0, std::numeric_limits<int>::max(), perLinkTrack);
}

// Segments

double KeyTrack::GetEasedKeyParameter(int time, bool addIndex) const {
    // With fewer than two keys there is no segment, and the index 0 is all there is to give.
    if (keys.size() < 2) return 0;
    const int first = FindKeyAtOrBeforeTime(time);
    // At the last key both ends are the same key, so the fraction is 0 and with addIndex the
    // result is exactly its number. Without easing, keys at 0, 100 and 200 give 1.5 for time 150.
    const int second = std::min(first + 1, GetNumKeys() - 1);
    const double eased = EasedFraction(FractionBetween(time, keys[first].time, keys[second].time),
                                       keys[first].tcb.easeFrom, keys[second].tcb.easeTo);
    return addIndex ? first + eased : eased;
}

KeySegment KeyTrack::GetLinkTrackSegment(int time, int linkTrack) const {
    return GetLinkTrackSegmentForMask(time, LinkTrackBit(linkTrack));
}

KeySegment KeyTrack::GetLinkTrackSegmentForMask(int time, LinkTrackSet linkTracks) const {
    KeySegment segment;
    if (keys.empty()) return segment;
    // Reads first and second from the segment, so these must be set before it is called.
    const auto setFraction = [&](float easeFrom, float easeTo) {
        if (keys.size() < 2) return;
        const int from = keys[segment.first].time, to = keys[segment.second].time;
        segment.fraction = EasedFraction(FractionBetween(time, from, to), easeFrom, easeTo);
    };
    if (!separateTracks) {
        const int last = GetNumKeys() - 1;
        segment.first = FindKeyAtOrBeforeTime(time);
        // Places beyond the track repeat its end keys: of three keys, a time between the last two
        // gives 0, 1, 2, 2.
        segment.previous = std::max(segment.first - 1, 0);
        segment.second = std::min(segment.first + 1, last);
        segment.following = std::min(segment.first + 2, last);
        setFraction(keys[segment.first].tcb.easeFrom, keys[segment.second].tcb.easeTo);
        return segment;
    }
    segment.first = FindLinkKeyAtOrBeforeTime(time, linkTracks);
    segment.previous = PrevKeyInLinkTracks(segment.first, linkTracks);
    // Behind the last key of the link tracks this is first again, as is following, and the
    // fraction stays 0.
    segment.second = NextKeyInLinkTracks(segment.first, linkTracks);
    segment.following = NextKeyInLinkTracks(segment.second, linkTracks);
    // When several link tracks are named, the easing of the lowest stands for all of them.
    const int linkTrack = linkTracks.Lowest();
    setFraction(GetLinkKeyTCB(segment.first, linkTrack).easeFrom,
                GetLinkKeyTCB(segment.second, linkTrack).easeTo);
    return segment;
}

}  // namespace kavel
