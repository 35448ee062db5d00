using Engine.Scenes;

namespace Engine.UI;

/// <summary>Which size an object takes.</summary>
public enum FitMode {
    /// <summary>The one it has.</summary>
    Free,
    /// <summary>The smallest that its content can have.</summary>
    Min,
    /// <summary>The one that its content would like.</summary>
    Preferred
}

/// <summary>Gives its object the size of its content.</summary>
public partial class SizeFitter : Component, ILayoutControl {
    FitMode width, height;
    Vector2 minSize, maxSize;

    /// <summary>Which width it takes.</summary>
    [Stored] public FitMode Width { get => width; set => Set(ref width, value); }
    /// <summary>Which height it takes.</summary>
    [Stored] public FitMode Height { get => height; set => Set(ref height, value); }
    /// <summary>Lower limits of a preferred size; 0: none.</summary>
    [Stored] public Vector2 MinSize { get => minSize; set => Set(ref minSize, value); }
    /// <summary>Upper limits of a preferred size; 0: none.</summary>
    [Stored] public Vector2 MaxSize { get => maxSize; set => Set(ref maxSize, value); }

    /// <inheritdoc/>
    public void Arrange(int axis) {
        var mode = axis == 0 ? width : height;
        if (mode == FitMode.Free) return;
        var rect = (UIRect)Transform;
        float wanted = mode == FitMode.Min ? LayoutSize.Min(rect, axis) : LayoutSize.Preferred(rect, axis);
        if (mode == FitMode.Preferred) {
            if (minSize[axis] > 0 && wanted < minSize[axis]) wanted = minSize[axis];
            else if (maxSize[axis] > 0 && wanted > maxSize[axis]) wanted = maxSize[axis];
        }
        var size = rect.Size;
        size[axis] = wanted;
        rect.Size = size;
    }

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() => LayoutPass.Mark((UIRect)Transform);

    void Set<T>(ref T field, T value) {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        if (EnabledInTree) LayoutPass.Mark((UIRect)Transform);
    }
}
