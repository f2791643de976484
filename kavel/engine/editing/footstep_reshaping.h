// Footsteps that follow a change of the figure's proportions, and stretches of them that the user scales or
// bends. The path of the centre of mass is reshaped with them: each footstep keeps its place beside it.
//
// The sequence is one for all rigs: save, then reshape as often as a drag needs, always from what was saved.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// The footsteps before the change, one entry each. Motion files keep them too.
struct SavedFootsteps {
    std::vector<Point> positions;
    std::vector<float> headings;
    std::vector<Point> comPoints;  // where the centre of mass comes nearest while the foot is down
};
inline SavedFootsteps savedFootsteps;

void SaveFootstepComOffsets(SkeletonRecord& record);
// In free form, and for footsteps shorter than a frame, the places of the footsteps themselves.
void FindFootstepComPoints(SkeletonRecord& record, int first, int last, Point* out);

// After the figure changed: its references and gravity are brought up to date. With adapt the footsteps,
// which must have been saved, are fitted to it. True when that was necessary.
bool AdaptToProportionChange(SkeletonRecord& record, bool adapt);

// What stays where it is when someone who stands at a height gets other legs: the scene's ground, if it is
// about there, and else his own. Rigs may become a hundred times as large, when a scene is in other units
// than a recording.
float GroundFor(float standingHeight, float legLength);

enum class FootstepScaling {
    FollowFigure,  // strides and heights by the legs, widths by the pelvis
    ByUser         // strides, widths, or with equal ratios both; with different ones nothing
};
// The footsteps behind the range follow as they are. With useSaved the saved footsteps are scaled, else the
// rig's own, beside the path of the last change.
void ScaleFootsteps(SkeletonRecord& record, int first, int last, float legRatio, float widthRatio,
                    bool legChanged, bool widthChanged, bool useSaved, FootstepScaling mode);

// Turns each footstep of the range against the one before, so that the path becomes an arc.
void BendFootstepRange(SkeletonRecord& record, int first, int last, float angle, bool useSaved);

}  // namespace kavel
