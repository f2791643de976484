/*
 * Keeps the table of originals and copies for a clone operation. A pointer whose copy does not
 * exist yet waits in waiting_ until AddClone records that copy and fills each place queued for it.
 */
#include "platform/host/scene/cloning.h"

#include "platform/host/core/class_desc.h"
#include "platform/host/scene/references.h"

ReferenceTarget* DefaultRemapDir::CloneRef(ReferenceTarget* target) {
    if (!target) return nullptr;
    auto found = clones_.find(target);
    if (found != clones_.end()) return found->second;
    // A node counts as cloned only once AddClone has entered it. Returned as itself, it is not
    // recorded, so places queued for it go on waiting.
    if (target->SuperClassID() == SUPER_CLASS_NODE) return target;
    ReferenceTarget* clone = target->Clone(*this);
    AddClone(target, clone);
    return clone;
}

void DefaultRemapDir::PatchPointer(void** place, ReferenceTarget* original) {
    if (ReferenceTarget* clone = FindClone(original)) {
        *place = clone;
    } else {
        waiting_[original].push_back(place);
    }
}

void DefaultRemapDir::AddClone(ReferenceTarget* original, ReferenceTarget* clone) {
    clones_[original] = clone;
    auto waiting = waiting_.find(original);
    // A null copy leaves the places queued for a later AddClone.
    if (!clone || waiting == waiting_.end()) return;
    for (void** place : waiting->second) *place = clone;
    waiting_.erase(waiting);
}

ReferenceTarget* DefaultRemapDir::FindClone(ReferenceTarget* original) {
    auto found = clones_.find(original);
    return found == clones_.end() ? nullptr : found->second;
}
