// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/hostmixer/host_mixers.h"

namespace kavel {

void EnumerateHostClipFiles(AssetEnumCallback&, unsigned) {
    Unbuilt("EnumerateHostClipFiles");
}

}  // namespace kavel
