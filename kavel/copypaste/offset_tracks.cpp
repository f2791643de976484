/*
 * Keys a layer so that the rig under it ends up moving as a copied motion does, storing at each
 * key the difference from the layer below. The times come first, gathered from the copy and from
 * the layers beneath while the layer's own keys on the pasted parts are cleared. Each time is then
 * posed through the caller's callback, differenced and keyed. After that the spans between keys
 * are halved again and again, with a new key wherever the interpolated links stray from the wanted
 * ones. A separate search widens a list of pasted parts to those that share a key track with them.
 */
#include "kavel/copypaste/offset_tracks.h"

#include <algorithm>
#include <map>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

using PartList = std::vector<const PastedPart*>;

// TakeKeysAway has to run before SetKeys, as it fills the map that SetKeys goes through. Layer,
// parts and callback are kept by reference, and the part lists point into that same vector, so it
// mustn't change meanwhile.
class OffsetKeys {
  public:
    OffsetKeys(SkeletonRecord& layer, const std::vector<PastedPart>& parts,
               const std::function<void(int)>& pose)
        : layer(layer), parts(parts), pose(pose) {}

    void TakeKeysAway(const SkeletonRecord& motion) {
        for (const PastedPart& part : parts) {
            TakeTimes(motion, part.source, part);
            // Lower layers are read under the target id, since they belong to this rig, and the
            // copy under the source id. A key below bends the motion there, so the offset needs
            // one at that time too.
            for (const SkeletonRecord* below = layer.layerBelow; below; below = below->layerBelow)
                TakeTimes(*below, part.target, part);
            for (int link = 0; link < CountAllLinks(layer, part.target); ++link)
                ClearPartAnimation(layer, part.target, link);
        }
    }

    void SetKeys() {
        std::vector<int> times;
        // The map runs by rising time, so the list comes out sorted, as the halving needs it.
        for (const auto& [time, there] : keyed) {
            Pose(time);
            Key(time, there);
            times.push_back(time);
        }
        // The way between two keys depends on their tangents, so these are made before the spans
        // are measured.
        Smooth();
        while (times.size() > 1) times = SetKeysBetween(times);
    }

  private:
    void TakeTimes(const SkeletonRecord& source, int id, const PastedPart& part) {
        const KeyTrack* track = GetPartKeyTrack(source, id);
        if (!track) return;
        for (const kavel::Key& key : track->keys) {
            PartList& there = keyed[key.time];
            // One part is finished before the next begins, so a repeat can only be the last entry,
            // and looking at the back is enough.
            if (there.empty() || there.back() != &part) there.push_back(&part);
        }
    }

    void Pose(int time) {
        EvaluatePosture(layer, time);
        pose(time);
    }

    // Expects the whole wanted posture in the record and leaves an offset there, so the record
    // must be posed anew before it is measured again.
    void Key(int time, const PartList& there) {
        DiffSkeletonPostures(layer, *layer.layerBelow, layer);
        for (const PastedPart* part : there)
            SetPartKeyAtTime(layer, part->target, time, SetKeyOnly,
                             GetPartAllLinkTracksMask(layer, part->target));
    }

    void Smooth() {
        MakeRotationsContinuous(layer);
        for (const PastedPart& part : parts) RecomputePartTangents(layer, part.target, false);
    }

    // Half-way, of what isn't where the copy has it. Returns the ends of what has to be looked at again.
    std::vector<int> SetKeysBetween(const std::vector<int>& times) {
        const int frame = GetTicksPerFrame();
        std::vector<int> again;
        for (std::size_t i = 0; i + 1 < times.size(); ++i) {
            // Rounded to a whole frame. With 160 ticks a frame, keys at 0 and 800 give 400 and
            // then 320.
            const int middle = (times[i] + times[i + 1]) / 2 / frame * frame;
            // This also ends the halving: 0 and 160 give a middle of 0, which leaves no frame
            // between.
            if (middle - times[i] < frame || times[i + 1] - middle < frame) continue;
            const PartList straying = PoseAndFindStraying(middle);
            if (straying.empty()) continue;
            Key(middle, straying);
            // Ends may stand twice in the row, as in 0, 320, 800, 800, 1200, 1600; a pair of equal
            // times has no room for a middle and is skipped.
            again.insert(again.end(), {times[i], middle, times[i + 1]});
        }
        Smooth();
        return again;
    }

    // Measures the links as the layer's keys put them, then as the callback does. The wanted
    // posture is still in the record on return, and Key relies on that.
    PartList PoseAndFindStraying(int time) {
        // In a figure 180 units high, a link may lie 0.45 off.
        const float samePlace = 0.0025f * ComputeFigureHeight(layer);
        EvaluatePosture(layer, time);
        RunForwardKinematics(layer, true);
        std::vector<std::vector<Point3>> found;
        for (const PastedPart& part : parts) found.push_back(PlacesOf(part));
        Pose(time);
        PartList straying;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const std::vector<Point3> wanted = PlacesOf(parts[i]);
            for (std::size_t link = 0; link < wanted.size(); ++link) {
                if (Length(wanted[link] - found[i][link]) <= samePlace) continue;
                straying.push_back(&parts[i]);
                break;
            }
        }
        return straying;
    }

    std::vector<Point3> PlacesOf(const PastedPart& part) const {
        std::vector<Point3> places;
        for (int link = 0; link < CountAllLinks(layer, part.target); ++link) {
            Matrix3 place;
            GetLinkTransform(layer, part.target, link, place);
            places.push_back(place.Translation());
        }
        return places;
    }

    SkeletonRecord& layer;
    const std::vector<PastedPart>& parts;
    const std::function<void(int)>& pose;
    std::map<int, PartList> keyed;  // by time
};

}  // namespace

std::vector<PastedPart> FindWholeTracks(const SkeletonRecord& layer, const SkeletonRecord& motion,
                                        const std::vector<PastedPart>& parts, bool mirrors) {
    std::vector<PastedPart> whole;
    for (const PastedPart& part : parts) {
        for (int source = -1; NextPartId(motion, source);) {
            if (GetPartKeyTrack(motion, source) != GetPartKeyTrack(motion, part.source)) continue;
            // The part itself keeps the target it was given, which may be another Xtra. Its
            // companions go to their mirror part or stay where they are.
            const int target = source == part.source ? part.target
                               : mirrors             ? GetMirrorPart(layer, source, -1)
                                                     : source;
            // Two pasted parts of one track bring the same companions, so a target is let in once,
            // with the links the rig has there.
            if (std::ranges::find(whole, target, &PastedPart::target) == whole.end())
                whole.push_back({source, target, GetPartLinkMask(layer, target)});
        }
    }
    return whole;
}

// The layer needs another one below it, since the offsets are measured from that.
void KeyOffsets(SkeletonRecord& layer, const SkeletonRecord& motion, const std::vector<PastedPart>& parts,
                const std::function<void(int time)>& pose) {
    OffsetKeys keys(layer, parts, pose);
    keys.TakeKeysAway(motion);
    keys.SetKeys();
}

}  // namespace kavel
