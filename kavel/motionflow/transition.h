// How one clip of a motion flow goes over into another.
//
// Times are ticks in the time of the clip that they name. Other plug-ins use these classes.
#pragma once

#include <vector>

#include "kavel/plugin/record_id.h"

namespace kavel {

struct Snippet;

// What must stay in place while both clips are blended.
enum TransitionFocus { FocusAutomatic, FocusCentreOfMass, FocusLeftFoot, FocusRightFoot, FocusBothFeet };

// One way to go over. A transition may have several; a script names the one that it plays.
struct TranInfo {
    TranInfo() = default;
    TranInfo(const TranInfo&) = default;
    TranInfo& operator=(
        const TranInfo& other);  // all but the cost, which belongs to the search that found it
    int operator==(const TranInfo& other) const;

    int sourceStart = 0;  // where the source is left
    int destStart = 0;    // where the destination is entered
    int length = 0;       // how long both blend
    int sourceState = 1;  // the source plays on meanwhile, else it holds its frame
    int destState = 1;    // so for the destination
    int probability = 100;
    int focus = FocusCentreOfMass;
    float angle = 0;  // degrees by which the destination is turned
    float easeFrom = 0.5f;
    float easeTo = 0.5f;
    float cost = -1;  // as the last search found it; -1: none did
    char note[256] = "";
};

// What crowds want to know of the motion from here on.
struct CrowdMeasures {
    struct Speed {
        float speed = 0;
        int time = 0;
        float distance = 0;
    };
    float turn = 0;
    float distanceToEnd = 0;
    float pathLength = 0;
    float averageSpeed = 0;
    Speed slowest, fastest;
    int stops = 0;
    int stopTime = 0;
    float stopDistance = 0;
};

// Holds the values of its current alternative, which editors change before they store them.
struct Transition : TranInfo {
    Transition();
    Transition(const Transition&) = delete;
    Transition& operator=(const Transition& other);  // all but cost, measures and id

    void InfoToTransition(int index);  // loads an alternative
    void TransitionToInfo(int index);  // stores into it
    void ShiftTranInfo(int index, int save);
    void SetTranListSize(int size);
    int NewTranInfo();               // a copy of the last one, without its note
    void DeleteTranInfo(int index);  // the last one stays
    void UpdateUI(bool refill);      // the editor that shows it

    int id = NewRecordId();
    Snippet* fromSnippet = nullptr;  // the clip that holds it, unless a script wrote another
    Snippet* toSnippet = nullptr;
    std::vector<TranInfo> tranInfos;  // never empty
    int currentTranInfo = 0;
    int active = 0;    // neighbours in the active script play it
    int selected = 0;  // in the graph
    CrowdMeasures crowd;
};

}  // namespace kavel
