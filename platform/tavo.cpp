// The headless host as a program: opens the plug-in library, then opens, runs, saves and draws in the order
// given. The first error ends the run, so that no later save replaces a good file.

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "platform/host/core/core_interface.h"
#include "platform/host/core/startup.h"
#include "platform/host/files/folders.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/reference.h"
#include "platform/host/views/graphics_window.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/console.h"
#include "platform/windows/new_file.h"

namespace {

constexpr int FAILED = 1;
constexpr int WRONG_ARGUMENT = 2;
constexpr char USAGE[] =
    "tavo [--plugin FILE] [--open SCENE] [--run SCRIPT] [--save SCENE] [--picture PNG] [--reference FILE]";

struct Task {
    std::string option;
    std::string file;
};

// One line, whatever a file name or message holds.
int Tell(int exitCode, std::string text) {
    for (char& c : text) {
        if (static_cast<unsigned char>(c) < ' ') c = ' ';
    }
    std::fflush(stdout);
    std::fprintf(stderr, "tavo: %s\n", text.c_str());
    return exitCode;
}

std::string PluginBesideProgram() {
    std::error_code error;
    std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
    return (program.parent_path() / "kavel.dlc").string();
}

// The user's settings, for as long as there is a place for them.
void KeepSettings() {
    const char* settings = std::getenv("XDG_CONFIG_HOME");
    const char* home = std::getenv("HOME");
    if (settings && *settings) {
        ChooseSettingsFolder(std::string(settings) + "/tavo");
    } else if (home && *home) {
        ChooseSettingsFolder(std::string(home) + "/.config/tavo");
    }
}

bool SavePicture(const std::string& path) {
    Interface* host = GetCOREInterface();
    ViewExp* view = host->ActiveView();
    if (!view) return false;
    GraphicsWindow* window = view->Graphics();
    bool saved = view->SavePicture(path.c_str(), host->GetTime(), window->Width(), window->Height());
    host->ReleaseView(view);
    return saved;
}

// Writes what scripts can use into a text file, behind what people wrote there by hand.
bool WriteReference(const std::string& path) {
    constexpr char MARK[] = "<!-- From here on written by tavo --reference -->\n";
    run_script("undefined");  // from the first script on the plug-in's settings are known
    std::ostringstream former;
    former << std::ifstream(path).rdbuf();
    const std::string text =
        former.str().substr(0, former.str().find(MARK)) + MARK + "\n" + write_reference();
    return WriteWholeFile(path.c_str(), text.data(), text.size());
}

// An error that the log took in place of a message box; empty without one.
std::string LoggedError() {
    for (const Interface::LogEntry& entry : GetCOREInterface()->LogEntries()) {
        if (entry.kind == Interface::LOG_ERROR) return entry.text;
    }
    return "";
}

// Empty when the task was carried out, else what to tell.
std::string CarryOut(const Task& task) {
    Interface* host = GetCOREInterface();
    std::string error;
    if (task.option == "--open") {
        if (!host->OpenScene(task.file.c_str())) error = task.file + ": " + SceneFileError();
    } else if (task.option == "--run") {
        run_script_file(task.file.c_str(), error);
    } else if (task.option == "--save") {
        if (!host->SaveScene(task.file.c_str())) error = task.file + ": " + SceneFileError();
    } else if (task.option == "--reference") {
        if (!WriteReference(task.file)) error = task.file + ": cannot be written";
    } else if (task.option == "--picture") {
        if (!SavePicture(task.file)) error = task.file + ": cannot be written";
    }
    if (error.empty() && !LoggedError().empty()) error = task.file + ": " + LoggedError();
    return error;
}

int Run(const std::string& plugin, const std::vector<Task>& tasks) {
    KeepSettings();
    GetCOREInterface()->SetQuiet(true);
    boxesGoToConsole = true;
    std::string error;
    if (!StartHost(plugin, error)) return Tell(FAILED, error);
    if (!LoggedError().empty()) error = plugin + ": " + LoggedError();
    for (const Task& task : tasks) {
        if (error.empty()) error = CarryOut(task);
    }
    bool told = !error.empty();
    if (told) Tell(FAILED, error);
    if (!ExitHost() && !told) return Tell(FAILED, plugin + ": refuses to end");
    if (!told && !LoggedError().empty()) return Tell(FAILED, plugin + ": " + LoggedError());
    return told ? FAILED : 0;
}

}  // namespace

int main(int argc, char** argv) {
    std::string plugin = PluginBesideProgram();
    std::vector<Task> tasks;
    for (int i = 1; i < argc; i += 2) {
        std::string option = argv[i];
        bool known = option == "--plugin" || option == "--open" || option == "--run" || option == "--save" ||
                     option == "--picture" || option == "--reference";
        if (!known) return Tell(WRONG_ARGUMENT, "unknown argument " + option + "; usage: " + USAGE);
        if (i + 1 == argc) return Tell(WRONG_ARGUMENT, option + " needs a file; usage: " + USAGE);
        if (option == "--plugin") {
            plugin = argv[i + 1];
        } else {
            tasks.push_back({option, argv[i + 1]});
        }
    }
    try {
        return Run(plugin, tasks);
    } catch (const std::exception& error) {
        return Tell(FAILED, std::string("out of order: ") + error.what());
    }
}
