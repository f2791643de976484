// What commands tell their user, by the number of the text.
#pragma once

class Interface;

namespace kavel {

// Ends the open hold as one undo step of that name. Without an open hold nothing happens.
void AcceptUndo(int textId);

// On the prompt line: above the present prompt, or in its place.
void ShowPromptString(int textId, Interface* host, bool replace);

// For a few seconds: what a command did that can't be seen, or why it did nothing.
void TellOnPromptLine(int textId);

}  // namespace kavel
