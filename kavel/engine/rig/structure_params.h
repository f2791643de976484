// The structure of the next rig, and of the one that is shown.
#pragma once

namespace kavel {

struct StructureParams {
    float height = 80;
    float ankleAttach = 0.2f;
    int bodyType = 0;  // 0 to 3
    int arms = 2;
    int trianglePelvis = 2;
    int triangleNeck = 0;
    int foreFeet = 0;
    int knuckles = 0;
    int shortThumb = 0;
    int spineLinks = 4;
    int neckLinks = 1;
    int legLinks = 3;
    int tailLinks = 0;
    int pony1Links = 0;
    int pony2Links = 0;
    int fingers = 1;
    int fingerLinks = 1;
    int toes = 1;
    int toeLinks = 3;
    int props[3] = {0, 0, 0};
    int twistLinks = 0;  // the switch for the five below
    int forearmTwistLinks = 0;
    int upperarmTwistLinks = 0;
    int thighTwistLinks = 0;
    int calfTwistLinks = 0;
    int horseTwistLinks = 0;

    // How the next rig is drawn up in the viewport.
    int creationStructureSource = 1;
    int creationDragHeight = 1;
};

inline StructureParams structureParams;

// The legs have just got their horse link: leg keys still need its angles.
inline bool horseLinkAdded = false;

}  // namespace kavel
