// Many captures become motion files, one after the other, on one rig.
#pragma once

#include <string>
#include <vector>

namespace kavel {

class KavMaster;
class MocapImport;

struct BatchRun {
    std::string folder;              // of the motion files, and of a log of what went wrong
    std::vector<std::string> files;  // whole paths
    int converted = 0;
    int errors = 0;
};
BatchRun& GetBatchRun();  // the last one, which the dialog starts from

void BatchConvertCaptures(MocapImport& import, KavMaster& master);

}  // namespace kavel
