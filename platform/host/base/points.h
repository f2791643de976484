// Points, boxes and rays: small structs that are copied as plain memory. Colours are points of 0 to 1.
#pragma once

#include <cstdint>

// Provides the plain value types of geometry: float and int vectors, an axis-aligned box, a pixel
// rectangle and a ray. Vector arithmetic is inline and works component by component, while what
// needs a root, double precision or the inside of a matrix is defined out of line. Matrix3 is just
// named here, which is enough for a reference and avoids a circle, since its own header includes
// this one.
class Matrix3;

struct Point3 {
    float x = 0, y = 0, z = 0;

    constexpr Point3() = default;
    constexpr Point3(float x, float y, float z) : x(x), y(y), z(z) {}

    // Indices run from 0 to 2. Nothing checks them: any index other than 0 and 1 lands on z.
    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }

    // Compares exactly, without tolerance: 0 equals -0, and a point holding a NaN differs even
    // from itself.
    constexpr bool operator==(const Point3&) const = default;
    constexpr Point3 operator-() const { return {-x, -y, -z}; }
    constexpr Point3 operator+(const Point3& b) const { return {x + b.x, y + b.y, z + b.z}; }
    constexpr Point3 operator-(const Point3& b) const { return {x - b.x, y - b.y, z - b.z}; }
    // Component by component, as scale factors are applied: (1, 2, 3) * (4, 5, 6) is (4, 10, 18).
    // The scalar product is Dot.
    constexpr Point3 operator*(const Point3& b) const { return {x * b.x, y * b.y, z * b.z}; }
    constexpr Point3 operator*(float f) const { return {x * f, y * f, z * f}; }
    // A zero divisor is not caught and leaves infinities or NaN; Normalize does check for a zero
    // length.
    constexpr Point3 operator/(float f) const { return {x / f, y / f, z / f}; }
    constexpr Point3& operator+=(const Point3& b) { return *this = *this + b; }
    constexpr Point3& operator-=(const Point3& b) { return *this = *this - b; }
    constexpr Point3& operator*=(float f) { return *this = *this * f; }
    constexpr Point3& operator/=(float f) { return *this = *this / f; }
};
constexpr Point3 operator*(float f, const Point3& a) {
    return a * f;
}

float Dot(const Point3& a, const Point3& b);
Point3 CrossProd(const Point3& a, const Point3& b);  // right-handed: x cross y is z
float Length(const Point3& v);
inline float FLength(const Point3& v) {
    return Length(v);
}
// Saves the root when distances are merely compared. The limit must then be squared too: 25 for a
// distance of 5.
inline float LengthSquared(const Point3& v) {
    return Dot(v, v);
}
Point3 Normalize(const Point3& v);  // a zero vector comes back unchanged

struct Point2 {
    float x = 0, y = 0;

    constexpr Point2() = default;
    constexpr Point2(float x, float y) : x(x), y(y) {}

    constexpr float& operator[](int i) { return i == 0 ? x : y; }
    constexpr float operator[](int i) const { return i == 0 ? x : y; }
    constexpr bool operator==(const Point2&) const = default;
    constexpr Point2 operator+(const Point2& b) const { return {x + b.x, y + b.y}; }
    constexpr Point2 operator-(const Point2& b) const { return {x - b.x, y - b.y}; }
    constexpr Point2 operator*(float f) const { return {x * f, y * f}; }
};

struct IPoint2 {
    int x = 0, y = 0;

    constexpr IPoint2() = default;
    constexpr IPoint2(int x, int y) : x(x), y(y) {}
    explicit IPoint2(const Point2& p);  // truncates toward zero

    constexpr bool operator==(const IPoint2&) const = default;
    constexpr IPoint2 operator+(const IPoint2& b) const { return {x + b.x, y + b.y}; }
    constexpr IPoint2 operator-(const IPoint2& b) const { return {x - b.x, y - b.y}; }
};

struct Point4 {
    float x = 0, y = 0, z = 0, w = 0;

    constexpr Point4() = default;
    constexpr Point4(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}

    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr bool operator==(const Point4&) const = default;
    constexpr Point4 operator+(const Point4& b) const { return {x + b.x, y + b.y, z + b.z, w + b.w}; }
    constexpr Point4 operator-(const Point4& b) const { return {x - b.x, y - b.y, z - b.z, w - b.w}; }
    constexpr Point4 operator*(float f) const { return {x * f, y * f, z * f, w * f}; }
};

// An axis-aligned box, empty at first. Growing an empty box by a point makes it that point.
class Box3 {
  public:
    Box3() = default;
    // The corners are not sorted. If min exceeds max on one axis, the box counts as empty.
    Box3(const Point3& min, const Point3& max) : min_(min), max_(max) {}

    // One reversed axis is enough. Equal limits are not empty, so a box around a single point, or
    // a flat one, still counts.
    bool IsEmpty() const { return min_.x > max_.x || min_.y > max_.y || min_.z > max_.z; }
    void SetEmpty() { *this = Box3(); }
    const Point3& Min() const { return min_; }
    const Point3& Max() const { return max_; }
    // Ask IsEmpty first: a default box gives the origin as its centre and a width of -2e30 on each
    // axis.
    Point3 Center() const { return (min_ + max_) * 0.5f; }
    Point3 Width() const { return max_ - min_; }

    Box3& operator+=(const Point3& p);
    Box3& operator+=(const Box3& b);
    Box3 operator*(const Matrix3& m) const;  // the box around the eight turned corners

  private:
    // Reversed limits mark the empty box. The first point added replaces them instead of being
    // compared with them, so even coordinates beyond 1e30 are kept.
    static constexpr float far_ = 1e30f;
    Point3 min_{far_, far_, far_};
    Point3 max_{-far_, -far_, -far_};
};

// The working rectangle of track-view painting, in pixels.
struct Box2 {
    int left = 0, top = 0, right = 0, bottom = 0;
};

// The direction has whatever length it was given, and a default ray has a zero direction.
struct Ray {
    Point3 origin, direction;
};
