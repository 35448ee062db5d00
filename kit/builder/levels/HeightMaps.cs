using System.Runtime.InteropServices;

namespace Builder;

/// <summary>
/// Pictures by which a terrain chooses its LOD, each half as large as the one before. A pixel of the first stands
/// for a patch: red and green are its lowest and highest place, blue how far the mesh of that level is off there, all as parts
/// of the terrain's height and rounded outwards.
/// </summary>
sealed class HeightMaps {
    readonly int side, patchQuads, nodePatches, row;
    readonly float[] heights;                           // at every corner of the finest quads

    public HeightMaps(GroundField field, float width, float depth, int side, int patchQuads, int nodePatches) {
        (this.side, this.patchQuads, this.nodePatches) = (side, patchQuads, nodePatches);
        row = side * patchQuads + 1;
        heights = new float[row * row];
        float across = (field.Side - 1) / width, up = (field.Side - 1) / depth;
        Parallel.For(0, row, z => {
            for (int x = 0; x < row; x++) heights[z * row + x] = Grid.Between(field.Heights, field.Side, field.Side, x * across, z * up) / 65535;
        });
    }

    public IEnumerable<byte[]> All() {
        for (int level = 0; side >> level > 0; level++) yield return Map(side >> level, patchQuads << level, Math.Max(1, (1 << level) / nodePatches));
    }

    // A pixel covers so many quads; the mesh there has a corner at every so many.
    byte[] Map(int size, int covered, int step) {
        var map = new byte[size * size * 8];
        Parallel.For(0, size, py => {
            var pixels = MemoryMarshal.Cast<byte, Half>(map.AsSpan());
            for (int px = 0; px < size; px++) {
                float lowest = 1, highest = 0, off = 0;
                for (int z = py * covered; z <= (py + 1) * covered; z++)
                    for (int x = px * covered; x <= (px + 1) * covered; x++) {
                        float height = heights[z * row + x];
                        (lowest, highest) = (Math.Min(lowest, height), Math.Max(highest, height));
                        if (step > 1) off = Math.Max(off, Math.Abs(height - Coarse(x, z, step)));
                    }
                int at = (py * size + px) * 4;
                (pixels[at], pixels[at + 1], pixels[at + 2]) = (Down(lowest), Up(highest), Up(off));
            }
        });
        return map;
    }

    static Half Down(float value) => (Half)value is var near && (float)near > value ? Half.BitDecrement(near) : near;
    static Half Up(float value) => (Half)value is var near && (float)near < value ? Half.BitIncrement(near) : near;

    float Coarse(int x, int z, int step) {
        int left = Math.Min(x / step * step, row - 1 - step), low = Math.Min(z / step * step, row - 1 - step), corner = low * row + left;
        return Grid.Between(heights[corner], heights[corner + step], heights[corner + step * row], heights[corner + step * row + step],
            (x - left) / (float)step, (z - low) / (float)step);
    }
}
