// The figures, footsteps and edits that random gaits are made of, as lines of script.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <initializer_list>
#include <random>
#include <string>

#include "tests/fixtures/random_rows.h"

// Turns a seed into lines of script that build a figure, lay footsteps and then edit them. Nothing
// is run here: RandomGaits::Make plays the lines one at a time and checks the gait after each.
// Figure comes first, since it draws the height that later distances are scaled by, then
// Steps(true), then Edit with the current number of footsteps. All draws come from one generator,
// so a draw added or left out changes everything that follows it for the same seed.
class Animator {
  public:
    explicit Animator(unsigned seed) : random(seed) {}

    Lines Figure() {
        // Values that are listed repeatedly come up more often: 30 in three of seven draws.
        const int rate = Of({30, 30, 30, 24, 25, 60, 15});
        height = Of({180.0, 180.0, 1.8, 60.0, 250.0});
        // Only the height of 1.8 gets 0.01, which lets Edit work out drags as for a figure of 180.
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
        // Half the height stands in for the leg's length, as no figure can be measured here.
        // Strides go into the rows as ratios, but rises as lengths: at a height of 180, a rise of
        // 0.2 becomes 18.
        const double leg = height / 2;
        bool isStair = false;  // which leads up or down by itself
        for (int rows = Between(1, 3); rows > 0; --rows) {
            const int count = Between(2, 7), kind = Between(0, 9);
            // Of ten kinds, four walk ahead, one walks backwards, two run, one jumps and two place
            // single footsteps.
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
                // Rounds up to an even number of footsteps: 2 stays 2, and 5 becomes 6.
                lines.push_back(Text("addRow ada #jump %d %g %g 0", 2 * ((count + 1) / 2), stride, stride));
            } else if (!isFirst || !lines.empty()) {  // one by one: ahead, or to a side
                const bool isAside = Between(0, 1);
                for (int i = 0; i < count; ++i)
                    lines.push_back(Text("addStep ada %.3g %.3g",
                                         (isAside ? 0 : Between(30, 80) / 100.0) * leg,
                                         (isAside && i % 2 ? 0.6 : 0.22) * leg));
            }
        }
        // Happens only at the start, when each row drawn was of single footsteps, which need a row
        // before them.
        if (lines.empty()) lines.push_back("addRow ada #walk 4 0.75 0.75 0");
        if (isFirst && Between(0, 2) == 0) lines.push_back(Text("bendPath ada 1 20 %d", Between(-20, 20)));
        if (isFirst && !isStair && Between(0, 4) == 0) {
            // Up to 20 degrees either way, in radians; tilt takes the cosine and sine.
            const double slope = Between(-20, 20) * 0.0174533;
            lines.push_back(Text("tilt ada %.5f %.5f", std::cos(slope), std::sin(slope)));
        }
        lines.push_back("makeMotion ada");
        return lines;
    }

    // What a figure is built of, changed under its motion.
    std::string Shape() {
        // Switches figure mode on and off within one line, so that it is over before Make checks
        // the gait.
        const auto change = [&](const std::string& what) {
            return "ada.figureMode = true; " + what + "; ada.figureMode = false";
        };
        const auto scaled = [&] { return Between(70, 140) / 100.0; };
        switch (Between(0, 8)) {
            // The height member isn't updated, so later edits are still scaled by the height at
            // creation.
            case 0: return change(Text("ada.height = ada.height * %g", scaled()));
            case 1: return change(Text("ada.legLinks = %d", Between(3, 4)));
            case 2: return change(Text("ada.toes = %d; ada.toeLinks = %d", Between(1, 5), Between(1, 3)));
            case 3: return change(Text("ada.ankleAttach = %g", Between(1, 6) / 10.0));
            case 4: return change(Text("ada.spineLinks = %d", Between(1, 5)));
            case 5: return Text("reshape ada #[#lleg, #rleg] %d %g 1 1", Between(1, 3), scaled());
            case 6: return Text("reshape ada #[#lleg, #rleg] 3 %g %g %g", scaled(), scaled(), scaled());
            case 7: return Text("reshape ada #[#pelvis] 1 1 1 %g", scaled());
            default:
                return change(Text("kavel.setTransform ada.rootNode #rotation (quat 0 %g 0 1) false",
                                   Between(-2, 2) / 10.0));
        }
    }

    // Needs at least one footstep, or Between would divide by zero. An empty result means that
    // this edit does nothing. DoLine and FarFrom parse the lines that begin with step, paste or
    // renew, so their wording has to change together with those.
    Lines Edit(int footsteps) {
        // Footsteps count from 1, and the range is cut at the last one: of 10, 8 and a draw of 4
        // give 8 to 10.
        const int first = Between(1, footsteps), last = std::min(first + Between(1, 4), footsteps);
        // Heights of 180 and 1.8 both give a reach of 1.8, while part follows the height itself:
        // 1.8 and 0.018.
        const double reach = height / unit / 100, part = height / 100;  // of a drag, in a script
        // Of 25 equally likely numbers, moving a footstep and changing the shape get three each;
        // 24 adds more rows.
        switch (Between(0, 24)) {
            case 0:
            case 1:
            case 2:
                return {Text("step ada %d move %.3g %.3g %.3g", first, Between(-15, 15) * reach,
                             Between(-8, 8) * reach, Between(0, 2) ? 0 : Between(0, 10) * reach)};
            case 3: return {Text("step ada %d turn 0 0 %d", first, Between(-35, 35))};
            case 4: return {Text("step ada %d time %d", first, Between(-5, 5))};
            case 5: return {Text("step ada %d start %d", first, Between(-5, 5))};
            case 6: return {Text("step ada %d end %d", first, Between(-5, 5))};
            case 7: return {Text("delete (kavel.getKey (stepsOf ada) %d)", first)};
            case 8: return {Text("bendPath ada %d %d %d", first, last, Between(-20, 20))};
            case 9: return {Text("scalePath ada %d %d %d", first, last, Between(70, 125))};
            case 10: return {Text("paste ada %d %d %d", first, last, Between(1, footsteps))};
            case 11: return {Text("rate %d", Of({24, 25, 30, 60}))};
            case 12: return {"fetch"};
            case 13: return {"kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"};
            case 14: return {Text("swayOnLayer ada %df %g", Between(0, 90), Between(-10, 10) * part)};
            case 15: return {Text("lowerOnLayer ada %df %g", Between(0, 90), Between(2, 20) * part)};
            case 16: return {"reload ada"};
            case 17: return {Text("fall ada %df %g", Between(10, 90), Between(6, 50) * part)};
            case 18:
            case 19:
            case 20: return {Shape()};
            case 21: return {Text("renew ada %d %d", first, last)};
            case 22:
                if (first < 3 || first == footsteps) return {};
                return {Text("insertSteps ada %d %d", first, 2 * Between(1, 2)), "makeMotion ada"};
            case 23:
                // Leaves two footsteps before the chosen one and five behind it: of 10, only 3 to
                // 5 qualify, and with fewer than 8 none does.
                if (first < 3 || first + 4 >= footsteps) return {};
                return {Text("closeGap ada %d %d", first, 2 * Between(1, 2))};
            default: return Steps(false);
        }
    }

  private:
    // The arguments must match the format, as with printf: a std::string needs c_str(). Text
    // beyond 299 characters is cut off.
    static std::string Text(const char* format, ...) {
        char text[300];
        va_list values;
        va_start(values, format);
        vsnprintf(text, sizeof text, format, values);
        va_end(values);
        return text;
    }
    // Both ends are included: -5 to 5 takes a remainder by 11 and adds it to -5. A high of low - 1
    // would divide by zero.
    int Between(int low, int high) { return low + int(random() % unsigned(high - low + 1)); }
    template <typename T>
    T Of(std::initializer_list<T> choices) {
        // The list must not be empty, since Between would then get 0 and -1.
        return choices.begin()[Between(0, int(choices.size()) - 1)];
    }

    std::mt19937 random;
    double height = 0, unit = 1;
};
