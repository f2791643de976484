/*
 * Keeps the contacts of a foot sorted by time, finds the one in force at a time and turns it into
 * the pivot of a limb key. The lookup is a binary search, so contacts have to go in through
 * InsertFootContact or be read in time order.
 */
#include "kavel/engine/keys/foot_contact.h"

#include <algorithm>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/record_io.h"

namespace kavel {

void InsertFootContact(FootContactList& contacts, const FootContact& contact) {
    const auto isBefore = [](const FootContact& a, const FootContact& b) { return a.time < b.time; };
    contacts.insert(std::lower_bound(contacts.begin(), contacts.end(), contact, isBefore), contact);
}

FootContact FootContactAtTime(const FootContactList& contacts, int time) {
    if (contacts.empty()) return {};
    // With contacts at 10 and 20, time 15 gives the first and 20 the second. Of several at one
    // time it takes the last in the list, which is the one inserted earliest.
    const auto next = std::upper_bound(contacts.begin(), contacts.end(), time,
                                       [](int t, const FootContact& contact) { return t < contact.time; });
    return next == contacts.begin() ? contacts.front() : next[-1];
}

void SetLimbKeyContactFromSample(const FootContactList& contacts, LimbKeyRecord& key, int time, int toeLink,
                                 bool unjoined) {
    const FootContact contact = FootContactAtTime(contacts, time);
    key.pivotLink = toeLink;
    // The default contact of an empty list has pivot 0, so it makes the key pivot on digit 0.
    key.digitPivot = contact.pivot >= 0;
    if (key.digitPivot)
        key.pivotDigit = contact.pivot;
    else
        key.solePivot = contact.pivot == -1 ? 1 : 3;  // the same corner of the heel
    key.firstPivot = key.secondPivot = contact.position;
    key.ikJoinedPivot = !unjoined;
}

void WriteFootContactSampleList(const FootContactList& contacts) {
    RecordWriteInt(int(contacts.size()));
    for (const FootContact& contact : contacts) {
        // ReadFootContactSampleList takes the fields in this same order.
        RecordWriteInt(contact.time);
        RecordWriteInt(contact.footstep);
        RecordWriteInt(contact.pivot);
        RecordWriteQuat(contact.position.Floats());
        RecordWriteInt(contact.toeLink);
    }
}

void ReadFootContactSampleList(FootContactList& contacts) {
    ReadRecords(contacts, RecordReadCount(), [](FootContact& contact) {
        RecordReadInt(&contact.time);
        RecordReadInt(&contact.footstep);
        RecordReadInt(&contact.pivot);
        RecordReadQuat(contact.position.Floats());
        RecordReadInt(&contact.toeLink);
    });
}

}  // namespace kavel
