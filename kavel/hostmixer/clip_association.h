// A group of host objects in the scene, with the mixer that moves them. Its nodes are known by their position
// in the group.
#pragma once

#include "kavel/hostmixer/master_clip.h"
#include "kavel/hostmixer/tavo_mixer.h"
#include "platform/host/scene/references.h"

class IParamBlock2;

namespace kavel {

class TavoMotionClipMaster;

constexpr Class_ID CLIP_ASSOCIATION_CLASS_ID(0x71313526, 0x28696F6A);

class ClipAssociation : public ReferenceTarget {
  public:
    explicit ClipAssociation(TavoMotionClipMaster* owner = nullptr);  // without one a scene is being loaded
    ~ClipAssociation() override { DeleteAllRefsFromMe(); }

    MasterTavoClip* GetMasterTavoClip() const;
    void CreateMasterTavoClip();

    int NumNodes() const;
    void GetNodes(INodeTab& nodes) const;  // null for one that was deleted
    INode* GetNode(int i) const;
    int IndexOfNode(INode* node) const;  // -1: none of the group
    void ReplaceNodes(const INodeTab& nodes);

    const std::string& GetMixerName() const;
    void SetMixerName(const std::string& name);
    void PutNameUndo();  // into the open hold

    // Clips that were read wait for their sources until the master has found its slaves.
    struct PendingSource {
        int clip;  // by id
        AssetUser animationFile, mapFile;
        Interval span = {};  // see MasterTavoClip::AddClip
    };
    void ResolvePendingSources();

    void LinkAfterLoad(TavoMotionClipMaster& holder);
    void ShowPresentNodes();  // one was deleted, or came back

    unsigned SuperClassID() override;
    Class_ID ClassID() override { return CLIP_ASSOCIATION_CLASS_ID; }
    void GetClassName(CStr& name) override;
    int ParamBlockCount() override { return 1; }
    IParamBlock2* ParamBlockAt(int i) override { return i == 0 ? pblock : nullptr; }
    IParamBlock2* ParamBlockById(int id) override { return id == 0 ? pblock : nullptr; }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

    TavoMotionClipMaster* owner;
    TavoMixer mixer;
    std::vector<PendingSource> pendingSources;

  private:
    IParamBlock2* Block();  // made when it is missing
    void RemoveWhenEmpty();

    IParamBlock2* pblock = nullptr;
};

}  // namespace kavel
