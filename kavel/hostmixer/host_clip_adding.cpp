// Loaded animation becomes a clip: a copy of each track, and slaves that know which track moves them.
#include <algorithm>

#include "kavel/hostmixer/clip_association.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// From the first key to the last one of all tracks. The scene's range stands in for what can't be told so.
Interval FindTimeSpan(const std::vector<TrackKey>& tracks) {
    constexpr int kEarliestStart = -0x40000000;
    const Interval scene = GetCOREInterface()->GetAnimRange();
    Interval span;
    for (const TrackKey& track : tracks) {
        const Interval keys = track.anim ? track.anim->GetTimeRange(Animatable::RANGE_ALL_KEYS) : Interval();
        if (!keys.IsEmpty())
            span = span.IsEmpty()
                       ? keys
                       : Interval(std::min(span.Start(), keys.Start()), std::max(span.End(), keys.End()));
    }
    if (span.IsEmpty()) return scene;
    if (span.Start() < kEarliestStart) span.SetStart(scene.Start());
    if (span.End() == LatestTime) span.SetEnd(scene.End());
    return span;
}

// As "Box/Position": without the way to the track within its object.
std::string DisplayName(const SlaveControl& slave, const TrackKey& key) {
    const INode* const node = slave.node;
    return (node ? node->Name() : "") + ("/" + key.name.substr(key.name.rfind('/') + 1));
}

class ShiftBack : public TimeMap {
  public:
    explicit ShiftBack(int amount) : amount(amount) {}
    int MapTime(int t) override { return t - amount; }

  private:
    const int amount;
};

}  // namespace

int MasterTavoClip::AddClip(const std::vector<TrackKey>& tracks, const std::string& clipName,
                            const Interval& formerSpan) {
    if (tracks.empty()) return -1;
    const PluginCall keepsTracks;
    std::vector<TrackKey> undriven;
    for (const TrackKey& key : tracks)
        if (key.anim && !FindSlaveOf(key)) undriven.push_back(key);
    InstallSlaves(undriven);

    const SuspendedHold noUndo;  // the clip belongs to its source, which undo keeps
    const int clip = int(std::find(clips.begin(), clips.end(), nullptr) - clips.begin());
    clips.resize(std::max<size_t>(clips.size(), clip + 1));
    clipNames.resize(clips.size());
    clipNames[clip] = clipName;

    Interval span = FindTimeSpan(tracks);
    // Apart from it lies another motion, which the file has now.
    const bool isSameMotion = span.Start() <= formerSpan.End() && formerSpan.Start() <= span.End();
    if (!formerSpan.IsEmpty() && isSameMotion)
        span = Interval(formerSpan.Start(), std::max(formerSpan.End(), span.End()));
    clips[clip] = std::make_unique<TavoClip>();
    TavoClip& source = *clips[clip];
    source.sourceStart = span.Start();
    source.keyRange = Interval(0, span.End() - span.Start());
    source.tickCount = source.keyRange.End() + 1;
    source.suspendEndUpdate = true;
    source.SetTrackCount(int(tracks.size()));
    ShiftBack toStart(source.sourceStart);
    for (size_t i = 0; i < tracks.size(); ++i) {
        const TrackKey& key = tracks[i];
        SlaveControl* const slave = key.anim ? FindSlaveOf(key) : nullptr;
        if (!slave) continue;
        std::unique_ptr<Control> track = CloneController(*key.anim);
        if (track && source.sourceStart) track->MapKeys(&toStart, KEYS_ALL);
        source.SetTrack(int(i), track.release(), DisplayName(*slave, key));
        slave->AddClipTrack(clip, int(i));
        if (key.flags) slave->slaveFlags = key.flags;
        const ClipAssociation* const group = Association();
        slave->filterIndex =
            key.filterIndex >= 0 || !group ? key.filterIndex : group->IndexOfNode(slave->node);
    }
    source.suspendEndUpdate = false;
    cacheValid = false;
    return clip;
}

}  // namespace kavel
