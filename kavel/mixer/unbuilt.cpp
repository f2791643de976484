// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/mixer/clip_replacement.h"
#include "kavel/mixer/mix_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/reservoir.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

// The editor.

void MixerMain::MergeHostObjectsFromMotionFile(KavMaster&, const HostObjectAnims&) {
    Unbuilt("MixerMain::MergeHostObjectsFromMotionFile");
}

}  // namespace kavel
