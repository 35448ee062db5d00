using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Shows nothing, but pointers meet it in a part of a ring round its pivot. What lies below it is met there only, too.</summary>
public sealed partial class UISectorRaycastGraphic : Graphic, IPointerFilter {
    [Stored] public float innerRadius, outerRadius = 100;
    /// <summary>Degrees, counter-clockwise; and where they begin, seen from the right.</summary>
    [Stored] public float angle = 90, startAngle;

    /// <inheritdoc/>
    public bool Takes(Vector2 screenPoint, Camera? camera) {
        if (!PointerTarget || Rect.FromScreen(screenPoint, camera) is not { } at) return false;
        float away = at.Length(), inner = Math.Max(innerRadius, 0);
        if (away < inner || away > Math.Max(inner, outerRadius)) return false;
        return angle >= 360 || Turned(MathF.Atan2(at.Y, at.X) * 180 / MathF.PI - startAngle) <= Math.Max(angle, 0);
    }

    protected override void FillMesh(UIMesh mesh) { }

    static float Turned(float degrees) => (degrees % 360 + 360) % 360;
}
