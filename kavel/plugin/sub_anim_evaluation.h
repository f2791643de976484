// How the value of a node's extra rotation track turns the node.
#pragma once

class INode;
struct Quat;

namespace kavel {

class KavSlaveControl;

// The value that gives the node a rotation in the world. The rig is posed for that time, without the track.
Quat GetExtraRotation(KavSlaveControl& control, INode& node, const Quat& world, int t);

}  // namespace kavel
