// Files that hold one layer of a rig. They are motion files.
#include "kavel/copypaste/layer_files.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/motion_save_dialog.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

// Layers count from 0, the base, and NumLayers leaves the base out: with two layers above it, 0, 1
// and 2 pass. A rig without a record has none.
bool HasLayer(KavMaster& master, int layer) {
    return master.records.record && layer >= 0 && layer <= master.NumLayers();
}

}  // namespace

// Passes empty companions, where the function for the base can send host objects and extra tracks
// along.
bool KavMaster::SaveKavelAnimationLayer(const char* fileName, int layer) {
    if (!HasLayer(*this, layer)) return false;
    return SaveMotionForScripts(*this, fileName, {}, layer) != 0;
}

// Host objects and controllers stay out: the options switch them off and both lists are null.
// ZeroFootHeight is off too.
bool KavMaster::LoadKavelAnimationLayer(const char* fileName, int layer) {
    if (!HasLayer(*this, layer)) return false;
    const MotionLoad load{.options = {.ZeroFootHeight = 0, .LoadHostObjects = 0, .LoadControllers = 0},
                          .layer = layer,
                          .promptMode = ReportNothing};
    return LoadMotionForScripts(*this, fileName, load, nullptr, nullptr);
}

// Any mode but 0 counts as on. The page is refreshed only after a successful save that had host
// objects or extra tracks switched on.
bool KavMaster::SaveKavelBaseAnimationLayer(const char* fileName, int hostObjectMode,
                                            const INodeTab* hostObjects, int extraTrackMode,
                                            const std::vector<NodeTrack>* extraTracks) {
    if (!HasLayer(*this, 0)) return false;
    const Companions companions{hostObjectMode != 0, extraTrackMode != 0, hostObjects, extraTracks};
    const bool isSaved = SaveMotionForScripts(*this, fileName, companions, 0);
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
    // A retargetType of 2 chooses RetargetHeight and 3 RetargetLimbSizes; all other numbers, such
    // as 1, give 0 and so neither of them.
    const MotionLoadOptions options{
        .MatchFileStructure = matchStructure,
        .ZeroFootHeight = zeroHeight,
        .ScaleIKObjectSize = scaleIKObjectSize,
        .PromptForDuplicates = promptForDuplicates,
        .LoadHostObjects = hostObjectMode != 0,
        .LoadControllers = extraTrackMode != 0,
        .RetargetChoice = retargetType == TO_HEIGHT  ? motion_open_panel::RetargetHeight
                          : retargetType == TO_LIMBS ? motion_open_panel::RetargetLimbSizes
                                                     : 0};
    return LoadMotionForScripts(*this, fileName,
                                {.options = options, .layer = 0, .promptMode = ReportNothing}, hostObjects,
                                extraTracks);
}

// HasLayer comes first, since it makes sure of the record that the next test reads. The page is
// refreshed whatever came of the dialog, as its result isn't asked for.
void SaveLayerFileDlg(KavMaster& rig, int layer) {
    if (!HasLayer(rig, layer) || rig.records.record->figureMode || rig.modes.motionFlowMode) return;
    SaveMotionDialog(rig, layer);
    UpdateLayersRollout(rig);
}

}  // namespace kavel
