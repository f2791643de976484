// What a rig is seen doing, frame by frame, and how another one's motion differs from it: one of any size and
// build, in any unit. Only what both have is compared.
#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "platform/host/base/quat.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/gait_checks.h"

// Records how a rig's nodes turn and move at chosen frames, and measures how far a second
// recording departs from the first. SeenRig reads the live scene in its constructor and keeps
// copies, so a recording can outlast the scene it was taken from. Comparison pairs nodes by their
// names without the rig's own, works out which bones are built alike, and checks turns, places,
// steps, footsteps and grips with distances in leg lengths. Whatever exceeds its allowance goes
// through Check, which keeps the worst of each rule for Run to put into words. Paired recordings
// must have equally many frames.
constexpr int TICKS_PER_STEP = 160;

struct SeenRig {
    struct Node {
        int part;
        std::string parent;
        std::vector<Quat> turns;  // against its parent
        std::vector<Point3> places;
    };
    struct Grip {
        bool exists = false;
        std::vector<Point3> places;  // of the hand or foot on what it follows
    };

    // At frames of 30 a second, whatever the scene's are.
    SeenRig(kavel::KavMaster& rig, const std::vector<int>& frames) : frames(frames) {
        using namespace kavel;
        SkeletonRecord& record = *rig.records.record;
        size = ComputeLegLengths(record);
        const std::string root = rig.GetRootName();
        // Cutting off the root's name lets rigs of different names be paired: with a root called
        // "R", the node "R Pelvis" is kept as " Pelvis", with the space, and PlaceFrom looks it up
        // in that form. Names that don't start with the root's stay whole.
        const auto nameOf = [&root](INode* node) {
            const std::string name = node && !node->IsRoot() ? node->Name() : "the scene";
            return name == root ? "body" : name.rfind(root, 0) == 0 ? name.substr(root.size()) : name;
        };
        // The pointers into nodes stay valid while more nodes are added, because a std::map
        // doesn't move its elements.
        std::vector<std::pair<INode*, Node*>> all;
        for (int part = -1; NextPartId(record, part);) {
            if (part == part::Footprints || part == part::Vertical || part == part::Turn) continue;
            // Two counts in one number, so that one comparison covers both: 3 links and 5 digits
            // give 305. This holds while there are fewer than 100 digits.
            links[part] = GetPartLinkCount(rig, part) * 100 + GetPartDigitCount(rig, part);
            for (int link = 0; link < 25; ++link)
                if (INode* node = rig.GetNode(part, link)) {
                    Node& seen = nodes[nameOf(node)];
                    seen.part = part;
                    seen.parent = nameOf(node->Parent());
                    all.push_back({node, &seen});
                }
        }
        for (const int frame : frames) {
            const int t = frame * TICKS_PER_STEP;
            for (const auto& [node, seen] : all) {
                const Matrix3 now = node->WorldMatrix(t);
                seen->places.push_back(now.Translation());
                INode* parent = node->Parent();
                // Taken against the parent, a turn of the whole body doesn't show up again in each
                // limb. A node that hangs on the scene itself keeps its turn in the world.
                seen->turns.push_back(parent && !parent->IsRoot() ? Quat(now) / Quat(parent->WorldMatrix(t))
                                                                  : Quat(now));
            }
            for (int limb = 0; limb < 4; ++limb) {
                INode* object = rig.ik.ikObjects[limb];
                grips[limb].exists = object != nullptr;
                if (!object) continue;
                INode* end = rig.GetNode(kLimbs[limb], GetPartLinkCount(rig, kLimbs[limb]) - 1);
                if (!end) continue;
                const Matrix3 thing = object->WorldMatrix(t);
                // The offset is in world axes: it changes when hand and object turn together, but
                // its length doesn't.
                grips[limb].places.push_back(end->WorldMatrix(t).Translation() - thing.Translation());
            }
        }
        SkeletonRecord& base = GetBaseLayer(record);
        if (!base.freeForm && base.footsteps.count > 0)
            for (const GaitFault& fault : FindGaitFaults(base, LegReach::AsFarAsItGoes))
                faults[fault.what] = fault;
    }

    // Of the same rig, looked at more closely.
    void AddFaults(const SeenRig& other) {
        // Keeps the larger of two faults of one kind: 0.2 here and 0.5 there leave 0.5. A kind
        // that is new here is just added. Nodes, places and grips stay as they were first
        // recorded.
        for (const auto& [what, fault] : other.faults)
            if (GaitFault& worst = faults.try_emplace(what, fault).first->second; worst.size < fault.size)
                worst = fault;
    }

    // The length of a bone, or where the part hangs.
    float Length(const Node& node) const {
        // Measured at the first recorded frame, so there must be one. A node whose parent wasn't
        // recorded has length 0. The :: is needed because this method hides the function for
        // points.
        const auto parent = nodes.find(node.parent);
        return parent == nodes.end() ? 0 : ::Length(node.places[0] - parent->second.places[0]) / size;
    }

    std::vector<int> frames;
    const int ticksPerFrame = GetTicksPerFrame();  // of the scene
    float size;                                    // the length of a leg
    std::map<std::string, Node> nodes;
    std::map<int, int> links;  // by part
    std::map<std::string, GaitFault> faults;
    Grip grips[4];
};

// What a user would see go wrong, each kind once, at its worst.
struct Difference {
    std::string rule, detail;
};

class Comparison {
  public:
    // What went by another rig: only what that has, too, can have come through.
    Comparison(const SeenRig& wanted, const SeenRig& found, const SeenRig& between, float tolerance)
        : wanted(wanted),
          found(found),
          between(between),
          tolerance(tolerance),
          isEachFrame(IsEachFrame(found.frames)),
          legsAreAlike(HasSameBones(kavel::part::LeftLeg) && HasSameBones(kavel::part::RightLeg)) {}

    std::vector<Difference> Run() {
        for (const auto& [name, node] : wanted.nodes) {
            const auto same = found.nodes.find(name);
            if (same == found.nodes.end()) continue;
            if (IsTurnedAlike(node)) CompareTurns(name, node, same->second);
            if (legsAreAlike && name != "body" && IsPlacedAlike(name))
                ComparePlaces(name, node, same->second);
            if (isEachFrame && between.nodes.count(name)) CompareSteps(name, node, same->second);
        }
        for (const auto& [what, fault] : found.faults) {
            const auto before = wanted.faults.find(what);
            // A fault that the source doesn't have counts as 1, so a new one passes up to 1.5,
            // while one that was 4 before may grow to 6.
            const float size = before == wanted.faults.end() ? 1 : before->second.size;
            Check("4 footsteps", what, fault.frame, fault.size, 1.5f * size);
        }
        for (int limb = 0; limb < 4; ++limb) CompareGrips(limb);
        std::vector<Difference> differences;
        for (const auto& [rule, fault] : worst) {
            char text[200];
            snprintf(text, sizeof text, "%s at frame %d: %.3g, allowed %.3g", fault.what.c_str(), fault.frame,
                     fault.size, fault.allowed);
            differences.push_back({rule, text});
        }
        return differences;
    }

  private:
    static bool IsEachFrame(const std::vector<int>& frames) {
        return frames.size() > 1 && frames[1] - frames[0] == 1;
    }
    static float Angle(const Quat& a, const Quat& b) {  // in degrees
        // A quaternion and its negative are the same turn, hence abs. Rounding can bring the
        // product just above 1, where acos would give no number, hence min. A product of 0.5 gives
        // 120 degrees.
        return float(2 * std::acos(std::min(1.0f, std::abs(a % b))) * 57.29578);
    }

    void Check(const std::string& rule, const std::string& what, int frame, float size, float allowed) {
        if (size <= allowed) return;
        Fault& fault = worst[rule];
        // Findings are ranked by how many times they exceed their allowance: 6 with 2 allowed
        // outranks 12 with 10 allowed. A new entry has size 0 and gives way to the first finding.
        // Written with a negation, so that a size that is not a number is recorded too.
        if (!(size / allowed <= fault.size / std::max(fault.allowed, 1e-9f)))
            fault = {what, frame, size, allowed};
    }

    bool HasSameBone(const std::string& name) const {
        return HasSameBone(name, found) && HasSameBone(name, between);
    }
    bool HasSameBone(const std::string& name, const SeenRig& found) const {
        const auto a = wanted.nodes.find(name), b = found.nodes.find(name);
        // A name that wasn't recorded, such as "the scene" as a parent, is no obstacle. A part
        // that the other rig lacks is.
        const auto hasSameLinks = [&](const std::string& name) {
            const auto node = wanted.nodes.find(name);
            if (node == wanted.nodes.end()) return true;
            const auto links = found.links.find(node->second.part);
            return links != found.links.end() && wanted.links.at(node->second.part) == links->second;
        };
        // Both lengths are in legs of their own rig, so a small and a large rig of one build
        // agree. On a leg of 90 units the margin is 0.9.
        return a != wanted.nodes.end() && b != found.nodes.end() && a->second.parent == b->second.parent &&
               hasSameLinks(name) && hasSameLinks(a->second.parent) &&
               std::abs(wanted.Length(a->second) - found.Length(b->second)) < 0.01f;
    }
    bool HasSameBones(int part) const {
        for (const auto& [name, node] : wanted.nodes)
            if (node.part == part && !HasSameBone(name)) return false;
        return true;
    }
    // Limbs reach for places: all their bones count, and the legs that carry the body there. A foot that
    // stands on longer toes has its ankle higher.
    bool IsTurnedAlike(const SeenRig::Node& node) const {
        using namespace kavel::part;
        // Rests on the order of the part ids: those up to RightFingers are taken as arms.
        const bool isArm = node.part <= RightFingers;
        if (isArm && !HasSameBones(LeftLeg)) return false;
        if (node.part == LeftLeg && !HasSameBones(LeftToes)) return false;
        if (node.part == RightLeg && !HasSameBones(RightToes)) return false;
        return HasSameBones(node.part);
    }
    bool IsPlacedAlike(std::string name) const {
        // Climbs to the topmost recorded node, because one bone that differs on the way up shifts
        // everything below it.
        for (; wanted.nodes.count(name); name = wanted.nodes.at(name).parent)
            if (!HasSameBone(name) || !IsTurnedAlike(wanted.nodes.at(name))) return false;
        return true;
    }

    // Keys lie on frames: in scenes of another rate up to half a frame away.
    bool IsOtherRate() const { return wanted.ticksPerFrame != found.ticksPerFrame; }

    void CompareTurns(const std::string& name, const SeenRig::Node& a, const SeenRig::Node& b) {
        for (size_t i = 0; i < a.turns.size(); ++i) {
            const float step = IsOtherRate() && i > 0 ? Angle(a.turns[i], a.turns[i - 1]) : 0;
            Check("1 turned otherwise", name, found.frames[i], Angle(a.turns[i], b.turns[i]),
                  5 * tolerance + step);
        }
    }
    // From where the body stood first. Single poses stand where they were copied, whatever the size.
    Point3 PlaceFrom(const SeenRig& rig, const std::vector<Point3>& places, size_t i) const {
        // For whole motions only the ground position at the first frame is taken away, so heights
        // and travel still count. With the pelvis at (30, 20, 100) first and a leg of 90, a hand
        // at (75, 20, 135) gives (0.5, 0, 1.5).
        const Point3 start = rig.nodes.at(" Pelvis").places[isEachFrame ? 0 : i];
        return (places[i] - Point3(start.x, start.y, isEachFrame ? 0 : start.z)) / rig.size;
    }
    void ComparePlaces(const std::string& name, const SeenRig::Node& a, const SeenRig::Node& b) {
        const std::vector<Point3>& body = wanted.nodes.at(" Pelvis").places;
        for (size_t i = 0; i < a.places.size(); ++i) {
            // How far the node moved against the pelvis since the last frame. Half of it is added
            // to the allowance, for keys that lie up to half a frame off.
            const Point3 step = IsOtherRate() && i > 0
                                    ? (a.places[i] - body[i]) - (a.places[i - 1] - body[i - 1])
                                    : Point3(0, 0, 0);
            Check("2 elsewhere", name, found.frames[i],
                  Length(PlaceFrom(wanted, a.places, i) - PlaceFrom(found, b.places, i)),
                  0.03f * tolerance + 0.5f * Length(step) / wanted.size);
        }
    }
    // From one frame to the next.
    void CompareSteps(const std::string& name, const SeenRig::Node& a, const SeenRig::Node& b) {
        // The largest source step at i or beside it, so that a motion shifted by one frame isn't
        // taken for a jerk. It starts at 1, because a step reads the frame before.
        const auto most = [&](size_t i, const auto& step) {
            float size = 0;
            for (size_t k = i > 1 ? i - 1 : 1; k <= std::min(i + 1, a.turns.size() - 1); ++k)
                size = std::max(size, step(k));
            return size;
        };
        const bool isFoot = a.part == kavel::part::LeftLeg || a.part == kavel::part::RightLeg;
        const float slack = IsTurnedAlike(a) ? tolerance : 5 * tolerance;  // a knee more bends otherwise
        // Between two frames of its scene a body that goes through clips goes straight on, and so do its
        // feet.
        const float stands = wanted.ticksPerFrame == found.ticksPerFrame ? 0.005f : 0.01f;
        for (size_t i = 1; i < a.turns.size(); ++i) {
            const float turn = most(i, [&](size_t k) { return Angle(a.turns[k], a.turns[k - 1]); });
            const float way =
                most(i, [&](size_t k) { return Length(a.places[k] - a.places[k - 1]) / wanted.size; });
            // If the source turns 4 degrees at most around this frame, 14 are allowed with a slack
            // of 1, and 38 with a slack of 5.
            Check("3 jerks", name, found.frames[i], Angle(b.turns[i], b.turns[i - 1]), 2 * turn + 6 * slack);
            // A leg node that stands nearly still in the source gets a much smaller margin than
            // one that moves, so that sliding feet are noticed.
            Check("3 jumps", name, found.frames[i], Length(b.places[i] - b.places[i - 1]) / found.size,
                  2 * way + (isFoot && way < 0.001f ? stands : 0.03f) * slack);
        }
    }
    void CompareGrips(int limb) {
        const SeenRig::Grip &a = wanted.grips[limb], &b = found.grips[limb];
        const std::string name = "limb " + std::to_string(limb);
        if (!a.exists || !b.exists) return;
        const auto stays = [&](size_t i) {  // else it is about to take hold, or turns back there
            constexpr size_t kAround = 3;
            // The start is written so that the unsigned index can't fall below 0: for i = 1 it is
            // 0, for i = 5 it is 2.
            for (size_t k = i - std::min(i, kAround); k <= std::min(i + kAround, a.places.size() - 1); ++k)
                if (Length(a.places[k] - a.places[i]) >= 0.001f * wanted.size) return false;
            return true;
        };
        for (size_t i = 1; i < a.places.size(); ++i)
            if (Length(a.places[i]) < wanted.size && stays(i))  // from farther away nobody holds it
                Check("5 lets go", name, found.frames[i],
                      std::abs(Length(a.places[i]) / wanted.size - Length(b.places[i]) / found.size),
                      0.03f * tolerance);
    }

    struct Fault {
        std::string what;
        int frame = 0;
        float size = 0, allowed = 1;
    };
    // References: the three recordings must live until Run is done. The members after them are
    // computed from these, so they have to be declared later.
    const SeenRig &wanted, &found, &between;
    const float tolerance;
    const bool isEachFrame, legsAreAlike;
    std::map<std::string, Fault> worst;
};
