using System.Numerics;
using Engine;
using Engine.UI;

namespace UIAnimation;

/// <summary>Changes the size of an element.</summary>
public sealed partial class UIAnimatorRectSize() : UIAnimator(2) {
    [Stored] public Vector2 InitialSize, TargetSize;
    /// <summary>The sizes count beyond the span of the anchors.</summary>
    [Stored] public bool isDelta;
    /// <summary>What it has at rest.</summary>
    public Vector2 targetSize;

    /// <summary>The target, if it is a rectangle.</summary>
    public UIRect? TargetRectTransform => Target?.Transform as UIRect;

    /// <summary>Its size now.</summary>
    public Vector2 size { get => SizeOf(TargetRectTransform, isDelta); set => SetSize(TargetRectTransform, value, isDelta); }

    public override void OnTargetChanged() => targetSize = size;
    public override void OnRemove() => size = targetSize;
    protected override void Interpolate(float[] args) => size = Vector2X.Lerp(InitialSize, TargetSize, args);

    internal static Vector2 SizeOf(UIRect? rect, bool isDelta) => !rect.Alive() ? default : isDelta ? rect.SizeDelta : rect.Size;
    internal static void SetSize(UIRect? rect, Vector2 size, bool isDelta) { if (rect.Alive()) if (isDelta) rect.SizeDelta = size; else rect.Size = size; }
}
