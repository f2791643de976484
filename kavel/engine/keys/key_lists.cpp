#include "kavel/engine/keys/key_lists.h"

#include <algorithm>
#include <numeric>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/math/quaternions.h"

namespace kavel {
namespace {

// Records are moved by assignment, one place at a time: what assignment leaves out stays in its place.
template <typename Record>
void InsertRecord(std::vector<Record>& records, int i, const Record& record) {
    const Record copy = record;  // may lie in the list
    records.emplace_back();
    std::move_backward(records.begin() + i, records.end() - 1, records.end());
    records[i] = copy;
}

template <typename Record>
void ArrangeRecords(std::vector<Record>& records, std::span<const int> order) {
    const std::vector<Record> former = records;
    records.resize(order.size());
    for (std::size_t i = 0; i < order.size(); ++i) records[i] = former[order[i]];
}

// Keeps the keys named, in that order.
template <typename Record>
void ArrangeKeys(KeyList<Record>& list, std::span<const int> order) {
    list.track->ArrangeKeys(order);
    ArrangeRecords(list.records, order);
}

// Stores the links of a pose in key i, which joins their link tracks.
template <typename Record, typename AssignLink>
void SetLinks(KeyList<Record>& list, const Record& record, int i, LinkTrackSet linkTracks, int linkCount,
              AssignLink assignLink) {
    if (!list.track->separateTracks) {
        list.records[i] = record;
        list.track->AddKeyToAllLinkTracks(i);
        return;
    }
    list.track->AddKeyLinkTracks(i, linkTracks);
    for (int link = 0; link < linkCount; ++link)
        if (linkTracks.Has(link)) assignLink(list.records[i], record, link);
}

// The keys that are compared with the one behind them.
struct Window {
    int first = 0;
    int last = -1;
};
Window FitWindow(int first, int last, int count) {
    if (last < 1) return {};
    Window window = first < 0 ? Window{0, 4} : Window{first, last};
    if (window.last > count - 2) window = {std::max(count - 6, 0), count - 2};
    return window;
}

void AlignPoses(const HandFootPose& reference, HandFootPose& pose) {
    QuatAlign(reference.rotation, pose.rotation);
    QuatAlign(reference.orientation, pose.orientation);
    for (int d = 0; d < kMaxDigits; ++d)
        for (int l = 0; l < kMaxDigitLinks; ++l) {
            const DigitRecord::Link& from = reference.digits[d].links[l];
            DigitRecord::Link& link = pose.digits[d].links[l];
            QuatAlign(from.rotation, link.rotation);
            QuatAlign(from.derivedRotation, link.derivedRotation);
        }
}

}  // namespace

template <typename Record>
void KeyList<Record>::InsertKey(const Record& record, int i, int time) {
    if (track->HasKeyAtTime(time)) return;
    i = std::max(i, 0);
    track->InsertKey(i, time);
    InsertRecord(records, i, record);
}

// Many keys are put in order together: each one alone would move all that follow it.
template <typename Record>
void KeyList<Record>::InsertKeysAtTimes(const std::vector<Record>& added, const std::vector<int>& times) {
    std::vector<Key> keys;
    for (std::size_t i = 0; i < added.size(); ++i) {
        if (track->HasKeyAtTime(times[i])) continue;
        keys.push_back(track->MakeKey(track->FindKeyAtOrAfterTime(times[i]), times[i]));
        records.push_back(added[i]);
    }
    track->keys.insert(track->keys.end(), keys.begin(), keys.end());
    PutKeysInOrder();
}

template <typename Record>
void KeyList<Record>::InsertKeyLinks(const Record& record, int i, int time, LinkTrackSet linkTracks) {
    if (track->HasLinkKeyAtTime(time, linkTracks)) return;
    i = std::max(i, 0);
    track->InsertLinkTrackKey(i, time, linkTracks);
    InsertRecord(records, i, record);
}

template <typename Record>
void KeyList<Record>::DeleteKey(int i) {
    track->DeleteKey(i);
    records.erase(records.begin() + i);
}

template <typename Record>
bool KeyList<Record>::DeleteKeyLinks(int i, LinkTrackSet linkTracks) {
    if (!track->DeleteLinkTrackKey(i, linkTracks)) return false;
    records.erase(records.begin() + i);
    return true;
}

template <typename Record>
void KeyList<Record>::Clear() {
    records.clear();
    if (track) track->Clear();
}

template <typename Record>
void KeyList<Record>::PutKeysInOrder() {
    const std::vector<Key>& keys = track->keys;
    const auto isBefore = [&keys](int a, int b) { return keys[a].time < keys[b].time; };
    std::vector<int> order(keys.size());
    std::iota(order.begin(), order.end(), 0);
    if (std::is_sorted(order.begin(), order.end(), isBefore)) return;
    std::stable_sort(order.begin(), order.end(), isBefore);
    ArrangeKeys(*this, order);
}

template <typename Record>
void KeyList<Record>::SortKeys() {
    PutKeysInOrder();
    const std::vector<Key>& keys = track->keys;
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
    for (Key& key : track->keys) {
        if (!key.linkTracks.Meets(linkTracks)) continue;
        key.linkTracks -= linkTracks;
        key.partlyDeleted = 1;
    }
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
    std::vector<int> kept;
    for (int i = 0; i < track->GetNumKeys(); ++i) {
        const int time = track->keys[i].time;
        if (rejectOutside && (time < 0 || time < from || time > to)) continue;
        const auto before = [&]() -> const Key& { return track->keys[kept.back()]; };
        while (!kept.empty() && time <= before().time && !before().footstepLocked) kept.pop_back();
        if (kept.empty() || time > before().time) kept.push_back(i);
    }
    if (kept.size() < records.size()) ArrangeKeys(*this, kept);
}

template <typename Record>
void KeyList<Record>::AppendKey(const KeyList& source, int i, int time) {
    const int last = track->GetNumKeys();
    track->CopyKeyFrom(*source.track, last, i);
    track->SetKeyTime(last, time);
    const Record copy = source.records[i];
    records.emplace_back() = copy;
}

template <typename Record>
void KeyList<Record>::AppendKeys(const KeyList& source) {
    const int offset = records.empty() ? 0 : track->GetLastKeyTime() + KavGetTicksPerFrame();
    const int count = source.track->GetNumKeys();
    for (int i = 0; i < count; ++i) AppendKey(source, i, source.track->keys[i].time + offset);
}

template <typename Record>
void KeyList<Record>::ExtractKeys(const KeyList& source, int from, int to) {
    Clear();
    for (int i = 0; i < source.track->GetNumKeys(); ++i) {
        const int time = source.track->keys[i].time;
        if (time >= from && time <= to) AppendKey(source, i, time - from);
    }
}

template <typename Record>
int KeyList<Record>::InsertKeysAt(const KeyList& source, int time) {
    const int kept = time < 1 ? 0 : track->FindKeyAtOrAfterTime(time);
    TruncateKeys(kept);
    const int end = source.track->GetNumKeys() - (source.track->omitLast ? 1 : 0);
    for (int i = source.track->omitFirst ? 1 : 0; i < end; ++i)
        AppendKey(source, i, source.track->keys[i].time + time);
    return kept;
}

template <typename Record>
void KeyList<Record>::TruncateKeys(int count) {
    if (count >= int(records.size())) return;
    track->keys.resize(count);
    records.resize(count);
}

template <typename Record>
void KeyList<Record>::Assign(const KeyList& source) {
    if (this == &source) return;
    if (!source.track) return Clear();
    if (!track) track = std::make_unique<KeyTrack>();
    track->CopyFrom(*source.track);
    records.resize(source.records.size());
    std::copy(source.records.begin(), source.records.end(), records.begin());
}

template <typename Record>
void KeyList<Record>::CheckAfterReading() {
    if (records.size() == track->keys.size()) return;
    RefuseRecords();
    Clear();
}

template struct KeyList<LimbKeyRecord>;
template struct KeyList<ChainKeyRecord>;
template struct KeyList<HeadKeyRecord>;
template struct KeyList<PelvisKeyRecord>;
template struct KeyList<TurnKeyRecord>;
template struct KeyList<VerticalKeyRecord>;
template struct KeyList<HorizontalKeyRecord>;
template struct KeyList<PropKeyRecord>;

void LimbKeyList::Assign(const LimbKeyList& source) {
    digitEulerMode = source.digitEulerMode;
    digitEulerOrder = source.digitEulerOrder;
    RotationKeyList::Assign(source);
}

void LimbKeyList::SetKey(const LimbKeyRecord& record, int i, LinkTrackSet linkTracks, bool isLeg,
                         bool hasHorseLink, bool keepBlend) {
    const int firstDigit = isLeg && !hasHorseLink ? 3 : 4;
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

void HeadKeyList::SetKey(const HeadKeyRecord& record, int i, LinkTrackSet linkTracks) {
    SetLinks(*this, record, i, linkTracks, kMaxLinkTracks, AssignHeadKeyRecordLink);
}

void LimbKeyList::EnforceQuatContinuity() {
    for (std::size_t i = 1; i < records.size(); ++i)
        QuatAlign(records[i - 1].upperRotation, records[i].upperRotation);
}

void LimbKeyList::EnforceQuatContinuityNear(int first, int last) {
    const Window window = FitWindow(first, last, int(records.size()));
    for (int i = window.first; i <= window.last; ++i)
        QuatAlign(records[i].upperRotation, records[i + 1].upperRotation);
}

void LimbKeyList::EnforceLinkQuatContinuity() {
    for (std::size_t i = 1; i < records.size(); ++i) AlignPoses(records[i - 1].pose, records[i].pose);
}

void LimbKeyList::EnforceLinkQuatContinuityInRange(int first, int last) {
    const Window window = FitWindow(first, last, int(records.size()));
    for (int i = window.first; i <= window.last; ++i) AlignPoses(records[i].pose, records[i + 1].pose);
}

void ChainKeyList::EnforceLinkQuatContinuity() {
    for (std::size_t i = 1; i < records.size(); ++i)
        for (int l = 0; l < kMaxChainLinks; ++l)
            QuatAlign(records[i - 1].rotations[l], records[i].rotations[l]);
}

void HeadKeyList::EnforceQuatContinuity() {
    for (std::size_t i = 1; i < records.size(); ++i) {
        const HeadKeyRecord& former = records[i - 1];
        HeadKeyRecord& key = records[i];
        QuatAlign(former.rotation, key.rotation);
        for (int l = 0; l < kMaxChainLinks; ++l) QuatAlign(former.neck.rotations[l], key.neck.rotations[l]);
    }
}

void PropKeyList::EnforceQuatContinuity() {
    for (std::size_t i = 1; i < records.size(); ++i)
        for (int r = 0; r < 4; ++r) QuatAlign(records[i - 1].rotations[r], records[i].rotations[r]);
}

void TurnKeyList::EnforceQuatContinuity() {
    for (std::size_t i = 1; i < records.size(); ++i) QuatAlign(records[i - 1].rotation, records[i].rotation);
}

}  // namespace kavel
