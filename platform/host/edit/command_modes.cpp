/*
 * Decides which command mode is current and turns viewport mouse messages into the mouse cycles of
 * that mode. The topmost mode of the stack wins, then the mode of the sub-object level, then the
 * standard tool; EnterWantedMode makes the switch and MouseInView drives the cycle through Tell
 * and FinishStep. Modes and callbacks may themselves switch modes at almost any point, so
 * EnterWantedMode counts its calls in changes, and code that has called out compares the count
 * before it touches the shared state again.
 */
#include "platform/host/edit/command_modes.h"

#include <algorithm>
#include <map>
#include <vector>

#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/mode_state.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/references.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"

namespace {

// entered, mouse, pointsWanted and the cycle fields belong together: they describe the mode that
// was really entered, while stack and tool say which one is wanted. The two can differ for the
// length of a switch.
struct ModeState {
    std::vector<CommandMode*> stack;  // modes on top of the tool, the current one last
    int tool = Interface::TOOL_SELECT;
    CommandMode* entered = nullptr;  // between its EnterMode and its ExitMode
    CommandMode* leaving = nullptr;  // inside its ExitMode
    unsigned changes = 0;
    std::vector<CommandModeChangedCallback*> modeCallbacks;

    std::map<int, int> refSystems;  // each tool has its own; REF_WORLD where none was set
    int axisLimit = Interface::AXIS_XY;
    int transformCentre = 1;
    std::vector<AxisChangeCallback*> axisCallbacks;

    // The mouse
    MouseCallBack* mouse = nullptr;  // of the entered mode
    int pointsWanted = 0;
    // Even points are presses and odd ones releases, so an odd value here means that the button is
    // down.
    int point = 0;  // the next one of the running cycle
    bool cycling = false;
    bool spent = false;  // the cycle ended while the button was still down
    HWND cycleView = nullptr;
    IPoint2 lastPlace;
};

ModeState& State() {
    static ModeState* state = new ModeState;
    return *state;
}

// The mode that ought to be current.
CommandMode* WantedMode() {
    ModeState& state = State();
    if (!state.stack.empty()) return state.stack.back();
    CommandMode* ofLevel = LevelMode(state.tool);
    return ofLevel ? ofLevel : StandardTool(state.tool);
}

// Calls every callback that is still registered when its turn comes.
template <class T, class Call>
void TellAll(const std::vector<T*>& callbacks, Call call) {
    // The copy keeps the loop valid when a callback adds or removes others; one that is added now
    // is first called next time.
    const std::vector<T*> now = callbacks;
    for (T* callback : now) {
        if (std::find(callbacks.begin(), callbacks.end(), callback) != callbacks.end()) call(callback);
    }
}

HWND ActiveViewWindow() {
    Interface* core = GetCOREInterface();
    ViewExp* view = core->ActiveView();
    HWND window = view ? view->Window() : nullptr;
    core->ReleaseView(view);
    return window;
}

// One call of the mode's mouse procedure. False when the cycle is over, or the mode was replaced meanwhile.
bool Tell(HWND view, int message, int point, int flags, IPoint2 place) {
    ModeState& state = State();
    if (!state.mouse) return false;
    // If the procedure switches modes, its answer belongs to a mode that is gone and must not
    // steer the new one's cycle.
    unsigned before = state.changes;
    PluginCall call;
    int answer = state.mouse->proc(view, message, point, flags, place);
    return answer != 0 && state.changes == before;
}

void BeginNewCycles(HWND view) {
    ModeState& state = State();
    // Reset before the message, so the mode already finds no cycle running during MOUSE_INIT. The
    // window is null when a mode is entered without an active view.
    state.cycling = false;
    state.point = 0;
    Tell(view, MOUSE_INIT, 0, 0, state.lastPlace);
}

// Leaves the present mode and enters the wanted one, also when both are the same.
void EnterWantedMode() {
    ModeState& state = State();
    PluginCall call;
    CommandMode* next = WantedMode();
    // When ExitMode itself asks for another mode, entered is already null; leaving then still
    // names the mode that the callbacks must hear of as the old one.
    CommandMode* old = state.entered ? state.entered : state.leaving;
    unsigned change = ++state.changes;

    // Nothing more of a running press arrives.
    state.spent = state.spent || state.cycling;
    // An interrupted cycle has just set spent, which makes MouseInView swallow the button-up that
    // is still to come instead of giving it to the new mode.
    state.cycling = false;
    state.mouse = nullptr;

    if (state.entered) {
        state.leaving = state.entered;
        // Cleared before ExitMode, so that a switch from inside it does not call ExitMode a second
        // time.
        state.entered = nullptr;
        state.leaving->ExitMode();
        if (state.changes != change) return;  // it chose another mode, which is entered already
        state.leaving = nullptr;
    }
    // Set before EnterMode: if that switches modes, the nested call finds this one entered and
    // pairs it with its ExitMode.
    state.entered = next;
    next->EnterMode();
    if (state.changes != change) return;
    // A mode that leaves the count at 0 has cycles of a single press, since FinishStep then finds
    // them complete after the first point.
    state.pointsWanted = 0;
    state.mouse = next->MouseProc(&state.pointsWanted);
    BeginNewCycles(ActiveViewWindow());
    if (state.changes != change) return;
    TellAll(state.modeCallbacks,
            [&](CommandModeChangedCallback* callback) { callback->ModeChanged(old, next); });
}

// Keeps the place of one of a controller's selected sub-objects.
class TransformOf : public HitTransformCallback {
  public:
    explicit TransformOf(int subObject) : wanted(subObject) {}
    void Transform(const Matrix3& matrix, int) override {
        // Counts the calls, so subObject 2 keeps the third matrix. With fewer matrices place stays
        // as it was constructed.
        if (count++ == wanted) place = matrix;
    }

    Matrix3 place;

  private:
    int wanted;
    int count = 0;
};

void TellAxisChange() {
    PluginCall call;
    TellAll(State().axisCallbacks, [](AxisChangeCallback* callback) { callback->proc(GetCOREInterface()); });
}

// Goes on with a cycle after the answer to a message.
void FinishStep(HWND view, unsigned changesBefore, bool goesOn) {
    ModeState& state = State();
    // After a switch the fields already describe the new mode's cycle and must be left alone.
    if (state.changes != changesBefore) return;
    bool complete = state.point >= state.pointsWanted;
    if (goesOn && !complete) return;
    state.cycling = false;
    // With two points wanted, the press makes point 1 and the release 2, so nothing is left over.
    // If the press is answered with 0, point is 1 and the coming release is marked as spent.
    state.spent = state.point % 2 == 1;  // the button is still down
    ReleaseCapture();
    BeginNewCycles(view);
}

}  // namespace

LRESULT MouseInView(HWND view, unsigned message, WPARAM wParam, LPARAM lParam) {
    ModeState& state = State();
    // The first mouse message enters a mode if none is. This must come before the count is read
    // below, or that entry would look like a switch made by the mode.
    if (!state.entered) EnterWantedMode();
    // The signed macros matter: with the mouse captured, places left of or above the view are
    // negative.
    IPoint2 place(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
    int flags = int(wParam);
    unsigned before = state.changes;
    state.lastPlace = place;
    switch (message) {
        case WM_LBUTTONDOWN: {
            // A new press also clears a mark whose button-up never arrived.
            state.spent = false;
            if (!state.cycling) {
                state.cycling = true;
                state.point = 0;
                state.cycleView = view;
            }
            SetCapture(view);
            // Counted up before the call, so state.point already names the next point when
            // FinishStep compares it with pointsWanted.
            int point = state.point++;
            FinishStep(view, before, Tell(view, MOUSE_POINT, point, flags, place));
            break;
        }
        case WM_LBUTTONUP: {
            ReleaseCapture();  // also when the press ended its mode
            // The release of a press whose cycle has ended is no point of any cycle.
            if (state.spent || !state.cycling) {
                state.spent = false;
                break;
            }
            int point = state.point++;
            FinishStep(view, before, Tell(view, MOUSE_POINT, point, flags, place));
            break;
        }
        case WM_MOUSEMOVE:
            if (state.cycling) {
                FinishStep(view, before, Tell(view, MOUSE_MOVE, state.point, flags, place));
            } else if (!(state.spent && (wParam & MK_LBUTTON))) {
                // No free moves while the button of an ended cycle is held. Once it is up they
                // pass, even if spent is still set.
                Tell(view, MOUSE_FREEMOVE, 0, flags, place);
            }
            break;
        case WM_RBUTTONDOWN:
            if (!AbortMouseCycle()) Tell(view, MOUSE_PROPCLICK, 0, flags, place);
            break;
    }
    return 0;
}

bool AbortMouseCycle() {
    ModeState& state = State();
    if (!state.cycling) return false;
    unsigned before = state.changes;
    // Escape comes without a viewport, so the abort goes to the view where the cycle began.
    HWND view = state.cycleView;
    Tell(view, MOUSE_ABORT, state.point, 0, state.lastPlace);
    FinishStep(view, before, false);
    return true;
}

void RefreshToolMode() {
    // Asks WantedMode anew, in case the level now offers another mode for the tool. A mode on the
    // stack covers the tool, and before the first entry there is nothing to refresh.
    if (State().stack.empty() && State().entered) EnterWantedMode();
}

void Interface::SetTool(int id) {
    if (!StandardTool(id)) return;
    // Each tool keeps its own system: going from Move set to REF_LOCAL to a tool never set gives
    // REF_WORLD, and the axis callbacks must hear of it although nobody called SetRefSystem.
    const int formerSystem = RefSystem();
    State().tool = id;
    State().stack.clear();
    const bool hasOtherAxes = RefSystem() != formerSystem;
    EnterWantedMode();
    if (hasOtherAxes) TellAxisChange();
}

void Interface::SetMode(CommandMode* mode) {
    if (!mode) return;
    // A mode stands on the stack at most once; setting it again moves it to the top and enters it
    // anew.
    std::erase(State().stack, mode);
    State().stack.push_back(mode);
    EnterWantedMode();
}

void Interface::RemoveMode(CommandMode* mode) {
    if (!mode) return;
    ModeState& state = State();
    ForgetLevelMode(mode);
    // Must be off the stack before the switch, or WantedMode could choose it again. Removing a
    // mode that is covered by another changes nothing on screen and calls no ExitMode.
    std::erase(state.stack, mode);
    if (mode == state.entered) EnterWantedMode();
}

CommandMode* Interface::CurrentMode() {
    // Before the first entry, and inside an ExitMode, the answer is the mode that would be
    // entered.
    return State().entered ? State().entered : WantedMode();
}

int Interface::RefSystem() {
    const auto found = State().refSystems.find(State().tool);
    return found == State().refSystems.end() ? REF_WORLD : found->second;
}

void Interface::SetRefSystem(int system) {
    if (system == RefSystem() || (system != REF_WORLD && system != REF_LOCAL)) return;
    State().refSystems[State().tool] = system;
    TellAxisChange();
}

int Interface::AxisLimit() {
    return State().axisLimit;
}

void Interface::SetAxisLimit(int limit) {
    // ToolDrag::ChangeFor uses the limit as a row number of its table, so values outside the range
    // must not get in.
    if (limit == State().axisLimit || limit < AXIS_YZ || limit > AXIS_Z) return;
    State().axisLimit = limit;
    TellAxisChange();
}

int Interface::TransformCentre() {
    return State().transformCentre;
}

void Interface::SetTransformCentre(int centre) {
    if (centre == State().transformCentre) return;
    State().transformCentre = centre;
    TellAxisChange();
}

Matrix3 Interface::TransformAxis(INode* node, int subObject) {
    Matrix3 axis;
    if (!node) return axis;
    Matrix3 world = node->WorldMatrix(GetTime());
    // At a sub-object level the axis sits at the sub-object, but just for the node whose
    // controller owns the level; other nodes keep their own place.
    if (Level() > 0 && LevelOwner() && LevelOwner() == node->Controller()) {
        PluginCall call;
        TransformOf place(subObject);
        LevelOwner()->HitTransforms(&place, GetTime(), node);
        world = place.place;
    }
    if (RefSystem() == REF_LOCAL) {
        axis = world;
        axis.NoScale();
    } else {
        axis.SetTranslation(world.Translation());
    }
    return axis;
}

void Interface::AddModeChangedCallback(CommandModeChangedCallback* callback) {
    if (!callback) return;
    // Keeps a callback from being listed, and so told, twice.
    RemoveModeChangedCallback(callback);
    State().modeCallbacks.push_back(callback);
}

void Interface::RemoveModeChangedCallback(CommandModeChangedCallback* callback) {
    std::erase(State().modeCallbacks, callback);
}

void Interface::AddAxisChangeCallback(AxisChangeCallback* callback) {
    if (!callback) return;
    RemoveAxisChangeCallback(callback);
    State().axisCallbacks.push_back(callback);
}

void Interface::RemoveAxisChangeCallback(AxisChangeCallback* callback) {
    std::erase(State().axisCallbacks, callback);
}
