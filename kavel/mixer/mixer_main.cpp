#include "kavel/mixer/mixer_main.h"

namespace kavel {

MixerMain& GetMixerMain() {
    static MixerMain mixer;
    return mixer;
}

}  // namespace kavel
