// What happens to the scripts of a flow as a whole: which transitions they use, which of them use the
// selection.
#include <algorithm>

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr std::size_t kLineLength = 50;

}  // namespace

// Missing transitions are made first, so that they get marked as well. Returns the index of the
// first clip, -1 for a script without items and 0 when no script is active.
int MoFlow::ActivateTransitions() {
    if (activeScript) activeScript->MakeTransitions();
    MarkActiveTransitions(0);
    if (!activeScript) return 0;
    return activeScript->items.empty() ? -1 : GetSnippetIndex(activeScript->items[0].snippet);
}

void MoFlow::MarkActiveTransitions(int recompute) {
    // Marks are only set below, so those of transitions that the script no longer uses have to be
    // cleared first.
    Clips().ClearActiveTransitions();
    if (activeScript)
        for (std::size_t i = 0; i + 1 < activeScript->items.size(); ++i)
            if (Transition* transition = activeScript->GetTransitionFrom(int(i))) transition->active = 1;
    if (!recompute) return;
    ComputeAnimation(1, 0);
    if (master) ExtendAnimRangeToMotion(*master);
}

// Keeps the items up to and including last: 2 leaves three of five, -1 leaves none. The clamp also
// prevents growth, which would append items without clips.
void MoFlow::TrimActiveScript(int last) {
    if (!activeScript) return;
    auto& items = activeScript->items;
    items.resize(std::clamp(last + 1, 0, int(items.size())));
    ActivateTransitions();
    UpdateScriptListBox(false, true);
}

void MoFlow::ClearActiveScript() {
    TrimActiveScript(-1);
}

std::string MoFlow::MakeUniqueScriptName() {
    char base[100];
    GetStringBuf(text::NewScriptName, base, sizeof base);
    std::vector<std::string> names;
    for (const auto& script : scripts) names.push_back(script->name);
    const int number = FirstFreeNumber(base, names);
    // Number 0 gives no name at all, not the bare base.
    return number ? base + std::to_string(number) : std::string();
}

// Despite its name it returns flags, not a count: entry i belongs to scripts[i]. They hold only as
// long as no script is added, removed or moved.
std::vector<bool> MoFlow::CountScriptsUsingSelection() {
    std::vector<bool> marked(scripts.size());
    const auto mark = [&](auto uses) {
        for (std::size_t i = 0; i < scripts.size(); ++i)
            if (uses(*scripts[i])) marked[i] = true;
    };
    for (const auto& clip : Clips()) {
        if (IsSnippetSelected(clip.get()))
            mark([&](const Script& script) { return script.IncludesSnippet(clip.get()); });
        // Transitions are looked through for each clip, selected or not, as they can be selected
        // on their own.
        for (const auto& transition : clip->transitions)
            if (transition->selected)
                mark([&](const Script& script) { return script.IncludesTransition(transition.get()); });
    }
    return marked;
}

std::string MoFlow::FormatAffectedScriptNames(const std::vector<bool>& marked) const {
    std::string text, line;
    auto left = std::count(marked.begin(), marked.end(), true);
    for (std::size_t i = 0; i < marked.size(); ++i) {
        if (!marked[i]) continue;
        const std::string& name = scripts[i]->name;
        // The line already includes its last comma and space: with 40 characters there, a name of
        // 11 makes 51 and starts a new line.
        if (line.size() + name.size() > kLineLength) {
            text += line + "\n";
            line.clear();
        }
        line += name;
        // Counted down so that no comma follows the last name.
        if (--left > 0) line += ", ";
    }
    return text + line + "\n";
}

int MoFlow::ConfirmScriptsUsingSelection(const std::vector<bool>& marked, int ask) {
    const bool isUsed = std::find(marked.begin(), marked.end(), true) != marked.end();
    // The text ends in a line break even without names, so the unused case has to be passed on as
    // an empty string to be recognised.
    return TellScriptsUsingSelection(isUsed ? FormatAffectedScriptNames(marked) : "", ask != 0);
}

// With ask, true means go on: nothing is affected, or the user pressed OK. Without ask the message
// only informs, and the result is false as soon as there are names.
bool TellScriptsUsingSelection(const std::string& names, bool ask) {
    if (names.empty()) {
        if (!ask) ShowResourceMessage(text::NoScriptPlaysSelection, 1);
        return true;
    }
    std::string text = LoadResourceCStr(text::ScriptsPlaySelection).Data();
    if (ask) text += std::string("\n") + LoadResourceCStr(text::ScriptsGoToo).Data();
    text += "\n\n" + names;
    const int answer =
        MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(text::Title).Data(),
                   ask ? MB_OKCANCEL | MB_ICONQUESTION : MB_OK | MB_ICONINFORMATION);
    return ask && answer == IDOK;
}

void MoFlow::DeleteTranInfo(Transition& transition, int way) {
    // The last way can't be deleted, so number 0 stays valid for the items reset below.
    if (transition.tranInfos.size() < 2 || way < 0 || way >= int(transition.tranInfos.size())) return;
    transition.DeleteTranInfo(way);
    for (MoFlow* flow : Sharers())
        for (const auto& script : flow->scripts)
            for (int i = 0; i < int(script->items.size()); ++i) {
                if (script->GetTransitionFrom(i) != &transition) continue;
                int& played = script->items[i].tranIndex;
                // Deleting way 1 leaves 0 as it is, sends items that played 1 to way 0 and moves 2
                // down to 1, so each other item goes on playing the way it had.
                played = played == way ? 0 : played > way ? played - 1 : played;
            }
}

void MoFlow::DeleteAffectedScripts(const std::vector<bool>& marked, int refresh) {
    Script* active = activeScript;
    bool deleted = false;
    // From the back, so that the flags still match the scripts that are left to check.
    for (int i = int(marked.size()) - 1; i >= 0; --i) {
        if (!marked[i] || !GetScript(i)) continue;
        if (GetScript(i) == active) active = nullptr;
        DeleteScript(i);
        deleted = true;
    }
    // The active script stays active if it survived; otherwise the first one that is left takes
    // over.
    activeScript = active ? active : GetScript(0);
    if (!refresh) return;
    UpdateScriptCombo();
    UpdateScriptListBox(!deleted, true);
    RefreshRolloutButtons();
}

}  // namespace kavel
