/*
 * Tells whether two states of a rig are equal, with the cheaper tests first. The motion is
 * compared as a whole, then each layer's names and marks from the base layer up, and last the
 * bytes that a scene would get for all but the keys. The first difference ends the search. The
 * writing works on copies, because it strips the layers of their keys.
 */
#include "kavel/plugin/undo/unchanged_layers.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "kavel/engine/keys/io_processor.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/motion_changes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/files/motions/scene_motion.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// What a scene keeps of all layers beside their keys, which are long and compared already.
std::vector<std::uint8_t> WriteWithoutKeys(const SkeletonRecord& record) {
    // Clearing the keys and resetting the posture below would otherwise change the rig that is
    // being compared.
    const LayersCopy copy(record);
    ISave save;
    FileStream.SaveFileState();  // the edit may be the loading of a file
    for (SkeletonRecord& layer : LayersOf(*copy.current)) {
        ForEachKeyList(layer, [](auto& list) { list.Clear(); });
        if (!layer.figureMode) RestoreFigurePose(layer);  // the posture is that of the time asked last
        WriteMotionToScene(layer, save, true);
    }
    // Has to follow the last write, so that a load in progress finds its stream state again.
    FileStream.RestoreFileState();
    return save.TakeBytes();
}

// What moves nothing.
bool HasSameMarks(const KeyTrack& a, const KeyTrack& b) {
    // Lists of different length are unequal. A key that both tracks share is one object, so its
    // address settles it without a look at the fields.
    return std::equal(a.keys.begin(), a.keys.end(), b.keys.begin(), b.keys.end(), [](const Key& x, const Key& y) {
        return &x == &y || (x.selected == y.selected && x.footstepLocked == y.footstepLocked && x.carried == y.carried &&
                            HaveSameBits(x.linkSelected, y.linkSelected));
    });
}

bool HasSameMarks(const SkeletonRecord& a, const SkeletonRecord& b) {
    const FootprintTrack &x = a.footsteps, &y = b.footsteps;
    if (!HaveSameBits(x.startSelected, y.startSelected) || !HaveSameBits(x.endSelected, y.endSelected)) return false;
    // Starts at -1 so that NextPartId can step to the first part. A part that lacks a track in
    // either record is passed over.
    for (int part = -1; NextPartId(a, part);) {
        const KeyTrack *track = GetPartKeyTrack(a, part), *other = GetPartKeyTrack(b, part);
        if (track && other && !HasSameMarks(*track, *other)) return false;
    }
    return true;
}

// What the scene keeps elsewhere.
bool IsSameLayer(const SkeletonRecord& a, const SkeletonRecord& b) {
    return a.layerNumber == b.layerNumber && a.talentFigMode == b.talentFigMode && a.clipEdited == b.clipEdited &&
           a.rootMatrix == b.rootMatrix && !std::strcmp(a.layerName, b.layerName) && HasSameMarks(a, b);
}

}  // namespace

bool HaveSameBits(const BitArray& a, const BitArray& b) {
    // The size counts too: 101 and 1010 differ, though the extra bit is clear.
    if (a.Size() != b.Size()) return false;
    for (int i = 0; i < a.Size(); ++i)
        if (a.Test(i) != b.Test(i)) return false;
    return true;
}

bool AreLayersUnchanged(SkeletonRecord& before, SkeletonRecord& now) {
    if (before.layerNumber != now.layerNumber || !FindMotionChanges(before, now).empty()) return false;
    const SkeletonRecord* layer = &GetBaseLayer(now);
    for (const SkeletonRecord& former : LayersOf(before)) {
        if (!IsSameLayer(former, *layer)) return false;
        layer = layer->layerAbove;
    }
    // Copies and writes all layers of both, so it runs only when nothing else has differed.
    return WriteWithoutKeys(before) == WriteWithoutKeys(now);
}

}  // namespace kavel
