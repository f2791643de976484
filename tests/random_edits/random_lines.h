// Random lines of the table of edits, and of the controls that pages and windows have.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <random>
#include <set>

#include "kavel/ui/resources.h"
#include "tests/random_edits/controls.h"
#include "tests/random_edits/edits.h"
#include "tests/random_edits/looks.h"
#include "tests/random_edits/scenes.h"
#include "tests/random_edits/words.h"

// Makes random command lines that one seed can bring back, and lists the controls that some of
// those lines work. Sequence and Each take lines from the table of edits and from the given
// controls, fill in their places for a rig and numbers, and hand them back as text. All their
// draws come from one engine, so the order of calls decides every later line. ListControls is
// apart from the class: it plays a fixed series of steps, gathers a line for each control found
// after each step, and writes them to a file.
class Generator {
  public:
    Generator(unsigned seed, const Lines& controls) : random(seed), controls(controls) {}

    // The result need not have this length: the scene lines and the start of the subject come on
    // top of it, and a line that is dropped isn't replaced by another.
    Lines Sequence(int length) {
        Lines lines;
        // Read once per process, as it is static. The text is a regular expression.
        static const char* const unwanted = std::getenv("WITHOUT");
        const auto add = [&](const std::string& line) {
            // The expanded line is tested, so a pattern can name a rig or a number. A dropped line
            // has already used its draws, so the other lines of that seed stay as they were.
            if (!line.empty() && !(unwanted && std::regex_search(line, std::regex(unwanted))))
                lines.push_back(line);
        };
        // One line from each group, in the order of the groups, before any edit.
        for (const auto& group : kScenes) add(Expand(group[Pick(int(group.size()))]));
        // Half of the rows are about one subject, as users' work is: most edits need others before them.
        static const char *const wanted = std::getenv("FOCUS"), *const only = std::getenv("SUBJECT");
        const int any = Pick(int(std::size(kSubjects)));
        // SUBJECT is an index that wraps around: with 10 subjects, 12 gives the one at 2. Text
        // without a number counts as 0.
        const Subject& subject = kSubjects[size_t(only ? std::atoi(only) : any) % std::size(kSubjects)];
        // FOCUS goes before SUBJECT, and SUBJECT before chance. Without either, one sequence in
        // two has no lines of its own and draws from the controls and the whole table.
        const std::vector<std::string> own = wanted            ? LinesWith(wanted)
                                             : only || Pick(2) ? LinesWith(subject.lines)
                                                               : Lines();
        // Picked once for the whole sequence, so that the rows of the subject go to the rig its
        // opening lines prepared. The member Expand picks a rig anew for each line instead.
        const std::string rig = Pick(3) ? "ada" : "bo";  // whose subject that is
        // With FOCUS the lines may belong to many subjects, so none is begun.
        if (!own.empty() && !wanted) {
            for (const char* line : {"panel motion", "click $rig 0.3"}) add(::Expand(line, rig, random));
            for (const char* line : subject.begin) add(::Expand(line, rig, random));
        }
        int total = 0;
        for (const EditRow& row : kEdits) total += row.weight;
        for (int i = 0; i < length; ++i) {
            // With own lines, two rows in three are taken from them. Of the rest a third are
            // controls, so out of 9 rows about 6 are own, 1 is a control and 2 come from the table
            // by weight.
            if (!own.empty() && Pick(3)) {
                add(::Expand(own[size_t(Pick(int(own.size())))], rig, random));
                continue;
            }
            if (!controls.empty() && Pick(3) == 0) {
                add(Expand(Use(controls[size_t(Pick(int(controls.size())))])));
                continue;
            }
            // A row owns as many values of the draw as its weight. With weights 5, 3 and 2 and a
            // draw of 6, the first leaves 1, the second leaves -2 and is taken. A row of weight 0
            // is never reached.
            int at = Pick(total);
            for (const EditRow& row : kEdits)
                if ((at -= row.weight) < 0) {
                    add(Expand(row.text));
                    break;
                }
        }
        return lines;
    }

    // Of the lines of the table and the controls that contain a text, one, and after it any other: each in
    // its turn, where it has something to work at.
    Lines Each(const char* wanted, int number) {
        Lines lines(std::begin(kSomethingForEach), std::end(kSomethingForEach));
        // Both lists draw from the engine for the controls they hold, so their order here is part
        // of what a seed gives.
        const Lines all = LinesWith(wanted), others = LinesWith("");
        // The number wraps around: with 40 lines, 43 gives the one at 3. At least one line has to
        // match, or there is nothing to divide by. The & belongs to own alone; rig is a string of
        // its own.
        const std::string &own = all[size_t(number) % all.size()], rig = Pick(3) ? "ada" : "bo";
        // The first subject whose pattern fits the line prepares the scene for it, and later ones
        // that fit as well are passed over.
        for (const Subject& subject : kSubjects) {
            if (!std::regex_search(own, std::regex(subject.lines))) continue;
            for (const char* line : subject.begin) lines.push_back(::Expand(line, rig, random));
            break;
        }
        lines.push_back(::Expand(own, rig, random));
        // This one may go to the other rig, since the member Expand picks again.
        lines.push_back(Expand(others[size_t(Pick(int(others.size())))]));
        return lines;
    }

    std::string Expand(const std::string& text) {
        const std::string rig = Pick(3) ? "ada" : "bo";
        return ::Expand(text, rig, random);
    }

  private:
    // Of the table and of the controls.
    Lines LinesWith(const char* text) {
        const std::regex wanted(text);
        Lines found;
        // Weights don't count here: each row that fits is listed once.
        for (const EditRow& row : kEdits)
            if (std::regex_search(row.text, wanted)) found.push_back(row.text);
        // The control is matched as it was listed, before Use puts a word in front of it.
        for (const std::string& control : controls)
            if (std::regex_search(control, wanted)) found.push_back(Use(control));
        return found;
    }
    // As it is, or with a dialog that is changed, and accepted or cancelled.
    std::string Use(const std::string& control) {
        // A press draws 0 to 7, so half of them get a word in front; a spin draws 3 to 7, so one
        // in five gets "dropped"; other lines get 7 and stay as they are. A range such as $1..99
        // is left for Expand to fill in.
        const int way = control.rfind("press", 0) == 0  ? Pick(8)
                        : control.rfind("spin", 0) == 0 ? 3 + Pick(5)
                                                        : 7;
        return (way == 0   ? "accept "
                : way == 1 ? "accept $1..99 "
                : way == 2 ? "dropped $1..99 "
                : way == 3 ? "dropped "
                           : "") +
               control;
    }
    int Pick(int count) { return PickBelow(count, random); }

    std::mt19937 random;
    // Not a copy: the list has to outlive the generator.
    const Lines& controls;
};

// ---- The controls of all pages and windows

inline void ListControls() {
    // A page seen after many steps gives its lines once, and the file comes out sorted.
    std::set<std::string> lines;
    const auto list = [&lines] {
        OpenAllPages();
        for (const UsableControl& control : UsableControls()) {
            std::string tip = User::Tooltip(User::Find(control.dialogId), control.id);
            if (tip.empty()) tip = control.text;
            if (tip.find("Play") != std::string::npos) continue;  // runs until the user stops it
            const std::string name = " -- " + control.title + ": " + OneLine(tip);
            const std::string place = std::to_string(control.dialogId) + " " + std::to_string(control.id);
            if (control.kind == UsableControl::Spinner) {
                lines.insert("spin " + place + " $-5..9" + " -- " + control.title);
            } else if (control.kind == UsableControl::List) {
                lines.insert("choose " + place + " $0..3" + " -- " + control.title);
                lines.insert("open " + place + " $0..3" + " -- " + control.title);
                // A list with an edit field as its first child can also be typed into, and so gets
                // a third line.
                const auto field = FindWindowRecord(GetWindow(control.window, GW_CHILD));
                if (field && field->windowClass == "Edit")
                    lines.insert("enter " + place + " $-5..99" + " -- " + control.title);
            } else if (control.kind == UsableControl::Text) {
                lines.insert("enter " + place + " $-5..99" + " -- " + control.title);
            } else {
                lines.insert("press " + place + name);
                // A flyoff can be pressed as it is or switched to another of its buttons, so it
                // gets both lines.
                if (control.kind == UsableControl::Flyoff) lines.insert("flyoff " + place + " $0..2" + name);
            }
        }
    };
    // Each line works on what the ones before it left, as the walk needs the rig of the first
    // line. The controls are listed after every line, so that those of a mode are caught before a
    // later line leaves it.
    for (const char* line : {"ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3 forearmTwistLinks:2 "
                             "prop1Exists:true).controller",
                             "walk ada #walk 4",
                             "params ada 15.0 1",
                             "panel motion",
                             "click ada 10.0",
                             "click ada 19.0",
                             "click ada 4.2",
                             "panel motion",
                             "click ada 0.3",
                             "click ada 13.0",
                             "click ada 8.1",
                             "ada.footstepMode = true",
                             "ada.footstepMode = false",
                             "ada.figureMode = true",
                             "wing = kavel.createXtra ada 2 \"Wing\"",
                             "click ada 0.1",
                             "ada.figureMode = false",
                             "kavel.createLayer ada 1 \"up\"",
                             "kavel.setCurrentLayer ada 0",
                             "newSnippet ada.motionFlow \"walk.kav\" [20, 20]",
                             "ada.motionMode = true",
                             "ada.motionMode = false",
                             "appendTrackgroup ada.mixer",
                             "ada.mixerMode = true",
                             "ada.mixerMode = false",
                             "click ada 0.3",
                             "kavel.copyPosture ada #pose true true true",
                             "kavel.loadMocapFile ada \"person.bvh\"",
                             "KavWorkBench.Open()",
                             "choose 547 1584 0",
                             "choose 547 1584 1",
                             "choose 547 1584 2",
                             "choose 547 1584 3",
                             "choose 547 1584 1 then choose 556 1557 1",
                             "choose 556 1557 2",
                             "choose 556 1557 3",
                             "choose 547 1584 3 then choose 549 1573 4",
                             "choose 549 1573 7",
                             "choose 549 1573 10",
                             "press 138 2186",
                             "ada.moveAllMode = true",
                             "ada.moveAllMode = false",
                             "params ada 8.1 1",
                             "params ada 0.3 1",
                             "params ada 12.0 1",
                             "params ada 13.0 1",
                             "params ada 10.0 1",
                             "press 316 2130 then press 414 1435",
                             "outing ada",
                             "press 418 2089",
                             "choose 418 1247 0 then press 418 2077",
                             "choose 418 1247 0 then press 418 2090",
                             "ada.motionMode = false",
                             "themixer.showMixer()",
                             "press 425 2174",
                             "draft 320 300 90",
                             "crossed ada",
                             "mix ada transition 40039",
                             "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; stage()",
                             "$things.tracktype = #transtrack",
                             "mix things transition 40039"}) {
        // A new engine with its default seed for each line: what one draws doesn't depend on the
        // lines before it, and is the same in every run.
        std::mt19937 random;
        Do(::Expand(line, "ada", random));
        list();
    }
    constexpr int LEFT_OUT[] = {rig_actions::PlayInRealTime, rig_actions::Bones, rig_actions::Objects,
                                rig_actions::BonesAndObjects};  // which runs on; and what nodes look like
    for (const auto& [name, id] :
         {std::pair("rig", GENERAL_ACTION_TABLE), std::pair("curves", CURVE_ACTION_TABLE)}) {
        const ActionTable* table = GetCOREInterface()->Actions()->Table(id);
        // Without a table the loop ends at once, and that group gives no actions.
        for (int i = 0; table && i < table->Count(); ++i)
            if (!std::ranges::count(LEFT_OUT, table->Action(i)->commandId))
                lines.insert(std::string("action ") + name + " " +
                             std::to_string(table->Action(i)->commandId));
    }
    std::ofstream file("controls");
    for (const std::string& line : lines) file << line << "\n";
}
