// A clip that one rig edits in place is played by others that share its flow. They pose its motion for
// themselves, but the rig that edits it goes on from the posture that it has there, which may have no keys
// yet.
#pragma once

#include <memory>
#include <vector>

namespace kavel {

class ClipList;
class KeptPosture;
struct Snippet;

// The clips may be posed as long as this lives.
class KeptClipPoses {
  public:
    explicit KeptClipPoses(const ClipList& clips);
    KeptClipPoses(const Snippet& one, const Snippet& other);
    ~KeptClipPoses();
    KeptClipPoses(const KeptClipPoses&) = delete;
    KeptClipPoses& operator=(const KeptClipPoses&) = delete;

  private:
    void Keep(const Snippet& clip);

    std::vector<std::unique_ptr<KeptPosture>> kept;  // of clips that are edited
};

}  // namespace kavel
