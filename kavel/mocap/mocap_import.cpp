#include "kavel/mocap/mocap_import.h"

namespace kavel {

MocapImport& GetMocapImport() {
    static MocapImport import;
    return import;
}

}  // namespace kavel
