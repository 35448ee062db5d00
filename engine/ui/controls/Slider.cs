using Engine.Scenes;

namespace Engine.UI;

/// <summary>The way from 0 to 1.</summary>
public enum SlideDirection {
    /// <summary>0 is on the left.</summary>
    LeftToRight,
    /// <summary>0 is on the right.</summary>
    RightToLeft,
    /// <summary>0 is at the bottom.</summary>
    BottomToTop,
    /// <summary>0 is at the top.</summary>
    TopToBottom
}

/// <summary>A value from 0 to 1 that can be dragged.</summary>
public partial class Slider : Selectable, IPointerDrag {
    float value, grip;
    SlideDirection direction;
    UIRect? bar, handle;

    /// <summary>0 to 1.</summary>
    [Stored] public float Value {
        get => value;
        set {
            value = float.IsNaN(value) ? 0 : Calc.Clamp(value, 0, 1);
            if (this.value == value) return;
            this.value = value;
            Follow();
            if (IsInScene) Changed.Raise(value);
        }
    }

    /// <summary>The new value.</summary>
    [Stored] public UIEvent<float> Changed { get; } = new();
    /// <summary>The way from 0 to 1.</summary>
    [Stored] public SlideDirection Direction { get => direction; set { direction = value; Follow(); } }
    /// <summary>Reaches from the start up to the value. A filled image keeps its size and shows so much of it.</summary>
    [Stored] public UIRect? Bar { get => bar; set { bar = value; Follow(); } }
    /// <summary>Stands at the value, on its parent from end to end.</summary>
    [Stored] public UIRect? Handle { get => handle; set { handle = value; Follow(); } }

    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) {
        base.OnPointerDown(e);
        if (e.Button != PointerButton.Left || !CanInteract) return;
        grip = 0;
        if (handle.Alive() && handle.FromScreen(e.Position, e.PressCamera) is { } on && handle.Area.Contains(on)) grip = on[Axis] - handle.Area.Centre[Axis];
        else Drag(e);
    }

    /// <inheritdoc/>
    public virtual void OnPotentialDrag(PointerEvent e) => e.IgnoresThreshold = true;
    /// <inheritdoc/>
    public virtual void OnDrag(PointerEvent e) { if (e.Button == PointerButton.Left && CanInteract) Drag(e); }

    void Drag(PointerEvent e) {
        var way = Way;
        if (way.FromScreen(e.Position, e.PressCamera) is not { } at) return;
        float length = way.Area.Size[Axis], share = HandleShare;
        if (length <= 0 || share >= 1) return;
        float along = ((at[Axis] - grip - way.Area.Position[Axis]) / length - share / 2) / (1 - share);
        Value = IsReversed ? 1 - along : along;
    }

    /// <summary>The part of the way that the handle takes.</summary>
    private protected virtual float HandleShare => 0;

    UIRect Way => ((handle ?? bar)?.Parent as UIRect) ?? (UIRect)Transform;

    /// <summary>How long it is.</summary>
    private protected float Length => Way.Area.Size[Axis];

    int Axis => direction is SlideDirection.LeftToRight or SlideDirection.RightToLeft ? 0 : 1;
    bool IsReversed => direction is SlideDirection.RightToLeft or SlideDirection.TopToBottom;

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        Follow();
    }

    /// <summary>Puts bar and handle where the value is.</summary>
    private protected void Follow() {
        if (Stamp == 0) return;
        float at = IsReversed ? 1 - value : value, share = HandleShare;
        if (bar.Alive()) {
            if (bar.SceneObject.Get<Image>() is { Kind: ImageKind.Filled } filled) filled.FillAmount = value;
            else Span(bar, IsReversed ? at : 0, IsReversed ? 1 : at);
        }
        if (handle.Alive()) Span(handle, at * (1 - share), at * (1 - share) + share);
    }

    void Span(UIRect rect, float from, float to) {
        Vector2 min = rect.AnchorMin, max = rect.AnchorMax;
        (min[Axis], max[Axis]) = (from, to);
        rect.SetAnchors(min, max);
    }
}

/// <summary>Shows which part of something is in view, and moves it.</summary>
public partial class ScrollBar : Slider {
    const float Least = 40;                             // units of a handle that a hand still finds, where the way has twice as many

    float handleSize = 0.2f;

    /// <summary>Fraction of the way that the handle takes.</summary>
    [Stored] public float HandleSize {
        get => handleSize;
        set {
            value = Calc.Clamp(value, 0, 1);
            if (handleSize == value) return;
            handleSize = value;
            Follow();
            Refresh(always: true);
        }
    }

    /// <summary>A handle that fills the whole way can't be moved, and isn't shown.</summary>
    protected override void Show(ControlState state) {
        base.Show(state);
        if (handleSize >= 1 && TargetGraphic is { } graphic) graphic.Tint = Colour.Clear;
    }

    private protected override float HandleShare => Math.Max(handleSize, Math.Min(Least / Math.Max(1, Length), 0.5f));
}
