using System.Numerics;
using Engine;
using Engine.UI;

namespace UIAnimation;

/// <summary>Changes the size of an element from that of one other element to that of another.</summary>
public sealed partial class UIAnimatorRectSizeTransform() : UIAnimator(2) {
    [Stored] public UIRect? InitialTransform, TargetTransform;
    /// <summary>The sizes count beyond the span of the anchors.</summary>
    [Stored] public bool isDelta;
    /// <summary>What it has at rest.</summary>
    public Vector2 targetSize;

    /// <summary>The target, if it is a rectangle.</summary>
    public UIRect? TargetRectTransform => Target?.Transform as UIRect;

    /// <summary>Its size now.</summary>
    public Vector2 size { get => GetSizeFromTransform(TargetRectTransform); set => UIAnimatorRectSize.SetSize(TargetRectTransform, value, isDelta); }

    /// <summary>The size of an element, as it counts here.</summary>
    public Vector2 GetSizeFromTransform(UIRect? rect) => UIAnimatorRectSize.SizeOf(rect, isDelta);

    public override void OnTargetChanged() => targetSize = size;
    public override void OnRemove() => size = targetSize;

    protected override void Interpolate(float[] args) {
        if (InitialTransform.Alive() && TargetTransform.Alive())
            size = Vector2X.Lerp(GetSizeFromTransform(InitialTransform), GetSizeFromTransform(TargetTransform), args);
    }

    public override string GetTypeSuffix() => "SizeTr";
}
