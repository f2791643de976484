/*
 * Gives the keys of one link, of a limb's pivot or of an extra chain's start as curves whose
 * tangent handles can be read and moved. The Find functions hand out a LinkKeys only when the
 * track and its tangents are there, so its methods use them without asking again. A ComponentCurve
 * then takes a key's three values, picks one by its slot and gives it the sign with which the
 * handles count.
 */
#include "kavel/engine/structure/link_curves.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_keys.h"

namespace kavel {

// These links of a limb bend by plain angles that make up no rotation, so HasThreeAngles excludes
// them.
static bool HasSingleAngles(const SkeletonRecord& record, int part, int link) {
    const LinkRole role = GetPartLinkRole(record, part, link);
    return IsLimbPartId(part) && (role == ClavicleLink || role == LowerLink || role == HorseLink);
}

// A path ends where the limb is held by another pivot or let go.
int LinkKeys::NeighbourOr(int key, int neighbour) const {
    // Angles and the start of an extra chain have no pivot to compare, so the track's own
    // neighbour counts.
    if (!isPlace || IsXtraId(part)) return neighbour;
    return ShareKeysPivotPath(GetLimbRecordOfPart(record, part)->keys, key, neighbour) ? neighbour : key;
}

EulerAngles LinkKeys::GetValues(int key) const {
    if (isPlace && IsXtraId(part)) return Vec(GetChainRecord(record, part)->keys.records[key].base);
    if (isPlace) return ToCurveValues(GetLimbRecordOfPart(record, part)->keys.records[key].firstPivot);
    EulerAngles values = {0, 0, 0};
    GetKeyEulerValue(record, key, part, link, values);
    return values;
}

bool LinkKeys::IsBodysPath() const {
    return part == part::Horizontal || part == part::Vertical;
}

bool LinkKeys::HasThreeAngles() const {
    return !isPlace && !IsBodysPath() && !HasSingleAngles(record, part, link);
}

Rotation LinkKeys::ToRotation(const EulerAngles& values) const {
    // Values are swapped into the axis order of the Euler functions here and swapped back in
    // ToValues, which must swap the nearest angles as well, or it would compare unlike axes.
    return EulerToQuatAligned({0, 0, 0, 1}, SwapEulerAxes(values), order);
}

EulerAngles LinkKeys::ToValues(const Rotation& rotation, const EulerAngles& nearest) const {
    return SwapEulerAxes(QuatToEulerOrdered(Quat(rotation.x, rotation.y, rotation.z, rotation.w),
                                            SwapEulerAxes(nearest), order));
}

std::optional<LinkKeys> FindLinkKeys(SkeletonRecord& record, int part, int link) {
    int order;
    EulerAngles unused;
    KeyTrack* track = GetPartKeyTrack(record, part);
    const int tangentLink = GetCombinedLinkIndex(record, part, link);
    // The tangent index has to be taken first, from the link as the caller counts it.
    if (part == part::Head) link = tangentLink;  // among the neck's links
    // The order is unset until GetPartRotationSettings succeeds, so nothing may read it before
    // this test has passed.
    if (!track || GetPartRotationSettings(record, part, &order) < 0 ||
        !GetKeyEulerValue(record, 0, part, link, unused) || !track->GetTangents(0, tangentLink, false))
        return {};
    const LinkTrackSet linkTracks = LinkTrackBit(GetLinkTrackIndex(record, part, link, false));
    LinkKeys keys{record, *track, part, link, order, linkTracks, tangentLink};
    // ComponentCurve derives axis and sign from the order, so that of a rotation must not stay
    // with single angles or the body's path.
    if (!keys.HasThreeAngles()) keys.order = 0;
    return keys;
}

std::optional<LinkKeys> FindPlaceKeys(SkeletonRecord& record, int part) {
    KeyTrack* track = GetPartKeyTrack(record, part);
    const bool hasPlace = IsLimbPartId(part) || IsXtraId(part);
    if (!hasPlace || !track || !track->GetTangents(0, 0, true)) return {};
    // A pivot goes by the link track of the limb's last link: with four links that is link 3. Its
    // tangents belong to the whole key, hence tangent link 0.
    const int link = IsXtraId(part) ? 0 : GetLinkCount(record, part) - 1;
    const LinkTrackSet linkTracks = LinkTrackBit(GetLinkTrackIndex(record, part, link, false));
    return LinkKeys{record, *track, part, link, 0, linkTracks, 0, true};
}

std::optional<LinkKeys> FindXtraStart(SkeletonRecord& record, int part, int link) {
    return IsXtraId(part) && link == 0 ? FindPlaceKeys(record, part) : std::nullopt;
}

CurvePoint ComponentCurve::ToPoint(int time, EulerAngles values) const {
    // Single angles are interpolated as they are, not in the order of the others.
    if (HasSingleAngles(keys.record, keys.part, keys.link)) values = SwapEulerAxes(values);
    // The value is found by slot, while the handles are found by the component's axis. Only the
    // value needs the sign, since handles are stored with it.
    return {double(time), double(component.sign) * values[slot]};
}

}  // namespace kavel
