// The selected nodes and what else keeps in step with them. The operations that change the selection belong
// to the core interface; here stands what undo, deletion and panels need of it.
#pragma once

#include <vector>

class INode;

// Selected nodes in the order of selecting.
const std::vector<INode*>& SelectedNodes();

// A node leaves the scene: it drops out without a message, a notification or an undo record.
void DropFromSelection(INode* node);

// Undo records of the selection only note what it shall become. The hold calls this after all other records
// have run: one change brings that selection back and tells everybody of it.
void RestoreRecordedSelection();

// A node of a system, such as a rig, takes the others with it. What hangs below stays where it is at that
// time.
void DeleteWithSystems(const std::vector<INode*>& nodes, int t);

// The user presses the Delete key: the newest `EventUser` gets it, without one the selected nodes are deleted
// as one undo step.
void PressDeleteKey();
