/*
 * Starts the host's script runtime first, then interns the names, then defines the three groups of
 * struct globals.
 */
#include "kavel/script/script_interface.h"

#include "kavel/script/script_names.h"
#include "kavel/script/struct_globals.h"
#include "platform/host/script/parser.h"

namespace kavel {

void InitScriptInterface() {
    init_TAVOScript();
    InternScriptNames();
    DefineCaptureProperties();
    DefineRigProperties();
    DefineMixerProperties();
}

}  // namespace kavel
