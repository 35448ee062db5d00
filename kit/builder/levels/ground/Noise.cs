namespace Builder;

/// <summary>Soft, even randomness over a plane: the same place always has the same value, from -1 to 1.</summary>
static class Noise {
    /// <summary>Waves about as long as given, with finer ones on top.</summary>
    public static float At(float x, float z, float length, int seed) =>
        (One(x / length, z / length, seed) * 4
            + One(x / length * 2.03f + 7.1f, z / length * 2.03f - 3.7f, seed + 1) * 2
            + One(x / length * 4.1f - 1.3f, z / length * 4.1f + 9.2f, seed + 2)) / 7;

    static float One(float x, float z, int seed) {
        int left = (int)MathF.Floor(x), low = (int)MathF.Floor(z);
        float right = Ground.Soft(x - left), up = Ground.Soft(z - low);
        float below = Dot(left, low) + (Dot(left + 1, low) - Dot(left, low)) * right;
        float above = Dot(left, low + 1) + (Dot(left + 1, low + 1) - Dot(left, low + 1)) * right;
        return below + (above - below) * up;

        float Dot(int x, int z) => Hash(x, z, seed) * 2 - 1;
    }

    /// <summary>From 0 up to 1.</summary>
    public static float Hash(int x, int z, int seed) {
        uint h = (uint)x * 0x9E3779B1 ^ (uint)z * 0x85EBCA77 ^ (uint)seed * 0xC2B2AE3D;
        h = (h ^ h >> 15) * 0x2C1B3C6D;
        h = (h ^ h >> 12) * 0x297A2D39;
        return (h ^ h >> 15) / 4294967808f;
    }
}
