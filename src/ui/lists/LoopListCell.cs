using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Sits on each child of a <see cref="LoopList"/> and tells it of other sizes.</summary>
public partial class LoopListCell : Component, ISizeReceiver {
    /// <summary>Its list.</summary>
    public LoopList? parent;
    /// <summary>Its number there, -1 for none.</summary>
    public int childIndex = -1;

    /// <summary>It belongs to a list from now on.</summary>
    public void SetChildInfo(LoopList? parent, int childIndex) => (this.parent, this.childIndex) = (parent, childIndex);

    /// <summary>It belongs to no list.</summary>
    public void Clear() => SetChildInfo(null, -1);

    /// <inheritdoc/>
    public void OnSizeChanged() { if (parent.Alive()) parent.OnChildSizeChange(childIndex); }
}
