/*
 * Sets the defaults of keys and their tangents, and answers what interpolation asks of a track.
 * Tension, bias and continuity are kept on a scale centred on 25 and are turned into the host's,
 * centred on 0, when factors are requested. Tangents may belong to a whole key or to one of its
 * links, and a query that the track can't answer gets a neutral result.
 */
#include "kavel/core/key_track.h"

#include <algorithm>
#include <cmath>

#include "platform/host/controllers/key_defaults.h"

namespace kavel {

TCBParams::TCBParams() {
    SetDefaults();
}

void TCBParams::SetDefaults() {
    float hostTension, hostContinuity, hostBias, hostEaseIn, hostEaseOut;
    GetTCBDefaultParams(&hostTension, &hostContinuity, &hostBias, &hostEaseIn, &hostEaseOut);
    easeTo = hostEaseOut * 50;
    easeFrom = hostEaseIn * 50;
    // The host's -1 to 1 becomes 0 to 50, with 0 at 25. GetTCBFactors reverses this.
    tension = (hostTension + 1) * 25;
    bias = (hostBias + 1) * 25;
    continuity = (hostContinuity + 1) * 25;
}

KeyTangents::KeyTangents() {
    InitExtents();
}

void KeyTangents::InitExtents() {
    // Has to come first: it also sets the handles' first values, to -1 and 1, which the loop then
    // widens to -100 and 100.
    InitKeyTangentSlopes(*this);
    for (int i = 0; i < 3; ++i) {
        inHandle[i][0] = -100;
        outHandle[i][0] = 100;
    }
}

void InitKeyTangentSlopes(KeyTangents& tangents) {
    constexpr int kHostDefault = 6;
    for (int i = 0; i < 3; ++i) {
        tangents.inHandle[i][0] = -1;
        tangents.outHandle[i][0] = 1;
        tangents.inHandle[i][1] = tangents.outHandle[i][1] = 0;
        tangents.componentType[i] = 0;
    }
    tangents.inType = tangents.outType = kHostDefault;
}

Key::Key() {
    linkSelected.Resize(kMaxLinkTracks, false);
    std::fill_n(linkTimes, kMaxLinkTracks, 0);
}

// Members are copied one by one, so a field added to Key has to be added here too.
Key& Key::operator=(const Key& other) {
    time = other.time;
    ordinal = other.ordinal;
    footstepLocked = other.footstepLocked;
    ikKind = other.ikKind;
    carried = other.carried;
    footstepFraction = other.footstepFraction;
    footstepIndex = other.footstepIndex;
    footstepPeriodKind = other.footstepPeriodKind;
    footstepPeriodStart = other.footstepPeriodStart;
    footstepPeriodLength = other.footstepPeriodLength;
    linkTracks = other.linkTracks;
    linkSelected = other.linkSelected;
    // std::copy_n must not be given a destination that is its own source, hence the test for
    // self-assignment.
    if (this != &other) std::copy_n(other.linkTimes, kMaxLinkTracks, linkTimes);
    return *this;
}

TCBFactors KeyTrack::GetTCBFactors(int previous, int key, int next, int linkTrack) const {
    TCBFactors factors;
    const TCBParams* params = &tcb[key];
    if (separateTracks) {
        // linkTracks is a bit mask with one bit per link track. If tracks are separate and the key
        // isn't in the one asked for, the factors keep their initial values.
        const bool member =
            linkTrack >= 0 && linkTrack < linkTrackCount && keys[key].linkTracks >> linkTrack & 1;
        params = member ? &linkTcb[key][linkTrack] : nullptr;
    }
    if (params) {
        const auto toHost = [](float value) { return (value - 25) * 0.04f; };
        factors.tension = toHost(params->tension);
        factors.bias = toHost(params->bias);
        factors.continuity = toHost(params->continuity);
    }

    const double before = double(keys[key].time) - keys[previous].time;
    const double after = double(keys[next].time) - keys[key].time;
    // Skipped when the three keys share one time, which would divide by zero.
    if (before + after > 0) {
        // A break in continuity also breaks the adjustment to uneven times.
        const float broken = std::abs(factors.continuity);
        const auto blend = [broken](double factor) { return float(factor + broken - factor * broken); };
        // Gaps of 10 before and 30 after give 0.5 and 1.5. Continuity of 1 or -1 makes both 1, and
        // 0.5 moves the first halfway, to 0.75.
        factors.inFactor = blend(2 * before / (before + after));
        factors.outFactor = blend(2 * after / (before + after));
    }
    return factors;
}

// The pointer leads into the track's own tangents, or to the static flat pair when the key is out
// of range or the track's type isn't 1. Unless "whole" is set, "link" must be a valid index.
const float* KeyTrack::GetKeyTangent(int key, int link, int component, bool isIn, bool whole) const {
    static constexpr float kFlat[2] = {0, 0};
    if (key < 0 || key >= int(keys.size()) || type != 1) return kFlat;
    const KeyTangents& tangents = whole ? keyTangents[key] : linkTangents[key][link];
    return isIn ? tangents.inHandle[component] : tangents.outHandle[component];
}

// Answers under the same conditions as GetKeyTangent, with the type that InitKeyTangentSlopes also
// sets as its fallback.
int KeyTrack::GetKeyTangentType(int key, int link, bool isIn, bool whole) const {
    constexpr int kHostDefault = 6;
    if (key < 0 || key >= int(keys.size()) || type != 1) return kHostDefault;
    const KeyTangents& tangents = whole ? keyTangents[key] : linkTangents[key][link];
    return isIn ? tangents.inType : tangents.outType;
}

}  // namespace kavel
