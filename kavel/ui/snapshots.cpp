/*
 * Renders a rig into a small bitmap. RenderRigSnapshot changes the scene through a PicturedScene,
 * which takes its changes back when it goes out of scope, then places a camera by the box around
 * the wanted nodes and hands scene and view to a renderer. The active view can replace that
 * camera, but the automatic framing is computed in either case, because the light and the check
 * for an empty picture depend on it.
 */
#include "kavel/ui/snapshots.h"

#include <algorithm>
#include <cmath>

#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/snapshot_settings.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/views/bitmap.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

constexpr float USUAL_FIELD = 1.2566371f;

// The scene as it is needed for a picture. Everything is put back.
class PicturedScene {
  public:
    // The initialisers read the old aspect and report setting before the body changes them. The
    // height is a divisor in here, so it must not be 0; RenderRigSnapshot checks that beforehand.
    explicit PicturedScene(const SnapshotRequest& request)
        : aspect(GetCOREInterface()->ImageAspect()), missingMaps(GetCOREInterface()->MissingMapsReport()) {
        std::vector<INode*> rig;
        for (const RigTreeNode& entry : CollectRigNodesOfMaster(request.master)) rig.push_back(entry.node);
        for (INode* node : rig) SetRenderable(node, true);
        if (!snapshotSettings.SaveLinkedObjectsInSnapshot)
            for (INode* node : CollectNonRigChildren(request.master, rig)) SetRenderable(node, false);
        for (INode* node : request.nodes) {
            // Windows colours have red in the lowest byte.
            constexpr unsigned RED = 0x0000FF;
            int part = 0, link = 0;
            // Dummies, and nodes for which no part of a rig is found, keep their own colour.
            if (!request.highlight || !GetMasterPartLink(node, &part, &link) || IsDummyPartId(part)) continue;
            colours.push_back({node, node->WireColour()});
            node->SetWireColour(RED);
        }
        GetCOREInterface()->SetImageAspect(float(request.width) / float(request.height));
        if (!snapshotSettings.ShowDialogMissingMapsSave) GetCOREInterface()->SetMissingMapsReport(false);
    }
    ~PicturedScene() {
        GetCOREInterface()->SetImageAspect(aspect);
        GetCOREInterface()->SetMissingMapsReport(missingMaps);
        for (const auto& [node, colour] : colours) node->SetWireColour(colour);
        for (const auto& [node, isRenderable] : renderable) node->SetRenderable(isRenderable);
    }
    PicturedScene(const PicturedScene&) = delete;
    PicturedScene& operator=(const PicturedScene&) = delete;

  private:
    void SetRenderable(INode* node, bool on) {
        renderable.push_back({node, node->Renderable()});
        node->SetRenderable(on);
    }

    // Declared first, so it is made before the constructor's body touches the scene and released
    // after the destructor's body has put everything back.
    SuspendedHold noUndo;
    float aspect;
    bool missingMaps;
    std::vector<std::pair<INode*, bool>> renderable;
    std::vector<std::pair<INode*, std::uint32_t>> colours;
};

// The frame leads from the world to the space in which the box is wanted. The box stays empty when
// no node has an object with an extent.
Box3 BoxAround(const std::vector<INode*>& nodes, int t, const Matrix3& frame) {
    Box3 around;
    for (INode* node : nodes) {
        Object* object = node->EvalObject(t);
        if (!object) continue;
        Box3 box;
        object->LocalBox(t, node, nullptr, box);
        if (!box.IsEmpty()) around += box * (node->ObjectMatrix(t) * frame);
    }
    return around;
}

// The hand that all nodes belong to; null when they are more than that.
INode* FindOnlyHand(const SnapshotRequest& request) {
    for (int arm : {part::LeftArm, part::RightArm}) {
        INode* hand = request.master.GetNode(arm, kHandLink);
        const auto isInHand = [hand](const INode* node) { return node->IsBelow(hand); };
        // The test for an empty list is needed because all_of is true for no nodes, and would then
        // choose a hand.
        if (hand && !request.nodes.empty() &&
            std::all_of(request.nodes.begin(), request.nodes.end(), isInHand))
            return hand;
    }
    return nullptr;
}

// Without an active view the automatic camera stays in force. Values that aren't set here, such as
// farRange, are kept from it too.
void LookThroughActiveView(RenderView& view) {
    ViewExp* active = GetCOREInterface()->ActiveView();
    if (!active) return;
    view.worldToView = view.worldToViewAfter = active->ViewMatrix();
    view.fieldOfView = active->FieldOfView();
    view.projection = active->IsPerspective() ? RenderView::PERSPECTIVE : RenderView::PARALLEL;
    if (active->IsPerspective()) {
        view.distance = active->FocalDistance();
    } else {
        view.distance = 200;
        view.zoom = 0.1f;
    }
    GetCOREInterface()->ReleaseView(active);
}

}  // namespace

bool FrameSnapshotCamera(const SnapshotRequest& request, RenderView& view) {
    INode* hand = FindOnlyHand(request);
    INode& node = hand ? *hand : request.root;
    Matrix3 frame = node.WorldMatrix(request.time);
    // Without the scale, the box is measured in world units even if the node itself is scaled.
    frame.NoScale();
    const Box3 box = BoxAround(hand ? hand->Subtree() : request.nodes, request.time, Inverse(frame));
    if (box.IsEmpty()) return false;

    // A body is seen from the front, a hand from above.
    Matrix3 axes;
    // The rows are the picture's axes to the right, up and towards the viewer, in the space of the
    // node. For a body these are y, z and x, so its depth is size.x, and for a hand z, x and y.
    // The choice of sizes below must match this table.
    const Point3 rows[2][3] = {{{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}, {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}}};
    for (int row = 0; row < 3; ++row) axes.SetRow(row, rows[hand != nullptr][row]);
    const Point3 size = box.Width();
    const float depth = hand ? size.y : size.x, across = hand ? size.z : size.y, up = hand ? size.x : size.z;
    if (hand) {
        constexpr float TILT = 0.2617994f;
        // Multiplied from the left, the tilt turns the camera about the picture's horizontal axis,
        // not about an axis of the hand.
        axes = RotateXMatrix(TILT) * axes;
    }
    // The box lies in the space of the frame, so its centre has to go through the old frame before
    // that gets its new origin.
    frame.SetTranslation(box.Center() * frame);
    view = {};
    // The camera stands off from the centre by ten times the depth: 300 units for a depth of 30.
    // The lower limit of 1 keeps it away from flat nodes.
    view.worldToView = view.worldToViewAfter =
        Inverse(TranslationMatrix(Point3(0, 0, 10 * std::max(depth, 1.0f))) * axes * frame);
    view.projection = RenderView::PARALLEL;
    view.fieldOfView = USUAL_FIELD;
    view.farRange = 1000;
    // The height is converted to the width it needs at this aspect, and the larger one counts.
    // With up 180, across 60, a picture of 200 by 100 and margin 1, that is 360 * 0.0025 = 0.9.
    view.zoom =
        std::max(up * float(request.width) / float(request.height), across) * request.margin * 0.0025f;
    return true;
}

std::unique_ptr<Bitmap, BitmapDeleter> RenderRigSnapshot(const SnapshotRequest& request) {
    if (copyPasteOptions.copyMode == SnapNothing || request.width < 1 || request.height < 1) return nullptr;
    const PicturedScene scene(request);
    RenderView view;
    if (!FrameSnapshotCamera(request, view)) return nullptr;
    RenderLight light;
    // The light stands where the automatic camera does. It has to be placed before the active view
    // may overwrite worldToView.
    light.transform = Inverse(view.worldToView);
    if (copyPasteOptions.copyMode == SnapActiveView) LookThroughActiveView(view);

    BitmapInfo info;
    info.SetWidth(request.width);
    info.SetHeight(request.height);
    std::unique_ptr<Bitmap, BitmapDeleter> picture(TheManager.Create(info));
    Renderer* renderer = NewRenderer();
    if (!renderer) return nullptr;
    const RenderParameters parameters{request.width, request.height, request.time};
    // A picture that couldn't be made, or a failed Open, skips the rest of the chain; the renderer
    // is closed and deleted all the same.
    const bool isRendered =
        picture &&
        renderer->Open(&request.root, view, {light}, parameters, GetCOREInterface()->MainWindow()) &&
        renderer->Render(request.time, picture.get(), FrameParameters(), view);
    renderer->Close();
    renderer->Delete();
    return isRendered ? std::move(picture) : nullptr;
}

}  // namespace kavel
