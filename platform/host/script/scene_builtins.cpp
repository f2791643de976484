// Built-in functions for nodes, scene files, undo and the viewport.
#include <cmath>

#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/script/builtin_arguments.h"
#include "platform/host/script/running.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"
#include "platform/host/views/view_exp.h"

namespace {

// Asks for a redraw and hands the result on, so a function can end with `return changed(...)`. The
// request is only noted: ten calls in one top-level expression lead to one redraw. Without an
// argument the result is `ok`.
Value* changed(Value* result = &ok) {
    script_thread().request_redraw();
    return result;
}

Value* find_node(Value** args, int count) {
    expect_arguments("findNode", 1, args, count);
    return TAVONode::intern(GetCOREInterface()->FindNode(args[0]->as_text()));
}

Value* new_box(Value** args, int count) {
    expect_arguments("newBox", 1, args, count);
    const Point3 size = args[0]->as_point3();
    // Written as a negated test so that a NaN side is refused as well. Sides of zero pass: [0, 5,
    // 5] makes a box, [-1, 5, 5] is an error. The check stands before the undo step, so a refused
    // size opens none.
    if (!(size.x >= 0 && size.y >= 0 && size.z >= 0)) throw RuntimeError("size out of range: ", args[0]);
    UndoStep step("Create Box");
    auto* box = new BoxObject;
    // SetSize takes y before x: [10, 20, 30] becomes SetSize(20, 10, 30).
    box->SetSize(size.y, size.x, size.z);
    return changed(TAVONode::intern(GetCOREInterface()->NewNode(box)));
}

Value* attach(Value** args, int count) {
    expect_arguments("attach", 2, args, count);
    INode* node = node_argument(args[0]);
    INode* parent = node_argument(args[1]);
    UndoStep step("Link");
    // The parent is the one that is asked, though the node comes first in the script. The error
    // leaves through `step`, which takes back whatever was changed until then.
    if (!parent->Attach(node, script_time(), true))
        throw RuntimeError("the link would close a loop: ", node->Name());
    return changed();
}

Value* detach(Value** args, int count) {
    expect_arguments("detach", 1, args, count);
    INode* node = node_argument(args[0]);
    UndoStep step("Unlink");
    node->Detach(script_time(), true);
    return changed();
}

Value* undo(Value** args, int count) {
    expect_arguments("undo", 0, args, count);
    // The argument count is checked first, so a call with too many arguments leaves the hold as it
    // was.
    theHold.End();
    return changed(boolean(theHold.Undo()));
}

Value* redo(Value** args, int count) {
    expect_arguments("redo", 0, args, count);
    theHold.End();
    return changed(boolean(theHold.Redo()));
}

Value* open_scene(Value** args, int count) {
    expect_arguments("openScene", 1, args, count);
    // The path is read before End, so an argument that raises an error here touches neither the
    // hold nor the scene.
    const char* path = args[0]->as_file_name();
    theHold.End();
    if (!GetCOREInterface()->OpenScene(path)) throw RuntimeError("cannot be opened: ", path);
    return changed();
}

Value* save_scene(Value** args, int count) {
    expect_arguments("saveScene", 1, args, count);
    const char* path = args[0]->as_file_name();
    if (!GetCOREInterface()->SaveScene(path)) throw RuntimeError("cannot be saved: ", path);
    // Returns plain `ok` instead of going through changed(): writing the file alters nothing in
    // the viewports.
    return &ok;
}

Value* reset_scene(Value** args, int count) {
    expect_arguments("resetScene", 0, args, count);
    theHold.End();
    GetCOREInterface()->ResetScene();
    return changed();
}

// The active viewport, for the length of a block.
class ActiveView {
  public:
    ActiveView() : view(GetCOREInterface()->ActiveView()) {
        // An exception from the constructor means that the destructor doesn't run, so ReleaseView
        // is not called with null.
        if (!view) throw RuntimeError("there is no viewport");
    }
    // Gives the view back on every way out of the block, also when an error passes. Copying is
    // forbidden because a copy would release the same view a second time.
    ~ActiveView() { GetCOREInterface()->ReleaseView(view); }
    ActiveView(const ActiveView&) = delete;
    ActiveView& operator=(const ActiveView&) = delete;
    ViewExp* operator->() const { return view; }

  private:
    ViewExp* view;
};

// World to view for a viewer at the origin: he looks along his -z axis, and y is up.
Matrix3 looking_along(const Point3& direction) {
    // The direction must not have length zero; set_view checks this for vectors from scripts. For
    // the front view, {0, 1, 0}, z is (0, -1, 0), x becomes (1, 0, 0) and y (0, 0, 1), so the
    // world's z axis points up in the picture.
    const Point3 z = Normalize(-direction);
    // Looking straight up or down, the cross product with the world's z axis would be nearly zero
    // and have no usable direction. Then the world's y axis takes its place: from the top, {0, 0,
    // -1}, x is (1, 0, 0) and y is (0, 1, 0). The limit is reached within about 0.8 degrees of the
    // vertical.
    const bool isVertical = std::fabs(z.z) > 0.9999f;
    const Point3 x = Normalize(CrossProd(isVertical ? Point3(0, 1, 0) : Point3(0, 0, 1), z));
    const Point3 y = CrossProd(z, x);
    // x, y and z are the view's axes in world coordinates. Each point here gathers one coordinate
    // of all three, which transposes the rotation and thereby inverts it: from world to view, not
    // back.
    return Matrix3(Point3(x.x, y.x, z.x), Point3(x.y, y.y, z.y), Point3(x.z, y.z, z.z), Point3());
}

Value* set_view(Value** args, int count) {
    // Made at the first call and kept. The words are compared as pointers below, which relies on
    // intern giving the same Name for the same word. A direction is where the viewer looks, not
    // where he stands: from the left he looks along +x.
    static const struct {
        Name* name;
        int type;
        Point3 direction;
    } sides[] = {
        {Name::intern("left"), ViewExp::LEFT, {1, 0, 0}},
        {Name::intern("right"), ViewExp::RIGHT, {-1, 0, 0}},
        {Name::intern("top"), ViewExp::TOP, {0, 0, -1}},
        {Name::intern("bottom"), ViewExp::BOTTOM, {0, 0, 1}},
        {Name::intern("front"), ViewExp::FRONT, {0, 1, 0}},
        {Name::intern("back"), ViewExp::BACK, {0, -1, 0}},
    };
    expect_arguments("setView", 1, args, count);

    // Stays -1 when no word matches, so the ViewExp constants in the table must not be negative.
    int type = -1;
    Point3 direction;
    for (const auto& side : sides) {
        if (args[0] != side.name) continue;
        type = side.type;
        direction = side.direction;
    }
    if (type < 0) {
        // The class is compared before any conversion, so a misspelt word is reported as an
        // unknown view and not as a failed conversion.
        if (args[0]->class_tag != &Point3Value_class) throw RuntimeError("unknown view: ", args[0]);
        type = ViewExp::PERSPECTIVE;
        direction = args[0]->as_point3();
        // [0, 0, 0] has no direction to normalize. The negated test refuses a NaN length, too.
        if (!(Length(direction) > 0)) throw RuntimeError("unknown view: ", args[0]);
    }

    INodeTab framed;
    Value* frame = _get_key_arg(args, count, Name::intern("frame"));
    auto add = [&](Value* value) {
        // Adds the node with its whole subtree. Nothing is filtered: for an array with a parent
        // and its child, the child is added twice.
        for (INode* node : node_argument(value)->Subtree()) framed.Append(1, &node);
    };
    if (auto* nodes = dynamic_cast<Array*>(frame)) {
        for (int i = 0; i < nodes->count(); ++i) add(nodes->at(i));
    } else if (frame != &unsupplied) {
        add(frame);
    }

    // Taken only when all arguments are read, so an error in them leaves the view unchanged.
    ActiveView view;
    view->SetView(type, looking_along(direction));
    // Null stands for no choice of nodes and takes in everything. An empty array after `frame:` is
    // not the same: it passes a table without nodes.
    view->Frame(frame == &unsupplied ? nullptr : &framed, script_time());
    return changed();
}

// saveAnimation "box.tva" #($Box)
Value* save_animation(Value** args, int count) {
    expect_arguments("saveAnimation", 2, args, count);
    const char* path = args[0]->as_file_name();
    Array* array = array_argument(args[1]);
    INodeTab nodes;
    for (int i = 0; i < array->count(); ++i) {
        INode* node = array->at(i)->as_node();
        nodes.Append(1, &node);
    }
    // An empty array ends here, before the file is touched.
    if (nodes.Count() == 0) throw RuntimeError("there are no nodes to save in ", args[0]);
    auto* files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    if (!files->Save(path, nodes)) throw RuntimeError("the animation can't be written: ", args[0]);
    return &ok;
}

Value* save_picture(Value** args, int count) {
    constexpr int LONGEST_SIDE = 4096;
    expect_arguments("savePicture", 3, args, count);
    const char* path = args[0]->as_file_name();
    // Checks width and height alike, before a view is taken: 1 and 4096 pass, 0 and 4097 are
    // errors.
    for (int i : {1, 2}) {
        const int side = args[i]->as_int();
        if (side < 1 || side > LONGEST_SIDE) throw RuntimeError("picture side out of range: ", args[i]);
    }
    std::vector<int> times;
    Value* given = _get_key_arg(args, count, Name::intern("times"));
    // Without `times:` one moment is drawn, that of the time context or else the host's current
    // one. An empty array is passed on as an empty list and doesn't fall back to this.
    if (given == &unsupplied) {
        times.push_back(script_time());
    } else {
        Array* array = array_argument(given);
        for (int i = 0; i < array->count(); ++i) times.push_back(array->at(i)->as_time());
    }
    ActiveView view;
    if (!view->SavePicture(path, times, args[1]->as_int(), args[2]->as_int())) {
        throw RuntimeError("cannot be written: ", path);
    }
    return &ok;
}

// Each row holds the word, its struct (null here: a plain global), the C++ function, flags, the
// arguments as written and the purpose. Only findNode is marked READS_ONLY.
Primitive functions[] = {
    {"findNode", nullptr, find_node, Primitive::READS_ONLY, "\"name\"",
     "The node of that name; `undefined` without one."},
    {"newBox", nullptr, new_box, 0, "[x, y, z]", "A new box of that size."},
    {"attach", nullptr, attach, 0, "node parent",
     "Links the node to a parent, which it follows from then on."},
    {"detach", nullptr, detach, 0, "node", "Takes the node off its parent. It stays where it is."},
    {"undo", nullptr, undo, 0, "", "Takes back the last step; false without one."},
    {"redo", nullptr, redo, 0, "", "Does the step again that was undone last."},
    {"openScene", nullptr, open_scene, 0, "\"file\"", "Opens a scene file in place of this scene."},
    {"saveScene", nullptr, save_scene, 0, "\"file\"", "Saves the scene."},
    {"resetScene", nullptr, reset_scene, 0, "",
     "Empties the scene. Most settings of `mocap` go back to what they were at first."},
    {"setView", nullptr, set_view, 0, "direction frame:nodes",
     "Looks along `[x, y, z]` with perspective, or flat from `#left`, `#right`, `#top`, `#bottom`, `#front` "
     "or `#back`. The view takes in everything, or after `frame:` a node, or an array of nodes, with all "
     "that hangs below."},
    {"saveAnimation", nullptr, save_animation, 0, "\"file\" #[nodes]",
     "Saves the animation of those nodes, for clips on a mixer of host objects."},
    {"savePicture", nullptr, save_picture, 0, "\"file\" width height times:#[times]",
     "Draws the view into a PNG file, sides in pixels. After `times:` several moments are drawn into one "
     "picture."},
};

// Keeps pointers to the rows, so the table has to be an array that stays in place as long as the
// chapter.
const ReferenceChapter help("The scene, files and pictures", functions);

}  // namespace
