// The neighbouring animation layers of a rig as lines in the viewports: those below in red, those above in
// violet, the nearest the brightest, and those that are switched off in grey.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "kavel/copypaste/layer_display.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/layer_ghosts.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

// The brightness falls with the distance, from 1 next to the current layer.
Point3 GhostColour(const SkeletonRecord& layer, int distance, int before, int after) {
    // A layer that is switched off is grey at any distance, so its colour no longer tells whether
    // it lies below or above.
    if (!layer.layerActive) return Point3(0.5f, 0.5f, 0.5f);
    const bool isBelow = distance < 0;
    const int shown = isBelow ? before : after;
    // With 3 layers shown on a side, the nearest has nearness 3/3 and brightness 255/255, the
    // third has 1/3 and 170/255. The divisor can't be 0, as ForEachGhost passes on only layers
    // within the count of their side.
    const float nearness = float(shown - std::abs(distance) + 1) / float(shown);
    const float bright = (128 + std::floor(127 * nearness)) / 255;
    return Point3(bright, 0.3f, isBelow ? 0.3f : bright);
}

// Drawing and measuring both ask this first. ForEachGhost relies on it, since it reads the current
// record without testing it for null.
bool AreGhostsShown(const KavMaster& master) {
    const SkeletonRecord* record = master.records.record;
    return record && HasOtherLayers(*record) && !record->figureMode && !record->talentFigMode &&
           !IsDrivenByMotionFlow(master);
}

// From the lowest one shown upwards.
template <class Action>
void ForEachGhost(const KavMaster& master, Action action) {
    SkeletonRecord* current = master.records.record;
    int below = 0, above = 0;
    for (SkeletonRecord* layer = current->layerBelow; layer; layer = layer->layerBelow) ++below;
    for (SkeletonRecord* layer = current->layerAbove; layer; layer = layer->layerAbove) ++above;
    // The clamp keeps negative settings out. It is wider than one side may be, so the walks below
    // also stop where the list of layers ends.
    const int before = std::clamp(layerDisplay.visibleBefore, 0, below + above);
    const int after = std::clamp(layerDisplay.visibleAfter, 0, below + above);

    SkeletonRecord* layer = current;
    int distance = 0;
    // Steps down to the lowest ghost, then the next loop climbs through the current layer without
    // drawing it. With 2 before and 1 after, and enough layers, the distances are -2, -1, 0
    // (skipped) and 1.
    for (; layer->layerBelow && -distance < before; --distance) layer = layer->layerBelow;
    for (; layer && distance <= after; layer = layer->layerAbove, ++distance) {
        if (layer == current) continue;
        // The action draws or measures the layer's posture, so that is computed first.
        RunForwardKinematics(*layer, false);
        action(*layer, GhostColour(*layer, distance, before, after));
    }
}

// Which links have a key at a time.
struct KeyedLinks {
    int parts[part::StandardCount][kMaxLinks];
    int xtras[kMaxXtras][kMaxLinks];

    void Find(const SkeletonRecord& record, int t) {
        for (int part = 0; part < part::StandardCount; ++part) {
            if (part != part::Vertical && part != part::Turn) FindIn(record, part, t, parts[part]);
        }
        for (int i = 0; i < GetXtraCount(record); ++i) FindIn(record, XtraIndexToId(i), t, xtras[i]);
    }

  private:
    static void FindIn(const SkeletonRecord& record, int part, int t, int (&links)[kMaxLinks]) {
        // The same arrays serve one ghost after another, so a part without a key at this time must
        // wipe what the last layer left.
        std::fill(std::begin(links), std::end(links), 0);
        const KeyTrack* track = GetPartKeyTrack(record, part);
        if (!track || !track->HasKeyAtTime(t)) return;
        const int key = track->FindKeyAtOrBeforeTime(t);
        const int count = std::min(CountAllLinks(record, part), kMaxLinks);
        for (int link = 0; link < count; ++link) {
            // Without separate tracks a key belongs to all links of the part; with them each link
            // is asked by its own track index.
            links[link] = !track->separateTracks ||
                          track->IsKeyInLinkTrack(key, GetLinkTrackIndex(record, part, link, false));
        }
    }
};

void DrawLayerGhost(KavMaster& rig, SkeletonRecord& layer, ViewExp*, GraphicsWindow* window,
                    const Matrix3& world, int t, const Point3& colour) {
    Box3 unused;
    if (!layerDisplay.keyHighlight) {
        window->SetLineColour(colour.x, colour.y, colour.z);
        DrawPosture(layer, window, unused, world, colour);
        return;
    }
    // Being static, the arrays start as zeros, so the rows of Vertical and Turn, which Find leaves
    // out, always read as without a key.
    static KeyedLinks keyed;
    keyed.Find(layer, t);
    // The tables are handed over as pointers to their first cells, so their layout, rows of
    // kMaxLinks, must match what DrawPosture expects.
    DrawPosture(layer, window, unused, world, colour, {&keyed.parts[0][0], &keyed.xtras[0][0]});
}

}  // namespace

// Returns 1 if the ghosts were gone through and 0 if none are to be shown.
int DrawLayerGhosts(KavMaster& rig, int t, ViewExp* view, unsigned) {
    if (!AreGhostsShown(rig)) return 0;
    const Matrix3 frame = GetRigFrame(rig);
    view->Graphics()->SetTransform(frame);
    ForEachGhost(rig, [&](SkeletonRecord& layer, const Point3& colour) {
        DrawLayerGhost(rig, layer, view, view->Graphics(), frame, t, colour);
    });
    return 1;
}

// Takes the same path as the drawing, so that the box covers the same layers, but passes no window
// and lets DrawPosture work on the caller's box.
void GetLayerGhostsBox(KavMaster& rig, int, INode*, ViewExp*, Box3& box) {
    if (!AreGhostsShown(rig)) return;
    const Matrix3 frame = GetRigFrame(rig);
    ForEachGhost(rig, [&](SkeletonRecord& layer, const Point3&) {
        DrawPosture(layer, nullptr, box, frame, Point3());
    });
}

}  // namespace kavel
