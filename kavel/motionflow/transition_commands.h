// Commands on many transitions at once, and how the best places for them are searched.
#pragma once

#include "kavel/engine/clips/transition_search.h"

namespace kavel {

class MoFlow;
struct Transition;

inline TransitionSearchSettings transitionSearchSettings;

bool OptimizeTransition(Transition& transition);  // with its current way. false: there is nothing to search

void CreateTransitionsBetweenSelected(MoFlow& flow);
void CheckTransitions(MoFlow& flow);  // tells those that don't fit
void OptimizeSelectedTransitions(MoFlow& flow);

}  // namespace kavel
