using Engine.Scenes;

namespace Engine.UI;

/// <summary>Says how large an object wants to be; counts before the object's own sizes. -1: not set.</summary>
public partial class LayoutElement : Component {
    bool ignoreLayout;
    Vector2 minSize = new(-1), preferredSize = new(-1), flexibleSize = new(-1);

    /// <summary>Layouts above leave the object alone.</summary>
    [Stored] public bool IgnoreLayout { get => ignoreLayout; set => Set(ref ignoreLayout, value); }
    /// <summary>Never smaller than this.</summary>
    [Stored] public Vector2 MinSize { get => minSize; set => Set(ref minSize, value); }
    /// <summary>If there is room.</summary>
    [Stored] public Vector2 PreferredSize { get => preferredSize; set => Set(ref preferredSize, value); }
    /// <summary>Its share of what is left.</summary>
    [Stored] public Vector2 FlexibleSize { get => flexibleSize; set => Set(ref flexibleSize, value); }

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() => Mark();

    /// <inheritdoc/>
    protected override void OnDisabled() => Mark();

    void Set<T>(ref T field, T value) where T : IEquatable<T> {
        if (field.Equals(value)) return;
        field = value;
        if (EnabledInTree) Mark();
    }

    void Mark() {
        if (Transform is not UIRect rect) return;
        LayoutPass.Mark(rect);
        LayoutPass.ChildChanged(rect);
    }
}
