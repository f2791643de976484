// A performer, recorded by the angles of the joints. Skeletons begin in any pose and tell their angles in any
// order.
#pragma once

#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "tests/kavel/mocap/performer.h"

// Turns a performer's poses into the text of a BVH file, a tree of joints followed by a line of
// numbers for each frame. Write first settles the rest pose, since both the offsets in the tree
// and the angles in the frames are measured against it. Open then notes each joint as it writes
// it, and the frames go through that list, so numbers and channels agree in order. The text
// gathers in one member, which Write empties first, so an object can be used again with other
// settings.
struct AngleRecording {
    double frameTime = 1 / 120.0;
    int order = 0;        // of the rotation channels
    int armsAtRest = 0;   // 0 stretched out, 1 hang, 2 between, 3 ahead
    // In radians. It turns thighs and shins outwards, while the feet still point straight ahead.
    float legsApart = 0;  // at rest
    bool hasToes = false;

    // Axes by number, 0 for X to 2 for Z, so row 0 is written as Z, X, Y. The field order picks
    // the row and must be 0 to 5.
    static constexpr int ORDERS[6][3] = {{2, 0, 1}, {0, 1, 2}, {1, 0, 2}, {2, 1, 0}, {0, 2, 1}, {1, 2, 0}};

    std::string Write(const Performer& person) {
        out.clear();
        joints.clear();
        const Build& b = person.build;
        for (int side = 0; side < 2; ++side) {
            const float sign = side ? 1 : -1;
            const float quarter = 1.5708f;
            // Offsets below are given for hanging arms, and these matrices turn them. Choice 2
            // lifts the arms by 0.45 of a quarter turn, 40.5 degrees.
            Matrix3 arm = armsAtRest == 0   ? RotateZMatrix(sign * quarter)
                          : armsAtRest == 2 ? RotateZMatrix(sign * quarter * 0.45f)
                          : armsAtRest == 3 ? RotateXMatrix(-quarter)
                                            : Matrix3();
            for (Joint joint : {Shoulder, Elbow, Wrist, HandEnd}) rest[OfSide(joint, side)] = arm;
            for (Joint joint : {Hip, Knee}) rest[OfSide(joint, side)] = RotateZMatrix(sign * legsApart);
        }
        out = "HIERARCHY\n";
        Open("ROOT Hips", Root, -1, {}, true);
        int above = Root;
        // The loop number is also the joint's index. Without chests, neck and collars hang on the
        // root.
        for (int i = 1; i <= b.chests; ++i) {
            Open("JOINT Chest" + (i > 1 ? std::to_string(i) : ""), i, above, {0, b.spine, 0});
            above = i;
        }
        Open("JOINT Neck", Neck, above, {0, b.spine, -b.neckBack});
        Open("JOINT Head", Head, Neck, {0, b.neck, 0});
        End(Head, {0, b.head, 0});
        // Closes head and neck only. The last chest stays open for the collars.
        out += "}\n}\n";
        for (int side : {1, 0}) {
            const std::string name = side ? "JOINT Left" : "JOINT Right";
            const float sign = side ? 1 : -1;
            const auto j = [&](Joint joint) { return OfSide(joint, side); };
            Open(name + "Collar", j(Collar), above, {sign * b.collar, b.collarUp, 0});
            Open(name + "Shoulder", j(Shoulder), j(Collar), {sign * b.shoulder, 0, 0});
            Open(name + "Elbow", j(Elbow), j(Shoulder), {0, -b.upperArm, 0});
            Open(name + "Wrist", j(Wrist), j(Elbow), {0, -b.forearm, 0});
            End(j(Wrist), {0, -b.hand, 0});
            out += "}\n}\n}\n}\n";
        }
        for (int i = 0; i < b.chests; ++i) out += "}\n";
        for (int side : {1, 0}) {
            const std::string name = side ? "JOINT Left" : "JOINT Right";
            const float sign = side ? 1 : -1;
            const auto j = [&](Joint joint) { return OfSide(joint, side); };
            Open(name + "Hip", j(Hip), Root, {sign * b.hip, -b.hipDrop, 0});
            Open(name + "Knee", j(Knee), j(Hip), {0, -b.thigh, 0});
            Open(name + "Ankle", j(Ankle), j(Knee), {0, -b.shin, 0});
            if (hasToes) {
                Open(name + "Toe", j(Ball), j(Ankle), {0, -b.sole, b.foot});
                End(j(Ball), {0, 0, b.toe});
                out += "}\n";
            } else {
                End(j(Ankle), {0, -b.sole, b.foot});
            }
            out += "}\n}\n}\n";
        }
        // Counts the frame at time 0 too: 1.004 seconds at 1/120 make 120.48 steps, so 121 frames.
        const int frames = int(person.seconds / frameTime) + 1;
        out += "}\nMOTION\nFrames: " + std::to_string(frames) + "\nFrame Time: " + Text(frameTime, 7) + "\n";
        for (int frame = 0; frame < frames; ++frame) {
            const Performer::Pose pose = person.At(frame * frameTime);
            for (const auto& [joint, parent] : joints) {
                if (parent < 0) {
                    const Point3 place = pose.Place(joint);
                    for (int axis = 0; axis < 3; ++axis) out += Text(place[axis], 5) + " ";
                }
                Matrix3 turn = Bvh(pose.at[joint], joint);
                // Angles in the file are relative to the parent, so the parent's turn is taken
                // out. The root keeps its turn in the world.
                if (parent >= 0) turn = turn * Inverse(Bvh(pose.at[parent], parent));
                Angles(turn);
            }
            out += "\n";
        }
        return out;
    }

  private:
    // The turn away from the rest pose. A joint that stands as at rest gives no turn, so its
    // angles are 0.
    Matrix3 Bvh(Matrix3 at, int joint) const {
        at.ClearTranslation();
        return Inverse(rest[joint]) * at;
    }
    void Angles(const Matrix3& m) {
        const int a = ORDERS[order][0], b = ORDERS[order][1], c = ORDERS[order][2];
        const auto C = [&](int i, int j) { return double(m.m[j][i]); };
        // 1 where the axes follow each other cyclically, as Z, X, Y do, otherwise -1: the sines
        // change sign in the mirrored orders.
        const double sign = (b - a + 3) % 3 == 1 ? 1 : -1;
        const double first = std::atan2(-sign * C(b, c), C(c, c)),
                     second = std::asin(std::clamp(sign * C(a, c), -1.0, 1.0)),
                     third = std::atan2(-sign * C(a, b), C(a, a));
        for (double angle : {first, second, third}) out += Text(angle * 57.29577951, 4) + " ";
    }
    void Offset(const Point3& offset, int parent) {
        // An offset is the parent's bone, so it turns with the parent's rest. The root has no
        // parent to look up.
        const Point3 place = parent < 0 ? offset : TransformVector(offset, rest[parent]);
        out += "OFFSET " + Text(place.x, 6) + " " + Text(place.y, 6) + " " + Text(place.z, 6) + "\n";
    }
    void Open(const std::string& name, int joint, int parent, const Point3& offset, bool isRoot = false) {
        out += name + "\n{\n";
        Offset(offset, parent);
        out += isRoot ? "CHANNELS 6 Xposition Yposition Zposition" : "CHANNELS 3";
        for (int axis : ORDERS[order]) out += std::string(" ") + "XYZ"[axis] + "rotation";
        out += "\n";
        // End sites have no channels and so never enter this list.
        joints.push_back({joint, parent});
    }
    void End(int parent, const Point3& offset) {
        out += "End Site\n{\n";
        Offset(offset, parent);
        out += "}\n";
    }
    static std::string Text(double value, int digits) {
        char text[60];
        std::snprintf(text, sizeof text, "%.*f", digits, value);
        return text;
    }

    std::string out;
    std::vector<std::pair<int, int>> joints;
    Matrix3 rest[JointCount];
};
