/*
 * Does the arithmetic of 4x3 matrices whose rows 0 to 2 are the axes and whose row 3 is the
 * translation. Points are rows multiplied from the left, so in a * b the matrix a acts first.
 * Flags record which parts are known to be identity, and products keep only what both sides share.
 * Sums are formed in double and rounded to float at the end. The second half splits a matrix into
 * rotation and stretch, which serves both Orthogonalize and decomp_affine.
 */
#include "platform/host/base/matrix3.h"

#include <cmath>
#include <utility>

#include "platform/host/base/euler.h"

Matrix3::Matrix3(const Point3& x, const Point3& y, const Point3& z, const Point3& translation)
    : m{{x.x, x.y, x.z}, {y.x, y.y, y.z}, {z.x, z.y, z.z}, {translation.x, translation.y, translation.z}},
      flags(0) {}

Matrix3 Matrix3::Zero() {
    return Matrix3(Point3(), Point3(), Point3(), Point3());
}

bool Matrix3::Equals(const Matrix3& b, float tolerance) const {
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 3; ++j) {
            // Written as a negated <= so that a NaN on either side counts as different.
            if (!(std::fabs(double(m[i][j]) - b.m[i][j]) <= tolerance)) return false;
        }
    }
    return true;
}

void Matrix3::SetRow(int i, const Point3& p) {
    for (int j = 0; j < 3; ++j) m[i][j] = p[j];
    // A written row may hold anything, so its identity claims are dropped: row 3 affects only the
    // position, an axis row both rotation and scale.
    flags &= i == 3 ? ~PositionIdentity : ~(RotationIdentity | ScaleIdentity);
}

void Matrix3::ClearTranslation() {
    SetRow(3, Point3());
    // SetRow has just dropped this flag, so it must be set afterwards.
    flags |= PositionIdentity;
}

Matrix3 Matrix3::operator*(const Matrix3& b) const {
    Matrix3 product;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 3; ++j) {
            double sum =
                double(m[i][0]) * b.m[0][j] + double(m[i][1]) * b.m[1][j] + double(m[i][2]) * b.m[2][j];
            // Row 3 is a point, so it also picks up b's translation; the axis rows are directions
            // and do not.
            product.m[i][j] = static_cast<float>(i == 3 ? sum + b.m[3][j] : sum);
        }
    }
    product.flags = flags & b.flags;
    return product;
}

Matrix3 Matrix3::operator+(const Matrix3& b) const {
    return Matrix3(Row(0) + b.Row(0), Row(1) + b.Row(1), Row(2) + b.Row(2), Row(3) + b.Row(3));
}

// Divides the transposed cofactors by the determinant. A matrix too flat to invert, or one whose
// inverse does not fit into floats, becomes the identity instead of filling with infinities.
void Matrix3::Invert() {
    double a[3][3];
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) a[i][j] = m[i][j];
    }
    double cofactor[3][3];
    for (int i = 0; i < 3; ++i) {
        // Counting the other two rows and columns cyclically gives each cofactor its sign without
        // a separate factor of -1.
        int i1 = (i + 1) % 3, i2 = (i + 2) % 3;
        for (int j = 0; j < 3; ++j) {
            int j1 = (j + 1) % 3, j2 = (j + 2) % 3;
            cofactor[i][j] = a[i1][j1] * a[i2][j2] - a[i1][j2] * a[i2][j1];
        }
    }
    double determinant = a[0][0] * cofactor[0][0] + a[0][1] * cofactor[0][1] + a[0][2] * cofactor[0][2];
    double volume = 1;
    for (auto& row : a) volume *= std::hypot(row[0], row[1], row[2]);
    constexpr double flat = 1e-12;  // of the volume that perpendicular axes of these lengths would span
    // Measuring against the axis lengths keeps small but sound scales invertible: perpendicular
    // axes of length 0.001 have determinant and volume 1e-9, far above the limit of 1e-21. The <=
    // also catches a zero axis, where both sides are 0.
    if (std::fabs(determinant) <= flat * volume) return IdentityMatrix();

    // Copying keeps the flags, which hold for the inverse too: undoing a matrix without rotation,
    // scale or translation needs none either.
    Matrix3 inverse = *this;
    double translation[3] = {};
    bool finite = true;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            double element = cofactor[j][i] / determinant;
            inverse.m[i][j] = static_cast<float>(element);
            // The new translation is the old one, negated and sent through the inverse axes. It
            // uses the unrounded element, so rounding to float happens once.
            translation[j] -= m[3][i] * element;
            finite = finite && std::isfinite(inverse.m[i][j]);
        }
    }
    for (int j = 0; j < 3; ++j) {
        inverse.m[3][j] = static_cast<float>(translation[j]);
        finite = finite && std::isfinite(inverse.m[3][j]);
    }
    *this = finite ? inverse : Matrix3();
}

Matrix3 Inverse(const Matrix3& m) {
    Matrix3 inverse = m;
    inverse.Invert();
    return inverse;
}

void Matrix3::NoScale() {
    for (int i = 0; i < 3; ++i) {
        Point3 axis = Normalize(Row(i));
        for (int j = 0; j < 3; ++j) m[i][j] = axis[j];
    }
}

// Leaves each axis its length but lays it along its own coordinate: a first row of (0, 3, 4)
// becomes (5, 0, 0). Lengths are not negative, so mirroring is lost as well.
void Matrix3::NoRotation() {
    for (int i = 0; i < 3; ++i) {
        float length = Length(Row(i));
        for (int j = 0; j < 3; ++j) m[i][j] = i == j ? length : 0;
    }
    flags |= RotationIdentity;
}

void Matrix3::SetRotate(const Quat& q) {
    // Must be read before MakeMatrix writes into this matrix.
    Point3 translation = Translation();
    uint32_t position = flags & PositionIdentity;
    q.MakeMatrix(*this);
    if (position) return;
    SetTranslation(translation);
}

void Matrix3::SetRotate(float x, float y, float z) {
    // EulerToMatrix resets the whole matrix, so the translation is saved first and put back. If
    // the position was known to be identity, the reset has already left both row and flag right.
    Point3 translation = Translation();
    uint32_t position = flags & PositionIdentity;
    const float angles[3] = {x, y, z};
    EulerToMatrix(angles, *this, 0);
    if (position) return;
    SetTranslation(translation);
}

// Multiplying from the left makes the factors act before the matrix, so its translation stays as
// it is.
void Matrix3::PreScale(const Point3& factors) {
    *this = ScaleMatrix(factors) * *this;
}
void Matrix3::PreRotateX(float angle) {
    *this = RotateXMatrix(angle) * *this;
}
void Matrix3::PreRotateZ(float angle) {
    *this = RotateZMatrix(angle) * *this;
}
// Replaces the whole matrix: earlier rotation and translation are gone, unlike with PreScale.
void Matrix3::SetScale(const Point3& factors) {
    *this = ScaleMatrix(factors);
}

Point3 operator*(const Point3& p, const Matrix3& m) {
    double out[3];
    for (int j = 0; j < 3; ++j) {
        out[j] = double(p.x) * m.m[0][j] + double(p.y) * m.m[1][j] + double(p.z) * m.m[2][j] + m.m[3][j];
    }
    return {static_cast<float>(out[0]), static_cast<float>(out[1]), static_cast<float>(out[2])};
}

// For directions and offsets: the translation in row 3 is left out.
Point3 TransformVector(const Point3& v, const Matrix3& m) {
    double out[3];
    for (int j = 0; j < 3; ++j)
        out[j] = double(v.x) * m.m[0][j] + double(v.y) * m.m[1][j] + double(v.z) * m.m[2][j];
    return {static_cast<float>(out[0]), static_cast<float>(out[1]), static_cast<float>(out[2])};
}

Matrix3 ScaleMatrix(const Point3& factors) {
    Matrix3 scale;
    for (int i = 0; i < 3; ++i) scale.m[i][i] = factors[i];
    scale.flags = Matrix3::PositionIdentity | Matrix3::RotationIdentity;
    return scale;
}

Matrix3 TranslationMatrix(const Point3& p) {
    Matrix3 translation;
    translation.SetTranslation(p);
    return translation;
}

Matrix3 RotateXMatrix(float angle) {
    return RotAngleAxisMatrix({1, 0, 0}, angle);
}
Matrix3 RotateYMatrix(float angle) {
    return RotAngleAxisMatrix({0, 1, 0}, angle);
}
Matrix3 RotateZMatrix(float angle) {
    return RotAngleAxisMatrix({0, 0, 1}, angle);
}

// The axis must have length 1, otherwise the result also scales. A quarter turn about z has c = 0
// and s = 1 and sends x to (0, 1, 0) and y to (-1, 0, 0).
Matrix3 RotAngleAxisMatrix(const Point3& axis, float angle) {
    double s = std::sin(double(angle)), c = std::cos(double(angle)), rest = 1 - c;
    double x = axis.x, y = axis.y, z = axis.z;
    double rows[3][3] = {{c + rest * x * x, rest * x * y + s * z, rest * x * z - s * y},
                         {rest * x * y - s * z, c + rest * y * y, rest * y * z + s * x},
                         {rest * x * z + s * y, rest * y * z - s * x, c + rest * z * z}};
    Matrix3 rotation;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) rotation.m[i][j] = static_cast<float>(rows[i][j]);
    }
    rotation.flags = Matrix3::PositionIdentity | Matrix3::ScaleIdentity;
    return rotation;
}

// The turn comes before m, so m's translation stays.
void PreRotateMatrix(Matrix3& m, const Quat& q) {
    m = Matrix3(q) * m;
}
// The turn comes after m, so m's translation is turned along with its axes.
void RotateMatrix(Matrix3& m, const Quat& q) {
    m = m * Matrix3(q);
}
// Goes through a, applies r there and comes back, which expresses r in the space that a starts
// from.
Matrix3 XFormMat(const Matrix3& a, const Matrix3& r) {
    return a * r * Inverse(a);
}

void ScaleValue::MakeMatrix(Matrix3& out) const {
    // Turns the axes of the stretch onto x, y and z, scales there and turns back, so s acts along
    // the rows of Matrix3(q).
    out = Matrix3(Inverse(q)) * ScaleMatrix(s) * Matrix3(q);
}

namespace {

using Rows = double[3][3];

double DotRows(const double* a, const double* b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

// out must be neither a nor b, since it is written while they are still being read.
void CrossRows(const double* a, const double* b, double* out) {
    for (int i = 0; i < 3; ++i) out[i] = a[(i + 1) % 3] * b[(i + 2) % 3] - a[(i + 2) % 3] * b[(i + 1) % 3];
}

// m = transpose(axes) * diagonal(factors) * image: three perpendicular axes, what m makes of each, and how
// much longer it gets. Rotating pairs of rows until all are perpendicular finds them.
struct Stretch {
    Rows axes = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    Rows image;
    double factors[3];

    // Starts with axes as identity and image as m, which satisfies the equation above, and turns
    // pairs of rows in both alike, which preserves it. It ends after a sweep in which no pair
    // needed turning, or after the last allowed sweep.
    explicit Stretch(const Rows& m) {
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j) image[i][j] = m[i][j];
        }
        constexpr int sweeps = 30;
        constexpr double perpendicular = 1e-14;
        bool turned = true;
        for (int sweep = 0; turned && sweep < sweeps; ++sweep) {
            turned = false;
            for (int i = 0; i < 3; ++i) {
                int j = (i + 1) % 3;
                double ii = DotRows(image[i], image[i]), jj = DotRows(image[j], image[j]);
                double ij = DotRows(image[i], image[j]);
                // The limit is relative to both lengths. A zero row passes through the <= and so
                // never reaches the division by ij.
                if (std::fabs(ij) <= perpendicular * std::sqrt(ii * jj)) continue;
                turned = true;
                // Picks the smaller of the two angles that make the pair perpendicular, at most 45
                // degrees. Rows (1, 0, 0) and (1, 1, 0) give ii = 1, jj = 2, ij = 1, cotangent 0.5
                // and tangent about 0.618.
                double cotangent = (jj - ii) / (2 * ij);
                double tangent =
                    (cotangent < 0 ? -1 : 1) / (std::fabs(cotangent) + std::hypot(1.0, cotangent));
                double c = 1 / std::hypot(1.0, tangent), s = c * tangent;
                for (Rows* rows : {&axes, &image}) {
                    for (int k = 0; k < 3; ++k) {
                        double a = (*rows)[i][k], b = (*rows)[j][k];
                        (*rows)[i][k] = c * a - s * b;
                        (*rows)[j][k] = s * a + c * b;
                    }
                }
            }
        }
        // Factors are lengths and never negative, so any mirroring of m remains in image.
        for (int i = 0; i < 3; ++i) factors[i] = std::sqrt(DotRows(image[i], image[i]));
        CompleteImage();
    }

  private:
    // Brings the images to length 1, the longest first; flattened ones get any perpendicular direction.
    void CompleteImage() {
        // Three compare-and-swap steps sort the indices by falling factor; the rows themselves
        // stay in place.
        int order[3] = {0, 1, 2};
        for (auto [a, b] : {std::pair(0, 1), std::pair(1, 2), std::pair(0, 1)}) {
            if (factors[order[a]] < factors[order[b]]) std::swap(order[a], order[b]);
        }
        // Relative to the longest image. For an all-zero matrix this is 0, and the strict > below
        // still treats each row as flattened.
        double flat = factors[order[0]] * 1e-12;
        for (int n = 0; n < 3; ++n) {
            double* row = image[order[n]];
            if (factors[order[n]] > flat) {
                for (int k = 0; k < 3; ++k) row[k] /= factors[order[n]];
                continue;
            }
            // Reached only when even the longest image is zero, so its own axis serves as the
            // direction.
            if (n == 0) {
                for (int k = 0; k < 3; ++k) row[k] = axes[order[n]][k];
            } else if (n == 1) {
                const double* first = image[order[0]];
                // Crossing with the coordinate axis that first leans on least keeps the product
                // well away from zero. For (0.6, 0.8, 0) that is z, giving (0.8, -0.6, 0).
                int smallest = 0;
                for (int k = 1; k < 3; ++k) {
                    if (std::fabs(first[k]) < std::fabs(first[smallest])) smallest = k;
                }
                double other[3] = {};
                other[smallest] = 1;
                CrossRows(first, other, row);
                double length = std::sqrt(DotRows(row, row));
                for (int k = 0; k < 3; ++k) row[k] /= length;
            } else {
                // The cyclic order makes the three images right-handed, so a matrix with a
                // flattened axis does not count as mirrored.
                int i = order[2];
                CrossRows(image[(i + 1) % 3], image[(i + 2) % 3], row);
            }
        }
    }
};

void Multiply(const Rows& a, const Rows& b, Rows& out, bool transposeA) {
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            // Summed in place, so out must not be a or b.
            out[i][j] = 0;
            for (int k = 0; k < 3; ++k) out[i][j] += (transposeA ? a[k][i] : a[i][k]) * b[k][j];
        }
    }
}

// Negative when the third row lies against the cross product of the first two, that is, when the
// rows are mirrored.
double Determinant(const Rows& m) {
    double cross[3];
    CrossRows(m[0], m[1], cross);
    return DotRows(cross, m[2]);
}

Matrix3 Rounded(const Rows& rows) {
    Matrix3 m;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) m.m[i][j] = static_cast<float>(rows[i][j]);
    }
    return m;
}

// The axes of a stretch may be named in any order and direction. Takes the naming that turns least.
void TurnAxesLeast(Rows& axes, double factors[3]) {
    constexpr int orders[6][3] = {{0, 1, 2}, {1, 2, 0}, {2, 0, 1}, {0, 2, 1}, {2, 1, 0}, {1, 0, 2}};
    const int* best = orders[0];
    // A naming is rated by how far each axis points along the coordinate it is named after; 3
    // means full agreement. The small margin lets the earlier order win a tie, so rounding does
    // not change the naming.
    double bestSum = -1;
    for (const auto& order : orders) {
        double sum = 0;
        for (int i = 0; i < 3; ++i) sum += std::fabs(axes[order[i]][i]);
        if (sum > bestSum + 1e-9) {
            bestSum = sum;
            best = order;
        }
    }
    Rows named;
    double namedFactors[3];
    int weakest = 0;
    for (int i = 0; i < 3; ++i) {
        // An axis and its opposite describe the same stretch, so the sign is free and the factor
        // stays unchanged.
        double sign = axes[best[i]][i] < 0 ? -1 : 1;
        for (int k = 0; k < 3; ++k) named[i][k] = sign * axes[best[i]][k];
        namedFactors[i] = factors[best[i]];
        if (std::fabs(named[i][i]) < std::fabs(named[weakest][weakest])) weakest = i;
    }
    // Renaming and flipping can leave the axes left-handed, which no quaternion can express.
    // Flipping the axis that agrees least with its coordinate mends this at the smallest cost.
    double handedness = Determinant(named) < 0 ? -1 : 1;
    for (int i = 0; i < 3; ++i) {
        factors[i] = namedFactors[i];
        for (int k = 0; k < 3; ++k) axes[i][k] = i == weakest ? handedness * named[i][k] : named[i][k];
    }
}

}  // namespace

// Replaces the axes by the nearest perpendicular ones, spreading the correction over all three
// instead of favouring the first. Rows are brought to length 1 beforehand so that a long axis does
// not outweigh the others. A zero row stays zero here and gets its direction from Stretch; the
// translation is not touched.
void Matrix3::Orthogonalize() {
    Rows rows, rotation;
    for (int i = 0; i < 3; ++i) {
        double length = std::hypot(double(m[i][0]), double(m[i][1]), double(m[i][2]));
        for (int j = 0; j < 3; ++j) rows[i][j] = length == 0 ? 0 : m[i][j] / length;
    }
    Stretch stretch(rows);
    Multiply(stretch.axes, stretch.image, rotation, true);
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) m[i][j] = static_cast<float>(rotation[i][j]);
    }
}

// Splits the matrix into a stretch k along the axes u, followed by the rotation q, the sign f and
// the translation t. Scale factors of (-2, 3, 4) come out as k = (2, 3, 4) with f = -1, as the
// stretch itself is never negative.
void decomp_affine(const Matrix3& matrix, AffineParts* parts) {
    if (!parts) return;
    Rows m, rotation;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) m[i][j] = matrix.m[i][j];
    }
    Stretch stretch(m);
    Multiply(stretch.axes, stretch.image, rotation, true);
    bool mirrored = Determinant(rotation) < 0;

    // Where the stretch goes along the matrix's own axes but for rounding, equal factors would leave the
    // axes to chance.
    Rows scaled, along;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) scaled[i][j] = stretch.factors[i] * stretch.axes[i][j];
    }
    // Gives transpose(axes) * diagonal(factors) * axes, the stretch alone as a symmetric matrix.
    // If its off-diagonal elements vanish, it runs along x, y and z.
    Multiply(stretch.axes, scaled, along, true);
    constexpr double rounding = 1e-6;
    bool ownAxes = true;
    for (int i = 0; i < 3; ++i) {
        int j = (i + 1) % 3;
        ownAxes = ownAxes && std::fabs(along[i][j]) <= rounding * std::sqrt(along[i][i] * along[j][j]);
    }

    parts->t = matrix.Translation();
    parts->q = Quat(Rounded(rotation));  // takes the mirroring out
    parts->f = mirrored ? -1.0f : 1.0f;
    // The diagonal then holds the factors already in x, y, z order, and u needs no turn.
    if (ownAxes) {
        parts->u = Quat();
        for (int i = 0; i < 3; ++i) parts->k[i] = static_cast<float>(along[i][i]);
    } else {
        // Must run before u and k are read, since it reorders axes and factors together.
        TurnAxesLeast(stretch.axes, stretch.factors);
        parts->u = Quat(Rounded(stretch.axes));
        for (int i = 0; i < 3; ++i) parts->k[i] = static_cast<float>(stretch.factors[i]);
    }
}
