// Dialogs that choose the motion files of clips, and the writing of sources to new ones. Paths are whole
// ones; an empty one means that the user cancelled, or that nothing could be written.
#pragma once

#include <string>
#include <vector>

#include "kavel/files/motions/motion_load_options.h"
#include "platform/host/files/assets.h"
#include "platform/windows/handles.h"

namespace kavel {

class HostObjectAnims;
struct ClipLoadOptions;
struct RsvrClip;
struct RsvrFileGroup;
struct SkeletonRecord;

AssetUser ClipFile(const std::string& path);

// Opens motions for clips. These take neither the file's figure nor its host objects.
class ClipMotionDialog {
  public:
    std::string ChooseFile(const std::string& present);
    std::vector<std::string> ChooseFiles();
    ClipLoadOptions Chosen() const;  // how they are read

  private:
    MotionLoadOptions choices = {
        .ZeroFootHeight = motionLoadOptions.ZeroFootHeight, .LoadHostObjects = 0, .LoadControllers = 0};
};

std::vector<std::string> ChooseTavoFiles(bool several, const std::string& folder);  // of host objects
std::string ChooseFileToSave(HWND owner, const std::string& proposal);
std::string NewFileBeside(const std::string& file, const std::string& name);  // in its folder, numbered

// False: the user was told.
bool WriteClipMotion(SkeletonRecord& motion, const std::string& path, HostObjectAnims* extraTracks = nullptr);
// The source's motion goes to a new file, or without a source a copy of the group's file.
std::string SaveSourceWithDialog(RsvrFileGroup& group, RsvrClip* source);

}  // namespace kavel
