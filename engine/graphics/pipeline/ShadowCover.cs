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

    /// <summary>Takes out of a list of slots what lies so, and gives the number of the others.</summary>
    public int LeaveOut(int* seen, int count) {
        if (Scale == 0) return count;
        int left = 0;
        for (int i = 0; i < count; i++) {
            int s = seen[i];
            var at = new Vector4(Drawables.CentreX[s], Drawables.CentreY[s], Drawables.CentreZ[s], 1);
            float half = new Vector3(Drawables.ExtentX[s], Drawables.ExtentY[s], Drawables.ExtentZ[s]).Length() * Scale;
            bool isCovered = MathF.Abs(Vector4.Dot(across, at)) + half <= 1 && MathF.Abs(Vector4.Dot(up, at)) + half <= 1 && Vector4.Dot(down, at) + half * LongestShadow <= 1;
            if (!isCovered) seen[left++] = s;
        }
        return left;
    }
}
