// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/velocity_paste.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// Copy collections.

std::unique_ptr<CopyCollection> CopyCollection::Clone() const {
    Unbuilt("CopyCollection::Clone");
    return nullptr;
}

void KavMaster::DeleteAllCopies(int kind, int withUndo) {
    Unbuilt("IKavMaster::DeleteAllCopies");
}

int KavMaster::NumCopies(int kind) {
    Unbuilt("IKavMaster::NumCopies");
    return 0;
}

int KavMaster::DeleteCopy(int kind, const char* name) {
    Unbuilt("IKavMaster::DeleteCopy");
    return 0;
}

const char* KavMaster::GetCopyName(int kind, int index) {
    Unbuilt("IKavMaster::GetCopyName");
    return "";
}

void KavMaster::SetCopyName(int kind, int index, const char* name) {
    Unbuilt("IKavMaster::SetCopyName");
}

int KavMaster::NumCopyCollections() {
    Unbuilt("IKavMaster8::NumCopyCollections");
    return 0;
}

ICopyCollection* KavMaster::FindCopyCollection(const char* name, int& index) {
    Unbuilt("IKavMaster8::FindCopyCollection");
    return nullptr;
}

ICopyCollection* KavMaster::GetCopyCollection(int index) {
    Unbuilt("IKavMaster8::GetCopyCollection");
    return nullptr;
}

ICopyCollection* KavMaster::CreateCopyCollection(const char* name) {
    Unbuilt("IKavMaster8::CreateCopyCollection");
    return nullptr;
}

bool KavMaster::DeleteCopyCollection(int index) {
    Unbuilt("IKavMaster8::DeleteCopyCollection");
    return false;
}

void KavMaster::DeleteAllCopyCollections() {
    Unbuilt("IKavMaster8::DeleteAllCopyCollections");
}

int KavMaster::SaveCopyPasteFile(const char* fileName) {
    Unbuilt("IKavMaster::SaveCopyPasteFile");
    return 0;
}

int KavMaster::LoadCopyPasteFile(const char* fileName) {
    Unbuilt("IKavMaster::LoadCopyPasteFile");
    return 0;
}

CopyCollection* KavMaster::NewCopyCollection(const char* name, bool withUndo) {
    Unbuilt("KavMaster::NewCopyCollection");
    return nullptr;
}

bool KavMaster::DeleteCopyCollection(int index, bool withUndo) {
    Unbuilt("KavMaster::DeleteCopyCollection");
    return false;
}

void KavMaster::SetActiveCopyCollection(int index) {
    Unbuilt("KavMaster::SetActiveCopyCollection");
}

void KavMaster::UpdateCopyPasteRollout(bool refresh) {
    Unbuilt("KavMaster::UpdateCopyPasteRollout");
}

// Copying. Without nodes the selection.

IKavelCopy* KavMaster::CopyKavPosture(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) {
    Unbuilt("IKavMaster8::CopyKavPosture");
    return nullptr;
}

IKavelCopy* KavMaster::CopyKavPose(ICopyCollection* collection, int snapshotType) {
    Unbuilt("IKavMaster8::CopyKavPose");
    return nullptr;
}

IKavelCopy* KavMaster::CopyKavTrack(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) {
    Unbuilt("IKavMaster8::CopyKavTrack");
    return nullptr;
}

CopyInfo* KavMaster::CopyToCollection(CopyCollection& collection, int copyType, const INodeTab* nodes,
                                      int snapshotType, bool beginHold) {
    Unbuilt("KavMaster::CopyToCollection");
    return nullptr;
}

CopyInfo* KavMaster::CopyIntoActiveCollection() {
    Unbuilt("KavMaster::CopyIntoActiveCollection");
    return nullptr;
}

void KavMaster::DeleteCurrentCopy() {
    Unbuilt("KavMaster::DeleteCurrentCopy");
}

// Pasting.

int KavMaster::PastePosture(int kind, bool opposite, const char* copyName) {
    Unbuilt("IKavMaster::PastePosture");
    return 0;
}

bool KavMaster::PasteKavPosture(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal,
                                bool vertical, bool turn, bool byVelocity) {
    Unbuilt("IKavMaster8::PasteKavPosture");
    return false;
}

bool KavMaster::PasteKavPose(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                             bool turn, bool byVelocity) {
    Unbuilt("IKavMaster8::PasteKavPose");
    return false;
}

bool KavMaster::PasteKavTrack(IKavelCopy* copy, bool opposite, bool horizontal, bool vertical, bool turn) {
    Unbuilt("IKavMaster8::PasteKavTrack");
    return false;
}

bool KavMaster::PastePostureToXtras(IKavelCopy* copy, const INodeTab* nodes, int pasteMode) {
    Unbuilt("IKavMaster10::PastePostureToXtras");
    return false;
}

bool KavMaster::PasteTrackToXtras(IKavelCopy* copy, const INodeTab* nodes) {
    Unbuilt("IKavMaster10::PasteTrackToXtras");
    return false;
}

bool KavMaster::PasteCopy(CopyInfo* copy, int oppositeMode, int pasteMode, const INodeTab* targets,
                          bool horizontal, bool vertical, bool turn, bool byVelocity, bool beginHold) {
    Unbuilt("KavMaster::PasteCopy");
    return false;
}

bool KavMaster::PasteCaptureBuffer(bool beginHold) {
    Unbuilt("KavMaster::PasteCaptureBuffer");
    return false;
}

bool KavMaster::PasteCurrentCopy(bool opposite) {
    Unbuilt("KavMaster::PasteCurrentCopy");
    return false;
}

bool KavMaster::PasteCurrentCopyToSelectedXtras() {
    Unbuilt("KavMaster::PasteCurrentCopyToSelectedXtras");
    return false;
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

std::string DefaultCollectionName() {
    Unbuilt("DefaultCollectionName");
    return "";
}

bool ReadCopyFile(CopyCollection&, const char*) {
    Unbuilt("ReadCopyFile");
    return false;
}

void ClearCopyCollections() {
    Unbuilt("ClearCopyCollections");
}

void ClearThumbnailImages() {
    Unbuilt("ClearThumbnailImages");
}

void PasteWithVelocity(SkeletonRecord&, const SkeletonRecord&, int, int, bool, bool, bool, bool, int) {
    Unbuilt("PasteWithVelocity");
}

bool SaveCopyCollectionsToScene(ISave&) {
    Unbuilt("SaveCopyCollectionsToScene");
    return true;
}

bool LoadCopyRecordFromScene(KavMaster&, ILoad&) {
    Unbuilt("LoadCopyRecordFromScene");
    return false;
}

}  // namespace kavel
