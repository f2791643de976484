// A node that goes over from clip to clip in a way of its own, and the slaves that move it. Places are in the
// terms of these slaves, which may be one entry of a list of controllers.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"
#include "kavel/hostmixer/value_blending.h"

class Control;
class INode;

namespace kavel {

class MasterTavoClip;
class SlaveControl;

struct NodePlace {
    Point3 position;
    Quat rotation;
};

struct SourceMoment {
    int clip;  // of the master
    int time;
};

// One slave for all of a value, or one for each axis. Empty: the node isn't moved so.
struct BlendSlaves {
    std::vector<SlaveControl*> positions, rotations;
    Control* euler = nullptr;  // which holds the rotation's three
};
BlendSlaves CollectBlendSlaves(const MasterTavoClip& master, INode& node);

class BlendNode {
  public:
    // While the master evaluates. What the node's other controllers add is that of the moment: the way
    // through a transition depends on no frame that was shown before.
    BlendNode(const MasterTavoClip& master, INode& node, const SourceMoment& entered);

    bool IsMoved() const { return !slaves.positions.empty(); }
    bool Has(const SlaveControl& slave) const;
    bool IsIn(int clip) const;

    // In two clips. What one of them doesn't move is as in the other, and else as it rests.
    struct Pair {
        NodePlace from, to;
        EulerAngles fromAngles = {}, toAngles = {};  // where the rotation has a slave for each axis
    };
    Pair PlaceIn(const SourceMoment& from, const SourceMoment& to) const;

    // The part of a place that a slave holds. Of the angles that a rotation can have, those nearest to the
    // ones given.
    TrackNumbers ValueFor(const SlaveControl& slave, const NodePlace& place, const float (&near)[3]) const;

    // With what the node's other controllers add.
    Quat Heading(const Quat& rotation) const { return rotation * addedTurn; }
    Quat FromHeading(const Quat& heading) const { return heading * Inverse(addedTurn); }
    Matrix3 WholePlace(const NodePlace& place) const;
    NodePlace FromWholePlace(const Matrix3& place) const;

  private:
    int EulerOrder() const;
    void FindAdded(INode& node);
    TrackNumbers NumbersOf(const SlaveControl& slave, const SourceMoment& at) const;

    const MasterTavoClip& master;
    const BlendSlaves slaves;
    Quat addedTurn;
    Point3 addedWay;
};

}  // namespace kavel
