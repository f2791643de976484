// Files that hold one layer of a rig. They are motion files: while one is read or written, these know which
// layer.
#include "kavel/copypaste/layer_files.h"
#include "kavel/copypaste/layer_file.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motion_save_dialog.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

class LayerFileScope {
  public:
    explicit LayerFileScope(int layer) {
        layerFile.LayerFileMode = 1;
        layerFile.layer = layer;
    }
    ~LayerFileScope() { layerFile.LayerFileMode = 0; }
    LayerFileScope(const LayerFileScope&) = delete;
    LayerFileScope& operator=(const LayerFileScope&) = delete;
};

bool HasLayer(KavMaster& master, int layer) {
    return master.records.record && layer >= 0 && layer <= master.NumLayers();
}

}  // namespace

bool KavMaster::SaveKavelAnimationLayer(const char* fileName, int layer) {
    if (!HasLayer(*this, layer)) return false;
    const LayerFileScope file(layer);
    return SaveKavFile(fileName, false, false, nullptr, nullptr) != 0;
}

bool KavMaster::LoadKavelAnimationLayer(const char* fileName, int layer) {
    if (!HasLayer(*this, layer)) return false;
    const LayerFileScope file(layer);
    return LoadStpFile(fileName, true, false, false, false, false, false, false, false, false, false, nullptr,
                       nullptr) != 0;
}

bool KavMaster::SaveKavelBaseAnimationLayer(const char* fileName, int hostObjectMode,
                                            const INodeTab* hostObjects, int extraTrackMode,
                                            const std::vector<NodeTrack>* extraTracks) {
    if (!HasLayer(*this, 0)) return false;
    bool isSaved = false;
    {
        const LayerFileScope file(0);
        isSaved = SaveKavFile(fileName, extraTrackMode != 0, hostObjectMode != 0, extraTracks, hostObjects);
    }
    if (isSaved && (hostObjectMode || extraTrackMode)) UpdateLayersRollout(*this);
    return isSaved;
}

bool KavMaster::LoadKavelBaseAnimationLayer(const char* fileName, bool matchStructure, bool zeroHeight,
                                            bool promptForDuplicates, int retargetType,
                                            bool scaleIKObjectSize, int hostObjectMode,
                                            const std::vector<std::string>* hostObjects, int extraTrackMode,
                                            const std::vector<NamedTrack>* extraTracks) {
    constexpr int TO_HEIGHT = 2, TO_LIMBS = 3;
    if (!HasLayer(*this, 0)) return false;
    const LayerFileScope file(0);
    return LoadStpFile(fileName, true, false, matchStructure, zeroHeight, hostObjectMode != 0,
                       promptForDuplicates, retargetType == TO_HEIGHT, retargetType == TO_LIMBS,
                       scaleIKObjectSize, extraTrackMode != 0, hostObjects, extraTracks) != 0;
}

void SaveLayerFileDlg(KavMaster& rig, int layer) {
    if (!HasLayer(rig, layer) || rig.records.record->figureMode || rig.modes.motionFlowMode) return;
    {
        const LayerFileScope file(layer);
        SaveMotionDialog(rig);
    }
    UpdateLayersRollout(rig);
}

}  // namespace kavel
