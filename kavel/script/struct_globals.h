// Settings that scripts reach as members of the structs "mocap", "kavel" and "themixer".
#pragma once

namespace kavel {

void DefineCaptureProperties();
void DefineRigProperties();
void DefineMixerProperties();

}  // namespace kavel
