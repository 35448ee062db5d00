using Engine;
using Engine.Maths;
using Engine.UI;

namespace UIAnimation;

/// <summary>Changes the colour of a picture or text.</summary>
public sealed partial class UIAnimatorColor() : UIAnimator(4) {
    Graphic? _targetGraphic;

    [Stored] public Colour InitialColor, TargetColor;
    /// <summary>The colour that goes along to another target.</summary>
    public Colour targetColor;

    /// <summary>What is seen of the target.</summary>
    public Graphic? TargetGraphic {
        get => Target is not { } o ? null : _targetGraphic.Alive() && _targetGraphic.SceneObject == o ? _targetGraphic : _targetGraphic = o.Get<Graphic>();
        set => _targetGraphic = value;
    }

    /// <summary>Its colour; white without one.</summary>
    public Colour color { get => TargetGraphic?.Colour ?? Colour.White; set { if (TargetGraphic is { } graphic) graphic.Colour = value; } }

    public override void OnTargetChanged() => color = targetColor;
    public override void OnRemove() => targetColor = color;
    protected override void Interpolate(float[] args) => color = ColorX.LerpUnclamped(InitialColor, TargetColor, args[0], args[1], args[2], args[3]);
}
