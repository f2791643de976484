// Custom buttons, which stand alone or in a toolbar, and toolbars.
#pragma once

#include <string>
#include <vector>

#include "platform/host/panels/custom_control.h"

enum ButtonKind { BUTTON_PUSH, BUTTON_CHECK };

// High word of the command that a button sends.
enum ButtonNotification {
    BUTTON_CLICKED = 0,
    BUTTON_RELEASED = 8174,  // in place of the click, where reported
    BUTTON_RIGHT_CLICKED = 8183,
    BUTTON_FLYOFF_CHOSEN = 8187,
};

// Indices into the button's image list.
struct ButtonImages {
    int outEnabled = 0;
    int inEnabled = 0;
    int outDisabled = 0;
    int inDisabled = 0;
};

struct FlyoffEntry {
    ButtonImages images;
    int unused[2] = {0, 0};
};

class ICustButton : public CustomControl {
  public:
    void SetKind(int newKind) { kind = newKind; }
    void SetTooltip(const char* text) { tooltip = text ? text : ""; }
    const std::string& Tooltip() const { return tooltip; }
    bool Checked() const { return checked; }
    void SetChecked(bool on);
    void SetHighlight(COLORREF colour);  // shown while checked
    void SetImages(HIMAGELIST images, int outEnabled, int inEnabled, int outDisabled, int inDisabled,
                   int width, int height);
    void ReportRightClick(bool on) { reportsRightClick = on; }
    void ReportRelease(bool on) { reportsRelease = on; }
    void SetFlyoff(const std::vector<FlyoffEntry>& entries, int timeOut, int current, int direction = 3,
                   int columns = 1);
    int FlyoffEntryCount() const { return int(flyoff.size()); }
    int FlyoffEntry() const { return flyoffEntry; }
    void SetFlyoffEntry(int i);

    // What the user does.
    void Click();
    void RightClick();
    void PickFlyoff(int i);

  protected:
    LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam) override;
    void Paint(HDC dc, const RECT& area) override;

  private:
    void Command(int notification) const;

    int kind = BUTTON_PUSH;
    std::string tooltip;
    bool checked = false;
    bool pressed = false;
    COLORREF highlight = 0xFFFFFF;
    HIMAGELIST imageList = nullptr;
    int imageWidth = 0, imageHeight = 0;
    ButtonImages images;
    bool reportsRightClick = false;
    bool reportsRelease = false;
    std::vector<struct FlyoffEntry> flyoff;
    int flyoffEntry = 0;
};

ICustButton* GetICustButton(HWND window);
void ReleaseICustButton(ICustButton* button);

// A row of buttons. Their ids are unique only inside it, so their commands carry the toolbar's window.
class ICustToolbar : public CustomControl {
  public:
    void SetImageList(HIMAGELIST images) { imageList = images; }  // for the buttons added from now on
    void AddButton(int kind, int id, int outEnabled, int inEnabled, int outDisabled, int inDisabled,
                   int imageWidth, int imageHeight, int buttonWidth, int buttonHeight, int orientation = 31);
    void AddSeparator(int width, int height = 0);
    ICustButton* Button(int id);  // to be released; null when there is none

  protected:
    LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam) override;

  private:
    HIMAGELIST imageList = nullptr;
    int nextX = 0;
};

ICustToolbar* GetICustToolbar(HWND window);
void ReleaseICustToolbar(ICustToolbar* toolbar);
