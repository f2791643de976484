// Whether the links of a part have keys of their own.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// The keys of one layer alone; nothing else is told. With quiet nobody is asked whether pivots may go.
void ChangeSeparateTracks(KavMaster& rig, SkeletonRecord& record, int part, bool on, bool quiet = true);

// Of the rig, with undo.
void SwitchSeparateTracks(KavMaster& rig, int part, bool on, bool quiet = true);

int GetXtrasSeparateTracksState(KavMaster& rig);  // -1 mixed

}  // namespace kavel
