/*
 * Paints each member of a JSON object as a rounded rectangle and yields it as a PNG with sprite
 * options, which are written as JSON text and parsed at once. Draw is an iterator: a plate is
 * checked and painted only when the caller reaches it, so a fault in a later one comes after
 * earlier ones were given.
 */
using System.Numerics;
using System.Text;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>Plates that an atlas has of a few numbers: round corners and an edge. They stretch between their corners.</summary>
static class PlatePictures {
    internal static readonly string[] Names = ["size", "round", "colour", "edge", "edgeWidth", "border"];

    public static IEnumerable<SpriteImporter.Picture> Draw(Source file, ContentNode plates) {
        foreach (var (name, plate) in plates.Members) {
            plate.Allow(Names);
            float[] size = (plate.Get("size") ?? throw plate.Fault("expected a \"size\": width and height in pixels")).Numbers(2);
            if (size[0] is not (>= 1 and <= 1024) || size[1] is not (>= 1 and <= 1024)) throw plate.Get("size")!.Fault("expected 1 to 1024 pixels");
            float round = plate.Get("round")?.Number ?? 0, edgeWidth = plate.Get("edgeWidth")?.Number ?? 0, border = plate.Get("border")?.Number ?? 0;
            int width = (int)size[0], height = (int)size[1];
            // Half the shorter side is the largest radius: 40 by 20 with round 30 gets 10.
            var picture = Paint(width, height, Math.Min(round, Math.Min(size[0], size[1]) / 2), ColourOf(plate, "colour"), ColourOf(plate, "edge"), edgeWidth);
            string options = $"\"area\": [0, 0, {width}, {height}]";
            // Invariant writes 2.5 with a point in each culture; a comma would make two numbers of
            // it in the JSON list.
            if (border > 0) options += FormattableString.Invariant($", \"border\": [{border}, {border}, {border}, {border}]");
            byte[] sprites = Encoding.UTF8.GetBytes($"{{ \"parts\": {{ \"{name}\": {{ {options} }} }} }}");
            yield return new(file.Path, Png.Write(picture, width, height), ContentNode.Read(file.Path, sprites));
        }
    }

    static Colour ColourOf(ContentNode plate, string name) =>
        Colour.TryParse(plate.Get(name)?.Text ?? "#FFFFFF", out var colour) ? colour : throw plate.Get(name)!.Fault("expected a colour such as \"#1C2333D0\"");

    static byte[] Paint(int width, int height, float round, Colour colour, Colour edge, float edgeWidth) {
        var picture = new byte[width * height * 4];
        for (int y = 0, at = 0; y < height; y++)
            for (int x = 0; x < width; x++, at += 4) {
                var half = new Vector2(width, height) / 2;
                var corner = Vector2.Abs(new Vector2(x + 0.5f, y + 0.5f) - half) - half + new Vector2(round);
                // Distance from the pixel's centre to the outline, positive inside. At 20 by 20
                // with round 4, pixel (0, 0) has corner (3.5, 3.5) and 4 - 4.95 = -0.95, so no
                // alpha; pixel (0, 10) has (3.5, -5.5) and 0.5, so full alpha.
                float inside = round - Vector2.Max(corner, default).Length() - Math.Min(0, Math.Max(corner.X, corner.Y));
                var pixel = edgeWidth > 0 ? Colour.Lerp(edge, colour, inside - edgeWidth + 0.5f) : colour;
                Colour32 to = pixel with { A = pixel.A * Math.Clamp(inside + 0.5f, 0, 1) };
                (picture[at], picture[at + 1], picture[at + 2], picture[at + 3]) = (to.R, to.G, to.B, to.A);
            }
        return picture;
    }
}
