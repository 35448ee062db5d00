using System.Numerics;
using System.Text.Json;
using Engine;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Sorts what stands in a large world into sectors: the larger a thing, the further away it is there, in sectors that are larger, too.
/// </summary>
sealed class SectorGrid(Func<ContentNode, Bounds> boxOf) {
    /// <summary>Streaming layers from the smallest things, that are there only close by, to those seen from afar.</summary>
    public static readonly string[] Layers = ["tiny", "near", "mid", "far", "spe"];

    static readonly float[] largest = [1.2f, 3.6f, 9, 15, float.MaxValue], sides = [64, 128, 256, 512, 1024];

    public sealed class Cell(int layer, string name) {
        public int Layer => layer;
        public string Name => name;
        public List<ScenePiece> Pieces { get; } = [];
        public List<ScenePiece> Grass { get; } = [];
        /// <summary>What one walks into: an upright capsule of this radius, or without one the box of the mesh.</summary>
        public List<(ScenePiece Piece, Bounds Mesh, float Radius)> Solids { get; } = [];

        /// <summary>An object template with the solids; none without any.</summary>
        public byte[]? Template => Solids.Count == 0 ? null : JsonSerializer.SerializeToUtf8Bytes(new {
            name, components = new[] { new { type = "LevelStreamingSector" } }, children = Solids.Select(static s => new {
                position = Numbers(s.Piece.Position), rotation = Numbers(s.Piece.Rotation.ToEuler()), scale = Numbers(s.Piece.Scale),
                components = new[] {
                    s.Radius > 0
                        ? (object)new { type = "CapsuleCollider", centre = Numbers(s.Mesh.Centre), radius = s.Radius, height = s.Mesh.Size.Y }
                        : new { type = "BoxCollider", centre = Numbers(s.Mesh.Centre), size = Numbers(s.Mesh.Size) }
                }
            })
        });

        static float[] Numbers(Vector3 v) => [v.X, v.Y, v.Z];
    }

    readonly SortedDictionary<(int Layer, int X, int Z), Cell> cells = [];

    public IEnumerable<Cell> Cells => cells.Values;

    /// <summary>Without a layer its size decides; of a tree that of its crown, without so many metres of stem, which hardly shows from afar.</summary>
    public void Add(ScenePiece piece, int? layer = null, float stem = 0) {
        var box = boxOf(piece.Mesh);
        box.Size -= new Vector3(0, stem, 0);
        At(layer ?? LayerOf(piece.BoxOf(box)), piece.Position).Pieces.Add(piece);
    }

    public void AddSolid(ScenePiece piece, float radius) => At(1, piece.Position).Solids.Add((piece, boxOf(piece.Mesh), radius));

    public void AddGrass(ScenePiece piece) => At(0, piece.Position).Grass.Add(piece);

    public static int LayerOf(Bounds box) => Array.FindIndex(largest, l => Math.Max(box.Size.X, Math.Max(box.Size.Y, box.Size.Z)) <= l);

    /// <summary>The one that somebody has written down.</summary>
    public static int LayerOf(ContentNode name) {
        int index = Array.IndexOf(Layers, name.Text);
        return index >= 0 ? index : throw name.Fault($"expected one of {string.Join(", ", Layers)}");
    }

    Cell At(int layer, Vector3 place) {
        var (x, z) = ((int)MathF.Floor(place.X / sides[layer]), (int)MathF.Floor(place.Z / sides[layer]));
        if (!cells.TryGetValue((layer, x, z), out var cell)) cells.Add((layer, x, z), cell = new(layer, $"{Layers[layer]}_{Word(x)}_{Word(z)}"));
        return cell;

        static string Word(int n) => n < 0 ? $"m{-n}" : $"{n}";
    }
}
