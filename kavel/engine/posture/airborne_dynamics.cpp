#include "kavel/engine/posture/airborne_dynamics.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

namespace {

constexpr float kBlendFrame = 160;
constexpr float kSpeedTolerance = 0.2f;       // scene units a frame
constexpr float kSpeedTolerancePart = 0.05f;  // of the speed, which is what counts for small figures
constexpr float kLowestSpeed = 0.000625f;
constexpr float kLowestSpeedFrames = 0.1f;  // of falling; for small figures, whose gravity is small too
constexpr float kMaxTangentScale = 20;

float GravityPerTick(const SkeletonRecord& record) {
    return record.gravity / (kBlendFrame * kBlendFrame);
}

// A blend covers its first and last frame as fast as the flight beside it. At high frame rates the feet may
// be on the ground for less than two such frames.
float BlendFrameWithin(float duration) {
    return std::min(kBlendFrame, duration / 2);
}

bool IsAirborneKey(const VerticalKeyRecord& key) {
    return key.phase[0] >= LiftOff && key.phase[1] >= LiftOff;
}

// The flight that an airborne key lies in. A motion that ends in the air has none there.
std::optional<AirbornePeriod> FindFlight(const SkeletonRecord& record, int key) {
    const SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    const int count = int(keys.size());
    if (key >= count || !IsAirborneKey(keys[key])) return std::nullopt;
    AirbornePeriod flight;
    flight.firstAirKey = key;
    while (flight.firstAirKey > 0 && IsAirborneKey(keys[flight.firstAirKey - 1])) --flight.firstAirKey;
    flight.landingKey = key + 1;
    while (flight.landingKey < count && IsAirborneKey(keys[flight.landingKey])) ++flight.landingKey;
    if (flight.landingKey == count) return std::nullopt;
    flight.liftOffTime = record.verticalKeys.track->keys[flight.firstAirKey].time;
    flight.landingTime = record.verticalKeys.track->keys[flight.landingKey].time;
    flight.flightTime = flight.landingTime - flight.liftOffTime;

    const float gravity = GravityPerTick(record);
    const float lowestSpeed = std::min(kLowestSpeed, gravity * kBlendFrame * kLowestSpeedFrames);
    const float duration = float(std::max(flight.flightTime, 1));
    const float climb = (keys[flight.landingKey].height - keys[flight.firstAirKey].height) / duration;
    flight.liftOffSpeed = gravity * duration * 0.5f + climb;
    flight.landingSpeed = gravity * duration * 0.5f - climb;
    if (flight.liftOffSpeed < 0) flight.liftOffSpeed = lowestSpeed;
    if (flight.landingSpeed < 0) flight.landingSpeed = lowestSpeed;
    return flight;
}

// The height on the way from a flight's start to its end.
float EvaluateFlight(const SkeletonRecord& record, const AirbornePeriod& flight, int time,
                     float keyedHeight) {
    const SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    const float start = keys[flight.firstAirKey].height;
    const float end = keys[flight.landingKey].height;
    if (time == flight.landingTime) return end;

    const float gravity = GravityPerTick(record);
    const auto arc = [&](float elapsed) {
        return start + flight.liftOffSpeed * elapsed - gravity * elapsed * elapsed * 0.5f;
    };
    const float elapsed = float(time - flight.liftOffTime);
    const float duration = float(flight.landingTime - flight.liftOffTime);
    const float frame = float(KavGetTicksPerFrame());
    float height = arc(elapsed);
    if (duration > 0 && std::abs(arc(duration) - end) > 0.5f * gravity * frame * frame) {
        const float f = elapsed / duration;
        height = (1 - f) * height + f * keyedHeight;
    }
    return height;
}

// One key on the ground between two flights.
float EvaluateBridge(const SkeletonRecord& record, const AirbornePeriod& flight, const AirbornePeriod& next,
                     int time, float keyedHeight) {
    const int frame = KavGetTicksPerFrame();
    if (IsFreeFormAtTime(record, flight.landingTime - frame) ||
        IsFreeFormAtTime(record, next.liftOffTime + frame))
        return keyedHeight;
    const VerticalKeyRecord& from = record.verticalKeys.records[flight.landingKey];
    const VerticalKeyRecord& to = record.verticalKeys.records[next.firstAirKey];
    const float duration = float(next.liftOffTime - flight.landingTime);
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

// From the key before a flight, which the curve leaves flat, to the lift-off.
float EvaluateLiftOff(const SkeletonRecord& record, const AirbornePeriod& flight, int window, int time,
                      float keyedHeight) {
    if (IsFreeFormAtTime(record, flight.liftOffTime + KavGetTicksPerFrame())) return keyedHeight;
    const VerticalKeyRecord& from = record.verticalKeys.records[flight.firstAirKey - 1];
    const VerticalKeyRecord& to = record.verticalKeys.records[flight.firstAirKey];
    const float duration = float(window);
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
    const int frame = KavGetTicksPerFrame();
    if (window <= 2 * frame || IsFreeFormAtTime(record, flight.landingTime - frame)) return keyedHeight;
    const VerticalKeyRecord& from = record.verticalKeys.records[flight.landingKey];
    const VerticalKeyRecord& to = record.verticalKeys.records[flight.landingKey + 1];
    const float duration = float(window);
    const float frameLength = BlendFrameWithin(duration);
    const float speed = flight.landingSpeed * frameLength;
    const float scale = SolveStartTangentScale(frameLength / duration, from.height, to.height, speed, 0, 0, 0,
                                               kMaxTangentScale);
    return BlendCubic((time - flight.landingTime) / duration, from.height, to.height, speed, 0,
                      (1 - from.ballisticTension) * scale, 0);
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

void BuildAirbornePeriods(SkeletonRecord& record) {
    std::vector<AirbornePeriod>& flights = record.airbornePeriods;
    SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    flights.clear();

    int lastLanding = record.footsteps.GetStartTime();
    for (int i = 0; i < int(keys.size()); ++i) {
        const bool flies = IsAirborneKey(keys[i]), lands = !flies && i > 0 && IsAirborneKey(keys[i - 1]);
        const int mark = flies || lands;
        if (keys[i].airborne[0] != mark || keys[i].airborne[1] != mark)
            keys.Edit(i).airborne[0] = keys.Edit(i).airborne[1] = mark;
        if (!lands) continue;
        flights.push_back(*FindFlight(record, i - 1));
        flights.back().groundTime = flights.back().liftOffTime - lastLanding;
        lastLanding = flights.back().landingTime;
    }
}

float EvaluateVerticalWithDynamics(const SkeletonRecord& record, int time, float* weight) {
    const float keyedHeight = record.verticalCurrent.height;
    *weight = 1;
    if (time >= record.motionEndFrame) return keyedHeight;

    const SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    const int count = int(keys.size());
    const auto keyTime = [&record](int i) { return record.verticalKeys.track->keys[i].time; };
    const auto flies = [&keys](int i) { return IsAirborneKey(keys[i]); };
    const auto lands = [&](int i) { return i > 0 && !flies(i) && flies(i - 1); };
    const int key = record.verticalKeys.track->FindKeyAtOrBeforeTime(time);
    if (key >= 0 && time >= keyTime(key)) {
        const bool isOnKey = time == keyTime(key);
        if (const auto flight = FindFlight(record, isOnKey && lands(key) ? key - 1 : key))
            return time == flight->liftOffTime ? keys[key].height
                                               : EvaluateFlight(record, *flight, time, keyedHeight);
        const int ground = isOnKey && key > 0 && lands(key - 1) ? key - 1 : key;  // where the curve arrives
        const std::optional<AirbornePeriod> next = FindFlight(record, key + 1);
        if (lands(ground) && ground + 1 < count) {
            const AirbornePeriod flight = *FindFlight(record, ground - 1);
            return next && ground == key ? EvaluateBridge(record, flight, *next, time, keyedHeight)
                                         : EvaluateLanding(record, flight, keyTime(ground + 1) - flight.landingTime,
                                                           time, keyedHeight);
        }
        if (next && next->liftOffTime - keyTime(key) > 2 * KavGetTicksPerFrame())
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
