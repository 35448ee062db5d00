using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Audio;

/// <summary>An area that sounds as a whole, such as a river: it is heard from its nearest point, and everywhere inside.</summary>
public sealed partial class AD_WwisePolygonPlayer : AD_WwisePolygon {
    /// <summary>Is moved to that point; made when there is none.</summary>
    [Stored] public SceneObject? target;

    protected override void OnEnabled() {
        target ??= Transform.Find("Target")?.SceneObject ?? new SceneObject("Target", Transform);
        SceneObject.Get<AD_WwiseListener>()?.RegPlayer(target);
    }

    protected override void OnUpdate() { if (target.Alive()) target.Transform.Position = Transform.Position + GetNowPos(); }

    /// <summary>The point that sounds, from the object.</summary>
    public Vector3 GetNowPos() {
        if (polygon.Count < 3 || player == null) return default;
        var (here, height) = (playerPos, playerHeight);
        if (IsPointInPolygon(here, height)) return new(here.X, height, here.Y);
        var (nearest, least) = (here, float.MaxValue);
        for (int i = 0; i < polygon.Count; i++) {
            var point = GetClosestPointOnSegment(here, polygon[i], polygon[(i + 1) % polygon.Count]);
            float distance = Vector2.Distance(point, here);
            if (distance < least) (nearest, least) = (point, distance);
        }
        return new(nearest.X, height > top ? top : height < bottom ? bottom : height, nearest.Y);
    }
}
