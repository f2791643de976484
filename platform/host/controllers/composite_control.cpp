/*
 * Lets a controller made of other controllers answer key and time requests by asking its parts.
 * One walk, ForEachPart, serves them all: it takes the references in order and skips null ones
 * while a PluginCall is alive. Queries fold the parts' answers into one, and edits are repeated on
 * each part.
 */
#include "platform/host/controllers/composite_control.h"

bool ServesAs(Control* control, unsigned superClass) {
    // The three position ids stand in for one another; any other super class must match exactly.
    auto isPosition = [](unsigned id) {
        return id == SUPER_CLASS_POSITION || id == SUPER_CLASS_POINT3 || id == SUPER_CLASS_POSITION_OTHER;
    };
    unsigned own = control->SuperClassID();
    return own == superClass || (isPosition(own) && isPosition(superClass));
}

// The cast is unchecked, so every reference that is set must be a Control.
template <class Do>
void CompositeControl::ForEachPart(Do act) {
    PluginCall call;
    for (int i = 0; i < NumRefs(); ++i) {
        if (auto* part = static_cast<Control*>(GetReference(i))) act(part);
    }
}

bool CompositeControl::AnnouncesChanges() {
    // Without parts the answer is true. After the first false the remaining parts are not asked.
    bool all = true;
    ForEachPart([&](Control* part) { all = all && part->AnnouncesChanges(); });
    return all;
}

Interval CompositeControl::GetTimeRange(unsigned flags) {
    Interval range;
    ForEachPart([&](Control* part) { range += part->GetTimeRange(flags); });
    return range;
}

void CompositeControl::RescaleWorldUnits(float factor) {
    ForEachPart([&](Control* part) { part->RescaleWorldUnits(factor); });
}

bool CompositeControl::HasKeyAt(int t, unsigned flags) {
    bool any = false;
    ForEachPart([&](Control* part) { any = any || part->HasKeyAt(t, flags); });
    return any;
}

int CompositeControl::NextKeyTime(int t, unsigned flags, int& out) {
    // Wrapped round, the furthest key on the other side is the next one.
    bool before = flags & KEY_TIME_BEFORE, found = false;
    // A key at t itself counts as wrapped. Going forward from t = 10, key 20 beats key 5, which is
    // wrapped; between the wrapped keys 5 and 8, 5 wins.
    auto isNearer = [=](int a, int b) {
        bool aWrapped = before ? a >= t : a <= t, bWrapped = before ? b >= t : b <= t;
        if (aWrapped != bWrapped) return bWrapped;
        return before ? a > b : a < b;
    };
    ForEachPart([&](Control* part) {
        int next = 0;
        // Leaves out untouched until a part reports a key, so it has no meaning when the result is
        // 0.
        if (!part->NextKeyTime(t, flags, next) || (found && !isNearer(next, out))) return;
        out = next;
        found = true;
    });
    return found;
}

void CompositeControl::AddNewKey(int t, unsigned flags) {
    ForEachPart([&](Control* part) { part->AddNewKey(t, flags); });
}

void CompositeControl::CopyKeysFromTime(int from, int to, unsigned flags) {
    ForEachPart([&](Control* part) { part->CopyKeysFromTime(from, to, flags); });
}

void CompositeControl::DeleteKeys(unsigned flags) {
    ForEachPart([&](Control* part) { part->DeleteKeys(flags); });
}

void CompositeControl::DeleteKeyAtTime(int t) {
    ForEachPart([&](Control* part) { part->DeleteKeyAtTime(t); });
}
