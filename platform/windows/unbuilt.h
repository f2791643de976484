// The one mark of missing work.
#pragma once

// Tells once per name, on standard error, that an operation is not built yet. The caller then returns
// the answer that lets its own callers go on as if the missing operation had nothing to say.
void Unbuilt(const char* name);
