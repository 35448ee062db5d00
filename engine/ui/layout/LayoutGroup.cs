using Engine.Scenes;

namespace Engine.UI;

/// <summary>Places its children, and is as large as they need.</summary>
public abstract partial class LayoutGroup : Component, ILayoutInput, ILayoutControl {
    readonly (float Min, float Preferred, float Flexible)[] sizes = new (float, float, float)[2];
    Padding padding = new();
    Align childAlign;

    /// <summary>Free space around the children. Writing into it marks nothing.</summary>
    [Stored] public Padding Padding { get => padding; set => Set(ref padding, value ?? new()); }

    /// <summary>Where they stand when there is more room than they need.</summary>
    [Stored] public Align ChildAlign { get => childAlign; set => Set(ref childAlign, value); }

    /// <summary>Active and not ignored; collected by Measure(0).</summary>
    protected List<UIRect> Children { get; } = [];

    /// <summary>Collects the children, along the first axis. Whoever overrides it calls it first, and <see cref="SetSizes"/> at the end.</summary>
    public virtual void Measure(int axis) {
        if (axis != 0) return;
        Children.Clear();
        foreach (var child in Transform.Children)
            if (child is UIRect rect && rect.SceneObject.Active && !IsIgnored(rect)) Children.Add(rect);
    }

    /// <inheritdoc/>
    public abstract void Arrange(int axis);

    /// <inheritdoc/>
    public virtual float MinSize(int axis) => sizes[axis].Min;
    /// <inheritdoc/>
    public virtual float PreferredSize(int axis) => sizes[axis].Preferred;
    /// <inheritdoc/>
    public virtual float FlexibleSize(int axis) => sizes[axis].Flexible;

    /// <summary>The answers of <see cref="ILayoutInput"/>.</summary>
    protected void SetSizes(int axis, float min, float preferred, float flexible) => sizes[axis] = (min, Math.Max(min, preferred), flexible);

    /// <summary>Places a child, counted from the left or top, and holds it at the upper left corner. A size of -1 keeps the one it has.</summary>
    protected void Place(UIRect child, int axis, float start, float size = -1) => child.PlaceAt(axis, start, size, 1);

    /// <summary>For setters: marks the layout when the value is another one.</summary>
    protected bool Set<T>(ref T field, T value) {
        if (EqualityComparer<T>.Default.Equals(field, value)) return false;
        field = value;
        if (EnabledInTree) LayoutPass.Mark((UIRect)Transform);
        return true;
    }

    /// <summary>0 at the left or top, 1 at the other end.</summary>
    private protected float AlignAlong(int axis) => (axis == 0 ? (int)childAlign % 3 : (int)childAlign / 3) / 2f;

    /// <summary>Where children begin that take so much of the room.</summary>
    protected float StartOf(int axis, float needed) => padding.Before(axis) + (((UIRect)Transform).Size[axis] - padding.Both(axis) - needed) * AlignAlong(axis);

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() => MarkHere();

    /// <inheritdoc/>
    protected override void OnDisabled() => MarkHere();

    void MarkHere() {
        var rect = (UIRect)Transform;
        LayoutPass.Mark(rect);
        LayoutPass.ChildChanged(rect);
    }

    static bool IsIgnored(UIRect rect) {
        foreach (var c in rect.SceneObject.Components) if (c is LayoutElement { Enabled: true, IgnoreLayout: true }) return true;
        return false;
    }
}
