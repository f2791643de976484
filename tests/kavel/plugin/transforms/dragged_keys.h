// A rig whose keys are dragged in time.
#pragma once

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

constexpr int FRAME = 160;

class DragEnd : public RigTest {
  protected:
    // As the track view drags a key: inside a hold, which stays open until the end of the cycle.
    void DragKey(int part, int key, int time) {
        auto* control = GetPartController(*rig, part, 0);
        theHold.Begin();
        SaveUndo(*rig, 0);
        GetPartKeyTrack(*rig->records.record, part)->SetKeyTime(key, time);
        control->timesEdited = rig->edits.linksSynced = 1;
        control->MouseCycleCompleted(core->GetTime());
        theHold.Accept("Move Keys");
    }
    SkeletonRecord& MakeGait(Gait gait, int footsteps) {
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, gait, footsteps);
        GenerateFootstepAnimation(record);
        rig->evaluation.evalValid = 0;
        return record;
    }
    // On footsteps as the panel makes them, which are no longer selected.
    const SkeletonRecord& Walk() {
        rig = &MakeRig();
        MultFprintParams row = *GetMultFprintParams(Walking);
        row.numFootsteps = 6;
        rig->AddMultipleFootprints(row);
        rig->NewFootprintKeys();
        rig->records.record->footsteps.ClearSelection();
        return *rig->records.record;
    }
    void DragLegKey(int time, int by) {
        KavSlaveControl* leg = GetPartController(*rig, part::RightLeg, 0);
        for (int i = 0; i < leg->NumKeys(); ++i) leg->SelectKey(i, leg->GetKeyTime(i) == time);
        HostUser::DragKeys(leg, {by});
    }
    const KeyTrack& Track(int part) { return *GetPartKeyTrack(*rig->records.record, part); }
    KavMaster* rig = nullptr;
};

}  // namespace kavel
