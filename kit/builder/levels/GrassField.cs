using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Maths;
using Format;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>The grass of a subscene: one layer, in chunks of a grid, that are culled as a whole.</summary>
static class GrassField {
    const int ChunkSide = 4;                            // chunks along each side of a sector

    /// <summary>The same seed gives the same grass. The blade is the box of the mesh that all of it has.</summary>
    public static GrassData.Source Make(ContentNode grass, Bounds area, Bounds blade) {
        grass.Allow("count", "seed", "colour", "height");
        var random = new Random(grass.Get("seed")?.Int ?? 0);
        var colour = grass.Get("colour")?.Colour ?? Colour.White;
        float height = grass.Get("height")?.Number ?? area.Min.Y;
        var places = Enumerable.Range(0, grass.Get("count")?.Int ?? 100).Select(_ => (X: random.NextSingle(), Z: random.NextSingle(), Turn: random.NextSingle() * 360, Size: 0.7f + random.NextSingle() * 0.6f));
        var (items, chunks, around) = (new List<GrassItemData.Source>(), new List<GrassChunkData.Source>(), new List<Bounds>());
        foreach (var chunk in places.GroupBy(static p => ((int)(p.X * ChunkSide), (int)(p.Z * ChunkSide))).OrderBy(static c => c.Key)) {
            Bounds? box = null;
            chunks.Add(new() { GrassOffset = items.Count, GrassCount = chunk.Count() });
            foreach (var (x, z, turn, size) in chunk) {
                var at = new Vector3(area.Min.X + x * area.Size.X, height, area.Min.Z + z * area.Size.Z);
                items.Add(new() { Matrix = Matrix4.Pose(at, Quaternion.Euler(0, turn, 0), new Vector3(size)), Color = colour, Normal = Vector3.UnitY });
                var own = blade.Transformed(items[^1].Matrix);
                if (box is { } grown) { grown.Include(own); box = grown; } else box = own;
            }
            around.Add(box!.Value);
        }
        var tree = BoxTree.Over(around);
        return new() {
            Grasses = items, GrassChunkData = chunks, BvhTreeData = [tree],
            GrassLayerData = [new() { GrassCount = items.Count, FirstLeafNodeIndex = Math.Max(0, tree.Node!.FindIndex(static n => n.DataIndex >= 0)) }]
        };
    }
}
