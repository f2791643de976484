// Small questions about controllers and their sub-tracks. All take null.
#pragma once

#include <vector>

#include "platform/host/base/ids.h"
#include "platform/host/base/interval.h"

class Animatable;
class Control;
class INode;
class ReferenceTarget;

namespace kavel {

class KavMaster;

bool IsAnimOrSubAnimAnimated(Animatable* track);
bool HasSubAnimFailingCheck(Control* list);    // an entry that takes no keys
bool HasSubAnimOfListedClass(Control* track);  // a constraint, which acts on a given place

// The entry that edits of a list go to; null without one that takes keys.
Control* KeyableEntry(Control* list);
// Makes the entry of that class the active one; false without one.
bool FindSubAnimOfClass(Control* list, const Class_ID& id);

void ClearListControllerKeys(Control* list);  // of every entry and of what lies below

Interval GetAnimTimeRangeRecursive(Animatable* track);  // of all keys here and below
// Of everything that moves a node: its transform controller, the parts of that, and the same of all nodes
// above.
Interval GetNodeTransformTimeRange(INode* node);

// Numbers of the first and last key in a range; both 0 without any.
void GetFirstLastKeyTimes(Control& track, const Interval& range, int& first, int& last);
// The frames at which any entry of a list controller has a key.
std::vector<int> CollectSubAnimKeyFrames(Control* list);

// Adds times to others. Both lists are in order and name each time once.
void MergeSortedTimes(std::vector<int>& times, const std::vector<int>& added);
// What a later list of the scene's nodes has besides an earlier one, in its order.
std::vector<INode*> TabSubtractOrdered(const std::vector<INode*>& earlier, const std::vector<INode*>& later);

}  // namespace kavel
