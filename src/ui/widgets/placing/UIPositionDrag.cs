using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>An element that a player puts where he likes, as stickers on a letter. Its place is four numbers.</summary>
public sealed partial class UIPositionDrag : Component, IPointerPress, IPointerDrag {
    const float Smallest = 0.1f;

    /// <summary>Turns and sizes it.</summary>
    [Stored] public UIRotationScaleDrag? rotationScaleDrag;
    [Stored] bool canDrag = true;
    [Stored] float posX, posY, rotation, scale = 1;

    /// <summary>Its place is another one; and a drag is over.</summary>
    public Action? onValueChanged, onDragEnd;

    PointerEvent? drag;
    Vector2 pressLocalPoint;

    public void SetPositionX(float x) => SetPosition(x, posY);
    public void SetPositionY(float y) => SetPosition(posX, y);
    /// <summary>Its place, seen from its anchors.</summary>
    public void SetPosition(float x, float y) => Change(x, y, rotation, scale);
    /// <summary>Degrees, counter-clockwise.</summary>
    public void SetRotation(float angle) => Change(posX, posY, angle, scale);
    /// <summary>Its size, at least a tenth.</summary>
    public void SetScale(float s) => Change(posX, posY, rotation, s);
    public float GetPositionX() => posX;
    public float GetPositionY() => posY;
    public Vector2 GetPosition() => new(posX, posY);
    public float GetRotation() => rotation;
    public float GetScale() => scale;
    public bool GetCanDrag() => canDrag;
    public bool GetIsDragging() => drag != null;

    /// <summary>Whether the player can move it.</summary>
    public void SetCanDrag(bool can) {
        canDrag = can;
        if (!can) End();
    }

    /// <summary>Its whole place, without telling anybody.</summary>
    public void SetAllParams(float x, float y, float rot, float scl) {
        (posX, posY, rotation, scale) = (x, y, rot, Math.Max(scl, Smallest));
        if (Transform is not UIRect rect) return;
        rect.AnchoredPosition = new(posX, posY);
        rect.LocalEulerAngles = new(0, 0, rotation);
        rect.LocalScale = new(scale, scale, 1);
    }

    /// <summary>Takes the numbers from where it is.</summary>
    public void InitFromTransform() {
        if (Transform is not UIRect rect) return;
        float angle = rect.LocalEulerAngles.Z % 360;
        (posX, posY, rotation, scale) = (rect.AnchoredPosition.X, rect.AnchoredPosition.Y, angle < 0 ? angle + 360 : angle, rect.LocalScale.X);
    }

    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) { }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) { if (canDrag && drag == null && On(e, e.PressPosition) is { } at) (drag, pressLocalPoint) = (e, at); }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (drag != e || On(e, e.Position) is not { } at) return;
        var place = ((UIRect)Transform).AnchoredPosition + at - pressLocalPoint;
        pressLocalPoint = at;
        SetPosition(place.X, place.Y);
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) { if (drag == e) End(); }

    protected override void OnCreated() { if (rotationScaleDrag.Alive()) rotationScaleDrag.BindTarget(this); }
    protected override void OnDisabled() => End();

    Vector2? On(PointerEvent e, Vector2 point) => (Transform.Parent as UIRect)?.FromScreen(point, e.PressCamera);

    void End() {
        if (drag == null) return;
        drag = null;
        onDragEnd.Tell(this);
    }

    void Change(float x, float y, float angle, float size) {
        SetAllParams(x, y, angle, size);
        onValueChanged.Tell(this);
    }
}
