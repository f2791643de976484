// Mix files by way of the file dialogs.
#pragma once

namespace kavel {

class BaseMixer;
class KavMaster;

bool LoadMixFileWithDialog(BaseMixer& mixer);
bool SaveMixFileWithDialog(BaseMixer& mixer);

void LoadMixWithDialog(KavMaster& master);
void SaveMixWithDialog(KavMaster& master);

}  // namespace kavel
