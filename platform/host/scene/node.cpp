/*
 * Implements scene nodes: their links, their world matrices, the undo records for edits, and how
 * they are copied and stored. WorldMatrix climbs from the asked node to the nearest place that
 * still answers, then evaluates controllers on the way back down and remembers each result.
 * Invalidate forgets these results and raises a shared counter, so an evaluation under way knows
 * not to keep what it computed. Edits made while the hold is open put records that keep the node
 * for undo, and every change of parent goes through SceneTree::Link.
 */
#include "platform/host/scene/node.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/edit/selection.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/link_record.h"
#include "platform/host/scene/object.h"

namespace {

// The same numbers serve as sub-animatable indices, because SubAnim hands its index straight to
// GetReference.
enum Reference { CONTROLLER, OBJECT, REFERENCE_COUNT };

// These numbers are written into scene files; with a changed value, Load would pass over that
// chunk in files already saved.
enum Chunk : uint16_t { CHUNK_PARENT = 1, CHUNK_NAME = 2, CHUNK_SETTINGS = 3, CHUNK_SCALE = 4 };

// Grows whenever a place is forgotten, so that an evaluation learns whether what it read is still true.
unsigned changes = 0;

// The nodes whose places are being worked out, from the asked one up to the one known. A stack of its own,
// since controllers ask for other nodes on the way and chains are long.
std::vector<INode*>& EvaluationPath() {
    // Allocated once and never freed, so that a node destroyed while the program exits can still
    // walk the vector.
    static auto* path = new std::vector<INode*>;
    return *path;
}

const HostClassDesc nodeClass("Node", SUPER_CLASS_NODE, SceneTree::NODE_CLASS,
                              [] { return static_cast<ReferenceTarget*>(new INode); });

}  // namespace

// Name and settings as they were before and after.
class SettingsRecord : public RestoreObj {
  public:
    SettingsRecord(INode* node, std::string name, const INode::Settings& settings)
        : node(node), name(std::move(name)), settings(settings) {
        // The record holds a plain pointer, so it keeps the node for as long as it lives itself;
        // the destructor gives up this claim.
        node->KeepForUndo();
    }
    ~SettingsRecord() override { node->ReleaseFromUndo(); }
    void Restore(int) override { Swap(); }
    void Redo() override { Swap(); }

  private:
    // One exchange serves undo and redo: the record always holds the state that the node does not
    // have at the moment.
    void Swap() {
        std::string other = node->name;
        node->Rename(name);
        name = other;
        std::swap(node->settings, settings);
        // After the exchange `name` is what the node was called a moment ago, so a record of
        // settings alone sends no rename.
        if (node->name != name) BroadcastNotification(NOTIFY_NODE_RENAMED, node);
    }

    INode* node;
    std::string name;
    INode::Settings settings;
};

namespace {

// Tells that a node has another controller, after undo or redo has put it in.
class ControllerRecord : public RestoreObj {
  public:
    ControllerRecord(INode* node, bool tellsOnUndo) : node(node), tellsOnUndo(tellsOnUndo) {
        node->KeepForUndo();
    }
    ~ControllerRecord() override { node->ReleaseFromUndo(); }
    void Restore(int) override {
        if (tellsOnUndo) Tell();
    }
    void Redo() override {
        if (!tellsOnUndo) Tell();
    }

  private:
    void Tell() { node->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CONTROLLER_REPLACED); }

    INode* node;
    bool tellsOnUndo;
};

}  // namespace

INode::INode() {
    // Counts up from 1 and takes no number back, so a handle is not reused within a run. Save does
    // not store it.
    static int made = 0;
    handle = ++made;
    // RemoveFromScene compares this count to tell whether any undo step was made during the life
    // of the node.
    undoStepsWhenMade = theHold.StepsMade();
}

INode::~INode() {
    DropFromSelection(this);
    DeleteAllRefsFromMe();
    if (parent) SceneTree::Link(this, nullptr, -1);
    // Children that are left become nodes without a parent, which InScene reports as outside the
    // scene.
    for (INode* child : children) child->parent = nullptr;
    // A controller may delete nodes while WorldMatrix is working. The entry is emptied, not
    // erased, because the running loops find their nodes by index.
    for (INode*& node : EvaluationPath())
        if (node == this) node = nullptr;
}

// Name and links

void INode::SetName(const char* text) {
    std::string before = name;
    Rename(text ? text : "");
    // Compared after Rename, so that the name actually stored decides whether there is anything to
    // record and announce.
    if (name == before) return;
    if (theHold.Holding()) theHold.Put(new SettingsRecord(this, before, settings));
    BroadcastNotification(NOTIFY_NODE_RENAMED, this);
}

INode* INode::Child(int i) const {
    return i >= 0 && i < ChildCount() ? children[static_cast<size_t>(i)] : nullptr;
}

bool INode::IsRoot() const {
    return this == SceneTree::Root();
}

bool INode::IsBelow(const INode* other) const {
    for (const INode* node = this; node; node = node->parent)
        if (node == other) return true;
    return false;
}

std::vector<INode*> INode::Subtree() {
    std::vector<INode*> found, waiting{this};
    while (!waiting.empty()) {
        INode* node = waiting.back();
        waiting.pop_back();
        found.push_back(node);
        // Pushed in reverse so that the first child ends on top. With children A and B, the stack
        // holds B, A; A and all below it come out before B.
        waiting.insert(waiting.end(), node->children.rbegin(), node->children.rend());
    }
    return found;
}

void INode::HangUp(INode* newParent) {
    SceneTree::Link(this, newParent ? newParent : SceneTree::Root(), -1);
}

bool INode::LinkTo(INode* newParent, int t, bool keepWorld) {
    // The root cannot be moved, and a node outside the scene comes in by HangUp or SceneTree::Add
    // instead. The new parent must not be null.
    if (IsRoot() || !parent || !newParent->InScene()) return false;
    if (newParent == parent) return true;
    if (newParent->DependsOn(this)) return false;  // it is linked below it, or moves with it
    // These have to be read before the link changes; afterwards ParentMatrix and WorldMatrix would
    // already go by the new parent.
    Matrix3 oldParentWorld, newParentWorld, world;
    if (keepWorld) {
        world = WorldMatrix(t);
        oldParentWorld = ParentMatrix(t);
        newParentWorld = newParent->IsRoot() ? Matrix3() : newParent->WorldMatrix(t);
    }
    INode* from = parent;
    // The place among the siblings is taken before the link is cut, so that the record can name
    // the old position as well as the old parent.
    int fromPlace = SceneTree::PlaceOf(this);
    SceneTree::Link(this, newParent, -1);
    if (theHold.Holding()) theHold.Put(new LinkRecord(this, from, fromPlace));
    if (keepWorld && controller) {
        PluginCall call;
        // The controller gets both parents and the former world matrix, which is what it needs to
        // hold the node still at time t.
        controller->ParentChanged(t, oldParentWorld, newParentWorld, world);
    }
    // The remembered place was computed below the old parent.
    Invalidate();
    // It moves with another parent from now on, whether its controller has new keys for that or not.
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    return true;
}

bool INode::Attach(INode* child, bool keepWorld) {
    return Attach(child, GetCOREInterface()->GetTime(), keepWorld);
}

bool INode::Attach(INode* child, int t, bool keepWorld) {
    return child && child->LinkTo(this, t, keepWorld);
}

void INode::Detach(int t, bool keepWorld) {
    LinkTo(SceneTree::Root(), t, keepWorld);
}

void INode::Delete(int t, bool keepPlaces) {
    if (IsRoot() || !InScene()) return;
    KeepForUndo();  // handlers on the way may delete it too
    if (selected) GetCOREInterface()->Deselect(this, false);
    DropFromSelection(this);  // also while the selection is locked
    // Asked again, since handlers run by Deselect may already have taken the node out.
    if (InScene()) {
        // Walks a copy, because LinkTo removes each child from the list being read. The test of
        // the parent passes over a child that a handler has moved elsewhere meanwhile.
        for (INode* child : std::vector<INode*>(children))
            if (child->parent == this) child->LinkTo(parent, t, keepPlaces);
        RemoveFromScene();
    }
    // This stays last, since the node may not outlive the release.
    ReleaseFromUndo();
}

void INode::RemoveFromScene() {
    SetAlive(false);
    LeaveReferences();
    // Without a parent there is no link to cut and no position to record.
    if (!InScene()) return;
    INode* from = parent;
    int fromPlace = SceneTree::PlaceOf(this);
    SceneTree::Link(this, nullptr, -1);
    if (theHold.Holding()) {
        theHold.Put(new LinkRecord(this, from, fromPlace));
        return;
    }
    theHold.EndSetAside();
    // Outside a hold no record keeps the node, so older steps must not go on naming it. If it was
    // made at count 5 and the count is still 5, no step can know it and the history stays; at 7
    // the history is cleared. While records run it is left alone, as one of them is in use.
    if (theHold.HasSteps() && undoStepsWhenMade != theHold.StepsMade() && !theHold.RunningRecords())
        theHold.ClearUndo();  // a step may name the node
}

void INode::SetAlive(bool alive) {
    auto mark = [alive](Animatable* object) {
        if (!object) return;
        if (alive)
            object->Flags() &= ~FLAG_DELETED;
        else
            object->Flags() |= FLAG_DELETED;
    };
    mark(this);
    if (!controller) return;
    // A controller may drive several nodes, and its mark follows the last living one. If A and B
    // share it, deleting A marks A alone; deleting B then marks the controller and its parts too.
    // The node itself is marked first and left out of the search.
    for (ReferenceMaker* dependent : controller->Dependents())
        if (dependent != this && dependent->SuperClassID() == SUPER_CLASS_NODE && dependent->IsAlive())
            return;
    mark(controller);
    mark(controller->PositionPart());
    mark(controller->RotationPart());
    mark(controller->ScalePart());
}

ReferenceTarget* INode::LinkedBelow() {
    return parent;
}

bool INode::InScene() {
    return parent != nullptr || IsRoot();
}

// Places

bool INode::Place::Answers(int t) const {
    if (!known) return false;
    // A steady place answers for the time it was computed at, even if its interval is a single
    // instant, because a change would have been announced. Computed at 100 and valid only there,
    // it serves 100 again; an unsteady one with that interval is evaluated anew.
    if (steady) return t == time || valid.InInterval(t);
    return valid.Length() > 0 && valid.InInterval(t);
}

Matrix3 INode::Evaluate(int t, const Matrix3& parentWorld, Interval& valid) {
    Matrix3 world = parentWorld;
    // Below the root the marks of the fresh identity matrix stay. Below another node they are
    // cleared even if that parent sits at the origin, or the controller would take the node for a
    // top-level one.
    if (!parent || !parent->IsRoot())
        world.flags = 0;  // identity marks tell a controller that its node is unlinked
    if (controller) {
        Interval own = Interval::AllTime();
        // The matrix goes in as the parent's and comes out as the node's, so a node without a
        // controller simply stays at its parent's place.
        controller->GetValue(t, &world, own, METHOD_RELATIVE);
        // The result holds only while all contributors hold: 0 to 100 from above and 50 to 200
        // from here leave 50 to 100.
        valid &= own;
    }
    return world;
}

Matrix3 INode::WorldMatrix(int t, Interval* valid) {
    Interval unused;
    Interval& all = valid ? *valid : unused;
    all = Interval::AllTime();
    Matrix3 world;
    if (IsRoot()) return world;

    std::vector<INode*>& path = EvaluationPath();
    // The path is shared with calls nested inside this one, so only entries from `first` on belong
    // here. Shorten drops them on every way out, also by an exception.
    const size_t first = path.size();
    struct Shorten {
        std::vector<INode*>& path;
        size_t size;
        ~Shorten() { path.resize(size); }
    } shorten{path, first};

    PluginCall call;
    // If the counter has moved by the time a result is stored, something was invalidated meanwhile
    // and the place is not marked known.
    unsigned before = changes;
    bool steady = true;
    // Climbs until a place is known. For a chain A, B, C below the root with A known, asking for C
    // pushes C and B and starts from A's matrix. If nothing answers, it starts from the identity,
    // valid for all time.
    for (INode* node = this; node && !node->IsRoot(); node = node->parent) {
        if (node->place.Answers(t)) {
            world = node->place.world;
            steady = node->place.steady;
            all = node->place.valid;
            // A steady place may answer for its own time although its interval does not contain
            // it; the caller still has to get an interval that includes t.
            if (!all.InInterval(t)) all.SetInstant(t);
            break;
        }
        // Such a controller gives the world matrix without its parents, so the climb ends here.
        // Being unsteady and valid for one instant, it also keeps every node below from being
        // remembered.
        if (node->controller && node->controller->GetPlaceAlone(t, node, world)) {
            steady = false;
            all.SetInstant(t);
            break;
        }
        path.push_back(node);
    }

    // Runs from the topmost node down to the asked one. Indices are used because nested calls may
    // grow the vector and move its storage; the decrement inside the test lets the loop end
    // correctly when `first` is 0.
    for (size_t next = path.size(); next-- > first;) {
        INode* node = path[next];
        // Emptied by the destructor: the node was deleted while one above it was evaluated.
        if (!node) continue;
        world = node->Evaluate(t, world, all);
        // The controller may have deleted its own node, and writing the place would then touch
        // freed memory.
        if (!path[next]) continue;
        // One controller that does not announce its changes makes this node and all below it
        // unsteady.
        steady = steady && (!node->controller || node->controller->AnnouncesChanges());
        node->place.world = world;
        node->place.valid = all;
        node->place.time = t;
        node->place.steady = steady;
        // What changed during the evaluation may lie above: such a place serves this call only.
        node->place.known = before == changes && (steady || all.Length() > 0);
    }
    return world;
}

Matrix3 INode::ParentMatrix(int t) {
    if (!parent || parent->IsRoot()) return Matrix3();
    Matrix3 matrix = parent->WorldMatrix(t);
    // As in Evaluate, a parent at the origin must not pass for the root.
    matrix.flags = 0;
    return matrix;
}

Matrix3 INode::ObjectMatrix(int t) {
    Matrix3 scale;
    objectScale.MakeMatrix(scale);
    return scale * WorldMatrix(t);
}

void INode::SetObjectScale(const ScaleValue& scale) {
    objectScale = scale;
}

void INode::Refresh(int t, bool) {
    Invalidate();
    // The matrix is dropped; asking is what runs the controller again and fills the place. Nodes
    // above with a known place are not evaluated anew.
    WorldMatrix(t);
}

void INode::Invalidate() {
    if (!place.known) return;  // then nothing below knows its place either
    // Raised before anything is forgotten, for any WorldMatrix further up the call stack that has
    // already read one of these places.
    ++changes;
    std::vector<INode*> waiting{this};
    while (!waiting.empty()) {
        INode* node = waiting.back();
        waiting.pop_back();
        node->place.known = false;
        for (INode* child : node->children)
            if (child->place.known) waiting.push_back(child);
    }
}

void INode::SetWorldMatrix(int t, const Matrix3& matrix) {
    if (!controller) return;
    PartTransformRecord record;
    record.command = PartTransformRecord::SET;
    // The target is a world matrix; the parent's goes along so that the controller can work out
    // its own share. The remembered place is forgotten once the controller's change message
    // reaches NotifyRefChanged.
    record.parent = ParentMatrix(t);
    record.axis = matrix;
    PluginCall call;
    controller->SetValue(t, &record, 1, METHOD_RELATIVE);
}

void INode::Move(int t, const Matrix3& axes, const Point3& delta) {
    if (!controller) return;
    PartTransformRecord record;
    record.InitKind0(ParentMatrix(t), axes, delta);
    PluginCall call;
    controller->SetValue(t, &record, 1, METHOD_RELATIVE);
}

void INode::Scale(int t, const Matrix3& axes, const Point3& factors) {
    if (!controller) return;
    PartTransformRecord record;
    record.InitKind2(ParentMatrix(t), axes, factors, 1);
    PluginCall call;
    controller->SetValue(t, &record, 1, METHOD_RELATIVE);
}

// Controller and object

void INode::SetController(Control* control) {
    if (control == controller) return;
    bool recorded = theHold.Holding();
    // Two records enclose the replacement. Undo runs backwards, so the first one put is reached
    // last, when the old controller is back; redo runs forwards, so the second one tells once the
    // new controller is in.
    if (recorded) theHold.Put(new ControllerRecord(this, true));
    if (!ReplaceReference(CONTROLLER, control)) return;
    if (recorded) theHold.Put(new ControllerRecord(this, false));
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CONTROLLER_REPLACED);
}

int INode::AssignController(Animatable* newController, int sub) {
    if (sub != CONTROLLER) return 0;
    auto* control = dynamic_cast<Control*>(newController);
    // Anything that is not a controller is refused, while null passes and takes the controller
    // away.
    if (newController && !control) return 0;
    SetController(control);
    // SetController reports no failure, so the outcome is read from the reference itself.
    if (controller != control) return 0;
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_SUB_ANIMS_CHANGED);
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    return 1;
}

void INode::SetNodeObject(Object* newObject) {
    ReplaceReference(OBJECT, newObject);
}

Object* INode::EvalObject(int t) {
    if (!object) return nullptr;
    PluginCall call;
    // What the evaluation yields may be another object than the one referenced.
    return object->Evaluate(t).object;
}

// Settings

void INode::ChangeSettings(const Settings& changed) {
    if (changed == settings) return;
    // The current name goes along unchanged, so undoing this sends no rename.
    if (theHold.Holding()) theHold.Put(new SettingsRecord(this, name, settings));
    settings = changed;
}

void INode::SetHidden(bool on) {
    Settings changed = settings;
    changed.hidden = on;
    ChangeSettings(changed);
}

void INode::SetFrozen(bool on) {
    Settings changed = settings;
    changed.frozen = on;
    ChangeSettings(changed);
}

void INode::SetWireColour(uint32_t colour) {
    Settings changed = settings;
    // Keeps the three colour bytes: 0xFF123456 is stored as 0x00123456.
    changed.wireColour = colour & 0x00FFFFFF;
    ChangeSettings(changed);
}

// These are no edits, and no undo takes them back.
void INode::SetBoneDisplay(int display) {
    // Load comes through here too, so a stored 7 becomes BONE_ONLY and a stored -5 becomes
    // BONE_OFF.
    settings.boneDisplay = std::clamp<int>(display, BONE_OFF, BONE_ONLY);
}
void INode::SetBoneAsLine(bool on) {
    settings.boneAsLine = on;
}
void INode::SetMoveAll(bool on) {
    settings.moveAll = on;
}
void INode::SetRenderable(bool on) {
    settings.renderable = on;
}

// What the base classes ask

unsigned INode::SuperClassID() {
    return SUPER_CLASS_NODE;
}
Class_ID INode::ClassID() {
    return SceneTree::NODE_CLASS;
}
void INode::GetClassName(CStr& out) {
    out = CStr("Node");
}
int INode::NumRefs() {
    return REFERENCE_COUNT;
}

ReferenceTarget* INode::GetReference(int i) {
    if (i == CONTROLLER) return controller;
    return i == OBJECT ? object : nullptr;
}

void INode::SetReference(int i, ReferenceTarget* target) {
    if (i == CONTROLLER) {
        auto* control = dynamic_cast<Control*>(target);
        if (target && !control) return;
        controller = control;
        // Only the controller shapes the world matrix; a new object leaves the places as they are.
        Invalidate();
    } else if (i == OBJECT) {
        auto* newObject = dynamic_cast<Object*>(target);
        if (target && !newObject) return;
        object = newObject;
    }
}

int INode::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    // Messages from the object are accepted but cost no place, since the object has no part in the
    // matrix.
    if (target == controller && (message == MESSAGE_CHANGED || message == MESSAGE_SUB_ANIMS_CHANGED))
        Invalidate();
    return REFERENCE_SUCCEEDED;
}

int INode::NumSubs() {
    return 2;
}

Animatable* INode::SubAnim(int i) {
    return GetReference(i);
}

CStr INode::SubAnimName(int i) {
    if (i == CONTROLLER) return CStr("Transform");
    if (i != OBJECT || !object) return CStr("");
    return CStr(object->ObjectName());
}

ReferenceTarget* INode::Clone(RemapDir& remap) {
    // The copy exists before its references are cloned, as the controller or object may lead back
    // to the node.
    INode* clone = CloneAlone(remap);
    clone->CloneReferences(this, remap);
    return clone;
}

INode* INode::CloneAlone(RemapDir& remap) {
    // The copy gets a handle of its own and starts without parent and unselected; linking it is up
    // to the caller.
    auto* clone = new INode;
    clone->name = name;
    clone->settings = settings;
    clone->objectScale = objectScale;
    BaseClone(this, clone, remap);
    return clone;
}

void INode::CloneReferences(INode* from, RemapDir& remap) {
    ReplaceReference(OBJECT, remap.CloneRef(from->object));
    ReplaceReference(CONTROLLER, remap.CloneRef(from->controller));
}

IOResult INode::Save(ISave* save) {
    save->StartChunk(CHUNK_PARENT);  // read by the loader, which links the node before its data come
    // Stores -1 for a top-level node and for one without a parent.
    save->Write<int32_t>(!parent || parent->IsRoot() ? -1 : save->IdOf(parent));
    save->FinishChunk();
    save->StartChunk(CHUNK_NAME);
    save->WriteText(name.c_str());
    save->FinishChunk();
    save->StartChunk(CHUNK_SETTINGS);
    save->Write<uint32_t>(settings.wireColour);
    save->Write<int32_t>(settings.boneDisplay);
    // Load reads these bytes back by position, so both lists must keep the same order.
    for (bool on :
         {settings.hidden, settings.boneAsLine, settings.frozen, settings.moveAll, settings.renderable})
        save->Write<uint8_t>(on);
    save->FinishChunk();
    save->StartChunk(CHUNK_SCALE);
    for (int i = 0; i < 3; ++i) save->Write<float>(objectScale.s[i]);
    for (int i = 0; i < 4; ++i) save->Write<float>(objectScale.q[i]);
    save->FinishChunk();
    return IO_OK;
}

IOResult INode::Load(ILoad* load) {
    while (true) {
        // Chunks may come in any order. One that no branch takes, such as the parent's, is passed
        // over by LeaveChunk.
        IOResult result = load->NextChunk();
        if (result == IO_END) return IO_OK;
        if (result != IO_OK) return result;
        if (load->ChunkId() == CHUNK_NAME) {
            std::string text;
            result = load->ReadText(text);
            if (result == IO_OK) Rename(text);
        } else if (load->ChunkId() == CHUNK_SETTINGS) {
            int32_t boneDisplay = 0;
            load->Read(settings.wireColour);
            load->Read(boneDisplay);
            SetBoneDisplay(boneDisplay);
            for (bool* on : {&settings.hidden, &settings.boneAsLine, &settings.frozen, &settings.moveAll,
                             &settings.renderable}) {
                // Starts from the present value, so a read that brings nothing leaves the setting
                // at its default.
                uint8_t stored = *on;
                result = load->Read(stored);
                *on = stored != 0;
            }
        } else if (load->ChunkId() == CHUNK_SCALE) {
            float stored[7] = {};
            bool finite = true;
            for (float& value : stored) {
                result = load->Read(value);
                finite = finite && std::isfinite(value);
            }
            // A single infinite or NaN value among the seven rejects the whole scale: the node
            // keeps the one it has, and loading goes on.
            if (result == IO_OK && finite)
                objectScale = ScaleValue(Point3(stored[0], stored[1], stored[2]),
                                         Quat(stored[3], stored[4], stored[5], stored[6]));
        }
        load->LeaveChunk();
        if (result != IO_OK) return result;
    }
}
