// Clips get other sources. The user says which clips besides the selected ones, and what becomes of their
// times.
#pragma once

#include <string>
#include <vector>

#include "kavel/mixer/window/mixer_main.h"
#include "platform/host/files/assets.h"
#include "platform/windows/handles.h"

namespace kavel {

class BaseMixer;
class MXclip;
class MixerMain;
struct ClipLoadOptions;
struct EditorPlace;
struct SourceFile;

enum ReplaceScope {
    ClipAlone = 1,
    ClipsOfSource,  // all that play the same source
    ClipsOfFile     // also those that play the same file on other figures
};
enum ReplaceLength {
    KeepClipLength = 1,  // the whole source, scaled
    TakeSourceLength,
    CutToClipLength  // what is longer than the clip was is trimmed
};

struct ClipReplacement {
    int scope = ClipAlone;
    int length = KeepClipLength;
    int resetWeights = 1;
    int dropTimeWarps = 1;
};
inline ClipReplacement clipReplacement;  // of all dialogs; kept also when one is cancelled

// The radio buttons and check boxes that several dialogs have. False: the control is none of them.
void ShowReplacement(HWND dialog, const ClipReplacement& replacement);
bool ChangeReplacement(HWND dialog, ClipReplacement& replacement, int control);

// False when there is no such motion for the clip's rig.
bool ApplyFileToClip(BaseMixer& mixer, MXclip& clip, int scope, const AssetUser& file,
                     const ClipLoadOptions& options);
bool ReplaceSelectedClipSources(MixerMain& editor, int scope, const AssetUser& file,
                                const ClipLoadOptions& options);

// Afterwards: their times, weights and warps become as the user chose.
void FitSelectedClips(MixerMain& editor);

// Before a file is written that other clips play too. False: the user doesn't want that.
bool MayChangeFileOfOtherClips(int scope, const std::string& path, HWND owner);

// Of host objects.
bool AddTavoClipFilesToTrack(const EditorPlace& place);
bool AddReservoirTavoClipsToTrack(const EditorPlace& place, const std::vector<SourceFile*>& files);
bool ReplaceSelectedTavoClipSources(MixerMain& editor, int scope, const AssetUser& file);

// Clips from files. False: nothing came of it.
bool ReplaceClipSourcesWithFile(MixerMain& editor);
bool ReplaceClipSourcesFromReservoir(MixerMain& editor);

}  // namespace kavel
