/*
 * Gives windowing, drawing, menu, dialog and simulated-user operations bodies that report their
 * name through Unbuilt and do nothing else. Arguments are ignored, and out parameters stay as the
 * caller left them. The empty braces answer 0, false, null or an empty string, according to the
 * return type. An operation that gets a real body elsewhere must leave here, since a program can
 * hold only one definition of it; user.cpp, for one, defines the same User members.
 */
#include "platform/windows/unbuilt.h"

#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"
#include "platform/windows/file_dialog.h"
#include "platform/windows/image_list.h"
#include "platform/windows/menu.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"

// Zero is the failure answer in Windows. The name and the procedure are not kept, so
// ClassProcedure has nothing to find.
int RegisterClass(const char* name, WNDPROC procedure) {
    Unbuilt("RegisterClass");
    return {};
}

WNDPROC ClassProcedure(const char* name) {
    Unbuilt("ClassProcedure");
    return {};
}

// No window comes into being and no creation message is sent; null is the failure answer.
HWND CreateWindow(const char* windowClass, const char* text, unsigned style, int x, int y, int width,
                  int height, HWND parent, int id, HMODULE module) {
    Unbuilt("CreateWindow");
    return {};
}

int DestroyWindow(HWND window) {
    Unbuilt("DestroyWindow");
    return {};
}

// Zero says that the handle names no window, which suits the null that CreateWindow answers.
int IsWindow(HWND window) {
    Unbuilt("IsWindow");
    return {};
}

// The buffer gets no text and no terminating zero; the length 0 is the caller's only sign not to
// read it.
int GetClassName(HWND window, char* buffer, int size) {
    Unbuilt("GetClassName");
    return {};
}

// The callback is not called, as for a window without children.
int EnumChildWindows(HWND window, int (*callback)(HWND child, LPARAM value), LPARAM value) {
    Unbuilt("EnumChildWindows");
    return {};
}

// Null ends a walk over children or siblings at its first step.
HWND GetWindow(HWND window, int relation) {
    Unbuilt("GetWindow");
    return {};
}

HWND GetParent(HWND window) {
    Unbuilt("GetParent");
    return {};
}

HWND SetParent(HWND window, HWND parent) {
    Unbuilt("SetParent");
    return {};
}

HWND GetDlgItem(HWND window, int id) {
    Unbuilt("GetDlgItem");
    return {};
}

int GetDlgCtrlID(HWND window) {
    Unbuilt("GetDlgCtrlID");
    return {};
}

// In Windows 0 can be a failure or a stored value, so a caller that keeps a pointer here has to
// test it before use.
std::intptr_t GetWindowLong(HWND window, int index) {
    Unbuilt("GetWindowLong");
    return {};
}

// The value is dropped: a later GetWindowLong does not give it back.
std::intptr_t SetWindowLong(HWND window, int index, std::intptr_t value) {
    Unbuilt("SetWindowLong");
    return {};
}

// The given procedure does not run, so a subclass that passes messages on gets 0 for each.
LRESULT CallWindowProc(WNDPROC procedure, HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    Unbuilt("CallWindowProc");
    return {};
}

std::intptr_t GetClassLong(HWND window, int index) {
    Unbuilt("GetClassLong");
    return {};
}

std::intptr_t SetClassLong(HWND window, int index, std::intptr_t value) {
    Unbuilt("SetClassLong");
    return {};
}

int MoveWindow(HWND window, int x, int y, int width, int height, int repaint) {
    Unbuilt("MoveWindow");
    return {};
}

int SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, unsigned flags) {
    Unbuilt("SetWindowPos");
    return {};
}

// In Windows this answer is the earlier state and not success: 0 means that the window was hidden
// before.
int ShowWindow(HWND window, int command) {
    Unbuilt("ShowWindow");
    return {};
}

// Zero makes a test such as CanReach in user.cpp answer false at its first line.
int IsWindowVisible(HWND window) {
    Unbuilt("IsWindowVisible");
    return {};
}

// This too is an earlier state in Windows: 0 means that the window was not disabled.
int EnableWindow(HWND window, int enable) {
    Unbuilt("EnableWindow");
    return {};
}

int IsWindowEnabled(HWND window) {
    Unbuilt("IsWindowEnabled");
    return {};
}

int SetWindowText(HWND window, const char* text) {
    Unbuilt("SetWindowText");
    return {};
}

// Length 0 reads as an empty title, but the buffer is not even terminated; a caller that uses it
// regardless must have cleared it.
int GetWindowText(HWND window, char* buffer, int size) {
    Unbuilt("GetWindowText");
    return {};
}

// The rectangle is not written. ClickMiddle in user.cpp clears its own first and so would work
// with an area of 0 by 0.
int GetClientRect(HWND window, RECT* rectangle) {
    Unbuilt("GetClientRect");
    return {};
}

int GetWindowRect(HWND window, RECT* rectangle) {
    Unbuilt("GetWindowRect");
    return {};
}

int GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement) {
    Unbuilt("GetWindowPlacement");
    return {};
}

// Windows converts the point in place; here (5, 7) stays (5, 7), still in client coordinates.
int ClientToScreen(HWND window, POINT* point) {
    Unbuilt("ClientToScreen");
    return {};
}

int ScreenToClient(HWND window, POINT* point) {
    Unbuilt("ScreenToClient");
    return {};
}

int GetCursorPos(POINT* point) {
    Unbuilt("GetCursorPos");
    return {};
}

// A size of 0 can reach the caller's arithmetic, so it must not be used as a divisor unchecked.
int GetSystemMetrics(int index) {
    Unbuilt("GetSystemMetrics");
    return {};
}

int InvalidateRect(HWND window, const RECT* rectangle, int erase) {
    Unbuilt("InvalidateRect");
    return {};
}

int UpdateWindow(HWND window) {
    Unbuilt("UpdateWindow");
    return {};
}

int ScrollWindow(HWND window, int dx, int dy) {
    Unbuilt("ScrollWindow");
    return {};
}

// Null can mean that no window had the focus before, so it does not prove a failure.
HWND SetFocus(HWND window) {
    Unbuilt("SetFocus");
    return {};
}

HWND GetFocus() {
    Unbuilt("GetFocus");
    return {};
}

HWND SetCapture(HWND window) {
    Unbuilt("SetCapture");
    return {};
}

HWND GetCapture() {
    Unbuilt("GetCapture");
    return {};
}

int ReleaseCapture() {
    Unbuilt("ReleaseCapture");
    return {};
}

// The sign bit tells that a key is held, so 0 is a key that is up. HeldKeys in user.cpp then adds
// neither Shift nor Control.
short GetKeyState(int key) {
    Unbuilt("GetKeyState");
    return {};
}

// No window procedure runs. AskItems in user.cpp takes 0 as an item that is not known and asks the
// next control.
LRESULT SendMessage(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    Unbuilt("SendMessage");
    return {};
}

// The message is dropped, not queued for ProcessMessages; 0 is the failure answer.
int PostMessage(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    Unbuilt("PostMessage");
    return {};
}

// Returns at once. It does not call RunTimers, so timers that are due stay due until something
// else does.
void ProcessMessages() {
    Unbuilt("ProcessMessages");
}

// Neither function is kept or called.
void SetProcedureFrame(void (*before)(), void (*after)()) {
    Unbuilt("SetProcedureFrame");
}

int MessageBeep(unsigned type) {
    Unbuilt("MessageBeep");
    return {};
}

// Only the operation's name reaches standard error, and only the first time; the text itself is
// dropped.
void OutputDebugString(const char* text) {
    Unbuilt("OutputDebugString");
}

HCURSOR LoadCursor(HMODULE module, int id) {
    Unbuilt("LoadCursor");
    return {};
}

HCURSOR SetCursor(HCURSOR cursor) {
    Unbuilt("SetCursor");
    return {};
}

HCURSOR GetCursor() {
    Unbuilt("GetCursor");
    return {};
}

// Null, so the caller has to test the pointer before it reads any pixels.
Picture* WindowPicture(HWND window) {
    Unbuilt("WindowPicture");
    return {};
}

Picture* BitmapPicture(HBITMAP bitmap) {
    Unbuilt("BitmapPicture");
    return {};
}

// No file is created or changed at the path, and the rows are not read.
bool WritePng(const std::string& path, int width, int height, int channels, const unsigned char* rows) {
    Unbuilt("WritePng");
    return {};
}

// The structure is not filled in, so its update rectangle holds whatever the caller put there.
HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
    Unbuilt("BeginPaint");
    return {};
}

int EndPaint(HWND window, const PAINTSTRUCT* paint) {
    Unbuilt("EndPaint");
    return {};
}

HDC GetDC(HWND window) {
    Unbuilt("GetDC");
    return {};
}

int ReleaseDC(HWND window, HDC dc) {
    Unbuilt("ReleaseDC");
    return {};
}

HDC CreateCompatibleDC(HDC dc) {
    Unbuilt("CreateCompatibleDC");
    return {};
}

int DeleteDC(HDC dc) {
    Unbuilt("DeleteDC");
    return {};
}

// In Windows this is the object selected before, which callers select again when they are done;
// here they would hand back null.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object) {
    Unbuilt("SelectObject");
    return {};
}

int DeleteObject(HGDIOBJ object) {
    Unbuilt("DeleteObject");
    return {};
}

// Not a valid mode: the mapping modes of Windows begin at 1, MM_TEXT.
int GetMapMode(HDC dc) {
    Unbuilt("GetMapMode");
    return {};
}

int SetMapMode(HDC dc, int mode) {
    Unbuilt("SetMapMode");
    return {};
}

int SetROP2(HDC dc, int mode) {
    Unbuilt("SetROP2");
    return {};
}

int GetROP2(HDC dc) {
    Unbuilt("GetROP2");
    return {};
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) {
    Unbuilt("CreateCompatibleBitmap");
    return {};
}

HBITMAP LoadBitmap(HMODULE module, int id) {
    Unbuilt("LoadBitmap");
    return {};
}

int BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
           unsigned mode) {
    Unbuilt("BitBlt");
    return {};
}

int PatBlt(HDC dc, int x, int y, int width, int height, unsigned mode) {
    Unbuilt("PatBlt");
    return {};
}

// Windows answers the number of rows copied, so 0 means none.
int SetDIBits(HDC dc, HBITMAP bitmap, unsigned firstRow, unsigned rows, const void* bits,
              const BITMAPINFO* info, unsigned colourUse) {
    Unbuilt("SetDIBits");
    return {};
}

HPEN CreatePen(int style, int width, COLORREF colour) {
    Unbuilt("CreatePen");
    return {};
}

HBRUSH CreateSolidBrush(COLORREF colour) {
    Unbuilt("CreateSolidBrush");
    return {};
}

HBRUSH CreateHatchBrush(int style, COLORREF colour) {
    Unbuilt("CreateHatchBrush");
    return {};
}

HBRUSH CreatePatternBrush(HBITMAP bitmap) {
    Unbuilt("CreatePatternBrush");
    return {};
}

HGDIOBJ GetStockObject(int index) {
    Unbuilt("GetStockObject");
    return {};
}

// No entries copied: the array keeps its old contents, and a loop over the answered count does not
// start.
int GetPaletteEntries(HPALETTE palette, int first, int count, PALETTEENTRY* entries) {
    Unbuilt("GetPaletteEntries");
    return {};
}

// As a colour 0 is black, so a caller that later restores the answered colour sets black.
COLORREF SetTextColor(HDC dc, COLORREF colour) {
    Unbuilt("SetTextColor");
    return {};
}

COLORREF SetBkColor(HDC dc, COLORREF colour) {
    Unbuilt("SetBkColor");
    return {};
}

int SetBkMode(HDC dc, int mode) {
    Unbuilt("SetBkMode");
    return {};
}

int GetBkMode(HDC dc) {
    Unbuilt("GetBkMode");
    return {};
}

// The earlier position is not stored even if a pointer is given, so a caller that returns to it
// must have set the point itself.
int MoveToEx(HDC dc, int x, int y, POINT* before) {
    Unbuilt("MoveToEx");
    return {};
}

int LineTo(HDC dc, int x, int y) {
    Unbuilt("LineTo");
    return {};
}

int Polyline(HDC dc, const POINT* points, int count) {
    Unbuilt("Polyline");
    return {};
}

int Polygon(HDC dc, const POINT* points, int count) {
    Unbuilt("Polygon");
    return {};
}

int Rectangle(HDC dc, int left, int top, int right, int bottom) {
    Unbuilt("Rectangle");
    return {};
}

int Ellipse(HDC dc, int left, int top, int right, int bottom) {
    Unbuilt("Ellipse");
    return {};
}

int FillRect(HDC dc, const RECT* rectangle, HBRUSH brush) {
    Unbuilt("FillRect");
    return {};
}

int FrameRect(HDC dc, const RECT* rectangle, HBRUSH brush) {
    Unbuilt("FrameRect");
    return {};
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF colour) {
    Unbuilt("SetPixel");
    return {};
}

// Reads as a black pixel; the failure answer of Windows is CLR_INVALID, which is not 0.
COLORREF GetPixel(HDC dc, int x, int y) {
    Unbuilt("GetPixel");
    return {};
}

HFONT CreateFontIndirect(const LOGFONT* description) {
    Unbuilt("CreateFontIndirect");
    return {};
}

// Zero bytes written: the font description is left alone and must not be taken as filled in.
int GetObject(HGDIOBJ font, int size, LOGFONT* description) {
    Unbuilt("GetObject");
    return {};
}

int TextOut(HDC dc, int x, int y, const char* text, int length) {
    Unbuilt("TextOut");
    return {};
}

// The size is not written, so a layout that does not test the answer measures with what the
// structure held before.
int GetTextExtentPoint32(HDC dc, const char* text, int length, SIZE* size) {
    Unbuilt("GetTextExtentPoint32");
    return {};
}

// Windows packs the width in the low word and the height in the high word, so 0 unpacks to 0 by 0.
unsigned GetTabbedTextExtent(HDC dc, const char* text, int length, int stopCount, const int* stops) {
    Unbuilt("GetTabbedTextExtent");
    return {};
}

HIMAGELIST ImageList_Create(int width, int height, unsigned flags, int count, int grow) {
    Unbuilt("ImageList_Create");
    return {};
}

int ImageList_Destroy(HIMAGELIST list) {
    Unbuilt("ImageList_Destroy");
    return {};
}

// Windows answers the index of the new image, or -1 on failure, so 0 looks like the first image
// and not like an error.
int ImageList_Add(HIMAGELIST list, HBITMAP bitmap, HBITMAP mask) {
    Unbuilt("ImageList_Add");
    return {};
}

int ImageList_Replace(HIMAGELIST list, int index, HBITMAP bitmap, HBITMAP mask) {
    Unbuilt("ImageList_Replace");
    return {};
}

int ImageList_RemoveAll(HIMAGELIST list) {
    Unbuilt("ImageList_RemoveAll");
    return {};
}

// Stays 0 whatever ImageList_Add was given, so a loop over the images does not start.
int ImageList_GetImageCount(HIMAGELIST list) {
    Unbuilt("ImageList_GetImageCount");
    return {};
}

int ImageList_Draw(HIMAGELIST list, int index, HDC dc, int x, int y, unsigned style) {
    Unbuilt("ImageList_Draw");
    return {};
}

HMENU LoadMenu(HMODULE module, int id) {
    Unbuilt("LoadMenu");
    return {};
}

int DestroyMenu(HMENU menu) {
    Unbuilt("DestroyMenu");
    return {};
}

int SetMenu(HWND window, HMENU menu) {
    Unbuilt("SetMenu");
    return {};
}

// Null reads as a window without a menu bar.
HMENU GetMenu(HWND window) {
    Unbuilt("GetMenu");
    return {};
}

HMENU GetSubMenu(HMENU menu, int position) {
    Unbuilt("GetSubMenu");
    return {};
}

// In Windows this is the earlier state: 0 is unchecked, while -1 tells that the item does not
// exist.
int CheckMenuItem(HMENU menu, int item, unsigned flags) {
    Unbuilt("CheckMenuItem");
    return {};
}

int EnableMenuItem(HMENU menu, int item, unsigned flags) {
    Unbuilt("EnableMenuItem");
    return {};
}

// Zero is not negative and has no flag set, so PressMenuBar in user.cpp would take any id for an
// enabled item.
int GetMenuState(HMENU menu, int item, unsigned flags) {
    Unbuilt("GetMenuState");
    return {};
}

// With TPM_RETURNCMD, 0 means in Windows that the menu closed without a choice.
int TrackPopupMenu(HMENU menu, unsigned flags, int x, int y, HWND owner) {
    Unbuilt("TrackPopupMenu");
    return {};
}

LRESULT NotifyCommand(HWND control, int notification) {
    Unbuilt("NotifyCommand");
    return {};
}

int SetScrollRange(HWND window, int bar, int low, int high, int redraw) {
    Unbuilt("SetScrollRange");
    return {};
}

// Neither end is written; callers need values of their own in both before the call.
int GetScrollRange(HWND window, int bar, int* low, int* high) {
    Unbuilt("GetScrollRange");
    return {};
}

int SetScrollPos(HWND window, int bar, int position, int redraw) {
    Unbuilt("SetScrollPos");
    return {};
}

int GetScrollPos(HWND window, int bar) {
    Unbuilt("GetScrollPos");
    return {};
}

HWND CreateDialogParam(HMODULE module, int templateId, HWND parent, WNDPROC procedure, LPARAM parameter) {
    Unbuilt("CreateDialogParam");
    return {};
}

// Returns at once, with no modal loop and no call to the procedure. The result 0 is neither IDOK,
// which is 1, nor IDCANCEL, which is 2.
std::intptr_t DialogBoxParam(HMODULE module, int templateId, HWND owner, WNDPROC procedure,
                             LPARAM parameter) {
    Unbuilt("DialogBoxParam");
    return {};
}

int EndDialog(HWND dialog, std::intptr_t result) {
    Unbuilt("EndDialog");
    return {};
}

int CheckDlgButton(HWND dialog, int id, unsigned state) {
    Unbuilt("CheckDlgButton");
    return {};
}

// Zero is BST_UNCHECKED, whatever state CheckDlgButton was given before.
unsigned IsDlgButtonChecked(HWND dialog, int id) {
    Unbuilt("IsDlgButtonChecked");
    return {};
}

int CheckRadioButton(HWND dialog, int first, int last, int one) {
    Unbuilt("CheckRadioButton");
    return {};
}

int SetDlgItemText(HWND dialog, int id, const char* text) {
    Unbuilt("SetDlgItemText");
    return {};
}

int GetDlgItemText(HWND dialog, int id, char* buffer, int size) {
    Unbuilt("GetDlgItemText");
    return {};
}

// No button has the id 0, so a caller that compares with IDOK or IDYES takes its other branch.
int MessageBox(HWND owner, const char* text, const char* title, unsigned flags) {
    Unbuilt("MessageBox");
    return {};
}

// Zero with no error from CommDlgExtendedError is how Windows tells that the user cancelled; the
// record keeps its contents.
int GetOpenFileNameA(OPENFILENAME* record) {
    Unbuilt("GetOpenFileNameA");
    return {};
}

int GetSaveFileNameA(OPENFILENAME* record) {
    Unbuilt("GetSaveFileNameA");
    return {};
}

unsigned CommDlgExtendedError() {
    Unbuilt("CommDlgExtendedError");
    return {};
}

void SetDialogFolder(HWND dialog, const std::string& folder) {
    Unbuilt("SetDialogFolder");
}

// Null for any count, so a search that raises nth until nothing is found ends at once.
HWND User::Find(int templateId, int nth) {
    Unbuilt("User::Find");
    return {};
}

bool User::Press(HWND dialog, int id) {
    Unbuilt("User::Press");
    return {};
}

bool User::Select(HWND dialog, int id, std::vector<int> rows) {
    Unbuilt("User::Select");
    return {};
}

bool User::DoubleClick(HWND dialog, int id, int row) {
    Unbuilt("User::DoubleClick");
    return {};
}

bool User::Type(HWND dialog, int id, const std::string& text) {
    Unbuilt("User::Type");
    return {};
}

bool User::EditLabel(HWND dialog, int id, int row, const std::string& text) {
    Unbuilt("User::EditLabel");
    return {};
}

bool User::Slide(HWND dialog, int id, int position) {
    Unbuilt("User::Slide");
    return {};
}

void User::Close(HWND window) {
    Unbuilt("User::Close");
}

void User::Size(HWND window, int kind, int width, int height) {
    Unbuilt("User::Size");
}

void User::Mouse(HWND window, int message, int x, int y, int delta) {
    Unbuilt("User::Mouse");
}

void User::Key(int key, bool down) {
    Unbuilt("User::Key");
}

// An empty string, the same as for an item without a tooltip.
std::string User::Tooltip(HWND dialog, int id) {
    Unbuilt("User::Tooltip");
    return {};
}

void User::AnswerBox(int button) {
    Unbuilt("User::AnswerBox");
}

// The function is destroyed on return without being called, and with it whatever this copy
// captured.
void User::InDialog(int templateId, std::function<void(HWND)> play) {
    Unbuilt("User::InDialog");
}

void User::ChooseFile(std::vector<std::string> paths, int filter, std::function<void(HWND)> panel) {
    Unbuilt("User::ChooseFile");
}

void User::PickMenu(int command) {
    Unbuilt("User::PickMenu");
}

bool User::SavePicture(HWND window, const std::string& path) {
    Unbuilt("User::SavePicture");
    return {};
}

// Does not pass the step to StepClockMs, so ClockMs goes on in its present mode.
void User::StepClock(int ms) {
    Unbuilt("User::StepClock");
}

void User::Reset() {
    Unbuilt("User::Reset");
}

// Has real storage, unlike the rest: a vector that is not freed, so the reference stays good until
// the process ends. Nothing here adds to it.
std::vector<Shown>& User::log = *new std::vector<Shown>;
