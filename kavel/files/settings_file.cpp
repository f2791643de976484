/*
 * Keeps the user's settings in an INI file. A table ties keys to the addresses of global
 * variables, and both writing and reading go through it; rotation choices, mixer and workbench
 * lines have their own code. On loading, ReadLine offers each line to one reader after another,
 * Correct limits some of the values, and a file that is too old has its capture settings reset and
 * is written anew. Everything uses the one SettingsStream, so it must be closed before it is
 * opened again.
 */
#include "kavel/files/settings_file.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kavel/copypaste/layer_display.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/io_processor.h"
#include "kavel/engine/rig/footstep_search.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/external_references.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/part_euler_settings.h"
#include "kavel/files/setting_lines.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mocap/capture_settings.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/snapshot_settings.h"
#include "kavel/workbench/workbench_settings.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/files/folders.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

constexpr int kNewestIniVersion = 40;
constexpr int kCaptureSettingsVersion = 30;  // older files hold none, or none that count
// MessageBoxesStatus has one letter for each.
constexpr std::size_t kMessageBoxes = 31;

// A new entry is written and read without further code. The start of a key matters:
// LoadCaptureSettings takes the entries that begin with "Mocap" and no others.
constexpr Setting kSettings[] = {
    {"IniVersionNumber", &filedSettings.IniVersionNumber},
    {"BoneBase", &displayOptions.BoneBase},
    {"BeforeTraj", &displayOptions.BeforeTraj},
    {"AfterTraj", &displayOptions.AfterTraj},
    {"SlidingAngle", &slidingFootSettings.SlidingAngle},
    {"SlidingDist", &slidingFootSettings.SlidingDist},
    {"ShowWholeTraj", &displayOptions.ShowWholeTraj},
    {"ShowTimeInPlayback", &displayOptions.ShowTimeInPlayback},
    {"LayerKeyHilite", &layerDisplay.keyHighlight},
    {"MessageBoxesStatus", &filedSettings.MessageBoxesStatus},
    {"FigureFile", &FigureFilePath},
    {"KneeKinematics", &filedSettings.KneeKinematics},
    {"MocapVariableDynamics", &captureSettings.MocapVariableDynamics},
    {"MocapUseLegIK", &captureSettings.MocapUseLegIK},
    {"MocapUseArmIK", &captureSettings.MocapUseArmIK},
    {"MocapHeightSmoothing", &captureSettings.MocapHeightSmoothing},
    {"MocapBodyHorzSmoothing", &captureSettings.MocapBodyHorzSmoothing},
    {"MocapBodyRotSmoothing", &captureSettings.MocapBodyRotSmoothing},
    {"MocapSpineSmoothing", &captureSettings.MocapSpineSmoothing},
    {"MocapHeadSmoothing", &captureSettings.MocapHeadSmoothing},
    {"ShowObsoleteFileMsg", &loadReports.ShowObsoleteFileMsg},
    {"FlipClassicThighs", &bodyMeshOptions.FlipClassicThighs},
    {"ZeroFootHeight", &motionLoadOptions.ZeroFootHeight},
    {"SaveSegment", &filedSettings.SaveSegment},
    {"BetaNeckLegacy", &fileReading.BetaNeckLegacy},
    {"SaveLinkedObjectsInSnapshot", &snapshotSettings.SaveLinkedObjectsInSnapshot},
    {"ShowDialogMissingMapsSave", &snapshotSettings.ShowDialogMissingMapsSave},
    {"ShowAllTracksInTV", &subAnimOptions.showAllTracksInTV},
    {"TakeSnapshot", &filedSettings.TakeSnapshot},
    {"SaveOutKavsParent", &rigParentSettings.SaveOutKavsParent},
    {"SaveOutKavsParentChildren", &rigParentSettings.SaveOutKavsParentChildren},
    {"UseTcbIkDefaults", &ikKeyDefaults.UseTcbIkDefaults},
    {"PlantedTension", &ikKeyDefaults.PlantedTension},
    {"PlantedContinuity", &ikKeyDefaults.PlantedContinuity},
    {"PlantedBias", &ikKeyDefaults.PlantedBias},
    {"SlidingTension", &ikKeyDefaults.SlidingTension},
    {"SlidingContinuity", &ikKeyDefaults.SlidingContinuity},
    {"SlidingBias", &ikKeyDefaults.SlidingBias},
    {"FreeTension", &ikKeyDefaults.FreeTension},
    {"FreeContinuity", &ikKeyDefaults.FreeContinuity},
    {"FreeBias", &ikKeyDefaults.FreeBias},
};
// Behind the rotations of the parts.
constexpr Setting kLastSetting = {"XRefMergeTransformSwitch",
                                  &externalReferenceSettings.XRefMergeTransformSwitch};
// Known by another name to former versions.
constexpr Setting kFormerSetting = {"FlipClasicThighs", &bodyMeshOptions.FlipClassicThighs};

std::string PathOfFile() {
    return GetCOREInterface()->Folder(Interface::FOLDER_PLUGIN_CONFIGURATION) + "/KAVEL.INI";
}

// Writing

void WriteEulerChoice(const PartEulerSettings::Choice& choice, const std::string& key, int id) {
    // Only values other than 0 are written. Part 4 with angles in order 2 gives the lines
    // "Euler=4" and "EulerOrder4=2".
    const std::string number = std::to_string(id);
    if (choice.isEuler) SettingsStream.WriteString(key + "=" + number);
    if (choice.order) SettingsStream.WriteString(key + "Order" + number + "=" + std::to_string(choice.order));
}

// The number of the part is the value in an "Euler" line, but the end of the key in an
// "EulerOrder" line. Each line sets one of the two values and passes -1 for the other, so their
// order in the file does not matter for a part.
bool ReadEulerChoice(const std::string& key, const std::string& value) {
    // The index comes from the file, so it is checked before it becomes an id; one out of range
    // becomes -1.
    const auto xtra = [](int index) { return index >= 0 && index < kMaxXtras ? XtraIndexToId(index) : -1; };
    const auto numberBehind = [&key](const std::string& name) {
        return ToSettingNumber(key.substr(name.size()));
    };
    const std::string orderKey = "EulerOrder", xtraOrderKey = "ExtraEulerOrder";
    if (IsSettingKey(key, "Euler"))
        SetPartEulerSettings(ToSettingNumber(value), 1, -1);
    else if (IsSettingKey(key, "ExtraEuler"))
        SetPartEulerSettings(xtra(ToSettingNumber(value)), 1, -1);
    else if (key.starts_with(orderKey))
        SetPartEulerSettings(numberBehind(orderKey), -1, ToSettingNumber(value));
    else if (key.starts_with(xtraOrderKey))
        SetPartEulerSettings(xtra(numberBehind(xtraOrderKey)), -1, ToSettingNumber(value));
    else
        return false;
    return true;
}

// The first reader that knows the key ends the search. The former name is read but not written, so
// the next save replaces it.
void ReadLine(const std::string& key, const std::string& value) {
    for (const Setting& setting : kSettings)
        if (ReadSetting(setting, key, value)) return;
    if (ReadSetting(kLastSetting, key, value) || ReadSetting(kFormerSetting, key, value)) return;
    if (ReadEulerChoice(key, value)) return;
    // Both readers expect the value with its equals sign in front, which ForEachLine has cut off.
    if (!ReadMixerSettingsLine(GetMixerMain(), key, "=" + value)) ReadWorkbenchSetting(key, "=" + value);
}

template <typename Take>
void ForEachLine(Take take) {
    for (std::string line; SettingsStream.ReadLine(&line);) {
        const std::size_t sign = line.find('=');
        // The first line without an equals sign ends the reading, and what follows it is ignored.
        if (sign == std::string::npos) break;
        // Split at the first sign only, so a value such as a path may contain others.
        take(line.substr(0, sign), line.substr(sign + 1));
    }
}

// What a file may hold, but nobody can use.
void Correct() {
    // This can only shorten: 40 letters become 31, but 20 stay 20.
    filedSettings.MessageBoxesStatus.resize(std::min(filedSettings.MessageBoxesStatus.size(), kMessageBoxes));
    for (int* frames : {&displayOptions.BeforeTraj, &displayOptions.AfterTraj})
        *frames = std::clamp(*frames, 0, kMostTrajectoryFrames);
    IKKeyDefaults& keys = ikKeyDefaults;
    // ReadSetting has already turned what is not finite into 0; clamp would let a NaN through.
    for (float* value : {&keys.PlantedTension, &keys.PlantedContinuity, &keys.PlantedBias,
                         &keys.SlidingTension, &keys.SlidingContinuity, &keys.SlidingBias, &keys.FreeTension,
                         &keys.FreeContinuity, &keys.FreeBias})
        *value = std::clamp(*value, 0.0f, 50.0f);
}

bool WriteSettings() {
    // std::to_string and strtof follow the program's locale, so writing and reading have to run
    // under the same one. Each function here that opens the file creates this object first.
    const TavoLocaleHandler plainNumbers;
    if (!SettingsStream.OpenForWrite(IOProcessor::Text, PathOfFile().c_str())) return false;
    // Set before the loop, which writes it through the pointer in the first entry of the table.
    filedSettings.IniVersionNumber = kNewestIniVersion;
    for (const Setting& setting : kSettings) WriteSetting(setting, SettingsStream);
    for (int id = 0; id < part::StandardCount; ++id)
        WriteEulerChoice(partEulerSettings.parts[id], "Euler", id);
    for (int i = 0; i < kMaxXtras; ++i) WriteEulerChoice(partEulerSettings.xtras[i], "ExtraEuler", i);
    WriteSetting(kLastSetting, SettingsStream);
    WriteMixerSettingsLines(GetMixerMain(), SettingsStream);
    WriteWorkbenchSettings(SettingsStream);
    // The single writes are not checked; the result of closing stands for the whole save.
    return SettingsStream.Close();
}

}  // namespace

bool SaveSettingsFile() {
    static bool isLossTold = false;  // it is tried again and again
    const bool isSaved = WriteSettings();
    // The flag is changed only when a save fails. The first failure is logged and later ones are
    // silent, even if a save succeeded in between.
    if (!isSaved && !std::exchange(isLossTold, true))
        GetCOREInterface()->Log(Interface::LOG_WARNING, false, LoadResourceCStr(text::Title).Data(), "%s",
                                LoadResourceText(text::SettingsNotSaved, PathOfFile()).c_str());
    return isSaved;
}

// Reads the capture settings again and leaves all others as they are. If the file cannot be
// opened, nothing changes.
void LoadCaptureSettings() {
    const TavoLocaleHandler plainNumbers;
    if (!SettingsStream.OpenForRead(IOProcessor::Text, PathOfFile().c_str())) return;
    ForEachLine([](const std::string& key, const std::string& value) {
        constexpr std::string_view kCaptures = "Mocap";
        for (const Setting& setting : kSettings)
            if (std::string_view(setting.key).starts_with(kCaptures)) ReadSetting(setting, key, value);
    });
    SettingsStream.Close();
}

void LoadSettingsFile() {
    const TavoLocaleHandler plainNumbers;
    // These defaults are set before the file is opened, so they hold without a file too, and a
    // line in the file replaces them.
    filedSettings.MessageBoxesStatus.assign(kMessageBoxes, 'n');
    if (FigureFilePath.empty()) FigureFilePath = GetCOREInterface()->Folder(Interface::FOLDER_FILE_DIALOGS);
    const std::string path = PathOfFile();
    if (!SettingsStream.OpenForRead(IOProcessor::Text, path.c_str())) {
        // Only a missing file is created. One that exists but cannot be opened is left alone, or
        // the user's settings would be overwritten with defaults.
        if (!DoesFileExist(path.c_str())) SaveSettingsFile();
        return;
    }
    // The file does not mention choices that are 0, so old ones would survive the reading if they
    // were not cleared. This waits until the file is open, so a failed load keeps them.
    partEulerSettings = {};
    ForEachLine(ReadLine);
    // Has to come before SaveSettingsFile below, which opens the same stream for writing.
    SettingsStream.Close();
    Correct();
    // With version 29 in the file, the capture settings just read are dropped and the file is
    // saved as version 40, so the next load returns here.
    if (filedSettings.IniVersionNumber >= kCaptureSettingsVersion) return;
    filedSettings.KneeKinematics = 1;
    captureSettings = {};
    SaveSettingsFile();
}

}  // namespace kavel
