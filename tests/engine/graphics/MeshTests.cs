/*
 * Checks mesh data by number, without drawing: the winding and normals of built-in shapes, what a
 * mesh derives from its positions, merging, and reads by id. The tests don't build on each other;
 * each takes a built-in mesh or makes a small one and compares its arrays and bounds. They share
 * one convention: a front face runs clockwise for its viewer in a left-handed world, so a quad in
 * the XY plane looks along -Z.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Engine.Tests;

public sealed class MeshTests : EngineTest {
    [Fact]
    public void Built_in_shapes_look_outwards_and_run_clockwise() {
        foreach (var name in (string[])["Cube", "Sphere", "SphereInside", "Quad", "Cylinder"]) {
            var mesh = Asset.BuiltIn<Mesh>(name)!;
            var (positions, normals, indices) = (mesh.Positions, mesh.Normals, mesh.Indices);
            for (int i = 0; i < indices.Length; i += 3) {
                var (a, b, c) = (positions[indices[i]], positions[indices[i + 1]], positions[indices[i + 2]]);
                // In a left-handed world the cross product of clockwise sides points to the viewer.
                var front = Vector3.Cross(b - a, c - a);
                // A triangle without area has a zero cross product, which would fail the next
                // check with a misleading message, so the length is tested first.
                Assert.True(front.Length() > 1e-6f, $"{name}: triangle {i / 3} is empty");
                Assert.True(Vector3.Dot(front, normals[indices[i]]) > 0, $"{name}: triangle {i / 3} looks the wrong way");
                // a + b + c is three times the triangle's centre, which points outwards in a
                // closed shape around the origin. For a flat quad through the origin the product
                // would be zero.
                if (name is "Cube" or "Sphere" or "Cylinder") Assert.True(Vector3.Dot(front, a + b + c) > 0, $"{name}: triangle {i / 3} looks inwards");
            }
        }
        Assert.Equal(new Bounds(default, new(0.5f, 1, 0.5f)), Asset.BuiltIn<Mesh>("Cylinder")!.Bounds);
    }

    [Fact]
    public void Normals_and_tangents_follow_the_surface() {
        var mesh = new Mesh {
            Positions = [new(0, 0, 0), new(0, 2, 0), new(2, 2, 0), new(2, 0, 0)],
            Uv = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)],
            Indices = [0, 1, 2, 0, 2, 3],
        };
        mesh.ComputeTangents();
        Assert.All(mesh.Normals, n => Assert.Equal(-Vector3.UnitZ, n));
        Assert.All(mesh.Get<Vector4>(VertexData.Tangent), t => Assert.Equal(Vector3.UnitX, new Vector3(t.X, t.Y, t.Z)));
        // Bounds takes a centre and half the size: corners from 0 to 2 give centre 1 and extent 1,
        // and the flat axis gives 0.
        Assert.Equal(new Bounds(new(1, 1, 0), new(1, 1, 0)), mesh.Bounds);
        mesh.Positions = [Vector3.Zero];
        Assert.Equal(default, mesh.Bounds);
        // Bounds set by hand stay: the point at (9, 9, 9) assigned next must not have them
        // computed anew.
        mesh.Bounds = new(default, Vector3.One);
        mesh.Positions = [new(9, 9, 9)];
        Assert.Equal(new Bounds(default, Vector3.One), mesh.Bounds);
    }

    [Fact]
    public void Merged_meshes_keep_a_part_for_each_entry() {
        var quad = Asset.BuiltIn<Mesh>("Quad")!;
        quad.Set<Vector2>(VertexData.Uv1, [new(0, 0), new(0, 1), new(1, 1), new(1, 0)]);
        var place = Matrix4.Pose(new(10, 0, 0), Quaternion.Euler(0, 90, 0), new(2, 1, 1));
        var merged = Mesh.Merge([
            new(quad, 0, place, new(0.5f, 0.5f, 0.25f, 0)),
            new(null, 0, Matrix4.Identity, default),
            new(quad, 0, Matrix4.Pose(default, Quaternion.Identity, new(-1, 1, 1)), new(1, 1, 0, 0)),
        ]);
        // The entry without a mesh still gets a part, with no indices, so that part numbers match
        // entry numbers. Vertices are 4 + 0 + 4.
        Assert.Equal((3, 8, 6, 0, 6), (merged.PartCount, merged.VertexCount, merged.IndexCount(0), merged.IndexCount(1), merged.IndexCount(2)));
        Assert.True(Calc.Same(new Vector3(-1, 0, 0), merged.Normals[0]));
        Assert.Equal(new(10, 0, 0), Bounds.Between(merged.Positions[..4].Aggregate(Vector3.Min), merged.Positions[..4].Aggregate(Vector3.Max)).Centre);
        // The last vector of an entry scales by XY and moves by ZW: (1, 1) * 0.5 + (0.25, 0) =
        // (0.75, 0.5).
        Assert.Contains(new Vector2(0.75f, 0.5f), merged.Get<Vector2>(VertexData.Uv1)[..4]);
        // What is mirrored is turned round again.
        var (p, i) = (merged.Positions, merged.IndicesOf(2).ToArray());
        // Scaling X by -1 reverses the winding. Unless the merge swaps indices, this cross product
        // would point to +Z.
        Assert.True(Vector3.Cross(p[i[1]] - p[i[0]], p[i[2]] - p[i[0]]).Z < 0);
    }

    [Fact]
    public void Other_threads_read_positions_and_indices() {
        var mesh = new Mesh { Positions = [default, Vector3.UnitX, Vector3.UnitY], Indices = [0, 1, 2] };
        Assert.True(Mesh.Read(mesh.Id, out var positions, out var indices, out int version));
        Assert.Equal((3, 3), (positions.Length, indices.Length));
        // New indices must change the version, which is how a reader can tell that what it holds
        // is out of date.
        mesh.Indices = [0, 2, 1];
        Assert.True(Mesh.Read(mesh.Id, out _, out indices, out int later) && later != version && indices[1] == 2);
        mesh.DestroyNow();
        Assert.False(Mesh.Read(mesh.Id, out _, out _, out _));
    }
}
