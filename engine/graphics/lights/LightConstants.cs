using System.Runtime.CompilerServices;

namespace Engine.Graphics;

/// <summary>What shaders know as "light", in the same order: sun, sky, fog, shadows and lamps of one view.</summary>
internal struct LightConstants {
    public const int MostLamps = 16, MostShadows = 4;

    public Vector4 SunDirection;                        // towards the sun; w: how dark its shadows are, 0 without any
    public Vector4 SunColour;                           // w: what of it lies in the lightmaps, as of lamps
    public Vector4 Sky, Equator, Ground;
    public Vector4 FogColour;                           // w: 0 none, 1 linear, 2 exponential, 3 squared
    public Vector4 FogRange;                            // start, 1 / length, density
    public Vector4 ShadowSize;                          // of a pixel in the shadow map; parts of the map; where shadows begin to fade, 1 / length
    public Matrix4 ToShadow;                            // as the sun looks, in metres
    // For each part its middle, 1 / half its side and the metres of a pixel; its middle in the map, and what leads to its depth.
    public ShadowNumbers Shadows;
    // All; those of which not all lies in the lightmaps, which come first; those of which a part does; last all whose light falls on something that is
    // seen, without those that are only mirrored.
    public Vector4 LampCount;
    public Vector4 ShadowColour;                        // of live shadows on what has a lightmap
    public LampNumbers Lamps;
    public SharedValues.Vectors Shared;

    [InlineArray(MostShadows * 2)]
    public struct ShadowNumbers { Vector4 first; }

    [InlineArray(MostLamps * 2)]
    public struct LampNumbers { Vector4 first; }        // for each lamp its place with 1 / range², and its colour; w: what of it lies in the lightmaps
}

/// <summary>Gathers the light of a view, and brings it to the shaders.</summary>
internal sealed unsafe class ViewLight {
    const float Fade = 4;                               // metres over which a lamp gives way to a nearer one, when there are too many

    static readonly List<(float Distance, Light Light)> near = [];
    static readonly Comparison<(float Distance, Light Light)> byDistance = static (a, b) => a.Distance.CompareTo(b.Distance);
    static readonly ValueName reflectionName = "engine_Reflection", reflectionKind = "engine_ReflectionKind";
    GpuStream.Place place;

    /// <summary>That by which draws are lit at the moment.</summary>
    public static ViewLight? Current;

    public LightConstants Constants;
    Vector4 lamps;                                      // how many there are, seen or not: all, those as in LampCount, and those of the game's own
    /// <summary>Which of its numbers are 0, where that saves work.</summary>
    public ulong Zeros { get; private set; }

    /// <summary>None when the view has no shadows.</summary>
    public DepthTexture? ShadowMap;

    /// <summary>Between gathering and sending: the air of this view is clear.</summary>
    public void LeaveOutFog() {
        Constants.FogColour.W = 0;
        Constants.Shared[SharedValues.FogEnd] = default;
    }

    /// <summary>Everything but the shadows, which come with their map.</summary>
    public void Gather(RenderView view) {
        GatherAir();
        var environment = SceneEnvironment.Current;
        ref var c = ref Constants;
        float bright = Math.Max(0, environment.AmbientIntensity);
        var (sky, equator, ground) = SkyLight.Of(environment);
        (c.Sky, c.Equator, c.Ground) = (new(sky * bright, 0), new(equator * bright, 0), new(ground * bright, 0));

        var reflection = environment.Reflection.Alive() && environment.Reflection is CubeTexture ? environment.Reflection : null;
        ShaderValues.Global.SetTexture(reflectionName, reflection);
        ShaderValues.Global.SetVector(reflectionKind, new(Math.Max(0, environment.ReflectionIntensity), reflection == null ? 0 : 1, 0, 0));

        GatherLamps(view);
    }

    /// <summary>What is the same wherever one stands: sun and fog, and what all shaders share.</summary>
    public void GatherAir() {
        var environment = SceneEnvironment.Current;
        ref var c = ref Constants;
        (c, lamps, ShadowMap) = (default, default, null);
        var sun = environment.FindSun();
        if (sun != null) {
            c.SunDirection = new(-sun.Transform.Forward, 0);
            c.SunColour = new(sun.Linear, Baked(sun));
        } else c.SunDirection = new(0, 1, 0, 0);

        var fog = environment.FogColour.Linear;         // the colour of the air, also where it is clear
        c.FogColour = new(fog.R, fog.G, fog.B, environment.Fog ? 1 + (int)environment.FogKind : 0);
        if (environment.Fog) {
            c.FogRange = new(environment.FogStart, 1 / Math.Max(0.01f, environment.FogEnd - environment.FogStart), Math.Max(0, environment.FogDensity), 0);
        }
        var shadow = environment.ShadowColour.Linear;
        c.ShadowColour = new(shadow.R, shadow.G, shadow.B, 0);
        SharedValues.Gather(c.Shared);
    }

    // Those whose light something in the picture may have. What mirrors shows them at twice their range.
    void GatherLamps(RenderView view) {
        var eye = view.WorldToView.Inverse.C3.AsVector3();
        Span<Vector4> planes = stackalloc Vector4[6];
        Frustum.Planes(view.Projection * view.WorldToView, planes);
        lamps = new(0, 0, 0, SharedValues.KeepSeen(Constants.Shared, planes));
        near.Clear();
        foreach (var light in Light.All) {
            if (light.Kind != LightKind.Point || light.Range <= 0 || light.Intensity <= 0) continue;
            var position = light.Transform.Position;
            float baked = Baked(light);
            lamps += new Vector4(1, baked == 1 ? 0 : 1, baked > 1 ? 1 : 0, 0);
            if (Frustum.Reaches(planes, position, light.Range * 2)) near.Add((Vector3.Distance(position, eye) - light.Range, light));
        }
        float farthest = float.MaxValue;
        if (near.Count > LightConstants.MostLamps) {
            near.Sort(byDistance);
            farthest = near[LightConstants.MostLamps].Distance;
            near.RemoveRange(LightConstants.MostLamps, near.Count - LightConstants.MostLamps);
        }
        int count = 0;
        for (int pass = 0; pass < 3; pass++) {
            foreach (var (distance, light) in near) {
                float baked = Baked(light);
                bool isOnlyMirrored = !Frustum.Reaches(planes, light.Transform.Position, light.Range);
                if ((isOnlyMirrored ? 2 : baked == 1 ? 1 : 0) != pass) continue;
                Constants.Lamps[count * 2] = new(light.Transform.Position, 1 / (light.Range * light.Range));
                Constants.Lamps[count++ * 2 + 1] = new(light.Linear * Math.Min(1, (farthest - distance) / Fade), baked);
                if (pass == 0 && baked > 1) Constants.LampCount.Z++;
            }
            if (pass == 0) Constants.LampCount.Y = count; else if (pass == 1) Constants.LampCount.W = count;
        }
        Constants.LampCount.X = count;
    }

    // 0: nothing, 1: all, 2 to 5: a channel of the shadow mask says how much is live, 6: its times do.
    static float Baked(Light light) =>
        !light.Bake.IsBaked || light.Bake.Kind == BakeKind.Live ? 0
        : light.Bake.Kind == BakeKind.Baked ? 1
        : light.Bake.MixedMode == LightBake.ByTime ? 6
        : 2 + Math.Clamp(light.Bake.Channel, 0, 3);

    /// <summary>From now on draws are lit like this.</summary>
    public void Send() {
        Current = this;
        if (GlContext.Current is not { } context) return;
        Zeros = context.IsSoftware ? ZeroValues.Of(Constants, lamps) : 0;
        place = CommandList.Stream(context).Take(sizeof(LightConstants), 256, out var to);
        *(LightConstants*)to = Constants;
    }

    public void Use(GlContext context) {
        if (place.Buffer != 0) context.UseConstants(GlslWriter.LightConstants, place.Buffer, place.Offset, sizeof(LightConstants));
        if (ShadowMap is { } map) context.UseTexture(GlslWriter.ShadowTexture, map.GlId);
    }

    /// <summary>At the end of a frame: its memory may be written again.</summary>
    public static void EndFrame() => Current = null;
}
