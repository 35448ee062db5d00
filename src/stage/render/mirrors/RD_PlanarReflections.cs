/*
 * Supplies the base class with settings, source camera and planes for one floor or wall; the base
 * owns the camera and texture, and asks for these on its updates and just before drawing. Changed
 * settings therefore take effect without any call. Each update also passes the look of the surface
 * to shaders, whether the mirror is on or off.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Vertical: a floor, which mirrors upwards. Horizontal: a wall, which mirrors along the X of its object.</summary>
public enum ReflectionDirection { Vertical, Horizontal }

/// <summary>One mirror, at the place of its object, seen in _ReflectionRT. What else is said here goes to the shaders that read it.</summary>
public sealed partial class RD_PlanarReflections : RD_MirrorCamera {
    /// <summary>How it looks.</summary>
    [Stored]
    public sealed partial class ReflectionSetting {
        public bool m_IsReflectionEnabled = true, m_IsReflectionAlpha = true, renderSkybox;
        public MirrorQuality m_ReflectionQuality = MirrorQuality.Medium;
        public LayerMask ReflectionLayer = 1 << 23;
        public float m_ClipPlaneOffset, m_planeOffset, m_Alpha = 0.7f;
        public bool m_IsBokehEnabled = true;
        public float m_Bokeh = 1, m_ReflectionScale = 50, m_ReflectionDistort = 0.025f;
        public bool m_GlassSwitch;
        public float m_GlassScale = 5, m_GlassDistort = 0.025f;
        public ReflectionDirection m_ReflectionDirection;
    }

    static readonly ValueName _IsReflectionID = "isReflection", _IsReflAlphaID = "isReflAlpha",
        _GlassDistortID = "_GlassDistort", _SwitchGlassMapID = "_SwitchGlassMap", _BokehToggleID = "_BokehToggle",
        _BokehID = "_Bokeh", _ReflectionDistortID = "_ReflectionDistort", _ReflectionScaleID = "_ReflectionScale", _GlassScaleID = "_GlassScale";

    [Stored] public ReflectionSetting m_settings = new();

    /// <summary>
    /// High shifts the window size by 1 bit and each lower quality by one more, so Medium makes 480
    /// x 270 of 1920 x 1080.
    /// </summary>
    protected override (bool, MirrorQuality, LayerMask, float) Wanted =>
        (m_settings.m_IsReflectionEnabled, m_settings.m_ReflectionQuality, m_settings.ReflectionLayer, m_settings.m_Alpha);
    protected override ValueName TextureName { get; } = "_ReflectionRT";
    protected override string CameraName => "ReflectionsCamera";
    protected override bool ShowsSky => m_settings.renderSkybox;

    /// <summary>While a panel hides the world, the camera of its models looks into the mirror.</summary>
    protected override Camera? Source => base.Source is { EnabledInTree: true } main ? main : RD_RenderSetting.ModelCamera.Ask(base.Source);

    protected override (Vector4, Vector4) Planes {
        get {
            bool isWall = m_settings.m_ReflectionDirection == ReflectionDirection.Horizontal;
            var (normal, place) = (isWall ? Transform.Right : Vector3.UnitY, Transform.Position);
            // For a floor at 3 without offset the cut lies at 2.9, so a thin layer below the
            // surface is still drawn; a wall has no such margin. An offset of 0.4 moves the cut to
            // 3.3 for a floor, but to 3.2 for a wall.
            float at = Vector3.Dot(normal, place), clip = at + (isWall ? m_settings.m_ClipPlaneOffset / 2 : m_settings.m_ClipPlaneOffset - 0.1f);
            // The plane offset is halved because mirroring doubles it: with the surface at 3 and
            // an offset of 1, a point at 5 lands at 0 instead of 1.
            return (new(normal, m_settings.m_planeOffset / 2 - at), new(normal, -clip));
        }
    }

    protected override void OnUpdate() {
        // Runs first, because switching off withdraws the values; those set below then still reach
        // the shaders, with isReflection at 0.
        base.OnUpdate();
        var s = m_settings;
        foreach (var (name, value) in (ReadOnlySpan<(ValueName, float)>)[
            (_IsReflectionID, s.m_IsReflectionEnabled ? 1 : 0), (_IsReflAlphaID, s.m_IsReflectionAlpha ? 1 : 0), (_GlassDistortID, s.m_GlassDistort), (_SwitchGlassMapID, s.m_GlassSwitch ? 1 : 0),
            (_BokehToggleID, s.m_IsBokehEnabled ? 1 : 0), (_BokehID, s.m_Bokeh), (_ReflectionDistortID, s.m_ReflectionDistort), (_ReflectionScaleID, s.m_ReflectionScale), (_GlassScaleID, s.m_GlassScale)]) values.SetFloat(name, value);
    }
}
