// Other kinds of mesh objects, for objects that are asked to turn into them. All of them hold plain
// triangles: the host models neither patches nor polygons.
#pragma once

#include "platform/host/scene/object.h"

// What an object may be asked to turn into.
constexpr Class_ID defObjectClassID(0x301, 0);  // whatever the object likes best
constexpr Class_ID triObjectClassID(0x302, 0);
constexpr Class_ID mapObjectClassID(0x303, 0);  // anything that takes a mapping
constexpr Class_ID patchObjectClassID(0x304, 0);
constexpr Class_ID polyObjectClassID(0x305, 0);

// Triangles, with a validity for each channel: 0 topology, 1 geometry.
class TriObject : public MeshObject {
  public:
    Mesh& GetMesh() { return mesh; }
    void SetChannelValidity(int channel, Interval valid);

    Interval ObjectValidity(int t) override;
    int CanConvertToType(Class_ID id) override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;
    ReferenceTarget* Clone(RemapDir& remap) override;

  protected:
    Interval channels[2] = {Interval::AllTime(), Interval::AllTime()};
};

TriObject* CreateNewTriObject();

// Takes the triangles of a mesh as its patches.
class PatchMesh {
  public:
    Mesh triangles;
    PatchMesh& operator=(const Mesh& mesh);
};

class PatchObject : public GeomObject {
  public:
    PatchMesh patch;
    void SetChannelValidity(int channel, Interval valid);

    Interval ObjectValidity(int t) override;
    Mesh* GetRenderMesh(int t, INode* node, ViewExp* view, bool& deleteIt) override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;

  private:
    Interval channels[2] = {Interval::AllTime(), Interval::AllTime()};
};

// Polygons by vertices, edges and faces, each with a word of flags.
class MNMesh {
  public:
    struct Vertex {
        Point3 place;
        uint32_t flags = 0;
    };
    struct Edge {
        int v1 = 0, v2 = 0;
        int f1 = -1, f2 = -1;  // the faces on its two sides; -1 none
        uint32_t flags = 0;
    };
    struct Polygon {
        std::vector<int> vertices;
        uint32_t smoothing = 0;
        uint32_t flags = 0;
    };
    enum { FLAG_SELECTED = 1, EDGE_INVISIBLE = 0x100 };

    std::vector<Vertex> vertices;
    std::vector<Edge> edges;
    std::vector<Polygon> faces;
    int selectionLevel = 0;
    int displayFlags = 0;

    void AddTri(const Mesh& mesh);     // appends
    void FillInMesh();                 // makes the edges
    void EliminateBadVerts(int flag);  // drops vertices that no face uses
    void freeVData(int channel) {}     // vertices carry no further data
};

class PolyObject : public GeomObject {
  public:
    MNMesh mesh;
    void SetPartValidity(unsigned parts, Interval valid);

    Interval ObjectValidity(int t) override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;

  private:
    Interval validity = Interval::AllTime();
};
