// Random edits of everything, and the rules that hold after each. What breaks one is shrunk to the fewest
// lines and printed once.
//
// The project's tests play a few, always the same.
//
//     tests/random_edits/run 200 1        200 sequences from seed 1 on
//     tests/random_edits/run FILE         replays the lines of a file, as they were printed
//
// RULES=12 looks at these rules only, LENGTH=20 gives longer sequences, LOUD=1 tells each sequence, and
// TRY=Layer what the lines of the table that contain that word answer, and FOCUS=Layer plays these oftener.
//
// Each sequence runs in a process of its own, and so does each look at an edit: neither a crash nor the look
// itself changes what comes after it.
#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <random>
#include <regex>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/files/motion_load_options.h"
#include "kavel/files/motion_loading.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "tests/random_edits/edits.h"
#include "tests/random_edits/rules.h"

namespace {

using Lines = std::vector<std::string>;

struct Finding {
    std::string rule, label, detail;
    int line = 0;
    std::string Signature() const { return rule + " | " + label; }
};

// What the processes share.
struct Shared {
    int line;
    char stage[200];
};
Shared* shared;
std::string findingsFile, errorFile;
std::string wantedRule;  // while shrinking: no other is looked at

bool Wants(const std::string& rule) {
    static const char* const chosen = std::getenv("RULES");
    if (chosen && !std::strchr(chosen, rule[0])) return false;
    return wantedRule.empty() || wantedRule[0] == '9' || wantedRule.compare(0, rule.size(), rule) == 0;
}
void Stage(const std::string& text) {
    snprintf(shared->stage, sizeof shared->stage, "%s", text.c_str());
}

std::string OneLine(std::string text) {
    for (char& c : text)
        if (c == '\n' || c == '\t') c = ' ';
    return text;
}

void Tell(const std::string& rule, const std::string& label, const std::string& detail) {
    std::ofstream(findingsFile, std::ios::app)
        << rule << '\t' << label << '\t' << OneLine(detail) << '\t' << shared->line << std::endl;
}

// What kind of edit a line is: the same for other rigs, nodes and numbers.
std::string LabelOf(const std::string& line) {
    std::smatch found;
    static const std::regex user(
        "^(accept |dropped )?(press|choose|spin|type) [0-9]+ [0-9]+( [0-9-]+)?( -- .*)?|^(accept |dropped "
        ")?(undo|redo|curves|time|rate|animate|panel|click\\+?|drag "
        "[a-z]+|keys|copykeys|curve|deletekey|shared [a-z]+|share)\\b");
    if (std::regex_search(line, found, user))
        return std::regex_replace(found.str(), std::regex("^((accept )?(choose|spin) [0-9]+ [0-9]+) [0-9-]+"),
                                  "$1");
    static const std::regex name(
        "(kavel\\.(?!get|createCopyCollection|createNew|selectKeys "
        "[^;]*;)[A-Za-z]+|Kav[A-Z][a-z]+\\.[A-Za-z]+|themixer\\.[A-Za-z]+)");
    if (std::regex_search(line, found, name)) return found.str();
    static const std::regex property("\\.([A-Za-z0-9]+) = (true|false)?");
    std::string last;
    for (std::sregex_iterator i(line.begin(), line.end(), property), end; i != end; ++i) {
        if (last.empty() || i->str(1) != "figureMode")
            last = i->str(1) + (i->str(2).empty() ? "" : " = " + i->str(2));
    }
    if (!last.empty()) return last;
    return line.substr(0, line.find(' '));
}

bool MakesNoStep(const std::string& label) {
    for (const char* word : {"time", "rate", "curves", "animate", "panel", "click", "undo", "redo",
                             "displayTrajectories", "kavel.save"})
        if (label.rfind(word, 0) == 0) return true;
    return false;
}

// Some faults show after any edit. They are told once, not for each.
void TellScene(const std::string& rule, const std::string& label, const Scene& before, const Scene& after,
               const std::set<std::string>& edited) {
    const std::string difference = Compare(before, after);
    if (difference.empty()) return;
    const std::string name = difference.substr(0, difference.find(':'));
    const auto rig = std::find_if(before.rigs.begin(), before.rigs.end(),
                                  [&name](const auto& other) { return other.first == name; });
    const auto now = std::find_if(after.rigs.begin(), after.rigs.end(),
                                  [&name](const auto& other) { return other.first == name; });
    const bool isOnlyNow = rig != before.rigs.end() && now != after.rigs.end() &&
                           Compare(rig->second, now->second, PresentTimes(before, after)).empty();
    if (isOnlyNow) return Tell(rule, "only the pose of the present time", difference);
    if (rig != before.rigs.end() && !edited.count(name))
        return Tell(rule, "a rig that the edit isn't for", difference);
    Tell(rule, label, difference);
}

// ---- A forked look

// Seconds of its own: the machine may be busy with others.
void EndAfter(int seconds) {
    const itimerval timer = {{0, 0}, {seconds, 0}};
    setitimer(ITIMER_VIRTUAL, &timer, nullptr);
}

int Await(pid_t child, std::string& error) {
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == 0) return 0;
    std::ifstream file(errorFile);
    std::string line, place;
    error = WIFSIGNALED(status) && WTERMSIG(status) == SIGVTALRM ? "hangs"
            : WIFSIGNALED(status)                              ? strsignal(WTERMSIG(status))
                                                               : "exits";
    while (std::getline(file, line)) {
        if (line.find("SUMMARY:") != std::string::npos || line.find("runtime error:") != std::string::npos ||
            line.find("Assertion '") != std::string::npos ||
            line.find("terminate called") != std::string::npos || line.find("what():") != std::string::npos)
            error += " " + line;
        static const std::regex frame("#[0-9]+ 0x[0-9a-f]+ in (.*/kavel/[^ ]+|.*/platform/[^ ]+)");
        std::smatch found;
        if (place.size() < 400 && std::regex_search(line, found, frame)) {
            const std::string whole = found.str(1);
            const size_t at =
                std::max(whole.rfind("/kavel/") == std::string::npos ? 0 : whole.rfind("/kavel/"),
                         whole.rfind("/platform/") == std::string::npos ? 0 : whole.rfind("/platform/"));
            place += " < " + whole.substr(at + 1);
        }
    }
    std::ofstream(errorFile, std::ios::trunc);
    error += place;
    return 1;
}

void InChild(const std::string& label, const std::function<void()>& look) {
    fflush(stdout);
    const pid_t child = fork();
    if (child == 0) {
        EndAfter(20);
        look();
        _exit(0);
    }
    std::string error;
    if (Await(child, error)) Tell("9 crash", label, std::string(shared->stage) + ": " + error);
}

struct Look {
    std::string label;
    bool isOther;  // the panel's rig isn't the one that was edited
    bool isKeyValue;
    std::set<std::string> edited;
    bool curves = true, panel = true, paths = true;  // told once for an edit

    void At(const std::string& when) {
        const auto check = [&](const char* rule, bool& open, std::string (*compare)()) {
            if (!open || !Wants(rule)) return;
            Stage(when + ", " + rule);
            const std::string difference = compare();
            if (difference.empty()) return;
            std::string name = label;
            if (rule[0] == '5' && (isOther || !when.empty()))
                name = difference.substr(0, difference.find(':'));
            const bool isUnstable = difference.rfind(kUnstable, 0) == 0;
            if (isUnstable)
                name = "any edit";
            else if (rule[0] == '4' &&
                     std::none_of(edited.begin(), edited.end(), [&](const std::string& rig) {
                         return difference.find(rig) != std::string::npos;
                     }))
                name = "a rig that the edit isn't for";
            else if (rule[0] == '4' && isKeyValue)
                name = "a script sets a key's value";
            Tell(rule + std::string(isUnstable ? " twice" : "") +
                     std::string(rule[0] == '5' && isOther ? " of another rig" : "") +
                     (when.empty() ? "" : " " + when),
                 name, difference);
            open = false;
        };
        check("6 trajectory", paths, CompareTrajectories);
        check("5 panel", panel, ComparePanel);
        check("4 curves", curves, CompareCurves);
    }
};

bool isKeyValue = false;  // the present line sets one

void Go(int steps, bool undo) {
    while (steps-- > 0) undo ? theHold.Undo() : theHold.Redo();
    GetCOREInterface()->RedrawAll();
}

// Each look may pose the rig at other times, which takes a pose without keys: they are kept apart.
void Examine(const std::string& label, const Scene& before, const Scene& after, int steps, int undone,
             const std::set<std::string>& edited) {
    const int count = undone ? std::abs(undone) : steps;
    const bool undoFirst = undone <= 0;  // after an undo the way back is redo
    const std::string there = undoFirst ? "after undo" : "after redo",
                      again = undoFirst ? "after redo" : "after undo";
    const bool isUndoable = count > 0 && count < 20;

    if (isUndoable && Wants("1 after"))
        InChild(label, [&] {
            Stage(there);
            Go(count, undoFirst);
            const Scene back;
            if (!Compare(before, back).empty()) return TellScene("1 " + there, label, before, back, edited);
            Stage(again);
            Go(count, !undoFirst);
            TellScene("1 " + again, label, after, Scene(), edited);
        });
    if (Wants("2 order"))
        InChild(label, [&] {
            Stage("other order of times");
            const std::string difference = CompareOrders();
            if (!difference.empty()) Tell("2 order", label, difference);
        });
    if (Wants("4") || Wants("5") || Wants("6"))
        InChild(label, [&] {
            const auto* shown = GetMotionPanel().panelMaster;
            Look look{label, shown && !edited.count(const_cast<KavMaster*>(shown)->GetRootName()),
                      isKeyValue, edited};
            look.At("");
            if (!isUndoable) return;
            Stage(there);
            Go(count, undoFirst);
            look.At(there);
            Stage(again);
            Go(count, !undoFirst);
            look.At(again);
        });
}

void ExamineFiles(const Scene& scene) {
    constexpr int TICKS_PER_SECOND = 4800, USUAL_RATE = 30;
    Interface* core = GetCOREInterface();
    const bool isKept = std::none_of(scene.rigs.begin(), scene.rigs.end(), [](const auto& rig) {
        const KavMaster& master = *rig.second.master;
        const bool isAnchored = std::any_of(kLimbs.begin(), kLimbs.end(), [&](int limb) {
            return GetLimbRecordOfPart(*master.records.record, limb)->holdFlag != 0;
        });
        const bool hasClipsOfOtherRate = master.sources.moflow->NumSnippets() > 0 &&
                                         GetTicksPerFrame() != TICKS_PER_SECOND / USUAL_RATE;  // they fit it when read again
        return isAnchored || hasClipsOfOtherRate || ShowsEditedPose(master) || master.evaluation.presentPose;
    });
    if (Wants("8 panel opened")) {
        Stage("panel closed and opened");
        const pid_t child = fork();
        if (child == 0) {
            const std::string difference = ComparePanelOpenedAgain();
            if (!difference.empty()) Tell("8 panel opened", "end", difference);
            _exit(0);
        }
        std::string error;
        if (Await(child, error)) Tell("9 crash", "end", std::string(shared->stage) + ": " + error);
    }
    if (!isKept) return;  // by files
    if (Wants("8 own motion") && !scene.rigs.empty()) {
        const pid_t child = fork();
        if (child == 0) {
            for (const auto& [name, rig] : scene.rigs) {
                KavMaster& master = *rig.master;
                if (master.records.record->figureMode || master.modes.motionFlowMode ||
                    master.modes.mixerMode || master.modes.footstepMode ||
                    master.records.record->layerNumber || modeSwitches.moveAllMode)
                    continue;
                Stage("own motion of " + name);
                master.SaveKavFile("own.kav", false, false, nullptr, nullptr);
                const std::string saving = Compare(scene, Scene(), OnlyWhatShows);
                if (!saving.empty()) Tell("8 own motion: saving changes it", "end", saving);
                LoadMotionFile(master, "own.kav",
                               {.options = {.ZeroFootHeight = 0},  // the feet would come down to the ground
                                .promptMode = ReportNothing,
                                .waitCursor = false});
                const std::string difference = Compare(scene, Scene(), OnlyWhatShows);
                if (!difference.empty()) Tell("8 own motion", "end", difference);
                break;
            }
            _exit(0);
        }
        std::string error;
        if (Await(child, error)) Tell("9 crash", "end", std::string(shared->stage) + ": " + error);
    }
    if (Wants("8 scene")) {
        Stage("scene saved and opened");
        const bool isBeingMade = std::any_of(scene.rigs.begin(), scene.rigs.end(), [](const auto& rig) {
            return rig.second.master->records.record->figureMode || rig.second.master->modes.footstepMode;
        });
        if (isBeingMade) return;
        if (!core->SaveScene("saved.scene")) return Tell("8 scene", "end", "can't be saved");
        core->ResetScene();
        if (!core->OpenScene("saved.scene")) return Tell("8 scene", "end", "can't be opened");
        core->RedrawAll();
        const std::string difference = Compare(scene, Scene(), OnlyWhatShows);
        if (!difference.empty()) Tell("8 scene", "end", difference);
    }
}

// ---- A sequence

// Rigs that a line is for, and with them those that follow them.
std::set<std::string> MayChange(const std::string& line, const std::set<std::string>& shown,
                                std::set<std::string>& edited) {
    std::set<std::string> names;
    for (const char* name : {"ada", "bo", "cy"})
        if (std::regex_search(line, std::regex("\\b" + std::string(name) + "\\b")))
            if (KavMaster* rig = RigNamed(name)) names.insert(rig->GetRootName());
    if (line.find("wing") != std::string::npos || names.empty()) names.insert(shown.begin(), shown.end());
    for (KavMaster* rig : CollectSceneRigs()) {
        const auto isBall = [](INode* node) { return node && !IsRigNode(node) && !node->IsRoot(); };
        const INode* centre = rig->GetNode(part::Horizontal, 0);
        const bool followsBall = std::any_of(std::begin(rig->ik.ikObjects), std::end(rig->ik.ikObjects), isBall) ||
                                 (centre && isBall(centre->Parent()));
        if (line.rfind("shared ", 0) == 0 || (line.find("wing") != std::string::npos && !rig->nodes.xtras.empty()) ||
            (line.find("Ball") != std::string::npos && followsBall))
            names.insert(rig->GetRootName());
    }
    edited = names;
    for (int round = 0; round < 3; ++round)
        for (KavMaster* rig : CollectSceneRigs()) {
            const auto follow = [&](INode* node) {
                KavMaster* other = node ? GetNodeMaster(node) : nullptr;
                if (other && names.count(other->GetRootName())) names.insert(rig->GetRootName());
            };
            for (INode* node : rig->ik.ikObjects) follow(node);
            if (const GlobalMoFlow* flow = rig->sources.moflow->sharedFlow)
                for (KavMaster* other : flow->Participants()) follow(other->GetNode(part::Horizontal, 0));
            follow(rig->ik.headTarget);
        }
    return names;
}

bool isQuick = false;  // only the last lines are looked at
int examineFrom = 0;   // what stands before it is only carried out

void Play(const Lines& lines, bool examineAll, bool atEnd) {
    Scene before;
    std::vector<std::shared_ptr<const Scene>> history = {
        std::make_shared<Scene>(before)};  // by steps that can be undone; null: not known
    int place = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        const std::string &line = lines[i], label = LabelOf(line);
        const bool isLast = i + 1 == lines.size();
        shared->line = int(i);
        Stage("the edit");
        std::set<std::string> selected;
        for (int n = 0; n < GetCOREInterface()->SelectedCount(); ++n)
            if (KavMaster* rig = GetNodeMaster(GetCOREInterface()->SelectedNode(n)))
                selected.insert(rig->GetRootName());
        if (GetMotionPanel().panelMaster) selected.insert(GetMotionPanel().panelMaster->GetRootName());
        std::set<std::string> edited;
        const std::set<std::string> mayChange = MayChange(line, selected, edited);
        isKeyValue = line.find("(kavel.getKey ") == 0;
        const unsigned made = theHold.StepsMade();
        EndAfter(20);
        const Outcome outcome = Do(line);
        const int steps = int(theHold.StepsMade() - made);
        Stage("a look at the scene after it");
        if (isQuick && i + 2 < lines.size()) {
            ShowAnew();
            continue;
        }
        Scene after;
        if (isLast || (examineAll && int(i) >= examineFrom)) {
            const bool isComparable =
                label != "time" && label != "rate" && label != "share" && before.modes == after.modes;
            const std::string difference = isComparable ? Compare(before, after) : "";
            const bool isMove = label == "undo" || label == "redo";
            if (outcome.refused && steps && Wants("7 refused"))
                Tell("7 refused, but a step", label,
                     OneLine(outcome.answer) + ": " + std::to_string(steps) + " undo steps");
            else if (outcome.refused && !difference.empty() && Wants("7 refused"))
                TellScene("7 refused, but changed", label, before, after, edited);
            else if (!outcome.refused && !steps && !difference.empty() && !MakesNoStep(label) &&
                     Wants("1 no step"))
                TellScene("1 no step", label, before, after, edited);
            else if (MakesNoStep(label) && !isMove && !difference.empty() && Wants("1 changes"))
                TellScene("1 changes", label, before, after, edited);
            else if (isComparable && !isMove && Wants("3 other rig")) {
                for (const auto& [name, rig] : after.rigs) {
                    const auto same =
                        std::find_if(before.rigs.begin(), before.rigs.end(),
                                     [&name](const auto& other) { return other.first == name; });
                    if (same == before.rigs.end() || mayChange.count(name)) continue;
                    const std::string other = Compare(
                        same->second, rig, before.time == after.time ? Times() : PresentTimes(before, after));
                    if (!other.empty()) Tell("3 other rig", label, name + ": " + other);
                }
            }
            Examine(label, before, after, steps, outcome.undone, edited);
        }
        // Undo and redo of several steps lead to what was there
        place += outcome.undone ? -outcome.undone : steps;
        if (outcome.undone && place >= 0 && place < int(history.size())) {
            const std::string difference =
                history[size_t(place)] ? Compare(*history[size_t(place)], after) : "";
            if (!difference.empty() && Wants("1 several steps") && (examineAll || isLast))
                Tell("1 several steps", label, difference);
        } else if (outcome.undone || (!steps && !Compare(before, after).empty())) {
            history.clear();
            place = 0;
        } else {
            history.resize(size_t(place - steps + 1));
        }
        history.resize(std::max(history.size(), size_t(place) + 1));
        history[size_t(place)] = std::make_shared<Scene>(after);
        ShowAnew();
        before = after;
        if (isLast && atEnd) {
            Stage("the end");
            InChild("end", [&] { ExamineFiles(after); });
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

// ---- Random lines

class Generator {
  public:
    Generator(unsigned seed, const Lines& controls) : random(seed), controls(controls) {}

    Lines Sequence(int length) {
        Lines lines;
        for (const auto& group : kScenes) {
            const std::string line = Expand(group[Pick(int(group.size()))]);
            if (!line.empty()) lines.push_back(line);
        }
        int total = 0;
        for (const EditRow& row : kEdits) total += row.weight;
        static const char* const wanted = std::getenv("FOCUS");
        for (int i = 0; i < length; ++i) {
            if (wanted && Pick(3)) {
                const EditRow& row = kEdits[Pick(int(std::size(kEdits)))];
                std::strstr(row.text, wanted) ? lines.push_back(Expand(row.text)) : void(--i);
                continue;
            }
            if (!controls.empty() && Pick(3) == 0) {
                const std::string& control = controls[size_t(Pick(int(controls.size())))];
                lines.push_back((Pick(4) == 0 && control.rfind("press", 0) == 0 ? "accept " : "") +
                                Expand(control));
                continue;
            }
            int at = Pick(total);
            for (const EditRow& row : kEdits)
                if ((at -= row.weight) < 0) {
                    lines.push_back(Expand(row.text));
                    break;
                }
        }
        return lines;
    }

    std::string Expand(std::string text) {
        const std::string rig = Pick(3) ? "ada" : "bo";
        for (size_t at; (at = text.find('$')) != std::string::npos;) {
            size_t end = at + 1;
            while (end < text.size() && std::isalpha(static_cast<unsigned char>(text[end]))) ++end;
            std::string word = text.substr(at + 1, end - at - 1), value;
            if (word.empty()) {  // a number
                int low = 0, high = 0, length = 0;
                sscanf(text.c_str() + at + 1, "%d..%d%n", &low, &high, &length);
                value = std::to_string(low + Pick(high - low + 1));
                end = at + 1 + size_t(length);
            } else if (word == "rig") {
                value = rig;
            } else if (word == "other") {
                value = rig == "ada" ? "bo" : "ada";
            } else if (word == "part") {
                value = kParts[size_t(Pick(int(kParts.size())))];
            } else {
                const auto& alternatives = kWords.at(word);
                value = alternatives[size_t(Pick(int(alternatives.size())))];
            }
            text.replace(at, end - at, value);
        }
        return text;
    }

  private:
    int Pick(int count) { return int(random() % unsigned(count)); }

    std::mt19937 random;
    const Lines& controls;
};

// ---- The controls of all pages and windows

void ListControls() {
    std::set<std::string> lines;
    const auto list = [&lines] {
        OpenAllPages();
        for (HWND window : AllWindows()) {
            const auto record = FindWindowRecord(window);
            if (!record || record->templateId || record->id <= 0 || !IsWindowVisible(window) ||
                !record->enabled)
                continue;
            int dialog = 0;
            std::string title;
            for (HWND outer = record->parent; outer && !dialog;) {
                const auto around = FindWindowRecord(outer);
                dialog = around ? around->templateId : 0;
                title = around ? around->text : "";
                outer = around ? around->parent : nullptr;
            }
            if (!dialog) continue;
            std::string tip = User::Tooltip(User::Find(dialog), record->id);
            if (tip.empty()) tip = record->text;
            if (tip.find("Play") != std::string::npos) continue;  // runs until the user stops it
            const std::string name = " -- " + title + ": " + OneLine(tip);
            const std::string place = std::to_string(dialog) + " " + std::to_string(record->id);
            if (ISpinnerControl* spinner = Take<ISpinnerControl>(window)) {
                Release(spinner);
                lines.insert("spin " + place + " $-5..9" + " -- " + title);
            } else if (ICustButton* button = Take<ICustButton>(window)) {
                Release(button);
                lines.insert("press " + place + name);
            } else if (record->windowClass == "Button") {
                lines.insert("press " + place + name);
            } else if (record->windowClass == "ListBox" || record->windowClass == "ComboBox" ||
                       record->windowClass == "SysTabControl32") {
                lines.insert("choose " + place + " $0..3" + " -- " + title);
            }
        }
    };
    for (const char* line :
         {"ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3).controller", "walk ada #walk 4",
          "panel motion", "click ada 0.3", "click ada 13.0", "click ada 8.1", "ada.footstepMode = true",
          "ada.footstepMode = false", "ada.figureMode = true", "ada.figureMode = false",
          "kavel.createLayer ada 1 \"up\"", "kavel.setCurrentLayer ada 0",
          "newSnippet ada.motionFlow \"walk.kav\" [20, 20]", "ada.motionMode = true",
          "ada.motionMode = false", "appendTrackgroup ada.mixer", "ada.mixerMode = true",
          "ada.mixerMode = false"}) {
        Do(line);
        list();
    }
    std::ofstream file("controls");
    for (const std::string& line : lines) file << line << "\n";
}

std::string Number(const char* name, const char* other) {
    const char* value = std::getenv(name);
    return value ? value : other;
}

// The host looks for clips in the folder in which it starts.
struct OwnFolder {
    OwnFolder() : folder(testing::TempDir() + "random_edits_" + std::to_string(getpid())) {
        std::filesystem::create_directories(folder);
        std::filesystem::current_path(folder);
    }
    std::string folder;
};

class RandomEdits : OwnFolder, public PanelTest {
  protected:
    RandomEdits() {
        std::filesystem::copy_file(EXAMPLES "/person.bvh", folder + "/person.bvh",
                                   std::filesystem::copy_options::overwrite_existing);
        shared = static_cast<Shared*>(
            mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
        findingsFile = "findings";
        errorFile = "errors";
        core->RedrawAll();
        run_script(("folder = \"" + folder + "/\"").c_str());
        run_script(kFunctions);
        run_script(kFiles);
        ResetHost();
        kavel::GetMotionPanel().ResetOpenPages();
    }
    ~RandomEdits() override {
        munmap(shared, sizeof(Shared));
        std::filesystem::current_path("/");
        std::filesystem::remove_all(folder);
    }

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
        isQuick = finding.rule != "1 several steps";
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
        InChild("answers", [&] {
            for (const std::string& line : lines) {
                const unsigned made = theHold.StepsMade();
                const Outcome outcome = Do(line);
                printf("%-100s %s %d steps %s\n", line.c_str(), outcome.refused ? "refused" : "done",
                       int(theHold.StepsMade() - made), outcome.answer.c_str());
            }
            fflush(stdout);
        });
        const auto findings = RunLines(lines, true, true);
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
                for (const char* line :
                     {"ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3 ponytail1Links:2 "
                      "prop1Exists:true).controller",
                      "bo = (kavel.createNew 180 0 [0, 90, 0] tailLinks:3 ponytail1Links:2 "
                      "prop1Exists:true).controller",
                      "walk ada #walk 5",
                      "wave bo",
                      "kavel.createLayer bo 1 \"up\"",
                      "wave bo",
                      "kavel.setCurrentLayer bo 0",
                      "panel motion",
                      "click bo 0.3",
                      "newSnippet ada.motionFlow \"walk.kav\" [20, 20]",
                      "ada.motionFlow.activeScript = addScript ada.motionFlow \"tour\"",
                      "addSnippet ada.motionFlow.activeScript ada.motionFlow.snippets[1]",
                      "newSnippet bo.motionFlow \"walk.kav\" [20, 20]",
                      "bo.motionFlow.activeScript = addScript bo.motionFlow \"tour\"",
                      "loadMixFile ada.mixer \"mix.mix\"",
                      "loadMixFile bo.mixer \"mix.mix\"",
                      "ada.figureMode = true; wing = kavel.createXtra ada 2 \"Wing\"; ada.figureMode = false",
                      "pose = kavel.copyKavPose ada (kavel.createCopyCollection ada \"Poses\") #snapNone",
                      "track = kavel.copyKavTrack ada (kavel.createCopyCollection ada \"Tracks\") "
                      "#[kavel.getNode ada #larm] #snapNone",
                      "ball = newBox [9, 9, 9]; ball.name = \"Ball\"",
                      "themixer.addTavoMixer #[findNode \"Ball\"] \"Things\""}) {
                    const Outcome made = Do(line);
                    if (made.refused) printf("SCENE %s: %s\n", line, made.answer.c_str());
                }
                std::string text;
                for (unsigned seed = 1; seed < 7; ++seed) {
                    const Lines none;
                    const std::string line = Generator(seed, none).Expand(row.text);
                    const unsigned made = theHold.StepsMade();
                    const Outcome outcome = Do(line);
                    text += (outcome.refused          ? " NO(" + outcome.answer.substr(0, 60) + ")"
                             : outcome.answer.empty() ? " ok"
                                                      : " ok(" + outcome.answer.substr(0, 60) + ")") +
                            std::to_string(theHold.StepsMade() - made);
                    theHold.Undo();
                }
                printf("%-90s %s\n", row.text, text.c_str());
                fflush(stdout);
            });
        }
        return;
    }
    const int sequences = std::stoi(Number("SEQUENCES", "4")), seed = std::stoi(Number("SEED", "1")),
              length = std::stoi(Number("LENGTH", "12"));
    const Lines controls = Controls();
    printf("%zu controls\n", controls.size());
    for (int i = 0; i < sequences; ++i) {
        const Lines lines = Generator(unsigned(seed + i), controls).Sequence(length);
        const auto start = std::chrono::steady_clock::now();
        examineFrom =
            i % 5 ? int(lines.size()) - length : 0;  // the scene's own lines are nearly always the same
        const auto findings = RunLines(lines, true, i % 3 == 0);
        const double seconds =
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        if (std::getenv("LOUD"))
            printf("-- seed %d, %.1f s, %zu findings\n", seed + i, seconds, findings.size());
        for (Finding finding : findings) {
            if (known[finding.Signature()]++) continue;
            const std::string detail = finding.detail;
            if (std::getenv("LOUD"))
                printf("-- %s, line %d: %s\n", finding.Signature().c_str(), finding.line,
                       lines[size_t(finding.line)].c_str()),
                    fflush(stdout);
            const Lines fewest = Shrink(lines, finding);
            if (fewest.empty())
                finding.detail =
                    "(not again when run alone; seed " + std::to_string(seed + i) + ") " + detail;
            tell(finding, fewest);
        }
    }
    printf("\n%zu kinds of faults in %d sequences\n", known.size(), sequences);
    for (const auto& [signature, count] : known) printf("%5d  %s\n", count, signature.c_str());
    EXPECT_TRUE(known.empty());
}

}  // namespace
