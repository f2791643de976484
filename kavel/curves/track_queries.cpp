/*
 * Walks the sub-tracks of a controller to answer a question, make one list entry active or delete
 * keys. The list functions look at direct children, while key deletion and the time range recurse
 * through DeleteAllKeys and GetAnimTimeRangeRecursive. Null sub-tracks are passed over at each
 * level, so a caller needn't check for gaps.
 */
#include "kavel/curves/track_queries.h"

#include <algorithm>

#include "platform/host/controllers/control.h"
#include "platform/host/controllers/list_controller.h"

namespace kavel {

// Looks one level down and no further: animation on a grandchild counts only if the child reports
// it through its own IsAnimated.
bool IsAnimOrSubAnimAnimated(Animatable* track) {
    if (!track) return false;
    if (track->IsAnimated()) return true;
    for (int i = 0; i < track->NumSubs(); ++i) {
        Animatable* sub = track->SubAnim(i);
        if (sub && sub->IsAnimated()) return true;
    }
    return false;
}

bool HasSubAnimFailingCheck(Control* list) {
    // The last two sub-tracks aren't examined. With 5 subs the loop tests 0, 1 and 2, and with two
    // or fewer it tests none.
    constexpr int FREE_SLOTS = 2;
    for (int i = 0; list && i < list->NumSubs() - FREE_SLOTS; ++i) {
        auto* entry = dynamic_cast<Control*>(list->SubAnim(i));
        if (entry && !entry->IsKeyable()) return true;
    }
    return false;
}

bool HasSubAnimOfListedClass(Control* track) {
    static constexpr Class_ID CONSTRAINTS[] = {
        Class_ID(0x2020, 0), Class_ID(0x2021, 0),           Class_ID(0x2006, 0),
        Class_ID(0x2011, 0), Class_ID(0xE8334011, 0xAEB330C8), Class_ID(0x2019, 0),
        Class_ID(0x79697D2A, 0xF2B8A1C8)};
    for (int i = 0; track && i < track->NumSubs(); ++i) {
        Animatable* sub = track->SubAnim(i);
        if (sub && std::find(std::begin(CONSTRAINTS), std::end(CONSTRAINTS), sub->ClassID()) !=
                       std::end(CONSTRAINTS))
            return true;
    }
    return false;
}

// The first match wins where several entries share the class. The result is true even where the
// list has no IListControl interface and nothing was activated.
bool FindSubAnimOfClass(Control* list, const Class_ID& id) {
    for (int i = 0; list && i < list->NumSubs(); ++i) {
        Animatable* sub = list->SubAnim(i);
        if (!sub || !(sub->ClassID() == id)) continue;
        if (auto* entries = static_cast<IListControl*>(list->GetInterface(IListControl::INTERFACE_ID)))
            entries->SetActive(i);
        return true;
    }
    return false;
}

namespace {

void DeleteAllKeys(Animatable* track) {
    if (!track) return;
    if (auto* control = dynamic_cast<Control*>(track)) control->DeleteKeys(KEYS_ALL);
    for (int i = 0; i < track->NumSubs(); ++i) DeleteAllKeys(track->SubAnim(i));
}

}  // namespace

void ClearListControllerKeys(Control* list) {
    for (int i = 0; list && i < list->NumSubs(); ++i) DeleteAllKeys(list->SubAnim(i));
}

Interval GetAnimTimeRangeRecursive(Animatable* track) {
    if (!track) return {};
    Interval range = track->GetTimeRange(Animatable::RANGE_ALL_KEYS);
    for (int i = 0; i < track->NumSubs(); ++i) {
        Animatable* sub = track->SubAnim(i);
        // A sub-track that says it isn't animated is left out together with what lies below it, so
        // its range can't widen the result.
        if (sub && sub->IsAnimated()) range += GetAnimTimeRangeRecursive(sub);
    }
    return range;
}

}  // namespace kavel
