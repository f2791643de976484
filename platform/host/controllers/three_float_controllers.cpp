// Position and rotation made of three float tracks.
#include <map>

#include "platform/host/base/euler.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/keyed_track.h"
#include "platform/host/controllers/three_part_control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"

namespace {

constexpr Class_ID POSITION_XYZ_CLASS_ID(0x2022, 0), EULER_XYZ_CLASS_ID(0x2018, 0);
constexpr uint16_t ORDER_CHUNK = 1;
constexpr int EULER_ORDERS = 6;

// Built on the first call, so it is ready whenever start-up code asks, such as the class
// descriptor below. Controls of this kind can refer to it for the whole run.
const ThreePartControl::Kind& PositionKind() {
    static const ThreePartControl::Kind kind{"Position XYZ",
                                             SUPER_CLASS_POSITION,
                                             POSITION_XYZ_CLASS_ID,
                                             {{{"X Position", SUPER_CLASS_FLOAT},
                                               {"Y Position", SUPER_CLASS_FLOAT},
                                               {"Z Position", SUPER_CLASS_FLOAT}}}};
    return kind;
}

const ThreePartControl::Kind& EulerKind() {
    static const ThreePartControl::Kind kind{"Euler XYZ",
                                             SUPER_CLASS_ROTATION,
                                             EULER_XYZ_CLASS_ID,
                                             {{{"X Rotation", SUPER_CLASS_FLOAT},
                                               {"Y Rotation", SUPER_CLASS_FLOAT},
                                               {"Z Rotation", SUPER_CLASS_FLOAT}}}};
    return kind;
}

// Reads and writes the three float tracks as one Point3. A derived class says how these numbers
// and the whole value turn into each other, and Rewrite needs no more than that to work for
// positions and rotations alike.
class ThreeFloatControl : public ThreePartControl, public RewritableValue {
  public:
    using ThreePartControl::ThreePartControl;

    void Rewrite(int t, const Change& change) override;

  protected:
    virtual KeyedValue ValueOf(const Point3& numbers) = 0;
    virtual Point3 NumbersOf(const KeyedValue& value,
                             const Point3& near) = 0;  // of all that fit, the nearest

    Point3 Read(int t, Interval& valid) {
        Point3 value;
        for (int i = 0; i < 3; ++i) {
            // A missing part leaves its component at the default. The same valid goes through all
            // three, so that it can cover what each of them reports.
            if (parts_[i]) parts_[i]->GetValue(t, &value[i], valid, METHOD_ABSOLUTE);
        }
        return value;
    }
    // Taken by value: the parts get pointers into this copy, not into the caller's data.
    void Write(int t, Point3 value, int commit, int method) {
        for (int i = 0; i < 3; ++i) {
            if (parts_[i]) parts_[i]->SetValue(t, &value[i], commit, method);
        }
    }
};

// The whole value is told anew wherever one of the three has a key.
void ThreeFloatControl::Rewrite(int t, const Change& change) {
    // The map sorts the times and merges equal ones: keys at 0 and 10 in X and at 10 and 20 in Y
    // give 0, 10, 20. Time t is in it from the start, so a control without keys still gets one
    // value.
    std::map<int, Point3> numbers{{t, Point3()}};
    for (Control* part : parts_) {
        for (int i = 0; part && i < part->NumKeys(); ++i) numbers[part->GetKeyTime(i)] = Point3();
    }
    bool first = true;
    Point3 lastOld, lastNew;
    // All old values are read in this loop before a track is written in the next; otherwise later
    // times would be read from tracks already half changed.
    for (auto& [time, result] : numbers) {
        Interval valid = Interval::AllTime();
        Point3 old = Read(time, valid);
        // After the first time, the guess is the last result plus the step the old numbers made,
        // which keeps full turns. In degrees: old 350 to 370 with a last result of 80 gives a
        // guess of 100, so 100 is preferred to 460, though both are the same angle.
        result = NumbersOf(change(time, ValueOf(old)), first ? old : lastNew + (old - lastOld));
        first = false;
        lastOld = old;
        lastNew = result;
    }
    for (int i = 0; i < 3; ++i) {
        if (auto* track = dynamic_cast<KeyedTrack*>(parts_[i])) {
            // Takes the numbers worked out above and ignores the track's own value. The map holds
            // t and the key times of all parts; for another time operator[] would insert a
            // default.
            track->Rewrite(t, [&](int time, const KeyedValue&) { return KeyedValue(numbers[time][i]); });
        } else if (parts_[i]) {
            // A part that isn't a KeyedTrack just gets the value at t.
            parts_[i]->SetValue(t, &numbers[t][i], 1, METHOD_ABSOLUTE);
        }
    }
}

class PositionXYZ : public ThreeFloatControl {
  public:
    PositionXYZ() : ThreeFloatControl(PositionKind()) {}

    void RescaleWorldUnits(float factor) override {
        Rewrite(0,
                [factor](int, const KeyedValue& value) { return KeyedValue(value.As<Point3>() * factor); });
    }

    void GetValue(int t, void* value, Interval& valid, int method) override {
        if (!value) return;
        Point3 own = Read(t, valid);
        if (method == METHOD_ABSOLUTE) {
            *static_cast<Point3*>(value) = own;
        } else if (own != Point3()) {
            auto& place = *static_cast<Matrix3*>(value);
            // The offset is taken in the frame of place: with no turn and a translation of (10, 0,
            // 0), an offset of (0, 5, 0) gives (10, 5, 0). The axes of place stay as they are.
            place.SetTranslation(own * place);
        }
    }
    void SetValue(int t, void* value, int commit, int method) override {
        // The method is passed down, so a relative move is left to each float track.
        if (value) Write(t, *static_cast<Point3*>(value), commit, method);
    }
    ReferenceTarget* Clone(RemapDir& remap) override {
        // Made bare, not by CreatePositionXYZ, which would fill it with new tracks; CloneParts
        // supplies the parts.
        auto* clone = new PositionXYZ;
        CloneParts(clone, remap);
        BaseClone(this, clone, remap);
        return clone;
    }

  protected:
    KeyedValue ValueOf(const Point3& numbers) override { return KeyedValue(numbers); }
    // Only one set of numbers fits a position, so the guess isn't needed.
    Point3 NumbersOf(const KeyedValue& value, const Point3&) override { return value.As<Point3>(); }
};

class EulerXYZ : public ThreeFloatControl, public IEulerControl {
  public:
    EulerXYZ() : ThreeFloatControl(EulerKind()) {}

    void* GetInterface(unsigned long id) override {
        return id == INTERFACE_EULER ? static_cast<IEulerControl*>(this) : Control::GetInterface(id);
    }
    using Control::GetInterface;
    int EulerOrder() override { return order_; }
    void SetEulerOrder(int order) override {
        // Other numbers leave the order as it was. The tracks aren't converted: the same three
        // angles are simply read in the new order from now on.
        if (order >= 0 && order < EULER_ORDERS) order_ = order;
    }
    void RescaleWorldUnits(float) override {}  // angles

    void GetValue(int t, void* value, Interval& valid, int method) override {
        if (!value) return;
        Quat own = Rotation(Read(t, valid));
        if (method == METHOD_ABSOLUTE) {
            *static_cast<Quat*>(value) = own;
        } else {
            PreRotateMatrix(*static_cast<Matrix3*>(value), own);
        }
    }
    void SetValue(int t, void* value, int commit, int method) override {
        if (!value) return;
        Interval valid = Interval::AllTime();
        // Needed for both methods: as the rotation that a relative turn starts from, and as the
        // guess for the new angles.
        Point3 angles = Read(t, valid);
        Quat wanted;
        if (method == METHOD_ABSOLUTE) {
            wanted = *static_cast<Quat*>(value);
        } else {
            // A relative value is an angle and axis, not a Quat. The turn is multiplied on the
            // left of the present rotation.
            const auto& turn = *static_cast<AngAxis*>(value);
            wanted = QFromAngAxis(turn.angle, turn.axis) * Rotation(angles);
        }
        // Absolute even for a relative call, since wanted already contains the turn; passing the
        // method on would add it again.
        Write(t, NumbersOf(KeyedValue(wanted), angles), commit, METHOD_ABSOLUTE);
    }

    ReferenceTarget* Clone(RemapDir& remap) override {
        auto* clone = new EulerXYZ;
        // The order isn't held in the tracks. Without this line the copied angles would be read in
        // order 0.
        clone->order_ = order_;
        CloneParts(clone, remap);
        BaseClone(this, clone, remap);
        return clone;
    }
    IOResult Save(ISave* save) override {
        save->StartChunk(ORDER_CHUNK);
        save->Write<int32_t>(order_);
        save->FinishChunk();
        return IO_OK;
    }
    IOResult Load(ILoad* load) override {
        IOResult result;
        while ((result = load->NextChunk()) == IO_OK) {
            int32_t order = 0;
            // Goes through the setter, so a stored number outside 0 to 5 is ignored.
            if (load->ChunkId() == ORDER_CHUNK && load->Read(order) == IO_OK) SetEulerOrder(order);
            load->LeaveChunk();
        }
        return result == IO_END ? IO_OK : result;
    }

  protected:
    KeyedValue ValueOf(const Point3& numbers) override { return KeyedValue(Rotation(numbers)); }
    Point3 NumbersOf(const KeyedValue& value, const Point3& near) override {
        // Serves as input and output: it carries the guess in, and the angles for the same
        // rotation come back in it.
        float angles[3] = {near.x, near.y, near.z};
        ContinuousQuatToEuler(value.As<Quat>(), angles, order_);
        return Point3(angles[0], angles[1], angles[2]);
    }

  private:
    Quat Rotation(const Point3& angles) const {
        float slots[3] = {angles.x, angles.y, angles.z};
        Matrix3 rotation;
        // Must use the same order as the conversion in NumbersOf, or angles written by SetValue
        // would read back as another rotation.
        EulerToMatrix(slots, rotation, order_);
        return Quat(rotation);
    }

    int order_ = 0;
};

template <class T>
Control* WithTracks() {
    auto* control = new T;
    // Gives a newly created control its three tracks; without them Read would return defaults and
    // Write would do nothing.
    for (int i = 0; i < 3; ++i) control->RestoreReference(i, CreateInterpFloat());
    return control;
}

HostClassDesc positionClass(
    PositionKind().name, SUPER_CLASS_POSITION, POSITION_XYZ_CLASS_ID,
    []() -> ReferenceTarget* { return CreatePositionXYZ(); }, true);
HostClassDesc eulerClass(
    EulerKind().name, SUPER_CLASS_ROTATION, EULER_XYZ_CLASS_ID,
    []() -> ReferenceTarget* { return CreateEulerXYZ(); }, true);

}  // namespace

Control* CreatePositionXYZ() {
    return WithTracks<PositionXYZ>();
}
Control* CreateEulerXYZ() {
    return WithTracks<EulerXYZ>();
}
