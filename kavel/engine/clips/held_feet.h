// Feet that would slide where one clip goes over into the next. The body follows those that stand in both
// clips, and the legs hold what still slides. Motion flow and mixer put their clips together with it.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/values.h"

namespace kavel {

struct FlowPathSample;
struct SkeletonRecord;
struct TransitionFeet;

// What the record is blended from at a time.
struct BlendedClips {
    ClipMoment from, to;
    float weight = 0;
};

// Where the feet of clips are: each is posed once for a time. The clips stay as they are while this lives.
class ClipFeet {
  public:
    struct Places {
        Point feet[2];
        bool areUp[2];  // high over the body
    };
    const Places& At(SkeletonRecord& clip, int time);

  private:
    std::map<std::pair<const SkeletonRecord*, int>, Places> known;
};

// What a leg adds to the way of its foot, against the body, in each frame from the transition on. Behind the
// last one it goes on adding that.
struct LegHold {
    std::vector<Point> own = {{0, 0, 0, 0}};
    std::vector<float> left = {0};  // of what it added before
};

// Those that stand in both clips, seen from the frame before. In a clip that has ended all stand that are
// down; one that waits for its turn does as when it begins.
std::array<bool, 2> GetPlantedFeet(ClipFeet& clipFeet, const BlendedClips& before, BlendedClips now);

struct FootSlide {
    double frame = kGaitFrame;  // ticks, whatever the scene's are
    std::vector<Point>
        body;         // how far it has moved in each frame, and behind the last one; empty: not at all
    LegHold legs[2];  // the right one first
};

// The body follows a foot that stands. A leg that holds its foot lets go in the air, also behind the
// transition, until the next one begins; a foot that is on the ground all the time takes a step. pose puts
// the record into its posture at a time.
FootSlide MeasureFootSlide(SkeletonRecord& record, const TransitionFeet& feet, int next,
                           const std::function<void(int)>& pose,
                           const std::function<BlendedClips(int)>& clipsAt, ClipFeet& clipFeet);

// What the legs add along a path of several clips.
class HeldFeet {
  public:
    // The next transition, from the frame in which it begins to that of the one behind it. On the path its
    // clips may look another way than where they were measured.
    void Add(const std::vector<FlowPathSample>& path, const FootSlide& slide, float begin, float end,
             float heading);
    void Trim(const std::vector<FlowPathSample>& path, int frames);  // others will follow

    // The record has its posture at that time of the path.
    void Hold(int leg, int time, SkeletonRecord& record) const;

  private:
    struct Ways {
        Point feet[2] = {{0, 0, 0, 0}, {0, 0, 0, 0}};
    };
    std::vector<Ways> frames;  // seen from the body: the path may be bent
    Ways last;                 // where the last transition added ends, as the path lies
};

}  // namespace kavel
