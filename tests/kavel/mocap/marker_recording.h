// A performer, recorded by markers on the skin.
#pragma once

#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "tests/kavel/mocap/performer.h"

// Writes a performer's motion as the text of a marker file, either as a table with a time column
// or as a list of names followed by points. Wear fixes the markers to the joints of one pose, and
// Write calls it for every frame, turns the places with InFile, makes millimetres of centimetres
// and adds noise. The fields choose format, axes and extra markers and are set before Write, which
// changes none of them. The same performer, fields and seed give the same text again.
struct MarkerRecording {
    double rate = 60;
    bool isTable = false;
    int upAxis = 2;
    bool hasElbows = false, hasKnees = false, hasHeels = false, hasBalls = false, hasSacrum = false;
    int wrists = 0;           // 0 A, 1 A and B, 2 E, 3 E and I
    double noise = 0;         // millimetres
    float sacrumHeight = 13;  // the back of the waist is at 7

    struct Marker {
        std::string name;
        Point3 place;
    };
    std::vector<Marker> Wear(const Performer& person, const Performer::Pose& pose) const {
        const Build& b = person.build;
        std::vector<Marker> markers;
        // The place is given in the joint's own axes and carried by its matrix, so a marker turns
        // and leans with the body part it sits on.
        const auto wear = [&](const std::string& name, int joint, const Point3& place) {
            markers.push_back({name, place * pose.at[joint]});
        };
        // Each is 1 for a body with a head of 20, a hip of 9 or legs of 85, so the numbers below
        // are centimetres on that body. With legs of 102, size is 1.2 and an offset of 10 becomes
        // 12.
        const float head = b.head / 20, waist = b.hip / 9, size = float(person.LegLength()) / 85;
        for (int side : {1, 0})
            for (int front : {1, 0})
                wear(std::string(side ? "L" : "R") + (front ? "F" : "B") + "HD", Head,
                     {(side ? 7 : -7) * head, 12 * head, (front ? 9 : -9) * head});
        wear("C7", b.chests, {0, b.spine + 2 * size, -6 * size});
        wear("CLAV", b.chests, {0, b.spine - 4 * size, 6 * size});
        // Finds the joint below 0.6 of the spine's height, and the rest of the way up from it.
        // With chests at 3 and a spine part of 10, height is 24, middle is 2 and up is 4.
        const float height = 0.6f * float(b.chests + 1) * b.spine;
        const int middle = std::min(int(height / b.spine), b.chests);
        const float up = height - float(middle) * b.spine;
        wear("T10", middle, {0, up, -10 * size});
        wear("STRN", middle, {0, up, 10 * size});
        for (int side : {1, 0})
            for (int front : {1, 0})
                wear(std::string(side ? "L" : "R") + (front ? "F" : "B") + "WT", Root,
                     {(side ? 12 : -12) * waist, 7 * size, (front ? 9 : -9) * size});
        if (hasSacrum) wear("SACR", Root, {0, sacrumHeight * size, -11 * size});
        for (int side : {1, 0}) {
            const std::string s = side ? "L" : "R";
            const float out = side ? 1 : -1;
            const auto j = [&](Joint joint) { return OfSide(joint, side); };
            wear(s + "SHO", j(Collar), {out * b.shoulder, 4 * size, 0});
            // Hangs on the shoulder joint at the far end of the upper arm, so bending the elbow
            // doesn't move it. Wrist, knee and ankle markers likewise sit at the end of the bone
            // above.
            wear(s + "ELB", j(Shoulder), {out * 3.5f * size, -b.upperArm, 0});
            if (hasElbows) wear(s + "ILB", j(Shoulder), {-out * 3.5f * size, -b.upperArm, 0});
            if (wrists < 2) wear(s + "WRA", j(Elbow), {0, -b.forearm, 3 * size});
            if (wrists == 1) wear(s + "WRB", j(Elbow), {0, -b.forearm, -3 * size});
            if (wrists >= 2) wear(s + "WRE", j(Elbow), {out * 2.5f * size, -b.forearm, 0});
            if (wrists == 3) wear(s + "WRI", j(Elbow), {-out * 2.5f * size, -b.forearm, 0});
            wear(s + "FIN", j(Wrist), {out * size, -0.9f * b.hand, 0});
            wear(s + "KNE", j(Hip), {out * 5 * size, -b.thigh, 0});
            if (hasKnees) wear(s + "KNI", j(Hip), {-out * 5 * size, -b.thigh, 0});
            wear(s + "ANK", j(Knee), {out * 4 * size, -b.shin, 0});
            if (hasHeels) wear(s + "HEL", j(Ankle), {0, -b.sole + 3 * size, -5 * size});
            if (hasBalls) {
                wear(s + "MT5", j(Ankle), {out * 4 * size, -b.sole + 2 * size, b.foot - 2 * size});
                wear(s + "MTI", j(Ankle), {-out * 4 * size, -b.sole + 2 * size, b.foot - 2 * size});
            }
            // Follows the ball of the foot, so it moves when the toes bend, unlike the heel and MT
            // markers on the ankle joint.
            wear(s + "TOE", j(Ball), {0, 2.5f * size, 0.3f * b.toe});
        }
        return markers;
    }

    // Puts the height, y, on the axis that upAxis names: (1, 2, 3) becomes (1, -3, 2) for 2 and
    // (2, -1, 3) for 0. Both are pure turns, so left and right don't change places.
    Point3 InFile(const Point3& p) const {
        return upAxis == 2 ? Point3(p.x, -p.z, p.y) : upAxis == 1 ? p : Point3(p.y, -p.x, p.z);
    }

    std::string Write(const Performer& person, unsigned seed = 1) const {
        std::mt19937 random(seed);
        std::normal_distribution<double> normal;
        // Counts the frame at the very end too: 2 seconds at 60 give 121 frames.
        const int frames = int(person.seconds * rate) + 1;
        std::vector<std::vector<Marker>> all;
        for (int i = 0; i < frames; ++i) all.push_back(Wear(person, person.At(i / rate)));
        // Which markers are worn depends on the fields, not on the pose, so the first frame's
        // count and names hold for the others.
        const size_t count = all[0].size();
        std::string out;
        char text[100];
        if (isTable) {
            out = "Field #,Time";
            for (const Marker& marker : all[0])
                for (const char* axis : {":X", ":Y", ":Z"}) out += "," + marker.name + axis;
            out += "\n";
        } else {
            std::snprintf(text, sizeof text, "$comment test\n$rate %g\n$order\n", rate);
            out = text;
            for (const Marker& marker : all[0]) out += marker.name + " ";
            out += "\n$points\n";
        }
        for (int i = 0; i < frames; ++i) {
            // Without a table the format has no place for the time, and printf ignores an argument
            // left over. Frame numbers start at 1, times at 0.
            std::snprintf(text, sizeof text, isTable ? "%d,%.6f" : "%d", i + 1, i / rate);
            out += text;
            for (size_t m = 0; m < count; ++m) {
                const Point3 place = InFile(all[size_t(i)][m].place) * 10;
                for (int axis = 0; axis < 3; ++axis) {
                    // Noise is added after the change to millimetres and is the standard deviation
                    // of the error on each axis.
                    std::snprintf(text, sizeof text, "%c%.3f", isTable ? ',' : ' ',
                                  place[axis] + noise * normal(random));
                    out += text;
                }
            }
            out += "\n";
        }
        return out;
    }
};
