/*
 * Finds how far the rig's posture is from the fitted capture and keeps that as offsets in one
 * shared working record, which figure files can store and bring back. ComputeTalentPoseOffsets
 * takes the differences; AddTalentLimb puts those of a limb on again. Talent figures go through
 * files in the same way, with a second working record. Loading and writing hold the record in a
 * KeptRig, which undoes their changes unless it is told to forget. The mode switch and the pose
 * adjustment capture the pose first and convert afterwards.
 */
#include "kavel/mocap/talent_pose.h"

#include <algorithm>
#include <array>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/resources.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_page.h"
#include "kavel/mocap/capture_settings.h"
#include "kavel/mocap/frame_conversion.h"
#include "kavel/mocap/frame_fitting.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int RIGHT = 0, LEFT = 1;

// A script may want a file and name none.
int Refuse(int& changed, const char* file, const char* anyFile) {
    changed = 0;
    ReportUnreadableFile(AskUser, *file ? file : anyFile);
    return 0;
}

// Figure files have no place for the angles of the performer's stance, nor for the body's height. The angles
// lie where the legs have their ends, the height behind the three coordinates of the body's place.
struct FiledPose {
    explicit FiledPose(SkeletonRecord& record)
        : right(record.legs[RIGHT].current.endPosition),
          left(record.legs[LEFT].current.endPosition),
          vertical(record.verticalCurrent),
          height(record.horizontalCurrent.position.w) {}

    // Read must mirror this order. The toe angles are crossed: the left one goes into the right
    // leg's z and the right one into the left leg's.
    void Write(const ReferenceAngles& angles) {
        right.x = angles.pelvisForwardTilt;
        right.y = angles.pelvisSideTilt;
        right.z = angles.toeAngle[LEFT];
        left.x = angles.footRoll[RIGHT];
        left.y = angles.footRoll[LEFT];
        left.z = angles.toeAngle[RIGHT];
        height = vertical.comHeight;
    }
    void Read(ReferenceAngles& angles) {
        angles.pelvisForwardTilt = right.x;
        angles.pelvisSideTilt = right.y;
        angles.toeAngle[LEFT] = right.z;
        angles.footRoll[RIGHT] = left.x;
        angles.footRoll[LEFT] = left.y;
        angles.toeAngle[RIGHT] = left.z;
        // The borrowed fourth coordinate is given back as 0 in the same step. With 90 stored
        // there, both heights become 90 and the position's w becomes 0.
        vertical.comHeight = vertical.height = std::exchange(height, 0.0f);
    }

    Point& right;
    Point& left;
    VerticalKeyRecord& vertical;
    float& height;
};

}  // namespace

SkeletonRecord& GetTalentPose() {
    SkeletonRecord& pose = GetWorkRecord(WorkRecord::TalentPose);
    static bool isNeutral = false;
    // The reset runs on the first call only. A later one would wipe out the offsets that were
    // captured or loaded since.
    if (!isNeutral) ResetSkeletonPosture(pose);
    isNeutral = true;
    return pose;
}

// The body and the spine are fitted, their differences taken, and the rig's own values then put
// into the fit. So the limbs and the head are measured on a trunk that already stands as the rig's
// does, and their offsets don't repeat its error. The record must not be one of the working
// records used here, as these are overwritten.
void ComputeTalentPoseOffsets(const MocapImport& import, const SkeletonRecord& record, int time,
                              SkeletonRecord& offsets) {
    SkeletonRecord& fit = GetWorkRecord(WorkRecord::CaptureFit);
    CopyStructureAndPosture(fit, record, true);
    CopyStructureAndPosture(offsets, record, true);
    ResetSkeletonPosture(offsets);
    const MarkerSolving solving = SolvingFor(import, record);
    FrameFitter fitter(*import.converted, solving, fit);

    // The body. What hangs from it is fitted to the rig's own.
    fitter.Solve(time);
    fitter.FitBodyOrientation();
    fitter.FitPlace();
    Point& away = offsets.horizontalCurrent.position;
    const Matrix toBody = InverseRigid(fit.comMatrix);
    away = record.comMatrix.origin - fit.comMatrix.origin;
    // A difference of two places is a direction, hence the w of 0 before it is turned into the
    // fitted body's axes. This and the height below need the fit's own matrix, so both come before
    // it is replaced.
    away.w = 0;
    away = toBody * away;
    offsets.turnCurrent.rotation = DiffKeyRotation(record.turnCurrent.rotation, fit.turnCurrent.rotation);
    offsets.verticalCurrent.comHeight = offsets.verticalCurrent.height =
        record.comMatrix.origin.y - fit.comMatrix.origin.y;
    offsets.pelvisCurrent.rotation =
        DiffKeyRotation(record.pelvisCurrent.rotation, fit.pelvisCurrent.rotation);
    fit.comMatrix = record.comMatrix;
    fit.pelvisCurrent = record.pelvisCurrent;

    fitter.FitSpinePosture();
    DiffChainKeyRecord(record.spine.current, fit.spine.current, offsets.spine.current);
    fit.spine.current = record.spine.current;

    for (int side : {RIGHT, LEFT}) {
        const LimbKeyRecord& wanted = record.arms[side].current;
        LimbKeyRecord &fitted = fit.arms[side].current, &offset = offsets.arms[side].current;
        fitter.FitArm(side, true);
        float clavicle[2];
        // Taken before the fitted clavicle may be overwritten: with 10 wanted and 4 fitted the
        // offset is 6, afterwards it would be 0. It is stored last because the limb's difference
        // goes into the same record.
        for (int i = 0; i < 2; ++i) clavicle[i] = wanted.clavicle[i] - fitted.clavicle[i];
        if (captureSettings.MocapUseArmIK) std::copy_n(wanted.clavicle, 2, fitted.clavicle);
        fitter.FitArm(side, false);
        DiffLimbKeyRecordSwivel(wanted, fitted, offset);
        if (!captureSettings.MocapUseArmIK) offset.endPosition = wanted.endPosition - fitted.endPosition;
        std::copy_n(clavicle, 2, offset.clavicle);
    }
    // The fit has the rig's pelvis and spine by now, so the hips are brought up to date before a
    // leg is fitted to them.
    UpdateHipAttachPoints(fit);
    RunForwardKinematics(fit, false);
    for (int side : {RIGHT, LEFT}) {
        const LimbKeyRecord& wanted = record.legs[side].current;
        LimbKeyRecord &fitted = fit.legs[side].current, &offset = offsets.legs[side].current;
        fitter.FitLeg(side);
        fitter.FitFoot(side);
        // The two kinds of difference match the two ways of AddTalentLimb: one taken as a swivel
        // is added as a swivel, one taken as IK is added as IK. An offset of one kind doesn't suit
        // the other.
        if (captureSettings.MocapUseLegIK)
            DiffLimbKeyRecordSwivel(wanted, fitted, offset);
        else
            DiffLimbKeyRecordIK(wanted, fitted, offset);
        DiffHandFootBlock(wanted.pose, fitted.pose, offset.pose);
    }
    fitter.FitHeadPosture();
    DiffHeadKeyRecord(record.headCurrent, fit.headCurrent, offsets.headCurrent);

    // The hands get a fresh copy of the rig, since the first fit is by now a mixture of capture
    // and rig. Their rotations replace what the arm loop left there.
    SkeletonRecord& hands = GetWorkRecord(WorkRecord::HandFit);
    CopyStructureAndPosture(hands, record, true);
    FrameFitter handFitter(*import.converted, solving, hands);
    handFitter.FitHands(time);
    for (int side : {RIGHT, LEFT})
        offsets.arms[side].current.pose.rotation =
            DiffKeyRotation(record.arms[side].current.pose.rotation, hands.arms[side].current.pose.rotation);
}

void AddTalentLimb(const LimbRecord& offset, bool useIK, LimbRecord& limb) {
    LimbKeyRecord& pose = limb.current;
    if (useIK) {
        AddLimbKeyRecordSwivel(pose, offset.current, pose);
        SolveLimbIKSwivel(limb, 0);
    } else {
        const HandFootPose hand = pose.pose;
        AddLimbKeyRecordIK(pose, offset.current, pose);
        pose.pose = hand;  // turned later
        SolveLimbIK(limb);
    }
}

int CaptureTalentPose(MocapImport& import, KavMaster& master, int t) {
    if (!import.converted || import.converted->frameCount < 1 || !master.records.record) return 0;
    // The rig may have been asked for another time since; asking a node poses it again, as it is shown.
    if (INode* centre = master.GetNode(part::Horizontal, 0)) centre->WorldMatrix(t);
    const std::unique_ptr<SkeletonRecord> own = CopyWithoutExtraTracks(master, t, false);
    import.finishedStages = 0;
    import.progress.stageCount = 1;
    ComputeTalentPoseOffsets(import, *own, t, GetTalentPose());
    import.applyTalentPose = 1;
    import.useTalentPoseAdjFile = 0;
    return 1;
}

// ---- Files.

int LoadTalentPoseFile(MocapImport& import) {
    SkeletonRecord& pose = GetTalentPose();
    // Holds the present pose until Forget. A failed read leaves by the return below and gets it
    // back.
    KeptRig former(pose);
    pose.figureMode = 1;
    const bool isRead = ReadFigureFile(pose, import.talentPoseAdjFile, true, false);
    pose.figureMode = 0;
    if (!isRead) {
        import.applyTalentPose = import.useTalentPoseAdjFile;
        return Refuse(import.talentPoseChanged, import.talentPoseAdjFile, "*.cal");
    }
    former.Forget();
    FiledPose(pose).Read(import.reference);
    import.useTalentPoseAdjFile = import.applyTalentPose = import.talentPoseChanged = 1;
    return 1;
}

// Captures need certain links. The user hears when a figure doesn't have them.
static bool CanBeTalentFigure(const SkeletonRecord& figure) {
    constexpr int LINKS = 3;
    // Exactly three links are wanted in the spine and in each leg. A figure with four spine links
    // is turned down like one with two.
    const bool fits = std::ranges::all_of(std::array{part::Spine, part::LeftLeg, part::RightLeg},
                                          [&](int part) { return GetLinkCount(figure, part) == LINKS; });
    if (!fits) TellOfFile(LoadResourceCStr(text::TalentFigureStructure).Data());
    return fits;
}

int LoadTalentFigureFile(MocapImport& import) {
    SkeletonRecord& figure = GetWorkRecord(WorkRecord::TalentFigure);
    KeptRig former(figure);
    figure.figureMode = 1;
    const bool isRead = ReadFigureFile(figure, import.talentFigStrucFile, true, false);
    figure.figureMode = 0;
    // A figure that couldn't be read isn't asked for its links. One that was read but doesn't fit
    // is undone too, since Forget comes only after this check.
    if (!isRead || !CanBeTalentFigure(figure))
        return Refuse(import.talentFigureChanged, import.talentFigStrucFile, "*.fig");
    former.Forget();
    import.useTalentFigStrucFile = import.talentFigureChanged = 1;
    return 1;
}

bool LoadTalentFiles(MocapImport& import) {
    // The first failure ends the loading, and a figure that was already loaded stays. On success
    // the flags follow the settings: without a pose file no pose is applied, not even one captured
    // earlier.
    if (import.useTalentFigStrucFile && !LoadTalentFigureFile(import)) return false;
    if (import.useTalentPoseAdjFile && !LoadTalentPoseFile(import)) return false;
    import.applyTalentPose = import.useTalentPoseAdjFile;
    import.useTalentFigure = import.useTalentFigStrucFile;
    return true;
}

int WriteTalentPoseFile(const MocapImport& import, const char* fileName) {
    SkeletonRecord& pose = GetTalentPose();
    const KeptRig kept(pose);  // writing a figure stores its pose
    // The angles are in the leg ends only while the file is written. The kept copy is never told
    // to forget, so they are gone afterwards.
    FiledPose(pose).Write(import.reference);
    pose.figureMode = 1;
    return WriteFigureFile(pose, fileName);
}

void TakeTalentFigure(KavMaster& rig, SkeletonRecord& figure) {
    const int now = GetCOREInterface()->GetTime();
    CopyStructureAndPosture(figure, *CopyWithoutExtraTracks(rig, now, false), true);
}

int WriteTalentFigureFile(KavMaster& rig, const char* fileName) {
    SkeletonRecord& figure = GetWorkRecord(WorkRecord::TalentFigure);
    // The record may hold the figure that conversions use, so it is kept while the rig is written
    // through it.
    const KeptRig kept(figure);
    TakeTalentFigure(rig, figure);
    RestoreFigurePose(figure);
    figure.figureMode = 1;
    return WriteFigureFile(figure, fileName);
}

int KavMaster::SaveTalentFigFile(const char* fileName) {
    return fileName && records.record && WriteTalentFigureFile(*this, fileName);
}

int KavMaster::SaveTalentPoseFile(const char* fileName) {
    return fileName && WriteTalentPoseFile(GetMocapImport(), fileName);
}

void SwitchTalentFigureMode(KavMaster& rig, bool on) {
    // There is no check here: the caller has to make sure that the rig has a record.
    rig.records.record->talentFigMode = on;
    if (GetMotionPanel().pages[PageMotionCapture].window) {
        UpdateLocalCoordinates(rig);
        UpdateMocapRolloutButtons(rig);
    }
    if (on) return;
    MocapImport& import = GetMocapImport();
    import.useTalentFigure = 1;
    // First the shaped figure is stored, then the pose offsets are taken from the same rig, and
    // only then does the conversion replace its motion.
    TakeTalentFigure(rig, GetWorkRecord(WorkRecord::TalentFigure));
    CaptureTalentPose(import, rig, GetCOREInterface()->GetTime());
    ConvertMotionCapture(import, rig, false);
    TellRigChanged(rig, RigChange::Motion);
    RedrawNow();
}

bool MayTakeCapture(const KavMaster& rig) {
    const SkeletonRecord* record = rig.records.record;
    return record && GetMocapImport().hasCaptureData && !record->figureMode && !record->layerBelow &&
           !rig.modes.motionFlowMode && !rig.modes.mixerMode;
}

int KavMaster::GetTalentFigMode() {
    return records.record ? records.record->talentFigMode : 0;
}

void KavMaster::SetTalentFigMode(int on) {
    // Turning the mode on has further conditions. Turning it off needs only a record, so the mode
    // can be left in any other state.
    if (!records.record) return;
    // Other motion would keep the proportions of before, until the scene is opened.
    if (on && GetActiveModes() & (ModeFigure | ModeMotionFlow | ModeMixer)) return;
    if (on && records.record->layerBelow) return;  // the capture is the base's
    const PluginCall keepsRig;                     // the user can delete it during the conversion
    const SkeletonRecord& record = *records.record;
    const MocapImport& import = GetMocapImport();
    // Only under these conditions does the switch refresh the panel and, when turned off, convert
    // the capture again; otherwise just the flag changes. Key reduction, a motion file as the
    // source or a time after 0 is each enough to rule it out.
    const bool shapesCapture = record.freeForm && !record.layerBelow && !import.reduceKeys &&
                               !import.sourceIsMotionFile && GetCOREInterface()->GetTime() <= 0;
    SaveUndo(*this, UNDO_MOCAP_RECORDS);
    if (shapesCapture)
        SwitchTalentFigureMode(*this, on);
    else
        records.record->talentFigMode = on;
}

void KavMaster::AdjustTalentPose() {
    if (!MayTakeCapture(*this)) return;
    const PluginCall keepsRig;
    MocapImport& import = GetMocapImport();
    const int now = GetCOREInterface()->GetTime();
    // The conversion runs only if the pose was captured. A zero from either step makes the edit
    // fail, and the change is announced only after success.
    const bool isDone = EditOrTakeBack(*this, text::AdjustTalentPose, UNDO_MOCAP_RECORDS, [&] {
        return CaptureTalentPose(import, *this, now) && ConvertMotionCapture(import, *this, false);
    });
    if (isDone) TellRigChanged(*this, RigChange::Motion);
}

}  // namespace kavel
