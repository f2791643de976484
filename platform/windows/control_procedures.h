// The procedures of the standard controls and what they share. For the layer's own sources.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "platform/windows/control_look.h"
#include "platform/windows/controls.h"
#include "platform/windows/window_record.h"

constexpr int rowHeight = 14;  // of lists

struct ControlKind {
    const char* word;  // in dialog templates
    const char* windowClass;
    WNDPROC procedure;
};
// Null for a word that names a registered class.
const ControlKind* FindControlKind(const std::string& word);

// What CreateWindow knows without any registration.
std::map<std::string, WNDPROC> StandardClasses();

constexpr unsigned WM_CAPTURECHANGED = 0x215;  // to a control that dies while a button is held on it

LRESULT LabelProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT FrameProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT PushButtonProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT CheckBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT RadioButtonProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT HeaderButtonProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT ListBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT MultiListBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT EditProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT DropListProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT ComboBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT ListViewProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT TrackBarProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT ProgressBarProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT TabsProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT ScrollBarProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);

// What a control of this kind keeps, made on first use. The caller's pointer keeps it over a call that could
// destroy the control.
template <class State>
std::shared_ptr<State> StateOf(HWND window) {
    auto record = FindWindowRecord(window);
    if (!record) return std::make_shared<State>();
    if (!record->state) record->state = std::make_shared<State>();
    auto state = std::dynamic_pointer_cast<State>(record->state);
    return state ? state : std::make_shared<State>();
}

// Paints a control: background, clear text mode, the text colour of its state.
class ControlPaint {
  public:
    explicit ControlPaint(HWND window);
    ~ControlPaint();
    ControlPaint(const ControlPaint&) = delete;
    ControlPaint& operator=(const ControlPaint&) = delete;

    void Box(const RECT& box, COLORREF fill) { DrawBox(dc, box, fill); }
    void Text(int x, int y, const std::string& text);

    HDC dc;
    RECT area;

  private:
    HWND window;
    PAINTSTRUCT paint;
};

// A list with more rows than it has room for is turned by the wheel, and marks on its right edge where it is.
constexpr int listMarkWidth = 7;
int CountShownRows(HWND list);
int KeepRowShown(HWND list, int top, int row);  // the new first row
int TurnList(HWND list, int top, int count, WPARAM wheel);
void MarkPlaceInList(ControlPaint& paint, int top, int count);

// Shortened to a width by dots: at its end, and a path at its beginning, since the end tells files apart.
std::string FitText(HDC dc, const std::string& text, int width);

// Sends WM_NOTIFY to the parent; the record begins with the header.
LRESULT NotifyParent(HWND control, int code, NMHDR& header);

// The list of a combo box opens, a row is chosen, it closes. False without such a row.
bool ChooseInCombo(HWND combo, int row);
// Edits a row's label in place. False when the dialog refuses.
bool EditListViewLabel(HWND list, int row, const std::string& text);
// The user moves a track bar or scroll bar: a control, or with SB_HORZ and SB_VERT a window's own.
void MoveBar(HWND window, int bar, int position);
