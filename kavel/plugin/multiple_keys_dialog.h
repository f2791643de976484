// The dialog that repeats the last move on many keys.
#pragma once

namespace kavel {

void CloseMultipleKeysDialog();  // when it is open

}  // namespace kavel
