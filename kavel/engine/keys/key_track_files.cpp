// Tracks in motion files and scenes.
#include <cmath>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/record_io.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kLinkTracksVersion = 16;  // before: only times and feet
constexpr int kTangentsVersion = 36;
// In version 36 alone a track that keeps tangents has no such values for its keys, which then stay
// at their defaults.
constexpr int kTCBBesideTangentsVersion = 37;
constexpr int kWholeTangentsVersion = 39;
constexpr int kTangentTypesVersion = 44;
constexpr int kDigitLayoutVersion = 52;
constexpr int kFootstepFractionVersion = 10;  // of the oldest layout
// This one too concerns the oldest layout; from version 16 on the value is there for each key.
constexpr int kCarriedVersion = 14;

constexpr int kHostDefaultTangent = 6;

// What no curve has would lead the motion nowhere.
void ReadValue(float& value) {
    constexpr float HIGHEST = 1e7f;
    RecordReadFloat(&value);
    // The test is negated so that a NaN, for which each comparison is false, is refused as well as
    // a value that is too large.
    if (!(std::abs(value) <= HIGHEST)) RefuseRecords();
}

// The order is that of the file and has to stay the same as in WriteTCB.
void ReadTCB(TCBParams& params) {
    for (float* value : {&params.easeTo, &params.easeFrom, &params.tension, &params.bias, &params.continuity})
        ReadValue(*value);
}

void WriteTCB(const TCBParams& params) {
    for (float value : {params.easeTo, params.easeFrom, params.tension, params.bias, params.continuity})
        RecordWriteFloat(value);
}

KeyTangents ReadTangents() {
    KeyTangents tangents;
    for (int c = 0; c < 3; ++c) {
        for (float& value : tangents.inHandle[c]) ReadValue(value);
        for (float& value : tangents.outHandle[c]) ReadValue(value);
        // Any nonzero number becomes 1, so a key read and written again may hold another number
        // than the file did.
        tangents.componentType[c] = RecordReadInt() != 0;
    }
    const bool hasTypes = CurrentFileVersion() >= kTangentTypesVersion;
    tangents.inType = hasTypes ? RecordReadInt() : kHostDefaultTangent;
    tangents.outType = hasTypes ? RecordReadInt() : kHostDefaultTangent;
    return tangents;
}

void WriteTangents(const KeyTangents& tangents) {
    for (int c = 0; c < 3; ++c) {
        for (float value : tangents.inHandle[c]) RecordWriteFloat(value);
        for (float value : tangents.outHandle[c]) RecordWriteFloat(value);
        RecordWriteInt(tangents.componentType[c]);
    }
    RecordWriteInt(tangents.inType);
    RecordWriteInt(tangents.outType);
}

bool IsCount(int value, int most) {
    return value >= 0 && value <= most;
}

// Layout before version 16. Fields that nobody keeps are still read, since each read moves the
// stream on to the next: version 9 ends after the lock, version 10 adds the fraction, version 14 a
// skipped number and the carried value.
void ReadOldKey(KeyTrack& track, int i) {
    const int version = CurrentFileVersion();
    Key& key = track.keys.Edit(i);
    track.SetKeyTime(i, RecordReadInt());
    for (int unused = 0; unused < 5; ++unused) RecordReadFloat();
    key.footstepLocked = RecordReadInt();
    if (version >= kFootstepFractionVersion) key.footstepFraction = RecordReadFloat();
    if (version < kCarriedVersion) return;
    RecordReadInt();
    key.carried = RecordReadFloat();
}

// The key must already be sized for the track's layout, because the loops below read as many
// tangents and link values as its lists have room for.
void ReadKey(KeyTrack& track, int i, bool hasWholeTangents) {
    Key& key = track.keys.Edit(i);
    track.SetKeyTime(i, RecordReadInt());
    // The key's place comes from the order in the file, so this number is passed over.
    RecordReadFloat();  // its number
    key.footstepLocked = RecordReadInt();
    key.footstepFraction = RecordReadFloat();
    key.carried = RecordReadFloat();
    if (track.type == 0 || CurrentFileVersion() >= kTCBBesideTangentsVersion) ReadTCB(key.tcb);
    for (KeyTangents& tangents : key.linkTangents) tangents = ReadTangents();
    if (track.type == 1 && hasWholeTangents) {
        // The file decides whether these are read, the track whether they are kept. A track
        // without them still has to read past them, or the next field would start at the wrong
        // place.
        const KeyTangents tangents = ReadTangents();
        if (track.wholeTangents) key.tangents = tangents;
    }
    // The link tracks and their values are in the file just for separate tracks, as Write leaves
    // them out otherwise.
    if (!track.separateTracks) return;
    key.linkTracks = LinkTrackSet::FromBits(std::uint32_t(RecordReadInt()));
    for (TCBParams& params : key.linkTcb) ReadTCB(params);
}

}  // namespace

void KeyTrack::Read() {
    const int version = CurrentFileVersion();
    const int count = RecordReadInt();
    // Before version 39 the file doesn't say whether it holds tangents of whole keys; the track's
    // own setting then decides.
    bool hasWholeTangents = wholeTangents;
    keys.clear();
    bool valid = count >= 0;
    if (version >= kLinkTracksVersion) {
        separateTracks = RecordReadInt() != 0;
        linkTrackCount = RecordReadInt();
        // Write puts a 0 here that nothing uses.
        RecordReadInt();
        type = version >= kTangentsVersion ? RecordReadInt() : 0;
        linkCount = version >= kTangentsVersion ? RecordReadInt() : 0;
        const bool hasDigits = version >= kDigitLayoutVersion;
        baseLinks = hasDigits ? RecordReadInt() : 0;
        digits = hasDigits ? RecordReadInt() : 0;
        linksPerDigit = hasDigits ? RecordReadInt() : 0;
        if (version >= kWholeTangentsVersion) hasWholeTangents = RecordReadInt() != 0;
        // The counts are checked before the first key is made, since its lists are sized by them.
        // A negative key count fails here too, though the rest of the header has been read by
        // then.
        valid = valid && IsCount(linkTrackCount, kMaxLinkTracks) && IsCount(linkCount, kMaxLinkTracks) &&
                IsCount(baseLinks, kMaxLinkTracks) && IsCount(digits, kMaxLinkTracks) &&
                IsCount(linksPerDigit, kMaxLinkTracks);
        // Refused counts must not stay behind in the track, where later loops over links would run
        // by them.
        if (!valid)
            separateTracks = linkTrackCount = type = linkCount = baseLinks = digits = linksPerDigit = 0;
    }
    if (!valid) RefuseRecords();

    // Only as many keys come to life as the file holds, whatever its count says.
    for (int i = 0; valid && i < count && RecordsAreGood(); ++i) {
        // The key is appended with default values at time 0, and whatever the file's version lacks
        // stays that way. Its real time follows in ReadKey or ReadOldKey.
        InsertKey(i, 0);
        if (version >= kLinkTracksVersion)
            ReadKey(*this, i, hasWholeTangents);
        else
            ReadOldKey(*this, i);
    }
    // An error in the middle drops the keys already read as well, so a track is never left with
    // half its motion. A layout that passed the check remains.
    if (!RecordsAreGood()) keys.clear();
}

// Writes the newest layout and no other. A field added here needs a version constant and a
// matching read at the same place in Read or ReadKey.
void KeyTrack::Write() const {
    for (int value : {GetNumKeys(), separateTracks, linkTrackCount, 0, type, linkCount, baseLinks, digits,
                      linksPerDigit, int(wholeTangents)})
        RecordWriteInt(value);
    for (int i = 0; i < GetNumKeys(); ++i) {
        const Key& key = keys[i];
        RecordWriteInt(key.time);
        RecordWriteFloat(float(i));
        RecordWriteInt(key.footstepLocked);
        RecordWriteFloat(key.footstepFraction);
        RecordWriteFloat(key.carried);
        WriteTCB(key.tcb);
        for (const KeyTangents& tangents : key.linkTangents) WriteTangents(tangents);
        // The same condition as in ReadKey, where the flag written above comes back as
        // hasWholeTangents.
        if (type == 1 && wholeTangents) WriteTangents(key.tangents);
        if (!separateTracks) continue;
        RecordWriteInt(int(key.linkTracks.Bits()));
        for (const TCBParams& params : key.linkTcb) WriteTCB(params);
    }
}

}  // namespace kavel
