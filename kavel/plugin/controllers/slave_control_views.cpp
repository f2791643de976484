// How a node of the rig shows in the track view, as curves and in the viewports.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/rig_drawing.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int HIDDEN = 1, SHOWN = 0;
// One bit for each axis: x is 1, y is 2 and z is 4, which the masks in GetActiveAxes add up.
constexpr int ALL_AXES = 7;

// Its motion comes from clips, or the node has no keys of its own.
bool HasNoTrack(KavMaster* master, int part) {
    // The null test comes first, so callers may go on to use master when this says false.
    return !master || master->modes.mixerMode || IsDrivenByMotionFlow(*master) ||
           !(IsStandardPartId(part) || IsXtraId(part));
}

// One link stands for a part whose links are keyed together.
bool StandsForItsPart(const SkeletonRecord& record, int part, int link) {
    if (part == part::Pelvis || IsBodyTrackPartId(part) || IsPropPartId(part)) return true;
    // The head goes by the neck's setting, not by its own.
    if (part == part::Head) return GetSeparateTracks(record, part::Neck);
    int limb = 0, digits = 0;
    // limb is filled in by GetLimbGroupParts, which must therefore be asked first. A digit shows
    // its links when either its limb or the digit part itself has separate tracks; otherwise even
    // its link 0 doesn't stand for it.
    if (IsDigitPartId(part) && GetLimbGroupParts(part, &limb, &digits))
        return GetSeparateTracks(record, limb) || GetSeparateTracks(record, part);
    const bool hasSeparateTracks =
        (IsLimbPartId(part) || IsChainPartId(part)) && GetSeparateTracks(record, part);
    return hasSeparateTracks || link == 0;
}

// Null for a layer as well as for a missing rig: the questions about curves below then answer no.
const SkeletonRecord* BaseRecord(const KavMaster* master) {
    const SkeletonRecord* record = master ? master->records.record : nullptr;
    return record && !record->layerBelow ? record : nullptr;
}

bool IsEuler(const SkeletonRecord& record, int part) {
    int order = 0;
    return GetPartRotationSettings(record, part, &order) == 1;
}

}  // namespace

// HasNoTrack has to be asked first, as it overrules the option to show everything and also covers
// a null master. A node that another link stands for still shows when its sub-anims are animated.
int KavSlaveControl::HideFromTrackView() {
    if (HasNoTrack(master, part)) return HIDDEN;
    if (IsWorkbenchOpen() || subAnimOptions.showAllTracksInTV) return SHOWN;
    const SkeletonRecord* record = master->records.record;
    if (record && StandsForItsPart(*record, part, link)) return SHOWN;
    return subAnims && subAnims->IsAnimated() ? SHOWN : HIDDEN;
}

int KavSlaveControl::HideFromTrackBar() {
    return HasNoTrack(master, part) || !master->GetShowKavelInTrackBar() ? HIDDEN : SHOWN;
}

int KavSlaveControl::TrackParamsKind() {
    constexpr int WHOLE_TRACK = 2;
    return WHOLE_TRACK;
}

void KavSlaveControl::EditTrackParams(int, ParamDimension*, const char* name, HWND window, IObjParam* host,
                                      unsigned) {
    TVKeyInfo::Open(*this, name, window, host);
}

bool KavSlaveControl::UsesEulerCurves() {
    const SkeletonRecord* record = BaseRecord(master);
    return record && !IsToesPartId(part) && IsEuler(*record, part);
}

// An Xtra part has position curves on its first link alone. The two body tracks have them with any
// rotation setting but 0, a wider test than IsEuler, which asks for 1.
bool KavSlaveControl::HasPositionCurves() {
    const SkeletonRecord* record = BaseRecord(master);
    if (!record) return false;
    if (IsXtraId(part)) return link == 0;
    int order = 0;
    return (part == part::Vertical || part == part::Horizontal) &&
           GetPartRotationSettings(*record, part, &order) != 0;
}

bool KavSlaveControl::IsEulerHandFootLink() {
    const SkeletonRecord* record = BaseRecord(master);
    return record && IsLimbPartId(part) && IsEuler(*record, part) &&
           GetPartLinkRole(*record, part, link) == EndLink;
}

int KavSlaveControl::GetActiveAxes(bool positional) {
    constexpr int X_Y = 3, Y_Z = 6, ONLY_Z = 4;
    if (positional) return part == part::Vertical ? ONLY_Z : part == part::Horizontal ? X_Y : ALL_AXES;
    if (!master || !master->records.record) return ALL_AXES;
    const SkeletonRecord& record = *master->records.record;
    if (IsToesPartId(part)) {
        // The links of the toes are counted in one row: with three links to a toe, links 0, 3 and
        // 6 begin a toe and have all axes, the others only z. The test for a positive count keeps
        // the remainder from dividing by zero.
        const int perToe = GetLinkCount(record, part);
        return perToe > 0 && link % perToe != 0 ? ONLY_Z : ALL_AXES;
    }
    if (!IsLimbPartId(part)) return ALL_AXES;
    if (link == 0 && IsArmGroupPartId(part)) return Y_Z;
    const LinkRole role = GetPartLinkRole(record, part, link);
    return role == LowerLink || role == HorseLink ? ONLY_Z : ALL_AXES;
}

int KavSlaveControl::Display(int t, INode* node, ViewExp* view, unsigned flags) {
    if (!master || !(IsStandardPartId(part) || IsXtraId(part))) return 0;
    constexpr int FOOT = 2;
    // DrawRigExtras is called just from the pelvis, the head and the links that end a limb or an
    // Xtra part, so that it isn't repeated for the links in between.
    const bool isEnd = (IsXtraId(part) && link == GetPartLinkCount(*master, part) - 1) ||
                       part == part::Pelvis || part == part::Head ||
                       (IsLimbPartId(part) && link == (IsLegGroupPartId(part) ? FOOT : kHandLink));
    int drawn = isEnd ? DrawRigExtras(*master, t, view, flags) : 0;
    if (master->GetNode(part, link)) {
        drawn |= DrawNodeExtras(*master, part, link, t, node, view, flags, false, nullptr);
        drawn |= DrawNodeMarkers(*master, part, link, t, view, flags);
    }
    if (!IsDrivenByMotionFlow(*master)) {
        if (IsDigitPartId(part) && link == 0)
            drawn |= DrawLimbPivotMarker(*master, part, t, node, view, flags);
        DisplayPivotMarkers(*this, t, node, view, false);
    }
    // The label is drawn last but whatever was drawn before, and when it shows, the answer is a
    // plain 1 in place of what drawn has gathered.
    return DrawLegStateLabel(*master, part, link, view, nullptr) ? 1 : drawn;
}

void KavSlaveControl::GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) {
    if (!master) return;
    GetNodeWorldBox(*master, part, link, t, node, view, box);
    GetPivotMarkersBox(*this, box);
}

}  // namespace kavel
