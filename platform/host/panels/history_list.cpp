// Folders used lately. The lists of all titles stand in one text file: a title in square brackets, then its
// folders.
#include <algorithm>
#include <cstdio>
#include <map>
#include <memory>

#include "platform/host/core/core_interface.h"
#include "platform/host/panels/host_dialogs.h"
#include "platform/windows/controls.h"
#include "platform/windows/file_dialog.h"
#include "platform/windows/new_file.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"

namespace {

// Applied both when reading the file and when a folder is added.
constexpr size_t FOLDERS_KEPT = 10;

using Lists = std::map<std::string, std::vector<std::string>>;

std::string ListFile() {
    return GetCOREInterface()->Folder(Interface::FOLDER_PLUGIN_CONFIGURATION) + "/folders.txt";
}

// A missing file gives no lists. A line counts once its newline is read, and SaveList ends every
// line with one.
Lists ReadLists() {
    Lists lists;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(OpenFile(ListFile().c_str(), "r"), std::fclose);
    if (!file) return lists;
    std::vector<std::string>* list = nullptr;
    std::string line;
    for (int c; (c = std::fgetc(file.get())) != EOF;) {
        if (c != '\n') {
            line += char(c);
            continue;
        }
        // Folders go to the latest title read; lines before the first title are dropped.
        if (line.size() > 2 && line.front() == '[' && line.back() == ']') {
            list = &lists[line.substr(1, line.size() - 2)];
        } else if (list && !line.empty() && list->size() < FOLDERS_KEPT) {
            list->push_back(line);
        }
        line.clear();
    }
    return lists;
}

}  // namespace

void bmmHistoryList::SetTitle(const char* name) {
    title = name ? name : "";
}

void bmmHistoryList::LoadDefaults() {
    // The title selects the list, so SetTitle must come first. The front folder is the latest one
    // and becomes InitialFolder.
    folders = ReadLists()[title];
    CopyText(InitialFolder, sizeof InitialFolder, folders.empty() ? "" : folders.front());
}

void bmmHistoryList::SetDlgInfo(HWND fileDialog, HWND hook, int comboId) {
    dialog = fileDialog;
    // The combo box belongs to the hook window, while SetPath changes the folder of the file
    // dialog itself.
    combo = GetDlgItem(hook, comboId);
}

void bmmHistoryList::LoadList() {
    SendMessage(combo, CB_RESETCONTENT, 0, 0);
    // The rows are added in the order of "folders", which lets SetPath use the chosen row as an
    // index.
    for (const std::string& folder : folders) {
        SendMessage(combo, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(folder.c_str()));
    }
    SendMessage(combo, CB_SETCURSEL, folders.empty() ? -1 : 0, 0);
}

void bmmHistoryList::NewPath(const char* folder) {
    std::string path = PathWithSlashes(folder ? folder : "");
    while (path.size() > 1 && path.back() == '/') path.pop_back();
    // A newline inside a path would split it into two entries in the file.
    if (path.empty() || path.find('\n') != std::string::npos) return;
    // Erasing first moves a known folder to the front instead of doubling it: a, b, c with c used
    // again becomes c, a, b.
    std::erase(folders, path);
    folders.insert(folders.begin(), path);
    if (folders.size() > FOLDERS_KEPT) folders.resize(FOLDERS_KEPT);
    LoadList();
}

void bmmHistoryList::SaveList() {
    // Read again before writing, because the whole file is replaced and the lists of other titles
    // must survive.
    Lists lists = ReadLists();
    lists[title] = folders;
    std::string text;
    for (const auto& [name, list] : lists) {
        text += "[" + name + "]\n";
        for (const std::string& folder : list) text += folder + "\n";
    }
    WriteWholeFile(ListFile().c_str(), text.data(), text.size());
}

void bmmHistoryList::SetPath(bool) {
    int chosen = int(SendMessage(combo, CB_GETCURSEL, 0, 0));
    // With nothing chosen the index is -1 and the dialog stays where it is.
    if (chosen >= 0 && chosen < int(folders.size())) SetDialogFolder(dialog, folders[chosen]);
}
