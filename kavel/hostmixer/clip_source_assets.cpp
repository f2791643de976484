// The files of host-object clips among those that the scene depends on: the host lists them, and its user may
// point clips at other ones.
#include <algorithm>

#include "kavel/files/resources.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"

namespace kavel {
namespace {

using Sources = std::vector<std::shared_ptr<TavoRsvrClip>>;

// The file of some sources. One that can't be used leaves them as they were.
class HostClipAccessor : public IAssetAccessor {
  public:
    // The parameter hides the member of the same name, so the resource is loaded by its number.
    // The list of sources is copied, which keeps them alive while a reload changes their group.
    HostClipAccessor(int description, const Sources& sources)
        : description(LoadResourceCStr(description).Data()), sources(sources) {}

    bool SetAsset(const AssetUser& asset) override {
        message.clear();
        // Taken before anything is changed: Retarget writes into sources as it goes and can fail
        // halfway.
        const ReservoirState former(GetReservoir());
        if (!asset || !Retarget(IAssetManager::Get().AssetFor(asset.FileName()))) {
            former.RestoreTo(GetReservoir());
            message = std::string(asset.FileName()) + ": " + LoadResourceCStr(text::FileDamaged).Data();
            return false;
        }
        GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
            // Mixers that play none of the sources are left alone.
            if (IsUsedBy(mixer)) mixer.SetDirty(true);
        });
        InvalidateTrackPane(GetMixerMain());
        return true;
    }
    int Kind() override { return ASSET_ANIMATION; }
    const char* GetAssetDesc() override { return description.c_str(); }
    // The mixers that play it.
    const char* GetAssetClientDesc() override {
        // The text is built in a member because the host gets a bare pointer; it holds until the
        // next call. Two mixers give "Walk, Run".
        clients.clear();
        GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
            if (IsUsedBy(mixer)) clients += (clients.empty() ? "" : ", ") + std::string(mixer.GetName());
        });
        return clients.c_str();
    }
    // Null after a change that succeeded, as SetAsset empties the message at its start.
    const char* GetRetargetErrorMsg() override { return message.empty() ? nullptr : message.c_str(); }

  protected:
    virtual bool Retarget(const AssetUser& asset) = 0;
    const std::string description;
    const Sources sources;

  private:
    bool IsUsedBy(const BaseMixer& mixer) const {
        return std::any_of(sources.begin(), sources.end(),
                           [&](const auto& source) { return mixer.UsesSource(*source); });
    }
    std::string clients, message;
};

class TavoMixerANXAssetAccessor : public HostClipAccessor {
  public:
    explicit TavoMixerANXAssetAccessor(TavoRsvrFileGroup& group)
        : HostClipAccessor(text::AnimationOfMixedObjects, group.sources), group(group) {}
    AssetUser GetAsset() override { return group.file; }

  private:
    bool Retarget(const AssetUser& asset) override {
        // Set before the reload, which works on the group as it is now. If that fails, SetAsset
        // puts the former state back.
        group.file = asset;
        return GetReservoir().ReloadTavoGroup(group, true);
    }
    TavoRsvrFileGroup& group;
};

class TavoMixerMPXAssetAccessor : public HostClipAccessor {
  public:
    explicit TavoMixerMPXAssetAccessor(const Sources& sources)
        : HostClipAccessor(text::MapOfMixedObjects, sources) {}
    // The lists from CollectUniqueMapFiles have at least one source and share one map, so the
    // first speaks for the others.
    AssetUser GetAsset() override { return sources[0]->mapFile; }

  private:
    bool Retarget(const AssetUser& asset) override {
        // Stops at the first source that fails. If that is the second of three, two already have
        // the new map and the third is untouched; SetAsset then takes the changes back.
        return std::all_of(sources.begin(), sources.end(), [&](const auto& source) {
            source->mapFile = asset;
            TavoRsvrFileGroup* const group = GetReservoir().FindTavoGroup(source->file);
            // A source whose group isn't found counts as a failure.
            return group && GetReservoir().LoadTavoAnimationIntoSource(*group, *source);
        });
    }
};

// Sources that share a map.
std::vector<Sources> CollectUniqueMapFiles() {
    std::vector<Sources> maps;
    for (const auto& group : GetReservoir().tavoGroups)
        for (const auto& source : group->sources) {
            // Without a map there is no file to list.
            if (!source->mapFile) continue;
            // A list is known by the map of its first source: maps A, B, A give two lists, with
            // two sources and one.
            const auto known = std::find_if(maps.begin(), maps.end(), [&](const Sources& sources) {
                return sources[0]->mapFile == source->mapFile;
            });
            (known == maps.end() ? maps.emplace_back() : *known).push_back(source);
        }
    return maps;
}

}  // namespace

void EnumerateHostClipFiles(AssetEnumCallback& callback, unsigned flags) {
    // The accessor is a temporary that ends with the call, so a callback must not keep its
    // address.
    const auto take = [&](const AssetUser& file, IAssetAccessor&& accessor) {
        flags& LIST_ACCESSORS ? callback.TakeAccessor(accessor) : callback.TakeFile(file);
    };
    // Gathered before the first callback, which may itself change maps through an accessor.
    const std::vector<Sources> maps = CollectUniqueMapFiles();
    for (const auto& group : GetReservoir().tavoGroups) take(group->file, TavoMixerANXAssetAccessor(*group));
    for (const Sources& sources : maps) take(sources[0]->mapFile, TavoMixerMPXAssetAccessor(sources));
}

}  // namespace kavel
