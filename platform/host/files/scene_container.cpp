/*
 * Writes the contents of a scene as one block of bytes and reads them back. A header with
 * signature, version, length and checksum precedes the chunks for the scene, its assets, its track
 * view and its objects. ReadContainer checks the header first, then lets one reader fill in each
 * chunk, and checks the links last, since an object may refer to a later one. Objects are known by
 * their place in the file, which references, parents and track-view entries use as number, with -1
 * for none. On failure the contents may be partly filled.
 */
#include "platform/host/files/scene_container.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/param_block.h"

namespace {

constexpr char SIGNATURE[] = "TAVSCENE";
// Without the terminating zero of the array.
constexpr size_t SIGNATURE_LENGTH = 8;
constexpr uint32_t VERSION = 1;
// 8 bytes of signature and 4 each for version, length and checksum.
constexpr size_t HEADER_LENGTH = 20;

// These numbers are stored in files, so a new id belongs at the end. Readers skip ids that they
// don't know.
enum ChunkId : uint16_t {
    CHUNK_SCENE = 1,
    CHUNK_ASSETS,
    CHUNK_TRACK_VIEW,
    CHUNK_OBJECT,
    CHUNK_CLASS,
    CHUNK_DATA,
    CHUNK_REFERENCES,
};

// Neither minimum may be larger than the smallest entry really written, or ReadCount would refuse
// good files.
constexpr size_t ASSET_MINIMUM = 24;  // bytes of an entry with an empty text
constexpr size_t TRACK_ENTRY_MINIMUM = 21;

// Objects ask their targets, which ask theirs, and so do entries of the track view: no file may exhaust the
// stack. Real scenes stay far below.
constexpr int DEEPEST_REFERENCES = 500;
constexpr int DEEPEST_TRACK_VIEW = 100;

void WriteClass(ISave& save, const StoredClass& type) {
    save.Write(type.superClass);
    save.Write(type.id.a);
    save.Write(type.id.b);
}

bool ReadClass(ILoad& load, StoredClass& type) {
    return load.Read(type.superClass) == IO_OK && load.Read(type.id.a) == IO_OK &&
           load.Read(type.id.b) == IO_OK;
}

// A count of entries that have at least so many bytes each, and fit into the chunk.
bool ReadCount(ILoad& load, size_t entryBytes, int32_t& count) {
    // Keeps a broken count from causing a huge allocation or a long loop. With 100 bytes left
    // after the count and entries of at least 24, up to 4 are accepted. Negative counts go first,
    // because the cast would make them huge.
    return load.Read(count) == IO_OK && count >= 0 &&
           static_cast<size_t>(count) <= load.BytesLeft() / entryBytes;
}

bool ReadScene(ILoad& load, SceneContents& contents) {
    return load.Read(contents.rangeStart) == IO_OK && load.Read(contents.rangeEnd) == IO_OK &&
           load.Read(contents.time) == IO_OK && load.Read(contents.ticksPerFrame) == IO_OK &&
           contents.ticksPerFrame > 0 && contents.ticksPerFrame <= TicksPerSecond;
}

bool ReadAssets(ILoad& load, SceneContents& contents) {
    int32_t count;
    if (!ReadCount(load, ASSET_MINIMUM, count)) return false;
    for (int32_t i = 0; i < count; ++i) {
        StoredAsset asset;
        if (load.ReadBytes(asset.id.bytes.data(), asset.id.bytes.size()) != IO_OK) return false;
        if (load.Read(asset.kind) != IO_OK || load.ReadText(asset.fileName) != IO_OK) return false;
        contents.assets.push_back(asset);
    }
    return true;
}

bool ReadTrackView(ILoad& load, SceneContents& contents) {
    int32_t count;
    // The count is only a first bound: an entry with a long text can still run out of bytes, so
    // each read below is checked as well.
    if (!ReadCount(load, TRACK_ENTRY_MINIMUM, count)) return false;
    std::vector<int> depths;
    for (int32_t i = 0; i < count; ++i) {
        StoredTrackEntry entry;
        uint8_t hidden;
        if (load.Read(entry.parent) != IO_OK || load.ReadText(entry.name) != IO_OK ||
            load.Read(entry.id.a) != IO_OK || load.Read(entry.id.b) != IO_OK || load.Read(hidden) != IO_OK ||
            load.Read(entry.object) != IO_OK) {
            return false;
        }
        // An entry lies below an earlier one that is a plain node, so the tree has no loops.
        if (entry.parent < -1 || entry.parent >= i) return false;
        // The test above makes this index valid. Entries that stand for an object can have nothing
        // below them.
        if (entry.parent >= 0 && contents.trackView[entry.parent].object != -1) return false;
        // Entries at the top have depth 0. The parent's depth is known already, as parents come
        // first; depth 100 still passes, 101 does not.
        depths.push_back(entry.parent < 0 ? 0 : depths[entry.parent] + 1);
        if (depths.back() > DEEPEST_TRACK_VIEW) return false;
        entry.hidden = hidden != 0;
        contents.trackView.push_back(entry);
    }
    return true;
}

bool ReadReferences(ILoad& load, StoredObject& object) {
    int32_t count;
    if (!ReadCount(load, sizeof(int32_t), count)) return false;
    object.references.resize(count);
    // ReadCount has made sure that the bytes for all of them are there, so the results need no
    // test.
    for (int32_t& id : object.references) load.Read(id);
    return true;
}

// Parent and name lie in the node's own data.
bool ReadNode(StoredObject& node) {
    ILoad load(node.data.data(), node.data.size());
    // The parent must be the node's first chunk. The name may come anywhere after it, and other
    // chunks are passed over.
    if (load.NextChunk() != IO_OK || load.ChunkId() != NODE_PARENT_CHUNK) return false;
    if (load.Read(node.parent) != IO_OK) return false;
    load.LeaveChunk();
    IOResult result;
    while ((result = load.NextChunk()) == IO_OK) {
        if (load.ChunkId() == NODE_NAME_CHUNK && load.ReadText(node.name) != IO_OK) return false;
        load.LeaveChunk();
    }
    // Tells a proper end from a chunk that could not be read.
    return result == IO_END;
}

bool ReadObject(ILoad& load, std::span<const uint8_t> content, StoredObject& object) {
    bool hasClass = false;
    IOResult result;
    while ((result = load.NextChunk()) == IO_OK) {
        bool good = true;
        switch (load.ChunkId()) {
            case CHUNK_CLASS:
                hasClass = good = ReadClass(load, object.type);
                // A parameter block also stores the class of its owner and its own block number.
                // WriteContainer decides by the same test, so the two must change together.
                if (good && object.IsParamBlock()) {
                    good = ReadClass(load, object.owner) && load.Read(object.block) == IO_OK;
                }
                break;
            // Cuts the chunk's bytes out of the content as a view. With 100 bytes of content, 40
            // from here to its end and 10 left in the chunk, these are bytes 60 to 69.
            case CHUNK_DATA: object.data = content.last(load.BytesToEnd()).first(load.BytesLeft()); break;
            case CHUNK_REFERENCES: good = ReadReferences(load, object); break;
        }
        if (!good) return false;
        load.LeaveChunk();
    }
    // The node's data is taken apart only now, because the chunks for class and data may come in
    // either order.
    return result == IO_END && hasClass && (!object.IsNode() || ReadNode(object));
}

// Edges of the longest way through a graph, -1 when a way leads back to where it was. next(i, k) is the k-th
// successor of i, -1 for none; count(i) says how many there are.
template <class Count, class Next>
int LongestWay(size_t size, Count count, Next next) {
    // An object is UNSEEN at first, OPEN while it is on the current path, and then holds its
    // longest way, 0 or more.
    constexpr int UNSEEN = -2, OPEN = -1;
    std::vector<int> longest(size, UNSEEN);       // from each object on, once it is known
    // A stack of its own in place of recursion, so that a long chain in a file cannot use up the
    // program's stack.
    std::vector<std::pair<size_t, size_t>> path;  // an object and its next successor to visit
    int all = 0;
    for (size_t start = 0; start < size; ++start) {
        if (longest[start] != UNSEEN) continue;
        longest[start] = OPEN;
        path.emplace_back(start, 0);
        while (!path.empty()) {
            // These names refer into the path, and emplace_back may move its elements. That is why
            // the loop starts over right after an object is added.
            auto& [object, edge] = path.back();
            if (edge < count(object)) {
                int32_t target = next(object, edge++);
                if (target < 0 || longest[target] >= 0) continue;
                // An open target is on the current path, so this edge closes a loop.
                if (longest[target] == OPEN) return -1;
                longest[target] = OPEN;
                path.emplace_back(target, 0);
                continue;
            }
            // All successors are known by now. For 0 -> 1 -> 2, object 2 gets 0, object 1 gets 1
            // and object 0 gets 2, which is the result.
            int way = 0;
            for (size_t k = 0; k < count(object); ++k) {
                int32_t target = next(object, k);
                if (target >= 0) way = std::max(way, longest[target] + 1);
            }
            longest[object] = way;
            all = std::max(all, way);
            path.pop_back();
        }
    }
    return all;
}

// Returns null when all links hold, else what is wrong. The numbers are checked before LongestWay
// runs, as it uses them as indices without a test.
const char* CheckLinks(const SceneContents& contents) {
    const std::vector<StoredObject>& objects = contents.objects;
    // Compared as 64-bit signed numbers, so that -1 isn't turned into a huge unsigned one.
    auto exists = [&](int32_t id) { return id >= -1 && id < static_cast<int64_t>(objects.size()); };
    for (const StoredObject& object : objects) {
        for (int32_t id : object.references) {
            if (!exists(id)) return "a reference leads nowhere";
        }
        if (!exists(object.parent)) return "a node's parent does not exist";
        if (object.parent >= 0 && !objects[object.parent].IsNode()) return "a node's parent is no node";
    }
    for (const StoredTrackEntry& entry : contents.trackView) {
        if (!exists(entry.object)) return "a track-view entry leads nowhere";
    }
    // Each object has one successor here, its parent. Only loops matter: the depth of nodes has no
    // limit.
    int links = LongestWay(
        objects.size(), [](size_t) { return size_t{1}; },
        [&](size_t i, size_t) { return objects[i].parent; });
    if (links < 0) return "nodes are linked in a loop";
    int references = LongestWay(
        objects.size(), [&](size_t i) { return objects[i].references.size(); },
        [&](size_t i, size_t k) { return objects[i].references[k]; });
    if (references < 0) return "references form a loop";
    // 500 links in a row still pass, 501 do not.
    if (references > DEEPEST_REFERENCES) return "references are nested too deeply";
    return nullptr;
}

}  // namespace

bool StoredObject::IsNode() const {
    return type.superClass == SUPER_CLASS_NODE;
}

bool StoredObject::IsParamBlock() const {
    return type.superClass == SUPER_CLASS_REFERENCE_TARGET && type.id == PARAM_BLOCK_CLASS_ID;
}

std::vector<uint8_t> WriteContainer(const SceneContents& contents) {
    constexpr size_t OBJECT_FRAME = 64;  // about what an object needs around its data
    // Only an estimate for the reservation; assets and track view are not counted.
    size_t room = HEADER_LENGTH;
    for (const StoredObject& object : contents.objects) {
        room += OBJECT_FRAME + object.data.size() + object.references.size() * sizeof(int32_t);
    }
    ISave save;
    save.Reserve(room);
    save.WriteBytes(SIGNATURE, SIGNATURE_LENGTH);
    save.Write(VERSION);
    // Holds 8 bytes free, so that the content starts at HEADER_LENGTH from the outset.
    save.Write(uint64_t{0});  // length and checksum, known at the end

    save.StartChunk(CHUNK_SCENE);
    save.Write(contents.rangeStart);
    save.Write(contents.rangeEnd);
    save.Write(contents.time);
    save.Write(contents.ticksPerFrame);
    save.FinishChunk();

    save.StartChunk(CHUNK_ASSETS);
    save.Write(static_cast<int32_t>(contents.assets.size()));
    for (const StoredAsset& asset : contents.assets) {
        save.WriteBytes(asset.id.bytes.data(), asset.id.bytes.size());
        save.Write(asset.kind);
        save.WriteText(asset.fileName.c_str());
    }
    save.FinishChunk();

    save.StartChunk(CHUNK_TRACK_VIEW);
    save.Write(static_cast<int32_t>(contents.trackView.size()));
    for (const StoredTrackEntry& entry : contents.trackView) {
        save.Write(entry.parent);
        save.WriteText(entry.name.c_str());
        save.Write(entry.id.a);
        save.Write(entry.id.b);
        save.Write(static_cast<uint8_t>(entry.hidden));
        save.Write(entry.object);
    }
    save.FinishChunk();

    // The order of the chunks gives the objects their numbers, so it must be that of
    // contents.objects.
    for (const StoredObject& object : contents.objects) {
        save.StartChunk(CHUNK_OBJECT);
        save.StartChunk(CHUNK_CLASS);
        WriteClass(save, object.type);
        if (object.IsParamBlock()) {
            WriteClass(save, object.owner);
            save.Write(object.block);
        }
        save.FinishChunk();
        save.StartChunk(CHUNK_DATA);
        save.WriteBytes(object.data.data(), object.data.size());
        save.FinishChunk();
        save.StartChunk(CHUNK_REFERENCES);
        save.Write(static_cast<int32_t>(object.references.size()));
        for (int32_t id : object.references) save.Write(id);
        save.FinishChunk();
        save.FinishChunk();
    }

    std::vector<uint8_t> file = save.TakeBytes();
    uint32_t length = static_cast<uint32_t>(file.size() - HEADER_LENGTH);
    uint32_t checksum = static_cast<uint32_t>(crc32_z(0, file.data() + HEADER_LENGTH, length));
    // Length goes to byte 12 and checksum to byte 16. Both leave out the header itself, as
    // ReadContainer expects.
    std::memcpy(file.data() + HEADER_LENGTH - 8, &length, sizeof length);
    std::memcpy(file.data() + HEADER_LENGTH - 4, &checksum, sizeof checksum);
    return file;
}

// The contents should come in empty: the readers append to them, while the numbers in the file
// count from the first entry.
bool ReadContainer(std::span<const uint8_t> bytes, SceneContents& contents, std::string& error) {
    auto fail = [&](const char* what) {
        error = what;
        return false;
    };
    // The size is tested first, so that a short input is not compared past its end.
    if (bytes.size() < HEADER_LENGTH || std::memcmp(bytes.data(), SIGNATURE, SIGNATURE_LENGTH) != 0) {
        return fail("not a scene file");
    }
    ILoad header(bytes.data() + SIGNATURE_LENGTH, HEADER_LENGTH - SIGNATURE_LENGTH);
    uint32_t version = 0, length = 0, checksum = 0;
    header.Read(version);
    header.Read(length);
    header.Read(checksum);
    if (version != VERSION) return fail("a scene file of an unknown version");
    std::span<const uint8_t> content = bytes.subspan(HEADER_LENGTH);
    if (length != content.size()) return fail("the scene file is cut short or too long");
    // Checked before any chunk is read, so accidental damage is reported as such and not as a
    // broken record.
    if (checksum != crc32_z(0, content.data(), content.size())) return fail("the scene file is damaged");

    ILoad load(content.data(), content.size());
    IOResult result;
    while ((result = load.NextChunk()) == IO_OK) {
        bool good = true;
        switch (load.ChunkId()) {
            case CHUNK_SCENE: good = ReadScene(load, contents); break;
            case CHUNK_ASSETS: good = ReadAssets(load, contents); break;
            case CHUNK_TRACK_VIEW: good = ReadTrackView(load, contents); break;
            case CHUNK_OBJECT:
                // Appended before it is read, so that its index is the number by which others
                // refer to it.
                contents.objects.emplace_back();
                good = ReadObject(load, content, contents.objects.back());
                break;
        }
        if (!good) return fail("the scene file has a broken record");
        load.LeaveChunk();
    }
    if (result == IO_ERROR) return fail("the scene file has a broken record");
    if (const char* wrong = CheckLinks(contents)) return fail(wrong);
    // ReadScene refuses 0, so a 0 here means that no scene chunk was read. This relies on the
    // caller's value being 0 at the start.
    if (contents.ticksPerFrame == 0) return fail("the scene file has no times");
    return true;
}
