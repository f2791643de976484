// Names that are typed into a combo box.
#pragma once

#include <functional>

#include "platform/windows/handles.h"

namespace kavel {

// A name is taken with each character. The first one makes the undo step, and the next ones belong to it.
void TakeTypedName(HWND box, int undoText, const std::function<void()>& take);
void EndTypedName();  // the next character is for another name

// Leaves the cursor where the user types while the box is filled anew.
class KeptCursor {
  public:
    explicit KeptCursor(HWND box);
    ~KeptCursor();
    KeptCursor(const KeptCursor&) = delete;
    KeptCursor& operator=(const KeptCursor&) = delete;

  private:
    HWND box;
    int start = 0, end = 0;
};

}  // namespace kavel
