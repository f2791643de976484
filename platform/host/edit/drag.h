// The host's own mouse edits: what is called, and in which order, while the user drags.
//
// Every step gives the whole change since the button went down. Before it the scene is taken back to where it
// was then, through the records in the hold.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/host/base/matrix3.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/scene/references.h"

class Control;
class INode;
class ViewExp;
struct IPoint2;

// The frame of every drag, in viewports and in the track view.
class MouseEdit {
  public:
    // Closes forgotten holds, unless a larger step is open, and opens the drag's own.
    explicit MouseEdit(const char* name, bool isPartOfStep = false);
    ~MouseEdit();  // an edit that nobody ended is aborted
    MouseEdit(const MouseEdit&) = delete;
    MouseEdit& operator=(const MouseEdit&) = delete;

    // Tells the controllers that they are about to be edited. What the drag needs to know of the scene is
    // read before.
    void Start(const std::vector<Control*>& edited);
    void Step(const std::function<void()>& change);
    void Accept();
    void Abort();  // right click or Escape: nothing stays, and the lists of undo and redo are as before

    int Time() const { return time; }

  private:
    void EndMouseCycles();

    std::string name;
    int time;
    int depth;  // of the hold below the drag
    std::vector<WeakReference> controllers;
    bool ended = false;
};

// While Shift is held the selected nodes stay, and copies of them are selected and dragged. Copying and
// dragging are one step of undo.
class DraggedCopies {
  public:
    static std::unique_ptr<DraggedCopies> MakeIfAsked();  // null without Shift
    ~DraggedCopies();                                     // takes them back unless they are kept
    DraggedCopies(const DraggedCopies&) = delete;
    DraggedCopies& operator=(const DraggedCopies&) = delete;

    void Keep();

    const INode* CopyOf(const INode* original) const;

  private:
    DraggedCopies();

    std::vector<INode*> originals;  // that were selected
    std::vector<INode*> clones;
    bool kept = false;
};

// A drag with the move, rotate or scale tool. Changes are moves, factors, or degrees about x, y and z, in the
// current coordinate system.
class ToolDrag {
  public:
    // Of the selected nodes, or of a controller's selected sub-objects. The one that the mouse pressed
    // follows it; where no node is named, the first.
    explicit ToolDrag(int tool, const INode* pressed = nullptr);
    ToolDrag(int tool, Control* control);

    void Step(const Point3& change);
    void Accept();
    void Abort();

    // What the mouse means that went from one place of a view to another, within the axis limit.
    Point3 ChangeFor(ViewExp* view, IPoint2 from, IPoint2 to) const;

  private:
    struct Item {
        WeakReference control;
        PartTransformRecord record;  // without the change
        bool follows = false;        // a host controller below another selected node: moves with that
    };

    PartTransformRecord RecordFor(const Item& item, const Point3& change) const;

    int tool;
    bool subObjects;
    std::vector<Item> items;
    Matrix3 pressedAxes;         // of what follows the mouse, at its place
    std::vector<Point3> places;  // of sub-objects: the one that was pressed follows it
    std::unique_ptr<DraggedCopies> copies;
    MouseEdit edit;
};
