// The resource library: texts, dialog templates, menus, image strips, cursors and key tables by number.
//
// It is a text file. A record starts at the left margin, its parts are indented, # starts a comment:
//
//     text 12 "Kavel"
//     dialog 326 "Frame Rate" 220x80          width x height; page hscroll vscroll
//       radio 1388 "Keep the times"           kind id "text" x,y,w,h options; only the kind is required
//       button 1 "OK" default                 options: default group hidden disabled
//     menu 584
//       popup "Options"
//         item 40062 "Range Bars"
//         line
//     strip 121 124 16x15 24                  images, masks or -, size, number of images
//       image 4 "hand plus"                   shapes that make the image, and its greyed one behind it
//     shape hand "fill 3,9 ..."               see icons.h
//     cursor 242
//     keys 170
//       ctrl+f 40005
//
// The sources in kavel/ also have names for the numbers, which make_resources turns into headers.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/windows/handles.h"

struct ControlTemplate {
    std::string kind;  // of the table in controls.h, or a window class
    int id = -1;
    std::string text;
    int x = 0, y = 0, width = 0, height = 0;
    bool isDefault = false;
    bool startsGroup = false;
    bool hidden = false;
    bool disabled = false;
};

struct DialogTemplate {
    std::string title;
    int width = 0, height = 0;
    bool page = false;  // lies inside its parent; without it the dialog floats
    bool hscroll = false, vscroll = false;
    std::vector<ControlTemplate> controls;
};

struct MenuTemplate {
    enum Kind { Popup, Item, Line } kind = Popup;
    int id = 0;
    std::string text;
    std::vector<MenuTemplate> items;  // of a popup
};

struct StripTemplate {
    int width = 0, height = 0, count = 0;
    bool isMask = false;
    std::map<int, std::string> images;  // by number: the names of their shapes
};

constexpr int FVIRTKEY = 1, FSHIFT = 4, FCONTROL = 8, FALT = 16;

struct ACCEL {
    int fVirt;  // the flags above
    int key;
    int cmd;
};

struct Resources {
    std::map<int, std::string> texts;
    std::map<int, DialogTemplate> dialogs;
    std::map<int, MenuTemplate> menus;
    std::map<int, StripTemplate> strips;
    std::map<std::string, std::string> shapes;
    std::set<int> cursors;
    std::map<int, std::vector<ACCEL>> keys;
};

// Adds what the text defines. Answers an empty text, or the first error with file and line.
std::string ReadResources(const std::string& text, const std::string& fileName, Resources& into);

// Null when the module is no resource library.
const Resources* ResourcesOf(HMODULE module);

// The record with this id, or null. A library that lacks it says so once on standard error.
const DialogTemplate* FindDialogTemplate(HMODULE module, int id);
const MenuTemplate* FindMenuTemplate(HMODULE module, int id);
const StripTemplate* FindStripTemplate(HMODULE module, int id);
bool HasCursor(HMODULE module, int id);

// Copies what fits and answers the number of characters; 0 and an empty text without id or module.
int LoadString(HMODULE module, int id, char* buffer, int size);

HACCEL LoadAccelerators(HMODULE module, int id);
// The keys of a table, in their order.
std::vector<ACCEL> AcceleratorsOf(HACCEL table);
