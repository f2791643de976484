// Names of copies and collections: how new ones are made, the order that they put the lists in, and finding
// by name. A list is put in order when somebody looks in it for a name. The chosen copy, and the active
// collection, stay the same meanwhile.
#pragma once

#include <string>

#include "kavel/copypaste/copy_collection.h"

namespace kavel {

std::string PartName(int part);                      // empty for a part that copies don't hold
std::string MakeAutoCopyName(const CopyInfo& copy);  // of all parts in it, without a number

// The first free number is added: "Pose01". With all numbers taken the bare prefix.
std::string MakeUniqueName(const CopyList& others, std::string prefix);
std::string DefaultCollectionName();

void SortCopyList(CopyCollection& collection, int type);
void SortCollectionList();

int FindCopyIndex(CopyCollection& collection, int type, const std::string& name);  // the first; -1: none

}  // namespace kavel
