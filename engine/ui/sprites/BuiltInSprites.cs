/*
 * Registers control shapes as sprites whose pixels are computed, not loaded. Start pairs each name
 * with a function giving a point's signed distance from the outline, negative inside, and Add
 * turns that into the alpha of a white texture.
 */
using System.Runtime.InteropServices;
using Engine.Assets;
using Engine.Graphics;

namespace Engine.UI;

/// <summary>White shapes for the built-in controls, drawn when they are first needed: give them a colour.</summary>
static class BuiltInSprites {
    public static void Start() {
        // Twice as fine as a unit, for large screens.
        Add("UI/Plate", 40, 17, p => Box(p, new(20), new(20), 16));
        // Reaches 1 pixel to both sides of its line, so the outer edge (19 + 1, corner 15 + 1)
        // matches the plate's.
        Add("UI/Frame", 40, 17, p => MathF.Abs(Box(p, new(20), new(19), 15)) - 1);
        Add("UI/Round", 64, 0, p => Vector2.Distance(p, new(32)) - 31);
        Add("UI/Check", 64, 0, p => MathF.Min(Line(p, new(12, 33), new(26, 18)), Line(p, new(26, 18), new(52, 47))) - 4.5f);
        Add("UI/Arrow", 64, 0, p => MathF.Min(Line(p, new(16, 40), new(32, 24)), Line(p, new(32, 24), new(48, 40))) - 4);
    }

    static void Add(string name, int size, int border, Func<Vector2, float> distance) => Asset.AddBuiltIn(name, () => {
        var texture = new Texture2D(size, size, mips: true) { Name = name, Wrap = TextureWrap.Clamp, Filter = TextureFilter.Trilinear };
        var pixels = MemoryMarshal.Cast<byte, Colour32>(texture.Pixels.Span);
        // Sampled at pixel centres; distance -0.5 gives alpha 1, 0 gives 0.5 and 0.5 gives 0,
        // which smooths the edge.
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++)
                pixels[y * size + x] = new Colour(1, 1, 1, Calc.Clamp(0.5f - distance(new(x + 0.5f, y + 0.5f)), 0, 1));
        texture.Upload();
        return new Sprite(texture, pixelsPerUnit: 200) { Border = new(border) };
    });

    // How far outside of a shape a point lies, in pixels.
    static float Box(Vector2 p, Vector2 middle, Vector2 half, float corner) {
        // On the plate, (40, 20) gives (16, -4), so 16 + 0 - 16 = 0: on the edge.
        var away = Vector2.Abs(p - middle) - half + new Vector2(corner);
        return Vector2.Max(away, default).Length() + MathF.Min(0, MathF.Max(away.X, away.Y)) - corner;
    }

    static float Line(Vector2 p, Vector2 from, Vector2 to) {
        var way = to - from;
        // The clamp rounds the ends; equal ends would divide by zero.
        return Vector2.Distance(p, from + way * Calc.Clamp(Vector2.Dot(p - from, way) / way.LengthSquared(), 0, 1));
    }
}
