// Undo. Who changes the scene puts a record that can take the change back; the hold collects the records and
// makes one named step of them.
//
// The hold is a stack of levels. A level that closes hands its records to the level below, and the last one
// to close makes the step. Unpaired calls are normal and harmless. While records are restored or redone, and
// while the hold is suspended, nothing holds and calls have no effect.
#pragma once

#include <cstddef>
#include <functional>

#include "platform/host/base/cstr.h"

// One undo record. The hold owns it.
class RestoreObj {
  public:
    virtual ~RestoreObj() = default;
    virtual void* GetInterface(unsigned long id) { return nullptr; }
    // Takes the change back. isUndo is 1 when Redo may follow: the record first saves the present state.
    virtual void Restore(int isUndo) = 0;
    virtual void Redo() = 0;
    virtual int Size() { return 1; }  // 0: nothing has changed, which alone makes no step
    // Once for each record, when the level that it was put into closes or another opens above it: the object
    // may be recorded again.
    virtual void EndHold() {}
    virtual CStr Description() { return CStr(); }
    virtual int Reserved() { return 0; }
};

class Hold {
  public:
    void Begin();
    bool Holding() const;          // a hold level is open, and records are taken
    void Put(RestoreObj* record);  // without an open hold the record is set aside until the next Begin
    void EndSetAside();            // ends such records earlier, before what they name is destroyed
    // These act on the top level, and do nothing when that is a group.
    void Accept(const char* text);  // up to 80 characters; an empty text keeps that of the latest inner hold
    void Cancel(int isUndo = 0);    // takes the level's changes back
    void TakeBack();                // the same, but the level stays open and keeps its records
    void End();                     // accepts whatever is open
    void Suspend();                 // counted
    void Resume();

    // Groups make one step of several holds; between these nothing holds.
    void SuperBegin();
    void SuperAccept(const char* text);
    void SuperCancel();  // takes back accepted holds too

    // For the host's own frames, such as a drag: accepts what others left open above a depth.
    int Depth() const;
    void CloseTo(int depth, const char* text);
    void CancelTo(int depth);

    // The finished steps. False without one.
    bool Undo();
    bool Redo();
    const char* UndoName() const;  // the next step's text, empty without one
    const char* RedoName() const;
    void ClearUndo();  // before anything is destroyed that a record may name
    bool HasSteps() const;
    unsigned StepsMade() const;    // grows with every step: what was made earlier is older than the step
    void SetStepLimit(int steps);  // how many are kept; 20 at first

    bool RunningRecords() const;  // records are restored or redone, or die
    // For a record that is restored or redone: called after the last one of its step, when scene and
    // selection are as they should be.
    void WhenRestored(std::function<void()> finish);

  private:
    struct State;
    State& Get() const;
    mutable State* state_ = nullptr;  // made on first use and never freed: the plug-in's last objects may ask
};

extern Hold theHold;

// Keeps the hold suspended for the length of a block.
class SuspendedHold {
  public:
    SuspendedHold() { theHold.Suspend(); }
    ~SuspendedHold() { theHold.Resume(); }
    SuspendedHold(const SuspendedHold&) = delete;
    SuspendedHold& operator=(const SuspendedHold&) = delete;
};
