// The files of clips among those that the scene depends on: the host lists them, and its user may point a
// clip source at another one.
#include <algorithm>

#include "kavel/files/resources.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/files/folders.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Holds a position in the reservoir's list of motion groups, not a pointer, and looks the group up
// again on each call. Once the list has become too short for the index, the lookup gives null:
// GetAsset then returns an empty asset, and SetAsset returns false without a message.
class MixerAssetAccessor : public IAssetAccessor {
  public:
    explicit MixerAssetAccessor(std::size_t index) : index(index) {}

    AssetUser GetAsset() override { return Group() ? Group()->file : AssetUser(); }

    // A file that can't be used leaves the clips as they were.
    bool SetAsset(const AssetUser& asset) override {
        // Otherwise the error text of an earlier attempt would still be reported after one that
        // succeeds.
        message.clear();
        RsvrFileGroup* group = Group();
        if (!group) return false;
        std::string extension;
        SplitFilename(asset.FileName(), nullptr, nullptr, &extension);
        // The extension is compared with its dot and without regard to case, so ".KAV" passes as
        // well as ".kav".
        if (_stricmp(extension.c_str(), ".kav") != 0 && _stricmp(extension.c_str(), ".stp") != 0)
            return Refuse(asset, text::WrongExtension);
        Reservoir& reservoir = GetReservoir();
        if (!reservoir.RelinkMotionGroup(*group, IAssetManager::Get().AssetFor(asset.FileName()),
                                         reservoir.renameOnRelink))
            return Refuse(asset, text::FileDamaged);
        // The windows are refreshed only once the group has its new file; both refusals return
        // before this.
        RefreshReservoirWindow(GetMixerMain());
        InvalidateTrackPane(GetMixerMain());
        return true;
    }
    int Kind() override { return ASSET_ANIMATION; }
    const char* GetAssetDesc() override {
        // The text is loaded once and kept in a member, because the returned pointer has to stay
        // valid after the call.
        if (description.empty()) description = LoadResourceCStr(text::ClipOfMix).Data();
        return description.c_str();
    }
    // The rigs that play it.
    const char* GetAssetClientDesc() override {
        // Built anew on each call, so a pointer from an earlier call must not be used any more.
        // Without a group no rig counts as a user and the text is empty.
        clients.clear();
        const RsvrFileGroup* group = Group();
        for (KavMaster* rig : CollectSceneRigs()) {
            const bool isUsed =
                group && std::any_of(group->sources.begin(), group->sources.end(), [&](const auto& source) {
                    return rig->sources.mixer->UsesSource(*source);
                });
            // The separator comes before each name but the first: rigs A and B give "A, B".
            if (isUsed) clients += (clients.empty() ? "" : ", ") + std::string(rig->GetRootName());
        }
        return clients.c_str();
    }
    const char* GetRetargetErrorMsg() override { return message.empty() ? nullptr : message.c_str(); }

  private:
    RsvrFileGroup* Group() const {
        const auto& groups = GetReservoir().motionGroups;
        return index < groups.size() ? groups[index].get() : nullptr;
    }
    // The result is false in each case, so that SetAsset can set the message and return in one
    // statement.
    bool Refuse(const AssetUser& asset, int reason) {
        message = std::string(asset.FileName()) + ": " + LoadResourceCStr(reason).Data();
        return false;
    }

    std::size_t index;
    std::string description, clients, message;
};

}  // namespace

void EnumerateReservoirFiles(AssetEnumCallback& callback, unsigned flags) {
    for (std::size_t i = 0; i < GetReservoir().motionGroups.size(); ++i) {
        if (flags & LIST_ACCESSORS) {
            // The accessor lives only for this round of the loop. Groups without a file get one
            // too, while the branch below passes over them.
            MixerAssetAccessor accessor(i);
            callback.TakeAccessor(accessor);
        } else if (const AssetUser& file = GetReservoir().motionGroups[i]->file) {
            callback.TakeFile(file);
        }
    }
}

}  // namespace kavel
