using System.Numerics;

/// <summary>How the lanterns hang, in newer code: they go round in a wave. "showcase/code" sends this to a game that was built without it.</summary>
public static class LanternDance {
    public static string Words => "Code 1 has come from the server: now the lanterns dance in a ring";

    /// <summary>What is new in it.</summary>
    public static string Line => "new(Cos(angle), 0.25 * Sin(3 * angle + time), Sin(angle))";

    /// <summary>Where one of them is, between -1 and 1.</summary>
    public static Vector3 PlaceOf(int lantern, int count, float time) {
        float angle = MathF.Tau * lantern / count + time * 0.4f;
        return new(MathF.Cos(angle), 0.25f * MathF.Sin(3 * angle + time), MathF.Sin(angle));
    }
}
