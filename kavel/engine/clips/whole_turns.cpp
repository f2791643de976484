/*
 * Blends the rotation of one body over that of another without a jump when they come to face
 * opposite ways. FindWholeTurns goes through the frames beforehand, splits them into runs around
 * each blend, and adds up how far the two are turned and tilted against each other, past half a
 * turn if need be. BlendTurns looks up the run that covers a frame and takes the blend's share of
 * that way; elsewhere it takes the short one. The lookup needs the runs in ascending order of
 * start, as FindWholeTurns gives them.
 */
#include "kavel/engine/clips/whole_turns.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// Nobody turns as far in a frame: there one clip ends and another one begins.
constexpr float kCut = 2 * kPi / 3;

Rotation Turned(const Rotation& body, float angle) {
    return body * Rotation{0, std::sin(angle / 2), 0, std::cos(angle / 2)};
}

float GetShortWay(float angle) {
    return std::remainder(angle, kTwoPi);
}

// None while one of them is upside down: it faces nowhere then.
std::optional<float> GetTurnBetween(const BlendedTurn& bodies) {
    // The sum below is the squared cosine of half the tilt, so 0.25 is reached when one body leans
    // 120 degrees from the other.
    constexpr float kUpsideDown = 0.25f;
    const Rotation way = Inverse(bodies.below) * bodies.above;
    if (way.y * way.y + way.w * way.w < kUpsideDown) return std::nullopt;
    return GetShortWay(2 * std::atan2(way.y, way.w));
}

// What is left when the one above looks the same way as the one below.
Rotation GetTiltBetween(const BlendedTurn& bodies, float turned) {
    return Inverse(bodies.below) * Turned(bodies.above, -turned);
}

// About an axis, by the vector's length.
Rotation TurnAbout(const Vec& way) {
    // sin(angle / 2) / angle goes towards 0.5 as the angle shrinks. A zero vector takes that limit
    // instead of a division by zero.
    const float angle = float(Length(way)), share = angle > 0 ? std::sin(angle / 2) / angle : 0.5f;
    return {way.x * share, way.y * share, way.z * share, std::cos(angle / 2)};
}

Vec GetShortTurn(const Rotation& turn) {
    // A quaternion and its negative are the same rotation. The one nearer to no turn keeps the
    // angle below within pi.
    const Rotation near = Aligned(turn, Rotation());
    const Vec axis = {near.x, near.y, near.z};
    const float length = float(Length(axis));
    return length > 0 ? axis * (2 * std::atan2(length, near.w) / length) : Vec{0, 0, 0};
}

// From frame to frame it goes on, also past upside down: most of it the short way.
void FollowTilts(std::span<const std::optional<BlendedTurn>> bodies, std::vector<WholeTurn::Frame>& frames) {
    Vec way = {0, 0, 0}, farthest = way;
    Rotation before;
    for (std::size_t i = 0; i < frames.size(); ++i) {
        if (bodies[i]) {
            const Rotation tilt = GetTiltBetween(*bodies[i], frames[i].turned);
            // Only the step since the frame before is added, so the sum can pass half a turn:
            // steps of 100, 50 and 50 degrees about one axis make 200, not 160 the other way.
            way += GetShortTurn(Inverse(before) * tilt);
            before = tilt;
        }
        frames[i].tilted = way;
        if (Length(way) > Length(farthest)) farthest = way;
    }
    if (Length(farthest) <= kPi) {  // it never gets there
        for (WholeTurn::Frame& frame : frames) frame.tilted = {0, 0, 0};
        return;
    }
    // The same tilts can be told with one full turn less about the farthest axis. Frames count by
    // w * (1 - w), which is 0.25 at an even blend and 0 where one body is alone. The turn is taken
    // off only if that makes the sum smaller by more than a tenth.
    const Vec whole = farthest * (kTwoPi / float(Length(farthest)));
    const auto lengthWithout = [&](const Vec& turns) {
        double length = 0;
        for (std::size_t i = 0; i < frames.size(); ++i)
            if (bodies[i])
                length += Length(frames[i].tilted - turns) * bodies[i]->weight * (1 - bodies[i]->weight);
        return length;
    };
    constexpr double kClearly = 0.9;
    if (lengthWithout(whole) < kClearly * lengthWithout({0, 0, 0}))
        for (WholeTurn::Frame& frame : frames) frame.tilted -= whole;
}

// Goes on from frame to frame. Where nobody knows, it is straight.
std::vector<float> GetWholeWay(std::span<const std::optional<float>> turns) {
    std::vector<float> way(turns.size());
    int known = -1;
    for (int i = 0; i < int(way.size()); ++i) {
        if (!turns[i]) continue;
        const float turn = *turns[i];
        // After 170 degrees a turn of -170 is 20 further on, so it is kept as 190.
        way[i] = known < 0 ? turn : way[known] + GetShortWay(turn - way[known]);
        for (int k = known + 1; k < i; ++k)
            way[k] = known < 0 ? turn : std::lerp(way[known], way[i], float(k - known) / (i - known));
        known = i;
    }
    if (known >= 0) std::fill(way.begin() + known + 1, way.end(), way[known]);
    return way;
}

// Before one body is seen alone again, the blend goes on to it the short way: whole turns aren't turned back.
void GoOverToEnd(std::span<const float> weights, std::vector<WholeTurn::Frame>& frames) {
    const float end = weights.back();
    if (end != 0 && end != 1) return;
    const auto left = [&](std::size_t i) { return std::abs(weights[i] - end); };
    // Goes back to where the last steady approach to the end weight began. Without one, fade stays
    // the last frame and the loop at the end doesn't run, so it never divides by zero.
    std::size_t fade = weights.size() - 1;
    while (fade > 0 && left(fade - 1) > left(fade)) --fade;
    const auto wholeTurns = [&](float angle) {
        // If a way of 360 degrees fades from weight 1 to 0, its share would fall from 360 to 0.
        // The full turn added along the fade holds it at 360, which looks like 0. From 0 to 1 the
        // turn is subtracted, and the share stays at 0.
        return kTwoPi * std::round(left(fade) * angle / kTwoPi) * (end == 0 ? 1 : -1);
    };
    const float turns = wholeTurns(frames[fade].turned);
    const Vec tilted = frames[fade].tilted;
    const float tilt = float(Length(tilted)), tilts = tilt > 0 ? wholeTurns(tilt) / tilt : 0;
    for (std::size_t i = fade + 1; i < weights.size(); ++i) {
        const float gone = 1 - left(i) / left(fade);
        frames[i].shown += turns * gone;
        frames[i].leaning = tilted * (tilts * gone);
    }
}

}  // namespace

Rotation BlendTurns(const std::vector<WholeTurn>& turns, float frame, const BlendedTurn& bodies) {
    const auto next = std::ranges::upper_bound(turns, frame, {}, &WholeTurn::start);
    const float at = next == turns.begin() ? 0 : frame - next[-1].start;
    if (next == turns.begin() || at >= float(next[-1].frames.size()))
        return SlerpAligned(bodies.below, bodies.above, bodies.weight);
    const std::vector<WholeTurn::Frame>& frames = next[-1].frames;
    const std::size_t i = std::size_t(at);
    const WholeTurn::Frame &from = frames[i], &to = frames[std::min(i + 1, frames.size() - 1)];
    const float turned = std::lerp(from.turned, to.turned, at - i);
    const Vec tilted = Lerp(from.tilted, to.tilted, at - i), leaning = Lerp(from.leaning, to.leaning, at - i);
    // What remains of the present tilt once the stored way is undone goes the short way. At weight
    // 1, without leaning, the product below is the whole tilt again; at weight 0 it is none.
    const Rotation rest = Inverse(TurnAbout(tilted)) * GetTiltBetween(bodies, turned);
    const Rotation tilt = TurnAbout(tilted * bodies.weight + leaning) * SlerpAligned({}, rest, bodies.weight);
    return Turned(bodies.below * tilt, std::lerp(from.shown, to.shown, at - i));
}

std::vector<WholeTurn> FindWholeTurns(const std::vector<std::optional<BlendedTurn>>& frames, int firstFrame) {
    std::vector<std::optional<float>> turns;
    std::vector<float> weights;
    for (const auto& bodies : frames) {
        turns.push_back(bodies ? GetTurnBetween(*bodies) : std::nullopt);
        weights.push_back(bodies ? bodies->weight : 0);
    }
    const auto isBlended = [&](std::size_t i) { return weights[i] > 0 && weights[i] < 1; };
    const auto goesOn = [&](std::size_t i) {
        if (i + 1 >= frames.size() || !frames[i] || !frames[i + 1]) return false;
        const bool isCut =
            turns[i] && turns[i + 1] && std::abs(GetShortWay(*turns[i + 1] - *turns[i])) > kCut;
        return !isCut && (isBlended(i) || isBlended(i + 1));
    };
    std::vector<WholeTurn> found;
    for (std::size_t first = 0, last = 0; first < frames.size(); first = std::max(last, first + 1)) {
        // The run may begin and end with a frame that isn't blended. The next one starts at the
        // frame where this one ended, so both can share it; a run of a single frame moves on by
        // one.
        last = first;
        while (goesOn(last) && (last == first || isBlended(last))) ++last;
        const std::size_t count = last + 1 - first;
        const std::vector<float> way = GetWholeWay({&turns[first], count});
        WholeTurn turn;
        turn.start = float(firstFrame + int(first));
        for (std::size_t i = 0; i < way.size(); ++i)
            turn.frames.push_back({way[i], way[i] * weights[first + i], {0, 0, 0}, {0, 0, 0}});
        FollowTilts({&frames[first], way.size()}, turn.frames);
        const auto isLongWay = [](const WholeTurn::Frame& frame) {
            return std::abs(frame.turned) > kPi || Length(frame.tilted) > 0;
        };
        if (std::ranges::none_of(turn.frames, isLongWay)) continue;
        GoOverToEnd({&weights[first], count}, turn.frames);
        found.push_back(std::move(turn));
    }
    return found;
}

}  // namespace kavel
