// The state of the script runtime, frames that protect values, and the collector.
#pragma once

#include <memory>

#include "platform/host/script/value.h"

class CharStream;

class ScriptThread {
  public:
    CharStream* output;            // standard output at first; tests put a StringStream there
    bool trace_back = true;        // whether errors are reported
    bool debugger_thread = false;  // always
    int redraw = 0;                // REDRAW_*: set through request_redraw

    enum { REDRAW_NONE, REDRAW_VIEWS, REDRAW_COMPLETE };
    // The viewports are redrawn once, when the top-level expression has ended.
    void request_redraw(int kind = REDRAW_VIEWS) {
        if (kind > redraw) redraw = kind;
    }

  private:
    friend ScriptThread& script_thread();
    ScriptThread();
};

ScriptThread& script_thread();  // made on first use

int script_time();  // in ticks: the time context's, else the host's current time

// Slots whose values the collector spares while the object lives: `ValueFrame frame(6); frame[0] = ...`
class ValueFrame {
  public:
    explicit ValueFrame(int count);  // every slot null
    ~ValueFrame();
    ValueFrame(const ValueFrame&) = delete;
    ValueFrame& operator=(const ValueFrame&) = delete;

    Value*& operator[](int i) { return slots[i]; }
    Value** values() { return slots.get(); }
    int count() const { return size; }

  private:
    friend class Collector;
    std::unique_ptr<Value*[]> slots;
    int size;
    ValueFrame* outer;
};

// Owns every value made with `new`. It runs only when no script does.
class Collector {
  public:
    static void Collect();  // frees what neither frames, globals, constants nor script functions reach
    // At the host's exit, while the plug-in's code is still there: drops globals and functions and frees all
    // values but names and constants.
    static void ReleaseAll();
    static int Count();  // values alive

    static bool IsPaused();  // a script is running

    // While one of these lives, a script is running.
    class Pause {
      public:
        Pause();
        ~Pause();
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;
    };

  private:
    friend class Value;
    static void Adopt(Value* value);
    static void Forget(Value* value);
};

// Ends with the host: everything that scripts defined or hold is freed.
void exit_TAVOScript();
