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
                int left = Math.Max(0, (x - 1) * step), right = Math.Min(field.Side - 1, (x + 1) * step), low = Math.Max(0, (y - 1) * step), top = Math.Min(field.Side - 1, (y + 1) * step);
                var normal = Vector3.Normalize(new((At(left, y * step) - At(right, y * step)) * rise / ((right - left) * across), 1, (At(x * step, low) - At(x * step, top)) * rise / ((top - low) * along)));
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
        for (int layer = first; layer < Math.Min(first + 4, field.Cover.Length); layer++)
            for (int y = 0, to = layer - first; y < side; y++) for (int x = 0; x < side; x++, to += 4) pixels[to] = field.Cover[layer][y * step * field.Side + x * step];
        return new() { Width = side, Height = side, Format = TextureFormat.Bc3, Pixels = BlockPacking.Pack(pixels, side, side, TextureFormat.Bc3) };
    }

    int Step(int mostPixels) => Math.Max(1, (field.Side - 1) / mostPixels);
}
