using System.Runtime.CompilerServices;

namespace Engine.Graphics;

/// <summary>
/// Values of <see cref="ShaderValues.Global"/> that nearly every surface reads. They come with the light of a view, once for all materials;
/// shaders find them there under their names, as four numbers each.
/// </summary>
internal static class SharedValues {
    const int Count = 36, MostNearLights = 8;

    static readonly (ValueName Name, Vector4 Unset)[] single = [
        // Colours and light of a place.
        ("_SceneColor", Vector4.One), ("_PlayerLightColor", Vector4.One), ("_GlobalShadowCorrectColor", default), ("_FinalIntensity", Vector4.One), ("_Saturation", default), ("_IndirectLightScale", Vector4.One),
        // Fog by distance and by height: none without an end.
        ("_FogEndDistance", default), ("_BaseDensity", default), ("_DensityFalloff", default), ("_Height", default),
        // Shadows of clouds: none without darkness.
        ("_CloudTexUVTillingOffset", new(1, 1, 0, 0)), ("_CloudTexSpeedDarkness", default), ("_CloudShadowColor", Vector4.One),
        // Rain and snow.
        ("_isRain", default), ("_RainMaskIntensity", default), ("_SnowTransition", default), ("_SnowBrightness", default), ("_SnowTerrainBlend", default), ("_SnowGrassBlend", default), ("_SnowRoofs", default),
        // Rings in water, threads that run down, the colour of what wet things mirror.
        ("_RainRippleScale", new(0.12f)), ("_RainDistortionIntensity", new(0.1f)), ("_RainFlowRange", default), ("_RainFlowScale", new(0.15f)), ("_RainMaskSpeed", default), ("_RainColor", new(25.3f)),
        // Haze by height alone.
        ("HeightFogColor", Vector4.One), ("HeightFog_MinHeight", default), ("HeightFog_MaxHeight", default), ("HeightFog_Intensity", default),
        // Darkness round the player.
        ("_MainPlayerPos", default), ("_BlindEnable", default), ("_BlindDistance", default), ("_BlindDistanceSoft", default), ("_BlindDarken", default),
        // Lamps that cost nothing but this.
        ("_FakerLightCount", default)];
    /// <summary>The place of the one that ends the fog by distance and height.</summary>
    public static readonly int FogEnd = IndexOf("_FogEndDistance");

    static readonly int player = IndexOf("_MainPlayerPos"), nearLights = IndexOf("_FakerLightCount"), rain = IndexOf("_isRain");

    static readonly ValueName[] lists = ["_FakerLightPositionIntensity", "_FakerLightColorRange", "_FakerLightSmoothStepRange"];

    [InlineArray(Count + 3 * MostNearLights)]
    public struct Vectors { Vector4 first; }

    /// <summary>As members of the block.</summary>
    public static string Members =>
        string.Concat(single.Select(static v => $"vec4 {v.Name}; "))
        + string.Concat(lists.Select(static name => $"vec4 {name}[{MostNearLights}]; "));

    public static int IndexOf(ValueName name) => Array.FindIndex(single, s => s.Name == name);

    /// <summary>What moves with the player reaches neither sky nor horizon.</summary>
    public static void LeaveOutNear(Span<Vector4> values) {
        values[player] = values[nearLights] = default;
        values[Count..].Clear();
    }

    /// <summary>
    /// Of the lamps that cost nothing but this, those that a view may have light of come first, and the others go. Shaders get them as they calculate
    /// with them: the light and 1 / range; what leads to their soft edge, and its curve. Gives the number that there was.
    /// </summary>
    public static float KeepSeen(Span<Vector4> values, ReadOnlySpan<Vector4> planes) {
        var lamps = values[Count..];                    // places, then colours, then edges
        float all = values[nearLights].X, mirrored = values[rain].X > 0 ? 2 : 1;         // what is wet shows them at twice their range
        int kept = 0;
        for (int i = 0; i < Math.Min(MostNearLights, all); i++) {
            var (place, colour, edge) = (lamps[i], lamps[i + MostNearLights], lamps[i + 2 * MostNearLights]);
            float range = Math.Max(colour.W, 0.01f), scale = 1 / (edge.Y - edge.X);
            if (!Frustum.Reaches(planes, place.AsVector3(), range * mirrored)) continue;
            var light = new Colour(colour.X, colour.Y, colour.Z).Linear;
            lamps[kept] = place;
            lamps[kept + MostNearLights] = new(new Vector3(light.R, light.G, light.B) * place.W, 1 / range);
            lamps[kept++ + 2 * MostNearLights] = edge.Y > edge.X ? new(scale, -edge.X * scale, 3, 2) : new(1, 0, 1, 0);
        }
        for (int list = 0; list < lists.Length; list++) lamps.Slice(kept + list * MostNearLights, MostNearLights - kept).Clear();
        values[nearLights].X = kept;
        return all;
    }

    public static void Gather(Span<Vector4> to) {
        var from = ShaderValues.Global;
        for (int i = 0; i < Count; i++) {
            var (name, unset) = single[i];
            to[i] = !from.TryGet(name, out var e) ? unset : e.Kind == ValueKind.Colour ? from.GetColour(name).Linear : from.GetVector(name);
        }
        for (int i = 0; i < lists.Length; i++) {
            if (!from.TryGet(lists[i], out var e)) continue;
            var numbers = from.Numbers(e);
            for (int k = 0; k < Math.Min(numbers.Length, MostNearLights * 4); k++)
                to[Count + i * MostNearLights + k / 4][k % 4] = BitConverter.UInt32BitsToSingle(numbers[k]);
        }
    }
}
