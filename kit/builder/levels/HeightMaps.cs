namespace Builder;

/// <summary>
/// Pictures by which a terrain chooses its levels of detail, each half as large as the one before. A pixel of the first stands
/// for a patch: red and green are its lowest and highest place, blue how far the mesh of that level is off there, all as parts
/// of the terrain's height.
/// </summary>
sealed class HeightMaps {
    readonly int side, patchQuads, nodePatches, row;
    readonly float[] heights;                           // at every corner of the finest quads

    public HeightMaps((int Width, int Height, byte[] Data)? picture, float width, float depth, int side, int patchQuads, int nodePatches) {
        (this.side, this.patchQuads, this.nodePatches) = (side, patchQuads, nodePatches);
        row = side * patchQuads + 1;
        heights = picture == null ? [] : new float[row * row];
        if (picture is not { } p) return;
        for (int z = 0, i = 0; z < row; z++) for (int x = 0; x < row; x++) heights[i++] = At(x / width * (p.Width - 1), z / depth * (p.Height - 1));

        float At(float x, float y) {
            (x, y) = (Math.Min(x, p.Width - 1), Math.Min(y, p.Height - 1));
            int left = (int)x, low = (int)y, right = Math.Min(left + 1, p.Width - 1), top = Math.Min(low + 1, p.Height - 1);
            return Between(p.Data[(low * p.Width + left) * 4], p.Data[(low * p.Width + right) * 4], p.Data[(top * p.Width + left) * 4], p.Data[(top * p.Width + right) * 4], x - left, y - low) / 255;
        }
    }

    static float Between(float a, float b, float c, float d, float x, float y) => (a + (b - a) * x) * (1 - y) + (c + (d - c) * x) * y;

    public IEnumerable<byte[]> All() {
        for (int level = 0; side >> level > 0; level++) yield return heights.Length == 0 ? new byte[(side >> level) * (side >> level) * 4] : Map(side >> level, patchQuads << level, Math.Max(1, (1 << level) / nodePatches));
    }

    // A pixel covers so many quads; the mesh there has a corner at every so many.
    byte[] Map(int size, int covered, int step) {
        var map = new byte[size * size * 4];
        for (int py = 0; py < size; py++)
            for (int px = 0; px < size; px++) {
                float lowest = 1, highest = 0, off = 0;
                for (int z = py * covered; z <= (py + 1) * covered; z++)
                    for (int x = px * covered; x <= (px + 1) * covered; x++) {
                        float height = heights[z * row + x];
                        (lowest, highest) = (Math.Min(lowest, height), Math.Max(highest, height));
                        if (step > 1) off = Math.Max(off, Math.Abs(height - Coarse(x, z, step)));
                    }
                int at = (py * size + px) * 4;
                (map[at], map[at + 1], map[at + 2]) = ((byte)MathF.Floor(lowest * 255), (byte)MathF.Ceiling(highest * 255), (byte)MathF.Ceiling(off * 255));
            }
        return map;
    }

    float Coarse(int x, int z, int step) {
        int left = Math.Min(x / step * step, row - 1 - step), low = Math.Min(z / step * step, row - 1 - step), corner = low * row + left;
        return Between(heights[corner], heights[corner + step], heights[corner + step * row], heights[corner + step * row + step], (x - left) / (float)step, (z - low) / (float)step);
    }
}
