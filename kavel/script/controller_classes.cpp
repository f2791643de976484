// How scripts see the controllers of a rig's nodes: as objects with properties.
//
// The controller of the centre of mass stands for the whole rig and has all its settings. Those of the other
// parts know the rig's name and root; the footsteps' one also how footsteps are shown.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/clips/motion_flow_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_properties.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// The setter of read-only properties. Its address is also their mark: `Describe` compares setters
// with it to write ", read-only" in the help. A property that refuses writing through some other
// function would be raised as an error just the same, but the help would show it as writable.
void RefuseToWrite(Control*, Name* property, int, Value*) {
    RaiseError(text::ReadOnly, property);
}

// Reaches the root through the rig that the controller belongs to, so the same getter serves the
// body, the other parts and the footsteps. The interval is left as the caller passed it, here and
// in the other getters of this group.
Value* GetRootNode(Control* controller, Name*, int, Interval&) {
    return TAVONode::intern(ScriptRig(controller)->GetNode(part::Horizontal, 0));
}

// Wraps the controller itself and reads nothing from the rig, so the value stands for the motion
// flow of that controller. `rigClass` alone lists it, which means that the controller passed in is
// the one of the body.
Value* GetMotionFlow(Control* controller, Name*, int, Interval&) {
    return TSMoFlow::intern(controller);
}

// Works like `GetMotionFlow`: the mixer's value is made from the body's controller, and what
// scripts do with it is looked up later from there.
Value* GetMixer(Control* controller, Name*, int, Interval&) {
    return TSMixer::intern(controller);
}

// Asks the controller for its footstep interface by id and raises an error if it has none, so
// callers can use the reference without a test. The answer is an untyped pointer: the cast is
// right because it names the same class whose id was asked for, and the two must be changed
// together.
IKavFootStep& FootstepsOf(Control* controller) {
    void* footsteps = controller->GetInterface(IKavFootStep::INTERFACE_ID);
    if (!footsteps) RaiseError(text::NoRig);
    return *static_cast<IKavFootStep*>(footsteps);
}

// The method to call is a template argument, not a parameter, because the property table takes
// plain functions of one fixed signature. Each switch thus gets a function of its own from this
// one text. The interface answers with an int, of which 0 becomes false and other numbers true.
template <int (IKavFootStep::*get)()>
Value* GetFootstepSwitch(Control* controller, Name*, int, Interval&) {
    return boolean((FootstepsOf(controller).*get)());
}

// Has to follow the change, not precede it, so that the dialog is filled from the new setting. The
// redraw is requested from the script thread, and the dialog is refreshed by the interface itself.
// Each footstep setter ends with this call; a new one that left it out would change the setting
// while the dialog still showed the old one.
void ShowFootstepChange(IKavFootStep& footsteps) {
    script_thread().request_redraw();
    footsteps.RefreshParamsDialog();
}

// The counterpart of `GetFootstepSwitch`. The interface is fetched before the value is converted,
// so a controller without footsteps raises its error first. The bool reaches the method as an int,
// 1 for true and 0 for false.
template <void (IKavFootStep::*set)(int)>
void SetFootstepSwitch(Control* controller, Name*, int, Value* value) {
    IKavFootStep& footsteps = FootstepsOf(controller);
    (footsteps.*set)(value->as_bool());
    ShowFootstepChange(footsteps);
}

// Isn't made from the switch template, because that would turn the number into a boolean: 1, 2 and
// 3 would all read as true.
Value* GetNumberDisplay(Control* controller, Name*, int, Interval&) {
    return new Integer(FootstepsOf(controller).GetDispNumType());
}

// Hands the integer on as it is, where `SetFootstepSwitch` would reduce it to 0 or 1: a script's 3
// must arrive as 3 to choose the fourth way of display.
void SetNumberDisplay(Control* controller, Name*, int, Value* value) {
    IKavFootStep& footsteps = FootstepsOf(controller);
    footsteps.SetDispNumType(value->as_int());
    ShowFootstepChange(footsteps);
}

// Makes the entry of a property that the rig's common getter and setter handle. As all such
// entries share these two functions, nothing in an entry's functions tells one setting from
// another: they have to go by what the call hands them, the property's name among it. An entry
// that needs behaviour of its own is written out in braces instead, as `rootNode` is.
constexpr ClassProperty Setting(const char* name, int type, const char* purpose) {
    return {name, GetRigProperty, SetRigProperty, type, purpose};
}

// Shared by the parts and the footsteps, while the body's table has an entry of its own with the
// same text; a change to one should be made to both. Since it is a `Setting`, it can be written
// through these controllers too, unlike the root node.
constexpr ClassProperty rootName = Setting("rootName", ClassProperty::STRING,
                                           "The name of its root; the names of all its nodes begin with it.");
// Stands in all three tables. It is written out because it has its own getter and refuses to be
// set: scripts can rename the root through `rootName`, but can't put another node in its place.
constexpr ClassProperty rootNode = {"rootNode", GetRootNode, RefuseToWrite, ClassProperty::NODE,
                                    "Its root node."};

// Parts offer just the two shared properties, which lead a script from any of them to the root and
// so to the rig's settings. Their values count as matrix controllers, while those of the footsteps
// and the body use the general wrapper class.
TAVOClass partClass("KavSlave_Control", SLAVE_CONTROL_CLASS_ID, TRANSFORM_SUPER_CLASS, &matrix3_controller,
                    {rootName, rootNode});

// The first four entries go to the controller's footstep interface, the last two to its rig. Three
// of the four are switches made from the templates, where getter and setter must name the same
// setting. `dispNumType` has four values and therefore a pair of functions of its own.
TAVOClass footstepsClass("Footsteps", FOOTPRINT_CONTROL_CLASS_ID, TRANSFORM_SUPER_CLASS, &tavowrapper_class,
                         {
                             {"freeFormMode", GetFootstepSwitch<&IKavFootStep::GetFreeFormMode>,
                              SetFootstepSwitch<&IKavFootStep::SetFreeFormMode>, ClassProperty::BOOLEAN,
                              "Lets periods without footsteps be drawn and edited."},
                             {"dispNumType", GetNumberDisplay, SetNumberDisplay, ClassProperty::INTEGER,
                              "What the track view writes on footsteps: 0 start and end, 1 start, 2 "
                              "duration, 3 how long both feet are down."},
                             {"dispAirDur", GetFootstepSwitch<&IKavFootStep::GetDispAirDur>,
                              SetFootstepSwitch<&IKavFootStep::SetDispAirDur>, ClassProperty::BOOLEAN,
                              "Whether it shows how long feet are in the air."},
                             {"dispNoSupport", GetFootstepSwitch<&IKavFootStep::GetDispNoSupport>,
                              SetFootstepSwitch<&IKavFootStep::SetDispNoSupport>, ClassProperty::BOOLEAN,
                              "Whether it shows when no foot stands."},
                             rootName,
                             rootNode,
                         });

// The order of entries is part of the help, whose texts lean on the ones before them. "The same
// for the legs." makes sense only right after `sepArmsTracks`, and `enableSubAnims` speaks of "the
// next four", which are the entries down to `showKavelInTrackBar`. An entry put in between would
// make such texts wrong. The ranges given are in the texts alone and have to be kept in step with
// the code that applies them. The last three entries aren't settings: they give scripts other
// objects to go on with, and can't be set.
TAVOClass rigClass(
    "Vertical_Horizontal_Turn", BODY_CONTROL_CLASS_ID, TRANSFORM_SUPER_CLASS, &tavowrapper_class,
    {
        Setting("trackSelection", ClassProperty::INTEGER,
                "Which tracks of the body the panels and keys work on: 1 place, 2 height, 3 rotation."),
        Setting("bodyType", ClassProperty::INTEGER,
                "How its parts look, from 0 to 3: bones, a skeleton, a man or a woman, a plain figure."),
        Setting("gravAccel", ClassProperty::FLOAT,
                "How fast it falls, in units per second squared. Jumps are higher or longer by it."),
        Setting("dynamicsType", ClassProperty::INTEGER,
                "Whether gravity shapes new motion (0), or heights come from the keys alone (1)."),
        Setting("adaptLockHorz", ClassProperty::BOOLEAN,
                "Keeps the keys of the body's place as they are when footsteps are edited. This and the next "
                "ones count for all rigs."),
        Setting("adaptLockVert", ClassProperty::BOOLEAN, "The same for its height."),
        Setting("adaptLockTurn", ClassProperty::BOOLEAN, "The same for its rotation."),
        Setting("adaptLockLLeg", ClassProperty::BOOLEAN, "The same for the left leg."),
        Setting("adaptLockRLeg", ClassProperty::BOOLEAN, "The same for the right leg."),
        Setting("adaptLockFreeform", ClassProperty::BOOLEAN,
                "The same for keys in periods without footsteps."),
        Setting("adaptLockTime", ClassProperty::BOOLEAN,
                "Keeps the times of keys when footsteps become longer or shorter."),
        Setting("sepArmsTracks", ClassProperty::BOOLEAN,
                "Gives each link of the arms keys of its own, else a limb has one track."),
        Setting("sepLegsTracks", ClassProperty::BOOLEAN, "The same for the legs."),
        Setting("sepPonytail1Tracks", ClassProperty::BOOLEAN, "The same for the first ponytail."),
        Setting("sepPonytail2Tracks", ClassProperty::BOOLEAN, "The same for the second."),
        Setting("sepNeckTracks", ClassProperty::BOOLEAN, "The same for the neck."),
        Setting("sepTailTracks", ClassProperty::BOOLEAN, "The same for the tail."),
        Setting("sepSpineTracks", ClassProperty::BOOLEAN, "The same for the spine."),
        Setting("rootName", ClassProperty::STRING,
                "The name of its root; the names of all its nodes begin with it."),
        Setting("arms", ClassProperty::BOOLEAN,
                "Whether it has arms. Structure can be changed in `figureMode` only."),
        Setting("neckLinks", ClassProperty::INTEGER,
                "Links of the neck, 1 to 5; `createNew` makes up to 25."),
        Setting("spineLinks", ClassProperty::INTEGER,
                "Links of the spine, 1 to 5; `createNew` makes up to 10."),
        Setting("legLinks", ClassProperty::INTEGER, "Links of each leg: 3, or 4 with a horse's ankle."),
        Setting("tailLinks", ClassProperty::INTEGER,
                "Links of the tail, 0 to 5; `createNew` makes up to 25."),
        Setting("ponytail1Links", ClassProperty::INTEGER,
                "Links of the first ponytail, 0 to 5; `createNew` makes up to 25."),
        Setting("ponytail2Links", ClassProperty::INTEGER, "Links of the second, the same."),
        Setting("fingers", ClassProperty::INTEGER, "Fingers of each hand, 0 to 5."),
        Setting("fingerLinks", ClassProperty::INTEGER, "Links of each finger, 1 to 3."),
        Setting("toes", ClassProperty::INTEGER, "Toes of each foot, 1 to 5."),
        Setting("toeLinks", ClassProperty::INTEGER, "Links of each toe, 1 to 3."),
        Setting("ankleAttach", ClassProperty::FLOAT,
                "Where the ankle sits on the foot: 0 at the heel, 1 at the toes."),
        Setting("height", ClassProperty::FLOAT, "Its height in units."),
        Setting("trianglePelvis", ClassProperty::BOOLEAN,
                "Whether thighs hang from the spine, as in a triangle, or from the pelvis."),
        Setting("triangleNeck", ClassProperty::BOOLEAN,
                "Whether clavicles hang from the spine's top link, as in a triangle, or from the neck."),
        Setting("foreFeet", ClassProperty::BOOLEAN, "Whether hands and fingers are fore feet."),
        Setting("knuckles", ClassProperty::BOOLEAN, "Whether hands have knuckles; not with fore feet."),
        Setting("shortThumb", ClassProperty::BOOLEAN,
                "Whether the thumb has a link less; only with knuckles."),
        Setting("prop1Exists", ClassProperty::BOOLEAN,
                "Whether it has the first prop, a node for what it carries."),
        Setting("prop2Exists", ClassProperty::BOOLEAN, "Whether it has the second."),
        Setting("prop3Exists", ClassProperty::BOOLEAN, "Whether it has the third."),
        Setting("Twists", ClassProperty::BOOLEAN, "Whether it has twist links."),
        Setting("forearmTwistLinks", ClassProperty::INTEGER, "Twist links of each forearm, 0 to 10."),
        Setting("upperarmTwistLinks", ClassProperty::INTEGER, "Twist links of each upper arm, 0 to 10."),
        Setting("thighTwistLinks", ClassProperty::INTEGER, "Twist links of each thigh, 0 to 10."),
        Setting("calfTwistLinks", ClassProperty::INTEGER, "Twist links of each calf, 0 to 10."),
        Setting("horseTwistLinks", ClassProperty::INTEGER, "Twist links of the horse's ankles, 0 to 10."),
        Setting("forearmTwistBias", ClassProperty::FLOAT, "Towards which end their twist goes, from 0 to 1."),
        Setting("upperarmTwistBias", ClassProperty::FLOAT, "The same for upper arms."),
        Setting("thighTwistBias", ClassProperty::FLOAT, "The same for thighs."),
        Setting("calfTwistBias", ClassProperty::FLOAT, "The same for calves."),
        Setting("horseTwistBias", ClassProperty::FLOAT, "The same for the horse's ankles."),
        Setting("figureMode", ClassProperty::BOOLEAN,
                "Shows the figure without its motion. What is changed now changes its proportions and "
                "structure."),
        Setting("footstepMode", ClassProperty::BOOLEAN, "Lets footsteps be made and edited."),
        Setting("motionMode", ClassProperty::BOOLEAN, "Shows what the motion flow's script plays."),
        Setting("bufferMode", ClassProperty::BOOLEAN, "Shows the footsteps that were copied, to edit them."),
        Setting("bendLinksMode", ClassProperty::BOOLEAN,
                "Turning one link of a chain bends the whole chain."),
        Setting("twistLinksMode", ClassProperty::BOOLEAN,
                "Turning one link about its length twists the whole chain."),
        Setting("twistIndMode", ClassProperty::BOOLEAN,
                "Turning one link of a chain leaves the others in their place."),
        Setting("smoothTwistMode", ClassProperty::BOOLEAN, "Turning the end of a chain spreads its twist."),
        Setting("rubberBandMode", ClassProperty::BOOLEAN,
                "In figure mode: moving an elbow or knee changes the lengths beside it, moving the body its "
                "balance."),
        Setting("scaleStrideMode", ClassProperty::BOOLEAN,
                "Footsteps that are loaded or pasted are scaled to the rig's stride."),
        Setting("inPlaceMode", ClassProperty::BOOLEAN, "Shows the motion on the spot."),
        Setting("inPlaceXMode", ClassProperty::BOOLEAN, "Keeps it on the spot along x only."),
        Setting("inPlaceYMode", ClassProperty::BOOLEAN, "Keeps it on the spot along y only."),
        Setting("mixerMode", ClassProperty::BOOLEAN, "Shows what the mixer plays."),
        Setting("moveAllMode", ClassProperty::BOOLEAN,
                "Moving and turning the root node moves the whole motion: see `kavel.collapseMoveAllMode`."),
        Setting("displayBones", ClassProperty::BOOLEAN, "Draws bones."),
        Setting("displayObjects", ClassProperty::BOOLEAN,
                "Draws its parts. Bones or parts are always drawn."),
        Setting("displayFootsteps", ClassProperty::BOOLEAN,
                "Draws footsteps. They stay while their numbers are drawn."),
        Setting("displayFSNumbers", ClassProperty::BOOLEAN,
                "Draws their numbers, which begin with 0 there and with 1 in scripts."),
        Setting("displayTrajectories", ClassProperty::BOOLEAN, "Draws the paths of selected parts."),
        Setting("displayBuffer", ClassProperty::BOOLEAN, "Draws the recorded motion as a stick figure."),
        Setting("displayBufferTraj", ClassProperty::BOOLEAN, "Draws the paths of its parts."),
        Setting("talentFigMode", ClassProperty::BOOLEAN,
                "Shows the performer's figure, whose proportions recordings are converted with."),
        Setting("fsAppendState", ClassProperty::BOOLEAN,
                "In footstep mode: a click adds a footstep after the last one."),
        Setting("fsCreateState", ClassProperty::BOOLEAN, "The same for footsteps at the present time."),
        Setting("fsGroundDuration", ClassProperty::TIME,
                "How long feet stand on footsteps that are added, at least 2."),
        Setting("fsAirDuration", ClassProperty::TIME,
                "How long both are in the air between them, in a walk how long both stand."),
        Setting("fsGaitMode", ClassProperty::INTEGER,
                "The gait of footsteps that are added: `#walk`, `#run` or `#jump`."),
        Setting("osObject", ClassProperty::NODE,
                "What the selected hand or foot is held to; `undefined` for the world. Nothing else may be "
                "selected. Choose it first: keys that held the hand or foot before let go."),
        Setting(
            "headObject", ClassProperty::NODE,
            "What the head looks at, as far as the `headBlend` of its keys says: it needs a key, and a rig "
            "without layers. Two heads can't look at each other: let one look at the other's spine."),
        Setting("visibleBefore", ClassProperty::INTEGER, "How many layers below the current one are drawn."),
        Setting("visibleAfter", ClassProperty::INTEGER, "How many above it."),
        Setting("keyHighlight", ClassProperty::BOOLEAN, "Draws only what has a key of these other layers."),
        Setting("enableSubAnims", ClassProperty::BOOLEAN,
                "Whether extra tracks count. This and the next four are settings of all rigs."),
        Setting("manipSubAnims", ClassProperty::BOOLEAN,
                "Whether moving a part edits its extra track instead of its keys."),
        Setting("bodySpaceNeckRotation", ClassProperty::BOOLEAN,
                "Whether the neck keeps its direction while the spine bends, as in some older files. "
                "Setting it changes nothing."),
        Setting("showAllTracksInTV", ClassProperty::BOOLEAN,
                "Whether the track view lists every link, or one for each part."),
        Setting("showKavelInTrackBar", ClassProperty::BOOLEAN,
                "Whether the track bar shows keys of the whole rig."),
        Setting("lockCom", ClassProperty::BOOLEAN, "Lets several tracks of the body be chosen together."),
        {"motionFlow", GetMotionFlow, RefuseToWrite, ClassProperty::OTHER, "Its motion flow."},
        {"mixer", GetMixer, RefuseToWrite, ClassProperty::OTHER, "Its mixer."},
        rootNode,
    });

// Builds a help chapter from the same table that scripts use, so a property added there appears in
// the help without further work. The class is a template argument, so that each instance is a
// function without parameters, the form in which chapters take their source. That requires an
// object with static storage, as the three classes are. Entries keep the order of the table, which
// their texts depend on.
template <const TAVOClass& described>
std::vector<PropertyHelp> Describe() {
    std::vector<PropertyHelp> properties;
    for (const ClassProperty& property : described.properties()) {
        // Compares function addresses, so it recognises exactly the entries that name
        // `RefuseToWrite`. `rootNode` gets the suffix after its type, `rootName` doesn't.
        const char* const access = property.set == RefuseToWrite ? ", read-only" : "";
        properties.push_back({property.name, std::string(property.type_word()) + access, property.purpose});
    }
    return properties;
}

// The chapters stand below the classes they describe because objects at namespace scope in one
// file are initialised in the order of their definitions. Moved above them, a chapter could read a
// class whose table isn't built yet.
const ReferenceChapter rigHelp("A rig (the controller of its root node)", Describe<rigClass>);
const ReferenceChapter partHelp("A part's controller", Describe<partClass>);
const ReferenceChapter footstepsHelp("The footsteps' controller", Describe<footstepsClass>);

}  // namespace
}  // namespace kavel
