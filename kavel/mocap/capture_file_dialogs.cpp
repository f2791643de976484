/*
 * Asks the user for the files that go with captures, then writes them, reads them or only notes
 * their path in the settings of MocapImport. A Kind tells what sets one sort of file apart, and a
 * Dialog built from it sets up the file dialogs for one use and puts the motion filter back at the
 * end. Each function chooses a file, works on Path() if there is work to do, and calls Remember()
 * last. A cancelled or failed attempt therefore leaves the remembered path as it was.
 */
#include "kavel/mocap/capture_file_dialogs.h"

#include <cstring>
#include <string>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/resources.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/mocap/talent_pose.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

using FileName = char[256];
struct Kind {
    const char* extension;
    const char* defaultName;
    int filterText;
    const char* suffix;
    // The path in the settings that belongs to this kind. The dialog starts from it, and
    // Remember() writes to it.
    FileName MocapSettings::*current;
};
constexpr Kind TALENT_POSE = {"cal", "POSE", text::TalentPoses, " (*.CAL)",
                              &MocapSettings::talentPoseAdjFile};
constexpr Kind TALENT_FIGURE = {"fig", "FIGURE", text::TalentFigures, " (*.FIG)",
                                &MocapSettings::talentFigStrucFile};
constexpr Kind PARAMETERS = {"moc", "MOCAP", text::ConversionSettings, " (*.MOC)",
                             &MocapSettings::mocapParameterFile};
constexpr Kind MARKER_NAMES = {"mnm", "", text::NameFiles, " (*.MNM)", &MocapSettings::markerNameFile};
constexpr Kind JOINT_NAMES = {"mnm", "", text::NameFiles, " (*.MNM)", &MocapSettings::jointNameFile};

// The dialog of one kind of file, for one use.
class Dialog {
  public:
    Dialog(MocapImport& import, const Kind& kind, unsigned flags)
        : kind(kind), current(import.*kind.current) {
        // For talent poses this pairs the resource's text, with " (*.CAL)" behind it, with the
        // pattern "*.cal".
        filter.Append((std::string(LoadResourceCStr(kind.filterText).Data()) + kind.suffix).c_str(),
                      ("*." + std::string(kind.extension)).c_str());
        PrepareFileDialog(folders_panel::Dialog, HistoryHookProc, flags);
        dialogs.ShowFilter(filter, false);
        InitFileHistoryList(CaptureHistory);
    }
    // The filter was set on dialogs that outlive this object, so it must be put back on every way
    // out, a cancel included.
    ~Dialog() { dialogs.ShowFilter(dialogs.MotionAndStepFilter, false); }
    Dialog(const Dialog&) = delete;
    Dialog& operator=(const Dialog&) = delete;

    // False when the user cancels, or keeps the file that there is.
    bool ChooseFileToWrite() {
        // Without a usable name from last time the kind's default is offered, such as "POSE" for
        // talent poses.
        const std::string name = BareFileName(current);
        // The namespace must be spelled out: inside the class the plain name finds this method,
        // not the free function.
        return kavel::ChooseFileToWrite(name.empty() || name == "*" ? kind.defaultName : name,
                                        kind.extension) &&
               HasRoom();
    }
    bool ChooseFileToRead() {
        // A remembered file that has since gone is not offered; the dialog then starts with "*".
        return kavel::ChooseFileToRead(FileExists(current) ? BareFileName(current) : "*", kind.extension) &&
               HasRoom();
    }

    const char* Path() const { return dialogs.CurrentFilePath; }
    // The next dialog starts from there.
    void Remember() {
        CopyText(current, sizeof current, Path());
        SplitDialogFileName(false);
    }

  private:
    // The settings hold shorter paths than the dialogs.
    bool HasRoom() const {
        // The closing null needs a place too: of the 256 characters a path may take 255, and one
        // of 256 is refused. Here sizeof gives the size of the array, because current is a
        // reference to it and not a pointer.
        const bool hasRoom = std::strlen(Path()) < sizeof current;
        if (!hasRoom) ReportFileError(Path());
        return hasRoom;
    }

    FileDialogs& dialogs = GetFileDialogs();
    const Kind& kind;
    // Refers into the import that was passed in, so Remember() changes the settings themselves.
    FileName& current;
    FilterList filter;
};

// Takes any writer that gets the path and answers nonzero on success. A failed write is reported
// with its path and not remembered.
template <typename Write>
bool Save(MocapImport& import, const Kind& kind, Write write) {
    Dialog dialog(import, kind, SAVE_FLAGS);
    if (!dialog.ChooseFileToWrite()) return false;
    if (!write(dialog.Path())) {
        ReportFileError(dialog.Path());
        return false;
    }
    dialog.Remember();
    return true;
}

// What conversion reads later.
bool Choose(MocapImport& import, const Kind& kind, int& changed) {
    Dialog dialog(import, kind, OPEN_FLAGS);
    changed = 1;
    if (!dialog.ChooseFileToRead()) return false;
    dialog.Remember();
    return true;
}

}  // namespace

bool SaveTalentPoseFileWithDialog(MocapImport& import) {
    return Save(import, TALENT_POSE, [&](const char* path) { return WriteTalentPoseFile(import, path); });
}

bool SaveTalentFigureFileWithDialog(MocapImport& import, KavMaster& rig) {
    return Save(import, TALENT_FIGURE, [&](const char* path) { return WriteTalentFigureFile(rig, path); });
}

bool SaveMocapParametersWithDialog(MocapImport& import) {
    return Save(import, PARAMETERS, [&](const char* path) { return SaveMocapParameterFile(import, path); });
}

bool LoadMocapParametersWithDialog(MocapImport& import) {
    Dialog dialog(import, PARAMETERS, OPEN_FLAGS);
    if (!dialog.ChooseFileToRead()) return false;
    // Unlike the talent files, the parameters are read at once. Remember() waits for that, so a
    // damaged file does not become the one offered next time.
    if (!LoadMocapParameterFile(import, dialog.Path())) {
        ShowResourceMessage(text::FileDamaged, 0);
        return false;
    }
    dialog.Remember();
    return true;
}

bool ChooseTalentPoseFile(MocapImport& import) {
    return Choose(import, TALENT_POSE, import.talentPoseChanged);
}

bool ChooseTalentFigureFile(MocapImport& import) {
    return Choose(import, TALENT_FIGURE, import.talentFigureChanged);
}

bool ChooseNameFile(MocapImport& import, NameFile names) {
    const bool isOfJoints = names == NameFile::Joints;
    Dialog dialog(import, isOfJoints ? JOINT_NAMES : MARKER_NAMES, OPEN_FLAGS);
    if (!dialog.ChooseFileToRead()) return false;
    int& isLoaded = isOfJoints ? import.jointNamesLoaded : import.markerNamesLoaded;
    // The answer goes straight into the import's flag. After a damaged file the names count as not
    // loaded, while the choice to use a name file and the remembered path stay as they were.
    isLoaded = isOfJoints ? ReadJointNameFile(dialog.Path()) : ReadMarkerNameFile(dialog.Path());
    if (!isLoaded) {
        ShowResourceMessage(text::FileDamaged, 0);
        return false;
    }
    (isOfJoints ? import.useJointNameFile : import.useMarkerNameFile) = 1;
    dialog.Remember();
    return true;
}

}  // namespace kavel
