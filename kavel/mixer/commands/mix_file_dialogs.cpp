/*
 * Lets the user choose a mix file, then writes a mixer to it or reads one from it. A MixFileDialog
 * lives for one command: it puts its own filter into the shared file dialogs, takes the chosen
 * path from them and puts the former kind of filter back when it goes. The last name is static, so
 * saving and loading propose the same one. Loading is an undo step, cancelled when the file can't
 * be read.
 */
#include <string>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/resources.h"
#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/commands/mix_file_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"

namespace kavel {
namespace {

constexpr const char* kExtension = "mix";

// One use of the file dialog. The name of the last file is proposed again.
class MixFileDialog {
  public:
    explicit MixFileDialog(unsigned flags) {
        filter.Append((std::string(LoadResourceCStr(text::MixFiles).Data()) + " (*.MIX)").c_str(), "*.mix");
        PrepareFileDialog(folders_panel::Dialog, HistoryHookProc, flags);
        dialogs.ShowFilter(filter, false);
        InitFileHistoryList(MixerHistory);
    }
    ~MixFileDialog() { dialogs.ShowFilter(dialogs.MotionAndStepFilter, false); }
    MixFileDialog(const MixFileDialog&) = delete;
    MixFileDialog& operator=(const MixFileDialog&) = delete;

    bool ChooseFileToWrite() { return kavel::ChooseFileToWrite(lastName, kExtension); }
    bool ChooseFileToRead() {
        // The last name is proposed only while its file still exists; otherwise the dialog starts
        // with "*".
        return kavel::ChooseFileToRead(FileExists(lastPath) ? lastName : "*", kExtension);
    }
    const char* Path() const { return dialogs.CurrentFilePath; }
    void Remember() {
        // Reads the path from the shared dialogs, so it must be called before another file dialog
        // changes it.
        lastPath = Path();
        lastName = BareFileName(lastPath);
        SplitDialogFileName(false);
    }

  private:
    static inline std::string lastName = "*", lastPath;
    FileDialogs& dialogs = GetFileDialogs();
    FilterList filter;
};

}  // namespace

bool SaveMixFileWithDialog(BaseMixer& mixer) {
    MixFileDialog dialog(SAVE_FLAGS);
    if (!dialog.ChooseFileToWrite()) return false;
    bool isWritten = false;
    {
        const WaitCursor wait;
        isWritten = mixer.SaveMixFile(dialog.Path()) != 0;
    }
    if (!isWritten) {
        ReportFileError(dialog.Path());
        return false;
    }
    // Reached only after a successful write, so a failed one leaves the former proposal.
    dialog.Remember();
    return true;
}

bool LoadMixFileWithDialog(BaseMixer& mixer) {
    MixFileDialog dialog(OPEN_FLAGS);
    if (!dialog.ChooseFileToRead()) return false;
    bool isRead = false;
    {
        // The block closes the undo step, accepted or cancelled, before a message can appear.
        EditorStep step(GetMixerMain(), text::LoadFile, UndoSources);
        const WaitCursor wait;
        // The mode is changed inside the step and before reading; a mixer of another kind has none
        // to set.
        if (auto* rig = dynamic_cast<Mixer*>(&mixer)) rig->SetMode(Mixer::RawMix);
        isRead = mixer.LoadMixFile(dialog.Path(), AskUser) != 0;
        if (!isRead) step.Cancel();
    }
    // Unlike in saving, the name is remembered even when reading failed.
    dialog.Remember();
    if (!isRead) ShowResourceMessage(text::FileDamaged, 0);
    return isRead;
}

void LoadMixWithDialog(KavMaster& master) {
    // The rig must have a mixer; it isn't checked here.
    LoadMixFileWithDialog(*master.sources.mixer);
}

void SaveMixWithDialog(KavMaster& master) {
    SaveMixFileWithDialog(*master.sources.mixer);
}

}  // namespace kavel
