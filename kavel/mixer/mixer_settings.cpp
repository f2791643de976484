// What the mixer keeps in the settings file.
#include "kavel/files/setting_lines.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/window/mixer_main.h"

namespace kavel {
namespace {

// One table serves both directions. The names are the keys in the settings file, so a renamed
// entry no longer finds lines written under its old name. Lines are written in this order but
// matched by name, so their order does not matter when reading.
constexpr Setting kSettings[] = {
    {"MXR_ShowTgRangebars", &mixerOptions.showTgRangebars},
    {"MXR_ShowWgtCurves", &mixerOptions.showWgtCurves},
    {"MXR_ShowTimeWarps", &mixerOptions.showTimeWarps},
    {"MXR_ShowClipBounds", &mixerOptions.showClipBounds},
    {"MXR_ShowGlobal", &mixerOptions.showGlobal},
    {"MXR_ShowClipNames", &mixerOptions.showClipNames},
    {"MXR_ShowClipScale", &mixerOptions.showClipScale},
    {"MXR_ShowTransStart", &mixerOptions.showTransStart},
    {"MXR_ShowTransEnd", &mixerOptions.showTransEnd},
    {"MXR_ShowBalance", &mixerOptions.showBalance},
    {"MXR_MaxKneeAngle", &mixdownOptions.maxKneeAngle},
    {"MXR_ContinuityRange", &mixdownOptions.continuityRange},
    {"MXR_FilterHyperExtLegs", &mixdownOptions.filterHyperExtLegs},
    {"MXR_KeyPerFrame", &mixdownOptions.keyPerFrame},
    {"MXR_PreserveIK", &mixdownOptions.preserveIK},
    {"MXR_ShowMixdownOpts", &mixdownOptions.showMixdownOpts},
    {"MXR_ShowAutoFixClipMapsDlg", &clipMapOptions.showAutoFixClipMapsDlg},
    {"MXR_AutoFixClipMaps", &clipMapOptions.autoFixClipMaps},
};

}  // namespace

void WriteMixerSettingsLines(MixerMain&, IOProcessor& stream) {
    for (const Setting& setting : kSettings) WriteSetting(setting, stream);
}

// Offers the line to one entry after another until one takes it; false means that none did. The
// first character of value is dropped, so " 35" is parsed as "35". There must be at least that one
// character, as substr(1) throws on an empty string.
bool ReadMixerSettingsLine(MixerMain&, const std::string& name, const std::string& value) {
    for (const Setting& setting : kSettings)
        if (ReadSetting(setting, name, value.substr(1))) return true;
    return false;
}

}  // namespace kavel
