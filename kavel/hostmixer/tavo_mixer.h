// The mix of a group of host objects.
#pragma once

#include "kavel/mixer/mixer.h"

namespace kavel {

class ClipAssociation;
class MasterTavoClip;

class TavoMixer : public BaseMixer {
  public:
    explicit TavoMixer(ClipAssociation* owner = nullptr) : owner(owner) {}

    MasterTavoClip* Master() const;

    void SaveScene(ISave& save);
    IOResult LoadScene(ILoad& load);

    void SetDirty(bool on) override;
    bool EditTrackgroupFilter(MXtrackgroup& trackgroup) override;
    void AwaitSource(int clip, const AssetUser& file, const AssetUser& mapFile) override;
    void ResolveSources() override;
    void FindObjectsByName(const std::vector<std::string>& names) override;
    int IsMixdownMode() override { return 0; }
    void SetRawMixMode() override {}
    void SetMixdownMode() override {}
    int Mixdown(int, int, int, int, float) override { return 0; }
    void CopyClipSourceToKavel(IMXclip*) override {}
    void CopyMixdownToKavel() override {}
    void AddKavelToMixerDisplay() override {}
    void RemoveKavelFromMixerDisplay() override {}
    int IsTavoMixer() override { return 1; }
    void SetNodes(INodeTab& nodes, int flag) override;  // answers those that there are then
    void GetNodes(INodeTab& nodes) override;
    const char* GetName() override;
    int SetName(const char* name) override;  // refuses that of another mixer

    ClipAssociation* const owner;  // null for copies that undo keeps
};

}  // namespace kavel
