// Random motions that go through files and copies to rigs of other sizes and builds, into scenes of other
// units and frame rates, and back. What doesn't arrive as it was is shrunk to the fewest lines and printed.
//
// The project's tests send a few, always the same. See `../play_random`; ONLY=Mix takes these ways alone.
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <regex>

#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "tests/fixtures/random_rows.h"
#include "tests/fixtures/rig_test.h"
#include "tests/random_edits/scenes.h"
#include "tests/random_edits/words.h"
#include "tests/random_files/motions.h"
#include "tests/random_files/seen_rig.h"

namespace {

using namespace kavel;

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

void Tell(Findings& findings, const std::string& when, const std::vector<Difference>& differences) {
    for (const Difference& difference : differences) findings[difference.rule + when] = difference.detail;
}

bool SaveAndOpen(const std::string& name) {
    Interface& core = *GetCOREInterface();
    const std::string root = RigNamed(name)->GetRootName();
    return core.SaveScene("way.scene") && core.OpenScene("way.scene") &&
           Do(name + " = (findNode \"" + root + "\").controller");
}

void Send(const Lines& lines, Findings& findings) {
    std::unique_ptr<SeenRig> wanted;
    for (const std::string& line : lines) {
        if (const Way* way = FindWay(line, "save")) {
            if (!RigNamed("ada")) return;
            if (!Do("save" + std::string(way->name) + " ada")) return void(findings["7 refused"] = line);
            wanted = std::make_unique<SeenRig>(See("ada", *way, true));
            if (std::ranges::count(lines, "rate 60")) {  // which shows what lies between its frames
                SetFrameRate(60);
                wanted->AddFaults(See("ada", *way, true));
                SetFrameRate(30);
            }
            Do("resetScene()");
        } else if (const Way* way = FindWay(line, "load")) {
            if (!wanted || !RigNamed("bo")) return;
            if (!Do("load" + std::string(way->name) + " bo")) return void(findings["7 refused"] = line);
            const SeenRig found = See("bo", *way, false);
            Tell(findings, "", Comparison(*wanted, found, found, 1).Run());
            if (!SaveAndOpen("bo")) return void(findings["8 not opened"] = line);
            Tell(findings, ", opened", Comparison(found, See("bo", *way, false), found, 0.1f).Run());
            if (way->firstFrame || !way->frames.empty()) continue;
            // And back onto a rig as the first one was.
            if (!Do("save" + std::string(way->name) + " bo")) return;
            Do("resetScene()");
            if (!Do(lines.front()) || !Do("load" + std::string(way->name) + " ada")) return;
            Tell(findings, ", and back", Comparison(*wanted, See("ada", *way, false), found, 2).Run());
        } else {
            Do(line);
        }
    }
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
    const char* const only = std::getenv("ONLY");
    const std::regex wanted(only ? only : ".");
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
    // Single frames are counted at one rate. A gait that is made anew has other keys at another rate, and
    // other ways between them with angles.
    const bool isMadeAnew = std::strcmp(way.name, "Steps") == 0;
    if (isMadeAnew || !way.frames.empty())
        std::erase_if(lines, [](auto& line) { return line.rfind("rate", 0) == 0; });
    if (isMadeAnew) std::erase_if(lines, [](auto& line) { return line.find("setEulerActive") != line.npos; });
    lines.push_back(std::string("load ") + way.name);
    return lines;
}

class RandomFiles : OwnFolder, public RigTest {
  protected:
    RandomFiles() {
        run_script(("folder = \"" + folder + "\"").c_str());
        run_script(kFunctions);
        run_script(kMotionFunctions);
    }
};

TEST_F(RandomFiles, BringMotionsToOtherRigs) {
    const auto send = [](const Lines& lines, const std::string&) {
        return PlayApart([&](Findings& findings) { Send(lines, findings); });
    };
    PlayRandomRows({MakeMotion, send, 2}, 4, 1);  // without rig and motion there is nothing to see
}

}  // namespace
