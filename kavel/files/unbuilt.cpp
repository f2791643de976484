// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/files/host_object_anims.h"
#include "kavel/files/host_object_block.h"
#include "kavel/files/motion_file_info.h"

namespace kavel {

void WriteHostObjectBlock(HostObjectAnims&) {
    Unbuilt("WriteHostObjectBlock");
}

SectionResult ReadHostObjectBlockTag(HostObjectAnims&, int) {
    Unbuilt("ReadHostObjectBlockTag");
    return SectionEnded;
}

void NormaliseIKObjectRoles(HostObjectAnims&) {
    Unbuilt("NormaliseIKObjectRoles");
}

INode* KavMasterCheck(const HostObjectAnims&) {
    Unbuilt("KavMasterCheck");
    return nullptr;
}

void DeleteSubAnimCarriers(HostObjectAnims&) {
    Unbuilt("DeleteSubAnimCarriers");
}

void HostObjectAnims::Append(const HostObjectAnims&) {
    Unbuilt("HostObjectAnims::Append");
}

void HostObjectAnims::MergeHostObjectScene() {
    Unbuilt("HostObjectAnims::MergeHostObjectScene");
}

void HostObjectAnims::ApplyLoadedHostObjects() {
    Unbuilt("HostObjectAnims::ApplyLoadedHostObjects");
}

void HostObjectAnims::AddIKObjectsToTable() {
    Unbuilt("HostObjectAnims::AddIKObjectsToTable");
}

void HostObjectAnims::AddRigNodeChildrenToTable() {
    Unbuilt("HostObjectAnims::AddRigNodeChildrenToTable");
}

void HostObjectAnims::AddRigParentChain() {
    Unbuilt("HostObjectAnims::AddRigParentChain");
}

void HostObjectAnims::CollectSubAnimRecords() {
    Unbuilt("HostObjectAnims::CollectSubAnimRecords");
}

void HostObjectAnims::MakeSubAnimCarriers() {
    Unbuilt("HostObjectAnims::MakeSubAnimCarriers");
}

void MotionPreview::RenderFrames(KavMaster&, int, int) {
    Unbuilt("MotionPreview::RenderFrames");
}

void MotionPreview::AttachToControl(HWND, HWND) {
    Unbuilt("MotionPreview::AttachToControl");
}

void MotionPreview::ShowFrame(int) {
    Unbuilt("MotionPreview::ShowFrame");
}

void HostObjectAnims::PickHostObjects() {
    Unbuilt("HostObjectAnims::PickHostObjects");
}

}  // namespace kavel
