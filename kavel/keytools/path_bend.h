// Bends the way that a rig in free form takes.
#pragma once

namespace kavel {

class KavMaster;

bool HasSelectedPathKeys(const KavMaster& rig);  // where it bends
void BendHorizontalKeys(KavMaster& rig, float angle);
void FinishPathBend(KavMaster& rig);

}  // namespace kavel
