// Runs scripts and tells what came out.
#pragma once

#include <string>

#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"

// The printed value of the last expression, or "line: message" of the error that ended the script.
inline std::string result_of(const std::string& script) {
    try {
        return printed(run_script(script.c_str()));
    } catch (const ScriptError& error) {
        return std::to_string(error.line()) + ": " + error.text();
    }
}
