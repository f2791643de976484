// The twist of chains about their length: the commands that take it out or share it among the links, and the
// page that has them. The page also chooses what turning one link does to the others.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

// These change the posture at the current time. Parts that are no chains stay as they are.
//
// Spreads the twist between the ends over the links. A bias above a half gives more of it to the first ones.
void SmoothChainTwist(KavMaster& rig, int part, float bias);
// Takes it out of all links, on demand of all but the last one.
void ZeroChainTwist(KavMaster& rig, int part, bool keepLast);
void ZeroChainRotations(KavMaster& rig, int part);  // the whole chain becomes straight

// While the host sets keys, what they changed is keyed at the current time: all links of the chain, or of the
// selected ones with part -1. Whoever changes chains asks first whether that may be, which tells the user why
// not.
bool MayChangeChains(KavMaster& rig);
void KeyChangedChains(KavMaster& rig, int part);

// Presses a button. 0 for other ids.
int ChainTwistCommand(KavMaster& rig, int button);
// Smooths, untwists or straightens every chain of the rig that has a selected node. False when there is none.
bool ApplyChainTwistToSelection(KavMaster& rig, int button);

void UpdateChainTwistButtons(KavMaster& rig);
LRESULT ChainTwistRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
