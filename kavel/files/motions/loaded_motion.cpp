/*
 * Completes a motion after its numbers are in memory: it fills link tracks, decides whether a
 * scene record holds motion, derives leg data from footsteps and poses the rig again. Several
 * steps branch on the global fileReading.FileVersion, so they have to run while it still tells the
 * version of the data at hand.
 */
#include "kavel/files/motions/loaded_motion.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/shown_pose.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kLinkTracksVersion = 15;

}  // namespace

void ResetFileVersionForSceneLoad() {
    fileReading.FileVersion = 0;
    fileReading.FileIsOlder = 0;
    fileReading.FrameRateConversion = 0;
}

bool FinishSceneLoad(SkeletonRecord& record) {
    SyncLinkTrackCounts(record);
    // Has to come before FileVersion is set to the newest, because it treats separate tracks by
    // the version that was read.
    const bool hasKeys = AddKeysToAllLinkTracks(record);
    fileReading.FileVersion = kNewestFileVersion;
    // Keys without footsteps are a motion too, and freeForm stays as it was read. In the other
    // cases it is cleared.
    if (record.footsteps.count == 0 && RecordHasKeys(record)) return true;
    record.freeForm = 0;
    return record.footsteps.count > 0 && hasKeys;
}

void DeriveFromFootsteps(SkeletonRecord& record, const std::function<void()>& derive) {
    // Taken before derive runs, which may rewrite the leg keys.
    const SharedList<LimbKeyRecord> read[2] = {record.legs[0].keys.records, record.legs[1].keys.records};
    derive();
    // Legs of older files keep all that derive gave them.
    if (fileReading.FileVersion < kNewestFileVersion) return;
    for (int i = 0; i < 2; ++i) {
        SharedList<LimbKeyRecord>& keys = record.legs[i].keys.records;
        const SharedList<LimbKeyRecord> derived = std::exchange(keys, read[i]);
        // Keys are paired by index, and derive may have changed their number: with 5 read and 4
        // derived, keys 0 to 3 take the two fields and key 4 stays as read.
        for (size_t k = 0; k < std::min(derived.size(), keys.size()); ++k) {
            keys.Edit(k).footstepPoint = derived[k].footstepPoint;
            keys.Edit(k).keyedPosition = derived[k].keyedPosition;
        }
    }
}

bool AddKeysToAllLinkTracks(SkeletonRecord& record) {
    bool hasKeys = false;
    for (int id = -1; NextPartId(record, id);) {
        KeyTrack* track = GetPartKeyTrack(record, id);
        if (!track || track->keys.empty()) continue;
        // A version 14 track marked as separate still gets its keys on all link tracks; from
        // version 15 on it is left alone.
        if (track->separateTracks && fileReading.FileVersion >= kLinkTracksVersion) continue;
        for (int i = 0; i < track->GetNumKeys(); ++i) track->AddKeyToAllLinkTracks(i);
        hasKeys = true;
    }
    return hasKeys;
}

bool RecordHasKeys(const SkeletonRecord& record) {
    for (int id = -1; NextPartId(record, id);) {
        const KeyTrack* track = GetPartKeyTrack(record, id);
        if (track && !track->keys.empty()) return true;
    }
    return false;
}

void AfterMotionLoadUpdate(KavMaster& master) {
    if (!master.records.record) return;
    SkeletonRecord& record = *master.records.record;
    // The pelvis comes first, then the limbs, then the whole body.
    if (!record.pelvisKeys.records.empty())
        EvaluatePelvisKeys(record, 0);
    else
        UpdateHipAttachPoints(record);  // it stands as it was filed
    for (LimbRecord& arm : record.Arms()) LimbForwardKinematics(arm);
    for (LimbRecord& leg : record.Legs()) LimbForwardKinematics(leg);
    RunForwardKinematics(record, true);
    ForgetPose(master);
    // Comes last, so that dependents that ask for the pose at once don't meet a half-updated rig.
    master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

}  // namespace kavel
