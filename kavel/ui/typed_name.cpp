/*
 * Joins the characters typed into one box to a single undo step, by remembering the box and the
 * count of steps after its first character.
 */
#include "kavel/ui/typed_name.h"

#include "kavel/plugin/command_texts.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

struct TypedName {
    HWND box = nullptr;
    unsigned step = 0;
} typedName;

}  // namespace

void TakeTypedName(HWND box, int undoText, const std::function<void()>& take) {
    // Another step made meanwhile changes the count, and an undone step leaves a name to redo. In
    // both cases the next character must begin a step of its own.
    const bool isLatestStep = typedName.step == theHold.StepsMade() && !*theHold.RedoName();
    if (typedName.box == box && isLatestStep) {
        const SuspendedHold sameStep;
        return take();
    }
    const unsigned former = theHold.StepsMade();
    theHold.Begin();
    take();
    AcceptUndo(undoText);
    EndTypedName();
    // If nothing was recorded there is no step to join, and the next character tries again.
    if (theHold.StepsMade() != former) typedName = {box, theHold.StepsMade()};
}

void EndTypedName() {
    typedName = {};
}

KeptCursor::KeptCursor(HWND box) : box(box) {
    SendMessage(box, CB_GETEDITSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
}

KeptCursor::~KeptCursor() {
    SendMessage(box, CB_SETEDITSEL, 0, MAKELPARAM(start, end));
}

}  // namespace kavel
