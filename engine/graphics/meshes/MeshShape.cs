/*
 * Derives normals and tangents from a mesh's triangles, and merges parts of several meshes into
 * one new mesh. Both derivations walk Triangles, add up a sum at each corner and normalise at the
 * end; tangents need normals, so those are worked out first if missing. Merge makes two passes: it
 * renumbers the indices of each part, then gathers each kind of vertex data under those numbers,
 * moves it by the part's place and has SetNarrow cut it to width.
 */
using System.Runtime.InteropServices;

namespace Engine.Graphics;

public sealed partial class Mesh {
    /// <summary>Works out normals from the triangles: smooth where vertices are shared.</summary>
    public void ComputeNormals() {
        // The cross products are summed at full length and normalised only afterwards, so large
        // triangles count for more where several share a vertex.
        var positions = Positions;
        var normals = new Vector3[positions.Length];
        foreach (var (a, b, c) in Triangles()) {
            var n = Vector3.Cross(positions[b] - positions[a], positions[c] - positions[a]);        // as long as the triangle is large
            normals[a] += n; normals[b] += n; normals[c] += n;
        }
        for (int i = 0; i < normals.Length; i++) normals[i] = normals[i].Normalized();
        Normals = normals;
    }

    /// <summary>Works out tangents from normals and texture coordinates.</summary>
    public void ComputeTangents() {
        // Must come before the next line, which reads the normals.
        if (!HasData(VertexData.Normal)) ComputeNormals();
        var (positions, normals, uv) = (Positions, Normals, Uv);
        var (right, up) = (new Vector3[positions.Length], new Vector3[positions.Length]);
        if (uv.Length > 0)
            foreach (var (a, b, c) in Triangles()) {
                var (p, q, s, t) = (positions[b] - positions[a], positions[c] - positions[a], uv[b] - uv[a], uv[c] - uv[a]);
                // Solves p = s.X * u + s.Y * v and q = t.X * u + t.Y * v for the directions in
                // which the texture coordinates grow. With s = (1, 0) and t = (0, 1) the area is
                // 1, u = p and v = q. Near zero there is no solution, so the triangle adds
                // nothing.
                float area = s.X * t.Y - t.X * s.Y;
                if (MathF.Abs(area) < 1e-12f) continue;
                var (u, v) = ((p * t.Y - q * s.Y) / area, (q * s.X - p * t.X) / area);
                right[a] += u; right[b] += u; right[c] += u;
                up[a] += v; up[b] += v; up[c] += v;
            }
        var tangents = new Vector4[positions.Length];
        for (int i = 0; i < tangents.Length; i++) {
            var n = normals[i];
            // Takes away the share along the normal, so that the tangent lies in the surface.
            var t = (right[i] - n * Vector3.Dot(n, right[i])).Normalized();
            // Without usable texture coordinates any direction across the normal serves; the axis
            // is switched near Y because a cross product of parallel vectors is zero.
            if (t == default) t = Vector3.Cross(n, MathF.Abs(n.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX).Normalized();
            // W is -1 where the texture is mirrored, so the third axis can be had from normal and
            // tangent.
            tangents[i] = new(t, Vector3.Dot(Vector3.Cross(n, t), up[i]) < 0 ? -1 : 1);
        }
        Set<Vector4>(VertexData.Tangent, tangents);
    }

    /// <summary>One mesh of many: each entry becomes a part, also an empty one.</summary>
    public static Mesh Merge(IReadOnlyList<MeshPart> parts) {
        var result = new Mesh { PartCount = parts.Count };
        int vertexCount = 0;
        var places = new int[parts.Count][];            // for each part, the new number of each vertex that it uses
        for (int i = 0; i < parts.Count; i++) {
            var (mesh, part, _, _) = parts[i];
            if (!mesh.Alive() || part >= mesh.PartCount) { places[i] = []; continue; }
            var numbers = places[i] = new int[mesh.VertexCount];
            var indices = mesh.IndicesOf(part).ToArray();
            foreach (ref int index in indices.AsSpan()) {
                if ((uint)index >= (uint)numbers.Length) { index = 0; continue; }
                // Numbers are stored one higher, so 0 means unused: the first part's indices 7, 9,
                // 7 store 1 and 2 and become 0, 1, 0.
                if (numbers[index] == 0) numbers[index] = ++vertexCount;
                index = numbers[index] - 1;
            }
            // A mirroring place turns triangles inside out; swapping two corners turns them back.
            if (parts[i].Place.Determinant3 < 0 && !mesh.IsLines(part))
                for (int k = 0; k + 2 < indices.Length; k += 3) (indices[k], indices[k + 1]) = (indices[k + 1], indices[k]);
            result.SetIndices(indices, i, mesh.IsLines(part));
        }
        for (var kind = VertexData.Position; vertexCount > 0 && (int)kind < Kinds; kind++) {
            // The widest part decides. A width of -1 counts as four floats, a dead mesh as none.
            int width = parts.Max(p => p.Mesh.Alive() ? Math.Abs(p.Mesh.WidthOf(kind)) is 1 && p.Mesh.WidthOf(kind) < 0 ? 4 : p.Mesh.WidthOf(kind) : 0);
            if (width == 0) continue;
            var all = new Vector4[vertexCount];
            // Parts without colours stay white; other kinds that a part lacks stay zero.
            if (kind == VertexData.Colour) Array.Fill(all, Vector4.One);
            for (int i = 0; i < parts.Count; i++) {
                if (places[i].Length == 0 || !parts[i].Mesh!.HasData(kind)) continue;
                var (mesh, _, place, lightmap) = parts[i];
                var from = mesh!.Get<Vector4>(kind);
                for (int v = 0; v < from.Length; v++) {
                    if (places[i][v] == 0) continue;
                    ref var to = ref all[places[i][v] - 1];
                    // Lightmap holds scale in X and Y, offset in Z and W: (0.5, 1) under (0.25,
                    // 0.25, 0.5, 0) becomes (0.625, 0.25).
                    to = kind switch {
                        VertexData.Position => new(place.Point(from[v].AsVector3()), 0),
                        VertexData.Normal => new(TurnNormal(place, from[v].AsVector3()), 0),
                        VertexData.Tangent => new(place.Direction(from[v].AsVector3()).Normalized(), from[v].W),
                        VertexData.Uv1 => new(from[v].X * lightmap.X + lightmap.Z, from[v].Y * lightmap.Y + lightmap.W, from[v].Z, from[v].W),
                        _ => from[v],
                    };
                }
            }
            result.SetNarrow(kind, all, width);
        }
        return result;
    }

    /// <summary>Which way a surface looks after its place was changed: also right where that stretches it along one axis, or makes it flat.</summary>
    internal static Vector3 TurnNormal(in Matrix4 m, Vector3 normal) {
        // These cross products act as the inverse transpose without dividing by the determinant,
        // so a flat place works too: with Z scaled to 0, (0.6, 0, 0.8) becomes (0, 0, 1). The sign
        // undoes the flip of a mirroring place.
        Vector3 a = m.C0.AsVector3(), b = m.C1.AsVector3(), c = m.C2.AsVector3(), x = Vector3.Cross(b, c);
        return (x * normal.X + Vector3.Cross(c, a) * normal.Y + Vector3.Cross(a, b) * normal.Z).Normalized() * (Vector3.Dot(a, x) < 0 ? -1 : 1);
    }

    /// <summary>Keeps only the first floats of each vector.</summary>
    internal void SetNarrow(VertexData data, Vector4[] values, int width) {
        switch (width) {
            case 1: Set<float>(data, Array.ConvertAll(values, static v => v.X)); break;
            case 2: Set<Vector2>(data, Array.ConvertAll(values, static v => new Vector2(v.X, v.Y))); break;
            case 3: Set<Vector3>(data, Array.ConvertAll(values, static v => v.AsVector3())); break;
            default: Set<Vector4>(data, values); break;
        }
    }

    /// <summary>
    /// Skips line parts, an incomplete last triangle and triangles with an index out of range; as
    /// uint, a negative index is too large as well.
    /// </summary>
    IEnumerable<(int, int, int)> Triangles() {
        for (int p = 0; p < parts.Length; p++) {
            if (parts[p].IsLines) continue;
            var all = parts[p].Indices;
            for (int i = 0; i + 2 < parts[p].Count; i += 3)
                if (Math.Max((uint)all[i], Math.Max((uint)all[i + 1], (uint)all[i + 2])) < VertexCount) yield return (all[i], all[i + 1], all[i + 2]);
        }
    }
}
