// Whether the selection can be keyed at the current time. Buttons and actions ask the same questions.
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/chosen_com_tracks.h"
#include "kavel/keytools/key_info_selection.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

bool IsCentreAloneWithoutTracks(KavMaster& master) {
    Interface* host = GetCOREInterface();
    return host->SelectedCount() == 1 && !comTrackSelection.trackMask &&
           host->SelectedNode(0) == master.GetNode(part::Horizontal, 0);
}

bool HasCentreKeyAt(const SkeletonRecord& record, int t) {
    bool any = false;
    ForEachChosenCOMTrack([&](int part) { any |= GetPartKeyTrack(record, part)->HasKeyAtTime(t); });
    return any;
}

}  // namespace

void KavMaster::GetKeyButtonStates(int& maySet, int& mayUpdate, int& third, bool skipComCheck,
                                   bool checkRetarget) {
    maySet = mayUpdate = third = 0;
    if (!records.record) return;
    const SkeletonRecord& record = *records.record;
    if (IsDrivenByMotionFlow() || record.figureMode || record.talentFigMode ||
        (record.layerBelow && !record.layerActive) || IsBaseWithLayersAndSwitches() ||
        IsTwistLinkId(keyInfoSelection.selectedPart) || (checkRetarget && IsRetargetedLimbSelected()))
        return;
    const int now = GetCOREInterface()->GetTime();
    maySet = third = 1;
    if (!skipComCheck && IsCentreAloneWithoutTracks(*this)) maySet = 0;
    if (!record.freeForm && !record.layerBelow && record.footsteps.count > 0) {
        if (record.footsteps.HasInactiveFootsteps()) maySet = third = 0;
        int start = 0, end = 0;
        record.footsteps.GetTimeRange(&start, &end);
        if (now < 0 || now < start || now > end) maySet = 0;
    }
    mayUpdate = maySet && SelectionHasKeyAt(now);
}

bool KavMaster::SelectionHasKeyAt(int t) {
    if (!records.record) return false;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(host->SelectedNode(i), &part, &link) != this) continue;
        if (part == part::Horizontal) {
            if (HasCentreKeyAt(*records.record, t)) return true;
            continue;
        }
        if (!IsStandardPartId(part) && !IsXtraId(part)) continue;
        const KeyTrack* track = GetPartKeyTrack(*records.record, part);
        if (track && track->HasLinkKeyAtTime(t, GetLinkTrackMask(part, link))) return true;
    }
    return false;
}

bool KavMaster::IsLimbGroupSelected(int part) {
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(part, &limb, &digits)) return false;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int selected = 0, link = 0;
        if (GetMasterPartLink(host->SelectedNode(i), &selected, &link) == this &&
            (selected == limb || selected == digits))
            return true;
    }
    return false;
}

bool KavMaster::IsRetargetedLimbSelected() {
    if (!records.record || !records.record->layerBelow) return false;
    for (int limb : kLimbs)
        if (GetLimbRetargetState(limb) && IsLimbGroupSelected(limb)) return true;
    return false;
}

bool KavMaster::IsKeyToolActionEnabled(int action) {
    enum { EXTRA_TRACKS = 40165, MANIPULATE, MULTIPLE_KEYS, MIRROR, CLEAR_SELECTED, CLEAR_ALL };
    if (action < EXTRA_TRACKS || action > CLEAR_ALL) return true;
    if (IsBaseWithLayersAndSwitches()) return false;
    return action != MIRROR || !IsUpperLayerActive();
}

}  // namespace kavel
