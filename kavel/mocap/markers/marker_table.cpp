/*
 * Holds the fixed tables of markers and joints and answers questions about them by index. A
 * marker's id is its position in StandardMarkers, so a name found there can be passed straight to
 * Capture::HasMarker. MarkerGroups asks a capture which optional markers it has, and LinkMarkers
 * uses that answer to choose between two sets of wrist markers. The tables are constant, so
 * callers get either a reference to one or a list of their own.
 */
#include "kavel/mocap/markers/marker_table.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/mocap/capture.h"

namespace kavel {

// The order must be that of marker::Id, because code indexes this table with those ids: C7 is the
// sixth entry and has id 5. A new marker needs the same place in both and a higher kMarkerCount.
// With an entry too few this would still compile, and the last one would have an empty name and
// count as Required.
const std::array<StandardMarker, kMarkerCount> StandardMarkers = {{
    {"LFHD", MarkerKind::Required},  {"LBHD", MarkerKind::Required},  {"RBHD", MarkerKind::Required},
    {"RFHD", MarkerKind::Required},  {"CHN", MarkerKind::Ignored},    {"C7", MarkerKind::Required},
    {"T10", MarkerKind::Required},   {"SACR", MarkerKind::Optional},  {"CLAV", MarkerKind::Required},
    {"STRN", MarkerKind::Required},  {"LSHO", MarkerKind::Required},  {"LELB", MarkerKind::Required},
    {"LILB", MarkerKind::Optional},  {"LWRE", MarkerKind::Optional},  {"LWRI", MarkerKind::Optional},
    {"LFIN", MarkerKind::Required},  {"LF1", MarkerKind::Ignored},    {"LF2", MarkerKind::Ignored},
    {"LTH", MarkerKind::Ignored},    {"RSHO", MarkerKind::Required},  {"RELB", MarkerKind::Required},
    {"RILB", MarkerKind::Optional},  {"RWRE", MarkerKind::Optional},  {"RWRI", MarkerKind::Optional},
    {"RFIN", MarkerKind::Required},  {"RF1", MarkerKind::Ignored},    {"RF2", MarkerKind::Ignored},
    {"RTH", MarkerKind::Ignored},    {"LFWT", MarkerKind::Required},  {"LBWT", MarkerKind::Required},
    {"RBWT", MarkerKind::Required},  {"RFWT", MarkerKind::Required},  {"LHP", MarkerKind::Ignored},
    {"RHP", MarkerKind::Ignored},    {"LKNE", MarkerKind::Required},  {"LKNI", MarkerKind::Optional},
    {"LANK", MarkerKind::Required},  {"LA2", MarkerKind::Ignored},    {"LHEL", MarkerKind::Optional},
    {"LMT5", MarkerKind::Optional},  {"LMTI", MarkerKind::Optional},  {"LTOE", MarkerKind::Required},
    {"RKNE", MarkerKind::Required},  {"RKNI", MarkerKind::Optional},  {"RANK", MarkerKind::Required},
    {"RA2", MarkerKind::Ignored},    {"RHEL", MarkerKind::Optional},  {"RMT5", MarkerKind::Optional},
    {"RMTI", MarkerKind::Optional},  {"RTOE", MarkerKind::Required},  {"RWRA", MarkerKind::Optional},
    {"RWRB", MarkerKind::Optional},  {"LWRA", MarkerKind::Optional},  {"LWRB", MarkerKind::Optional},
    {"LPRPT", MarkerKind::Optional}, {"LPRPM", MarkerKind::Optional}, {"LPRPB", MarkerKind::Optional},
    {"RPRPT", MarkerKind::Optional}, {"RPRPM", MarkerKind::Optional}, {"RPRPB", MarkerKind::Optional},
    {"MPRPT", MarkerKind::Optional}, {"MPRPM", MarkerKind::Optional}, {"MPRPB", MarkerKind::Optional},
}};

// Compares whole names, upper and lower case being different: "C7" gives 5, "c7" gives -1. Names
// of a user's own must be turned into standard ones before.
int FindStandardMarker(std::string_view name) {
    const auto found = std::find_if(StandardMarkers.begin(), StandardMarkers.end(),
                                    [&](const StandardMarker& marker) { return marker.name == name; });
    return found == StandardMarkers.end() ? -1 : int(found - StandardMarkers.begin());
}

// The answers are taken once, so they don't follow a capture that changes later. The order matters
// at the end, where wristPairs depends on outerWrists.
MarkerGroups::MarkerGroups(const Capture& capture) {
    using namespace marker;
    // A group counts only when both sides have the marker: with LKNI but no RKNI, knees is false.
    const auto hasBoth = [&](int left, int right) {
        return capture.HasMarker(left) && capture.HasMarker(right);
    };
    elbows = hasBoth(LILB, RILB);
    knees = hasBoth(LKNI, RKNI);
    heels = hasBoth(LHEL, RHEL);
    fifthMetatarsals = hasBoth(LMT5, RMT5);
    innerMetatarsals = hasBoth(LMTI, RMTI);
    sacrum = capture.HasMarker(SACR);
    // One side is enough here, unlike in the groups above, and switches both wrists to the other
    // names.
    outerWrists = capture.HasMarker(LWRE) || capture.HasMarker(RWRE);
    // The condition covers all that follows it: with outer wrists only LWRI and RWRI are asked
    // for, otherwise all four of LWRA, RWRA, LWRB and RWRB must be there. A capture with LWRE and
    // these four, but without LWRI, has no pairs.
    wristPairs = outerWrists ? hasBoth(LWRI, RWRI) : hasBoth(LWRA, RWRA) && hasBoth(LWRB, RWRB);
}

// Finds the row of the part and link and adapts a copy of it to the capture's wrists. The ids
// aren't checked against the capture: optional markers such as LILB are listed even if it lacks
// them, so callers have to ask for each.
std::vector<int> LinkMarkers(const Capture& capture, int part, int link) {
    using namespace marker;
    struct Row {
        int part, link;
        std::vector<int> markers;
    };
    // Built on the first call and shared by later ones. A pair of part and link should occur once,
    // as the search stops at the first match.
    static const std::vector<Row> table = {
        {part::LeftArm, 0, {LSHO, CLAV, C7}},          {part::LeftArm, 1, {LSHO, LELB, LILB}},
        {part::LeftArm, 2, {LELB, LILB, LWRB, LWRA}},  {part::LeftArm, 3, {LWRB, LWRA, LFIN}},
        {part::RightArm, 0, {RSHO, CLAV, C7}},         {part::RightArm, 1, {RSHO, RELB, RILB}},
        {part::RightArm, 2, {RELB, RILB, RWRA, RWRB}}, {part::RightArm, 3, {RWRA, RWRB, RFIN}},
        {part::LeftLeg, 0, {LKNE, LKNI, LFWT, LBWT}},  {part::LeftLeg, 1, {LKNE, LKNI, LANK, LHEL}},
        {part::LeftLeg, 2, {LHEL, LMT5, LMTI, LTOE}},  {part::RightLeg, 0, {RKNE, RKNI, RFWT, RBWT}},
        {part::RightLeg, 1, {RKNE, RKNI, RANK, RHEL}}, {part::RightLeg, 2, {RHEL, RMT5, RMTI, RTOE}},
        {part::Head, 0, {LFHD, LBHD, RBHD, RFHD}},     {part::Pelvis, 0, {LFWT, LBWT, RBWT, RFWT}},
        {part::Vertical, 0, {LFWT, LBWT, RBWT, RFWT}}, {part::Horizontal, 0, {LFWT, LBWT, RBWT, RFWT}},
        {part::Turn, 0, {LFWT, LBWT, RBWT, RFWT}},     {part::Neck, 0, {C7}},
    };
    const auto row = std::find_if(table.begin(), table.end(),
                                  [&](const Row& r) { return r.part == part && r.link == link; });
    // Not an error: nodes without a row, such as link 1 of the head, simply have no markers.
    if (row == table.end()) return {};
    // A copy, since the renaming below must not reach the shared table.
    std::vector<int> markers = row->markers;
    if (MarkerGroups(capture).outerWrists) {
        // Each marker is replaced where it stands, so the order of the row is kept: link 2 of the
        // left arm goes from LELB, LILB, LWRB, LWRA to LELB, LILB, LWRI, LWRE. No new name is also
        // an old one, so the four replacements can't affect each other.
        constexpr std::array<int, 2> renamed[] = {{LWRA, LWRE}, {LWRB, LWRI}, {RWRA, RWRE}, {RWRB, RWRI}};
        for (const auto& [from, to] : renamed) std::replace(markers.begin(), markers.end(), from, to);
    }
    return markers;
}

// The position of a name is also its index in UserNames::joints, so both must keep the same order:
// "Neck" is 35 in either. The array is static, which keeps the returned reference valid until the
// program ends.
const std::array<std::string_view, kStandardJointCount>& StandardJointNames() {
    static constexpr std::array<std::string_view, kStandardJointCount> names = {
        "Hips",          "LeftHip",      "LeftUpLeg",     "RightHip",     "RightUpLeg",   "LeftKnee",
        "LeftLowLeg",    "RightKnee",    "RightLowLeg",   "LeftAnkle",    "LeftFoot",     "RightAnkle",
        "RightFoot",     "LeftCollar",   "RightCollar",   "LeftShoulder", "LeftUpArm",    "RightShoulder",
        "RightUpArm",    "LeftElbow",    "LeftLowArm",    "RightElbow",   "RightLowArm",  "LeftWrist",
        "LeftHand",      "RightWrist",   "RightHand",     "Chest",        "Chest2",       "Chest3",
        "Chest4",        "Chest5",       "Chest6",        "Chest7",       "Chest8",       "Neck",
        "Head",          "LeftToe",      "RightToe",      "LeftFinger0",  "RightFinger0", "LeftFinger01",
        "RightFinger01", "LeftFinger02", "RightFinger02", "LeftFinger1",  "RightFinger1", "LeftFinger11",
        "RightFinger11", "LeftFinger12", "RightFinger12", "LeftFinger2",  "RightFinger2", "LeftFinger21",
        "RightFinger21", "LeftFinger22", "RightFinger22", "LeftFinger3",  "RightFinger3", "LeftFinger31",
        "RightFinger31", "LeftFinger32", "RightFinger32", "LeftFinger4",  "RightFinger4", "LeftFinger41",
        "RightFinger41", "LeftFinger42", "RightFinger42"};
    return names;
}

}  // namespace kavel
