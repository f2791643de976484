/*
 * Turns a capture into keys on a rig in three passes over the frames: body, height, then limbs and
 * head. In each pass a FrameFitter solves the frame and poses the record, the talent's offsets are
 * added if asked for, and the parts are keyed. Later passes evaluate the posture from the keys of
 * the earlier ones, so their order is fixed. A second fitter poses a separate record for the
 * hands, and the spine's keys can be refitted afterwards.
 */
#include "kavel/mocap/frame_conversion.h"

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_settings.h"
#include "kavel/mocap/conversion_progress.h"
#include "kavel/mocap/frame_fitting.h"
#include "kavel/mocap/markers/marker_frames.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/talent_pose.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int RIGHT = 0, LEFT = 1;

void KeyPart(SkeletonRecord& record, int part, int time) {
    SetPartKeyAtTime(record, part, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
}

// One run over one capture. The import's converted capture must be set, as the fitters bind to
// what it points to.
class Converter {
  public:
    Converter(MocapImport& import, SkeletonRecord& source)
        : import(import),
          source(source),
          solving(SolvingFor(import, source)),
          fitter(*capture, solving, source),
          handFitter(*capture, solving, handRecord) {
        // The hands are fitted on a copy of the rig, so that posing the whole body for them leaves
        // the source's own posture alone.
        CopyStructureAndPosture(handRecord, source, true);
    }

    // The parts hang on each other: first the body, then its height, then what it carries.
    bool Run() {
        const int frame = GetTicksPerFrame(), end = source.motionEndFrame;
        for (int time = 0; time <= end; time += frame) {
            // A stop leaves the keys set so far in the source; nothing here takes them back.
            if (!ShowProgress(time, end, 0)) return Stop();
            KeyBody(time);
        }
        // Each frame's quaternions are found on their own, and q and -q are the same rotation, so
        // signs can jump between neighbouring keys. This is settled before the next passes
        // evaluate them.
        MakeRotationsContinuous(source);
        for (int time = 0; time <= end; time += frame) KeyHeight(time);
        for (int time = 0; time <= end; time += frame) {
            if (!ShowProgress(time, end, 0.5f)) return Stop();
            KeyLimbsAndHead(time);
        }
        MakeRotationsContinuous(source);
        ++import.finishedStages;
        return true;
    }

  private:
    bool ShowProgress(int time, int end, float before) {
        constexpr int INTERVAL = 10;
        if (time / GetTicksPerFrame() % INTERVAL) return true;
        // The first pass fills the lower half of the stage's share and the last one the upper
        // half. With 160 ticks per frame and an end of 3200, time 1600 gives 0.25 and later 0.75;
        // in the second of two stages that is 0.625 and 0.875 of the whole.
        const float done = before + (end > 0 ? 0.5f * float(time) / float(end) : 0);
        return UpdateConversionProgress(import,
                                        (import.finishedStages + done) / import.progress.stageCount) &&
               import.converted == capture;
    }
    bool Stop() {
        ++import.finishedStages;
        return false;
    }

    void FitBody() {
        fitter.FitBodyOrientation();
        fitter.FitPlace();
        if (!talent) return;
        const Point& offset = talent->horizontalCurrent.position;
        // With w at 0 the offset is turned by the body but not shifted, so it counts along the
        // body's own axes.
        const Point away = {offset.x, offset.y, offset.z, 0};
        const Point moved = source.comMatrix * away;
        source.comMatrix.origin += moved;
    }

    void KeyBody(int time) {
        fitter.Solve(time);
        FitBody();
        KeyPart(source, part::Horizontal, time);
        fitter.FitBodyOrientation();
        if (talent) {
            source.turnCurrent.rotation =
                AddKeyRotation(source.turnCurrent.rotation, talent->turnCurrent.rotation);
            // The added turn has to be in place before the spine is fitted: the spine's first link
            // is measured from comMatrix and so takes up the difference.
            SetTurn(source.comMatrix, QuatToMatrix(source.turnCurrent.rotation));
        }
        KeyPart(source, part::Turn, time);
        KeyPart(source, part::Pelvis, time);
        fitter.FitSpinePosture();
        if (talent) AddChainKeyRecord(source.spine.current, talent->spine.current, source.spine.current);
        KeyPart(source, part::Spine, time);
    }

    void KeyHeight(int time) {
        EvaluatePosture(source, time);
        fitter.Solve(time);
        VerticalKeyRecord& pose = source.verticalCurrent;
        pose.heightFraction = 1;
        pose.comHeight = pose.height = fitter.Joints().centreOfMass.y;
        if (talent) AddVerticalKeyRecord(pose, talent->verticalCurrent, pose);
        source.comMatrix.origin.y = pose.comHeight;
        RunForwardKinematics(source, false);
        KeyPart(source, part::Vertical, time);
        if (!talent) return;
        // KeyBody keyed the pelvis without the talent's offset; it is added here to the evaluated
        // value and keyed over it.
        Rotation& pelvis = source.pelvisCurrent.rotation;
        pelvis = AddKeyRotation(pelvis, talent->pelvisCurrent.rotation);
        KeyPart(source, part::Pelvis, time);
    }

    void KeyArm(int side, int time) {
        fitter.FitArm(side, true);
        if (talent) {
            LimbRecord& arm = source.arms[side];
            const LimbRecord& offset = talent->arms[side];
            // A changed clavicle moves the shoulder, so elbow and wrist are fitted once more from
            // there, this time leaving the clavicle alone.
            if (captureSettings.MocapUseArmIK) {
                for (int i = 0; i < 2; ++i) arm.current.clavicle[i] += offset.current.clavicle[i];
                fitter.FitArm(side, false);
            }
            AddTalentLimb(offset, captureSettings.MocapUseArmIK, arm);
        }
        KeyPart(source, kArmOfSide[side], time);
    }

    void KeyLeg(int side, int time) {
        fitter.FitLeg(side);
        source.legs[side].current.swivel = 0;
        if (talent) AddTalentLimb(talent->legs[side], captureSettings.MocapUseLegIK, source.legs[side]);
        KeyPart(source, kLegOfSide[side], time);
    }

    void KeyLimbsAndHead(int time) {
        EvaluatePosture(source, time);
        fitter.Solve(time);
        for (int side : {RIGHT, LEFT}) KeyArm(side, time);
        for (int side : {RIGHT, LEFT}) KeyLeg(side, time);

        // Evaluates the limb keys just set; hands and feet are then written into the same keys a
        // second time.
        EvaluatePosture(source, time);
        RunForwardKinematics(source, false);
        handFitter.FitHands(time);
        for (int side : {RIGHT, LEFT}) {
            HandFootPose& hand = source.arms[side].current.pose;
            hand.rotation = handRecord.arms[side].current.pose.rotation;
            if (talent)
                hand.rotation = AddKeyRotation(hand.rotation, talent->arms[side].current.pose.rotation);
            RunForwardKinematics(source, false);
            KeyPart(source, kArmOfSide[side], time);
        }
        for (int side : {RIGHT, LEFT}) KeyFoot(side, time);
        fitter.FitHeadPosture();
        if (talent) AddHeadKeyRecord(source.headCurrent, talent->headCurrent, source.headCurrent);
        // The neck is held twice, by itself and within the head's posture, and both have to agree.
        source.neck.current = source.headCurrent.neck;
        KeyPart(source, part::Head, time);
    }

    void KeyFoot(int side, int time) {
        fitter.FitFoot(side);
        HandFootPose& foot = source.legs[side].current.pose;
        if (talent) foot.rotation = AddKeyRotation(foot.rotation, talent->legs[side].current.pose.rotation);
        // Markers give one toe angle, which replaces the rotations of the first digit. A
        // skeleton's toes were already fitted with the leg.
        if (capture->hasMarkerData) {
            constexpr int BEND = 2;
            foot.digits[0].ResetRotations();
            foot.digits[0].AddToChannel(BEND, fitter.Joints().toeAngle[side]);
        }
        KeyPart(source, kLegOfSide[side], time);
    }

    MocapImport& import;
    // Held for the whole run, since the import may be given another capture while the display
    // delivers messages; ShowProgress then stops the run. It stands before the fitters because
    // members are initialised in this order and they refer to it.
    const std::shared_ptr<const Capture> capture = import.converted;
    SkeletonRecord& source;
    const SkeletonRecord* talent = import.applyTalentPose ? &GetTalentPose() : nullptr;
    const MarkerSolving solving;
    FrameFitter fitter;
    SkeletonRecord& handRecord = GetWorkRecord(WorkRecord::HandFit);
    FrameFitter handFitter;
};

}  // namespace

MarkerSolving SolvingFor(const MocapImport& import, const SkeletonRecord& record) {
    const float* foot = record.legs[RIGHT].hand.size;
    return {import.reference, import.kneeOrient, import.elbowOrient, foot[FrontLength], foot[AnkleHeight]};
}

bool ConvertCaptureFrames(MocapImport& import, SkeletonRecord& source) {
    return Converter(import, source).Run();
}

void RefitSpineKeys(const MocapImport& import, SkeletonRecord& record) {
    const MarkerSolving solving = SolvingFor(import, record);
    const SkeletonRecord* talent = import.applyTalentPose ? &GetTalentPose() : nullptr;
    FrameFitter fitter(*import.converted, solving, record);
    // Held by value, because the loop sets keys in the very track it reads from.
    const SharedList<Key> keys = record.spine.keys.track->keys;
    for (const Key& key : keys) {
        EvaluatePosture(record, key.time);
        fitter.Solve(key.time);
        fitter.FitSpinePosture();
        if (talent) AddChainKeyRecord(record.spine.current, talent->spine.current, record.spine.current);
        // Sets just the tracks that the key already had, at the time it already had.
        SetPartKeyAtTime(record, part::Spine, key.time, SetKeyOnly, key.linkTracks);
    }
}

}  // namespace kavel
