// Rows of list views with a name and a second column.
#pragma once

#include <string>

#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {

void AddListColumns(HWND list, int firstText, int firstWidth, int secondText, int secondWidth);
// In place of the row's texts, or as a new last row.
void SetListRow(HWND list, int row, const std::string& first, const std::string& second);
void TrimListRows(HWND list, int count);  // takes off what is behind them
bool IsListRowSelected(HWND list, int row);

// A file's line in the lists of dialogs: its name, then its folder.
std::string DescribeFile(const std::string& path);

}  // namespace kavel
