// A clip of a motion flow: a named range of a motion file, with the transitions that leave it.
//
// Times are ticks in the time of the file. Other plug-ins use this class.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/motionflow/transition.h"
#include "platform/host/files/assets.h"

namespace kavel {

class MoFlow;
struct SkeletonRecord;

// Frees a record together with the layers that are chained to it.
struct DeleteWithLayers {
    void operator()(SkeletonRecord* record) const;
};
using OwnedMotion = std::unique_ptr<SkeletonRecord, DeleteWithLayers>;

struct Snippet {
    Snippet() = default;
    virtual ~Snippet();
    virtual void GetPos(int position[2]);  // of its box in the graph
    virtual void SetPos(int x, int y);
    Snippet(const Snippet&) = delete;
    Snippet& operator=(const Snippet& other);  // also the motion, where both have one; not the id

    void TakeSettings(const Snippet& other);  // all but transitions, motion and id

    bool IsUsable() const { return fileName && active && motion; }  // scripts play it

    // Transitions to other clips, at most one to each; a clip may go over into itself.
    int IsChild(const Snippet* clip) const { return GetTransitionTo(clip) != nullptr; }
    Transition* GetTransitionTo(const Snippet* clip) const;
    int GetTransitionIndex(const Transition* transition) const;  // -1: not its own
    int ActivateTransitionTo(const Snippet* clip);
    void ClearActiveTransitions();
    void ClearSelectedTransitions();
    float AddTransition(Snippet* clip, int mode);  // with computed points; -1: there is one already
    int DeleteTransitionsTo(const Snippet* clip);  // the place it had, or -1
    int DeleteTransition(int index);
    void DeleteSelectedTransitions(MoFlow* flow);
    void UpdateUI();  // the dialog that shows it

    // Where the source is left and the destination entered: the first good place, or the best one of a
    // window. Both write into the transition alone and answer the cost, or -1 when a clip has no file.
    float ComputeTransitionPoints(Transition* transition, Snippet* source, Snippet* destination, int mode,
                                  int);
    float ComputeOptimalTransitionPoints(int searchEntireClip, int preferredLength, int rangeBefore,
                                         int rangeAfter, Transition* transition, Snippet* source,
                                         Snippet* destination);
    void RecomputeTransitions();  // all that leave it

    // 1: its motion is that of its file, on that figure.
    int LoadFile(const SkeletonRecord* figure, bool waitCursor, int promptMode);

    int id = NewRecordId();
    std::string clipName;  // at most 259 bytes, unique in its list
    AssetUser fileName;
    int start = 0;  // the range that is used
    int end = 0;
    void FitRangeIntoMotion();
    int active = 1;      // its file is loaded and played
    int loaded = 0;      // the last load succeeded
    OwnedMotion motion;  // base layer; null until it is read
    void SetMotion(OwnedMotion other);
    int LastMotionEnd() const;  // where it ends, or did when it was there last; 0: not known
    std::vector<std::unique_ptr<Transition>> transitions;
    int randomStart = 0;  // random scripts may begin with it
    int randomStartProbability = 100;
    int posX = 50;  // in the graph, pixels
    int posY = 100;
    int boxWidth = -20;  // not measured yet
    int savedPosX = 0;   // when a drag began
    int savedPosY = 0;
    int currentTime = 0;  // evaluated last

    // While crowds look for their ways through the graph.
    int searchMark = 0;
    float distanceToStop = 0;
    float loopDistance = 0;

    int motionId = 0;  // another one once the motion was replaced or edited; copies keep it

    int motionEnd = 0;  // for LastMotionEnd, while the file is missing
};

}  // namespace kavel
