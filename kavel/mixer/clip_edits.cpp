// Drags of one clip. Each starts from the clip's snapshot; the clips beside it limit it.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "kavel/mixer/clip.h"
#include "kavel/mixer/clip_row.h"
#include "kavel/mixer/mixer_options.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Halves go up on both sides of zero: 2.5 to 3, -2.5 to -2.
int Rounded(double time) {
    return int(std::floor(time + 0.5));
}

}  // namespace

void MXclip::MoveFromSnapshot(int offset, bool copying) {
    if (copying) {
        const int length = snapshot.globend - snapshot.globstart;
        // Only the start is snapped and the length added to it, so that rounding can't change how
        // long the copy is.
        snapshot.copyStart = SnapTimeToFrame(snapshot.globstart + offset);
        snapshot.copyEnd = snapshot.copyStart + length;
    } else {
        ShiftBy(offset);
    }
}

// The clip keeps its speed: as much of its source goes as time in the scene. Weights and warps stay where
// they are in the scene; those that fall out of the clip go when the drag ends.
void MXclip::DragTrim(int offset, bool atStart, const MXclip* previous, const MXclip* next) {
    const int frame = GetTicksPerFrame();
    const int length = std::max(snapshot.globend - snapshot.globstart, 1),
              source = snapshot.trimend - snapshot.trimstart;
    // Ticks of the source for each of the scene: 300 over 600 give 0.5, so a drag by 100 trims 50.
    // It must not be 0, as inScene divides by it.
    const double speed = source > 0 ? double(source) / length : 1;
    const int shift = Rounded(offset * speed);
    const auto inScene = [&](int time) { return Rounded(time / speed); };
    const auto inSource = [&](int time) { return Rounded(time * speed); };
    // A frame stays, also of the source: what has none couldn't be drawn out again.
    const int shortest = std::max(frame, std::min(inScene(frame), length));
    if (atStart) {
        trimstart = std::max(snapshot.trimstart + shift, orgstart);
        globstart = snapshot.globend - inScene(snapshot.trimend - trimstart);
        const int wanted = globstart;
        // Unless it was nearer before.
        if (previous)
            globstart = std::max(globstart, std::min(previous->globend + frame, snapshot.globstart));
        globstart = std::min(globstart, snapshot.globend - shortest);
        // Only when a limit moved the edge, as converting there and back could shift the trim by
        // rounding. With the end at 1600, trimend 400 and speed 0.5, a start held at 860 gives 400
        // - 370 = 30.
        if (globstart != wanted) trimstart = snapshot.trimend - inSource(snapshot.globend - globstart);
    } else {
        trimend = std::min(snapshot.trimend + shift, orgend);
        globend = snapshot.globstart + inScene(trimend - snapshot.trimstart);
        const int wanted = globend;
        if (next) globend = std::min(globend, std::max(next->globstart - frame, snapshot.globend));
        globend = std::max(globend, snapshot.globstart + shortest);
        if (globend != wanted) trimend = snapshot.trimstart + inSource(globend - snapshot.globstart);
    }
    // Points and keys count from the clip's start: when it goes 100 later, they go down by 100 to
    // stay in the scene. It is 0 when the end is dragged.
    const int moved = globstart - snapshot.globstart;
    transInpt = snapshot.transInpt - moved;
    prevTransOutpt = snapshot.prevTransOutpt - moved;
    ClampTransitionPoints();
    weightCurve.ShiftFromSnapshot(-moved);
    timeWarps.ShiftFromSnapshot(-moved);
    Finish();
}

// Follows DragTrim, after which the curves count from the new start already; SetTrimTimes hands
// over the former one.
void MXclip::FitCurvesToRange() {
    weightCurve.CropToRange(globstart, globstart, globend);
    timeWarps.Trim(globstart, globstart, globend);
    Finish();
}

void MXclip::DragScaleEdge(int offset, bool atStart, const MXclip* previous, const MXclip* next,
                           const int* snapTarget) {
    const int frame = GetTicksPerFrame();
    int& moving = atStart ? globstart : globend;
    const int fixed = atStart ? snapshot.globend : snapshot.globstart;
    moving = (atStart ? snapshot.globstart : snapshot.globend) + offset;
    if (atStart && previous) moving = std::max(moving, previous->globend);
    if (!atStart && next) moving = std::min(moving, next->globstart);
    moving = atStart ? std::min(moving, fixed - frame) : std::max(moving, fixed + frame);
    // The snap comes after the limits, so its target has to be held against them again.
    const auto fits = [&](int edge) {
        return atStart ? edge < fixed && (!previous || edge >= previous->globend)
                       : edge > fixed && (!next || edge <= next->globstart);
    };
    if (snapTarget && std::abs(*snapTarget - moving) <= kSnapFrames * frame && fits(*snapTarget))
        moving = *snapTarget;
    // The differences have the same sign at either edge: 1000 to 2000, started at 1200, gives -800
    // / -1000 = 0.8.
    const float factor =
        float(double(moving - fixed) / ((atStart ? snapshot.globstart : snapshot.globend) - fixed));
    ScaleCurves(factor);
    KeepTransitions(factor);
}

void MXclip::DragTransitionPoint(bool intoClip, int offset) {
    // Points less than a frame apart could be snapped onto the same frame.
    const int step = mixerOptions.snapFrames ? GetTicksPerFrame() : 1;
    const int length = globend - globstart;
    if (!intoClip) {
        transInpt =
            SnapTimeToFrame(std::max(std::min(snapshot.transInpt + offset, length), prevTransOutpt + step));
    } else {
        prevTransOutpt =
            SnapTimeToFrame(std::min(std::max(snapshot.prevTransOutpt + offset, 0), transInpt - step));
    }
    Finish();
}

void MXclip::ResetToSource(bool keepLength, bool resetWeights, bool dropWarp) {
    TakeSnapshot();
    // Read before the range changes. At its own speed the clip takes a time t to t * factor +
    // shift: with 100 to 400 of 0 to 1000 over 600 ticks, shift is 100 and factor 0.5, so
    // prevTransOutpt goes from 100 to 150.
    const int shift = trimstart - orgstart, formerEnd = globend, sourceLength = orgend - orgstart;
    const int sceneLength = globend - globstart;
    const float factor = SpeedFactor();
    trimstart = orgstart;
    trimend = orgend;
    globend = globstart + std::max(sourceLength, 1);
    // keepLength only cuts: a source shorter than the clip's time in the scene makes the clip
    // shorter.
    const bool isCut = keepLength && sourceLength > sceneLength;
    if (isCut) {
        trimend = orgstart + sceneLength;
        globend = formerEnd;
    }
    if (resetWeights) {
        weightCurve.Reset();
    } else {
        weightCurve.OffsetScaleTimesFromSnapshot(shift, factor);
    }
    if (dropWarp) {
        timeWarpActive = 0;
    } else {
        timeWarps.ScaleAbout(shift, factor, globend - globstart);
    }
    if (!isCut) {  // beside others that stay, it goes over where it did
        // The distance to the end is what gets scaled: in the same clip, 600 - 500 becomes 50, so
        // transInpt is 950.
        transInpt =
            globend - globstart - Rounded((sceneLength - transInpt) * factor);  // what was cut off plays, too
        prevTransOutpt = Rounded(prevTransOutpt * factor + shift);
    }
    ClampTransitionPoints();
    Finish();
}

}  // namespace kavel
