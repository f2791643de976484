/*
 * Keeps the open levels as a stack and the finished steps in two lists, undo and redo. Put adds a
 * record to the top level; AcceptTop passes a closing level's records to the level below, or makes
 * a step of them when it was the last. CancelTop and Undo run records backwards, Redo runs them
 * forwards, and a Run counts up running meanwhile, so that calls made by the records open or close
 * no level.
 */
#include "platform/host/edit/hold.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/host/core/core_interface.h"
#include "platform/host/edit/selection.h"
#include "platform/host/scene/references.h"

namespace {

constexpr size_t longestName = 80;

struct Entry {
    std::unique_ptr<RestoreObj> record;
    bool ended = false;
};
using Records = std::vector<Entry>;

struct Level {
    bool group = false;
    Records records;
    std::string innerName;  // of the latest hold that was accepted inside
};

struct Step {
    std::string name;
    Records records;
};

// Counts bytes, not characters. If a two-byte character fills bytes 79 and 80, name[80] is its
// second half, so end goes back to 79 and the whole character is dropped. Null gives an empty
// name.
std::string Shortened(const char* text) {
    std::string name = text ? text : "";
    if (name.size() <= longestName) return name;
    size_t end = longestName;
    while (end > 0 && (name[end] & 0xC0) == 0x80) --end;  // leaves no half character
    name.resize(end);
    return name;
}

}  // namespace

struct Hold::State {
    std::vector<Level> levels;
    std::deque<Step> undo, redo;  // the latest step last
    Records setAside;             // put while nothing held
    std::vector<std::function<void()>> whenRestored;
    int suspended = 0;
    int running = 0;
    bool clearAfterRun = false;
    unsigned stepsMade = 0;
    int stepLimit = 20;

    bool Closed() const { return suspended > 0 || running > 0; }

    // While records run or die, what they do to the scene must not be recorded again.
    struct Run {
        State& state;
        explicit Run(State& state) : state(state) { ++state.running; }
        ~Run() {
            if (--state.running == 0 && state.clearAfterRun) state.ClearSteps();
        }
    };

    void End(Entry& entry) {
        if (std::exchange(entry.ended, true)) return;
        entry.record->EndHold();
    }
    void End(Records& records) {
        PluginCall call;
        // By index, since EndHold may put another record into this same vector, which can move its
        // elements; the new record is then ended too.
        for (size_t i = 0; i < records.size(); ++i) End(records[i]);
    }
    void Delete(Records records) {
        Run run(*this);
        PluginCall call;
        while (!records.empty()) records.pop_back();  // what was made last goes first
    }
    void Delete(std::deque<Step>& steps) {
        for (std::deque<Step> gone = std::exchange(steps, {}); !gone.empty(); gone.pop_back()) {
            Delete(std::move(gone.back().records));
        }
    }
    void DropSetAside() {
        Records gone = std::exchange(setAside, {});
        End(gone);
        Delete(std::move(gone));
    }

    void Restore(Records& records, int isUndo) {
        Run run(*this);
        PluginCall call;
        // The last change is taken back first, as later records may build on earlier ones. The
        // records stay in place, which TakeBack and Undo rely on.
        for (size_t i = records.size(); i-- > 0;) records[i].record->Restore(isUndo);
        FinishRestoring();
    }
    void Redo(Records& records) {
        Run run(*this);
        PluginCall call;
        for (Entry& entry : records) entry.record->Redo();
        FinishRestoring();
    }
    void FinishRestoring() {
        RestoreRecordedSelection();
        for (const auto& finish : std::exchange(whenRestored, {})) finish();
    }
    void ClearSteps() {
        // Reset first, since each Delete below has a Run of its own, whose end would otherwise
        // call ClearSteps again.
        clearAfterRun = false;
        Delete(undo);
        Delete(redo);
    }

    void Open(bool group) {
        DropSetAside();
        if (!levels.empty()) End(levels.back().records);
        levels.emplace_back().group = group;
    }

    void AcceptTop(const char* text) {
        Level level = std::move(levels.back());
        levels.pop_back();
        // Who hears that the level ends may record more in the one below: that came later.
        const size_t place = levels.empty() ? 0 : levels.back().records.size();
        // EndHold may put records below, behind place. With 3 records there, 2 in this level and 1
        // put now, the late one sits at index 3 until the two are inserted there, and ends at 5.
        End(level.records);
        if (level.records.empty()) return;
        std::string name = Shortened(text);
        if (name.empty()) name = std::move(level.innerName);
        if (!levels.empty()) {
            Level& below = levels.back();
            below.records.insert(below.records.begin() + long(place),
                                 std::move_iterator(level.records.begin()),
                                 std::move_iterator(level.records.end()));
            if (!name.empty()) below.innerName = std::move(name);
            return;
        }
        const auto isChange = [](const Entry& entry) { return entry.record->Size() > 0; };
        // One record with a Size above 0 keeps the whole step, including the records of 0. If none
        // has, the records are destroyed and the redo list stays.
        if (std::ranges::none_of(level.records, isChange)) return Delete(std::move(level.records));
        undo.push_back({std::move(name), std::move(level.records)});
        ++stepsMade;
        Delete(redo);
        TrimSteps();
    }
    void CancelTop(int isUndo) {
        Level level = std::move(levels.back());
        levels.pop_back();
        Restore(level.records, isUndo);
        End(level.records);
        Delete(std::move(level.records));
    }
    void TrimSteps() {
        while (int(undo.size()) > stepLimit) {
            Records gone = std::move(undo.front().records);
            undo.pop_front();
            Delete(std::move(gone));
        }
    }
    // Accepts the holds above the topmost group. False without a group.
    bool CloseToGroup() {
        // Counts the levels above the group before closing them, since removing a level
        // invalidates the iterator. For hold, group, hold, hold the count is 2, and the group is
        // left on top for the caller.
        auto group =
            std::find_if(levels.rbegin(), levels.rend(), [](const Level& level) { return level.group; });
        if (group == levels.rend()) return false;
        for (auto above = group - levels.rbegin(); above > 0; --above) AcceptTop("");
        return true;
    }
};

constinit Hold theHold;

Hold::State& Hold::Get() const {
    if (!state_) state_ = new State;
    return *state_;
}

void Hold::Begin() {
    if (!Get().Closed()) Get().Open(false);
}

// A hold below a group is enough: with a hold and a group above it records are taken, into the
// group's level; with a group alone they are not.
bool Hold::Holding() const {
    const State& state = Get();
    return !state.Closed() && std::any_of(state.levels.begin(), state.levels.end(),
                                          [](const Level& level) { return !level.group; });
}

void Hold::Put(RestoreObj* record) {
    if (!record) return;
    State& state = Get();
    // While the hold is suspended or records run, this goes to setAside even if levels are open,
    // and so never becomes part of a step.
    Records& records = Holding() ? state.levels.back().records : state.setAside;
    records.push_back({std::unique_ptr<RestoreObj>(record)});
}

void Hold::EndSetAside() {
    if (Get().running == 0) Get().DropSetAside();
}

void Hold::Accept(const char* text) {
    State& state = Get();
    if (state.Closed() || state.levels.empty() || state.levels.back().group) return;
    state.AcceptTop(text);
}

void Hold::Cancel(int isUndo) {
    State& state = Get();
    if (state.Closed() || state.levels.empty() || state.levels.back().group) return;
    state.CancelTop(isUndo);
}

// The same records are restored again at the next call or at Cancel, so Restore(0) must bear being
// repeated.
void Hold::TakeBack() {
    State& state = Get();
    if (state.Closed() || state.levels.empty() || state.levels.back().group) return;
    state.Restore(state.levels.back().records, 0);
}

void Hold::End() {
    CloseTo(0, "");
}

void Hold::Suspend() {
    ++Get().suspended;
}

void Hold::Resume() {
    State& state = Get();
    if (state.suspended > 0) --state.suspended;
}

void Hold::SuperBegin() {
    if (!Get().Closed()) Get().Open(true);
}

void Hold::SuperAccept(const char* text) {
    State& state = Get();
    if (!state.Closed() && state.CloseToGroup()) state.AcceptTop(text);
}

void Hold::SuperCancel() {
    State& state = Get();
    if (!state.Closed() && state.CloseToGroup()) state.CancelTop(0);
}

int Hold::Depth() const {
    return static_cast<int>(Get().levels.size());
}

// Closes groups as well as holds. Only the lowest level that closes gets the text: from depth 3 to
// 1, level 3 gets an empty one and level 2 the text.
void Hold::CloseTo(int depth, const char* text) {
    State& state = Get();
    if (state.Closed()) return;
    while (Depth() > std::max(depth, 0)) state.AcceptTop(Depth() == depth + 1 ? text : "");
}

void Hold::CancelTo(int depth) {
    State& state = Get();
    while (!state.Closed() && Depth() > std::max(depth, 0)) state.CancelTop(0);
}

static void ShowChange() {
    GetCOREInterface()->RedrawAll();
}

bool Hold::Undo() {
    State& state = Get();
    if (state.Closed()) return false;
    CloseTo(0, "");  // what somebody forgot to accept is the step to undo
    if (state.undo.empty()) return false;
    {
        // Covers the push too: a ClearUndo from a record waits until the step is in the redo list,
        // and then deletes it with the others.
        State::Run run(state);
        Step step = std::move(state.undo.back());
        state.undo.pop_back();
        state.Restore(step.records, 1);
        state.redo.push_back(std::move(step));
    }
    ShowChange();
    return true;
}

bool Hold::Redo() {
    State& state = Get();
    if (state.Closed()) return false;
    // An open hold with changes becomes a new step here, which empties the redo list, so Redo then
    // returns false.
    CloseTo(0, "");
    if (state.redo.empty()) return false;
    {
        State::Run run(state);
        Step step = std::move(state.redo.back());
        state.redo.pop_back();
        state.Redo(step.records);
        state.undo.push_back(std::move(step));
    }
    ShowChange();
    return true;
}

const char* Hold::UndoName() const {
    return Get().undo.empty() ? "" : Get().undo.back().name.c_str();
}

const char* Hold::RedoName() const {
    return Get().redo.empty() ? "" : Get().redo.back().name.c_str();
}

void Hold::ClearUndo() {
    State& state = Get();
    if (state.running > 0) {
        state.clearAfterRun = true;  // the step that runs would lose its records under its feet
        return;
    }
    state.DropSetAside();
    state.ClearSteps();
}

unsigned Hold::StepsMade() const {
    return Get().stepsMade;
}

bool Hold::HasSteps() const {
    return !Get().undo.empty() || !Get().redo.empty();
}

void Hold::SetStepLimit(int steps) {
    Get().stepLimit = std::max(steps, 0);
    // While records run the trimming is left to the next new step. Steps in the redo list are not
    // counted.
    if (Get().running == 0) Get().TrimSteps();
}

bool Hold::RunningRecords() const {
    return Get().running > 0;
}

void Hold::WhenRestored(std::function<void()> finish) {
    Get().whenRestored.push_back(std::move(finish));
}
