// Two types of one name in one library: the linker keeps one of each pair of inline functions, and calls it
// for both.
#include <gtest/gtest.h>

#include <cctype>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace {

// Of the type that the line begins to define, as the sources are arranged; empty for any other line.
std::string DefinedType(std::string line) {
    if (line.starts_with("template <")) line.erase(0, line.find("> ") + 2);
    if (line.find('{') == line.npos || line.find(';') < line.find('{')) return {};
    std::istringstream words(line);
    std::string kind, name;
    words >> kind >> name;
    if (kind == "enum" && name == "class") words >> name;
    const bool isType = line[0] != ' ' && (kind == "struct" || kind == "class" || kind == "enum");
    return isType && std::isalpha(name[0]) ? name : "";  // some enums have none
}

TEST(TypeNames, EachNamesOneType) {
    std::map<std::string, std::string> files;
    for (const std::string folder : {"/platform", "/kavel"})
        for (const auto& file : std::filesystem::recursive_directory_iterator(SOURCES + folder)) {
            if (!file.is_regular_file()) continue;
            std::ifstream lines(file.path());
            std::vector<std::string> scopes;
            int privateScopes = 0;  // what they hold belongs to this source alone
            for (std::string line; std::getline(lines, line);) {
                if (line.starts_with("namespace ")) {
                    scopes.push_back(line.substr(10, line.find('{') - 10));
                    privateScopes += scopes.back().empty();
                } else if (line.starts_with("}  // namespace") && !scopes.empty()) {
                    privateScopes -= scopes.back().empty();
                    scopes.pop_back();
                }
                std::string name = DefinedType(line);
                if (name.empty() || privateScopes > 0) continue;
                for (const std::string& scope : scopes) name += " in " + scope;
                const auto [first, isNew] = files.emplace(name, file.path());
                EXPECT_TRUE(isNew) << name << ": " << first->second << " and " << file.path();
            }
        }
    EXPECT_GT(files.size(), 900u);
}

}  // namespace
