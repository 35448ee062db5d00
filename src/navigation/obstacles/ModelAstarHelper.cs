using System.Numerics;
using Client.Content;
using Google.Protobuf;
using MapProto;
using Vexmoor;
using static Client.Navigation.PF_AStar;

namespace Client.Navigation;

/// <summary>Lays the surfaces of models over the path finder's map, as those of ladders and gates.</summary>
public static class ModelAstarHelper {
    static readonly Dictionary<string, int> m_kFileToId = [];
    static readonly Dictionary<int, SurfaceMaskData> m_kAllSurfaceMaskDatas = [];
    static int m_iIdCounter = 1;

    /// <summary>The number of a mask file, which is read the first time; -1 when it can't be.</summary>
    public static int LoadDataFromFile(string assetPath) {
        if (m_kFileToId.TryGetValue(assetPath, out int id)) return id;
        if (Read(assetPath, NewResourceManager.Instance.LoadByteFromFile(assetPath)) is not { } data) return -1;
        m_kAllSurfaceMaskDatas.Add(m_iIdCounter, data);
        return m_kFileToId[assetPath] = m_iIdCounter++;
    }

    internal static SurfaceMaskData? Read(string name, byte[]? bytes) {
        if (bytes == null) {
            GS_Debug.LogError("模型格子数据加载失败1:" + name + " Error!!!");
            return null;
        }
        try {
            return SurfaceMaskData.Parser.ParseFrom(bytes);
        } catch (InvalidProtocolBufferException) {
            GS_Debug.LogError("模型格子数据加载失败2:" + name + " Error!!!");
            return null;
        }
    }

    public static GridReplacer? SyncToGridReplacer(GridReplacer? gridReplacer, int dataId, float x, float y, float z, float rot, int priority) =>
        SyncToGridReplacer(gridReplacer, dataId, new(x, y, z), rot, priority);

    /// <summary>Gives a replacer, or a new one, the cells that a surface covers at a place, turned by degrees.</summary>
    public static GridReplacer? SyncToGridReplacer(GridReplacer? gridReplacer, int dataId, Vector3 pos, float rot, int priority) {
        if (!m_kAllSurfaceMaskDatas.TryGetValue(dataId, out var data)) {
            GS_Debug.LogError("没有找到Id为:" + dataId + "的物体格子信息 Error!!!");
            return null;
        }
        var finder = PF_AStar.Instance;
        gridReplacer ??= finder.CreateReplacer();
        if (!finder.HasReplacer(gridReplacer)) finder.AddReplacer(gridReplacer, true);          // also one that was removed: a gate that is shut again
        finder.ClearReplacer(gridReplacer);
        gridReplacer.m_iPriority = priority;
        Lay(gridReplacer, data, pos, rot);
        finder.UpdateReplacer(gridReplacer);
        return gridReplacer;
    }

    internal static void Lay(GridReplacer gridReplacer, SurfaceMaskData data, Vector3 pos, float rot) {
        var turn = Quaternion.CreateFromAxisAngle(Vector3.UnitY, rot * MathF.PI / 180);
        var (x, z) = ((int)MathF.Round(pos.X), (int)MathF.Round(pos.Z));
        foreach (var node in data.NodeDatas) {
            if (!node.BHeightValid) continue;
            var place = Vector3.Transform(new(node.X - data.CenterX, 0, node.Z - data.CenterZ), turn);
            gridReplacer.AddGrid(x + Nearest(place.X), z + Nearest(place.Z), node.BWalkAble, (byte)node.GridLevel, node.Height * 10);
        }
    }

    // Halves all go the same way, also those that a turn has made a little less: neighbours stay neighbours, and a gate has no holes.
    static int Nearest(float offset) => (int)MathF.Floor(offset + 0.501f);

    public static void RemoveReplacer(GridReplacer gridReplacer) => PF_AStar.Instance.RemoveReplacer(gridReplacer, true);

    /// <summary>Forgets all mask files; their numbers are not given again.</summary>
    public static void Clear() {
        m_kFileToId.Clear();
        m_kAllSurfaceMaskDatas.Clear();
    }
}
