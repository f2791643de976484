// Random figures walk, run and jump on random footsteps, which are then edited as animators do. After each
// line their feet, knees and bodies must move as they should. What fails is shortened and printed; its lines
// can be replayed.
//
// See `../play_random`. WITHOUT='bend|paste' plays no lines with these. In a file, savePicture shows what a
// fault means.
#include <array>
#include <cmath>
#include <cstdlib>
#include <regex>
#include <utility>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/random_rows.h"
#include "tests/random_edits/commands.h"
#include "tests/random_gaits/edits.h"

namespace {

SkeletonRecord* Record() {
    KavMaster* rig = RigNamed("ada");
    return rig ? rig->records.record : nullptr;
}

// Copies footsteps onto another one of the same foot; those that stood there go on behind them.
void Paste(int first, int last, int target) {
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
void Renew(int first, int last) {
    run_script(("choose ada " + std::to_string(first) + " " + std::to_string(last)).c_str());
    DeactivateFootsteps(*RigNamed("ada"));
    run_script("makeMotion ada");
}

// Footsteps turn about themselves where the user edits them: on their own level.
void EditFootsteps() {
    Interface& core = *GetCOREInterface();
    core.Select(RigNamed("ada")->GetNode(part::Footprints, 0));
    HostUser::ShowTask(TASK_MOTION);
    core.SetLevel(1);
}

Outcome DoLine(const std::string& line) {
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
double SpeedBeside(const FootprintTrack& track, int footstep, int direction, const Vec& way, double leg) {
    const int start = track.EntryOf(footstep).start;
    int beside = footstep + direction;
    while (beside >= 0 && beside < track.count && track.EntryOf(beside).start == start) beside += direction;
    if (beside < 0 || beside >= track.count || Length(way) == 0) return 0;
    const Vec gone = (track.positions[beside] - track.positions[footstep]) * float(direction);
    const double frames = double(std::abs(start - track.EntryOf(beside).start)) / kGaitFrame;
    return std::max(Dot(gone, way) / (Length(way) * leg * frames), 0.0);
}

// What legs can do: neither too far apart while both feet are down, nor too far too soon.
bool IsWithinReach(const SkeletonRecord& rig) {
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
            EvaluatePosture(*Record(), time, 1);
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

std::vector<GaitFault> FaultsNow() {
    SkeletonRecord* record = Record();
    if (!record || record->footsteps.count < 2 || record->footsteps.HasInactiveFootsteps()) return {};
    std::vector<GaitFault> faults = FindGaitFaults(*record, LegReach::Always, FootRest::ToTheEye);
    ForgetPose(*RigNamed("ada"));  // the record holds the last one that was looked at
    std::ranges::sort(faults, std::greater(), &GaitFault::size);
    return faults;
}

std::string KindOf(const GaitFault& fault) {
    return std::regex_replace(fault.what, std::regex("left |right "), "");
}

std::string Told(const GaitFault& fault) {
    char text[200];
    snprintf(text, sizeof text, "%s at frame %d, %.1f times what is allowed", fault.what.c_str(), fault.frame,
             fault.size);
    return text;
}

void Begin() {
    constexpr int kAllSteps = 500;  // footsteps that are inserted take more than the host keeps by default
    ResetHost();
    theHold.SetStepLimit(kAllSteps);
    ResetFootstepTimings();
    GetFootstepCreationSettings() = {};
    GetFootstepCopy().buffer.reset();
    run_script("ada = undefined");  // that of the row before is deleted
    run_script(kFunctions);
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

TEST_F(RandomGaits, StandAndSwingAsTheyShould) {
    PlayRandomRows({Make, Play}, 8, 401);
}

// Always the same rows. They aren't played where others are asked for.
class ChosenGaits : public RandomGaits {
  protected:
    void SetUp() override {
        if (std::getenv("REPLAY") || std::getenv("ROWS")) GTEST_SKIP();
    }
};

// Each of these rows led to a fault of its own.
TEST_F(ChosenGaits, StandAndSwingWhereTheyOnceDidNot) {
    const Lines rows[] = {
        {"ada = (kavel.createNew 1.8 -35 [0, 0, 0]).controller", "addRow ada #walk 4 0.65 0.65 -0.063",
         "addRow ada #run 5 1.39 1.39 -0.081", "makeMotion ada", "delete (kavel.getKey (stepsOf ada) 3)",
         "delete (kavel.getKey (stepsOf ada) 3)", "insertSteps ada 3 4", "makeMotion ada"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 4 0.77 0.77 0", "makeMotion ada", "step ada 2 start 1",
         "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada", "paste ada 2 4 1"},
        {"rate 15", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 8 1.65 1.65 0",
         "makeMotion ada", "step ada 1 time 1", "rate 60"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0]).controller", "addRow ada #run 3 1.78 1.78 0",
         "makeMotion ada", "fall ada 57f 0.558", "addRow ada #walk 7 0.87 0.87 0", "makeMotion ada"},
        {"ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #walk 4 0.57 0.73 0",
         "makeMotion ada", "fall ada 54f 32.4", "addStep ada 0 19.8", "makeMotion ada"},
        {"ada = (kavel.createNew 1.8 90 [0, 0, 0] legLinks:4).controller", "addRow ada #run 3 1.7 1.7 0.009",
         "addStep ada 0 0.198", "makeMotion ada"},
        {"rate 24", "ada = (kavel.createNew 180 90 [0, 0, 0] legLinks:4).controller",
         "addRow ada #run 6 1.17 1.17 0", "makeMotion ada", "rate 30", "kavel.convertToFreeForm ada",
         "kavel.convertToFootSteps ada", "step ada 5 time 5"},
        {"ada = (kavel.createNew 250 -35 [0, 0, 0]).controller", "addRow ada #walk 7 -0.27 -0.27 0",
         "bendPath ada 1 20 5", "makeMotion ada", "step ada 1 move -37.5 2.5 0",
         "step ada 1 move -35 -12.5 0"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #run 3 1.56 1.56 0",
         "tilt ada 0.97815 -0.20791", "makeMotion ada", "step ada 1 move -23.4 14.4 0",
         "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 2 0.94 0.86 0", "makeMotion ada", "step ada 2 move 23.4 -12.6 16.2",
         "step ada 1 end -3", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 250 90 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #run 6 1.58 1.58 0", "addRow ada #jump 4 0.86 0.86 0", "addRow ada #walk 7 0.73 0.8 0",
         "bendPath ada 1 20 19", "makeMotion ada", "paste ada 5 6 12"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 6 0.8 0.8 0",
         "makeMotion ada", "fall ada 80f 25", "addRow ada #walk 5 0.75 0.75 0", "makeMotion ada",
         "step ada 6 move 15 10 0", "step ada 3 end 4"},
        {"rate 15", "ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 2 0.63 0.63 0", "makeMotion ada", "step ada 2 end -5",
         "addRow ada #jump 6 0.83 0.83 0", "makeMotion ada", "rate 24"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0]).controller", "addRow ada #walk 4 -0.57 -0.57 0",
         "addRow ada #run 3 1.41 1.41 0", "makeMotion ada", "reshape ada #[#lleg, #rleg] 3 1.01 1.32 0.81"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0] legLinks:4).controller", "addRow ada #walk 7 0.45 0.89 3.6",
         "addRow ada #walk 5 0.82 0.82 0", "makeMotion ada", "rate 24", "bendPath ada 3 4 4",
         "paste ada 4 8 7", "step ada 1 time 2", "step ada 14 move -7.2 0 0"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #run 4 1.76 1.76 0",
         "makeMotion ada", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada", "step ada 2 time 3",
         "delete (kavel.getKey (stepsOf ada) 2)"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0]).controller", "addRow ada #run 3 1.69 1.69 0.018",
         "addRow ada #walk 3 0.73 0.73 -0.081", "makeMotion ada", "step ada 3 move 27 -9 0"},
        {"rate 25", "ada = (kavel.createNew 250 -35 [0, 0, 0]).controller", "addRow ada #walk 4 -0.5 -0.5 0",
         "makeMotion ada", "fall ada 29f 67.5", "step ada 1 start 4"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 2 -0.36 -0.36 0",
         "tilt ada 0.97815 0.20791", "makeMotion ada", "fall ada 90f 34.2",
         "addRow ada #walk 3 -0.44 -0.44 0", "makeMotion ada"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0] legLinks:4).controller", "addRow ada #walk 7 -0.53 -0.53 0",
         "addStep ada 0 27.5", "addStep ada 0 75", "addStep ada 0 27.5", "tilt ada 0.97030 -0.24192",
         "addRow ada #walk 5 -0.59 -0.59 0", "makeMotion ada", "fall ada 29f 55"},
        {"ada = (kavel.createNew 60 0 [0, 0, 0] legLinks:4).controller", "addRow ada #run 5 1.09 1.09 0",
         "makeMotion ada", "step ada 4 end -2", "scalePath ada 4 5 84", "fall ada 31f 12"},
        {"ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #jump 4 0.9 0.9 0",
         "makeMotion ada", "step ada 3 move -21.6 -10.8 0", "step ada 4 move 21.6 -1.8 0",
         "step ada 3 end -5", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #run 3 1.11 1.11 0", "addRow ada #walk 5 0.47 0.58 0", "bendPath ada 1 20 -10",
         "makeMotion ada", "delete (kavel.getKey (stepsOf ada) 7)", "step ada 5 move 3.6 -12.6 0",
         "step ada 5 end -3", "paste ada 2 6 3", "rate 60", "step ada 3 turn 0 0 -35"},
        {"ada = (kavel.createNew 60 -35 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 2 0.64 0.63 0", "makeMotion ada", "step ada 2 start 1", "step ada 2 start 4",
         "paste ada 1 2 1", "step ada 2 time -4", "addRow ada #jump 4 2.2 2.2 0",
         "addRow ada #walk 2 0.71 0.79 -4.8", "makeMotion ada", "step ada 6 start 5"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 2 0.47 0.47 0", "addRow ada #walk 4 -0.58 -0.58 0", "makeMotion ada",
         "step ada 4 start 5", "paste ada 4 6 6"},
        {"rate 15", "ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #jump 4 1.4 1.4 0", "addRow ada #run 2 1.47 1.47 -1.8", "addStep ada 0 19.8",
         "makeMotion ada", "step ada 7 time 5", "delete (kavel.getKey (stepsOf ada) 7)"},
        {"rate 15", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
         "tilt ada 0.97030 0.24192", "makeMotion ada", "fall ada 22f 46.8"},
        {"rate 25", "ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #run 4 1.17 1.17 -9", "addRow ada #walk 2 -0.5 -0.5 0", "makeMotion ada", "rate 24",
         "fall ada 25f 52.2", "paste ada 2 4 3"},
        {"rate 25", "ada = (kavel.createNew 250 0 [0, 0, 0]).controller",
         "addRow ada #walk 7 0.79 0.74 -12.5", "makeMotion ada", "fall ada 37f 82.5", "rate 60",
         "renew ada 3 4"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 7 1.44 1.44 0",
         "makeMotion ada", "fall ada 64f 14.4", "insertSteps ada 6 4", "makeMotion ada"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #run 6 1.63 1.63 0",
         "addRow ada #run 7 1.46 1.46 0", "makeMotion ada", "kavel.convertToFreeForm ada",
         "kavel.convertToFootSteps ada", "insertSteps ada 12 2", "makeMotion ada"},
        {"rate 15", "ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 3 0.85 0.85 -0.099", "makeMotion ada", "fall ada 16f 0.288", "renew ada 3 3"},
        {"ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #walk 6 0.66 0.66 0",
         "addRow ada #walk 4 -0.51 -0.51 0", "makeMotion ada", "fall ada 81f 86.4"},
        {"ada = (kavel.createNew 1.8 -35 [0, 0, 0]).controller", "addRow ada #walk 7 0.81 0.81 0",
         "addRow ada #jump 8 1.92 1.92 0", "addRow ada #walk 2 0.55 0.62 0", "makeMotion ada",
         "delete (kavel.getKey (stepsOf ada) 14)", "insertSteps ada 12 4", "makeMotion ada"},
        {"rate 24", "ada = (kavel.createNew 250 -35 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #run 6 1.19 1.19 0", "insertSteps ada 4 2", "makeMotion ada", "fall ada 35f 80",
         "step ada 7 start -5"},
        {"rate 15", "ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #walk 4 0.92 0.91 0",
         "makeMotion ada", "delete (kavel.getKey (stepsOf ada) 4)", "step ada 2 time 5"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 4 0.75 0.75 0", "tilt ada 0.95106 -0.30902", "insertSteps ada 3 4",
         "makeMotion ada", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"rate 60", "ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 6 -0.53 -0.53 0", "addRow ada #run 5 1.48 1.48 -0.027", "makeMotion ada",
         "fall ada 68f 0.216", "rate 30", "step ada 8 time -5"},
        {"ada = (kavel.createNew 60 -35 [0, 0, 0]).controller", "addRow ada #run 7 1.26 1.26 0.6", "rate 60",
         "insertSteps ada 3 4", "step ada 6 end -4", "renew ada 2 6"},
        {"ada = (kavel.createNew 1.8 -35 [0, 0, 0]).controller", "addRow ada #walk 7 0.47 0.77 0",
         "addRow ada #jump 4 1.46 1.46 0", "makeMotion ada", "step ada 8 time 1", "renew ada 5 6"},
        {"ada = (kavel.createNew 60 -35 [0, 0, 0]).controller", "addRow ada #walk 5 0.53 0.48 -5.4",
         "makeMotion ada", "rate 25", "fall ada 26f 28.8", "rate 30", "kavel.convertToFreeForm ada",
         "kavel.convertToFootSteps ada", "step ada 5 move -3.6 -1.2 0"},
        {"ada = (kavel.createNew 250 90 [0, 0, 0]).controller", "addRow ada #walk 3 -0.27 -0.27 0",
         "makeMotion ada", "addRow ada #jump 4 1.88 1.88 0", "makeMotion ada", "paste ada 3 6 4",
         "reshape ada #[#lleg, #rleg] 3 0.75 0.73 0.91", "reshape ada #[#lleg, #rleg] 3 1.2 0.7 1.02"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #walk 2 -0.46 -0.46 0",
         "addRow ada #jump 8 1.76 1.76 0", "makeMotion ada", "fall ada 36f 27",
         "reshape ada #[#lleg, #rleg] 3 0.93 1.1 0.81", "paste ada 1 5 1"},
        {"rate 60", "ada = (kavel.createNew 60 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #run 6 1.45 1.45 -1.5", "addRow ada #walk 3 -0.52 -0.52 0",
         "addRow ada #walk 3 0.8 0.8 0", "bendPath ada 1 20 -20", "makeMotion ada", "step ada 11 time 4",
         "insertSteps ada 6 2", "paste ada 12 14 1", "fall ada 10f 19.2"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #run 5 1.43 1.43 0", "bendPath ada 1 20 -20", "makeMotion ada",
         "ada.figureMode = true; ada.toes = 5; ada.toeLinks = 3; ada.figureMode = false"},
        {"rate 25", "ada = (kavel.createNew 1.8 -35 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 6 0.76 0.76 0", "makeMotion ada", "fall ada 37f 0.342", "rate 60",
         "step ada 5 time -3", "paste ada 2 6 3"},
        {"rate 60", "ada = (kavel.createNew 1.8 0 [0, 0, 0]).controller", "addRow ada #walk 3 0.78 0.55 0",
         "bendPath ada 1 20 7", "tilt ada 0.99619 -0.08716", "addRow ada #walk 2 -0.25 -0.25 0",
         "makeMotion ada", "fall ada 72f 0.27"},
        {"ada = (kavel.createNew 60 90 [0, 0, 0]).controller", "addRow ada #walk 2 0.88 0.88 3.3",
         "makeMotion ada", "step ada 1 time 4", "step ada 2 move 8.4 -0.6 1.2", "fall ada 14f 24.6"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 5 0.49 0.47 7.5", "makeMotion ada", "fall ada 67f 20", "step ada 5 turn 0 0 27",
         "renew ada 5 6", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"rate 60", "ada = (kavel.createNew 250 0 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #run 5 1.08 1.08 0", "tilt ada 0.96593 0.25882", "insertSteps ada 3 2", "makeMotion ada",
         "rate 25", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 60 90 [0, 0, 0]).controller", "addRow ada #run 7 1.67 1.67 0",
         "tilt ada 0.97030 0.24192", "insertSteps ada 5 2", "makeMotion ada",
         "ada.figureMode = true; ada.legLinks = 4; ada.figureMode = false", "fall ada 57f 19.8"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #walk 3 0.59 0.53 0",
         "addRow ada #walk 3 0.66 0.61 16.2", "addRow ada #walk 5 -0.39 -0.39 0", "makeMotion ada",
         "addRow ada #walk 5 0.83 0.83 0", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada",
         "insertSteps ada 8 2", "makeMotion ada", "delete (kavel.getKey (stepsOf ada) 8)"},
        {"rate 25", "ada = (kavel.createNew 60 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #jump 6 2.14 2.14 0", "makeMotion ada", "kavel.convertToFreeForm ada",
         "kavel.convertToFootSteps ada", "insertSteps ada 3 2", "makeMotion ada"},
        {"rate 24", "ada = (kavel.createNew 60 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #run 7 1.68 1.68 0", "addRow ada #run 5 1.43 1.43 0", "bendPath ada 1 20 -1",
         "makeMotion ada", "insertSteps ada 7 4", "makeMotion ada", "rate 60", "renew ada 5 8"},
        {"rate 24", "ada = (kavel.createNew 60 -35 [0, 0, 0] legLinks:4).controller",
         "addRow ada #run 5 1.77 1.77 0", "addRow ada #run 7 1.06 1.06 0", "addStep ada 22.5 6.6",
         "addStep ada 24 6.6", "addStep ada 9.3 6.6", "makeMotion ada", "step ada 13 time -2",
         "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada", "paste ada 13 16 6"},
        {"rate 25", "ada = (kavel.createNew 250 0 [0, 0, 0]).controller", "addRow ada #run 3 1.62 1.62 -11.2",
         "makeMotion ada", "rate 60"},
        {"rate 25", "ada = (kavel.createNew 1.8 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 4 0.49 0.49 -0.117", "addRow ada #walk 2 0.8 0.8 -0.081",
         "addRow ada #walk 7 0.85 0.68 0.153", "makeMotion ada", "fall ada 23f 0.198",
         "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada",
         "delete (kavel.getKey (stepsOf ada) 2)", "kavel.convertToFreeForm ada",
         "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 60 90 [0, 0, 0]).controller", "addRow ada #walk 2 0.67 0.67 0",
         "addRow ada #walk 3 0.87 0.87 0", "makeMotion ada", "fall ada 40f 20", "step ada 3 time -5"},
        {"ada = (kavel.createNew 60 -35 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 7 -0.25 -0.25 0", "makeMotion ada", "step ada 1 move 6.6 0 2.4", "renew ada 3 6"},
        {"rate 25", "ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #walk 6 0.72 0.53 0",
         "rate 24", "delete (kavel.getKey (stepsOf ada) 3)", "insertSteps ada 3 2", "makeMotion ada",
         "fall ada 13f 25.2", "renew ada 5 6"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 4 0.75 0.75 0", "makeMotion ada", "fall ada 39f 115", "paste ada 2 5 2"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.88 0.88 -6.25",
         "addRow ada #walk 6 0.46 0.62 0", "makeMotion ada", "fall ada 87f 97.5", "renew ada 8 10"},
        {"ada = (kavel.createNew 250 90 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 5 0.93 0.77 0", "makeMotion ada", "reshape ada #[#lleg, #rleg] 3 1.37 1 1",
         "delete (kavel.getKey (stepsOf ada) 2)", "renew ada 1 2", "paste ada 2 4 2"},
        {"ada = (kavel.createNew 1.8 90 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #run 2 1.29 1.29 0", "step ada 1 time 1", "step ada 2 move -7.2 5.4 0", "renew ada 1 2",
         "fall ada 36f 0.828"},
        {"rate 15", "ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
         "makeMotion ada", "fall ada 55f 18", "addRow ada #walk 6 0.86 0.86 0", "makeMotion ada"},
        {"rate 15", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 6 -0.52 -0.52 0",
         "addRow ada #run 2 1.21 1.21 0", "makeMotion ada", "fall ada 47f 10.8", "insertSteps ada 6 4",
         "makeMotion ada"},
        {"rate 60", "ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
         "makeMotion ada", "fall ada 69f 14.4", "renew ada 2 3"},
        {"rate 25", "ada = (kavel.createNew 250 -35 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 4 0.75 0.75 0", "makeMotion ada", "fall ada 37f 70", "renew ada 3 4"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #jump 6 2 2 0", "makeMotion ada",
         "fall ada 28f 57.6", "insertSteps ada 5 2", "makeMotion ada"},
        {"ada = (kavel.createNew 1.8 -35 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
         "makeMotion ada", "delete (kavel.getKey (stepsOf ada) 2)", "step ada 2 end -4", "rate 25",
         "paste ada 3 3 2"},
        {"rate 15", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 4 1.73 1.73 0",
         "addRow ada #walk 5 -0.6 -0.6 0", "makeMotion ada", "fall ada 11f 25.2", "renew ada 3 5"},
        {"ada = (kavel.createNew 60 0 [0, 0, 0] legLinks:4).controller", "addRow ada #run 5 1.16 1.16 0",
         "step ada 2 end -3", "renew ada 1 2"},
        {"ada = (kavel.createNew 60 0 [0, 0, 0] legLinks:4).controller", "addRow ada #walk 4 0.74 0.91 -6",
         "ada.figureMode = true; ada.height = ada.height * 0.74; ada.figureMode = false",
         "insertSteps ada 3 2", "makeMotion ada"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller", "addRow ada #walk 8 -0.45 -0.45 0",
         "makeMotion ada", "kavel.setEulerActive (kavel.getNode ada #rleg) #xyz",
         "delete (kavel.getKey (stepsOf ada) 2)", "renew ada 4 6"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0]).controller", "addRow ada #run 2 1.26 1.26 0",
         "tilt ada 0.97437 0.22495", "addRow ada #run 4 1.5 1.5 0", "makeMotion ada", "fall ada 61f 117.5"},
        {"rate 15", "ada = (kavel.createNew 1.8 -35 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 4 0.79 0.79 -0.126", "makeMotion ada", "step ada 3 time 5", "rate 25",
         "step ada 4 end -4", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 60 90 [0, 0, 0]).controller", "addRow ada #walk 3 0.47 0.47 0",
         "bendPath ada 1 20 12", "makeMotion ada", "step ada 1 move 3.6 4.8 3", "step ada 1 time 1",
         "step ada 3 move -8.4 -0.6 0", "delete (kavel.getKey (stepsOf ada) 2)",
         "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 60 90 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 2 0.84 0.84 0", "makeMotion ada", "step ada 1 move 4.8 4.2 4.8",
         "step ada 1 time 3", "scalePath ada 1 2 119", "fall ada 77f 16.8"},
        {"ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #walk 4 -0.25 -0.25 0",
         "makeMotion ada", "step ada 2 move -18 14.4 0", "paste ada 2 3 2", "kavel.convertToFreeForm ada",
         "kavel.convertToFootSteps ada", "step ada 1 move 18 -3.6 0"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #jump 6 1.77 1.77 0",
         "addRow ada #walk 3 -0.51 -0.51 0", "makeMotion ada",
         "for i in range 1 4 { delete (kavel.getKey (stepsOf ada) 5) }", "step ada 5 move 0 132 0"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #jump 6 1.77 1.77 0",
         "addRow ada #walk 3 -0.51 -0.51 0", "makeMotion ada", "reload ada", "closeGap ada 3 4"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 10 1.2 1.2 0",
         "makeMotion ada", "kavel.convertToFreeForm ada", "reload ada", "kavel.convertToFootSteps ada",
         "closeGap ada 2 2"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0] toes:4 toeLinks:3).controller",
         "addRow ada #walk 2 0.86 0.87 0", "addStep ada 0 19.8", "addStep ada 0 54", "addStep ada 0 19.8",
         "addStep ada 0 54", "delete (kavel.getKey (stepsOf ada) 5)", "makeMotion ada"},
        {"ada = (kavel.createNew 1.8 90 [0, 0, 0]).controller", "addRow ada #run 5 1.36 1.36 0",
         "addRow ada #walk 7 0.83 0.73 0", "addRow ada #jump 6 1.03 1.03 0", "bendPath ada 1 20 -20",
         "makeMotion ada", "closeGap ada 11 2", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0] legLinks:4).controller", "addRow ada #run 6 1.77 1.77 0",
         "addRow ada #walk 3 0.61 0.61 0", "bendPath ada 1 20 -20", "makeMotion ada", "paste ada 3 6 9",
         "renew ada 4 5"},
        {"rate 15", "ada = (kavel.createNew 1.8 -35 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 5 0.71 0.71 0.072", "makeMotion ada", "rate 24", "fall ada 31f 0.81",
         "renew ada 1 2", "step ada 2 end 4"},
        {"rate 25", "ada = (kavel.createNew 250 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 6 0.64 0.64 0", "addRow ada #walk 6 0.61 0.61 22.5",
         "addRow ada #walk 4 0.49 0.78 0", "bendPath ada 1 20 15", "tilt ada 0.98769 -0.15643",
         "makeMotion ada", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada flattenToZ:false"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.6 1.6 0",
         "makeMotion ada", "closeGap ada 4 6"},
        {"rate 24", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 14 1.41 1.41 0",
         "bendPath ada 1 14 8", "makeMotion ada", "closeGap ada 6 4"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.51 1.51 0",
         "bendPath ada 1 14 9", "makeMotion ada", "closeGap ada 7 6"},
        {"rate 60", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 14 0.77 0.77 0",
         "makeMotion ada", "closeGap ada 4 6"},
        {"rate 60", "ada = (kavel.createNew 180 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 4 0.85 0.85 0", "addRow ada #walk 3 -0.36 -0.36 0",
         "addRow ada #walk 6 0.93 0.93 0", "bendPath ada 1 20 5", "makeMotion ada", "fall ada 257f 18",
         "closeGap ada 5 4"},
        {"rate 15", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.75 0.75 0",
         "makeMotion ada", "fall ada 35f 18", "addRowAt ada #walk 2 48f", "makeMotion ada"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.3 0.3 0",
         "makeMotion ada", "fall ada 80f 18", "addRowAt ada #walk 4 92f", "makeMotion ada"},
        {"rate 24", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.53 0.64 0",
         "makeMotion ada", "fall ada 25f 16.473", "renew ada 3 4"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 6 1.42 1.42 0",
         "makeMotion ada", "fall ada 38f 27", "renew ada 3 7"},
        {"rate 24", "ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #jump 2 1.96 1.96 0", "addRow ada #jump 4 1.63 1.63 0", "makeMotion ada",
         "fall ada 29f 86.4", "paste ada 1 5 2"},
        {"rate 25", "ada = (kavel.createNew 60 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 7 0.84 0.73 0", "makeMotion ada", "fall ada 63f 13.8", "renew ada 4 7",
         "paste ada 5 6 6"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #jump 4 1.63 1.63 0", "makeMotion ada", "fall ada 18f 16.473", "step ada 4 time 2"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 4 -0.41 -0.41 0", "tilt ada 0.98163 -0.19081", "makeMotion ada",
         "step ada 3 move 35 -7.5 0", "rate 60", "fall ada 72f 115"},
        // Gaps that close over a fall, before one and behind it.
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 3 1.58 1.58 0",
         "addRow ada #walk 3 0.85 0.85 -4.5", "makeMotion ada", "fall ada 66f 54.6506", "closeGap ada 3 4"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0] legLinks:4).controller", "addRow ada #jump 4 2.15 2.15 0",
         "addRow ada #run 6 1.6 1.6 -0.063", "makeMotion ada", "fall ada 44f 0.164819", "closeGap ada 4 2"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0] legLinks:4).controller", "addRow ada #jump 6 1.48 1.48 0",
         "addRow ada #run 4 1.45 1.45 -3.6", "makeMotion ada", "fall ada 81f 45.9759", "closeGap ada 6 2"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 9 1.2 1.2 0",
         "makeMotion ada", "fall ada 46f 22", "addRowAt ada #walk 3 47f", "makeMotion ada"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 3 -0.35 -0.35 0",
         "addRow ada #walk 9 0.8 0.8 0", "makeMotion ada", "fall ada 92f 13", "closeGap ada 2 4"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #walk 5 0.7 0.7 0", "addRow ada #walk 5 0.55 0.55 0", "makeMotion ada",
         "fall ada 20f 83.1325", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #jump 2 1.35 1.35 0", "addRow ada #walk 7 0.55 0.55 0", "makeMotion ada",
         "fall ada 15f 60.7229", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 4 0.58 0.84 0", "addRow ada #walk 4 -0.53 -0.53 0", "makeMotion ada",
         "fall ada 54f 0.555181", "closeGap ada 3 4"},
        {"rate 25", "ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #jump 6 1.32 1.32 0", "addRow ada #walk 7 -0.32 -0.32 0", "tilt ada 0.97030 -0.24192",
         "makeMotion ada", "closeGap ada 5 4"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0] legLinks:4).controller", "addRow ada #run 4 1.39 1.39 3.75",
         "addRow ada #walk 5 0.67 0.67 -18.8", "makeMotion ada", "delete (kavel.getKey (stepsOf ada) 4)",
         "step ada 8 start -3"},
        {"rate 15", "ada = (kavel.createNew 250 90 [0, 0, 0]).controller", "addRow ada #walk 4 -0.3 -0.3 0",
         "addStep ada 0 27.5", "addStep ada 0 75", "addStep ada 0 27.5", "addRow ada #jump 8 1.27 1.27 0",
         "makeMotion ada", "closeGap ada 7 4", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0] legLinks:4).controller", "addRow ada #walk 4 0.58 0.66 0",
         "addRow ada #run 4 1.3 1.3 0", "addStep ada 0 19.8", "addStep ada 0 54", "addStep ada 0 54",
         "addStep ada 0 19.8", "makeMotion ada", "reload ada", "step ada 11 end -5", "insertSteps ada 5 4",
         "makeMotion ada"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0] toes:4 toeLinks:3).controller",
         "addRow ada #walk 3 0.51 0.51 0", "addRow ada #jump 6 1.19 1.19 0", "scalePath ada 8 9 118",
         "addRow ada #walk 5 0.49 0.49 0", "makeMotion ada"},
        {"rate 15", "ada = (kavel.createNew 1.8 -35 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #run 15 1.20 1.20 0", "makeMotion ada", "fall ada 70f 0.2255",
         "addRowAt ada #walk 2 89f", "makeMotion ada"},
        {"rate 15", "ada = (kavel.createNew 60 90 [0, 0, 0] toes:3 toeLinks:2).controller",
         "addRow ada #jump 4 0.83 0.83 0", "addRow ada #walk 7 -0.52 -0.52 0", "tilt ada 0.98769 0.15643",
         "makeMotion ada", "fall ada 18f 5.491"},
        {"ada = (kavel.createNew 1.8 90 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #walk 18 0.7 0.7 0", "bendPath ada 1 20 -8", "makeMotion ada", "reload ada",
         "closeGap ada 13 4", "ada.figureMode = true; ada.ankleAttach = 0.6; ada.figureMode = false"},
        {"ada = (kavel.createNew 250 0 [0, 0, 0]).controller", "addRow ada #walk 6 0.53 0.53 0",
         "addRow ada #walk 7 -0.26 -0.26 0", "makeMotion ada", "fall ada 34f 80", "step ada 10 turn 0 0 34"},
        {"ada = (kavel.createNew 180 0 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #run 7 1.31 1.31 0", "addRow ada #walk 5 0.86 0.86 0",
         "delete (kavel.getKey (stepsOf ada) 1)", "makeMotion ada", "reload ada", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 250 -35 [0, 0, 0]).controller", "addRow ada #run 5 1.5 1.5 -6.25",
         "addStep ada 0 27.5", "addStep ada 0 75", "addStep ada 0 27.5", "addStep ada 0 75",
         "addRow ada #run 5 1.65 1.65 0", "makeMotion ada", "bendPath ada 2 4 10", "reload ada",
         "closeGap ada 3 4"},
        {"rate 24", "ada = (kavel.createNew 1.8 90 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #jump 6 1.57 1.57 0", "tilt ada 0.96126 -0.27564", "makeMotion ada", "step ada 5 end 3",
         "scalePath ada 2 4 123", "fall ada 45f 0.126"},
        {"ada = (kavel.createNew 180 -35 [0, 0, 0] toes:1 toeLinks:1).controller",
         "addRow ada #jump 4 1.82 1.82 0", "addStep ada 28.8 19.8", "makeMotion ada", "fall ada 45f 46.8",
         "step ada 1 time 1"},
        {"rate 25", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 5 -0.51 -0.51 0",
         "addRow ada #walk 7 0.89 0.89 -11.7", "bendPath ada 1 20 -14", "makeMotion ada", "fall ada 55f 27",
         "step ada 11 start 3", "reshape ada #[#pelvis] 1 1 1 1.29", "step ada 11 time -1"},
        {"ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #walk 3 0.9 0.9 0",
         "makeMotion ada", "fall ada 26f 45", "step ada 3 time 4"},
        {"rate 25", "ada = (kavel.createNew 60 0 [0, 0, 0]).controller", "addRow ada #run 5 1.34 1.34 -2.1",
         "addRow ada #walk 5 -0.4 -0.4 0", "makeMotion ada", "reshape ada #[#lleg, #rleg] 2 1.26 1 1"},
        {"rate 60", "ada = (kavel.createNew 60 90 [0, 0, 0]).controller", "addRow ada #walk 2 0.56 0.63 0",
         "addStep ada 23.4 6.6", "addStep ada 15.3 6.6", "addStep ada 21.6 6.6", "bendPath ada 1 20 18",
         "makeMotion ada", "fall ada 14f 12.6", "step ada 7 turn 0 0 11"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0] legLinks:4).controller", "addRow ada #walk 6 -0.36 -0.36 0",
         "addRow ada #jump 4 1.41 1.41 0", "addRow ada #walk 3 0.73 0.73 0.027", "insertSteps ada 6 4",
         "makeMotion ada", "closeGap ada 9 4"},
        {"rate 24", "ada = (kavel.createNew 250 -35 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 7 0.48 0.7 -21.2", "makeMotion ada", "fall ada 25f 50", "paste ada 2 4 13"},
        // From a run into a walk the knees bend far.
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 6 1.8 1.8 0",
         "addRow ada #walk 6 0.9 0.9 0", "makeMotion ada", "closeGap ada 5 4"},
    };
    for (const Lines& row : rows) {
        SCOPED_TRACE(row[1] + " ... " + row.back());
        for (const auto& [rule, detail] : Play(row, "")) ADD_FAILURE() << rule << ": " << detail;
        EXPECT_TRUE(IsWithinReach(*Record()));
    }
}

// While its footsteps come nearer one by one, strides are as long as the whole gap.
TEST_F(ChosenGaits, GoOnAsHighWhereAGapWasClosed) {
    const std::pair<Lines, const char*> gaps[] = {
        {{"rate 25", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.44 1.44 0",
          "makeMotion ada"},
         "closeGap ada 3 4"},
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.45 1.45 0",
          "makeMotion ada"},
         "closeGap ada 4 6"},
        // An arm that is posed there makes no pose of the whole walk.
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.5 1.5 0",
          "makeMotion ada",
          "within animate:true time:60f { kavel.setTransform (kavel.getNode ada #rarm link:4) #pos "
          "[480, -40, 150] true }"},
         "closeGap ada 5 4"},
        // Feet that are out of reach of their footsteps meanwhile stand on them again.
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 10 0.77 0.77 0",
          "addRow ada #walk 6 0.7 0.7 18", "addRow ada #run 5 1.2 1.2 0", "makeMotion ada"},
         "closeGap ada 11 4"},
        // On a bend the body leans, but falls nowhere.
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.43 1.43 0",
          "bendPath ada 1 14 -14", "makeMotion ada", "closeGap ada 3 2"},
         "closeGap ada 3 2"},
    };
    struct Heights {
        double lowestBody = INFINITY, highestFoot = 0;
    };
    const auto measure = [] {
        Heights heights;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            heights.lowestBody = std::min<double>(heights.lowestBody, Record()->comMatrix.origin.y);
            for (const LimbRecord& leg : Record()->legs)
                heights.highestFoot = std::max<double>(heights.highestFoot, leg.hand.worldMatrix.origin.y);
        }
        return heights;
    };
    for (const auto& [lines, edit] : gaps) {
        SCOPED_TRACE(edit);
        Play(lines, "");
        const Heights before = measure();
        DoLine(edit);
        const Heights after = measure();
        const double near = 0.15 * Record()->legs[0].totalLength;
        EXPECT_GT(after.lowestBody, before.lowestBody - near);
        EXPECT_LT(after.highestFoot, before.highestFoot + near);
        EXPECT_FALSE(Record()->footsteps.freeFormSteps.AnySet());
    }
}

// Once footsteps were found in a motion its heights are keyed, also over those that are gone later.
TEST_F(ChosenGaits, JumpOnceOverAGapThatCloses) {
    constexpr double kBobs = 0.03;  // leg lengths
    const std::string bitByBit =
        "steps = stepsOf ada; a = kavel.getKey steps 3; b = kavel.getKey steps 5; later = a.time - b.time; "
        "way = a.transform[4][1] - b.transform[4][1]; for i in range 1 2 { delete (kavel.getKey steps 3) }\n"
        "for i in range 1 5 { moveStepsFrom ada 3 (later / 5) [way / 5, 0, 0] }";
    for (const std::string row : {"#jump 8 1.62 1.62", "#run 8 1.5 1.5"})
        for (const std::string& edit : {std::string("closeGap ada 3 4"), bitByBit}) {
            SCOPED_TRACE(row + " " + edit);
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada " + row + " 0",
                  "makeMotion ada", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada", edit},
                 "");
            const FootprintTrack& track = Record()->footsteps;
            double lowest = INFINITY;  // since it came down
            float former = INFINITY;
            for (int time = 0; time <= track.GetEndTime(); time += GetTicksPerFrame()) {
                EvaluatePosture(*Record(), time, 1);
                const float height = Record()->comMatrix.origin.y;
                const bool flies = track.GetPhaseAt(0, time) == InAir && track.GetPhaseAt(1, time) == InAir;
                if (!flies)
                    lowest = INFINITY;
                else if (height < former)
                    lowest = std::min<double>(lowest, height);
                EXPECT_LT(height, lowest + kBobs * Record()->legs[0].totalLength)
                    << "at frame " << time / GetTicksPerFrame();
                former = height;
            }
        }
}

// Whoever hardly rises between his strides doesn't leap over the gap either.
TEST_F(ChosenGaits, FlyAsTheyRanOverAGapThatCloses) {
    constexpr float kRises = 0.3f, kHigher = 0.02f;  // of a new run's flights; leg lengths
    Begin();
    for (const char* line : {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
                             "addRow ada #run 8 1.5 1.5 0", "makeMotion ada", "kavel.convertToFreeForm ada"})
        DoLine(line);
    SkeletonRecord& record = *Record();
    const float level = record.verticalKeys.records[0].comHeight;
    for (VerticalKeyRecord& key : record.verticalKeys.records.EditAll()) {
        const float lower = (level - key.comHeight) * (1 - kRises);
        key.comHeight += lower;
        key.height += lower;
    }
    DoLine("kavel.convertToFootSteps ada");
    const auto getHighest = [&record] {
        float highest = 0;
        for (int time = 0; time <= record.footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(record, time, 1);
            highest = std::max(highest, record.comMatrix.origin.y);
        }
        return highest;
    };
    const float before = getHighest();
    DoLine("closeGap ada 3 2");
    EXPECT_LT(getHighest(), before + kHigher * record.legs[0].totalLength);
}

// The arms have no time for the jumps that are gone, also where a foot is posed.
TEST_F(ChosenGaits, SwingArmsAnewWhereAGapBetweenJumpsWasClosed) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 8 1 1 0", "makeMotion ada",
          "foot = kavel.getNode ada #rleg link:3",
          "within animate:true time:51f { p = kavel.getTransform foot #pos; "
          "kavel.setTransform foot #pos [p[1], p[2] - 6, p[3] + 6] true }"},
         "");
    DoLine("closeGap ada 3 2");
    const StepList& steps = Record()->footsteps.sideLists[0];
    for (const LimbRecord& arm : Record()->Arms())
        for (const Key& key : arm.keys.track->keys)
            EXPECT_TRUE(std::ranges::any_of(steps, [&key](const StepEntry& step) {
                return key.time == step.start || key.time == step.End();
            })) << key.time;
}

struct Unevenness {
    double hands = 0, feet = 0;  // how much they change their way within a frame
};

Unevenness MeasureUnevenness() {
    Unevenness largest;
    std::vector<std::array<Vec, 4>> places;
    for (int time = 30 * 160; time <= 130 * 160; time += 160) {
        EvaluatePosture(*Record(), time, 1);
        RunForwardKinematics(*Record(), true);
        const Point body = Record()->comMatrix.origin;
        places.push_back({Record()->arms[0].hand.worldMatrix.origin - body,
                          Record()->arms[1].hand.worldMatrix.origin - body,
                          Record()->legs[0].hand.worldMatrix.origin - body,
                          Record()->legs[1].hand.worldMatrix.origin - body});
    }
    for (std::size_t i = 2; i < places.size(); ++i)
        for (int part = 0; part < 4; ++part) {
            const Vec way = places[i][part] - places[i - 1][part];
            double& most = part < 2 ? largest.hands : largest.feet;
            most = std::max(most, Distance(way, places[i - 1][part] - places[i - 2][part]));
        }
    return largest;
}

// A gap closes, with what an animator did over the footsteps that are gone: hands would leap through all of
// it.
TEST_F(ChosenGaits, GoOnWithoutPosesOverFootstepsThatAreGone) {
    for (const std::string row : {"#walk 14 0.75 0.75", "#run 14 1.4 1.4"}) {
        SCOPED_TRACE(row);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada " + row + " 0",
              "makeMotion ada"},
             "");
        const Unevenness before = MeasureUnevenness();
        DoLine(
            "a = (kavel.getKey (stepsOf ada) 7).time; length = (kavel.getKey (stepsOf ada) 9).time - a; "
            "hand = kavel.getNode ada #larm link:4; "
            "for i in range 1 3 { within animate:true time:(a + length * i / 4) { "
            "p = kavel.getTransform hand #pos; "
            "kavel.setTransform hand #pos [p[1] + 10, p[2] + 20, p[3] + 50] true } }");
        DoLine("closeGap ada 7 2");
        EXPECT_LT(MeasureUnevenness().hands, before.hands + 6);
    }
}

// Between two footsteps that are gone a foot is let go of: held by the first of them until the second, it
// would leap there.
TEST_F(ChosenGaits, SwingEvenlyWhereJumpsAreGone) {
    constexpr double kLeap = 15;
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
          "addRow ada #jump 4 1.1 1.1 0", "addRow ada #walk 5 0.75 0.75 0", "makeMotion ada",
          "closeGap ada 3 4"},
         "");
    EXPECT_LT(MeasureUnevenness().feet, kLeap);
}

// Where the next landing comes nearer for a while.
TEST_F(ChosenGaits, KeepAHandWhereItWasPosed) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
          "addRow ada #jump 4 1.2 1.2 0", "addRow ada #walk 2 0.75 0.75 0", "addRow ada #run 4 1.4 1.4 0",
          "makeMotion ada"},
         "");
    DoLine(
        "function move node way { p = kavel.getTransform node #pos; "
        "kavel.setTransform node #pos [p[1] + way[1], p[2] + way[2], p[3] + way[3]] true }");
    DoLine("within animate:true time:113f { move (kavel.getNode ada #larm link:4) [15, 20, 60] }");
    DoLine("within animate:true time:114f { move ada.rootNode [0, 0, -12] }");
    const auto getHand = [] {
        EvaluatePosture(*Record(), 113 * 160, 1);
        RunForwardKinematics(*Record(), true);
        return Record()->arms[1].hand.worldMatrix.origin - Record()->comMatrix.origin;
    };
    const Vec posed = getHand();
    for (const char* longer : {"step ada 7 end 8", "step ada 7 end -8"}) DoLine(longer);
    EXPECT_LT(Distance(getHand(), posed), 3);
}

// All keys of some strides are moved in time, track by track, and back.
TEST_F(ChosenGaits, RunOnWhereKeysOfBodyAndLegsWereMoved) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 12 1.4 1.4 0",
          "makeMotion ada"},
         "");
    const auto getHeights = [] {
        std::vector<float> heights;
        for (int frame = 60; frame < 115; ++frame) {
            EvaluatePosture(*Record(), frame * 160, 1);
            heights.push_back(Record()->comMatrix.origin.y);
        }
        return heights;
    };
    const std::vector<float> before = getHeights();
    DoLine(
        "tracks = #[kavel.getVerticalControl ada, kavel.getHorizontalControl ada, kavel.getTurnControl ada, "
        "(kavel.getNode ada #lleg).controller, (kavel.getNode ada #rleg).controller]; "
        "for t in tracks { kavel.deselectKeys t; kavel.selectKeys t 70f 100f }");
    for (const char* way : {"5f", "-5f"})
        DoLine(std::string("for t in tracks { kavel.moveKeys t ") + way + " #selection }");
    const std::vector<float> after = getHeights();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 1) << i;
}

// A gap closes bit by bit, as animators drag it. Neither the arms' swings over it nor what the feet did on
// its footsteps is squeezed into what is left, also where a foot or a hand is posed over it, or before it.
TEST_F(ChosenGaits, GoEvenlyWhereAGapClosesBitByBit) {
    const auto pose = [](const std::string& node, const std::string& time, const std::string& way) {
        return "node = kavel.getNode ada " + node + "; within animate:true time:" + time +
               " { p = kavel.getTransform node #pos; w = " + way +
               "\nkavel.setTransform node #pos [p[1] + w[1], p[2] + w[2], p[3] + w[3]] true }";
    };
    const std::string poses[] = {"", pose("#rleg link:3", "71f", "[0, -8, 14]"),
                                 pose("#lleg link:3", "84f", "[0, 8, 14]"),
                                 pose("#rarm link:4", "106f", "[10, -20, 30]")};
    for (const std::string row : {"#walk 14 0.75 0.75", "#run 14 1.2 1.2", "#jump 16 1.2 1.2"})
        for (const std::string& posed : poses) {
            SCOPED_TRACE(row + " " + posed);
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada " + row + " 0",
                  "makeMotion ada"},
                 "");
            const Unevenness before = MeasureUnevenness();
            DoLine(
                "steps = stepsOf ada; a = kavel.getKey steps 7; b = kavel.getKey steps 9; "
                "later = a.time - b.time; way = a.transform[4][1] - b.transform[4][1]");
            if (!posed.empty()) DoLine(posed);
            DoLine("for i in range 1 2 { delete (kavel.getKey steps 7) }");
            for (int i = 0; i < 5; ++i) DoLine("moveStepsFrom ada 7 (later / 5) [way / 5, 0, 0]");
            const Unevenness after = MeasureUnevenness();
            EXPECT_LT(after.hands, before.hands + 15);
            EXPECT_LT(after.feet, 2 * before.feet + 12);
        }
}

// Who leans aside before a gap, or behind it, still does so once that is closed, and a foot that is lifted
// before it is still lifted.
TEST_F(ChosenGaits, StayPosedBesideAGapThatCloses) {
    const auto measure = [](int time) {
        EvaluatePosture(*Record(), time * 160, 1);
        RunForwardKinematics(*Record(), true);
        return std::pair(Record()->comMatrix.origin.z, Record()->legs[1].hand.worldMatrix.origin.y);
    };
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 14 0.75 0.75 0",
          "makeMotion ada"},
         "");
    const auto [aside, height] = measure(84);
    const float asideBehind = measure(129).first;
    for (const char* time : {"84f", "129f"})
        DoLine("within animate:true time:" + std::string(time) +
               " { p = ada.rootNode.position; "
               "kavel.setTransform ada.rootNode #pos [p[1], p[2] + 12, p[3]] true }");
    DoLine(
        "foot = kavel.getNode ada #lleg link:3; within animate:true time:84f { "
        "p = kavel.getTransform foot #pos; kavel.setTransform foot #pos [p[1], p[2], p[3] + 14] true }");
    const auto [posedAside, posedHeight] = measure(84);
    DoLine("closeGap ada 7 2");
    const auto [asideNow, heightNow] = measure(84);
    EXPECT_GT(std::abs(asideNow - aside), 0.7 * std::abs(posedAside - aside));
    EXPECT_GT(heightNow - height, 0.7 * (posedHeight - height));
    EXPECT_GT(std::abs(measure(99).first - asideBehind), 0.7 * std::abs(posedAside - aside));
}

// So does who sits down and leans over footsteps that go, or one of them, on those that take their place.
TEST_F(ChosenGaits, StayPosedOverAGapThatCloses) {
    const Lines walk = {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
                        "addRow ada #walk 10 0.75 0.75 0", "makeMotion ada"};
    const std::pair<const char*, int> edits[] = {
        // and when the pose is then
        {"closeGap ada 4 2", 50},
        {"closeGap ada 5 2", 63},
        {"closeGap ada 6 2", 75},
    };
    const auto pose = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        return Vec(Record()->comMatrix.origin);
    };
    for (const auto& [edit, frame] : edits) {
        SCOPED_TRACE(edit);
        Play(walk, "");
        DoLine(edit);
        const Vec walking = pose(frame);
        Play(walk, "");
        DoLine(
            "within animate:true time:80f { p = ada.rootNode.position; "
            "kavel.setTransform ada.rootNode #pos [p[1] - 20, p[2] + 15, p[3] - 35] true }");
        DoLine(edit);
        const Vec posed = pose(frame) - walking;
        EXPECT_NEAR(posed.x, -20, 5);
        EXPECT_NEAR(posed.y, -35, 5);
        EXPECT_NEAR(std::abs(posed.z), 15, 3);
        pose(frame + 2);  // it gets up
        for (const LimbRecord& leg : Record()->legs)
            EXPECT_LT(leg.hand.worldMatrix.origin.y, 0.3 * leg.totalLength);
    }
}

// Who leans far over such a gap leans as far as his legs allow, and sinks no deeper for that: his hips were
// half a leg lower where the footsteps behind came up one by one.
TEST_F(ChosenGaits, SinkNoDeeperWhereWhoLeansFarClosesAGap) {
    for (const auto& [frame, way] : {std::pair{"72f", "-25"}, {"88f", "25"}}) {
        SCOPED_TRACE(frame);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 10 0.75 0.75 0",
              "makeMotion ada"},
             "");
        DoLine(std::string("within animate:true time:") + frame + " { p = ada.rootNode.position; " +
               "kavel.setTransform ada.rootNode #pos [p[1] + (" + way + "), p[2], p[3]] true }");
        DoLine("closeGap ada 5 2");
        float lowest = INFINITY;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            lowest = std::min<float>(lowest, Record()->comMatrix.origin.y);
        }
        EXPECT_GT(lowest, 0.85 * Record()->legs[0].totalLength);
    }
}

// What somebody does just as a foot lands goes along with that footstep when others are to come before it.
TEST_F(ChosenGaits, TakePosesAtALandingAlongWithIt) {
    for (const char* row : {"#walk 8 0.75 0.75 0", "#run 8 1.5 1.5 0"}) {
        SCOPED_TRACE(row);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + row,
              "makeMotion ada"},
             "");
        const int landing = Record()->footsteps.EntryOf(4).start, later = 30 * GetTicksPerFrame();
        DoLine(
            "within animate:true time:(kavel.getKey (stepsOf ada) 5).time { p = ada.rootNode.position; "
            "kavel.setTransform ada.rootNode #pos [p[1], p[2] + 10, p[3] - 10] true; "
            "kavel.setTransform (kavel.getNode ada #rarm link:2) #rotation (quat 0 0 0.7 0.7) true }");
        DoLine("moveStepsFrom ada 5 30f [60, 0, 0]; ada.footstepMode = false");
        for (const KeyTrack* track : {&*Record()->arms[0].keys.track, &*Record()->verticalKeys.track,
                                      &*Record()->horizontalKeys.track}) {
            ASSERT_TRUE(track->HasKeyAtTime(landing + later));
            EXPECT_EQ(track->keys[track->FindKeyAtOrBeforeTime(landing + later)].posedBy, PosedBy::Animator);
        }
    }
}

// A foot whose next footsteps go is posed soon after it left the last one, and still is, or stands until just
// before the end, and stays there: it kicked, or was dragged back. One that is posed behind its last
// footstep, which lasts longer now, still comes to its end: it hung in the air.
TEST_F(ChosenGaits, EndWithAFootWhereItWasOnceFootstepsGo) {
    struct Ending {
        const char *row, *edit, *close;
        int before, after;  // frames
    };
    const Ending endings[] = {
        {"#walk 9 0.75 0.75 0",
         "foot = kavel.getNode ada #rleg link:3; within animate:true time:96f { p = kavel.getTransform foot "
         "#pos; kavel.setTransform foot #pos [p[1] + 15, p[2], p[3] + 10] true }",
         "closeGap ada 7 2", 96, 96},
        {"#jump 8 1 1 0",
         "ada.footstepMode = true; s = kavel.getKey (stepsOf ada) 5; s.duration = s.duration + 4f; "
         "ada.footstepMode = false",
         "closeGap ada 6 2", 48, 56},
        {"#walk 9 0.75 0.75 0",
         "foot = kavel.getNode ada #rleg link:3; within animate:true time:129f { p = kavel.getTransform foot "
         "#pos; kavel.setTransform foot #pos [p[1] - 15, p[2], p[3] + 20] true }",
         "ada.footstepMode = true; s = kavel.getKey (stepsOf ada) 8; s.duration = s.duration + 6f; "
         "ada.footstepMode = false",
         138, 138},
    };
    for (const Ending& ending : endings) {
        SCOPED_TRACE(ending.row);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + ending.row,
              "makeMotion ada"},
             "");
        const auto getFoot = [](int frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            RunForwardKinematics(*Record(), true);
            return Vec(Record()->legs[0].hand.worldMatrix.origin);
        };
        DoLine(ending.edit);
        const Vec before = getFoot(ending.before);
        DoLine(ending.close);
        EXPECT_LT(std::abs(getFoot(ending.after).x - before.x), 5);
        EXPECT_LT(Distance(getFoot(ending.after), before), 12);
    }
}

// A runner puts his foot down just before he lands on it. Where a footstep far away went that became one,
// too.
TEST_F(ChosenGaits, MakeNoFootstepsFarFromThoseThatGo) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 12 1.5 1.5 0",
          "makeMotion ada",
          "within animate:true time:66f { kavel.setPlantedKey (kavel.getNode ada #lleg link:3) }"},
         "");
    const std::vector<GaitTransition> before = Record()->footsteps.transitions;
    DoLine("ada.footstepMode = true; delete (kavel.getKey (stepsOf ada) 11)");
    const std::vector<GaitTransition>& after = Record()->footsteps.transitions;
    for (std::size_t i = 0; i < before.size() && before[i].time < 110 * kGaitFrame; ++i)
        EXPECT_EQ(after.at(i).time, before[i].time);
}

// Who leans ahead or back over them leans as far once others are put in their place: it was twice as far.
TEST_F(ChosenGaits, LeanAsFarOverFootstepsThatWereGone) {
    struct Lean {
        const char *row, *way;
        int frame;
        float ahead;
    };
    for (const Lean& lean :
         {Lean{"#walk 12 0.92 0.92 0", "-13", 83, -13}, {"#run 12 1.3 1.3 0", "10", 64, 10}}) {
        SCOPED_TRACE(lean.row);
        const auto getPlace = [&lean](const Lines& pose) {
            Lines lines = {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
                           std::string("addRow ada ") + lean.row, "makeMotion ada"};
            lines.insert(lines.end(), pose.begin(), pose.end());
            lines.insert(lines.end(), {"closeGap ada 5 2", "insertSteps ada 4 2", "makeMotion ada"});
            Play(lines, "");
            EvaluatePosture(*Record(), lean.frame * GetTicksPerFrame(), 1);
            return Record()->comMatrix.origin.x;
        };
        const std::string pose =
            "s = kavel.getKey (stepsOf ada) 6; within animate:true time:(s.time + s.duration * 0.5) { "
            "p = ada.rootNode.position; kavel.setTransform ada.rootNode #pos [p[1] + (" +
            std::string(lean.way) + "), p[2], p[3]] true }";
        const float walking = getPlace({});
        EXPECT_NEAR(getPlace({pose}) - walking, lean.ahead, 2);
    }
}

// Who sat over two feet for long stays over the one that is left: he went ahead of it, until it left the
// ground, and back.
TEST_F(ChosenGaits, SitOnWhereOneFootIsLeft) {
    const Lines lines = {
        "ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
        "addRow ada #walk 10 0.75 0.75 0",
        "makeMotion ada",
        "ada.footstepMode = true; choose ada 7 10; kavel.moveKeys (stepsOf ada) 60f #selection; "
        "for i in range 5 6 { s = kavel.getKey (stepsOf ada) i; s.duration = s.duration + 60f }; "
        "ada.footstepMode = false",
        "function put frame place { "
        "within animate:true time:frame { kavel.setTransform ada.rootNode #pos place true } }",
        "p = 0; within time:95f { p = kavel.getTransform ada.rootNode #pos }",
        "for f in #[80f, 140f] { within time:f { put f ada.rootNode.position } }",
        "for f in #[95f, 125f] { put f [p[1] - 8, 0, p[3] - 15] }",
        "for t in #[kavel.getVerticalControl ada, kavel.getHorizontalControl ada] { "
        "kavel.selectKeys t 81f 94f; kavel.selectKeys t 96f 124f; kavel.selectKeys t 126f 139f; "
        "kavel.deleteKeys t #selection }",
        "for i in range 1 2 { delete (kavel.getKey (stepsOf ada) 6) }; "
        "moveStepsFrom ada 6 (-30f) [-130, 0, 0]; ada.footstepMode = false",
    };
    for (const auto& [rule, detail] : Play(lines, "")) ADD_FAILURE() << rule << ": " << detail;
    EXPECT_EQ(Record()->footsteps.EntryOf(4).duration, 78 * GetTicksPerFrame());
}

// Scripts move footsteps one by one: some lie far from the others until the last one is in its place. The
// feet then go as in a new gait: neither through a stair nor ahead of the body, behind it or aside.
TEST_F(ChosenGaits, SwingAsNewWhereFootstepsWereMovedOneByOne) {
    const auto move = [](const std::string& range, const std::string& footstep, const std::string& way) {
        return "for i in range " + range + " { k = kavel.getKey (stepsOf ada) (" + footstep +
               "); m = k.transform; p = m[4]; w = " + way +
               "\nk.transform = matrix3 m[1] m[2] m[3] [p[1] + w[1], p[2] + w[2], p[3]] }";
    };
    const std::pair<Lines, Lines> rows[] = {
        {{"addRow ada #run 14 1.2 1.2 0"}, {move("1 14", "i", "[0, 200]")}},
        {{"addRow ada #run 12 1.2 1.2 0"},
         {move("7 12", "i", "[200, 0]"), move("7 12", "19 - i", "[-200, 0]")}},
        {{"addRow ada #walk 14 0.51 0.51 0"},
         {move("5 14", "i", "[197, -223]"), move("5 14", "i", "[-197, 223]")}},
        {{"addRow ada #walk 10 0.77 0.77 0", "addRow ada #walk 6 0.7 0.7 18", "addRow ada #run 5 1.2 1.2 0"},
         {"closeGap ada 13 2"}},
        {{"addRow ada #walk 5 0.77 0.77 0", "addRow ada #walk 8 0.7 0.7 18"}, {"closeGap ada 6 2"}},
        {{"addRow ada #walk 5 0.77 0.77 0", "addRow ada #walk 8 0.7 0.7 -18"}, {"closeGap ada 7 2"}},
        // The last foot comes up beside the other one.
        {{"addRow ada #walk 6 0.5 0.5 25"}, {move("3 6", "i", "[40, 0]")}},
        {{"addRow ada #walk 6 0.35 0.35 25"}, {move("3 6", "i", "[100, 0]")}},
    };
    const auto feetFromHips = [] {
        std::vector<Vec> feet;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            for (const LimbRecord& leg : Record()->legs)
                feet.push_back(leg.hand.worldMatrix.origin - leg.baseWorld.origin);
        }
        return feet;
    };
    for (auto [lines, edits] : rows) {
        SCOPED_TRACE(lines.back() + "; " + edits.back());
        lines.insert(lines.begin(), "ada = (kavel.createNew 180 0 [0, 0, 0]).controller");
        lines.push_back("makeMotion ada");
        Play(lines, "");
        for (const std::string& edit : edits) ASSERT_FALSE(DoLine(edit).refused) << edit;
        const std::vector<Vec> edited = feetFromHips();
        Renew(1, Record()->footsteps.count);
        const std::vector<Vec> made = feetFromHips();
        ASSERT_EQ(edited.size(), made.size());
        double farthest = 0;
        for (std::size_t i = 0; i < made.size(); ++i)
            farthest = std::max(farthest, Distance(edited[i], made[i]));
        EXPECT_LT(farthest, 0.2 * Record()->legs[0].totalLength);
    }
}

// Also where a foot stands until just before it lands on the next stair, or lands a moment after the other
// one and far below it.
TEST_F(ChosenGaits, GoEvenlyUpAndDownStairs) {
    constexpr double kHardest = 0.095;  // leg lengths and frames of a gait
    const Lines rows[] = {
        {"addRow ada #walk 8 0.75 0.75 18", "makeMotion ada", "step ada 4 end 10"},
        {"addRow ada #walk 8 0.75 0.75 -25", "makeMotion ada", "step ada 4 end 10"},
        {"rate 25", "addRow ada #run 4 1.75 1.75 0", "addRow ada #walk 5 0.44 0.44 -27", "makeMotion ada"},
    };
    for (Lines lines : rows) {
        SCOPED_TRACE(testing::PrintToString(lines));
        lines.insert(lines.begin(), "ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller");
        Play(lines, "");
        const int frame = GetTicksPerFrame();
        const double frames = double(frame) / kGaitFrame;
        const auto heightAt = [](int time) {
            EvaluatePosture(*Record(), time, 1);
            return double(Record()->comMatrix.origin.y);
        };
        for (int time = frame; time < Record()->footsteps.GetEndTime(); time += frame) {
            const double turn = heightAt(time + frame) - 2 * heightAt(time) + heightAt(time - frame);
            EXPECT_LT(std::abs(turn) / (frames * frames), kHardest * Record()->legs[0].totalLength)
                << "at frame " << time / frame;
        }
    }
}

// Who deletes two footsteps and moves the others up has a shorter walk, whichever way they came there.
TEST_F(ChosenGaits, WalkAsMadeAnewWhereFootstepsWereMovedUpOneByOne) {
    const std::string later = "k = kavel.getKey s i; k.time = k.time - time\n";
    const std::string nearer =
        "k = kavel.getKey s i; m = k.transform; p = m[4]\n"
        "k.transform = matrix3 m[1] m[2] m[3] [p[1] - way, p[2], p[3]]\n";
    const std::string next = "}\nfor i in range first 11 {\n";
    struct Pose {
        Vec body;
        std::array<double, 2> knees;
    };
    const auto measure = [] {
        std::vector<Pose> poses;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            const auto kneeOf = [](int side) { return Record()->legs[side].current.joint[ElbowOrKnee]; };
            poses.push_back({Record()->comMatrix.origin, {kneeOf(0), kneeOf(1)}});
        }
        return poses;
    };
    const auto fastestKnee = [](const std::vector<Pose>& poses) {
        double fastest = 0;
        for (std::size_t i = 1; i < poses.size(); ++i)
            for (int side = 0; side < 2; ++side)
                fastest = std::max(fastest, std::abs(poses[i].knees[side] - poses[i - 1].knees[side]));
        return fastest;
    };
    for (const auto& [first, moves] : {std::pair{5, later + next + nearer}, std::pair{6, later + nearer}}) {
        SCOPED_TRACE(moves);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 13 0.75 0.75 0",
              "makeMotion ada"},
             "");
        DoLine("first = " + std::to_string(first) +
               "; s = stepsOf ada; a = kavel.getKey s first; b = kavel.getKey s (first + 2)\n"
               "time = b.time - a.time; way = b.transform[4][1] - a.transform[4][1]\n"
               "ada.footstepMode = true; for i in range 1 2 { delete (kavel.getKey s first) }\n"
               "for i in range first 11 {\n" +
               moves + "}\nada.footstepMode = false");
        const std::vector<Pose> moved = measure();
        Renew(1, 11);
        const std::vector<Pose> anew = measure();
        ASSERT_EQ(moved.size(), anew.size());
        double elsewhere = 0;
        for (std::size_t i = 0; i < moved.size(); ++i)
            elsewhere = std::max<double>(elsewhere, Distance(moved[i].body, anew[i].body));
        EXPECT_LT(elsewhere, 0.05 * Record()->legs[0].totalLength);
        EXPECT_LT(fastestKnee(moved), 1.2 * fastestKnee(anew));
    }
}

// A foot that an animator lifts or puts aside on its way stays there.
TEST_F(ChosenGaits, KickAsPosedWhereOtherFootstepsMove) {
    struct Kick {
        const char *place, *edit;
        int frame;  // after the edit
    };
    constexpr int kKicked = 99;
    const Kick kicks[] = {
        {"[p[1] + 25, p[2], p[3] + 30]", "step ada 7 move 20 0 0", kKicked},
        {"[p[1], p[2] - 30, p[3] + 25]", "step ada 7 move 40 0 0", kKicked},
        {"[p[1] + 25, p[2], p[3] + 40]", "closeGap ada 3 2", kKicked - 30},
    };
    const auto footAt = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        return Vec(Record()->legs[0].hand.worldMatrix.origin);
    };
    for (const auto& [place, edit, frame] : kicks) {
        SCOPED_TRACE(edit);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 12 0.7 0.7 0",
              "makeMotion ada",
              "within animate:true time:99f { foot = kavel.getNode ada #rleg link:3; p = foot.position; "
              "kavel.setTransform foot #pos " +
                  std::string(place) + " true }"},
             "");
        const Vec before = footAt(kKicked);
        DoLine(edit);
        const Vec after = footAt(frame);
        const double near = 0.1 * Record()->legs[0].totalLength;
        EXPECT_NEAR(after.y, before.y, near);
        EXPECT_NEAR(after.z, before.z, near);
    }
}

// A motion file doesn't tell whose a foot's way from its last footstep is. The body stands still meanwhile.
TEST_F(ChosenGaits, KickInLoadedMotionsSoonAfterTheLastFootstep) {
    for (const char* const gait : {"#walk 6 0.75 0.75 0", "#run 6 1.2 1.2 0"}) {
        SCOPED_TRACE(gait);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + gait,
              "step ada 6 end 30", "makeMotion ada"},
             "");
        const int side = Record()->footsteps.sides[4];
        const int kicked = Record()->footsteps.EntryOf(4).End() + 10 * GetTicksPerFrame();
        DoLine("within animate:true time:" + std::to_string(kicked) + "t { foot = kavel.getNode ada " +
               (side ? "#lleg" : "#rleg") + " link:3; p = foot.position; " +
               "kavel.setTransform foot #pos [p[1] + 35, p[2], p[3] + 35] true }");
        const auto getFoot = [=] {  // beside the body, which walks on now
            EvaluatePosture(*Record(), kicked, 1);
            RunForwardKinematics(*Record(), true);
            return Record()->legs[side].hand.worldMatrix.origin - Record()->comMatrix.origin;
        };
        const Vec before = getFoot();
        for (const char* const line : {"reload ada", "addRow ada #walk 4 0.75 0.75 0", "makeMotion ada"})
            DoLine(line);
        EXPECT_LT(Distance(getFoot(), before), 0.1 * Record()->legs[0].totalLength);
    }
}

// Also where the keys that hold it were those of its swing.
TEST_F(ChosenGaits, HoldOnWithAHandWhenFootstepsComeBeforeThat) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.75 0.75 0",
          "makeMotion ada", "within time:90f { kavel.setPlantedKey (kavel.getNode ada #rarm link:3) }",
          "within time:105f { kavel.setPlantedKey (kavel.getNode ada #rarm link:3) }", "insertSteps ada 3 2",
          "makeMotion ada"},
         "");
    const LimbKeyList& arm = Record()->arms[0].keys;
    std::vector<int> held;
    for (std::size_t k = 0; k < arm.records.size(); ++k)
        if (arm.records[k].ikBlend > 0) held.push_back(arm.track->keys[k].time / GetTicksPerFrame());
    EXPECT_EQ(held, (std::vector{120, 135}));
}

// Where half a jump is gone, the arms swing otherwise a moment behind their pose.
TEST_F(ChosenGaits, SwingOnFromPosesIntoAnotherGait) {
    constexpr double kFastest = 0.2;  // leg lengths in a frame
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.7 0.7 0",
          "addRow ada #jump 4 1.2 1.2 0", "addRow ada #walk 4 0.7 0.7 0", "makeMotion ada",
          "for p in #[#larm, #rarm] { within animate:true time:82f { kavel.setKey (kavel.getNode ada p) true "
          "true true } }",
          "closeGap ada 4 2"},
         "");
    std::array<Vec, 2> former;
    for (int frame = 45; frame <= 65; ++frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        for (int side = 0; side < 2; ++side) {
            const Vec hand = Record()->arms[side].hand.worldMatrix.origin - Record()->comMatrix.origin;
            const double way = frame > 45 ? Distance(hand, former[side]) : 0;
            EXPECT_LT(way, kFastest * Record()->legs[0].totalLength) << "at frame " << frame;
            former[side] = hand;
        }
    }
}

// Arms that are keyed as the feet leave for a jump swing back until they land, also when that is sooner.
TEST_F(ChosenGaits, SwingBackInAJumpThatGetsShorter) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 3 0.75 0.75 0",
          "addRow ada #jump 4 1.1 1.1 0", "addRow ada #walk 3 0.75 0.75 0", "makeMotion ada",
          "for p in #[#larm, #rarm] { within animate:true time:69f { kavel.setKey (kavel.getNode ada p) true "
          "true true } }"},
         "");
    const auto getHandsAtLanding = [] {
        EvaluatePosture(*Record(), Record()->footsteps.EntryOf(5).start, 1);
        RunForwardKinematics(*Record(), true);
        std::array<float, 2> ahead;
        for (int side = 0; side < 2; ++side)
            ahead[side] = Record()->arms[side].hand.worldMatrix.origin.x - Record()->comMatrix.origin.x;
        return ahead;
    };
    const std::array<float, 2> before = getHandsAtLanding();
    DoLine("moveStepsFrom ada 6 -4f [0, 0, 0]; ada.footstepMode = false");
    const std::array<float, 2> after = getHandsAtLanding();
    for (int side = 0; side < 2; ++side) EXPECT_NEAR(after[side], before[side], 5);
}

// A motion file doesn't tell who posed its keys. However little they lie beside the gait, poses stay in it.
TEST_F(ChosenGaits, KeepSmallPosesOfLoadedMotions) {
    const char* const poses[] = {
        "n = kavel.getNode ada #rleg link:3; p = n.position; kavel.setTransform n #pos [p[1], p[2], p[3] + "
        "2.5] true",
        "n = kavel.getNode ada #rtoes link:1; q = kavel.getTransform n #rotation; c = 0.9659; s = 0.2588\n"
        "kavel.setTransform n #rotation (quat (c * q[1] + s * q[3]) (c * q[2] - s * q[4]) (c * q[3] - s * "
        "q[1]) "
        "(c * q[4] + s * q[2])) true",
        "n = kavel.getNode ada #vertical; p = kavel.getTransform n #pos\n"
        "kavel.setTransform n #pos [p[1], p[2] + 3, p[3]] true",
    };
    const std::pair<const char*, int> edits[] = {{"closeGap ada 3 2", 69}, {"insertSteps ada 3 2", 129}};
    // Of the foot beside the body, its toes and the body.
    const auto placesAfter = [](const std::string& pose, const std::string& edit, int frame) {
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0] toes:1 toeLinks:1).controller",
              "addRow ada #walk 12 0.7 0.7 0", "makeMotion ada",
              "within animate:true time:99f { " + pose + " }", "reload ada", edit},
             "");
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        const HandFootRecord& foot = Record()->legs[0].hand;
        const Vec body = Record()->comMatrix.origin;
        return std::array{foot.worldMatrix.origin - body, Vec(foot.digits[0].linkEnd.x) * 10, body};
    };
    for (const auto& [edit, frame] : edits) {
        const std::array plain = placesAfter("1", edit, frame);
        for (const std::string pose : poses) {
            SCOPED_TRACE(pose + "; " + edit);
            const std::array posed = placesAfter(pose, edit, frame);
            double farthest = 0;
            for (std::size_t i = 0; i < plain.size(); ++i)
                farthest = std::max<double>(farthest, Distance(posed[i], plain[i]));
            EXPECT_GT(farthest, 2);
        }
    }
}

// Where a figure falls, keys may hold its feet on the ground. Copied along with footsteps they hold them
// there.
TEST_F(ChosenGaits, HoldFeetWhereTheirCopyFalls) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 4 1.51 1.51 0",
          "addRow ada #jump 6 2.13 2.13 0", "makeMotion ada", "fall ada 40f 81",
          "delete (kavel.getKey (stepsOf ada) 4)"},
         "");
    const FootprintTrack& track = Record()->footsteps;
    const auto footFromBody = [](int time) {
        EvaluatePosture(*Record(), time, 1);
        RunForwardKinematics(*Record(), true);
        return Record()->legs[0].hand.worldMatrix.origin - Record()->comMatrix.origin;
    };
    const int held = 33 * GetTicksPerFrame(), copied = track.EntryOf(2).start,
              target = track.EntryOf(7).start;
    const Vec before = footFromBody(held);
    DoLine("paste ada 3 4 8");
    EXPECT_LT(Distance(footFromBody(held + target - copied), before), 0.1 * Record()->legs[0].totalLength);
}

// The feet of a jump seldom land in one frame, and a step before a fall may end a frame earlier.
TEST_F(ChosenGaits, GoTheSameWayWhereAFootIsAMomentLate) {
    const std::pair<Lines, const char*> edits[] = {
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 6 1.16 1.16 0",
          "makeMotion ada"},
         "step ada 3 time 1"},
        {{"ada = (kavel.createNew 250 0 [0, 0, 0]).controller", "addRow ada #walk 5 0.76 0.76 11.2",
          "makeMotion ada", "fall ada 34f 16.9"},
         "step ada 3 time -1"},
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 6 1.16 1.16 0",
          "for i in #[2, 4, 6] { k = kavel.getKey (stepsOf ada) i; p = k.transform[4]\n"
          "k.transform = matrix3 [1, 0, 0] [0, 1, 0] [0, 0, 1] [p[1], p[2] - 25, 0] }",
          "makeMotion ada"},
         "step ada 3 time 1"},
    };
    for (const auto& [lines, edit] : edits) {
        SCOPED_TRACE(lines[1]);
        Play(lines, "");
        const auto bodyAt = [](int frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            return Vec(Record()->comMatrix.origin);
        };
        const Vec before = bodyAt(30);
        DoLine(edit);
        EXPECT_LT(Distance(bodyAt(30), before), 0.15 * Record()->legs[0].totalLength);
    }
}

// Where footsteps beside a fall go and the gap closes, a foot that swings into the poses of the fall, or out
// of them, has other keys and times around it.
TEST_F(ChosenGaits, SwingNoFasterIntoFallsThatComeNearer) {
    constexpr double kFastest = 0.3;  // leg lengths in a thirtieth of a second
    const Lines rows[] = {
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 14 0.75 0.75 0",
         "makeMotion ada", "fall ada 120f 16", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #walk 11 0.75 0.75 0",
         "makeMotion ada", "fall ada 109f 25", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0]).controller", "addRow ada #run 9 1.2 1.2 0",
         "makeMotion ada", "fall ada 67f 0.23", "closeGap ada 4 2"},
        {"ada = (kavel.createNew 60 90 [0, 0, 0]).controller", "addRow ada #walk 4 0.54 0.54 0",
         "addRow ada #run 2 1.71 1.71 0", "makeMotion ada", "fall ada 48f 6.4", "closeGap ada 2 4"},
        {"rate 24", "ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #walk 12 0.75 0.75 0",
         "makeMotion ada", "fall ada 85f 19", "closeGap ada 3 4"},
        {"rate 24", "ada = (kavel.createNew 1.8 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 12 0.75 0.75 0", "makeMotion ada", "fall ada 78f 0.1995", "closeGap ada 3 4"},
        // A footstep comes into the lie.
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 9 1.2 1.2 0",
         "makeMotion ada", "fall ada 61f 22", "addRowAt ada #walk 1 88f", "makeMotion ada"},
    };
    for (const Lines& lines : rows) {
        SCOPED_TRACE(testing::PrintToString(lines));
        Play(lines, "");
        const FootprintTrack& track = Record()->footsteps;
        const double farthest = kFastest * Record()->legs[0].totalLength * GetTicksPerFrame() / kGaitFrame;
        std::array<Vec, 2> former;
        for (int time = track.GetStartTime(); time <= track.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            for (int side = 0; side < 2; ++side) {
                const Vec place = Record()->legs[side].hand.worldMatrix.origin;
                const double way = time > track.GetStartTime() ? Distance(place, former[side]) : 0;
                EXPECT_LT(way, farthest) << "side " << side << " at frame " << time / GetTicksPerFrame();
                former[side] = place;
            }
        }
    }
}

// The foot that was in the air as the fall began is now the last one to leave the ground.
TEST_F(ChosenGaits, SinkNoDeeperAsTheyFallFromALongerFootstep) {
    constexpr double kDeeper = 0.1;  // leg lengths
    const auto getLowestFoot = [] {
        double lowest = INFINITY;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            for (const LimbRecord& leg : Record()->legs)
                lowest = std::min(lowest, double(leg.hand.worldMatrix.origin.y) / leg.totalLength);
        }
        return lowest;
    };
    Lines lines = {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 6 1.5 1.5 0",
                   "addRow ada #walk 6 0.75 0.75 0", "makeMotion ada", "fall ada 70f 16"};
    Play(lines, "");
    const double before = getLowestFoot();
    lines.push_back("step ada 6 end 5");
    Play(lines, "");
    EXPECT_GT(getLowestFoot(), before - kDeeper);
}

// Between a footstep and a lie, also where the gap before the fall closes.
TEST_F(ChosenGaits, GoOverTheGroundBetweenFootstepsAndALie) {
    constexpr double kDeepest = 0.25;  // leg lengths; it lies nearly as deep
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.75 0.75 0",
          "makeMotion ada", "fall ada 62f 22"},
         "");
    run_script("closeGap ada 3 2");
    for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
        EvaluatePosture(*Record(), time, 1);
        RunForwardKinematics(*Record(), true);
        for (const LimbRecord& leg : Record()->legs)
            ASSERT_GT(leg.hand.worldMatrix.origin.y, -kDeepest * leg.totalLength)
                << "at frame " << time / GetTicksPerFrame();
    }
}

// A foot that stood at the start and comes down later now is on its way until then: dragged along as it
// lands, it would get a footstep there once these are found anew.
TEST_F(ChosenGaits, SwingToAFirstFootstepThatComesLater) {
    const Lines edits[] = {
        {"step ada 2 start 12"},
        {"step ada 2 start 2", "step ada 2 start 5"},
        {"fall ada 20f 22", "step ada 2 time 12"},
        {"fall ada 20f 22", "moveStepsFrom ada 2 4800t [135, 0, 0]"},
    };
    for (const Lines& edit : edits) {
        SCOPED_TRACE(testing::PrintToString(edit));
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 7 0.75 0.75 0",
              "makeMotion ada"},
             "");
        for (const std::string& line : edit) DoLine(line);
        const FootprintTrack before = Record()->footsteps;
        for (const char* line : {"kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"}) DoLine(line);
        ASSERT_EQ(Record()->footsteps.count, before.count);
        for (int i = 0; i < before.count; ++i)
            EXPECT_NEAR(Record()->footsteps.EntryOf(i).start, before.EntryOf(i).start, GetTicksPerFrame());
    }
}

// Who begins with the other foot, and is edited likewise, moves the same on the other side.
TEST_F(ChosenGaits, GoTheSameWayWhicheverFootBegins) {
    const std::array<const char*, 3> edits[] = {
        {"addRow ada #walk 6 0.6 0.6 0", "bendPath ada 1 6 14", "bendPath ada 1 6 -14"},
        {"addRow ada #run 6 1.4 1.4 0", "step ada 2 time 5", "step ada 2 time 5"},
        {"addRow ada #run 6 1.4 1.4 0", "step ada 2 start 2", "step ada 2 start 2"},
        {"addRow ada #jump 6 1.5 1.5 0", "step ada 3 time 5", "step ada 3 time 5"},
    };
    for (const auto& [row, edit, mirrored] : edits) {
        std::vector<Vec> places[2];  // of the body and the hands
        for (const int first : {0, 1}) {
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
                  "ada.footstepMode = true; kavel.fsAddSide = " + std::to_string(first), row,
                  "makeMotion ada", first ? mirrored : edit},
                 "");
            for (int frame = 0; frame <= 60; ++frame) {
                EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
                RunForwardKinematics(*Record(), true);
                places[first].push_back(Record()->comMatrix.origin);
                for (const int side : {first, 1 - first})
                    places[first].push_back(Record()->arms[side].hand.worldMatrix.origin);
            }
        }
        for (size_t i = 0; i < places[0].size(); ++i) {
            const Vec& place = places[1][i];
            EXPECT_LT(Distance(places[0][i], Vec{place.x, place.y, -place.z}),
                      0.04 * Record()->legs[0].totalLength)
                << row << ", " << edit << " at frame " << i / 3;
        }
    }
}

}  // namespace
