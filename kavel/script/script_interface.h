// The plug-in's start in the script runtime.
#pragma once

namespace kavel {

// Once, at the first redraw: interns the names that scripts use and defines the struct globals.
void InitScriptInterface();

}  // namespace kavel
