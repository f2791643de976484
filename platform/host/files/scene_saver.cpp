/*
 * Collects the objects to save, numbers them by their place in one list, and lets them write their
 * data one after the other into a single stream. Track-view entries and references name objects by
 * that number, which is also the place in the stored list. The data are cut into one piece per
 * object when the stream is complete, and the finished container is written in one go.
 */
#include "platform/host/files/scene_saver.h"

#include <algorithm>
#include <limits>
#include <span>
#include <unordered_map>

#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/assets.h"
#include "platform/host/files/scene_container.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/files/scene_walk.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/track_view/track_tree.h"
#include "platform/windows/new_file.h"

namespace {

class ObjectIds : public SavedObjects {
  public:
    explicit ObjectIds(const std::vector<ReferenceTarget*>& objects) {
        ids.reserve(objects.size());
        // The next id is the present size of the map, so it equals the place in the list as long
        // as no object occurs twice. A repeated one would shift all ids after it.
        for (ReferenceTarget* object : objects) ids.emplace(object, static_cast<int>(ids.size()));
    }
    int IdOf(ReferenceTarget* target) const override {
        auto found = ids.find(target);
        // An object that is not being saved becomes -1, which a reader takes as no reference.
        return found == ids.end() ? -1 : found->second;
    }

  private:
    std::unordered_map<ReferenceTarget*, int> ids;
};

StoredObject Describe(ReferenceTarget* object) {
    StoredObject stored;
    // The type is filled in first because IsParamBlock judges by it. The owner's class and block
    // id are what the loader needs to find the block's description again.
    stored.type = {object->SuperClassID(), object->ClassID()};
    if (auto* block = stored.IsParamBlock() ? static_cast<IParamBlock2*>(object) : nullptr) {
        ClassDesc* owner = block->Description()->Owner();
        stored.owner = {owner->SuperClassID(), owner->ClassID()};
        stored.block = block->BlockId();
    }
    return stored;
}

}  // namespace

bool SaveSceneFile(const std::string& path, const std::vector<INode*>& nodes, bool withScene,
                   std::string& error) {
    PluginCall call;          // nothing that is being saved goes away meanwhile
    SuspendedHold noRecords;  // what objects change to be saved is no edit
    SceneContents contents;
    Interface* host = GetCOREInterface();
    contents.rangeStart = host->GetAnimRange().Start();
    contents.rangeEnd = host->GetAnimRange().End();
    contents.time = host->GetTime();
    contents.ticksPerFrame = GetTicksPerFrame();

    std::vector<TrackViewEntry> entries;
    // Without the scene there are no entries, and the walk starts from the given nodes alone.
    if (withScene) entries = TrackViewEntries(host->TrackViewRoot());
    std::vector<ReferenceTarget*> starts;
    for (const TrackViewEntry& entry : entries) {
        if (entry.item >= 0) starts.push_back(entry.node->Item(entry.item));
    }

    const std::vector<ReferenceTarget*> objects = SceneObjects(starts, nodes);
    const ObjectIds ids(objects);
    for (const TrackViewEntry& entry : entries) {
        StoredTrackEntry stored;
        stored.parent = entry.parent;
        // A plain node of the tree has no item; its object stays -1, which marks it as such in the
        // file.
        if (entry.item < 0) {
            stored.name = entry.node->Name();
            stored.id = entry.node->Id();
            stored.hidden = entry.node->Hidden();
        } else {
            stored.name = entry.node->ItemName(entry.item);
            stored.id = entry.node->ItemId(entry.item);
            stored.object = ids.IdOf(entry.node->Item(entry.item));
        }
        contents.trackView.push_back(stored);
    }

    // Stands before the loop because it is asked afterwards which assets the objects used while
    // saving.
    UsedAssets assets;
    ISave save(&ids);
    std::vector<size_t> ends;  // of each object's data
    contents.objects.reserve(objects.size());
    for (ReferenceTarget* object : objects) {
        StoredObject stored = Describe(object);
        object->Save(&save);
        // Closes what an object left open, or its chunk would run on into the next object's data.
        save.FinishAll();
        ends.push_back(save.Bytes().size());
        // Read after Save, which may change the object. The order is kept and empty places are
        // stored as -1, since the loader assigns references by index.
        for (int i = 0; i < object->NumRefs(); ++i)
            stored.references.push_back(ids.IdOf(object->GetReference(i)));
        contents.objects.push_back(std::move(stored));
    }
    // Taken after the last write, because the buffer may move as it grows.
    const std::span<const uint8_t> data = save.Bytes();
    // The pieces lie end to end: ends of 10, 10 and 25 give bytes 0 to 9, an empty piece, and
    // bytes 10 to 24.
    for (size_t i = 0, start = 0; i < ends.size(); start = ends[i++]) {
        contents.objects[i].data = data.subspan(start, ends[i] - start);
    }
    for (const Asset& asset : assets.All()) contents.assets.push_back({asset.id, asset.kind, asset.fileName});

    constexpr uint64_t LARGEST = std::numeric_limits<uint32_t>::max() / 2;  // lengths are 32 bits wide
    // Half the range, 2147483647 bytes, leaves room for the headers and other tables that the
    // container adds around the data.
    if (data.size() > LARGEST) {
        error = "the scene is too large for a file";
        return false;
    }
    const std::vector<uint8_t> bytes = WriteContainer(contents);
    if (!WriteWholeFile(path.c_str(), bytes.data(), bytes.size())) {
        error = "cannot be written";
        return false;
    }
    return true;
}
