// Base of every controller: what gives a node, or a value of it, its state at a time.
//
// Each operation has a harmless default. Lists that only sit in the track view derive from Control too and
// override almost nothing.
#pragma once

#include "platform/host/scene/references.h"
#include "platform/host/track_view/track_requests.h"

class BitArray;
class Box3;
class HitCentreCallback;
class HitTransformCallback;
class Matrix3;
class TimeMap;
class TrackClipObject;
class ViewExp;
struct HitRecord;
struct IPoint2;
struct Point3;
struct Quat;
struct SubObjectModes;

// How a value is read or set: relative to what is there, or absolutely.
enum : int { METHOD_RELATIVE = 0, METHOD_ABSOLUTE = 1 };

// Super class ids of controllers: what kind of value they have.
constexpr unsigned SUPER_CLASS_FLOAT = 0x9003;
constexpr unsigned SUPER_CLASS_POINT3 = 0x9005;
constexpr unsigned SUPER_CLASS_POSITION_OTHER = 0x9006;  // none offered
constexpr unsigned SUPER_CLASS_TRANSFORM = 0x9008;
constexpr unsigned SUPER_CLASS_POSITION = 0x900B;
constexpr unsigned SUPER_CLASS_ROTATION = 0x900C;
constexpr unsigned SUPER_CLASS_SCALE = 0x900D;
constexpr unsigned SUPER_CLASS_NO_VALUE = 0x900F;
constexpr unsigned SUPER_CLASS_POINT4 = 0x9012;

// Interfaces asked of controllers.
enum : unsigned long {
    INTERFACE_CONTROL = 0x1001,
    INTERFACE_WIRE = 0x1004,
    INTERFACE_KEYS = 0x1060,
    INTERFACE_UNREPLACEABLE = 0xF150,
    INTERFACE_EULER = 0xF160,
    INTERFACE_MIX_SLAVE = 0x4606111E,
};

// Flags of the key operations.
enum : unsigned {
    KEYS_SELECTED = 1,  // deleting and mapping: the selected keys
    KEYS_ALL = 2,
    KEYS_SLIDE_OTHERS = 4,   // MapKeys: unselected keys move on with the last mapped one
    KEYS_LAST_TO_FIRST = 8,  // MapKeys
    KEYS_RANGE_TOO = 64,     // MapKeys

    SELECT_ON = 1,  // SelectKeys
    SELECT_OFF = 2,
    SELECT_CLEAR_FIRST = 4,

    ADD_SELECT_ONLY = 1,   // AddNewKey: the new key becomes the only selected one
    ADD_INTERPOLATED = 2,  // AddNewKey: it takes the track's value at that time

    KEY_TIME_BEFORE = 1,  // NextKeyTime
    KEY_TIME_AFTER = 2,

    TIME_WITH_START = 0x400,  // time operations: the range's ends belong to it
    TIME_WITH_END = 0x800,
    TIME_KEEP_GAP = 0x1000,  // later keys do not close up

    EDIT_RANGE_FOLLOW_KEYS = 1,
};

// First words of every key record. Bit 0 of flags: selected; bits 7 to 9 and 10 to 12: in- and out-tangent
// type.
struct KeyRecord {
    enum : unsigned { SELECTED = 1 };
    int time = 0;
    unsigned flags = 0;
};

// Whole keys by index. The caller gives KeySize() bytes for a record, may shift its time and append it
// elsewhere.
class IKeyControl {
  public:
    enum : unsigned { TRACK_NOT_KEYABLE = 0x200 };

    virtual int CountKeys() = 0;
    virtual void SetKeyCount(int count) = 0;
    virtual void ReadKey(int i, KeyRecord* record) = 0;
    virtual void WriteKey(int i, KeyRecord* record) = 0;
    virtual int AppendKey(KeyRecord* record) = 0;  // its index
    virtual void SortKeys() = 0;
    virtual unsigned& TrackFlags() = 0;
    virtual int KeySize() = 0;

  protected:
    ~IKeyControl() = default;
};

// Weights with which unselected keys follow their selected neighbours.
class ISoftSelect {
  public:
    virtual void ComputeWeights(int range, float pinch) = 0;  // range in ticks
    virtual float Weight(int i) = 0;
    virtual void ReleaseWeights() = 0;

  protected:
    ~ISoftSelect() = default;
};

class Control : public ReferenceTarget, public TrackRequests, public CurveRequests {
  public:
    void* GetInterface(unsigned long id) override;
    using ReferenceTarget::GetInterface;

    // Every change of the value at a fixed time is told by a message. Nodes remember their places by this; a
    // plug-in's controller, which may follow other nodes unasked, keeps false.
    virtual bool AnnouncesChanges() { return false; }

    // Value. What it is depends on the super class; a transform controller finds the parent's world matrix in
    // it and leaves the node's. A null value is legal.
    virtual void GetValue(int t, void* value, Interval& valid, int method) {}
    // For a transform controller that gives its node a place without asking where the parent is: the node's
    // world matrix at t alone. It spares the host all nodes above. False, and nothing done, if the parent
    // matters.
    virtual bool GetPlaceAlone(int t, INode* node, Matrix3& world) { return false; }
    virtual void SetValue(int t, void* value, int commit = 1, int method = METHOD_ABSOLUTE) {}

    // Parts of a transform controller, each may be null.
    virtual Control* PositionPart() { return nullptr; }
    virtual Control* RotationPart() { return nullptr; }
    virtual Control* ScalePart() { return nullptr; }
    virtual bool SetPositionPart(Control* part) { return false; }
    virtual bool SetRotationPart(Control* part) { return false; }
    virtual bool SetScalePart(Control* part) { return false; }

    // The node was linked elsewhere. 1 = dealt with; host controllers keep the node's place in the world.
    virtual int ParentChanged(int t, const Matrix3& oldParent, const Matrix3& newParent,
                              const Matrix3& node) {
        return 0;
    }
    virtual unsigned InheritanceFlags() { return 0x1FF; }
    virtual void SetupCallback() {}  // once after a merge or a copy of its node

    // Queries of track view and panels.
    virtual bool IsKeyable() { return true; }
    virtual bool IsLeaf() { return true; }
    virtual bool IsReplaceable() { return true; }
    virtual bool CanCopyAnim() { return true; }
    virtual bool CanMakeUnique() { return true; }
    virtual bool CanApplyEaseMultCurves() { return true; }

    virtual void Copy(Control* from) {}
    virtual void CloneControl(Control* from, Control* to) {}

    // Keys: indices from 0, ranges include both ends.
    virtual int NumKeys() { return -1; }  // -1: no key track
    virtual int GetKeyTime(int i) { return 0; }
    virtual int KeyIndex(int t) { return -1; }
    virtual bool HasKeyAt(int t, unsigned flags) { return KeyIndex(t) >= 0; }
    virtual int NextKeyTime(int t, unsigned flags, int& out) { return 0; }  // 1 = found; wraps round
    virtual int KeyTimes(Tab<int>& times, Interval range, unsigned flags) { return 0; }  // count before range
    virtual int KeySelection(BitArray& selected, Interval range, unsigned flags) { return 0; }

    virtual void SelectKeys(const TrackHitTab& hits, unsigned flags) {}
    virtual void SelectKey(int i, bool on) {}
    virtual bool KeySelected(int i) { return false; }
    virtual int NumSelectedKeys() { return 0; }
    virtual void FlagKey(TrackHit hit) {}
    virtual int FlaggedKey() { return -1; }

    virtual void AddNewKey(int t, unsigned flags) {}
    virtual void CopyKeysFromTime(int from, int to, unsigned flags) {}
    virtual void DeleteKeys(unsigned flags) {}
    virtual void RemoveKeyAt(int i) {}
    virtual void DeleteKeyAtTime(int t) {}
    virtual void MapKeys(TimeMap* map, unsigned flags) {}
    virtual void CloneSelectedKeys(bool offset) {}  // a copying drag then moves the clones

    // Time operations.
    virtual bool TimeOpsSupported() { return false; }
    virtual void DeleteTime(Interval range, unsigned flags) {}
    virtual void ScaleTime(Interval range, float factor) {}
    virtual void InsertTime(int at, int amount) {}
    virtual void EditTimeRange(Interval range, unsigned flags) {}
    virtual int RescaleTime(Interval from, Interval to) { return 1; }

    // Track clipboard. Who asked for a clip releases it.
    virtual bool TrackCopyable(Interval range, unsigned flags) { return false; }
    virtual TrackClipObject* CopyTrackRange(Interval range, unsigned flags) { return nullptr; }
    virtual bool TrackPasteable(TrackClipObject* clip, Interval range, unsigned flags) { return false; }
    virtual void PasteTrackRange(TrackClipObject* clip, Interval range, unsigned flags) {}

    // Viewports: called for every node drawn.
    virtual int Display(int t, INode* node, ViewExp* view, unsigned flags) { return 0; }
    virtual int HitTest(int t, INode* node, int type, int crossing, unsigned flags, IPoint2* point,
                        ViewExp* view) {
        return 0;
    }
    virtual void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) {}

    // Sub-objects, such as footsteps and keys in the viewport.
    virtual void ActivateLevel(int level, SubObjectModes& modes) {}
    virtual void SelectHits(HitRecord* hits, bool select, bool all, bool invert) {}
    virtual void ClearHits(int level) {}
    virtual void SelectAllHits(int level) {}
    virtual void InvertHits(int level) {}
    virtual int HitIndex(HitRecord* hit) { return 0; }
    virtual void HitCentres(HitCentreCallback* callback, int t, INode* node) {}
    virtual void HitTransforms(HitTransformCallback* callback, int t, INode* node) {}
    virtual void MoveHits(int t, Matrix3& parent, Matrix3& axis, Point3& move, bool localOrigin) {}
    virtual void RotateHits(int t, Matrix3& parent, Matrix3& axis, Quat& turn, bool localOrigin) {}
    virtual void ScaleHits(int t, Matrix3& parent, Matrix3& axis, Point3& factors, bool localOrigin) {}
};

// A controller that follows another one (INTERFACE_WIRE).
class IWireControl {
  public:
    virtual Control* GetWiredControl() = 0;
    virtual void SetWiredControl(Control* control) = 0;

  protected:
    ~IWireControl() = default;
};

// A rotation made of three float tracks (INTERFACE_EULER).
class IEulerControl {
  public:
    virtual int EulerOrder() = 0;
    virtual void SetEulerOrder(int order) = 0;

  protected:
    ~IEulerControl() = default;
};

// A controller with layers of animation.
class ILayerControl {
  public:
    static constexpr Interface_ID INTERFACE_ID{0x434D7627, 0xA25E6E26};
    virtual int Active() = 0;  // a sub-animation number, -1 none

  protected:
    ~ILayerControl() = default;
};

// A track driven by a mixer (INTERFACE_MIX_SLAVE). Loaded host animation goes into the controller given here,
// or into the slave itself when there is none. The slave stays.
class IMixSlave {
  public:
    virtual Control* GetProxyControl() = 0;

  protected:
    ~IMixSlave() = default;
};

// A controller that must not be replaced or copied itself (INTERFACE_UNREPLACEABLE).
class IUnReplaceableControl {
  public:
    virtual Control* BakeReplacement() = 0;  // owned by the caller

  protected:
    ~IUnReplaceableControl() = default;
};
