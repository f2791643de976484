// The mixer editor, which shows the mixers of several rigs.
#pragma once

class AssetEnumCallback;
class ILoad;
class ISave;
enum IOResult : int;

namespace kavel {

class KavMaster;

class MixerMain {
  public:
    void ResetOptions();  // and reads the settings file, whose lines win

    void UpdateLayout(bool moveChildren);
    void InvalidateTrackPane();
    void FitViewToRange();
    void CloseMixerWindow(bool post);
    void CloseDialogs(bool post);  // selection, transitions, reservoir

    // Which rigs it shows.
    void RemoveKavelFromDisplay(KavMaster& master);
    void ClearDisplayedKavs();
    void MarkDisplayedKavels();  // in the rigs, before the scene is saved
    int RenumberDisplayedKavels();
    void ResetSceneMixers(int flag);  // empties the reservoir and the mixers of host objects
};

MixerMain& GetMixerMain();  // made on first use

void RegisterKavelWithMixer(KavMaster& master);

// The named clip selections, which the reservoir's holder saves with the scene, and the files that clips came
// from.
IOResult SaveNamedSelections(ISave* save);
IOResult LoadNamedSelections(ILoad* load);
void EnumerateReservoirFiles(AssetEnumCallback& callback, unsigned flags);

}  // namespace kavel
