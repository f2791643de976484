/*
 * Turns file names into shared asset records and finds the records again by id. AssetFor hashes
 * the kind and the normalised path into an id and files the record in one table for the whole
 * process; AssetById finds only what was filed there before. While a UsedAssets lives, MarkUsed,
 * which IdText calls too, reports to the innermost one. FullPath looks on the disk only when it is
 * asked, and ListFiles lets the objects of a scene name their files themselves.
 */
#include "platform/host/files/assets.h"

#include <algorithm>
#include <cstdio>
#include <map>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/files/folders.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/files/scene_walk.h"
#include "platform/host/scene/node.h"
#include "platform/host/track_view/track_tree.h"

namespace {

std::map<AssetId, std::shared_ptr<const Asset>>& KnownAssets() {
    static auto* assets = new std::map<AssetId, std::shared_ptr<const Asset>>;  // outlives every plug-in
    return *assets;
}

// The innermost living collector, or null when nobody wants to know.
UsedAssets* collecting = nullptr;

// FNV-1a.
uint64_t Hash(uint64_t seed, int kind, const std::string& path) {
    constexpr uint64_t PRIME = 0x100000001B3;
    // The kind goes in before the path, so one path under two kinds gives two ids.
    uint64_t hash = (seed ^ static_cast<uint64_t>(kind)) * PRIME;
    for (unsigned char c : path) hash = (hash ^ c) * PRIME;
    return hash;
}

AssetId MakeId(int kind, const std::string& path) {
    // The same input is hashed from two seeds, one for each 8 bytes of the id. Changing a seed or
    // the order of bytes would change the ids that scenes have stored.
    uint64_t halves[] = {Hash(0xCBF29CE484222325, kind, path), Hash(0x9AE16A3B2F90404F, kind, path)};
    AssetId id;
    for (size_t i = 0; i < id.bytes.size(); ++i) {
        id.bytes[i] = static_cast<uint8_t>(halves[i / 8] >> (i % 8 * 8));
    }
    return id;
}

// {8-4-4-4-12} hexadecimal digits, so that no file name is taken for one.
constexpr int GROUP_ENDS[] = {4, 6, 8, 10};

std::string ToText(const AssetId& id) {
    std::string text = "{";
    for (size_t i = 0; i < id.bytes.size(); ++i) {
        // A dash goes before bytes 4, 6, 8 and 10, which FromText expects at the same places.
        if (std::ranges::count(GROUP_ENDS, static_cast<int>(i))) text += '-';
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X", id.bytes[i]);
        text += digits;
    }
    return text + "}";
}

int Digit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    return -1;
}

bool FromText(const char* text, AssetId& id) {
    if (!text || *text++ != '{') return false;
    for (size_t i = 0; i < id.bytes.size(); ++i) {
        if (std::ranges::count(GROUP_ENDS, static_cast<int>(i)) && *text++ != '-') return false;
        int high = Digit(text[0]);
        // The second digit is read only after a good first one, so a text that ends early is not
        // read past its terminator. "7F" gives 7 * 16 + 15 = 127.
        int low = high < 0 ? -1 : Digit(text[1]);
        if (low < 0) return false;
        id.bytes[i] = static_cast<uint8_t>(high * 16 + low);
        text += 2;
    }
    return text[0] == '}' && text[1] == 0;
}

}  // namespace

AssetId AssetUser::Id() const {
    return asset ? asset->id : AssetId();
}

const char* AssetUser::IdText() const {
    MarkUsed();
    return asset ? asset->idText.c_str() : "";
}

const char* AssetUser::FileName() const {
    return asset ? asset->fileName.c_str() : "";
}

bool AssetUser::FullPath(std::string& path) const {
    if (!asset) return false;
    std::string found = IPathConfigMgr::Get().Normalise(asset->fileName);
    // A relative name is searched for even if it would fit the current folder. The scene's folder
    // goes first and so wins over that of clips for the same tail of the path.
    if (found[0] != '/' || !DoesFileExist(found.c_str())) {
        std::vector<std::string> folders;
        if (!SceneFolder().empty()) folders.push_back(SceneFolder());
        folders.push_back(GetCOREInterface()->Folder(Interface::FOLDER_CLIPS));
        found = FindMovedFile(folders, found);
    }
    if (found.empty()) return false;
    path = found;
    return true;
}

void AssetUser::MarkUsed() const {
    if (asset && collecting) collecting->Add(*asset);
}

// Collectors nest like a stack: the inner one takes the marks, and its end gives them back to the
// outer one. They must therefore end in the reverse order of their start.
UsedAssets::UsedAssets() : outer(collecting) {
    collecting = this;
}

UsedAssets::~UsedAssets() {
    collecting = outer;
}

void UsedAssets::Add(const Asset& asset) {
    bool known = std::ranges::any_of(assets, [&](const Asset& other) { return other.id == asset.id; });
    if (!known) assets.push_back(asset);
}

IAssetManager& IAssetManager::Get() {
    static IAssetManager manager;
    return manager;
}

AssetUser IAssetManager::AssetFor(const char* fileName, int kind, bool) {
    if (!fileName || !*fileName) return {};
    AssetId id = MakeId(kind, IPathConfigMgr::Get().Normalise(fileName));
    std::shared_ptr<const Asset>& known = KnownAssets()[id];
    // "clips\a.kav" and "clips/a.kav" share an id but not a spelling. The latest spelling replaces
    // the record in the table, while users handed out earlier keep theirs and still compare equal,
    // since only ids are compared.
    if (!known || known->fileName != fileName) {
        known = std::make_shared<Asset>(Asset{id, kind, fileName, ToText(id)});
    }
    return AssetUser(known);
}

bool IAssetManager::IsAssetId(const char* text) const {
    AssetId id;
    return FromText(text, id);
}

AssetUser IAssetManager::AssetById(const char* text) const {
    AssetId id;
    return FromText(text, id) ? AssetById(id) : AssetUser();
}

AssetUser IAssetManager::AssetById(const AssetId& id) const {
    auto found = KnownAssets().find(id);
    return found == KnownAssets().end() ? AssetUser() : AssetUser(found->second);
}

void ListFiles(INode* scene, AssetEnumCallback& callback, unsigned flags) {
    std::vector<ReferenceTarget*> starts;
    for (const TrackViewEntry& entry : TrackViewEntries(GetCOREInterface()->TrackViewRoot())) {
        // Entries with a negative item have no object to start from.
        if (entry.item >= 0) starts.push_back(entry.node->Item(entry.item));
    }
    std::vector<INode*> nodes;
    if (scene) nodes = scene->Subtree();
    PluginCall call;  // nothing goes away while its files are listed
    for (ReferenceTarget* object : SceneObjects(starts, nodes)) object->EnumAuxFiles(callback, flags);
}
