#include "platform/host/panels/param_dialog.h"

const std::vector<IParamMap2*>& OpenParamMaps() {
    static auto* maps = new std::vector<IParamMap2*>;  // asked to the very end
    return *maps;
}
