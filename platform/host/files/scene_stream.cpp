/*
 * Writes and reads objects' data as nested chunks, with an id of two bytes and a length of four
 * before the content. Both directions keep the open chunks on a stack, so the one opened last is
 * closed first. ISave fills in a length when the chunk is finished; ILoad checks it on entering,
 * so that no chunk reaches beyond the one around it. Requests that concern the whole scene are
 * passed on to LoadRequests when there is one.
 */
#include "platform/host/files/scene_stream.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "platform/host/scene/references.h"

static_assert(std::endian::native == std::endian::little, "stored numbers are written as they lie in memory");

namespace {

constexpr size_t CHUNK_HEADER = 6;  // id and length

}  // namespace

void ISave::StartChunk(uint16_t id) {
    Write(id);
    Write(uint32_t{0});
    // An offset and not a pointer, since the buffer may move while the chunk is open.
    open.push_back(bytes.size());
}

void ISave::FinishChunk() {
    if (open.empty()) return;
    // Content starting at offset 6 in a buffer of 16 bytes gives a length of 10, written at offset
    // 2. Headers of inner chunks count towards the outer length.
    uint32_t length = static_cast<uint32_t>(bytes.size() - open.back());
    std::memcpy(bytes.data() + open.back() - sizeof length, &length, sizeof length);
    open.pop_back();
}

void ISave::FinishAll() {
    while (!open.empty()) FinishChunk();
}

IOResult ISave::WriteBytes(const void* from, size_t n, uint32_t* done) {
    auto* first = static_cast<const uint8_t*>(from);
    // The test lets a null pointer through with a length of 0, as WriteText passes it for a null
    // text.
    if (n != 0) bytes.insert(bytes.end(), first, first + n);
    if (done) *done = static_cast<uint32_t>(n);
    return IO_OK;
}

IOResult ISave::WriteText(const char* text) {
    // No closing zero is stored. A null text comes back as an empty one.
    int32_t length = text ? static_cast<int32_t>(std::strlen(text)) : 0;
    Write(length);
    return WriteBytes(text, length);
}

IOResult ISave::WriteWideText(const char* text) {
    return WriteText(text);
}

int ISave::IdOf(ReferenceTarget* target) const {
    return target && objects ? objects->IdOf(target) : -1;
}

ILoad::ILoad(const void* bytes, size_t size, LoadRequests* requests)
    : bytes(static_cast<const uint8_t*>(bytes)), size(size), requests(requests) {}

ILoad::~ILoad() {
    // Filled when there is no LoadRequests to take them; they are deleted without being run.
    for (PostLoadCallback* callback : waiting) delete callback;
}

IOResult ILoad::NextChunk() {
    size_t left = End() - position;
    if (left == 0) return IO_END;
    // One to five bytes cannot hold a header, so this is an error and not the regular end.
    if (left < CHUNK_HEADER) return IO_ERROR;
    uint16_t id;
    uint32_t length;
    std::memcpy(&id, bytes + position, sizeof id);
    std::memcpy(&length, bytes + position + sizeof id, sizeof length);
    // Subtracting from what is left cannot overflow, as adding to the position might. With 20
    // bytes left a length of 14 fits and 15 does not.
    if (length > left - CHUNK_HEADER) return IO_ERROR;
    position += CHUNK_HEADER;
    open.push_back({id, position + length});
    return IO_OK;
}

int ILoad::ChunkId() const {
    return open.empty() ? 0 : open.back().id;
}

void ILoad::LeaveChunk() {
    if (open.empty()) return;
    // Jumps over whatever was not read, so a reader may ignore chunks it does not know.
    position = open.back().end;
    open.pop_back();
}

IOResult ILoad::ReadBytes(void* to, size_t n, uint32_t* done) {
    // A short read delivers what there is: asked for 4 bytes with 3 left, it copies 3, reports 3
    // and answers IO_END.
    size_t came = std::min(n, BytesLeft());
    if (came != 0) std::memcpy(to, bytes + position, came);
    position += came;
    if (done) *done = static_cast<uint32_t>(came);
    return came == n ? IO_OK : IO_END;
}

IOResult ILoad::ReadText(std::string& text) {
    text.clear();
    int32_t length = 0;
    if (IOResult result = Read(length)) return result;
    // The sign is tested before the cast, which would turn a negative length into a huge one.
    if (length < 0 || static_cast<size_t>(length) > BytesLeft()) {
        // Moves to the end so that the bytes after a bad length are not read as something else.
        position = End();
        return IO_ERROR;
    }
    text.assign(reinterpret_cast<const char*>(bytes) + position, length);
    position += length;
    return IO_OK;
}

IOResult ILoad::ReadWideText(std::string& text) {
    return ReadText(text);
}

size_t ILoad::BytesLeft() const {
    return End() - position;
}

void ILoad::PatchNode(int id, INode** place) {
    if (requests) {
        requests->PatchNode(id, place);
    } else {
        *place = nullptr;
    }
}

void ILoad::AddPostLoad(PostLoadCallback* callback) {
    if (!callback) return;
    if (requests) {
        requests->AddPostLoad(callback);
    } else {
        waiting.push_back(callback);
    }
}

int ILoad::ReferenceCount() const {
    return requests ? requests->ReferenceCount() : 0;
}
