// What the legs do in their steps, as the user interface names it.
#pragma once

#include <string>

namespace kavel {

struct SkeletonRecord;

struct LegStateTexts {
    std::string left;
    std::string right;
};
// Of the current posture. A marked one ends with an asterisk; with labels each begins with its side.
LegStateTexts FormatLegStateTexts(const SkeletonRecord& record, bool markLeft, bool markRight,
                                  bool withLabels);

}  // namespace kavel
