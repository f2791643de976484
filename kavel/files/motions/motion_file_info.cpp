/*
 * Holds what a motion file tells about itself: names of host objects and controllers, and a
 * preview. The lists are filled from a HostObjectAnims table.
 */
#include "kavel/files/motions/motion_file_info.h"

#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/bitmap.h"

namespace kavel {

void BitmapDeleter::operator()(Bitmap* bitmap) const {
    // The bitmap belongs to the host, which frees it through its own call rather than delete.
    bitmap->DeleteThis();
}

void MotionFileInfo::Clear() {
    Found = OldVersion = 0;
    hostObjects.clear();
    controllers.clear();
    preview.Clear();
}

void MotionFileInfo::DescribeHostObjects(const HostObjectAnims& table) {
    hostObjects.clear();
    controllers.clear();
    // Objects without a node are left out, while a controller always gets an entry, named
    // "--None--" if there is no master or node.
    for (const HostObjectAnims::Object& object : table.objects)
        if (object.node) hostObjects.push_back(object.node->Name());
    for (const SubAnimRecord& track : table.subAnims) {
        const INode* node = table.master ? table.master->GetNode(track.part, track.link) : nullptr;
        controllers.push_back({track.part, track.link, track.channel, node ? node->Name() : "--None--"});
    }
}

}  // namespace kavel
