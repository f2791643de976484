// The window of move-all mode.
#pragma once

namespace kavel {

void CloseMoveAllDialog(bool post);

}  // namespace kavel
