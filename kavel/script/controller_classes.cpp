// How scripts see the controllers of a rig's nodes: as objects with properties.
//
// The controller of the centre of mass stands for the whole rig and has all its settings. Those of the other
// parts know the rig's name and root; the footsteps' one also how footsteps are shown.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/mixer_values.h"
#include "kavel/script/motion_flow_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_properties.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

void RefuseToWrite(Control*, Name* property, int, Value*) {
    RaiseError(text::ReadOnly, property);
}

Value* GetRootNode(Control* controller, Name*, int, Interval&) {
    return TAVONode::intern(ScriptRig(controller)->GetNode(part::Horizontal, 0));
}

Value* GetMotionFlow(Control* controller, Name*, int, Interval&) {
    return TSMoFlow::intern(controller);
}

Value* GetMixer(Control* controller, Name*, int, Interval&) {
    return TSMixer::intern(controller);
}

IKavFootStep& FootstepsOf(Control* controller) {
    void* footsteps = controller->GetInterface(IKavFootStep::INTERFACE_ID);
    if (!footsteps) RaiseError(text::NoRig);
    return *static_cast<IKavFootStep*>(footsteps);
}

template <int (IKavFootStep::*get)()>
Value* GetFootstepSwitch(Control* controller, Name*, int, Interval&) {
    return boolean((FootstepsOf(controller).*get)());
}

void ShowFootstepChange(IKavFootStep& footsteps) {
    script_thread().request_redraw();
    footsteps.RefreshParamsDialog();
}

template <void (IKavFootStep::*set)(int)>
void SetFootstepSwitch(Control* controller, Name*, int, Value* value) {
    IKavFootStep& footsteps = FootstepsOf(controller);
    (footsteps.*set)(value->as_bool());
    ShowFootstepChange(footsteps);
}

Value* GetNumberDisplay(Control* controller, Name*, int, Interval&) {
    return new Integer(FootstepsOf(controller).GetDispNumType());
}

void SetNumberDisplay(Control* controller, Name*, int, Value* value) {
    IKavFootStep& footsteps = FootstepsOf(controller);
    footsteps.SetDispNumType(value->as_int());
    ShowFootstepChange(footsteps);
}

constexpr ClassProperty Setting(const char* name, int type) {
    return {name, GetRigProperty, SetRigProperty, type};
}

constexpr ClassProperty rootName = Setting("rootName", ClassProperty::STRING);
constexpr ClassProperty rootNode = {"rootNode", GetRootNode, RefuseToWrite, ClassProperty::NODE};

TAVOClass partClass("KavSlave_Control", SLAVE_CONTROL_CLASS_ID, TRANSFORM_SUPER_CLASS, &matrix3_controller,
                    {rootName, rootNode});

TAVOClass footstepsClass("Footsteps", FOOTPRINT_CONTROL_CLASS_ID, TRANSFORM_SUPER_CLASS, &tavowrapper_class,
                         {
                             {"freeFormMode", GetFootstepSwitch<&IKavFootStep::GetFreeFormMode>,
                              SetFootstepSwitch<&IKavFootStep::SetFreeFormMode>, ClassProperty::BOOLEAN},
                             {"dispNumType", GetNumberDisplay, SetNumberDisplay, ClassProperty::INTEGER},
                             {"dispAirDur", GetFootstepSwitch<&IKavFootStep::GetDispAirDur>,
                              SetFootstepSwitch<&IKavFootStep::SetDispAirDur>, ClassProperty::BOOLEAN},
                             {"dispNoSupport", GetFootstepSwitch<&IKavFootStep::GetDispNoSupport>,
                              SetFootstepSwitch<&IKavFootStep::SetDispNoSupport>, ClassProperty::BOOLEAN},
                             rootName,
                             rootNode,
                         });

TAVOClass rigClass("Vertical_Horizontal_Turn", BODY_CONTROL_CLASS_ID, TRANSFORM_SUPER_CLASS,
                   &tavowrapper_class,
                   {
                       Setting("trackSelection", ClassProperty::INTEGER),
                       Setting("bodyType", ClassProperty::INTEGER),
                       Setting("gravAccel", ClassProperty::FLOAT),
                       Setting("dynamicsType", ClassProperty::INTEGER),
                       Setting("adaptLockHorz", ClassProperty::BOOLEAN),
                       Setting("adaptLockVert", ClassProperty::BOOLEAN),
                       Setting("adaptLockTurn", ClassProperty::BOOLEAN),
                       Setting("adaptLockLLeg", ClassProperty::BOOLEAN),
                       Setting("adaptLockRLeg", ClassProperty::BOOLEAN),
                       Setting("adaptLockFreeform", ClassProperty::BOOLEAN),
                       Setting("adaptLockTime", ClassProperty::BOOLEAN),
                       Setting("sepArmsTracks", ClassProperty::BOOLEAN),
                       Setting("sepLegsTracks", ClassProperty::BOOLEAN),
                       Setting("sepPonytail1Tracks", ClassProperty::BOOLEAN),
                       Setting("sepPonytail2Tracks", ClassProperty::BOOLEAN),
                       Setting("sepNeckTracks", ClassProperty::BOOLEAN),
                       Setting("sepTailTracks", ClassProperty::BOOLEAN),
                       Setting("sepSpineTracks", ClassProperty::BOOLEAN),
                       Setting("rootName", ClassProperty::STRING),
                       Setting("arms", ClassProperty::BOOLEAN),
                       Setting("neckLinks", ClassProperty::INTEGER),
                       Setting("spineLinks", ClassProperty::INTEGER),
                       Setting("legLinks", ClassProperty::INTEGER),
                       Setting("tailLinks", ClassProperty::INTEGER),
                       Setting("ponytail1Links", ClassProperty::INTEGER),
                       Setting("ponytail2Links", ClassProperty::INTEGER),
                       Setting("fingers", ClassProperty::INTEGER),
                       Setting("fingerLinks", ClassProperty::INTEGER),
                       Setting("toes", ClassProperty::INTEGER),
                       Setting("toeLinks", ClassProperty::INTEGER),
                       Setting("ankleAttach", ClassProperty::FLOAT),
                       Setting("height", ClassProperty::FLOAT),
                       Setting("trianglePelvis", ClassProperty::BOOLEAN),
                       Setting("triangleNeck", ClassProperty::BOOLEAN),
                       Setting("foreFeet", ClassProperty::BOOLEAN),
                       Setting("knuckles", ClassProperty::BOOLEAN),
                       Setting("shortThumb", ClassProperty::BOOLEAN),
                       Setting("prop1Exists", ClassProperty::BOOLEAN),
                       Setting("prop2Exists", ClassProperty::BOOLEAN),
                       Setting("prop3Exists", ClassProperty::BOOLEAN),
                       Setting("Twists", ClassProperty::BOOLEAN),
                       Setting("forearmTwistLinks", ClassProperty::INTEGER),
                       Setting("upperarmTwistLinks", ClassProperty::INTEGER),
                       Setting("thighTwistLinks", ClassProperty::INTEGER),
                       Setting("calfTwistLinks", ClassProperty::INTEGER),
                       Setting("horseTwistLinks", ClassProperty::INTEGER),
                       Setting("forearmTwistBias", ClassProperty::FLOAT),
                       Setting("upperarmTwistBias", ClassProperty::FLOAT),
                       Setting("thighTwistBias", ClassProperty::FLOAT),
                       Setting("calfTwistBias", ClassProperty::FLOAT),
                       Setting("horseTwistBias", ClassProperty::FLOAT),
                       Setting("figureMode", ClassProperty::BOOLEAN),
                       Setting("footstepMode", ClassProperty::BOOLEAN),
                       Setting("motionMode", ClassProperty::BOOLEAN),
                       Setting("bufferMode", ClassProperty::BOOLEAN),
                       Setting("bendLinksMode", ClassProperty::BOOLEAN),
                       Setting("twistLinksMode", ClassProperty::BOOLEAN),
                       Setting("twistIndMode", ClassProperty::BOOLEAN),
                       Setting("smoothTwistMode", ClassProperty::BOOLEAN),
                       Setting("rubberBandMode", ClassProperty::BOOLEAN),
                       Setting("scaleStrideMode", ClassProperty::BOOLEAN),
                       Setting("inPlaceMode", ClassProperty::BOOLEAN),
                       Setting("inPlaceXMode", ClassProperty::BOOLEAN),
                       Setting("inPlaceYMode", ClassProperty::BOOLEAN),
                       Setting("mixerMode", ClassProperty::BOOLEAN),
                       Setting("moveAllMode", ClassProperty::BOOLEAN),
                       Setting("displayBones", ClassProperty::BOOLEAN),
                       Setting("displayObjects", ClassProperty::BOOLEAN),
                       Setting("displayFootsteps", ClassProperty::BOOLEAN),
                       Setting("displayFSNumbers", ClassProperty::BOOLEAN),
                       Setting("displayTrajectories", ClassProperty::BOOLEAN),
                       Setting("displayBuffer", ClassProperty::BOOLEAN),
                       Setting("displayBufferTraj", ClassProperty::BOOLEAN),
                       Setting("talentFigMode", ClassProperty::BOOLEAN),
                       Setting("fsAppendState", ClassProperty::BOOLEAN),
                       Setting("fsCreateState", ClassProperty::BOOLEAN),
                       Setting("fsGroundDuration", ClassProperty::TIME),
                       Setting("fsAirDuration", ClassProperty::TIME),
                       Setting("fsGaitMode", ClassProperty::INTEGER),
                       Setting("osObject", ClassProperty::NODE),
                       Setting("headObject", ClassProperty::NODE),
                       Setting("visibleBefore", ClassProperty::INTEGER),
                       Setting("visibleAfter", ClassProperty::INTEGER),
                       Setting("keyHighlight", ClassProperty::BOOLEAN),
                       Setting("enableSubAnims", ClassProperty::BOOLEAN),
                       Setting("manipSubAnims", ClassProperty::BOOLEAN),
                       Setting("bodySpaceNeckRotation", ClassProperty::BOOLEAN),
                       Setting("showAllTracksInTV", ClassProperty::BOOLEAN),
                       Setting("showKavelInTrackBar", ClassProperty::BOOLEAN),
                       Setting("lockCom", ClassProperty::BOOLEAN),
                       {"motionFlow", GetMotionFlow, RefuseToWrite, ClassProperty::OTHER},
                       {"mixer", GetMixer, RefuseToWrite, ClassProperty::OTHER},
                       rootNode,
                   });

}  // namespace
}  // namespace kavel
