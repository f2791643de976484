/*
 * Plays an open or save dialog from a prepared plan instead of waiting for a user. AskForFile
 * hangs a FileDialog on the window it makes, so the window procedure finds it again from the
 * handle, and adds the caller's panel if one is asked for. Play then notifies the panel, enters
 * the planned names and sends OK, or sends Cancel when there is no plan. Accept checks the names
 * and Fill writes them into the caller's record, which must stay valid throughout.
 */
#include "platform/windows/file_dialog.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <utility>

#include "platform/windows/dialog.h"
#include "platform/windows/modal.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window_record.h"

namespace {

namespace fs = std::filesystem;

// The nonzero answers of CommDlgExtendedError: the panel could not be made, or the result did not
// fit the caller's buffer.
constexpr unsigned templateMissing = 6, bufferTooSmall = 0x3003;
constexpr int dialogWidth = 420, dialogHeight = 300, buttonWidth = 60, buttonHeight = 20;

// Reset at the start of each call, so after an answer of 0 it separates a cancelled dialog (still
// 0) from one that failed.
unsigned lastError = 0;

// Shared by the window's record and AskForFile, which still reads the outcome after the window is
// destroyed.
struct FileDialog : ControlState {
    OPENFILENAME* record = nullptr;
    bool opens = false;
    HWND window = nullptr;
    HWND panel = nullptr;
    std::string folder;
    std::vector<std::string> names;  // what the name box holds
    std::string proposedFolder;      // of the caller's proposal, until the user chooses
    // Set by the first OK or Cancel, even if the names are then refused; later commands are
    // ignored.
    bool closed = false;
    bool accepted = false;

    void SetFolder(const std::string& path);
    void SetNames(const std::vector<std::string>& paths);
    void Propose(const std::string& path);
    std::string NameBox() const;
    void Tell(int code) const;
    void Accept();
    bool Fill(std::vector<std::string> chosen);
};

// A lone "/" is kept, since an empty text would no longer name the root.
std::string WithoutLastSlash(std::string path) {
    while (path.size() > 1 && path.back() == '/') path.pop_back();
    return path;
}

// An empty path means the current directory, and "/a/b/../c/" becomes "/a/c". Clearing the
// proposal's folder makes Accept use the new one; the names stay.
void FileDialog::SetFolder(const std::string& path) {
    std::error_code error;
    const fs::path full = fs::absolute(path.empty() ? "." : PathWithSlashes(path), error);
    folder = WithoutLastSlash(full.lexically_normal().string());
    proposedFolder.clear();
}

// Names with a folder move the dialog there. All must lie in one folder, as on a screen.
void FileDialog::SetNames(const std::vector<std::string>& paths) {
    // Each path is resolved against the folder at the start, not the one an earlier path moved to.
    // From "/a", "b/x.wav" and "b/y.wav" both land in "/a/b"; otherwise the second would end in
    // "/a/b/b".
    const std::string start = folder;
    names.clear();
    proposedFolder.clear();
    for (const std::string& path : paths) {
        const fs::path full = (fs::path(start) / PathWithSlashes(path)).lexically_normal();
        const std::string place = WithoutLastSlash(full.parent_path().string());
        // With no names left, Accept refuses the choice. The folder stays that of the first path.
        if (!names.empty() && place != folder) {
            names.clear();
            return;
        }
        folder = place;
        names.push_back(full.filename().string());
    }
}

// The dialog itself stays in its initial folder.
void FileDialog::Propose(const std::string& path) {
    // Fill writes several names as folder, null, names, so read as plain text such a result is
    // only the folder.
    if (path.empty() || fs::is_directory(PathWithSlashes(path)))
        return;  // several names were chosen last time
    const std::string start = folder;
    SetNames({path});
    // Has to follow SetNames, which clears this field and moves the folder. With initial folder
    // "/a" and proposal "/b/x.wav", the dialog shows "/a" but an unchanged OK yields "/b/x.wav".
    proposedFolder = std::exchange(folder, start);
}

// One name stands bare; several are quoted and parted by spaces, as in "a.wav" "b.wav".
std::string FileDialog::NameBox() const {
    if (names.size() == 1) return names[0];
    std::string all;
    for (const std::string& name : names) all += (all.empty() ? "\"" : " \"") + name + "\"";
    return all;
}

// The notice lives only during the call, and the panel's answer is not looked at. Without a panel
// the handle is null and nothing is sent.
void FileDialog::Tell(int code) const {
    OFNOTIFY notice = {{window, 0, code}, record, nullptr};
    SendMessage(panel, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&notice));
}

void FileDialog::Accept() {
    if (!proposedFolder.empty()) folder = proposedFolder;
    std::vector<std::string> chosen = names;
    const bool several = record->Flags & OFN_ALLOWMULTISELECT;
    std::error_code unknown;
    // Several names need the caller's flag.
    bool usable = !chosen.empty() && (chosen.size() == 1 || several);
    for (std::string& name : chosen) {
        // A proposal such as "*.wav" sits in the name box like a name, and is refused here if
        // nothing replaced it.
        if (name.empty() || name == "." || name == ".." || name.find_first_of("*?") != std::string::npos)
            usable = false;
        // Comes before the test for existence, which must see the complete name. Any dot counts as
        // an extension, so "take.1" stays as it is.
        const char* extension = record->lpstrDefExt;
        if (extension && *extension && name.find('.') == std::string::npos)
            name += std::string(".") + extension;
        if (usable && opens && record->Flags & OFN_FILEMUSTEXIST &&
            !fs::is_regular_file(fs::path(folder) / name, unknown))
            usable = false;
    }
    // Set before the panel is told, so that a button it presses in response has no effect.
    closed = true;
    // Fill reads the first name, so it may run only when the list has passed the checks.
    accepted = usable && Fill(std::move(chosen));
    if (accepted) Tell(CDN_FILEOK);
}

// Writes the caller's record, or nothing when the names do not fit.
bool FileDialog::Fill(std::vector<std::string> chosen) {
    // Avoids a double slash for files in the root.
    const std::string start = folder == "/" ? folder : folder + "/";
    std::string all = start + chosen[0];
    if (chosen.size() > 1) {
        // Folder "/a" with x.wav and y.wav gives 15 characters, each part ended by a null. The
        // copy below adds one more null to end the list, so the buffer needs 16.
        all = folder + '\0';
        for (const std::string& name : chosen) all += name + '\0';
    }
    if (!record->lpstrFile || static_cast<int>(all.size()) >= record->nMaxFile) {
        lastError = bufferTooSmall;
        return false;
    }
    std::memcpy(record->lpstrFile, all.c_str(), all.size() + 1);
    const bool one = chosen.size() == 1;
    // For "/a/x.wav" the name starts at 3 and the extension at 3 + 1 + 1 = 5. With several names
    // this is the first one, just past the folder's null.
    const std::size_t name = one ? start.size() : folder.size() + 1;
    const std::size_t dot = chosen[0].rfind('.');
    record->nFileOffset = static_cast<std::uint16_t>(name);
    record->nFileExtension = one && dot != std::string::npos ? static_cast<std::uint16_t>(name + dot + 1) : 0;
    if (one) CopyText(record->lpstrFileTitle, record->nMaxFileTitle, chosen[0]);
    return true;
}

// Null for a dead window and for one whose state is of another kind, so callers may pass any
// handle.
std::shared_ptr<FileDialog> DialogOf(HWND window) {
    auto record = FindWindowRecord(window);
    return record ? std::dynamic_pointer_cast<FileDialog>(record->state) : nullptr;
}

LRESULT FileDialogProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto dialog = DialogOf(window);
    if (!dialog) return 0;
    // Answers the length of the whole text plus its null, whatever size the buffer has.
    auto answer = [&](const std::string& text) {
        CopyText(reinterpret_cast<char*>(lParam), static_cast<int>(wParam), text);
        return static_cast<LRESULT>(text.size()) + 1;
    };
    switch (message) {
        case CDM_GETFOLDERPATH: return answer(dialog->folder);
        case CDM_GETSPEC: return answer(dialog->NameBox());
        case WM_COMMAND:
            if (dialog->closed) return 1;
            if (LOWORD(wParam) == IDOK)
                dialog->Accept();
            else if (LOWORD(wParam) == IDCANCEL)
                dialog->closed = true;
            return 1;
        default: return 0;
    }
}

HWND MakeFileDialog(std::shared_ptr<FileDialog> dialog) {
    const OPENFILENAME& record = *dialog->record;
    auto window = std::make_shared<Window>();
    window->windowClass = "#32770";
    window->procedure = FileDialogProcedure;
    window->parent = RootOf(record.hwndOwner);
    window->floating = true;
    window->text = record.lpstrTitle ? record.lpstrTitle : "";
    window->width = dialogWidth;
    window->height = dialogHeight;
    window->shown = true;
    // Must be set before MakeWindow, as the procedure answers 0 to everything until it finds its
    // dialog.
    window->state = dialog;
    HWND handle = MakeWindow(window);
    const int top = dialogHeight - buttonHeight;
    CreateWindow("Button", "OK", WS_CHILD | WS_VISIBLE, 0, top, buttonWidth, buttonHeight, handle, IDOK,
                 nullptr);
    CreateWindow("Button", "Cancel", WS_CHILD | WS_VISIBLE, buttonWidth, top, buttonWidth, buttonHeight,
                 handle, IDCANCEL, nullptr);
    return handle;
}

// The panel hears of the finished setup before the plan is taken. Filter and names are set before
// CDN_SELCHANGE, so that the panel can ask for the new choice while handling it. A plan without
// paths keeps the proposed name.
void Play(FileDialog& dialog) {
    dialog.Tell(CDN_INITDONE);
    ProcessMessages();
    const auto plan = TakePlan(ThePlans().files);
    if (plan) {
        dialog.record->nFilterIndex = plan->filter;
        if (!plan->paths.empty()) dialog.SetNames(plan->paths);
        dialog.Tell(CDN_SELCHANGE);
        if (plan->panel) plan->panel(dialog.panel ? dialog.panel : dialog.window);
        ProcessMessages();
    }
    // The panel's own buttons may have closed the dialog.
    if (!dialog.closed) SendMessage(dialog.window, WM_COMMAND, plan ? IDOK : IDCANCEL, 0);
}

int AskForFile(OPENFILENAME* record, bool opens) {
    lastError = 0;
    if (!record) return 0;
    auto dialog = std::make_shared<FileDialog>();
    dialog->record = record;
    dialog->opens = opens;
    // The folder comes first: Propose resolves a relative name against it, and SetFolder would
    // wipe the proposal's folder.
    dialog->SetFolder(record->lpstrInitialDir ? record->lpstrInitialDir : "");
    dialog->Propose(record->lpstrFile ? record->lpstrFile : "");

    WaitingOwner waiting(record->hwndOwner);
    const HWND window = dialog->window = MakeFileDialog(dialog);
    // A template without a hook, or the reverse, gives a dialog without a panel.
    const bool hasPanel = record->Flags & OFN_ENABLETEMPLATE && record->Flags & OFN_ENABLEHOOK;
    if (hasPanel) {
        dialog->panel = MakeDialog(record->hInstance, record->lpTemplateName, window, record->lpfnHook,
                                   reinterpret_cast<LPARAM>(record), true);
    }
    // A panel that was asked for but could not be made ends the call with 0; nothing is played or
    // logged.
    if (hasPanel && !dialog->panel) {
        lastError = templateMissing;
    } else {
        Activate(window, WA_ACTIVE);
        Play(*dialog);
        const std::string title = record->lpstrTitle ? record->lpstrTitle : "";
        // Cancelled dialogs are logged too, with an empty path. After a choice of several names,
        // the logged path is the folder alone.
        User::log.push_back({Shown::FileDialog, hasPanel ? record->lpTemplateName : 0, title,
                             dialog->accepted ? record->lpstrFile : "", dialog->accepted});
    }
    DestroyWindow(dialog->panel);  // its choices become final
    DestroyWindow(window);
    return dialog->accepted;
}

}  // namespace

int GetOpenFileNameA(OPENFILENAME* record) {
    return AskForFile(record, true);
}
int GetSaveFileNameA(OPENFILENAME* record) {
    return AskForFile(record, false);
}
unsigned CommDlgExtendedError() {
    return lastError;
}

// Also drops the folder of a proposal, so a proposed name is then taken from the new folder.
void SetDialogFolder(HWND window, const std::string& folder) {
    if (auto dialog = DialogOf(window)) dialog->SetFolder(folder);
}
