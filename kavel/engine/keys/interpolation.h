// Values between the keys of a track. Of the four values given, the curve runs from the second to the third
// of a KeySegment; the outer two shape its ends. Two families: Kochanek-Bartels curves (tension, continuity
// and bias per key) for every track, and Bezier curves along tangent handles for tracks that keep tangents.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct KeySegment;
struct KeyTrack;
struct TCBFactors;

// How far a tangent of a key follows the differences to its neighbours.
struct TangentWeights {
    float before, after;
};

// How the two keys of a segment shape every curve in it, and the place on it. Links that share their keys
// share this.
struct SegmentShape {
    SegmentShape(const KeyTrack& track, int link, const KeySegment& segment);
    SegmentShape(const TCBFactors& first, const TCBFactors& second, float u);
    TangentWeights leaving;   // the first key
    TangentWeights arriving;  // at the second
    float u;
};

// Kochanek-Bartels. The link is a link track, whose values may differ from the whole key's.
float InterpolateTCB(const KeyTrack& track, float v0, float v1, float v2, float v3, int link,
                     const KeySegment& segment);
float InterpolateTCB(const SegmentShape& shape, float v0, float v1, float v2, float v3);
Vec InterpolateTCBVector(const KeyTrack& track, const Vec& v0, const Vec& v1, const Vec& v2, const Vec& v3,
                         int link, const KeySegment& segment);
Vec InterpolateTCBVector(const SegmentShape& shape, const Vec& v0, const Vec& v1, const Vec& v2,
                         const Vec& v3);
// The short way from key to key, whatever their signs: keys that only other links have may lie between them.
// For several at once see rotation_curves.h.
void InterpolateTCBQuat(const KeyTrack& track, const Rotation& q0, const Rotation& q1, const Rotation& q2,
                        const Rotation& q3, int link, const KeySegment& segment, Rotation& out);
void InterpolateTCBQuat(const SegmentShape& shape, const Rotation& q0, const Rotation& q1, const Rotation& q2,
                        const Rotation& q3, Rotation& out);

// The same curve with neutral values and evenly spaced keys, without a track.
Vec CatmullRomVector(const Vec& v0, const Vec& v1, const Vec& v2, const Vec& v3, float u);

// Tangent handles. One component of a value, from v1 at the segment's first key to v2 at its second; the
// handles are those of the link, or with wholeKey the key's own. A stepped tangent holds v1.
float InterpolateKeysBezier(const KeyTrack& track, float v1, float v2, int link, int component,
                            const KeySegment& segment, bool wholeKey);
// The same with handles that count upwards or, with sign -1, downwards. The types are always the link's.
float InterpolateKeysBezierEx(const KeyTrack& track, float v1, float v2, int link, int component,
                              const KeySegment& segment, bool wholeKey, int sign);
// A rotation given by its angles, each along its own handles.
struct RotationByAngles {
    EulerAngles angles;
    Rotation rotation;
};
RotationByAngles InterpolateEulerKeysBezier(const KeyTrack& track, const EulerAngles& e1,
                                            const EulerAngles& e2, int order, int link,
                                            const KeySegment& segment);

}  // namespace kavel
