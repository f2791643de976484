// Whether the links of a part have keys of their own.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// The keys of one layer alone; nothing else is told. With quiet nobody is asked whether pivots may go.
void ChangeSeparateTracks(KavMaster& rig, SkeletonRecord& record, int part, bool on, bool quiet = true);

// Those that the rig shows, also on a layer.
void ChangeShownSeparateTracks(KavMaster& rig, int part, bool on, bool quiet = true);

// The same for users, with undo. They can't separate them on a layer.
void SwitchSeparateTracks(KavMaster& rig, int part, bool on, bool quiet = true);

int GetXtrasSeparateTracksState(KavMaster& rig);  // -1 mixed

}  // namespace kavel
