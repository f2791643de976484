// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/script/script_interface.h"

namespace kavel {

void InitScriptInterface() {
    Unbuilt("InitScriptInterface");
}

}  // namespace kavel
