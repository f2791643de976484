// The motion files of clips, whether a rig's own or shared ones.
#pragma once

#include <string>
#include <vector>

#include "kavel/motionflow/snippet.h"

namespace kavel {

class ClipList;
class MoFlow;

// All that are switched on. The others, and those whose file can't be read, stand as the figure does. True:
// none failed.
bool LoadClipFiles(ClipList& clips, const SkeletonRecord* figure, bool waitCursor, int promptMode,
                   bool recomputeRanges);
// A clip without motion stands as the rig does before its own, or as the figure of the flow which it shares.
OwnedMotion MakeClipMotion(const MoFlow& flow);

// With the file's range, and transitions that fit it. false: as it was.
bool LoadClipFile(const ClipList& clips, Snippet& clip, const SkeletonRecord* figure, int promptMode);

// That leave or enter one of these.
void RecomputeTransitionsOfClips(const ClipList& clips, const std::vector<const Snippet*>& changed);
// Those that were made while a clip lacked its motion, if it has it now.
void ComputeMissedTransitions(const ClipList& clips);

// Their motion is carried over to the figure.
void RefitClips(ClipList& clips, const SkeletonRecord& figure, bool scaleStrides);

void WarnModifiedClips(const ClipList& clips);     // whose files lack edits
void TellMissingClipFiles(const ClipList& clips);  // nothing when all active ones have their motion
// In a dialog, or where nobody can be asked in the log.
void TellMissingFiles(int titleText, const std::vector<std::string>& files);

}  // namespace kavel
