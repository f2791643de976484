/*
 * Notes the hold's depth and the count of exceptions in flight on entry, so that the destructor
 * can tell a normal end from unwinding, also inside a handler.
 */
#include "platform/host/edit/scripted_change.h"

#include <exception>

#include "platform/host/edit/hold.h"

static int scriptedChanges = 0;

ScriptedChange::ScriptedChange(const char* name)
    : name(name), depth(theHold.Depth()), errors(std::uncaught_exceptions()) {
    ++scriptedChanges;
}

ScriptedChange::~ScriptedChange() {
    --scriptedChanges;
    if (std::uncaught_exceptions() > errors)
        theHold.CancelTo(depth);
    else
        theHold.CloseTo(depth, name);
}

bool ScriptedChange::IsRunning() {
    return scriptedChanges > 0;
}
