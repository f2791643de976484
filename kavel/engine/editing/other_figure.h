// A motion meets a figure other than the one it was made for: its keys and footsteps are in the units of that
// one. The footsteps keep its measures, and learn the new ones.
#pragma once

namespace kavel {

struct FormerFigure;
struct SkeletonRecord;

// Gives leg keys a new horse link, and knees that bend as the figure's. Legs of another length get them from
// the refit, once their keys are scaled: before, the feet would be out of reach.
void FitLegKeysToLinks(SkeletonRecord& record, const FormerFigure& former);

// What a layer adds grows with the figure. ratio: of the legs.
void RescaleLayerKeys(SkeletonRecord& layer, float ratio);

// For both that follow. scaleAll: whole positions follow the figure, with longer legs the rig covers more
// ground; else only what concerns the legs. zeroFootHeight: the feet come down to the ground.
//
// Keys in free form, also those of the layers above. Nothing happens when the legs are the same.
void RefitAnimationToFigure(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                            bool zeroFootHeight);
// Footsteps and the keys on them.
void RefitMotionAfterFigureChange(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                                  bool zeroFootHeight);
// The same where legs and soles kept their sizes, and only joints or the body's centre lie elsewhere.
void FollowNewFeet(SkeletonRecord& record, const FormerFigure& former);

// A tail that the former figure didn't have sways on its way.
void SwayNewTail(SkeletonRecord& record);

}  // namespace kavel
