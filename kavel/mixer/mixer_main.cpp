#include "kavel/mixer/mixer_main.h"

#include "kavel/mixer/reservoir.h"

namespace kavel {

MixerMain::MixerMain() = default;

MixerMain::~MixerMain() = default;

MixerMain& GetMixerMain() {
    static MixerMain mixer;
    return mixer;
}

void MixerMain::ResetSceneMixers(int) {
    GetReservoir().Clear();
}

}  // namespace kavel
