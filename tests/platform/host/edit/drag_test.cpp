/*
 * Tests a tool drag from the press to Accept or Abort. Driver plays a plug-in's controller: it
 * applies the moves, puts its own restore record into the hold and logs the host's calls, while
 * the fixture selects the node that it drives. Before a further step the host takes back the one
 * before, so a step holds the whole change since the press. Other tests check coordinate systems,
 * sub-object moves and the way from mouse pixels to scene units.
 */
#include "platform/host/edit/drag.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/platform/host/base/near.h"

namespace {

std::string log;

// Moves a node like a plug-in: it records itself once per hold and notes what the host calls.
class Driver : public Control {
  public:
    ~Driver() override { DeleteAllRefsFromMe(); }
    unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
    bool IsKeyable() override { return false; }

    void GetValue(int t, void* value, Interval& valid, int) override {
        log += "get ";
        // A null value asks for the validity alone. Otherwise value holds a matrix on entry, and
        // the place is applied in front of it.
        if (value) *static_cast<Matrix3*>(value) = TranslationMatrix(place) * *static_cast<Matrix3*>(value);
        valid.SetInstant(t);
    }
    void SetValue(int, void* value, int, int method) override {
        EXPECT_EQ(method, METHOD_RELATIVE);
        log += "set ";
        // One record per hold is enough: taking a step back leaves it in the hold, and the flag
        // stays set until EndHold clears it.
        if (theHold.Holding() && !(Flags() & recorded)) {
            theHold.Put(new PlaceRecord(this));
            Flags() |= recorded;
        }
        auto* record = static_cast<PartTransformRecord*>(value);
        place += TransformVector(record->point, record->axis);
        record->point = Point3(1000, 1000, 1000);  // receivers may change it
        Control::NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    }
    void MouseCycleStarted(int) override { log += "start "; }
    // Shows whether keys could still be set at the end of the cycle; an abort has to switch
    // animating off first.
    void MouseCycleCompleted(int) override { log += Animating() ? "end+keys " : "end "; }
    int NotifyDependents(Interval changed, unsigned part, int message, unsigned classes, bool propagate,
                         ReferenceTarget* about) override {
        if (message == MESSAGE_MOUSE_EDIT_BEGINS || message == MESSAGE_MOUSE_EDIT_ENDS) {
            log += std::to_string(message) + " ";
            EXPECT_FALSE(propagate);
        }
        return Control::NotifyDependents(changed, part, message, classes, propagate, about);
    }
    // Two sub-objects, a quarter turn apart.
    void HitTransforms(HitTransformCallback* callback, int, INode*) override {
        // As the first, this one sets the frame in local mode: its x axis points along the world's
        // y, so a move of 5 becomes (0, 5, 0).
        callback->Transform(RotateZMatrix(90 * degree) * TranslationMatrix({1, 0, 0}), 4);
        callback->Transform(TranslationMatrix({3, 0, 0}), 7);
    }
    void HitCentres(HitCentreCallback* callback, int, INode*) override {
        if (callback->Type() == 1) callback->Centre({2, 0, 0}, 0);
    }
    void MoveHits(int, Matrix3& parent, Matrix3& axis, Point3& move, bool localOrigin) override {
        log += localOrigin ? "own " : "common ";
        // Assigned, not added: the move is the whole way since the press. The axis turns it into
        // place, and its translation is the centre used.
        place = TransformVector(move, axis);
        centre = axis.Translation();
    }

    Point3 place, centre;

  private:
    static constexpr unsigned recorded = 0x1000;

    struct PlaceRecord : RestoreObj {
        explicit PlaceRecord(Driver* driver) : driver(driver), before(driver->place) {}
        void Restore(int isUndo) override {
            log += isUndo ? "undo " : "back ";
            // An undo can be redone, so it saves the place reached. A step taken back is replaced
            // by the next one and needs no such copy.
            if (isUndo) after = driver->place;
            driver->place = before;
        }
        void Redo() override { driver->place = after; }
        void EndHold() override { driver->Flags() &= ~recorded; }
        Driver* driver;
        Point3 before, after;
    };
};

class Drag : public testing::Test {
  protected:
    Drag() {
        theHold.End();
        node = core->NewNode(new DummyObject);
        node->SetController(driver = new Driver);
        core->Select(node);
        // Making and selecting the node must not count as steps; the tests expect Undo to stop
        // after their own.
        theHold.ClearUndo();
        log.clear();
    }
    ~Drag() override {
        node->Delete(0, false);
        // The records point at the driver without owning it, so they are dropped along with the
        // node.
        theHold.ClearUndo();
        SetAnimating(0);
    }

    // What the host called, without the evaluations that a redraw makes after a step.
    static std::string Calls() {
        std::string calls = std::exchange(log, {});
        for (size_t at; (at = calls.find("get ")) != std::string::npos;) calls.erase(at, 4);
        return calls;
    }

    Interface* core = GetCOREInterface();
    INode* node;
    Driver* driver;
};

TEST_F(Drag, EveryStepStartsWhereTheButtonWentDown) {
    SetAnimating(1);
    ToolDrag drag(Interface::TOOL_MOVE);
    EXPECT_EQ(Calls(), "320 start ");
    drag.Step({1, 0, 0});
    drag.Step({2, 0, 0});
    // The first step is taken back before the second is set: 0 + 1, back to 0, then 0 + 2, which
    // gives 2 and not 3.
    EXPECT_EQ(Calls(), "set back set ");
    drag.Accept();
    EXPECT_EQ(Calls(), "end+keys 336 ");
    EXPECT_EQ(driver->place, Point3(2, 0, 0));
    EXPECT_STREQ(theHold.UndoName(), "Move");
    theHold.Undo();
    EXPECT_EQ(driver->place, Point3());
    EXPECT_FALSE(theHold.Undo());
    theHold.Redo();
    EXPECT_EQ(driver->place, Point3(2, 0, 0));
}

TEST_F(Drag, AbortLeavesNothingBehind) {
    // Leaves a step on the redo list, which an aborted drag must not clear.
    theHold.Begin();
    node->SetName("renamed");
    theHold.Accept("Rename");
    theHold.Undo();
    log.clear();

    SetAnimating(1);
    {
        ToolDrag drag(Interface::TOOL_MOVE);
        drag.Step({1, 0, 0});
        Calls();
        drag.Abort();
        EXPECT_EQ(Calls(), "back end 336 undo ") << "no key may be set";
        // A step after the end must be ignored, and leaving the scope must not close the drag a
        // second time.
        drag.Step({5, 0, 0});
    }
    EXPECT_EQ(Calls(), "");
    EXPECT_EQ(driver->place, Point3());
    EXPECT_TRUE(Animating());
    EXPECT_STREQ(theHold.RedoName(), "Rename");
}

TEST_F(Drag, MovesInTheCurrentCoordinateSystem) {
    INode* child = core->NewNode(new DummyObject);
    node->Attach(child, true);
    driver->place = {10, 0, 0};
    child->SetWorldMatrix(0, RotateZMatrix(90 * degree) * TranslationMatrix({10, 5, 0}));
    core->Select(child);
    core->SetRefSystem(Interface::REF_LOCAL);
    {
        ToolDrag drag(Interface::TOOL_MOVE);
        // The child is turned by 90 degrees, so 3 along its own x axis takes it along the world's
        // y from 5 to 8.
        drag.Step({3, 0, 0});
        drag.Accept();
    }
    ExpectNear(child->WorldMatrix(0).Translation(), {10, 8, 0});
    {
        ToolDrag drag(Interface::TOOL_ROTATE);
        drag.Step({0, 0, 45});
        // Replaces the 45 and does not add to it: 90 + 90 gives the 180 below.
        drag.Step({0, 0, 90});
        drag.Accept();
    }
    ExpectNear(child->WorldMatrix(0), RotateZMatrix(180 * degree) * TranslationMatrix({10, 8, 0}));
    core->SetRefSystem(Interface::REF_WORLD);

    // A node below another selected one moves with it, and only once.
    core->Select(node, false);
    {
        ToolDrag drag(Interface::TOOL_MOVE);
        drag.Step({0, 0, 1});
        drag.Accept();
    }
    // z rises by 1; moving the child both by itself and with its parent would give 2.
    ExpectNear(child->WorldMatrix(0).Translation(), {10, 8, 1});
    child->Delete(0, false);
}

TEST_F(Drag, SubObjectsMoveInTheFrameOfTheFirst) {
    core->SetRefSystem(Interface::REF_LOCAL);
    ToolDrag own(Interface::TOOL_MOVE, driver);
    own.Step({5, 0, 0});
    own.Accept();
    EXPECT_EQ(Calls(), "320 start own end 336 ");
    ExpectNear(driver->place, {0, 5, 0});
    ExpectNear(driver->centre, {1, 0, 0});

    core->SetRefSystem(Interface::REF_WORLD);
    core->SetTransformCentre(0);
    ToolDrag common(Interface::TOOL_MOVE, driver);
    common.Step({5, 0, 0});
    common.Accept();
    ExpectNear(driver->place, {5, 0, 0});
    ExpectNear(driver->centre, {2, 0, 0});
    core->SetTransformCentre(1);
}

TEST_F(Drag, TheNodeStaysUnderTheMouse) {
    ViewExp* view = core->ActiveView();
    const IPoint2 from(100, 100), to(110, 80);  // right and up
    ToolDrag drag(Interface::TOOL_MOVE);
    view->SetView(ViewExp::TOP, TranslationMatrix({0, 0, -100}));
    // Scene units per pixel at the origin. Dividing by it lets the expected moves be written in
    // pixels.
    float pixel = view->ScreenScale({}) / float(view->Graphics()->Width());
    ASSERT_GT(pixel, 0);
    auto expectMove = [&](int limit, const Point3& pixels) {
        SCOPED_TRACE(limit);
        core->SetAxisLimit(limit);
        ExpectNear(drag.ChangeFor(view, from, to) / pixel, pixels, 1e-3f);
    };
    expectMove(Interface::AXIS_XY, {10, 20, 0});
    expectMove(Interface::AXIS_X, {10, 0, 0});
    expectMove(Interface::AXIS_Z, {0, 0, 0});  // it points at the viewer
    expectMove(Interface::AXIS_ZX, {10, 0, 0});

    // Seen at a slant the ground looks half as deep, so the node goes twice as far.
    view->SetView(ViewExp::TOP, RotateXMatrix(-60 * degree) * TranslationMatrix({0, 0, -100}));
    // Tilted by 60 degrees, y is shortened by cos 60 = 0.5, so 20 pixels up need 40.
    expectMove(Interface::AXIS_XY, {10, 40, 0});

    // In perspective it grows as it comes nearer, and goes less far for that. Of several it is the pressed
    // one.
    const Point3 place(0, 30, 0);
    INode* pressed = core->NewNode(new DummyObject);
    pressed->SetWorldMatrix(0, TranslationMatrix(place));
    core->Select(pressed, false);
    view->SetView(ViewExp::PERSPECTIVE, RotateXMatrix(-60 * degree) * TranslationMatrix({0, 0, -100}));
    const auto seenAt = [&](const Point3& point) {
        // Height of a point on the screen in pixels. The scale is taken at the point's own depth,
        // so the same height counts for more when it is nearer.
        return (point * view->ViewMatrix()).y / view->ScreenScale(point) * float(view->Graphics()->Width());
    };
    for (const bool copies : {false, true}) {
        // Shift is down just while the drag is made, which is when it decides whether to copy.
        User::Key(VK_SHIFT, copies);
        ToolDrag ofBoth(Interface::TOOL_MOVE, pressed);
        User::Key(VK_SHIFT, false);
        for (const int limit : {Interface::AXIS_XY, Interface::AXIS_Y}) {
            core->SetAxisLimit(limit);
            for (const int up : {-100, 40, 1000}) {  // the last one lies beyond the horizon
                const Point3 end = place + ofBoth.ChangeFor(view, {320, 240}, {320, 240 - up});
                if (up < 1000) {
                    EXPECT_NEAR(seenAt(end) - seenAt(place), up, 0.1f) << copies;
                }
                // Beyond the horizon no point of the ground lies under the mouse, so there the
                // test asks merely that the move stays bounded.
                EXPECT_LT(std::abs(end.y), 2000);
            }
        }
        ofBoth.Abort();
    }
    pressed->Delete(0, false);
    core->SetAxisLimit(Interface::AXIS_XY);
    core->ReleaseView(view);
}

}  // namespace
