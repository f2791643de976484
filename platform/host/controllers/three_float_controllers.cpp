// Position and rotation made of three float tracks.
#include "platform/host/base/euler.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/three_part_control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"

namespace {

constexpr Class_ID POSITION_XYZ_CLASS_ID(0x2022, 0), EULER_XYZ_CLASS_ID(0x2018, 0);
constexpr uint16_t ORDER_CHUNK = 1;
constexpr int EULER_ORDERS = 6;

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

class ThreeFloatControl : public ThreePartControl {
  public:
    using ThreePartControl::ThreePartControl;

  protected:
    Point3 Read(int t, Interval& valid) {
        Point3 value;
        for (int i = 0; i < 3; ++i) {
            if (parts_[i]) parts_[i]->GetValue(t, &value[i], valid, METHOD_ABSOLUTE);
        }
        return value;
    }
    void Write(int t, Point3 value, int commit, int method) {
        for (int i = 0; i < 3; ++i) {
            if (parts_[i]) parts_[i]->SetValue(t, &value[i], commit, method);
        }
    }
};

class PositionXYZ : public ThreeFloatControl {
  public:
    PositionXYZ() : ThreeFloatControl(PositionKind()) {}

    void GetValue(int t, void* value, Interval& valid, int method) override {
        if (!value) return;
        Point3 own = Read(t, valid);
        if (method == METHOD_ABSOLUTE) {
            *static_cast<Point3*>(value) = own;
        } else if (own != Point3()) {
            auto& place = *static_cast<Matrix3*>(value);
            place.SetTranslation(own * place);
        }
    }
    void SetValue(int t, void* value, int commit, int method) override {
        if (value) Write(t, *static_cast<Point3*>(value), commit, method);
    }
    ReferenceTarget* Clone(RemapDir& remap) override {
        auto* clone = new PositionXYZ;
        CloneParts(clone, remap);
        BaseClone(this, clone, remap);
        return clone;
    }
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
        Point3 angles = Read(t, valid);
        Quat wanted;
        if (method == METHOD_ABSOLUTE) {
            wanted = *static_cast<Quat*>(value);
        } else {
            const auto& turn = *static_cast<AngAxis*>(value);
            wanted = QFromAngAxis(turn.angle, turn.axis) * Rotation(angles);
        }
        float nearest[3] = {angles.x, angles.y, angles.z};
        ContinuousQuatToEuler(wanted, nearest, order_);
        Write(t, Point3(nearest[0], nearest[1], nearest[2]), commit, METHOD_ABSOLUTE);
    }

    ReferenceTarget* Clone(RemapDir& remap) override {
        auto* clone = new EulerXYZ;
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
            if (load->ChunkId() == ORDER_CHUNK && load->Read(order) == IO_OK) SetEulerOrder(order);
            load->LeaveChunk();
        }
        return result == IO_END ? IO_OK : result;
    }

  private:
    Quat Rotation(const Point3& angles) const {
        float slots[3] = {angles.x, angles.y, angles.z};
        Matrix3 rotation;
        EulerToMatrix(slots, rotation, order_);
        return Quat(rotation);
    }

    int order_ = 0;
};

template <class T>
Control* WithTracks() {
    auto* control = new T;
    for (int i = 0; i < 3; ++i) control->RestoreReference(i, CreateInterpFloat());
    return control;
}

HostClassDesc positionClass(PositionKind().name, SUPER_CLASS_POSITION, POSITION_XYZ_CLASS_ID,
                            []() -> ReferenceTarget* { return CreatePositionXYZ(); }, true);
HostClassDesc eulerClass(EulerKind().name, SUPER_CLASS_ROTATION, EULER_XYZ_CLASS_ID,
                         []() -> ReferenceTarget* { return CreateEulerXYZ(); }, true);

}  // namespace

Control* CreatePositionXYZ() { return WithTracks<PositionXYZ>(); }
Control* CreateEulerXYZ() { return WithTracks<EulerXYZ>(); }
