// Moving the animation of one node onto another is a script of the host's: scripts of users may call its
// functions too.
#pragma once

class INode;

namespace kavel {

// Constraints find their targets anew below the rig's root. False: the animation is still where it was.
bool ReplaceNodeAnimByScript(INode* from, INode* to, INode* rigRoot);

}  // namespace kavel
