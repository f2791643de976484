// Keys that come to lie at one time: only one of them stays.
#pragma once

namespace kavel {

struct Key;

// Whether the earlier one of two goes: unless footsteps lock it, or it alone is an animator's pose.
bool GivesWay(const Key& key, const Key& next);

}  // namespace kavel
