/*
 * Implements the object kinds that wrap a mesh: triangles, patches that are really triangles, and
 * polygons. Each object carries its own validity, which its setters store and ObjectValidity
 * reports. For polygons the order of calls matters: AddTri appends vertices and faces, FillInMesh
 * derives the edges from the faces, and EliminateBadVerts then renumbers both.
 */
#include "platform/host/scene/mesh_convert.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/host/scene/cloning.h"

// TriObject

TriObject* CreateNewTriObject() {
    return new TriObject;
}

void TriObject::SetChannelValidity(int channel, Interval valid) {
    // Other channel numbers are ignored.
    if (channel == 0 || channel == 1) channels[channel] = valid;
}

Interval TriObject::ObjectValidity(int) {
    // The object holds only as long as both topology and geometry do.
    return channels[0] & channels[1];
}
int TriObject::CanConvertToType(Class_ID id) {
    return id == defObjectClassID || id == triObjectClassID || id == mapObjectClassID;
}
Class_ID TriObject::ClassID() {
    return triObjectClassID;
}
void TriObject::GetClassName(CStr& out) {
    out = CStr("Mesh");
}

ReferenceTarget* TriObject::Clone(RemapDir& remap) {
    auto* clone = new TriObject;
    clone->mesh = mesh;
    std::copy(std::begin(channels), std::end(channels), clone->channels);
    // BaseClone reports the copy to the directory, so the contents are filled in first.
    BaseClone(this, clone, remap);
    return clone;
}

// PatchObject

PatchMesh& PatchMesh::operator=(const Mesh& mesh) {
    triangles = mesh;
    return *this;
}

void PatchObject::SetChannelValidity(int channel, Interval valid) {
    if (channel == 0 || channel == 1) channels[channel] = valid;
}

Interval PatchObject::ObjectValidity(int) {
    return channels[0] & channels[1];
}
Mesh* PatchObject::GetRenderMesh(int, INode*, ViewExp*, bool& deleteIt) {
    // The mesh belongs to this object, so the caller must not delete it.
    deleteIt = false;
    return &patch.triangles;
}
Class_ID PatchObject::ClassID() {
    return patchObjectClassID;
}
void PatchObject::GetClassName(CStr& out) {
    out = CStr("Patch");
}

// MNMesh

void MNMesh::AddTri(const Mesh& mesh) {
    // Corner numbers shift by the vertices already present: with 10 there, corner 3 becomes 13.
    const int first = static_cast<int>(vertices.size());
    for (const Point3& place : mesh.vertices) vertices.push_back({place, 0});
    for (const Face& face : mesh.faces) {
        Polygon polygon;
        for (uint32_t v : face.v)
            if (v < mesh.vertices.size()) polygon.vertices.push_back(first + static_cast<int>(v));
        polygon.smoothing = face.smoothing;
        // A face that lost a corner to the range check is dropped. Material and edge visibility
        // are not carried over.
        if (polygon.vertices.size() == 3) faces.push_back(std::move(polygon));
    }
}

void MNMesh::FillInMesh() {
    // Edges are rebuilt from nothing, so flags set on earlier ones are lost.
    edges.clear();
    std::map<std::pair<int, int>, size_t> known;
    for (size_t i = 0; i < faces.size(); ++i) {
        const std::vector<int>& corners = faces[i].vertices;
        for (size_t k = 0; k < corners.size(); ++k) {
            const int from = corners[k], to = corners[(k + 1) % corners.size()];
            // The ordered pair finds an edge whichever way a face runs along it; v1 and v2 keep
            // the direction of the first face. A third face on the same edge is not recorded.
            auto [found, isNew] = known.try_emplace(std::minmax(from, to), edges.size());
            if (isNew) {
                edges.push_back({from, to, static_cast<int>(i), -1, 0});
            } else if (edges[found->second].f2 < 0) {
                edges[found->second].f2 = static_cast<int>(i);
            }
        }
    }
}

void MNMesh::EliminateBadVerts(int) {
    // First marks, then new numbers: -1 is unused, 0 used. Of five vertices with 1 and 3 unused,
    // places ends as 0, -1, 1, -1, 2.
    std::vector<int> places(vertices.size(), -1);
    for (const Polygon& face : faces)
        for (int v : face.vertices) places[static_cast<size_t>(v)] = 0;
    std::vector<Vertex> used;
    for (size_t i = 0; i < vertices.size(); ++i) {
        if (places[i] < 0) continue;
        places[i] = static_cast<int>(used.size());
        used.push_back(vertices[i]);
    }
    vertices = std::move(used);
    for (Polygon& face : faces)
        for (int& v : face.vertices) v = places[static_cast<size_t>(v)];
    // The edges must match the present faces; an edge end that no face uses would become -1.
    for (Edge& edge : edges) {
        edge.v1 = places[static_cast<size_t>(edge.v1)];
        edge.v2 = places[static_cast<size_t>(edge.v2)];
    }
}

// PolyObject

void PolyObject::SetPartValidity(unsigned, Interval valid) {
    // One interval covers the whole object, whichever parts are named.
    validity = valid;
}
Interval PolyObject::ObjectValidity(int) {
    return validity;
}
Class_ID PolyObject::ClassID() {
    return polyObjectClassID;
}
void PolyObject::GetClassName(CStr& out) {
    out = CStr("Poly");
}
