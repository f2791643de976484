// The path of the centre of mass bends at its selected keys: the rig goes on in another direction.
#include "kavel/keytools/path_bend.h"

#include <algorithm>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "platform/host/controllers/control.h"

namespace kavel {

// The path runs through the key half turned, so that it gets no corner there.
static void BendAtKey(SkeletonRecord& record, int key, float angle) {
    // Works on one key. The time is read first because both the rotation of the later motion and
    // the carried positions start from it.
    const int time = record.horizontalKeys.track->keys[key].time;
    RotateMotionAfter(record.horizontalKeys, record.turnKeys, time, angle);
    // Turns about the key's own place, so the origin makes up for what the turn moves. If centre
    // (10, 5, 0) turns to (0, 5, 10), the origin becomes (10, 0, -10) and the sum is (10, 5, 0)
    // again. Axis 1 gets no offset. A record with a layer below skips this.
    if (!record.layerBelow) {
        const Point centre = record.horizontalKeys.records[key].position;
        Matrix turn = EulerToMatrixReversed(angle, 0, 0);
        const Point turned = turn * centre;
        for (int axis : {0, 2}) turn.origin[axis] = centre[axis] - turned[axis];
        TakeAlong(record, turn, time);
    }
    const Matrix half = EulerToMatrixReversed(angle / 2, 0, 0);
    for (int turned : {key, key + 1}) TurnPathTangents(record, half, turned);
}

// A rig without a record counts as having no selected key.
bool HasSelectedPathKeys(const KavMaster& rig) {
    return rig.records.record &&
           std::ranges::any_of(rig.records.record->horizontalKeys.track->keys, &Key::selected);
}

void BendHorizontalKeys(KavMaster& rig, float angle) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    const SharedList<Key>& keys = record.horizontalKeys.track->keys;
    bool any = false;
    // Walks runs of neighbouring selected keys; end is the first key after the run. With keys 1 to
    // 3 of 5 selected and an angle of 90, the run is [1, 4) and each key bends by 30, so the path
    // beyond has turned by 90 in all. An unselected key gives an empty run, end == first, and the
    // walk just steps over it.
    for (size_t first = 0, end = 0; first < keys.size(); first = end + 1) {
        // Neighbours share the angle.
        for (end = first; end < keys.size() && keys[end].selected;) ++end;
        for (size_t i = first; i < end; ++i) BendAtKey(record, int(i), angle / float(end - first));
        any |= end > first;
    }
    if (!any) return;
    // Done once after all runs, since each bend changes the motion behind it.
    RefreshKeyAngles(record.turnKeys, kNoNewKeys);
    for (int track : {part::Horizontal, part::Turn}) RecomputePartTangents(record, track, false);

    TellRigChanged(rig, RigChange::Motion);
    Interface* host = GetCOREInterface();
    host->Redraw(host->GetTime(), Interface::REDRAW_CHANGE_ENDED, GetNodeControl(rig, part::Footprints, 0));
}

// Complements BendHorizontalKeys, which leaves the body keys alone: outside free form they are
// brought after the path here, before the posture is chosen again and shown.
void FinishPathBend(KavMaster& rig) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    if (!record.freeForm) FollowBodyKeys(record);
    SelectPostureSource(rig, GetCOREInterface()->GetTime());
    TellRigChanged(rig, RigChange::Motion);
    RedrawNow();
}

}  // namespace kavel
