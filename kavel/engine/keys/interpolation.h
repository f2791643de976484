// Values between the keys of a track. Of the four values given, the curve runs from the second to the third
// of a KeySegment; the outer two shape its ends. Two families: Kochanek-Bartels curves (tension, continuity
// and bias per key) for every track, and Bezier curves along tangent handles for tracks that keep tangents.
#pragma once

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
void InterpolateTCBVector(const KeyTrack& track, const float v0[3], const float v1[3], const float v2[3],
                          const float v3[3], int link, const KeySegment& segment, float out[3]);
void InterpolateTCBVector(const SegmentShape& shape, const float v0[3], const float v1[3], const float v2[3],
                          const float v3[3], float out[3]);
// The short way from key to key, whatever their signs: keys that only other links have may lie between them.
// For several at once see rotation_curves.h.
void InterpolateTCBQuat(const KeyTrack& track, const float q0[4], const float q1[4], const float q2[4],
                        const float q3[4], int link, const KeySegment& segment, float out[4]);
void InterpolateTCBQuat(const SegmentShape& shape, const float q0[4], const float q1[4], const float q2[4],
                        const float q3[4], float out[4]);

// The same curve with neutral values and evenly spaced keys, without a track.
void CatmullRomVector(const float v0[3], const float v1[3], const float v2[3], const float v3[3], float u,
                      float out[3]);

// The control points on both sides of a key.
void ComputeTCBControlPointsVector(const TCBFactors& factors, const float previous[3], const float key[3],
                                   const float next[3], float inControl[3], float outControl[3]);
void BezierVector(const float p0[3], const float c1[3], const float c2[3], const float p3[3], float u,
                  float out[3]);

// Tangent handles. One component of a value, from v1 at the segment's first key to v2 at its second; the
// handles are those of the link, or with wholeKey the key's own. A stepped tangent holds v1.
float InterpolateKeysBezier(const KeyTrack& track, float v1, float v2, int link, int component,
                            const KeySegment& segment, bool wholeKey);
// The same with handles that count upwards or, with sign -1, downwards. The types are always the link's.
float InterpolateKeysBezierEx(const KeyTrack& track, float v1, float v2, int link, int component,
                              const KeySegment& segment, bool wholeKey, int sign);
// A rotation given by its angles, each along its own handles.
void InterpolateEulerKeysBezier(const KeyTrack& track, const float e1[3], const float e2[3], int order,
                                int link, const KeySegment& segment, float outQuat[4], float outEuler[3]);

}  // namespace kavel
