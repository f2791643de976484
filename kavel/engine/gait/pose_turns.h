// The turns of all links that a key's pose holds, by which poses are compared.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainKeyRecord;
struct HeadKeyRecord;
struct LimbKeyRecord;

std::vector<Rotation> TurnsOf(const LimbKeyRecord& arm);  // with its fingers
std::vector<Rotation> TurnsOf(const ChainKeyRecord& chain);
std::vector<Rotation> TurnsOf(const HeadKeyRecord& head);

double AngleBetween(const Rotation& a, const Rotation& b);

}  // namespace kavel
