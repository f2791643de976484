/*
 * Loads texts from the resources by number and passes them to the host as undo names or prompt
 * line messages.
 */
#include "kavel/plugin/command_texts.h"

#include "kavel/plugin/resource_texts.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"

namespace kavel {

void AcceptUndo(int textId) {
    if (theHold.Holding()) theHold.Accept(LoadResourceCStr(textId).Data());
}

void ShowPromptString(int textId, Interface* host, bool replace) {
    if (!host) return;
    const CStr text = LoadResourceCStr(textId);
    // Pushing adds a level to the host's prompt stack, while replacing leaves its depth unchanged.
    replace ? host->ReplacePrompt(text.Data()) : host->PushPrompt(text.Data());
}

void TellOnPromptLine(int textId) {
    constexpr int MILLISECONDS = 5000;
    GetCOREInterface()->ShowPrompt(LoadResourceCStr(textId).Data(), MILLISECONDS);
}

}  // namespace kavel
