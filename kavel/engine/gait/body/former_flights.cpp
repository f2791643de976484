/*
 * Remembers the body's flights before footsteps are retimed and fits the heights of the keys
 * within them afterwards. The constructor notes for each flight how far the animator raised the
 * body at each key. FitHeights then splits a height into the straight way between the flight's
 * ends, a rise or duck from it and that raise, scales the parts by the new time in the air and
 * adds them up again. Flights are kept by key index, so between the two calls no vertical key may
 * be added, deleted or reordered.
 */
#include "kavel/engine/gait/body/former_flights.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/interval.h"

namespace kavel {
namespace {

// When both feet are off the ground around a time, between the ends of a former flight. No time while one is
// down.
Interval GetTimeInAir(const FootprintTrack& footsteps, int time, Interval flight) {
    // Narrows the flight to the gap between steps around the time. In a flight from 100 to 160
    // with a step from 120 to 130, a key at 150 gets 130 to 160; one at 125 gets an empty
    // interval.
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps) {
            if (step.start < time && time < step.End()) return {time, time};
            if (step.End() <= time) flight.SetStart(std::max(flight.Start(), step.End()));
            if (step.start >= time) flight.SetEnd(std::min(flight.End(), step.start));
        }
    return flight;
}

// The flight's first and last key never count, which is also what ends the searches in
// GetHeightOfFlight.
bool IsPosedInFlight(const SkeletonRecord& record, const AirbornePeriod& flight, int key) {
    return flight.firstAirKey < key && key < flight.landingKey &&
           record.verticalKeys.track->keys[key].posedBy == PosedBy::Animator;
}

// How high the body would fly at the animator's key without that. In leg lengths.
float GetHeightOfFlight(const SkeletonRecord& record, const AirbornePeriod& flight, int key) {
    const VerticalKeyList& list = record.verticalKeys;
    // Looks outwards for the nearest keys that the animator did not pose. A key that is not posed
    // in the flight finds itself on both sides and gets back its own height.
    int before = key, after = key;
    while (IsPosedInFlight(record, flight, before)) --before;
    while (IsPosedInFlight(record, flight, after)) ++after;
    const auto timeTo = [&](int k) {
        return float(std::abs(list.track->keys[k].time - list.track->keys[key].time));
    };
    const float since = timeTo(before), left = timeTo(after);
    if (since + left <= 0) return list.records[key].legFraction;
    // Gravity counts only as far as the key that begins this stretch blends in dynamics.
    const float gravity = GravityPerTick(record) * list.records[before].dynamicsBlend;
    // A straight line between the two keys plus a parabola that is zero at both. With 20 ticks on
    // either side it adds 200 times gravity, with 10 and 30 only 150.
    return std::lerp(list.records[before].legFraction, list.records[after].legFraction,
                     since / (since + left)) +
           gravity * since * left / 2 / StandingLength(record);
}

// Which part of a raise there is time for: nobody shoots up.
float GetRaiseIn(float duration) {
    constexpr float kLongEnough = 8 * kGaitFrame;
    // Four of the eight frames give a part of 0.5 and so a quarter of the raise; from eight frames
    // on it is whole.
    const float part = std::min(duration / kLongEnough, 1.0f);
    return part * part;
}

}  // namespace

FormerFlights::FormerFlights(const SkeletonRecord& record) {
    for (const AirbornePeriod& flight : FindAirbornePeriods(record)) {
        std::vector<float>& raises = flights.emplace_back(flight).raises;
        // One entry for each key, both ends included, so that FitHeights finds it at k -
        // firstAirKey.
        for (int k = flight.firstAirKey; k <= flight.landingKey; ++k) {
            const float above =
                record.verticalKeys.records[k].legFraction - GetHeightOfFlight(record, flight, k);
            // An animator's key below the flight has no raise; FitHeights treats its height as
            // part of the rise or duck.
            raises.push_back(IsPosedInFlight(record, flight, k) ? std::max(above, 0.0f) : 0);
        }
    }
}

void FormerFlights::FitHeights(SkeletonRecord& record) const {
    VerticalKeyList& list = record.verticalKeys;
    const FootprintTrack& footsteps = record.footsteps;
    for (const auto& [flight, raises] : flights) {
        const auto time = [&list](int k) { return list.track->keys[k].time; };
        // The same keys at their new times, while liftOffTime and landingTime in the period are
        // still the former ones.
        const int start = time(flight.firstAirKey), end = time(flight.landingKey), duration = end - start;
        // Nothing can be scaled without a length, and the former one is divided by below.
        if (duration <= 0 || flight.landingTime <= flight.liftOffTime) continue;
        if (footsteps.IsInFreeFormPeriod(start + duration / 2)) continue;
        const auto partAt = [=](int t) { return float(t - start) / float(duration); };
        // Reads only the flight's end keys. Those are never fitted, so the line stays the same
        // while the others change.
        const auto wayAt = [&](int t) {
            return std::lerp(list.records[flight.firstAirKey].legFraction,
                             list.records[flight.landingKey].legFraction, partAt(t));
        };
        // Measured for the whole flight before any key is edited. At 1.2 over a line at 1.0 with a
        // raise of 0.05, the rise is 0.15 and the duck 0.
        std::vector<float> rises, ducks;
        for (int k = flight.firstAirKey; k <= flight.landingKey; ++k) {
            const float above = list.records[k].legFraction - raises[k - flight.firstAirKey] - wayAt(time(k));
            rises.push_back(std::max(above, 0.0f));
            ducks.push_back(std::min(above, 0.0f));
        }
        // The rise at a part of the whole flight, interpolated between keys. The search stops one
        // key before the landing, so there is a next one to read.
        const auto riseAt = [&](float part) {
            int k = flight.firstAirKey;
            while (k + 1 < flight.landingKey && partAt(time(k + 1)) <= part) ++k;
            const float from = partAt(time(k)), to = partAt(time(k + 1));
            const float* rise = &rises[k - flight.firstAirKey];
            return to > from ? std::lerp(rise[0], rise[1], (part - from) / (to - from)) : rise[0];
        };
        const auto fit = [&](int k) {
            const Interval inAir = GetTimeInAir(footsteps, time(k), {start, end});
            const int length = inAir.End() - inAir.Start();
            const float formerLength = float(flight.landingTime - flight.liftOffTime);
            const float ratio = float(length) / formerLength;
            // Same length as before and no step in between: the heights still fit.
            if (ratio == 1 && length == duration) return;
            const int i = k - flight.firstAirKey;
            // If a step divides the flight, each piece runs through the whole rise in its own
            // time: a key halfway through its piece takes the rise from the middle of the flight.
            // A key while a foot is down gets none.
            const float rise = length == duration ? rises[i]
                               : length > 0       ? riseAt(float(time(k) - inAir.Start()) / float(length))
                                                  : 0;
            // Rises go with the square of the time: from 40 ticks to 20 the ratio is 0.5, and a
            // rise of 0.2 becomes 0.05. Ducks are not scaled. A raised key in an undivided flight
            // is measured from the flight between its neighbours instead.
            const float flies = raises[i] > 0 && length == duration
                                    ? GetHeightOfFlight(record, flight, k)
                                    : wayAt(time(k)) + rise * ratio * ratio + ducks[i];
            const float raise = raises[i] * GetRaiseIn(float(length)) / GetRaiseIn(formerLength);
            VerticalKeyRecord& key = list.records.Edit(k);
            // All three heights move by the same amount, turned from leg lengths into units for
            // the last two, so differences between them are kept.
            const float risesBy = flies + raise - key.legFraction;
            key.legFraction += risesBy;
            key.comHeight += risesBy * StandingLength(record);
            key.height += risesBy * StandingLength(record);
        };
        // Raised keys come second because GetHeightOfFlight reads the keys around them, which need
        // their new heights by then.
        for (const bool isRaised : {false, true})  // above the others
            for (int k = flight.firstAirKey + 1; k < flight.landingKey; ++k)
                if ((raises[k - flight.firstAirKey] > 0) == isRaised) fit(k);
    }
}

}  // namespace kavel
