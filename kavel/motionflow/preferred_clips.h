// Clips that random motion and crowds prefer for a rig, each with a percentage. -100 marks a clip to avoid.
#pragma once

namespace kavel {

struct FlowState;

// Names tell upper and lower case apart. Indices outside the list give the empty text and 0.
void ClearPrefClips(FlowState& flow);
bool AddPrefClip(FlowState& flow, const char* name,
                 int probability);  // false: the list is full, or the name too long
bool DeletePrefClip(FlowState& flow, const char* name);
int FindPrefClip(const FlowState& flow, const char* name);  // -1: not in the list
const char* GetPrefClip(const FlowState& flow, int index);
int GetPrefClipProb(const FlowState& flow, int index);

}  // namespace kavel
