// Where a foot touched its footstep.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbKeyRecord;

struct FootContact {
    int time = 0;
    int footstep = 0;  // slot of the footstep in its side's list
    int pivot = 0;     // 0 to 4 a toe, -1 and -2 the heel corners
    int toeLink = 0;   // 0 for a heel corner
    Point position;
};

using FootContactList = std::vector<FootContact>;  // in time order

// Of several at one time the latest inserted comes first.
void InsertFootContact(FootContactList& contacts, const FootContact& contact);

// The last one up to the time, or the first of all. Without any a new one.
FootContact FootContactAtTime(const FootContactList& contacts, int time);

// Pivots the limb of a key where the foot touched the ground at the time. A key that is not joined to the one
// before starts a pivot of its own.
void SetLimbKeyContactFromSample(const FootContactList& contacts, LimbKeyRecord& key, int time, int toeLink,
                                 bool unjoined);

// Files. A list that makes no sense sets the stream's error state and leaves no contacts.
void WriteFootContactSampleList(const FootContactList& contacts);
void ReadFootContactSampleList(FootContactList& contacts);

}  // namespace kavel
