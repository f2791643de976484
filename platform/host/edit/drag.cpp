/*
 * Carries out a drag with the move, rotate or scale tool as one undoable step. ChangeFor turns the
 * way of the mouse since the press into a total change, and Step hands that to each controller
 * through MouseEdit, which first takes back what the previous step did. Accept or Abort ends the
 * drag. DraggedCopies wraps all this in an outer hold when Shift asks for copies, so that cloning
 * and dragging are undone together; the inner hold must therefore be closed before the outer one.
 */
#include "platform/host/edit/drag.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/edit/selection.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"

// depth is the level outside the drag's own hold, so depth + 1 is inside it; the later calls of
// CloseTo rely on that. A drag that is part of a larger step must not end the holds already open
// around it.
MouseEdit::MouseEdit(const char* name, bool isPartOfStep) : name(name), time(GetCOREInterface()->GetTime()) {
    if (!isPartOfStep) theHold.End();
    depth = theHold.Depth();
    theHold.Begin();
}

MouseEdit::~MouseEdit() {
    // Does nothing after Accept or Abort, so a drag that is dropped without either is taken back.
    Abort();
}

static void TellMouseEdit(Control* control, int message) {
    control->NotifyDependents(Interval::AllTime(), PART_ALL, message, 0xFFFFFFF0, false);
}

void MouseEdit::Start(const std::vector<Control*>& edited) {
    PluginCall call;
    // The whole list is made before the first message, because a listener may delete a controller;
    // each is looked up again just before its use.
    for (Control* control : edited) controllers.emplace_back(control);
    for (const WeakReference& watched : controllers) {
        if (auto* control = static_cast<Control*>(watched.Get())) {
            TellMouseEdit(control, MESSAGE_MOUSE_EDIT_BEGINS);
            control->MouseCycleStarted(time);
        }
    }
}

void MouseEdit::Step(const std::function<void()>& change) {
    if (ended) return;
    Interface* core = GetCOREInterface();
    core->HoldRedraw();  // keys of the step before may still lie in the tracks: nobody may look now
    {
        PluginCall call;
        theHold.CloseTo(depth + 1, "");
        // Somebody who accepted the drag's own hold has made a step of it.
        if (theHold.Depth() == depth) theHold.Begin();
        // Every step starts from the state at the press, so change must apply the total: steps of
        // 3 and then 5 leave 5, not 8.
        theHold.TakeBack();
        change();
    }
    core->Redraw(time, Interface::REDRAW_DURING_CHANGE);
    core->ReleaseRedraw();
}

void MouseEdit::EndMouseCycles() {
    PluginCall call;
    // Two passes, so that all controllers have completed their cycles before the first listener
    // hears that the edit is over.
    for (const WeakReference& watched : controllers) {
        if (auto* control = static_cast<Control*>(watched.Get())) control->MouseCycleCompleted(time);
    }
    for (const WeakReference& watched : controllers) {
        if (auto* control = static_cast<Control*>(watched.Get()))
            TellMouseEdit(control, MESSAGE_MOUSE_EDIT_ENDS);
    }
}

void MouseEdit::Accept() {
    if (ended) return;
    // Set first, so that an Accept or Abort called from one of the messages below returns at once.
    ended = true;
    // Runs while the hold is still open, so what the controllers change at the end of the cycle
    // belongs to the same step.
    EndMouseCycles();
    theHold.CloseTo(depth, name.c_str());
    GetCOREInterface()->Redraw(time);
}

void MouseEdit::Abort() {
    if (ended) return;
    ended = true;
    {
        // Controllers may still set values while the cycle ends; with the switch off that makes no
        // keys.
        AnimateScope noKeys(false);
        theHold.CloseTo(depth + 1, "");
        if (theHold.Depth() > depth)
            theHold.TakeBack();  // or the end of the cycle could refuse a half-done change
        EndMouseCycles();
        // The end of the cycles may have opened holds or recorded more, so the depth is brought
        // back before the rest is cancelled.
        theHold.CloseTo(depth + 1, "");
        if (theHold.Depth() > depth) theHold.Cancel(1);
    }
    GetCOREInterface()->Redraw(time);
}

namespace {

const char* ToolName(int tool) {
    switch (tool) {
        case Interface::TOOL_ROTATE: return "Rotate";
        case Interface::TOOL_SCALE: return "Scale";
        default: return "Move";
    }
}

bool IsBelowSelected(const INode* node) {
    for (const INode* above = node->Parent(); above; above = above->Parent()) {
        if (above->Selected()) return true;
    }
    return false;
}

struct Centres : HitCentreCallback {
    int Type() override { return 1; }
    // Each call overwrites the one before, so the last centre reported counts.
    void Centre(const Point3& centre, int) override { common = centre; }
    Point3 common;
};

// As the view shows them.
Point3 FindNearest(const std::vector<Point3>& places, ViewExp* view, IPoint2 mouse) {
    // places must not be empty. Each is turned into pixels: in a view 800 wide that spans 400
    // units at the place, one unit is 2 pixels, so a place 10 units right of the middle is at 420.
    // Places behind the viewer get an infinite distance and lose to those in front.
    const float width = float(view->Graphics()->Width()), height = float(view->Graphics()->Height());
    return *std::ranges::min_element(places, {}, [&](const Point3& place) {
        const float scale = view->ScreenScale(place);
        if (scale <= 0) return INFINITY;  // behind the viewer
        const Point3 seen = place * view->ViewMatrix() * (width / scale);
        return std::hypot(width / 2 + seen.x - float(mouse.x), height / 2 - seen.y - float(mouse.y));
    });
}

struct FirstTransform : HitTransformCallback {
    void Transform(const Matrix3& matrix, int) override {
        // The first matrix gives the axes; of the others just the places are kept, for
        // FindNearest.
        if (places.empty()) first = matrix;
        places.push_back(matrix.Translation());
    }
    Matrix3 first;
    std::vector<Point3> places;
};

}  // namespace

std::unique_ptr<DraggedCopies> DraggedCopies::MakeIfAsked() {
    if (GetKeyState(VK_SHIFT) >= 0 || SelectedNodes().empty()) return nullptr;
    return std::unique_ptr<DraggedCopies>(new DraggedCopies);
}

// The outer hold opens first and stays open after the copies are accepted, to take in the drag as
// well. The clones become the selection, which is how the ToolDrag constructor comes to drag them.
DraggedCopies::DraggedCopies() : originals(SelectedNodes()) {
    theHold.End();
    theHold.SuperBegin();
    theHold.Begin();
    clones = SceneTree::Clone(originals);
    for (size_t i = 0; i < originals.size(); ++i) GetCOREInterface()->Select(clones[i], i == 0);
    theHold.Accept("Copy");
}

DraggedCopies::~DraggedCopies() {
    if (kept) return;
    // Takes back the clones along with the drag, then selects the originals again.
    theHold.SuperCancel();
    for (size_t i = 0; i < originals.size(); ++i) GetCOREInterface()->Select(originals[i], i == 0);
}

const INode* DraggedCopies::CopyOf(const INode* original) const {
    const auto found = std::ranges::find(originals, original);
    // Relies on clones being in the order of originals. Null when the pressed node was not among
    // the selected ones.
    return found == originals.end() ? nullptr : clones[size_t(found - originals.begin())];
}

void DraggedCopies::Keep() {
    kept = true;
    SceneTree::SetUpClones(clones);
    theHold.SuperAccept("Copy");
}

void ToolDrag::Accept() {
    edit.Accept();
    if (copies) copies->Keep();
}

void ToolDrag::Abort() {
    edit.Abort();
    copies.reset();
}

// copies must be made before edit, which learns from it whether an outer hold is open that it must
// not end.
ToolDrag::ToolDrag(int tool, const INode* pressed)
    : tool(tool),
      subObjects(false),
      copies(DraggedCopies::MakeIfAsked()),
      edit(ToolName(tool), copies != nullptr) {
    Interface* core = GetCOREInterface();
    if (copies) pressed = copies->CopyOf(pressed);
    const std::vector<INode*> nodes = SelectedNodes();
    bool ownCentres = core->TransformCentre() == 1;
    Point3 centre;
    if (!ownCentres) {
        // Adds up the average place: nodes at 0 and 10 give a common centre of 5.
        for (INode* node : nodes)
            centre += node->WorldMatrix(edit.Time()).Translation() / float(nodes.size());
    }
    std::vector<Control*> controllers;
    for (INode* node : nodes) {
        Control* control = node->Controller();
        if (!control) continue;
        Item item;
        item.control = WeakReference(control);
        item.record.parent = node->ParentMatrix(edit.Time());
        item.record.axis = core->TransformAxis(node, 0);
        // The first node stands in until the pressed one is found. Its axes are kept at the node's
        // own place, even with a common centre, because ChangeFor judges how they look where the
        // user pressed.
        if (items.empty() || node == pressed) {
            pressedAxes = item.record.axis;
            pressedAxes.SetTranslation(node->WorldMatrix(edit.Time()).Translation());
        }
        if (!ownCentres) item.record.axis.SetTranslation(centre);
        item.record.localOrigin = ownCentres;
        // Such a node is carried along by the selected one above it; giving it the change too
        // would move it 10 when 5 was asked. Step leaves it out, yet it still hears of the mouse
        // cycle.
        item.follows = control->IsKeyable() && IsBelowSelected(node);
        items.push_back(std::move(item));
        controllers.push_back(control);
    }
    edit.Start(controllers);
}

ToolDrag::ToolDrag(int tool, Control* control) : tool(tool), subObjects(true), edit(ToolName(tool)) {
    Interface* core = GetCOREInterface();
    INode* owner = nullptr;
    for (INode* node : SelectedNodes()) {
        if (node->Controller() == control) owner = node;
    }
    // Without an owner items stays empty, so Step changes nothing and ChangeFor answers with no
    // change.
    if (!owner) return;
    PluginCall call;
    Item item;
    item.control = WeakReference(control);
    item.record.parent = owner->ParentMatrix(edit.Time());
    item.record.localOrigin = core->TransformCentre() == 1;
    FirstTransform own;
    Centres centres;
    control->HitTransforms(&own, edit.Time(), owner);
    control->HitCentres(&centres, edit.Time(), owner);
    if (core->RefSystem() == Interface::REF_LOCAL) {
        item.record.axis = own.first;
        item.record.axis.NoScale();
    }
    pressedAxes = item.record.axis;
    places = own.places;
    // pressedAxes was taken before this line, so the centre chosen here affects how the change is
    // applied, not how the mouse is read.
    item.record.axis.SetTranslation(item.record.localOrigin ? own.first.Translation() : centres.common);
    items.push_back(std::move(item));
    edit.Start({control});
}

PartTransformRecord ToolDrag::RecordFor(const Item& item, const Point3& change) const {
    PartTransformRecord record = item.record;
    if (tool == Interface::TOOL_ROTATE) {
        record.command = PartTransformRecord::ROTATE;
        // The change comes in degrees: 90 becomes about 1.571. The rotation is stored both as a
        // quaternion and as angle and axis.
        Point3 radians = change * (std::numbers::pi_v<float> / 180);
        record.rotation.SetEuler(radians.x, radians.y, radians.z);
        AngAxisFromQ(record.rotation, record.angleAxis.angle, record.angleAxis.axis);
    } else {
        record.command =
            tool == Interface::TOOL_SCALE ? PartTransformRecord::SCALE : PartTransformRecord::MOVE;
        record.point = change;
    }
    return record;
}

void ToolDrag::Step(const Point3& change) {
    edit.Step([&] {
        for (const Item& item : items) {
            auto* control = static_cast<Control*>(item.control.Get());
            // A controller may have gone since the press, so each is looked up again at every
            // step.
            if (!control || item.follows) continue;
            PartTransformRecord record = RecordFor(item, change);
            if (!subObjects) {
                control->SetValue(edit.Time(), &record, 1, METHOD_RELATIVE);
            } else if (record.command == PartTransformRecord::ROTATE) {
                control->RotateHits(edit.Time(), record.parent, record.axis, record.rotation,
                                    record.localOrigin);
            } else if (record.command == PartTransformRecord::SCALE) {
                control->ScaleHits(edit.Time(), record.parent, record.axis, record.point, record.localOrigin);
            } else {
                control->MoveHits(edit.Time(), record.parent, record.axis, record.point, record.localOrigin);
            }
        }
    });
}

Point3 ToolDrag::ChangeFor(ViewExp* view, IPoint2 from, IPoint2 to) const {
    // The change that does nothing: a factor of 1 for scaling, 0 for the others.
    Point3 none = tool == Interface::TOOL_SCALE ? Point3(1, 1, 1) : Point3();
    if (!view || items.empty()) return none;
    Point3 mouse(float(to.x - from.x), float(from.y - to.y), 0);  // right and up
    if (tool == Interface::TOOL_SCALE) {
        constexpr float pixelsToDouble = 100;
        // 100 pixels up double the size, 100 down halve it, and no distance gives zero or a
        // negative factor.
        return none * std::exp2(mouse.y / pixelsToDouble);
    }

    // The axes that the limit leaves, the second -1 for a single one.
    static constexpr int limits[6][2] = {{1, 2}, {2, 0}, {0, 1}, {0, -1}, {1, -1}, {2, -1}};
    const int first = limits[GetCOREInterface()->AxisLimit()][0];
    const int second = limits[GetCOREInterface()->AxisLimit()][1];
    Point3 change;
    if (tool == Interface::TOOL_ROTATE) {
        constexpr float degreesPerPixel = 0.5f;
        // With the row {0, 1}, 20 pixels up turn by 10 degrees about axis 0, and 20 to the right
        // by 10 about axis 1.
        change[first] = mouse.y * degreesPerPixel;
        if (second >= 0) change[second] = mouse.x * degreesPerPixel;
        return change;
    }

    // A move goes where the axes, as they look in the view, take the mouse. In perspective they look longer
    // where they come nearer, so what counts is how they look at its end.
    Matrix3 axis = pressedAxes;
    if (!places.empty()) axis.SetTranslation(FindNearest(places, view, from));
    int width = view->Graphics()->Width();
    if (width <= 0) return none;
    // From pixels to units at the depth of the place: 30 pixels, in a view 800 wide that spans 400
    // units there, are 15 units.
    mouse *= view->ScreenScale(axis.Translation()) / float(width);
    const Point3 place = axis.Translation() * view->ViewMatrix();
    // An infinite depth makes the correction in look vanish, which is right for a parallel view.
    const float depth = view->IsPerspective() && place.z < 0 ? -place.z : INFINITY;
    const auto look = [&](int which, const Point3& from) {
        // A move by t along an axis ends, as seen at the depth of the place, at a point whose
        // distance from the start is t times this vector taken at that end. With depth 100, an
        // axis of x 1 and z 0.5, and an end at x 10 from 0, it is 1.05, so t is about 9.52 rather
        // than 10.
        Point3 seen = TransformVector(axis.Row(which), view->ViewMatrix());
        seen += from * (seen.z / depth);
        seen.z = 0;
        return seen;
    };
    const auto area = [&](const Point3& from) {
        const Point3 a = look(first, from), b = look(second, from);
        // Twice the signed triangle that both axes span on the screen; near zero when their plane
        // is seen edge on.
        return a.x * b.y - a.y * b.x;
    };
    // Beyond the horizon there is nothing: it stays before that.
    const auto stayInSight = [&mouse](float length) {
        constexpr float SHORTEST = 0.1f;  // ten times as far away
        // length is 1 at the start and changes evenly with the mouse. At -0.8 the factor is 0.9 /
        // 1.8 = 0.5, which brings it to exactly 0.1.
        if (length < SHORTEST) mouse *= (1 - SHORTEST) / (1 - length);
    };
    constexpr float endOn = 0.01f;  // squared: an axis that points at the viewer leads nowhere
    if (const float whole = second >= 0 ? area(place) : 0; whole * whole > endOn) {
        stayInSight(area(place + mouse) / whole);
        const Point3 end = place + mouse, a = look(first, end), b = look(second, end);
        // Solves mouse = s * a + t * b: with a = (1, 0), b = (0, 1) and the mouse at (3, 2), the
        // area is 1 and the change 3 and 2.
        change[first] = (mouse.x * b.y - mouse.y * b.x) / area(end);
        change[second] = (a.x * mouse.y - a.y * mouse.x) / area(end);
        return change;
    }
    // Reached with a single axis or a plane seen edge on; then the axis that looks longer is
    // followed alone.
    const bool isSecond =
        second >= 0 && LengthSquared(look(second, place)) > LengthSquared(look(first, place));
    const int along = isSecond ? second : first;
    const Point3 a = look(along, place);
    if (LengthSquared(a) <= endOn) return change;
    // Keeps the part of the way that runs along the axis: for a = (1, 0), (3, 4) becomes (3, 0).
    mouse = a * (Dot(mouse, a) / LengthSquared(a));
    stayInSight(Dot(look(along, place + mouse), a) / LengthSquared(a));
    const Point3 atEnd = look(along, place + mouse);
    // atEnd is parallel to the shortened way, so this division gives the exact distance along the
    // axis.
    change[along] = Dot(mouse, atEnd) / LengthSquared(atEnd);
    return change;
}
