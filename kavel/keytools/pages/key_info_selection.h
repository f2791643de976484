// What the key pages edit: derived from the host's selection, -1 for nothing usable.
#pragma once

namespace kavel {

struct KeyInfoSelection {
    int selectedPart = -1;
    int selectedLink = -1;  // only with one node
    int selectedLinkTrack = -1;
    int selectedGroupPart = -1;  // the part whose keys are shown
    int limbOrDigitSelectionOnly = 0;
    int keyInfoMode = 0;  // as UpdateSelectedPart answered
    int currentKey = -1;  // at the current time
};

inline KeyInfoSelection keyInfoSelection;

}  // namespace kavel
