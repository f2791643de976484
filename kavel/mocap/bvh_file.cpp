/*
 * Reads a BVH capture into a tree of tracks with offsets, channels and samples, and into slots
 * that say which track is the neck, a knee or a finger link. BvhReader first takes in the
 * hierarchy, where a joint gets a track and, if its name is known, a slot. Once the needed slots
 * are filled, it turns the skeleton to stand along y, reads the frames, and settles which track is
 * the root and which way is up. Format errors and missing joints are thrown as CaptureError;
 * motion that ends early, but after a whole frame, is merely noted in the reading.
 */
#include "kavel/mocap/bvh_file.h"

#include <strings.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "kavel/engine/math/scalars.h"
#include "kavel/mocap/joint_transforms.h"
#include "kavel/mocap/name_files.h"

namespace kavel {
namespace {

// Two names may lead to one slot, as Hip and UpLeg do. The function gives the slot's address, so
// that AddJoint can both test and fill it.
struct LimbJointName {
    std::string_view name;  // behind "Left" or "Right"
    int* (*slot)(Capture&, int side);
};

constexpr LimbJointName LIMB_JOINTS[] = {
    {"Hip", [](Capture& c, int side) { return &c.legs[side].hip; }},
    {"UpLeg", [](Capture& c, int side) { return &c.legs[side].hip; }},
    {"Knee", [](Capture& c, int side) { return &c.legs[side].knee; }},
    {"LowLeg", [](Capture& c, int side) { return &c.legs[side].knee; }},
    {"Ankle", [](Capture& c, int side) { return &c.legs[side].ankle; }},
    {"Foot", [](Capture& c, int side) { return &c.legs[side].ankle; }},
    {"Toe", [](Capture& c, int side) { return &c.legs[side].toe; }},
    {"Collar", [](Capture& c, int side) { return &c.arms[side].collar; }},
    {"Shoulder", [](Capture& c, int side) { return &c.arms[side].shoulder; }},
    {"UpArm", [](Capture& c, int side) { return &c.arms[side].shoulder; }},
    {"Elbow", [](Capture& c, int side) { return &c.arms[side].elbow; }},
    {"LowArm", [](Capture& c, int side) { return &c.arms[side].elbow; }},
    {"Wrist", [](Capture& c, int side) { return &c.arms[side].wrist; }},
    {"Hand", [](Capture& c, int side) { return &c.arms[side].wrist; }},
};

// Places in Capture::legs and Capture::arms.
constexpr int RIGHT = 0, LEFT = 1;

bool TakePrefix(std::string_view& name, std::string_view prefix) {
    if (!name.starts_with(prefix)) return false;
    name.remove_prefix(prefix.size());
    return true;
}

// "Finger", then its number from 0, then for the links behind the first one theirs.
int* FindFingerSlot(Capture& capture, int side, std::string_view digits) {
    if (digits.empty() || digits.size() > 2) return nullptr;
    const int finger = digits[0] - '0', link = digits.size() == 2 ? digits[1] - '0' : 0;
    // "0" is the first link of finger 0 and "01" its second; "00" is refused, since the first link
    // goes without a digit. The range tests keep both numbers inside the arrays.
    const bool isKnown = finger >= 0 && finger < kMaxCaptureFingers && link >= 0 &&
                         link < kMaxCaptureFingerLinks && (digits.size() == 1 || link > 0);
    return isKnown ? &capture.arms[side].fingers[finger][link] : nullptr;
}

int* FindJointSlot(Capture& capture, std::string_view name) {
    if (name == "Neck") return &capture.neck;
    if (name == "Head") return &capture.head;
    if (name == "Chest") return &capture.chest[0];
    // "Chest2" is chest[1], as '2' - '1' is 1, and "Chest8" is chest[7].
    if (name.size() == 6 && name.starts_with("Chest") && name[5] >= '2' && name[5] <= '8')
        return &capture.chest[name[5] - '1'];
    // Settled first, because TakePrefix cuts the side off the name.
    const int side = name.starts_with("Left") ? LEFT : RIGHT;
    if (!TakePrefix(name, "Left") && !TakePrefix(name, "Right")) return nullptr;
    if (TakePrefix(name, "Finger")) return FindFingerSlot(capture, side, name);
    for (const LimbJointName& joint : LIMB_JOINTS)
        if (joint.name == name) return joint.slot(capture, side);
    return nullptr;
}

// Where the end of a joint goes; null where the rig ends otherwise.
int* FindEndSlot(Capture& capture, int joint) {
    // The joint must be a real track: unfilled slots hold kNoTrack and would match it. AddEndSite
    // rules that out beforehand.
    if (joint == capture.head) return &capture.headEnd;
    for (int side : {RIGHT, LEFT}) {
        Capture::Leg& leg = capture.legs[side];
        Capture::Arm& arm = capture.arms[side];
        if (joint == leg.ankle) return &leg.footEnd;
        if (joint == leg.toe) return &leg.toeEnd;
        if (joint == arm.wrist) return &arm.handEnd;
        // An end goes where the next link would be: a finger that stops at finger[1] has its end
        // in finger[2]. The array therefore needs one place more than kMaxCaptureFingerLinks.
        for (auto& finger : arm.fingers)
            for (int link = 0; link < kMaxCaptureFingerLinks; ++link)
                if (joint == finger[link]) return &finger[link + 1];
    }
    return nullptr;
}

// Nothing for directions between the axes.
Point3 NearestAxis(const Point3& direction) {
    // Within about 26 degrees of an axis. (0.1, 5, 0.3) is 5.01 long, and 5 exceeds 4.51, so it
    // gives (0, 1, 0). In (3, 3, 0) neither 3 reaches 3.82, so nothing is set. Two axes can't both
    // pass.
    constexpr float CLOSE = 0.9f;
    Point3 nearest;
    for (int axis = 0; axis < 3; ++axis) {
        const float along = direction[axis];
        if (std::abs(along) > CLOSE * Length(direction)) nearest[axis] = along > 0 ? 1.0f : -1.0f;
    }
    return nearest;
}

// Good for one file: Read moves the capture out. The words, options and reading are the caller's
// and must outlive it.
class BvhReader {
  public:
    BvhReader(CaptureWords& words, const CaptureReadingOptions& options, CaptureReading& reading)
        : words(words), options(options), reading(reading) {}

    // The order matters. CheckJoints makes sure of the tracks that TurnSkeleton uses as indices.
    // TurnSkeleton sets the axes and signs by which ReadMotion stores rotations. BeginWithPelvis
    // needs the frames, and may change the root that TurnRoot then works on.
    Capture Read() {
        ReadHierarchy();
        CheckJoints();
        FinishJoints();
        const Matrix3 axes = TurnSkeleton();
        ReadMotion();
        BeginWithPelvis(axes);
        TurnRoot(axes);
        return std::move(capture);
    }

  private:
    void ReadHierarchy() {
        bool hasBegun = false;
        for (;;) {
            const std::string_view word = words.Word();
            if (word == "MOTION") break;
            if (word == "HIERARCHY") {
                hasBegun = true;
            } else if (!hasBegun) {
                throw CaptureError{CaptureText::NoSkeleton, {}};
            } else if (word == "{") {
                // The brace belongs to the track made last, and AddTrack takes the innermost open
                // one as the parent. Once "}" has removed it, the next JOINT becomes its sibling.
                open.push_back(current);
            } else if (word == "}") {
                if (open.empty()) throw CaptureError{CaptureText::UnexpectedWord, "}"};
                open.pop_back();
            } else if (word == "ROOT") {
                AddRoot(words.Word());
            } else if (word == "JOINT") {
                AddJoint(words.Word());
            } else if (word == "End") {
                AddEndSite();
            } else if (word == "OFFSET") {
                ReadOffset();
            } else if (word == "CHANNELS") {
                ReadChannels();
            } else {
                throw CaptureError{CaptureText::UnexpectedWord, std::string(word.substr(0, 40))};
            }
        }
    }

    void AddTrack(std::string_view name) {
        const int parent = open.empty() ? kNoTrack : open.back();
        current = capture.AddTrack(std::string(name));
        capture.tracks[current].parent = parent;
    }

    // Keeps the joints in file order, by which ReadMotion deals out the numbers of a frame. End
    // sites go through AddTrack alone, as they have no numbers.
    void AddColumn(std::string_view name) {
        if (columns.size() >= kMaxCaptureColumns) throw CaptureError{CaptureText::TooManyColumns, {}};
        AddTrack(name);
        columns.push_back(current);
    }

    void AddRoot(std::string_view name) {
        if (capture.rootTrack != kNoTrack) throw CaptureError{CaptureText::NameTwice, "ROOT"};
        AddColumn(name);
        capture.rootTrack = current;
    }

    void AddJoint(std::string_view name) {
        if (capture.rootTrack == kNoTrack) throw CaptureError{CaptureText::UnexpectedWord, "JOINT"};
        AddColumn(name);
        const std::string_view standard = options.names ? options.names->StandardJointName(name) : name;
        int* slot = FindJointSlot(capture, standard);
        // The first joint to claim a slot keeps it: with both LeftHip and LeftUpLeg in a file, the
        // later one is listed as unknown, under the file's own name for it. It still has its
        // column, or the numbers of the joints behind it would shift.
        if (slot && *slot == kNoTrack)
            *slot = current;
        else
            reading.unknown.emplace_back(name);
    }

    void AddEndSite() {
        if (strcasecmp(std::string(words.Word()).c_str(), "Site") != 0)
            throw CaptureError{CaptureText::EndWithoutSite, {}};
        const int joint = open.empty() ? kNoTrack : open.back();
        if (joint == kNoTrack) throw CaptureError{CaptureText::UnexpectedWord, "End"};
        int* slot = FindEndSlot(capture, joint);
        const std::string name = capture.tracks[joint].name;
        const bool isUnknown = std::ranges::find(reading.unknown, name) != reading.unknown.end();
        // An end below a known joint that has no place for one, such as a knee, is an error. Below
        // an unknown joint it becomes a track without a slot.
        if (!slot && !isUnknown) throw CaptureError{CaptureText::MisplacedEndSite, name};
        AddTrack(name + " end");
        if (slot) *slot = current;
    }

    void ReadOffset() {
        if (current == kNoTrack) throw CaptureError{CaptureText::UnexpectedWord, "OFFSET"};
        Point3& offset = capture.tracks[current].offset;
        // TakeSample puts the same factor on positions, so bones and movement keep one scale.
        for (int axis = 0; axis < 3; ++axis) offset[axis] = words.Number() * options.scaleFactor;
    }

    void ReadChannels() {
        constexpr int MOST = 6;
        const int count = words.WholeNumber();
        // After an end site, current is the track of that end, which is no column, so CHANNELS is
        // refused there.
        if (columns.empty() || current != columns.back())
            throw CaptureError{CaptureText::UnexpectedWord, "CHANNELS"};
        std::vector<CaptureChannel>& channels = capture.tracks[current].channels;
        if (count < 0 || count > MOST || !channels.empty())
            throw CaptureError{CaptureText::UnexpectedWord, "CHANNELS " + std::to_string(count)};
        for (int i = 0; i < count; ++i) {
            const std::string_view name = words.Word();
            // 'Z' - 'X' is 2, so "Zrotation" becomes a rotation about axis 2. The channels stay in
            // file order, which is also the order of their values in a frame.
            const int axis = name.empty() ? -1 : name[0] - 'X';
            const std::string_view kind = name.substr(1);
            if (axis < 0 || axis > 2 || (kind != "position" && kind != "rotation"))
                throw CaptureError{CaptureText::UnknownChannel, std::string(name.substr(0, 40))};
            channels.push_back({kind == "rotation", axis});
        }
    }

    // Gathers the names first, so that one error lists them all. Toes, fingers and the higher
    // chest numbers may be absent. Later steps index tracks by the hips, the neck and the first
    // chest without testing them again.
    void CheckJoints() {
        std::string missing;
        const auto need = [&](int joint, const char* name) {
            if (joint == kNoTrack) missing += (missing.empty() ? "" : ", ") + std::string(name);
        };
        const Capture::Leg* legs = capture.legs;
        const Capture::Arm* arms = capture.arms;
        need(legs[LEFT].hip, "LeftHip");
        need(legs[RIGHT].hip, "RightHip");
        need(legs[LEFT].knee, "LeftKnee");
        need(legs[RIGHT].knee, "RightKnee");
        need(legs[LEFT].ankle, "LeftAnkle");
        need(legs[RIGHT].ankle, "RightAnkle");
        need(arms[LEFT].collar, "LeftCollar");
        need(arms[RIGHT].collar, "RightCollar");
        need(arms[LEFT].shoulder, "LeftShoulder");
        need(arms[RIGHT].shoulder, "RightShoulder");
        need(arms[LEFT].elbow, "LeftElbow");
        need(arms[RIGHT].elbow, "RightElbow");
        need(arms[LEFT].wrist, "LeftWrist");
        need(arms[RIGHT].wrist, "RightWrist");
        need(capture.chest[0], "Chest");
        need(capture.neck, "Neck");
        need(capture.head, "Head");
        if (!missing.empty()) throw CaptureError{CaptureText::MissingJoints, missing};
    }

    // What the left side has goes for the figure.
    void FinishJoints() {
        // Chest and Chest3 end up in chest[0] and chest[1], with a count of 2. The exchange clears
        // the slots first, so that Chest3 doesn't stay in chest[2] as well.
        for (int joint : std::exchange(capture.chest, Capture().chest))  // the names may leave out numbers
            if (joint != kNoTrack) capture.chest[capture.spineSegmentCount++] = joint;
        // A finger counts if its first link is there. The number of links comes from finger 0
        // alone: links in places 0 and 1 with the end in place 2 make 2, since an end site is no
        // column.
        const auto& fingers = capture.arms[LEFT].fingers;
        capture.fingerCount =
            int(std::ranges::count_if(fingers, [](const auto& finger) { return finger[0] != kNoTrack; }));
        // Behind the last link lies its end site.
        for (int link = 0; link < kMaxCaptureFingerLinks; ++link)
            if (std::ranges::find(columns, fingers[0][link]) != columns.end()) capture.fingerLinks = link + 1;
        capture.hasToes = capture.legs[LEFT].toe != kNoTrack;
    }

    // The skeleton before it is turned stands along y and looks along z. Other systems have it along other
    // axes: joints then turn about those of the rig. Returns where its left, its top and its front were.
    Matrix3 TurnSkeleton() {
        const int neck = capture.neck, rightHip = capture.legs[RIGHT].hip, leftHip = capture.legs[LEFT].hip;
        const Point3 left = NearestAxis(capture.Offset(rightHip, leftHip));
        // Summed over both hips, the sideways parts cancel and the direction of the spine is left.
        const Point3 up = NearestAxis(capture.Offset(rightHip, neck) + capture.Offset(leftHip, neck));
        const Point3 front = CrossProd(left, up);
        // No turn where the axes can't be told, where the skeleton points down y, or where it
        // already has its left along x and its top along y.
        if (Length(front) == 0 || up.y < 0 || (left.x > 0 && up.y > 0)) return {};
        // With left along x and up along z, front is -y and turned(p) is (p.x, p.z, -p.y): an
        // offset of (0, 0, 10) becomes (0, 10, 0).
        const auto turned = [&](const Point3& p) { return Point3(Dot(p, left), Dot(p, up), Dot(p, front)); };
        for (CaptureTrack& track : capture.tracks) {
            track.offset = turned(track.offset);
            for (CaptureChannel& channel : track.channels) {
                // Positions stay in the file's axes; BeginWithPelvis turns those of the inner
                // joints itself.
                if (!channel.isRotation) continue;
                Point3 axis;
                axis[channel.axis] = 1;
                axis = turned(axis);
                // One component is 1 or -1 and the others are 0, as the three directions lie along
                // axes. In the case above, a turn about z becomes one about y, and a turn about y
                // a reversed one about z, whose values TakeSample negates.
                channel.axis = axis.x != 0 ? 0 : axis.y != 0 ? 1 : 2;
                channel.isReversed = axis[channel.axis] < 0;
            }
        }
        return Matrix3(left, up, front, {});
    }

    // Starts from the parent, so a joint doesn't carry itself. The other must be a track, as its
    // parent is read before any test.
    bool Carries(int joint, int other) const {
        do other = capture.tracks[other].parent;
        while (other != joint && other != kNoTrack);
        return other != kNoTrack;
    }

    // Some files hang the whole person from a joint that only stands in the scene. The pelvis then moves
    // about within that one, and is the root of the rig all the same.
    void BeginWithPelvis(const Matrix3& axes) {
        // Looks for the nearest joint above the right hip that has the left hip and the first
        // chest below it, too.
        int pelvis = capture.tracks[capture.legs[RIGHT].hip].parent;
        while (pelvis != kNoTrack &&
               !(Carries(pelvis, capture.legs[LEFT].hip) && Carries(pelvis, capture.chest[0])))
            pelvis = capture.tracks[pelvis].parent;
        if (pelvis == kNoTrack || pelvis == capture.rootTrack) return;

        const Matrix3 toSkeleton = Inverse(axes);
        constexpr int ORDER[] = {2, 0, 1};
        std::vector<Point3> places, rotations;
        for (int frame = 0; frame < capture.frameCount; ++frame) {
            Matrix3 place;
            // Goes from the pelvis out to the old root, with the parent's matrix on the right,
            // which gives the place of the pelvis in the scene.
            for (int joint = pelvis; joint != kNoTrack; joint = capture.tracks[joint].parent) {
                const CaptureTrack& track = capture.tracks[joint];
                const bool isRoot = joint == capture.rootTrack;
                Matrix3 own = JointRotationMatrix(track, frame);
                if (isRoot) own = own * axes;
                // The root's position is in the file's axes already. Further in, offsets were
                // turned by TurnSkeleton but positions were not, hence toSkeleton. A joint with
                // positions uses them instead of its offset.
                own.SetTranslation(isRoot ? track.PositionAt(frame)
                                   : track.positions.empty()
                                       ? track.offset
                                       : TransformVector(track.PositionAt(frame), toSkeleton));
                place = place * own;
            }
            // Collected apart, since later frames still read the old samples of the pelvis.
            places.push_back(place.Translation());
            // The axes are taken off again, because TurnRoot puts them behind the root's rotation
            // itself.
            rotations.push_back(AnglesAbout(ORDER, place * toSkeleton));
        }
        CaptureTrack& root = capture.tracks[pelvis];
        root.parent = kNoTrack;
        root.positions = std::move(places);
        root.rotations = std::move(rotations);
        root.channels.clear();
        for (int axis : {0, 1, 2}) root.channels.push_back({false, axis});
        // The same ORDER for which AnglesAbout worked out the angles; the two must change
        // together.
        for (int axis : ORDER) root.channels.push_back({true, axis});
        capture.rootTrack = pelvis;
        // AddJoint listed the pelvis there if it found no slot for it.
        std::erase(reading.unknown, root.name);
    }

    // Where the person, too, mostly stands along the skeleton's axis rather than along y, that is the file's
    // way up.
    void TurnRoot(const Matrix3& axes) {
        capture.rootAxes = axes;
        const Point3 y(0, 1, 0), up = axes.Row(1);
        if (up.y != 0) return;
        CaptureTrack& root = capture.tracks[capture.rootTrack];
        // The sum over the frames keeps a short fall from deciding. With up along z and a root
        // that doesn't turn, 100 frames give (0, 0, 100): 100 along up against 0 along y, so z is
        // the height.
        Point3 stands;
        for (int frame = 0; frame < capture.frameCount; ++frame)
            stands += TransformVector(y, JointRotationMatrix(root, frame) * axes);
        if (Dot(stands, up) <= stands.y) return;
        // A quarter turn that takes up to y. The places need it as much as rootAxes does, or the
        // person would stand upright but travel along the wrong axes.
        const Matrix3 upright = RotAngleAxisMatrix(CrossProd(up, y), kHalfPi);
        capture.rootAxes = axes * upright;
        for (Point3& place : root.positions) place = TransformVector(place, upright);
    }

    void ReadMotion() {
        const int frames = int(ReadLabelled(1));  // "Frames:"
        const auto isRecorded = [this](int joint) { return !capture.tracks[joint].channels.empty(); };
        if (frames < 1 || std::ranges::none_of(columns, isRecorded))
            throw CaptureError{CaptureText::NoFrames, {}};
        capture.frameTime = ReadLabelled(2);  // "Frame Time:"
        const double step = FramesPerHostFrame(capture.frameTime);

        // A number takes two characters at least: the count itself may be wrong.
        const size_t room = std::min(size_t(frames), words.Left() / 2 + 1);
        // If a million frames are claimed with 2000 characters left, room is made for 1001.
        for (int column : columns) {
            CaptureTrack& track = capture.tracks[column];
            for (const CaptureChannel& channel : track.channels)
                (channel.isRotation ? track.rotations : track.positions).reserve(room);
        }
        // Files may end before that, or have a word between the numbers: a value stays as it was then.
        std::vector<float> values;
        for (int column : columns) values.resize(values.size() + capture.tracks[column].channels.size());
        // The count goes up after a whole frame, so one that is cut off in the middle is left out.
        for (; capture.frameCount < frames && ReadValues(values); ++capture.frameCount) {
            auto value = values.cbegin();
            for (int column : columns) TakeSample(capture.tracks[column], value);
        }
        if (capture.frameCount == 0) throw CaptureError{CaptureText::NoFrames, {}};
        if (capture.frameCount < frames) reading.problem = {int(CaptureText::EndOfFile), {}, words.Line()};
        // Filled before the resampling, so that the root has a place for every frame by then.
        std::vector<Point3>& places = capture.tracks[capture.rootTrack].positions;
        if (places.empty()) places.resize(capture.frameCount);  // who only turns stands somewhere, too
        ResampleCaptureFrames(capture, step);
    }

    // The number behind a label of some words, with or without a space between them.
    float ReadLabelled(int labelWords) {
        std::string_view word;
        for (int i = 0; i < labelWords; ++i) word = words.Word();
        // "Frames: 120" has nothing behind the colon, so the number is the next word; "Frames:120"
        // holds it itself. The wording of the label isn't checked.
        const size_t colon = word.find(':');
        const bool isJoined = colon != std::string_view::npos && colon + 1 < word.size();
        return isJoined ? CaptureWords::ToNumber(word.substr(colon + 1)) : words.Number();
    }

    // False without a whole frame.
    bool ReadValues(std::vector<float>& values) {
        // On false, some values may already come from the incomplete frame; ReadMotion then stops
        // without using them.
        std::string_view word;
        for (float& value : values) {
            if (!words.Next(word)) return false;
            value = CaptureWords::ToNumber(word, value);
        }
        return true;
    }

    // The iterator is shared and moves on by one for each channel, so tracks must come in the
    // order of columns. An axis without a channel is 0. A joint without position channels keeps
    // its positions empty, by which BeginWithPelvis knows to take the offset.
    void TakeSample(CaptureTrack& track, std::vector<float>::const_iterator& values) {
        Point3 position, rotation;
        bool hasPosition = false, hasRotation = false;
        for (const CaptureChannel& channel : track.channels) {
            (channel.isRotation ? hasRotation : hasPosition) = true;
            const float value = *values++;
            if (channel.isRotation)
                rotation[channel.axis] = channel.isReversed ? -value : value;
            else
                position[channel.axis] = value * options.scaleFactor;
        }
        if (hasPosition) track.positions.push_back(position);
        if (hasRotation) track.rotations.push_back(rotation);
    }

    CaptureWords& words;
    const CaptureReadingOptions& options;
    CaptureReading& reading;
    Capture capture;
    // The tracks of the root and the joints in file order, without end sites.
    std::vector<int> columns;
    std::vector<int> open;  // the joints around the place where the reader is
    // The track made last, which may be an end site; OFFSET and "{" refer to it.
    int current = kNoTrack;
};

}  // namespace

CaptureReading ReadBvhFile(const char* path, const CaptureReadingOptions& options) {
    // The reader lives for this one call and notes unknown joints and an early end in the reading,
    // while the capture is returned.
    return ReadCapture(path, [&](CaptureWords& words, CaptureReading& reading) {
        return BvhReader(words, options, reading).Read();
    });
}

}  // namespace kavel
