using Client.Navigation;
using Engine;
using Engine.Assets;
using Google.Protobuf;
using MapProto;

namespace Builder;

/// <summary>A surface that scripts put into a scene, as a ladder that leads up a wall: "ladder.mask.json" gives mgd_ladder.bytes.</summary>
sealed class MaskImporter : IImporter {
    internal static readonly string[] Names = ["rows", "centre"];

    const int Most = 4096;

    public int Version => 2;
    public string KeyOf(string path) => StoredForms.Walking;
    public bool NeedsMainThread => false;
    public bool Takes(string path) => path.EndsWith(".mask.json", StringComparison.Ordinal);

    /// <summary>
    /// "rows" has heights in metres, or null where there is nothing, a metre each; the first row lies farthest ahead. "centre" is the cell
    /// that is put down, and about which it turns.
    /// </summary>
    public void Import(Source file) {
        file.Node.Allow(Names);
        var rows = file.Node.Get("rows")?.List ?? [];
        int width = rows.Count > 0 ? rows[0].List.Count : 0;
        if (width == 0 || width * rows.Count > Most || rows.Exists(r => r.List.Count != width))
            throw file.Node.Fault($"expected \"rows\" of equal length with up to {Most} heights");
        float[] centre = file.Node.Get("centre")?.Numbers(2) ?? [0, 0];
        var mask = new SurfaceMaskData { XLength = width, ZLength = rows.Count, CenterX = (int)centre[0], CenterZ = (int)centre[1] };
        for (int x = 0; x < width; x++)
            for (int z = 0; z < rows.Count; z++) {
                var height = rows[^(z + 1)].List[x];
                mask.NodeDatas.Add(height.IsNull ? new MaskNodeData { X = x, Z = z } : new() {
                    X = x, Z = z, Height = (int)MathF.Round(height.Number * DynamicMapDataConst.MESH_Y_PRECISION), BHeightValid = true, BWalkAble = true
                });
            }
        string folder = file.Path[..(file.Path.LastIndexOf('/') + 1)];
        file.AddFor($"{folder}mgd_{AssetData.NameOf(file.Path).ToLowerInvariant()}.bytes", typeof(TextAsset), mask.ToByteArray());
    }
}
