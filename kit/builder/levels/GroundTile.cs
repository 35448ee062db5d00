using System.Numerics;
using Engine.Maths;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>
/// The look of a kind of ground that needs no picture: a soft base of two colours, and what lies on it, painted mark by mark. It goes on at the
/// edges. Opacity is how far something stands out: stones of a path show between the grass at its edge.
/// </summary>
sealed record GroundTile(string Name, string Low, string High, int Spots, params GroundMarks[] Marks) {
    /// <summary>Pixels a side, unless other layers of the terrain have pictures.</summary>
    public const int Side = 512;

    // From below to above. Sizes are parts of the tile's side.
    static readonly GroundTile[] all = [
        new("sand", "#D9BF8E", "#E6D0A0", 5, new("Ripple", 260, 0.07f, 0.013f, "#D3B884", "#EFDDB2"), new("Stone", 60, 0.004f, 0.009f, "#B9A88C", "#F1E6D2")),
        new("grass", "#7C9A4C", "#8FAA54", 6, new("Blade", 2600, 0.06f, 0.0075f, "#6F8F49", "#A4BA5E"), new("Leaf", 260, 0.011f, 0.02f, "#7A9A4B", "#A9BF66")),
        new("meadow", "#8EA750", "#A3B75A", 5, new("Blade", 2300, 0.075f, 0.007f, "#829E4C", "#C0C76C"), new("Leaf", 140, 0.01f, 0.016f, "#8FAA50", "#C4CB74")),
        new("scrub", "#5C7C4E", "#6C8C58", 5, new("Leaf", 1100, 0.01f, 0.02f, "#587850", "#76945C"), new("Leaf", 45, 0.009f, 0.016f, "#77704A", "#8C8354"), new("Blade", 260, 0.07f, 0.006f, "#5A7A4E", "#7A965A")),
        new("earth", "#8C6F50", "#9F8160", 4, new("Stone", 240, 0.008f, 0.024f, "#876B4D", "#A58763"), new("Blade", 240, 0.045f, 0.005f, "#8F8A54", "#B0A468"), new("Stone", 50, 0.008f, 0.018f, "#9A9186", "#BBB0A0")),
        new("rock", "#7C7A7E", "#8E8A86", 4, new("Stone", 300, 0.06f, 0.18f, "#7C797C", "#9A958F"), new("Stone", 60, 0.01f, 0.03f, "#858183", "#A39E96")),
        new("fields", "#B09A4E", "#C4AC5C", 5, new GroundMarks("Row", 3000, 0.07f, 0.008f, "#A38C46", "#DCC676")),
        new("path", "#B39A74", "#C2AA84", 4, new("Stone", 150, 0.006f, 0.013f, "#AA9270", "#C8B18C"), new("Stone", 30, 0.01f, 0.022f, "#A99C88", "#C0B29A"), new("Stone", 120, 0.003f, 0.008f, "#AC9D84", "#CABB9F"))
    ];

    public static string Names => string.Join(", ", all.Select(static t => t.Name));
    public static GroundTile? Find(string name) => Array.Find(all, t => t.Name == name);

    public byte[] Paint(int side) {
        var points = new Vector4[side * side];
        var (low, high) = (Of(Low), Of(High));
        int seed = Name.Length * 7 + Name[0];
        for (int y = 0, at = 0; y < side; y++)
            for (int x = 0; x < side; x++, at++) {
                float spot = Spot((float)x / side, (float)y / side, Spots, seed) * 0.65f + Spot((float)x / side, (float)y / side, Spots * 4, seed + 1) * 0.35f;
                points[at] = new(Vector3.Lerp(low, high, Ground.Soft(spot * 2 - 0.5f)), 0.3f + spot * 0.2f);
            }
        var random = new Random(seed);
        foreach (var marks in Marks) marks.Paint(points, side, random);
        var pixels = new byte[side * side * 4];
        for (int i = 0; i < points.Length; i++) for (int k = 0; k < 4; k++) pixels[i * 4 + k] = (byte)(Math.Clamp(points[i][k], 0, 1) * 255 + 0.5f);
        return pixels;
    }

    public static Vector3 Of(string colour) => Colour.Parse(colour) is var c ? new(c.R, c.G, c.B) : default;

    // Smooth noise that repeats after a whole picture.
    public static float Spot(float u, float v, int across, int seed) {
        (u, v) = (u * across, v * across);
        int x = (int)u, y = (int)v;
        return Grid.Between(Value(x, y), Value(x + 1, y), Value(x, y + 1), Value(x + 1, y + 1), Ground.Soft(u - x), Ground.Soft(v - y));

        float Value(int i, int k) => Noise.Hash(i % across, k % across, seed);
    }
}
