// From the frames of a capture to keys, one for each part and frame.
#pragma once

namespace kavel {

class MocapImport;
struct MarkerSolving;
struct SkeletonRecord;

// What the solving of markers depends on.
MarkerSolving SolvingFor(const MocapImport& import, const SkeletonRecord& record);

// All frames of the converted capture, up to the end of the source's motion. False when the user stopped it.
bool ConvertCaptureFrames(MocapImport& import, SkeletonRecord& source);

// The spine's keys again from the capture, after others were removed.
void RefitSpineKeys(const MocapImport& import, SkeletonRecord& record);

}  // namespace kavel
