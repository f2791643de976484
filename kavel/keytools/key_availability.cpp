// Whether the selection can be keyed at the current time. Buttons and actions ask the same questions.
#include "kavel/keytools/key_availability.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/resources.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The centre's keys go to its chosen tracks, so with an empty mask and nothing else selected there
// is nothing to set.
bool IsCentreAloneWithoutTracks(KavMaster& rig) {
    Interface* host = GetCOREInterface();
    return host->SelectedCount() == 1 && !comTrackSelection.trackMask &&
           host->SelectedNode(0) == rig.GetNode(part::Horizontal, 0);
}

// One chosen track with a key at exactly t is enough. With no track chosen the answer is false.
bool HasCentreKeyAt(const SkeletonRecord& record, int t) {
    bool any = false;
    ForEachChosenCOMTrack([&](int part) { any |= GetPartKeyTrack(record, part)->HasKeyAtTime(t); });
    return any;
}

// A selected digit counts for its limb and the other way round. Comparing the owner with this rig
// leaves out nodes of other rigs.
bool IsLimbGroupSelected(KavMaster& rig, int part) {
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(part, &limb, &digits)) return false;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int selected = 0, link = 0;
        if (GetMasterPartLink(host->SelectedNode(i), &selected, &link) == &rig &&
            (selected == limb || selected == digits))
            return true;
    }
    return false;
}

// Retargeting matters only on a layer, so a rig without one below answers false at once.
bool IsRetargetedLimbSelected(KavMaster& rig) {
    if (!rig.records.record || !rig.records.record->layerBelow) return false;
    for (int limb : kLimbs)
        if (rig.GetLimbRetargetState(limb) && IsLimbGroupSelected(rig, limb)) return true;
    return false;
}

bool SelectionHasKeyAt(KavMaster& rig, int t) {
    if (!rig.records.record) return false;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(host->SelectedNode(i), &part, &link) != &rig) continue;
        // The centre's node stands for several tracks, so the chosen ones are asked instead of a
        // link mask.
        if (part == part::Horizontal) {
            if (HasCentreKeyAt(*rig.records.record, t)) return true;
            continue;
        }
        if (!IsStandardPartId(part) && !IsXtraId(part)) continue;
        const KeyTrack* track = GetPartKeyTrack(*rig.records.record, part);
        // The link mask makes sure that, where links are keyed separately, a key of some other
        // link of the part doesn't count.
        if (track && track->HasLinkKeyAtTime(t, GetLinkTrackMask(rig, part, link))) return true;
    }
    return false;
}

}  // namespace

// All three results start at 0, so each early return leaves every command off.
void GetKeyButtonStates(KavMaster& rig, int& maySet, int& mayUpdate, int& third) {
    maySet = mayUpdate = third = 0;
    if (!rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    if (IsDrivenByMotionFlow(rig) || record.figureMode || record.talentFigMode ||
        (record.layerBelow && !record.layerActive) || rig.IsBaseWithLayersAndSwitches() ||
        IsTwistLinkId(keyInfoSelection.selectedPart) || IsRetargetedLimbSelected(rig))
        return;
    const int now = GetCOREInterface()->GetTime();
    maySet = third = 1;
    if (IsCentreAloneWithoutTracks(rig)) maySet = 0;
    // Footsteps limit keying in time, both ends included. With a range of 100 to 400, time 400 is
    // allowed, while time 50 clears maySet and leaves third at 1. Inactive footsteps clear both.
    if (!record.freeForm && !record.layerBelow && record.footsteps.count > 0) {
        if (record.footsteps.HasInactiveFootsteps()) maySet = third = 0;
        int start = 0, end = 0;
        record.footsteps.GetTimeRange(&start, &end);
        if (now < 0 || now < start || now > end) maySet = 0;
    }
    // An update needs everything that setting needs and also a key at this very time.
    mayUpdate = maySet && SelectionHasKeyAt(rig, now);
}

bool IsKeyToolActionEnabled(KavMaster& rig, int action) {
    // Actions outside this run of numbers are not judged here and count as enabled. The test
    // relies on the order of the action numbers from ExtraTracks to ClearAll.
    if (action < rig_actions::ExtraTracks || action > rig_actions::ClearAll) return true;
    return !rig.IsBaseWithLayersAndSwitches() && !(action == rig_actions::Mirror && rig.IsUpperLayerActive());
}

}  // namespace kavel
