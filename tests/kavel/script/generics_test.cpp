// Functions that go by their first argument. A made-up mixer stands for the values that they are for.
#include "kavel/script/generics.h"

#include "platform/host/controllers/control.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Checks that generic script functions are passed on to the class of their first argument.
// FakeMixer is made from a script by fakeMixer and overrides getTrackgroup alone; the other mixer
// functions tried here fall through to the base class, which answers with an error.
class FakeMixer : public TSKavelRootClass {
  public:
    explicit FakeMixer(Control* controller) : TSKavelRootClass(mixerClass, controller) {}
    // One argument comes back as it is, another number of them as a negative count. So 7 8 gives
    // -2, and to:1 gives -3, as a keyword arrives as three entries.
    Value* getTrackgroup(Value** args, int count) override {
        return new Integer(count == 1 ? args[0]->as_int() : -count);
    }

  protected:
    std::vector<ShownProperty> ListProperties() override {
        CheckRig();
        return {{n_name, "string"}};
    }

  private:
    static inline ValueMetaClass mixerClass{"FakeMixer"};
};

Primitive fakeMixer(
    "fakeMixer", nullptr, [](Value** args, int) -> Value* { return new FakeMixer(args[0]->as_controller()); },
    0, "", "");

using Generics = RigScriptTest;

TEST_F(Generics, AreHandedToTheFirstArgument) {
    Use(MakeMovingRig());
    Run("mixer = fakeMixer com; n = 0; function next { n = n + 1; n }");
    // save ends in saveMoFlowFile, as its error shows. Names are found in capitals too.
    const std::pair<const char*, const char*> STEPS[] = {
        {"getTrackgroup mixer 7", "7"},
        {"getTrackgroup mixer 7 8", "-2"},
        {"GETTRACKGROUP mixer to:1", "-3"},
        {"getTrackgroup()", "1: Generic apply expects 1 argument, not 0: getTrackgroup mixer number"},
        {"getTrackgroup 5", "1: no getTrackgroup for 5"},
        {"getTrackgroup (kavel.getKey (kavel.getTurnControl com) 1)", "1: no getTrackgroup for #"},
        {"addSnippet mixer", "1: no \"addSnippet\" for TSKavelRootClass\n"},
        {"saveMoFlowFile mixer", "1: no \"saveMoFlowFile\" for TSKavelRootClass\n"},
        {"save mixer", "1: no \"saveMoFlowFile\" for TSKavelRootClass\n"},
        {"numsubs mixer", "0"},
        {"getSubAnimNames mixer", "#[]"},
        {"#[className getTrack, superClassOf getTrack, isKindOf mixer (classOf mixer)]",
         "#[#KavelGeneric, Generic, true]"},
    };
    // Just the beginning is compared, because some answers go on with text that isn't fixed here,
    // such as the printed key.
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script).substr(0, strlen(answer)), answer);
}

}  // namespace
