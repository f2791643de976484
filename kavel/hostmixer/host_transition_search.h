// Where one clip of host objects can go over into the next.
#pragma once

namespace kavel {

class MXclip;
struct TransitionWindow;

// Finds the times of the scene at which the tracks that both clips move are most alike, for as long as the
// transition lasts. Nodes that go over in a way of their own don't count. False: the user stopped it, and
// both times stay.
bool FindBestHostTransition(MXclip& from, MXclip& to, const TransitionWindow& window, int length, int& leave,
                            int& enter);

}  // namespace kavel
