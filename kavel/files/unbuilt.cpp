// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/files/host_object_anims.h"
#include "kavel/files/motion_file_info.h"

namespace kavel {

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
