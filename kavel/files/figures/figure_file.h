// Figure files: a rig without its motion, as text.
#pragma once

namespace kavel {

struct SkeletonRecord;

bool WriteFigureFile(SkeletonRecord& record, const char* path);

// The figure, its twist settings, or both. False when the file cannot be used, or with neither: the record is
// then as it was.
bool ReadFigureFile(SkeletonRecord& record, const char* path, bool figure, bool twists);

}  // namespace kavel
