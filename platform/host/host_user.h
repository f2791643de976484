// A test plays the user: what `User` does for windows, this does for the host's controls, viewports and track
// view. An action on something missing, hidden or disabled does nothing and answers false. Each one ends with
// the delivery of the waiting messages.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/windows/handles.h"

class ClassDesc;
class Control;
class INode;
class Interval;
struct Point3;
struct IPoint2;
struct AnimationFileChoice;

struct CurvePoint {
    int t;
    float value;
};

class HostUser {
  public:
    // Panels and viewports.
    static void ShowTask(int task);  // 0 create, 4 motion, -1 none
    static bool Create(ClassDesc* description, std::vector<IPoint2> drag, bool accept = true);
    static bool Click(INode* node, bool add = false);  // selects, or picks in a pick mode; null = a miss
    static bool Drag(int tool, std::vector<Point3> steps, bool accept = true);  // each counts from the press
    static void PressDelete();
    static void CancelProgress();  // found at the next query

    // Host controls.
    static bool Spin(HWND dialog, int id, std::vector<double> steps, bool accept = true);
    static bool TypeValue(HWND dialog, int id, std::string text);
    static bool Return(HWND dialog, int id, std::string text);  // custom edit
    static bool RightClick(HWND dialog, int id);
    static bool PickFlyoff(HWND dialog, int id, int entry);

    // Track view and actions. Shifts and deltas count from the press.
    static bool RunAction(uint32_t table, int id);
    static int ClickTrack(Control* track, int t, int flags);  // selects keys
    static void DragKeys(Control* track, std::vector<int> shifts, bool clone = false, bool accept = true);
    static bool OpenTrackParams(Control* track);

    // On a track's curve. Who clicks takes what lies there; the rest acts on the selected keys.
    static int ClickCurve(Control* track, CurvePoint at, int flags);
    static void DragValues(Control* track, std::vector<float> deltas, bool accept = true);
    static void ScaleValues(Control* track, float origin, std::vector<float> scales, bool accept = true);
    static bool DragTangent(Control* track, CurvePoint handle, std::vector<CurvePoint> to,
                            bool accept = true);
    // Numbers, or formulas over n, the present frame or value. An empty field stays as it is.
    static bool TypeKey(Control* track, std::string frame, std::string value);
    static bool SaveTrackPicture(Control* track, Interval range, bool curves, std::string path);

    // Answers prepared before the call that blocks; each serves the next dialog of its kind.
    static void PickNodes(std::vector<std::string> names, std::string mixerName = "", bool check = false);
    static void PickColour(std::vector<COLORREF> drag, bool accept);
    static void PickFolder(std::string path);
    static void PickAnimationFiles(std::vector<std::string> animations, std::string map = "");
    static void AnswerOnce(int button, bool dontShowAgain);

    static void Reset();  // drops prepared answers, before each test
};

// Prepared answers as the dialogs take them; each is used up. False when nothing was prepared.
struct PreparedNodes {
    std::vector<std::string> names;
    std::string mixerName;
    bool check = false;
};
struct PreparedColour {
    std::vector<COLORREF> drag;
    bool accept = false;
};
struct PreparedBox {
    int button = 0;
    bool dontShowAgain = false;
};
bool TakePrepared(PreparedNodes& answer);
bool TakePrepared(PreparedColour& answer);
bool TakePrepared(PreparedBox& answer);
bool TakePreparedFolder(std::string& answer);
bool TakePrepared(AnimationFileChoice& answer);
