// kavel.createNew height angle position spineLinks:4 ...: a whole new rig; gives its root node.

#include "kavel/engine/keys/part_ids.h"
#include "kavel/figure/resources.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/script/number_property.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/held_redraw.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// Radians in one degree: an angle of 90 becomes about 1.5708.
constexpr float kRadians = 0.017453292f;

// The keywords that shape a rig.
struct Structure {
    // Borrowed from the call and not owned. It is the whole argument array, from which
    // _get_key_arg picks the keywords.
    Value** args;
    int count;

    // Gives the address of unsupplied when the keyword is absent. The callers compare with that
    // address before converting, so leaving a keyword out is not an error.
    Value* Find(Name* keyword) { return _get_key_arg(args, count, keyword); }

    // Both limits are allowed values: toes with 1 to 5 accepts 5 and refuses 6. The default is
    // returned without a test, so it must lie in the range itself.
    int Number(Name* keyword, int otherwise, int low, int high) {
        Value* value = Find(keyword);
        if (value == &unsupplied) return otherwise;
        const int number = value->as_int();
        if (number < low || number > high) {
            // This must not return, or the number that was just refused would be handed back.
            RaiseOutOfRange(keyword->text(), std::to_string(low).c_str(), std::to_string(high).c_str());
        }
        return number;
    }

    // The counterpart of Number for fractions from 0 to 1. The limits are texts here because
    // ExpectInRange takes them so.
    float Ratio(Name* keyword, float otherwise) {
        Value* value = Find(keyword);
        if (value == &unsupplied) return otherwise;
        const float ratio = value->as_float();
        ExpectInRange(keyword->text(), ratio, "0", "1");
        return ratio;
    }

    bool Is(Name* keyword, bool otherwise = false) {
        Value* value = Find(keyword);
        return value == &unsupplied ? otherwise : value->as_bool();
    }
};

// One undo takes the whole rig away again, and an error leaves none.
class CreationStep {
  public:
    CreationStep() { theHold.Begin(); }
    ~CreationStep() {
        // Runs on a normal return as well as when an error unwinds the stack. isDone tells the two
        // apart, and either branch closes the hold that the constructor began.
        if (isDone)
            theHold.Accept(LoadResourceCStr(text::CreateKavel).Data());
        else
            theHold.Cancel();
    }
    // A copy would close the same hold a second time, so copying is ruled out.
    CreationStep(const CreationStep&) = delete;
    CreationStep& operator=(const CreationStep&) = delete;

    bool isDone = false;

  private:
    // Members are built before the constructor's body and destroyed after the destructor's. The
    // redraw guard therefore encloses the whole hold, including its Accept or Cancel.
    RedrawAfterScript redraw;  // figure mode comes and goes
};

// The order of the tests decides which of several mistakes is told. All come before there is a rig.
Value* createNew(Value** args, int count) {
    ExpectPositional(__func__, 3, args, count);
    Structure structure{args, count};
    // With both horseTwistLinks:11 and toes:9 the script is told of horseTwistLinks, as that is
    // read first.
    const int horseTwistLinks = structure.Number(names::horseTwistLinks, 0, 0, 10);
    const int calfTwistLinks = structure.Number(names::calfTwistLinks, 0, 0, 10);
    const int thighTwistLinks = structure.Number(names::thighTwistLinks, 0, 0, 10);
    const int upperarmTwistLinks = structure.Number(names::upperarmTwistLinks, 0, 0, 10);
    const int forearmTwistLinks = structure.Number(names::forearmTwistLinks, 0, 0, 10);
    const bool prop3Exists = structure.Is(names::prop3Exists);
    const bool prop2Exists = structure.Is(names::prop2Exists);
    const bool prop1Exists = structure.Is(names::prop1Exists);
    const float ankleAttach = structure.Ratio(names::ankleAttach, 0.2f);
    const int toeLinks = structure.Number(names::toeLinks, 3, 1, 3);
    const int toes = structure.Number(names::toes, 1, 1, 5);
    const int fingerLinks = structure.Number(names::fingerLinks, 1, 1, 3);
    // Fingers may be 0, yet fingerLinks still has to be at least 1, since each keyword is tested
    // by itself.
    const int fingers = structure.Number(names::fingers, 1, 0, 5);
    const int ponytail2Links = structure.Number(names::ponytail2Links, 0, 0, 25);
    const int ponytail1Links = structure.Number(names::ponytail1Links, 0, 0, 25);
    const int tailLinks = structure.Number(names::tailLinks, 0, 0, 25);
    const int legLinks = structure.Number(names::legLinks, 3, 3, 4);
    const int spineLinks = structure.Number(names::spineLinks, 4, 1, 10);
    const int neckLinks = structure.Number(names::neckLinks, 1, 1, 25);
    const bool trianglePelvis = structure.Is(names::trianglePelvis, true);
    const bool arms = structure.Is(names::arms, true);

    const float height = args[0]->as_float();
    // Null in place of the upper limit leaves the height open upwards.
    ExpectInRange("height", height, "0", nullptr);
    // Read before the angle, though it comes after it in the call, so of two bad values the
    // position is told first.
    const Point3 position = args[2]->as_point3();
    const float angle = args[1]->as_float() * kRadians;

    // Fore feet have no knuckles, and only hands with knuckles have a short thumb.
    const bool triangleNeck = structure.Is(names::triangleNeck);
    const bool foreFeet = structure.Is(names::foreFeet);
    // foreFeet:true knuckles:true shortThumb:true ends with both of the latter false, without a
    // message. The keyword is read to the left of &&, so its value is converted even when fore
    // feet overrule it.
    const bool knuckles = structure.Is(names::knuckles) && !foreFeet;
    const bool shortThumb = structure.Is(names::shortThumb) && knuckles;

    // Opened after the last argument has been read, so the errors above have nothing to undo.
    CreationStep step;
    // Most of these arguments are ints in a row. The compiler won't notice two that are swapped,
    // so their order has to be kept in step with CreateNewKavel by hand.
    IKavMaster* made =
        CreateNewKavel(height, angle, position, arms, trianglePelvis, neckLinks, spineLinks, legLinks,
                       tailLinks, ponytail1Links, ponytail2Links, fingers, fingerLinks, toes, toeLinks,
                       ankleAttach, prop1Exists, prop2Exists, prop3Exists, forearmTwistLinks,
                       upperarmTwistLinks, thighTwistLinks, calfTwistLinks, horseTwistLinks);
    // A failed creation and a missing root node both reach ScriptRig as a null controller.
    INode* root = made ? made->GetNode(part::Horizontal, 0) : nullptr;
    const ScriptRig rig(root ? root->Controller() : nullptr);

    // The changes of shape below are made in figure mode. If one of them raises an error, ExitMode
    // is skipped and the step's destructor cancels the whole creation.
    rig->EnterMode(ModeFigure, false);
    rig->SetTriangleNeck(triangleNeck);
    rig->SetForeFeet(foreFeet);
    // The order matters: fore feet, then knuckles, then the thumb. The rig is asked what it has
    // become, and the local flags aren't relied on, so each setter runs when the part it shapes is
    // there.
    if (!rig->GetForeFeet()) rig->SetKnuckles(knuckles);
    if (!rig->GetForeFeet() && rig->GetKnuckles()) rig->SetShortThumb(shortThumb);
    rig->ExitMode(ModeFigure, false);
    // Anything thrown before this line takes the rig away again. From here on the destructor
    // accepts the step.
    step.isDone = true;
    script_thread().request_redraw();
    // The value is made before the locals are destroyed, so the hold is still open while the node
    // is interned.
    return TAVONode::intern(root);
}

// The first argument is the height and not a rig, so the entry is a plain Primitive. The keywords
// listed in the text must match those that createNew reads.
Primitive primitives[] = {
    {"createNew", "kavel", createNew, 0, "height angle [x, y, z] spineLinks:4 ...",
     "Makes a rig of about that height that stands there, and gives its root node. It looks along x, or "
     "turned to the left by so many degrees: with -90 the view `#front` shows its face. "
     "What it is built of follows as keywords, with the names and ranges of a rig's properties: `arms:` "
     "`trianglePelvis:` `triangleNeck:` `foreFeet:` `knuckles:` `shortThumb:` `neckLinks:` `spineLinks:` "
     "`legLinks:` `tailLinks:` `ponytail1Links:` `ponytail2Links:` `fingers:` `fingerLinks:` `toes:` "
     "`toeLinks:` `ankleAttach:` `prop1Exists:` `prop2Exists:` `prop3Exists:` `forearmTwistLinks:` "
     "`upperarmTwistLinks:` `thighTwistLinks:` `calfTwistLinks:` `horseTwistLinks:`."}};
const ReferenceChapter help("A new rig", primitives);

}  // namespace
}  // namespace kavel
