// The mixer editor, which shows the mixers of several rigs.
#pragma once

#include <string>
#include <vector>

#include "kavel/mixer/window/mixer_main_state.h"
#include "kavel/mixer/window/named_selections.h"
#include "kavel/mixer/window/offscreen_buffer.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"

class AssetEnumCallback;
class ILoad;
class ISave;
enum IOResult : int;

namespace kavel {

class IOProcessor;
class KavMaster;
class Mixer;
struct RsvrClip;
struct CurvePlace;

// The one editor. Its window shows the mixers of the displayed rigs, then those of host objects. What it does
// to a mix is one undo step.
class MixerMain : public TimeChangeCallback, public EventUser {
  public:
    MixerMain();
    ~MixerMain() override;
    MixerMain(const MixerMain&) = delete;
    MixerMain& operator=(const MixerMain&) = delete;

    void TimeChanged(int t) override;
    void Notify() override;  // the Delete key

    // ---- What it shows
    int NumMixers() const;
    BaseMixer* GetMixer(int i) const;  // in the window's order
    int IndexOfMixer(const BaseMixer& mixer) const;
    template <class Action>
    void ForEachMixer(Action action) const {
        for (int i = 0; i < NumMixers(); ++i)
            if (BaseMixer* mixer = GetMixer(i)) action(*mixer);
    }

    MixerWindows windows;
    MixerView view;
    EditorTools tools;
    EditorHit hit;
    EditorDrag drag;
    NamedSelections namedSelections;
    std::vector<KavMaster*> displayedKavs;
    bool selectionChanged = true;           // the named selections don't know yet
    bool busy = false;                      // a long command runs
    BaseMixer* mixdownMenuMixer = nullptr;  // whose mixdown bar has its menu open: commands mean this one
    OffscreenBuffer rulerBuffer, trackPaneBuffer, leftPaneBuffer, rightPaneBuffer;

    int splitterX = 0;  // where its line was drawn last
};

MixerMain& GetMixerMain();  // made on first use

// Dialog procedures of the panes. The editor is their parameter, then the window's user value.
LRESULT TrackPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT LeftPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT RightPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);

void RegisterMixerView();          // that the viewports' menu offers; once
RECT GetViewPanelUpperHalfRect();  // on the screen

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

void ResetOptions(MixerMain& editor);  // and reads the settings file, whose lines win

// The window.
void InvalidateTrackPane(MixerMain& editor);
void InvalidateRuler(MixerMain& editor);
void InvalidateSidePanes(MixerMain& editor);  // names and weights

}  // namespace kavel
