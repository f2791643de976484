// Nodes of the scene: places in a tree, each driven by a transform controller and showing an object.
//
// The root is a node at the origin that never shows; every other node hangs below it. Matrices act on row
// vectors. World matrices are asked for: a plug-in's controller may pose a whole rig when it is asked, so
// what such a controller drives is evaluated anew each time. Everything else is remembered for the time last
// asked, until a message says that something changed.
//
// Inside a hold every edit here makes its own undo record. The scene keeps its nodes alive; a node deleted
// inside a hold lives on in the undo step.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/scene/references.h"

class Control;
class ILoad;
class ISave;
class Object;

class INode : public ReferenceTarget {
  public:
    // Name: any length, also empty; several nodes may share one.
    const char* Name() const { return name.c_str(); }
    void SetName(const char* text);
    int Handle() const { return handle; }  // a number that no other node has, now or later

    // Links. Children keep their order, new ones come last.
    INode* Parent() const { return parent; }  // null for the root and for a node that left the scene
    int ChildCount() const { return static_cast<int>(children.size()); }
    INode* Child(int i) const;
    bool IsRoot() const;
    bool IsBelow(const INode* other) const;  // anywhere below it, or the same node
    std::vector<INode*> Subtree();           // this node first, depth first, as a copy that outlives changes
    // Takes the child from its old parent at the current time; false when that would close a loop.
    bool Attach(INode* child, bool keepWorld);
    bool Attach(INode* child, int t, bool keepWorld);
    void Detach(int t, bool keepWorld);  // puts this node under the root
    // Takes the node out of the scene. Its children move up to its parent.
    void Delete(int t, bool keepPlaces);

    // Places. `valid` is overwritten, whatever it held.
    Matrix3 WorldMatrix(int t, Interval* valid = nullptr);
    Matrix3 ParentMatrix(int t);                   // identity for top-level nodes
    Matrix3 ObjectMatrix(int t);                   // the object scale, then the world matrix
    void SetObjectScale(const ScaleValue& scale);  // the object's in the node's space, not the children's
    const ScaleValue& ObjectScale() const { return objectScale; }
    void Refresh(int t,
                 bool unused);  // reads the transform again and shows it at the next redraw; no message
    void Invalidate();          // forgets the places of this node and of all below it

    // These set keys while animating, else the constant value. Move and Scale touch only the position or
    // scale track and act along `axes`, the identity or the node's own transform.
    void SetWorldMatrix(int t, const Matrix3& matrix);
    void Move(int t, const Matrix3& axes, const Point3& delta);
    void Scale(int t, const Matrix3& axes, const Point3& factors);

    Control* Controller() const { return controller; }
    void SetController(Control* control);  // null leaves the node at its parent's place
    Object* NodeObject() const { return object; }
    void SetNodeObject(Object* newObject);
    Object* EvalObject(int t);  // the object as it is at t, or null

    // Settings
    bool Selected() const { return selected; }
    bool IsActive() const { return selected; }
    bool Hidden() const { return settings.hidden; }
    void SetHidden(bool on);
    enum { BONE_OFF, BONE_WITH_OBJECT, BONE_ONLY };
    int BoneDisplay() const { return settings.boneDisplay; }
    void SetBoneDisplay(int display);
    bool BoneAsLine() const { return settings.boneAsLine; }
    void SetBoneAsLine(bool on);
    bool Frozen() const { return settings.frozen; }
    void SetFrozen(bool on);
    bool MoveAll() const { return settings.moveAll; }  // a mark on centre-of-mass nodes, without effect
    void SetMoveAll(bool on);
    uint32_t WireColour() const { return settings.wireColour; }  // 0x00BBGGRR
    void SetWireColour(uint32_t colour);
    bool Renderable() const { return settings.renderable; }
    void SetRenderable(bool on);

    // For the host's own parts.
    INode();
    void MarkSelected(bool on) { selected = on; }  // by the selection alone: sets the mark and tells nobody
    // Brings a new or loaded node into the scene as the last child of another, null for the root. The node
    // stays as it is: no record, no message.
    void HangUp(INode* newParent);

    // What the base classes ask.
    unsigned SuperClassID() override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;
    int NumRefs() override;
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval interval, ReferenceTarget* target, unsigned part, int message) override;
    int NumSubs() override;
    Animatable* SubAnim(int i) override;
    CStr SubAnimName(int i) override;
    ReferenceTarget* LinkedBelow() override;
    bool InScene() override;
    int AssignController(Animatable* newController, int sub) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

  protected:
    ~INode() override;

  private:
    friend class SceneTree;
    friend class LinkRecord;
    friend class SettingsRecord;

    struct Settings {
        uint32_t wireColour = 0x00C0C0C0;
        int boneDisplay = BONE_OFF;
        bool hidden = false;
        bool boneAsLine = false;
        bool frozen = false;
        bool moveAll = false;
        bool renderable = true;
        bool operator==(const Settings&) const = default;
    };

    // The world matrix as last computed. As long as a node knows its place, so do all nodes above it.
    struct Place {
        bool known = false;
        bool steady = false;  // every change above and at this node is announced by a message
        int time = 0;
        Interval valid;
        Matrix3 world;
        bool Answers(int t) const;
    };

    void Rename(const std::string& text);
    void ChangeSettings(const Settings& changed);
    bool LinkTo(INode* newParent, int t, bool keepWorld);
    void RemoveFromScene();
    void SetAlive(bool alive);
    INode* CloneAlone(RemapDir& remap);
    void CloneReferences(INode* from, RemapDir& remap);
    Matrix3 Evaluate(int t, const Matrix3& parentWorld, Interval& valid);

    // What each frame reads lies side by side.
    INode* parent = nullptr;
    Control* controller = nullptr;
    Place place;
    std::vector<INode*> children;
    std::string name;
    int handle;
    Object* object = nullptr;
    ScaleValue objectScale;
    Settings settings;
    bool selected = false;
    unsigned undoStepsWhenMade;
};

// The tree below the root, behind the node members of the core interface.
class SceneTree {
  public:
    static constexpr Class_ID NODE_CLASS{1, 0};

    static INode* Root();                             // never null
    static std::vector<INode*> Nodes();               // all but the root, depth first, as a copy
    static INode* Find(const char* name);             // first exact match in scene order, or null
    static std::string UniqueName(const char* stem);  // the stem and the first free number
    static INode* NewNode(Object* object);
    // Copies of the nodes in their order, then of the other nodes of their systems. They are set up once they
    // are where they belong: at once, or after the drag that made them.
    static std::vector<INode*> Clone(const std::vector<INode*>& nodes);
    static void SetUpClones(const std::vector<INode*>& clones);
    // Brings a new node into the scene, null for below the root, with an undo record inside a hold.
    static void Add(INode* node, INode* parent = nullptr);
    static void Clear();  // deletes every node, for a reset, a new scene and an opened one

  private:
    friend class INode;
    friend class LinkRecord;
    // Puts a node below a parent, at a place among its children; -1 for the last. A null parent takes it out.
    static void Link(INode* node, INode* parent, int place);
    static int PlaceOf(const INode* node);
};
