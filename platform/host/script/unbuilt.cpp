/*
 * Each entry point only reports its own name to Unbuilt; running a file also returns false with an
 * error text.
 */
#include "platform/windows/unbuilt.h"

#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"

void init_TAVOScript() { Unbuilt("init_TAVOScript"); }

void exit_TAVOScript() { Unbuilt("exit_TAVOScript"); }

bool run_script_file(const char* path, std::string& error) {
    Unbuilt("run_script_file");
    error = std::string(path) + ": scripts cannot run yet";
    return false;
}
