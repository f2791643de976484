/*
 * Turns the marker tracks of up to three props into a size and one key per captured frame.
 * ConvertPropMarkers picks the tracks, MeasureProp averages the size over the frames, and PlaceAt
 * builds the matrix from which each key is set. The keys are made without a parent; offsets and
 * parents follow once the whole list exists.
 */
#include "kavel/mocap/prop_conversion.h"

#include <algorithm>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_geometry.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// At the top, in the middle and at the bottom. The middle one lies beside the line of the others.
struct PropMarkers {
    const CaptureTrack &top, &middle, &bottom;

    int FrameCount() const {
        // The shortest track sets the count, so a frame below it can be read from all three. One
        // empty track makes it 0.
        return int(std::min({top.positions.size(), middle.positions.size(), bottom.positions.size()}));
    }
};

Point3 ToHostAxes(const Point3& p) {
    // The height, y in the capture, becomes z: (1, 2, 3) turns into (1, -3, 2).
    return {p.x, -p.z, p.y};
}

Matrix3 PlaceAt(const PropMarkers& markers, int frame) {
    const Point3 bottom = ToHostAxes(markers.bottom.positions[frame]);
    const Point3 along = ToHostAxes(markers.top.positions[frame]) - bottom;
    // With the bottom at the origin, the top at (0, 0, 1) and the middle at (1, 0, 0.5), across is
    // (0, -1, 0). The rows become (0, 1, 0), (-1, 0, 0) and (0, 0, 1): the second points away from
    // the middle marker.
    const Point3 across = CrossProd(ToHostAxes(markers.middle.positions[frame]) - bottom, along);
    return Matrix3(-Normalize(across), Normalize(CrossProd(across, along)), Normalize(along), bottom);
}

void MeasureProp(const PropMarkers& markers, PropRecord& prop) {
    float width = 0, length = 0;
    const int frames = markers.FrameCount();
    for (int frame = 0; frame < frames; ++frame) {
        const Point3 &top = markers.top.positions[frame], &bottom = markers.bottom.positions[frame];
        width += PointLineDistance(markers.middle.positions[frame], top, bottom) / float(frames);
        length += Length(top - bottom) / float(frames);
    }
    prop.size[0] = prop.size[2] = width;
    prop.size[1] = length;
}

void ConvertProp(const PropMarkers& markers, int i, SkeletonRecord& record) {
    const int part = part::Prop1 + i;
    ChangePartStructure(record, part, 1);
    PropRecord& prop = record.props[i];
    MeasureProp(markers, prop);
    prop.keys.Clear();
    prop.current.posSpace = prop.current.rotSpace = NoPropParent;
    for (int frame = 0; frame < markers.FrameCount(); ++frame) {
        SetPropKeyFromMatrix(prop.current, PlaceAt(markers, frame));
        SetPartKeyAtTime(record, part, frame * GetTicksPerFrame(), SetKeyOnly,
                         GetPartAllLinkTracksMask(record, part));
    }
    RecomputePropKeyOffsets(record, prop.keys, 0, int(prop.keys.records.size()));
    AssignPropParentsByHandDistance(record, part, prop.keys);
    prop.second = prop.keys.records[0];  // without its motion the figure holds it as it did at first
}

}  // namespace

void ConvertPropMarkers(const Capture& capture, SkeletonRecord& record) {
    constexpr int FIRST_MARKERS[3] = {marker::LPRPT, marker::RPRPT, marker::MPRPT};
    for (int i = 0; i < 3; ++i) {
        const int top = FIRST_MARKERS[i];
        const PropMarkers markers{capture.Marker(top), capture.Marker(top + 1), capture.Marker(top + 2)};
        // ConvertProp reads the first key, so it needs a frame. A prop without one stays as it
        // was.
        if (markers.FrameCount() > 0) ConvertProp(markers, i, record);
    }
}

}  // namespace kavel
