// Random edits of everything, and the rules that hold after each. What breaks one is shrunk to the fewest
// lines and printed once.
//
// The project's tests play a few, always the same. See `../play_random`. The rules: 1 undo and
// redo give exactly the former and the new state, for all rigs, and only edits make steps; 2 what is shown at
// a time doesn't depend on the times asked before; 3 an edit leaves rigs alone that don't follow; 4 curves
// and 6 paths are those of the motion; 5 open pages and windows show the state, of the selected rig, and are
// redrawn; 7 a refused edit changes nothing; 8 what is saved comes back the same; 9 no report of the
// sanitizers; 0 nothing is left for the next scene.
//
// RULES=12 looks at these rules only, LENGTH=20 gives longer sequences, LOUD=1 tells each sequence, and
// TRY=Layer what the lines of the table that contain that word answer. FOCUS='Layer|paste' plays these
// oftener, SUBJECT=3 only rows about the fourth one of kSubjects, WITHOUT=merge none with that word, and
// EACH=Layer one after the other instead of at random, from the SEED-th on. WATCH='ada.rootNode.position'
// tells what a script gives after each line that is replayed.
//
// Each sequence runs in a process of its own, and so does each look at an edit: neither a crash nor the look
// itself changes what comes after it.
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <memory>
#include <regex>

#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "tests/fixtures/random_rows.h"
#include "tests/kavel/mocap/marker_recording.h"
#include "tests/random_edits/edits.h"
#include "tests/random_edits/looks.h"
#include "tests/random_edits/mended_rows.h"
#include "tests/random_edits/random_lines.h"

namespace {

// ---- A sequence

// The mixer's windows show all rigs that it mixes, whichever is selected, and objects that rigs hold on to.
bool IsForMixedRigs(const std::string& line) {
    static const std::regex windows(
        " (" + std::to_string(mixer_window::Dialog) + "|" + std::to_string(reservoir_window::Dialog) + "|" +
        std::to_string(transition_editor::Dialog) + "|" + std::to_string(object_transition_editor::Dialog) +
        ") [0-9]|\\bpane mixer |\\b(grab|menu) (edge|range|transition|band|weight|curve|warp|name|box)");
    const bool deletesClips =
        line == "deletekey" && GetMixerMain().windows.window;  // that are selected there
    return deletesClips || std::regex_search(line, windows);
}

std::set<std::string> SelectedRigs() {
    std::set<std::string> names;
    for (int i = 0; i < GetCOREInterface()->SelectedCount(); ++i)
        if (KavMaster* rig = GetNodeMaster(GetCOREInterface()->SelectedNode(i)))
            names.insert(rig->GetRootName());
    return names;
}

// Rigs that a line is for, and with them those that follow them.
std::set<std::string> MayChange(const std::string& line, const std::set<std::string>& shown,
                                std::set<std::string>& edited) {
    std::set<std::string> names;
    if (IsPicking()) names = shown;  // a node for their rig
    for (const char* name : {"ada", "bo", "cy"})
        if (std::regex_search(line, std::regex("\\b" + std::string(name) + "\\b")))
            if (KavMaster* rig = RigNamed(name)) names.insert(rig->GetRootName());
    if (line.find("wing") != std::string::npos || line.find(kThen) != std::string::npos || names.empty())
        names.insert(shown.begin(), shown.end());
    if (names.empty() || IsForMixedRigs(line))
        for (KavMaster* rig : CollectSceneRigs()) names.insert(rig->GetRootName());
    // Footsteps are edited of one rig at a time, and while they are selected.
    const bool showsFootsteps =
        line.find("footstepMode = true") != std::string::npos ||
        line.find("trackSelection") != std::string::npos || line.find("step ") < 9 ||
        std::ranges::any_of(std::array{"walk ", "tread ", "stride ", "filter ", "repair "},
                            [&line](const char* word) { return line.rfind(word, 0) == 0; });
    const bool movesBall =
        std::ranges::any_of(std::array{"Ball", "Crate", "TavoMixer", "stage()", " things "},
                            [&line](const char* word) { return line.find(word) != std::string::npos; });
    for (KavMaster* rig : CollectSceneRigs()) {
        const auto isBall = [](INode* node) { return node && !IsRigNode(node) && !node->IsRoot(); };
        const INode* centre = rig->GetNode(part::Horizontal, 0);
        const bool followsBall =
            std::any_of(std::begin(rig->ik.ikObjects), std::end(rig->ik.ikObjects), isBall) ||
            (centre && isBall(centre->Parent()));
        if (line.rfind("shared ", 0) == 0 ||
            (line.find("wing") != std::string::npos && !rig->nodes.xtras.empty()) ||
            (movesBall && followsBall) || (showsFootsteps && rig->modes.footstepMode))
            names.insert(rig->GetRootName());
    }
    edited = names;
    for (int round = 0; round < 3; ++round)
        for (KavMaster* rig : CollectSceneRigs()) {
            const auto follow = [&](INode* node) {
                KavMaster* other = FindRigMasterAbove(node);
                if (other && names.count(other->GetRootName())) names.insert(rig->GetRootName());
            };
            for (INode* node : rig->ik.ikObjects) follow(node);
            if (INode* centre = rig->GetNode(part::Horizontal, 0)) follow(centre->Parent());
            if (const GlobalMoFlow* flow = rig->sources.moflow->sharedFlow)
                for (KavMaster* other : flow->Participants()) follow(other->GetNode(part::Horizontal, 0));
            follow(rig->ik.headTarget);
            follow(rig->retarget.retargetReference);
        }
    return names;
}

// A mode that ends with the panel, and begins when that opens for selected footsteps.
bool IsEditingFootsteps() {
    return std::ranges::any_of(CollectSceneRigs(),
                               [](const KavMaster* rig) { return rig->modes.footstepMode != 0; });
}

// The views must be asked to show what changed.
struct RedrawCounter : RedrawViewsCallback {
    void proc(Interface*) override { ++count; }
    int count = 0;
} redraws;

using History = std::vector<std::shared_ptr<Scene>>;  // by steps that can be undone; null: not known

// All steps undone and redone, one by one.
void ExamineSteps(const History& history, int last) {
    Stage("each step undone and redone");
    int place = last;
    for (bool undo : {true, false})
        while ((undo ? place > 0 : place < last) && (undo ? theHold.Undo() : theHold.Redo())) {
            place += undo ? -1 : 1;
            GetCOREInterface()->RedrawAll();
            const std::string difference =
                history[size_t(place)] ? Compare(*history[size_t(place)], Scene()) : "";
            if (difference.empty()) continue;
            return Tell(
                undo ? "1 several steps, undone" : "1 several steps, redone", "end",
                "after step " + std::to_string(place) + " of " + std::to_string(last) + ", " + difference);
        }
}

bool isQuick = false;  // only the last lines are looked at
int examineFrom = 0;   // what stands before it is only carried out

void Play(const Lines& lines, bool examineAll, bool atEnd) noexcept {
    auto last = std::make_shared<Scene>();  // large: it is shared, not copied
    History history = {last};
    int place = 0;
    std::string keysOf;  // the rig whose keys have a dialog
    for (size_t i = 0; i < lines.size(); ++i) {
        const std::string& line = lines[i];
        std::string label = LabelOf(line);
        const bool isLast = i + 1 == lines.size();
        shared->line = int(i);
        Stage("the edit");
        std::set<std::string> selected = SelectedRigs();
        if (const std::string shown = ShownRigName(); !shown.empty()) selected.insert(shown);
        if (line.rfind("params ", 0) == 0) keysOf = line.substr(7, line.find(' ', 7) - 7);
        if (KavMaster* rig = keysOf.empty() ? nullptr : RigNamed(keysOf)) selected.insert(rig->GetRootName());
        std::set<std::string> edited;
        std::set<std::string> mayChange = MayChange(line, selected, edited);
        isKeyValue = line.find("(kavel.getKey ") == 0;
        const bool isMove = label == "undo" || label == "redo";
        const bool makesNoStep = isMove || (MakesNoStep(label) && !IsPicking());
        const unsigned made = theHold.StepsMade();
        EndAfter(20);
        const int strides = modeSwitches.ScaleStrideMode;
        const bool editedFootsteps = IsEditingFootsteps();
        const int drawn = redraws.count, time = GetCOREInterface()->GetTime();
        const bool wasHolding = theHold.Holding(), wasCaught = GetCapture() != nullptr;
        Outcome outcome = Do(line);
        const bool isRedrawn = redraws.count != drawn;
        if (line.find("mouse view ") != std::string::npos)  // which selects what it presses, and drags that
            mayChange.merge(MayChange(line, SelectedRigs(), edited));
        if (!outcome.used.empty()) label = "any" + outcome.used.substr(5);  // without the value
        if (IsForMixedRigs(outcome.used))
            for (KavMaster* rig : CollectSceneRigs()) mayChange.insert(rig->GetRootName());
        hasRenamedClips |= label == "fileName";
        hasUnreadClips |=
            label == "fromSnippet";  // the opened scene has the clip that the transition lies with
        hasUnreadClips |= strides != modeSwitches.ScaleStrideMode || (hasRenamedClips && isMove);
        showsTwistPose &= GetCOREInterface()->GetTime() == time;
        showsTwistPose |= ShowsTwistPose(label);
        // What is undone within a line leaves others to be counted than were made.
        static const std::regex changesSteps(kThen + "(undo|redo|fetch|new)");
        const bool isCounted = !std::regex_search(line, changesSteps);
        if (!isCounted) outcome.undone = 0;
        const int steps = isCounted ? int(theHold.StepsMade() - made) : 0;
        // Footsteps are edited while their panel is open, which undo doesn't bring back.
        const bool hasLeftMode =
            editedFootsteps && !IsEditingFootsteps() && !GetCOREInterface()->MotionShown();
        Stage("a look at the scene after it");
        if (isLast || examineAll) {  // of the edit that left it so, not of each one after that
            if (!wasHolding && theHold.Holding() && Wants("1 step stays open"))
                Tell("1 step stays open", label, line);
            if (!wasCaught && GetCapture() && Wants("5 mouse stays caught"))
                Tell("5 mouse stays caught", label, line);
        }
        if (isQuick && i + 2 < lines.size()) {
            ShowAnew();
            continue;
        }
        const Scene& before = *last;
        const auto seen = std::make_shared<Scene>();
        const Scene& after = *seen;
        const bool isNothing = outcome.refused && !outcome.asked && !steps && Compare(before, after).empty();
        if (isNothing && !isLast) continue;
        if (isLast || (examineAll && int(i) >= examineFrom)) {
            const bool isComparable =
                isCounted && before.modes == after.modes && (steps || before.anchors == after.anchors) &&
                (label != "panel" || editedFootsteps == IsEditingFootsteps()) &&
                std::ranges::none_of(std::array{"time", "rate", "share", "merge", "part", "fetch"},
                                     [&label](const char* word) { return label == word; });
            const std::string difference = isComparable ? Compare(before, after) : "";
            const bool isSilentEdit = !steps && !makesNoStep && !ChoosesDisplay(label);
            if (outcome.refused && !difference.empty() && Wants("7 refused"))
                TellScene("7 refused, but changed", label, before, after, edited);
            else if (!outcome.refused && isSilentEdit && !difference.empty() && Wants("1 no step"))
                TellScene("1 no step", label, before, after, edited);
            else if (makesNoStep && !isMove && !difference.empty() && Wants("1 changes"))
                TellScene("1 changes", label, before, after, edited);
            else if (isComparable && !isRedrawn && Wants("5 not redrawn") &&
                     !FindMoved(before, after).empty())
                Tell("5 not redrawn", label, FindMoved(before, after));
            else if (isComparable && !isMove && Wants("3 other rig")) {
                for (const auto& [name, rig] : after.rigs) {
                    const Scene::Rig* same = before.Find(name);
                    if (!same || mayChange.count(name)) continue;
                    const std::string other = Compare(
                        *same, rig, before.time == after.time ? Times() : PresentTimes(before, after));
                    if (!other.empty()) Tell("3 other rig", label, name + ": " + other);
                }
            }
            Examine(label, before, after, hasLeftMode ? 0 : steps, outcome.undone, edited);
        }
        // Undo and redo of several steps lead to what was there
        place += outcome.undone ? -outcome.undone : steps;
        if (outcome.undone && place >= 0 && place < int(history.size())) {
            const std::string difference =
                history[size_t(place)] ? Compare(*history[size_t(place)], after) : "";
            if (!difference.empty() && Wants("1 several steps") && (examineAll || isLast))
                Tell("1 several steps", label, difference);
        } else if (outcome.undone || !isCounted || hasLeftMode ||
                   label == "rate" ||  // the frames that are looked at are at other times
                   (!steps && !Compare(before, after).empty())) {
            history.clear();
            place = 0;
        } else {
            history.resize(size_t(place - steps + 1));
        }
        history.resize(std::max(history.size(), size_t(place) + 1));
        if (after.time != before.time)  // poses without keys are gone, also when that time comes back
            for (const auto& former : history)
                if (former) former->hasOwnPose = false;
        history[size_t(place)] = seen;
        ShowAnew();
        last = seen;
        if (isLast && Wants("9"))
            InChild(label, [] {
                Stage("the views drawn");
                DrawTheViews();
            });
        if (isLast && atEnd) {
            Stage("the end");
            InChild("end", [&] { ExamineFiles(after); });
            if (Wants("1 step without")) ExamineLooking();
            if (Wants("0")) InChild("end", ExamineNextScene);
            if (Wants("1 several steps, ")) InChild("end", [&] { ExamineSteps(history, place); });
        }
    }
}

std::vector<Finding> RunLines(const Lines& lines, bool examineAll, bool atEnd) {
    std::ofstream(findingsFile, std::ios::trunc);
    std::ofstream(errorFile, std::ios::trunc);
    fflush(stdout);
    const pid_t child = fork();
    if (child == 0) {
        const int errors = open(errorFile.c_str(), O_WRONLY | O_APPEND),
                  nothing = open("/dev/null", O_WRONLY);
        dup2(errors, 2);
        dup2(nothing, 1);
        Play(lines, examineAll, atEnd);
        _exit(0);
    }
    std::string error;
    if (Await(child, error))
        Tell("9 crash", LabelOf(lines[size_t(shared->line)]), std::string(shared->stage) + ": " + error);
    std::vector<Finding> findings;
    std::ifstream file(findingsFile);
    std::string text;
    while (std::getline(file, text)) {
        std::istringstream fields(text);
        Finding finding;
        std::string line;
        std::getline(fields, finding.rule, '\t');
        std::getline(fields, finding.label, '\t');
        std::getline(fields, finding.detail, '\t');
        std::getline(fields, line, '\t');
        finding.line = std::atoi(line.c_str());
        findings.push_back(finding);
    }
    return findings;
}

class RandomEdits : OwnFolder, public PanelTest {
  protected:
    RandomEdits() {
        shared = static_cast<Shared*>(
            mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
        findingsFile = "findings";
        errorFile = "errors";
        core->RedrawAll();
        core->AddRedrawCallback(&redraws);
        run_script(("folder = \"" + folder + "\"").c_str());
        std::ofstream("markers.qmr") << MarkerRecording().Write({Performer::Walk, 1, 2});
        run_script(kFunctions);
        run_script(kFiles);
        HostUser::ShowTask(TASK_MOTION);  // its buttons' pictures are drawn once, here for all processes
        Do("click clip 0.3");
        ResetHost();
        run_script(kGuest);
        MakeNextScene();
        nextScene = std::make_unique<Scene>();
        ResetHost();
        kavel::GetMotionPanel().ResetOpenPages();
    }
    ~RandomEdits() override { munmap(shared, sizeof(Shared)); }

    static Lines Controls() {
        const pid_t child = fork();
        if (child == 0) {
            ListControls();
            _exit(0);
        }
        std::string error;
        Await(child, error);
        Lines controls;
        std::ifstream file("controls");
        for (std::string line; std::getline(file, line);) controls.push_back(line);
        return controls;
    }

    // The finding again, with fewer lines. The last one is the edit itself, unless the scene at the end is
    // wrong.
    static bool Still(const Lines& lines, Finding& wanted) {
        if (lines.empty()) return false;
        wantedRule = wanted.rule;
        const auto findings = RunLines(lines, false, wanted.label == "end");
        wantedRule.clear();
        for (const Finding& finding : findings)
            if (finding.Signature() == wanted.Signature()) return wanted.detail = finding.detail, true;
        return false;
    }
    static Lines Shrink(Lines lines, Finding& finding) {
        lines.resize(size_t(finding.line) + 1);
        isQuick = finding.rule.find("several steps") == std::string::npos;
        if (!Still(lines, finding)) {
            isQuick = false;
            if (!Still(lines, finding)) return {};
        }
        const size_t fixed = finding.label == "end" ? 0 : 1;
        for (size_t size = std::max<size_t>(1, lines.size() / 2); size; size /= 2) {
            for (bool again = true; again;) {
                again = false;
                for (size_t at = 0; at + fixed < lines.size();) {
                    Lines fewer(lines);
                    const size_t end = std::min(at + size, lines.size() - fixed);
                    fewer.erase(fewer.begin() + long(at), fewer.begin() + long(end));
                    if (Still(fewer, finding)) {
                        lines = fewer;
                        again = size == 1;
                    } else {
                        at += size;
                    }
                }
            }
        }
        isQuick = false;
        return lines;
    }
};

TEST_F(RandomEdits, BreakNoRule) {
    std::map<std::string, int> known;
    const auto tell = [](const Finding& finding, const Lines& lines) {
        std::string text =
            "\n== " + finding.Signature() + "\n   " + Shorten(finding.detail + std::string()) + "\n";
        if (finding.detail.size() > 160)
            text = "\n== " + finding.Signature() + "\n   " + finding.detail.substr(0, 700) + "\n";
        for (const std::string& line : lines) text += "      " + line + "\n";
        printf("%s", text.c_str());
        fflush(stdout);
    };
    if (const char* path = std::getenv("REPLAY")) {
        Lines lines;
        std::ifstream file(path);
        for (std::string line; std::getline(file, line);) {
            line.erase(0, line.find_first_not_of(" "));
            if (!line.empty() && line[0] != '=') lines.push_back(line);
        }
        const auto findings =
            RunLines(lines, true, true);  // first: files that the lines write may change what they do
        InChild("answers", [&] {
            for (const std::string& line : lines) {
                const unsigned made = theHold.StepsMade();
                Outcome outcome = Do(line);
                printf("%-100s %s %d steps %s\n", line.c_str(), outcome.refused ? "refused" : "done",
                       int(theHold.StepsMade() - made), outcome.answer.c_str());
                if (const char* watched = std::getenv("WATCH")) {
                    try {
                        printf("    %s\n", printed(run_script(watched)).c_str());
                    } catch (const ScriptError& error) {
                        printf("    %s\n", error.text());
                    }
                }
            }
            fflush(stdout);
        });
        for (const Finding& finding : findings)
            tell(finding, {lines.begin(), lines.begin() + finding.line + 1});
        EXPECT_TRUE(findings.empty());
        return;
    }
    if (std::getenv("TRY")) {  // what each line of the table says to a walking and a waving rig
        std::ofstream(errorFile, std::ios::trunc);
        for (const EditRow& row : kEdits) {
            if (!std::strstr(row.text, std::getenv("TRY"))) continue;
            InChild("try", [&] {
                for (const char* line : kSomethingForEach) {
                    const Outcome made = Do(line);
                    if (made.refused) printf("SCENE %s: %s\n", line, made.answer.c_str());
                }
                std::string text;
                for (unsigned seed = 1; seed < 7; ++seed) {
                    const Lines none;
                    const std::string line = Generator(seed, none).Expand(row.text);
                    unsigned made = theHold.StepsMade();
                    Outcome outcome = Do(line);
                    text += (outcome.refused          ? " NO(" + outcome.answer.substr(0, 60) + ")"
                             : outcome.answer.empty() ? " ok"
                                                      : " ok(" + outcome.answer.substr(0, 60) + ")") +
                            std::to_string(theHold.StepsMade() - made);
                    while (theHold.StepsMade() > made && theHold.Undo()) ++made;
                }
                printf("%-90s %s\n", row.text, text.c_str());
                fflush(stdout);
            });
        }
        return;
    }
    const int sequences = GetSetting("ROWS", 4), seed = GetSetting("SEED", 1),
              length = GetSetting("LENGTH", 12);
    const char* const each = std::getenv("EACH");
    const bool onlyAtEnd = GetSetting("RULES", 0) == 8;  // which needs no look at each edit
    const Lines controls = Controls();
    printf("%zu controls\n", controls.size());
    for (int i = 0; i < sequences; ++i) {
        Generator generator(unsigned(seed + i), controls);
        const Lines lines = each ? generator.Each(each, seed + i) : generator.Sequence(length);
        const auto start = std::chrono::steady_clock::now();
        examineFrom = each     ? int(lines.size()) - 2
                      : i % 20 ? int(lines.size()) - length
                               : 0;  // the scene's own lines are nearly always the same
        isQuick = onlyAtEnd;
        const auto findings = RunLines(lines, !onlyAtEnd, onlyAtEnd || i % 3 == 0);
        const double seconds =
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        if (std::getenv("LOUD"))
            printf("-- seed %d, %.1f s, %d of %zu lines, %zu findings\n", seed + i, seconds, shared->line + 1,
                   lines.size(), findings.size()),
                fflush(stdout);
        for (Finding finding : findings) {
            if (known[finding.Signature()]++) continue;
            const std::string detail = finding.detail;
            if (std::getenv("LOUD"))
                printf("-- %s, line %d: %s\n", finding.Signature().c_str(), finding.line,
                       lines[size_t(finding.line)].c_str()),
                    fflush(stdout);
            Lines fewest = Shrink(lines, finding);
            if (fewest.empty()) {
                finding.detail =
                    "(only after looks at the lines before, seed " + std::to_string(seed + i) + ") " + detail;
                fewest = {lines.begin(), lines.begin() + finding.line + 1};
            }
            tell(finding, fewest);
        }
    }
    printf("\n%zu kinds of faults in %d sequences\n", known.size(), sequences);
    for (const auto& [signature, count] : known) printf("%5d  %s\n", count, signature.c_str());
    EXPECT_TRUE(known.empty());
}

// In parts, which can run side by side.
constexpr int kParts = 4;
class MendedRows : public RandomEdits, public testing::WithParamInterface<int> {};

TEST_P(MendedRows, BreakNoRule) {
    for (int row = GetParam(); row < int(std::size(kMendedRows)); row += kParts) {
        const Lines& lines = kMendedRows[row];
        examineFrom = int(lines.size()) - 1;
        for (const Finding& finding : RunLines(lines, true, true))
            ADD_FAILURE() << lines.front() << " ... " << lines.back() << "\n"
                          << finding.Signature() << ": " << finding.detail;
    }
}
INSTANTIATE_TEST_SUITE_P(Part, MendedRows, testing::Range(0, kParts));

}  // namespace
