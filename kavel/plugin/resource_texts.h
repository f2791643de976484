// The texts of the user interface. They lie in the resource library beside the plug-in, by number.
#pragma once

#include <string>

#include "platform/windows/handles.h"

class CStr;

namespace kavel {

// Loaded when the plug-in starts; null when it is missing. Dialogs and menus lie in it too.
inline HMODULE resourceLibrary = nullptr;

// The plug-in itself, as the host loaded it.
inline HMODULE pluginLibrary = nullptr;

// Null without the library or the text. The next call overwrites the text: copy what must last.
const char* GetString(int id);

// Up to length - 1 bytes into the buffer, which is returned. Without the library or the text null, and an
// empty buffer.
char* GetStringBuf(int id, char* buffer, int length);

// As a string of the host's; empty without the library or the text.
CStr LoadResourceCStr(int id);

// With a value in place of its "%s".
std::string LoadResourceText(int id, const std::string& value);

// Shows a text with an OK button. Returns the answer of the box.
enum MessageKind : int { AS_WARNING, AS_INFORMATION };
int ShowResourceMessage(int textId, int kind);

}  // namespace kavel
