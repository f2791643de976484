// Looks at a scene after an edit. Each runs in a process of its own, since a look may pose rigs at other
// times, which takes a pose without keys, and what it finds goes into a file that all processes write.
#pragma once

#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <regex>

#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/part_euler_settings.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "tests/random_edits/pictures.h"
#include "tests/random_edits/rules.h"
#include "tests/random_edits/scenes.h"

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
inline Shared* shared;
inline std::string findingsFile, errorFile;
inline std::string wantedRule;  // while shrinking: no other is looked at

inline bool Wants(const std::string& rule) {
    static const char* const chosen = std::getenv("RULES");
    if (chosen && !std::strchr(chosen, rule[0])) return false;
    return wantedRule.empty() || wantedRule[0] == '9' || wantedRule.compare(0, rule.size(), rule) == 0;
}
inline void Stage(const std::string& text) {
    snprintf(shared->stage, sizeof shared->stage, "%s", text.c_str());
}

inline std::string OneLine(std::string text) {
    for (char& c : text)
        if (c == '\n' || c == '\t') c = ' ';
    return text;
}

inline void Tell(const std::string& rule, const std::string& label, const std::string& detail) {
    std::ofstream(findingsFile, std::ios::app)
        << rule << '\t' << label << '\t' << OneLine(detail) << '\t' << shared->line << std::endl;
}

inline std::string LabelOfPart(const std::string& whole) {
    static const std::regex changes("^(accept |dropped )?((ctrl|shift|alt|tab|escape) |[0-9]+ )");
    const std::string line = std::regex_replace(whole, changes, "$1");
    std::smatch found;
    static const std::regex user(
        "^(axes|tool|close)|"
        "^(accept |dropped )?(press|flyoff|right|choose|open|spin|type|enter) [0-9]+ [0-9]+( [0-9-]+)?"
        "( -- .*)?|"
        "^(accept |dropped )?(undo|redo|curves|time|rate|animate|panel|click\\+?|drag [a-z]+|keys|copykeys|"
        "curve|bend|value|params|filter|repair|section|deletekey|shared "
        "[a-z]+|share|step|point|height|pivot|drop|"
        "grab [a-z]+|menu [a-z]+|dragclip|range|merge|handle|mouse [a-z]+|pane [a-z]+ [a-z]+|size [0-9]+|"
        "tread|fetch|clone)\\b|"
        "^action [a-z]+ [0-9]+");
    if (std::regex_search(line, found, user))
        return std::regex_replace(
            found.str(),
            std::regex("^((accept |dropped )?(choose|open|spin|enter|flyoff) [0-9]+ [0-9]+) [0-9-]+"), "$1");
    static const std::regex name(
        "(kavel\\.(?!get|createCopyCollection|createNew|(selectKeys|save[A-Za-z]*) "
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

// What kind of edit a line is: the same for other rigs, nodes and numbers.
inline std::string LabelOf(const std::string& line) {
    std::string label;
    for (const std::string& part : SplitLine(line)) label += (label.empty() ? "" : kThen) + LabelOfPart(part);
    return label;
}

inline bool MakesNoStep(const std::string& label) {
    if (label.find(kThen) != std::string::npos) return false;
    for (const char* word : {"time",      "play",   "savePicture", "ask",   "rate",
                             "axes",      "centre", "limit",       "tool",  "curves",
                             "animate",   "panel",  "click",       "undo",  "redo",
                             "range",     "merge",  "part",        "fetch", "displayTrajectories",
                             "kavel.save"})
        if (label.rfind(word, 0) == 0) return true;
    return false;
}

// How a rig's nodes are drawn is the rig's own choice, and no edit to undo. On its page, neither is how the
// body falls.
inline bool ChoosesDisplay(const std::string& label) {
    return label.starts_with("displayBones") || label.starts_with("displayObjects") ||
           label.starts_with("press 302 1362") || label.starts_with("press 302 1363");
}

// On their page, or by script.
inline bool ShowsTwistPose(const std::string& label) {
    return label.find(" 632 ") != std::string::npos || label.find("TwistPose") != std::string::npos;
}

// Some faults show after any edit. They are told once, not for each.
inline void TellScene(const std::string& rule, const std::string& label, const Scene& before,
                      const Scene& after, const std::set<std::string>& edited) {
    const std::string difference = Compare(before, after);
    if (difference.empty()) return;
    const std::string name = difference.substr(0, difference.find(':'));
    const Scene::Rig *rig = before.Find(name), *now = after.Find(name);
    const bool isOnlyNow = rig && now && Compare(*rig, *now, PresentTimes(before, after)).empty();
    if (isOnlyNow && label == "play") return;  // a pose without keys lasts until the time changes
    if (isOnlyNow) return Tell(rule, "only the pose of the present time", difference);
    if (rig && !edited.count(name)) return Tell(rule, "a rig that the edit isn't for", difference);
    Tell(rule, label, difference);
}

// What is read again differs in many ways. Each kind of node, or of record, is told once.
inline void TellFiles(const std::string& rule, const std::string& difference) {
    if (difference.empty()) return;
    static const std::regex place("^[^:]*: (?:[A-Z][a-z]*[0-9]* )?([^\"0-9]*[a-z])");
    std::smatch found;
    Tell(rule + (std::regex_search(difference, found, place) ? ": " + found.str(1) : ""), "end", difference);
}

// ---- A forked look

// Seconds of its own: the machine may be busy with others.
inline void EndAfter(int seconds) {
    const itimerval timer = {{0, 0}, {seconds, 0}};
    setitimer(ITIMER_VIRTUAL, &timer, nullptr);
}

inline int Await(pid_t child, std::string& error) {
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == 0) return 0;
    std::ifstream file(errorFile);
    std::string line, place;
    error = WIFSIGNALED(status) && WTERMSIG(status) == SIGVTALRM ? "hangs"
            : WIFSIGNALED(status)                                ? strsignal(WTERMSIG(status))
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

inline void InChild(const std::string& label, const std::function<void()>& look) {
    fflush(stdout);
    const pid_t child = fork();
    if (child == 0) {
        EndAfter(20);
        [&look]() noexcept { look(); }();  // the test's own end isn't the child's business
        _exit(0);
    }
    std::string error;
    if (Await(child, error)) Tell("9 crash", label, std::string(shared->stage) + ": " + error);
}

// Of the rig that the panel shows; empty without one, also before a new rig is drawn.
inline std::string ShownRigName() {
    const auto* shown = GetMotionPanel().panelMaster;
    const char* name = shown ? const_cast<KavMaster*>(shown)->GetRootName() : nullptr;
    return name ? name : "";
}

struct Look {
    std::string label;
    bool isOther;  // the panel's rig isn't the one that was edited
    bool isKeyValue;
    std::set<std::string> edited;
    bool curves = true, panel = true, paths = true, pictures = true;  // told once for an edit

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
        check("5 picture", pictures, ComparePictures);
        check("6 trajectory", paths, CompareTrajectories);
        check("5 panel", panel, ComparePanel);
        check("4 curves", curves, CompareCurves);
    }
};

inline bool isKeyValue = false;  // the present line sets one

inline void Go(int steps, bool undo) {
    while (steps-- > 0) undo ? theHold.Undo() : theHold.Redo();
    GetCOREInterface()->RedrawAll();
}

// For a child alone: to take a scene down would cost more than the process has left to live.
inline const Scene& SeeInChild() {
    return *new Scene;
}

// Each look may pose the rig at other times, which takes a pose without keys: they are kept apart.
inline void Examine(const std::string& label, const Scene& before, const Scene& after, int steps, int undone,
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
            const Scene& back = SeeInChild();
            if (!Compare(before, back).empty()) return TellScene("1 " + there, label, before, back, edited);
            Stage(again);
            Go(count, !undoFirst);
            TellScene("1 " + again, label, after, SeeInChild(), edited);
        });
    if (Wants("2 order") || Wants("2 held keys"))
        InChild(label, [&] {
            Stage("other order of times");
            const std::string other = Wants("2 order") ? CompareOrders() : "";
            if (!other.empty()) return Tell("2 order", label, other);
            if (!Wants("2 held keys")) return;
            Stage("held keys solved anew");
            for (KavMaster* rig : CollectSceneRigs()) UpdateDependentIKObjectKeys(*rig);
            GetCOREInterface()->RedrawAll();
            const std::string difference = Compare(after, SeeInChild(), OnlyWhatShows);
            if (!difference.empty()) Tell("2 held keys", label, difference);
        });
    if (Wants("4") || Wants("5") || Wants("6"))
        InChild(label, [&] {
            const std::string shown = ShownRigName();
            Look look{label, !shown.empty() && !edited.count(shown), isKeyValue, edited};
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

// Whatever somebody does to look or to save is no edit, also within one.
inline void ExamineLooking() {
    const std::pair<const char*, std::function<void()>> looks[] = {
        {"saving", [] { GetCOREInterface()->SaveScene("looked.scene"); }},
        {"drawing",
         [] {
             GetCOREInterface()->RedrawAll();
             DrawTheViews();
         }},
        {"other times", [] { CompareOrders(); }},
        {"curves", [] { LookAtCurves(true); }},
        {"windows", RefreshWindows},
        {"windows opened",
         [] {
             for (const char* line : {"themixer.showMixer()", "KavWorkBench.Open()"}) Do(line);
         }},
    };
    for (const auto& [name, look] : looks)
        InChild(name, [&] {
            Stage(name);
            theHold.End();
            const unsigned made = theHold.StepsMade();
            theHold.Begin();
            look();
            theHold.End();
            if (theHold.StepsMade() != made) Tell("1 step without an edit", name, theHold.UndoName());
        });
}

// Clips follow the switch for strides only when the scene is opened. One that has got another file shows the
// former one until that is loaded, also after that was undone.
inline bool hasUnreadClips = false, hasRenamedClips = false;

inline void ExamineFiles(const Scene& scene) {
    constexpr int TICKS_PER_SECOND = 4800, USUAL_RATE = 30;
    Interface* core = GetCOREInterface();
    const bool isKept = std::none_of(scene.rigs.begin(), scene.rigs.end(), [](const auto& rig) {
        const KavMaster& master = *rig.second.master;
        bool isAnchored = false;
        for (SkeletonRecord& layer : LayersOf(*master.records.record))
            for (int limb : kLimbs) isAnchored |= GetLimbRecordOfPart(layer, limb)->holdFlag != 0;
        const bool hasClipsOfOtherRate =
            (master.sources.moflow->NumSnippets() > 0 || master.modes.mixerMode) &&
            GetTicksPerFrame() != TICKS_PER_SECOND / USUAL_RATE;  // they fit it when read again
        const bool hasChangedClips =
            std::ranges::any_of(master.sources.moflow->Clips(), [](const auto& clip) {
                return clip->motion &&
                       clip->motion->clipEdited;  // their files lack that, as the user is told
            });
        const bool showsOther =
            master.modes.ownMotion || master.sources.moflow->editing;  // saved is its own motion
        return isAnchored || showsOther || hasClipsOfOtherRate || hasChangedClips ||
               ShowsEditedPose(master) || master.evaluation.presentPose;
    });
    if (Wants("8 panel opened")) {
        Stage("panel closed and opened");
        InChild("end", [] {
            const std::string difference = ComparePanelOpenedAgain();
            if (!difference.empty()) Tell("8 panel opened", "end", difference);
        });
    }
    if (!isKept || hasUnreadClips || scene.rigs.empty()) return;  // by files: rigs store the copies, too
    if (Wants("8 own motion")) {
        InChild("end", [&] {
            for (const auto& [name, rig] : scene.rigs) {
                KavMaster& master = *rig.master;
                if (master.records.record->figureMode || master.modes.motionFlowMode ||
                    master.modes.mixerMode || master.modes.footstepMode ||
                    master.records.record->layerNumber || modeSwitches.moveAllMode)
                    continue;
                Stage("own motion of " + name);
                SkeletonRecord& record = *master.records.record;
                bool hasPropWithoutKeys = false;
                for (int i = 0; i < 3; ++i)
                    hasPropWithoutKeys |= record.propExists[i] && record.props[i].keys.records.empty();
                if (hasPropWithoutKeys) HangPropsOnParents(record);  // so does each motion that is loaded
                const Scene& own = hasPropWithoutKeys ? SeeInChild() : scene;
                master.SaveKavFile("own.kav", false, false, nullptr, nullptr);
                const std::string saving = Compare(own, Scene(), OnlyWhatShows);
                TellFiles("8 own motion: saving changes it", saving);
                LoadMotionFile(master, "own.kav",
                               {.options = {.ZeroFootHeight = 0},  // the feet would come down to the ground
                                .promptMode = ReportNothing,
                                .waitCursor = false});
                TellFiles("8 own motion", Compare(own, Scene(), OnlyWhatShows));
                break;
            }
        });
    }
    if (Wants("8 scene")) {
        Stage("scene saved and opened");
        const bool showsFootsteps = std::any_of(scene.rigs.begin(), scene.rigs.end(), [](const auto& rig) {
            return rig.second.master->modes.footstepMode != 0;
        });
        if (showsFootsteps) return;  // as long as they are selected
        if (!core->SaveScene("saved.scene")) return Tell("8 scene", "end", "can't be saved");
        copyPasteOptions.loadSceneCollections = true;           // whatever the user has chosen
        const int scaleStrides = modeSwitches.ScaleStrideMode;  // clips are read as it says
        core->ResetScene();
        modeSwitches.ScaleStrideMode = scaleStrides;
        if (!core->OpenScene("saved.scene")) return Tell("8 scene", "end", "can't be opened");
        core->RedrawAll();
        TellFiles("8 scene", Compare(scene, Scene(), OnlyWhatShows));
    }
}

inline std::unique_ptr<const Scene> nextScene;  // before anything was edited

inline void MakeNextScene() {
    ResetHost();
    kavel::GetMotionPanel().ResetOpenPages();
    kavel::partEulerSettings = {};  // new rigs are keyed as others were last
    showsTwistPose = false;
    for (const char* line : kNextScene) Do(line);
}

inline void ExamineNextScene() {
    Stage("the next scene");
    MakeNextScene();
    const std::string difference = Compare(*nextScene, Scene());
    if (!difference.empty()) Tell("0 next scene", "end", difference);
}
