// How pictures of a rig are taken. Kept in the settings file.
#pragma once

namespace kavel {

struct SnapshotSettings {
    int SaveLinkedObjectsInSnapshot = 0;  // also what is linked to the rig's nodes
    int ShowDialogMissingMapsSave = 0;    // the host tells which maps are missing
};

inline SnapshotSettings snapshotSettings;

}  // namespace kavel
