// Mix files by way of the file dialogs.
#pragma once

namespace kavel {

class KavMaster;

void LoadMixWithDialog(KavMaster& master);
void SaveMixWithDialog(KavMaster& master);

}  // namespace kavel
