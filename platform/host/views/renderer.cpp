/*
 * Draws the renderable meshes of a scene into a bitmap with a canvas of its own. Open stores the
 * root and the lights, Render can then be called repeatedly with different times, views and
 * bitmaps, and Close forgets both, after which Render fails. Each Render builds camera, light,
 * canvas and window afresh, so nothing of one picture reaches the next.
 */
#include "platform/host/views/renderer.h"

#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/views/bitmap.h"
#include "platform/host/views/canvas.h"
#include "platform/windows/drawing.h"

namespace {

constexpr uint32_t BACKGROUND = 0xA4A0A0;  // that of the viewports
constexpr float WIDTH_AT_ZOOM_1 =
    400.0f;  // world units across a parallel picture with the usual field of view
constexpr float USUAL_FIELD = 1.2566371f;

}  // namespace

Renderer* NewRenderer() {
    return new Renderer;
}
void Renderer::Delete() {
    // The destructor is private, so this is the way for callers to end a renderer; the pointer is
    // dead afterwards.
    delete this;
}

int Renderer::Open(INode* newRoot, const RenderView&, const std::vector<RenderLight>& newLights,
                   const RenderParameters& parameters, HWND) {
    if (!newRoot || parameters.width < 1 || parameters.height < 1) return 0;
    root = newRoot;
    lights = newLights;
    return 1;
}

void Renderer::Close() {
    root = nullptr;
    lights.clear();
}

bool Renderer::Render(int t, Bitmap* target, const FrameParameters&, const RenderView& view) {
    if (!root || !TheManager.Holds(target)) return false;
    Camera camera;
    camera.worldToView = view.worldToView;
    camera.perspective = view.projection == RenderView::PERSPECTIVE;
    camera.fieldOfView = view.fieldOfView;
    // At zoom 1 a field of 0.7854 gives 400 * 0.7854 / 1.2566371, that is 250 world units.
    camera.worldWidth = WIDTH_AT_ZOOM_1 * view.zoom * view.fieldOfView / USUAL_FIELD;
    camera.width = target->Width();
    camera.height = target->Height();
    // Written so that a value that is no number is refused too.
    if (!(camera.perspective ? view.fieldOfView > 0.0f && view.fieldOfView < 3.1f : camera.worldWidth > 0.0f))
        return false;

    Light light;
    // Only the first light counts; with none, the distant default of Light stays.
    if (!lights.empty()) {
        light.distant = false;
        light.place = lights.front().transform.Translation() * view.worldToView;
        // Leaves room for the ambient share: white at intensity 1 becomes 0.7 beside an ambient of
        // 0.3.
        light.colour = lights.front().colour * lights.front().intensity * (1.0f - light.ambient);
    }
    Canvas canvas;
    canvas.Start(camera.width, camera.height, BACKGROUND);
    GraphicsWindow window(canvas, camera, light);
    for (INode* node : root->Subtree()) {
        if (node->IsRoot() || node->Hidden() || !node->Renderable()) continue;
        auto* object = dynamic_cast<GeomObject*>(node->EvalObject(t));
        PluginCall call;
        if (!object || !object->IsRenderable()) continue;
        bool deleteIt = false;
        Mesh* mesh = object->GetRenderMesh(t, node, nullptr, deleteIt);
        if (!mesh) continue;
        window.SetTransform(node->ObjectMatrix(t));
        window.DrawMesh(*mesh, Material{UnpackColour(node->WireColour())});
        // The object tells through deleteIt whether the mesh is the caller's to free.
        if (deleteIt) delete mesh;
    }
    Picture picture;
    picture.Resize(camera.width, camera.height, 0);
    canvas.Finish(picture);
    for (int y = 0; y < camera.height; ++y)
        for (int x = 0; x < camera.width; ++x) {
            const COLORREF pixel = picture.pixels[static_cast<size_t>(y) * static_cast<size_t>(camera.width) +
                                                  static_cast<size_t>(x)];
            // Swaps red and blue: 0x00A4A0A0 from the canvas goes into the bitmap as 0x00A0A0A4.
            target->SetPixel(
                x, y,
                static_cast<uint32_t>(GetRValue(pixel) << 16 | GetGValue(pixel) << 8 | GetBValue(pixel)));
        }
    return true;
}
