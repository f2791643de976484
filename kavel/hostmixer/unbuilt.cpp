// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/hostmixer/host_mixers.h"

namespace kavel {

void RebuildHostMixerNodes(ClipAssociation&, const std::string&, const INodeTab&, bool) {
    Unbuilt("MixerMain::RebuildHostMixerNodes");
}

void EnumerateHostClipFiles(AssetEnumCallback&, unsigned) {
    Unbuilt("EnumerateHostClipFiles");
}

}  // namespace kavel
