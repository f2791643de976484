// Rows of lines that make a gait and edit it, and what must hold after each of them.
#pragma once

#include <cmath>
#include <cstdlib>
#include <regex>
#include <utility>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gait_functions.h"
#include "tests/fixtures/random_rows.h"
#include "tests/random_edits/commands.h"
#include "tests/random_gaits/edits.h"

inline SkeletonRecord* Record() {
    KavMaster* rig = RigNamed("ada");
    return rig ? rig->records.record : nullptr;
}

// Copies footsteps onto another one of the same foot; those that stood there go on behind them.
inline void Paste(int first, int last, int target) {
    KavMaster& rig = *RigNamed("ada");
    const FootprintTrack& track = Record()->footsteps;
    run_script(("choose ada " + std::to_string(first) + " " + std::to_string(last)).c_str());
    CopySelectedFootsteps(rig);
    BeginFootstepPaste(rig, true);
    if (!rig.footsteps.footstepsChanged) return;  // refused
    int step = std::min(target, track.count) - 1;
    while (step < track.count - 1 && track.sides[step] != GetFootstepCopy().placement->footsteps.sides[0])
        ++step;
    for (int drops = 0; drops < 2 && rig.footsteps.footstepsChanged; ++drops) {
        const FootprintTrack& placed = GetFootstepCopy().placement->footsteps;
        while (step > 0 && track.sides[step] != placed.sides[0]) --step;
        ToolDrag drag(Interface::TOOL_MOVE, rig.GetNode(part::Footprints, 0)->Controller());
        drag.Step(track.matrices[step].Translation() - placed.matrices[0].Translation());
        drag.Accept();
        step = track.count - 1;
    }
    run_script("ada.footstepMode = false");
}

// Footsteps lose their motion and get it anew.
inline void Renew(int first, int last) {
    run_script(("choose ada " + std::to_string(first) + " " + std::to_string(last)).c_str());
    DeactivateFootsteps(*RigNamed("ada"));
    run_script("makeMotion ada");
}

// Footsteps turn about themselves where the user edits them: on their own level.
inline void EditFootsteps() {
    Interface& core = *GetCOREInterface();
    core.Select(RigNamed("ada")->GetNode(part::Footprints, 0));
    HostUser::ShowTask(TASK_MOTION);
    core.SetLevel(1);
}

inline Outcome DoLine(const std::string& line) {
    if (line.rfind("step ", 0) == 0 && Record()) EditFootsteps();
    int first = 0, last = 0, target = 0;
    const bool isPaste = sscanf(line.c_str(), "paste ada %d %d %d", &first, &last, &target) == 3;
    if (!isPaste && sscanf(line.c_str(), "renew ada %d %d", &first, &last) < 2) return Do(line);
    if (!Record() || Record()->footsteps.count == 0) return {};
    isPaste ? Paste(first, last, target) : Renew(first, last);
    return {};
}

// How fast the feet come to a footstep from the one before (-1), or go on to the next (1), as far as that
// leads the given way: in leg lengths in a thirtieth of a second. Those that land together count as one.
inline double SpeedBeside(const FootprintTrack& track, int footstep, int direction, const Vec& way,
                          double leg) {
    const int start = track.EntryOf(footstep).start;
    int beside = footstep + direction;
    while (beside >= 0 && beside < track.count && track.EntryOf(beside).start == start) beside += direction;
    if (beside < 0 || beside >= track.count || Length(way) == 0) return 0;
    const Vec gone = (track.positions[beside] - track.positions[footstep]) * float(direction);
    const double frames = double(std::abs(start - track.EntryOf(beside).start)) / kGaitFrame;
    return std::max(Dot(gone, way) / (Length(way) * leg * frames), 0.0);
}

// What legs can do: neither too far apart while both feet are down, nor too far too soon.
inline bool IsWithinReach(const SkeletonRecord& rig) {
    constexpr double kApart = 1.05, kHigher = 0.4;  // in leg lengths
    constexpr double kSwing = 0.28, kFlight = 0.3;  // in a thirtieth of a second, once it is under way
    // Feet point no farther apart, in radians, unless the hips have time to turn from one to the next.
    constexpr double kTwisted = 2, kTurn = 0.1;  // and in a thirtieth of a second
    constexpr double kFaster = 0.15;  // nobody sets off to a sprint in one step, or comes to rest from it
    constexpr int kShortestSwing = 5 * kGaitFrame, kShortestStand = 4 * kGaitFrame,
                  kLongestFlight = 21 * kGaitFrame;  // to rise higher than a hip isn't for everyone
    const FootprintTrack& track = rig.footsteps;
    const double leg = rig.legs[0].totalLength;
    const auto apart = [&](int a, int b) { return Distance(track.positions[a], track.positions[b]) / leg; };
    // Over a stair a foot goes up before it goes ahead.
    const auto wayOver = [&](int a, int b) {
        const Vec way = track.positions[b] - track.positions[a];
        return (std::hypot(way.x, way.z) + std::abs(way.y)) / leg;
    };
    for (const StepList& steps : track.sideLists)
        for (size_t i = 0; i < steps.size(); ++i) {
            if (steps[i].duration < kShortestStand) return false;
            if (i == 0) continue;
            const int swing = steps[i].start - steps[i - 1].End();
            if (track.IsInFreeFormPeriod(steps[i].start - 1)) continue;
            if (swing < kShortestSwing ||
                wayOver(steps[i - 1].step, steps[i].step) > kSwing * (swing / kGaitFrame - 1))
                return false;
        }
    int landed = 0;  // the last footstep that was left
    for (int i = 1; i < track.count; ++i) {
        if (track.EntryOf(i - 1).End() > track.EntryOf(landed).End()) landed = i - 1;
        if (track.IsInFreeFormPeriod(track.EntryOf(i).start - 1)) continue;
        const double turn = std::abs(track.headings[i] - track.headings[i - 1]),
                     frames = double(track.EntryOf(i).start - track.EntryOf(i - 1).start) / kGaitFrame;
        if (std::abs(std::remainder(turn, 2 * kPi)) > kTwisted + kTurn * frames) return false;
        const int flight = track.EntryOf(i).start - track.EntryOf(landed).End();
        const Vec way = track.positions[i] - track.positions[landed];
        const double beside =
            std::min(SpeedBeside(track, landed, -1, way, leg), SpeedBeside(track, i, 1, way, leg));
        const double fastest = std::min(kFlight, kFaster + beside);
        if (std::abs(track.positions[i].y - track.positions[i - 1].y) > kHigher * leg) return false;
        if (flight <= 0
                ? apart(i, landed) > kApart
                : flight > kLongestFlight || apart(i, landed) > kApart + fastest * flight / kGaitFrame)
            return false;
    }
    return true;
}

constexpr double kMovedElsewhere = 0.05;  // in leg lengths

// Where the feet and the body are in each frame that four footsteps part from an edited one. The foot that
// stands on the last of them was on its way when the edited one stood, and leaves as it came: it may go
// otherwise until it comes down again.
class FarFrom {
  public:
    explicit FarFrom(const std::string& line) {
        constexpr int kBetween = 4;
        int edited = 0;
        if (sscanf(line.c_str(), "step ada %d", &edited) < 1 || !Record()) return;
        const FootprintTrack& track = Record()->footsteps;
        if (edited > track.count || track.HasInactiveFootsteps() || track.HasUnalignedTimes()) return;
        const int first = edited - 1 - kBetween, last = edited - 1 + kBetween;
        for (int time = track.GetStartTime(); time <= track.GetEndTime(); time += GetTicksPerFrame())
            if ((first >= 0 && time <= track.EntryOf(first).start) ||
                (last + 2 < track.count && time >= track.EntryOf(last + 2).start))
                times.push_back(time);
        before = Places();
    }

    // In leg lengths, what went farthest since.
    std::pair<double, int> Moved() const {
        if (times.empty()) return {};
        const std::vector<Vec> after = Places();
        std::pair<double, int> moved;
        for (size_t i = 0; i < after.size(); ++i)
            moved = std::max(moved, {Distance(after[i], before[i]) / Record()->legs[0].totalLength,
                                     times[i / 3] / GetTicksPerFrame()});
        return moved;
    }

  private:
    std::vector<Vec> Places() const {
        std::vector<Vec> places;
        for (int time : times) {
            EvaluatePosture(*Record(), time);
            RunForwardKinematics(*Record(), true);
            places.push_back(Record()->comMatrix.origin);
            for (const LimbRecord& leg : Record()->legs) places.push_back(leg.hand.worldMatrix.origin);
        }
        ForgetPose(*RigNamed("ada"));
        return places;
    }

    std::vector<int> times;
    std::vector<Vec> before;
};

inline std::vector<GaitFault> FaultsNow() {
    SkeletonRecord* record = Record();
    if (!record || record->footsteps.count < 2 || record->footsteps.HasInactiveFootsteps()) return {};
    std::vector<GaitFault> faults = FindGaitFaults(*record, LegReach::Always, FootRest::ToTheEye);
    ForgetPose(*RigNamed("ada"));  // the record holds the last one that was looked at
    std::ranges::sort(faults, std::greater(), &GaitFault::size);
    return faults;
}

inline std::string KindOf(const GaitFault& fault) {
    return std::regex_replace(fault.what, std::regex("left |right "), "");
}

inline std::string Told(const GaitFault& fault) {
    char text[200];
    snprintf(text, sizeof text, "%s at frame %d, %.1f times what is allowed", fault.what.c_str(), fault.frame,
             fault.size);
    return text;
}

inline void Begin() {
    constexpr int kAllSteps = 500;  // footsteps that are inserted take more than the host keeps by default
    ResetHost();
    theHold.SetStepLimit(kAllSteps);
    ResetFootstepTimings();
    GetFootstepCreationSettings() = {};
    GetFootstepCopy().buffer.reset();
    run_script("ada = undefined");  // that of the row before is deleted
    run_script(kGaitFunctions);
}

class RandomGaits : OwnFolder, public PanelTest {
  protected:
    // A row of lines up to the first one that leads to a fault; empty without one.
    static Lines Make(unsigned seed) {
        static const char* const unwanted = std::getenv("WITHOUT");
        Begin();
        Animator animator(seed);
        Lines lines;
        const auto doAll = [&](const Lines& edit) {
            for (const std::string& line : edit) {
                if (unwanted && std::regex_search(line, std::regex(unwanted))) continue;
                const unsigned made = theHold.StepsMade();
                const FarFrom others(line);
                DoLine(line);
                lines.push_back(line);
                if (Record() && !IsWithinReach(*Record())) {
                    lines.push_back("undo " + std::to_string(theHold.StepsMade() - made));
                    DoLine(lines.back());
                } else if (others.Moved().first > kMovedElsewhere)
                    return false;
                if (!FaultsNow().empty()) return false;
            }
            return true;
        };
        bool isSound = doAll(animator.Figure()) && doAll(animator.Steps(true));
        for (int edits = GetSetting("LENGTH", int(seed % 4) * 3 + 3);
             edits > 0 && isSound && Record()->footsteps.count > 1; --edits)
            isSound = doAll(animator.Edit(Record()->footsteps.count));
        return isSound ? Lines() : lines;
    }

    // After all lines; nothing where one of them asks too much of the legs.
    static Findings Play(const Lines& lines, const std::string&) {
        Begin();
        std::pair<double, int> moved;
        for (size_t i = 0; i < lines.size(); ++i) {
            const FarFrom others(lines[i]);
            DoLine(lines[i]);
            moved = others.Moved();
            const bool isUndone = i + 1 < lines.size() && lines[i + 1].rfind("undo", 0) == 0;
            if (!isUndone && Record() && !IsWithinReach(*Record())) return {};
        }
        Findings findings;
        for (const GaitFault& fault : FaultsNow()) findings.insert({KindOf(fault), Told(fault)});
        if (moved.first > kMovedElsewhere)
            findings["moves elsewhere"] =
                "by " + std::to_string(moved.first) + " leg lengths at frame " + std::to_string(moved.second);
        return findings;
    }
};
