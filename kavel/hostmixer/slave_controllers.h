// Controllers that stand in the tracks of mixed objects. A slave has no animation of its own: it keeps a copy
// of the controller whose place it took, and shows what the mix gives. One class serves every kind of value.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/hostmixer/value_blending.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/references.h"

class INode;

namespace kavel {

class MasterTavoClip;

struct SlaveKind {
    unsigned superClass;
    Class_ID id;
    int nameText;
    Control* (*makeValueController)();  // null: such tracks are left alone
};

// Of a track's value; null for values that nobody mixes.
const SlaveKind* FindSlaveKind(unsigned superClass);

// Null once the node is gone, while undo still keeps its tracks.
class DrivenNode {
  public:
    DrivenNode& operator=(INode* to);
    operator INode*() const;

  private:
    WeakReference node;
};

class SlaveControl : public Control, public IMixSlave, public IUnReplaceableControl {
  public:
    explicit SlaveControl(const SlaveKind& kind) : kind(kind) {}  // empty, for scenes that are being loaded
    SlaveControl(const SlaveKind& kind, Control& replaced);
    ~SlaveControl() override;

    // Its controllers in the master's clip sources. -1: the clip doesn't move this track.
    int TrackInClip(int clip) const;
    void AddClipTrack(int clip, int track);
    void RemoveClipTracks(int clip);

    void MakeValueController();  // without keys, at rest
    // What the mix gives, as keys of a new controller that the caller owns; null without a master.
    Control* BakeReplacement() override;
    // Into the slot where this slave stands: the controller given, or the one that it replaced. False:
    // somebody has put another one there, which stays.
    bool PutBackController(Animatable& parent, int subNum, Control* given);

    // While host animation is loaded onto the mixed objects, it goes into a proxy of each slave, which is
    // made when the first value comes. Null: none came.
    void LendProxy();
    std::unique_ptr<Control> TakeProxy();
    Control* GetProxyControl() override;
    bool HasProxy() const { return proxy != nullptr; }

    // What the host asks.
    void GetValue(int t, void* value, Interval& valid, int method) override;
    void SetValue(int t, void* value, int commit, int method) override;
    int NumKeys() override;
    Interval GetTimeRange(unsigned flags) override;
    bool IsAnimated() override { return true; }
    bool IsKeyable() override { return false; }
    bool IsReplaceable() override { return false; }
    unsigned SuperClassID() override { return kind.superClass; }
    Class_ID ClassID() override { return kind.id; }
    void GetClassName(CStr& name) override;
    void* GetInterface(unsigned long id) override;
    using Control::GetInterface;
    int NumRefs() override { return 2; }  // the first is always empty
    ReferenceTarget* GetReference(int i) override { return i == 1 ? replacedController : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override;
    ReferenceTarget* Clone(RemapDir& remap) override;  // baked, never a slave
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

    const SlaveKind& kind;
    Control* replacedController = nullptr;  // with its keys
    std::unique_ptr<Control>
        valueController;     // holds the mixed value at time 0; a bake writes keys into another
    TrackNumbers restValue;  // of the replaced controller: where no clip moves the track
    MasterTavoClip* master = nullptr;
    DrivenNode node;       // whose track it drives
    std::string name;      // of the track
    int filterIndex = -1;  // of the node in the mixer; -1: every trackgroup drives the slave
    int slaveFlags = 0;    // TRACK_POSITION and so on
    static constexpr int kEachTime =
        EarliestTime;               // as snapshotTime: it is shown at the time that is asked for
    int snapshotTime = 0;           // at which the replaced controller is shown when there is no mix
    int showReplaced = 0;           // the slave presents itself as the controller that it replaced
    std::vector<int> clipIndices;   // the master's clip sources that move the track,
    std::vector<int> trackIndices;  // and the track in each

    bool HoldsAngle() const;         // one of three that make a rotation
    int PresentFilterIndex() const;  // a rig's chain may have another number since the slave was made

  private:
    bool lendsProxy = false;
    std::unique_ptr<Control> proxy;
};

std::unique_ptr<Control> CloneController(Control& control);  // null when there is no copy of it

}  // namespace kavel
