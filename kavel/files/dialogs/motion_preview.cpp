/*
 * Makes the small pictures of a motion and plays them in a panel. RenderFrames draws the rig at
 * evenly spaced times into frames, and AttachToControl scales whatever frames there are into an
 * image list for one control and fits a slider to it. After that, ShowFrame exchanges the picture
 * as the slider moves. Clear undoes all of this and runs before new frames are rendered.
 */
#include <algorithm>
#include <vector>

#include "kavel/files/motions/motion_file_info.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/picture_images.h"
#include "kavel/ui/snapshots.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/image_list.h"

namespace kavel {
namespace {

constexpr int kWidth = 88, kHeight = 103;

std::vector<INode*> BodyOf(KavMaster& master) {
    std::vector<INode*> nodes;
    // Links for which the rig has no node are left out, so the list holds no null pointers.
    const auto add = [&](int part, int link) {
        if (INode* node = master.GetNode(part, link)) nodes.push_back(node);
    };
    ForEachLink(master, [&](int part, int link) {
        if (part != part::Footprints) add(part, link);
    });
    for (int part = part::FirstTwist; part < part::FirstTwist + kTwistParts; ++part)
        for (int link = 0; link < kMaxSmallLinks; ++link) add(part, link);
    return nodes;
}

}  // namespace

void ImageListDeleter::operator()(HIMAGELIST images) const {
    ImageList_Destroy(images);
}

void MotionPreview::Clear() {
    // The control lets go of its image before the list that holds it is destroyed.
    if (const HeldControl<ICustImage> image{control}) image->ClearImage();
    images.reset();
    control = nullptr;
    for (auto& frame : frames) frame.reset();
    frameCount = 0;
}

void MotionPreview::RenderFrames(KavMaster& master, int start, int end) {
    constexpr float MARGIN = 1.05f;
    Clear();
    INode* root = master.GetNode(part::Horizontal, 0);
    if (!root || end < start) return;
    width = kWidth;
    height = kHeight;
    const std::vector<INode*> nodes = BodyOf(master);
    // Both ends count: 0 to 1600 at 160 ticks per frame makes 11 pictures, 160 apart. If the cap
    // allowed 5, the step would be 1600 / 4 = 400, still reaching the end. A single picture gets
    // step 0, which avoids dividing by zero.
    const int count = std::min((end - start) / GetTicksPerFrame() + 1, kPreviewFrames);
    const int step = count > 1 ? (end - start) / (count - 1) : 0;
    for (int i = 0; i < count; ++i) {
        auto frame = RenderRigSnapshot({.master = master,
                                        .root = *root,
                                        .nodes = nodes,
                                        .width = width,
                                        .height = height,
                                        .time = start + i * step,
                                        .margin = MARGIN});
        // Stopping at the first failure keeps the frames without gaps from 0 to frameCount - 1.
        if (!frame) break;
        frames[frameCount++] = std::move(frame);
    }
}

void MotionPreview::AttachToControl(HWND image, HWND slider) {
    RECT area;
    if (frameCount == 0 || !GetWindowRect(image, &area)) return;
    control = image;
    shownWidth = area.right - area.left;
    shownHeight = area.bottom - area.top;
    images.reset(ImageList_Create(shownWidth, shownHeight, ILC_COLOR24, frameCount, 0));
    int shown = 0;
    // Counts the pictures that were really added, so that the slider below ends at the last of
    // them.
    for (const auto& frame : frames)
        if (frame && AddPicture(images.get(), control, *frame, shownWidth, shownHeight)) ++shown;
    SendMessage(slider, TBM_SETRANGEMIN, 1, 0);
    SendMessage(slider, TBM_SETRANGEMAX, 1, std::max(shown - 1, 0));
    SendMessage(slider, TBM_SETPOS, 1, 0);
    ShowFrame(0);
}

void MotionPreview::ShowFrame(int frame) {
    // Covers a slider moved with no preview attached, as well as numbers outside the list.
    if (!images || frame < 0 || frame >= ImageList_GetImageCount(images.get())) return;
    if (const HeldControl<ICustImage> image{control})
        image->SetImage(images.get(), frame, shownWidth, shownHeight);
}

}  // namespace kavel
