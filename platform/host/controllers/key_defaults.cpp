/*
 * Hands out zeros for the TCB parameters and one shared pair of tangent types, which the setter
 * replaces for every later reader; a null output pointer is skipped, so callers may ask for part.
 */
#include "platform/host/controllers/key_defaults.h"

#include <initializer_list>

namespace {

struct TangentTypes {
    int in = TANGENT_AUTOMATIC, out = TANGENT_AUTOMATIC;
};
constinit TangentTypes defaultTangents;

}  // namespace

void GetTCBDefaultParams(float* tension, float* continuity, float* bias, float* easeIn, float* easeOut) {
    for (float* value : {tension, continuity, bias, easeIn, easeOut}) {
        if (value) *value = 0;
    }
}

void GetDefaultTangentTypes(int* in, int* out) {
    if (in) *in = defaultTangents.in;
    if (out) *out = defaultTangents.out;
}

void SetDefaultTangentTypes(int in, int out) {
    defaultTangents = {in, out};
}
