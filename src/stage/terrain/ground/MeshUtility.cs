using System.Numerics;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>The two meshes of a terrain.</summary>
public static class MeshUtility {
    /// <summary>A flat grid of so many quads a side, each a metre wide, round the origin.</summary>
    public static Mesh CreatePlaneMesh(int inPatchSideNum) {
        int side = inPatchSideNum, row = side + 1;
        var positions = new Vector3[row * row];
        var uv = new Vector2[row * row];
        float start = -side * 0.5f, step = 1f / side;
        for (int i = 0, at = 0; i < row; i++)
            for (int j = 0; j < row; j++, at++) (positions[at], uv[at]) = (new(j + start, 0, i + start), new(step * j, step * i));
        var indices = new int[side * side * 6];
        for (int k = 0; k < side * side; k++) {
            int a = k % side + k / side * row;
            ((ReadOnlySpan<int>)[a + row, a + row + 1, a, a, a + row + 1, a + 1]).CopyTo(indices.AsSpan(k * 6));
        }
        return new() { Name = "Terrain patch", Positions = positions, Uv = uv, Indices = indices };
    }

    /// <summary>A square of a metre, from the origin on.</summary>
    public static Mesh CreateQuad() => new() {
        Name = "Terrain bake",
        Positions = [new(0, 0, 0), new(1, 0, 0), new(1, 0, 1), new(0, 0, 1)],
        Uv = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)],
        Indices = [0, 2, 1, 0, 3, 2],
    };
}
