// Options of the keyframing tools.
#pragma once

namespace kavel {

struct KeyToolOptions {
    int keyParentLinks = 0;  // keying a link keys those above it
    float chainTwistBias = 0.5f;
    int localCoordinates = 0;
    // Of the edit that is under way: besides its own link it changed the one above or below, the whole limb,
    // or all tracks of the body.
    int keyPreviousLink = 0;
    int keyNextLink = 0;
    int keyWholeLimb = 0;
    int keyWholeBody = 0;
};

inline KeyToolOptions keyToolOptions;

}  // namespace kavel
