// Xtras are numbered by the order of their names: a new or renamed one gives others another number. So those
// of two figures belong together by their names. Renamed ones are known by the place that they hang from. Of
// several alike it is the nearest one: an ear is not the other ear.
#pragma once

#include <vector>

namespace kavel {

struct SkeletonRecord;

constexpr int kNoXtra = -1;

// The Xtras of another figure in the order of those that they answer to, with kNoXtra where one has no
// counterpart. What only the other figure has comes last.
std::vector<int> OrderXtrasLike(const SkeletonRecord& figure, const SkeletonRecord& other);
// Whether they have these numbers already.
bool AreXtrasInOrder(const std::vector<int>& order);

// The Xtras get the order of these former numbers; a new one, without links, stands where there is none.
// Those that aren't mentioned go.
void ArrangeXtras(SkeletonRecord& record, const std::vector<int>& order);
// The new number of one by its former one.
int FindXtraInOrder(const std::vector<int>& order, int former);

}  // namespace kavel
