/*
 * Answers the plug-in's questions about the running host from one shared CoreState. Windows are
 * made on first demand, while services, dialogs and key tables are lists that callers add to and
 * must remove from. The Interface methods reach that state through State(), so settings made in
 * one place are seen everywhere. Log formats a message, stores it and echoes it to the console.
 */
#include "platform/host/core/core_interface.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

#include "platform/host/base/ids.h"
#include "platform/host/core/published.h"
#include "platform/host/core/shortcuts.h"
#include "platform/windows/console.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace {

constexpr int SCREEN_WIDTH = 1920;
constexpr int SCREEN_HEIGHT = 1080;
constexpr int FLYOFF_MILLISECONDS = 500;

struct Service {
    Interface_ID id;
    BaseInterface* service;
};

struct KeyTable {
    HWND window;
    HACCEL keys;
};

// Never freed: the plug-in asks until its last static object is gone.
struct CoreState {
    HWND mainWindow = nullptr;
    HWND viewPanel = nullptr;
    bool quiet = false;
    bool renderServer = false;
    std::vector<HWND> dialogs;
    std::vector<KeyTable> keyTables;
    std::vector<Interface::LogEntry> log;
    float imageAspect = 1;
    bool missingMapsReport = false;
    int panelSetting = 0;
    std::vector<Service> services;
};

CoreState& State() {
    static CoreState* state = new CoreState;
    return *state;
}

LRESULT PlainProcedure(HWND, unsigned, WPARAM, LPARAM) {
    return 0;
}

}  // namespace

Interface* GetCOREInterface() {
    static Interface core;
    return &core;
}

BaseInterface* GetCOREInterface(Interface_ID id) {
    const std::vector<Service>& services = State().services;
    // Searches from the back, so the service added last for an id hides earlier ones, and removing
    // it brings them back.
    auto newest =
        std::find_if(services.rbegin(), services.rend(), [&](const Service& s) { return s.id == id; });
    return newest == services.rend() ? nullptr : newest->service;
}

void AddCoreService(Interface_ID id, BaseInterface* service) {
    if (service) State().services.push_back({id, service});
}

void RemoveCoreService(BaseInterface* service) {
    // Drops the service under every id it was added for.
    std::erase_if(State().services, [&](const Service& s) { return s.service == service; });
}

HWND Interface::MainWindow() {
    CoreState& state = State();
    // Covers both the first call and a window destroyed since, so callers should ask again rather
    // than keep the handle.
    if (!IsWindow(state.mainWindow)) {
        RegisterClass("TavoMain", PlainProcedure);
        state.mainWindow = CreateWindow("TavoMain", "Tavo", WS_POPUP | WS_VISIBLE, 0, 0, SCREEN_WIDTH,
                                        SCREEN_HEIGHT, nullptr, 0, nullptr);
    }
    return state.mainWindow;
}

HWND Interface::ViewPanel() {
    CoreState& state = State();
    if (!IsWindow(state.viewPanel)) {
        // The main window must exist first, as it becomes the parent of this child. The panel
        // takes three quarters of the width, 1440 of 1920.
        HWND owner = MainWindow();
        RegisterClass("ViewPanel", PlainProcedure);
        state.viewPanel = CreateWindow("ViewPanel", "", WS_CHILD | WS_VISIBLE, 0, 0, SCREEN_WIDTH * 3 / 4,
                                       SCREEN_HEIGHT, owner, 0, nullptr);
    }
    return state.viewPanel;
}

bool Interface::NameMatches(const char* name, const char* pattern, bool ignoreCase) {
    // Null matches nothing, while an empty pattern matches just the empty name.
    if (!name || !pattern) return false;
    auto same = [&](char a, char b) {
        // Folds only A to Z, so the result does not depend on the locale; other bytes must be
        // equal.
        auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
        return ignoreCase ? lower(a) == lower(b) : a == b;
    };
    // After a mismatch the latest star takes one more character.
    const char* star = nullptr;
    const char* retry = nullptr;
    while (*name) {
        if (*pattern == '*') {
            // The star starts out taking no characters; its place and the name's are kept for a
            // later retry.
            star = pattern++;
            retry = name;
        } else if (*pattern && same(*name, *pattern)) {
            ++name;
            ++pattern;
        } else if (star) {
            // For "abcbd" and "a*bd", the star first takes nothing and b matches, but c is not d.
            // It then takes "b", next "bc", and the rest "bd" fits. Only the latest star needs
            // retrying, as an earlier one could gain nothing by taking more.
            pattern = star + 1;
            name = ++retry;
        } else {
            return false;
        }
    }
    while (*pattern == '*') ++pattern;
    // Anything left besides stars was not matched: "ab" fits "ab*" but not "abc".
    return *pattern == 0;
}

bool Interface::IsQuiet(int) {
    return State().quiet;
}

void Interface::SetQuiet(bool on) {
    State().quiet = on;
}

bool Interface::IsRenderServer() {
    return State().renderServer;
}

void Interface::SetRenderServer(bool on) {
    State().renderServer = on;
}

void Interface::AddDialogWindow(HWND window) {
    std::vector<HWND>& dialogs = State().dialogs;
    // Closed dialogs are swept out at each addition, so a forgotten RemoveDialogWindow does not
    // let the list grow for good.
    std::erase_if(dialogs, [](HWND dialog) { return !IsWindow(dialog); });
    if (IsWindow(window) && std::find(dialogs.begin(), dialogs.end(), window) == dialogs.end()) {
        dialogs.push_back(window);
    }
}

void Interface::RemoveDialogWindow(HWND window) {
    std::erase(State().dialogs, window);
}

void Interface::AddKeyTable(HWND window, HACCEL accelerators) {
    if (window && accelerators) State().keyTables.push_back({window, accelerators});
}

void Interface::RemoveKeyTable(HWND window, HACCEL accelerators) {
    // Adding the same pair twice keeps two entries; one removal takes out both.
    std::erase_if(State().keyTables, [&](const KeyTable& table) {
        return table.window == window && table.keys == accelerators;
    });
}

bool IsDialogWindow(HWND window) {
    const std::vector<HWND>& dialogs = State().dialogs;
    return std::find(dialogs.begin(), dialogs.end(), window) != dialogs.end();
}

HACCEL KeyTableOf(HWND window) {
    // With several tables for one window, the one added first answers until it is removed.
    for (const KeyTable& table : State().keyTables) {
        if (table.window == window) return table.keys;
    }
    return nullptr;
}

intptr_t Interface::ModalDialog(HMODULE module, int dialogTemplate, HWND owner, DLGPROC procedure,
                                LPARAM parameter) {
    // Without an owner the main window serves, and is created if need be.
    return DialogBoxParam(module, dialogTemplate, owner ? owner : MainWindow(), procedure, parameter);
}

int Interface::FlyoffTime() {
    return FLYOFF_MILLISECONDS;
}

void Interface::Log(int kind, bool, const char* title, const char* format, ...) {
    std::string text;
    if (format) {
        va_list arguments, measured;
        va_start(arguments, format);
        // Measuring uses up an argument list, so it works on a copy and leaves the original for
        // the real formatting.
        va_copy(measured, arguments);
        int length = std::vsnprintf(nullptr, 0, format, measured);
        va_end(measured);
        if (length > 0) {
            // One extra character makes room for the terminator, which the second resize cuts off:
            // a length of 5 needs 6, then goes back to 5. A failed measurement leaves the text
            // empty.
            text.resize(length + 1);
            std::vsnprintf(text.data(), text.size(), format, arguments);
            text.resize(length);
        }
        va_end(arguments);
    }
    State().log.push_back({kind, title ? title : "", text});

    // Every kind other than LOG_ERROR is shown as a warning. The title comes from the stored
    // entry, where null has already become an empty text.
    WriteToConsole(kind == LOG_ERROR ? "error" : "warning", State().log.back().title, text);
}

// This is the live list, not a copy: a later Log or ClearLog can invalidate references to its
// entries.
const std::vector<Interface::LogEntry>& Interface::LogEntries() {
    return State().log;
}

void Interface::ClearLog() {
    State().log.clear();
}

// Stays 1 until SetImageAspect stores another value.
float Interface::ImageAspect() {
    return State().imageAspect;
}

void Interface::SetImageAspect(float aspect) {
    State().imageAspect = aspect;
}

bool Interface::MissingMapsReport() {
    return State().missingMapsReport;
}

void Interface::SetMissingMapsReport(bool on) {
    State().missingMapsReport = on;
}

int Interface::PanelSetting() {
    return State().panelSetting;
}

void Interface::SetPanelSetting(int value) {
    State().panelSetting = value;
}
