// Files that a scene depends on. An asset is known by an id made from its kind and normalised path, so the
// same file has the same id in every session, and ids stored in scenes always fit.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/host/base/ids.h"

class IAssetAccessor;

constexpr int ASSET_ANIMATION = 4;  // the only kind in use

struct Asset {
    AssetId id;
    int kind = ASSET_ANIMATION;
    std::string fileName;  // as given; the file need not exist
    std::string idText;
};

// A counted value: copies share the asset. Empty by default.
class AssetUser {
  public:
    AssetUser() = default;
    explicit AssetUser(std::shared_ptr<const Asset> asset) : asset(std::move(asset)) {}

    AssetId Id() const;  // all zero without an asset
    int Kind() const { return asset ? asset->kind : 0; }
    const char* IdText() const;    // what scenes store; marks the asset as used
    const char* FileName() const;  // as given
    // False when no file is found. Relative names are looked for in the scene's folder, then in that of
    // clips; so is a file that isn't where it was, by the end of its path.
    bool FullPath(std::string& path) const;
    // During a save: the scene's asset table holds this asset.
    void MarkUsed() const;

    explicit operator bool() const { return asset != nullptr; }
    friend bool operator==(const AssetUser& a, const AssetUser& b) { return a.Id() == b.Id(); }

  private:
    std::shared_ptr<const Asset> asset;
};

// While it lives, notes every asset that is marked as used: a save wants to know them.
class UsedAssets {
  public:
    UsedAssets();
    ~UsedAssets();
    UsedAssets(const UsedAssets&) = delete;
    UsedAssets& operator=(const UsedAssets&) = delete;

    void Add(const Asset& asset);
    const std::vector<Asset>& All() const { return assets; }  // each once, in the order of their first use

  private:
    std::vector<Asset> assets;
    UsedAssets* outer;
};

class IAssetManager {
  public:
    static IAssetManager& Get();

    AssetUser AssetFor(const char* fileName, int kind = ASSET_ANIMATION,
                       bool acquire = true);  // empty name: none
    bool IsAssetId(const char* text) const;
    AssetUser AssetById(const char* text) const;  // empty when unknown
    AssetUser AssetById(const AssetId& id) const;
};

// What a listing of assets hands to the objects of the scene.
class AssetEnumCallback {
  public:
    virtual ~AssetEnumCallback() = default;
    virtual void TakeFile(const AssetUser& asset) = 0;
    virtual void TakeAccessor(IAssetAccessor& accessor) = 0;  // lives only during the call; may be retargeted
};

constexpr unsigned LIST_ACCESSORS = 0x4000;   // objects hand out accessors in place of files
constexpr unsigned LIST_ACTIVE_ONLY = 0x800;  // an object whose flag word has bit 28 answers nothing

class INode;
// Calls EnumAuxFiles on every object of the scene, those below the track-view root included.
void ListFiles(INode* scene, AssetEnumCallback& callback, unsigned flags);

// One file of an object, which its user may replace. The order of the virtuals is fixed.
class IAssetAccessor {
  public:
    virtual ~IAssetAccessor() = default;
    virtual void* GetInterface(Interface_ID id) { return nullptr; }
    virtual AssetUser GetAsset() = 0;
    virtual bool SetAsset(const AssetUser& asset) = 0;
    virtual bool IsInputAsset() { return true; }
    virtual int Kind() = 0;
    virtual const char* GetAssetDesc() { return ""; }
    virtual const char* GetAssetTypeIcon() { return ""; }
    virtual const char* GetAssetClientDesc() { return ""; }
    virtual bool IsAssetPathWritable() { return true; }
    virtual const char* GetRetargetErrorMsg() { return nullptr; }  // shown when SetAsset refused
};
