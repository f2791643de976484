// Where one clip of host objects can go over into the next.
#pragma once

#include <optional>

namespace kavel {

class MXclip;
struct TransitionWindow;

// Finds the times of the scene at which the tracks that both clips move are most alike, for as long as the
// transition lasts, and tells how much they differ. Nodes that go over in a way of their own don't count. The
// user may stop it: then there is no answer, and both times stay.
std::optional<double> FindBestHostTransition(MXclip& from, MXclip& to, const TransitionWindow& window,
                                             int length, int& leave, int& enter);

// Whether the clips are better played whole, as FindCutInStep tells of a rig's: one swing follows the
// other.
bool HostClipsGoOnAtEnds(const MXclip& from, const MXclip& to, double best);

}  // namespace kavel
