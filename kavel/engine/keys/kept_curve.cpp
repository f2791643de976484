#include "kavel/engine/keys/kept_curve.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_track.h"

namespace kavel {
namespace {

using Values = std::vector<float>;

Values Sum(const Values& a, float weightA, const Values& b, float weightB) {
    Values sum(a.size());
    for (std::size_t i = 0; i < sum.size(); ++i) sum[i] = weightA * a[i] + weightB * b[i];
    return sum;
}

Values Times(const Values& values, float factor) {
    return Sum(values, factor, values, 0);
}

double Dot(const Values& a, const Values& b) {
    double dot = 0;
    for (std::size_t i = 0; i < a.size(); ++i) dot += double(a[i]) * b[i];
    return dot;
}

Values WhatCounts(const Values& values, const KeyWay& way) {
    Values counting = values;
    for (std::size_t i = 0; i < counting.size(); ++i)
        if (!way.counts[i]) counting[i] = 0;
    return counting;
}

// How the motion goes through a key: each tangent as long as the segment on its side would go on.
struct Passage {
    Values arriving, leaving;
};

// A key with its neighbours.
struct Bend {
    const KeyTrack& track;
    int linkTrack, previous, key, next;
    KeyWay before, after;

    Bend(const KeyTrack& track, int linkTrack, int previous, int key, int next,
         const KeyDifference& difference)
        : track(track),
          linkTrack(linkTrack),
          previous(previous),
          key(key),
          next(next),
          before(difference(previous, key)),
          after(difference(key, next)) {}

    Passage Pass() const {
        const TCBFactors factors = track.GetTCBFactors(previous, key, next, linkTrack);
        const SegmentShape shape(factors, factors, 0);
        return {Sum(before.values, shape.arriving.before, after.values, shape.arriving.after),
                Sum(before.values, shape.leaving.before, after.values, shape.leaving.after)};
    }
};

// Shares of the ways before and after a key in its tangents. Tension and bias reach those that are not
// negative and together at most 2.
struct Shares {
    double before, after;
};

// Least squares: the shares that bring their sum nearest to what is wanted.
struct Fit {
    double bb, ba, aa, b, a;

    double Miss(Shares s) const {
        return s.before * (bb * s.before + 2 * ba * s.after - 2 * b) + s.after * (aa * s.after - 2 * a);
    }
    Shares Solve() const {
        const double determinant = bb * aa - ba * ba;
        const Shares free = {(b * aa - a * ba) / determinant, (a * bb - b * ba) / determinant};
        if (free.before >= 0 && free.after >= 0 && free.before + free.after <= MOST) return free;
        const double onThird = ((b - a) + MOST * (aa - ba)) / (bb - 2 * ba + aa);
        const double third = std::clamp(onThird, 0.0, MOST);
        const Shares edges[] = {
            {std::clamp(b / bb, 0.0, MOST), 0}, {0, std::clamp(a / aa, 0.0, MOST)}, {third, MOST - third}};
        return *std::ranges::min_element(edges, {}, [this](Shares s) { return Miss(s); });
    }
    static constexpr double MOST = 2;
};

enum class Nearest { ToPresentValues, ToPlainValues };

// The tension and bias with which a motion passes a key most nearly as wanted. Both tangents are sums of the
// ways before and after the key, whose shares the two values set.
void PassAs(KeyTrack& track, const Bend& bend, const Passage& wanted,
            Nearest nearest = Nearest::ToPresentValues) {
    const TCBFactors factors = track.GetTCBFactors(bend.previous, bend.key, bend.next, bend.linkTrack);
    const float with = 1 + factors.continuity, against = 1 - factors.continuity;
    const auto column = [&](const Values& way, float arriving, float leaving) {
        return Passage{WhatCounts(Times(way, factors.inFactor * arriving), bend.before),
                       WhatCounts(Times(way, factors.outFactor * leaving), bend.after)};
    };
    const auto dot = [](const Passage& a, const Passage& b) {
        return Dot(a.arriving, b.arriving) + Dot(a.leaving, b.leaving);
    };
    const Passage before = column(bend.before.values, against, with),
                  after = column(bend.after.values, with, against);

    // Of equal solutions, as on a straight way, the one nearest to the present values. Most keys were plain
    // before a motion was kept through another, and are so again without that.
    const bool toPlain = nearest == Nearest::ToPlainValues;
    const Shares present = toPlain ? Shares{0.5, 0.5}
                                   : Shares{(1 - factors.tension) * (1 + factors.bias) / 2,
                                            (1 - factors.tension) * (1 - factors.bias) / 2};
    const double size = dot(before, before) + dot(after, after), hold = (toPlain ? 1e-2 : 1e-4) * size;
    constexpr double STILL = 1e-4;  // but for rounding, which asks for no tension
    if (!(size > STILL * STILL)) return;
    const Shares shares =
        Fit{dot(before, before) + hold, dot(before, after), dot(after, after) + hold,
            dot(before, wanted) + hold * present.before, dot(after, wanted) + hold * present.after}
            .Solve();
    const double sum = shares.before + shares.after;
    const TCBParams former = track.GetLinkKeyTCB(bend.key, bend.linkTrack);
    float tension = float(25 * (2 - sum)), bias = former.bias;
    if (sum > 0) bias = float(25 * (1 + (shares.before - shares.after) / sum));
    constexpr float PLAIN = 25, NEARLY = 2;
    if (toPlain && std::abs(tension - PLAIN) < NEARLY && std::abs(bias - PLAIN) < NEARLY)
        tension = bias = PLAIN;
    constexpr float NOTICEABLE = 0.1f;
    if (std::max(std::abs(tension - former.tension), std::abs(bias - former.bias)) > NOTICEABLE)
        track.LinkKeyTCB(bend.key, bend.linkTrack).MakeUpBy(tension, bias);
}

// Keys that no motion was kept through have these values, unless the user chose others. At full tension the
// motion stops, as that of feet does on the ground, whatever lies around.
bool IsPlain(const TCBParams& tcb) {
    constexpr float FULL = 50;
    return tcb.tension == FULL || (tcb.tension == TCBParams{}.tension && tcb.bias == TCBParams{}.bias);
}

double GetTolerance(double scale) {
    constexpr double NEAR = 0.06, ROUNDING = 1e-3;  // large turns add up only nearly
    return std::sqrt(NEAR * NEAR * scale + ROUNDING * ROUNDING);
}
bool IsNear(const Values& value, const Values& wanted, double scale) {
    const Values miss = Sum(value, 1, wanted, -1);
    return std::sqrt(Dot(miss, miss)) <= GetTolerance(scale);
}
std::vector<bool> FindNearValues(const Values& values, const Values& wanted, double scale) {
    std::vector<bool> near(values.size());
    for (std::size_t i = 0; i < near.size(); ++i)
        near[i] = std::abs(values[i] - wanted[i]) <= GetTolerance(scale);
    return near;
}

// The curve between two keys, by its way and the tangents at its ends.
struct Stretch {
    Values way, start, end;

    Values PlaceAt(float u) const { return Mix(u * u * (3 - 2 * u), u * (1 - u) * (1 - u), u * u * (u - 1)); }
    Values SpeedAt(float u) const { return Mix(6 * u * (1 - u), (1 - u) * (1 - 3 * u), u * (3 * u - 2)); }
    double Size() const { return Dot(way, way) + Dot(start, start) + Dot(end, end); }

  private:
    Values Mix(float ofWay, float ofStart, float ofEnd) const {
        return Sum(Sum(way, ofWay, start, ofStart), 1, end, ofEnd);
    }
};

// One curve in place of two that meet at u, if it can run nearly as they do.
std::optional<Stretch> JoinStretches(const Stretch (&halves)[2], const Values& way, float u) {
    Stretch whole = {way, Times(way, 0), Times(way, 0)};
    constexpr int SAMPLES = 12;
    const auto placeAt = [&](float v) {
        if (v < u) return halves[0].PlaceAt(v / u);
        return Sum(halves[0].way, 1, halves[1].PlaceAt((v - u) / (1 - u)), 1);
    };
    // Least squares for the tangents at both ends.
    float ss = 0, se = 0, ee = 0;
    Values s = whole.start, e = whole.end;
    for (int i = 1; i < SAMPLES; ++i) {
        const float v = float(i) / SAMPLES, ofStart = v * (1 - v) * (1 - v), ofEnd = v * v * (v - 1);
        const Values rest = Sum(placeAt(v), 1, whole.PlaceAt(v), -1);
        ss += ofStart * ofStart;
        se += ofStart * ofEnd;
        ee += ofEnd * ofEnd;
        s = Sum(s, 1, rest, ofStart);
        e = Sum(e, 1, rest, ofEnd);
    }
    const float determinant = ss * ee - se * se;
    whole.start = Sum(s, ee / determinant, e, -se / determinant);
    whole.end = Sum(e, ss / determinant, s, -se / determinant);
    for (int i = 1; i < SAMPLES; ++i) {
        const float v = float(i) / SAMPLES;
        if (!IsNear(placeAt(v), whole.PlaceAt(v), whole.Size())) return std::nullopt;
    }
    return whole;
}

// A key between two others, and those beyond them, in a link track.
struct PlaceBetweenKeys {
    PlaceBetweenKeys(const KeyTrack& track, int key, int linkTrack)
        : before(track.PrevKeyInLinkTrack(key, linkTrack)),
          after(track.NextKeyInLinkTrack(key, linkTrack)),
          first(track.PrevKeyInLinkTrack(before, linkTrack)),
          last(track.NextKeyInLinkTrack(after, linkTrack)),
          isBetween(before != key && after != key && track.GetLinkKeyTCB(before, linkTrack).easeFrom == 0 &&
                    track.GetLinkKeyTCB(after, linkTrack).easeTo == 0) {
        if (!isBetween) return;
        const double start = track.keys[before].time, end = track.keys[after].time;
        u = float((track.keys[key].time - start) / (end - start));
    }
    int before, after, first, last;
    bool isBetween;
    float u = 0;  // the key's place between the two
};

// How a motion goes on through the keys on both sides of one that parts it.
struct PassagesBeside {
    Passage before, after;

    PassagesBeside(const Passage& start, const Passage& end, float u)
        : before{start.arriving, Times(start.leaving, u)}, after{Times(end.arriving, 1 - u), end.leaving} {}
};

}  // namespace

void KeepCurveThroughKey(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference,
                         OffCurve offCurve) {
    const PlaceBetweenKeys around(track, key, linkTrack);
    if (!around.isBetween) return;
    const auto [before, after, first, last, isBetween, u] = around;
    const auto bend = [&](int a, int b, int c) { return Bend(track, linkTrack, a, b, c, difference); };

    // The motion between the neighbours as it would be without the key.
    const KeyWay way = difference(before, after), there = difference(before, key);
    if (there.counts != way.counts || difference(key, after).counts != way.counts) return;
    const Passage start = bend(first, before, after).Pass(), end = bend(before, after, last).Pass();
    const Stretch whole = {WhatCounts(way.values, way), WhatCounts(start.leaving, way),
                           WhatCounts(end.arriving, way)};
    const std::vector<bool> stays =
        FindNearValues(WhatCounts(there.values, way), whole.PlaceAt(u), whole.Size());

    // What the key turns elsewhere passes by the rules for new keys. All share their tension.
    const Values speed = whole.SpeedAt(u);
    if (offCurve == OffCurve::IsPosed)
        for (int i : {before, key, after}) track.LinkKeyTCB(i, linkTrack).TakeOwn();
    const auto pass = [&](const Bend& bend, Passage wanted) {
        const Passage present = bend.Pass();
        for (std::size_t i = 0; i < stays.size(); ++i) {
            if (stays[i]) continue;
            wanted.arriving[i] = present.arriving[i];
            wanted.leaving[i] = present.leaving[i];
        }
        PassAs(track, bend, wanted);
    };
    const PassagesBeside beside(start, end, u);
    pass(bend(first, before, key), beside.before);
    pass(bend(before, key, after), {Times(speed, u), Times(speed, 1 - u)});
    pass(bend(key, after, last), beside.after);
}

void KeepCurveBesideKey(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference) {
    const PlaceBetweenKeys around(track, key, linkTrack);
    if (!around.isBetween) return;
    const auto [before, after, first, last, isBetween, u] = around;
    const auto bend = [&](int a, int b, int c) { return Bend(track, linkTrack, a, b, c, difference); };
    const std::vector<bool> counts = difference(before, after).counts;
    if (difference(before, key).counts != counts || difference(key, after).counts != counts) return;
    const Passage start = bend(first, before, after).Pass(), end = bend(before, after, last).Pass();
    const PassagesBeside beside(start, end, u);
    PassAs(track, bend(first, before, key), beside.before);
    PassAs(track, bend(key, after, last), beside.after);
}

void KeepCurveWithoutKey(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference) {
    const PlaceBetweenKeys around(track, key, linkTrack);
    if (!around.isBetween) return;
    const auto [before, after, first, last, isBetween, u] = around;
    const auto isPlain = [&](int i) { return IsPlain(track.GetLinkKeyTCB(i, linkTrack)); };
    if (isPlain(before) && isPlain(after)) return;  // the key shaped the motion alone
    const auto bend = [&](int a, int b, int c) { return Bend(track, linkTrack, a, b, c, difference); };

    const Passage start = bend(first, before, key).Pass(), through = bend(before, key, after).Pass(),
                  end = bend(key, after, last).Pass();
    const KeyWay way = difference(before, after), ways[] = {difference(before, key), difference(key, after)};
    if (ways[0].counts != way.counts || ways[1].counts != way.counts) return;
    const auto getHalf = [&way](const KeyWay& half, const Passage& from, const Passage& to) {
        return Stretch{WhatCounts(half.values, way), WhatCounts(from.leaving, way),
                       WhatCounts(to.arriving, way)};
    };
    const Stretch halves[] = {getHalf(ways[0], start, through), getHalf(ways[1], through, end)};
    const std::optional<Stretch> whole = JoinStretches(halves, WhatCounts(way.values, way), u);
    if (!whole) return;
    constexpr Nearest nearest = Nearest::ToPlainValues;
    if (!isPlain(before)) PassAs(track, bend(first, before, after), {start.arriving, whole->start}, nearest);
    if (!isPlain(after)) PassAs(track, bend(before, after, last), {whole->end, end.leaving}, nearest);
}

bool ReleaseCurve(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference) {
    const PlaceBetweenKeys around(track, key, linkTrack);
    const std::array keys = {around.before, key, around.after};
    const auto read = [&](int i) { return track.GetLinkKeyTCB(i, linkTrack); };
    if (!around.isBetween || std::ranges::all_of(keys, IsPlain, read)) return false;

    // What would keep the curve if it had been plain?
    std::array<TCBParams, 3> former, plain;
    std::ranges::transform(keys, former.begin(), read);
    plain = former;
    for (TCBParams& tcb : plain) {
        if (IsPlain(tcb)) continue;
        tcb.tension = TCBParams{}.tension;
        tcb.bias = TCBParams{}.bias;
    }
    const auto write = [&](const std::array<TCBParams, 3>& values) {
        for (int i = 0; i < 3; ++i) track.LinkKeyTCB(keys[i], linkTrack) = values[i];
    };
    write(plain);
    KeepCurveThroughKey(track, key, linkTrack, difference);
    const auto isSame = [](const TCBParams& a, const TCBParams& b) {
        constexpr float SAME = 0.5f;
        return std::abs(a.tension - b.tension) < SAME && std::abs(a.bias - b.bias) < SAME;
    };
    const bool wasKept = std::ranges::equal(keys, former, isSame, read);
    write(wasKept ? plain : former);
    return wasKept;
}

}  // namespace kavel
