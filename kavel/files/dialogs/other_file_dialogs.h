// File dialogs for several files, for other tools, and for kinds of files that the host names.
#pragma once

#include <string>
#include <vector>

#include "kavel/files/motions/motion_load_options.h"
#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

// All answer without a name when the user cancels. Paths are whole ones.

enum class MultiFileKind { AsBefore, MotionAndCapture, Motion, MotionAndFootsteps };
// The user may also say how they are loaded: without their figures and host objects.
std::vector<std::string> ShowMultiFileOpenDialog(MultiFileKind kind, int historyKind,
                                                 MotionLoadOptions& choices);

// A file's extension without a dot, and what its kind is called.
std::vector<std::string> ShowTypedMultiOpenDialog(const char* extension, const char* folder,
                                                  const char* description);
std::string ShowTypedOpenDialog(const char* extension, const char* folder, const char* description);

// Where a mixer's motion goes. withOption: the user also chooses between keys in every frame and those of the
// clips.
std::string ShowMixerMotionSaveDialog(HWND owner, bool withOption);

// Motion, footstep and capture files.
bool LoadCopyCollectionsDialog(KavMaster& rig);
bool SaveCopyCollectionDialog(KavMaster& rig);

}  // namespace kavel
