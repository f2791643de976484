// Random motions that go through files and copies to rigs of other sizes and builds, into scenes of other
// units and frame rates, and back. What doesn't arrive as it was is shrunk to the fewest lines and printed.
//
// The project's tests send a few, always the same. See `run`; LOUD=1 tells each motion, ONLY=Mix takes these
// ways alone.
#include <fcntl.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <regex>
#include <sstream>

#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "tests/fixtures/rig_test.h"
#include "tests/random_edits/scenes.h"
#include "tests/random_edits/words.h"
#include "tests/random_files/motions.h"
#include "tests/random_files/seen_rig.h"

namespace {

using namespace kavel;
using Lines = std::vector<std::string>;

std::string Setting(const char* name, const char* other) {
    const char* value = std::getenv(name);
    return value ? value : other;
}

// ---- A motion goes its way

KavMaster* RigNamed(const std::string& name) {
    try {
        return GetNodeMaster(run_script((name + ".rootNode").c_str())->as_node());
    } catch (const ScriptError&) {
        return nullptr;
    }
}

const Way* FindWay(const std::string& line, const char* command) {
    for (const Way& way : kWays)
        if (line == std::string(command) + " " + way.name) return &way;
    return nullptr;
}

// False when it is refused, which is told with LOUD.
bool Do(const std::string& line) {
    try {
        if (int rate = 0; sscanf(line.c_str(), "rate %d", &rate) == 1)
            SetFrameRate(rate);
        else
            run_script(line.c_str());
        return true;
    } catch (const ScriptError& error) {
        if (std::getenv("REPLAY")) std::cerr << line << ": " << error.text() << "\n";
        return false;
    }
}

SeenRig See(const char* name, const Way& way, bool isSource) {
    std::vector<int> frames = way.frames;
    for (int frame = 0; way.frames.empty() && frame <= (way.firstFrame ? 40 : 60); ++frame)
        frames.push_back(frame);
    if (isSource)
        for (int& frame : frames) frame += way.firstFrame;
    GetCOREInterface()->RedrawAll();
    SeenRig seen(*RigNamed(name), frames);
    return seen;
}

void Tell(std::ostream& answer, const std::string& when, const std::vector<Difference>& differences) {
    for (const Difference& difference : differences)
        answer << difference.rule << when << "\t" << difference.detail << "\n";
}

void Send(const Lines& lines, std::ostream& answer) {
    std::unique_ptr<SeenRig> wanted;
    for (const std::string& line : lines) {
        if (const Way* way = FindWay(line, "save")) {
            if (!RigNamed("ada")) return;
            if (!Do("save" + std::string(way->name) + " ada"))
                return void(answer << "7 refused\t" << line << "\n");
            wanted = std::make_unique<SeenRig>(See("ada", *way, true));
            Do("resetScene()");
        } else if (const Way* way = FindWay(line, "load")) {
            if (!wanted || !RigNamed("bo")) return;
            if (!Do("load" + std::string(way->name) + " bo"))
                return void(answer << "7 refused\t" << line << "\n");
            const SeenRig found = See("bo", *way, false);
            Tell(answer, "", Comparison(*wanted, found, found, 1).Run());
            if (way->firstFrame || !way->frames.empty()) continue;
            // And back onto a rig as the first one was.
            if (!Do("save" + std::string(way->name) + " bo")) return;
            Do("resetScene()");
            if (!Do(lines.front()) || !Do("load" + std::string(way->name) + " ada")) return;
            Tell(answer, ", and back", Comparison(*wanted, See("ada", *way, false), found, 2).Run());
        } else {
            Do(line);
        }
    }
}

// In a process of its own, so that a crash ends only that. Gives what was told.
std::string RunApart(const std::function<void(std::ostream&)>& run) {
    constexpr int SECONDS = 10;
    fflush(stdout);
    const pid_t child = fork();
    if (child == 0) {
        const itimerval end = {{0, 0}, {SECONDS, 0}};
        setitimer(ITIMER_VIRTUAL, &end, nullptr);
        if (!std::getenv("REPLAY")) dup2(open("errors", O_WRONLY | O_CREAT | O_TRUNC, 0600), 2);
        dup2(open("/dev/null", O_WRONLY), 1);
        std::ofstream answer("answer");
        [&]() noexcept { run(answer); }();
        answer.close();
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    std::stringstream text;
    if (WIFEXITED(status) && WEXITSTATUS(status) == 0) {
        text << std::ifstream("answer").rdbuf();
        return text.str();
    }
    text << "9 crash\t";
    std::ifstream errors("errors");
    for (std::string line; std::getline(errors, line);)
        if (line.find("SUMMARY") != std::string::npos || line.find("what()") != std::string::npos ||
            line.find("ssert") != std::string::npos)
            text << line << " ";
    text << status << "\n";
    return text.str();
}

// By rule, what was seen.
std::map<std::string, std::string> Send(const Lines& lines) {
    std::istringstream answer(RunApart([&](std::ostream& out) { Send(lines, out); }));
    std::map<std::string, std::string> found;
    for (std::string line; std::getline(answer, line);)
        if (const size_t tab = line.find('\t'); tab != std::string::npos)
            found[line.substr(0, tab)] = line.substr(tab + 1);
    return found;
}

Lines MakeMotion(unsigned seed) {
    std::mt19937 random(seed);
    Lines lines;
    const auto add = [&](const std::vector<std::vector<std::string>>& groups) {
        for (const auto& group : groups) {
            const std::string line =
                Expand(group[size_t(PickBelow(int(group.size()), random))], "ada", random);
            if (!line.empty()) lines.push_back(line);
        }
    };
    add(kMotions);
    std::vector<const Way*> ways;
    const std::regex wanted(Setting("ONLY", "."));
    const bool hasLayer = std::ranges::any_of(lines, [](auto& line) {
        return line.find("createLayer") != line.npos || line.find("bendOver") == 0;
    });
    for (const Way& way : kWays)
        if (std::regex_search(way.name, wanted) && (hasLayer || std::strcmp(way.name, "Layer") != 0))
            ways.push_back(&way);
    const Way& way = *ways[size_t(PickBelow(int(ways.size()), random))];
    // On a layer, a hand that loses its object goes with the body that the layer moves.
    if (hasLayer && std::strcmp(way.name, "Objects") != 0)
        std::erase_if(lines, [](auto& line) { return line.rfind("grab", 0) == 0; });
    lines.push_back(std::string("save ") + way.name);
    add(kOthers);
    if (!way.frames.empty())
        std::erase_if(lines, [](auto& line) { return line.rfind("rate", 0) == 0; });  // counts in frames
    lines.push_back(std::string("load ") + way.name);
    return lines;
}

Lines Shrink(Lines lines, const std::string& rule, std::string& detail) {
    for (bool again = true; again;) {
        again = false;
        for (size_t at = 2; at < lines.size(); ++at) {  // without rig and motion there is nothing to see
            Lines fewer(lines);
            fewer.erase(fewer.begin() + long(at));
            const auto found = Send(fewer);
            if (!found.count(rule)) continue;
            detail = found.at(rule);
            lines = fewer;
            again = true;
            --at;
        }
    }
    return lines;
}

class RandomFiles : public RigTest {
  protected:
    RandomFiles() : folder(testing::TempDir() + "random_files_" + std::to_string(getpid())) {
        std::filesystem::create_directories(folder);
        std::filesystem::current_path(folder);
        std::filesystem::copy_file(EXAMPLES "/person.bvh", folder + "/person.bvh",
                                   std::filesystem::copy_options::overwrite_existing);
        run_script(("folder = \"" + folder + "/\"").c_str());
        run_script(kFunctions);
        run_script(kMotionFunctions);
    }
    ~RandomFiles() override {
        std::filesystem::current_path("/");
        std::filesystem::remove_all(folder);
    }

    static void Tell(const std::string& rule, const std::string& detail, const Lines& lines) {
        std::string text = "\n== " + rule + "\n   " + detail + "\n";
        for (const std::string& line : lines) text += "      " + line + "\n";
        printf("%s", text.c_str());
        fflush(stdout);
    }

    const std::string folder;
};

TEST_F(RandomFiles, BringMotionsToOtherRigs) {
    if (const char* path = std::getenv("REPLAY")) {
        Lines lines;
        std::ifstream file(path);
        for (std::string line; std::getline(file, line);) {
            line.erase(0, line.find_first_not_of(' '));
            if (!line.empty() && line[0] != '=') lines.push_back(line);
        }
        const auto found = Send(lines);
        for (const auto& [rule, detail] : found) Tell(rule, detail, {});
        EXPECT_TRUE(found.empty());
        return;
    }
    const int motions = std::stoi(Setting("MOTIONS", "4"));
    const unsigned seed = unsigned(std::stoi(Setting("SEED", "1")));
    std::map<std::string, int> known;  // by way and rule
    for (unsigned i = 0; i < unsigned(motions); ++i) {
        const Lines lines = MakeMotion(seed + i);
        const auto found = Send(lines);
        if (std::getenv("LOUD"))
            Tell("seed " + std::to_string(seed + i), std::to_string(found.size()) + " findings", lines);
        for (auto [rule, detail] : found) {
            if (known[lines.back() + ": " + rule]++) continue;
            const Lines fewest = Shrink(lines, rule, detail);
            Tell(rule + " (seed " + std::to_string(seed + i) + ")", detail, fewest);
        }
    }
    printf("\n%zu kinds of faults in %d motions\n", known.size(), motions);
    for (const auto& [what, count] : known) printf("%5d  %s\n", count, what.c_str());
    EXPECT_TRUE(known.empty());
}

}  // namespace
