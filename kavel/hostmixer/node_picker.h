// The dialog in which the user chooses some of the nodes of a mixer. It finds them by name and by their place
// in the hierarchy.
#pragma once

#include <string>
#include <vector>

#include "platform/host/base/tab.h"
#include "platform/host/panels/host_dialogs.h"

namespace kavel {

class NodePickerDialog : public DialogResizer {
  public:
    // The host remembers the dialog's place under the key.
    NodePickerDialog(const char* positionKey, const INodeTab& candidates, const INodeTab& chosenNodes)
        : chosenNodes(chosenNodes), positionKey(positionKey), candidates(candidates) {}
    bool Run(int dialog);

    std::string name;      // in its field, where it has one
    INodeTab chosenNodes;  // in the order of the candidates

  private:
    static LRESULT NodePickerDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);
    void Open(HWND dialog);
    void FillList(const INodeTab& selected);
    void FillSelectionSets();
    void OnSelectionSets(int notification);
    LRESULT OnCommand(int control, int notification);
    void SelectSubtrees();
    void SelectByPattern();
    bool Accept();

    INode* NodeAt(int line) const;
    bool IsSelected(int line) const;
    void Select(int line, bool on);
    int Lines() const;
    INodeTab Selected() const;

    const char* const positionKey;
    const INodeTab candidates;  // may hold nodes that are gone
    HWND window = nullptr, list = nullptr;
    bool selectSubtrees = false, indentHierarchy = true;
};

// A name for nodes that come together: that of the top-level node among them that has the most below it.
std::string ProposeNameFor(const INodeTab& nodes);

// A warning.
void ShowMixerMessage(const std::string& text);
void ShowMixerMessage(int textId);

// With * for any letters and ? for any one. Upper and lower case are the same.
bool MatchesPattern(const char* name, const char* pattern);

}  // namespace kavel
