// The rig behind a value that a script hands over, and what may be done with it at the moment.
//
// Whoever changes a rig asks in this order: does the argument lead to a rig, does its mode allow it, may it
// be edited at all, is its base layer current. The first that fails decides which error the script sees, and
// a call that fails has changed nothing.
#pragma once

class Animatable;
class Control;
class INode;
class Value;

namespace kavel {

class IKavMaster12;
class IKavMasterInternal;

// The rig that a scene object belongs to; null belongs to none.
IKavMaster12& FindRig(Animatable* object);

class ScriptRig {
  public:
    explicit ScriptRig(Control* controller);

    static ScriptRig OfController(Value* argument);
    static ScriptRig OfNode(Value* argument);
    static ScriptRig OfNodeOrController(Value* argument);

    Control* controller = nullptr;
    INode* node = nullptr;  // that the script gave, null when it gave a controller
    IKavMaster12* operator->() const { return master; }
    IKavMaster12& operator*() const { return *master; }

    void RefuseInModes(int modes) const;  // any ModeBit of these
    void RefuseWhileKeysRest() const;     // in footstep mode, and while a motion flow moves the rig
    void RefuseHiddenFootsteps() const;   // a motion flow or a mix moves the rig, and its own footsteps rest
    void RequireMode(int mode) const;
    IKavMasterInternal& Internal() const;
    void RefuseWhenLocked() const;
    void RefuseOnUpperLayer() const;
    bool TellWithoutSelection() const;  // for what works on selected parts: there are none

  private:
    IKavMaster12* master = nullptr;
};

}  // namespace kavel
