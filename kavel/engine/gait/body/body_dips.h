// Where feet are far away the body comes down to them, and only as far as it has to: it dips. It would drop
// in the frame in which a foot lifts off or comes down there, and jump up behind it, so that it goes on a
// way. The way is the same whichever keys lie on it. A key that is put on it leaves the body as it is, and
// goes along with it when footsteps change.
#pragma once

#include <vector>

#include "kavel/engine/keys/footstep_timing.h"

namespace kavel {

struct SkeletonRecord;

// How long before a dip the body begins to come down, in ticks: a moment for a bent knee, a whole step for a
// lunge.
float TimeToComeDown(float depthInLegLengths);

// A key so far from another one has no part in how the body comes down there.
constexpr int kAroundDips = 60 * kGaitFrame;

// Of one key: from the height that it would have to where it is, over the ground.
struct Dip {
    int time;
    float depth;
    float height;
};

class BodyDips {
  public:
    BodyDips(std::vector<Dip> keys, float legLength);  // by time

    // How high over the ground the body is where it would be as high as wanted. One that is usually higher
    // there is on its way down already: it goes no further than the way does.
    float GetHeightOnWay(int time, float wanted, float usual) const;
    // How far the body has come down where it is so high.
    float GetDepthAt(int time, float height) const;

  private:
    template <typename Action>
    void ForEachWay(int time, Action action) const;
    float GetDepthOnWay(const Dip& dip, int time) const;

    std::vector<Dip> dips;
    float legLength;
};

// Who climbs rises all the way: he would sink between one foot's landing and the other one's lift-off, as on
// level ground, and the knee behind would straighten and bend again before it leaves. So he lands lower,
// which is no dip.
struct StepUp {
    int liftedKey = -1;  // where the other foot leaves
    float share = 0;     // of a whole stair
};
constexpr float kMostForStepUp = 0.03f;  // in leg lengths
StepUp FindStepUp(const SkeletonRecord& record, int landingKey);

// How much lower the body is at a key than it would be over nearer footsteps.
float GetLoweringOfKey(const SkeletonRecord& record, int key);
Dip GetDipOfKey(const SkeletonRecord& record, int key);

// How high a new key would have the body over nearer footsteps, in leg lengths over the ground: one that
// leaves it as it is on its way to a dip goes along with that.
enum class BodyIs { AsBefore, Posed };
float GetWantedHeight(const SkeletonRecord& record, int time, float height, BodyIs body);

}  // namespace kavel
