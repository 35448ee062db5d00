/*
 * Builds readable dumps of a loaded map, of an editor's map and of a single editor waypoint. The
 * methods fill static builders that they clear at their start, so they must not run on two threads
 * at once.
 */
using System.Text;
using SceneEditor.Data;

namespace Client.Navigation;

/// <summary>Waypoint maps as text, and what editors have of them.</summary>
public static class WayPointMapUtil {
    const int MostLayers = 127;

    /// <summary>
    /// Two builders, because WayPointMapToStr calls MonsterPointToStr while its own text is half
    /// done; with one, the inner Clear would wipe it.
    /// </summary>
    static readonly StringBuilder point = new(), map = new();

    public static string WayPointRuntimeDataToStr(WayPointMapRuntimeData data) {
        // ReadFromFile lets through at most 65535 each way, and that product, 4294836225, still
        // fits a uint.
        map.Clear().AppendLine($"WayPointRuntimeData: width:{data.Width}, height:{data.Height}").AppendLine($"normalDataCount:{data.Width * data.Height}");
        // Running z inside x makes index the same as CalcGridIndex.
        for (int x = 0, index = 0; x < data.Width; x++)
            for (int z = 0; z < data.Height; z++, index++) {
                // Reads the file once for each cell, so the map's file has to be open, and a large
                // map takes long.
                map.AppendLine($"\t index:{index}, x:{x}, z:{z}, wayPointRef:{data.GetWayPointRef(x, z, 0)}");
                // Stops at the first gap: of layers 1, 2 and 4 it shows 1 and 2. It asks the
                // dictionary itself because GetWayPointRef would log an error at the end of each
                // cell.
                for (int layer = 1; layer <= MostLayers && data.GridLayerDict.TryGetValue(data.BuildGridLayerKey(x, z, layer), out uint id); layer++)
                    map.AppendLine($"\t\t layer:{layer}, pointRef:{id}");
            }
        map.AppendLine("MonsterPointInfo:");
        foreach (var node in data.WayPointNodeDict.Values) map.Append(node);
        return map.ToString();
    }

    public static string MonsterPointToStr(MonsterPoint monsterPoint) {
        point.Clear().AppendLine($"monsterPoint: id:{monsterPoint.MLId}, pos:{monsterPoint.MIPosX}, {monsterPoint.MIPosZ}, layer:{monsterPoint.MILayer}");
        point.AppendLine("\t linkData:");
        for (int i = 0; i < monsterPoint.MKLinks.Count; i++)
            point.AppendLine($"\t\t i:{i}, target:{monsterPoint.MKLinks[i].MITarget}, cost:{monsterPoint.MKLinks[i].MFCost}");
        point.AppendLine("\t monsterIdData:");
        for (int i = 0; i < monsterPoint.MKMonsterIds.Count; i++) point.AppendLine($"\t\t i:{i}, monsterId:{monsterPoint.MKMonsterIds[i]}");
        return point.ToString();
    }

    public static string WayPointMapToStr(WayPointMap wayPointMap) {
        map.Clear().AppendLine($"WayPointMapData: width:{wayPointMap.MIWidth}, height:{wayPointMap.MIHeight}");
        map.AppendLine($"normalDataCount:{wayPointMap.MKMapGridRefs.Count}");
        for (int i = 0; i < wayPointMap.MKMapGridRefs.Count; i++) {
            map.AppendLine($"\t i:{i}, wayPointRef:{wayPointMap.MKMapGridRefs[i].MIWayPointRef}");
            // Here the layers carry their own index, so gaps between them don't hide any.
            foreach (var layer in wayPointMap.MKMapGridRefs[i].LayerDatas)
                map.AppendLine($"\t\t layer:{layer.MILayerIndex}, wayPointRef:{layer.MIWayPointRef}");
        }
        map.AppendLine("MonsterPointInfo:");
        // The text of a waypoint already ends its last line, so AppendLine leaves an empty one
        // between two of them.
        foreach (var monsterPoint in wayPointMap.MKMonsterPoints.Values) map.AppendLine(MonsterPointToStr(monsterPoint));
        return map.ToString();
    }

    // Ways and files come from the loaded map and the builder; these have never had more to say.

    public static List<int>? FindShortestPath(int startWayPointRef, int endWayPointRef) => null;
    public static void ReadWayPointNode(nint filePtr, Dictionary<uint, WayPointNode> wayPointNodeDict) { }
    public static byte[]? ConvertToWayPointDataBytes(WayPointMap wayPointMap) => null;
}
