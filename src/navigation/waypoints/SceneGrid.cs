/*
 * Builds a mesh of coloured squares, one for each layer of a cell, and a second mesh of the same
 * squares for rays to hit. SetParams comes first: it makes meshes and materials once and sets the
 * size. SetGridInfo and ResetGridInfo then change only the stored cells, and nothing is seen until
 * ComputeMesh turns them into vertices. The buffers are shared by squares and lines, so squares
 * must be added, and their indices copied, before the lines.
 */
using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor;

namespace SceneEditor.Scene;

/// <summary>Shows a walk grid: a coloured square for each layer of each cell, which rays can hit, and lines between the cells.</summary>
public sealed partial class SceneGrid : Component {
    readonly List<Vector3> m_kVertexBuff = new(2048);
    readonly List<Colour> m_kVertexColorBuff = new(2048);
    readonly List<int> m_kTrianglesBuff = new(4096);
    /// <summary>
    /// Left free on each side of a square: with cells of 1, the first spans 0.0125 to 0.9875, which
    /// shows a gap between neighbours.
    /// </summary>
    readonly float m_fGridPadding = 0.0125f;
    Mesh? m_kMesh, m_kColliderMesh;
    MeshRenderer? look;
    MeshCollider? surface;
    Material[] m_kMaterials = [];
    /// <summary>
    /// Row after row: with 10 columns, cell (3, 2) is at 3 + 2 * 10 = 23, and ComputeMesh gets it
    /// back as 23 % 10 and 23 / 10.
    /// </summary>
    GridInfo[] m_kGridInfos = [];
    Vector3 m_kOrigin;
    float m_fWidth, m_fHeight, m_fGridCellSize;
    int m_iWSplitCount, m_iHSplitCount;

    /// <summary>What is shown of a cell.</summary>
    public struct GridInfo {
        public List<LayerData>? m_kLayerDatas;
        public bool m_bUse;

        public record struct LayerData(bool m_bUse, float m_fHeight, Colour m_kColor, byte m_bLayerIndex, bool m_bWalkable = false);
    }

    /// <summary>The mesh, after <see cref="ComputeMesh"/>.</summary>
    internal Mesh? Shown => m_kMesh;

    /// <summary>Says how many cells there are. None is shown yet.</summary>
    public void SetParams(Vector3 origin, int xCount, int zCount, float girdCellSize) {
        Prepare();
        (m_kOrigin, m_fGridCellSize, m_iWSplitCount, m_iHSplitCount) = (origin, girdCellSize, xCount, zCount);
        (m_fWidth, m_fHeight) = (xCount * girdCellSize, zCount * girdCellSize);
        m_kGridInfos = new GridInfo[xCount * zCount];
    }

    void Prepare() {
        // Runs in full only the first time; later calls of SetParams keep the meshes, components
        // and materials.
        if (m_kMesh.Alive()) return;
        (m_kMesh, m_kColliderMesh) = (new() { PartCount = 2 }, new());
        var shader = Asset.BuiltIn<Shader>("Unlit/Glass");
        m_kMaterials = [new(shader) { Name = "GroundGridMaterial" }, new(shader) { Name = "GroundGridLineMaterial" }];
        (look, surface) = (SceneObject.Add<MeshRenderer>(), SceneObject.Add<MeshCollider>());
        (look.Mesh, look.Shadows, look.Materials) = (m_kMesh, ShadowMode.Off, [.. m_kMaterials]);
    }

    /// <summary>Shows a cell with this layer alone.</summary>
    public void SetGridInfo(int x, int y, float height, Colour color) {
        // Clears older layers, since the call below only adds one.
        m_kGridInfos[x + y * m_iWSplitCount].m_kLayerDatas?.Clear();
        SetGridInfo(x, y, height, color, 0);
    }

    /// <summary>Shows one more layer of a cell.</summary>
    public void SetGridInfo(int x, int y, float height, Colour color, byte layerIndex) {
        // GridInfo is a struct, so it is changed by reference; a copy would lose the new list and
        // the flag.
        ref var cell = ref m_kGridInfos[x + y * m_iWSplitCount];
        (cell.m_kLayerDatas ??= []).Add(new(true, height, color, layerIndex));
        cell.m_bUse = true;
    }

    public void ResetGridInfo(int x, int y) {
        ref var cell = ref m_kGridInfos[x + y * m_iWSplitCount];
        // The flag hides the cell, and the emptied list is kept for the next layer.
        cell.m_bUse = false;
        cell.m_kLayerDatas?.Clear();
    }

    public void SetLineColor(Colour color) => look!.Material!.SetColour("_Color", color);

    /// <summary>Makes the mesh anew after cells have changed, with lines between them if asked for.</summary>
    public void ComputeMesh(bool gridGround) {
        m_kMesh!.Name = nameof(SceneGrid);
        m_kMesh.Clear();
        m_kVertexBuff.Clear();
        m_kVertexColorBuff.Clear();
        m_kTrianglesBuff.Clear();
        for (int i = 0; i < m_kGridInfos.Length; i++)
            if (m_kGridInfos[i].m_bUse) foreach (var layer in m_kGridInfos[i].m_kLayerDatas!) AddSquare(i % m_iWSplitCount, i / m_iWSplitCount, layer);
        var materials = new List<Material?>();
        // The collider lets go of its mesh before it is rebuilt, and stays without one when there
        // are no squares.
        surface!.Mesh = null;
        // A copy, because the same buffer is emptied below and then takes the indices of the
        // lines.
        int[] triangles = [.. m_kTrianglesBuff];
        if (triangles.Length > 0) {
            // Called while the vertex buffer holds squares only, so the lines never get into the
            // collider.
            SetSurface(triangles);
            materials.Add(m_kMaterials[0]);
        }
        m_kTrianglesBuff.Clear();
        if (gridGround) {
            AddLines();
            materials.Add(m_kMaterials[1]);
        }
        // One part for squares and one for lines, whichever exist, but at least one even for an
        // empty grid.
        m_kMesh.PartCount = Math.Max(1, materials.Count);
        m_kMesh.Positions = [.. m_kVertexBuff];
        m_kMesh.Colours = [.. m_kVertexColorBuff];
        m_kMesh.Normals = [.. Enumerable.Repeat(Vector3.UnitY, m_kVertexBuff.Count)];
        if (triangles.Length > 0) m_kMesh.SetIndices(triangles);
        // Lines are the last part: 1 after squares, 0 when they are alone. That keeps part and
        // material at the same index.
        if (gridGround) m_kMesh.SetIndices([.. m_kTrianglesBuff], materials.Count - 1, lines: true);
        look!.Materials = materials;
    }

    void AddSquare(int column, int row, GridInfo.LayerData layer) {
        if (!layer.m_bUse) return;
        // Index of the first of the four corners added below, on which the triangles build.
        int n = m_kVertexBuff.Count;
        float left = m_fGridCellSize * column + m_fGridPadding, right = m_fGridCellSize * (column + 1) - m_fGridPadding, y = layer.m_fHeight;
        float near = m_fGridCellSize * row + m_fGridPadding, far = m_fGridCellSize * (row + 1) - m_fGridPadding;
        m_kVertexBuff.AddRange([new(left, y, near), new(left, y, far), new(right, y, far), new(right, y, near)]);
        m_kVertexColorBuff.AddRange([layer.m_kColor, layer.m_kColor, layer.m_kColor, layer.m_kColor]);
        // Two triangles that share a diagonal and turn the same way, so both face the same side.
        // With n = 4 they are 4, 5, 6 and 6, 7, 4.
        m_kTrianglesBuff.AddRange([n, n + 1, n + 2, n + 2, n + 3, n]);
    }

    void SetSurface(int[] triangles) {
        m_kColliderMesh!.Clear();
        m_kColliderMesh.Positions = [.. m_kVertexBuff];
        m_kColliderMesh.Indices = triangles;
        var time = Stopwatch.StartNew();
        // Handing over the filled mesh is what the logged time measures.
        surface!.Mesh = m_kColliderMesh;
        GS_Debug.Log("ComputeMesh time:" + time.ElapsedMilliseconds);
    }

    void AddLines() {
        // One line more than there are columns, to close the far edge: 10 columns need 11. They
        // lie at height 0 of the object, whatever the heights of the cells.
        for (int i = 0; i <= m_iWSplitCount; i++) AddLine(new(m_fGridCellSize * i, 0, 0), new(m_fGridCellSize * i, 0, m_fHeight));
        for (int i = 0; i <= m_iHSplitCount; i++) AddLine(new(0, 0, m_fGridCellSize * i), new(m_fWidth, 0, m_fGridCellSize * i));
    }

    void AddLine(Vector3 from, Vector3 to) {
        // The indices are taken before the two points are added, while the count still is the
        // index of the first.
        m_kTrianglesBuff.AddRange([m_kVertexBuff.Count, m_kVertexBuff.Count + 1]);
        m_kVertexBuff.AddRange([from, to]);
        m_kVertexColorBuff.AddRange([Colour.White, Colour.White]);
    }

    /// <summary>
    /// Meshes and materials were made here at run time, so they are destroyed together with the
    /// component.
    /// </summary>
    protected override void OnDestroyed() {
        m_kMesh.DestroyNow();
        m_kColliderMesh.DestroyNow();
        foreach (var material in m_kMaterials) material.DestroyNow();
    }
}
