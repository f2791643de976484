// All mixers of host objects that a scene has. Their holder hangs in the host's track view, with which it is
// saved.
#pragma once

#include <string>
#include <vector>

#include "kavel/hostmixer/clip_association.h"
#include "platform/host/controllers/control.h"

struct NotifyRecord;

namespace kavel {

constexpr Class_ID TAVO_MOTION_CLIP_MASTER_CLASS_ID(0x57A52B8C, 0x30935AFC);

class TavoMotionClipMaster : public Control {
  public:
    TavoMotionClipMaster();
    ~TavoMotionClipMaster() override;

    int NumClipAssociations() const;
    ClipAssociation* GetClipAssociation(int i) const;
    template <class Action>
    void ForEach(Action action) const {
        for (int i = 0; i < NumClipAssociations(); ++i)
            if (ClipAssociation* association = GetClipAssociation(i)) action(*association);
    }
    ClipAssociation* FindByName(const std::string& name) const;  // exactly that name
    ClipAssociation* FindByNode(INode* node) const;

    // Puts slaves into the tracks of the nodes, or into just the tracks given.
    ClipAssociation& CreateClipAssociation(const std::string& name, const INodeTab& nodes);
    ClipAssociation& CreateClipAssociationFromTracks(const std::string& name,
                                                     const Tab<NodeAndAnims*>& tracks);

    // bake: the tracks get the mix as keys, else the controllers that they had. Mode 1 leaves the tracks
    // alone.
    void DeleteClipAssociation(int i, bool bake, int mode);
    void DeleteAllClipAssociations(bool bake, int mode);
    void RemoveClipAssociation(ClipAssociation& association, bool bake);
    void SetListed(ClipAssociation& association, bool isListed);  // its tracks stay as they are

    // Those that are selected in the mixer editor, to before the i-th, or to the end with -1. What was the
    // last of them is the first then.
    void MoveSelectedAssociations(int i);

    unsigned SuperClassID() override { return SUPER_CLASS_NO_VALUE; }
    Class_ID ClassID() override { return TAVO_MOTION_CLIP_MASTER_CLASS_ID; }
    void GetClassName(CStr& name) override;
    int ParamBlockCount() override { return 1; }
    IParamBlock2* ParamBlockAt(int i) override { return i == 0 ? pblock : nullptr; }
    IParamBlock2* ParamBlockById(int id) override { return id == 0 ? pblock : nullptr; }
    int NumRefs() override { return 1 + int(heldAssociations.size()); }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NumSubs() override { return 1; }
    Animatable* SubAnim(int i) override;
    CStr SubAnimName(int i) override;
    int SubAnimReference(int) override { return -1; }
    ReferenceTarget* Clone(RemapDir& remap) override;
    void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) override;
    IOResult Load(ILoad* load) override;

    bool suspendSlaveRepair = false;  // while the host copies nodes

  private:
    static void OnNotification(void* holder, NotifyRecord* record);
    IParamBlock2* Block();
    ClipAssociation& Create(const std::string& name, const INodeTab& nodes,
                            const std::vector<TrackKey>& tracks);
    // The host loads the table of a merged scene into this object.
    void HoldAssociationsForMerge();
    void RestoreAssociationsAfterMerge();

    IParamBlock2* pblock = nullptr;
    std::vector<ClipAssociation*> heldAssociations;
};

// That of the present scene. The second form makes it when there is none.
TavoMotionClipMaster* FindTavoMotionClipMaster();
TavoMotionClipMaster* GetTavoMotionClipMaster();
void EnsureTavoMotionClipMaster();  // and that the scene saves it

// Other objects in a mixer. Those that leave it keep the mix as keys, or get back what they had. Can't be
// undone.
void RebuildHostMixerNodes(ClipAssociation& association, const std::string& name, const INodeTab& nodes,
                           bool bake);

// The tracks of these nodes get what their mixers play as keys. The mixers keep the nodes.
void BakeMixedTracks(const std::vector<INode*>& nodes);

// Mixed objects go on in their mix. What another node does takes the place of their own animation, which they
// have again when they leave the mixer.
bool IsMixed(INode* node);
void TakeAnimBelowMix(INode& from, INode& mixed);

void EnumerateHostClipFiles(AssetEnumCallback& callback, unsigned flags);  // that clips of host objects play

}  // namespace kavel
