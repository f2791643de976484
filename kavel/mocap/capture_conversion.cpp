// From a capture, or a motion file, to the animation of a rig.
//
// Everything is worked out in a record of its own. The rig only changes when that is done, so that a
// conversion that fails or is stopped leaves no trace.
#include <algorithm>
#include <limits>
#include <string>
#include <utility>

#include "kavel/engine/editing/captures.h"
#include "kavel/engine/editing/motion_ranges.h"
#include "kavel/engine/gait/footstep_extraction.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/figure/node_fitting.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/capture_figure.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/capture_page.h"
#include "kavel/mocap/capture_settings.h"
#include "kavel/mocap/frame_conversion.h"
#include "kavel/mocap/joint_transforms.h"
#include "kavel/mocap/key_reduction.h"
#include "kavel/mocap/limb_smoothing.h"
#include "kavel/mocap/markers/marker_frames.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/prop_conversion.h"
#include "kavel/mocap/resources.h"
#include "kavel/mocap/talent_pose.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

enum FootstepSource { NO_FOOTSTEPS, FROM_MOTION, FROM_RIG };

void SetFreeForm(SkeletonRecord& record, bool on) {
    record.freeForm = record.footsteps.allFreeForm = on;
}

void CopyAll(SkeletonRecord& destination, const SkeletonRecord& source) {
    CopyStructureAndPosture(destination, source, true);
    CopySkeletonRecord(destination, source);
    SetFreeForm(destination, source.freeForm);
    destination.dynamicsType = source.dynamicsType;
}

// The recorded person doesn't sink into the ground, nor does one who lies there with the toes up. The first
// frame is often a pose apart.
void PutOnGround(Capture& capture) {
    float lowest = std::numeric_limits<float>::max();
    for (int i = capture.frameCount > 1 ? 1 : 0; i < capture.frameCount; ++i) {
        const SolvedFrame frame = ComputeJointTransforms(capture, i, {});
        for (const auto& leg : frame.legs) lowest = std::min({lowest, leg.ankle.y, leg.footEnd.y});
    }
    for (Point3& place : capture.tracks[capture.rootTrack].positions) place.y -= lowest;
}

// The first frame of a recording is often a pose apart. A foot that stands in it is where the next frame has
// it: all keys of its footstep would hold it elsewhere.
void StandAsInSecondFrame(SkeletonRecord& record, const FootprintTrack& footsteps, int frame) {
    for (int side = 0; side < 2; ++side) {
        const int part = kLegOfSide[side], foot = GetLinkCount(record, part) - 1;
        if (footsteps.GetPhaseAt(side, 0) >= InAir || footsteps.GetPhaseAt(side, frame) >= InAir) continue;
        Matrix3 place;
        EvaluatePosture(record, frame);
        GetLinkTransform(record, part, foot, place);
        EvaluatePosture(record, 0);
        PutLimbEnd(record, part, place);
        SetPartKeyAtTime(record, part, 0, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
    }
}

// What files get in a batch must be in the rig.
bool IsOnlyShown(const MocapImport& import) {
    return import.bufferOnly && !import.batchMode;
}

class Conversion {
  public:
    Conversion(MocapImport& import, KavMaster& master, bool quiet)
        : import(import), master(master), rig(*master.records.record), quiet(quiet) {}

    bool Run() {
        if (isCapture && (!import.capture || import.capture->frameCount < 1)) return false;
        if (isCapture && !ChooseFrames()) return false;
        MakeSource();
        SyncLinkTrackCounts(*source);
        source->dynamicsType = captureSettings.MocapVariableDynamics ? 1 : rig.dynamicsType;
        source->footsteps.timeBase = frame;
        if (!BeginProgress()) return false;
        if (!import.reconvertMode && !ConvertAllFrames()) return false;
        if (IsOnlyShown(import)) return true;
        if (!StandOnFootsteps()) return false;
        GiveToRig();
        return true;
    }

  private:
    // ---- What is converted.

    // How often the motion is repeated; never beyond what can be kept.
    int CountLoops(int frames) const {
        constexpr int LONGEST = 100000;
        return import.loop ? std::clamp(import.loopFrameCount, 0, LONGEST / std::max(frames, 1)) : 0;
    }

    // The range is one of the file. A loop makes the motion longer, and the range then shows that; it is the
    // former one until the user changes it. False, and told, without a frame in it.
    bool ChooseFrames() {
        const int frameCount = import.capture->frameCount;
        if (import.endFrame <= 0) import.endFrame = frame * frameCount;
        ConvertedRange range = import.convertedRange;
        const bool isFormer = range.capture == import.capture && range.shownStart == import.startFrame &&
                              range.shownEnd == import.endFrame;
        if (!isFormer) range = {import.capture, import.startFrame / frame, import.endFrame / frame};
        if (import.batchMode && !import.askPerFile) range = {import.capture, 0, frameCount};
        if (range.first >= std::min(range.last, frameCount)) {
            const std::string text = LoadResourceText(text::NoFrameInRange, std::to_string(frameCount));
            TellCaptureProblem(import.sourceFileName, text, quiet);
            return false;
        }

        Capture chosen = CropCaptureFrames(*import.capture, range.first, range.last);
        if (const int loops = CountLoops(chosen.frameCount)) {
            chosen = LoopCaptureMotion(chosen, loops);
            import.endFrame = frame * chosen.frameCount;
        }
        if (!chosen.hasMarkerData) PutOnGround(chosen);
        range.shownStart = import.startFrame;
        range.shownEnd = import.endFrame;
        import.convertedRange = range;
        import.converted = std::make_shared<const Capture>(std::move(chosen));
        return true;
    }

    void MakeSource() {
        if (isCapture) {
            const Capture& capture = *import.converted;
            MarkerSolving solving = SolvingFor(import, rig);
            source = BuildCaptureFigure(capture, rig.scaledDisplay, solving);
            import.reference.pelvisDrop = solving.reference.pelvisDrop;
            if (import.useTalentFigure) {
                if (import.useTalentFigStrucFile)
                    CopyStructureAndPosture(*source, GetWorkRecord(WorkRecord::TalentFigure), true);
                else
                    TakeTalentFigure(master, *source);
                InitGravityAndReferences(*source);
            }
            if (capture.hasMarkerData && !import.useTalentPoseAdjFile)
                ComputeMarkerReferenceAngles(capture, import.reference);
        } else {
            source = std::make_unique<SkeletonRecord>(true, rig.scaledDisplay);
            CopyAll(*source, import.reconvertMode ? display : rig);
        }
        // The rig gets the settings of the source.
        std::ranges::copy(rig.separateTracks, source->separateTracks);
        CopySeparateTracksSettings(*source, rig);
        source->inPlace = rig.inPlace;
        source->inPlaceKind = rig.inPlaceKind;
        const bool findsFootsteps = import.fsExtractionMode == FROM_MOTION && !IsOnlyShown(import);
        keepsBalance = import.reduceKeys && (findsFootsteps || !isCapture);
        if (!keepsBalance) SwitchBalanceOff(*source);
    }

    static void SwitchBalanceOff(SkeletonRecord& record) {
        record.balanceFactor = record.horizontalCurrent.balanceFactor = 0;
    }

    bool BeginProgress() {
        const int stages = (import.reconvertMode ? 0 : 1) + (import.reduceKeys ? 1 : 0);
        import.finishedStages = 0;
        import.progress.stageCount = float(std::max(stages, 1));
        return stages == 0 || quiet || BeginConversionProgress(import, import.statusText);
    }

    // ---- A key in every frame.

    bool ConvertAllFrames() {
        if (isCapture) {
            ClearAllKeyLists(*source);
            source->footsteps.Clear();
            SetFreeForm(*source, true);
            source->motionEndFrame = frame * (import.converted->frameCount - 1);
            if (!ConvertCaptureFrames(import, *source)) return false;
            if (import.converted->hasMarkerData) SmoothLimbBendKeys(*source);
            ConvertPropMarkers(*import.converted, *source);
        } else if (!BakeMotionFile()) {
            return false;
        }
        CopyAll(display, *source);
        return true;
    }

    bool BakeMotionFile() {
        BakeOptions everyFrame;
        everyFrame.keyEveryFrame = true;
        const bool isOnFootsteps = !source->freeForm;
        const int end = source->horizontalKeys.track->GetLastKeyTime();
        if (!BakeMotionSourceToKeys(*source, master, *source, 0, end, everyFrame)) return false;
        if (!isOnFootsteps) InsertMidStepLegKeys(*source);
        source->footsteps.Clear();
        SetFreeForm(*source, true);
        const int loops = CountLoops(FrameCount());
        if (!loops) return true;
        SkeletonRecord &once = display, &longer = GetWorkRecord(WorkRecord::CaptureFit);
        CopyAll(once, *source);
        CopyAll(longer, *source);
        for (int i = 0; i < loops; ++i) {
            AppendMotion(*source, once, longer);
            CopySkeletonRecord(*source, longer);
            source->motionEndFrame = source->horizontalKeys.track->GetLastKeyTime();  // the next one joins on
        }
        SetFreeForm(*source, true);
        return true;
    }

    // ---- Footsteps.

    int FrameCount() const { return source->motionEndFrame / frame + 1; }

    // The motion becomes as long as its footsteps, and then begins with them.
    void CropToFootsteps() {
        const int start = source->footsteps.GetStartTime();
        const int end = std::min(source->footsteps.GetEndTime(), display.motionEndFrame);
        const bool coversAll = start <= 0 && end >= display.motionEndFrame;
        if (coversAll || start >= end) return;
        if (import.converted)
            import.converted = std::make_shared<const Capture>(
                CropCaptureFrames(*import.converted, start / frame, end / frame + 1));
        ExtractMotionRange(display, *source, start, end);
        source->motionEndFrame = end - start;
        FootprintTrack kept;
        CopyMeasures(kept, source->footsteps);
        int starts[2], ends[2];
        source->footsteps.ExtractRange(kept, 0, source->footsteps.count - 1, starts, ends);
        kept.keyedSteps = source->footsteps.keyedSteps;
        source->footsteps.CopyFrom(kept);
        SetFreeForm(*source, true);
        const FootprintTrack footsteps = source->footsteps;
        source->footsteps.Clear();
        CopyAll(display, *source);
        source->footsteps.CopyFrom(footsteps);
    }

    bool FindFootsteps() {
        if (import.fsExtractionMode == FROM_MOTION) {
            FindFootstepsOfCapture(*source, display, import);
        } else if (import.fsExtractionMode == FROM_RIG) {
            const bool areGone = rig.footsteps.count == 0 && import.formerFootsteps;
            const FootprintTrack ofPerformer = source->footsteps;
            source->footsteps.CopyFrom(areGone ? *import.formerFootsteps : rig.footsteps);
            CopyMeasures(source->footsteps, ofPerformer);
        }
        FootprintTrack& track = source->footsteps;
        if (track.count == 0) return false;
        CropToFootsteps();
        track.SortByStartTime(true);
        if (import.fsExtractionMode == FROM_RIG) {
            // The motion is converted where it was recorded, and then goes along with its footsteps.
            kept.CopyFrom(track);
            stepsOtherwise = !LayUnderCapture(track, display);
            if (stepsOtherwise) return track.Clear(), false;
        }
        SetFootstepMatrices(track);
        track.StoreEndTime(*source);
        track.UnwrapHeadings();
        track.Rebuild();
        return true;
    }

    bool ReduceAllKeys(const SkeletonRecord& reference, bool onFootsteps) {
        if (!import.reduceKeys) return true;
        KeyReductionJob job{reference, import.keyReduction, onFootsteps, nullptr, &import};
        return ReduceKeys(*source, job);
    }

    bool StandOnFootsteps() {
        if (!FindFootsteps()) {
            SetFreeForm(*source, true);
            return ReduceAllKeys(display, false);
        }
        PlaceOnFootsteps(*source);
        if (import.reduceKeys) {
            // The display record stays free of footsteps: the next conversion may do without them.
            SkeletonRecord& reference = GetWorkRecord(WorkRecord::CaptureFit);
            CopyAll(reference, display);
            for (SkeletonRecord* motion : {source.get(), &reference})
                StandAsInSecondFrame(*motion, source->footsteps, frame);
            StampFootstepPhasesIntoKeys(reference, source->footsteps, true);
            if (!ReduceAllKeys(reference, true)) return false;
        }
        HoldOnFootsteps(*source);
        return true;
    }

    // ---- The rig.

    void GiveToRig() {
        ClearAllKeyLists(rig);
        rig.footsteps.Clear();
        SetFreeForm(rig, true);
        TakeFigure(master, *source);
        CopyStructureAndPosture(rig, *source, false);
        CopySkeletonRecord(rig, *source);
        TellPosers();
        SetFreeForm(rig, source->freeForm);
        rig.dynamicsType = source->dynamicsType;
        if (!keepsBalance) SwitchBalanceOff(rig);
        for (int side = 0; side < 2; ++side) {
            rig.legs[side].hand.contactSamples = source->legs[side].hand.contactSamples;
            rig.legs[side].keys.EnforceQuatContinuity();
            rig.legs[side].keys.EnforceLinkQuatContinuity();
        }
        if (stepsOtherwise) {
            WalkOnKeptFootsteps(rig, kept);
        } else if (!rig.freeForm) {
            SettleCapture(rig, import, import.fsUseFlatten, kept);
            TellPosers();
            if (rig.footsteps.HasInactiveFootsteps()) master.NewFootprintKeys();
        }
        RecomputeAllPropKeyOffsets(rig);
        StoreLinkDimensions(*master.evaluation.postMatrices, rig);
    }

    void TellPosers() { import.sourceIsMotionFile ? ForgetPosers(rig) : TellRecorded(rig); }

    MocapImport& import;
    KavMaster& master;
    SkeletonRecord& rig;
    SkeletonRecord& display = GetWorkRecord(WorkRecord::MotionCapture);
    const bool quiet;
    const bool isCapture = !import.sourceIsMotionFile && !import.reconvertMode;
    const int frame = GetTicksPerFrame();
    std::unique_ptr<SkeletonRecord> source;
    bool keepsBalance = false;
    FootprintTrack kept;          // the rig's own footsteps, if they are to stay
    bool stepsOtherwise = false;  // the person, than these
};

// One at a time: the progress display lets the user go on working.
class OnlyConversion {
  public:
    explicit OnlyConversion(MocapImport& import, KavMaster& master) : import(import) {
        import.progress.master = WeakReference(&master);
        if (!import.batchMode) {
            import.progress.running = false;
            import.progress.startPending = true;
        }
        import.isConverting = true;
    }
    ~OnlyConversion() {
        import.isConverting = false;
        import.finishedStages = 0;
        import.progress.stageCount = 1;
        if (!import.batchMode) EndConversionProgress(import);
    }
    OnlyConversion(const OnlyConversion&) = delete;
    OnlyConversion& operator=(const OnlyConversion&) = delete;

  private:
    const PluginCall keepsRig;
    MocapImport& import;
};

}  // namespace

int ConvertMotionCapture(MocapImport& import, KavMaster& master, bool quiet) {
    if (import.isConverting || !master.records.record) return 0;
    // Its frames are those of the host when it was read.
    const bool isOutdated = import.capture && import.capture->ticksPerFrame != GetTicksPerFrame();
    if (isOutdated) {
        import.reconvertMode = 0;
        if (!ReadCaptureAgain(import)) return 0;
    }
    const OnlyConversion only(import, master);
    if (!Conversion(import, master, quiet).Run()) return 0;
    import.hasCaptureData = 1;
    if (master.display.displayBufferTrajectories) BuildCaptureJointCache();
    UpdateMocapRolloutButtons(master);
    if (IsOnlyShown(import)) return 1;
    TellRigChanged(master, RigChange::Structure);
    return 1;
}

}  // namespace kavel
