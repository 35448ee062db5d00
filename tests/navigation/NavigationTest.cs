/*
 * Turns text pictures into map files and opens them as the map that walkability is asked of. Draw
 * fills a writer, Save puts bytes into a file of their own, and Open parses that file, sets Map
 * and prepares the search. The constructor points static hooks of the grid code at Map, which they
 * read at each call, so Map must be set before they are asked. Dispose lets go of the map and the
 * hooks.
 */
using Client.Base;
using Client.Navigation;
using Engine.Tests;

namespace Navigation.Tests;

/// <summary>Makes small maps out of text: a digit is a height in metres, # a wall, a blank nothing; the first line has the highest z.</summary>
public abstract class NavigationTest : EngineTest {
    int files;

    protected NavigationTest() {
        SceneLayers.Register();
        GridData.isWalkableFunc = (x, z, layer) => Map!.GetGridNormalDataPtrIsWalkable(x, z, layer);
        MapInfo.isGridShootable = (x, z, layer, level) => Map!.GetGridNormalDataPtrIsWalkable(x, z, layer);
    }

    /// <summary>The one that walkability is asked of.</summary>
    protected MapInfo? Map { get; set; }

    internal static GridMapWriter Draw(string picture, int blockSize = 30) {
        string[] lines = picture.Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
        var writer = new GridMapWriter(lines[0].Length, lines.Length, blockSize);
        // Rows are counted from the end: of three lines, z 0 takes the last and z 2 the first.
        for (int z = 0; z < lines.Length; z++)
            for (int x = 0; x < lines[0].Length; x++)
                if (lines[^(z + 1)][x] is var sign and not '.')
                    writer.Set(x, z, char.IsDigit(sign) ? new GridMapWriter.Layer(sign - '0', true) : new GridMapWriter.Layer(0, false, 3));
        return writer;
    }

    protected string Save(byte[] bytes) {
        string path = Path.Combine(TemporaryFolder, $"map{files++}.bytes");
        File.WriteAllBytes(path, bytes);
        return path;
    }

    internal MapInfo Open(GridMapWriter writer, bool all = true) {
        var data = DynamicMapData.ParseFromFilePath(Save(writer.Write()), all)!;
        Map = new(data.MapHeadInfo.Width, data.MapHeadInfo.Height, data);
        Map.InitAStar();
        return Map;
    }

    public override void Dispose() {
        Map?.DynamicMapData?.Dispose();
        (GridData.isWalkableFunc, MapInfo.isGridShootable) = (null, null);
        base.Dispose();
    }
}

static class Cells {
    public static unsafe bool GetGridNormalDataPtrIsWalkable(this MapInfo map, int x, int z, int layer) {
        var cell = map.GetGridNormalDataPtr(x, z, layer);
        // Where there is no cell the pointer is null, which counts as not walkable.
        return cell != null && cell->Walkable;
    }
}
