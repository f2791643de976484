/*
 * Computes tangents of edited keys anew, then drops the rig's remembered pose and tells the link's
 * control, in this order, so that whoever is told finds the new motion. The function for selected
 * keys goes through the one for a single key, once for each.
 */
#include "kavel/plugin/keying/key_tangent_refresh.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/shown_pose.h"

namespace kavel {

bool RecomputeKeyTangentsAndRefresh(KavMaster& rig, int part, int link, int key, TangentSides sides) {
    const KeyTrack* track = rig.records.record ? GetPartKeyTrack(*rig.records.record, part) : nullptr;
    // The track is null without a record too, so the record is used only after this test. The
    // range from key to key is that one key.
    if (!track || key < 0 || key >= track->GetNumKeys() ||
        !RecomputeKeyTangentsInRange(*rig.records.record, part, link, key, key, sides, false))
        return false;
    ForgetPose(rig);
    Control* control = GetPartController(rig, part, link);
    TellChanged(control);
    // The tangents are changed even where this is false for want of a control.
    return control != nullptr;
}

bool RecomputeSelectedKeyTangents(KavMaster& rig, int part, int link) {
    const KeyTrack* track = rig.records.record ? GetPartKeyTrack(*rig.records.record, part) : nullptr;
    if (!track) return false;
    // Selection is kept by link track, while tangents are computed by link.
    const int linkTrack = GetLinkTrackIndex(rig, part, link, 1);
    bool result = false;
    for (int key = 0; key < track->GetNumKeys(); ++key) {
        if (track->IsKeySelected(key, linkTrack))
            result = RecomputeKeyTangentsAndRefresh(rig, part, link, key, TangentSides::Both);
    }
    // Each selected key overwrites the answer, and with none it stays false.
    return result;
}

}  // namespace kavel
