/*
 * Paints many small strokes or blots over the base of a ground tile, straight into its square of
 * pixels, whose x, y and z are the colour and whose w is how far something stands out.
 * GroundTile.Paint calls Paint for one set of marks after another with the same Random, so the
 * order of the draws and of the sets decides the picture. Paint picks place, tone and lean of a
 * mark and hands them to Stroke or Blot. These give Each a function that turns the pixel beneath
 * into the new one.
 */
using System.Numerics;

namespace Builder;

/// <summary>Many marks of one shape on a tile of ground. Each has a tone between the two colours; the lighter ones lie on top.</summary>
sealed record GroundMarks(string Shape, int Count, float Long, float Wide, string Low, string High) {
    public void Paint(Vector4[] points, int side, Random random) {
        var (low, high) = (GroundTile.Of(Low), GroundTile.Of(High));
        int seed = random.Next();
        for (int i = 0; i < Count; i++) {
            // Later marks tend to be lighter, but the ranges overlap: with a Count of 100 the
            // first gets a tone from 0 to 0.46, the last one from 0.76 to 1.
            float tone = Math.Clamp((i + random.NextSingle() * Count * 0.6f) / (Count * 1.3f), 0, 1), part = random.NextSingle();
            var place = new Vector2(random.NextSingle(), random.NextSingle());
            // Neighbours lean the same way.
            float lean = GroundTile.Spot(place.X, place.Y, 4, seed) + (random.NextSingle() - 0.5f) * 0.25f;
            var colour = Vector3.Lerp(low, high, tone);
            switch (Shape) {
                case "Blade":
                    Stroke(points, side, place, lean * 2 * MathF.Tau, Long * (0.6f + part * 0.6f), Wide, (part - 0.5f) * 0.5f, colour, low);
                    break;
                case "Ripple":
                    Stroke(points, side, place, (lean - 0.5f) * 0.9f, Long * (0.5f + part), Wide * (0.5f + part * 0.5f), (lean - 0.5f) * 0.4f, colour, colour);
                    break;
                case "Row":
                    // Snaps x to one of ten rows and uses y up as the scatter around its middle: x
                    // 0.37 and y 0.9 give (3.5 + 0.248) / 10 = 0.3748. A new y is drawn, or it
                    // would follow from the scatter.
                    place = new((MathF.Floor(place.X * 10) + 0.5f + (place.Y - 0.5f) * 0.62f) / 10, random.NextSingle());
                    Stroke(points, side, place, MathF.PI / 2 + (part - 0.5f) * 0.7f, Long * (0.6f + part * 0.6f), Wide, 0, colour, low);
                    break;
                case "Leaf":
                    Blot(points, side, place, lean * 2 * MathF.Tau, Long + (Wide - Long) * part, 0.5f, colour, false, random.NextSingle());
                    break;
                default:
                    // Squaring part below makes small stones the more frequent: between 0.008 and
                    // 0.024, a part of 0.5 gives 0.012 and not 0.016.
                    float turn = random.NextSingle() * MathF.Tau, narrow = 0.7f + random.NextSingle() * 0.25f;
                    Blot(points, side, place, turn, Long + (Wide - Long) * part * part, narrow, colour, true, random.NextSingle());
                    break;
            }
        }
    }

    // Pointed, bent, and lighter towards its tip.
    static void Stroke(Vector4[] points, int side, Vector2 root, float angle, float length, float width, float bend, Vector3 tip, Vector3 foot) {
        var along = new Vector2(MathF.Cos(angle), MathF.Sin(angle));
        Each(points, side, root + along * length / 2, length * 0.62f, (offset, under) => {
            var from = offset + along * length / 2;
            float t = Vector2.Dot(from, along) / length;
            if (t is < 0 or > 1) return under;
            // Distance from the bent middle line, which is moved by nothing at the root and by
            // bend * length at the tip.
            float aside = MathF.Abs(along.X * from.Y - along.Y * from.X - bend * length * t * t);
            // Grows from 0.4 of the width at the foot to all of it at t = 0.2, and narrows from t
            // = 0.375 to nothing at the tip.
            float half = width / 2 * MathF.Min(1, (1 - t) * 1.6f) * MathF.Min(1, 0.4f + t * 3);
            float share = Math.Clamp((half - aside) * side + 0.5f, 0, 1);
            return Vector4.Lerp(under, new(Vector3.Lerp(foot, tip, 0.25f + 0.75f * t), 0.4f + 0.3f * t), share);
        });
    }

    // A leaf or a stone: not quite round. Stones are lit from one side, and darken what they lie on at the other.
    static void Blot(Vector4[] points, int side, Vector2 middle, float angle, float radius, float narrow, Vector3 colour, bool isStone, float variety) {
        var (sin, cos) = MathF.SinCos(angle);
        var light = new Vector2(-0.6f, 0.8f);
        // The outline goes out to 1.16 radii at most, the shadow to 1.15 times that, moved by
        // 0.16: 1.494 in all.
        Each(points, side, middle, radius * 1.5f, (offset, under) => {
            float d = Away(offset);
            if (isStone && Away(offset + light * radius * 0.16f) is < 1.15f and var shadow) {
                float dark = 0.24f * Math.Clamp((1.15f - shadow) * 5, 0, 1);
                under = new(new Vector3(under.X, under.Y, under.Z) * (1 - dark), under.W);
            }
            float share = Math.Clamp((1 - d) * radius * side + 0.5f, 0, 1);
            // By now the shadow may have darkened under, so a pixel outside the stone still
            // changes.
            if (share == 0) return under;
            float lit = isStone
                ? 1 + 0.13f * Math.Clamp(Vector2.Dot(offset, light) / radius * 1.6f, -1, 1) * Ground.Soft(d * 1.4f)
                : 1 - 0.1f * Math.Clamp(1 - MathF.Abs(offset.X * sin - offset.Y * cos) * side, 0, 1);
            return Vector4.Lerp(under, new(colour * lit, isStone ? 0.62f + 0.2f * (1 - d) : 0.55f), share);
        });

        // Distance from the middle as a share of the way to the outline in that direction: below 1
        // is inside. Variety shifts the waves of a stone's outline; a leaf is drawn in to 0.75 at
        // its sides, which leaves its ends pointed.
        float Away(Vector2 offset) {
            var own = new Vector2(offset.X * cos + offset.Y * sin, (offset.Y * cos - offset.X * sin) / narrow);
            float round = MathF.Atan2(own.Y, own.X);
            float edge = isStone
                ? 1 + 0.1f * MathF.Sin(round * 3 + variety * 9) + 0.06f * MathF.Sin(round * 5 + variety * 31)
                : 1 - 0.25f * MathF.Abs(MathF.Sin(round));
            return own.Length() / (radius * edge);
        }
    }

    // Every pixel within reach, also beyond the edges of the picture.
    static void Each(Vector4[] points, int side, Vector2 middle, float reach, Func<Vector2, Vector4, Vector4> paint) {
        // The casts round towards zero, so a pixel more on each side makes up for what they cut
        // off.
        int left = (int)((middle.X - reach) * side) - 1, right = (int)((middle.X + reach) * side) + 1;
        int low = (int)((middle.Y - reach) * side) - 1, top = (int)((middle.Y + reach) * side) + 1;
        for (int y = low; y <= top; y++)
            for (int x = left; x <= right; x++) {
                // The remainder of a negative number is negative, hence the second one: -1 on a
                // side of 512 becomes 511. The offset is still taken from the unwrapped x and y,
                // so the shape goes on unbroken.
                ref var point = ref points[(y % side + side) % side * side + (x % side + side) % side];
                point = paint(new Vector2((x + 0.5f) / side, (y + 0.5f) / side) - middle, point);
            }
    }
}
