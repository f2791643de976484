// The figures, footsteps and edits that random gaits are made of, and the script functions that these lines
// call.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <initializer_list>
#include <random>
#include <string>

#include "tests/fixtures/random_rows.h"

inline constexpr const char* kFunctions = R"(
function stepsOf rig { (kavel.getNode rig #footprints).controller }
function addRow rig gait count stride lastStride rise {
    rig.footstepMode = true
    row = kavel.getMultipleFSParams gait
    row.numFootsteps = count
    row.paramStrideLength1 = stride
    row.paramStrideLength2 = lastStride
    row.interpTiming = stride != lastStride
    row.actualStrideHeight1 = rise
    row.actualStrideHeight2 = rise
    kavel.addMultipleFootprints rig row
}
function addRowAt rig gait count frame {
    row = kavel.getMultipleFSParams gait
    row.numFootsteps = count
    row.multiInsertInTime = true
    rig.footstepMode = true
    within time:frame { kavel.addMultipleFootprints rig row }
    row.multiInsertInTime = false
}
function addStep rig ahead aside {
    rig.footstepMode = true
    last = kavel.getKey (stepsOf rig) (keyCount (stepsOf rig))
    m = last.transform
    out = if last.side == #right { aside } else { 0 - aside }
    place = #[0, 0, 0]
    for i in range 1 3 { place[i] = m[4][i] + ahead * m[1][i] + out * m[2][i] }
    kavel.addFootprint rig (matrix3 m[1] m[2] m[3] [place[1], place[2], place[3]])
}
function tilt rig c s {
    rig.footstepMode = true
    for i in range 1 (keyCount (stepsOf rig)) {
        step = kavel.getKey (stepsOf rig) i
        m = step.transform
        axes = #[]
        for k in range 1 3 { append axes [c * m[k][1] - s * m[k][3], m[k][2], s * m[k][1] + c * m[k][3]] }
        step.transform = matrix3 axes[1] axes[2] axes[3] [m[4][1], m[4][2], m[4][3] + m[4][1] * s / c]
    }
}
function choose rig first last {
    rig.footstepMode = true
    for i in range 1 (keyCount (stepsOf rig)) { (kavel.getKey (stepsOf rig) i).selected = i >= first and i <= last }
}
function bendPath rig first last degrees {
    choose rig first last
    kavel.bendFootprints rig degrees
    rig.footstepMode = false
}
function scalePath rig first last percent {
    choose rig first last
    kavel.scaleFootprints rig percent
    rig.footstepMode = false
}
function moveStepsFrom rig first later way {
    steps = stepsOf rig
    last = keyCount steps
    choose rig first last
    kavel.moveKeys steps later #selection
    for i in range first last {
        step = kavel.getKey steps i
        m = step.transform
        step.transform = matrix3 m[1] m[2] m[3] [m[4][1] + way[1], m[4][2] + way[2], m[4][3] + way[3]]
    }
}
function insertSteps rig after count {
    step = kavel.getKey (stepsOf rig) after
    ahead = step.transform[1]
    stride = count * 0.375 * rig.height
    moveStepsFrom rig (after + 1) (count * 2400t) [stride * ahead[1], stride * ahead[2], 0]
    end = step.time + step.duration
    kavel.fsAddSide = if step.side == #right { 1 } else { 0 }
    addRowAt rig #walk count (end - 480t)
}
function closeGap rig first count {
    steps = stepsOf rig
    from = kavel.getKey steps (first + count)
    to = kavel.getKey steps first
    later = to.time - from.time
    a = from.transform[4]
    b = to.transform[4]
    for i in range 1 count { delete (kavel.getKey steps first) }
    moveStepsFrom rig first later [b[1] - a[1], b[2] - a[2], b[3] - a[3]]
    rig.footstepMode = false
}
function swayOnLayer rig frame aside {
    kavel.createLayer rig (kavel.numLayers rig + 1) "sway"
    body = kavel.getNode rig #vertical
    within animate:true time:frame {
        place = kavel.getTransform body #pos
        kavel.setTransform body #pos [place[1], place[2] + aside, place[3]] true
    }
    kavel.setCurrentLayer rig 0
}
function lowerOnLayer rig frame down {
    kavel.createLayer rig (kavel.numLayers rig + 1) "low"
    body = kavel.getNode rig #vertical
    within animate:true time:frame {
        place = kavel.getTransform body #pos
        kavel.setTransform body #pos [place[1], place[2], place[3] - down] true
    }
    kavel.setCurrentLayer rig 0
}
function fall rig frame ground {
    kavel.convertToFreeForm rig
    for name in #[#horizontal, #vertical, #turn, #larm, #rarm, #lleg, #rleg, #spine, #head, #pelvis] {
        part = kavel.getNode rig name
        for t in #[frame - 4f, frame, frame + 1f, frame + 5f] { within animate:true time:t { kavel.setKey part true true true } }
    }
    for name in #[#larm, #rarm, #lleg, #rleg, #spine, #head, #pelvis, 0, 1, 2] {
        track = undefined
        if name == 0 { track = kavel.getHorizontalControl rig }
        if name == 1 { track = kavel.getVerticalControl rig }
        if name == 2 { track = kavel.getTurnControl rig }
        if track == undefined { track = (kavel.getNode rig name).controller }
        kavel.deselectKeys track
        kavel.selectKeys track (frame + 1f) 10000f
        kavel.moveKeys track 80f #selection
        kavel.deselectKeys track
    }
    place = undefined
    turn = undefined
    within time:(frame + 40f) {
        place = rig.rootNode.position
        turn = kavel.getTransform rig.rootNode #rotation
    }
    c = 0.70711
    back = quat (c * (turn[1] - turn[3])) (c * (turn[2] + turn[4])) (c * (turn[3] + turn[1])) (c * (turn[4] - turn[2]))
    for t in #[frame + 25f, frame + 40f, frame + 55f] {
        for part in #[#lleg, #rleg] {
            within animate:true time:t { kavel.setFreeKey (kavel.getNode rig part) }
        }
        within animate:true time:t {
            kavel.setTransform rig.rootNode #pos [place[1], place[2], ground] true
            kavel.setTransform rig.rootNode #rotation back true
        }
    }
    kavel.convertToFootSteps rig flattenToZ:false
}
function reload rig {
    kavel.saveKavFile rig "walk.kav"
    kavel.loadKavFile rig "walk.kav"
}
function reshape rig parts link x y z {
    rig.figureMode = true
    for name in parts {
        part = kavel.getNode rig name link:link
        size = kavel.getTransform part #scale
        kavel.setTransform part #scale [size[1] * x, size[2] * y, size[3] * z] false
    }
    rig.figureMode = false
}
function makeMotion rig {
    rig.footstepMode = true
    kavel.newFootprintKeys rig
    rig.footstepMode = false
}
)";

class Animator {
  public:
    explicit Animator(unsigned seed) : random(seed) {}

    Lines Figure() {
        const int rate = Of({30, 30, 30, 24, 25, 60, 15});
        height = Of({180.0, 180.0, 1.8, 60.0, 250.0});
        unit = height < 10 ? 0.01 : 1;
        Lines lines;
        if (rate != 30) lines.push_back(Text("rate %d", rate));
        std::string structure =
            Of<const char*>({"", "", " legLinks:4", " toes:1 toeLinks:1", " toes:3 toeLinks:2"});
        lines.push_back(Text("ada = (kavel.createNew %g %d [0, 0, 0]%s).controller", height,
                             Of({0, 0, 90, -35}), structure.c_str()));
        return lines;
    }

    // Footsteps behind the last one, and the motion on them.
    Lines Steps(bool isFirst) {
        Lines lines;
        const double leg = height / 2;
        bool isStair = false;  // which leads up or down by itself
        for (int rows = Between(1, 3); rows > 0; --rows) {
            const int count = Between(2, 7), kind = Between(0, 9);
            if (kind < 4) {
                const double stride = Between(45, 95) / 100.0,
                             rise = Between(0, 2) ? 0 : Between(-20, 20) / 100.0;
                isStair |= rise != 0;
                lines.push_back(Text("addRow ada #walk %d %g %g %.3g", count, stride,
                                     Between(0, 2) ? stride : Between(45, 95) / 100.0, rise * leg));
            } else if (kind == 4) {
                const double stride = -Between(25, 60) / 100.0;
                lines.push_back(Text("addRow ada #walk %d %g %g 0", count, stride, stride));
            } else if (kind < 7) {
                const double stride = Between(100, 180) / 100.0,
                             rise = Between(0, 3) ? 0 : Between(-10, 10) / 100.0;
                isStair |= rise != 0;
                lines.push_back(Text("addRow ada #run %d %g %g %.3g", count, stride, stride, rise * leg));
            } else if (kind == 7) {
                const double stride = Between(80, 220) / 100.0;
                lines.push_back(Text("addRow ada #jump %d %g %g 0", 2 * ((count + 1) / 2), stride, stride));
            } else if (!isFirst || !lines.empty()) {  // one by one: ahead, or to a side
                const bool isAside = Between(0, 1);
                for (int i = 0; i < count; ++i)
                    lines.push_back(Text("addStep ada %.3g %.3g",
                                         (isAside ? 0 : Between(30, 80) / 100.0) * leg,
                                         (isAside && i % 2 ? 0.6 : 0.22) * leg));
            }
        }
        if (lines.empty()) lines.push_back("addRow ada #walk 4 0.75 0.75 0");
        if (isFirst && Between(0, 2) == 0) lines.push_back(Text("bendPath ada 1 20 %d", Between(-20, 20)));
        if (isFirst && !isStair && Between(0, 4) == 0) {
            const double slope = Between(-20, 20) * 0.0174533;
            lines.push_back(Text("tilt ada %.5f %.5f", std::cos(slope), std::sin(slope)));
        }
        lines.push_back("makeMotion ada");
        return lines;
    }

    // What a figure is built of, changed under its motion.
    std::string Shape() {
        const auto change = [&](const std::string& what) {
            return "ada.figureMode = true; " + what + "; ada.figureMode = false";
        };
        const auto scaled = [&] { return Between(70, 140) / 100.0; };
        switch (Between(0, 8)) {
            case 0:
                return change(Text("ada.height = ada.height * %g", scaled()));
            case 1:
                return change(Text("ada.legLinks = %d", Between(3, 4)));
            case 2:
                return change(Text("ada.toes = %d; ada.toeLinks = %d", Between(1, 5), Between(1, 3)));
            case 3:
                return change(Text("ada.ankleAttach = %g", Between(1, 6) / 10.0));
            case 4:
                return change(Text("ada.spineLinks = %d", Between(1, 5)));
            case 5:
                return Text("reshape ada #[#lleg, #rleg] %d %g 1 1", Between(1, 3), scaled());
            case 6:
                return Text("reshape ada #[#lleg, #rleg] 3 %g %g %g", scaled(), scaled(), scaled());
            case 7:
                return Text("reshape ada #[#pelvis] 1 1 1 %g", scaled());
            default:
                return change(Text("kavel.setTransform ada.rootNode #rotation (quat 0 %g 0 1) false",
                                   Between(-2, 2) / 10.0));
        }
    }

    Lines Edit(int footsteps) {
        const int first = Between(1, footsteps), last = std::min(first + Between(1, 4), footsteps);
        const double reach = height / unit / 100, part = height / 100;  // of a drag, in a script
        switch (Between(0, 24)) {
            case 0:
            case 1:
            case 2:
                return {Text("step ada %d move %.3g %.3g %.3g", first, Between(-15, 15) * reach,
                             Between(-8, 8) * reach, Between(0, 2) ? 0 : Between(0, 10) * reach)};
            case 3:
                return {Text("step ada %d turn 0 0 %d", first, Between(-35, 35))};
            case 4:
                return {Text("step ada %d time %d", first, Between(-5, 5))};
            case 5:
                return {Text("step ada %d start %d", first, Between(-5, 5))};
            case 6:
                return {Text("step ada %d end %d", first, Between(-5, 5))};
            case 7:
                return {Text("delete (kavel.getKey (stepsOf ada) %d)", first)};
            case 8:
                return {Text("bendPath ada %d %d %d", first, last, Between(-20, 20))};
            case 9:
                return {Text("scalePath ada %d %d %d", first, last, Between(70, 125))};
            case 10:
                return {Text("paste ada %d %d %d", first, last, Between(1, footsteps))};
            case 11:
                return {Text("rate %d", Of({24, 25, 30, 60}))};
            case 12:
                return {"fetch"};
            case 13:
                return {"kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"};
            case 14:
                return {Text("swayOnLayer ada %df %g", Between(0, 90), Between(-10, 10) * part)};
            case 15:
                return {Text("lowerOnLayer ada %df %g", Between(0, 90), Between(2, 20) * part)};
            case 16:
                return {"reload ada"};
            case 17:
                return {Text("fall ada %df %g", Between(10, 90), Between(6, 50) * part)};
            case 18:
            case 19:
            case 20:
                return {Shape()};
            case 21:
                return {Text("renew ada %d %d", first, last)};
            case 22:
                if (first < 3 || first == footsteps) return {};
                return {Text("insertSteps ada %d %d", first, 2 * Between(1, 2)), "makeMotion ada"};
            case 23:
                if (first < 3 || first + 4 >= footsteps) return {};
                return {Text("closeGap ada %d %d", first, 2 * Between(1, 2))};
            default:
                return Steps(false);
        }
    }

  private:
    static std::string Text(const char* format, ...) {
        char text[300];
        va_list values;
        va_start(values, format);
        vsnprintf(text, sizeof text, format, values);
        va_end(values);
        return text;
    }
    int Between(int low, int high) { return low + int(random() % unsigned(high - low + 1)); }
    template <typename T>
    T Of(std::initializer_list<T> choices) {
        return choices.begin()[Between(0, int(choices.size()) - 1)];
    }

    std::mt19937 random;
    double height = 0, unit = 1;
};
