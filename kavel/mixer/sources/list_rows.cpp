/*
 * Fills and reads two-column list views by sending them window messages. A dialog adds the columns
 * once, sets its rows from the top down, and then trims what is left over from a longer list. No
 * state is kept here, as the list view itself holds the rows.
 */
#include "kavel/mixer/sources/list_rows.h"

#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/files/folders.h"

namespace kavel {
namespace {

// The item points into text, which therefore has to outlive the message that the item is sent
// with.
LVITEM Item(int row, int column, std::string& text) {
    LVITEM item = {};
    item.mask = LVIF_TEXT;
    item.iItem = row;
    item.iSubItem = column;
    item.pszText = text.data();
    return item;
}

void SetText(HWND list, int row, int column, std::string text) {
    const LVITEM item = Item(row, column, text);
    SendMessage(list, LVM_SETITEMTEXT, row, reinterpret_cast<LPARAM>(&item));
}

}  // namespace

void AddListColumns(HWND list, int firstText, int firstWidth, int secondText, int secondWidth) {
    int column = 0;
    for (const auto& [text, width] : {std::pair(firstText, firstWidth), std::pair(secondText, secondWidth)}) {
        const CStr title = LoadResourceCStr(text);
        const LVCOLUMN description = {LVCF_WIDTH | LVCF_TEXT, width, title.Data()};
        SendMessage(list, LVM_INSERTCOLUMN, column++, reinterpret_cast<LPARAM>(&description));
    }
}

void SetListRow(HWND list, int row, const std::string& first, const std::string& second) {
    // A list view takes a new row only through its first column; the second text is set afterwards
    // in both cases.
    if (row >= int(SendMessage(list, LVM_GETITEMCOUNT, 0, 0))) {
        std::string text = first;
        const LVITEM item = Item(row, 0, text);
        SendMessage(list, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item));
    } else {
        SetText(list, row, 0, first);
    }
    SetText(list, row, 1, second);
}

void TrimListRows(HWND list, int count) {
    // From the end, so that the remaining rows keep their numbers: with 5 rows and a count of 3,
    // rows 4 and 3 go.
    for (int row = int(SendMessage(list, LVM_GETITEMCOUNT, 0, 0)) - 1; row >= count; --row)
        SendMessage(list, LVM_DELETEITEM, row, 0);
}

bool IsListRowSelected(HWND list, int row) {
    return SendMessage(list, LVM_GETITEMSTATE, row, LVIS_SELECTED) != 0;
}

std::string DescribeFile(const std::string& path) {
    std::string folder, name, extension;
    SplitFilename(path, &folder, &name, &extension);
    return name + extension + "   (" + folder + ")";
}

}  // namespace kavel
