// The window that lists the files that clips came from, each with the sources made from it: those of rigs, or
// those of host objects. Its commands are undo steps of the mixer editor.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "kavel/files/motions/motion_file_info.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/windows/controls.h"

namespace kavel {

// A file, or one of its sources, which then stand below it.
struct ReservoirRow {
    SourceFile* file = nullptr;
    BaseRsvrClip* source = nullptr;  // null in the row of a file
    RsvrFileGroup* motions = nullptr;
    TavoRsvrFileGroup* tavoClips = nullptr;  // one of these two holds the source

    bool IsSelected() const { return source ? source->selected : file->selected; }
};

class ReservoirWindow {
  public:
    void Open(HWND parent);
    void Close(bool post);  // post: once the present message is done with
    void Refresh();
    bool IsOpen() const { return window != nullptr; }

    std::vector<ReservoirRow> Rows() const;  // as the list shows them
    void ReadSelection();                    // into files and sources

    // Shown only while a command of this window reads files.
    void SetStatusText(const std::string& text);

    HWND window = nullptr;

  private:
    friend LRESULT ReservoirWindowProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);
    friend class ReadingFromWindow;

    void SetUp(HWND dialog);
    void Forget();
    void Layout();
    void ToggleExpanded();
    void FillList();
    void UpdateToolbar();
    void UpdateInfo();
    void ShowPreview(const AssetUser& file);
    void ClearPreview();
    void RenameSource(int row, const std::string& name);
    bool OnNotify(const NMHDR& notification);
    bool OnCommand(int id, int notification);
    bool RunCommand(int id);  // false: none of the toolbar's

    bool showsRigs = true;  // else host objects
    bool expanded = true;
    bool isReading = false;
    bool isFilling = false;
    MotionFileInfo info;  // of the file that is described
};
ReservoirWindow& GetReservoirWindow();

// While it lives the window's status line tells what is read.
class ReadingFromWindow {
  public:
    ReadingFromWindow() { GetReservoirWindow().isReading = true; }
    ~ReadingFromWindow();
    ReadingFromWindow(const ReadingFromWindow&) = delete;
    ReadingFromWindow& operator=(const ReadingFromWindow&) = delete;

  private:
    WaitCursor wait;
};

// The lines that describe what is selected.
std::vector<std::string> DescribeMotions(const RsvrFileGroup& group, const RsvrClip* source);
std::vector<std::string> DescribeTavoClips(const TavoRsvrFileGroup& group, const BaseRsvrClip* source);

// The toolbar's commands on the rows. False: nothing changed.
struct ReservoirCommand {
    int id;
    int tooltip;
    int undoText;
    bool (*run)(ReservoirWindow& window, bool rigs);
};
std::span<const ReservoirCommand> ReservoirCommands();  // in the order of the buttons
bool HasUnusedSources(bool rigs);
bool SaveSources(ReservoirWindow& window);  // asks which ones, and where

// Clips from files. False: nothing came of it.
void OpenReservoirWindow(MixerMain& editor);
void RefreshReservoirWindow(MixerMain& editor);
void CloseReservoirWindow(MixerMain& editor, bool post);

}  // namespace kavel
