/*
 * Turns the pull of one pointer into an angle and a size for its target. The start of a drag
 * records the target's centre on the screen and its values; each later event is worked out from
 * these, so errors don't add up.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A handle that turns and sizes a <see cref="UIPositionDrag"/> when it is pulled round it.</summary>
public sealed partial class UIRotationScaleDrag : Component, IPointerPress, IPointerDrag {
    [Stored] public bool enableRotation = true, enableScale = true;
    [Stored] public float minScale = 0.1f, maxScale = 5;
    [Stored] public UIPositionDrag? targetDrag;

    PointerEvent? drag;
    Vector2 targetCenter;
    float initialDistance, initialAngle, initialScale, initialRotation;

    /// <summary>What it turns.</summary>
    public void BindTarget(UIPositionDrag? target) => targetDrag = target;
    public void SetEnableRotation(bool enable) => enableRotation = enable;
    public void SetEnableScale(bool enable) => enableScale = enable;
    /// <summary>The smallest and the largest size.</summary>
    public void SetScaleRange(float min, float max) => maxScale = Math.Max(max, minScale = Math.Max(min, 0.1f));
    public bool GetIsDragging() => drag != null;

    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) { }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        if (drag != null || !targetDrag.Alive()) return;
        // Taken once, so the centre stays fixed on the screen for the whole drag.
        targetCenter = CanvasPlaces.ToScreen(targetDrag.Transform.Position, e.PressCamera);
        var way = e.PressPosition - targetCenter;
        drag = e;
        (initialDistance, initialAngle) = (way.Length(), AngleOf(way));
        (initialScale, initialRotation) = (targetDrag.GetScale(), targetDrag.GetRotation());
    }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        // Events of a second pointer are ignored while the first one holds the handle.
        if (e != drag || !targetDrag.Alive()) return;
        var way = e.Position - targetCenter;
        // Crossing from 170 to -170 degrees gives a difference of -340, which looks the same as
        // 20. Turning and sizing each raise the target's onValueChanged.
        if (enableRotation) targetDrag.SetRotation(initialRotation + AngleOf(way) - initialAngle);
        // Pulled from 100 to 150 away, a scale of 2 becomes 3. A start almost on the centre would
        // divide by nearly zero, so sizing is left out.
        if (enableScale && initialDistance > 0.01f) targetDrag.SetScale(Calc.Clamp(way.Length() / initialDistance * initialScale, minScale, maxScale));
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) { if (e == drag) drag = null; }

    protected override void OnDisabled() => drag = null;

    static float AngleOf(Vector2 way) => MathF.Atan2(way.Y, way.X) * 180 / MathF.PI;
}
