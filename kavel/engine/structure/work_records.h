// Records for intermediate results, shared by all rigs. Each stands for one purpose, so that operations that
// call each other don't disturb one another; none may run inside itself.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Add a purpose here rather than a static record elsewhere.
enum class WorkRecord {
    FootstepKeys,   // keys generated for new footsteps
    FootstepMerge,  // and what they are merged with
    MotionJoining,  // motions put one into or behind another
    LayerCollapse,
    KeyBaking,
    MotionUnification,
    KeyedPosture,  // while keys are made from it
    ShownPosture,  // while one part of it is keyed
    ClipPosture,   // the clip that a transition leaves
    MixBelow,      // the mix before the current track
    ClipFigure,    // the rig that a clip is fitted to
    MotionCapture,
    FigureCopy,
    TalentFigure,  // of the performer of a capture
    TalentPose,    // how the rig stands otherwise than the performer
    CaptureFit,    // the performer as the capture has him
    HandFit,       // while the hands are turned
    Count
};

// The default figure with all tracks at first, then whatever was left in it.
SkeletonRecord& GetWorkRecord(WorkRecord purpose);

}  // namespace kavel
