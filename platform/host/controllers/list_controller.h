// Tracks that add up: a list of controllers whose values are combined in order.
//
// Its sub-animations are the n entries, a reserved slot and a free one, both null: NumSubs() is n + 2.
// Assigning a controller to the last slot appends it.
#pragma once

#include "platform/host/base/ids.h"

class Control;

class IListControl {
  public:
    static constexpr Interface_ID INTERFACE_ID{0x444E7687, 0x722E6E36};
    virtual int Count() = 0;
    virtual int Active() = 0;  // the entry that SetValue goes to; -1 none
    virtual void SetActive(int i) = 0;
    virtual void DeleteEntry(int i) = 0;
    virtual Control* Owner() = 0;  // the list controller

  protected:
    ~IListControl() = default;
};

constexpr Class_ID POSITION_LIST_CLASS_ID(0x4B4B1002, 0);
constexpr Class_ID ROTATION_LIST_CLASS_ID(0x4B4B1003, 0);
constexpr Class_ID SCALE_LIST_CLASS_ID(0x4B4B1004, 0);

// Grows whenever a list may have got an entry: who has found one empty needn't look again while it stays the
// same.
unsigned CountListEntryChanges();

Control* CreatePositionList();
Control* CreateRotationList();
Control* CreateScaleList();
