// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/footsteps/creation_pages.h"

namespace kavel {

LRESULT MultipleFootstepsDlgProc(HWND, unsigned, WPARAM, LPARAM) {
    Unbuilt("MultipleFootstepsDlgProc");
    return 0;
}

}  // namespace kavel
