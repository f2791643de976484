// Which modes may be switched now, and which files loaded and saved. Buttons and actions ask the same rule.
#pragma once

namespace kavel {

class KavMaster;

bool IsModeActionEnabled(KavMaster& master, int action);  // true for every other action

}  // namespace kavel
