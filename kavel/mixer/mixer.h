// A rig's mixer: motion clips on tracks, blended into one motion.
#pragma once

namespace kavel {

class KavMaster;

class IMixer {
  public:
    virtual ~IMixer() = default;
};

class IMixer8 : public IMixer {};

class Mixer : public IMixer8 {
  public:
    explicit Mixer(KavMaster* master = nullptr) : master(master) {}

    KavMaster* master;
    int dirty = 0;  // the mix changed since it was last played
};

}  // namespace kavel
