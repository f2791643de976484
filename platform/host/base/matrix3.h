// Transforms. Points are row vectors, p' = p * m: rows 0 to 2 are the images of the x, y and z axes, row 3
// is the translation, and a * b applies a first, so world = local * parent. Axes are right-handed, z up.
// Every function that takes plain angles turns right-handed, in radians.
#pragma once

#include <cstdint>

#include "platform/host/base/points.h"
#include "platform/host/base/quat.h"

class Matrix3 {
  public:
    // Marks for the parts that are exactly the identity. Arithmetic uses the values, never the marks.
    enum IdentityFlags : uint32_t {
        PositionIdentity = 1,
        RotationIdentity = 2,
        ScaleIdentity = 4,
        AllIdentity = 7,
    };

    // The numbers and the marks lie open; who writes here keeps the marks true.
    float m[4][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};
    uint32_t flags = AllIdentity;

    Matrix3() = default;
    Matrix3(const Point3& x, const Point3& y, const Point3& z, const Point3& translation);  // no marks
    explicit Matrix3(const Quat& rotation) { rotation.MakeMatrix(*this); }
    static Matrix3 Zero();  // all numbers and marks 0

    void IdentityMatrix() { *this = Matrix3(); }
    bool IsIdentity() const { return (flags & AllIdentity) == AllIdentity; }  // compares no numbers
    bool Equals(const Matrix3& b, float tolerance) const;                     // compares the numbers

    Point3 Row(int i) const { return {m[i][0], m[i][1], m[i][2]}; }
    void SetRow(int i, const Point3& p);
    Point3 Translation() const { return Row(3); }
    void SetTranslation(const Point3& p) { SetRow(3, p); }
    void ClearTranslation();

    Matrix3 operator*(const Matrix3& b) const;
    Matrix3 operator+(const Matrix3& b) const;  // element by element
    void Invert();                              // a singular matrix becomes the identity

    // These keep the translation.
    void NoScale();        // each axis to length 1
    void NoRotation();     // the axes back onto x, y and z with their lengths
    void Orthogonalize();  // perpendicular axes of length 1, the correction shared evenly
    void SetRotate(const Quat& q);
    void SetRotate(float x, float y, float z);  // about x, then y, then z
    void PreScale(const Point3& factors);       // scales the matrix's own axes
    void PreRotateX(float angle);               // turns about the matrix's own axis
    void PreRotateZ(float angle);

    void SetScale(const Point3& factors);  // replaces everything by a pure scale
};

Matrix3 Inverse(const Matrix3& m);

Point3 operator*(const Point3& p, const Matrix3& m);
inline Point3 operator*(const Matrix3& m, const Point3& p) {
    return p * m;
}  // the same: p is a row vector
Point3 TransformVector(const Point3& v, const Matrix3& m);  // without the translation

Matrix3 ScaleMatrix(const Point3& factors);
Matrix3 TranslationMatrix(const Point3& p);
Matrix3 RotateXMatrix(float angle);
Matrix3 RotateYMatrix(float angle);
Matrix3 RotateZMatrix(float angle);
Matrix3 RotAngleAxisMatrix(const Point3& unitAxis, float angle);

void PreRotateMatrix(Matrix3& m, const Quat& q);  // m = rotation * m
void RotateMatrix(Matrix3& m, const Quat& q);     // m = m * rotation

// a * r * Inverse(a). Its translation is the shift that a turn about a distant centre gives.
Matrix3 XFormMat(const Matrix3& a, const Matrix3& r);

// Scale along any axes: factors s along the axes q.
struct ScaleValue {
    Point3 s{1, 1, 1};
    Quat q;

    ScaleValue() = default;
    explicit ScaleValue(const Point3& s, const Quat& q = Quat()) : s(s), q(q) {}
    void MakeMatrix(Matrix3& out) const;  // Inverse(Q) * ScaleMatrix(s) * Q
    bool operator==(const ScaleValue&) const = default;
};

// A matrix taken apart: m = Inverse(U) * ScaleMatrix(k) * U * Q * f * T.
struct AffineParts {
    Point3 t;  // translation
    Quat q;    // rotation
    Quat u;    // axes of the stretch; the identity for a stretch along the matrix's own axes
    Point3 k;  // factors of the stretch, along those axes
    float f;   // -1 when all axes are mirrored, else 1
};
void decomp_affine(const Matrix3& m, AffineParts* parts);
