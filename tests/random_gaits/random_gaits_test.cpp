// Random figures walk, run and jump on random footsteps, which are then edited as animators do. After each
// line their feet, knees and bodies must move as they should. What fails is shortened and printed; its lines
// can be replayed.
//
// See `../play_random`. WITHOUT='bend|paste' plays no lines with these. In a file, savePicture shows what a
// fault means.
#include "tests/fixtures/random_rows.h"
#include "tests/random_edits/commands.h"
#include "tests/random_gaits/played_gaits.h"

namespace {

TEST_F(RandomGaits, StandAndSwingAsTheyShould) {
    PlayRandomRows({Make, Play}, 8, 409);
}

}  // namespace
