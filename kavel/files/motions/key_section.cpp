#include <algorithm>
#include <utility>

#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/foot_contact.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/chain_key_files.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/posture/limbs/limb_key_files.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/motion_sections.h"
#include "kavel/files/section_io.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// A part's keys and its track follow each other.
enum KeyTag : std::uint16_t {
    // These numbers stand in files, so a changed one makes existing files unreadable. Where no
    // name for the track is given, its tag is still taken: the right arm has 308 for its records
    // and 309 for its track.
    kProp1 = 294,
    kProp3Track = 299,
    kHorizontal = 300,
    kHorizontalTrack = 301,
    kTurn = 302,
    kTurnTrack = 303,
    kVertical = 304,
    kVerticalTrack = 305,
    kPelvis = 306,
    kPelvisTrack = 307,
    kRightArm = 308,
    kLeftArm = 310,
    kRightLeg = 312,
    kLeftLeg = 314,
    kSpine = 316,
    kHead = 318,
    kHeadTrack = 319,
    kFootContacts = 320,
    kEnd = 321,
    kTail = 322,
    kFootsteps = 324,
    kLayer = 325,
    kLayerName = 326,
    kPonytail1 = 327,
    kPonytail2 = 329,
    kInPlace = 331,
    kOldPoints = 332,
    kFlowPath = 333,
    kOldNumber = 345,
    kSeparateTracks = 350,
    kXtras = 351,
    kXtraTracks = 352,
    kPosers = 353,
    kOwnTension = 354
};

// From which version on a file holds what.
constexpr int kNeckRotationVersion = 33;
constexpr int kOneRetargetFlagVersion = 41;  // which nobody needs
constexpr int kRetargetVersion = 42;
constexpr int kTrackSettingsVersion = 45;  // before: the tracks tell

// Places in separateTracks.
enum SeparateGroup {
    // The order is part of the file format, since separateTracks is written as a plain row of
    // numbers. A new group can only go to the end.
    kArmGroup,
    kSpineGroup,
    kNeckGroup,
    kTailGroup,
    kLegGroup,
    kPonytail1Group,
    kPonytail2Group
};

// Ties the tag of a chain's records to the chain itself. Where exists is false, the chain must not
// be filled, and ReadChain turns to the dropped one.
struct ChainPart {
    int tag;
    SeparateGroup group;
    ChainRecord* chain;
    bool exists;
};

// Spine, tail and ponytails; the last entry is the one that was asked for.
bool FindChain(SkeletonRecord& record, int tag, ChainPart* found) {
    const ChainPart parts[] = {{kSpine, kSpineGroup, &record.spine, true},
                               {kTail, kTailGroup, &record.tail, record.tailExists != 0},
                               {kPonytail1, kPonytail1Group, &record.ponytails[0], record.pony1Exists != 0},
                               {kPonytail2, kPonytail2Group, &record.ponytails[1], record.pony2Exists != 0}};
    // A chain answers to two tags, that of its records and the next one for its track: 322 and 323
    // both find the tail. Without a match, found stays untouched.
    for (const ChainPart& part : parts)
        if (tag == part.tag || tag == part.tag + 1) {
            *found = part;
            return true;
        }
    return false;
}

// A rig keeps the keys of its arms while they are off. Only scenes file them then.
bool FilesArmKeys(const SkeletonRecord& record) {
    const auto hasKeys = [](const LimbRecord& arm) { return !arm.keys.records.empty(); };
    // WriteKeys asks this for the arm parts and again for the retarget states in kLayer. The
    // reader concludes from the first whether to expect the second, so both must get the same
    // answer.
    return record.armCount > 0 ||
           (FileStream.GetMode() == IOProcessor::Scene && std::ranges::any_of(record.arms, hasKeys));
}

// Writing

template <typename WriteRecords>
void WritePart(int tag, const KeyTrack& track, WriteRecords writeRecords) {
    // The records come before their track, so on reading the two lists of a part can differ in
    // length until ReconcileKeyCounts has run.
    WriteTagged(std::uint16_t(tag), writeRecords);
    WriteTagged(std::uint16_t(tag + 1), [&] { track.Write(); });
}

void WriteLimb(int tag, const LimbRecord& limb) {
    WritePart(tag, *limb.keys.track, [&] { WriteLimbKeyList(limb, limb.keys); });
}

void WriteChain(int tag, ChainRecord& chain) {
    WritePart(tag, *chain.keys.track, [&] { WriteChainKeyList(chain); });
}

// Who posed each part at its keys. Former versions skip it in scenes.
void WritePosers(SkeletonRecord& record) {
    ForEachKeyList(record, [](const auto& list) {
        // The lists have no names in the file. ReadPosers has to visit them in the same order, and
        // the count in front lets it notice a list that has other keys by now.
        FileStream.WriteInt(list.track->GetNumKeys());
        for (const Key& key : list.track->keys) FileStream.WriteInt(int(key.posedBy));
    });
}

// Motion files tell it, too, of the parts that go otherwise over other footsteps. Each has its place there,
// whatever a figure lacks.
std::vector<KeyTrack*> GetPosedTracks(SkeletonRecord& record) {
    // The index in this vector is what the file stores: 0 is the horizontal track, 5 the spine, 6
    // the right leg and 7 the left one. New tracks may only be added at the end.
    std::vector<KeyTrack*> tracks;
    const auto add = [&tracks](auto& list) { tracks.push_back(&*list.track); };
    add(record.horizontalKeys);
    add(record.turnKeys);
    add(record.verticalKeys);
    add(record.pelvisKeys);
    add(record.headKeys);
    add(record.spine.keys);
    for (LimbRecord& leg : record.legs) add(leg.keys);
    // Arms that are off keep their places through an empty track, or the tail would move up.
    // Having no keys, it yields no rows on writing and turns away those that are read.
    static KeyTrack noKeys;
    for (LimbRecord& arm : record.arms) tracks.push_back(record.armCount > 0 ? &*arm.keys.track : &noKeys);
    add(record.tail.keys);
    return tracks;
}

// A row of keys that one of them posed. Former versions can't skip a new part of a motion file, but pass over
// the points that some older ones had there: each a number and three values.
struct PosedKeys {
    // The keys from first up to, but not including, end have the same poser; track is an index
    // into GetPosedTracks. These are floats just because the older points had three floats there.
    int posedBy = 0;
    float track = 0, first = 0, end = 0;
};

void WritePosedKeys(SkeletonRecord& record) {
    std::vector<PosedKeys> posed;
    const std::vector<KeyTrack*> tracks = GetPosedTracks(record);
    for (std::size_t i = 0; i < tracks.size(); ++i) {
        const SharedList<Key>& keys = tracks[i]->keys;
        // Each round takes one run of keys with the same poser. Animator, Animator, Unknown,
        // Recording gives the rows 0 to 2 and 3 to 4, as unknown runs are left out. The inner loop
        // starts at the first key itself, so end moves on by at least one and the outer loop comes
        // to its end.
        for (int first = 0, end = 0; first < int(keys.size()); first = end) {
            const PosedBy posedBy = keys[first].posedBy;
            while (end < int(keys.size()) && keys[end].posedBy == posedBy) ++end;
            if (posedBy != PosedBy::Unknown)
                posed.push_back({int(posedBy), float(i), float(first), float(end)});
        }
    }
    // Without a known poser the whole part is missing, and the reader leaves the keys as their
    // tracks brought them.
    if (posed.empty()) return;
    WriteTagged(kOldPoints, [&posed] {
        FileStream.WriteInt(int(posed.size()));
        for (const PosedKeys& keys : posed) {
            FileStream.WriteInt(keys.posedBy);
            for (const float value : {keys.track, keys.first, keys.end}) FileStream.WriteFloat(value);
        }
    });
}

void WriteSavedFootsteps(SkeletonRecord& record) {
    SaveFootstepComOffsets(record);
    // The smaller number keeps the loop within the saved positions. Points and headings are read
    // by the same index, so these lists must be as long as the positions.
    const int count = std::min(record.footsteps.count, int(savedFootsteps.positions.size()));
    FileStream.WriteInt(count);
    for (int i = 0; i < count; ++i) {
        FileStream.WriteFloat4(savedFootsteps.comPoints[i].Floats());
        FileStream.WriteFloat4(savedFootsteps.positions[i].Floats());
        FileStream.WriteFloat(savedFootsteps.headings[i]);
    }
}

void WriteFlowPath(const SkeletonRecord& record) {
    FileStream.WriteInt(int(record.flowPath.size()));
    for (const FlowPathSample& sample : record.flowPath) {
        FileStream.WriteInt(sample.time);
        FileStream.WriteFloat4(sample.position.Floats());
        FileStream.WriteFloat4(sample.localOffset.Floats());
        WriteFloats({sample.rotation.Floats(), 4});
        WriteFloats({sample.relativeRotation.Floats(), 4});
    }
    // Records without a track: the times of this path aren't kept, and ReadFlowPath numbers the
    // keys instead.
    WriteHorizontalKeys(record.redirectedPath);
}

// Reading

// Keys whose part the record lacks.
template <typename List>
List& DroppedKeys() {
    // One list for each type, shared by all the parts that are missing. It lets the usual readers
    // run and get past the data, and its content means nothing afterwards.
    static List list;
    if (!list.track) list.track = NewKeyTrack(1, false, 0, 0, 0);
    return list;
}

ChainRecord& DroppedChain() {
    static ChainRecord chain;
    chain.entryCount = 3;
    if (!chain.keys.track) chain.keys.track = NewKeyTrack(1, false, 0, 0, 0);
    return chain;
}

void ReadTrack(KeyTrack& track) {
    const int unit = fileReading.FileVersion < kTickTimesVersion ? kOldTicksPerFrame : 1;
    track.Read();
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        const int time = track.keys[i].time;
        // Tested before the multiplication, with the limit divided by the unit, and on halves
        // because the absolute value of the lowest int doesn't fit an int. For a unit of 10 and a
        // latest time of 1000 the limit is 50: a time of 90 gives 45 and passes, one of 200 gives
        // 100 and fails the stream and empties the track.
        if (std::abs(time / 2) > kLatestTime / unit / 2) {
            FileStream.SetFailed();
            return track.Clear();
        }
        track.SetKeyTime(i, time * unit);
    }
}

// In older files the tracks of a group tell whether it is separate.
void TakeSeparateTracks(SkeletonRecord& record, SeparateGroup group, const KeyTrack& track) {
    // Newer files have brought the settings under kSeparateTracks, which the tracks must not
    // overwrite.
    if (fileReading.FileVersion < kTrackSettingsVersion) record.separateTracks[group] = track.separateTracks;
}

bool TakesKeys(const SkeletonRecord& record, bool isArm) {
    // The reading side of FilesArmKeys. Arms that are off take their keys from scenes, where these
    // are kept for later, but not from motion files.
    return !isArm || record.armCount > 0 || FileStream.GetMode() == IOProcessor::Scene;
}

void SetPoser(KeyTrack& track, int key, int poser) {
    // The ends of the enum bound what is accepted. Any other number becomes Unknown, so no value
    // without a name gets into the keys.
    const bool isKnown = int(PosedBy::Recording) <= poser && poser <= int(PosedBy::Animator);
    track.keys.Set(key, &Key::posedBy, isKnown ? PosedBy(poser) : PosedBy::Unknown);
}

void ReadPosers(SkeletonRecord& record) {
    ForEachKeyList(record, [](auto& list) {
        // The part may end before all lists had their turn; the rest then count as having 0
        // entries and keep their posers.
        const int count = FileStream.BytesLeft() > 0 ? ReadInt() : 0;
        const bool isKnown = count == list.track->GetNumKeys();
        for (int i = 0; i < count && FileStream.BytesLeft() > 0; ++i) {
            const int poser = ReadInt();
            // With another number of keys the posers can't be matched. They are read all the same,
            // or the next list would start in the middle of this one.
            if (isKnown) SetPoser(*list.track, i, poser);
        }
    });
}

void ReadLimb(SkeletonRecord& record, int id, bool isTrack) {
    LimbRecord& limb = *GetLimbRecordOfPart(record, id);
    const bool isArm = IsArmGroupPartId(id);
    LimbKeyList& list = TakesKeys(record, isArm) ? limb.keys : DroppedKeys<LimbKeyList>();
    if (!isTrack) return ReadLimbKeyList(limb, list, record.layerBelow != nullptr);
    ReadTrack(*list.track);
    // The track went to the dropped list, and what it says of its group isn't meant for this
    // record.
    if (&list != &limb.keys) return;
    TakeSeparateTracks(record, isArm ? kArmGroup : kLegGroup, *list.track);
}

void ReadChain(SkeletonRecord& record, const ChainPart& part, bool isTrack) {
    ChainRecord& chain = part.exists ? *part.chain : DroppedChain();
    if (!isTrack) return ReadChainKeyList(chain);
    ReadTrack(*chain.keys.track);
    if (part.exists) TakeSeparateTracks(record, part.group, *chain.keys.track);
}

void ReadXtras(SkeletonRecord& record, bool isTrack) {
    const int count = ReadCount(kMaxXtras);
    for (int i = 0; i < count && FileStream.IsGood(); ++i) {
        // The chains are told apart by their position alone, so one that the record lacks has to
        // be read as well before the next can be.
        ChainRecord& chain = HasXtra(record, i) ? *record.xtras[i] : DroppedChain();
        if (isTrack)
            ReadTrack(*chain.keys.track);
        else
            ReadChainKeyList(chain);
    }
}

void ReadProp(SkeletonRecord& record, int prop, bool isTrack) {
    PropKeyList& list = record.propExists[prop] ? record.props[prop].keys : DroppedKeys<PropKeyList>();
    if (isTrack)
        ReadTrack(*list.track);
    else
        ReadPropKeyList(list);
}

void ReadHeadTrack(SkeletonRecord& record) {
    KeyTrack& track = *record.headKeys.track;
    ReadTrack(track);
    TakeSeparateTracks(record, kNeckGroup, track);
}

// What a file without these parts doesn't mention.
void ClearOptionalKeys(SkeletonRecord& record) {
    // Runs when the horizontal keys arrive, ahead of the tail and the props. Otherwise a file
    // without them would leave the keys of the former motion standing beside the new ones.
    if (record.tailExists) record.tail.keys.Clear();
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i]) record.props[i].keys.Clear();
    // ReadFlowPath sets it again if the file has samples of a path.
    record.keepEditedFlowKeys = 0;
}

// Upper layers have none, and leave those of the base layer alone.
void ReadSavedFootsteps(const SkeletonRecord& record) {
    const int count = ReadInt();
    // A failed stream also ends the loop before its first round, so a negative count reads
    // nothing.
    if (count < 0) FileStream.SetFailed();
    SavedFootsteps read;
    for (int i = 0; i < count && FileStream.IsGood(); ++i) {
        FileStream.ReadFloat4(read.comPoints.emplace_back().Floats());
        FileStream.ReadFloat4(read.positions.emplace_back().Floats());
        FileStream.ReadFloat(&read.headings.emplace_back());
    }
    // An upper layer reads its points too, to get past them, and then lets them go.
    if (!record.layerBelow) savedFootsteps = std::move(read);
}

// Whether the keys that are being read are those of a rig with arms. The record may differ in that.
bool hasArmKeys = false;

void ReadLayer(SkeletonRecord& record) {
    FileStream.ReadInt(&record.layerActive);
    // Version 41 has a single number here, which is read and dropped before the next line returns.
    // Older files have none, and from 42 on there is one for each limb.
    if (fileReading.FileVersion == kOneRetargetFlagVersion) ReadInt();
    if (fileReading.FileVersion < kRetargetVersion) return;
    // The flag tells how the limb's keys are meant.
    const auto read = [&record](LimbRecord& limb, bool isArm) {
        const int state = ReadInt();
        // The state is read in any case, so that the next limb gets its own, but arms whose keys
        // were dropped don't take it.
        if (TakesKeys(record, isArm)) limb.retargetState = state;
    };
    for (LimbRecord& leg : record.Legs()) read(leg, false);
    // Set by the right arm's tags and cleared by the horizontal keys, which both stand before this
    // part. Going by the record's own arms instead would read too many numbers or too few where
    // file and record differ.
    if (!hasArmKeys) return;
    for (LimbRecord& arm : record.arms) read(arm, true);
}

void ReadInPlace(SkeletonRecord& record) {
    constexpr int kLastKind = 2;
    record.inPlace = ReadInt();
    record.inPlaceKind = ReadInt();
    // Kinds run from 0 to 2; a 7 from a file becomes 0.
    if (record.inPlaceKind < 0 || record.inPlaceKind > kLastKind) record.inPlaceKind = 0;
}

void ReadFlowPath(SkeletonRecord& record) {
    const int count = ReadInt();
    if (count < 0) FileStream.SetFailed();
    record.flowPath.clear();
    for (int i = 0; i < count && FileStream.IsGood(); ++i) {
        FlowPathSample& sample = record.flowPath.emplace_back();
        FileStream.ReadInt(&sample.time);
        FileStream.ReadFloat4(sample.position.Floats());
        FileStream.ReadFloat4(sample.localOffset.Floats());
        ReadFloats({sample.rotation.Floats(), 4});
        ReadFloats({sample.relativeRotation.Floats(), 4});
    }
    // An empty path leaves the flag as ClearOptionalKeys has set it.
    if (!record.flowPath.empty()) record.keepEditedFlowKeys = 1;
    record.crowdFlow = 0;

    // The next pass of the path gives its keys their times.
    HorizontalKeyList& path = record.redirectedPath;
    ReadHorizontalKeys(path);
    path.track->Clear();
    // Until then key i stands at time i. That gives the track one key for each record, in rising
    // order.
    for (int i = 0; i < int(path.records.size()); ++i) path.track->InsertKey(i, i);
}

void ReadPosedKeys(SkeletonRecord& record) {
    // Rows name keys by their index, so the tracks must have been read by now. WriteKeys puts this
    // part behind all of them.
    const std::vector<KeyTrack*> tracks = GetPosedTracks(record);
    const bool isTold = fileReading.FileVersion == kNewestFileVersion;  // older ones have points there
    for (int count = ReadInt(); count > 0 && FileStream.IsGood(); --count) {
        PosedKeys keys;
        FileStream.ReadInt(&keys.posedBy);
        for (float* value : {&keys.track, &keys.first, &keys.end}) FileStream.ReadFloat(value);
        // The row has been read in full, so skipping it keeps the stream in step. Put as a negated
        // range, the test also turns away a NaN, which fails every comparison, and it has to come
        // before the cast to an index.
        if (!isTold || !(keys.track >= 0 && keys.track < float(tracks.size()))) continue;
        KeyTrack& track = *tracks[std::size_t(keys.track)];
        const float all = float(track.GetNumKeys());
        if (!(keys.first >= 0 && keys.first < all && keys.end >= 0)) continue;
        // The end is cut to the keys there are: in a track of 5 keys, a row from 3 to 9 sets keys
        // 3 and 4.
        const int end = int(std::min(keys.end, all));
        for (int k = int(keys.first); k < end; ++k) SetPoser(track, k, keys.posedBy);
    }
}

// Records and track of a part are stored apart. Where a file holds more of one than of the other, only pairs
// stay.
template <typename List>
void ReconcileKeyCounts(List& list) {
    KeyTrack& track = *list.track;
    // Five records and four times leave four pairs; what is cut off is the end of the longer list.
    const std::size_t count = std::min(list.records.size(), track.keys.size());
    list.records.resize(count);
    track.keys.resize(count);
    // Comes after the cutting, because records and times have to change places together. Searches
    // by time need rising keys.
    if (!std::ranges::is_sorted(track.keys, {}, &Key::time)) list.PutKeysInOrder();
}

// The legs that the keys were made for may have another number of links: those of a motion file, or of old
// scenes.
void FitKeysToLegLinks(SkeletonRecord& record) {
    const int links = GetLinkCount(record, part::LeftLeg);
    for (LimbRecord& leg : record.legs) {
        const KeyTrack& track = *leg.keys.track;
        // One track for each link and one for the toes: 5 tracks mean 4 links.
        int formerLinks = track.linkTrackCount - 1;  // all toes share one
        // With separate toes the number of tracks no longer tells the links. In a scene the keys
        // belong to this very rig, elsewhere the track has its own count.
        if (GetSeparateTracks(record, part::LeftToes))
            formerLinks = fileReading.LoadingFromScene ? links : track.linkCount;
        // Any other number is no leg that can be converted, and its tracks stay as they are.
        if (formerLinks == 3 || formerLinks == 4) FitLegLinkTracks(leg.keys, formerLinks, links);
    }
}

void FinishKeys(SkeletonRecord& record) {
    // Goes first: the steps below take it for granted that record k and key k of a track belong
    // together.
    ForEachKeyList(record, [](auto& list) { ReconcileKeyCounts(list); });
    FitKeysToLegLinks(record);
    for (LimbRecord* limb : {&record.arms[0], &record.arms[1], &record.legs[0], &record.legs[1]})
        UpdateLimbKeyTypes(limb->keys);
    AddKeysToAllLinkTracks(record);
    SyncLinkTrackCounts(record);
    ResizeAllTracksToStructure(record);
    // Scenes keep their times as they are. A motion file may come from another frame rate, and its
    // footsteps have to count in the same ticks as the keys.
    if (!fileReading.LoadingFromScene) {
        if (fileReading.FrameRateConversion) RescaleKeyTimesToTicksPerFrame(record);
        record.footsteps.timeBase = GetTicksPerFrame();
    }
    // Has to wait for the final times, as the range is taken from the keys.
    UpdateMotionRange(record);
    MakeRotationsContinuous(record);
}

}  // namespace

void WriteKeys(SkeletonRecord& record) {
    WriteTagged(kSeparateTracks, [&] { WriteInts(record.separateTracks); });
    // Must stay ahead of the arms, tail, props and flow path, because reading this tag clears what
    // those fill in.
    WritePart(kHorizontal, *record.horizontalKeys.track, [&] { WriteHorizontalKeys(record.horizontalKeys); });
    WritePart(kTurn, *record.turnKeys.track, [&] { WriteTurnKeyList(record.turnKeys); });
    WritePart(kVertical, *record.verticalKeys.track, [&] {
        // The file has no count of the legs here. The reader makes its passes by the legCount of
        // its own record.
        for (int leg = 0; leg < record.legCount; ++leg) WriteVerticalKeys(record.verticalKeys, leg);
    });
    WritePart(kPelvis, *record.pelvisKeys.track, [&] { WritePelvisKeyList(record.pelvisKeys); });
    if (FilesArmKeys(record)) {
        WriteLimb(kRightArm, record.arms[0]);
        WriteLimb(kLeftArm, record.arms[1]);
    }
    WriteLimb(kRightLeg, record.legs[0]);
    WriteLimb(kLeftLeg, record.legs[1]);
    WriteChain(kSpine, record.spine);
    if (record.tailExists) WriteChain(kTail, record.tail);
    WritePart(kHead, *record.headKeys.track, [&] { record.headKeys.Write(record.neck.entryCount); });
    if (record.pony1Exists) WriteChain(kPonytail1, record.ponytails[0]);
    if (record.pony2Exists) WriteChain(kPonytail2, record.ponytails[1]);
    // All extra chains share one pair of tags, each part with their number in front. Chain and
    // track find each other by position, so both loops must run in the same order.
    if (!record.xtras.empty()) {
        WriteTagged(kXtras, [&] {
            FileStream.WriteInt(int(record.xtras.size()));
            for (const auto& xtra : record.xtras) WriteChainKeyList(*xtra);
        });
        WriteTagged(kXtraTracks, [&] {
            FileStream.WriteInt(int(record.xtras.size()));
            for (const auto& xtra : record.xtras) xtra->keys.track->Write();
        });
    }
    for (int i = 0; i < 3; ++i)
        if (const PropKeyList& list = record.props[i].keys; record.propExists[i])
            WritePart(kProp1 + 2 * i, *list.track, [&] { WritePropKeyList(list); });
    WriteTagged(kFootContacts, [&] {
        for (const LimbRecord& leg : record.legs) WriteFootContactSampleList(leg.hand.contactSamples);
    });
    WriteTagged(kFootsteps, [&] { WriteSavedFootsteps(record); });
    if (record.layerName[0]) WriteTagged(kLayerName, [&] { FileStream.WriteString(record.layerName); });
    WriteTagged(kLayer, [&] {
        FileStream.WriteInt(record.layerActive);
        for (const LimbRecord& leg : record.Legs()) FileStream.WriteInt(leg.retargetState);
        // Leaves just this lambda: the part then ends with the legs, and the rest of the section
        // is still written.
        if (!FilesArmKeys(record)) return;
        for (const LimbRecord& arm : record.arms) FileStream.WriteInt(arm.retargetState);
    });
    WriteTagged(kInPlace, [&] {
        FileStream.WriteInt(record.inPlace);
        FileStream.WriteInt(record.inPlaceKind);
    });
    WriteTagged(kFlowPath, [&] { WriteFlowPath(record); });
    // The same knowledge goes by two ways, under kPosers for scenes and kOldPoints for motion
    // files. Both need the tracks to be read first and so stand near the end.
    if (FileStream.GetMode() == IOProcessor::Scene) {
        WriteTagged(kPosers, [&] { WritePosers(record); });
    } else {
        WritePosedKeys(record);
    }
    WriteTagged(kEnd);
}

SectionResult ReadKeys(SkeletonRecord& record, int tag) {
    // Spine, tail and ponytails have no case below. A tag that differs from the found one is that
    // of the track.
    if (ChainPart chain; FindChain(record, tag, &chain)) {
        ReadChain(record, chain, tag != chain.tag);
        return SectionGoesOn;
    }
    switch (tag) {
        case kSeparateTracks: ReadInts(record.separateTracks); break;
        case kHorizontal:
            // The flag outlives a single section, so the arms of a record that was read before
            // must not count for this one.
            hasArmKeys = false;
            ClearOptionalKeys(record);
            ReadHorizontalKeys(record.horizontalKeys);
            break;
        case kHorizontalTrack:
            ReadTrack(*record.horizontalKeys.track);
            // Footsteps lock no key of the path on the ground.
            for (Key& key : record.horizontalKeys.track->keys.EditAll()) key.footstepLocked = 0;
            break;
        case kTurn: ReadTurnKeyList(record.turnKeys); break;
        case kTurnTrack: ReadTrack(*record.turnKeys.track); break;
        case kVertical:
            for (int leg = 0; leg < record.legCount; ++leg) ReadVerticalKeys(record.verticalKeys, leg);
            break;
        case kVerticalTrack: ReadTrack(*record.verticalKeys.track); break;
        case kPelvis:
            if (fileReading.FileVersion >= kPelvisRotationVersion)
                ReadPelvisKeyList(record.pelvisKeys);
            else
                ReadOldPelvisKeyList(record.pelvisKeys);
            break;
        case kPelvisTrack: ReadTrack(*record.pelvisKeys.track); break;
        case kRightArm:
        case kRightArm + 1:
            // Setting it at the right arm is enough, since WriteKeys writes both arms or neither.
            hasArmKeys = true;
            ReadLimb(record, part::RightArm, tag != kRightArm);
            break;
        case kLeftArm:
        case kLeftArm + 1: ReadLimb(record, part::LeftArm, tag != kLeftArm); break;
        case kRightLeg:
        case kRightLeg + 1: ReadLimb(record, part::RightLeg, tag != kRightLeg); break;
        case kLeftLeg:
        case kLeftLeg + 1: ReadLimb(record, part::LeftLeg, tag != kLeftLeg); break;
        case kHead:
            record.headKeys.Read(record.neck.entryCount);
            if (fileReading.FileVersion < kNeckRotationVersion)
                ApplyNeckReferenceRotations(record.neck, record.headKeys);
            break;
        case kHeadTrack: ReadHeadTrack(record); break;
        case kXtras:
        case kXtraTracks: ReadXtras(record, tag == kXtraTracks); break;
        case kFootContacts:
            for (LimbRecord& leg : record.legs) ReadFootContactSampleList(leg.hand.contactSamples);
            break;
        case kFootsteps: ReadSavedFootsteps(record); break;
        case kLayer: ReadLayer(record); break;
        case kLayerName: FileStream.ReadString(record.layerName, sizeof record.layerName); break;
        case kInPlace: ReadInPlace(record); break;
        case kFlowPath: ReadFlowPath(record); break;
        case kPosers: ReadPosers(record); break;
        case kOwnTension:  // nobody needs it any more
            break;
        case kOldPoints: ReadPosedKeys(record); break;
        case kOldNumber: ReadInt(); break;
        // The one place where the lists are made to agree. A section that breaks off before this
        // tag leaves its keys unfinished.
        case kEnd: FinishKeys(record); return SectionEnded;
        default:
            // Tag 297 lies 3 above the first: 3 / 2 is 1, the second prop, and the remainder 1
            // means its track. A tag outside the range is handed back with nothing read.
            if (tag < kProp1 || tag > kProp3Track) return NotOfThisSection;
            ReadProp(record, (tag - kProp1) / 2, (tag - kProp1) % 2 != 0);
    }
    return SectionGoesOn;
}

}  // namespace kavel
