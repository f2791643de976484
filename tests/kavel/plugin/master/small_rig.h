// The smallest rig that the host can hold: a master with its record, the centre-of-mass node and the pelvis
// below it.
#pragma once

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_references.h"
#include "kavel/plugin/master/node_tables.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/plugin_test.h"

// The member initializers below run before the constructor's body, in the order of their
// declaration: the pelvis box takes the centre as its parent, so it must stay behind it.
class SmallRig : public PluginTest {
  protected:
    SmallRig() {
        using namespace kavel;
        // The master takes over the record here, since the fixture lets go of it.
        master->records.record = StandingFigure().release();
        centre->SetController(
            new KavBodyControl(master, Track(part::Vertical), Track(part::Horizontal), Track(part::Turn)));
        pelvis->SetController(Track(part::Pelvis));
        // One node stands in the table for all three tracks of the centre of mass, each at link 0,
        // just as its body control was given three slave controls.
        for (int track : {part::Vertical, part::Horizontal, part::Turn}) SetNode(*master, track, 0, centre);
        SetNode(*master, part::Pelvis, 0, pelvis);
        RebuildNodeRefs(*master);
        master->life.beingCreated = 0;
    }

    kavel::KavSlaveControl* Track(int part) { return new kavel::KavSlaveControl(master, part, 0, 0); }

    kavel::KavMaster* master = new kavel::KavMaster(0);
    INode* centre = AddBox("Kavel01", {0, 0, 0});
    INode* pelvis = AddBox("Kavel01 Pelvis", {0, 0, 0}, centre);
};
