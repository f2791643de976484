// The interfaces through which a crowd simulation drives a rig. Each request makes a new one, which the
// caller gives back. Other plug-ins call the operations by their place: the order is fixed.
//
// Times are ticks. In a crowd flow they count from the start of the script, and a velocity is the way of one
// frame.
#pragma once

#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/host/base/quat.h"

class INode;

namespace kavel {

class KavMaster;

enum : unsigned long { CROWD_INTERFACE = 0x100101, CROWD_FLOW_INTERFACE = 0x100111 };

constexpr bool IsCrowdInterface(unsigned long id) {
    return id == CROWD_INTERFACE || id == CROWD_FLOW_INTERFACE;
}

class IKavelExport {
  public:
    virtual ~IKavelExport() = default;
    // Of an interface of the centre of mass: 0 vertical, 1 horizontal, 2 turn.
    virtual void SetSubAnim(int i) = 0;
    virtual void RemoveNonUniformScale(int on) = 0;  // for all rigs
    virtual void BeginFigureMode(int withUndo) = 0;
    virtual void EndFigureMode(int withUndo) = 0;
};

class IOurKavExport : public IKavelExport {
  public:
    // Nodes and the whole rig.
    virtual ScaleValue GetKavelScale(int t, INode* node) = 0;
    virtual Point3 GetKavelPosition(int t, INode* node) = 0;
    virtual Quat GetKavelRotation(int t, INode* node) = 0;
    virtual void SetKavelScale(const ScaleValue& factors, int t, INode* node) = 0;
    virtual void SetKavelPosition(const Point3& position, int t, INode* node) = 0;
    virtual void SetKavelRotation(const Quat& rotation, int t, INode* node, int apply) = 0;
    virtual void ScaleKavel(float factor) = 0;
    virtual float GetHeight() = 0;

    // The crowd flow: the rig goes along a script that grows from clip to clip, as the crowd wishes.
    virtual void GetVelocity(int t, Point3* velocity) = 0;
    // The part of it that goes where the rig looks.
    virtual void GetProjectedVel(int t, Point3* velocity) = 0;
    virtual void SendDesiredProperties(int t, const Point3* position, const Point3* velocity,
                                       const Point3* target, int useTarget, int stopAtTarget, int parameter,
                                       float distanceToTarget, float speedFactor) = 0;
    virtual void GetRedirectedVel(int t, Point3 desired, Point3* velocity, Point3* direction,
                                  int keepsStraight, int turns) = 0;
    // It had to be slower.
    virtual void SetAfterAvoidVel(int t, const Point3* velocity, Point3*, Point3*) = 0;
    virtual void EndFlow(int) = 0;
    // length: the greatest speed of the flow's last transition. reuse: goes on with the active script's first
    // clip.
    virtual void InitializeFlow(const Point3* position, const Point3* direction, float* length, int,
                                int reuse) = 0;

    // Out of a dead end: the script gives up clips until there is a way that wasn't tried.
    virtual void FinishBacktrack() = 0;
    virtual void StartBacktrack() = 0;
    virtual void FinishRetrace() = 0;
    virtual void StartRetrace() = 0;  // the rig isn't posed meanwhile
    virtual void InitializeMoflowAnalysis() = 0;
    virtual void GetBackTrackingFrame(int* t, int request) = 0;  // 1000000: there is none

    virtual void GetPosition(int t, Point3* position) = 0;  // on the ground
    virtual void SetFlowHeight(int t, float height) = 0;
    virtual int IsReadyForCrowdComputation(int mode) = 0;  // 0 with the active script, 1 with a random one
    virtual void SetStartFrame(int t) = 0;
    virtual void ClearPathsAhead() = 0;
    virtual void SetDetourAngle(float degrees) = 0;
};

void* NewCrowdInterface(unsigned long id, KavMaster* master, int part);  // null without a master
void DeleteCrowdInterface(unsigned long id, void* object);

}  // namespace kavel
