/*
 * Takes the keys at or near marked times out of a track, or puts them back afterwards on the
 * course the motion takes without them. Fix widens the marks to nearby keys through KeysAround,
 * hands the track all times in one call, and uses the list of what was really removed to set keys
 * again.
 */
#include "kavel/workbench/key_removal.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/workbench/analyses.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Whether a key that was removed there can be set again.
bool MayKeyAgain(const KavSlaveControl& track, int t) {
    return t % GetTicksPerFrame() == 0 && !IsMotionFromClips(*track.master) &&
           MayKeyPart(*track.master, track.part, t, false);
}

// The keys around all marks that lie within the width of a given one.
std::vector<int> KeysAround(KavSlaveControl& track, const std::vector<int>& marks, std::vector<int> allMarks,
                            int width) {
    // 64 bits keep the distance of two far times, and a wide interval times the frame's ticks,
    // from overflowing.
    const int64_t frame = GetTicksPerFrame();
    const auto isWithin = [frame](int t, const std::vector<int>& places, int frames) {
        return std::any_of(places.begin(), places.end(), [=](int place) {
            const int64_t apart = std::abs(int64_t(t) - place);
            return apart <= frames * frame && apart % frame == 0;
        });
    };
    // With a width of 5, marks up to 5 frames from a given one join in, and keys up to 5 / 2 = 2
    // frames from one of those are taken.
    std::erase_if(allMarks, [&](int mark) { return !isWithin(mark, marks, width); });
    std::vector<int> times;
    for (int i = 0; i < track.NumKeys(); ++i) {
        if (isWithin(track.GetKeyTime(i), allMarks, width / 2)) times.push_back(track.GetKeyTime(i));
    }
    return times;
}

}  // namespace

bool RemoveKeysFixer::Fix(KavSlaveControl& track, const std::vector<int>& marks) {
    if (marks.empty() || !track.master) return false;
    const OurBaseAnalysis* analysis = track.curveHandler->GetAnalysisResult();
    const std::vector<int> allMarks =
        analysis && !analysis->GetResults().empty() ? analysis->GetResults() : marks;
    const bool isAlone = allMarks.size() == 1 && allMarks.front() == marks.front();
    std::vector<int> times =
        intervalWidth <= 0 || isAlone ? marks : KeysAround(track, marks, allMarks, intervalWidth);

    // A key that couldn't be set again drops out here, before the removal, and so stays as it is.
    if (deleteKeys) std::erase_if(times, [&track](int t) { return !MayKeyAgain(track, t); });
    std::vector<int> removed;
    track.RekeyAtTimes(times, removed);
    // This waits until all keys are out; a key set earlier would still follow those not yet
    // removed.
    for (const int t : removed) {
        if (deleteKeys) track.AddNewKey(t, 0);
    }
    return false;  // the track did all of that as its own edits
}

}  // namespace kavel
