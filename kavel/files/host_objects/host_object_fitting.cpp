#include "kavel/files/host_objects/host_object_fitting.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/host_objects/host_object_samples.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr float kSmallest = 0.0001f;

// No motion grows by nothing, or without limit.
float Ratio(float now, float before) {
    const float ratio = std::fabs(before) < kSmallest ? 1 : now / before;
    return std::isfinite(ratio) && std::fabs(ratio) >= kSmallest ? ratio : 1;
}

int Start() {
    return GetCOREInterface()->GetAnimStart();
}

// Tracks that the user has locked against keys take them while this lives.
class KeyableTracks {
  public:
    explicit KeyableTracks(INode& node) {
        struct Search : AnimEnum {
            explicit Search(std::vector<IKeyControl*>& locked) : locked(locked) {}
            int proc(Animatable* item, Animatable*, int) override {
                auto* track = static_cast<IKeyControl*>(item->GetInterface(INTERFACE_KEYS));
                if (track && track->TrackFlags() & IKeyControl::TRACK_NOT_KEYABLE) locked.push_back(track);
                return 1;
            }
            std::vector<IKeyControl*>& locked;
        } search(locked);
        if (node.Controller()) node.Controller()->EnumAnimTree(&search, &node, 0);
        for (IKeyControl* track : locked) track->TrackFlags() &= ~IKeyControl::TRACK_NOT_KEYABLE;
    }
    ~KeyableTracks() {
        for (IKeyControl* track : locked) track->TrackFlags() |= IKeyControl::TRACK_NOT_KEYABLE;
    }
    KeyableTracks(const KeyableTracks&) = delete;
    KeyableTracks& operator=(const KeyableTracks&) = delete;

  private:
    std::vector<IKeyControl*> locked;
};

void Turn(INode& node, int t, const Quat& turn) {
    PartTransformRecord edit;
    edit.command = PartTransformRecord::ROTATE;
    edit.parent = node.ParentMatrix(t);
    edit.rotation = turn;
    AngAxisFromQ(turn, edit.angleAxis.angle, edit.angleAxis.axis);
    edit.localOrigin = 1;
    node.Controller()->SetValue(t, &edit, 1, METHOD_RELATIVE);
}

// Only tracks whose value is another one get a key.
void Place(INode& node, int t, const Matrix3& place, const Point3& scale) {
    if (!node.Controller()) return;
    const Quat turn = Inverse(Quat(node.WorldMatrix(t))) * Quat(place);
    if (Length(Point3(turn.x, turn.y, turn.z)) > kSmallest) Turn(node, t, turn);
    const Matrix3 now = node.WorldMatrix(t);
    Point3 factors;
    bool isScaled = false;
    for (int i = 0; i < 3; ++i) {
        factors[i] = Ratio(scale[i], Length(now.Row(i)));
        isScaled |= std::fabs(factors[i] - 1) > kSmallest;
    }
    if (isScaled) node.Scale(t, now, factors);
    const Point3 way = place.Translation() - node.WorldMatrix(t).Translation();
    if (Length(way) > kSmallest) node.Move(t, Matrix3(), way);
}

Point3 ScaleAt(INode& node, int t) {
    const Matrix3 place = node.WorldMatrix(t);
    return {Length(place.Row(0)), Length(place.Row(1)), Length(place.Row(2))};
}

// One place is no motion: the whole track moves there.
void PlaceAll(INode& node, const std::vector<HostObjectSample>& places, float growth) {
    const KeyableTracks keyable(node);
    const AnimateScope keys(places.size() > 1);
    std::vector<Point3> scales;  // as they were: each key changes what lies between
    for (const HostObjectSample& sample : places) scales.push_back(ScaleAt(node, sample.time) * growth);
    for (std::size_t i = 0; i < places.size(); ++i) Place(node, places[i].time, places[i].place, scales[i]);
}

Matrix3 Unscaled(Matrix3 matrix) {
    matrix.NoScale();
    return matrix;
}

Matrix3 Grown(Matrix3 matrix, float growth) {
    matrix.SetTranslation(matrix.Translation() * growth);
    return matrix;
}

// The link that stands for the one that carried an object: that one again, or one at the same place along a
// chain that has another number of links now.
struct CarryingLink {
    int link;
    bool isAnother = false;
};
CarryingLink FindCarryingLink(KavMaster& master, const HostObjectRecord& record) {
    const int former = record.partLinkCount;
    const int links = record.dummyFlag || former <= 0 ? former : CountCarryingLinks(master, record.part);
    if (links == former || links <= 0) return {record.link};
    if (IsDigitPartId(record.part)) return {0, true};
    if (IsLegGroupPartId(record.part)) {  // without its horse link, or with a new one
        if (record.link == former - 1) return {links - 1};
        const int link = std::min(record.link, links - 2);
        return {link, link != record.link};
    }
    const float share = float(links) / float(former);
    return {int(std::clamp(share * float(record.link), 0.0f, float(links - 1))), true};
}

// Samples, or the one place that older files have.
std::vector<HostObjectSample> PlacesOf(const HostObjectRecord& record) {
    if (!record.samples.empty()) return record.samples;
    return {{Start(), Unscaled(record.startOffset)}};
}

// What lies between two of the points; before the first and behind the last one these.
Point3 Between(const std::map<int, Point3>& points, int t) {
    const auto next = points.lower_bound(t);
    if (next == points.begin()) return next->second;
    const auto before = std::prev(next);
    if (next == points.end()) return before->second;
    return before->second +
           (next->second - before->second) * (float(t - before->first) / float(next->first - before->first));
}

bool IsHeldAt(const HostObjectAnims::Hold& hold, int t) {
    return hold.from <= t && (t <= hold.to || hold.from == hold.to);
}

// The nearest one. Null: the limb holds the object at none of them.
const HostObjectSample* FindHeld(const std::vector<HostObjectSample>& samples,
                                 const HostObjectAnims::Hold& hold, int t) {
    const HostObjectSample* nearest = nullptr;
    for (const HostObjectSample& sample : samples)
        if (IsHeldAt(hold, sample.time) &&
            (!nearest || std::abs(sample.time - t) < std::abs(nearest->time - t)))
            nearest = &sample;
    return nearest;
}

// How an object is fitted to a rig of another size: how much it grows itself, and the way that it goes.
struct Fit {
    float growth, wayGrowth;
};

// Where a limb that doesn't follow yet has the object, held as in the sample. The limb is turned otherwise
// than it will be: how it was turned tells the object, which still is.
Point3 PlaceByLimb(INode& limbEnd, INode& node, const HostObjectSample& sample, int t, const Fit& fit) {
    const Matrix3 place = PlaceWithoutScale(node, t);
    const Point3 offset = TransformVector(sample.place.Translation(), Inverse(sample.place) * place);
    return limbEnd.WorldMatrix(t).Translation() + offset * fit.growth;
}

Point3 OwnWay(INode& node, int t, const Fit& fit) {
    return node.WorldMatrix(t).Translation() * fit.wayGrowth;
}

// A limb goes where the object goes that it holds: only its keys tell how far that is from its own way.
struct Grip {
    Grip(const HostObjectAnims& table, const HostObjectAnims::Object& object, const Fit& fit) {
        const FollowerRole* role = FindRole(object.record.kind);
        const auto limb = std::ranges::find(kLimbs, role ? role->part : object.record.ikPart);
        INode* end = GetReferenceLink(*table.master, object.record);
        if (limb == kLimbs.end() || !end) return;
        holds = table.holds[std::size_t(limb - kLimbs.begin())];
        for (const HostObjectAnims::Hold& hold : holds)
            for (const int t : {hold.from, hold.to})
                if (const HostObjectSample* held = FindHeld(object.record.samples, hold, t))
                    shifts.emplace(
                        t, PlaceByLimb(*end, *object.node, *held, t, fit) - OwnWay(*object.node, t, fit));
    }
    bool HoldsAt(int t) const {
        return std::ranges::any_of(holds, [t](const auto& hold) { return IsHeldAt(hold, t); });
    }

    std::vector<HostObjectAnims::Hold> holds;
    std::map<int, Point3> shifts;
};

// What both hands hold stays in the middle between them.
std::map<int, Point3> FindShifts(const HostObjectAnims& table, const HostObjectAnims::Object& object,
                                 const Fit& fit) {
    std::vector<Grip> grips;
    for (const HostObjectAnims::Object& other : table.objects)
        if (&other == &object || (other.node == object.node && FindRole(other.record.kind)))
            if (Grip grip(table, other, fit); !grip.shifts.empty()) grips.push_back(std::move(grip));
    std::map<int, Point3> shifts;
    for (const Grip& grip : grips)
        for (const auto& [t, shift] : grip.shifts) {
            Point3 sum(0, 0, 0);
            int holding = 0;
            for (const Grip& other : grips) {
                if (!other.HoldsAt(t)) continue;
                sum += Between(other.shifts, t);
                ++holding;
            }
            shifts.emplace(t, sum / float(holding));
        }
    return shifts;
}

}  // namespace

float GetHeightGrowth(const HostObjectAnims& table) {
    return Ratio(ComputeFigureHeight(*table.master->records.record), table.figureHeight);
}

float GetGrowth(const HostObjectAnims& table, const HostObjectRecord& record) {
    const SkeletonRecord* rig = table.master->records.record;
    if (table.RetargetChoice == 0 || !rig) return 1;
    if (table.RetargetChoice != motion_open_panel::RetargetHeight) {
        const CarryingLink carrier = FindCarryingLink(*table.master, record);
        const int part = record.dummyFlag || carrier.isAnother ? -1 : record.part;
        const float size = GetCarryingSize(*table.master, part, carrier.link, 0);
        if (std::fabs(size) >= kSmallest && std::fabs(record.linkSize) >= kSmallest)
            return Ratio(size, record.linkSize);
    }
    return GetHeightGrowth(table);
}

void KeyHostObjectPositions(const HostObjectAnims& table, const HostObjectAnims::Object& object, float growth,
                            float wayGrowth) {
    INode* reference = GetReferenceLink(*table.master, object.record);
    if (!reference) return;
    const FollowingNothing following(*table.master);  // as it was when the file was new to this rig
    const KeyableTracks keyable(*object.node);
    // Others only tell how it is held.
    std::vector<HostObjectSample> samples = object.record.samples;
    const std::vector<int> own = GetOwnKeyTimes(*object.node, Interval::AllTime());
    const int start = samples.empty() ? 0 : samples[0].time;
    std::erase_if(samples, [&](const HostObjectSample& sample) {
        return sample.time != start && !std::ranges::count(own, sample.time);
    });
    const AnimateScope keys(samples.size() > 1);
    const Fit fit = {growth, wayGrowth};
    // Between the keys of those who hold it, and while nobody does, the object moves as it did.
    const std::map<int, Point3> shifts = FindShifts(table, object, fit);
    std::vector<Point3> places;  // all before the first moves
    for (const HostObjectSample& sample : samples)
        places.push_back(shifts.empty()
                             ? PlaceByLimb(*reference, *object.node, sample, sample.time, fit)
                             : OwnWay(*object.node, sample.time, fit) + Between(shifts, sample.time));
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const Point3 way = places[i] - object.node->WorldMatrix(samples[i].time).Translation();
        if (Length(way) > kSmallest) object.node->Move(samples[i].time, Matrix3(), way);
    }
}

void ScaleHostObjectToFigure(INode& node, float growth) {
    const AnimateScope noKeys(false);
    const int t = Start();
    if (growth != 1) node.Scale(t, node.WorldMatrix(t), {growth, growth, growth});
}

INode* GetCarryingNode(KavMaster& master, const HostObjectRecord& record) {
    return LookupNode(master, record.part, FindCarryingLink(master, record).link, record.dummyFlag != 0);
}

void ApplyHostObjectSamples(const HostObjectAnims& table, const HostObjectAnims::Object& object,
                            INode& carrier) {
    const HostObjectRecord& record = object.record;
    const float growth = GetGrowth(table, record);
    Matrix3 fromFormerLink;  // from what the object was linked to, to what stands for it
    INode* first = table.master->GetNode(record.part, 0);
    if (FindCarryingLink(*table.master, record).isAnother && first) {
        const Matrix3 offset =
            record.partOffset * first->WorldMatrix(Start()) * Inverse(carrier.WorldMatrix(Start()));
        fromFormerLink = Inverse(Unscaled(record.startOffset)) * Unscaled(offset);
    }
    std::vector<HostObjectSample> places = PlacesOf(record);
    for (HostObjectSample& sample : places)
        sample.place = Grown(sample.place * fromFormerLink, growth) * PlaceWithoutScale(carrier, sample.time);
    PlaceAll(*object.node, places, growth);
}

void ApplyRigParentSamples(const HostObjectAnims& table, const HostObjectAnims::Object& object,
                           INode& rigNode) {
    std::vector<HostObjectSample> places = PlacesOf(object.record);
    Matrix3 first = Unscaled(object.record.partOffset) * PlaceWithoutScale(rigNode, Start());
    // The centre of mass of a taller rig is higher above what the rig stands on.
    const float height = ComputeFigureHeight(*table.master->records.record);
    const Point3 centre = rigNode.WorldMatrix(Start()).Translation();
    Point3 offset = first.Translation() - centre;
    offset.z *= Ratio(height, table.figureHeight);
    first.SetTranslation(centre + offset);
    // It may have moved before the rig's motion begins.
    const Matrix3 change = Inverse(Unscaled(object.record.startOffset)) * first;
    for (HostObjectSample& sample : places) sample.place = sample.place * change;
    PlaceAll(*object.node, places, 1);
}

}  // namespace kavel
