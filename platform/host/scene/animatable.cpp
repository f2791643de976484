/*
 * Recurses through the sub-animations by way of NumSubs and SubAnim, passing over null entries.
 */
#include "platform/host/scene/animatable.h"

int Animatable::EnumAnimTree(AnimEnum* walk, Animatable* client, int sub) {
    // Returning here, before depth is raised, keeps depth balanced on every way out.
    if (walk->proc(this, client, sub) != 1) return 0;
    ++walk->depth;
    int whole = 1;
    for (int i = 0; whole && i < NumSubs(); ++i) {
        if (Animatable* below = SubAnim(i)) whole = below->EnumAnimTree(walk, this, i);
    }
    --walk->depth;
    return whole;
}

bool Animatable::IsAnimated() {
    for (int i = 0; i < NumSubs(); ++i) {
        Animatable* below = SubAnim(i);
        if (below && below->IsAnimated()) return true;
    }
    return false;
}
