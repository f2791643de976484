// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/copypaste/copy_records.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

void KavMaster::UpdateCopyPasteRollout(bool refresh) {
    Unbuilt("KavMaster::UpdateCopyPasteRollout");
}

// Animation layers and their files.

bool KavMaster::SaveKavelAnimationLayer(const char* fileName, int layer) {
    Unbuilt("IKavMaster10::SaveKavelAnimationLayer");
    return false;
}

bool KavMaster::LoadKavelAnimationLayer(const char* fileName, int layer) {
    Unbuilt("IKavMaster10::LoadKavelAnimationLayer");
    return false;
}

bool KavMaster::SaveKavelBaseAnimationLayer(const char* fileName, int hostObjectMode,
                                            const INodeTab* hostObjects, int extraTrackMode,
                                            const std::vector<NodeTrack>* extraTracks) {
    Unbuilt("IKavMaster10::SaveKavelBaseAnimationLayer");
    return false;
}

bool KavMaster::LoadKavelBaseAnimationLayer(const char* fileName, bool matchStructure, bool zeroHeight,
                                            bool promptForDuplicates, int retargetType,
                                            bool scaleIKObjectSize, int hostObjectMode,
                                            const std::vector<std::string>* hostObjects, int extraTrackMode,
                                            const std::vector<NamedTrack>* extraTracks) {
    Unbuilt("IKavMaster10::LoadKavelBaseAnimationLayer");
    return false;
}

void KavMaster::SaveLayerFileDlg(int layer) {
    Unbuilt("KavMaster::SaveLayerFileDlg");
}

bool KavMaster::IsLayerActionEnabled(int action) {
    Unbuilt("KavMaster::IsLayerActionEnabled");
    return false;
}

void KavMaster::LayersRolloutCommand(int control) {
    Unbuilt("KavMaster::LayersRolloutCommand");
}

void KavMaster::UpdateLayersRollout() {
    Unbuilt("KavMaster::UpdateLayersRollout");
}

// Retargeting: marked limbs keep their place over other motion.

void KavMaster::Retarget() {
    Unbuilt("KavMaster::Retarget");
}

void KavMaster::RetargetLimbs(SkeletonRecord& source) {
    Unbuilt("KavMaster::RetargetLimbs");
}

void KavMaster::AdoptReferenceAnimation(SkeletonRecord& reference) {
    Unbuilt("KavMaster::AdoptReferenceAnimation");
}

int KavMaster::SetRetargetReference(INode* node) {
    Unbuilt("KavMaster::SetRetargetReference");
    return 0;
}

bool KavMaster::IsValidRetargetReference(INode* node) {
    Unbuilt("KavMaster::IsValidRetargetReference");
    return false;
}

void KavMaster::ToggleLimbRetarget(int limb) {
    Unbuilt("KavMaster::ToggleLimbRetarget");
}

void KavMaster::ChangeLimbRetargetState(int limb, bool on) {
    Unbuilt("KavMaster::ChangeLimbRetargetState");
}

void KavMaster::SetLimbRetargetFlag(LimbRecord& limb, bool on) {
    Unbuilt("KavMaster::SetLimbRetargetFlag");
}

void KavMaster::ApplyRetargetFlagsToLayers(bool on) {
    Unbuilt("KavMaster::ApplyRetargetFlagsToLayers");
}

void KavMaster::MarkIKObjectLimbsRetargeted() {
    Unbuilt("KavMaster::MarkIKObjectLimbsRetargeted");
}

void ClearThumbnailImages() {
    Unbuilt("ClearThumbnailImages");
}

}  // namespace kavel
