/*
 * Builds one upright wall mesh for a group of obstacles. GenMesh finds the wall object through the
 * first obstacle, so OnMoifyReplacers has to enter it in m_kReplacerToRenderGos beforehand.
 * FindOutline then collects the cell edges that face out of the group, and Build turns each into a
 * rectangle. The lists are shared by all calls and emptied at the start of each step, so they hold
 * only the latest group.
 */
using System.Numerics;
using Engine.Graphics;
using Vexmoor;
using static Client.Navigation.PF_AStar;

namespace Client.Navigation;

// The wall itself: ten metres high, along the outline of all cells.
public sealed partial class SceneAirWallEfffectController {
    const float WallHeight = 10;

    readonly List<(int X, int Z)> m_kAirWallLines = [];                                 // two points an edge
    readonly HashSet<int> m_kUnwalkebaleGridInAirWallGroup = [];
    readonly List<Vector3> m_kTempVertsBuffer = [];
    readonly List<Vector2> m_kTempUvsBuffer = [];
    readonly List<int> m_kTempIndexesBuffer = [];

    /// <summary>Makes the wall of some obstacles that hang together; the first one has the object for it.</summary>
    public void GenMesh(List<GridReplacer>? curGroupReps) {
        if (curGroupReps == null) GS_Debug.LogError("GenMesh curGroupReps is null!");
        else if (curGroupReps.Count == 0) GS_Debug.LogError("GenMesh curGroupReps.count is lessEqual 0! count:{0}", curGroupReps.Count);
        else if (curGroupReps[0] is not { } first) GS_Debug.LogError("GenMesh firstRep is null!");
        else if (!m_kReplacerToRenderGos.TryGetValue(first.m_usId, out var wall)) GS_Debug.LogError("GenMesh go is null! firstRep.id:{0}", first.m_usId);
        else if (wall.Get<MeshRenderer>()?.Mesh is not { } mesh) GS_Debug.LogError("GenMesh meshFilter is null! rep.id:{0}", first.m_usId);
        else {
            // Has to come first: Build and FindGround read the edges that this leaves in
            // m_kAirWallLines.
            FindOutline(curGroupReps);
            Build(mesh);
        }
    }

    void FindOutline(List<GridReplacer> group) {
        m_kAirWallLines.Clear();
        m_kUnwalkebaleGridInAirWallGroup.Clear();
        // A set, so a cell that two obstacles cover is outlined once.
        foreach (var replacer in group) m_kUnwalkebaleGridInAirWallGroup.UnionWith(replacer.m_kGrids.Keys);
        foreach (int cell in m_kUnwalkebaleGridInAirWallGroup) {
            var (x, z) = CellOfId(cell);
            // An edge is kept only where the neighbour is not in the group. Cells (5, 7) and (6,
            // 7) give three edges each and none at x = 6 between them: 6 edges, 12 points.
            if (IsOutside(x + 1, z)) m_kAirWallLines.AddRange([(x + 1, z), (x + 1, z + 1)]);
            if (IsOutside(x - 1, z)) m_kAirWallLines.AddRange([(x, z), (x, z + 1)]);
            if (IsOutside(x, z + 1)) m_kAirWallLines.AddRange([(x, z + 1), (x + 1, z + 1)]);
            if (IsOutside(x, z - 1)) m_kAirWallLines.AddRange([(x, z), (x + 1, z)]);
        }

        bool IsOutside(int x, int z) => !m_kUnwalkebaleGridInAirWallGroup.Contains(GetGridId(x, z));
    }

    void Build(Mesh mesh) {
        float low = FindGround(), high = low + WallHeight;
        m_kTempVertsBuffer.Clear();
        m_kTempUvsBuffer.Clear();
        m_kTempIndexesBuffer.Clear();
        for (int i = 0; i < m_kAirWallLines.Count; i += 2) {
            // n is the number of this edge's first corner. Edges share no corners, so the second
            // edge has n = 4 and the triangles 4, 5, 6 and 4, 6, 7.
            var (a, b, n) = (m_kAirWallLines[i], m_kAirWallLines[i + 1], m_kTempVertsBuffer.Count);
            m_kTempVertsBuffer.AddRange([new(a.X, low, a.Z), new(a.X, high, a.Z), new(b.X, high, b.Z), new(b.X, low, b.Z)]);
            m_kTempUvsBuffer.AddRange([new(0, 0), new(0, 1), new(1, 1), new(1, 0)]);
            m_kTempIndexesBuffer.AddRange([n, n + 1, n + 2, n, n + 2, n + 3]);
        }
        mesh.Clear();
        mesh.Positions = [.. m_kTempVertsBuffer];
        mesh.Uv = [.. m_kTempUvsBuffer];
        mesh.Indices = [.. m_kTempIndexesBuffer];
    }

    // Where the first corner stands that one can walk to.
    float FindGround() {
        // A point is asked about as the cell that begins there. The height found serves the whole
        // wall, so its foot is level even on a slope; with no walkable point it stands at 0.
        foreach (var (x, z) in m_kAirWallLines) {
            if (TqSpace.IsInitialized ? TqSpace.IsWalkable(x, z) : PF_AStar.Instance.IsWalkable(x, 0, z))
                return TqSpace.IsInitialized ? TqSpace.GetHighestWalkHeight(x, z) : GetMeshHeightLua(x, 0, z, true);
        }
        return 0;
    }
}
