// How a capture is to be converted.
#pragma once

namespace kavel {

class MocapImport;

// Changes the import's settings, and the capture that was just read to fit them. False, and nothing changed,
// when the user cancels.
bool AskHowToConvert(MocapImport& import);

}  // namespace kavel
