// Clips, transitions, scripts and tracks are known by a number that is never used twice. Copies for undo keep
// it, so that editors, scripts and undo find their record again, wherever it has moved.
#pragma once

namespace kavel {

inline int NewRecordId() {
    static int last = 0;
    return ++last;
}

}  // namespace kavel
