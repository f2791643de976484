// What ties a mix to the host objects that it moves: the clip sources, and the slaves that stand in the
// objects' tracks. A mixer of host objects has one, and a rig whose clips have extra tracks.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/hostmixer/host_clip.h"
#include "kavel/hostmixer/slave_controllers.h"
#include "platform/host/scene/references.h"

class Interval;
class NodeAndAnims;
template <class T>
class Tab;

namespace kavel {

class BaseMixer;
class ClipAssociation;
class MXtrack;
class MXtrackgroup;

constexpr Class_ID MASTER_TAVO_CLIP_CLASS_ID(0x56E36460, 0x057C34DA);

// One track of the scene, or a slave that drives it already.
struct TrackKey {
    Control* anim = nullptr;
    Animatable* client = nullptr;  // who holds it; of a track that is driven already the slave
    int subNum = 0;                // and under which number
    std::string name;
    int flags = 0;          // TRACK_POSITION and so on
    int filterIndex = -1;   // of its node in the mixer; -1: found out
    INode* node = nullptr;  // null: found out
};

class MasterTavoClip : public ReferenceTarget {
  public:
    MasterTavoClip();
    ~MasterTavoClip() override;

    // Clip sources. An index stays good as long as its clip; a removed one leaves an empty entry.
    // -1: failed. formerSpan: when these tracks and others of the file have played, which keep their times.
    int AddClip(const std::vector<TrackKey>& tracks, const std::string& clipName,
                const Interval& formerSpan = {});
    void RemoveClip(int clip);
    TavoClip* Clip(int i) const { return i >= 0 && i < int(clips.size()) ? clips[i].get() : nullptr; }
    Interval GetClipRange(int clip) const;

    // Slaves. A removed one leaves an empty entry.
    void InstallSlaves(const std::vector<TrackKey>& tracks);  // tracks that can't be mixed are left alone
    struct NewSlave {
        SlaveControl* slave;
        ReferenceTarget* parent;
        int subNum;
    };
    void AddSlaves(const std::vector<NewSlave>& added);  // that stand in their tracks, or soon will
    void RemoveSlave(int i, std::unique_ptr<Control> given,
                     bool leaveTrack);  // null: the replaced controller
    void RemoveSlaves(const std::vector<int>& indices, bool bake, bool leaveTrack);
    void RemoveAllSlaves(bool bake, int mode);  // 0: the tracks get controllers, 1: they keep the slaves
    void InvalidateSlaves();                    // after each change of the mix
    void RemapAfterLoad();                      // finds nodes, names and parents again

    // The mix at a time, into the slaves' value controllers. writeAtTime: as keys, for a bake.
    void EvaluateAt(int t);
    void EvaluateFor(SlaveControl& slave,
                     int t);  // a rig's mixer tells only the rig of its changes: nothing is kept
    using Slaves = std::vector<SlaveControl*>;
    void EvaluateSlaves(int t, const Slaves& evaluated, bool writeAtTime);
    void BakeSlaves(const Slaves& baked, std::vector<std::unique_ptr<Control>>& targets);
    // The tracks go on so when the mix isn't shown: as it plays, or as one clip source does.
    void KeepMixInTracks();
    void KeepClipInTracks(int clip);  // -1: nothing of any

    // A transition track at a time. written: by slave, whether a layer below has moved it. One that isn't
    // written yet still has the value of another time: it starts from its rest value.
    using Written = std::vector<char>;
    void EvaluateTransitionTrack(int t, const Slaves& evaluated, MXtrackgroup& trackgroup, MXtrack& track,
                                 bool writeAtTime, Written& written);
    // Notes in the clips' settings what their velocity blends go on from.
    void CaptureVelocityBlendValues(MXtrack& track);

    // Who moves what.
    ClipAssociation* Association() const;  // null for that of a rig
    std::vector<INode*> CollectSlaveNodes(const Slaves& of) const;
    // The present name of each slave's track; empty for one that is nowhere.
    std::vector<std::string> GetSlaveTrackNames(const Slaves& of, const std::vector<INode*>& nodes) const;

    bool IsShown() const;        // a rig may play its own motion instead
    bool DrivesNothing() const;  // it has slaves, but none of them stands in a track of its objects

    unsigned SuperClassID() override;
    Class_ID ClassID() override { return MASTER_TAVO_CLIP_CLASS_ID; }
    void GetClassName(CStr& out) override;
    int NumSubs() override { return int(clips.size()); }
    Animatable* SubAnim(int i) override { return Clip(i); }
    CStr SubAnimName(int i) override;
    int SubAnimReference(int) override { return -1; }
    int NumRefs() override { return int(slaves.size() + slaveParents.size()); }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

    BaseMixer* mixer = nullptr;  // whose mix it is
    std::string name;
    std::vector<std::unique_ptr<TavoClip>> clips;
    std::vector<std::string> clipNames;

    // Of one length. References 0 to n-1 are the slaves, n to 2n-1 who holds each of them.
    Slaves slaves;
    std::vector<ReferenceTarget*> slaveParents;
    std::vector<int> slaveSubNums;

    bool cacheValid = false;  // the slaves hold the mix of that time
    int cacheTime = -1;
    int cacheFrame = 0;  // the length of a frame then
    bool HasCached(int t) const;
    bool replacingSlaves = false;  // messages of parents are the master's own doing
    bool soloClipMode = false;     // every slave shows that clip alone
    int soloClipIndex = -1;

  private:
    friend class TavoMixRestore;
    bool IsOfRig() const;
    void ResizeSlaves(size_t count);
    SlaveControl* FindSlaveOf(const TrackKey& key) const;
    void SyncSlaveParents(ReferenceTarget& changed);

    struct Evaluation;
    void EvaluateLayerTrack(Evaluation& evaluation, const MXtrackgroup& trackgroup, const MXtrack& track,
                            bool isFirst);
};

// The tracks of nodes that can be mixed, each known by its node's position from the first one on.
std::vector<TrackKey> MixableTracks(const Tab<NodeAndAnims*>& listed, int firstIndex);
std::vector<TrackKey> MixableTracksOf(const std::vector<INode*>& nodes, int firstIndex);

}  // namespace kavel
