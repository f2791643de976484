/*
 * Holds the values of a transition and a list of alternatives for them. A Transition is itself a
 * TranInfo with the values in use; InfoToTransition and TransitionToInfo copy between it and an
 * entry of the list.
 */
#include "kavel/motionflow/transition.h"

#include <cstring>

namespace kavel {

TranInfo& TranInfo::operator=(const TranInfo& other) {
    // The cost is not part of an assignment: the target keeps its own.
    const float ownCost = cost;
    sourceStart = other.sourceStart;
    destStart = other.destStart;
    length = other.length;
    sourceState = other.sourceState;
    destState = other.destState;
    probability = other.probability;
    focus = other.focus;
    angle = other.angle;
    easeFrom = other.easeFrom;
    easeTo = other.easeTo;
    std::memcpy(note, other.note, sizeof note);
    cost = ownCost;
    return *this;
}

// The cost is left out here too. Notes are compared up to their terminator.
int TranInfo::operator==(const TranInfo& other) const {
    return sourceStart == other.sourceStart && destStart == other.destStart && length == other.length &&
           sourceState == other.sourceState && destState == other.destState &&
           probability == other.probability && focus == other.focus && angle == other.angle &&
           easeFrom == other.easeFrom && easeTo == other.easeTo && std::strcmp(note, other.note) == 0;
}

// The list starts with one entry, and DeleteTranInfo leaves the last one, so NewTranInfo has one
// to copy.
Transition::Transition() : tranInfos(1) {
    focus = FocusAutomatic;
}

Transition& Transition::operator=(const Transition& other) {
    if (this == &other) return *this;
    TranInfo::operator=(other);
    fromSnippet = other.fromSnippet;
    toSnippet = other.toSnippet;
    active = other.active;
    selected = other.selected;
    currentTranInfo = other.currentTranInfo;
    tranInfos = other.tranInfos;
    return *this;
}

void Transition::InfoToTransition(int index) {
    if (index >= 0 && index < int(tranInfos.size())) TranInfo::operator=(tranInfos[index]);
}

void Transition::TransitionToInfo(int index) {
    if (index >= 0 && index < int(tranInfos.size())) tranInfos[index] = *this;
}

void Transition::ShiftTranInfo(int index, int save) {
    if (index < 0 || index >= int(tranInfos.size())) return;
    // Has to come before currentTranInfo changes: going from entry 0 to 2, the values in use are
    // stored in 0 first and then replaced by those of 2.
    if (save) TransitionToInfo(currentTranInfo);
    currentTranInfo = index;
    InfoToTransition(index);
}

void Transition::SetTranListSize(int size) {
    // Only reserves room; the number of entries stays.
    if (size > 0) tranInfos.reserve(size);
}

int Transition::NewTranInfo() {
    tranInfos.push_back(TranInfo(tranInfos.back()));
    tranInfos.back().note[0] = 0;
    return int(tranInfos.size()) - 1;
}

void Transition::DeleteTranInfo(int index) {
    if (tranInfos.size() > 1 && index >= 0 && index < int(tranInfos.size()))
        tranInfos.erase(tranInfos.begin() + index);
}

}  // namespace kavel
