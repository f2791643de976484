// A motion flow whose clips several rigs share.
#pragma once

#include <string>

namespace kavel {

class KavMaster;

class GlobalMoFlow {
  public:
    std::string GetName() const;
    void RemoveParticipant(KavMaster& master);  // which has a flow of its own then
    // What the graph does when it shows the flow.
    void DeleteGraphSelection();
    void ReportScriptsUsingSelection();
    void PutUndo(int flags);
};

}  // namespace kavel
