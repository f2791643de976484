// Small questions about controllers and their sub-tracks. All take null.
#pragma once

#include "platform/host/base/ids.h"
#include "platform/host/base/interval.h"

class Animatable;
class Control;

namespace kavel {

bool IsAnimOrSubAnimAnimated(Animatable* track);
bool HasSubAnimFailingCheck(Control* list);    // an entry that takes no keys
bool HasSubAnimOfListedClass(Control* track);  // a constraint, which acts on a given place

// Makes the entry of that class the active one; false without one.
bool FindSubAnimOfClass(Control* list, const Class_ID& id);

void ClearListControllerKeys(Control* list);  // of every entry and of what lies below

Interval GetAnimTimeRangeRecursive(Animatable* track);  // of all keys here and below

}  // namespace kavel
