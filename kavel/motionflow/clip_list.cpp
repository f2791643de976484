/*
 * Owns the clips of a flow and finds them, or their transitions, for callers, who get plain
 * pointers that end with the clip. Removing a clip also clears what other clips' transitions hold
 * of it. Names are made unique with appended numbers, and a fingerprint over ranges, motions and
 * transitions lets the crowd analysis of a shared flow see whether its results still hold.
 */
#include "kavel/motionflow/clip_list.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/motionflow/fingerprint.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/files/folders.h"
#include "platform/windows/runtime.h"

namespace kavel {

Snippet* ClipList::GetSnippet(int index) const {
    return index >= 0 && index < Count() ? clips[index].get() : nullptr;
}

Snippet* ClipList::GetSnippetByName(const std::string& name) const {
    for (const auto& clip : clips)
        if (clip->clipName == name) return clip.get();
    return nullptr;
}

Snippet* ClipList::GetSnippetById(int id) const {
    for (const auto& clip : clips)
        if (clip->id == id) return clip.get();
    return nullptr;
}

Transition* ClipList::GetTransitionById(int id) const {
    for (const auto& clip : clips)
        for (const auto& transition : clip->transitions)
            if (transition->id == id) return transition.get();
    return nullptr;
}

int ClipList::GetSnippetIndex(const Snippet* clip) const {
    for (int i = 0; i < Count(); ++i)
        if (clips[i].get() == clip) return i;
    return -1;
}

// Shifts the index of each clip already there by one; pointers to clips stay good.
Snippet& ClipList::AddInFront(std::unique_ptr<Snippet> clip) {
    return **clips.insert(clips.begin(), std::move(clip));
}

void ClipList::DeleteSnippet(int index) {
    if (index < 0 || index >= Count()) return;
    // Held to the end of the function, so that the address compared below belongs to a living
    // clip.
    const std::unique_ptr<Snippet> gone = std::move(clips[index]);
    clips.erase(clips.begin() + index);
    for (const auto& clip : clips) {
        std::erase_if(clip->transitions,
                      [&](const auto& leaving) { return leaving->toSnippet == gone.get(); });
        // A transition kept by another clip may still name the removed one as its origin; it then
        // gets the clip that holds it.
        for (const auto& leaving : clip->transitions)
            if (leaving->fromSnippet == gone.get()) leaving->fromSnippet = clip.get();
    }
}

bool ClipList::IsClipNameFree(const Snippet& clip, const std::string& name) const {
    return std::none_of(clips.begin(), clips.end(),
                        [&](const auto& other) { return other.get() != &clip && other->clipName == name; });
}

// Each number goes onto the base, not onto the last try: walk becomes walk1, then walk2. At full
// length the base gives way: with the number 12, 257 of its 259 characters remain.
void ClipList::MakeClipNameUnique(Snippet& clip) const {
    clip.clipName.resize(std::min(clip.clipName.size(), kMaxClipNameLength));
    const std::string base = clip.clipName;
    for (int i = 1; !IsClipNameFree(clip, clip.clipName); ++i) {
        const std::string number = std::to_string(i);
        clip.clipName = base.substr(0, kMaxClipNameLength - number.size()) + number;
    }
}

std::string ClipList::MakeNewClipName() const {
    std::vector<std::string> names;
    for (const auto& clip : clips) names.push_back(clip->clipName);
    char base[100];
    GetStringBuf(text::NewClipName, base, sizeof base);
    // FirstFreeNumber ignores case, so a name it finds free is also free for IsClipNameFree, which
    // doesn't.
    const int number = FirstFreeNumber(base, names);
    return number ? base + std::to_string(number) : std::string();
}

void ClipList::NameClipFromFile(Snippet& clip) const {
    SplitFilename(clip.fileName.FileName(), nullptr, &clip.clipName, nullptr);
    MakeClipNameUnique(clip);
}

void ClipList::ClearActiveTransitions() {
    for (const auto& clip : clips) clip->ClearActiveTransitions();
}

void ClipList::ClearSelectedTransitions() {
    for (const auto& clip : clips) clip->ClearSelectedTransitions();
}

void ClipList::ClearRandomStartFlags() {
    for (const auto& clip : clips) clip->randomStart = 0;
}

std::uint64_t ClipList::GetFingerprint() const {
    Fingerprint print;
    for (const auto& clip : clips) {
        // EndClipEdit gives a new motionId, so edited keys change the print even where ids and
        // range stay.
        print.Add(clip->id, clip->start, clip->end, clip->active, clip->motionId);
        for (const auto& transition : clip->transitions) {
            print.Add(transition->id, transition->toSnippet ? transition->toSnippet->id : 0);
            for (const TranInfo& way : transition->tranInfos) AddWay(print, way);
        }
    }
    return print.Value();
}

void AddWay(Fingerprint& print, const TranInfo& way) {
    print.Add(way.sourceStart, way.destStart, way.length, way.sourceState, way.destState, way.focus,
              way.angle, way.easeFrom, way.easeTo);
}

int FirstFreeNumber(const std::string& base, const std::vector<std::string>& names) {
    // Covers 0 to 9999, but the search starts at 1: a name that goes on without a number reads as
    // 0 and blocks nothing. With the base Clip, the names clip1 and Clip3 give 2.
    std::vector<bool> taken(10000);
    for (const std::string& name : names) {
        if (name.size() <= base.size() || _mbsnicmp(name.c_str(), base.c_str(), base.size()) != 0) continue;
        const long number = std::strtol(name.c_str() + base.size(), nullptr, 10);
        if (number >= 0 && number < long(taken.size())) taken[number] = true;
    }
    const auto free = std::find(taken.begin() + 1, taken.end(), false);
    return free == taken.end() ? 0 : int(free - taken.begin());
}

}  // namespace kavel
