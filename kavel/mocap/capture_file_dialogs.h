// Dialogs for the files that go with captures. All answer whether a file was chosen and used; what goes wrong
// is told to the user.
#pragma once

namespace kavel {

class KavMaster;
class MocapImport;

bool SaveTalentPoseFileWithDialog(MocapImport& import);
bool SaveTalentFigureFileWithDialog(MocapImport& import, KavMaster& rig);
bool SaveMocapParametersWithDialog(MocapImport& import);
bool LoadMocapParametersWithDialog(MocapImport& import);

// Conversion reads these later.
bool ChooseTalentPoseFile(MocapImport& import);
bool ChooseTalentFigureFile(MocapImport& import);

// Read at once, and used from then on.
enum class NameFile { Markers, Joints };
bool ChooseNameFile(MocapImport& import, NameFile names);

}  // namespace kavel
