// The default transform controller of host nodes.
#include <cmath>
#include <memory>

#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/keyed_track.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/controllers/three_part_control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/cloning.h"

namespace {

constexpr Class_ID TRANSFORM_CLASS_ID(0x7461764F, 6);
// These indices must match the order of the parts in TransformKind, which is also the order in
// which GetValue applies them.
constexpr int POSITION = 0, ROTATION = 1, SCALE = 2;

// Built on first use, so it is ready when transformClass is initialised, and it stays put for the
// kind_ reference of each controller.
const ThreePartControl::Kind& TransformKind() {
    static const ThreePartControl::Kind kind{"Position/Rotation/Scale",
                                             SUPER_CLASS_TRANSFORM,
                                             TRANSFORM_CLASS_ID,
                                             {{{"Position", SUPER_CLASS_POSITION},
                                               {"Rotation", SUPER_CLASS_ROTATION},
                                               {"Scale", SUPER_CLASS_SCALE}}}};
    return kind;
}

// A turn and one factor for all axes, which every track can take over key by key.
bool IsSimilarity(const Matrix3& m) {
    Point3 x = m.Row(0), y = m.Row(1), z = m.Row(2);
    // The tolerance grows with the squared length, so size does not matter: rows of length 10 give
    // a square of 100 and allow 0.001.
    float square = Dot(x, x), tolerance = 1e-5f * square;
    // The last test wants a right-handed set of rows, which rejects mirrored matrices and, being
    // strict, an all-zero one.
    return std::abs(Dot(y, y) - square) <= tolerance && std::abs(Dot(z, z) - square) <= tolerance &&
           std::abs(Dot(x, y)) <= tolerance && std::abs(Dot(y, z)) <= tolerance &&
           std::abs(Dot(z, x)) <= tolerance && Dot(CrossProd(x, y), z) > 0;
}

// A quaternion and its negative are the same turn, hence the absolute value. With factors of 1 on
// all axes the scale axes have no effect and are not compared.
bool NearlyEqual(const ScaleValue& a, const ScaleValue& b) {
    Point3 difference = a.s - b.s;
    return Length(difference) < 1e-5f &&
           (std::abs(a.q % b.q) > 0.999999f || Length(b.s - Point3(1, 1, 1)) < 1e-5f);
}

// Applies its three parts to a parent matrix when read, and splits each edit into values for those
// parts when written. An empty slot is skipped both ways.
class TransformControl : public ThreePartControl {
  public:
    TransformControl() : ThreePartControl(TransformKind()) {}

    void GetValue(int t, void* value, Interval& valid, int method) override;
    void SetValue(int t, void* value, int commit, int method) override;
    int ParentChanged(int t, const Matrix3& oldParent, const Matrix3& newParent,
                      const Matrix3& node) override;

    Control* PositionPart() override { return parts_[POSITION]; }
    Control* RotationPart() override { return parts_[ROTATION]; }
    Control* ScalePart() override { return parts_[SCALE]; }
    bool SetPositionPart(Control* part) override { return AssignController(part, POSITION); }
    bool SetRotationPart(Control* part) override { return AssignController(part, ROTATION); }
    bool SetScalePart(Control* part) override { return AssignController(part, SCALE); }

    ReferenceTarget* Clone(RemapDir& remap) override {
        // The bare constructor leaves the slots empty, whereas CreateTransformControl would make
        // default parts only for CloneParts to replace them.
        auto* clone = new TransformControl;
        CloneParts(clone, remap);
        BaseClone(this, clone, remap);
        return clone;
    }

  private:
    // delta is in the parent's space; callers convert it first. The copy is needed because
    // SetValue takes a pointer to mutable data.
    void Move(int t, const Point3& delta, int commit) {
        Point3 change = delta;
        if (parts_[POSITION]) parts_[POSITION]->SetValue(t, &change, commit, METHOD_RELATIVE);
    }
    // turn acts in the node's own axes, before what is there.
    void Turn(int t, const Quat& turn, int commit) {
        AngAxis change;
        AngAxisFromQ(turn, change.angle, change.axis);
        if (parts_[ROTATION]) parts_[ROTATION]->SetValue(t, &change, commit, METHOD_RELATIVE);
    }
    // T must be the value type of that part, since it travels through a void pointer. The absolute
    // method asks for the part's own value instead of applying it to a matrix.
    template <class T>
    T Read(int part, int t) {
        T value;
        Interval valid = Interval::AllTime();
        if (parts_[part]) parts_[part]->GetValue(t, &value, valid, METHOD_ABSOLUTE);
        return value;
    }
    void SetLocal(int t, const Matrix3& local, int commit);
};

// value holds the parent's matrix on entry and the node's on return. Position goes first and scale
// last, so a point of the node is scaled, then turned, then moved, then taken through the parent.
void TransformControl::GetValue(int t, void* value, Interval& valid, int method) {
    if (!value) return;
    for (Control* part : parts_) {
        if (part) part->GetValue(t, value, valid, METHOD_RELATIVE);
    }
}

void TransformControl::SetLocal(int t, const Matrix3& local, int commit) {
    AffineParts parts;
    decomp_affine(local, &parts);
    // f carries the sign of the determinant, so a mirrored matrix ends up with negated factors: k
    // of (2, 2, 2) and f of -1 give (-2, -2, -2).
    ScaleValue scale(parts.k * parts.f, parts.u), old = Read<ScaleValue>(SCALE, t);
    if (NearlyEqual(scale, old)) scale = old;  // taking a matrix apart must not wear the scale away
    if (parts_[POSITION]) parts_[POSITION]->SetValue(t, &parts.t, commit, METHOD_ABSOLUTE);
    if (parts_[ROTATION]) parts_[ROTATION]->SetValue(t, &parts.q, commit, METHOD_ABSOLUTE);
    if (parts_[SCALE]) parts_[SCALE]->SetValue(t, &scale, commit, METHOD_ABSOLUTE);
}

// value must point to a PartTransformRecord, whatever method says. SET and MOVE finish early;
// turning and scaling may also have to move the node when the centre is not its own origin.
void TransformControl::SetValue(int t, void* value, int commit, int method) {
    if (!value) return;
    const auto& edit = *static_cast<const PartTransformRecord*>(value);
    // Takes world coordinates into the parent's space. With the parent at (10, 0, 0), a SET to
    // (12, 0, 0) stores the position (2, 0, 0).
    Matrix3 toParent = Inverse(edit.parent);
    if (edit.command == PartTransformRecord::SET) return SetLocal(t, edit.axis * toParent, commit);
    if (edit.command == PartTransformRecord::MOVE) {
        // The offset is given along the axes of edit.axis, so it goes to the world first and then
        // to the parent; as a vector it ignores both translations.
        return Move(t, TransformVector(TransformVector(edit.point, edit.axis), toParent), commit);
    }

    Interval valid = Interval::AllTime();
    Matrix3 world = edit.parent;
    // Read before any part changes, because the arm computed at the end needs the node's old
    // place.
    GetValue(t, &world, valid, METHOD_RELATIVE);
    Matrix3 change;  // in the world, about the centre
    if (edit.command == PartTransformRecord::ROTATE) {
        Quat turn = TransformQuat(edit.axis, edit.rotation);
        turn.MakeMatrix(change);
        Quat own(world);
        // This product followed by own equals own followed by turn, so a turn in the node's axes
        // has the wanted effect in the world.
        Turn(t, own * turn * Inverse(own), commit);
    } else if (edit.command == PartTransformRecord::SCALE) {
        Quat axes = Quat(edit.axis);
        ScaleValue(edit.point, axes).MakeMatrix(change);
        // Expresses the scaling axes in the node's own frame. When the two agree to within
        // rounding, the next line uses a fresh quaternion so that no stray axes enter the scale.
        Quat own = axes * Inverse(Quat(world));
        ScaleValue factors(edit.point, Length(Point3(own.x, own.y, own.z)) < 1e-5f ? Quat() : own);
        if (parts_[SCALE]) parts_[SCALE]->SetValue(t, &factors, commit, METHOD_RELATIVE);
    } else {
        return;
    }
    if (edit.localOrigin) return;
    Point3 arm = world.Translation() - edit.axis.Translation();
    // How far the node's origin travels about the centre. With the centre at 0, the node at (10,
    // 0, 0) and a scale of 2, the arm of 10 becomes 20 and the shift is 10.
    Point3 shift = TransformVector(arm, change) - arm;
    // The limit grows with the arm, so rounding alone does not touch the position: an arm of 9
    // ignores shifts up to 0.00001.
    if (Length(shift) > 1e-6f * (1 + Length(arm))) Move(t, TransformVector(shift, toParent), commit);
}

// The node keeps its place: everything it ever was below the old parent is told anew for the new one, with
// the two matrices of this time. Going back at the same time restores it. A part that cannot be told anew for
// all times keeps the place at this one.
int TransformControl::ParentChanged(int t, const Matrix3& oldParent, const Matrix3& newParent,
                                    const Matrix3& node) {
    AnimateScope animateOff(false);
    // Takes coordinates below the old parent to those below the new one. With parents at (10, 0,
    // 0) and (4, 0, 0), a position of (1, 0, 0) becomes (7, 0, 0) and stays at 11 in the world.
    const Matrix3 change = oldParent * Inverse(newParent);
    const bool similar = IsSimilarity(change);
    const Quat turn(change);
    // One row is enough because a similarity stretches all rows alike; factor and turn are used
    // only when similar holds.
    const float factor = Length(change.Row(0));

    // What rotation and scale at one time become. Stretches other than similar ones mix the two.
    auto changed = [&](const Quat& rotation, const ScaleValue& scale) {
        AffineParts parts;
        if (similar) {
            parts.q = rotation * turn;
            // A factor this close to 1 leaves the scale untouched, so repeated moves between
            // unscaled parents do not wear it.
            parts.k = std::abs(factor - 1) < 1e-6f ? scale.s : scale.s * factor;
            parts.u = scale.q;
            // A similarity never mirrors, and the sign of the old scale stays in k. parts.t is not
            // set in this branch; callers use only q, k, u and f.
            parts.f = 1;
            return parts;
        }
        Matrix3 stretch;
        scale.MakeMatrix(stretch);
        // Same order as in GetValue: scale, rotation, then the change of parent. The translation
        // is dropped because the position is handled on its own.
        Matrix3 linear = stretch * Matrix3(rotation) * change;
        linear.ClearTranslation();
        decomp_affine(linear, &parts);
        return parts;
    };

    if (auto* track = dynamic_cast<RewritableValue*>(parts_[POSITION])) {
        track->Rewrite(t,
                       [&](int, const KeyedValue& value) { return KeyedValue(value.As<Point3>() * change); });
    } else {
        Point3 old = Read<Point3>(POSITION, t);
        Move(t, old * change - old, 1);
    }

    // The scale is told anew last and still needs the rotation as it was.
    auto* rotation = dynamic_cast<RewritableValue*>(parts_[ROTATION]);
    // Taken before the rotation is rewritten; newScale falls back on it when there is no copy of
    // the track.
    const Quat oldRotation = Read<Quat>(ROTATION, t);
    DefaultRemapDir remap;
    // Under a similarity the new scale does not depend on the rotation, so no copy is made.
    // Otherwise the copy still answers the old rotation at each scale key.
    std::unique_ptr<ReferenceTarget> before(rotation && !similar ? parts_[ROTATION]->Clone(remap) : nullptr);
    if (rotation) {
        rotation->Rewrite(t, [&](int time, const KeyedValue& value) {
            // Works only while the scale track still holds its old values, which is why rotation
            // is rewritten before scale.
            return KeyedValue(changed(value.As<Quat>(), Read<ScaleValue>(SCALE, time)).q);
        });
    } else {
        // Turn puts its change before the present rotation, so new * Inverse(old) followed by old
        // leaves exactly the new one.
        Turn(t, changed(oldRotation, Read<ScaleValue>(SCALE, t)).q * Inverse(oldRotation), 1);
    }
    auto newScale = [&](int time, const ScaleValue& scale) {
        Quat then = oldRotation;
        Interval valid = Interval::AllTime();
        if (before) static_cast<Control*>(before.get())->GetValue(time, &then, valid, METHOD_ABSOLUTE);
        AffineParts parts = changed(then, scale);
        return ScaleValue(parts.k * parts.f, parts.u);
    };
    if (auto* track = dynamic_cast<RewritableValue*>(parts_[SCALE])) {
        track->Rewrite(t, [&](int time, const KeyedValue& value) {
            return KeyedValue(newScale(time, value.As<ScaleValue>()));
        });
    } else if (parts_[SCALE]) {
        ScaleValue scale = newScale(t, Read<ScaleValue>(SCALE, t));
        parts_[SCALE]->SetValue(t, &scale, 1, METHOD_ABSOLUTE);
    }
    return 1;
}

// Its constructor enters the class into the directory. The lambda is needed because a function
// returning Control* does not convert to Maker, which returns ReferenceTarget*.
HostClassDesc transformClass(
    TransformKind().name, SUPER_CLASS_TRANSFORM, TRANSFORM_CLASS_ID,
    []() -> ReferenceTarget* { return CreateTransformControl(); }, true);

}  // namespace

// Fills all three slots with new default parts, which the constructor alone does not do.
Control* CreateTransformControl() {
    auto* control = new TransformControl;
    control->RestoreReference(POSITION, CreateInterpPosition());
    control->RestoreReference(ROTATION, CreateInterpRotation());
    control->RestoreReference(SCALE, CreateInterpScale());
    return control;
}
