/*
 * Scales and bends footsteps along a path that has one ground point per footstep, where the body's
 * centre of mass came nearest to it. A footstep counts as its path point plus an offset, so that
 * stride length and step width can change separately. Footsteps behind the changed range are
 * carried along. The path and the saved footsteps outlive a call: with useSaved a change starts
 * from what SaveFootstepComOffsets stored, without it from where the last change left the path.
 * AdaptToProportionChange uses this to fit footsteps to a figure with other measures.
 */
#include "kavel/engine/editing/footstep_reshaping.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Y points up, so the ground is x and z.
Point OnGround(const Vec& p) {
    return {p.x, 0, p.z, 1};
}

float GroundDistance(const Vec& a, const Vec& b) {
    return std::hypot(a.x - b.x, a.z - b.z);
}

// The path as the last change left it.
std::vector<Point>& PathPoints() {
    // One path for all records. A call without useSaved goes on from it, so it has to belong to
    // the same track.
    static std::vector<Point> points;
    return points;
}

// Files may hold fewer saved footsteps than the rig has. The others are taken as they are now.
template <typename T, typename Value>
void Complete(std::vector<T>& saved, const FootprintTrack& track, Value value) {
    // With four saved of six footsteps, 4 and 5 are added. Where there are enough, nothing
    // changes.
    for (int i = int(saved.size()); i < track.count; ++i) saved.push_back(value(i));
}

void StartReshaping(const FootprintTrack& track, bool useSaved) {
    SavedFootsteps& saved = savedFootsteps;
    const auto place = [&](int i) { return OnGround(track.positions[i]); };
    Complete(saved.positions, track, [&](int i) { return track.positions[i]; });
    Complete(saved.headings, track, [&](int i) { return track.headings[i]; });
    Complete(saved.comPoints, track, place);
    // The saved points have to be complete by now, as the path becomes a copy of them. Without
    // useSaved it is kept, and footsteps that it lacks get their own ground point, which means no
    // offset.
    if (useSaved) PathPoints() = saved.comPoints;
    Complete(PathPoints(), track, place);
}

// Cuts the range to the footsteps there are: 4 to 9 of six becomes 4 to 5. False when none are
// left, as on an empty track.
bool ClampRange(const FootprintTrack& track, int* first, int* last) {
    *first = std::max(*first, 0);
    *last = std::min(*last, track.count - 1);
    return *first <= *last;
}

// Moves footsteps first to last and their path points on the ground. The footsteps start from the source,
// which may be the track's own positions.
class Scaler {
  public:
    Scaler(FootprintTrack& track, int first, int last) : track_(track), first_(first), last_(last) {}

    // Strides only: each footstep keeps its offset from the path.
    void ScaleStrides(const std::vector<Point>& source, float factor) {
        // The first path point stays in place. Each offset is taken before its path point moves,
        // and each source position is read before it is overwritten, so the source may be the
        // track itself. With the anchor at 0 and a factor of 1.5, a path point at 100 with its
        // footstep at 104 goes to 150 and 154.
        const Point anchor = path_[first_];
        for (int i = first_; i <= last_; ++i) {
            for (int axis : kGroundAxes) {
                const float offset = source[i][axis] - path_[i][axis];
                path_[i][axis] = (path_[i][axis] - anchor[axis]) * factor + anchor[axis];
                track_.positions[i][axis] = path_[i][axis] + offset;
            }
        }
    }

    // The first footstep stays on its stage. Legs become so much shorter only where a recording meets a scene
    // in other units, and there that would be far from the ground.
    void ScaleHeights(float factor) {
        constexpr float kOtherUnits = 0.2f;
        // Heights shrink towards the start height: from 50, with a factor of 0.5, a footstep at 60
        // comes to 55. Below 0.2 they shrink towards zero instead, and with 0.1 it comes to 6.
        const float ground = factor < kOtherUnits ? 0 : GetStartHeight(track_);
        for (int i = first_; i <= last_; ++i) {
            float& height = track_.positions[i].y;
            height = (height - ground) * factor + ground;
        }
    }

    // Offsets from the path only; what exceeds half the pelvis grows with the legs.
    void ScaleWidths(const std::vector<Point>& source, float factor, float formerWidth, float width) {
        // Expects a path that has its final strides, and footsteps that moved with it. With a
        // former half pelvis of 8, a new one of 10 and a factor of 1.5, a distance of 12 becomes
        // (12 - 8) * 1.5 + 10 = 16.
        for (int i = first_; i <= last_; ++i) {
            const float distance = GroundDistance(source[i], path_[i]);
            // A footstep right on the path has no side to move to, and the scale would divide by
            // zero.
            if (distance == 0) continue;
            const float scale = ((distance - formerWidth) * factor + width) / distance;
            for (int axis : kGroundAxes)
                track_.positions[i][axis] = path_[i][axis] + scale * (source[i][axis] - path_[i][axis]);
        }
    }

    // Footsteps and path grow about the same point, so strides and offsets change alike. Heights
    // stay.
    void ScaleAll(const std::vector<Point>& source, float factor) {
        const Point anchor = path_[first_];
        for (int i = first_; i <= last_; ++i) {
            for (int axis : kGroundAxes) {
                track_.positions[i][axis] = (source[i][axis] - anchor[axis]) * factor + anchor[axis];
                path_[i][axis] = (path_[i][axis] - anchor[axis]) * factor + anchor[axis];
            }
        }
    }

    // The footsteps behind keep their places relative to the path's end, which was here before.
    void MoveFollowers(const std::vector<Point>& source, Point formerEnd) {
        // Builds on the path point before, which has already moved, and adds the former distance
        // between the two. If the end went from 100 to 150, a point at 130 goes to 180, and its
        // footstep from 134 to 184.
        for (int i = last_ + 1; i < track_.count; ++i) {
            const Point former = path_[i];
            for (int axis = 0; axis < 3; ++axis) {
                path_[i][axis] = path_[i - 1][axis] + (former[axis] - formerEnd[axis]);
                track_.positions[i][axis] = path_[i][axis] + (source[i][axis] - former[axis]);
            }
            // The next distance is again one between former points; the path itself already holds
            // the new one.
            formerEnd = former;
        }
    }

  private:
    static constexpr int kGroundAxes[] = {0, 2};

    FootprintTrack& track_;
    std::vector<Point>& path_ = PathPoints();
    int first_;
    int last_;
};

// Turns a footstep by half the angle and all behind it by the whole, about the footstep's path point.
void BendFootsteps(FootprintTrack& track, int first, float angle, const std::vector<Point>& positions,
                   const std::vector<float>& headings) {
    std::vector<Point>& path = PathPoints();
    // A copy, because the loop writes to this path point too. It turns about itself and so stays
    // where it is.
    const Point centre = path[first];
    const Matrix whole = AffineRotationY(angle);
    const Matrix half = AffineRotationY(angle / 2);
    const auto turn = [&](const Vec& point, const Matrix& rotation, Vec& out) {
        const Vec offset = AffineTransformPoint(point - centre, rotation);
        out = centre + offset;
    };
    for (int i = first; i < track.count; ++i) {
        turn(positions[i], i == first ? half : whole, track.positions[i]);
        track.headings[i] = headings[i] + (i == first ? angle / 2 : angle);
        turn(path[i], whole, path[i]);
    }
}

// Old files have no references: nothing is scaled then.
float RatioTo(float reference, float value) {
    return reference > 0 ? value / reference : 1;
}

}  // namespace

// Small heights count as standing on the ground: with legs of 90 the limit is 9, so 8 gives 0
// while 10 stays 10.
float GroundFor(float standingHeight, float legLength) {
    constexpr float ABOUT = 0.1f;
    return std::abs(standingHeight) < ABOUT * legLength ? 0 : standingHeight;
}

// Has to run before a change with useSaved is to start from the present footsteps. On an empty
// track, what was saved earlier remains.
void SaveFootstepComOffsets(SkeletonRecord& record) {
    const FootprintTrack& track = record.footsteps;
    if (track.count < 1) return;
    savedFootsteps.positions = track.positions;
    savedFootsteps.headings = track.headings;
    savedFootsteps.comPoints.resize(track.count);
    FindFootstepComPoints(record, 0, track.count - 1, savedFootsteps.comPoints.data());
}

// Room for last - first + 1 points is needed. Each starts as the footstep's own ground point,
// which remains in free form, without horizontal keys, and for contacts shorter than a frame.
void FindFootstepComPoints(SkeletonRecord& record, int first, int last, Point* out) {
    const FootprintTrack& track = record.footsteps;
    for (int i = first; i <= last; ++i) out[i - first] = OnGround(track.positions[i]);
    if (record.freeForm) return;
    // The path is built in the scratch record and read from there, not from the record's own
    // horizontal keys.
    BuildFootstepMotionInScratch(record);
    const HorizontalKeyList& path = record.scratch->horizontalKeys;
    if (path.records.empty()) return;

    const int frame = GetTicksPerFrame();
    for (int i = first; i <= last; ++i) {
        const StepEntry& step = track.EntryOf(i);
        float nearest = INFINITY;
        // The last frame looked at begins one frame before lift-off: a contact of 480 ticks from
        // 0, at 160 per frame, is sampled at 0, 160 and 320.
        for (int time = step.start; time <= step.start + step.duration - frame; time += frame) {
            Point com;
            EvaluateHorizontalAtTime(path, float(path.track->GetEasedKeyParameter(time, true)), com);
            const float distance = GroundDistance(com, track.positions[i]);
            // Of equally near points the earliest is kept.
            if (distance >= nearest) continue;
            nearest = distance;
            out[i - first] = OnGround(com);
        }
    }
}

// Returns whether footsteps were adapted, which takes at least two of them. A reference of zero
// means that the measure isn't known and counts as unchanged. Gravity and references are brought
// up to date even when nothing is adapted.
bool AdaptToProportionChange(SkeletonRecord& record, bool adapt) {
    FootprintTrack& track = record.footsteps;
    const float legLength = ComputeLegLengths(record), pelvisWidth = record.pelvisDims[CentreToHip];
    const bool legChanged = track.refLegLength > 0 && !IsNearZero(legLength - track.refLegLength);
    const bool widthChanged = track.refPelvisWidth > 0 && !IsNearZero(pelvisWidth - track.refPelvisWidth);
    const bool gravityChanged = !IsNearZero(record.gravity - track.refGravity);
    const bool adapts = adapt && (legChanged || widthChanged || gravityChanged) && track.count > 1;
    if (adapts) {
        ScaleFootsteps(record, 0, track.count - 1, RatioTo(track.refLegLength, legLength),
                       RatioTo(track.refPelvisWidth, pelvisWidth), legChanged, widthChanged, true,
                       FootstepScaling::FollowFigure);
        RebuildFootstepMatrices(track);
    }
    // Gravity keeps its ratio to the figure's height: 900 at a height of 180 becomes 600 at 120.
    if (track.refHeight > 0)
        record.gravity = track.refGravity / track.refHeight * ComputeFigureHeight(record);
    // Comes after the scaling and the gravity, which still need the former measures.
    StoreMeasures(record);
    track.refReach = GetFootReach(record);
    return adapts;
}

void ScaleFootsteps(SkeletonRecord& record, int first, int last, float legRatio, float widthRatio,
                    bool legChanged, bool widthChanged, bool useSaved, FootstepScaling mode) {
    FootprintTrack& track = record.footsteps;
    if ((!legChanged && !widthChanged) || !ClampRange(track, &first, &last)) return;
    StartReshaping(track, useSaved);
    // A reference to the track, so it shows what earlier steps have done, while the source may be
    // the saved footsteps.
    const std::vector<Point>& own = track.positions;
    const std::vector<Point>& source = useSaved ? savedFootsteps.positions : own;
    // Copied before the scaling moves it: the footsteps behind are placed by it.
    const Point formerEnd = PathPoints()[last];

    Scaler scaler(track, first, last);
    if (mode == FootstepScaling::FollowFigure) {
        // The order matters: widths are measured from the path after the strides have moved it, so
        // they are read from the track and not from the saved footsteps.
        scaler.ScaleStrides(own, legRatio);
        scaler.ScaleHeights(legRatio);
        scaler.ScaleWidths(own, legRatio, track.refPelvisWidth, record.pelvisDims[CentreToHip]);
    } else if (legChanged && widthChanged) {
        if (legRatio == widthRatio) scaler.ScaleAll(source, legRatio);
    } else if (legChanged) {
        scaler.ScaleStrides(source, legRatio);
    } else {
        // Everything is widened, then the path is drawn back by the inverse, so strides keep their
        // length and only offsets grow. With a ratio of 1.25, a path point at 100 and its footstep
        // at 108 go to 125 and 135, then to 100 and 110. The second step has to read the track,
        // where the first one's result is.
        scaler.ScaleAll(source, widthRatio);
        scaler.ScaleStrides(own, 1 / widthRatio);
    }
    scaler.MoveFollowers(source, formerEnd);
}

// Bends add up along the range: with an angle of 10 for footsteps 2 to 4, these turn by 5, 15 and
// 25, and all behind them by 30.
void BendFootstepRange(SkeletonRecord& record, int first, int last, float angle, bool useSaved) {
    FootprintTrack& track = record.footsteps;
    if (!ClampRange(track, &first, &last)) return;
    StartReshaping(track, useSaved);
    for (int i = first; i <= last; ++i) {
        // Only the first bend may start from the saved footsteps. The later ones go on from the
        // track, or they would undo the bends before them.
        const bool fromSaved = useSaved && i == first;
        BendFootsteps(track, i, angle, fromSaved ? savedFootsteps.positions : track.positions,
                      fromSaved ? savedFootsteps.headings : track.headings);
    }
}

}  // namespace kavel
