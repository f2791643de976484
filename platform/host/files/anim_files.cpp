#include "platform/host/files/anim_files.h"

#include "platform/host/core/core_interface.h"

namespace {

// The host's services for animation files, known under their ids as long as the layer is loaded.
struct Services {
    Services() {
        AddCoreService(ANIMATION_FILES_INTERFACE, &files);
        AddCoreService(WALK_SWITCH_INTERFACE, &walkSwitch);
    }
    IAnimationFiles files;
    IWalkSwitch walkSwitch;
} services;

}  // namespace

FPInterfaceDesc* NodeAndAnims::SharedDescription() {
    static auto* description = new FPInterfaceDesc(NODE_AND_ANIMS_INTERFACE, "NodeAndAnims", {});
    return description;
}
