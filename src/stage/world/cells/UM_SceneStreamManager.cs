/*
 * Cuts a map into square cells and builds a cell when the player first stands in it. OnCreated
 * parses the message and makes one empty slot per cell; SetPlayerPos turns a position into a slot
 * and hands an empty one to CreatMapElement. That merges the meshes at hand, while those still
 * under way, and the materials, are written into the same RenderInfo by their callbacks. A late
 * mesh only marks its cell, and OnLateUpdate merges it again. The request ids are kept until
 * DestoryMapElement gives them back.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Tqmsg;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Builds the scenery of a map out of a message, cell by cell, as the player enters them. What was built stays.</summary>
public sealed partial class UM_SceneStreamManager : Component {
    const int MatrixFloats = 16, PlaceFloats = 4;

    /// <summary>A <see cref="MapInfo"/> in its binary form.</summary>
    [Stored] public TextAsset? textAsset;

    readonly HashSet<int> m_kAllCreatNowId = [];        // what other cells have built already
    /// <summary>
    /// Request ids by path. An entry means that the path was asked for, not that its mesh has come.
    /// </summary>
    readonly Dictionary<string, long> m_kHasLoadMeshPath = new(64);
    readonly Dictionary<string, List<(RenderInfo Cell, int Index)>> waiting = [];
    readonly List<long> m_kAllMatRes = new(128);
    MapInfo? m_kMapInfo;
    /// <summary>
    /// One slot per cell, in the order of the message; null until the player enters it.
    /// </summary>
    RenderInfo?[] m_kRenderInfo = [];

    static IResourceLoad? Loader => CoreSetting.m_kResourceLoader;

    /// <summary>The cells that are built; none where nobody has been.</summary>
    internal ReadOnlySpan<RenderInfo?> Cells => m_kRenderInfo;

    protected override void OnCreated() {
        // Without an asset the bytes are empty, which parses to a map without cells and a split
        // count of 0, so SetPlayerPos returns at once.
        Read(textAsset?.Bytes ?? []);
        LC_WorldManager.Instance.SetStreamScene(this);
    }

    internal void Read(byte[] map) {
        m_kMapInfo = MapInfo.Parser.ParseFrom(map);
        m_kRenderInfo = new RenderInfo?[m_kMapInfo.MKMapElements.Count];
    }

    /// <summary>Builds the cell that the player is in, unless it is there.</summary>
    public void SetPlayerPos(Transform player) {
        if (m_kMapInfo is not { MISplitCount: > 0 } map) return;
        var place = player.Position;
        int x = (int)(place.X / map.MISplitCount), z = (int)(place.Z / map.MISplitCount);
        // Cells lie row by row: with a split count of 50 and 10 cells in a row, a player at X 120,
        // Z 75 gets x 2, z 1 and index 12. As a long, the product can't overflow into a valid
        // index.
        long index = x + (long)z * map.MIRow;
        if (index >= 0 && index < m_kRenderInfo.Length && m_kRenderInfo[index] == null) CreatMapElement((int)index, x, z);
    }

    public void CreatMapElement(int index, int cellX, int cellZ) {
        var cell = m_kMapInfo!.MKMapElements[index];
        var made = m_kRenderInfo[index] = new();
        // A thing counts only with all 16 floats of its matrix: 3 ids with 40 floats leave 2.
        int placed = Math.Min(cell.MKID.Count, cell.MKWorldMatrix4X4.Count / MatrixFloats);
        int count = Math.Min(placed, Math.Min(cell.MKMeshPaths.Count, cell.MKMaterialPaths.Count));
        if (count < cell.MKID.Count) Log.Warning($"Cell {cellX}, {cellZ} of a map tells only {count} of its {cell.MKID.Count} things whole", this);
        var built = new List<int>();
        for (int i = 0; i < count; i++) if (!m_kAllCreatNowId.Contains(cell.MKID[i])) built.Add(i);
        made.m_kCombineInstance = new MeshPart[built.Count];
        for (int j = 0; j < built.Count; j++) {
            // From here on j is the part in the merged mesh and at is the thing in the message.
            // The callbacks keep j.
            int at = built[j];
            made.m_kCombineInstance[j] = new(MeshFor(cell.MKMeshPaths[at], made, j), 0, MatrixAt(cell, at), LightmapAt(cell, at));
        }
        made.m_kElementCombineGameObjcet = new($"Combine({cellX},{cellZ})", Transform);
        made.m_kMatrialInfo = made.m_kElementCombineGameObjcet.Add<MeshRenderer>().Materials;       // they come one by one
        // A null for each part, so that a material can be written to its index in whatever order
        // they come.
        made.m_kMatrialInfo.AddRange(new Material?[built.Count]);
        for (int j = 0; j < built.Count; j++) LoadMaterial(cell.MKMaterialPaths[built[j]], made, j);
        made.m_fLastChangeCombineTime = (float)Time.Real;
        made.AcionCombine();
    }

    /// <summary>
    /// The floats of thing i begin at i * 16, so row 1 of thing 2 begins at 36. Transposing makes
    /// each group of four a column.
    /// </summary>
    static Matrix4 MatrixAt(MapElement cell, int i) {
        var m = cell.MKWorldMatrix4X4;
        return new Matrix4(Row(0), Row(1), Row(2), Row(3)).Transposed;

        Vector4 Row(int r) {
            int first = i * MatrixFloats + r * 4;
            return new(m[first], m[first + 1], m[first + 2], m[first + 3]);
        }
    }

    static Vector4 LightmapAt(MapElement cell, int i) {
        var at = cell.MLightmapScaleOffset;
        int first = i * PlaceFloats;
        // A lightmap place that is missing doesn't cost the thing: it gets scale 1 and offset 0.
        return at.Count < first + PlaceFloats ? new(1, 1, 0, 0) : new(at[first], at[first + 1], at[first + 2], at[first + 3]);
    }

    // ---- what comes later ----

    // Each mesh is asked for once. All that wait for it get it together.
    Mesh? MeshFor(string path, RenderInfo cell, int index) {
        if (!m_kHasLoadMeshPath.TryGetValue(path, out long id)) {
            id = Loader?.LoadUObjectAsync(path, loaded => TakeMesh(path, loaded as Mesh)) ?? 0;
            m_kHasLoadMeshPath.Add(path, id);
        }
        // Looked up after the request, so that a mesh which is there already is used at once
        // instead of waiting for a callback.
        if (Loader?.GetIDObject(id) is Mesh mesh) return mesh;
        if (!waiting.TryGetValue(path, out var all)) waiting.Add(path, all = []);
        all.Add((cell, index));
        return null;
    }

    void TakeMesh(string path, Mesh? mesh) {
        // A mesh that failed drops those that wait, and their parts stay empty. After
        // DestoryMapElement nobody waits, so a late mesh changes nothing.
        if (!waiting.Remove(path, out var all) || mesh == null) return;
        foreach (var (cell, index) in all) {
            cell.m_kCombineInstance[index] = cell.m_kCombineInstance[index] with { Mesh = mesh };
            cell.m_bHasCombineDirt = true;
        }
    }

    void LoadMaterial(string path, RenderInfo cell, int index) {
        // Unlike meshes, materials are requested once per thing, even for the same path, and each
        // request has its own id to unload.
        if (Loader is { } loader) m_kAllMatRes.Add(loader.LoadUObjectAsync(path, loaded => cell.m_kMatrialInfo[index] = loaded as Material));
    }

    // Once a frame, however many meshes came.
    protected override void OnLateUpdate() { foreach (var cell in m_kRenderInfo) if (cell is { m_bHasCombineDirt: true }) cell.AcionCombine(); }

    // ---- the end ----

    public void DestoryMapElement() {
        foreach (long id in m_kAllMatRes) Loader?.UnLoadUObjectByID(id);
        foreach (long id in m_kHasLoadMeshPath.Values) Loader?.UnLoadUObjectByID(id);
        foreach (var cell in m_kRenderInfo) if (cell?.m_kElementMeshInfo is { } mesh && mesh.Alive()) mesh.Destroy();
        m_kAllMatRes.Clear();
        m_kHasLoadMeshPath.Clear();
        waiting.Clear();
        // Without slots SetPlayerPos builds nothing until Read makes new ones.
        m_kRenderInfo = [];
    }

    protected override void OnDestroyed() {
        DestoryMapElement();
        // The next scene may be there already, with one of its own, or an earlier one still.
        if (!LC_WorldManager.IsDestroy() && LC_WorldManager.Instance.m_streamscene == this)
            LC_WorldManager.Instance.SetStreamScene(Scene.FindAll<UM_SceneStreamManager>(includeInactive: true)
                .FindLast(other => other != this && other.Alive()));
    }
}
