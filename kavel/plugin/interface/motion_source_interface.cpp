// Motion flow, mixer and preferred clips of a rig, for scripts and other plug-ins.

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/footsteps/motion_unification.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/preferred_clips.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// The flow's master pointer is set again on each call, so whoever uses the flow finds this rig
// through it. The caller gets a plain pointer, while sources keeps hold of the object.
IMoFlow* KavMaster::GetMoFlow() {
    sources.moflow->master = this;
    return sources.moflow.get();
}

IMixer* KavMaster::GetMixer() {
    return GetMixer8();
}

IMixer8* KavMaster::GetMixer8() {
    sources.mixer->master = this;
    return sources.mixer.get();
}

// Covers time 0 up to the flow's end frame. The last argument is true only when the quiet prompt
// mode turns AskUser into some other mode.
void KavMaster::UnifyMotion() {
    kavel::UnifyMotion(*this, 0, sources.moflow->GetEndFrame(), ResolveQuietPromptMode(AskUser) != AskUser);
}

const char* KavMaster::GetClipAtTime(int t) {
    return sources.moflow->GetClipNameAt(t);
}

void KavMaster::ClearPrefClips() {
    if (records.record) kavel::ClearPrefClips(*records.record);
}

// False also when the rig has no record, in which case the free function isn't reached.
bool KavMaster::AddPrefClip(const char* clipName, int probability) {
    return records.record && kavel::AddPrefClip(*records.record, clipName, probability);
}

bool KavMaster::DeletePrefClip(const char* clipName) {
    return records.record && kavel::DeletePrefClip(*records.record, clipName);
}

// The search gives an index, so 0 is a hit and only a negative result means that the clip isn't
// preferred.
int KavMaster::IsPrefClip(const char* clipName) {
    return records.record && FindPrefClip(*records.record, clipName) >= 0;
}

// Without a record this is an empty string, not null.
const char* KavMaster::GetCurrentClip() {
    return records.record ? records.record->currentClipName : "";
}

int KavMaster::NumPrefClips() {
    return records.record ? int(records.record->prefClips.size()) : 0;
}

const char* KavMaster::GetPrefClip(int index) {
    return records.record ? kavel::GetPrefClip(*records.record, index) : "";
}

int KavMaster::GetPrefClipProb(int index) {
    return records.record ? kavel::GetPrefClipProb(*records.record, index) : 0;
}

}  // namespace kavel
