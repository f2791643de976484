// The dialogs that load and save figures. False: the user cancelled, or the file was refused.
#pragma once

namespace kavel {

class KavMaster;

bool LoadFigureDialog(KavMaster& rig, bool undo);
bool SaveFigureDialog(KavMaster& rig);

}  // namespace kavel
