// A key that is set where the motion passes anyway leaves it as it was, also between the keys around; so does
// one that goes from such a place. What a key turns elsewhere moves by the rules for new keys, and the rest of
// the part goes on as it was: an arm whose hand is turned.
#pragma once

#include <utility>
#include <vector>

#include "kavel/engine/keys/kept_curve.h"
#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/structure/key_tangents.h"

namespace kavel {

// While one lives, keys shape the motion anew, for callers that choose their tension themselves.
class KeysShapeMotion {
  public:
    KeysShapeMotion() { ++count; }
    ~KeysShapeMotion() { --count; }
    KeysShapeMotion(const KeysShapeMotion&) = delete;
    KeysShapeMotion& operator=(const KeysShapeMotion&) = delete;
    static bool IsOn() { return count > 0; }

  private:
    static inline int count = 0;
};

// After a key was added that takes the part elsewhere: the motion beyond the keys beside it stays as it was.
void KeepMotionBesideKey(SkeletonRecord& record, int part, int time, int linkTrack);

class KeptMotion {
  public:
    // Before the key is set. Posed: it takes the part elsewhere.
    KeptMotion(SkeletonRecord& record, int part, int time, bool isPosed);

    void ReleaseKey(int key);  // which is about to get other values
    void KeepAroundKey(int key);
    void KeepWithoutKey(int key, LinkTrackSet linkTracks);  // which it is about to leave

  private:
    template <typename Do>
    void ForEachCurveOf(int key, LinkTrackSet linkTracks, Do action);

    SkeletonRecord& record;
    int part;
    int time;
    bool isPosed;
    LinkTrackSet shapedBefore;  // the link tracks in which a key lay there that shaped the motion
    struct KeyInLinkTrack {
        int key, linkTrack;
    };
    std::vector<KeyInLinkTrack> releasedBeside;
    std::vector<std::pair<KeyWay, KeyWay>> formerWays;  // to the replaced key and on from it, by link track
    KeptTangents tangents;
};

}  // namespace kavel
