// The dialog for what new planted, sliding or free keys start with.
#pragma once

namespace kavel {

void ShowIKKeyDefaultsDialog(int kind);  // of ik_key_kinds.h

}  // namespace kavel
