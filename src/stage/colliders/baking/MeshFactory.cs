/*
 * Turns vertex positions that lie in rows, from a CPU job or from GPU data, into meshes out of the
 * pool. Both public ways end in Create, which takes its triangles from GenerateIndices and, if
 * filling the mesh throws, returns it to the pool and gives null. The triangles of the last grid
 * size stay in one shared array, so regions of equal size in a row compute them once.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Makes meshes of vertices that lie in rows.</summary>
public sealed class MeshFactory(MeshPool meshPool) {
    readonly MeshPool _meshPool = meshPool;
    int[] _cachedIndices = [];
    int _cachedIndicesSize;
    (int Width, int Height) cachedGrid;                 // most regions have the same

    /// <summary>Two triangles between each four neighbours. The array may be longer than they need.</summary>
    public int[] GenerateIndices(int gridWidth, int gridHeight, out int count) {
        count = 0;
        if (gridWidth < 2 || gridHeight < 2) return [];
        int needed = (gridHeight - 1) * (gridWidth - 1) * 6;
        if (cachedGrid == (gridWidth, gridHeight)) {
            count = needed;
            return _cachedIndices;
        }
        cachedGrid = (gridWidth, gridHeight);
        // The array only grows: after a grid of 5 by 5 (96 numbers), one of 3 by 3 overwrites the
        // first 24 and leaves old ones behind, so callers must cut at count.
        if (_cachedIndicesSize < needed) (_cachedIndices, _cachedIndicesSize) = (new int[needed], needed);
        for (int row = 0; row < gridHeight - 1; row++)
            for (int column = 0; column < gridWidth - 1; column++) {
                // In a grid 3 wide, row 1 and column 0 give a = 3 and above = 6, so the triangles
                // are 3, 6, 7 and 3, 7, 4.
                int a = row * gridWidth + column, above = a + gridWidth;
                foreach (int corner in (ReadOnlySpan<int>)[a, above, above + 1, a, above + 1, a + 1]) _cachedIndices[count++] = corner;
            }
        return _cachedIndices;
    }

    public Mesh? CreateMeshFromCPUJob(CPUBakeJob job) => Create(job.positions.Span, job.gridWidth, job.gridHeight);

    /// <summary>
    /// Too few vertices give null before a mesh leaves the pool; surplus ones are cut off.
    /// </summary>
    public Mesh? CreateMeshFromGPUData(ReadOnlySpan<Vector3> vertexData, int gridWidth, int gridHeight, int vertexCount) =>
        vertexData.Length < vertexCount ? null : Create(vertexData[..vertexCount], gridWidth, gridHeight);

    Mesh? Create(ReadOnlySpan<Vector3> positions, int gridWidth, int gridHeight) {
        int[] indices = GenerateIndices(gridWidth, gridHeight, out int count);
        var mesh = _meshPool.Get();
        try {
            mesh.Set(VertexData.Position, positions);
            mesh.SetIndices(indices.AsSpan(0, count));
            return mesh;
        } catch (Exception e) {
            Log.Exception(e);
            _meshPool.Release(mesh);
            return null;
        }
    }
}
