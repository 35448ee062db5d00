using System.Numerics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A cell of a dynamic list, as large as it was made.</summary>
public partial class DynamicListItem : Component, IDynamicListItem {
    /// <summary>Its rectangle.</summary>
    public UIRect RectTransform => (UIRect)Transform;

    /// <inheritdoc/>
    public virtual Vector2 ComputeItemSize(object? data) => RectTransform.Size;
    /// <inheritdoc/>
    public virtual void RefreshItem(object? data, Vector2 size) => RectTransform.Size = size;
}
