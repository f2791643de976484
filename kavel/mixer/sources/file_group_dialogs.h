// Dialogs that show or choose files of the reservoir.
#pragma once

#include <vector>

#include "kavel/mixer/window/mixer_main.h"
#include "platform/windows/handles.h"

namespace kavel {

struct ClipReplacement;
struct RsvrFileGroup;
struct SourceFile;

// One file, and what happens to the clips that get it. Null without a choice.
SourceFile* ChooseFileGroup(HWND owner, bool rigs, ClipReplacement& replacement);

// Several ones, of rigs or of host objects.
std::vector<SourceFile*> ChooseFileGroups(HWND owner, bool rigs);

void ShowMissingMotionFiles(MixerMain& editor, BaseMixer& mixer);  // the user may say where they are

}  // namespace kavel
