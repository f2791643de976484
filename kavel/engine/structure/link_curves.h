// The keys of one link as the curves that their tangent handles shape.
#pragma once

#include <optional>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/math/curve_point.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// The keys of one link, in its link track; or those of a place that belongs to the whole key: the pivot of a
// held hand or foot, or where an extra chain begins.
struct LinkKeys {
    const SkeletonRecord& record;
    KeyTrack& track;
    int part;
    int link;
    int order;  // Euler order; 0 where the values are no three angles
    LinkTrackSet linkTracks;
    int tangentLink;  // the link's place among the track's tangents
    bool isPlace = false;

    // Where the curve ends the key itself.
    int Previous(int key) const { return NeighbourOr(key, track.PrevKeyInLinkTracks(key, linkTracks)); }
    int Next(int key) const { return NeighbourOr(key, track.NextKeyInLinkTracks(key, linkTracks)); }

    EulerAngles GetValues(int key) const;
    const KeyTangents& TangentsOf(int key) const { return *track.GetTangents(key, tangentLink, isPlace); }
    KeyTangents& EditTangentsOf(int key) const { return *track.EditTangents(key, tangentLink, isPlace); }

    bool IsBodysPath() const;
    bool HasThreeAngles() const;
    Rotation ToRotation(const EulerAngles& values) const;
    // Those nearest to others, so that curves run on without jumps.
    EulerAngles ToValues(const Rotation& rotation, const EulerAngles& nearest) const;

  private:
    int NeighbourOr(int key, int neighbour) const;
};

// Nothing for a link, or a part, whose track keeps no such handles.
std::optional<LinkKeys> FindLinkKeys(SkeletonRecord& record, int part, int link);
std::optional<LinkKeys> FindPlaceKeys(SkeletonRecord& record, int part);
// The first link of an extra chain has its place, too.
std::optional<LinkKeys> FindXtraStart(SkeletonRecord& record, int part, int link);

// One component of a link's keys, as its handles count.
class ComponentCurve {
  public:
    ComponentCurve(const LinkKeys& keys, int slot)
        : keys(keys), slot(slot), component(ReorderEulerComponents(slot, keys.order)) {}

    CurvePoint At(int key) const { return ToPoint(keys.track.keys[key].time, keys.GetValues(key)); }
    CurvePoint ToPoint(int time, EulerAngles values) const;

    CurvePoint GetIn(int key) const { return Read(keys.TangentsOf(key).inHandle[component.axis]); }
    CurvePoint GetOut(int key) const { return Read(keys.TangentsOf(key).outHandle[component.axis]); }
    void SetIn(int key, CurvePoint handle) const {
        Write(handle, keys.EditTangentsOf(key).inHandle[component.axis]);
    }
    void SetOut(int key, CurvePoint handle) const {
        Write(handle, keys.EditTangentsOf(key).outHandle[component.axis]);
    }

  private:
    static CurvePoint Read(const float handle[2]) { return {handle[0], handle[1]}; }
    static void Write(CurvePoint handle, float out[2]) {
        out[0] = float(handle.time);
        out[1] = float(handle.value);
    }

    const LinkKeys& keys;
    int slot;
    EulerComponent component;
};

}  // namespace kavel
