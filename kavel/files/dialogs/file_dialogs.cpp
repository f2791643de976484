/*
 * Runs the program's file dialogs on one shared record with its path buffers, filters and folder
 * history. Before a dialog, a filter is chosen, the record filled, the history loaded and a name
 * proposed; afterwards the extension is completed or checked and the path split into the name and
 * folder from which the next dialog starts. The record holds bare pointers into this shared state,
 * so it must be filled again or repointed after the folder string changes. The small messages
 * about unusable, wrongly named or existing files are here too.
 */
#include "kavel/files/dialogs/file_dialogs.h"

#include <algorithm>
#include <array>
#include <cctype>

#include "kavel/files/load_reports.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

struct FileKind {
    FileKindCode code;
    const char* extension;
    int nameText;    // in the message about other extensions
    int filterText;  // description in a filter
    const char* suffix;
};
constexpr FileKind KINDS[] = {
    {FileKindCode::Figure, "fig", text::FigureFileWanted, text::FigureFile, " (*.FIG)"},
    {FileKindCode::Footsteps, "stp", text::FootstepFileWanted, text::FootstepFile, " (*.STP)"},
    {FileKindCode::Motion, "kav", text::MotionFileWanted, text::MotionFile, " (*.KAV)"},
    {FileKindCode::Bvh, "bvh", text::BvhFileWanted, text::BvhFile, " (*.BVH)"},
    {FileKindCode::Markers, "qmr", text::MarkerFileWanted, text::MarkerFile, " (*.QMR)"},
    {FileKindCode::Copies, "cpy", text::CopyFileWanted, text::CopyFile, " (*.CPY)"},
};

// The search ends one row early, so a code that is not in the table, such as Unknown, yields the
// last row, Copies, and the result can always be dereferenced.
const FileKind& KindOf(FileKindCode code) {
    return *std::find_if(std::begin(KINDS), std::end(KINDS) - 1,
                         [code](const FileKind& kind) { return kind.code == code; });
}

// The order of the codes becomes the order in the dialog's filter box, and so the meaning of
// nFilterIndex.
void AppendKinds(FilterList& filter, std::initializer_list<FileKindCode> codes) {
    for (FileKindCode code : codes) {
        const FileKind& kind = KindOf(code);
        filter.Append((GetText(kind.filterText) + kind.suffix).c_str(),
                      (std::string("*.") + kind.extension).c_str());
    }
}

size_t NameStart(const std::string& path) {
    // rfind gives npos when there is no slash, and adding 1 wraps it to 0. "C:/figs/walk.fig"
    // gives 8.
    return PathWithSlashes(path).rfind('/') + 1;  // 0 without a folder
}

// The path up to its last dot, and what follows it. Without a dot in the name the second is empty.
struct SplitPath {
    explicit SplitPath(const std::string& path) {
        const size_t dot = path.rfind('.');
        // A dot in a folder name does not count: in "a.b/walk" the dot is at 1 but the name starts
        // at 4, so the whole path is the stem.
        hasDot = dot != std::string::npos && dot >= NameStart(path);
        stem = hasDot ? path.substr(0, dot) : path;
        if (hasDot) extension = path.substr(dot + 1);
    }
    std::string stem, extension;
    bool hasDot;
};

bool SetPath(char (&path)[kPathSize], const std::string& name) {
    // One place is kept for the closing zero, so 4095 characters still fit. A longer name is
    // reported and leaves the buffer as it was.
    if (name.size() >= sizeof path) {
        ReportFileError(name);
        return false;
    }
    CopyText(path, sizeof path, name);
    return true;
}

std::string DescribeExtension(const std::string& found, const std::string& wanted) {
    return GetText(text::WrongExtension) + " (" + found + "). " + wanted;
}

void TellWrongExtension(const std::string& found, const std::string& wanted, unsigned flags) {
    const std::string text = DescribeExtension(found, wanted);
    MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), GetText(text::Title).c_str(),
               MB_ICONINFORMATION | flags);
}

std::string DefaultFolder() {
    return GetCOREInterface()->Folder(Interface::FOLDER_FILE_DIALOGS);
}

}  // namespace

// The current file

FileDialogs& GetFileDialogs() {
    static FileDialogs dialogs;
    return dialogs;
}

void FileDialogs::ShowFilter(const FilterList& filter, bool keep) {
    // Must run before the next line, since Shows compares the record's filter pointer with that of
    // the list. Windows counts filters from 1.
    if (!keep || !Shows(filter)) FileDialogRecord.nFilterIndex = 1;
    FileDialogRecord.lpstrFilter = filter.Text();
}

// The kinds in each filter must stand in the same order as the extensions in DefaultExtension.
void BuildFileDialogFilters() {
    using enum FileKindCode;
    FileDialogs& dialogs = GetFileDialogs();
    AppendKinds(dialogs.MotionAndStepFilter, {Motion, Footsteps});
    AppendKinds(dialogs.MotionFilter, {Motion});
    AppendKinds(dialogs.MotionAndCaptureFilter, {Motion, Bvh, Markers});
    AppendKinds(dialogs.FigureFilter, {Figure});
    AppendKinds(dialogs.CopyFilter, {Copies});
    dialogs.ShowFilter(dialogs.MotionAndStepFilter, false);
    // A folder only, until a figure file takes its place.
    FigureFilePath = DefaultFolder();
}

void ResetCurrentFileName() {
    GetFileDialogs().CurrentFileName = "*";
}

void SetCurrentFileFolder(const std::string& folder) {
    GetFileDialogs().CurrentFileFolder = folder;
}

CurrentFile SetCurrentFilePath(const std::string& path) {
    FileDialogs& dialogs = GetFileDialogs();
    // Copied before anything changes and returned even when the path is too long, so the caller
    // can restore it in either case.
    const CurrentFile former{dialogs.CurrentFilePath, dialogs.CurrentFileName, dialogs.CurrentFileFolder};
    if (!SetPath(dialogs.CurrentFilePath, path)) return former;
    dialogs.CurrentFileName = BareFileName(path);
    // The closing slash stays: "C:/figs/walk.fig" leaves "C:/figs/".
    dialogs.CurrentFileFolder = path.substr(0, NameStart(path));
    return former;
}

void RestoreCurrentFilePath(const CurrentFile& former) {
    FileDialogs& dialogs = GetFileDialogs();
    SetPath(dialogs.CurrentFilePath, former.path);
    dialogs.CurrentFileName = former.name;
    dialogs.CurrentFileFolder = former.folder;
}

// Opening a dialog

void PrepareFileDialog(int panel, WNDPROC hook, unsigned flags) {
    FileDialogs& dialogs = GetFileDialogs();
    OPENFILENAME& record = dialogs.FileDialogRecord;
    record.hwndOwner = GetCOREInterface()->MainWindow();
    record.hInstance = resourceLibrary;
    record.lpstrFile = dialogs.CurrentFilePath;
    record.nMaxFile = sizeof dialogs.CurrentFilePath;
    record.lpstrFileTitle = dialogs.FileTitleBuffer;
    record.nMaxFileTitle = sizeof dialogs.FileTitleBuffer;
    // Points into the string itself. Any later assignment to CurrentFileFolder can move the text,
    // so whoever assigns it before a dialog opens must set this pointer again.
    record.lpstrInitialDir = dialogs.CurrentFileFolder.c_str();
    record.Flags = flags;
    record.lpfnHook = hook;
    record.lpTemplateName = panel;
}

// The names stand in the order of FileHistoryKind, so a new kind needs its name at the same place.
// Numbers outside 0 to 6 give null.
const char* GetFileHistoryName(int historyKind) {
    constexpr const char* NAMES[] = {"KavKavHistory", "FigKavHistory", "MfeKavHistory", "MixKavHistory",
                                     "CpyKavHistory", "MocKavHistory", "AnlKavHistory"};
    return historyKind >= 0 && historyKind < int(std::size(NAMES)) ? NAMES[historyKind] : nullptr;
}

// Belongs after PrepareFileDialog, which would otherwise find the folder already replaced; here
// the first folder of the history wins over that of the last dialog. An empty history falls back
// to the host's folder.
void InitFileHistoryList(int historyKind, bool setFolder) {
    FileDialogs& dialogs = GetFileDialogs();
    bmmHistoryList& history = dialogs.FileHistory;
    history.SetTitle(GetFileHistoryName(historyKind));
    history.LoadDefaults();
    if (!setFolder) return;
    dialogs.CurrentFileFolder = history.InitialFolder[0] ? history.InitialFolder : DefaultFolder();
    dialogs.FileDialogRecord.lpstrInitialDir = dialogs.CurrentFileFolder.c_str();
}

// Finds the row of the filter that is shown, then the place of the chosen kind in it. With
// MotionAndStepFilter and nFilterIndex 2, index is 1 and the answer "stp". Places that a row
// leaves open are null.
const char* DefaultExtension() {
    const FileDialogs& dialogs = GetFileDialogs();
    const struct {
        const FilterList& filter;
        std::array<const char*, 3> extensions;
    } table[] = {{dialogs.MotionAndCaptureFilter, {"kav", "bvh", "qmr"}},
                 {dialogs.MotionAndStepFilter, {"kav", "stp"}},
                 {dialogs.MotionFilter, {"kav"}},
                 {dialogs.FigureFilter, {"fig"}},
                 {dialogs.CopyFilter, {"cpy"}}};
    // Becomes -1 when Windows reports 0 for a custom filter, hence the range check below.
    const int index = dialogs.FileDialogRecord.nFilterIndex - 1;
    for (const auto& row : table)
        if (dialogs.Shows(row.filter) && index >= 0 && index < 3) return row.extensions[size_t(index)];
    return nullptr;
}

void SetDialogDefaultName(bool onlyExisting) {
    FileDialogs& dialogs = GetFileDialogs();
    const char* extension = DefaultExtension();
    if (!extension) return;
    std::string& current = dialogs.CurrentFileName;
    const std::string name = current + "." + extension;
    // This changes the shared current name, not just the proposal. The dialog then opens with a
    // pattern such as "*.fig".
    if (onlyExisting && !FileExists(dialogs.CurrentFileFolder + "/" + name)) current = "*";
    CopyText(dialogs.CurrentFilePath, sizeof dialogs.CurrentFilePath, current + "." + extension);
}

// The chosen name

FileKindCode FileKindFromExtension(const std::string& path) {
    // Case is ignored, so "WALK.BVH" is a Bvh file. A path without an extension matches no row and
    // ends as Unknown.
    const std::string extension = SplitPath(path).extension;
    for (const FileKind& kind : KINDS)
        if (kind.code != FileKindCode::Copies && _stricmp(extension.c_str(), kind.extension) == 0)
            return kind.code;
    return FileKindCode::Unknown;
}

bool CheckDialogFileKind(FileKindCode& kind, bool figureMode) {
    char(&path)[kPathSize] = GetFileDialogs().CurrentFilePath;
    // The caller's kind is changed as well, so it learns what was really checked. Copies are left
    // out of this rule.
    if (figureMode && kind != FileKindCode::Copies) kind = FileKindCode::Figure;
    const FileKind& wanted = KindOf(kind);
    const std::string found = SplitPath(path).extension;
    if (found.empty()) {
        if (SetPath(path, std::string(path) + "." + wanted.extension)) return true;
    } else {
        if (_stricmp(found.c_str(), wanted.extension) == 0) return true;
        TellWrongExtension(found, GetText(wanted.nameText), 0);
    }
    // Reached after a wrong extension, and also when the path had no room for the missing one.
    kind = FileKindCode::Unknown;
    return false;
}

bool CheckChosenFileExtension(const OPENFILENAME& record, char (&path)[kPathSize], const char* extension) {
    // nFileExtension is an offset into lpstrFile, and 0 when the name has no extension.
    const std::string found = record.nFileExtension ? record.lpstrFile + record.nFileExtension : "";
    if (found.empty()) return SetPath(path, std::string(path) + "." + extension);
    if (_stricmp(found.c_str(), extension) == 0) return true;
    TellWrongExtension(found, GetText(text::ExtensionWanted) + extension, MB_TASKMODAL);
    return false;
}

static void ProposeFileName(const std::string& name, const char* extension) {
    FileDialogs& dialogs = GetFileDialogs();
    // An empty name clears the field; otherwise the dialog would propose a bare ".cpy", for
    // example.
    CopyText(dialogs.CurrentFilePath, sizeof dialogs.CurrentFilePath,
             name.empty() ? name : name + "." + extension);
}

bool ChooseFileToWrite(const std::string& name, const char* extension) {
    FileDialogs& dialogs = GetFileDialogs();
    ProposeFileName(name, extension);
    // The order matters: the extension is completed before the file is looked for. Declining to
    // overwrite ends in false, just as cancelling does.
    return GetSaveFileNameA(&dialogs.FileDialogRecord) &&
           CheckChosenFileExtension(dialogs.FileDialogRecord, dialogs.CurrentFilePath, extension) &&
           (!FileExists(dialogs.CurrentFilePath) || ConfirmOverwrite(dialogs.CurrentFilePath));
}

bool ChooseFileToRead(const std::string& name, const char* extension) {
    FileDialogs& dialogs = GetFileDialogs();
    for (;;) {
        // Repeated in each round, because the dialog has left the refused path in the same buffer.
        ProposeFileName(name, extension);
        if (!GetOpenFileNameA(&dialogs.FileDialogRecord)) return false;
        if (!CheckChosenFileExtension(dialogs.FileDialogRecord, dialogs.CurrentFilePath, extension)) continue;
        if (FileExists(dialogs.CurrentFilePath)) return true;
        ReportFileError(dialogs.CurrentFilePath);
    }
}

void SplitDialogFileName(bool withName) {
    FileDialogs& dialogs = GetFileDialogs();
    const OPENFILENAME& record = dialogs.FileDialogRecord;
    if (withName) dialogs.CurrentFileName = BareFileName(dialogs.FileTitleBuffer);
    // Up to the name; of several names the folder stands alone.
    std::string folder = std::string(record.lpstrFile, record.nFileOffset).c_str();
    // A lone "/" is kept, as it is the root folder.
    if (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
    dialogs.CurrentFileFolder = folder;
    // The assignment may have moved the text, so the pointer is taken anew.
    dialogs.FileDialogRecord.lpstrInitialDir = dialogs.CurrentFileFolder.c_str();
}

// Counts up the number at the end of the stem. A path without an extension, or with a stem under
// two characters, stays unchanged and still gives true.
bool IncrementFileNameNumber() {
    FileDialogs& dialogs = GetFileDialogs();
    SplitPath path(dialogs.CurrentFilePath);
    std::string& stem = path.stem;
    if (!path.hasDot || stem.size() < 2) return true;
    const auto isDigit = [&stem](size_t i) { return std::isdigit(static_cast<unsigned char>(stem[i])) != 0; };
    // One digit alone is not taken as a number: "take5.kav" becomes "take501.kav", while
    // "walk09.kav" becomes "walk10.kav".
    if (isDigit(stem.size() - 1) && isDigit(stem.size() - 2)) {
        size_t place = stem.size();
        while (place > 0 && isDigit(place - 1) && stem[place - 1] == '9') stem[--place] = '0';
        // The loop has turned the closing nines into zeros, and place is where they begin.
        // "walk199" has a digit before them and becomes "walk200"; "walk99" has none, so a 1 is
        // inserted and it becomes "walk100".
        if (place > 0 && isDigit(place - 1)) {
            ++stem[place - 1];
        } else {
            stem.insert(place, "1");
        }
    } else {
        stem += "01";
    }
    if (!SetPath(dialogs.CurrentFilePath, stem + "." + path.extension)) return false;
    // Keeps the title in step with the path, since SplitDialogFileName takes the current name from
    // it.
    CopyText(dialogs.FileTitleBuffer, sizeof dialogs.FileTitleBuffer,
             std::string(dialogs.CurrentFilePath).substr(NameStart(dialogs.CurrentFilePath)));
    return true;
}

std::string BareFileName(const std::string& path) {
    // Only the last dot ends the name: "walk.old.kav" gives "walk.old".
    return SplitPath(path.substr(NameStart(path))).stem;
}

// Messages

bool FileExists(const std::string& path) {
    // Tries to open the file for reading, so one that is there but cannot be opened counts as
    // missing.
    std::FILE* file = OpenFile(path.c_str(), "rb");
    if (file) std::fclose(file);
    return file != nullptr;
}

void ReportFileError(const std::string& name) {
    const std::string text =
        name + "\n" + GetText(text::FileUnusable) + "\n" + GetText(text::FileMissingOrInUse);
    Interface* host = GetCOREInterface();
    // A message box would wait for an answer that nobody can give, so the text goes to the host's
    // log instead.
    if (ResolveQuietPromptMode(AskUser) != AskUser)
        return host->Log(Interface::LOG_WARNING, true, GetText(text::Title).c_str(), "%s", text.c_str());
    MessageBox(host->MainWindow(), text.c_str(), GetText(text::Title).c_str(),
               MB_ICONEXCLAMATION | MB_TASKMODAL);
}

bool ConfirmOverwrite(const std::string& name) {
    const std::string text = name + " " + GetText(text::ExistsReplace);
    // MB_DEFBUTTON2 makes No the default, so pressing Enter in haste does not replace a file.
    return MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), GetText(text::Title).c_str(),
                      MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2 | MB_TASKMODAL) == IDYES;
}

// Only AskUser is ever changed, to ReportToLog. The quieter modes pass through as they are.
int ResolveQuietPromptMode(int mode) {
    const bool isAlone = GetCOREInterface()->IsQuiet() || GetCOREInterface()->IsRenderServer();
    return mode == AskUser && isAlone ? int(ReportToLog) : mode;
}

}  // namespace kavel
