#pragma once

#include "platform/windows/handles.h"
