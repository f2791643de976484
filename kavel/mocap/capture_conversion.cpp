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
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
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

// The record and its footsteps each hold this setting, and they must agree.
void SetFreeForm(SkeletonRecord& record, bool on) {
    record.freeForm = record.footsteps.allFreeForm = on;
}

void CopyAll(SkeletonRecord& destination, const SkeletonRecord& source) {
    CopyFigureWithMotion(destination, source);
    SetFreeForm(destination, source.freeForm);
}

// The recorded person doesn't sink into the ground, nor does one who lies there with the toes up. The first
// frame is often a pose apart.
void PutOnGround(Capture& capture) {
    float lowest = std::numeric_limits<float>::max();
    // Every frame but the first is searched for the lowest ankle or foot end. With a lowest height
    // of -3 the root rises by 3, and with 5 it sinks by 5; the other joints follow the root. This
    // needs a root track and at least one frame, or lowest would keep its starting value.
    for (int i = capture.frameCount > 1 ? 1 : 0; i < capture.frameCount; ++i) {
        const SolvedFrame frame = ComputeJointTransforms(capture, i, {});
        for (const auto& leg : frame.legs) lowest = std::min({lowest, leg.ankle.y, leg.footEnd.y});
    }
    for (Point3& place : capture.tracks[capture.rootTrack].positions) place.y -= lowest;
}

// What files get in a batch must be in the rig.
bool IsOnlyShown(const MocapImport& import) {
    // Run() then ends once the display record is filled, and the rig keeps its animation.
    return import.bufferOnly && !import.batchMode;
}

// Carries one conversion through its steps: the frames are chosen, a source record is built and
// filled with keys, footsteps are found, keys are reduced, and only then is the source copied to
// the rig. The display record keeps the state with a key in every frame, from which a later
// reconversion starts.
class Conversion {
  public:
    Conversion(MocapImport& import, KavMaster& master, bool quiet)
        : import(import), master(master), rig(*master.records.record), quiet(quiet) {}

    bool Run() {
        if (isCapture && (!import.capture || import.capture->frameCount < 1)) return false;
        // Comes before MakeSource(), which builds the figure from import.converted.
        if (isCapture && !ChooseFrames()) return false;
        MakeSource();
        SyncLinkTrackCounts(*source);
        source->dynamicsType = captureSettings.MocapVariableDynamics ? 1 : rig.dynamicsType;
        source->footsteps.timeBase = frame;
        if (!BeginProgress()) return false;
        // When reconverting, the source is already a copy of the display record with its keys, so
        // only footsteps and key reduction are done anew.
        if (!import.reconvertMode && !ConvertAllFrames()) return false;
        if (IsOnlyShown(import)) return true;
        FindFootsteps();
        if (!ReduceAllKeys()) return false;
        GiveToRig();
        return true;
    }

  private:
    // ---- What is converted.

    // How often the motion is repeated; never beyond what can be kept.
    int CountLoops(int frames) const {
        // 400 frames can be repeated 250 times at most. Without any frames the divisor is still 1.
        constexpr int LONGEST = 100000;
        return import.loop ? std::clamp(import.loopFrameCount, 0, LONGEST / std::max(frames, 1)) : 0;
    }

    // The range is one of the file. A loop makes the motion longer, and the range then shows that; it is the
    // former one until the user changes it. False, and told, without a frame in it.
    bool ChooseFrames() {
        const int frameCount = import.capture->frameCount;
        // An end of zero or less stands for the whole file. Start and end are in ticks, the range
        // below in frames.
        if (import.endFrame <= 0) import.endFrame = frame * frameCount;
        ConvertedRange range = import.convertedRange;
        // With 100 frames and one loop the end shown becomes 199 frames. If the user leaves it so,
        // the next conversion must take the stored range up to 100 again, not read 199 as a new
        // choice.
        const bool isFormer = range.capture == import.capture && range.shownStart == import.startFrame &&
                              range.shownEnd == import.endFrame;
        if (!isFormer) range = {import.capture, import.startFrame / frame, import.endFrame / frame};
        if (import.batchMode && !import.askPerFile) range = {import.capture, 0, frameCount};
        // Only a range that is empty or starts behind the file is refused. An end beyond the file
        // is cut off by the cropping.
        if (range.first >= std::min(range.last, frameCount)) {
            const std::string text = LoadResourceText(text::NoFrameInRange, std::to_string(frameCount));
            TellCaptureProblem(import.sourceFileName, text, quiet);
            return false;
        }

        Capture chosen = CropCaptureFrames(*import.capture, range.first, range.last);
        // Counted after cropping, since the limit is for the frames that are really repeated.
        if (const int loops = CountLoops(chosen.frameCount)) {
            chosen = LoopCaptureMotion(chosen, loops);
            import.endFrame = frame * chosen.frameCount;
        }
        if (!chosen.hasMarkerData) PutOnGround(chosen);
        // Stored after the loop has set a new end, so that the next call recognizes these values
        // as its own.
        range.shownStart = import.startFrame;
        range.shownEnd = import.endFrame;
        import.convertedRange = range;
        import.converted = std::make_shared<const Capture>(std::move(chosen));
        return true;
    }

    // The record that the later steps work in: a figure built from the capture, or a copy.
    // Reconverting copies the display record, a motion file the rig, whose figure its motion is
    // baked on.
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
        // Balance stays on only if keys are reduced and, for a capture, footsteps are looked for
        // in its motion. A capture that is to walk on the rig's footsteps thus loses it. The
        // choice is kept in a member because GiveToRig() has to repeat it for the rig.
        const bool findsFootsteps = import.fsExtractionMode == FROM_MOTION && !IsOnlyShown(import);
        keepsBalance = import.reduceKeys && (findsFootsteps || !isCapture);
        if (!keepsBalance) SwitchBalanceOff(*source);
    }

    static void SwitchBalanceOff(SkeletonRecord& record) {
        record.balanceFactor = record.horizontalCurrent.balanceFactor = 0;
    }

    // Converting the frames is one stage and reducing keys another. If neither is due, or the call
    // is quiet, nothing is shown and the conversion goes on. False ends it before any frame is
    // converted.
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
            // The time of the last key, not the length: 100 frames end at 99 times the ticks of
            // one.
            source->motionEndFrame = frame * (import.converted->frameCount - 1);
            if (!ConvertCaptureFrames(import, *source)) return false;
            if (import.converted->hasMarkerData) SmoothLimbBendKeys(*source);
            ConvertPropMarkers(*import.converted, *source);
        } else if (!BakeMotionFile()) {
            return false;
        }
        // Copied before footsteps are found and keys are reduced, as both change the source.
        CopyAll(display, *source);
        return true;
    }

    bool BakeMotionFile() {
        BakeOptions everyFrame;
        everyFrame.keyEveryFrame = true;
        const int end = source->horizontalKeys.track->GetLastKeyTime();
        if (!BakeMotionSourceToKeys(*source, master, *source, 0, end, everyFrame)) return false;
        source->footsteps.Clear();
        SetFreeForm(*source, true);
        // There is a key at both ends, so an end at frame 9 means 10 frames.
        const int loops = CountLoops(source->motionEndFrame / frame + 1);
        if (!loops) return true;
        // Both work records are free at this point. ConvertAllFrames() overwrites the display
        // record when this is done, and ReduceAllKeys() fills the other one anew.
        SkeletonRecord &once = display, &longer = GetWorkRecord(WorkRecord::CaptureFit);
        CopyAll(once, *source);
        CopyAll(longer, *source);
        // Each pass puts one more repetition behind the source, with the result in longer, and
        // copies it back as the start of the next pass.
        for (int i = 0; i < loops; ++i) {
            AppendMotion(*source, once, longer);
            CopySkeletonRecord(*source, longer);
            source->motionEndFrame = source->horizontalKeys.track->GetLastKeyTime();  // the next one joins on
        }
        SetFreeForm(*source, true);
        return true;
    }

    // ---- Footsteps.

    // The motion becomes as long as its footsteps, and then begins with them.
    void CropToFootsteps() {
        const int start = source->footsteps.GetStartTime();
        // Footsteps may reach beyond the motion, but there are no frames to take from there.
        const int end = std::min(source->footsteps.GetEndTime(), display.motionEndFrame);
        const bool coversAll = start <= 0 && end >= display.motionEndFrame;
        if (coversAll || start >= end) return;
        // The capture has to be cut like the keys. Its last frame isn't included, hence the 1:
        // from frame 10 to frame 50 it keeps 41 frames, and the motion then ends at 40.
        if (import.converted)
            import.converted = std::make_shared<const Capture>(
                CropCaptureFrames(*import.converted, start / frame, end / frame + 1));
        // Taken from the display record, which still has the whole motion. It may be overwritten
        // only after this.
        ExtractMotionRange(display, *source, start, end);
        source->motionEndFrame = end - start;
        FootprintTrack cropped;
        CopyMeasures(cropped, source->footsteps);
        int starts[2], ends[2];
        source->footsteps.ExtractRange(cropped, 0, source->footsteps.count - 1, starts, ends);
        cropped.keyedSteps = source->footsteps.keyedSteps;
        // The footsteps wait in cropped while the source is copied, so that the display record
        // gets the shorter motion without them. Then they are put back.
        source->footsteps.Clear();
        SetFreeForm(*source, true);
        CopyAll(display, *source);
        source->footsteps.CopyFrom(cropped);
    }

    // Those of the motion, or the rig's own. The display record stays free of them: the next conversion may
    // do without.
    void FindFootsteps() {
        FootprintTrack& track = source->footsteps;
        if (import.fsExtractionMode == FROM_MOTION) FindFootstepsOfCapture(*source, import);
        if (import.fsExtractionMode == FROM_RIG) {
            // An earlier conversion may have left the rig without footsteps. Then those remembered
            // from before are used.
            const bool areGone = rig.footsteps.count == 0 && import.formerFootsteps;
            // Copied before the track is overwritten: the steps come from the rig, but the
            // measures remain those of the source's figure.
            const FootprintTrack ofPerformer = track;
            track.CopyFrom(areGone ? *import.formerFootsteps : rig.footsteps);
            CopyMeasures(track, ofPerformer);
            SetFreeForm(*source, true);
        }
        if (track.count == 0) return;
        CropToFootsteps();
        track.SortByStartTime(true);
        if (import.fsExtractionMode == FROM_RIG) {
            // Kept before the track is laid under the capture. If that fails, the source goes on
            // without footsteps, and GiveToRig() finds these and uses them by another way.
            kept.CopyFrom(track);
            if (!LayUnderCapture(track, display)) return track.Clear();
        }
        track.StoreEndTime(*source);
        track.Rebuild();
    }

    bool ReduceAllKeys() {
        if (!import.reduceKeys) return true;
        const bool onFootsteps = source->footsteps.count > 0;
        // Marked before the copy is made, so that the reference has the same marks as the source.
        if (onFootsteps) MarkKeysOfFootsteps(*source);
        // The reduction changes the source, so the full motion has to stay in a record of its own
        // to compare with.
        SkeletonRecord& reference = GetWorkRecord(WorkRecord::CaptureFit);
        CopyAll(reference, *source);
        return ReduceKeys(*source, {.reference = reference,
                                    .parts = import.keyReduction,
                                    .onFootsteps = onFootsteps,
                                    .import = &import});
    }

    // ---- The rig.

    void GiveToRig() {
        // The first change to the rig. No step from here on can report a failure, so whatever may
        // fail or be stopped belongs before this call.
        ClearAllKeyLists(rig);
        for (LimbRecord& leg : rig.legs) leg.hand.contactSamples.clear();
        rig.footsteps.Clear();
        SetFreeForm(rig, true);
        TakeFigure(master, *source);
        CopyStructureAndPosture(rig, *source, false);
        CopySkeletonRecord(rig, *source);
        TellPosers();
        rig.dynamicsType = source->dynamicsType;
        if (!keepsBalance) SwitchBalanceOff(rig);
        if (rig.footsteps.count > 0) {
            PutCaptureOnFootsteps(rig, import, import.fsUseFlatten, kept);
            // Once more, for keys that may have been set while the motion was put on the
            // footsteps.
            TellPosers();
            if (rig.footsteps.HasInactiveFootsteps()) master.NewFootprintKeys();
        } else if (kept.count > 0) {
            // Reached when the rig's footsteps were to be used but couldn't be laid under the
            // capture.
            WalkOnKeptFootsteps(rig, kept);
        }
        RecomputeAllPropKeyOffsets(rig);
        StoreLinkDimensions(*master.evaluation.postMatrices, rig);
    }

    // No animator posed what somebody did. Motion files don't tell who posed their keys.
    void TellPosers() {
        const PosedBy poser = import.sourceIsMotionFile ? PosedBy::Unknown : PosedBy::Recording;
        ForEachKeyList(rig, [poser](auto& list) {
            for (Key& key : list.track->keys.EditAll()) key.posedBy = poser;
        });
    }

    MocapImport& import;
    KavMaster& master;
    SkeletonRecord& rig;
    // Shared, and it outlasts this object; reconverting depends on finding the last result here.
    SkeletonRecord& display = GetWorkRecord(WorkRecord::MotionCapture);
    const bool quiet;
    // False for a reconversion too, even if it goes back to a capture. It is set from import and
    // so must stay declared after it.
    const bool isCapture = !import.sourceIsMotionFile && !import.reconvertMode;
    const int frame = GetTicksPerFrame();
    std::unique_ptr<SkeletonRecord> source;
    bool keepsBalance = false;
    FootprintTrack kept;  // the rig's own footsteps, if they are to stay
};

// One at a time: the progress display lets the user go on working.
class OnlyConversion {
  public:
    // Marks the import as busy for as long as this object lives. The destructor takes that back on
    // every way out, including a failed or stopped conversion. In a batch, the progress display is
    // neither started nor ended here.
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
    // The end of a copy would clear isConverting while the conversion still runs.
    OnlyConversion(const OnlyConversion&) = delete;
    OnlyConversion& operator=(const OnlyConversion&) = delete;

  private:
    // Declared first and so released last, after the destructor has ended the progress display.
    const PluginCall keepsRig;
    MocapImport& import;
};

}  // namespace

int ConvertMotionCapture(MocapImport& import, KavMaster& master, bool quiet) {
    // A second call can arrive while the first still runs, because the user may go on working. It
    // is turned away and changes nothing.
    if (import.isConverting || !master.records.record) return 0;
    // Its frames are those of the host when it was read.
    const bool isOutdated = import.capture && import.capture->ticksPerFrame != GetTicksPerFrame();
    // The host's frame rate has changed since. The keys in the display record are timed by the old
    // frames, so the file is read again and converted in full.
    if (isOutdated) {
        import.reconvertMode = 0;
        if (!ReadCaptureAgain(import)) return 0;
    }
    // Lives until the function returns, so the import still counts as busy while buttons are
    // updated and the change is told.
    const OnlyConversion only(import, master);
    if (!Conversion(import, master, quiet).Run()) return 0;
    import.hasCaptureData = 1;
    if (master.display.displayBufferTrajectories) BuildCaptureJointCache();
    UpdateMocapRolloutButtons(master);
    // The rig is as it was, so there is no change to tell.
    if (IsOnlyShown(import)) return 1;
    TellRigChanged(master, RigChange::Structure);
    return 1;
}

}  // namespace kavel
