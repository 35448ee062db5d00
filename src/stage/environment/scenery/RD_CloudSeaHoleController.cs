/*
 * Packs the living holes of its list into two arrays and gives them to the shaders through values
 * of its own, which are withdrawn when it is disabled. The list is read only on enabling. A hole
 * that moves later keeps the place that was sent until this component is enabled again.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Tells the sea of clouds where its holes are, up to eight, when it is enabled.</summary>
public sealed partial class RD_CloudSeaHoleController : Component {
    const int m_kMaxHoleCount = 8;

    static readonly ValueName m_iHolePositionIntensity = "_HolePositionIntensity", m_iHoleAlpha = "_HoleAlpha";
    static readonly ValueName m_iHoleCount = "_HoleCount", m_iHoleOn = "_isHole";

    [Stored] public List<RD_CloudSeaHolePosition?> m_kHoles = [];

    readonly OwnValues values = new();

    protected override void OnEnabled() {
        Span<Vector4> places = stackalloc Vector4[m_kMaxHoleCount];
        Span<float> alphas = stackalloc float[m_kMaxHoleCount];
        int count = 0;
        foreach (var hole in m_kHoles) {
            // The count is also the next free slot, so dead entries leave no gap: if the first of
            // three is dead, the others take 0 and 1.
            if (!hole.Alive() || count == m_kMaxHoleCount) continue;
            places[count] = new(hole.Transform.Position + hole.m_kOffset, hole.Radius);
            alphas[count++] = hole.Alpha;
        }
        values.SetInt(m_iHoleOn, count > 0 ? 1 : 0);
        if (count == 0) return;
        values.SetInt(m_iHoleCount, count);
        values.SetFloats(m_iHoleAlpha, alphas);
        values.SetVectors(m_iHolePositionIntensity, places);
    }

    protected override void OnDisabled() => values.Withdraw();
}
