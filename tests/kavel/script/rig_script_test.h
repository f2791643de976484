// Rigs driven by scripts. `rig` and `other` are their root nodes, `com` the controller of the first.
#pragma once

#include "tests/fixtures/rig_test.h"
#include "tests/platform/host/script/script_test.h"

class RigScriptTest : public RigTest {
  protected:
    RigScriptTest() { core->RedrawAll(); }  // the script layer starts at the first redraw

    kavel::KavMaster& Use(kavel::KavMaster& master) {
        const std::string name = master.GetRootName();
        Run("rig = findNode \"" + name + "\"\ncom = rig.controller");
        return master;
    }
    // The printed value of the last expression, or "line: message" of the error.
    std::string Run(const std::string& script) { return result_of(script); }
    // Messages may go on with a way out.
    void ExpectBegins(const std::string& script, const std::string& answer, const std::string& state = "") {
        EXPECT_EQ(Run(script).substr(0, answer.size()), answer) << script << " " << state;
    }
};
