// Spinners: a pair of arrows bound to an edit field. A click on an arrow is a short drag.
#pragma once

#include "platform/host/panels/custom_control.h"

// Messages to the parent.
enum SpinnerMessage {
    SPINNER_CHANGED = 0x658,      // at each step of a drag that changes the value; alone after typing
    SPINNER_BUTTON_DOWN = 0x659,  // before the first change of a drag
    SPINNER_BUTTON_UP = 0x65A,    // high word 1 = accepted, 0 = cancelled; the dialog restores the old value
};

enum SpinnerKind {
    SPINNER_INT,
    SPINNER_FLOAT,
    SPINNER_LENGTH,
    SPINNER_POSITIVE_INT,
    SPINNER_POSITIVE_FLOAT,
    SPINNER_POSITIVE_LENGTH,
    SPINNER_TIME,  // value in ticks, text in the host's time format
};

class ISpinnerControl : public CustomControl {
  public:
    void AttachEdit(HWND edit, int kind);
    HWND Edit() const { return edit; }
    void SetRange(double low, double high, int clamp = 1);  // clamp 0: the present value stays, even outside
    void SetStep(float step);                               // per click or pixel
    void SetAutoStep(bool on = true);                       // the step grows with the value
    void ShowValue(double value, int notify = 0);
    int IntValue() const;
    float FloatValue() const { return float(value); }
    void SetNoValue(bool on);  // the field is blank
    bool HasNoValue() const { return noValue; }
    void ShowText() const;  // anew, once frames have another length

    // What the user does: a drag, each step of which counts from the value at the press; typing into the
    // field.
    void Drag(const double* steps, int count, bool accept);
    void Typed(const char* text);

  protected:
    LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam) override;
    void Paint(HDC dc, const RECT& area) override;

  private:
    bool IsWhole() const;
    double Clamped(double wanted) const;
    double Step() const;
    void Change(double wanted);
    void Spin(double wanted);
    void EndDrag(bool accept);

    HWND edit = nullptr;
    int kind = SPINNER_INT;
    double value = 0;
    double low = -99999999;
    double high = 99999999;
    double step = 1;
    bool autoStep = false;
    bool noValue = false;

    // Of a drag with the mouse
    bool pressed = false;
    bool moved = false;
    int pressedAt = 0;
    double valueBefore = 0;
};

ISpinnerControl* GetISpinner(HWND window);
void ReleaseISpinner(ISpinnerControl* spinner);
