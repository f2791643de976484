// Shows how far a conversion is, and lets the user stop it.
//
// The display delivers messages: whatever the user does meanwhile happens between two calls.
#pragma once

#include <string>

#include "platform/host/scene/references.h"

namespace kavel {

class KavMaster;
class MocapImport;

struct ConversionProgress {
    bool running = false;       // the display is up
    bool startPending = false;  // and otherwise starts with the next step
    std::string title;
    float stageCount = 1;
    WeakReference master;  // of the rig that is being converted
};

// Both are false when the user wants to stop. Without a running display the second does nothing.
bool BeginConversionProgress(MocapImport& import, const std::string& title);
bool UpdateConversionProgress(MocapImport& import, float fraction);
void EndConversionProgress(MocapImport& import);

}  // namespace kavel
