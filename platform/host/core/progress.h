// Prompts and progress as a test or the program reads them, and the filter that long work uses to stay
// answerable. The operations that change them belong to the core interface.
#pragma once

#include <string>

// What a progress display shows while it is up.
struct ProgressDisplay {
    bool shown = false;
    bool bar = false;
    bool percentShown = false;
    int percent = 0;
    std::string title;
};

const ProgressDisplay& CurrentProgress();

// The text on top of the stack of prompts, or one shown for a time; empty when there is none.
std::string CurrentPrompt();

// Long loops call Run now and then: it passes the waiting messages on once, without blocking.
class WindowsMessageFilter {
  public:
    void Run();
    bool Aborted() const { return aborted; }  // Escape was pressed since this filter was made

  private:
    bool aborted = false;
};

// What the user does to a long work: found at the next query.
void CancelProgressByUser();

// The host is closing: RunMessages answers 0 from now on.
void EndLongLoops(bool end);
