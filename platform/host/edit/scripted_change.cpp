#include "platform/host/edit/scripted_change.h"

#include "platform/host/edit/hold.h"

static int scriptedChanges = 0;

ScriptedChange::ScriptedChange(const char* name) : name(name), depth(theHold.Depth()) {
    ++scriptedChanges;
}

ScriptedChange::~ScriptedChange() {
    --scriptedChanges;
    theHold.CloseTo(depth, name);
}

bool ScriptedChange::IsRunning() {
    return scriptedChanges > 0;
}
