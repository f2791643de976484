// Undo of changes to copies and their collections.
#pragma once

namespace kavel {

class CopyCollection;

// Before the change. Nothing happens while nobody can undo.
// To copies of one collection. The mask says which types it may change: 1 postures, 2 poses, 4 tracks.
void PutCopyPasteRest(const CopyCollection& collection, int typeMask);
void PutCopyCollectionsRest();  // which collections there are, with their copies

}  // namespace kavel
