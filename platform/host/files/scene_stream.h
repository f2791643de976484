// The data of one scene object as chunks: id, length, content. Little-endian, without padding.
//
// ISave and ILoad each serve one object; a chunk id means something only to the class that wrote it. Both
// also work on a plain byte buffer.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/host/scene/animatable.h"

class ILoad;
class INode;
class ReferenceTarget;

enum IOResult : int { IO_OK = 0, IO_END = 1, IO_ERROR = 2 };

// What the scene file knows about its objects.
class SavedObjects {
  public:
    virtual ~SavedObjects() = default;
    virtual int IdOf(ReferenceTarget* target) const = 0;  // -1 for what is not saved
};

class ISave {
  public:
    explicit ISave(const SavedObjects* objects = nullptr) : objects(objects) {}

    // Chunks may be empty, and may lie inside one another.
    void StartChunk(uint16_t id);
    void FinishChunk();  // without an open chunk nothing happens
    void FinishAll();    // whatever an object left open

    IOResult WriteBytes(const void* bytes, size_t n, uint32_t* done = nullptr);
    IOResult WriteText(const char* text);      // int32 length, then the bytes
    IOResult WriteWideText(const char* text);  // the same: texts are UTF-8

    // One number, little-endian.
    template <class T>
    IOResult Write(T value) {
        static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
        return WriteBytes(&value, sizeof value);
    }

    int IdOf(ReferenceTarget* target) const;  // -1 for null and for what is not saved

    const std::vector<uint8_t>& Bytes() const { return bytes; }  // whole once every chunk is finished
    std::vector<uint8_t> TakeBytes() { return std::move(bytes); }
    void Reserve(size_t room) { bytes.reserve(room); }

  private:
    const SavedObjects* objects;
    std::vector<uint8_t> bytes;
    std::vector<size_t> open;  // where the content of each open chunk begins
};

// Work for the time after all objects are in. proc is called once, and the object then deletes itself.
class PostLoadCallback : public InterfaceServer {
  public:
    virtual void Reserved() {}
    virtual void proc(ILoad* load) = 0;
    virtual int Rank() { return 5; }
    virtual int Command() { return 0; }
};

// Takes the requests of loading objects that can be met only later.
class LoadRequests {
  public:
    virtual ~LoadRequests() = default;
    virtual void PatchNode(int id, INode** place) = 0;
    virtual void AddPostLoad(PostLoadCallback* callback) = 0;
    virtual int ReferenceCount() const = 0;  // how many references the file has for the object being loaded
};

class ILoad {
  public:
    // The bytes must outlive the reader. Without requests node places become null, and no callback
    // is run.
    ILoad(const void* bytes, size_t size, LoadRequests* requests = nullptr);
    explicit ILoad(const std::vector<uint8_t>& bytes, LoadRequests* requests = nullptr)
        : ILoad(bytes.data(), bytes.size(), requests) {}
    ~ILoad();
    ILoad(const ILoad&) = delete;
    ILoad& operator=(const ILoad&) = delete;

    // Opens the next chunk at this level: IO_OK opened, IO_END none left, IO_ERROR broken.
    IOResult NextChunk();
    int ChunkId() const;  // of the open chunk, 0 without one
    void LeaveChunk();    // skips what was not read; harmless when none is open

    // Never runs past the end of the chunk: a short read answers IO_END and tells how many bytes came.
    IOResult ReadBytes(void* bytes, size_t n, uint32_t* done = nullptr);
    IOResult ReadText(std::string& text);
    IOResult ReadWideText(std::string& text);
    size_t BytesLeft() const;  // in the open chunk; check a count against it before making room
    size_t BytesToEnd() const { return size - position; }

    // One number, little-endian; untouched by a short read.
    template <class T>
    IOResult Read(T& value) {
        static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
        if (BytesLeft() < sizeof value) {
            position = End();
            return IO_END;
        }
        return ReadBytes(&value, sizeof value);
    }

    // The node of that id goes to place once all objects exist; null for an id that is no node.
    void PatchNode(int id, INode** place);
    void AddPostLoad(PostLoadCallback* callback);
    int ReferenceCount() const;  // how many references will follow; none on a plain buffer

  private:
    struct Chunk {
        uint16_t id;
        size_t end;
    };
    size_t End() const { return open.empty() ? size : open.back().end; }

    const uint8_t* bytes;
    size_t size;
    size_t position = 0;
    std::vector<Chunk> open;
    LoadRequests* requests;
    std::vector<PostLoadCallback*> waiting;
};
