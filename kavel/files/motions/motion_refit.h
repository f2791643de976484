// Motion that is fitted to a figure other than the one it was made for: keys and footsteps are in the units of
// that one. The footsteps keep its measures, and learn the new ones.
#pragma once

#include <vector>

#include "kavel/engine/gait/footstep_reshaping.h"
#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// What else must be known of the former figure.
struct FormerFigure {
    explicit FormerFigure(const SkeletonRecord& record);

    LimbRecord legs[2];  // without keys
    ChainRecord spine;   // the same: the body leans with it, and takes the hips along
    Point rootOffset;    // the centre of mass in the body
    SavedFootsteps footsteps = savedFootsteps;
};

// Gives leg keys a new horse link, and knees that bend as the figure's. Legs of another length get them from the
// refit, once their keys are scaled: before, the feet would be out of reach.
void FitLegKeysToLinks(SkeletonRecord& record);

bool DoLegsDiffer(const SkeletonRecord& record, const FormerFigure& former);
// The point that stays in place while strides and heights are scaled: of the first footstep, else of the feet.
Point WhereItStands(SkeletonRecord& record);
// Whether a motion in free form has to follow.
bool HasFigureChanged(SkeletonRecord& record, const FormerFigure& former);

// The soles stay where they were over the footsteps: on other feet the ankle, and the toe that a foot turns about,
// have another place above them.
void KeepSolesOnFootsteps(SkeletonRecord& record, const FormerFigure& former);

// For all of them. scaleAll: whole positions follow the figure, with longer legs the rig covers more ground;
// else only what concerns the legs. zeroFootHeight: the feet come down to the ground.

// Keys in free form, also those of the layers above. Nothing happens when the legs are the same.
void RefitAnimationToFigure(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                            bool zeroFootHeight);
// Footsteps and the keys on them.
void RefitMotionAfterFigureChange(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                                  bool zeroFootHeight);

// Motion from a file. The former figure is stored as the file has it, before the record gets its own. force: also
// if nothing measurable changed. Limbs with IK objects need the master.
void StoreFormerFigure(const SkeletonRecord& record);
void RefitMotionToFigure(SkeletonRecord& record, KavMaster* master, bool scaleAll, bool zeroFootHeight,
                         bool force);

// Hands that are held in the world while a motion is fitted, and feet that are in free form or by a layer. They go on
// holding the same thing, in its new size: the ground, a rail or the figure's own knee. What follows an object of the
// master stays on it.
class HeldLimbs {
  public:
    HeldLimbs(SkeletonRecord& record, const FormerFigure& former, const KavMaster* master);
    void Fit(SkeletonRecord& record, bool scaleAll) const;

  private:
    struct Place {
        LimbRecord* limb;
        int key;
        Point pivot, formerPivot, end;
    };
    std::vector<Place> places_;
    Point ground_;  // where the figure stands
    float ratio_ = 1;
    bool plantsFeet_;  // anew: they are shaped otherwise
};

void DropKeysToFootLevel(SkeletonRecord& record);  // until the lower foot is on the ground

}  // namespace kavel
