// Undo of changes to the copies of one collection.
#pragma once

namespace kavel {

class CopyCollection;

// Before the change. The mask says which types it may change: 1 postures, 2 poses, 4 tracks. Nothing happens
// while nobody can undo.
void PutCopyPasteRest(const CopyCollection& collection, int typeMask);

}  // namespace kavel
