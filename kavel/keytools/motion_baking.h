// Turns what a rig shows into keys: its own motion, that of a script of clips, of the mixer or of a clip.
#pragma once

#include <optional>

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;
class MXclip;
class MXtrack;
class MXtrackgroup;
struct SkeletonRecord;

enum class BakeSource {
    Shown,         // the script of clips, the mix, or without them the rig itself
    ShownSegment,  // the same, but the keys begin at 0 and have default interpolation values
    Mix,           // all of the mixer
    Track,         // of the mixer: a transition. The keys begin at 0
    Clip,          // of the mixer. The source is another record than the clip's own motion
};

// Where the user sees how far it is, and can stop it.
struct BakeProgress {
    HWND bar = nullptr;
    float passes = 1;  // of the whole work
    int pass = 0;      // this one
};

struct BakeOptions {
    BakeSource from = BakeSource::Shown;
    bool keyEveryFrame = false;  // of every part. Otherwise those parts that have a key in the clips
    bool applyMoveAll = false;
    bool keepsTimes = false;             // keys lie at the times of what is shown, also those of a segment
    MXtrackgroup* trackgroup = nullptr;  // whose parts count
    MXtrack* track = nullptr;
    MXclip* clip = nullptr;
    const BakeProgress* progress = nullptr;
    // Of clips: feet that stand while one goes over into the next are held. Those that had to be pulled to
    // their place have this many frames to go on from there.
    std::optional<int> feetHeldWithin = std::nullopt;
};

// The source is the record that is posed frame by frame; the destination, which may be the same, gets the
// keys in place of its own. A rig with footsteps is baked over their time, whatever the range.
//
// False, with the destination's keys as they were, when the user stopped it or another baking is not
// finished.
//
// Clips tell by keyHere which parts have a key at the frame. That key lies then in the source's track as the
// first one, and gives the new key its interpolation values.
bool BakeMotionSourceToKeys(SkeletonRecord& source, KavMaster& rig, SkeletonRecord& destination, int start,
                            int end, const BakeOptions& options);

// The same of clips. These have keys for their own motion; mixed it is another one, which needs some more: it
// gets them, but a key in every frame only when the options say so.
bool BakeClips(SkeletonRecord& source, KavMaster& rig, SkeletonRecord& destination, int start, int end,
               const BakeOptions& options);

bool ShowsMix(const KavMaster& rig);  // itself, which has no keys, and not what it was baked to

void ClearKeyCrossedFlags(SkeletonRecord& record);  // keyHere of all parts

// Keys that a clip held are marked by IK space 1 until they are solved anew: from then on the limb is held
// where the posture at their time has it.
void ConvertMarkedLegKeysToIK(SkeletonRecord& record);
void ConvertMarkedArmKeysToIK(SkeletonRecord& record);

}  // namespace kavel
