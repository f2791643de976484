/*
 * Makes one flow's clips, transitions and scripts equal to another's while reusing the objects
 * that the destination has under the same ids. Each list is emptied first, then rebuilt in the
 * source's order from former or new objects. The copied pointers still lead into the source at
 * that point, so a further step turns them to the destination's own objects by id. CopyScripts
 * looks up its clips in the list it is given, so CopyClips has to come first.
 */
#include "kavel/motionflow/flow_copy.h"

#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"

namespace kavel {
namespace {

// Takes the one with the id out of the list, or makes it.
template <class T>
std::unique_ptr<T> TakeById(std::vector<std::unique_ptr<T>>& list, int id) {
    // An entry that was taken stays behind as null, hence the test before its id is read.
    for (auto& entry : list)
        if (entry && entry->id == id) return std::move(entry);
    auto made = std::make_unique<T>();
    made->id = id;
    return made;
}

void CopyTransitions(Snippet& destination, const Snippet& source) {
    std::vector<std::unique_ptr<Transition>> former = std::exchange(destination.transitions, {});
    for (const auto& transition : source.transitions) {
        destination.transitions.push_back(TakeById(former, transition->id));
        Transition& copy = *destination.transitions.back();
        copy = *transition;
        copy.cost = transition->cost;
        for (std::size_t i = 0; i < copy.tranInfos.size(); ++i)
            copy.tranInfos[i].cost = transition->tranInfos[i].cost;
    }
}

}  // namespace

std::vector<std::unique_ptr<Snippet>> CopyClips(ClipList& destination, const ClipList& source,
                                                ClipMotions motions) {
    std::vector<std::unique_ptr<Snippet>> former = destination.Release();
    std::vector<std::unique_ptr<Snippet>> clips;
    for (const auto& clip : source) {
        clips.push_back(TakeById(former, clip->id));
        Snippet& copy = *clips.back();
        CopyTransitions(copy, *clip);
        copy.TakeSettings(*clip);
        if (motions == ClipMotions::Copy) CopyClipMotion(copy, *clip);
    }
    destination.Assign(std::move(clips));
    // Looks in the finished list, because a transition may lead to a clip that stands further
    // down.
    const auto own = [&](const Snippet* clip) {
        return clip ? destination.GetSnippetById(clip->id) : nullptr;
    };
    for (const auto& clip : destination)
        for (const auto& transition : clip->transitions) {
            transition->fromSnippet = own(transition->fromSnippet);
            transition->toSnippet = own(transition->toSnippet);
        }
    // What wasn't taken are the clips that the list loses; the nulls mark those that live on in
    // it.
    std::erase(former, nullptr);
    return former;
}

void CopyClipMotion(Snippet& destination, const Snippet& source) {
    if (!source.motion) return;
    if (!destination.motion) destination.motion.reset(new SkeletonRecord(true, false));
    CopyAllLayers(*destination.motion, *source.motion);
    destination.motionId = source.motionId;
}

void CopyScripts(std::vector<std::unique_ptr<Script>>& destination,
                 const std::vector<std::unique_ptr<Script>>& source, const ClipList& clips) {
    std::vector<std::unique_ptr<Script>> former = std::exchange(destination, {});
    for (const auto& script : source) {
        destination.push_back(TakeById(former, script->id));
        *destination.back() = *script;
        for (ScriptItem& item : destination.back()->items)
            if (item.snippet) item.snippet = clips.GetSnippetById(item.snippet->id);
    }
    // A second pass, since a layer may name a script that comes later in the list. The id is read
    // before the pointer is cleared, and a script that isn't in the list leaves it null.
    for (const auto& script : destination)
        for (const auto& layer : script->layers) {
            if (!layer->script) continue;
            const int id = layer->script->id;
            layer->script = nullptr;
            for (const auto& other : destination)
                if (other->id == id) layer->script = other.get();
        }
}

}  // namespace kavel
