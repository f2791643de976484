/*
 * Manages a clip's settings, its motion and the transitions that leave it. The clip owns both its
 * transitions and its motion, and refers to the clips at the other end by plain pointers. Searches
 * answer null or -1 when nothing fits, and the methods that activate or delete build on that.
 */
#include "kavel/motionflow/snippet.h"

#include <utility>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"

namespace kavel {

void DeleteWithLayers::operator()(SkeletonRecord* record) const {
    // The other layers are reached through this record, so they have to go before it.
    DeleteOtherLayers(*record);
    delete record;
}

Snippet::~Snippet() = default;

void Snippet::GetPos(int position[2]) {
    position[0] = posX;
    position[1] = posY;
}

void Snippet::SetPos(int x, int y) {
    posX = x;
    posY = y;
}

Snippet& Snippet::operator=(const Snippet& other) {
    if (this == &other) return *this;
    TakeSettings(other);
    transitions.resize(other.transitions.size());
    // Transitions that exist are overwritten in place and missing ones are created. Their clip
    // pointers are copied as they are, so they name the same clips as in the other.
    for (std::size_t i = 0; i < transitions.size(); ++i) {
        if (!transitions[i]) transitions[i] = std::make_unique<Transition>();
        *transitions[i] = *other.transitions[i];
    }
    // Without a motion on both sides, the motion and its id stay as they were.
    if (motion && other.motion) {
        CopyAllLayers(*motion, *other.motion);
        motionId = other.motionId;
    }
    return *this;
}

void Snippet::SetMotion(OwnedMotion other) {
    motion = std::move(other);
    // A new id tells holders of the old one that the motion is another.
    motionId = NewRecordId();
}

int Snippet::LastMotionEnd() const {
    return loaded && motion ? GetMotionEndTime(*motion) : motionEnd;
}

void Snippet::TakeSettings(const Snippet& other) {
    clipName = other.clipName;
    fileName = other.fileName;
    start = other.start;
    end = other.end;
    active = other.active;
    loaded = other.loaded;
    randomStart = other.randomStart;
    randomStartProbability = other.randomStartProbability;
    posX = other.posX;
    posY = other.posY;
    boxWidth = other.boxWidth;
    currentTime = other.currentTime;
    motionEnd = other.motionEnd;
}

Transition* Snippet::GetTransitionTo(const Snippet* clip) const {
    for (const auto& transition : transitions)
        if (transition->toSnippet == clip) return transition.get();
    return nullptr;
}

int Snippet::GetTransitionIndex(const Transition* transition) const {
    for (std::size_t i = 0; i < transitions.size(); ++i)
        if (transitions[i].get() == transition) return int(i);
    return -1;
}

int Snippet::ActivateTransitionTo(const Snippet* clip) {
    Transition* transition = GetTransitionTo(clip);
    if (transition) transition->active = 1;
    return transition != nullptr;
}

void Snippet::ClearActiveTransitions() {
    for (const auto& transition : transitions) transition->active = 0;
}

void Snippet::ClearSelectedTransitions() {
    for (const auto& transition : transitions) transition->selected = 0;
}

float Snippet::AddTransition(Snippet* clip, int) {
    // Keeps to one transition for each destination; -1 tells that nothing was added.
    if (GetTransitionTo(clip)) return -1;
    auto transition = std::make_unique<Transition>();
    transition->fromSnippet = this;
    transition->toSnippet = clip;
    constexpr int kFirstGoodPlace = 1303;
    const float cost = ComputeTransitionPoints(transition.get(), this, clip, kFirstGoodPlace, 0);
    transition->TransitionToInfo(0);
    // Assigning a TranInfo leaves the cost out, so TransitionToInfo has not stored it. It is set
    // in both places here, but only if positive.
    if (cost > 0) transition->cost = transition->tranInfos[0].cost = cost;
    transitions.push_back(std::move(transition));
    return cost;
}

int Snippet::DeleteTransitionsTo(const Snippet* clip) {
    // A clip without a transition yields null, whose index is -1, so nothing is deleted.
    const int index = GetTransitionIndex(GetTransitionTo(clip));
    if (index >= 0) DeleteTransition(index);
    return index;
}

// An index out of range is ignored, and the answer is 1 all the same.
int Snippet::DeleteTransition(int index) {
    if (index >= 0 && index < int(transitions.size())) transitions.erase(transitions.begin() + index);
    return 1;
}

void Snippet::DeleteSelectedTransitions(MoFlow*) {
    std::erase_if(transitions, [](const auto& transition) { return transition->selected != 0; });
}

}  // namespace kavel
