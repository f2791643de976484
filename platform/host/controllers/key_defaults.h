// What new keys start with.
#pragma once

// Tension, continuity and bias from -1 to 1, eases from 0 to 1; all 0 by default.
void GetTCBDefaultParams(float* tension, float* continuity, float* bias, float* easeIn, float* easeOut);

enum : int {
    TANGENT_AUTOMATIC = 0,
    TANGENT_LINEAR = 1,
    TANGENT_STEPPED = 2,
    TANGENT_LINEAR_HALF = 3,  // with half the time span
    TANGENT_FLAT = 4,
    TANGENT_CUSTOM = 5,
    TANGENT_AUTOMATIC_OLD = 6,
};
void GetDefaultTangentTypes(int* in, int* out);
void SetDefaultTangentTypes(int in, int out);
