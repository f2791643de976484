// Selections of clips that the user gave a name. They go with the scene.
#pragma once

#include <string>
#include <vector>

namespace kavel {

class MixerMain;
struct NamedSelection {
    std::string name;
    std::vector<int> clips;  // by id, which undo keeps
    bool operator==(const NamedSelection&) const = default;
};
constexpr int kLongestSelectionName = 259;

struct NamedSelections {
    std::vector<NamedSelection> entries;  // by name, none empty
    int current = -1;                     // that the editor shows; -1: none
    bool operator==(const NamedSelections&) const = default;
};

// Named selections.
void RefillSelectionCombo(MixerMain& editor);
void SyncSelectionCombo(MixerMain& editor);
void HandleSelectionCombo(MixerMain& editor, int notification);
void StoreSelectionUnder(MixerMain& editor, const char* name);

}  // namespace kavel
