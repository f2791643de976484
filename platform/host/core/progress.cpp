/*
 * Holds the prompts, the progress display and the flags that tell long work to stop, all in one
 * state shared by the whole process. The display and prompts are only stored here, for others to
 * read. Long work calls in regularly; most of these calls deliver waiting messages first, so that
 * a cancel or closing request raised by a message is seen in the answer.
 */
#include "platform/host/core/progress.h"

#include <algorithm>
#include <vector>

#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/timer.h"
#include "platform/windows/window.h"

namespace {

constexpr size_t PROMPT_LENGTH = 180;
constexpr size_t TITLE_LENGTH = 255;

struct ProgressState {
    std::vector<std::string> prompts;
    std::string timedPrompt;
    int timedPromptEnds = 0;  // by the clock, while timedPrompt is not empty
    ProgressDisplay progress;
    int cancelled = 0;
    bool mustEnd = false;
};

ProgressState& State() {
    static ProgressState* state = new ProgressState;
    return *state;
}

// Cuts to a number of bytes, not characters; null gives an empty text. With length 180 and a
// two-byte UTF-8 character at bytes 179 and 180, byte 180 is a continuation byte, so the cut moves
// back to 179 and drops the whole character.
std::string Cut(const char* text, size_t length) {
    std::string cut = text ? text : "";
    if (cut.size() <= length) return cut;
    while (length > 0 && (cut[length] & 0xC0) == 0x80) --length;  // whole characters only
    return cut.substr(0, length);
}

}  // namespace

const ProgressDisplay& CurrentProgress() {
    return State().progress;
}

std::string CurrentPrompt() {
    ProgressState& state = State();
    // A timed prompt hides the stack without changing it; once it has run out, the top of the
    // stack shows again.
    if (!state.timedPrompt.empty() && ClockMs() - state.timedPromptEnds < 0) return state.timedPrompt;
    state.timedPrompt.clear();
    return state.prompts.empty() ? "" : state.prompts.back();
}

void Interface::PushPrompt(const char* text) {
    State().prompts.push_back(Cut(text, PROMPT_LENGTH));
}

void Interface::ReplacePrompt(const char* text) {
    std::vector<std::string>& prompts = State().prompts;
    // On an empty stack the text is pushed, so a later PopPrompt has something to remove.
    if (prompts.empty()) return PushPrompt(text);
    prompts.back() = Cut(text, PROMPT_LENGTH);
}

void Interface::PopPrompt() {
    std::vector<std::string>& prompts = State().prompts;
    if (!prompts.empty()) prompts.pop_back();
}

void Interface::ShowPrompt(const char* text, int milliseconds) {
    State().timedPrompt = Cut(text, PROMPT_LENGTH);
    State().timedPromptEnds = ClockMs() + milliseconds;
}

bool Interface::StartProgress(const char* title, bool showBar, unsigned (*work)(void*), void* argument) {
    ProgressState& state = State();
    if (state.progress.shown) return false;  // one at a time
    state.progress = {};
    state.progress.shown = true;
    state.progress.bar = showBar;
    state.progress.title = Cut(title, TITLE_LENGTH);
    // Cleared before messages run, so a cancel that arrives with them counts for this work.
    state.cancelled = 0;
    ProcessMessages();
    // Runs to its end inside this call, and its result is ignored. The display stays up until
    // EndProgress.
    if (work) work(argument);
    return true;
}

void Interface::UpdateProgress(int percent, bool showPercent, const char* title) {
    ProgressDisplay& progress = State().progress;
    if (progress.shown) {
        progress.percent = std::clamp(percent, 0, 100);
        progress.percentShown = showPercent;
        if (title) progress.title = Cut(title, TITLE_LENGTH);
    }
    ProcessMessages();
}

void Interface::EndProgress() {
    State().progress = {};
    ProcessMessages();
}

bool Interface::ProgressCancelled() {
    ProcessMessages();
    return State().cancelled != 0;
}

void Interface::SetProgressCancelled(int cancelled) {
    State().cancelled = cancelled;
}

void CancelProgressByUser() {
    State().cancelled = 1;
}

int Interface::RunMessages() {
    AdvancePlayback();
    ProcessMessages();
    return State().mustEnd ? 0 : 1;
}

void EndLongLoops(bool end) {
    State().mustEnd = end;
}

void WindowsMessageFilter::Run() {
    AdvancePlayback();
    ProcessMessages();
    // A negative state means that the key is down. The flag is not cleared again, so one press
    // seen here aborts for the life of this filter.
    if (GetKeyState(VK_ESCAPE) < 0) aborted = true;
}
