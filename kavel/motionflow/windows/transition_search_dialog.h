// Asks how the best place for a transition is to be searched.
#pragma once

#include "kavel/engine/clips/transition_search.h"

namespace kavel {

// False: cancelled. The settings then stay.
bool AskTransitionSearch(TransitionSearchSettings& settings);

}  // namespace kavel
