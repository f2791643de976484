/*
 * Keys and footsteps are matched here in both directions: steps take their times from runs of held
 * leg keys, and keys are told the phases the feet have at their times. Where the body starts or
 * ceases to be carried, missing height keys are added, with the rig switched to free form just
 * while each is made. Rebuilding steps for a leg that follows an object reads the phases stored in
 * its keys, so these must be current by then.
 */
#include "kavel/engine/gait/footstep_keys.h"

#include <utility>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/part_key_change.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// As long as it lives the rig counts as animated by keys alone.
class FreeFormScope {
  public:
    // The former values are kept, not assumed to be 0, so a scope inside another one leaves the
    // flags as the outer one set them.
    explicit FreeFormScope(SkeletonRecord& record)
        : record_(record), freeForm_(record.freeForm), allFreeForm_(record.footsteps.allFreeForm) {
        record_.freeForm = record_.footsteps.allFreeForm = 1;
    }
    ~FreeFormScope() {
        record_.freeForm = freeForm_;
        record_.footsteps.allFreeForm = allFreeForm_;
    }
    // A copy would put the flags back a second time, at the end of its own life.
    FreeFormScope(const FreeFormScope&) = delete;
    FreeFormScope& operator=(const FreeFormScope&) = delete;

  private:
    SkeletonRecord& record_;
    int freeForm_;
    int allFreeForm_;
};

// It follows gravity as much as the keys around it: a body that is posed there would fly off.
void SetVerticalKey(SkeletonRecord& record, int time) {
    // The posture at this time has to be there first, as the key is made from it.
    EvaluatePosture(record, time);
    // The blend is kept only where keys exist already: a first key has none around it to take it
    // from. The flag is global, so its former value is put back right after the key is made.
    const int kept = std::exchange(KeepVerticalBlendOnKey, !record.verticalKeys.records.empty());
    ChangePartKey(record, part::Vertical, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part::Vertical));
    KeepVerticalBlendOnKey = kept;
    const int key = record.verticalKeys.track->FindKeyAtOrBeforeTime(time);
    UpdateVerticalKeyHeights(record, key, key);  // else it would count as one of an upright body
}

// One foot touches down, and the other one does so too, leaves the ground or is off it.
bool IsGroundBoundary(int a, int b) {
    // If the other foot is on the ground already, it carries the body and the landing needs no
    // key.
    return (a == TouchDown && b != OnGround) || (b == TouchDown && a != OnGround);
}

// One foot lifts off, and the other one does so too or is off the ground.
bool IsLiftBoundary(int a, int b) {
    // The comparison relies on the order of the phases: from LiftOff on, a foot is leaving the
    // ground or off it.
    return (a == LiftOff && b >= LiftOff) || (b == LiftOff && a >= LiftOff);
}

}  // namespace

// Held keys at 0 and 10, a free one at 20, a held one at 30, a free one at 40 and held ones at 50
// and 60 give two steps, 0 to 10 and 50 to 60. The single key at 30 spans no time and makes none.
bool RebuildSideStepsFromLegKeys(StepList& steps, const LimbKeyList& legKeys, bool followsObject) {
    if (steps.size() < 2) return false;
    StepList found;
    bool held = false;
    for (size_t i = 0; i < legKeys.records.size(); ++i) {
        const LimbKeyRecord& key = legKeys.records[i];
        const int time = legKeys.track->keys[i].time;
        const bool holds = IsHeld(key) || (followsObject && key.footstepPhase < InAir);
        if (holds && held) {
            // Each further held key in the run stretches the step to its own time, so the last one
            // decides.
            found.back().duration = time - found.back().start;
        } else if (holds) {
            // A run of one key is known as such only when the next run begins; the last run is
            // checked after the loop.
            if (!found.empty() && found.back().duration == 0) found.pop_back();
            found.push_back({time, 0, 0});
        }
        held = holds;
    }
    if (!found.empty() && found.back().duration == 0) found.pop_back();

    bool changed = found.size() != steps.size();
    // Only times are written, so whatever else an entry holds stays with its index, not with its
    // time. Without any run of two held keys the list ends up empty.
    steps.resize(found.size());
    for (size_t i = 0; i < found.size(); ++i) {
        changed |= steps[i].start != found[i].start || steps[i].duration != found[i].duration;
        steps[i].start = found[i].start;
        steps[i].duration = found[i].duration;
    }
    return changed;
}

bool SetVerticalKeysAtStepBoundaries(SkeletonRecord& record) {
    bool keyed = false;
    for (int side = 0; side < 2; ++side) {
        const StepList steps = record.footsteps.sideLists[side];
        for (const StepEntry& entry : steps) {
            // When both feet land at one time, the first side sets the key and the second finds it
            // there, so the height is keyed once.
            const auto isNewBoundary = [&](int time, bool (*isBoundary)(int, int)) {
                const FootprintTrack& track = record.footsteps;
                return isBoundary(track.GetPhaseAt(0, time), track.GetPhaseAt(1, time)) &&
                       !record.verticalKeys.track->HasKeyAtTime(time);
            };
            if (isNewBoundary(entry.start, IsGroundBoundary)) {
                // The scope opens after the phases were asked for and closes before the step's end
                // is looked at, so both questions meet the rig's own flags.
                const FreeFormScope freeForm(record);
                SetVerticalKey(record, entry.start);
                keyed = true;
            }
            if (isNewBoundary(entry.End(), IsLiftBoundary)) {
                const FreeFormScope freeForm(record);  // where it flew before, it stands now
                SetVerticalKey(record, entry.End());
                keyed = true;
            }
        }
    }
    return keyed;
}

// Records and track keys are matched by index, so both lists must be in the same order. A leg key
// takes the phase of its own foot, a vertical key those of both, and the marks are updated last,
// when all phases are in place.
void UpdateKeyFootstepPhases(SkeletonRecord& record) {
    const FootprintTrack& track = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& keys = record.legs[side].keys;
        for (size_t i = 0; i < keys.records.size(); ++i)
            keys.records.Edit(i).footstepPhase = track.GetPhaseAt(side, keys.track->keys[i].time);
    }
    VerticalKeyList& keys = record.verticalKeys;
    for (size_t i = 0; i < keys.records.size(); ++i)
        for (int side = 0; side < 2; ++side)
            keys.records.Edit(i).phase[side] = track.GetPhaseAt(side, keys.track->keys[i].time);
    UpdateVerticalKeyMarks(keys);
}

}  // namespace kavel
