using System.Numerics;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>The look of a kind of ground that needs no picture: soft spots of two colours that go on at the edges. Opacity is how far a spot stands out.</summary>
sealed record GroundTile(string Name, string Low, string High, int Spots, float Stretch = 1) {
    /// <summary>Pixels a side, unless other layers of the terrain have pictures.</summary>
    public const int Side = 256;

    static readonly GroundTile[] all = [
        new("sand", "#D9BF8E", "#EBD7AC", 7, 3), new("grass", "#8BA556", "#9DB35A", 9), new("meadow", "#9BB156", "#B4BD62", 6), new("scrub", "#4F7050", "#5F825C", 8), new("earth", "#7E6248", "#9A7A58", 8),
        new("rock", "#7C7A7E", "#9C9790", 5, 2), new("fields", "#B9A455", "#D2BC6A", 12, 6), new("path", "#9C9488", "#B8AD9C", 12)
    ];

    public static string Names => string.Join(", ", all.Select(static t => t.Name));
    public static GroundTile? Find(string name) => Array.Find(all, t => t.Name == name);

    public byte[] Paint(int side) {
        var (low, high) = (Colour.Parse(Low), Colour.Parse(High));
        var pixels = new byte[side * side * 4];
        for (int y = 0, at = 0; y < side; y++)
            for (int x = 0; x < side; x++, at += 4) {
                float u = (float)x / side, v = (float)y / side;
                float spot = Spot(u, v, Spots, 0) * 0.5f + Spot(u, v, Spots * 3, 1) * 0.28f + Spot(u, v, Spots * 9, 2) * 0.22f;
                float edge = Math.Clamp((spot - 0.5f) * 4 + 0.5f, 0, 1);
                var colour = Vector3.Lerp(new(low.R, low.G, low.B), new(high.R, high.G, high.B), edge) * 255;
                (pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]) = ((byte)colour.X, (byte)colour.Y, (byte)colour.Z, (byte)(Math.Clamp(spot, 0, 1) * 255));
            }
        return pixels;
    }

    // Smooth noise that repeats after a whole picture.
    float Spot(float u, float v, int across, int octave) {
        int up = Math.Max(1, (int)MathF.Round(across * Stretch));
        (u, v) = (u * across, v * up);
        int x = (int)u, y = (int)v;
        return Grid.Between(Value(x, y), Value(x + 1, y), Value(x, y + 1), Value(x + 1, y + 1), Soft(u - x), Soft(v - y));

        float Value(int i, int k) {
            uint h = (uint)((i % across) * 73856093 ^ (k % up) * 19349663 ^ (octave + Name.Length * 7 + Name[0]) * 83492791);
            h = (h ^ h >> 13) * 0x5bd1e995;
            return ((h ^ h >> 15) & 0xFFFF) / 65535f;
        }
        static float Soft(float t) => t * t * (3 - 2 * t);
    }
}
