/*
 * Builds maps that hold a record for each cell, either empty or decoded. Decoding goes from file
 * to bytes to message, each stage returning what the next one says. Failed reads and parses are
 * logged; a bad size or cell only gives false. The path finder comes last, over the filled cells.
 */
using Google.Protobuf;
using MapProto;
using Vexmoor;

namespace Client.Navigation;

// Maps in the old form, with a record for each cell.
public sealed partial class MapInfo {
    public static MapInfo CreatWithEmptyData(int width, int height) {
        var map = new MapInfo(width, height, null);
        map.InitAStar();
        return map;
    }

    public static bool DecodeFromFile(string path, out MapInfo? mapInfo) {
        mapInfo = null;
        try { return DecodeFromBytes(path, File.ReadAllBytes(path), out mapInfo); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            GS_Debug.LogError("{0} can't be read: {1}", path, e.Message);
            return false;
        }
    }

    public static bool DecodeFromBytes(string mapPath, byte[] bytes, out MapInfo? mapInfo) {
        mapInfo = null;
        try { return DecodeFromData(mapPath, MapData.Parser.ParseFrom(bytes), out mapInfo); } catch (InvalidProtocolBufferException e) {
            GS_Debug.LogError("{0} is no map: {1}", mapPath, e.Message);
            return false;
        }
    }

    /// <summary>False at the first cell that lies outside; the map then has those before it.</summary>
    public static bool DecodeFromData(string mapPath, MapData mapData, out MapInfo? mapInfo) {
        mapInfo = null;
        // The constructor cuts sizes to 16 bits: 65536 would become 0 columns. Such a map is
        // refused and stays null.
        if (mapData.Width is < 0 or > ushort.MaxValue || mapData.Height is < 0 or > ushort.MaxValue) return false;
        mapInfo = new(mapData.Width, mapData.Height, null) { SceneName = mapPath };
        foreach (var node in mapData.Nodes) {
            // As unsigned, -1 becomes 4294967295, so one comparison catches both ends. The map
            // handed out here has no path finder yet, so its PathFind returns false.
            if ((uint)node.X >= mapInfo.ColumnCount || (uint)node.Z >= mapInfo.RowCount) return false;
            var grid = mapInfo._grids![node.X][node.Z];
            (grid.Walkable, grid.GridLevel, grid.MeshY) = (node.Walkable == 1, (byte)node.GridLevel, node.MeshY);
            // For a cell that comes twice, the later node wins, but without layers it leaves the
            // earlier ones.
            if (node.Layers.Count > 0) grid.m_kOtherLayerDatas = [.. node.Layers.Select(static l => new OtherLayerData {
                m_iLayerIndex = (byte)l.LayerId, m_iMeshY = l.Height, m_bWalkable = l.Walkable == 1, m_iGridLevel = (byte)l.GridLevel
            })];
        }
        mapInfo.InitAStar();
        return true;
    }
}
