// make_resources OUT HEADERS IN...: checks the resource sources with the loader's own reader and joins them.
// The names in them are for the code alone: kavel/ui/resources.txt gives the header
// HEADERS/kavel/ui/resources.h.
//
//     text Title 12 "Kavel"                     a name stands before its number: text::Title,
//     strip Tools 175 177 16x15 30              strip::Tools and strip::ToolsMask; cursors likewise
//     dialog move_all_dialog 603 "" 150x106     a scope of its own: move_all_dialog::Dialog
//       CustEdit XEdit 1615 "" 50,8,78,14       and move_all_dialog::XEdit; menus and key tables likewise
//       name MoveTool 2171                      only a name: of a button that the code puts on a toolbar
//
// What no code asks for needs no name, nor does what has the number and the meaning of a control elsewhere.
#include <cctype>
#include <cstdio>
#include <filesystem>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "platform/windows/icons.h"
#include "platform/windows/resources.h"
#include "platform/windows/runtime.h"

namespace {

int Fail(const std::string& message) {
    std::fprintf(stderr, "%s\n", message.c_str());
    return 1;
}

bool ReadFile(const std::string& path, std::string& text) {
    std::FILE* file = OpenFile(path.c_str(), "r");
    if (!file) return false;
    char block[65536];
    while (std::size_t count = std::fread(block, 1, sizeof block, file)) text.append(block, count);
    std::fclose(file);
    return true;
}

bool WriteFile(const std::string& path, const std::string& text) {
    std::FILE* file = OpenFile(path.c_str(), "w");
    if (!file) return false;
    const bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size();
    if (std::fclose(file) == 0 && written) return true;
    RemoveFile(path.c_str());
    return false;
}

// Takes the names out of one source after the other.
class Names {
  public:
    // Answers the error, or an empty text. The plain text has all lines, the joined one lacks those of names.
    std::string Take(const std::string& source, const std::string& file, std::string& plain,
                     std::string& joined) {
        scopes_.clear();
        std::istringstream lines(source);
        std::string line;
        for (int number = 1; std::getline(lines, line); ++number) {
            const bool isNameOnly = TakeLine(line);
            if (!error_.empty()) return file + ":" + std::to_string(number) + ": " + error_;
            plain += isNameOnly ? "\n" : line + "\n";
            if (!isNameOnly) joined += line + "\n";
        }
        return "";
    }

    // Of the source that was taken last.
    std::string Header(const std::string& file) const {
        std::string text = "// Written by make_resources: the names in " + file + ".\n#pragma once\n";
        for (const auto& [scope, names] : scopes_) {
            text += "\nnamespace kavel::" + scope + " {\n";
            for (const Name& name : names)
                text += "constexpr int " + name.name + " = " + std::to_string(name.number) + ";\n";
            text += "}\n";
        }
        return text;
    }

  private:
    struct Name {
        std::string name;
        int number;
    };

    // Whether the line had only a name.
    bool TakeLine(std::string& line) {
        std::istringstream words(line);
        std::string kind, name;
        int number;
        if (!(words >> kind >> name) || kind[0] == '#') return false;
        const bool isRecord = !std::isspace(static_cast<unsigned char>(line[0]));
        if (isRecord) outer_.clear();
        if (!std::isalpha(static_cast<unsigned char>(name[0])) || !(words >> number)) return false;
        line.erase(line.find(name, line.find(kind) + kind.size()), name.size() + 1);
        if (!isRecord) {
            if (outer_.empty()) error_ = "a name in a record that has none";
            Add(outer_, name, number);
        } else if (kind == "dialog" || kind == "menu" || kind == "keys") {
            outer_ = name;
            kind[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(kind[0])));
            Add(outer_, kind, number);
        } else {
            Add(kind, name, number);
            int mask;
            if (kind == "strip" && words >> mask) Add(kind, name + "Mask", mask);
        }
        return kind == "name";
    }

    void Add(const std::string& scope, const std::string& name, int number) {
        if (!known_.insert(scope + "::" + name).second) error_ = scope + "::" + name + " is there twice";
        scopes_[scope].push_back({name, number});
    }

    std::map<std::string, std::vector<Name>> scopes_;  // of one source
    std::set<std::string> known_;                      // in all of them
    std::string outer_;                                // the scope of what is indented
    std::string error_;
};

}  // namespace

int main(int argc, char** argv) {
    if (argc < 3) return Fail("usage: make_resources OUT HEADERS IN...");
    std::string joined;
    Resources resources;
    Names names;
    for (int i = 3; i < argc; ++i) {
        std::string source, plain;
        if (!ReadFile(argv[i], source)) return Fail(std::string(argv[i]) + ": cannot be read");
        std::string error = names.Take(source, argv[i], plain, joined);
        if (error.empty()) error = ReadResources(plain, argv[i], resources);
        if (!error.empty()) return Fail(error);
        joined += "\n";

        // Sources that include the header are only compiled again when a name has changed.
        const std::filesystem::path header =
            (std::filesystem::path(argv[2]) / argv[i]).replace_extension(".h");
        std::error_code ignored;
        std::filesystem::create_directories(header.parent_path(), ignored);
        std::string before;
        const std::string after = names.Header(argv[i]);
        if ((!ReadFile(header.string(), before) || before != after) && !WriteFile(header.string(), after))
            return Fail(header.string() + ": cannot be written");
    }
    for (const auto& [id, strip] : resources.strips)
        for (const auto& [image, names] : strip.images)
            if (const std::string error = CheckIcon(names, resources.shapes); !error.empty())
                return Fail("strip " + std::to_string(id) + ", image " + std::to_string(image) + ": " +
                            error);
    if (!WriteFile(argv[1], joined)) return Fail(std::string(argv[1]) + ": cannot be written");
    return 0;
}
