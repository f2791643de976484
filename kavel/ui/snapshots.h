// Small pictures of a rig: copies and motion files show them.
#pragma once

#include <memory>
#include <vector>

#include "kavel/files/motions/motion_file_info.h"
#include "platform/host/views/renderer.h"

class INode;

namespace kavel {

class KavMaster;

enum SnapshotMode : int { SnapActiveView, SnapAutomaticCamera, SnapNothing };  // copyPasteOptions.copyMode

struct SnapshotRequest {
    KavMaster& master;
    INode& root;                       // the camera looks at the rig from the front of this node
    const std::vector<INode*>& nodes;  // what fills the picture
    int width = 96, height = 96;
    int time = 0;
    float margin = 1;        // how much more than the nodes is seen
    bool highlight = false;  // the nodes in red
};

// Null when there can be none. The scene stays as it was.
std::unique_ptr<Bitmap, BitmapDeleter> RenderRigSnapshot(const SnapshotRequest& request);

// The automatic camera. False when there is nothing to look at.
bool FrameSnapshotCamera(const SnapshotRequest& request, RenderView& view);

}  // namespace kavel
