// The tracks of nodes: every controller that has a value of its own, however deep it lies.
#include <map>

#include "platform/host/controllers/control.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/scene/node.h"

namespace {

constexpr unsigned POSITION_AXES[] = {TRACK_POSITION_X, TRACK_POSITION_Y, TRACK_POSITION_Z};
constexpr unsigned ROTATION_AXES[] = {TRACK_ROTATION_X, TRACK_ROTATION_Y, TRACK_ROTATION_Z};

Control* AsControl(Animatable* track) {
    return track ? static_cast<Control*>(track->GetInterface(INTERFACE_CONTROL)) : nullptr;
}

// Walks one node depth first and adds its leaf controllers to the list, a holder before what lies
// below it. Use a new walk for each node, because the counts of names must start afresh.
class TrackWalk {
  public:
    explicit TrackWalk(NodeAndAnims& listed) : listed(listed) {}

    void Visit(Animatable& holder, const std::string& path, unsigned type) {
        for (int i = 0; i < holder.NumSubs(); ++i) {
            Animatable* sub = holder.SubAnim(i);
            // Nodes met on the way are not entered, so a list holds no tracks of another node.
            if (!sub || dynamic_cast<INode*>(sub)) continue;
            std::string name = path + "/" + holder.SubAnimName(i).Data();
            unsigned subType = TypeOf(holder, *sub, i, type);
            Control* control = AsControl(sub);
            if (control && control->IsLeaf()) Add(holder, *sub, i, name, subType);
            Visit(*sub, name, subType);
        }
    }

  private:
    // The type is handed down from holder to sub. Below the position part, the float with index 1
    // gets TRACK_POSITION | TRACK_POSITION_Y; what lies below that float no longer equals plain
    // TRACK_POSITION and inherits the type unchanged. The test for i > 2 also keeps the index
    // within the axis tables.
    static unsigned TypeOf(Animatable& holder, Animatable& sub, int i, unsigned type) {
        Control* owner = AsControl(&holder);
        if (!owner) return type;
        if (&sub == owner->PositionPart()) return TRACK_POSITION;
        if (&sub == owner->RotationPart()) return TRACK_ROTATION;
        if (sub.SuperClassID() != SUPER_CLASS_FLOAT || i > 2) return type;
        if (type == TRACK_POSITION) return type | POSITION_AXES[i];
        return type == TRACK_ROTATION ? type | ROTATION_AXES[i] : type;
    }

    void Add(Animatable& holder, Animatable& track, int i, const std::string& name, unsigned type) {
        XMLAnimTreeEntry entry;
        entry.anim = &track;
        entry.client = &holder;
        entry.subNumber = i;
        entry.name = entry.mapName = name.c_str();
        // Tells apart tracks with the same path: the first gets 0, the next 1.
        entry.unique = entry.mapUnique = known[name]++;
        entry.type = type;
        listed.tracks.push_back(entry);
    }

    NodeAndAnims& listed;
    std::map<std::string, int> known;
};

}  // namespace

FPInterfaceDesc* NodeAndAnims::SharedDescription() {
    static auto* description = new FPInterfaceDesc(NODE_AND_ANIMS_INTERFACE, "NodeAndAnims", {});
    return description;
}

Tab<NodeAndAnims*> IAnimationFiles::Tracks(const Tab<INode*>& nodes, bool, bool, bool) {
    Tab<NodeAndAnims*> lists;
    for (INode* node : nodes) {
        auto* listed = new NodeAndAnims;
        listed->node = node;
        // A null node still gets an empty list, so list i belongs to node i. The caller owns the
        // lists and returns them through FreeTracks.
        if (node) TrackWalk(*listed).Visit(*node, node->Name(), 0);
        lists.Append(1, &listed);
    }
    return lists;
}

void IAnimationFiles::FreeTracks(Tab<NodeAndAnims*>& tracks) {
    for (NodeAndAnims* listed : tracks) delete listed;
    tracks.Free();
}
