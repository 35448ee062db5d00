using System.Numerics;
using Engine;
using Engine.Maths;
using Format;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>The grass of a subscene: a layer for each mesh, in chunks of a grid, that are culled as a whole.</summary>
sealed class GrassField {
    const int ChunkSide = 4;                            // chunks along each side of a sector

    internal static readonly string[] Names = ["count", "seed", "colour", "height"];

    readonly List<GrassItemData.Source> items = [];
    readonly List<GrassChunkData.Source> chunks = [];
    readonly List<BvhTreeData.Source> trees = [];
    readonly List<GrassLayerData.Source> layers = [];

    public GrassData.Source ToData() => new() { Grasses = items, GrassChunkData = chunks, BvhTreeData = trees, GrassLayerData = layers };

    /// <summary>Spread evenly over the area; the same seed gives the same grass. The blade is the box of the mesh that all of it has.</summary>
    public static GrassData.Source Make(ContentNode grass, Bounds area, int mesh, Bounds blade) {
        grass.Allow(Names);
        var random = new Random(grass.Get("seed")?.Int ?? 0);
        float height = grass.Get("height")?.Number ?? area.Min.Y;
        var colour = grass.Get("colour")?.Colour ?? Colour.White;
        var places = Enumerable.Range(0, grass.Get("count")?.Int ?? 100).Select(_ =>
            (X: random.NextSingle(), Z: random.NextSingle(), Turn: random.NextSingle() * 360, Size: 0.7f + random.NextSingle() * 0.6f));
        var field = new GrassField();
        var poses = places.Select(p => Matrix4.Pose(
            new(area.Min.X + p.X * area.Size.X, height, area.Min.Z + p.Z * area.Size.Z), Quaternion.Euler(0, p.Turn, 0), new Vector3(p.Size)));
        field.Add(mesh, blade, [.. poses], _ => (colour, Vector3.UnitY));
        return field.ToData();
    }

    /// <summary>Each place tells its colour, and which way the ground points up there.</summary>
    public void Add(int mesh, Bounds blade, List<Matrix4> places, Func<Vector3, (Colour, Vector3)> groundAt) {
        int first = items.Count, firstChunk = chunks.Count;
        var around = new List<Bounds>();
        var area = new Bounds(places[0].Point(default), default);
        foreach (var place in places) area.Include(place.Point(default));
        var squares = places.GroupBy(p =>
            (Part(p.Point(default).X - area.Min.X, area.Size.X), Part(p.Point(default).Z - area.Min.Z, area.Size.Z)));
        foreach (var chunk in squares.OrderBy(static c => c.Key)) {
            Bounds? box = null;
            chunks.Add(new() { GrassOffset = items.Count, GrassCount = chunk.Count() });
            foreach (var place in chunk) {
                var (colour, normal) = groundAt(place.Point(default));
                items.Add(new() { Matrix = place, Color = colour, Normal = normal });
                var own = blade.Transformed(place);
                if (box is { } grown) { grown.Include(own); box = grown; } else box = own;
            }
            around.Add(box!.Value);
        }
        var tree = BoxTree.Over(around, [.. Enumerable.Range(firstChunk, around.Count)]);
        trees.Add(tree);
        layers.Add(new() {
            MeshDataIndex = mesh, GrassOffset = first, GrassCount = items.Count - first,
            FirstLeafNodeIndex = Math.Max(0, tree.Node!.FindIndex(static n => n.DataIndex >= 0))
        });
    }

    static int Part(float from, float size) => Math.Min((int)(from / Math.Max(size, 0.001f) * ChunkSide), ChunkSide - 1);
}
