/*
 * Saves copy collections to files and scenes and puts them together again from tagged records. A
 * collection starts with its version, name and counts; then each copy follows as a run of records
 * closed by kEndOfCopy, with its rig right behind. CopyReader holds the state between records: a
 * header opens a copy, later records fill it, and AddRig files it under its type until the counts
 * are met. ReadCollection drives the reader in a loop over a file, while LoadCopyRecordFromScene
 * gets one chunk per call and therefore keeps its reader in a static.
 */
#include "kavel/copypaste/copy_records.h"

#include <algorithm>
#include <climits>
#include <optional>
#include <utility>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/scene_motion.h"
#include "kavel/files/section_io.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// In the order in which they come. A copy's rig follows its last one.
enum CopyTag : std::uint16_t {
    // These values are stored in files and scenes, so they must not be renumbered. ReadRecord
    // claims the whole range from here to kKeyParams, 1280 to 1288.
    kCollection = 1280,
    kCopyCounts,
    kCopyHeader,
    kThumbnail,
    kEndOfCopy,
    kScales,
    kPositions,
    kCollectionName,
    kKeyParams,
};

// Collections of version 0 have no part and link counts in their copy headers; ReadHeader falls
// back to fixed ones for them.
constexpr int kVersion = 2, kFirstWithXtras = 1;
constexpr int kMostParts = part::StandardCount + kMaxXtras;

// A copy's parts by their place in files: all standard parts, then the Xtras.
int PartAt(int row) {
    return row < part::StandardCount ? row : XtraIndexToId(row - part::StandardCount);
}

// Also sets the number of rows in the key parameters record, which stores no count of its own.
// When reading, the header must therefore have sized xtras first.
int CountParts(const CopyInfo& copy) {
    return part::StandardCount + int(copy.xtras.size());
}

// ---- Writing.

void WriteHeader(const CopyInfo& copy) {
    // The first number tells ReadHeader whether link flags follow the two counts. A pose copy has
    // none, so its name comes directly after the counts.
    constexpr int NO_LINKS = 1, WITH_LINKS = 2;
    const bool hasLinks = copy.copyType != PoseCopy;
    WriteTagged(kCopyHeader, [&] {
        WriteInts({{hasLinks ? WITH_LINKS : NO_LINKS, CountParts(copy), kMaxLinks}});
        for (int row = 0; hasLinks && row < CountParts(copy); ++row)
            for (int link = 0; link < kMaxLinks; ++link)
                FileStream.WriteInt(copy.GetLinkFlag(PartAt(row), link));
        FileStream.WriteString(copy.name);
    });
}

// Each entry is a part, a link and a sample count, followed by the samples: one integer and three
// floats, the 16 bytes that ReadSamples reckons with.
void WriteSamples(CopyTag tag, const ExtraTrackSamples& tracks) {
    WriteTagged(tag, [&] {
        FileStream.WriteInt(int(tracks.size()));
        for (const auto& [node, samples] : tracks) {
            WriteInts({{node.first, node.second, int(samples.size())}});
            for (const SampleRecord& sample : samples) {
                FileStream.WriteInt(sample.time);
                for (float value : {sample.x, sample.y, sample.z}) FileStream.WriteFloat(value);
            }
        }
    });
}

// Writer and reader both go through this list, so its order is the order of the five values in the
// file.
template <class Action>
void ForEachValue(TCBParams& params, Action action) {
    for (float* value : {&params.tension, &params.continuity, &params.bias, &params.easeFrom, &params.easeTo})
        action(value);
}

// A track has no figure mode.
constexpr int kOfFigure = 1, kOfLayer = 2;

void WriteKeyParams(const CopyInfo& copy) {
    WriteTagged(kKeyParams, [&] {
        // One number holds both flags, and the layer wins if both are set.
        FileStream.WriteInt(copy.isOfLayer ? kOfLayer : copy.figureMode ? kOfFigure : 0);
        for (int row = 0; row < CountParts(copy); ++row) {
            const CopiedPart& part = *copy.Part(PartAt(row));
            WriteInts({{part.trackType, part.linkTrackCount}});
            // A part without link tracks still has one set of values, so a count of 0 writes one
            // set and a count of 3 writes three. ReadKeyParams repeats the same rule.
            for (int i = 0; i < std::max(part.linkTrackCount, 1); ++i) {
                // ForEachValue hands out pointers that can be written through, so it gets a local
                // copy of the const part's values.
                TCBParams params = part.tcb[i];
                ForEachValue(params, [](const float* value) { FileStream.WriteFloat(*value); });
            }
        }
    });
}

// The rig comes after these, by its own writer.
void WriteCopyRecords(const CopyInfo& copy) {
    WriteHeader(copy);
    WriteTagged(kThumbnail, [&] { WriteThumbnail(copy); });
    WriteSamples(kScales, copy.extraTracks.scale);
    WriteSamples(kPositions, copy.extraTracks.position);
    WriteKeyParams(copy);
    WriteTagged(kEndOfCopy);
}

// The name goes before the counts because a collection without copies is complete as soon as its
// counts are read. The counts stand in the order of the types, and copies must be written in that
// order too, since no copy's record names its type.
void WriteCollectionRecords(const CopyCollection& collection) {
    WriteTagged(kCollection, [] { FileStream.WriteInt(kVersion); });
    WriteTagged(kCollectionName, [&] { FileStream.WriteString(collection.name); });
    WriteTagged(kCopyCounts, [&] {
        for (const CopyList& copies : collection.copies) FileStream.WriteInt(int(copies.size()));
    });
}

// ---- Reading.

// Puts a collection together. What makes no sense fails FileStream.
class CopyReader {
  public:
    // False for a tag that belongs to no collection.
    bool ReadRecord(int tag);

    bool Accepts() const { return accepts; }
    // Counts start at zero, so without hasCounts a fresh reader would pass for a finished empty
    // collection.
    bool IsComplete() const { return hasCounts && !copy && !NextType(); }
    // Needs an open copy, which holds after a kEndOfCopy record that was read without failure.
    int RigType() const { return copy->copyType; }
    void AddRig(std::unique_ptr<SkeletonRecord> rig);  // after the end of a copy's records

    CopyCollection collection{""};
    // Null between copies. ReadHeader refuses to open a second one, and the other records of a
    // copy fail while there is none.
    std::unique_ptr<CopyInfo> copy;  // that is being read

  private:
    // The type of the copy that comes next, found from what is still missing. With counts of 2 for
    // type 0 and 1 for type 1, the first two copies get type 0 and the third type 1; after that
    // there is none.
    std::optional<int> NextType() const {
        for (int type = 0; type < CopyTypeCount; ++type)
            if (collection.copies[type].size() < std::size_t(counts[type])) return type;
        return {};
    }
    void ReadHeader();
    void ReadSamples(ExtraTrackSamples& tracks);
    void ReadKeyParams();
    std::string ReadName();

    int version = 0;
    bool accepts = false;  // the program knows the collection's version
    bool hasCounts = false;
    int counts[CopyTypeCount] = {};
};

std::string CopyReader::ReadName() {
    std::string name;
    FileStream.ReadString(&name);
    return name.substr(0, kLongestCopyName);
}

// False only means that the tag is foreign. Bad contents are reported through FileStream, so
// callers have to check both.
bool CopyReader::ReadRecord(int tag) {
    if (tag < kCollection || tag > kKeyParams) return false;
    // A new collection drops whatever was left of an unfinished one, its counts and open copy
    // included.
    if (tag == kCollection) {
        *this = CopyReader();
        version = ReadInt();
        accepts = version <= kVersion;
        if (!accepts) fileReading.FileIsNewer = 1;
    }
    // Records of a collection that isn't accepted are claimed but not read, so a scene's loader
    // passes over them.
    if (!accepts || tag == kCollection) return true;
    if (tag == kCollectionName) {
        collection.name = ReadName();
    } else if (tag == kCopyCounts) {
        for (int& count : counts) count = ReadCount(INT_MAX);
        hasCounts = FileStream.IsGood();
    } else if (tag == kCopyHeader) {
        ReadHeader();
    } else if (!copy) {
        FileStream.SetFailed();
    } else if (tag == kThumbnail) {
        ReadThumbnail(*copy);
    } else if (tag == kScales) {
        ReadSamples(copy->extraTracks.scale);
    } else if (tag == kPositions) {
        ReadSamples(copy->extraTracks.position);
    } else if (tag == kKeyParams) {
        ReadKeyParams();
    }
    return true;
}

void CopyReader::ReadHeader() {
    // Fails if the copy before is still open, if all counts are met, or if no counts came, since
    // they are then all zero.
    const std::optional<int> type = NextType();
    if (copy || !type) return FileStream.SetFailed();
    copy = std::make_unique<CopyInfo>(*type);
    // Zero means that neither counts nor flags follow, only the name.
    if (const int masks = ReadInt()) {
        constexpr int FORMER_PARTS = 24, FORMER_LINKS = 16, WITH_LINKS = 2;
        int parts = FORMER_PARTS, links = FORMER_LINKS;
        if (version >= kFirstWithXtras) {
            parts = ReadCount(kMostParts);
            links = ReadCount(kMaxLinks);
            // Has to precede the flags and the later records: the Xtras must exist before their
            // links, samples and key parameters can be stored.
            copy->xtras.resize(std::size_t(std::max(parts - part::StandardCount, 0)));
        }
        // The copy's type can call for flags even where the first number doesn't. In version 0
        // they are 24 times 16 integers.
        const bool hasLinks = masks == WITH_LINKS || *type != PoseCopy;
        for (int row = 0; hasLinks && row < parts; ++row)
            for (int link = 0; link < links; ++link) copy->SetLinkFlag(PartAt(row), link, ReadInt() != 0);
    }
    copy->name = ReadName();
}

void CopyReader::ReadSamples(ExtraTrackSamples& tracks) {
    const int entries = ReadCount(2 * kMostParts * kMaxLinks);
    for (int i = 0; i < entries && FileStream.IsGood(); ++i) {
        constexpr std::size_t BYTES_EACH = 16;
        const int part = ReadInt(), link = ReadCount(kMaxLinks - 1);
        // The limit is the number of samples that the rest of the stream could hold: with 160
        // bytes left it is 10. It keeps a damaged count from asking for a huge block of memory.
        const int count = ReadCount(int(std::min<std::size_t>(FileStream.BytesLeft() / BYTES_EACH, 1 << 24)));
        // The part may be an Xtra that the header didn't announce.
        if (!copy->Part(part)) return FileStream.SetFailed();
        std::vector<SampleRecord>& samples = tracks[{part, link}];
        samples.resize(std::size_t(count));
        for (SampleRecord& sample : samples) {
            FileStream.ReadInt(&sample.time);
            sample.time = std::clamp(sample.time, -kLatestTime, kLatestTime);
            for (float* value : {&sample.x, &sample.y, &sample.z}) FileStream.ReadFloat(value);
        }
    }
}

void CopyReader::ReadKeyParams() {
    const int kind = ReadInt();
    // Only a track copy can be of a layer. The same number 2 in a copy of another type is taken as
    // figure mode, as any other nonzero number is.
    copy->isOfLayer = kind == kOfLayer && copy->copyType == TrackCopy;
    copy->figureMode = kind != 0 && !copy->isOfLayer;
    for (int row = 0; row < CountParts(*copy); ++row) {
        CopiedPart& part = *copy->Part(PartAt(row));
        part.trackType = ReadInt();
        part.linkTrackCount = ReadCount(kMaxLinkTracks);
        for (int i = 0; i < std::max(part.linkTrackCount, 1); ++i) {
            // Values outside 0 to 50 are pulled to the nearer end, so 60 becomes 50 and -3 becomes
            // 0.
            ForEachValue(part.tcb[i], [](float* value) {
                constexpr float MOST = 50;
                FileStream.ReadFloat(value);
                *value = std::clamp(*value, 0.0f, MOST);
            });
        }
    }
}

// Moving the copy into its list leaves the member null, which lets the next header in and lets
// IsComplete become true.
void CopyReader::AddRig(std::unique_ptr<SkeletonRecord> rig) {
    copy->rigRecord = std::move(rig);
    collection.copies[copy->copyType].push_back(std::move(copy));
}

// Keys come before the figure that they belong to: the first time only that is of use.
std::unique_ptr<SkeletonRecord> ReadRigFromFile(int copyType) {
    // A position is remembered as the number of bytes left, which is what GoBackTo takes.
    const std::size_t start = FileStream.BytesLeft();
    auto rig = std::make_unique<SkeletonRecord>(true, false);
    // Nobody can tell the user what a posture's frame rate is about.
    if (!ReadMotionFile(*rig, nullptr, nullptr, nullptr, {.asksFrameRate = copyType == TrackCopy}))
        return nullptr;
    CopyStructureAndPosture(*rig, GetFileFigureRecord(), true);
    // The second pass reads the same bytes into a rig that now has its structure. The frame rate
    // question, if there was one, has been put in the first pass and isn't repeated.
    FileStream.GoBackTo(start);
    if (!ReadMotionFile(*rig, nullptr, nullptr, nullptr, {.asksFrameRate = false})) return nullptr;
    CopyStructureAndPosture(*rig, GetFileFigureRecord(), true);
    NoteReadKeys(*rig);
    return rig;
}

// The stream has to start with a collection record, because the reader accepts nothing before it.
// A version that is too new ends the loop at once.
bool ReadCollection(CopyReader& reader) {
    while (!reader.IsComplete()) {
        const int tag = FileStream.ReadTag();
        if (!FileStream.IsGood() || !reader.ReadRecord(tag) || !FileStream.IsGood() || !reader.Accepts())
            return false;
        // The rig has no tag that this loop knows, so it must be read now, while the stream stands
        // at its start.
        if (tag != kEndOfCopy) continue;
        std::unique_ptr<SkeletonRecord> rig = ReadRigFromFile(reader.RigType());
        if (!rig) return false;
        reader.AddRig(std::move(rig));
    }
    return true;
}

// One for all rigs of a scene: a collection's records are chunks of the rig that was saved first.
CopyReader& GetSceneReader() {
    static CopyReader reader;
    return reader;
}

// The last chunk of the rig stays open for the caller.
std::unique_ptr<SkeletonRecord> ReadRigFromScene(ILoad& load) {
    auto rig = std::make_unique<SkeletonRecord>(true, false);
    // Leaves the kEndOfCopy chunk first, then goes through the rig's chunks until one reports the
    // record done. A chunk that isn't part of a motion means that the rig is broken off.
    for (load.LeaveChunk(); load.NextChunk() == IO_OK; load.LeaveChunk()) {
        const SceneMotionChunk chunk = ReadMotionFromScene(nullptr, *rig, load);
        if (chunk.failed || !chunk.handled) return nullptr;
        if (chunk.recordDone) return rig;
    }
    return nullptr;
}

}  // namespace

// FileStream is opened and closed around each group of records, because the rig between them is
// written straight to the scene.
bool SaveCopyCollectionsToScene(ISave& save) {
    bool isWritten = true;
    const auto write = [&](auto records) {
        FileStream.OpenForWrite(save);
        records();
        // Close stands first so that it runs even after an earlier failure.
        isWritten = FileStream.Close() && isWritten;
    };
    for (const auto& collection : GetCopyCollections().copyCollections) {
        write([&] { WriteCollectionRecords(*collection); });
        for (const CopyList& copies : collection->copies) {
            for (const auto& copy : copies) {
                write([&] { WriteCopyRecords(*copy); });
                isWritten = WriteMotionToScene(*copy->CloneRig(), save, true) && isWritten;
            }
        }
    }
    return isWritten;
}

// Takes one chunk per call and returns false for a tag that isn't a collection's. A collection
// that can't be read is dropped without failing the load, so the result is still true.
bool LoadCopyRecordFromScene(KavMaster&, ILoad& load) {
    CopyReader& reader = GetSceneReader();
    const int tag = load.ChunkId();
    FileStream.OpenForRead(load);
    fileReading.ReadingCopiesFromScene = 1;
    const bool isCopy = reader.ReadRecord(tag);
    fileReading.ReadingCopiesFromScene = 0;
    // A fresh reader accepts nothing until the next collection record.
    if (isCopy && !FileStream.IsGood()) reader = CopyReader();  // the rest of the collection is skipped
    FileStream.Close();
    if (!isCopy) return false;

    // The rig is read even if its copy was skipped, since its chunks come next and have to be
    // consumed. Without an open copy it is then thrown away.
    if (tag == kEndOfCopy) {
        // The surrounding rig is still being loaded, so the file version in force for it is put
        // back after the copy's rig is read.
        const int version = fileReading.FileVersion;
        std::unique_ptr<SkeletonRecord> rig = ReadRigFromScene(load);
        fileReading.FileVersion = version;
        if (rig && reader.copy)
            reader.AddRig(std::move(rig));
        else
            reader = CopyReader();
    }
    if (reader.IsComplete()) {
        CopyCollections& scene = GetCopyCollections();
        scene.copyCollections.push_back(reader.collection.Clone());
        scene.activeCollection = int(scene.copyCollections.size()) - 1;
        // The reader outlives this call, and a reset keeps the finished collection from being
        // added twice.
        reader = CopyReader();
    }
    return true;
}

// Replaces the collection's contents only if the whole file was read; on failure it stays as it
// was. The caller's id is kept in either case.
bool ReadCopyFile(CopyCollection& collection, const char* path) {
    if (!FileStream.OpenForRead(IOProcessor::Binary, path)) return false;
    CopyReader reader;
    const bool isRead = ReadCollection(reader);
    FileStream.Close();
    fileReading.FileVersion = kNewestFileVersion;
    if (!isRead) return false;
    reader.collection.id = collection.id;
    collection = reader.collection;
    GetCopyCollections().collectionsRenamed = true;
    return true;
}

// Returns 0 if there is no active collection or the file can't be opened. Unlike in a scene,
// records and rigs share one open stream, in the order that ReadCollection expects.
int KavMaster::SaveCopyPasteFile(const char* fileName) {
    const CopyCollection* active = GetActiveCollection();
    if (!active || !fileName || !FileStream.OpenForWrite(IOProcessor::Binary, fileName)) return 0;
    WriteCollectionRecords(*active);
    for (const CopyList& copies : active->copies) {
        for (const auto& copy : copies) {
            WriteCopyRecords(*copy);
            WriteMotionFile(*copy->CloneRig(), nullptr, nullptr, nullptr, nullptr);
        }
    }
    return FileStream.Close();
}

int KavMaster::LoadCopyPasteFile(const char* fileName) {
    // Reading into a local collection first means that a failed load changes no collection and
    // leaves no undo step.
    CopyCollection loaded(DefaultCollectionName());
    if (!fileName || !ReadCopyFile(loaded, fileName)) return 0;
    // The undo step has to be saved before the list and the active index change.
    SaveUndo(*this, UNDO_COPY_COLLECTIONS);
    CopyCollections& scene = GetCopyCollections();
    scene.copyCollections.push_back(loaded.Clone());
    scene.activeCollection = int(scene.copyCollections.size()) - 1;
    SortCollectionList();
    RedrawNow();
    return 1;
}

}  // namespace kavel
