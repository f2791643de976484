// Sub-object levels: the edited controller registers them and gives each its own modes for the tools.
#include <string>
#include <vector>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/mode_state.h"

namespace {

// Level 0 has no name and no modes; level n belongs to names[n - 1]. With three names SetLevel
// accepts 0 to 3.
struct LevelState {
    WeakReference owner;
    std::vector<std::string> names;
    int level = 0;
    SubObjectModes modes;
};

LevelState& State() {
    static LevelState* state = new LevelState;
    return *state;
}

}  // namespace

// Null when the level gave no mode for that tool. A tool without a case of its own gets the select
// mode.
CommandMode* LevelMode(int tool) {
    const SubObjectModes& modes = State().modes;
    switch (tool) {
        case Interface::TOOL_MOVE: return modes.move;
        case Interface::TOOL_ROTATE: return modes.rotate;
        case Interface::TOOL_SCALE: return modes.scale;
        default: return modes.select;
    }
}

void ForgetLevelMode(CommandMode* mode) {
    SubObjectModes& modes = State().modes;
    // One mode may fill several slots, so the search goes on after a match.
    for (CommandMode** slot :
         {&modes.move, &modes.rotate, &modes.scale, &modes.uniformScale, &modes.squash, &modes.select}) {
        if (*slot == mode) *slot = nullptr;
    }
}

void ClearLevels() {
    // Has to be read before the state is reset, which puts the level back to 0.
    bool hadModes = State().level > 0;
    State() = {};
    if (hadModes) RefreshToolMode();
}

Control* LevelOwner() {
    return static_cast<Control*>(State().owner.Get());
}

void Interface::AddLevels(Control* owner, const char* const* names, int count) {
    LevelState& state = State();
    if (!owner || !names || count <= 0) return;
    // Another owner starts afresh, while further calls of the same owner append: two names and
    // then one make levels 1 to 3.
    if (state.owner.Get() != owner) state = {};
    state.owner = WeakReference(owner);
    for (int i = 0; i < count; ++i) state.names.push_back(names[i] ? names[i] : "");
}

int Interface::Level() {
    return State().level;
}

void Interface::SetLevel(int level, int force) {
    LevelState& state = State();
    if (level == state.level && !force) return;
    Control* owner = LevelOwner();
    if (!owner || level < 0 || level > int(state.names.size())) return;
    PluginCall call;
    state.level = level;
    state.modes = {};
    // The owner fills a local set because it may call SetLevel from within ActivateLevel. The
    // nested call has then stored its own modes, which this one must not overwrite.
    SubObjectModes modes;
    owner->ActivateLevel(level, modes);
    if (state.level != level) return;  // it chose another one
    if (level > 0) state.modes = modes;
    RefreshToolMode();
    RedrawAll();
}
