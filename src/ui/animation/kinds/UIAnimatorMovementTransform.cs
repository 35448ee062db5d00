/*
 * Places an element between two others, whose positions are read anew on each step so that it
 * follows them. PlaceIn turns each position into the parent's space, then Interpolate blends X and
 * Y by one channel each and keeps the depth. Nothing moves unless the parent is a rectangle and
 * both ends are alive.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.UI;

namespace UIAnimation;

/// <summary>Moves an element from one other element to another, also while those move.</summary>
public sealed partial class UIAnimatorMovementTransform() : UIAnimator(2) {
    Camera? _camera;
    Vector2 initialPos, targetPos;

    [Stored] public UIRect? InitialTransform, TargetTransform;
    /// <summary>Where it rests.</summary>
    public Vector2 TargetPos;

    /// <summary>The target, if it is a rectangle.</summary>
    public UIRect? RectTransform => Target?.Transform as UIRect;
    /// <summary>Sees the interface.</summary>
    public Camera? Camera => _camera.Alive() ? _camera : _camera = UIAnimationExternalDependency.GetUICamera();

    public override void OnTargetChanged() { if (RectTransform is { } rect) TargetPos = rect.AnchoredPosition; }
    public override void OnRemove() { if (RectTransform is { } rect) rect.AnchoredPosition = TargetPos; }

    protected override void Interpolate(float[] args) {
        if (RectTransform is not { Parent: UIRect parent } rect || !InitialTransform.Alive() || !TargetTransform.Alive()) return;
        // If no place is found, the last one found stays in use; before any, that is zero.
        initialPos = PlaceIn(parent, InitialTransform) ?? initialPos;
        targetPos = PlaceIn(parent, TargetTransform) ?? targetPos;
        rect.LocalPosition = new(Vector2X.Lerp(initialPos, targetPos, args), rect.LocalPosition.Z);
    }

    Vector2? PlaceIn(UIRect parent, UIRect other) {
        var canvas = other.SceneObject.GetAbove<Canvas>(includeInactive: true)?.Root;
        // Without a canvas, on an overlay, or on a camera canvas whose camera is gone, positions
        // already count as screen positions.
        bool isOnScreen = canvas is null or { Mode: CanvasMode.Overlay } || canvas.Mode == CanvasMode.Camera && !canvas.Camera.Alive();
        var place = other.Position;
        // Without an interface camera the position is used unconverted.
        if (!isOnScreen && Camera is { } camera) place = camera.WorldToScreen(place);
        return parent.FromScreen(new(place.X, place.Y));
    }

    public override string GetTypeSuffix() => "MoveTr";
}
