using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A lamp that costs the engine nothing: shaders get the few nearest ones from the look of the scene.</summary>
public sealed partial class RD_FakerPointLight : Component {
    static readonly HashSet<RD_FakerPointLight> m_kFakerPointLights = new(8);
    static bool m_bIsListChanged, m_bIsLightChanged;
    static int m_iFrameCount = -1;

    [Stored] float m_intensity = 1, m_range = 10;
    [Stored] Colour m_lightColor = Colour.White;
    /// <summary>Between these two shares of its range its light comes up; equal ones: it fades evenly.</summary>
    [Stored] public Vector2 m_kSmoothStepRange { get; set => (field, m_bIsDirty) = (value, true); }

    bool m_bIsDirty;
    Vector3 m_kLastPosition;

    /// <summary>All that are on.</summary>
    public static HashSet<RD_FakerPointLight> FakePointLights => m_kFakerPointLights;

    public float Intensity { get => m_intensity; set => (m_intensity, m_bIsDirty) = (value, true); }
    public float Range { get => m_range; set => (m_range, m_bIsDirty) = (value, true); }
    public Colour LightColor { get => m_lightColor; set => (m_lightColor, m_bIsDirty) = (value, true); }

    /// <summary>Whether one moved, changed, came or went. The first question in a frame decides.</summary>
    public static bool IsAnyLightChanged() {
        if (m_iFrameCount == Time.Frame) return m_bIsLightChanged;
        m_iFrameCount = Time.Frame;
        foreach (var lamp in m_kFakerPointLights) if (lamp.Alive() && lamp.IsDirty()) return m_bIsLightChanged = true;
        m_bIsLightChanged = m_bIsListChanged;
        m_bIsListChanged = false;
        return m_bIsLightChanged;
    }

    /// <summary>It moved or changed since the last question.</summary>
    public bool IsDirty() {
        bool isDirty = m_bIsDirty || !Calc.Same(Transform.Position, m_kLastPosition);
        (m_bIsDirty, m_kLastPosition) = (false, Transform.Position);
        return isDirty;
    }

    protected override void OnEnabled() => m_bIsListChanged |= m_kFakerPointLights.Add(this);
    protected override void OnDisabled() => m_bIsListChanged |= m_kFakerPointLights.Remove(this);
}
