// Triangle meshes: a plain value that its owner fills in place. Assignment copies everything.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/host/base/points.h"

class GraphicsWindow;
class Matrix3;
struct HitRegion;
struct Material;
struct RECT;
struct SnapInfo;

// Edge 0 runs from corner 0 to corner 1, edge 1 from 1 to 2, edge 2 from 2 to 0.
class Face {
  public:
    uint32_t v[3] = {0, 0, 0};
    uint32_t smoothing = 0;  // faces that share a bit are shaded as one surface; 0 is flat
    uint16_t material = 0;
    uint16_t flags = 7;  // bit n: edge n is visible

    void setVerts(uint32_t a, uint32_t b, uint32_t c);
    void setEdgeVisFlags(int e0, int e1, int e2);
    bool EdgeVisible(int edge) const { return (flags >> edge) & 1; }
};

class Mesh {
  public:
    std::vector<Point3> vertices;
    std::vector<Face> faces;

    int getNumVerts() const { return static_cast<int>(vertices.size()); }
    int getNumFaces() const { return static_cast<int>(faces.size()); }
    // Without `keep` all entries are new: points at the origin, flat faces. There is no selection to bring
    // along.
    bool setNumVerts(int count, int keep = 0, int syncSelection = 1);
    bool setNumFaces(int count, int keep = 0, int syncSelection = 1);
    void FreeAll();

    void FlipNormal(int face);  // turns the face over; every edge keeps its visibility
    // Gives all faces new smoothing words: those that share an edge share a bit when their normals differ by
    // less than the angle (radians). Faces cannot be selected, so with `selectedOnly` nothing changes.
    void AutoSmooth(float angle, int selectedOnly = 0, int unused = 1);
    Point3 FaceNormal(int face) const;  // unit length; zero for a face without an area

    // A mesh keeps nothing beside its arrays, so these have nothing to do.
    void InvalidateGeomCache() {}
    void InvalidateTopologyCache() {}
    void EnableEdgeList(int) {}

    // The normals of each face's three corners: shared with the faces around the corner that have a smoothing
    // bit in common.
    std::vector<std::array<Point3, 3>> CornerNormals() const;

    Box3 getBoundingBox(const Matrix3* transform = nullptr) const;
    // The nearest hit in front of the ray's origin, from either side: 1 and its distance and normal, or 0.
    // The distance counts in lengths of the ray's direction.
    int IntersectRay(const Ray& ray, float& distance, Point3& normal) const;
    // Takes a mapping and keeps nothing: meshes have no texture coordinates.
    void ApplyUVWMap(int type, float uTiling, float vTiling, float wTiling, int uFlip, int vFlip, int wFlip,
                     int cap, const Matrix3& transform, int channel = 1);

    // In a viewport, under the window's present transform. The component flags and the material count have no
    // effect: a mesh is drawn whole, in one material. views/graphics_window.cpp
    void render(GraphicsWindow* window, const Material* material, const RECT* damage, int components = 0xFF,
                int materialCount = 1, void* deviceMesh = nullptr) const;
    int select(GraphicsWindow* window, const Material* material, const HitRegion* region, int flags = 0,
               int materialCount = 1) const;
    void snap(GraphicsWindow* window, SnapInfo* info, const IPoint2* point, const Matrix3& transform) const;
};

// An axis-aligned box of twelve triangles, its normals outward.
void BuildBox(Mesh& mesh, const Box3& box);
