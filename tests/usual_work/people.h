// How people move, and what one sees of a figure that doesn't.
//
// She is 180 high, so lengths are centimetres. Times are frames, of which 30 are a second.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <numbers>
#include <numeric>
#include <string>
#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/script/parser.h"

// ---- What people do

constexpr float kGravity = 981.0f / (30 * 30);

// How hard a foot is pulled that goes ahead by a stride: evenly faster at first, and then evenly slower.
constexpr float PullOfFoot(float stride, float frames) {
    return 2 * std::numbers::pi_v<float> * stride / (frames * frames);
}

struct People {
    float legs;    // a foot or knee changes its speed by no more from one frame to the next
    float body;    // nor do hips and face
    float flight;  // for no longer does no foot touch the ground
    float pace;    // in a frame they get on by that at least
};
// With longer or quicker strides nobody walks, but runs.
constexpr People kWalking = {.legs = PullOfFoot(190, 10), .body = 3 * kGravity, .flight = 1, .pace = 2};
// The ground pushes a sprinter up with six times his weight, and so it does with who ducks. Who rises by 20
// is in the air for 12 frames.
constexpr People kRunning = {.legs = PullOfFoot(350, 12), .body = 5 * kGravity, .flight = 12, .pace = 2};
constexpr People kStanding = {.legs = kWalking.legs, .body = kWalking.body, .flight = 0, .pace = 0};

constexpr float kSlowStride = 40;  // in which each hand swings to and fro
constexpr float kSoftGround = 2;   // feet sink in no deeper
constexpr float kSlip = 20;        // in half a second; whoever goes farther is on ice
constexpr float kBentKnees = 75;   // height of the hips; who stands upright has them at 95
constexpr float kUnseen = 1;       // whatever is off by less

// ---- What one sees

// The worst of its kind.
struct Sight {
    float size = 0;
    int frame = 0;

    void Add(float other, int at) {
        if (!(other <= size)) *this = {other, at};
    }
};

class Motion {
  public:
    // Of `ada`, without its last frame: there she stops.
    Motion() {
        constexpr const char* kNodes[] = {
            "#pelvis",      "#head",        "#larm link:4", "#rarm link:4",
            "#lleg link:2", "#rleg link:2", "#lleg link:3", "#rleg link:3",
        };
        std::array<INode*, Parts> nodes;
        for (int i = 0; i < Parts; ++i)
            nodes[i] = run_script((std::string("kavel.getNode ada ") + kNodes[i]).c_str())->as_node();
        const Interval range = run_script("kavel.getCurrentRange ada")->as_interval();
        for (int t = range.Start(); t < range.End(); t += GetTicksPerFrame()) {
            Frame& frame = frames.emplace_back();
            for (int i = 0; i < Parts; ++i) frame.places[i] = nodes[i]->WorldMatrix(t).Translation();
            frame.places[Face] += nodes[Face]->WorldMatrix(t).Row(1) * 20;
            for (const Part foot : {LeftFoot, RightFoot}) AddPoints(nodes[foot], t, frame.feet);
        }
    }

    Sight JoltOfLegs() const { return Jolt({LeftKnee, RightKnee, LeftFoot, RightFoot}); }
    Sight JoltOfBody() const { return Jolt({Hips, Face}); }

    // For how long a hand hangs still beside her while she goes on.
    Sight StillHand() const {
        constexpr float kSwing = 10;
        Sight longest;
        for (const Part hand : {LeftHand, RightHand}) {
            const auto beside = [&](int i) { return frames[i].places[hand] - frames[i].places[Hips]; };
            for (int first = 1; first < Count(); ++first) {
                int i = first;
                while (i < Count() && Length(beside(i) - beside(first)) < kSwing && Way(i) > kWalking.pace)
                    ++i;
                longest.Add(float(i - first), first);
            }
        }
        return longest;
    }

    // For how long no foot touches the ground.
    Sight Flight() const {
        constexpr float kTouching = 2;
        Sight longest;
        for (int i = 0, start = 0; i < Count(); ++i) {
            if (LowestPoint(i) < kTouching) start = i + 1;
            longest.Add(float(i + 1 - start), start);
        }
        return longest;
    }

    // Of a foot below the ground.
    Sight Depth() const {
        Sight deepest;
        for (int i = 0; i < Count(); ++i) deepest.Add(-LowestPoint(i), i);
        return deepest;
    }

    // How far she slides in half a second. Who stands, or rolls over a foot, has a point that stays.
    Sight Slip() const {
        constexpr int kHalfSecond = 15;
        std::vector<float> ways(frames.size());
        for (int i = 1; i < Count(); ++i) {
            const std::vector<Point3>&from = frames[i - 1].feet, &to = frames[i].feet;
            float shortest = INFINITY;
            for (size_t p = 0; p < to.size(); ++p)
                if (from[p].z < kUnseen && to[p].z < kUnseen)
                    shortest = std::min(shortest, OverGround(to[p] - from[p]));
            if (shortest < INFINITY) ways[i] = shortest;
        }
        Sight farthest;
        for (int i = 0; i + kHalfSecond < Count(); ++i)
            farthest.Add(std::accumulate(&ways[i], &ways[i + kHalfSecond], 0.0f), i);
        return farthest;
    }

    Sight HipsBelow(float height) const {
        Sight lowest;
        for (int i = 0; i < Count(); ++i) lowest.Add(height - frames[i].places[Hips].z, i);
        return lowest;
    }

    float Pace() const {
        float way = 0;
        for (int i = 1; i < Count(); ++i) way += Way(i);
        return way / float(Count());
    }

    // How far anything is from where it was in the same frame.
    Sight ChangeSince(const Motion& former) const {
        Sight farthest;
        if (Count() != former.Count()) farthest.Add(INFINITY, std::min(Count(), former.Count()));
        for (int i = 0; i < std::min(Count(), former.Count()); ++i)
            for (int part = 0; part < Parts; ++part)
                farthest.Add(Length(frames[i].places[part] - former.frames[i].places[part]), i);
        return farthest;
    }

  private:
    enum Part { Hips, Face, LeftHand, RightHand, LeftKnee, RightKnee, LeftFoot, RightFoot, Parts };
    struct Frame {
        std::array<Point3, Parts> places;
        std::vector<Point3> feet;  // all that is drawn of them
    };

    static void AddPoints(INode* foot, int time, std::vector<Point3>& points) {
        for (INode* node : foot->Subtree()) {
            auto* const shown = dynamic_cast<GeomObject*>(node->NodeObject());
            if (!shown) continue;
            bool isOurs = false;
            Mesh* const mesh = shown->GetRenderMesh(time, node, nullptr, isOurs);
            const Matrix3 matrix = node->ObjectMatrix(time);
            for (const Point3& vertex : mesh->vertices) points.push_back(vertex * matrix);
            if (isOurs) delete mesh;
        }
    }

    static float OverGround(const Point3& way) { return std::hypot(way.x, way.y); }

    int Count() const { return int(frames.size()); }
    float Way(int frame) const {  // of the hips, since the frame before
        return OverGround(frames[frame].places[Hips] - frames[frame - 1].places[Hips]);
    }
    float LowestPoint(int frame) const { return std::ranges::min(frames[frame].feet, {}, &Point3::z).z; }
    Sight Jolt(std::initializer_list<Part> parts) const {
        Sight hardest;
        for (int i = 1; i + 1 < Count(); ++i)
            for (const Part part : parts) {
                const auto at = [&](int frame) { return frames[frame].places[part]; };
                hardest.Add(Length(at(i + 1) - 2 * at(i) + at(i - 1)), i);
            }
        return hardest;
    }

    std::vector<Frame> frames;
};
