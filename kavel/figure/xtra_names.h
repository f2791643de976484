// Names of Xtras. They are kept in a field of fixed size: what is longer is cut.
#pragma once

#include <string>

namespace kavel {

struct SkeletonRecord;

void SetXtraRecordName(SkeletonRecord& record, int xtra, const std::string& name);
void MakeUniqueXtraName(SkeletonRecord& record, int xtra);  // the default name with the lowest free number
std::string FormatNumberedName(const std::string& name, int number);  // "Xtra01", "Xtra10"

}  // namespace kavel
