using Engine.Scenes;

namespace Engine.UI;

/// <summary>Width, height, or both.</summary>
[Flags]
public enum Axes {
    /// <summary>Neither.</summary>
    None = 0,
    /// <summary>Horizontal.</summary>
    Width = 1,
    /// <summary>Vertical.</summary>
    Height = 2,
    /// <summary>Horizontal and vertical.</summary>
    Both = 3
}

/// <summary>
/// A row or a column. Each child gets its minimum, then what there is up to the preferred sizes, then the rest by flexible shares.
/// Where it does not control the size, a child keeps its own and gets its share as space around it.
/// </summary>
public partial class LineLayout : LayoutGroup {
    bool vertical, reversed;
    float spacing;
    Axes controlSize, useScale, expand = Axes.Both;

    /// <summary>A column; else a row.</summary>
    [Stored] public bool Vertical { get => vertical; set => Set(ref vertical, value); }
    /// <summary>Between neighbours.</summary>
    [Stored] public float Spacing { get => spacing; set => Set(ref spacing, value); }
    /// <summary>The last child comes first.</summary>
    [Stored] public bool Reversed { get => reversed; set => Set(ref reversed, value); }
    /// <summary>It sets the sizes of the children.</summary>
    [Stored] public Axes ControlSize { get => controlSize; set => Set(ref controlSize, value); }
    /// <summary>The scale of the children counts.</summary>
    [Stored] public Axes UseScale { get => useScale; set => Set(ref useScale, value); }
    /// <summary>Each child takes at least one share of what is left.</summary>
    [Stored] public Axes Expand { get => expand; set => Set(ref expand, value); }

    /// <summary>The children have their places.</summary>
    [Stored] public UIEvent Arranged { get; } = new();

    int Along => vertical ? 1 : 0;

    /// <inheritdoc/>
    public override void Measure(int axis) {
        base.Measure(axis);
        float min = 0, preferred = 0, flexible = 0;
        foreach (var child in Children) {
            var (least, wanted, share) = SizeOf(child, axis);
            float scale = ScaleOf(child, axis);
            if (axis == Along) (min, preferred, flexible) = (min + least * scale, preferred + wanted * scale, flexible + share);
            else (min, preferred, flexible) = (Math.Max(min, least * scale), Math.Max(preferred, wanted * scale), Math.Max(flexible, share));
        }
        float around = Padding.Both(axis) + (axis == Along ? Math.Max(0, Children.Count - 1) * spacing : 0);
        SetSizes(axis, min + around, preferred + around, flexible);
    }

    /// <inheritdoc/>
    public override void Arrange(int axis) {
        if (axis == Along) ArrangeAlong(axis); else ArrangeAcross(axis);
        if (axis == 1) Arranged.Raise();
    }

    void ArrangeAlong(int axis) {
        float size = ((UIRect)Transform).Size[axis], min = base.MinSize(axis), preferred = base.PreferredSize(axis), flexible = base.FlexibleSize(axis);
        float left = size - preferred, share = left > 0 && flexible > 0 ? left / flexible : 0;
        float at = left > 0 && flexible == 0 ? StartOf(axis, preferred - Padding.Both(axis)) : Padding.Before(axis);
        float towards = preferred > min ? Calc.Clamp((size - min) / (preferred - min), 0, 1) : 0;
        for (int i = 0; i < Children.Count; i++) {
            var child = Children[reversed ? Children.Count - 1 - i : i];
            var (least, wanted, own) = SizeOf(child, axis);
            float scale = ScaleOf(child, axis), place = (least + (wanted - least) * towards) * scale + own * share;
            Put(child, axis, at, place, scale);
            at += place + spacing;
        }
    }

    void ArrangeAcross(int axis) {
        float inner = ((UIRect)Transform).Size[axis] - Padding.Both(axis);
        foreach (var child in Children) {
            var (least, wanted, own) = SizeOf(child, axis);
            float scale = ScaleOf(child, axis), place = Calc.Clamp(inner, least * scale, own > 0 ? Math.Max(inner, least * scale) : wanted * scale);
            Put(child, axis, StartOf(axis, place), place, scale);
        }
    }

    void Put(UIRect child, int axis, float start, float place, float scale) {
        if (Has(controlSize, axis)) child.PlaceAt(axis, start, scale == 0 ? 0 : place / scale, scale);
        else child.PlaceAt(axis, start + (place - child.Size[axis] * scale) * AlignAlong(axis), -1, scale);
    }

    (float Min, float Preferred, float Flexible) SizeOf(UIRect child, int axis) {
        bool controls = Has(controlSize, axis);
        float min = controls ? LayoutSize.Min(child, axis) : child.Size[axis];
        float preferred = controls ? LayoutSize.Preferred(child, axis) : min;
        float flexible = controls ? LayoutSize.Flexible(child, axis) : 0;
        return (min, preferred, Has(expand, axis) ? Math.Max(flexible, 1) : flexible);
    }

    float ScaleOf(UIRect child, int axis) => Has(useScale, axis) ? child.LocalScale[axis] : 1;

    static bool Has(Axes axes, int axis) => ((int)axes >> axis & 1) != 0;
}
