// The options and the window of the mixer editor, as scripts and other plug-ins reach them. Mixers hand on to
// it what they are asked about these.
#pragma once

#include "kavel/mixer/mixer_options.h"

namespace kavel {

// Declared without its definition, which is enough for the pointers below.
class IKavMaster;

// Has no data of its own, so it matters little which object is used: the state lies in
// mixerOptions and in the editor. A setter stores the number as it comes, so 2 reads back as 2,
// while the painting just asks whether it is zero.
class MixerManager {
  public:
    int GetSnapFrames() { return mixerOptions.snapFrames; }
    // Passes the field itself, so that SetOption can write it and then refresh the window. Writing
    // to mixerOptions directly would leave the window as it was.
    void SetSnapFrames(int on) { SetOption(mixerOptions.snapFrames, on); }
    int GetShowTgRangebars() { return mixerOptions.showTgRangebars; }
    // When this is off, minimized trackgroups still show their range bars.
    void SetShowTgRangebars(int on) { SetOption(mixerOptions.showTgRangebars, on); }
    int GetShowWgtCurves() { return mixerOptions.showWgtCurves; }
    void SetShowWgtCurves(int on) { SetOption(mixerOptions.showWgtCurves, on); }
    int GetShowTimeWarps() { return mixerOptions.showTimeWarps; }
    void SetShowTimeWarps(int on) { SetOption(mixerOptions.showTimeWarps, on); }
    int GetShowClipBounds() { return mixerOptions.showClipBounds; }
    void SetShowClipBounds(int on) { SetOption(mixerOptions.showClipBounds, on); }
    int GetShowGlobal() { return mixerOptions.showGlobal; }
    void SetShowGlobal(int on) { SetOption(mixerOptions.showGlobal, on); }
    int GetShowClipNames() { return mixerOptions.showClipNames; }
    void SetShowClipNames(int on) { SetOption(mixerOptions.showClipNames, on); }
    int GetShowClipScale() { return mixerOptions.showClipScale; }
    void SetShowClipScale(int on) { SetOption(mixerOptions.showClipScale, on); }
    int GetShowTransStart() { return mixerOptions.showTransStart; }
    void SetShowTransStart(int on) { SetOption(mixerOptions.showTransStart, on); }
    int GetShowTransEnd() { return mixerOptions.showTransEnd; }
    void SetShowTransEnd(int on) { SetOption(mixerOptions.showTransEnd, on); }
    int GetShowBalance() { return mixerOptions.showBalance; }
    // Concerns mixers for which IsTavoMixer is false; the others have no balance row in any pane,
    // whatever is set here.
    void SetShowBalance(int on) { SetOption(mixerOptions.showBalance, on); }
    int GetSnapToClips() { return mixerOptions.snapToClips; }
    void SetSnapToClips(int on) { SetOption(mixerOptions.snapToClips, on); }
    int GetLockTransitions() { return mixerOptions.lockTransitions; }
    void SetLockTransitions(int on) { SetOption(mixerOptions.lockTransitions, on); }
    void SetOption(int& option, int on);  // one of mixerOptions; the window shows it

    void SetAnimationRange();  // to that of the mixes on show
    void ZoomExtents();
    void UpdateDisplay();
    void AddKavelToMixerDisplay(IKavMaster* master);
    void RemoveKavelFromMixerDisplay(IKavMaster* master);
    void ShowMixer();
    void HideMixer();
    void ToggleMixer();
};
// Being inline, it is one and the same object in every source file that includes this header.
inline MixerManager TheMixerManager;

}  // namespace kavel
