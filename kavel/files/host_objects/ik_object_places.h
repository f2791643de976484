// What the limbs of a rig follow. Motion files name its own nodes by part and link, so that another rig can
// follow its own. Of others they only tell that there is one.
#pragma once

namespace kavel {

class KavMaster;

struct IKObjectPlaces {
    void Capture(KavMaster* master);  // null: no place is known
    void Apply() const;               // the master's limbs follow its nodes at these places

    struct Place {
        bool IsFollowed() const { return link >= 0; }

        int part = -1;
        int link = -1;
    };
    static constexpr Place kElsewhere = {-1, 0};  // no node of the rig. Older files have none there

    KavMaster* master = nullptr;
    Place limbs[4];  // left arm, right arm, left leg, right leg
};

}  // namespace kavel
