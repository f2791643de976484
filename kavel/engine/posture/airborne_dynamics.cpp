#include "kavel/engine/posture/airborne_dynamics.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

constexpr float kBlendFrame = 160;
constexpr float kSpeedTolerance = 0.2f;       // scene units a frame
constexpr float kSpeedTolerancePart = 0.05f;  // of the speed, which is what counts for small figures
constexpr float kMaxTangentScale = 20;

// A blend covers its first and last frame as fast as the flight beside it. At high frame rates the feet may
// be on the ground for less than two such frames.
float BlendFrameWithin(float duration) {
    return std::min(kBlendFrame, duration / 2);
}

// Between events that are so close the body only goes from key to key: it would dip for a flight beside them.
// Two frames, also of a film: it moves the same once the scene is played at a higher rate.
int LongestWithoutBlend() {
    constexpr int kFilmFrame = 200;
    return 2 * std::max(GetTicksPerFrame(), kFilmFrame);
}

// The height on the way from a flight's start to its end.
float EvaluateFlight(const SkeletonRecord& record, const AirbornePeriod& flight, int time,
                     float keyedHeight) {
    const SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    const float start = keys[flight.firstAirKey].height;
    const float end = keys[flight.landingKey].height;
    if (time == flight.landingTime) return end;
    // Footsteps that came there, but have no motion yet, make no flight of what is posed around them.
    const int frameTicks = GetTicksPerFrame();
    if (IsFreeFormAtTime(record, flight.liftOffTime + frameTicks) ||
        IsFreeFormAtTime(record, flight.landingTime - frameTicks))
        return keyedHeight;

    const float gravity = GravityPerTick(record);
    const auto arc = [&](float elapsed) {
        return start + flight.liftOffSpeed * elapsed - gravity * elapsed * elapsed * 0.5f;
    };
    const float elapsed = float(time - flight.liftOffTime);
    const float duration = float(flight.landingTime - flight.liftOffTime);
    const float frame = float(frameTicks);
    float height = arc(elapsed);
    if (duration > 0 && std::abs(arc(duration) - end) > 0.5f * gravity * frame * frame) {
        const float f = elapsed / duration;
        height = (1 - f) * height + f * keyedHeight;
    }
    return height;
}

// However long somebody stands before a flight or after it, he bends his knees for it only this long. He
// would go down on them.
constexpr int kLongestBend = 20 * kGaitFrame;

// How much lower he is meanwhile than he would be without the flight.
float GetBendAfterLanding(const SkeletonRecord& record, const AirbornePeriod& flight, int time) {
    const float part = float(time - flight.landingTime) / kLongestBend;
    if (part >= 1) return 0;
    const float speed = flight.landingSpeed * kBlendFrame;
    const float scale =
        SolveStartTangentScale(kBlendFrame / kLongestBend, 0, 0, speed, 0, 0, 0, kMaxTangentScale);
    const float tension = record.verticalKeys.records[flight.landingKey].ballisticTension;
    return BlendCubic(part, 0, 0, speed, 0, (1 - tension) * scale, 0);
}

float GetBendBeforeLiftOff(const SkeletonRecord& record, const AirbornePeriod& flight, int time) {
    const float part = 1 - float(flight.liftOffTime - time) / kLongestBend;
    if (part <= 0) return 0;
    const float speed = flight.liftOffSpeed * kBlendFrame;
    const float scale =
        SolveEndTangentScale(1 - kBlendFrame / kLongestBend, 0, 0, 0, speed, 0, 0, kMaxTangentScale);
    const float tension = record.verticalKeys.records[flight.firstAirKey].ballisticTension;
    return BlendCubic(part, 0, 0, 0, speed, 0, (1 - tension) * scale);
}

// From one key to the next one without a flight beside them.
float EvaluateStand(const VerticalKeyRecord& from, const VerticalKeyRecord& to, float part) {
    return BlendCubic(part, from.height, to.height, 0, 0, 0, 0);
}

// From the key before a flight, which the curve leaves flat, to the lift-off.
float EvaluateLiftOff(const SkeletonRecord& record, const AirbornePeriod& flight, int window, int time,
                      float keyedHeight) {
    if (IsFreeFormAtTime(record, flight.liftOffTime + GetTicksPerFrame())) return keyedHeight;
    const VerticalKeyRecord& from = record.verticalKeys.records[flight.firstAirKey - 1];
    const VerticalKeyRecord& to = record.verticalKeys.records[flight.firstAirKey];
    const float duration = float(window);
    if (window > kLongestBend)
        return EvaluateStand(from, to, 1 - (flight.liftOffTime - time) / duration) +
               GetBendBeforeLiftOff(record, flight, time);
    const float frameLength = BlendFrameWithin(duration);
    const float speed = flight.liftOffSpeed * frameLength;
    const float scale = SolveEndTangentScale((duration - frameLength) / duration, from.height, to.height, 0,
                                             speed, 0, 0, kMaxTangentScale);
    return BlendCubic((time - (flight.liftOffTime - window)) / duration, from.height, to.height, 0, speed, 0,
                      (1 - to.ballisticTension) * scale);
}

// From the landing to the next key, where the curve arrives flat.
float EvaluateLanding(const SkeletonRecord& record, const AirbornePeriod& flight, int window, int time,
                      float keyedHeight) {
    if (window <= LongestWithoutBlend() || IsFreeFormAtTime(record, flight.landingTime - GetTicksPerFrame()))
        return keyedHeight;
    const VerticalKeyRecord& from = record.verticalKeys.records[flight.landingKey];
    const VerticalKeyRecord& to = record.verticalKeys.records[flight.landingKey + 1];
    const float duration = float(window);
    if (window > kLongestBend)
        return EvaluateStand(from, to, (time - flight.landingTime) / duration) +
               GetBendAfterLanding(record, flight, time);
    const float frameLength = BlendFrameWithin(duration);
    const float speed = flight.landingSpeed * frameLength;
    const float scale = SolveStartTangentScale(frameLength / duration, from.height, to.height, speed, 0, 0, 0,
                                               kMaxTangentScale);
    return BlendCubic((time - flight.landingTime) / duration, from.height, to.height, speed, 0,
                      (1 - from.ballisticTension) * scale, 0);
}

// One key on the ground between two flights. The body comes to rest there from a flight before a free-form
// period, and sets off from rest for one behind it.
float EvaluateBridge(const SkeletonRecord& record, const AirbornePeriod& flight, const AirbornePeriod& next,
                     int time, float keyedHeight) {
    const int frame = GetTicksPerFrame(), window = next.liftOffTime - flight.landingTime;
    if (IsFreeFormAtTime(record, next.liftOffTime + frame))
        return EvaluateLanding(record, flight, window, time, keyedHeight);
    if (IsFreeFormAtTime(record, flight.landingTime - frame))
        return window > LongestWithoutBlend() ? EvaluateLiftOff(record, next, window, time, keyedHeight)
                                              : keyedHeight;
    const VerticalKeyRecord& from = record.verticalKeys.records[flight.landingKey];
    const VerticalKeyRecord& to = record.verticalKeys.records[next.firstAirKey];
    const float duration = float(window);
    if (window > kLongestBend)
        return EvaluateStand(from, to, (time - flight.landingTime) / duration) +
               GetBendAfterLanding(record, flight, time) + GetBendBeforeLiftOff(record, next, time);
    const float frameLength = BlendFrameWithin(duration);
    const float startSpeed = flight.landingSpeed * frameLength;
    const float endSpeed = next.liftOffSpeed * frameLength;
    const float startScale = SolveStartTangentScale(frameLength / duration, from.height, to.height,
                                                    startSpeed, endSpeed, 3, 0, kMaxTangentScale);
    const float endScale = SolveEndTangentScale((duration - frameLength) / duration, from.height, to.height,
                                                startSpeed, endSpeed, startScale, 0, kMaxTangentScale);
    return BlendCubic((time - flight.landingTime) / duration, from.height, to.height, startSpeed, endSpeed,
                      (1 - from.ballisticTension) * startScale, (1 - to.ballisticTension) * endScale);
}

// Halves the range until the curve covers the wanted distance, or only one number is left.
template <typename Distance>
float SolveTangentScale(float target, float low, float high, const Distance& distance) {
    const float tolerance = std::min(kSpeedTolerance, kSpeedTolerancePart * target);
    float scale = (low + high) / 2;
    for (;;) {
        const float covered = distance(scale);
        if (std::abs(covered - target) < tolerance || scale == low || scale == high) return scale;
        (target > covered ? low : high) = scale;
        scale = (low + high) / 2;
    }
}

}  // namespace

float EvaluateVerticalWithDynamics(const SkeletonRecord& record, int time, float* weight) {
    const float keyedHeight = record.verticalCurrent.height;
    *weight = 1;
    if (time >= record.motionEndFrame) return keyedHeight;

    const KeyTrack& track = *record.verticalKeys.track;
    const auto keyTime = [&track](int i) { return track.keys[i].time; };
    const auto lands = [&record](int i) {
        return !IsAirborneKey(record.verticalKeys, i) && IsInFlight(record.verticalKeys, i);
    };
    const int key = track.FindKeyAtOrBeforeTime(time);
    if (key >= 0 && time >= keyTime(key)) {
        const bool isOnKey = time == keyTime(key);
        if (const auto flight = FindAirbornePeriod(record, isOnKey && lands(key) ? key - 1 : key))
            return time == flight->liftOffTime ? record.verticalKeys.records[key].height
                                               : EvaluateFlight(record, *flight, time, keyedHeight);
        const std::optional<AirbornePeriod> next = FindAirbornePeriod(record, key + 1);
        const int ground = isOnKey && lands(key - 1) ? key - 1 : key;  // a curve ends with its last key
        if (lands(ground) && ground + 1 < track.GetNumKeys()) {
            const AirbornePeriod flight = *FindAirbornePeriod(record, ground - 1);
            return next && ground == key
                       ? EvaluateBridge(record, flight, *next, time, keyedHeight)
                       : EvaluateLanding(record, flight, keyTime(ground + 1) - flight.landingTime, time,
                                         keyedHeight);
        }
        if (next && next->liftOffTime - keyTime(key) > LongestWithoutBlend())
            return EvaluateLiftOff(record, *next, next->liftOffTime - keyTime(key), time, keyedHeight);
    }
    *weight = 0;
    return keyedHeight;
}

float BlendCubic(float s, float p0, float p3, float startSpeed, float endSpeed, float startScale,
                 float endScale) {
    const float p1 = p0 - startSpeed * startScale;
    const float p2 = p3 - endSpeed * endScale;
    const float w = 1 - s;
    const float a = w * p0 + s * p1;
    const float b = w * p1 + s * p2;
    const float c = w * p2 + s * p3;
    return w * (w * a + s * b) + s * (w * b + s * c);
}

float SolveStartTangentScale(float s, float p0, float p3, float startSpeed, float endSpeed, float endScale,
                             float low, float high) {
    return SolveTangentScale(startSpeed, low, high, [&](float scale) {
        return p0 - BlendCubic(s, p0, p3, startSpeed, endSpeed, scale, endScale);
    });
}

float SolveEndTangentScale(float s, float p0, float p3, float startSpeed, float endSpeed, float startScale,
                           float low, float high) {
    return SolveTangentScale(endSpeed, low, high, [&](float scale) {
        return p3 - BlendCubic(s, p0, p3, startSpeed, endSpeed, startScale, scale);
    });
}

}  // namespace kavel
