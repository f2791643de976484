/*
 * Answers each call with a neutral result after passing the function's name to Unbuilt. Where that
 * call returns, the caller gets null, zero, false or an empty value, and the arguments are neither
 * read nor changed. No state is kept here, so the order of the calls does not matter.
 */
#include "platform/host/files/anim_files.h"
#include "platform/host/files/scene_file.h"
#include "platform/windows/unbuilt.h"

// The result is null for every node, so a caller has to test it before use.
XRefRecord* IXRefManager::Record(INode*) {
    Unbuilt("IXRefManager::Record");
    return nullptr;
}

Tab<NodeAndAnims*> IAnimationFiles::Tracks(const Tab<INode*>&, bool, bool, bool) {
    Unbuilt("IAnimationFiles::Tracks");
    return {};
}

void IAnimationFiles::FreeTracks(Tab<NodeAndAnims*>& tracks) {
    Unbuilt("IAnimationFiles::FreeTracks");
}

void IAnimationFiles::SetBusy(int) {
    Unbuilt("IAnimationFiles::SetBusy");
}

// Answers false without writing to the choice, so whatever the caller had in it remains.
bool IAnimationFiles::ChooseFiles(AnimationFileChoice&) {
    Unbuilt("IAnimationFiles::ChooseFiles");
    return false;
}

const char* IAnimationFiles::Pattern() {
    Unbuilt("IAnimationFiles::Pattern");
    return "";
}

const char* IAnimationFiles::AnimationExtension() {
    Unbuilt("IAnimationFiles::AnimationExtension");
    return "";
}

const char* IAnimationFiles::MapExtension() {
    Unbuilt("IAnimationFiles::MapExtension");
    return "";
}

std::string IAnimationFiles::AnimationFolder() {
    Unbuilt("IAnimationFiles::AnimationFolder");
    return "";
}

bool IAnimationFiles::Save(const char*, const Tab<INode*>&) {
    Unbuilt("IAnimationFiles::Save");
    return false;
}

int IAnimationFiles::Load(const char*, const Tab<INode*>&, int, int, bool, const char*) {
    Unbuilt("IAnimationFiles::Load");
    return 0;
}

// The empty list holds no char pointers, so the caller gets nothing to free.
std::vector<std::pair<char*, char*>> IAnimationFiles::NodeNames(const char*) {
    Unbuilt("IAnimationFiles::NodeNames");
    return {};
}

bool IAnimationFiles::WriteMap(const Tab<INode*>&, const char*) {
    Unbuilt("IAnimationFiles::WriteMap");
    return false;
}

bool IAnimationFiles::CopyMap(const char*, const char*, const std::vector<std::string>&,
                              const std::vector<std::string>&, bool) {
    Unbuilt("IAnimationFiles::CopyMap");
    return false;
}

void IAnimationFiles::MapWritten(const char*) {
    Unbuilt("IAnimationFiles::MapWritten");
}
