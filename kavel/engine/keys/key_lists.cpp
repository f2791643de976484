/*
 * Edits the key lists of a part so that the track and the records change together: whatever order
 * or selection of keys a method works out is applied to both at the same indices. Reordering and
 * thinning out go one way: a vector of key indices is built from the track's times, and
 * ArrangeKeys then rebuilds both lists from it. Copying between lists goes key by key through
 * AppendKey, which adds at the end and doesn't sort, so its callers must supply rising times. The
 * lists for limbs, chains and heads add storing by link on top of this. The continuity methods
 * change signs of rotations in the records and leave the track alone.
 */
#include "kavel/engine/keys/key_lists.h"

#include <algorithm>
#include <numeric>
#include <type_traits>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/math/quaternions.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Keeps the keys named, in that order.
template <typename Record>
void ArrangeKeys(KeyList<Record>& list, std::span<const int> order) {
    // Order holds former indices: {0, 2} of three keys drops key 1 and makes key 2 the second. The
    // records are read from a copy, since slot i may be overwritten before a later entry of the
    // order asks for it.
    list.track->ArrangeKeys(order);
    const SharedList<Record> former = list.records;
    list.records.resize(order.size());
    for (std::size_t i = 0; i < order.size(); ++i) list.records.Edit(i) = former[order[i]];
}

// Whether of two keys at one time the earlier one goes: unless footsteps lock it, or it alone is an
// animator's pose.
bool GivesWay(const Key& key, const Key& next) {
    // Where both are locked the earlier one stays, as its own lock decides.
    if (key.footstepLocked || next.footstepLocked) return !key.footstepLocked;
    return key.posedBy != PosedBy::Animator || next.posedBy == PosedBy::Animator;
}

// Stores the links of a pose in key i, which joins their link tracks.
template <typename Record, typename AssignLink>
void SetLinks(KeyList<Record>& list, const Record& record, int i, LinkTrackSet linkTracks, int linkCount,
              AssignLink assignLink) {
    // Without separate tracks a key holds the whole pose, so the link tracks asked for don't
    // matter and the record is replaced as one.
    if (!list.track->separateTracks) {
        list.records.Edit(i) = record;
        list.track->AddKeyToAllLinkTracks(i);
        return;
    }
    // With separate tracks the links not named keep what the record had, as other link tracks may
    // have their keys in it.
    list.track->AddKeyLinkTracks(i, linkTracks);
    for (int link = 0; link < linkCount; ++link)
        if (linkTracks.Has(link)) assignLink(list.records.Edit(i), record, link);
}

// The keys that are compared with the one behind them.
struct Window {
    // The defaults describe an empty window: a loop from 0 to -1 doesn't run.
    int first = 0;
    int last = -1;
};
// Gives the pairs (i, i + 1) to compare, so the last i may be count - 2 at most. Six keys make
// five pairs: a negative first gives 0 to 4. Of ten keys, a window from 7 to 9 reaches too far and
// becomes 4 to 8, which are the last six keys. With three keys the window is cut to 0 to 1, and
// with one key to 0 to -1, which is empty.
Window FitWindow(int first, int last, int count) {
    if (last < 1) return {};
    Window window = first < 0 ? Window{0, 4} : Window{first, last};
    if (window.last > count - 2) window = {std::max(count - 6, 0), count - 2};
    return window;
}

// True if it changed the rotation.
bool Align(Rotation& rotation, const Rotation& reference) {
    // A quaternion and its negative are the same orientation, but interpolating between two with a
    // negative dot product takes the long way round. Turning the sign changes the path and not the
    // pose.
    const bool isOther = Dot(reference, rotation) < 0;
    if (isOther) rotation = -rotation;
    return isOther;
}

// Takes the reference first, whereas Align takes it second. The results are gathered with |=
// because it evaluates its right side in any case; with || the first change would keep the
// remaining rotations from being aligned.
bool AlignPoses(const HandFootPose& reference, HandFootPose& pose) {
    bool isChanged = Align(pose.rotation, reference.rotation);
    isChanged |= Align(pose.orientation, reference.orientation);
    for (int d = 0; d < kMaxDigits; ++d)
        for (int l = 0; l < kMaxDigitLinks; ++l) {
            const DigitRecord::Link& from = reference.digits[d].links[l];
            DigitRecord::Link& link = pose.digits[d].links[l];
            isChanged |= Align(link.rotation, from.rotation);
            isChanged |= Align(link.derivedRotation, from.derivedRotation);
        }
    return isChanged;
}

// Goes through the full array whatever the chain's value count is, so reference and chain needn't
// agree in their number of links.
bool AlignChains(const ChainKeyRecord& reference, ChainKeyRecord& chain) {
    bool isChanged = false;
    for (int l = 0; l < kMaxChainLinks; ++l) isChanged |= Align(chain.rotations[l], reference.rotations[l]);
    return isChanged;
}

// Bits handed to AlignNeighbours. A limb's upper link and its pose are aligned by separate calls,
// so each has a bit of its own; the lists with a single alignment use the first.
constexpr unsigned kContinuous = 1, kLinksContinuous = 2;

}  // namespace

// The index is used as given and nothing is sorted here, so one that doesn't fit the time leaves
// the keys out of order.
template <typename Record>
void KeyList<Record>::InsertKey(const Record& record, int i, int time) {
    if (track->HasKeyAtTime(time)) return;
    i = std::max(i, 0);
    track->InsertKey(i, time);
    records.Insert(i, record);
}

// Many keys are put in order together: each one alone would move all that follow it.
template <typename Record>
void KeyList<Record>::InsertKeysAtTimes(const std::vector<Record>& added, const std::vector<int>& times) {
    // The new keys wait in a vector of their own while the loop searches the track by time.
    // Appended at once, they would lie out of order at its end and upset the searches for the
    // times that follow.
    std::vector<Key> keys;
    for (std::size_t i = 0; i < added.size(); ++i) {
        if (track->HasKeyAtTime(times[i])) continue;
        // The index refers to the track as it was before the call, which is another reason to
        // leave it unchanged until the loop is done.
        keys.push_back(track->MakeKey(track->FindKeyAtOrAfterTime(times[i]), times[i]));
        // Key and record are skipped or added in the same pass, so both tails have the same length
        // and order when PutKeysInOrder sorts them.
        records.push_back(added[i]);
    }
    for (const Key& key : keys) track->keys.push_back(key);
    PutKeysInOrder();
}

// A key at this time in other link tracks doesn't prevent a new one, so two keys may share a time
// here. The record is stored whole, though the key joins only the link tracks named.
template <typename Record>
void KeyList<Record>::InsertKeyLinks(const Record& record, int i, int time, LinkTrackSet linkTracks) {
    if (track->HasLinkKeyAtTime(time, linkTracks)) return;
    i = std::max(i, 0);
    track->InsertLinkTrackKey(i, time, linkTracks);
    records.Insert(i, record);
}

template <typename Record>
void KeyList<Record>::DeleteKey(int i) {
    track->DeleteKey(i);
    records.Erase(i);
}

// The record may go only if the track gave up the key itself. While the key stays in some link
// track, erasing the record would shift those behind it against their keys.
template <typename Record>
bool KeyList<Record>::DeleteKeyLinks(int i, LinkTrackSet linkTracks) {
    if (!track->DeleteLinkTrackKey(i, linkTracks)) return false;
    records.Erase(i);
    return true;
}

template <typename Record>
void KeyList<Record>::Clear() {
    records.clear();
    // Assign may call this for a list that has no track yet.
    if (track) track->Clear();
}

template <typename Record>
void KeyList<Record>::PutKeysInOrder() {
    const SharedList<Key>& keys = track->keys;
    // Compares indices by the times they stand for, so the sort moves small numbers and the keys
    // stay put until the order is known.
    const auto isBefore = [&keys](int a, int b) { return keys[a].time < keys[b].time; };
    std::vector<int> order(keys.size());
    std::iota(order.begin(), order.end(), 0);
    // Equal times count as in order. Leaving here spares both lists from being rewritten.
    if (std::is_sorted(order.begin(), order.end(), isBefore)) return;
    // Times 0, 20, 10 give the order 0, 2, 1. The sort must be stable: SortKeys relies on keys at
    // one time staying in their former order when it keeps the first.
    std::stable_sort(order.begin(), order.end(), isBefore);
    ArrangeKeys(*this, order);
}

// Once sorted, keys at one time are neighbours, so comparing with the last one kept is enough. Of
// keys at 0, 10, 10, 10 of which the last two are selected, key 2 takes the place of key 1, and
// key 3 can't replace it because key 2 is selected too.
template <typename Record>
void KeyList<Record>::SortKeys() {
    PutKeysInOrder();
    const SharedList<Key>& keys = track->keys;
    std::vector<int> kept;
    for (int i = 0; i < int(keys.size()); ++i)
        if (kept.empty() || keys[kept.back()].time != keys[i].time)
            kept.push_back(i);
        else if (keys[i].selected && !keys[kept.back()].selected)
            kept.back() = i;
    if (kept.size() < keys.size()) ArrangeKeys(*this, kept);
}

template <typename Record>
void KeyList<Record>::ClearLinkTracks(LinkTrackSet linkTracks) {
    if (!track->separateTracks) return Clear();
    for (Key& key : track->keys.EditAll()) {
        // Keys that have none of these link tracks are passed over, so they don't get the mark for
        // partial deletion.
        if (!key.linkTracks.Meets(linkTracks)) continue;
        key.linkTracks -= linkTracks;
        key.partlyDeleted = 1;
    }
    // Only now are the keys dropped that were left without a link track; doing so in the loop
    // would shift the keys it runs over.
    DeleteKeysOutsideLinkTracks();
}

template <typename Record>
void KeyList<Record>::DeleteKeysOutsideLinkTracks() {
    std::vector<int> kept;
    for (int i = 0; i < track->GetNumKeys(); ++i)
        if (track->IsKeyInLinkTracks(i, track->GetAllLinkTracksMask())) kept.push_back(i);
    if (kept.size() < records.size()) ArrangeKeys(*this, kept);
}

template <typename Record>
void KeyList<Record>::DeleteInvalidKeys(int from, int to, bool rejectOutside) {
    // Works as a stack whose times rise strictly, even if the track's don't. A key first removes
    // those at its time or later that give way to it, then joins only if what is left lies before
    // it. With times 0, 10, 5 the key at 5 removes the one at 10; if that one alone is an
    // animator's pose and neither is locked, it stays and the key at 5 is dropped.
    std::vector<int> kept;
    for (int i = 0; i < track->GetNumKeys(); ++i) {
        const Key& key = track->keys[i];
        const int time = key.time;
        // Negative times go even where the range begins below 0.
        if (rejectOutside && (time < 0 || time < from || time > to)) continue;
        // A function and not a reference, because the last kept key changes with each one that is
        // removed.
        const auto before = [&]() -> const Key& { return track->keys[kept.back()]; };
        while (!kept.empty() && time <= before().time && GivesWay(before(), key)) kept.pop_back();
        if (kept.empty() || time > before().time) kept.push_back(i);
    }
    if (kept.size() < records.size()) ArrangeKeys(*this, kept);
}

template <typename Record>
void KeyList<Record>::AppendKey(const KeyList& source, int i, int time) {
    const int last = track->GetNumKeys();
    track->CopyKeyFrom(*source.track, last, i);
    track->SetKeyTime(last, time);
    // The copy matters when a list is appended to itself: the new element may move the storage
    // that a reference would point into.
    const Record copy = source.records[i];
    records.emplace_back() = copy;
}

template <typename Record>
void KeyList<Record>::AppendKeys(const KeyList& source) {
    const int offset = records.empty() ? 0 : track->GetLastKeyTime() + GetTicksPerFrame();
    // Counted before the loop, or a list appended to itself would grow ahead of the index without
    // end.
    const int count = source.track->GetNumKeys();
    for (int i = 0; i < count; ++i) AppendKey(source, i, source.track->keys[i].time + offset);
}

template <typename Record>
void KeyList<Record>::ExtractKeys(const KeyList& source, int from, int to) {
    // The source must be another list, since this one is emptied before anything is read. Both
    // ends of the range belong to it: from 100 to 200, keys at 100 and 200 arrive at 0 and 100.
    Clear();
    for (int i = 0; i < source.track->GetNumKeys(); ++i) {
        const int time = source.track->keys[i].time;
        if (time >= from && time <= to) AppendKey(source, i, time - from);
    }
}

template <typename Record>
int KeyList<Record>::InsertKeysAt(const KeyList& source, int time) {
    // With keys at 0, 50 and 100 and a time of 60, two are kept; a source with keys at 0 and 20
    // then adds 60 and 80, and 2 is returned. A time below 1 replaces the whole list. The source
    // must be another list, as this one is cut first.
    const int kept = time < 1 ? 0 : track->FindKeyAtOrAfterTime(time);
    TruncateKeys(kept);
    const int end = source.track->GetNumKeys() - (source.track->omitLast ? 1 : 0);
    for (int i = source.track->omitFirst ? 1 : 0; i < end; ++i)
        AppendKey(source, i, source.track->keys[i].time + time);
    return kept;
}

template <typename Record>
void KeyList<Record>::TruncateKeys(int count) {
    // Cuts only; a larger count must not lengthen the lists with empty keys.
    if (count >= int(records.size())) return;
    track->keys.resize(count);
    records.resize(count);
}

template <typename Record>
void KeyList<Record>::Assign(const KeyList& source) {
    if (this == &source) return;
    // A source without a track counts as empty.
    if (!source.track) return Clear();
    if (!track) track = std::make_unique<KeyTrack>();
    track->CopyFrom(*source.track);
    if constexpr (std::is_trivially_copy_assignable_v<Record>) {
        records = source.records;
    } else {  // assignment leaves some values as they are
        records.resize(source.records.size());
        // Each record goes through its type's own assignment, which decides what is taken over.
        for (std::size_t i = 0; i < records.size(); ++i) records.Edit(i) = source.records[i];
    }
}

// The member functions are defined in this file, so a new record type needs a line here, or code
// that uses its list won't link.
template struct KeyList<LimbKeyRecord>;
template struct KeyList<ChainKeyRecord>;
template struct KeyList<HeadKeyRecord>;
template struct KeyList<PelvisKeyRecord>;
template struct KeyList<TurnKeyRecord>;
template struct KeyList<VerticalKeyRecord>;
template struct KeyList<HorizontalKeyRecord>;
template struct KeyList<PropKeyRecord>;

// Hides the base's Assign and isn't virtual: called through a reference to the base, the digits'
// mode would stay behind.
void LimbKeyList::Assign(const LimbKeyList& source) {
    digitEulerMode = source.digitEulerMode;
    digitEulerOrder = source.digitEulerOrder;
    RotationKeyList::Assign(source);
}

void LimbKeyList::SetKey(const LimbKeyRecord& record, int i, LinkTrackSet linkTracks, bool isLeg,
                         bool hasHorseLink, bool keepBlend) {
    // The link index of the first digit: a leg without a horse link has three links before it,
    // other limbs four.
    const int firstDigit = isLeg && !hasHorseLink ? 3 : 4;
    // With exactly one link track behind the other links, that track stands for the digits
    // together. For a leg without a horse link that means four tracks, and track 3 then copies
    // links 3 to 3 + kMaxDigits - 1.
    const bool digitsShareTrack = track->linkTrackCount == firstDigit + 1;
    SetLinks(*this, record, i, linkTracks, firstDigit + kMaxDigits,
             [=](LimbKeyRecord& destination, const LimbKeyRecord& source, int linkTrack) {
                 const bool isOfAllDigits = digitsShareTrack && linkTrack == firstDigit;
                 const int last = isOfAllDigits ? firstDigit + kMaxDigits - 1 : linkTrack;
                 for (int link = linkTrack; link <= last; ++link)
                     AssignLimbKeyRecordLink(destination, source, link, isLeg, hasHorseLink, keepBlend);
             });
}

void LimbKeyList::InsertKey(const LimbKeyRecord& record, int i, int time, int link, bool isLeg,
                            bool hasHorseLink) {
    // An existing key takes in the link, and the index passed is then ignored. Since a key lies at
    // the time, the search for one at or before it finds just that key.
    const LinkTrackSet mask = LinkTrackBit(link);
    if (track->HasKeyAtTime(time))
        SetKey(record, track->FindKeyAtOrBeforeTime(time), mask, isLeg, hasHorseLink);
    else
        InsertKeyLinks(record, i, time, mask);
}

void ChainKeyList::SetKey(const ChainKeyRecord& record, int i, LinkTrackSet linkTracks) {
    SetLinks(*this, record, i, linkTracks, kMaxChainLinks, AssignChainKeyRecordLink);
}

void ChainKeyList::InsertKey(const ChainKeyRecord& record, int i, int time, int link) {
    const LinkTrackSet mask = LinkTrackBit(link);
    if (track->HasKeyAtTime(time))
        SetKey(record, track->FindKeyAtOrBeforeTime(time), mask);
    else
        InsertKeyLinks(record, i, time, mask);
}

// The head's link index depends on the length of the neck, so each possible link track is offered
// and AssignHeadKeyRecordLink ignores those beyond the head.
void HeadKeyList::SetKey(const HeadKeyRecord& record, int i, LinkTrackSet linkTracks) {
    SetLinks(*this, record, i, linkTracks, kMaxLinkTracks, AssignHeadKeyRecordLink);
}

// Covers the upper link only; the hand or foot needs EnforceLinkQuatContinuity as well.
void LimbKeyList::EnforceQuatContinuity() {
    records.AlignNeighbours(kContinuous, [](const LimbKeyRecord& former, LimbKeyRecord& key) {
        return Align(key.upperRotation, former.upperRotation);
    });
}

void LimbKeyList::EnforceQuatContinuityNear(int first, int last) {
    const Window window = FitWindow(first, last, int(records.size()));
    // Must run upwards: each key is compared with one that is already aligned. With signs +, -, +
    // key 1 is turned first, and key 2 then matches it and stays.
    for (int i = window.first; i <= window.last; ++i)
        Align(records.Edit(i + 1).upperRotation, records[i].upperRotation);
}

void LimbKeyList::EnforceLinkQuatContinuity() {
    records.AlignNeighbours(kLinksContinuous, [](const LimbKeyRecord& former, LimbKeyRecord& key) {
        return AlignPoses(former.pose, key.pose);
    });
}

void LimbKeyList::EnforceLinkQuatContinuityInRange(int first, int last) {
    const Window window = FitWindow(first, last, int(records.size()));
    for (int i = window.first; i <= window.last; ++i) AlignPoses(records[i].pose, records.Edit(i + 1).pose);
}

void ChainKeyList::EnforceLinkQuatContinuity() {
    records.AlignNeighbours(kContinuous, AlignChains);
}

void HeadKeyList::EnforceQuatContinuity() {
    records.AlignNeighbours(kContinuous, [](const HeadKeyRecord& former, HeadKeyRecord& key) {
        // Aligned in a statement of its own, and the neck stands before the || below: the other
        // way round, a change of the head would keep the neck from being aligned.
        const bool isChanged = Align(key.rotation, former.rotation);
        return AlignChains(former.neck, key.neck) || isChanged;
    });
}

// Each of the four rotations is compared with its counterpart in the key before, so one may be
// turned while the others stay.
void PropKeyList::EnforceQuatContinuity() {
    records.AlignNeighbours(kContinuous, [](const PropKeyRecord& former, PropKeyRecord& key) {
        bool isChanged = false;
        for (int r = 0; r < 4; ++r) isChanged |= Align(key.rotations[r], former.rotations[r]);
        return isChanged;
    });
}

void TurnKeyList::EnforceQuatContinuity() {
    records.AlignNeighbours(kContinuous, [](const TurnKeyRecord& former, TurnKeyRecord& key) {
        return Align(key.rotation, former.rotation);
    });
}

}  // namespace kavel
