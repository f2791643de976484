// People of all builds who move in many ways: where their joints are at each time. What a studio records of
// them is in angle_recording.h and marker_recording.h.
#pragma once

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "platform/host/base/matrix3.h"

// Axes of recordings: x to the left, y up, z ahead of one who stands. Lengths in centimetres.
struct Build {
    // The constructor scales these lengths to the performer; hipDrop keeps its 0 and neckBack
    // follows from spine.
    float thigh = 43, shin = 42, sole = 8, foot = 14, toe = 6, hip = 9, hipDrop = 0;
    float spine = 18, neck = 9, head = 20;
    float neckBack = 0;  // of the top chest joint
    int chests = 2;
    float collarUp = 14, collar = 3, shoulder = 16, upperArm = 29, forearm = 25, hand = 10;
};

// Indexes into Pose::at. Each side has a block of five joints: the right collar is 12 and the left
// one 17, the right hip 22 and the left one 27, so JointCount is 32.
enum Joint {
    Root,
    Neck = 9,
    Head,
    HeadEnd,  // 1 to 8: chest joints
    Collar,
    Shoulder,
    Elbow,
    Wrist,
    HandEnd,  // right, then left
    Hip = Collar + 10,
    Knee,
    Ankle,
    Ball,
    ToeEnd,  // the same
    JointCount = Hip + 10
};
// Takes a joint of the right block: the left knee is 23 + 5 = 28. Root to HeadEnd have no twin,
// and side 1 would lead to a different joint.
inline int OfSide(Joint joint, int side) {
    return joint + 5 * side;
}

// A stretch of time in which one foot stands, from start up to but not including end. Between two
// steps of a side FootAt carries the foot through the air.
struct Step {
    int side;  // 0 right
    double start, end;
    Point3 ball;  // on the floor
    double heading;
};

// Has no speed at either end and holds 0 or 1 beyond them, so callers need not clamp: 0.25 gives
// 0.0625 * 2.5 = 0.156.
inline double Smooth(double u) {
    u = std::clamp(u, 0.0, 1.0);
    return u * u * (3 - 2 * u);
}

class Performer {
  public:
    enum Kind { Walk, Run, Jump, Stairs, Limp, Sneak, Sidestep, Dance, Sit, Crawl, Kinds };

    // Whatever At needs from chance is drawn here, so the pose at a time does not depend on which
    // times were asked for before. PlanSteps needs the final lengths and the heading, and PlanBody
    // needs the steps and the rhythm. A draw added in between changes what a seed gives from there
    // on.
    Performer(Kind kind, unsigned seed, double seconds) : kind(kind), seconds(seconds), random(seed) {
        const auto vary = [&](float& value, double share) { value *= float(Between(1 - share, 1 + share)); };
        // One size for the whole body, then a share for each length: a thigh ends up between 43 *
        // 0.6 * 0.88 = 22.7 and 43 * 1.15 * 1.12 = 55.4.
        const float size = float(Between(0.6, 1.15));
        for (float* length : {&build.thigh, &build.shin, &build.sole, &build.foot, &build.toe, &build.hip,
                              &build.spine, &build.neck, &build.head, &build.collarUp, &build.collar,
                              &build.shoulder, &build.upperArm, &build.forearm, &build.hand}) {
            *length *= size;
            vary(*length, 0.12);
        }
        // The fraction is cut off, which leaves 1 to 4.
        build.chests = int(Between(1, 4.99));
        // From root to neck there are chests + 1 pieces, and their sum must not depend on the
        // number: with 4 chest joints 18 becomes 10.8, and 5 * 10.8 = 3 * 18.
        build.spine *= 3.0f / float(build.chests + 1);
        build.neckBack = 0.12f * build.spine;
        heading = Between(-3, 3);
        for (double& phase : phases) phase = Between(0, 6.28);
        for (double& rate : rates) rate = Between(0.5, 2.2);
        PlanSteps();
        PlanBody();
    }

    double LegLength() const { return build.thigh + build.shin; }
    std::vector<Step> steps;
    Build build;
    const Kind kind;
    const double seconds;

    // The matrices take points, as rows on the left, from a joint's axes to those of the
    // recording. Chest entries above build.chests are not filled by At.
    struct Pose {
        Matrix3 at[JointCount];
        Point3 Place(int joint) const { return at[joint].Translation(); }
        Point3 Place(Joint joint, int side) const { return at[OfSide(joint, side)].Translation(); }
    };

    // Spine, head and arms are built from the pelvis outwards, but the legs are solved back from
    // the ankle that FootAt gives, so the feet keep their places while the pelvis sways. Keep t
    // between 0 and seconds: a foot in the air needs a planned step on either side.
    Pose At(double t) const {
        Pose pose;
        const double calm = kind == Dance ? 1 : kind == Sit ? 0.2 : 0.35;
        const Body body = BodyAt(t);
        const double crawl = kind == Crawl ? 1.35 : 0;
        const double lean = kind == Run ? 0.15 : kind == Sneak ? 0.4 : kind == Sit ? 0.5 * body.bend : 0.03;
        // The angular speed is 4 * rate, 2 to 8.8 radians a second, so a sway takes 3.1 to 0.7
        // seconds. The index must stay below 24.
        const auto wave = [&](int i, double most) {
            return most * calm * std::sin(rates[i] * 4 * t + phases[i]);
        };
        // The pelvis takes half of the lean and the chest joints share the other half, so the top
        // one has the whole.
        Matrix3 pelvis = Turned(crawl + lean * 0.5 + wave(0, 0.15), wave(1, 0.25), wave(2, 0.12)) *
                         RotateYMatrix(float(body.heading));
        pelvis.SetTranslation(body.place);
        pose.at[Root] = pelvis;
        Matrix3 parent = pelvis;
        for (int i = 1; i <= build.chests; ++i) {
            const float share = 1.0f / float(build.chests);
            parent = Child(
                parent, {0, build.spine, 0},
                Turned(share * (lean * 0.5 + wave(3, 0.3)), share * wave(4, 0.5), share * wave(5, 0.3)));
            pose.at[i] = parent;
        }
        const Matrix3 chest = parent;
        // Neck and head each take back 0.3 * 1.35 = 0.405 of a crawler's pitch, which lifts the
        // face from the floor.
        pose.at[Neck] = Child(chest, {0, build.spine, -build.neckBack},
                              Turned(wave(6, 0.3) - crawl * 0.3, wave(7, 0.4), wave(8, 0.2)));
        pose.at[Head] =
            Child(pose.at[Neck], {0, build.neck, 0}, Turned(wave(9, 0.2) - crawl * 0.3, wave(10, 0.4), 0));
        pose.at[HeadEnd] = Child(pose.at[Head], {0, build.head, 0}, {});
        for (int side = 0; side < 2; ++side) {
            const float out = side ? 1 : -1;
            Matrix3* limb = pose.at + OfSide(Collar, side);
            limb[0] =
                Child(chest, {out * build.collar, build.collarUp, 0}, Turned(0, 0, out * wave(11, 0.1)));
            // The chest of a crawler is tipped by the same angle, so adding it here makes the arms
            // point at the floor. The absolute value below keeps the arm on its own side of the
            // body.
            const double forward = crawl + ArmSwing(t, side) + wave(12 + side, 1.0),
                         outward = 0.2 + std::abs(wave(14 + side, 1.1));
            // At least 0.4, or 1.35 in a run, so that the elbow does not bend backwards.
            const double bend = 0.15 + (kind == Run ? 1.2 : 0.25) + std::abs(wave(16 + side, 1.4)),
                         twist = wave(18 + side, 0.5);
            // Hangs down: first turned about itself, then lifted to the side and ahead.
            const Matrix3 upper = RotateYMatrix(float(twist)) * RotateZMatrix(float(out * outward)) *
                                  RotateXMatrix(float(-forward));
            limb[1] = Child(limb[0], {out * build.shoulder, 0, 0}, upper);
            limb[2] = Child(limb[1], {0, -build.upperArm, 0}, RotateXMatrix(float(-bend)));
            limb[3] =
                Child(limb[2], {0, -build.forearm, 0}, Turned(wave(20, 0.5), wave(21, 0.4), wave(22, 0.4)));
            limb[4] = Child(limb[3], {0, -build.hand, 0}, {});

            Matrix3* leg = pose.at + OfSide(Hip, side);
            const Matrix3 foot = FootAt(t, side);
            const Point3 ankle = foot.Translation();
            const Point3 hip = Point3(out * build.hip, -build.hipDrop, 0) * pelvis;
            const Point3 line = ankle - hip;
            // Outside these limits thigh and shin could not form a triangle.
            const float reach = std::clamp(Length(line), std::abs(build.thigh - build.shin) + 1,
                                           build.thigh + build.shin - 0.05f);
            // Law of cosines: how far down the line from hip to ankle the knee lies. For 43, 42
            // and a reach of 80 it is 6485 / 160 = 40.5, and the knee stands out by 14.4.
            const float along =
                (reach * reach + build.thigh * build.thigh - build.shin * build.shin) / (2 * reach);
            const Point3 down = Normalize(line);
            // Where the knee points: between the directions of foot and pelvis, with the foot's
            // pitch taken out so that a lifted heel does not turn it. A crawler's knees point
            // down.
            Point3 ahead =
                kind == Crawl ? Point3(0, -1, 0) + 0.5f * Ahead(body.heading)
                              : Normalize(foot.Row(2) - Dot(foot.Row(2), Point3(0, 1, 0)) * Point3(0, 1, 0)) +
                                    pelvis.Row(2);
            // Must be square to the line, or the thigh would not keep its length.
            ahead = Normalize(ahead - Dot(ahead, down) * down);
            const Point3 knee = hip + along * down +
                                std::sqrt(std::max(build.thigh * build.thigh - along * along, 0.0f)) * ahead;
            const Point3 end = hip + reach * down;
            // The hinge of the knee, shared by thigh and shin so that both lie in one plane.
            const Point3 left = Normalize(CrossProd(-down, ahead));
            leg[0] = Along(hip - knee, left, hip);
            leg[1] = Along(knee - end, left, knee);
            leg[2] = foot;
            // Differs from the planned ankle where the reach was clamped; the foot then leaves its
            // place rather than stretch the shin.
            leg[2].SetTranslation(end);
            // Undoes the roll that FootAt gave the foot, so the toes stay flat while the heel
            // rises.
            leg[3] = Child(leg[2], {0, -build.sole, build.foot}, RotateXMatrix(float(-RollAt(t, side))));
            leg[4] = Child(leg[3], {0, 0, build.toe}, {});
        }
        return pose;
    }

    bool Stands(int side, double t) const { return FindStep(side, t) != nullptr; }

    // The result points into steps and is void once that vector changes.
    const Step* FindStep(int side, double t) const {
        for (const Step& step : steps)
            if (step.side == side && t >= step.start && t < step.end) return &step;
        return nullptr;
    }

    // Advances the generator. The standard does not fix how the distribution uses it, so a seed
    // may give another performer with another library.
    double Between(double a, double b) { return std::uniform_real_distribution<double>(a, b)(random); }

  private:
    struct Body {
        Point3 place;
        double heading, bend;
    };

    // With points as rows the turn about z comes first, then x, then y.
    static Matrix3 Turned(double x, double y, double z) {
        return RotateZMatrix(float(z)) * RotateXMatrix(float(x)) * RotateYMatrix(float(y));
    }
    // Heading 0 is along z, and a growing heading turns to the left, as RotateYMatrix does.
    static Point3 Ahead(double heading) { return {float(std::sin(heading)), 0, float(std::cos(heading))}; }
    static Point3 Left(double heading) { return {float(std::cos(heading)), 0, float(-std::sin(heading))}; }
    static Matrix3 Child(const Matrix3& parent, const Point3& offset, Matrix3 rotation) {
        rotation.SetTranslation(offset);
        return rotation * parent;
    }
    // Normalizes only up: left must already be of length 1 and square to it.
    static Matrix3 Along(const Point3& up, const Point3& left, const Point3& place) {
        const Point3 y = Normalize(up);
        return Matrix3(left, y, CrossProd(left, y), place);
    }

    // ---- Steps.

    void PlanSteps() {
        const double leg = LegLength();
        // A stride is the seconds from one step of a foot to its next, and duty the share of it
        // that the foot stands. Above 0.5 the feet overlap; with 0.36 and a stride of 1 the right
        // stands until 0.36, the left from 0.5, and between them both are in the air.
        double stride = Between(0.9, 1.3), step = leg * Between(0.45, 0.75), duty = 0.6, climb = 0,
               across = 0, turn = 0;
        if (kind == Run) stride = Between(0.6, 0.75), step = leg * Between(0.8, 1.2), duty = 0.36;
        if (kind == Stairs) climb = leg * Between(0.15, 0.22), step = leg * 0.35;
        if (kind == Sneak) stride *= 1.5, step = leg * 0.4;
        if (kind == Sidestep) across = leg * 0.35, step = 0;
        if (kind == Dance) stride = Between(0.7, 1.1);
        rhythm = stride;
        Point3 place;
        double way = heading;
        if (kind == Sit || kind == Crawl) {
            // One step outlasts the whole recording. FootAt reads it for Sit, but places a
            // crawler's feet by itself.
            for (int side = 0; side < 2; ++side)
                steps.push_back({side, -10, seconds + 10, Side(side, way), way + (side ? 0.1 : -0.1)});
            return;
        }
        if (kind == Jump) {
            // Starts early and ends late so that Former and Next find a step at each time that
            // PlanBody samples.
            for (double t = -3 * stride; t < seconds + 4 * stride; t += stride) {
                for (int side = 0; side < 2; ++side)
                    steps.push_back(
                        {side, t, t + 0.6 * stride, place + Side(side, way), way + (side ? 0.1 : -0.1)});
                place += float(step) * Ahead(way);
            }
            return;
        }
        for (int i = -6; i * stride / 2 < seconds + 4 * stride; ++i) {
            // The mask also works for the negative i at the start, where a remainder would give
            // -1.
            const int side = i & 1;
            double start = i * stride / 2, length = duty * stride;
            // The left foot comes down late and stands for 0.46 of a stride instead of 0.6.
            if (kind == Limp && side) start += 0.1 * stride, length -= 0.14 * stride;
            if (kind == Dance) {
                turn = Between(-0.9, 0.9);
                across = Between(-0.2, 0.2) * leg, step = Between(-0.2, 0.5) * leg;
            }
            way += turn;
            // In a sidestep the left foot opens by twice the distance and the right one closes up
            // to it: with a leg of 85, 59.5 and then 0.
            const double aside = kind == Sidestep && side == 0 ? 0 : across * (kind == Sidestep ? 2 : 1);
            place += float(step) * Ahead(way) + float(aside) * Left(way) + Point3(0, float(climb), 0);
            steps.push_back(
                {side, start, start + length, place + Side(side, way), way + (side ? 0.12 : -0.12)});
        }
    }
    Point3 Side(int side, double way) const { return float((side ? 1 : -1) * build.hip * 0.9) * Left(way); }

    // The steps before and after a time at which the foot is in the air.
    const Step* Former(int side, double t) const {
        // Includes the step that still stands at t, so callers compare t with its end.
        const Step* found = nullptr;
        for (const Step& step : steps)
            if (step.side == side && step.start <= t && (!found || step.start > found->start)) found = &step;
        return found;
    }
    const Step* Next(int side, double t) const {
        // The first match is the nearest one because PlanSteps adds the steps of a side in order
        // of time.
        for (const Step& step : steps)
            if (step.side == side && step.start > t) return &step;
        return nullptr;
    }

    double Flight(double t) const {
        // A parabola over the time in which neither foot stands: 0 at take-off and landing, the
        // full height halfway.
        const double most = kind == Jump ? 0.35 * LegLength() : kind == Run ? 0.06 * LegLength() : 0;
        if (most == 0 || Stands(0, t) || Stands(1, t)) return 0;
        double start = -100, end = 1000;
        for (const Step& step : steps) {
            if (step.end <= t) start = std::max(start, step.end);
            if (step.start > t) end = std::min(end, step.start);
        }
        const double u = (t - start) / (end - start);
        return most * 4 * u * (1 - u);
    }

    // How far the heel is lifted, by an angle at the ball.
    double RollAt(double t, int side) const {
        if (kind == Sit || kind == Crawl) return 0;
        const double most = kind == Sneak || kind == Stairs ? 0.3 : 0.6;
        const Step* step = Former(side, t);
        if (!step) return 0;
        const double length = step->end - step->start;
        // Rises over the last 35% of the stand and is back at 0 after 80% of the way through the
        // air, so the foot lands flat. Standing from 0 to 0.6 with the next step at 1, it lifts
        // from 0.39 and is flat again at 0.92.
        if (t < step->end) return most * Smooth((t - step->end + 0.35 * length) / (0.35 * length));
        const Step* next = Next(side, t);
        return next ? most * (1 - Smooth((t - step->end) / (0.8 * (next->start - step->end)))) : most;
    }

    Matrix3 FootAt(double t, int side) const {
        if (kind == Crawl) {
            const double swing = std::sin(6.2832 * t / rhythm + side * 3.1416) * 0.1 * LegLength();
            const Point3 root = BodyAt(t).place;
            Matrix3 foot = RotateXMatrix(2.6f) * RotateYMatrix(float(heading));
            const Point3 ankle = Point3(root.x, 0, root.z) + Side(side, heading) -
                                 float(build.shin * 0.95 - swing) * Ahead(heading);
            foot.SetTranslation(ankle + Point3(0, build.sole, 0));
            return foot;
        }
        Point3 ball;
        double way = 0;
        const Step *former = Former(side, t), *next = Next(side, t);
        if (former && t < former->end) {
            ball = former->ball;
            way = former->heading;
        } else {
            // Eased so that the foot leaves and arrives without speed: a quarter of the time
            // covers only 0.25 - 0.159 = 0.091 of the way.
            const double u = (t - former->end) / (next->start - former->end),
                         eased = u - std::sin(6.283185 * u) / 6.283185;
            ball = former->ball + float(eased) * (next->ball - former->ball);
            // Flight is added to the foot as it is to the body, so a jump does not by itself bend
            // the legs.
            ball.y += float(0.12 * LegLength() * std::pow(std::sin(3.14159 * u), 2) + Flight(t));
            way = former->heading + eased * (next->heading - former->heading);
        }
        Matrix3 foot = RotateXMatrix(float(RollAt(t, side))) * RotateYMatrix(float(way));
        // The ankle is found from the ball, so the foot rolls about the ball and does not slide.
        // Flat, with sole 8 and foot 14, the ankle is 8 above the ball and 14 behind it.
        foot.SetTranslation(ball - TransformVector({0, -build.sole, build.foot}, foot));
        return foot;
    }

    double ArmSwing(double t, int side) const {
        if (kind == Sit || kind == Dance || kind == Crawl) return 0;
        return (kind == Run ? 0.9 : 0.5) * std::sin(6.2832 * t / rhythm + (side ? 0 : 3.1416));
    }

    // ---- The body goes with the feet, as high as they let it.

    static constexpr double GRID = 1 / 120.0;

    // Samples the path of the pelvis on a fixed grid for BodyAt: first place and heading from the
    // two feet, smoothed, then the height that both legs can reach.
    void PlanBody() {
        const int count = int(seconds / GRID) + 2;
        // Extra time on both sides keeps the repeated end values of Average out of the recording
        // itself.
        const double before = 1.2 * rhythm;
        const int margin = int(before / GRID) + 1, all = count + 2 * margin;
        std::vector<Point3> places;
        std::vector<double> ways, heights;
        // Less than the full leg, so that the knees stay bent.
        const double most = (kind == Sneak ? 0.78 : kind == Run ? 0.93 : 0.96) * LegLength();
        for (int i = 0; i < all; ++i) {
            const double t = (i - margin) * GRID;
            if (kind == Crawl) {
                places.push_back(float(0.25 * LegLength() / rhythm * t) * Ahead(heading));
                ways.push_back(heading);
                heights.push_back(build.thigh + build.sole);
                continue;
            }
            const Matrix3 right = FootAt(t, 0), left = FootAt(t, 1);
            places.push_back((right.Translation() + left.Translation()) / 2 -
                             float(Flight(t)) * Point3(0, 1, 0));
            const auto wayOf = [](const Matrix3& foot) { return std::atan2(foot.Row(2).x, foot.Row(2).z); };
            const double a = wayOf(right), b = wayOf(left);
            // Halfway by the shorter turn: for 3.0 and -3.0 the difference is 0.283 and the result
            // 3.14, not 0.
            double way = a + std::remainder(b - a, 6.283185307) / 2;
            // Keeps the heading free of jumps by a whole turn, which averaging and BodyAt would
            // smear into a spin.
            if (!ways.empty()) way = ways.back() + std::remainder(way - ways.back(), 6.283185307);
            ways.push_back(way);
        }
        const int half = int(rhythm / 4 / GRID);
        places = Average(places, half);
        ways = Average(ways, half);
        if (heights.empty()) {
            for (int i = 0; i < all; ++i) {
                const double t = (i - margin) * GRID;
                double height = 1e9;
                for (int side = 0; side < 2; ++side) {
                    const Point3 ankle = FootAt(t, side).Translation() - Point3(0, float(Flight(t)), 0);
                    const Point3 hip =
                        places[size_t(i)] + float((side ? 1 : -1) * build.hip) * Left(ways[size_t(i)]);
                    const double away = std::hypot(ankle.x - hip.x, ankle.z - hip.z);
                    // The highest hip from which this ankle is within reach; the lower of the two
                    // sides counts. With most 81.6, 30 away and the ankle at 8 it is 8 + 75.9. The
                    // lower bound keeps the root real when a foot is too far off.
                    height = std::min(
                        height, ankle.y + std::sqrt(std::max(most * most - away * away, 0.1 * most * most)));
                }
                heights.push_back(height);
            }
            // Lowest value nearby first, then the average over the same width: each value averaged
            // is at most heights[i], so smoothing cannot lift the hips out of reach. Both must use
            // the same width.
            std::vector<double> low = heights;
            const int near = half / 2;
            for (int i = 0; i < all; ++i)
                for (int k = std::max(i - near, 0); k <= std::min(i + near, all - 1); ++k)
                    low[size_t(i)] = std::min(low[size_t(i)], heights[size_t(k)]);
            heights = Average(low, near);
        }
        for (int i = 0; i < all; ++i) {
            const double t = (i - margin) * GRID;
            Body body{places[size_t(i)], ways[size_t(i)], 0};
            body.place.y = float(heights[size_t(i)] + Flight(t));
            if (kind == Sit) {
                // Of 10 seconds, he sits down from 1.5 to 4 and gets up from 6.5 to 9.
                body.bend = Smooth((t / seconds - 0.15) / 0.25) - Smooth((t / seconds - 0.65) / 0.25);
                body.place += float(body.bend) * (Point3(0, -0.48f * float(LegLength()), 0) -
                                                  0.42f * float(LegLength()) * Ahead(ways[size_t(i)]));
            }
            bodies.push_back(body);
        }
        first = -margin * GRID;
    }
    // Mean of 2 * half + 1 values, with the first and last repeated beyond the ends, so the length
    // stays the same.
    template <typename T>
    static std::vector<T> Average(const std::vector<T>& values, int half) {
        std::vector<T> out;
        const int count = int(values.size());
        for (int i = 0; i < count; ++i) {
            T sum{};
            for (int k = i - half; k <= i + half; ++k) sum += values[size_t(std::clamp(k, 0, count - 1))];
            out.push_back(sum / float(2 * half + 1));
        }
        return out;
    }
    Body BodyAt(double t) const {
        if (bodies.empty()) return {float(0.25 * LegLength() / rhythm * t) * Ahead(heading), heading, 0};
        // Times outside the grid get its ends, and stopping at size - 2 leaves a sample i + 1 to
        // blend with.
        const double place = std::clamp((t - first) / GRID, 0.0, double(bodies.size() - 2));
        const size_t i = size_t(place);
        const float u = float(place - double(i));
        const Body &a = bodies[i], &b = bodies[i + 1];
        return {a.place + u * (b.place - a.place), a.heading + u * (b.heading - a.heading),
                a.bend + u * (b.bend - a.bend)};
    }

    std::mt19937 random;
    // rhythm is the stride in seconds, and first the time of bodies[0], which is below 0.
    double heading = 0, rhythm = 1, first = 0;
    double phases[24], rates[24];
    std::vector<Body> bodies;
};
