// Which of the rig's own nodes its limbs follow. Motion files name them by part and link, so that another rig
// can follow its own.
#pragma once

namespace kavel {

class KavMaster;

struct IKObjectPlaces {
    void Capture(KavMaster* master);  // null: no place is known
    void Apply() const;               // the master's limbs follow its nodes at these places

    struct Place {
        int part = -1;
        int link = -1;
    };
    KavMaster* master = nullptr;
    Place limbs[4];  // left arm, right arm, left leg, right leg; -1: none, or no node of the rig
};

}  // namespace kavel
