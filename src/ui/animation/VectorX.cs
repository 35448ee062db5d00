using System.Numerics;
using Engine.Maths;

namespace UIAnimation;

// Blends with a share of its own for each part.

public static class Vector2X {
    /// <summary>Never leaves the way between both.</summary>
    public static Vector2 Lerp(Vector2 from, Vector2 to, float[] t) => new(Calc.Lerp(from.X, to.X, t[0]), Calc.Lerp(from.Y, to.Y, t[1]));
}

public static class Vector3X {
    /// <summary>Shares beyond 0 and 1 lead beyond both ends.</summary>
    public static Vector3 LerpUnclamped(Vector3 from, Vector3 to, float[] t) => from + (to - from) * new Vector3(t[0], t[1], t[2]);

    /// <summary>Overwrites the first parts.</summary>
    public static Vector3 Set(this Vector3 vector, float[] coords) {
        if (coords.Length > 3) throw new ArgumentException("Vector3 has only three dimensions");
        for (int i = 0; i < coords.Length; i++) vector[i] = coords[i];
        return vector;
    }
}

public static class Vector4X {
    /// <summary>Shares beyond 0 and 1 lead beyond both ends.</summary>
    public static Vector4 Lerp(Vector4 from, Vector4 to, float[] t) => from + (to - from) * new Vector4(t[0], t[1], t[2], t[3]);
}

public static class ColorX {
    /// <summary>Never leaves the way between both.</summary>
    public static Colour Lerp(Colour from, Colour to, float[] t) =>
        LerpUnclamped(from, to, Calc.Clamp(t[0], 0, 1), Calc.Clamp(t[1], 0, 1), Calc.Clamp(t[2], 0, 1), Calc.Clamp(t[3], 0, 1));

    internal static Colour LerpUnclamped(Colour from, Colour to, float r, float g, float b, float a) =>
        new(from.R + (to.R - from.R) * r, from.G + (to.G - from.G) * g, from.B + (to.B - from.B) * b, from.A + (to.A - from.A) * a);
}
