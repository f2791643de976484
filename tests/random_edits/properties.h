// All that scripts can read of a rig, its flow and its mix, one line each: whatever can be edited comes back
// with undo, redo and files, also what no other rule looks at.
#pragma once

#include <cstdlib>
#include <map>
#include <regex>
#include <string>

#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/script/generics.h"
#include "platform/host/script/parser.h"

using Properties = std::map<std::string, std::string>;

// What belongs to the panel, to windows or to all rigs, or ends when the scene is closed.
inline bool BelongsToNoRig(const std::string& property) {
    static const std::regex others(
        "selected|selSnippets|trackSelection|osObject|disp.*|active|visible.*|footstepMode|keyHighlight|"
        "enableSubAnims|manipSubAnims|inPlace.*Mode|moveAllMode|lockCom|showKavelInTrackBar|"
        "showAllTracksInTV|fs.*|adaptLock.*|edgeSel|.*LinksMode|twistIndMode|smoothTwistMode|rubberBandMode|"
        "scaleStrideMode|bufferMode|freeFormMode|bodyType|talentFigMode");
    return std::regex_match(property, others);
}

inline void ReadProperties(Value* value, const std::string& path, Properties& read) {
    const auto readEach = [&](const char* count, Value* (TSKavelRootClass::*get)(Value**, int)) {
        const auto number = read.find(path + "." + count);
        for (int i = 1; number != read.end() && i <= std::atoi(number->second.c_str()); ++i) {
            Value* index = new Integer(i);
            ReadProperties((static_cast<TSKavelRootClass*>(value)->*get)(&index, 1),
                           path + " " + std::to_string(i), read);
        }
    };
    if (auto* array = dynamic_cast<Array*>(value)) {
        for (int i = 0; i < array->count(); ++i)
            ReadProperties(array->at(i), path + " " + std::to_string(i + 1), read);
        return;
    }
    char number[40];
    snprintf(number, sizeof number, "%.4g", dynamic_cast<Float*>(value) ? value->as_float() : 0);
    read[path] = dynamic_cast<Float*>(value) ? number : printed(value);
    if (!dynamic_cast<TSKavelRootClass*>(value) && !dynamic_cast<TAVOControl*>(value)) return;
    const auto* names = static_cast<Array*>(value->getPropNames(nullptr, 0));
    for (int i = 0; i < names->count(); ++i) {
        Value* name = names->at(i);
        const std::string text = name->as_text();
        if (text.ends_with("Snippet"))  // clips lead to each other
            read[path + "." + text] = printed(value->get_property(&name, 1));
        else if (!BelongsToNoRig(text))
            ReadProperties(value->get_property(&name, 1), path + "." + text, read);
    }
    readEach("numTrackgroups", &TSKavelRootClass::getTrackgroup);
    readEach("numTracks", &TSKavelRootClass::getTrack);
    readEach("numClips", &TSKavelRootClass::getClip);
}

inline std::string ListProperties(kavel::KavMaster& rig) {
    Properties read;
    if (INode* centre = rig.GetNode(kavel::part::Horizontal, 0))
        ReadProperties(TAVOControl::intern(centre->Controller()), "", read);
    std::string text;
    // Scripts without clips are dropped when a scene is opened. A new figure counts when figure mode ends.
    const bool hasClips = rig.sources.moflow->NumSnippets() > 0, isShaped = rig.records.record->figureMode;
    for (const auto& [name, value] : read) {
        const bool isOpen = (!hasClips && name.find("cript") != std::string::npos) ||
                            (isShaped && (name == ".gravAccel" || name == ".mixer.mixType"));
        if (!isOpen) text += "\n" + name + " " + value;
    }
    return text;
}
