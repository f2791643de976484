/*
 * Keeps the list of preferred clips in a FlowState, with at most one entry for a name as long as
 * it is filled through AddPrefClip. Adding and deleting look the name up with FindPrefClip, while
 * the getters go by index and check it first.
 */
#include "kavel/motionflow/preferred_clips.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

bool IsInList(const FlowState& flow, int index) {
    return index >= 0 && index < std::ssize(flow.prefClips);
}

}  // namespace

void ClearPrefClips(FlowState& flow) {
    flow.prefClips.clear();
}

bool AddPrefClip(FlowState& flow, const char* name, int probability) {
    const int index = FindPrefClip(flow, name);
    // A known name just gets the new percentage, which also works when the list is full.
    if (index >= 0) {
        flow.prefClips[index].probability = probability;
        return true;
    }
    PrefClip clip;
    // A name as long as the array is refused too, since strcpy also writes the closing zero.
    if (!name || std::strlen(name) >= sizeof clip.name || flow.prefClips.size() >= kMaxPreferredClips)
        return false;
    std::strcpy(clip.name, name);
    clip.probability = probability;
    flow.prefClips.push_back(clip);
    return true;
}

bool DeletePrefClip(FlowState& flow, const char* name) {
    const int index = FindPrefClip(flow, name);
    if (index < 0) return false;
    // Later clips move down by one, so indices got before this no longer fit.
    flow.prefClips.erase(flow.prefClips.begin() + index);
    return true;
}

int FindPrefClip(const FlowState& flow, const char* name) {
    const auto found = std::find_if(flow.prefClips.begin(), flow.prefClips.end(), [name](const auto& clip) {
        // A null name matches nothing, so it is never passed to strcmp.
        return name && std::strcmp(clip.name, name) == 0;
    });
    return found == flow.prefClips.end() ? -1 : int(found - flow.prefClips.begin());
}

const char* GetPrefClip(const FlowState& flow, int index) {
    // The text lies in the list's own entry, so the pointer is good only until the list changes.
    return IsInList(flow, index) ? flow.prefClips[index].name : "";
}

int GetPrefClipProb(const FlowState& flow, int index) {
    return IsInList(flow, index) ? flow.prefClips[index].probability : 0;
}

}  // namespace kavel
