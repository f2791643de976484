// The figure that a motion was made for, and what tells the rig's own from it.
#pragma once

#include <optional>
#include <vector>

#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/structure/own_figure.h"

namespace kavel {

struct SkeletonRecord;

// From which version on files hold the whole motion. Before, footsteps made most of it again.
constexpr int FIRST_WITH_WHOLE_MOTION = 25;

// The footsteps keep the measures of the former figure. What else must be known of it:
struct FormerFigure {
    explicit FormerFigure(const SkeletonRecord& record);

    LimbRecord legs[2];  // without keys
    bool bendsKneesBack;
    float armLengths[2];
    ChainRecord spine;  // the same: the body leans with it, and takes the hips along
    Point rootOffset;   // the centre of mass in the body
};
// Of a motion that was read, from the figure that its file has, or the rig's own where it has none.
FormerFigure GetFigureOfReadMotion(const SkeletonRecord& figure);

float GetArmLength(const LimbRecord& arm);    // without the hand
float RatioTo(float reference, float value);  // old files know no measures: then nothing is scaled
// From the former legs to those that it has. The shorter one tells how high the body is; the other one bends.
float LegRatio(SkeletonRecord& record, const FormerFigure& former);
bool IsOne(float ratio);  // or so little off that nobody sees it

// How far the centre of mass was moved within the body, beyond growing with it.
Point RootShift(const SkeletonRecord& record, const FormerFigure& former, float legRatio);
bool IsRootMoved(const SkeletonRecord& record, const FormerFigure& former, float legRatio);
bool DoLegsDiffer(const SkeletonRecord& record, const FormerFigure& former);
// Feet of another build stand elsewhere on the ground. The others keep their places, also above footsteps
// that they don't reach.
bool DoFeetStandElsewhere(const SkeletonRecord& record, const FormerFigure& former);
// Whether a motion in free form has to follow.
bool HasFigureChanged(SkeletonRecord& record, const FormerFigure& former);

void ClampPivot(const LimbRecord& leg, LimbKeyRecord& key);  // to the toes that the leg has
Point GetPlaceOnFootstep(const LimbRecord& leg);  // below the ankle, from which footsteps are drawn
// From there to the point that the foot turns about in the key, in the axes of the foot.
Point WayToPivot(const LimbRecord& leg, LimbKeyRecord key);

// As long as it lives the record stands on the legs that it had, reaches as far, and flies as long as it did.
class OnFormerLegs {
  public:
    OnFormerLegs(SkeletonRecord& record, const FormerFigure& former);
    ~OnFormerLegs();
    OnFormerLegs(const OnFormerLegs&) = delete;
    OnFormerLegs& operator=(const OnFormerLegs&) = delete;

  private:
    SkeletonRecord& record_;
    LimbRecord present_[2];
    ChainRecord spine_;
    float armLinks_[2][3];
    float pelvisWidth_, gravity_;
    const Point balance_;
};

// While a figure is shaped the motion is still that of the former one, and shown on it as long as this lives.
// Then the figure comes back as it was. The former one may be null: a scene may have been saved meanwhile.
class OnFormerFigure {
  public:
    OnFormerFigure(SkeletonRecord& record, const FormerFigure* former);

  private:
    KeptFigure shaped_;
    std::optional<OnFormerLegs> legs_;
};

// As long as it lives the legs follow their angles, wherever their keys hold the feet. Where an object is
// that feet hold on to is known at the present time alone: at others the angles tell how the legs were posed
// on it.
class LegsByAngles {
  public:
    enum Which { All, OnObjects };
    explicit LegsByAngles(SkeletonRecord& record, Which which = All);
    ~LegsByAngles();
    LegsByAngles(const LegsByAngles&) = delete;
    LegsByAngles& operator=(const LegsByAngles&) = delete;

  private:
    SkeletonRecord& record_;
    std::vector<float> blends_[2];
};

// When a foot stands on the ground that the motion begins on: a run may begin in flight. Where none does, as
// in swimming, the time of the first key.
int FindStandingTime(SkeletonRecord& record);
float GetSoleHeightOf(const LimbRecord& leg);           // as it is posed
float GetSoleHeight(SkeletonRecord& record, int time);  // of the lower foot
// The point that stays in place while strides and heights are scaled: of the first footstep, else of the
// feet.
Point WhereItStands(SkeletonRecord& record, int time);

}  // namespace kavel
