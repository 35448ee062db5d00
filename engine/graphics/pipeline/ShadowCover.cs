using System.Runtime.Intrinsics;

namespace Engine.Graphics;

/// <summary>
/// Where shaders look for shadows in one part of the map, and never in a coarser one. Whatever casts its whole shadow there needn't be drawn
/// in the coarser parts: mostly the people round the player.
/// </summary>
internal readonly unsafe struct ShadowCover {
    const float Edge = 0.86f;                           // from the middle to where shaders begin to mix in the next part, and a little less
    const float LongestShadow = 40;                     // times half the size of what casts it: farther off it is too faint to be missed

    readonly Vector4 across, up, down;                  // give the place in the map from one in the world, in units of its half size

    public ShadowCover(in Matrix4 view, Vector4 area, Vector4 depth) {
        float size = area.Z / Edge, last = depth.W / depth.Z;
        across = new Vector4(view[0, 0], view[0, 1], view[0, 2], view[0, 3] - area.X) * size;
        up = new Vector4(view[1, 0], view[1, 1], view[1, 2], view[1, 3] - area.Y) * size;
        // 1 where the part ends, away from the sun.
        float end = last - (1 - Edge) / area.Z;
        down = new Vector4(-view[2, 0], -view[2, 1], -view[2, 2], -view[2, 3] - end) * size + new Vector4(0, 0, 0, 1);
        Scale = size;
    }

    float Scale { get; }

    /// <summary>Which of eight slots lie so: a bit for each. The default one covers none.</summary>
    public uint Covers(int first) {
        if (Scale == 0) return 0;
        var (x, y, z) = (Vector256.Load(Drawables.CentreX + first), Vector256.Load(Drawables.CentreY + first), Vector256.Load(Drawables.CentreZ + first));
        var (ex, ey, ez) = (Vector256.Load(Drawables.ExtentX + first), Vector256.Load(Drawables.ExtentY + first), Vector256.Load(Drawables.ExtentZ + first));
        var half = Vector256.Sqrt(ex * ex + ey * ey + ez * ez) * Scale;
        var aside = Vector256.Max(Vector256.Abs(On(across, x, y, z)), Vector256.Abs(On(up, x, y, z))) + half;
        var farthest = Vector256.Max(aside, On(down, x, y, z) + half * LongestShadow);
        return Vector256.LessThanOrEqual(farthest, Vector256<float>.One).ExtractMostSignificantBits();
    }

    static Vector256<float> On(Vector4 way, Vector256<float> x, Vector256<float> y, Vector256<float> z) =>
        x * way.X + y * way.Y + z * way.Z + Vector256.Create(way.W);
}
