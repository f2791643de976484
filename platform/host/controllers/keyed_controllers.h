// The host's own controllers: keyed tracks, linear between keys, and the transform controller made of them.
//
// With animate on, setting a value makes or changes the key at that time. With animate off it changes the
// constant; a track that has keys moves them all, so that the value at that time is the one set.
#pragma once

class Control;

// New tracks without keys at rest: (0, 0, 0), identity, (1, 1, 1), 0.
Control* CreateInterpPosition();
Control* CreateInterpRotation();
Control* CreateInterpScale();
Control* CreateInterpFloat();
Control* CreateInterpPoint3();

// Default controller of host nodes: sub-animations "Position", "Rotation" and "Scale".
// World matrix = scale x rotation x position x parent.
Control* CreateTransformControl();

// The same values made of three float tracks.
Control* CreatePositionXYZ();
Control* CreateEulerXYZ();
