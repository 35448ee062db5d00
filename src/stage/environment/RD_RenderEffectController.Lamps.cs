/*
 * Picks the lamps nearest to the player and hands their place, strength, colour, range and edge to
 * the shaders as arrays with a count. UpdateFakerPointLight runs when the look starts and then in
 * each frame, but leaves early unless something that matters has changed. The field wereLampsSent
 * carries this between calls: clearing it, as a new limit or a restart does, makes the next call
 * send again.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Names = Client.Stage.RD_RenderEffectController.GlobalShaderKeyWords;

namespace Client.Stage;

// Lamps that the engine doesn't know: the nearest few go to the shaders, when one of them or the player has moved.
public sealed partial class RD_RenderEffectController {
    const int MostFakerLights = 8;

    readonly List<(float Distance, RD_FakerPointLight Lamp)> nearLamps = new(16);
    static readonly Comparison<(float Distance, RD_FakerPointLight Lamp)> byDistance = static (a, b) => a.Distance.CompareTo(b.Distance);
    bool wereLampsSent;
    Vector3 lampsSentFrom;

    public void SetMaxFakePointLightCount(int count) => (m_kFakerPLMaxCount, wereLampsSent) = (count, false);

    void UpdateFakerPointLight() {
        var lamps = RD_FakerPointLight.FakePointLights;
        // Keeps the count within the arrays: 12 becomes 8, and -1 becomes 0.
        int most = Math.Clamp(m_kFakerPLMaxCount, 0, MostFakerLights);
        var origin = player.Alive() ? player.Position : default;
        // With no more lamps than places all living ones go, wherever the player stands; only a
        // surplus makes the player's steps matter.
        bool isMoved = lamps.Count > most && !Calc.Same(origin, lampsSentFrom);
        if (!RD_FakerPointLight.IsAnyLightChanged() && wereLampsSent && !isMoved) return;
        (wereLampsSent, lampsSentFrom) = (true, origin);

        nearLamps.Clear();
        foreach (var lamp in lamps) if (lamp.Alive()) nearLamps.Add((Vector3.DistanceSquared(lamp.Transform.Position, origin), lamp));
        if (nearLamps.Count > most) nearLamps.Sort(byDistance);
        var near = CollectionsMarshal.AsSpan(nearLamps)[..Math.Min(nearLamps.Count, most)];
        // Full length whatever the count: entries from near.Length on hold no lamp, and the count
        // sent below says where they begin.
        Span<Vector4> places = stackalloc Vector4[MostFakerLights], colours = stackalloc Vector4[MostFakerLights], edges = stackalloc Vector4[MostFakerLights];
        for (int i = 0; i < near.Length; i++) {
            var lamp = near[i].Lamp;
            places[i] = new(lamp.Transform.Position, lamp.Intensity);
            colours[i] = new(lamp.LightColor.R, lamp.LightColor.G, lamp.LightColor.B, lamp.Range);
            edges[i] = new(lamp.m_kSmoothStepRange, 0, 0);
        }
        values.SetInt(Names.IsFakerLight, near.Length > 0 ? 1 : 0);
        values.SetInt(Names.FakerLightCount, near.Length);
        // The count of 0 has gone out already, so the arrays may keep the old lamps.
        if (near.Length == 0) return;
        values.SetVectors(Names.FakerLightPositionIntensity, places);
        values.SetVectors(Names.FakerLightColorRange, colours);
        values.SetVectors(Names.FakerLightSmoothStepRange, edges);
    }
}
