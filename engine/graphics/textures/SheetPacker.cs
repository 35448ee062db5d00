namespace Engine.Graphics;

/// <summary>Lays rectangles on a sheet: the tallest first, each as low as it fits above those before it.</summary>
public static class SheetPacker {
    /// <summary>Where each lies, on the smallest sheet with sides that are powers of two; null when they need more than that.</summary>
    public static (Vector2Int Size, Vector2Int[] Places)? Pack(Vector2Int[] sizes, int maxSize) {
        long area = 0;
        int widest = 1;
        foreach (var s in sizes) { area += (long)s.X * s.Y; widest = Math.Max(widest, s.X); }
        int side = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(widest, (int)Math.Sqrt(Math.Min(area, int.MaxValue))));
        for (side = Math.Min(side, maxSize); ; side = Math.Min(side * 2, maxSize)) {
            foreach (int height in (ReadOnlySpan<int>)[Math.Max(1, side / 2), side])
                if (Fit(sizes, side, height) is { } places) return (new(side, height), places);
            if (side >= maxSize) return null;
        }
    }

    /// <summary>Where each lies on a sheet of this size; null when they don't fit.</summary>
    public static Vector2Int[]? Fit(Vector2Int[] sizes, int width, int height) {
        var places = new Vector2Int[sizes.Length];
        var order = Enumerable.Range(0, sizes.Length).OrderByDescending(i => sizes[i].Y).ThenByDescending(i => sizes[i].X);
        var skyline = new List<(int X, int Y, int Width)> { (0, 0, width) };       // the upper edge of what lies there
        foreach (int i in order) {
            var size = sizes[i];
            var (best, bestY) = (-1, int.MaxValue);
            for (int k = 0; k < skyline.Count; k++) {
                int y = 0, room = size.X;
                if (skyline[k].X + size.X > width) break;
                for (int j = k; room > 0; j++) { y = Math.Max(y, skyline[j].Y); room -= skyline[j].Width; }
                if (y < bestY) (best, bestY) = (k, y);
            }
            if (best < 0 || bestY + size.Y > height) return null;
            int left = skyline[best].X, right = left + size.X;
            places[i] = new(left, bestY);
            skyline.Insert(best, (left, bestY + size.Y, size.X));
            for (int j = best + 1; j < skyline.Count && skyline[j].X < right;) {
                int end = skyline[j].X + skyline[j].Width;
                if (end <= right) skyline.RemoveAt(j);
                else { skyline[j] = (right, skyline[j].Y, end - right); j++; }
            }
        }
        return places;
    }
}
