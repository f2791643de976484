// Anything that can appear in the tree of tracks: nodes, controllers, objects, parameter blocks.
//
// Every operation has a harmless default, so that a class overrides only what it has.
#pragma once

#include "platform/host/base/cstr.h"
#include "platform/host/base/ids.h"
#include "platform/host/base/interface_server.h"
#include "platform/host/base/interval.h"

class Animatable;
class AssetEnumCallback;
class Control;
class ILoad;
class INode;
class IParamBlock2;
class ISave;
class Interface;
using IObjParam = Interface;
template <class T>
class Tab;

enum IOResult : int;  // files/scene_stream.h

// Walks a tree of tracks, depth first, each object before its sub-animations.
class AnimEnum {
  public:
    explicit AnimEnum(int scope = 7, int depth = 0, unsigned flags = 0xFFFFFFFF)
        : scope(scope), depth(depth), flags(flags) {}
    virtual ~AnimEnum() = default;

    // client holds anim as its sub-animation number sub. 1 = go on; anything else ends the walk.
    virtual int proc(Animatable* anim, Animatable* client, int sub) = 0;

    int scope;
    int depth;  // of the object that proc is called for, below the start
    unsigned flags;
};

class Animatable : public InterfaceServer {
  public:
    Animatable() = default;
    Animatable(const Animatable&) = delete;
    Animatable& operator=(const Animatable&) = delete;

    // Identity.
    virtual unsigned SuperClassID() { return 0; }
    virtual Class_ID ClassID() { return Class_ID(); }
    virtual void GetClassName(CStr& name) { name = ""; }
    virtual void DeleteThis() { delete this; }

    // Flag word, read and written by host and plug-in.
    enum : unsigned {
        FLAG_RECORDED = 0x1000,      // an undo record of this object is in the current hold
        FLAG_DELETED = 0x4000,       // out of the scene, kept only by undo
        FLAG_NO_FILES = 0x10000000,  // with flag 0x800 of EnumAuxFiles: list nothing
    };
    unsigned& Flags() { return flags_; }
    bool IsAlive() const { return (flags_ & FLAG_DELETED) == 0; }

    // Interfaces: null when unknown, and asking changes nothing.
    virtual void* GetInterface(unsigned long id) { return nullptr; }
    void* GetInterface(Interface_ID id) override { return nullptr; }
    virtual void ReleaseInterface(unsigned long id, void* object) {}

    // Sub-animations. An entry may be null; out of range gives null and an empty name.
    virtual int NumSubs() { return 0; }
    virtual Animatable* SubAnim(int i) { return nullptr; }
    virtual CStr SubAnimName(int i) { return ""; }
    virtual int SubAnimReference(int sub) { return sub; }  // reference behind a slot, -1 = not assignable
    virtual int AssignController(Animatable* controller, int sub) { return 0; }  // 1 = assigned
    int EnumAnimTree(AnimEnum* walk, Animatable* client, int sub);  // 1 = the whole tree was visited

    // Parameter blocks; null when unknown.
    virtual int ParamBlockCount() { return 0; }
    virtual IParamBlock2* ParamBlockAt(int i) { return nullptr; }
    virtual IParamBlock2* ParamBlockById(int id) { return nullptr; }

    // Editing: a panel opens on or leaves the object; a mouse drag edits it.
    virtual void BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {}
    virtual void EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {}
    virtual void MouseCycleStarted(int t) {}
    virtual void MouseCycleCompleted(int t) {}

    // Time.
    enum : unsigned { RANGE_SELECTED_KEYS = 1, RANGE_ALL_KEYS = 2 };
    virtual Interval GetTimeRange(unsigned flags) { return Interval(); }  // empty without keys
    virtual bool IsAnimated();                                            // keys here or below

    // The scene's share.
    virtual void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) {}
    virtual void CollectSystemNodes(Tab<INode*>& nodes, int context) {}  // appends the whole rig's nodes
    virtual void RescaleWorldUnits(float factor) {}
    virtual IOResult Save(ISave* save) { return IOResult(0); }
    virtual IOResult Load(ILoad* load) { return IOResult(0); }

  private:
    unsigned flags_ = 0;
};
