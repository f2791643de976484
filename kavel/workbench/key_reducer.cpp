/*
 * Thins out the keys of the chosen tracks, or with mode 1 sets one in every frame. To reduce, Run
 * splits the tracks by rig and ReduceRig sorts each rig's tracks into body groups and appendages.
 * It keys a copy of the rig in every frame, and ReduceRigKeys works from that copy on the rig's
 * own keys. SettleFilteredRig comes last, once all parts have changed. Everything happens within
 * one hold, which AcceptUndo closes.
 */
#include "kavel/workbench/key_reducer.h"

#include <algorithm>
#include <set>
#include <string>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/resources.h"
#include "kavel/mocap/key_reduction.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/workbench/filters.h"
#include "kavel/workbench/full_motion.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/sample_arrays.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_settings.h"
#include "platform/host/base/cstr.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// The group that is reduced with a part; None for what has none.
CapturePart GroupOf(int part) {
    // All never stands for a single part here, so it can serve as the mark for no group.
    constexpr CapturePart None = CapturePart::All;
    int link;
    // A twist link counts as its limb: the call overwrites `part` with the limb's id before the
    // switch. `link` is only there to receive the second value.
    if (IsTwistLinkId(part)) GetTwistLinkLimb(part, &part, &link);
    switch (part) {
        case part::Horizontal: return CapturePart::Horizontal;
        case part::Vertical: return CapturePart::Vertical;
        case part::Turn: return CapturePart::Rotation;
        case part::Pelvis: return CapturePart::Pelvis;
        case part::Spine: return CapturePart::Spine;
        case part::Head:
        case part::Neck: return CapturePart::Neck;
        case part::LeftArm:
        case part::LeftFingers: return CapturePart::LeftArm;
        case part::RightArm:
        case part::RightFingers: return CapturePart::RightArm;
        case part::LeftLeg:
        case part::LeftToes: return CapturePart::LeftLeg;
        case part::RightLeg:
        case part::RightToes: return CapturePart::RightLeg;
        default: return None;
    }
}

bool IsAppendage(int part) {
    return IsXtraId(part) || part == part::Tail || part == part::Pony1 || part == part::Pony2 ||
           IsPropPartId(part);
}

// Once for a run, and only while the workbench is open.
void WarnOfSeparateTracks() {
    if (!IsWorkbenchOpen() || !workbenchSettings.AWB_ShowBadKeyReduceDlg) return;
    const std::string text = std::string(LoadResourceCStr(text::LinkTracksLeftAlone).Data()) + "\n" +
                             LoadResourceCStr(text::ShowWarningAgain).Data();
    const int answer =
        MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(text::Filter).Data(),
                   MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2);
    // No is the default button and clears the setting, so later calls return at the first check.
    workbenchSettings.AWB_ShowBadKeyReduceDlg = answer == IDYES;
}

}  // namespace

void KeyReducerFilter::Run(const std::vector<KavSlaveControl*>& tracks, const Interval* range) {
    if (tracks.empty() || (range && range->IsEmpty())) return;
    theHold.Begin();
    if (mode == 1) {
        for (KavSlaveControl* track : tracks) KeyEachFrame(*track, range);
    } else {
        std::vector<KavSlaveControl*> left = tracks;
        while (!left.empty()) {
            KavMaster* master = left.front()->master;
            const auto others = std::stable_partition(
                left.begin(), left.end(),
                [master](const KavSlaveControl* track) { return track->master == master; });
            // The partition is stable, so tracks keep their order: from A1, B1, A2 this takes A1
            // and A2 and leaves B1 for the next round. The copy must be made before the erase,
            // which invalidates these iterators.
            const std::vector<KavSlaveControl*> own(left.begin(), others);
            left.erase(left.begin(), others);
            // Permission is asked once for a rig, through its first track; a refusal skips that
            // rig alone.
            if (MayEditKeys(*own.front())) ReduceRig(*master, own, range);
        }
    }
    AcceptUndo(text::SetMultipleKeysUndo);
}

void KeyReducerFilter::ReduceRig(KavMaster& master, const std::vector<KavSlaveControl*>& tracks,
                                 const Interval* range) {
    // The groups start switched off, with filter 0. Those up to Rotation take the COM tolerance
    // and spacing, the others the general ones.
    KeyReduction groups[int(CapturePart::Count)];
    for (int i = 0; i < int(CapturePart::Count); ++i) {
        const bool isBody = i <= int(CapturePart::Rotation);
        groups[i] = {0, isBody ? COMTolerance : tolerance, isBody ? COMKeySpacing : keySpacing};
    }
    std::set<int> appendages;
    bool isAnySeparate = false;
    // Without a range every key counts, so only a track with no keys at all fails the test.
    const auto isInRange = [range](const Key& key) { return !range || range->InInterval(key.time); };
    for (const KavSlaveControl* track : tracks) {
        const NodeKeys keys(*track);
        // Separate tracks are left out but remembered for the warning. Where NodeKeys finds
        // nothing, both key tests are passed over and the part id alone decides.
        if (keys && keys.track->separateTracks) {
            isAnySeparate = true;
        } else if (keys && std::ranges::none_of(keys.track->keys, isInRange)) {
            continue;
        } else if (IsAppendage(track->part)) {
            appendages.insert(track->part);
        } else if (const CapturePart group = GroupOf(track->part); group != CapturePart::All) {
            groups[int(group)].filter = 1;
        }
    }
    if (isAnySeparate) WarnOfSeparateTracks();
    const auto isReduced = [](const KeyReduction& group) { return group.filter != 0; };
    // Leaving here keeps a rig with nothing to reduce out of the undo record and its anchors in
    // place.
    if (appendages.empty() && std::none_of(std::begin(groups), std::end(groups), isReduced)) return;

    // The records are saved before the anchors end and the keys change, so that undo goes back to
    // the state before both.
    SaveUndo(master, UNDO_MOCAP_RECORDS);
    for (const KavSlaveControl* track : tracks) EndAnchorOf(master, track->part);
    SkeletonRecord& rig = *master.records.record;
    // The zeros are never used as times: without a range the reduction gets a null pointer
    // instead. The array has to outlive the call to ReduceRigKeys, which receives its address.
    const int times[2] = {range ? range->Start() : 0, range ? range->End() : 0};
    RigReduction reduction{groups, {}, range ? times : nullptr};
    // Object matrices are brought to the asked time first, since the posture of a held limb is
    // evaluated after them.
    reduction.poseHeldLimb = [&](int part, int time) {
        UpdateIKObjectMatrices(master, time);
        EvaluatePostureFor(*GetLimbRecordOfPart(rig, part), rig, time);
    };
    for (const int part : appendages) reduction.appendages.push_back({part, {1, tolerance, keySpacing}});
    std::vector<int> parts(appendages.begin(), appendages.end());
    // A group brings in all of its parts, chosen or not: with only LeftFingers chosen, LeftArm is
    // keyed and settled too.
    for (int part = -1; NextPartId(rig, part);)
        if (const CapturePart group = GroupOf(part); group != CapturePart::All && groups[int(group)].filter)
            parts.push_back(part);
    // The extra keys go into this copy, so the rig still has its own sparse keys when the
    // reduction begins.
    LayersCopy everyFrame(rig);
    KeyEveryFrame(master, everyFrame, parts);
    ReduceRigKeys(rig, *everyFrame.current, reduction);
    SettleFilteredRig(master, {parts.begin(), parts.end()});
}

void KeyReducerFilter::KeyEachFrame(KavSlaveControl& track, const Interval* range) {
    // With fewer than two keys there is no stretch between keys, so the animation range is used.
    const int count = track.NumKeys();
    Interval keyed = GetCOREInterface()->GetAnimRange();
    if (count >= 2) {
        const Interval shown = keyed;
        keyed = Interval(track.GetKeyTime(0), track.GetKeyTime(count - 1));
        // What holds on to an object goes on with it before its first key and behind its last one.
        if (const LimbRecord* limb = GetLimbRecordOfPart(*track.master->records.record, track.part);
            limb && !limb->keys.records.empty()) {
            const auto& keys = limb->keys.records;
            // With keys at frames 10 and 50 and a range of 0 to 100, a held first key moves the
            // start to 0, while the end stays at 50 unless the last key is held too. Taking the
            // minimum and maximum means the stretch can only grow.
            if (IsHeldByIKObject(*limb, keys.front())) keyed.SetStart(std::min(keyed.Start(), shown.Start()));
            if (IsHeldByIKObject(*limb, keys.back())) keyed.SetEnd(std::max(keyed.End(), shown.End()));
        }
    }
    // A range from the caller replaces the stretch worked out above, even where it reaches beyond
    // the track's keys.
    KeyPerFrame(track, range ? *range : keyed);
    TellKeysEdited(track);
}

}  // namespace kavel
