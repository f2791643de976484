// The classes through which the host makes every scene object of the plug-in.
#pragma once

class ClassDesc;

namespace kavel {

constexpr int CLASS_COUNT = 21;

ClassDesc* ClassDescriptor(int i);  // 0 to CLASS_COUNT - 1, in an order that never changes

}  // namespace kavel
