// The motion files of clips, whether a rig's own or shared ones.
#pragma once

#include <string>
#include <vector>

namespace kavel {

class ClipList;
class MoFlow;
struct SkeletonRecord;
struct Snippet;

// All that are switched on. The others, and those whose file can't be read, stand as the figure does. True:
// none failed.
bool LoadClipFiles(ClipList& clips, const SkeletonRecord* figure, bool waitCursor, int promptMode,
                   bool recomputeRanges);
// The rig's, or that of the flow which it shares. Null: there is no rig.
const SkeletonRecord* GetClipFigure(const MoFlow& flow);

bool LoadClipFile(ClipList& clips, Snippet& clip);  // with the file's range and name. false: as it was

void RefitClips(ClipList& clips, const SkeletonRecord& figure);  // their motion is carried over to it

bool WarnModifiedClips(const ClipList& clips);     // whose files lack edits
void TellMissingClipFiles(const ClipList& clips);  // in a dialog
void TellMissingFiles(int titleText, const std::vector<std::string>& files);

}  // namespace kavel
