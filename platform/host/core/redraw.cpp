// A redraw is heard by its callbacks at once. The viewports follow when somebody looks at them or draws on
// them: mostly nobody does, and a picture costs more than the edit that it shows. Neither runs inside another
// redraw.
#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "platform/host/core/core_interface.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/scene/references.h"
#include "platform/host/script/held_redraw.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/views/view_exp.h"

namespace {

// A display that asks for another redraw each time it is drawn must not keep the host busy for ever.
constexpr int PASSES_AT_MOST = 4;

struct RedrawState {
    std::vector<RedrawViewsCallback*> callbacks;
    int held = 0;
    bool askedWhileHeld = false;
    bool running = false;
    bool askedWhileRunning = false;
};

RedrawState& State() {
    static RedrawState* state = new RedrawState;
    return *state;
}

void RunCallbacks() {
    RedrawState& state = State();
    const std::vector<RedrawViewsCallback*> now = state.callbacks;
    for (RedrawViewsCallback* callback : now) {
        bool removed =
            std::find(state.callbacks.begin(), state.callbacks.end(), callback) == state.callbacks.end();
        if (removed) continue;
        PluginCall call;
        callback->proc(GetCOREInterface());
    }
}

// Takes one step after another until none asks for a further redraw.
template <class Step>
void RunPasses(Step step) {
    RedrawState& state = State();
    state.running = true;
    for (int pass = 0; pass < PASSES_AT_MOST; ++pass) {
        state.askedWhileRunning = false;
        step(pass);
        if (!state.askedWhileRunning) break;
    }
    state.running = false;
}

}  // namespace

void DrawAwaitedViews() {
    const RedrawState& state = State();
    const std::optional<int> awaited = AwaitedTime();
    if (!awaited || state.running || state.held > 0 || SceneIsLoading()) return;
    RunPasses([&](int pass) {
        if (pass > 0) RunCallbacks();
        DrawViews(pass > 0 ? GetCOREInterface()->GetTime() : *awaited);
    });
}

void Interface::Redraw(int t, int, ReferenceTarget*) {
    RedrawState& state = State();
    if (SceneIsLoading()) return;  // one follows the load
    if (state.held > 0) {
        state.askedWhileHeld = true;
        return;
    }
    if (state.running) {
        state.askedWhileRunning = true;
        return;
    }
    RunPasses([&](int pass) {
        RunCallbacks();
        AwaitViews(pass > 0 ? GetTime() : t);
    });
}

void Interface::RedrawAll() {
    Redraw(GetTime());
}

void Interface::HoldRedraw() {
    ++State().held;
}

void Interface::ReleaseRedraw() {
    RedrawState& state = State();
    if (state.held == 0 || --state.held > 0 || !state.askedWhileHeld) return;
    state.askedWhileHeld = false;
    RedrawAll();
}

RedrawAfterScript::RedrawAfterScript() {
    GetCOREInterface()->HoldRedraw();
}

RedrawAfterScript::~RedrawAfterScript() {
    RedrawState& state = State();
    if (state.held == 1 && std::exchange(state.askedWhileHeld, false)) script_thread().request_redraw();
    GetCOREInterface()->ReleaseRedraw();
}

void Interface::AddRedrawCallback(RedrawViewsCallback* callback) {
    std::vector<RedrawViewsCallback*>& callbacks = State().callbacks;
    if (callback && std::find(callbacks.begin(), callbacks.end(), callback) == callbacks.end()) {
        callbacks.push_back(callback);
    }
}

void Interface::RemoveRedrawCallback(RedrawViewsCallback* callback) {
    std::erase(State().callbacks, callback);
}
