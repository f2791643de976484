/*
 * Draws small scenes into the active view and checks the window's picture, the hit tests and the
 * renderer against them. LookFrom sets a view and frames a cube, and Pixel projects a world point
 * by the view's camera matrix, so a test can name a place in the world and read the colour or
 * click there. View and scene outlive the single test, so the fixture clears the scene afterwards.
 * Redraws wait until somebody reads the picture or draws on it.
 */
#include "platform/host/views/view_exp.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>
#include <vector>

#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/views/bitmap.h"
#include "platform/host/views/renderer.h"
#include "platform/windows/drawing.h"

namespace {

constexpr uint32_t BACKGROUND = 0xA4A0A0;

// The colour is a COLORREF with red in the lowest byte, so 0x0000FF is red and 0x00FF00 green. The
// node stays in the scene until it is deleted or the scene is cleared.
INode* NewBox(float size, const Point3& place, uint32_t colour) {
    auto* box = new BoxObject;
    box->SetSize(size, size, size);
    INode* node = GetCOREInterface()->NewNode(box);
    node->Move(0, Matrix3(), place);
    node->SetWireColour(colour);
    return node;
}

// The view is the application's active one and not a copy, so what a test changes on it lasts. The
// constructor starts each test from a known front view, and the destructor empties the scene and
// turns the grid on again, which LookFrom had turned off.
class Views : public testing::Test {
  protected:
    Views() { LookFrom(ViewExp::FRONT, 400); }
    ~Views() override {
        SceneTree::Clear();
        view->ShowGrid(true);
    }

    // Frames a cube of this size around the origin.
    void LookFrom(int type, float size) {
        // The box only lends its extent to Frame. It is deleted before anything is drawn or hit,
        // while the view keeps the framing.
        INode* frame = NewBox(size, Point3(), 0);
        view->SetView(type, ViewExp::StandardView(type));
        INodeTab nodes;
        nodes.Append(1, &frame);
        view->Frame(&nodes);
        frame->Delete(0, false);
        // Grid lines would otherwise cross the pixels that the tests compare with the background.
        view->ShowGrid(false);
    }

    // Where a world point falls, by the camera matrix.
    Point2 Pixel(const Point3& world) {
        // Points are row vectors: the translation stands in m[3], and each output is the sum down
        // one column.
        float m[4][4], out[4];
        view->Graphics()->CameraMatrix(m);
        for (int i = 0; i < 4; ++i)
            out[i] = world.x * m[0][i] + world.y * m[1][i] + world.z * m[2][i] + m[3][i];
        const auto width = static_cast<float>(view->Graphics()->Width());
        const auto height = static_cast<float>(view->Graphics()->Height());
        // The division by out[3] gives -1 to 1 across the window. Window rows count downward, so
        // the y axis is turned over: 1 becomes row 0 and -1 becomes the full height.
        return Point2((out[0] / out[3] + 1) * width / 2, (1 - out[1] / out[3]) * height / 2);
    }
    IPoint2 Near(const Point3& world) {
        Point2 pixel = Pixel(world);
        // Rounding down keeps a point just outside the window outside: -0.3 becomes -1, where a
        // plain cast would give 0.
        return IPoint2(static_cast<int>(std::floor(pixel.x)), static_cast<int>(std::floor(pixel.y)));
    }
    // The point must fall inside the window, since the index is not checked. Asking for the
    // picture also brings about a redraw that is still waiting.
    uint32_t ColourAt(const Point3& world) {
        IPoint2 pixel = Near(world);
        const Picture* picture = WindowPicture(view->Window());
        return picture->pixels[static_cast<size_t>(pixel.y * picture->width + pixel.x)];
    }

    // Set before the constructor's body runs, which already needs it for LookFrom.
    ViewExp* view = GetCOREInterface()->ActiveView();
};

// Shows a line, a marker and a text.
class Drawing : public Object {
  public:
    int Display(int, INode*, ViewExp* view, int) override {
        GraphicsWindow* window = view->Graphics();
        // With the identity as transform the coordinates below are world coordinates, wherever the
        // node stands.
        window->SetTransform(Matrix3());
        window->SetLineColour(0, 0, 0);
        const Point3 line[2] = {Point3(-100, 50, 5), Point3(100, 50, 5)};
        window->Polyline(2, line, nullptr, 0);
        window->SetLineColour(1, 1, 1);
        window->Marker(Point3(0, 50, 20), GraphicsWindow::PLUS_SIGN);
        window->SetTextColour(0, 0, 1);
        window->Text(Point3(0, 50, 25), "Left 12");
        return 1;
    }
};

}  // namespace

TEST_F(Views, ShowTheNearerSurfaceWithLinesHiddenBehindItAndMarkersAndTextsOnTop) {
    NewBox(40, Point3(0, 0, 0), 0x0000FF);    // red, y from -20 to 20
    NewBox(40, Point3(20, 60, 0), 0x00FF00);  // green, behind it and to the right
    GetCOREInterface()->NewNode(new Drawing);
    for (int type : {ViewExp::FRONT, ViewExp::PERSPECTIVE}) {
        // LookFrom turns the grid off for both types. For the perspective its view is then
        // replaced by the front view moved back by 300, so that the same front faces are seen in
        // both rounds.
        LookFrom(type, 200);
        if (type == ViewExp::PERSPECTIVE)
            view->SetView(type,
                          ViewExp::StandardView(ViewExp::FRONT) * TranslationMatrix(Point3(0, 0, -300)));
        view->Draw(0);
        // The red box ends at x = 20 and the green one spans x from 0 to 40 with its front at y =
        // 40, so x = 35 shows green beside the red.
        const uint32_t red = ColourAt(Point3(0, -20, 10)), green = ColourAt(Point3(35, 40, 10));
        // Only a lower bound is asked of the box's own channel, which leaves room for shading,
        // while the other two channels must be 0.
        EXPECT_GT(red & 0xFF, 100u);
        EXPECT_EQ(red & 0xFFFF00, 0u);
        EXPECT_GT(green >> 8 & 0xFF, 100u);
        EXPECT_EQ(green & 0xFF00FF, 0u);
        EXPECT_EQ(ColourAt(Point3(0, 0, 80)), BACKGROUND);
        EXPECT_EQ(ColourAt(Point3(0, 50, 5)), red);  // the line passes behind both boxes
        // The background has 0xA0 = 160 in the red byte, so a value below 100 can only come from
        // the black line, which is in the open at x = -80.
        EXPECT_LT(ColourAt(Point3(-80, 50, 5)) & 0xFF, 100u);
        // The marker lies at y = 50, behind the red box's front, and is still seen in white.
        EXPECT_EQ(ColourAt(Point3(0, 50, 20)), 0xFFFFFFu);
        const std::vector<COLORREF>& pixels = WindowPicture(view->Window())->pixels;
        EXPECT_GT(std::count(pixels.begin(), pixels.end(), 0xFF0000u), 30);  // the text, before the red box
    }
}

TEST_F(Views, FrameHandsAsCloselyInMetresAsInCentimetres) {
    for (int type : {ViewExp::FRONT, ViewExp::PERSPECTIVE})
        for (float size : {10.0f, 0.1f}) {
            LookFrom(type, size);
            // Rows count downward, so the top of the cube has the smaller y and the difference is
            // negative. Its negation is the height in pixels, which must exceed 0.4 of the window
            // at either size.
            const float pixels = Pixel(Point3(0, 0, size / 2)).y - Pixel(Point3(0, 0, -size / 2)).y;
            EXPECT_GT(-pixels, 0.4f * static_cast<float>(view->Graphics()->Height())) << type << " " << size;
        }
}

TEST_F(Views, ComeAsNearToLabelsInMetresAsInCentimetres) {
    // The extent depends on the view it is framed in: a tenth of the visible width to each side. A
    // label measured in the wide starting view would be far larger than a box of 2 units, so Frame
    // must not settle for that first size.
    class Label : public Object {  // as large as it looks
        void GetWorldBoundBox(int, INode*, ViewExp* view, Box3& box) override {
            const float reach = 0.1f * view->ScreenScale(Point3());
            box = Box3(Point3(-reach, -reach, -reach), Point3(reach, reach, reach));
        }
    };
    GetCOREInterface()->NewNode(new Label);
    for (float size : {200.0f, 2.0f}) {
        LookFrom(ViewExp::PERSPECTIVE, 400);
        INode* box = NewBox(size, Point3(), 0);
        view->Frame(nullptr);
        EXPECT_LT(view->ScreenScale(Point3()), 8 * size);
        // The next round must frame its own box only.
        box->Delete(0, false);
    }
}

TEST_F(Views, AClickHitsTheNearestNodeThatMayBeHit) {
    INode* behind = NewBox(40, Point3(0, 60, 0), 0);
    INode* before = NewBox(20, Point3(0, 0, 0), 0);
    // In the front view both boxes lie on one line of sight through this pixel, at different
    // depths.
    IPoint2 middle = Near(Point3(0, 0, 10));
    auto click = [&](int flags = 0) { return view->HitNodes(0, HitRegion::POINT, 1, flags, &middle); };
    EXPECT_EQ(click(), before);
    EXPECT_EQ(view->ClosestHit(), before);
    // The click returns the nearest node, but the list keeps the one behind it as well.
    EXPECT_EQ(view->NodesHit().size(), 2u);
    // Frozen and hidden nodes are passed over, so the hit moves on to the node behind and then to
    // none, and ClosestHit is cleared with it.
    before->SetFrozen(true);
    EXPECT_EQ(click(), behind);
    behind->SetHidden(true);
    EXPECT_EQ(click(), nullptr);
    EXPECT_EQ(view->ClosestHit(), nullptr);

    // A rectangle around half of a box touches it and does not hold it.
    before->SetFrozen(false);
    // The node behind is still hidden, so only the box in front can answer. It reaches from x =
    // -10 to 10 and the rectangle begins at x = 0. With 1 as third argument touching is enough,
    // with 0 the node must lie wholly inside.
    IPoint2 corners[2] = {Near(Point3(0, 0, -15)), Near(Point3(30, 0, 30))};
    EXPECT_EQ(view->HitNodes(0, HitRegion::RECTANGLE, 1, 0, corners), before);
    EXPECT_EQ(view->HitNodes(0, HitRegion::RECTANGLE, 0, 0, corners), nullptr);
    corners[0] = Near(Point3(-30, 0, -15));
    EXPECT_EQ(view->HitNodes(0, HitRegion::RECTANGLE, 0, 0, corners), before);
}

TEST_F(Views, AClickLandsOnTheConstructionPlaneWhereThePointIsSeen) {
    struct Case {
        int type;
        Point3 onPlane;
        bool turned;
    };
    // Each point has a zero along the normal of its plane: z for the floor, y for the front and x
    // for the left view. The last member tells whether the grid is turned out of the floor.
    for (const Case& c : {Case{ViewExp::PERSPECTIVE, Point3(30, 50, 0), false},
                          {ViewExp::TOP, Point3(30, 50, 0), false},
                          {ViewExp::FRONT, Point3(30, 0, 50), true},
                          {ViewExp::LEFT, Point3(0, 30, 50), true}}) {
        LookFrom(c.type, 300);
        EXPECT_FALSE(view->PlaneEdgeOn());
        const IPoint2 mouse = Near(c.onPlane);
        // The mouse is rounded to a whole pixel, so the point comes back only to within a
        // tolerance.
        EXPECT_LT(Length(view->PlaneToWorld(view->SnapToPlane(mouse)) - c.onPlane), 2.0f) << c.type;
        Matrix3 grid;
        view->TrackGrid(mouse, grid);
        EXPECT_LT(Length(grid.Translation() - c.onPlane), 2.0f);
        EXPECT_EQ((grid.flags & Matrix3::RotationIdentity) == 0, c.turned);

        // A drag upward from there measures the height under the mouse.
        if (c.type != ViewExp::PERSPECTIVE) continue;
        // The second mouse position is where a point 70 above the first is seen, so the offset
        // along z must come out as 70.
        const float height = view->PlaneOffset(Point3(0, 0, 1), view->SnapToPlane(mouse), mouse,
                                               Near(c.onPlane + Point3(0, 0, 70)));
        EXPECT_NEAR(height, 70, 2);
    }
    // A perspective that looks along the floor sees the plane as a line, on which no mouse
    // position can be placed.
    view->SetView(ViewExp::PERSPECTIVE, ViewExp::StandardView(ViewExp::FRONT));
    EXPECT_TRUE(view->PlaneEdgeOn());
}

TEST_F(Views, TheScreenScaleIsTheLengthThatTheWidthCovers) {
    for (int type : {ViewExp::FRONT, ViewExp::PERSPECTIVE}) {
        LookFrom(type, 300);
        const Point3 at(10, 20, 30);
        const Matrix3 toWorld = Inverse(view->ViewMatrix());
        // The first row of the inverse view matrix is the camera's right in the world. A step
        // along it keeps the depth, so even in perspective one ScreenScale covers exactly the
        // window's width.
        const Point3 right = Normalize(toWorld.Row(0)) * view->ScreenScale(at);
        EXPECT_NEAR(Pixel(at + right).x - Pixel(at).x, view->Graphics()->Width(), 0.5f);
    }
}

TEST_F(Views, APictureIsWrittenOnlyInASizeThatCanBe) {
    NewBox(40, Point3(), 0xFF);
    const std::string path = testing::TempDir() + "view_test.png";
    // A width of 0 and a height of 4097 are refused, as is a folder that does not exist. The last
    // call takes a list of times and draws them into one picture.
    EXPECT_FALSE(view->SavePicture(path.c_str(), 0, 0, 100));
    EXPECT_FALSE(view->SavePicture(path.c_str(), 0, 100, 4097));
    EXPECT_FALSE(view->SavePicture("/no/such/folder/picture.png", 0, 10, 10));
    EXPECT_TRUE(view->SavePicture(path.c_str(), {0, 800}, 64, 48));
    std::remove(path.c_str());
}

TEST_F(Views, AreDrawnWhenSomebodyLooksOrDrawsOnThemAndNotAtEachRedraw) {
    struct Counted : BoxObject {
        std::vector<int> times;
        bool asksForMore = false;
        int Display(int t, INode* node, ViewExp* view, int flags) override {
            times.push_back(t);
            // The flag is cleared before the redraw is asked for, so the display that follows does
            // not ask again and the drawing comes to an end.
            if (std::exchange(asksForMore, false)) GetCOREInterface()->RedrawAll();
            return BoxObject::Display(t, node, view, flags);
        }
    };
    auto* box = new Counted;
    box->SetSize(40, 40, 40);
    GetCOREInterface()->NewNode(box)->SetWireColour(0x0000FF);
    Interface* core = GetCOREInterface();
    for (int t : {100, 200, 300}) core->Redraw(t);
    EXPECT_TRUE(box->times.empty());
    EXPECT_GT(ColourAt(Point3(0, -20, 10)), 100u);
    ColourAt(Point3());
    // Three redraws and two looks make one drawing, at the latest time.
    EXPECT_EQ(box->times, std::vector{300});

    // What is drawn over the scene lies over the one that was asked for before.
    core->Redraw(400);
    // Drawing on the view first carries out the redraw for 400, so the marker lands on the
    // finished scene. The look below must not draw the scene again, or it would cover the marker.
    view->Graphics()->SetTransform(Matrix3());
    view->Graphics()->SetLineColour(1, 1, 1);
    view->Graphics()->Marker(Point3(0, 0, 10), GraphicsWindow::PLUS_SIGN);
    core->ReleaseView(view);
    EXPECT_EQ(ColourAt(Point3(0, 0, 10)), 0xFFFFFFu);
    EXPECT_EQ(box->times, (std::vector{300, 400}));

    // Nobody looks while redraws are held, and a display that asks for another gets it afterwards.
    core->HoldRedraw();
    core->Redraw(500);
    ColourAt(Point3());
    EXPECT_EQ(box->times.size(), 2u);
    box->asksForMore = true;
    core->ReleaseRedraw();
    ColourAt(Point3());
    // The first of the two is the redraw that was held, the second the one its display asked for.
    EXPECT_EQ(box->times, (std::vector{300, 400, core->GetTime(), core->GetTime()}));
}

TEST_F(Views, LookAsAtTheStartAfterAReset) {
    // The view is changed first, so that the reset has something to undo.
    view->SetView(ViewExp::TOP, ViewExp::StandardView(ViewExp::TOP));
    GetCOREInterface()->ResetScene();
    ViewExp fresh;
    EXPECT_EQ(view->Type(), fresh.Type());
    EXPECT_TRUE(view->ViewMatrix().Equals(fresh.ViewMatrix(), 0.001f));
}

TEST_F(Views, APictureOfSeveralTimesFramesTheSceneAtAllOfThem) {
    // Where it is drawn, as shares of the picture's width.
    struct Runner : BoxObject {
        std::vector<float> places;
        int Display(int t, INode* node, ViewExp* view, int flags) override {
            float m[4][4];
            view->Graphics()->CameraMatrix(m);
            const Point3 at = node->WorldMatrix(t).Translation();
            const auto along = [&](int i) {
                return at.x * m[0][i] + at.y * m[1][i] + at.z * m[2][i] + m[3][i];
            };
            // From -1 to 1 across the window to 0 to 1: a quotient of -0.8 gives 0.1, a tenth of
            // the width from the left.
            places.push_back((along(0) / along(3) + 1) / 2);
            return BoxObject::Display(t, node, view, flags);
        }
    };
    auto* runner = new Runner;
    runner->SetSize(20, 20, 20);
    INode* node = GetCOREInterface()->NewNode(runner);
    {
        // Within this scope moves are recorded as keys, at 0 and at 8000. It ends before the
        // pictures are taken.
        AnimateScope on(true);
        node->Move(0, Matrix3(), Point3());
        node->Move(8000, Matrix3(), Point3(1000, 0, 0));
    }
    const std::string path = testing::TempDir() + "view_test.png";
    for (int type : {ViewExp::FRONT, ViewExp::PERSPECTIVE}) {
        view->SetView(type, ViewExp::StandardView(type));
        view->Frame(nullptr);
        // Only the drawings made by SavePicture are to be counted, one for each time.
        runner->places.clear();
        ASSERT_TRUE(view->SavePicture(path.c_str(), {0, 8000}, 300, 100));
        ASSERT_EQ(runner->places.size(), 2u);
        EXPECT_GT(runner->places[0], 0);
        EXPECT_LT(runner->places[0], 0.2f);
        EXPECT_GT(runner->places[1], 0.8f);
        EXPECT_LT(runner->places[1], 1);
    }
    std::remove(path.c_str());
}

TEST_F(Views, TheRendererShowsRenderableNodesInTheWidthAskedFor) {
    // The box is 100 wide around x = 0, so at one unit a pixel it fills columns 50 to 149 of 200.
    // The other box would cover column 10 if it were rendered.
    NewBox(100, Point3(0, 0, -50), 0x0000FF);
    INode* left = NewBox(20, Point3(-90, 0, -10), 0x0000FF);
    left->SetRenderable(false);
    BitmapInfo info;
    info.SetWidth(200);
    info.SetHeight(100);
    Bitmap* bitmap = TheManager.Create(info);
    ASSERT_TRUE(TheManager.Holds(bitmap));

    RenderView camera;
    camera.worldToView = ViewExp::StandardView(ViewExp::FRONT) * TranslationMatrix(Point3(0, 0, -500));
    camera.projection = RenderView::PARALLEL;
    camera.fieldOfView = 1.2566371f;
    camera.zoom = 0.5f;  // 200 units over 200 pixels
    RenderLight light;
    // The light shares the camera's place and direction, so the face seen is lit from the front
    // and passes the limit of 180 below.
    light.transform = Inverse(camera.worldToView);
    Renderer* renderer = NewRenderer();
    EXPECT_FALSE(renderer->Render(0, bitmap, FrameParameters(), camera));  // not open
    ASSERT_TRUE(renderer->Open(SceneTree::Root(), camera, {light}, RenderParameters(), nullptr));
    ASSERT_TRUE(renderer->Render(0, bitmap, FrameParameters(), camera));
    renderer->Close();
    renderer->Delete();
    int shown = 0;
    for (int x = 0; x < 200; ++x) {
        // Bitmap pixels have red in the highest of the three bytes, unlike the COLORREFs of the
        // window.
        const uint32_t pixel = bitmap->Pixel(x, 50);
        shown += (pixel >> 16) > 180 && (pixel & 0xFFFF) == 0;
    }
    EXPECT_NEAR(shown, 100, 1);
    // The same grey as BACKGROUND, with red and blue in exchanged places.
    EXPECT_EQ(bitmap->Pixel(10, 50), 0xA0A0A4u);
    bitmap->DeleteThis();
    EXPECT_FALSE(TheManager.Holds(bitmap));
}
