using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Audio;

/// <summary>An area of the ground: corners beside the place of its object, x and z, without its rotation and size.</summary>
public abstract partial class AD_WwisePolygon : Component, IDebugShapes {
    /// <summary>Whom it looks at instead of the player.</summary>
    [Stored] public SceneObject? _player;
    /// <summary>Between bottom and top only, which count from the object.</summary>
    [Stored] public bool isHeightLimited;
    [Stored] public float top = 10, bottom;
    [Stored] public List<Vector2> polygon = [];
    /// <summary>For those who edit its corners.</summary>
    [Stored] public bool isEnableAdd = true;
    [Stored] public Colour gizmosColor = new(0, 0.8f, 0);

    public virtual SceneObject? player => _player.Alive() ? _player : AD_WwisePlayer.globalPlayer.Alive() ? AD_WwisePlayer.globalPlayer : null;

    Vector3 Way => player is { } who ? who.Transform.Position - Transform.Position : default;

    /// <summary>From the object to the player, x and z.</summary>
    public Vector2 playerPos => new(Way.X, Way.Z);
    public float playerHeight => Way.Y;

    public void SetPlayer(SceneObject? obj) => _player = obj;

    public bool IsPointInPolygon(Vector2 point, float height) {
        if (polygon.Count < 3) return false;            // there and back may differ by a hair
        bool isInside = false;
        for (int i = 0; i < polygon.Count; i++) {
            Vector2 a = polygon[i], b = polygon[(i + 1) % polygon.Count];
            if (a.Y <= point.Y != b.Y <= point.Y && point.X < a.X + (point.Y - a.Y) * (b.X - a.X) / (b.Y - a.Y)) isInside = !isInside;
        }
        return isInside && IsHeightInLimit(height);
    }

    public bool IsHeightInLimit(float height) => !isHeightLimited || height >= bottom && height <= top;

    void IDebugShapes.DrawShapes() {
        for (int i = 0; i < polygon.Count && polygon.Count > 2; i++) {
            Vector3 a = At(polygon[i], bottom), b = At(polygon[(i + 1) % polygon.Count], bottom), up = new(0, top - bottom, 0);
            DebugDraw.Line(a, b, gizmosColor);
            DebugDraw.Line(a + up, b + up, gizmosColor);
            DebugDraw.Line(a, a + up, gizmosColor);
        }

        Vector3 At(Vector2 corner, float height) => Transform.Position + new Vector3(corner.X, height, corner.Y);
    }

    /// <summary>Between the ends; none when both are one point.</summary>
    public static Vector2 GetClosestPointOnSegment(Vector2 point, Vector2 segmentStart, Vector2 segmentEnd) {
        var along = segmentEnd - segmentStart;
        float part = Vector2.Dot(point - segmentStart, along) / along.LengthSquared();
        return segmentStart + along * (part < 0 ? 0 : part > 1 ? 1 : part);
    }
}
