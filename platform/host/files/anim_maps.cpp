// Map files: which track of the scene each track of an animation file moves.
#include "platform/host/files/anim_maps.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

#include "platform/host/controllers/control.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/assets.h"
#include "platform/windows/new_file.h"
#include "platform/windows/runtime.h"

namespace {

// Names may hold any byte. Those that part lines and names are written with a backslash.
std::string Written(const std::string& name) {
    std::string text;
    for (char c : name) {
        if (c == '\\' || c == '\t' || c == '\n') text += '\\';
        // A tab is written as \t, a line break as \n and a backslash twice, so a raw tab or line
        // break in the file can only be a separator.
        text += c == '\t' ? 't' : c == '\n' ? 'n' : c;
    }
    return text;
}

std::string Read(const std::string& text) {
    std::string name;
    for (size_t i = 0; i < text.size(); ++i) {
        // A backslash at the very end has nothing to mark and stays a plain backslash.
        bool isMarked = text[i] == '\\' && i + 1 < text.size();
        char c = text[isMarked ? ++i : i];
        name += !isMarked ? c : c == 't' ? '\t' : c == 'n' ? '\n' : c;
    }
    return name;
}

bool Write(const TrackMap& map, const char* path) {
    std::string text;
    for (const auto& [inFile, inScene] : map) text += Written(inFile) + "\t" + Written(inScene) + "\n";
    return WriteWholeFile(path, text.data(), text.size());
}

}  // namespace

bool ReadFileBytes(const char* path, std::string& bytes) {
    std::FILE* file = path ? OpenFile(path, "rb") : nullptr;
    if (!file) return false;
    char part[1 << 16];
    while (size_t n = std::fread(part, 1, sizeof part, file)) bytes.append(part, n);
    // fread gives 0 both at the end and on an error. Only the stream knows which it was, so it is
    // asked before it is closed.
    bool failed = std::ferror(file);
    std::fclose(file);
    return !failed;
}

bool ReadTrackMap(const char* path, TrackMap& map) {
    std::string text;
    if (!ReadFileBytes(path, text)) return false;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        size_t tab = line.find('\t');
        // The pairs of earlier lines stay in the map when a later line has no tab.
        if (tab == std::string::npos) return false;
        map.emplace_back(Read(line.substr(0, tab)), Read(line.substr(tab + 1)));
    }
    return true;
}

bool IAnimationFiles::WriteMap(const Tab<INode*>& nodes, const char* file) {
    TrackMap map;
    Tab<NodeAndAnims*> lists = Tracks(nodes, false, false, false);
    for (const NodeAndAnims* listed : lists) {
        for (const XMLAnimTreeEntry& track : listed->tracks) {
            auto* control = static_cast<Control*>(track.anim->GetInterface(INTERFACE_CONTROL));
            // Tracks lists only what answered as a control, hence no null check here. The pair
            // holds copies of the name, so the lists can be freed before the map is written.
            if (control->NumKeys() != -1) map.emplace_back(track.GetName(), track.GetName());
        }
    }
    FreeTracks(lists);
    return Write(map, file);
}

bool IAnimationFiles::CopyMap(const char* from, const char* to, const std::vector<std::string>& oldNames,
                              const std::vector<std::string>& newNames, bool inFile) {
    TrackMap map;
    if (!ReadTrackMap(from, map)) return false;
    for (auto& [fileName, sceneName] : map) {
        std::string& name = inFile ? fileName : sceneName;
        // Without a match i is oldNames.size(), and a match beyond the end of newNames leaves the
        // name alone. Each name is looked up once, so two names can be swapped: a becomes b and is
        // not turned back.
        size_t i = std::find(oldNames.begin(), oldNames.end(), name) - oldNames.begin();
        if (i < oldNames.size() && i < newNames.size()) name = newNames[i];
    }
    return Write(map, to);
}

void IAnimationFiles::MapWritten(const char* file) {
    // The returned user is dropped, but the manager keeps the record, so the file's id can be
    // looked up from now on.
    IAssetManager::Get().AssetFor(file);
}
