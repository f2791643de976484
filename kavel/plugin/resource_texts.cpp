/*
 * Fetches user interface texts by number from the resource library, into a caller's buffer or on
 * into strings and a message box.
 */
#include "kavel/plugin/resource_texts.h"

#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"
#include "platform/windows/resources.h"

namespace kavel {

const char* GetString(int id) {
    static char text[256];
    return GetStringBuf(id, text, sizeof text);
}

char* GetStringBuf(int id, char* buffer, int length) {
    if (length <= 0) return nullptr;
    // Emptied first: callers below ignore the null and still get a valid, empty text.
    buffer[0] = 0;
    return LoadString(resourceLibrary, id, buffer, length) > 0 ? buffer : nullptr;
}

CStr LoadResourceCStr(int id) {
    // Holds 255 bytes and the closing zero; a longer text is cut.
    char text[256];
    GetStringBuf(id, text, sizeof text);
    return text;
}

std::string LoadResourceText(int id, const std::string& value) {
    return GetText(id, {value});
}

int ShowResourceMessage(int textId, int information) {
    char text[512], title[80];
    GetStringBuf(textId, text, sizeof text);
    GetStringBuf(text::Title, title, sizeof title);
    return MessageBox(GetCOREInterface()->MainWindow(), text, title,
                      MB_OK | (information ? MB_ICONINFORMATION : MB_ICONEXCLAMATION));
}

}  // namespace kavel
