// A person who walks, and the recording that a studio would make of it. Where the joints are is worked out
// from the feet on the ground; the recording tells it by angles.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include "platform/host/base/points.h"

struct RecordedPerson {
    struct Limb {
        Point3 top, middle, end, tip;  // hip, knee, ankle, toes; or shoulder, elbow, wrist
    };
    struct Joints {
        Point3 root, chest, neck, head;
        Limb legs[2], arms[2];  // right, left
    };

    // Axes of recordings: y up, the person walks along z before it is turned by the heading.
    Joints At(double seconds) const {
        Joints joints;
        const Angles angles = AnglesAt(seconds);
        const Point3 root = RootAt(seconds);
        const auto place = [&](double x, double y, double z) {
            return Turn({float(x), float(y), float(z)}, HeadingAt(seconds)) + root;
        };
        joints.root = place(0, 0, 0);
        joints.chest = place(0, 2 * SPINE, 0);
        joints.neck = place(0, 3 * SPINE, 0);
        joints.head = place(0, 3 * SPINE + NECK, 0);
        for (int side = 0; side < 2; ++side) {
            const double out = side ? 1 : -1;
            const Leg& leg = angles.legs[side];
            const double kneeY = -THIGH * std::cos(leg.hip), kneeZ = THIGH * std::sin(leg.hip);
            const double shin = leg.hip - leg.knee;
            const double ankleY = kneeY - SHIN * std::cos(shin), ankleZ = kneeZ + SHIN * std::sin(shin);
            joints.legs[side] = {place(out * HIP, 0, 0), place(out * HIP, kneeY, kneeZ),
                                 place(out * HIP, ankleY, ankleZ),
                                 place(out * HIP, ankleY - SOLE, ankleZ + FOOT)};
            // Lowered, then swung forward; the elbow bends forward too.
            const double swing = angles.arms[side], down = std::sin(LOWERED), outward = std::cos(LOWERED);
            const double forward = std::sin(ELBOW), along = std::cos(ELBOW);
            const double elbow[3] = {out * (SHOULDER + UPPER_ARM * outward),
                                     -UPPER_ARM * down * std::cos(swing), UPPER_ARM * down * std::sin(swing)};
            const double wrist[3] = {
                elbow[0] + FOREARM * along * out * outward,
                elbow[1] + FOREARM * (-along * down * std::cos(swing) + forward * std::sin(swing)),
                elbow[2] + FOREARM * (along * down * std::sin(swing) + forward * std::cos(swing))};
            const double top = 3 * SPINE;
            joints.arms[side] = {place(out * SHOULDER, top, 0),
                                 place(elbow[0], top + elbow[1], elbow[2]),
                                 place(wrist[0], top + wrist[1], wrist[2]),
                                 {}};
        }
        return joints;
    }

    // In the host's axes.
    static Point3 InScene(const Point3& p) { return {p.x, -p.z, p.y}; }

    // Between these times, in seconds, the foot stands: they come every stride.
    bool Stands(int side, double seconds) const { return PhaseOf(side, seconds) < 0.5; }

    std::string Bvh(int frames, double frameTime) const {
        std::string text =
            "HIERARCHY\nROOT Hips\n{\n\tOFFSET 0 0 0\n"
            "\tCHANNELS 6 Xposition Yposition Zposition Zrotation Xrotation Yrotation\n";
        // The rig has no joint Waist, but what it carries must stay in its place.
        text += Joint("Waist", 0, SPINE, 0) + Joint("Chest", 0, SPINE, 0) + Joint("Neck", 0, SPINE, 0) +
                Joint("Head", 0, NECK, 0) + End(0, HEAD, 0) + "}\n}\n";
        for (const bool left : {false, true}) {
            const std::string side = left ? "Left" : "Right";
            const double out = left ? 1 : -1;
            text +=
                Joint(side + "Collar", out * COLLAR, SPINE, 0) +
                Joint(side + "Shoulder", out * (SHOULDER - COLLAR), 0, 0, "Xrotation Zrotation Yrotation") +
                ArmJoint(side + "Elbow", out, UPPER_ARM) + ArmJoint(side + "Wrist", out, FOREARM) +
                (armsHang ? End(0, -HAND, 0) : End(out * HAND, 0, 0)) + "}\n}\n}\n}\n";
        }
        text += "}\n}\n";
        for (const bool left : {false, true}) {
            const std::string side = left ? "Left" : "Right";
            text += Joint(side + "Hip", left ? HIP : -HIP, 0, 0) + Joint(side + "Knee", 0, -THIGH, 0) +
                    Joint(side + "Ankle", 0, -SHIN, 0) + End(0, -SOLE, FOOT) + "}\n}\n}\n";
        }
        text += "}\nMOTION\nFrames: " + std::to_string(frames) +
                "\nFrame Time: " + std::to_string(frameTime) + "\n";
        for (int frame = 0; frame < frames; ++frame)
            text += frame == 0 && beginsAtRest ? RestFrame() : Frame(frame * frameTime);
        return text;
    }

    double speed = 120;         // centimetres in a second
    double heading = 0;         // to the left, in radians
    double height = 0;          // of the floor
    double leads = 0;           // centimetres by which the hips are ahead
    double spinsAt = -1;        // seconds: a whole turn to the left, in as many as SPIN
    bool beginsAtRest = false;  // the first frame shows the pose that the skeleton begins with
    bool hops = false;          // on both feet; the right one is the last to leave the ground
    double bob = 0.2;           // of the hips while he hops, in leg lengths
    bool armsHang = false;      // in the pose that the skeleton begins with; else they are stretched out

    static constexpr double SPINE = 18, NECK = 9, HEAD = 20, COLLAR = 3, SHOULDER = 19, UPPER_ARM = 29,
                            FOREARM = 25, HAND = 10, HIP = 9, THIGH = 43, SHIN = 42, SOLE = 8, FOOT = 14;
    static constexpr double STRIDE = 1, SPIN = 0.7, HOP = 1;  // seconds
    static constexpr double LOWERED = 1.35, ELBOW = 0.4;

  private:
    struct Leg {
        double hip, knee;  // forward; bent
    };
    struct Angles {
        Leg legs[2];
        double arms[2];
    };

    static double PhaseOf(int side, double seconds) {
        const double strides = seconds / STRIDE + 0.5 * side;
        return strides - std::floor(strides);
    }

    double HipHeight() const { return SOLE + 0.94 * (THIGH + SHIN); }
    double HeadingAt(double seconds) const {
        if (spinsAt < 0) return heading;
        const double turned = std::clamp((seconds - spinsAt) / SPIN, 0.0, 1.0), circle = 2 * std::acos(-1.0);
        return heading + circle * turned - std::sin(circle * turned);
    }
    double HipHeightAt(double seconds) const {
        return hops ? SOLE + (0.9 + bob * std::sin(2 * std::acos(-1.0) * seconds / HOP)) * (THIGH + SHIN)
                    : HipHeight();
    }
    Point3 RootAt(double seconds) const {
        return Turn({0, 0, float(speed * seconds)}, heading) +
               Point3(0, float(height + HipHeightAt(seconds)), 0);
    }
    static Point3 Turn(const Point3& p, double heading) {
        const float c = float(std::cos(heading)), s = float(std::sin(heading));
        return {p.x * c + p.z * s, p.y, p.z * c - p.x * s};
    }

    // The ankle is in place while the foot stands, and then swings to its next place.
    Angles AnglesAt(double seconds) const {
        Angles angles;
        const double pi = std::acos(-1.0), step = speed * STRIDE / 2;
        for (int side = 0; side < 2; ++side) {
            const double phase = PhaseOf(side, seconds);
            const double swing = phase < 0.5 ? 0 : 2 * phase - 1;  // of the way through the air
            const double eased = swing - std::sin(2 * pi * swing) / (2 * pi);
            const double longest = (side ? 0.85 : 0.97) * (THIGH + SHIN);
            const double z = hops          ? 0
                             : phase < 0.5 ? step * (0.5 - 2 * phase) - leads
                                           : step * (-0.5 - (2 * phase - 1) + 2 * eased) - leads;
            const double y = hops ? -std::min(HipHeightAt(seconds) - SOLE, longest)
                                  : -(HipHeight() - SOLE) + 12 * std::pow(std::sin(pi * swing), 2);
            const double reach = std::hypot(y, z);
            const auto angle = [](double near, double far, double opposite) {
                return std::acos(std::clamp(
                    (near * near + far * far - opposite * opposite) / (2 * near * far), -1.0, 1.0));
            };
            const double knee = pi - angle(THIGH, SHIN, reach);
            angles.legs[side] = {std::atan2(z, -y) + angle(THIGH, reach, SHIN), knee};
            angles.arms[1 - side] = 0.5 * std::sin(2 * pi * (phase + 0.25));
        }
        return angles;
    }

    std::string RestFrame() const {
        constexpr int JOINTS = 18;
        const Point3 root = RootAt(0);
        std::string line = Numbers(root.x, root.y, root.z) + Numbers(0, 0, Degrees(heading));
        for (int joint = 0; joint < JOINTS; ++joint) line += Numbers(0, 0, 0);
        return line + "\n";
    }
    std::string Frame(double seconds) const {
        const Angles angles = AnglesAt(seconds);
        const Point3 root = RootAt(seconds);
        std::string line = Numbers(root.x, root.y, root.z) + Numbers(0, 0, Degrees(HeadingAt(seconds)));
        for (int joint = 0; joint < 4; ++joint) line += Numbers(0, 0, 0);  // Waist, Chest, Neck, Head
        for (int side = 0; side < 2; ++side) {
            const double out = side ? 1 : -1;
            const double quarter = std::acos(0.0),
                         sideways = armsHang ? out * (quarter - LOWERED) : -out * LOWERED;
            line += Numbers(0, 0, 0) + Numbers(Degrees(-angles.arms[side]), Degrees(sideways), 0);
            line += armsHang ? Numbers(0, Degrees(-ELBOW), 0) : Numbers(0, 0, Degrees(-out * ELBOW));
            line += Numbers(0, 0, 0);
        }
        for (const Leg& leg : angles.legs)
            line += Numbers(0, Degrees(-leg.hip), 0) + Numbers(0, Degrees(leg.knee), 0) +
                    Numbers(0, Degrees(leg.hip - leg.knee), 0);
        return line + "\n";
    }

    static double Degrees(double radians) { return radians * 180 / std::acos(-1.0); }
    static std::string Numbers(double a, double b, double c) {
        char text[80];
        std::snprintf(text, sizeof text, "%.5f %.5f %.5f ", a, b, c);
        return text;
    }
    static std::string Joint(const std::string& name, double x, double y, double z,
                             const std::string& channels = "Zrotation Xrotation Yrotation") {
        return "JOINT " + name + "\n{\nOFFSET " + Numbers(x, y, z) + "\nCHANNELS 3 " + channels + "\n";
    }
    std::string ArmJoint(const std::string& name, double out, double length) const {
        return armsHang ? Joint(name, 0, -length, 0) : Joint(name, out * length, 0, 0);
    }
    static std::string End(double x, double y, double z) {
        return "End Site\n{\nOFFSET " + Numbers(x, y, z) + "\n}\n";
    }
};
