// Building a script: clips that are picked in the graph go into the active one, and its items are cut, copied
// and pasted on the flow's page.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class MoFlow;
struct Snippet;

// While a script is defined, each clip that is clicked in the graph goes into it. quiet: the mode alone, for
// undo; else the user is asked where the clips shall go.
bool IsDefiningScript();
void ToggleScriptDefinition(MoFlow& flow, bool quiet);
bool BeginScriptDefinition(MoFlow& flow, bool quiet);  // false: the user changed his mind
void EndScriptDefinition(MoFlow& flow, bool refresh);
void AddClipToActiveScript(MoFlow& flow, Snippet& clip);

// Of the selected items. Into the undo step that is open, but deleting is a step of its own.
void CopySelectedScriptItems(MoFlow& flow);
bool PasteScriptItems(MoFlow& flow);           // behind the selected item, or in front of all
void DeleteSelectedScriptItems(MoFlow& flow);  // they can be pasted then

}  // namespace kavel
