// The standard controls, their messages and notifications, and scroll bars.
//
// kind in templates  window class          notes
// label              Static                draws its text
// frame              Button                a border with a text
// button             Button
// check, radio       Button                change by themselves, then send the command
// header             Button                drawn by its dialog (WM_DRAWITEM)
// list, multilist    ListBox
// listview           SysListView32
// droplist, combo    ComboBox              combo has an edit field, a child window of class Edit
// trackbar           msctls_trackbar32
// progress           msctls_progress32
// tabs               SysTabControl32
// scrollbar          ScrollBar
//
// A change by program sends no notification, a change by the user does, after it has happened; the list view
// alone tells of both.
#pragma once

#include "platform/windows/handles.h"

// --- Notifications ---

struct NMHDR {
    HWND hwndFrom;
    std::uintptr_t idFrom;
    int code;
};

// Sends WM_COMMAND to the parent: the control's id with this notification code.
LRESULT NotifyCommand(HWND control, int notification);

constexpr int TTN_NEEDTEXT = -520;
struct TOOLTIPTEXT {
    NMHDR hdr;
    char* lpszText;  // the procedure sets it to its own buffer
};

struct DRAWITEMSTRUCT {
    int CtlID;
    int itemState;
    HWND hwndItem;
    HDC hDC;
    RECT rcItem;
};
constexpr int ODS_SELECTED = 1, ODS_DISABLED = 4;

// --- Buttons ---

constexpr int BN_CLICKED = 0;
constexpr unsigned BM_GETCHECK = 0xF0, BM_SETCHECK = 0xF1;
constexpr int BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2;

// --- List box ---

constexpr unsigned LB_ADDSTRING = 0x180, LB_RESETCONTENT = 0x184, LB_SETSEL = 0x185, LB_SETCURSEL = 0x186;
constexpr unsigned LB_GETSEL = 0x187, LB_GETCURSEL = 0x188, LB_GETTEXT = 0x189, LB_GETTEXTLEN = 0x18A;
constexpr unsigned LB_GETCOUNT = 0x18B, LB_GETTOPINDEX = 0x18E, LB_GETSELCOUNT = 0x190,
                   LB_GETSELITEMS = 0x191;
constexpr unsigned LB_GETHORIZONTALEXTENT = 0x193, LB_SETHORIZONTALEXTENT = 0x194, LB_SETTOPINDEX = 0x197;
constexpr unsigned LB_GETITEMDATA = 0x199, LB_SETITEMDATA = 0x19A;
constexpr int LB_ERR = -1;
constexpr int LBN_SELCHANGE = 1, LBN_DBLCLK = 2, LBN_SELCANCEL = 3, LBN_SETFOCUS = 4, LBN_KILLFOCUS = 5;

// --- Combo box and edit field ---

constexpr unsigned CB_GETEDITSEL = 0x140, CB_LIMITTEXT = 0x141, CB_SETEDITSEL = 0x142, CB_ADDSTRING = 0x143;
constexpr unsigned CB_GETCOUNT = 0x146, CB_GETCURSEL = 0x147, CB_GETLBTEXT = 0x148, CB_GETLBTEXTLEN = 0x149;
constexpr unsigned CB_RESETCONTENT = 0x14B, CB_SETCURSEL = 0x14E, CB_SETITEMHEIGHT = 0x153,
                   CB_GETITEMHEIGHT = 0x154;
constexpr int CB_ERR = -1;
constexpr int CBN_SELCHANGE = 1, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4, CBN_EDITCHANGE = 5, CBN_EDITUPDATE = 6;
constexpr int CBN_DROPDOWN = 7, CBN_CLOSEUP = 8;

constexpr unsigned EM_GETSEL = 0xB0, EM_SETSEL = 0xB1, EM_LIMITTEXT = 0xC5;
constexpr int EN_SETFOCUS = 0x100, EN_KILLFOCUS = 0x200, EN_CHANGE = 0x300, EN_UPDATE = 0x400;

// --- List view with columns ---

struct LVCOLUMN {
    unsigned mask;
    int cx;
    const char* pszText;
};
constexpr unsigned LVCF_WIDTH = 2, LVCF_TEXT = 4;
struct LVITEM {
    unsigned mask;
    int iItem;
    int iSubItem;
    unsigned state;
    unsigned stateMask;
    char* pszText;
    int cchTextMax;
    LPARAM lParam;
};
constexpr unsigned LVIF_TEXT = 1, LVIF_PARAM = 4, LVIF_STATE = 8;
constexpr unsigned LVIS_FOCUSED = 1, LVIS_SELECTED = 2, LVIS_STATEIMAGEMASK = 0xF000;
constexpr unsigned INDEXTOSTATEIMAGEMASK(unsigned image) {
    return image << 12;
}  // 1 off, 2 on
constexpr unsigned LVS_EX_CHECKBOXES = 4, LVS_EX_FULLROWSELECT = 0x20;
constexpr unsigned LVNI_SELECTED = 2;

constexpr unsigned LVM_GETITEMCOUNT = 0x1004, LVM_GETITEM = 0x1005, LVM_SETITEM = 0x1006,
                   LVM_INSERTITEM = 0x1007;
constexpr unsigned LVM_DELETEITEM = 0x1008, LVM_DELETEALLITEMS = 0x1009, LVM_GETNEXTITEM = 0x100C;
constexpr unsigned LVM_ENSUREVISIBLE = 0x1013, LVM_GETTOPINDEX = 0x1027;
constexpr unsigned LVM_EDITLABEL = 0x1017, LVM_GETEDITCONTROL = 0x1018, LVM_INSERTCOLUMN = 0x101B;
constexpr unsigned LVM_SETCOLUMNWIDTH = 0x101E, LVM_SETITEMSTATE = 0x102B, LVM_GETITEMSTATE = 0x102C;
constexpr unsigned LVM_GETITEMTEXT = 0x102D, LVM_SETITEMTEXT = 0x102E, LVM_GETSELECTEDCOUNT = 0x1032;
constexpr unsigned LVM_SETEXTENDEDLISTVIEWSTYLE = 0x1036;

constexpr int LVN_ITEMCHANGED = -101, LVN_BEGINLABELEDIT = -105, LVN_ENDLABELEDIT = -106;
struct NMLISTVIEW {
    NMHDR hdr;
    int iItem;
    int iSubItem;
    unsigned uNewState;
    unsigned uOldState;
    unsigned uChanged;
};
struct NMLVDISPINFO {
    NMHDR hdr;
    LVITEM item;  // the text is null when the edit was given up
};

// --- Track bar, progress bar, tabs ---

constexpr unsigned TBM_GETPOS = 0x400, TBM_SETPOS = 0x405, TBM_SETRANGEMIN = 0x407, TBM_SETRANGEMAX = 0x408;
constexpr unsigned PBM_SETPOS = 0x402, PBM_GETPOS = 0x408;

struct TCITEM {
    unsigned mask;
    const char* pszText;
};
constexpr unsigned TCIF_TEXT = 1;
constexpr unsigned TCM_INSERTITEM = 0x1307, TCM_GETITEMCOUNT = 0x1304, TCM_GETCURSEL = 0x130B,
                   TCM_SETCURSEL = 0x130C;
constexpr unsigned TCM_SETITEMSIZE = 0x1329, TCM_SETMINTABWIDTH = 0x1331;
constexpr int TCN_SELCHANGE = -551;

// --- Scroll bars: a window's own two (SB_HORZ, SB_VERT) and scroll-bar controls (SB_CTL) ---

constexpr int SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2;
constexpr int SB_LINEUP = 0, SB_LINEDOWN = 1, SB_PAGEUP = 2, SB_PAGEDOWN = 3, SB_THUMBPOSITION = 4,
              SB_THUMBTRACK = 5;
constexpr int SB_TOP = 6, SB_BOTTOM = 7, SB_ENDSCROLL = 8;
int SetScrollRange(HWND window, int bar, int low, int high, int redraw);
int GetScrollRange(HWND window, int bar, int* low, int* high);
int SetScrollPos(HWND window, int bar, int position, int redraw);  // answers the position before
int GetScrollPos(HWND window, int bar);
