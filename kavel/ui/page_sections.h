// Parts of a page, each under a line that opens and closes it. They stay as the user left them while the page
// is away.
#pragma once

#include <vector>

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

class PageSections {
  public:
    struct Section {
        int title, dialog;
        DLGPROC procedure;
        HWND header = nullptr, body = nullptr;
        bool isExpanded = false;
    };
    // Layout runs when a section was opened or closed. It calls Layout here.
    PageSections(std::vector<Section> sections, void (*layout)(KavMaster& rig));
    PageSections(const PageSections&) = delete;
    PageSections& operator=(const PageSections&) = delete;

    void Make(HWND page, int top);  // top: in pixels of the page
    void Forget(HWND page);         // with it
    void Layout();

    HWND Body(int i) const { return sections[i].body; }
    int Offset(HWND window) const;  // how far down a header or body lies

  private:
    static LRESULT HeaderProc(HWND header, unsigned message, WPARAM wParam, LPARAM lParam);

    std::vector<Section> sections;
    void (*layout)(KavMaster& rig);
    HWND page = nullptr;
    int top = 0;
};

}  // namespace kavel
