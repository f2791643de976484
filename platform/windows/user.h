// A test plays the user, who acts on windows as a hand would: with messages, capture, focus, activation and
// notifications in their order. An action on a missing, hidden or disabled control does nothing and answers
// false. Each action ends with ProcessMessages(), and begins with it where it looks at a control first.
//
// What blocks (message boxes, modal dialogs, file dialogs, context menus) is answered by what was prepared
// before the call; each preparation serves the next one of its kind. Unprepared, a message box takes its
// default button, a dialog is closed by its close box, a file dialog is cancelled, and a menu yields nothing.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/windows/handles.h"

struct Shown {
    enum Kind { Box, Dialog, FileDialog, Menu, Beep, DebugText } kind;
    int templateId = 0;
    std::string title;
    std::string text;
    int answer = 0;
};

// The layer's own messages to controls that hold several items, such as toolbars.
constexpr unsigned WM_PRESSITEM = 0xBF01;  // wParam: the item's id; answer 1 pressed, 2 hidden or disabled
constexpr unsigned WM_ITEMTOOLTIP =
    0xBF02;  // wParam: the item's id or 0; lParam: std::string*; answer 1 filled

class User {
  public:
    static HWND Find(int templateId, int nth = 0);  // open dialog or page
    static bool Press(HWND dialog, int id);         // any button, also of toolbars and menu bar
    static bool Select(HWND dialog, int id, std::vector<int> rows);  // list, combo, list view, tabs
    static bool DoubleClick(HWND dialog, int id, int row);
    static bool Type(HWND dialog, int id, const std::string& text);  // in place of the text there
    static bool EditLabel(HWND dialog, int id, int row, const std::string& text);
    static bool Slide(HWND dialog, int id, int position);  // track bar, scroll bar; SB_HORZ, SB_VERT
    static void Close(HWND window);
    static void Size(HWND window, int kind, int width, int height);  // SIZE_RESTORED and so on
    static void Mouse(HWND window, int message, int x, int y, int delta = 0);
    static void Key(int key, bool down);
    static std::string Tooltip(HWND dialog, int id);

    static void AnswerBox(int button);
    static void InDialog(int templateId, std::function<void(HWND)> play);
    // Without paths the name that the dialog proposes is taken.
    static void ChooseFile(std::vector<std::string> paths, int filter = 1,
                           std::function<void(HWND)> panel = {});
    static void PickMenu(int command);

    static std::vector<Shown>& log;  // what was shown, in its order

    static bool SavePicture(HWND window, const std::string& path);  // a PNG file, with its children
    static void StepClock(int ms);  // time moves only by this at each reading; 0 returns to real time
    static void Reset();            // drops answers and log, releases keys; before each test
};
