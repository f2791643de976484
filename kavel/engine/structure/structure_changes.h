// Changes of one part of a finished figure. The rest keeps its sizes; the caller runs forward kinematics.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The value is a number of links; of arms and props whether there are any. A leg has a horse link with 4.
// New links and parts take their sizes from the figure. Parts without a structure of their own, such as
// digits, stay. False, and nothing done, without such an Xtra.
bool ChangePartStructure(SkeletonRecord& record, int part, int value);

// A new Xtra hangs from the centre of mass, above the others there, and has no links; more than kMaxXtras are
// refused. Returns how many there are then.
int AppendXtra(SkeletonRecord& record);

}  // namespace kavel
