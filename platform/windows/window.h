// Windows, their messages, the keyboard and the cursor.
//
// A window is a procedure, a parent or owner, a rectangle, a text and a picture. It has no frame, and scroll
// bars and menu bar take no room: client size and window size are equal. Nothing is shown anywhere;
// User (user.h) plays the person in front of the screen. A procedure's answer is the message's answer;
// nonzero also means handled.
#pragma once

#include "platform/windows/handles.h"

struct MSG {
    HWND hwnd;
    unsigned message;
    WPARAM wParam;
    LPARAM lParam;
};

constexpr unsigned WM_CREATE = 0x1;  // to windows of a registered class, before CreateWindow returns
constexpr unsigned WM_DESTROY = 0x2;
constexpr unsigned WM_MOVE = 0x3;
constexpr unsigned WM_SIZE = 0x5;
constexpr unsigned WM_ACTIVATE = 0x6;
constexpr unsigned WM_SETFOCUS = 0x7;
constexpr unsigned WM_KILLFOCUS = 0x8;
constexpr unsigned WM_ENABLE = 0xA;
constexpr unsigned WM_SETREDRAW = 0xB;
constexpr unsigned WM_SETTEXT = 0xC;
constexpr unsigned WM_GETTEXT = 0xD;
constexpr unsigned WM_PAINT = 0xF;
constexpr unsigned WM_CLOSE = 0x10;
constexpr unsigned WM_MOUSEACTIVATE = 0x21;
constexpr unsigned WM_DRAWITEM = 0x2B;
constexpr unsigned WM_SETFONT = 0x30;
constexpr unsigned WM_GETFONT = 0x31;
constexpr unsigned WM_NOTIFY = 0x4E;
constexpr unsigned WM_GETDLGCODE = 0x87;  // lParam: the key message
constexpr unsigned WM_KEYDOWN = 0x100;
constexpr unsigned WM_KEYUP = 0x101;
constexpr unsigned WM_CHAR = 0x102;  // wParam: the character's code point
constexpr unsigned WM_INITDIALOG = 0x110;
constexpr unsigned WM_COMMAND = 0x111;
constexpr unsigned WM_SYSCOMMAND = 0x112;
constexpr unsigned WM_HSCROLL = 0x114;
constexpr unsigned WM_VSCROLL = 0x115;
constexpr unsigned WM_CTLCOLORSTATIC = 0x138;
constexpr unsigned WM_MOUSEMOVE = 0x200;
constexpr unsigned WM_LBUTTONDOWN = 0x201, WM_LBUTTONUP = 0x202, WM_LBUTTONDBLCLK = 0x203;
constexpr unsigned WM_RBUTTONDOWN = 0x204, WM_RBUTTONUP = 0x205;
constexpr unsigned WM_MBUTTONDOWN = 0x207, WM_MBUTTONUP = 0x208;
constexpr unsigned WM_MOUSEWHEEL = 0x20A;
constexpr unsigned WM_USER = 0x400;
constexpr unsigned WM_TAKEFOCUS = 0x402;  // to a page of a panel

constexpr WPARAM SC_CLOSE = 0xF060;                                          // WM_SYSCOMMAND
constexpr WPARAM SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2;  // WM_SIZE
constexpr WPARAM WA_INACTIVE = 0, WA_ACTIVE = 1, WA_CLICKACTIVE = 2;         // WM_ACTIVATE
constexpr WPARAM MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 0x10;
constexpr LRESULT DLGC_WANTALLKEYS = 4;  // WM_GETDLGCODE

constexpr unsigned WS_POPUP = 0x80000000, WS_CHILD = 0x40000000, WS_VISIBLE = 0x10000000;
constexpr unsigned WS_DISABLED = 0x08000000, WS_VSCROLL = 0x00200000, WS_HSCROLL = 0x00100000;
constexpr unsigned WS_GROUP = 0x00020000, WS_TABSTOP = 0x00010000;

constexpr int VK_BACK = 8, VK_TAB = 9, VK_RETURN = 13, VK_SHIFT = 16, VK_CONTROL = 17, VK_MENU = 18;
constexpr int VK_ESCAPE = 27, VK_SPACE = 32, VK_LEFT = 37, VK_UP = 38, VK_RIGHT = 39, VK_DOWN = 40,
              VK_DELETE = 46;

// Two halves of a word parameter; LOWORD and HIWORD are unsigned, the others signed.
constexpr int LOWORD(std::uintptr_t word) {
    return static_cast<int>(word & 0xFFFF);
}
constexpr int HIWORD(std::uintptr_t word) {
    return static_cast<int>(word >> 16 & 0xFFFF);
}
constexpr int GET_X_LPARAM(LPARAM word) {
    return static_cast<std::int16_t>(word & 0xFFFF);
}
constexpr int GET_Y_LPARAM(LPARAM word) {
    return static_cast<std::int16_t>(word >> 16 & 0xFFFF);
}
constexpr int GET_WHEEL_DELTA_WPARAM(WPARAM word) {
    return static_cast<std::int16_t>(word >> 16 & 0xFFFF);
}
constexpr LPARAM MAKELPARAM(int low, int high) {
    return static_cast<LPARAM>((static_cast<std::uint32_t>(high) << 16) |
                               (static_cast<std::uint32_t>(low) & 0xFFFF));
}
constexpr WPARAM MAKEWPARAM(int low, int high) {
    return static_cast<WPARAM>(MAKELPARAM(low, high));
}

// --- Making and finding windows ---

// Adds a kind of window for CreateWindow and dialog templates. The standard controls stand in controls.h.
int RegisterClass(const char* name, WNDPROC procedure);
// The procedure of a class, so that another class can build on it; null when there is none.
WNDPROC ClassProcedure(const char* name);

HWND CreateWindow(const char* windowClass, const char* text, unsigned style, int x, int y, int width,
                  int height, HWND parent, int id, HMODULE module);
// The window hears WM_DESTROY while it, its user value and its children still work; then the children go,
// then the window. Dialogs that it owns go first.
int DestroyWindow(HWND window);
int IsWindow(HWND window);

int GetClassName(HWND window, char* buffer, int size);
// Children and their children, until the callback answers 0.
int EnumChildWindows(HWND window, int (*callback)(HWND child, LPARAM value), LPARAM value);
constexpr int GW_HWNDFIRST = 0, GW_HWNDLAST = 1, GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_OWNER = 4, GW_CHILD = 5;
HWND GetWindow(HWND window, int relation);
HWND GetParent(HWND window);  // of a floating window its owner
HWND SetParent(HWND window, HWND parent);
HWND GetDlgItem(HWND window, int id);
int GetDlgCtrlID(HWND window);

constexpr int GWL_WNDPROC = -4, GWL_HINSTANCE = -6, GWL_STYLE = -16, GWL_USERDATA = -21;
constexpr int classValue = 0;  // one more value, for the class of the window
std::intptr_t GetWindowLong(HWND window, int index);
std::intptr_t SetWindowLong(HWND window, int index, std::intptr_t value);  // answers the value before
LRESULT CallWindowProc(WNDPROC procedure, HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
constexpr int GCL_HICONSM = -34;
std::intptr_t GetClassLong(HWND window, int index);
std::intptr_t SetClassLong(HWND window, int index, std::intptr_t value);

// --- Place, state, text ---

int MoveWindow(HWND window, int x, int y, int width, int height, int repaint);
constexpr unsigned SWP_NOSIZE = 1, SWP_NOMOVE = 2, SWP_NOZORDER = 4, SWP_NOREDRAW = 8, SWP_NOACTIVATE = 0x10;
constexpr unsigned SWP_SHOWWINDOW = 0x40, SWP_HIDEWINDOW = 0x80;
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(std::uintptr_t{1});
int SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, unsigned flags);

constexpr int SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWMINIMIZED = 2, SW_SHOWMAXIMIZED = 3,
              SW_SHOWNOACTIVATE = 4;
constexpr int SW_SHOW = 5, SW_MINIMIZE = 6, SW_SHOWNA = 8, SW_RESTORE = 9;
int ShowWindow(HWND window, int command);  // answers whether it was shown
int IsWindowVisible(HWND window);          // with all its parents
int EnableWindow(HWND window, int enable);
int IsWindowEnabled(HWND window);
int SetWindowText(HWND window, const char* text);
int GetWindowText(HWND window, char* buffer, int size);

int GetClientRect(HWND window, RECT* rectangle);
int GetWindowRect(HWND window, RECT* rectangle);  // on the screen
struct WINDOWPLACEMENT {
    int showCmd;
    RECT rcNormalPosition;  // of a child in its parent
};
int GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement);
int ClientToScreen(HWND window, POINT* point);
int ScreenToClient(HWND window, POINT* point);
int GetCursorPos(POINT* point);
constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXVSCROLL = 2, SM_CYHSCROLL = 3;
int GetSystemMetrics(int index);

// --- Painting: drawing.h has BeginPaint and the rest ---

int InvalidateRect(HWND window, const RECT* rectangle, int erase);
int UpdateWindow(HWND window);                  // paints now what is invalid in it
int ScrollWindow(HWND window, int dx, int dy);  // the picture and the child windows

// --- Focus, mouse, keys ---

HWND SetFocus(HWND window);
HWND GetFocus();
HWND SetCapture(HWND window);  // all mouse messages go to it
HWND GetCapture();
int ReleaseCapture();
short GetKeyState(int key);  // negative while the key is down

// --- Messages ---

// Runs the procedure inside the call.
LRESULT SendMessage(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
int PostMessage(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
// Delivers the queue in order, then paints what is invalid. Modal loops, the host's message processing and
// User call it; it never runs by itself.
void ProcessMessages();
// What the host does before and after each window procedure.
void SetProcedureFrame(void (*before)(), void (*after)());
// Gets each pressed key before the window that has the focus; true keeps it from that window.
void SetKeyHook(bool (*hook)(HWND focus, int key));

int MessageBeep(unsigned type);
void OutputDebugString(const char* text);

// --- Cursors ---

constexpr int IDC_ARROW = 32512, IDC_WAIT = 32514;
HCURSOR LoadCursor(HMODULE module, int id);  // with a null module one of the two above
HCURSOR SetCursor(HCURSOR cursor);           // answers the one before
HCURSOR GetCursor();
