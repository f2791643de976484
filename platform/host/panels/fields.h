// Edit and status fields, images, colour swatches and TCB graphs.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "platform/host/panels/custom_control.h"

// What was typed is taken: Return was pressed, or the focus goes elsewhere. The low word of wParam is the id.
inline constexpr unsigned EDIT_RETURN = 0x6AD;
inline constexpr int EDIT_CHANGED = 768;  // command notification: the user changed the text

class ICustEdit : public CustomControl {
  public:
    void GetText(char* buffer, int size) const;
    void SetLeading(int pixels) {}                        // space above the text, which shows nowhere
    void ReportReturn(bool on) { reportsReturn = on; }    // it sends EDIT_CHANGED too
    bool ReturnPressed() const { return returnPressed; }  // while these messages are handled
    void AttachSpinner(HWND window) { spinner = window; }

    // What the user does.
    void Type(const char* text);
    void PressReturn();

  protected:
    LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam) override;
    void Paint(HDC dc, const RECT& area) override;

  private:
    void GiveToSpinner();

    HWND spinner = nullptr;
    std::optional<std::string> typed;  // the text before, until what was typed is taken
    bool allSelected = false;          // the next character replaces the text
    bool reportsReturn = false;
    bool returnPressed = false;
};

class ICustStatus : public CustomControl {
  public:
    void SetText(const char* text);  // repaints at once, also during long loads
    enum { LEFT = 0, CENTRED = 1 };
    void SetFormat(int format);

  protected:
    void Paint(HDC dc, const RECT& area) override;

  private:
    int format = LEFT;
};

class ICustImage : public CustomControl {
  public:
    void SetImage(HIMAGELIST images, int index, int width, int height);
    void ClearImage();
    int ImageIndex() const { return images ? index : -1; }

  protected:
    void Paint(HDC dc, const RECT& area) override;

  private:
    HIMAGELIST images = nullptr;
    int index = 0;
};

// Message to the parent: high word 1 = the final choice, 0 = still dragging in the picker.
inline constexpr unsigned SWATCH_CHANGED = 0x65B;

class IColourSwatch : public CustomControl {
  public:
    void SetTitle(const char* text) { title = text ? text : ""; }  // of the picker
    COLORREF Colour() const { return colour; }
    void SetColour(COLORREF newColour, int notify = 0);

  protected:
    LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam) override;
    void Paint(HDC dc, const RECT& area) override;

  private:
    void PickColour();

    std::string title;
    COLORREF colour = 0;
};

// Shows five values; the message's lParam points to them as floats.
inline constexpr unsigned TCB_GRAPH_VALUES = 0xBF34;

class ITcbGraph : public CustomControl {
  public:
    enum { TENSION, CONTINUITY, BIAS, EASE_FROM, EASE_TO, VALUE_COUNT };
    const std::array<float, VALUE_COUNT>& Values() const { return values; }

  protected:
    LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam) override;
    void Paint(HDC dc, const RECT& area) override;

  private:
    std::array<float, VALUE_COUNT> values{};
};

ICustEdit* GetICustEdit(HWND window);
void ReleaseICustEdit(ICustEdit* edit);
ICustImage* GetICustImage(HWND window);
void ReleaseICustImage(ICustImage* image);
