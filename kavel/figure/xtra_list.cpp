#include "kavel/figure/xtra_list.h"

namespace kavel {

XtraList& GetXtraList() {
    static XtraList list;
    return list;
}

}  // namespace kavel
