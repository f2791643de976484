// The engine alone, without the plug-in: this program links only as long as it needs nothing of it.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>

namespace {

// The lowest first. Each may use itself and those below.
constexpr const char* kFloors[] = {"math", "keys", "rig", "posture", "structure", "gait", "keying", "editing", "clips"};

int FloorOf(const std::string& folder) {
    return int(std::find(std::begin(kFloors), std::end(kFloors), folder) - std::begin(kFloors));
}

TEST(EngineFloors, IncludeOnlyWhatLiesBelow) {
    const std::string prefix = "#include \"kavel/", engine = prefix + "engine/";
    int includes = 0;
    for (const auto& file : std::filesystem::recursive_directory_iterator(ENGINE)) {
        if (!file.is_regular_file()) continue;
        const int own = FloorOf(*std::filesystem::relative(file.path(), ENGINE).begin());
        ASSERT_LT(own, std::ssize(kFloors)) << file.path() << " is on no floor";
        std::ifstream lines(file.path());
        for (std::string line; std::getline(lines, line);) {
            if (!line.starts_with(prefix)) continue;
            ++includes;
            const std::string path = line.starts_with(engine) ? line.substr(engine.size()) : "";
            EXPECT_LE(FloorOf(path.substr(0, path.find('/'))), own) << file.path() << ": " << line;
        }
    }
    EXPECT_GT(includes, 0);
}

}  // namespace
