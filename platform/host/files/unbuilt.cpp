#include "platform/host/files/scene_file.h"
#include "platform/windows/unbuilt.h"

bool SceneIsLoading() {
    Unbuilt("SceneIsLoading");
    return false;
}
