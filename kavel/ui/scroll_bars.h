// Where a bar from 0 to last stands after its scroll message. Steps that lead beyond its ends aren't taken.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

int ScrolledTo(int position, int last, WPARAM wParam);

}  // namespace kavel
