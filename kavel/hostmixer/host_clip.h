// The animation that a clip plays onto host objects: one controller for each track. Its master owns it, and
// the scene doesn't store it: it is read from its file again.
#pragma once

#include <string>
#include <vector>

#include "kavel/hostmixer/value_blending.h"
#include "platform/host/controllers/control.h"

namespace kavel {

constexpr Class_ID TAVO_CLIP_CLASS_ID(0x2CB9607E, 0x1AE44F82);

class TavoClip : public Control {
  public:
    TavoClip();
    ~TavoClip() override { DeleteAllRefsFromMe(); }

    void SetTrackCount(int count);
    void SetTrack(int i, Control* track, std::string name);

    // How a value gets into a slave's controller. Values for the views are written at time 0; a bake writes
    // keys at t.
    struct Target {
        Control* controller;
        int t;
        bool writeAtTime;
        bool wrapAngles;
        int Time() const { return writeAtTime ? t : 0; }
        void Mix(const TrackNumbers& value, float weight) const;  // with what is there
    };
    void BlendTrack(const Target& target, int sourceTime, int track, float weight);
    // Goes from a track of this clip over into one of another, and mixes the result with what is there.
    void BlendTwoTracks(const Target& target, int time, int track, TavoClip& other, int otherTime,
                        int otherTrack, float blend, float weight);
    // The track's own keys of one frame, with all that they say. False: it has no keys that fit.
    bool CopyFrameKeys(const Target& target, int sourceTime, int track);
    Control* Track(int i) const { return i >= 0 && i < int(tracks.size()) ? tracks[i] : nullptr; }

    unsigned SuperClassID() override { return SUPER_CLASS_NO_VALUE; }
    Class_ID ClassID() override { return TAVO_CLIP_CLASS_ID; }
    void GetClassName(CStr& name) override;
    int NumRefs() override { return int(tracks.size()); }
    ReferenceTarget* GetReference(int i) override { return Track(i); }
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    int NumSubs() override { return int(tracks.size()); }
    Animatable* SubAnim(int i) override { return Track(i); }
    CStr SubAnimName(int i) override;
    bool IsAnimated() override { return true; }
    bool IsLeaf() override { return false; }
    bool IsKeyable() override { return false; }
    bool IsReplaceable() override { return false; }
    bool CanCopyAnim() override { return false; }
    bool CanMakeUnique() override { return false; }
    bool CanApplyEaseMultCurves() override { return false; }

    Interval SpanInFile() const { return Interval(sourceStart, sourceStart + keyRange.End()); }

    std::vector<Control*> tracks;  // references; may be null
    std::vector<std::string> trackNames;
    Interval range;           // the scene's, when the clip was made
    Interval keyRange{0, 0};  // begins at 0
    int tickCount = 0;        // both ends counted
    int sourceStart = 0;      // where the animation began in its file
    bool suspendEndUpdate = false;
};

}  // namespace kavel
