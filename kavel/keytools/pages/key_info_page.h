// The key-info page: the number and time of the current key.
#pragma once

namespace kavel {

class KavMaster;

void UpdateKeyInfoRollout(KavMaster& rig);
void RefreshKeyInfoUI(KavMaster& rig);
int IsKeyActionEnabled(KavMaster& rig, int action);
void UpdateKeyTimeSpinner(KavMaster& rig);

}  // namespace kavel
