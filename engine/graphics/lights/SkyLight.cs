using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>Ambient light from above, from the sides and from below. That of a sky is measured: it is drawn very small and read back.</summary>
internal static class SkyLight {
    const int Side = 16;

    // View directions of the six sides: four around, up and down.
    static readonly (Vector3 Forward, Vector3 Up)[] sides = [
        (Vector3.UnitZ, Vector3.UnitY), (Vector3.UnitX, Vector3.UnitY), (-Vector3.UnitZ, Vector3.UnitY), (-Vector3.UnitX, Vector3.UnitY),
        (Vector3.UnitY, -Vector3.UnitZ), (-Vector3.UnitY, Vector3.UnitZ)];

    static readonly ViewLight own = new();              // no view has gathered any yet, and the sky is lit, too
    static (Material? Sky, long Version, LightConstants Light) measured;
    static (Vector3 Sky, Vector3 Equator, Vector3 Ground)? found;
    static RenderTexture? small;
    static Operation<byte[]>? reading;

    public static (Vector3 Sky, Vector3 Equator, Vector3 Ground) Of(SceneEnvironment environment) {
        var (sky, equator, ground) = (Linear(environment.SkyColour), Linear(environment.EquatorColour), Linear(environment.GroundColour));
        return environment.Ambient switch {
            AmbientKind.Flat => (sky, sky, sky),
            AmbientKind.Sky when environment.Sky.Alive() && found is { } light => light,
            _ => (sky, equator, ground),
        };
    }

    /// <summary>Before the cameras draw: looks at the sky again when it has changed.</summary>
    public static void Follow() {
        var environment = SceneEnvironment.Current;
        if (environment.Ambient != AmbientKind.Sky || GlContext.Current == null) return;
        if (!environment.Sky.Alive()) { (found, measured) = (null, default); return; }
        if (reading is { IsDone: true }) { Take(reading.Result); reading = null; }
        own.GatherAir();
        SharedValues.LeaveOutNear(own.Constants.Shared);
        bool isOther = environment.Sky != measured.Sky;
        if (!isOther && (reading != null || environment.Sky.Version == measured.Version && IsSame(own.Constants, measured.Light))) return;
        measured = (environment.Sky, environment.Sky.Version, own.Constants);
        own.Send();
        if (!small.Alive()) small = new(Side * sides.Length, Side, TextureFormat.Rgba16Float) { Name = "Sky light" };
        using var list = CommandList.Take("Sky light");
        list.SetTarget(small);
        list.ClearTarget(new Colour(0, 0, 0, 1), depth: false);
        for (int i = 0; i < sides.Length; i++) {
            var view = Matrix4.Pose(default, Quaternion.Look(sides[i].Forward, sides[i].Up), Vector3.One).Inverse;
            (view[2, 0], view[2, 1], view[2, 2]) = (-view[2, 0], -view[2, 1], -view[2, 2]);
            list.SetViewport(i * Side, 0, Side, Side);
            list.SetCamera(view, Matrix4.Perspective(90, 1, 0.1f, 1000));
            list.DrawSky();
        }
        list.Run();
        ViewLight.Current = null;
        reading = small.ReadAsync();
        if (!isOther) return;
        reading.Finish();                               // nothing of this scene has been seen in the light of the last one
        Take(reading.Result);
        reading = null;
    }

    public static void Forget() => (measured, found, small, reading) = (default, null, null, null);

    static void Take(byte[]? pixels) {
        if (pixels == null) return;
        var halves = MemoryMarshal.Cast<byte, Half>(pixels);
        Span<Vector3> sums = stackalloc Vector3[3];
        for (int y = 0; y < Side; y++)
            for (int x = 0; x < Side * sides.Length; x++) {
                int at = (y * Side * sides.Length + x) * 4, side = x / Side;
                sums[side < 4 ? 1 : side - 4 == 0 ? 0 : 2] += new Vector3((float)halves[at], (float)halves[at + 1], (float)halves[at + 2]);
            }
        const float one = 1f / (Side * Side);
        // What reaches a surface comes from half of the sky, so each side gets something of the others.
        var (up, around, down) = (sums[0] * one, sums[1] * one / 4, sums[2] * one);
        found = (up * 0.6f + around * 0.4f, around * 0.6f + (up + down) * 0.2f, down * 0.6f + around * 0.4f);
    }

    static bool IsSame(in LightConstants one, in LightConstants other) =>
        MemoryMarshal.AsBytes(new ReadOnlySpan<LightConstants>(in one)).SequenceEqual(MemoryMarshal.AsBytes(new ReadOnlySpan<LightConstants>(in other)));

    static Vector3 Linear(Colour colour) { var c = colour.Linear; return new(c.R, c.G, c.B); }
}
