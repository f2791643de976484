// The host's list of nodes by name, for choosing some of them.
#pragma once

#include <string>
#include <vector>

#include "platform/host/panels/host_dialogs.h"

class INode;

namespace kavel {

class SelectTAVOObjectsF : public HitByNameDlgCallback {
  public:
    enum Listed { AllNodes = 0, Rigs = 2, OrdinaryNodes = 6 };  // rigs by their centres of mass

    Listed mode = AllNodes;
    bool excludeListed = true;
    bool highlightResult = false;
    bool singleSelection = false;
    std::vector<INode*> result;     // what was chosen last
    std::vector<INode*> exclusion;  // not offered

    const char* Title() override;
    const char* ButtonText() override { return Title(); }
    bool SingleSelection() override { return singleSelection; }
    bool UseFilter() override { return true; }
    bool Filter(INode* node) override;
    bool UseResult() override { return true; }
    void Result(INodeTab& nodes) override;
    bool OwnHighlighting() override { return true; }
    bool Highlight(INode* node) override;
    bool ShowHiddenAndFrozen() override { return false; }

  private:
    std::string title;
};

}  // namespace kavel
