namespace Builder;

/// <summary>Reads between the points of a grid; places outside are those at its edge.</summary>
static class Grid {
    public static float Between(ushort[] points, int width, int height, float x, float y) {
        (x, y) = (Math.Clamp(x, 0, width - 1), Math.Clamp(y, 0, height - 1));
        int left = (int)x, low = (int)y * width, right = Math.Min(left + 1, width - 1), top = Math.Min((int)y + 1, height - 1) * width;
        return Between(points[low + left], points[low + right], points[top + left], points[top + right], x - left, y - (int)y);
    }

    public static float Between(float a, float b, float c, float d, float x, float y) => (a + (b - a) * x) * (1 - y) + (c + (d - c) * x) * y;
}
