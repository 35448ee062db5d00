/*
 * Mirrors the world at one level, that of the anchor nearest to the main camera. Anchors enter a
 * static list when enabled and leave it when disabled; the base class asks for the planes just
 * before its camera draws, so the level can change from frame to frame.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>One camera for all mirroring floors of a scene: _SharedReflectionRT shows what the nearest <see cref="RD_ReflectionAnchor"/> mirrors.</summary>
public sealed partial class RD_SharedPlaneReflection : RD_MirrorCamera {
    /// <summary>How it looks.</summary>
    [Stored]
    public sealed partial class ReflectionSetting {
        public bool m_IsReflectionEnabled = true;
        public MirrorQuality m_ReflectionQuality = MirrorQuality.Medium;
        public LayerMask ReflectionLayer = 1 << 23;
        public float m_ClipPlaneOffset, m_Alpha = 0.7f;
    }

    /// <summary>
    /// Static, so instances choose among the same anchors, and an anchor can register before any
    /// instance exists.
    /// </summary>
    static readonly List<RD_ReflectionAnchor> s_anchors = [];

    [Stored] public ReflectionSetting m_settings = new();

    public static void Register(RD_ReflectionAnchor anchor) { if (!s_anchors.Contains(anchor)) s_anchors.Add(anchor); }
    public static void Unregister(RD_ReflectionAnchor anchor) => s_anchors.Remove(anchor);

    /// <summary>The place of the floor that is mirrored now: without any its own.</summary>
    public Vector3 PickClosestAnchor() {
        if (s_anchors.Count == 0) return Transform.Position;
        if (GetMainCam() is not { } eye) return s_anchors[0].WorldPosition;
        var (place, nearest, least) = (eye.Transform.Position, default(Vector3), float.MaxValue);
        // Height counts in the distance as well, though Planes uses only the Y of the result. Of
        // equally near anchors the first registered wins.
        foreach (var anchor in s_anchors) {
            float away = Vector3.DistanceSquared(anchor.WorldPosition, place);
            if (away < least) (nearest, least) = (anchor.WorldPosition, away);
        }
        return nearest;
    }

    protected override (bool, MirrorQuality, LayerMask, float) Wanted =>
        (m_settings.m_IsReflectionEnabled, m_settings.m_ReflectionQuality, m_settings.ReflectionLayer, m_settings.m_Alpha);
    protected override ValueName TextureName { get; } = "_SharedReflectionRT";
    protected override string CameraName => "ReflectionCamera_Shared";

    protected override (Vector4, Vector4) Planes {
        get {
            float height = PickClosestAnchor().Y;
            // The cut lies 0.1 below the floor, plus the offset: at height 2 it is 1.9, and with
            // an offset of 0.5 it is 2.4.
            return (new(0, 1, 0, -height), new(0, 1, 0, 0.1f - height - m_settings.m_ClipPlaneOffset));
        }
    }
}

/// <summary>Marks a floor that mirrors.</summary>
public sealed partial class RD_ReflectionAnchor : Component {
    [Stored] public float heightOffset;

    /// <summary>
    /// The offset is added in world units, so the object's scale and rotation don't change it.
    /// </summary>
    public float WorldHeight => Transform.Position.Y + heightOffset;
    public Vector3 WorldPosition => Transform.Position with { Y = WorldHeight };

    protected override void OnEnabled() => RD_SharedPlaneReflection.Register(this);
    protected override void OnDisabled() => RD_SharedPlaneReflection.Unregister(this);
}
