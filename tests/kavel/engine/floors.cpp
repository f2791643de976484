// The engine alone, without the plug-in: this program links only as long as it needs nothing of it.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace {

// The lowest first. Each may use itself and those below.
constexpr const char* kFloors[] = {"math", "keys",   "rig",     "posture", "structure",
                                   "gait", "keying", "editing", "clips"};

int FloorOf(const std::string& folder) {
    return int(std::find(std::begin(kFloors), std::end(kFloors), folder) - std::begin(kFloors));
}

struct Include {
    std::filesystem::path file;  // in the plug-in's folder
    std::string header;          // in the engine's; of another one: empty
};

// Of the plug-in's headers.
std::vector<Include> FindIncludes() {
    const std::string prefix = "#include \"kavel/", engine = prefix + "engine/";
    const std::filesystem::path plugin = std::filesystem::path(ENGINE).parent_path();
    std::vector<Include> includes;
    for (const auto& file : std::filesystem::recursive_directory_iterator(plugin)) {
        if (!file.is_regular_file()) continue;
        std::ifstream lines(file.path());
        for (std::string line; std::getline(lines, line);)
            if (line.starts_with(prefix))
                includes.push_back({std::filesystem::relative(file.path(), plugin),
                                    line.starts_with(engine) ? line.substr(engine.size()) : ""});
    }
    return includes;
}

TEST(EngineFloors, IncludeOnlyWhatLiesBelow) {
    int includes = 0;
    for (const auto& [file, header] : FindIncludes()) {
        if (*file.begin() != "engine") continue;
        ++includes;
        const int own = FloorOf(*std::next(file.begin()));
        ASSERT_LT(own, std::ssize(kFloors)) << file << " is on no floor";
        EXPECT_LE(FloorOf(header.substr(0, header.find('/'))), own) << file << " includes " << header;
    }
    EXPECT_GT(includes, 0);
}

// In which order its steps are right is known to the edits on footsteps. All others tell these what happened.
TEST(EngineFloors, KeepHowAGaitIsMadeToThemselves) {
    for (const auto& [file, header] : FindIncludes()) {
        if (*file.begin() == "engine") continue;
        EXPECT_FALSE(header.starts_with("gait/") || header.starts_with("editing/renewal/"))
            << file << " includes " << header;
    }
}

}  // namespace
