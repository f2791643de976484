// How the nodes go over that a clip's transition settings name. A velocity blend takes the steps of both
// clips, each in the clip's own heading, and goes on with them from where it is. So it neither jumps nor
// slides, however far apart the clips lie. A sub blend keeps its place beside a velocity blend.
#pragma once

#include <optional>
#include <vector>

#include "kavel/hostmixer/blend_slaves.h"
#include "kavel/mixer/track.h"

namespace kavel {

// The clip whose transition the track is in, or was in last: its settings go on acting while the next clip
// plays alone. Null before the first transition.
MXclip* FindSettingsClip(const MXtrack& track, const TransitionState& state);

// A node's place on a transition track. Lives as long as the master evaluates one time.
class TransitionBlending {
  public:
    TransitionBlending(const MasterTavoClip& master, const MXtrack& track);

    // The nodes of these settings, by their position in the mixer's group. What they don't have is null.
    const BlendNode* NodeAt(int index, const MXclip& from);
    std::optional<NodePlace> PlaceAt(int index, int t);  // nothing for a node that goes over like any track
    std::vector<int> NodesAt(const TransitionState& at) const;  // that may have a place of their own

    // Notes where velocity blends are at both ends of every transition.
    void Capture();

  private:
    INode* InSceneAt(int index) const;
    std::optional<NodePlace> PlaceBy(const MXclip* settingsClip, int index, const TransitionState& at, int t);
    // While the clip plays alone, if the transition into it moves the node.
    std::optional<NodePlace> PlaceLeft(int index, MXclip& clip, const SourceTime& at, int t);
    NodePlace PlainPlace(const BlendNode& node, const TransitionState& at) const;
    NodePlace PlaceInTransition(const BlendNode& node, const MXclip& from, int blend, int t);
    NodePlace PlaceAfterTransition(const BlendNode& node, const MXclip& from, int blend,
                                   const TransitionState& at) const;
    NodePlace PlaceBeside(const BlendNode& node, const BlendNode& parent, const NodePlace& parentPlace,
                          const MXclip& leaving, const TransitionState& at) const;

    const MasterTavoClip& master;
    const MXtrack& track;
    struct Known {
        int index;
        const MXclip* from;
        std::optional<BlendNode> node;
    };
    std::vector<std::unique_ptr<Known>> known;
};

}  // namespace kavel
