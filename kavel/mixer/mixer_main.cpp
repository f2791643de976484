#include "kavel/mixer/mixer_main.h"

namespace kavel {

MixerMain::MixerMain() = default;

MixerMain::~MixerMain() = default;

MixerMain& GetMixerMain() {
    static MixerMain mixer;
    return mixer;
}

}  // namespace kavel
