// The mixer editor, which shows the mixers of several rigs.
#pragma once

#include <string>

class AssetEnumCallback;
class ILoad;
class ISave;
enum IOResult : int;

namespace kavel {

class BaseMixer;
class HostObjectAnims;
class IOProcessor;
class KavMaster;
class Mixer;

class MixerMain {
  public:
    void ResetOptions();  // and reads the settings file, whose lines win

    void PutMixMainRest(int flags);  // undo of what the editor shows

    void UpdateLayout(bool moveChildren);
    void UpdateToolbar();
    void UpdateModeMenu();
    void InvalidateTrackPane();
    void FitViewToRange();
    void CloseMixerWindow(bool post);
    void CloseDialogs(bool post);  // selection, transitions, reservoir

    // Which rigs it shows.
    void AddKavelToDisplay(KavMaster& master);
    void RemoveKavelFromDisplay(KavMaster& master);
    void ClearDisplayedKavs();
    void MarkDisplayedKavels();  // in the rigs, before the scene is saved
    int RenumberDisplayedKavels();
    void ResetSceneMixers(int flag);  // empties the reservoir and the mixers of host objects

    void ShowMissingMotionFiles(BaseMixer& mixer);  // the user may say where they are

    // Objects that came with a clip's file join the scene.
    void MergeHostObjectsFromMotionFile(KavMaster& master, const HostObjectAnims& source);
};

MixerMain& GetMixerMain();  // made on first use

void RegisterKavelWithMixer(KavMaster& master);

// A rig's mixer in the scene, with the rig's own chunks. Reading takes the chunk that is open; false: it is
// none of the mixer's. What the editor shows lies in one chunk, which the rig opens.
void SaveMixerToScene(Mixer& mixer, ISave& save);
bool LoadMixerChunk(Mixer& mixer, ILoad& load);
void SaveMixerDisplaySettings(ISave& save);
void LoadMixerDisplaySettings(ILoad& load);

// Its lines of the settings file. A value begins with its "="; false: the name is none of the editor's.
void WriteMixerSettingsLines(MixerMain& editor, IOProcessor& stream);
bool ReadMixerSettingsLine(MixerMain& editor, const std::string& name, const std::string& value);

// The named clip selections, which the reservoir's holder saves with the scene, and the files that clips came
// from.
IOResult SaveNamedSelections(ISave* save);
IOResult LoadNamedSelections(ILoad* load);
void EnumerateReservoirFiles(AssetEnumCallback& callback, unsigned flags);

}  // namespace kavel
