/*
 * Turns the settings for a row into footsteps on the rig's track. MeasureRow first derives lengths
 * and durations from the rig's size, since the checks and RowPlacer work with those. Validation
 * runs RowPlacer on the real track and puts the track back; adding runs it for good and does not
 * stop at a misfit, so a caller who wants to hear of one validates first. RowPlacer keeps the next
 * side and the insert index in the settings it is given: a copy for the trial, the shared ones
 * when adding.
 */
#include "kavel/footsteps/footstep_rows.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_creation.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int LONGEST_DURATION = 10000;  // frames, as in the dialog

int FramesToTicks(int frames) {
    return frames * GetTicksPerFrame();
}

// Rows come from scripts too, with any number in them.
int ToTicks(double ticks) {
    const double limit = FramesToTicks(LONGEST_DURATION);
    // The limit is applied before the conversion, because an int cannot hold every double.
    // Infinity becomes the limit; NaN fails the comparison and becomes -limit.
    return ticks > -limit ? int(std::min(ticks, limit)) : int(-limit);
}

float Mix(float a, float b, float t) {
    return a + (b - a) * t;
}

FootstepTiming Mix(const FootstepTiming& a, const FootstepTiming& b, float t) {
    return {int(Mix(float(a.ground), float(b.ground), t)), int(Mix(float(a.air), float(b.air), t))};
}

bool IsUsable(const MultFprintParams& row) {
    constexpr float LARGEST = 1e6f;
    constexpr int MOST = 10000;  // each one is fitted between all others
    const float values[] = {row.paramStrideWidth, row.paramStrideLength1, row.actualStrideHeight1,
                            row.paramStrideLength2, row.actualStrideHeight2};
    const int gait = GetFootstepCreationSettings().gait;
    // NaN fails the comparison with LARGEST and so is refused too. A count of zero or less passes;
    // the callers deal with it.
    return gait >= Walking && gait <= Jumping && row.numFootsteps <= MOST &&
           std::all_of(std::begin(values), std::end(values), [](float x) { return std::abs(x) <= LARGEST; });
}

// Lengths in the scene's units, and with automatic timing the durations.
void MeasureRow(SkeletonRecord& record, MultFprintParams& row) {
    const float legLength = ComputeLegLengths(record);
    row.actualStrideWidth = 2 * record.pelvisDims[CentreToHip] * row.paramStrideWidth;
    row.actualStrideLength1 = legLength * row.paramStrideLength1;
    row.actualStrideLength2 = legLength * row.paramStrideLength2;
    if (row.autoTiming) UpdateStartAutoTiming(record, row);
    // Only the dialog can choose the last footstep's, and finds it before.
    const bool hasEndTiming = GetFootstepCreationSettings().endTiming.ground > 0;
    if (row.autoTiming || !hasEndTiming) UpdateEndAutoTiming(record, row);
}

// Places the footsteps of a row one after the other. The settings tell the next one's side and number.
class RowPlacer {
  public:
    RowPlacer(KavMaster& master, MultFprintParams& row, FootstepCreationSettings& settings)
        : master(master),
          record(*master.records.record),
          track(record.footsteps),
          row(row),
          settings(settings),
          legLength(GetLegLength(record)),
          sidesChange(gait == Walking || row.alternate),
          inPairs(gait == Jumping && row.alternate) {}

    // Returns the number of the first footstep that has no place, 0 when there is none. These are only looked
    // for on request.
    int Place(bool stopsAtMisfit);

  private:
    struct Pass {
        float stride, height;
        FootstepTiming timing;  // in whole frames
        int beyond;             // ticks from one footstep to the next that these leave out, or add
    };

    int PlaceFirstPair();
    void StartFrom(int reference);
    Pass ValuesOf(int step, bool moves);
    void Move(const Vec& direction, float distance) {
        for (int axis = 0; axis < 3; ++axis) position[axis] += direction[axis] * distance;
    }
    // Frames rarely divide the time between footsteps. Each comes on the one nearest to an even beat.
    int OnBeat(int start, int beyond) {
        // The sum keeps the exact time, so rounding errors do not pile up. With 160 ticks per
        // frame and a cycle of 420, beyond is -60: if the track proposes each footstep 480 after
        // the former, beat goes from 0 to 420, 840 and 1260, and the footsteps come at 480, 800
        // and 1280.
        beat += start - former + beyond;
        return former = RoundToFrame(beat);
    }
    void Sideways() { Move(left, settings.nextSide == 1 ? row.actualStrideWidth : -row.actualStrideWidth); }

    KavMaster& master;
    SkeletonRecord& record;
    FootprintTrack& track;
    MultFprintParams& row;
    FootstepCreationSettings& settings;
    // The constructor's initialisers use this, so it has to stay declared after settings and
    // before sidesChange and inPairs.
    const int gait = settings.gait;
    const float legLength;
    const bool sidesChange;
    const bool inPairs;  // both feet jump together

    int strides = 0;  // along which the values change
    int stride = -1;  // the present one
    Point position;
    float heading = 0;
    Vec ahead = {}, left = {};

    int former = 0;  // when the last footstep comes
    int beat = 0;    // the same between frames
};

// The rig stands beside its first two footsteps.
int RowPlacer::PlaceFirstPair() {
    // The footsteps lie level with the lowest sole, found by taking the ankle's height off its
    // position.
    float ground = INFINITY;
    for (const LimbRecord& leg : record.legs) {
        const Point ankle = GetLimbEndPosition(leg);
        ground = std::min(ground, ankle.y - leg.hand.size[AnkleHeight]);
    }
    const Matrix& com = record.comMatrix;
    CreateInitialFootsteps(record, com.origin.x, ground, com.origin.z, -float(SafeAtan2(com.x.z, com.x.x)),
                           row.actualStrideWidth / 2, settings.nextSide != 1);
    const int now = RoundToFrame(std::max(GetCOREInterface()->GetTime(), 0));
    const int duration = std::max(FootstepTimingInFrames(gait).ground, FramesToTicks(2));
    for (StepList& steps : track.sideLists) steps[0].start = now, steps[0].duration = duration;
    row.multiInsertInTime = 0;
    // The pair is created whole, so a row of one loses its second footstep again. A row of 5
    // leaves 3 to place.
    if (row.numFootsteps == 1) track.DeleteStep(1);
    return std::max(row.numFootsteps - 2, 0);
}

void RowPlacer::StartFrom(int reference) {
    position = track.positions[reference];
    // The row keeps this heading throughout and so runs straight; left is ahead turned by a
    // further quarter.
    heading = track.headings[reference];
    const Vec x = {1, 0, 0};
    Matrix turn = AffineRotationY(heading);
    ahead = AffineTransformPoint(x, turn);
    turn = AffineRotationY(heading + kHalfPi);
    left = AffineTransformPoint(x, turn);
}

RowPlacer::Pass RowPlacer::ValuesOf(int step, bool moves) {
    // stride starts at -1, so the first move makes it 0. The second foot of a jumping pair does
    // not move on and gets the first one's values.
    if (moves) ++stride;
    // With 5 strides t runs 0, 0.25, 0.5, 0.75, 1. A single stride keeps the first values, which
    // also avoids a division by zero.
    const float t = row.interpTiming && strides > 1 ? float(stride) / float(strides - 1) : 0;
    Pass pass;
    pass.stride = Mix(row.actualStrideLength1, row.actualStrideLength2, t);
    pass.height = Mix(row.actualStrideHeight1, row.actualStrideHeight2, t);
    const FootstepTiming exact = Mix(FootstepTimingOf(gait), settings.endTiming, t);
    int cycle = gait == Walking ? exact.ground - exact.air : exact.ground + exact.air;
    if (row.autoTiming) cycle = ToTicks(Mix(row.cycle1, row.cycle2, t));
    // Ground and air do not change evenly with stride and cycle, so they are computed afresh for
    // each step. Without a change along the row, MeasureRow has already put the computed times
    // into the gait's timing.
    if (row.interpTiming && row.autoTiming)
        pass.timing = ComputeAutoTiming(gait, legLength, pass.stride, cycle);
    else
        pass.timing = InWholeFrames(gait, exact);
    pass.beyond = cycle - RoundToFrame(cycle);
    return pass;
}

int RowPlacer::Place(bool stopsAtMisfit) {
    const bool isEmpty = track.count == 0;
    // Comes before the flag and the index below are read, because placing the first pair fills the
    // track and clears the flag.
    const int count = isEmpty ? PlaceFirstPair() : row.numFootsteps;
    strides = inPairs ? (row.numFootsteps + 1) / 2 - isEmpty : count;

    const bool atCurrentTime = row.multiInsertInTime;
    settings.insertIndex = atCurrentTime ? FindFootstepInsertIndex(master) : track.count;
    // In front of all others the row is laid out from the first one, and moved back in the end.
    const int firstIndex = settings.insertIndex;
    const bool inFront = firstIndex == 0;
    // The row continues from the footstep before the insert index, or from the old first one if
    // there is none before.
    const int reference = std::max(firstIndex - 1, 0);
    const int referenceSide = track.sides[reference];
    StartFrom(reference);
    track.ClearSelection();
    for (int i = 0; isEmpty && i < track.count; ++i) track.Select(i, true);

    float travelled = 0, climbed = 0;
    Pass pass{};
    for (int i = 0; i < count; ++i) {
        const bool moves = !inPairs || i % 2 == 0;
        pass = ValuesOf(i, moves);
        if (moves) {
            Move(ahead, pass.stride);
            position.y += pass.height;
            travelled += pass.stride;
            climbed += pass.height;
        }
        const int side = settings.nextSide == 1;
        // A row that starts on the reference's own side stays in line with it; later footsteps
        // step across only if the feet alternate.
        if (i == 0 ? referenceSide != side : sidesChange) Sideways();

        const int ground = std::max(pass.timing.ground, FramesToTicks(2));
        if (i == 0 && isEmpty)
            for (StepList& steps : track.sideLists)
                for (StepEntry& step : steps) step.duration = ground;
        int start =
            RoundToFrame(i == 0 && atCurrentTime
                             ? GetCOREInterface()->GetTime()
                             : track.ComputeNewStepStart(settings.insertIndex, side, gait, pass.timing.air,
                                                         ground, pass.timing.air, true, i == 0));
        if (i == 0) {
            former = beat = start;
            if (isEmpty && gait == Walking) beat += pass.beyond;  // the first two stand through two cycles
        }
        // The first footstep behind existing ones sets the beat instead of following it. The
        // second foot of a pair keeps the start that the track gives it.
        if (moves && (i > 0 || isEmpty)) {
            const int late = OnBeat(start, pass.beyond) - start;
            // Walking footsteps overlap, so the former one is lengthened, or shortened, by the
            // same shift, and the time with both feet down is kept.
            if (gait == Walking) track.EntryOf(settings.insertIndex - 1).duration += late;
            start += late;
        }
        if (start > kLatestStepTime) break;
        if (stopsAtMisfit && !track.CanPlaceFootstep(start, start + ground - 1, settings.insertIndex, side))
            return i + 1;
        track.InsertStep(settings.insertIndex, side, std::max(start, 0), ground, position, heading);
        track.Select(settings.insertIndex, true);
        ++settings.insertIndex;
        if (sidesChange) settings.nextSide = 1 - side;
    }

    // Three strides of 10 put the new footsteps 10, 20 and 30 ahead of the old first one. Moving
    // them back by 30 and another 10 leaves them at -30, -20 and -10, the last one stride before
    // it. insertIndex began at 0, so it is now the number of new footsteps.
    if (inFront) {
        for (int i = 0; i < settings.insertIndex; ++i) {
            for (int axis = 0; axis < 3; ++axis)
                track.positions[i][axis] -= ahead[axis] * (travelled + pass.stride);
            track.positions[i].y -= climbed + pass.height;
        }
    }
    return 0;
}

// A refusal that needs no trial; 0: none.
int FindRowRefusal(KavMaster& master, const MultFprintParams& row) {
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    const FootprintTrack& track = master.records.record->footsteps;
    const FootstepTiming first = FootstepTimingInFrames(settings.gait),
                         last = InWholeFrames(settings.gait, settings.endTiming);
    // Walking footsteps overlap at both ends: with 20 frames of ground, 10 of air leave no time on
    // one foot, and 9 leave 2 frames.
    const auto isTooLong = [](const FootstepTiming& timing) { return 2 * timing.air >= timing.ground; };
    if (settings.gait == Walking && (isTooLong(first) || (row.interpTiming && isTooLong(last))))
        return text::FeetDownTooLong;
    if (settings.gait == Running && first.air < FramesToTicks(1) && (!row.alternate || track.count == 0))
        return text::RunNeedsTimeInAir;
    if (!row.multiInsertInTime) return 0;
    if (GetCOREInterface()->GetTime() < 0) return text::NothingBeforeTimeZero;
    int from = 0, to = 0;
    const int index = FindFootstepInsertIndex(master);
    // With inactive footsteps at 4 to 6, insert indexes 3 to 7 pass. Without inactive ones there
    // is no such limit.
    const bool isAmongActive = track.GetInactiveRange(&from, &to) && (index < from - 1 || index > to + 1);
    return isAmongActive ? text::OnlyBesideNewFootsteps : 0;
}

void TellMisfit(int footstep) {
    const std::string text =
        std::string(LoadResourceCStr(text::NoTimeForFootstep).Data()) + " " + std::to_string(footstep) + ".";
    MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(text::Title).Data(),
               MB_TASKMODAL | MB_ICONINFORMATION);
}

}  // namespace

FootstepTiming ComputeAutoTiming(int gait, float legLength, float stride, int cycle) {
    const int frame = GetTicksPerFrame();
    const int shortest = std::max(RoundToFrame(2 * kGaitFrame), 2 * frame);
    // Clamping keeps the cycle above zero, which the division for the speed needs.
    cycle = RoundToFrame(std::clamp(cycle, 3 * frame, FramesToTicks(LONGEST_DURATION)));
    const float length = std::abs(stride), speed = length / float(cycle);
    FootstepTiming timing;
    if (gait == Walking) {
        // The distance covered with both feet down: at a leg length of 100, a stride of 60 leaves
        // 33, and strides beyond 88 keep the minimum of 5. Without a stride the quotient below is
        // infinite, and ToTicks caps it.
        const float overlap = std::max(0.93f * legLength - length, 0.05f * legLength);
        const int air = std::min(ToTicks(overlap / speed - float(kGaitFrame)), 5 * kGaitFrame);
        // One gait frame for each full five in the cycle, so a cycle of 12 gait frames allows 2.
        const int longest = kGaitFrame * (cycle / (5 * kGaitFrame));
        timing.air = std::max(RoundToFrame(std::min(air, longest)), shortest);
        timing.ground = cycle + timing.air;
        // A very short cycle would leave no time on one foot; one frame is granted, which makes
        // the cycle longer than asked for.
        if (2 * timing.air >= timing.ground) timing.ground = 2 * timing.air + frame;
    } else {
        const int longest = int(0.7f * float(cycle));
        // The foot stays down while the body covers 0.6 of a leg length, but at most 70% of the
        // cycle: a leg of 100 and a stride of 120 give half the cycle. Without a stride the limit
        // itself is used.
        const int ground = speed > 0 ? std::min(ToTicks(0.6f * legLength / speed), longest) : longest;
        timing.ground = std::max(RoundToFrame(ground), shortest);
        timing.air = cycle - timing.ground;
    }
    return timing;
}

void UpdateStartAutoTiming(SkeletonRecord& record, const MultFprintParams& row) {
    const int gait = GetFootstepCreationSettings().gait;
    // This is the timing of the gait itself, so automatic timing replaces times set by hand.
    FootstepTimingOf(gait) =
        ComputeAutoTiming(gait, GetLegLength(record), row.actualStrideLength1, row.cycle1);
}

void UpdateEndAutoTiming(SkeletonRecord& record, const MultFprintParams& row) {
    FootstepCreationSettings& settings = GetFootstepCreationSettings();
    settings.endTiming =
        ComputeAutoTiming(settings.gait, GetLegLength(record), row.actualStrideLength2, row.cycle2);
}

void KavMaster::AddMultipleFootprints(MultFprintParams& row) {
    if (!records.record || !IsUsable(row)) return;
    SkeletonRecord& record = *records.record;
    MeasureRow(record, row);
    if (row.numFootsteps < 1) return;

    // Opened before the track changes and held to the end of the method, so that it spans the
    // rebuilding and finishing below as well.
    const RigEdit edit(*this, text::CreateFootsteps);
    const int insertInTime = record.footsteps.count > 0 ? row.multiInsertInTime : 0;
    RowPlacer(*this, row, GetFootstepCreationSettings()).Place(false);
    row.multiInsertInTime = insertInTime;
    RebuildFootstepMatrices(record.footsteps);
    FinishFootstepCreation(*this);
}

bool ValidateMultipleFootprints(KavMaster& master, MultFprintParams& row) {
    if (!master.records.record) return false;
    if (!IsUsable(row)) {
        ShowResourceMessage(text::RowOutOfReach, AS_INFORMATION);
        return false;
    }
    MeasureRow(*master.records.record, row);

    const int refusal = FindRowRefusal(master, row);
    int misfit = 0;
    if (!refusal && row.numFootsteps >= 1) {  // the row is tried out on the rig itself
        FootprintTrack& track = master.records.record->footsteps;
        // The trial inserts footsteps and alters durations, so the whole track is put back whether
        // or not the row fits. Row and settings are copies because Place changes the flag, the
        // side and the index.
        const FootprintTrack footsteps = track;
        MultFprintParams tried = row;
        FootstepCreationSettings settings = GetFootstepCreationSettings();
        misfit = RowPlacer(master, tried, settings).Place(true);
        track = footsteps;
    }

    if (refusal) ShowResourceMessage(refusal, AS_INFORMATION);
    if (misfit) TellMisfit(misfit);
    // A count below one passes untried, and adding it then places nothing.
    return !refusal && !misfit;
}

}  // namespace kavel
