// Rigs that a scene takes from another one.
#pragma once

namespace kavel {

struct ExternalReferenceSettings {
    int XRefMergeTransformSwitch = 0;  // 1: takes the motion along where the host says not to, and vice versa
};
inline ExternalReferenceSettings externalReferenceSettings;

}  // namespace kavel
