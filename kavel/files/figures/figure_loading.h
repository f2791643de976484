// Loads a figure file into a rig.
#pragma once

namespace kavel {

class KavMaster;

int LoadFigureFile(KavMaster& rig, const char* path, bool waitCursor, int promptMode, bool undo,
                   bool structure, bool twists);

}  // namespace kavel
