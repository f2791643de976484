/*
 * Turns a key press into a command, asking the nearest listener first. RunShortcut is installed as
 * the key hook before main starts. It lets Escape end a running mouse cycle even in a text field,
 * then leaves alone the keys that belong to text fields or to windows outside the host's reach.
 * The rest go to the key tables of the focused window and its parents, then to Delete, then to the
 * action tables of the registered classes.
 */
#include "platform/host/core/shortcuts.h"

#include <cstring>
#include <memory>
#include <vector>

#include "platform/host/core/actions.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/edit/selection.h"
#include "platform/host/panels/look.h"
#include "platform/host/scene/references.h"
#include "platform/windows/resources.h"
#include "platform/windows/window.h"

namespace {

bool IsDown(int key) {
    return GetKeyState(key) < 0;
}

// The command that a key has in a table; 0 when it has none.
int CommandOf(HACCEL table, int key) {
    // The held modifiers must match exactly: with Ctrl and Shift down, an entry for Ctrl alone is
    // passed over.
    int held =
        (IsDown(VK_SHIFT) ? FSHIFT : 0) | (IsDown(VK_CONTROL) ? FCONTROL : 0) | (IsDown(VK_MENU) ? FALT : 0);
    for (const ACCEL& entry : AcceleratorsOf(table)) {
        if (entry.key == key && (entry.fVirt & (FSHIFT | FCONTROL | FALT)) == held) return entry.cmd;
    }
    return 0;
}

bool RunAction(int key) {
    ActionManager* actions = GetCOREInterface()->Actions();
    for (ClassDesc* description : ClassDirectory::Get().All()) {
        for (int i = 0; i < description->ActionTableCount(); ++i) {
            ActionTable* table = description->ActionTableAt(i);
            int command = table ? CommandOf(table->Accelerators(), key) : 0;
            if (command && actions->Run(table->Id(), command)) return true;
        }
    }
    return false;
}

// Shortcuts work in the main window and in dialogs that the core interface was told about.
bool HearsShortcuts(HWND focus) {
    HWND main = GetCOREInterface()->MainWindow();
    for (HWND window = focus; window; window = GetParent(window)) {
        if (window == main || IsDialogWindow(window)) return true;
        // GetParent also returns the owner of a popup, so without this stop an unregistered dialog
        // would count as part of the main window.
        if (GetWindowLong(window, GWL_STYLE) & WS_POPUP) return false;
    }
    return !focus;
}

bool IsTypedInto(HWND window) {
    char name[32] = "";
    GetClassName(window, name, sizeof name);
    return std::strcmp(name, "Edit") == 0 || std::strcmp(name, "CustEdit") == 0;
}

std::vector<std::unique_ptr<PluginCall>>& OpenCalls() {
    static auto* calls = new std::vector<std::unique_ptr<PluginCall>>;
    return *calls;
}

}  // namespace

// Window procedures are mostly the plug-in's, and keys the host's.
static const bool registered = [] {
    SetProcedureFrame([] { OpenCalls().push_back(std::make_unique<PluginCall>()); },
                      [] {
                          // Moved out before the list shrinks, so that its destructor runs while
                          // the list is whole again.
                          std::unique_ptr<PluginCall> last = std::move(OpenCalls().back());
                          OpenCalls().pop_back();
                      });
    SetKeyHook(RunShortcut);
    return true;
}();

bool RunShortcut(HWND focus, int key) {
    if (key == VK_ESCAPE && AbortMouseCycle()) return true;
    if (!AcceleratorsEnabled() || IsTypedInto(focus) || !HearsShortcuts(focus)) return false;
    for (HWND page = focus; page; page = GetParent(page)) {
        int command = CommandOf(KeyTableOf(page), key);
        if (command) {
            // The 1 in the high word marks the command as coming from an accelerator.
            SendMessage(page, WM_COMMAND, MAKEWPARAM(command, 1), 0);
            return true;
        }
    }
    // Comes after the pages, so a page's own entry for Delete wins.
    if (key == VK_DELETE) {
        PressDeleteKey();
        return true;
    }
    return RunAction(key);
}
