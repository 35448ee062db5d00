using System.Numerics;
using Engine.Graphics;

namespace Builder;

/// <summary>What shaders read of a ground beside its heights.</summary>
sealed class GroundPictures(GroundField field, Vector3 size) {
    /// <summary>Red and green: which way the ground leans, as x and z of its normal, from 0 to 1.</summary>
    public TextureFile Slopes(int mostPixels) {
        int step = Step(mostPixels), side = (field.Side - 1) / step + 1;
        var pixels = new byte[side * side * 2];
        float rise = size.Y / 65535, across = size.X / (field.Side - 1), along = size.Z / (field.Side - 1);
        Parallel.For(0, side, y => {
            for (int x = 0; x < side; x++) {
                int left = Math.Max(0, (x - 1) * step), right = Math.Min(field.Side - 1, (x + 1) * step);
                int low = Math.Max(0, (y - 1) * step), top = Math.Min(field.Side - 1, (y + 1) * step);
                var normal = Vector3.Normalize(new(
                    (At(left, y * step) - At(right, y * step)) * rise / ((right - left) * across), 1,
                    (At(x * step, low) - At(x * step, top)) * rise / ((top - low) * along)));
                (pixels[(y * side + x) * 2], pixels[(y * side + x) * 2 + 1]) = (Byte(normal.X), Byte(normal.Z));
            }
        });
        return new() { Width = side, Height = side, Format = TextureFormat.Rg8, Pixels = pixels };

        int At(int x, int y) => field.Heights[y * field.Side + x];
        static byte Byte(float part) => (byte)MathF.Round((part * 0.5f + 0.5f) * 255);
    }

    /// <summary>How much of four layers lies at each point, from this one on. Packed: the shader sharpens the edges between them anyway.</summary>
    public TextureFile Cover(int first, int mostPixels) {
        int step = Step(mostPixels), side = (field.Side - 1) / step + 1;
        var pixels = new byte[side * side * 4];
        for (int layer = first; layer < Math.Min(first + 4, field.Cover.Length); layer++) {
            byte[] cover = field.Cover[layer];
            Parallel.For(0, side, y => { for (int x = 0; x < side; x++) pixels[(y * side + x) * 4 + layer - first] = Softened(cover, x, y, step); });
        }
        return new() { Width = side, Height = side, Format = TextureFormat.Bc3, Pixels = BlockPacking.Pack(pixels, side, side, TextureFormat.Bc3) };
    }

    // At the foot of a cliff one point has all and the next one nothing: a border between those would be a saw.
    byte Softened(byte[] cover, int x, int y, int step) {
        int sum = 8;
        for (int dy = -1; dy <= 1; dy++)
            for (int dx = -1; dx <= 1; dx++) sum += cover[Inside(y + dy) * field.Side + Inside(x + dx)] * (2 - Math.Abs(dx)) * (2 - Math.Abs(dy));
        return (byte)(sum / 16);

        int Inside(int at) => Math.Clamp(at * step, 0, field.Side - 1);
    }

    int Step(int mostPixels) => Math.Max(1, (field.Side - 1) / mostPixels);
}
