// Files are made of sections, each a run of tags. A section's reader is handed the tag that was just read
// from FileStream and says whose it is.
#pragma once

namespace kavel {

enum SectionResult : int {
    SectionEnded = 0,     // its last tag
    SectionGoesOn = 1,    // one of its tags; the values are read
    NotOfThisSection = 2  // nothing is read
};

}  // namespace kavel
