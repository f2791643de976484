// Edits that take the user along to another time.
#pragma once

namespace kavel {

// Undo and redo take him along, too, unless he has gone on since.
void GoToTimeOfEdit(int time);

}  // namespace kavel
