// The markers that a performer wears, by their names in marker files, and the joints of a recorded skeleton.
#pragma once

#include <array>
#include <string_view>
#include <vector>

namespace kavel {

struct Capture;

constexpr int kMarkerCount = 63;

// In the order of their ids.
namespace marker {
// clang-format off
enum Id : int {
    LFHD, LBHD, RBHD, RFHD, CHN, C7, T10, SACR, CLAV, STRN,
    LSHO, LELB, LILB, LWRE, LWRI, LFIN, LF1, LF2, LTH,
    RSHO, RELB, RILB, RWRE, RWRI, RFIN, RF1, RF2, RTH,
    LFWT, LBWT, RBWT, RFWT, LHP, RHP,
    LKNE, LKNI, LANK, LA2, LHEL, LMT5, LMTI, LTOE,
    RKNE, RKNI, RANK, RA2, RHEL, RMT5, RMTI, RTOE,
    RWRA, RWRB, LWRA, LWRB,
    LPRPT, LPRPM, LPRPB, RPRPT, RPRPM, RPRPB, MPRPT, MPRPM, MPRPB
};
// clang-format on
}  // namespace marker

enum class MarkerKind { Required, Optional, Ignored };
struct StandardMarker {
    std::string_view name;
    MarkerKind kind;
};
extern const std::array<StandardMarker, kMarkerCount> StandardMarkers;  // by id

int FindStandardMarker(std::string_view name);  // -1: none

// Which of the optional markers a capture has on both sides.
struct MarkerGroups {
    explicit MarkerGroups(const Capture& capture);

    bool elbows, knees, heels, fifthMetatarsals, innerMetatarsals, sacrum;
    bool outerWrists;  // on either side: wrists are LWRE and RWRE then
    bool wristPairs;   // a second marker on each wrist
};

// The markers that are worn on a node of the rig, at most four. The wrists follow the capture.
std::vector<int> LinkMarkers(const Capture& capture, int part, int link);

// The joints by the names of joint-name files; a joint may go by two names.
constexpr int kStandardJointCount = 69;
const std::array<std::string_view, kStandardJointCount>& StandardJointNames();

}  // namespace kavel
