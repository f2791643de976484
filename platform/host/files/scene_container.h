// The container of scene files: what it holds in memory, and its form as bytes.
//
// A header of 20 bytes (signature, version, length and CRC-32 of what follows), then chunks. Reading checks
// everything that does not lie in an object's own data, so whoever gets the contents may rely on counts,
// object ids and the absence of loops.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/host/base/ids.h"

struct StoredClass {
    uint32_t superClass = 0;
    Class_ID id;

    bool operator==(const StoredClass&) const = default;
};

struct StoredObject {
    StoredClass type;
    StoredClass owner;                // of a parameter block
    int32_t block = 0;                // its block id
    std::span<const uint8_t> data;    // the object's own chunks
    std::vector<int32_t> references;  // object ids, -1 for none
    int32_t parent = -1;              // of a node; -1 is the root
    std::string name;                 // of a node

    bool IsNode() const;
    bool IsParamBlock() const;
};

struct StoredTrackEntry {
    int32_t parent = -1;  // an earlier entry; -1 is the root
    std::string name;
    Class_ID id;
    bool hidden = false;
    int32_t object = -1;  // -1: a plain node of the tree
};

struct StoredAsset {
    AssetId id;
    int32_t kind = 0;
    std::string fileName;
};

struct SceneContents {
    int32_t rangeStart = 0;
    int32_t rangeEnd = 0;
    int32_t time = 0;
    int32_t ticksPerFrame = 0;
    std::vector<StoredAsset> assets;
    std::vector<StoredTrackEntry> trackView;
    std::vector<StoredObject> objects;  // their place is their id
};

std::vector<uint8_t> WriteContainer(const SceneContents& contents);

// The contents refer to the bytes. False when anything does not fit; error then says what, in a few words.
bool ReadContainer(std::span<const uint8_t> bytes, SceneContents& contents, std::string& error);

// Chunks of a node's data that the container reads too.
constexpr uint16_t NODE_PARENT_CHUNK = 1;  // the first: id of the parent
constexpr uint16_t NODE_NAME_CHUNK = 2;
