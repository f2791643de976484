/*
 * Edits the keys of one track: inserting, deleting, copying, retiming, selecting and changing the
 * layout. Each key carries rows beside its own values: TCB values, times and selection by link
 * track, and tangents by link. The TCB rows exist only with separate tracks and the tangent rows
 * only in type 1, so whatever changes the type, the link count or the separation must resize them
 * in all keys at once. Reading goes through getters that fall back to the key's shared values or
 * to neutral ones where a row does not exist.
 */
#include "kavel/engine/keys/key_track.h"

#include <algorithm>

#include "platform/host/controllers/key_defaults.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kHostDefault = 6;  // type of a tangent

// The constructor leaves handles at -100 and 100; link tangents start at -1 and 1 instead, so it
// is overwritten here.
KeyTangents Slopes() {
    KeyTangents tangents;
    InitKeyTangentSlopes(tangents);
    return tangents;
}

// Reads type and linkCount from the track, so callers must set these before they size a key's
// rows.
std::size_t LinkRows(const KeyTrack& track) {
    return track.type == 1 ? track.linkCount : 0;
}

std::size_t LinkTrackRows(const KeyTrack& track) {
    return track.separateTracks ? track.linkTrackCount : 0;
}

// A key with default values, in all link tracks and as the track's layout asks.
Key NewKey(const KeyTrack& track, int time) {
    Key key;
    key.time = time;
    std::fill_n(key.linkTimes, kMaxLinkTracks, time);
    key.linkTracks = track.GetAllLinkTracksMask();
    key.linkTcb.resize(LinkTrackRows(track));
    key.linkTangents.assign(LinkRows(track), Slopes());
    return key;
}

// Takes over handles and component types, but the destination's in and out types survive: they are
// saved before the whole assignment and put back after it.
void CopyComponents(const KeyTangents& source, KeyTangents& destination) {
    const int inType = destination.inType, outType = destination.outType;
    destination = source;
    destination.inType = inType;
    destination.outType = outType;
}

}  // namespace

TCBParams::TCBParams() {
    SetDefaults();
}

// Brings the host's values to a scale with 25 in the middle: a tension of -1, 0 or 1 becomes 0, 25
// or 50, and an ease of 0 or 1 becomes 0 or 50.
void TCBParams::SetDefaults() {
    float hostTension, hostContinuity, hostBias, hostEaseIn, hostEaseOut;
    GetTCBDefaultParams(&hostTension, &hostContinuity, &hostBias, &hostEaseIn, &hostEaseOut);
    easeTo = hostEaseOut * 50;
    easeFrom = hostEaseIn * 50;
    tension = (hostTension + 1) * 25;
    bias = (hostBias + 1) * 25;
    continuity = (hostContinuity + 1) * 25;
}

KeyTangents::KeyTangents() {
    InitExtents();
}

// The slopes come first because they set every field; then only the horizontal part of the handles
// is widened.
void KeyTangents::InitExtents() {
    InitKeyTangentSlopes(*this);
    for (int i = 0; i < 3; ++i) {
        inHandle[i][0] = -100;
        outHandle[i][0] = 100;
    }
}

void InitKeyTangentSlopes(KeyTangents& tangents) {
    for (int i = 0; i < 3; ++i) {
        tangents.inHandle[i][0] = -1;
        tangents.outHandle[i][0] = 1;
        tangents.inHandle[i][1] = tangents.outHandle[i][1] = 0;
        tangents.componentType[i] = 0;
    }
    tangents.inType = tangents.outType = kHostDefault;
}

std::unique_ptr<KeyTrack> NewKeyTrack(int linkCount, bool wholeTangents, int baseLinks, int digits,
                                      int linksPerDigit) {
    auto track = std::make_unique<KeyTrack>();
    track->Init(linkCount, wholeTangents, false, baseLinks, digits, linksPerDigit);
    return track;
}

// Type, separate tracks and their number are not touched. The layout is stored before the key is
// made, since NewKey sizes its rows by it.
void KeyTrack::Init(int newLinkCount, bool newWholeTangents, bool withKey, int newBaseLinks, int newDigits,
                    int newLinksPerDigit) {
    linkCount = newLinkCount;
    wholeTangents = newWholeTangents;
    baseLinks = newBaseLinks;
    digits = newDigits;
    linksPerDigit = newLinksPerDigit;
    keys.clear();
    if (withKey) keys.push_back(NewKey(*this, 0));
}

void KeyTrack::CopyFrom(const KeyTrack& source) {
    keys = source.keys;
    linkCount = source.linkCount;
    baseLinks = source.baseLinks;
    digits = source.digits;
    linksPerDigit = source.linksPerDigit;
    type = source.type;
    wholeTangents = source.wholeTangents;
    separateTracks = source.separateTracks;
    linkTrackCount = source.linkTrackCount;
    omitFirst = source.omitFirst;
    omitLast = source.omitLast;
    linkTimesInUse = source.linkTimesInUse;
    linkTimesChanged = source.linkTimesChanged;
}

// Keys

Key KeyTrack::MakeKey(int i, int time) const {
    // The default key is final only at the end of the track. Elsewhere it is replaced by a copy of
    // the key now at i, whose time, TCB values and selection are then made neutral.
    Key key = NewKey(*this, time);
    if (i < GetNumKeys()) {
        // What is not set here comes from the key that follows.
        key = keys[i];
        key.time = time;
        std::fill_n(key.linkTimes, kMaxLinkTracks, time);
        key.footstepLocked = 0;
        key.tcb.SetDefaults();
        std::fill(key.linkTcb.begin(), key.linkTcb.end(), key.tcb);
        key.linkTracks |= GetAllLinkTracksMask();
        key.selected = false;
        key.linkSelected.ClearAll();
    }
    // The lower posedBy of the two neighbours wins: between 1 and 3 the new key gets 1. At the end
    // both indices name the last key, so its value is inherited; i must not exceed the number of
    // keys.
    if (i > 0) key.posedBy = std::min(keys[i - 1].posedBy, keys[std::min(i, GetNumKeys() - 1)].posedBy);
    return key;
}

void KeyTrack::InsertKey(int i, int time) {
    keys.Insert(i, MakeKey(i, time));
}

void KeyTrack::InsertLinkTrackKey(int i, int time, LinkTrackSet linkTracks) {
    InsertKey(i, time);
    Key& key = keys.Edit(i);
    for (TCBParams& params : key.linkTcb) params.SetDefaults();
    // Without separate tracks a key cannot belong to some link tracks only, so the set asked for
    // is ignored.
    key.linkTracks = separateTracks ? linkTracks : GetAllLinkTracksMask();
}

void KeyTrack::DeleteKey(int i) {
    keys.Erase(i);
}

// True means that the whole key is gone and later indices have moved down by one. With separate
// tracks, a key in tracks 0 and 2 that loses 0 stays, marked as partly deleted, and gives false;
// losing 2 as well erases it.
bool KeyTrack::DeleteLinkTrackKey(int i, LinkTrackSet linkTracks) {
    if (separateTracks) {
        keys.Edit(i).linkTracks -= linkTracks;
        for (int l = 0; l < kMaxLinkTracks; ++l)
            if (linkTracks.Has(l)) keys.Edit(i).linkSelected.Clear(l);
        if (IsKeyInLinkTracks(i, GetAllLinkTracksMask())) {
            keys.Edit(i).partlyDeleted = 1;
            return false;
        }
    }
    DeleteKey(i);
    return true;
}

// The order lists former indices: {2, 0} on three keys leaves the third, then the first. An index
// left out drops its key, and a repeated one doubles it.
void KeyTrack::ArrangeKeys(std::span<const int> order) {
    const SharedList<Key> former = std::move(keys);
    for (int i : order) keys.push_back(former[i]);
}

// Index i may be one past the last key, which appends. The TCB and tangent rows of the destination
// are kept because their sizes follow this track's layout; CopyKeyParams then fills as many of
// them as both keys have.
void KeyTrack::CopyKeyFrom(const KeyTrack& source, int i, int j) {
    if (i == GetNumKeys()) keys.push_back(NewKey(*this, 0));
    Key copy = source.keys[j];
    Key& key = keys.Edit(i);
    copy.partlyDeleted = key.partlyDeleted;
    copy.linkTcb = std::move(key.linkTcb);
    copy.linkTangents = std::move(key.linkTangents);
    copy.tangents = key.tangents;
    // Membership in link tracks can be taken over only when both tracks keep them separately.
    if (!separateTracks || !source.separateTracks) copy.linkTracks = GetAllLinkTracksMask();
    key = std::move(copy);
    CopyKeyParams(source, i, j);
}

void KeyTrack::CopyKeyParams(const KeyTrack& source, int i, int j) {
    if (this == &source && i == j) return;
    const Key& from = source.keys[j];
    Key& to = keys.Edit(i);
    to.tcb = from.tcb;
    // A source without separate tracks has a single set of TCB values, which then goes to every
    // link track here.
    if (source.separateTracks)
        std::copy_n(from.linkTcb.begin(), std::min(from.linkTcb.size(), to.linkTcb.size()),
                    to.linkTcb.begin());
    else
        std::fill(to.linkTcb.begin(), to.linkTcb.end(), from.tcb);
    std::copy_n(from.linkTangents.begin(), std::min(from.linkTangents.size(), to.linkTangents.size()),
                to.linkTangents.begin());
    // The two calls only ask whether both tracks are of type 1 and have whole tangents.
    if (GetTangents(i, 0, true) && source.GetTangents(j, 0, true)) to.tangents = from.tangents;
}

void KeyTrack::CopyLinkKeyParams(const KeyTrack& source, int i, int j, int linkTrack, int sourceLinkTrack,
                                 int link, int sourceLink) {
    // With separate tracks on either side, just one link track's TCB values and one link's
    // tangents are copied, along with the whole tangents where both have them. In and out types
    // stay.
    if (!separateTracks && !source.separateTracks) return CopyKeyParams(source, i, j);
    LinkKeyTCB(i, linkTrack) = source.GetLinkKeyTCB(j, sourceLinkTrack);
    for (bool whole : {false, true}) {
        const KeyTangents* from = source.GetTangents(j, sourceLink, whole);
        KeyTangents* to = EditTangents(i, link, whole);
        if (from && to) CopyComponents(*from, *to);
    }
}

// Times

void KeyTrack::SetKeyTime(int i, int time) {
    // The keys are not sorted again, so a time beyond a neighbour's leaves them out of order.
    if (i < 0 || i >= GetNumKeys()) return;
    Key& key = keys.Edit(i);
    key.time = time;
    std::fill_n(key.linkTimes, kMaxLinkTracks, time);
}

void KeyTrack::SyncLinkKeyTimes() {
    for (Key& key : keys.EditAll()) std::fill_n(key.linkTimes, kMaxLinkTracks, key.time);
}

void KeyTrack::RoundTimesToFrames() {
    for (Key& key : keys.EditAll()) {
        key.time = RoundToFrame(key.time);
        for (int& time : key.linkTimes) time = RoundToFrame(time);
    }
}

void KeyTrack::RescaleTimes(int ticksPerFrame, int formerTicksPerFrame) {
    constexpr int kTicksPerFrameOfOldFiles = 160;
    const int former = formerTicksPerFrame < 1 ? kTicksPerFrameOfOldFiles : formerTicksPerFrame;
    for (Key& key : keys.EditAll()) {
        // Dividing first drops any part of a frame: from 160 to 200 ticks, both 800 and 810 become
        // 1000.
        key.time = key.time / former * ticksPerFrame;
        for (int& time : key.linkTimes) time = time / former * ticksPerFrame;
    }
}

int RoundToFrame(int time) {
    // Negative times are mirrored because integer division cuts toward zero. With 160 ticks a
    // frame, 240 gives 320 and -240 gives -320; without this it would give -160.
    if (time < 0) return -RoundToFrame(-time);
    const int frame = GetTicksPerFrame();
    return (time + frame / 2) / frame * frame;
}

// Tangents

const KeyTangents* KeyTrack::GetTangents(int i, int link, bool whole) const {
    // The one place that decides whether tangents exist; the other accessors rely on its null. For
    // whole tangents the link is ignored.
    if (i < 0 || i >= GetNumKeys() || type != 1) return nullptr;
    if (whole) return wholeTangents ? &keys[i].tangents : nullptr;
    const auto& tangents = keys[i].linkTangents;
    return link >= 0 && link < int(tangents.size()) ? &tangents[link] : nullptr;
}

KeyTangents* KeyTrack::EditTangents(int i, int link, bool whole) {
    // Asked before the key is opened for editing, so a request that finds nothing changes nothing.
    if (!GetTangents(i, link, whole)) return nullptr;
    Key& key = keys.Edit(i);
    return whole ? &key.tangents : &key.linkTangents[link];
}

const float* KeyTrack::GetKeyTangent(int i, int link, int component, bool isIn, bool whole) const {
    // Static, since a pointer to it is returned.
    static constexpr float kFlat[2] = {0, 0};
    const KeyTangents* tangents = GetTangents(i, link, whole);
    if (!tangents) return kFlat;
    return isIn ? tangents->inHandle[component] : tangents->outHandle[component];
}

int KeyTrack::GetKeyTangentType(int i, int link, bool isIn, bool whole) const {
    const KeyTangents* tangents = GetTangents(i, link, whole);
    return !tangents ? kHostDefault : isIn ? tangents->inType : tangents->outType;
}

// Interpolation values

TCBParams& KeyTrack::LinkKeyTCB(int i, int linkTrack) {
    Key& key = keys.Edit(i);
    // Without separate tracks this is the key's shared set, so writing to it changes all link
    // tracks. With them, a bad index throws.
    return separateTracks ? key.linkTcb.at(linkTrack) : key.tcb;
}

TCBParams KeyTrack::GetLinkKeyTCB(int i, int linkTrack) const {
    const Key& key = keys[i];
    if (!separateTracks) return key.tcb;
    if (linkTrack < linkTrackCount && key.linkTracks.Has(linkTrack)) return key.linkTcb[linkTrack];
    // A key that is not in this link track answers with fixed values, whatever its row holds and
    // whatever the host's defaults are.
    TCBParams neutral;
    neutral.easeTo = neutral.easeFrom = 50;
    neutral.tension = neutral.bias = neutral.continuity = 25;
    return neutral;
}

void KeyTrack::ResetLinkKeyTCB(int i, LinkTrackSet linkTracks) {
    // Empty without separate tracks; the key's shared values are then left alone.
    auto& params = keys.Edit(i).linkTcb;
    for (std::size_t l = 0; l < params.size(); ++l)
        if (linkTracks.Has(int(l))) params[l].SetDefaults();
}

// Selection

bool KeyTrack::IsKeySelected(int i, int linkTrack) const {
    return separateTracks ? keys[i].linkSelected.Test(linkTrack) : keys[i].selected;
}

bool KeyTrack::IsKeySelectedInAnyLinkTrack(int i) const {
    if (!separateTracks) return keys[i].selected;
    for (int l = 0; l < linkTrackCount; ++l)
        if (keys[i].linkSelected.Test(l)) return true;
    return false;
}

void KeyTrack::SetKeySelected(int i, bool on) {
    keys.Edit(i).selected = on;
    if (!separateTracks) return;
    keys.Edit(i).linkSelected.ClearAll();
    // Only link tracks in use are marked, and with on false the loop does not run, so the bits
    // stay cleared.
    for (int l = 0; on && l < linkTrackCount; ++l) keys.Edit(i).linkSelected.Set(l);
}

// A negative index clears all link tracks; the key's own selected flag stays.
void KeyTrack::ClearLinkTrackSelection(int linkTrack) {
    for (Key& key : keys.EditAll())
        if (linkTrack < 0)
            key.linkSelected.ClearAll();
        else
            key.linkSelected.Clear(linkTrack);
}

void KeyTrack::SetSelection(const BitArray& selection) {
    for (int i = 0; i < GetNumKeys(); ++i) keys.Set(i, &Key::selected, selection.Test(i));
}

// Layout

void KeyTrack::SetTangentMode(int newType, bool newWholeTangents) {
    // A call with the same type does nothing, whatever newWholeTangents says. A real change
    // discards all tangents.
    if (newType == type) return;
    type = newType;
    if (type == 1) wholeTangents = newWholeTangents;
    for (Key& key : keys.EditAll()) {
        key.linkTangents.assign(LinkRows(*this), Slopes());
        key.tangents.InitExtents();
    }
}

void KeyTrack::SetLinkCount(int count) {
    linkCount = std::max(count, 0);
    // Rows that remain keep their tangents, and added ones start with default slopes.
    for (Key& key : keys.EditAll()) key.linkTangents.resize(LinkRows(*this), Slopes());
}

// Digits keep their tangents although their rows move. From 1 base link and 5 digits of 3 links to
// 4 digits of 2, link 1 of digit 2 goes from row 1 + 2 * 3 + 1 = 8 to row 1 + 2 * 2 + 1 = 6.
void KeyTrack::SetDigitLayout(int newBaseLinks, int newDigits, int newLinksPerDigit) {
    const int newLinkCount = newDigits * newLinksPerDigit + newBaseLinks;
    if (newBaseLinks == baseLinks && newDigits == digits && newLinksPerDigit == linksPerDigit &&
        newLinkCount == linkCount)
        return;
    const int formerBaseLinks = digits ? baseLinks : linkCount;  // tracks without digits may tell only that
    for (Key& key : keys.EditAll()) {
        const std::vector<KeyTangents> former = std::move(key.linkTangents);
        // LinkRows would still count by the former layout here.
        key.linkTangents.assign(type == 1 ? newLinkCount : 0, Slopes());
        const auto copy = [&](int from, int to) {
            if (from < int(former.size()) && to < int(key.linkTangents.size()))
                key.linkTangents[to] = former[from];
        };
        for (int l = 0; l < std::min(formerBaseLinks, newBaseLinks); ++l) copy(l, l);
        for (int d = 0; d < std::min(digits, newDigits); ++d)
            for (int l = 0; l < std::min(linksPerDigit, newLinksPerDigit); ++l)
                copy(formerBaseLinks + d * linksPerDigit + l, newBaseLinks + d * newLinksPerDigit + l);
    }
    // Stored only now, since the loop needs the former layout to find the old rows.
    baseLinks = newBaseLinks;
    digits = newDigits;
    linksPerDigit = newLinksPerDigit;
    linkCount = newLinkCount;
}

void KeyTrack::SetNumLinkTracks(int count) {
    // Must be read before the count changes: all - former is then just the added tracks. Growing
    // from 2 to 4, a key in track 0 alone ends up in 0, 2 and 3.
    const LinkTrackSet former = GetAllLinkTracksMask();
    linkTrackCount = std::clamp(count, 0, kMaxLinkTracks);
    const LinkTrackSet all = GetAllLinkTracksMask();
    const std::size_t rows = LinkTrackRows(*this);
    for (std::size_t i = 0; i < keys.size(); ++i) {
        keys.Set(i, &Key::linkTracks, separateTracks ? keys[i].linkTracks | (all - former) : all);
        if (keys[i].linkTcb.size() != rows) keys.Edit(i).linkTcb.resize(rows);
    }
}

void KeyTrack::SetSeparateTracks(bool on) {
    if (on == bool(separateTracks)) return;
    separateTracks = on;
    for (Key& key : keys.EditAll()) {
        // Switched on, every link track starts from the key's shared TCB values. Switched off, the
        // row count is 0, so the values by track are dropped and the shared ones apply.
        key.linkTcb.assign(LinkTrackRows(*this), key.tcb);
        key.linkTracks = GetAllLinkTracksMask();
    }
    // Each link track starts at its key's time, not at what was left from earlier.
    if (on) SyncLinkKeyTimes();
}

// Moves more than it copies, as the row at from goes back to default slopes. The two must differ,
// or the row is merely reset.
void KeyTrack::CopyLinkTangents(int from, int to) {
    for (Key& key : keys.EditAll()) {
        const int count = int(key.linkTangents.size());
        if (from < 0 || to < 0 || from >= count || to >= count) continue;
        key.linkTangents[to] = key.linkTangents[from];
        InitKeyTangentSlopes(key.linkTangents[from]);
    }
}

// Carries over TCB values, time, membership and selection. With resetFrom the source track then
// has default values at the key's time, unselected, in every key.
void KeyTrack::CopyLinkTrack(int from, int to, bool resetFrom) {
    if (!separateTracks || from < 0 || to < 0 || from >= linkTrackCount || to >= linkTrackCount) return;
    for (Key& key : keys.EditAll()) {
        key.linkTcb[to] = key.linkTcb[from];
        key.linkTimes[to] = key.linkTimes[from];
        // Cleared first, so that a key absent from the source track becomes absent here too. From
        // and to must differ, as the source bit is read after this.
        key.linkTracks -= LinkTrackBit(to);
        if (key.linkTracks.Has(from)) key.linkTracks |= LinkTrackBit(to);
        key.linkSelected.Clear(to);
        if (key.linkSelected.Test(from)) key.linkSelected.Set(to);
        if (!resetFrom) continue;
        key.linkTcb[from].SetDefaults();
        key.linkTimes[from] = key.time;
        key.linkTracks |= LinkTrackBit(from);
        key.linkSelected.Clear(from);
    }
}

}  // namespace kavel
