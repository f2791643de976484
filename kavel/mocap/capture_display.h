// What a capture shows in the viewports beside the rig: its markers, and the converted figure
// with the paths of its joints.
// All answer whether something was drawn.
#pragma once

class Box3;
class ViewExp;

namespace kavel {

class KavMaster;

// Markers that are worn on a node, those that the rig doesn't know, and those of props. A box grows instead
// of a drawing when it is given.
int DrawKnownMarkers(int part, int link, int t, ViewExp& view, Box3* box = nullptr);
int DrawUnknownMarkers(int t, ViewExp& view, Box3* box = nullptr);
int DrawPropMarkers(int t, ViewExp& view, Box3* box = nullptr);

// The converted figure beside the rig, as lines.
int DrawCaptureFigure(int t, ViewExp& view);
void GrowBoxByCaptureFigure(int t, Box3& box);

// Where the joints of the converted figure are in every frame. Built once for each conversion.
void BuildCaptureJointCache();
int DrawCaptureTrajectory(KavMaster& master, int part, int link, ViewExp& view);
void GrowBoxByCaptureTrajectory(int part, int link, Box3& box);

// Drawing in the viewports.
int DrawNodeMarkers(KavMaster& rig, int part, int link, int t, ViewExp* view, unsigned flags);

}  // namespace kavel
